/*
 * Shows a title with a line below it in one frame that fades in and out on timers and then
 * destroys itself. Both ways to show one, for a given label and for the current map, fill a
 * LabelCreate and pass it to Show. Show sends off the labels in s_labels before it creates the new
 * CGmLabel, which then enters itself in that list.
 */
#include "Windows/Hud/GmLabel.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "Frame/Controls/CtlText.h"
#include "Game/Guild/GuildCli.h"
#include "Game/Mission/MsCli.h"
#include "Text/ConstFont.h"
#include "Text/TextApi.h"
#include "Ui/Core/UiCtl.h"
#include "Windows/Core/GmApi.h"

namespace {

constexpr u32 TEXT_GUILD = 510;
constexpr u32 TEXT_HELD_BY = 33061;

struct LabelCreate {
    const char16_t* title;
    const char16_t* subtitle;
    ETextStyle subtitleStyle = TEXT_STYLE_BANNER_SUB;
    GrColor color = 0;
    // The hold counts from the moment the title starts to fade in, not from the end of that fade.
    f32 delay = 0, hold = 0;  // seconds
};

class CGmLabel;
// These are plain pointers, so a label must take itself out in OnFrameDestroy, or GmLabelHideAll
// would call into a destroyed one.
std::vector<CGmLabel*> s_labels;  // that haven't been told to go

class CGmLabel : public CUiCtl {
    enum ETimer : u32 { TIMER_TITLE, TIMER_SUBTITLE, TIMER_END };
    static constexpr f32 FADE_SECONDS = 2;

public:
    void OnFrameCreate(FrameParam createParam) override {
        const LabelCreate& create = *createParam.As<const LabelCreate>();
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
        m_titleId = AddLine(0, create.title, TEXT_STYLE_BANNER, create.color);
        m_subtitleId = AddLine(1, create.subtitle, create.subtitleStyle, create.color);
        m_hold = create.hold;
        s_labels.push_back(this);
        FrameSetTimer(m_frameId, TIMER_TITLE, create.delay);
    }

    void OnFrameDestroy() override { std::erase(s_labels, this); }

    // The title's timer starts the other two. With a delay of 3 and a hold of 6 the title starts
    // at 3 seconds, the subtitle at 4, halfway through the title's fade, and the whole label fades
    // out from 9 to 11.
    void OnFrameTimer(const FrameMsgTimer& timer) override {
        if (timer.code == TIMER_END) return FrameFade(m_frameId, 1, 0, FADE_SECONDS, FRAME_FADE_DESTROY);
        FrameFade(timer.code == TIMER_TITLE ? m_titleId : m_subtitleId, 0, 1, FADE_SECONDS);
        if (timer.code != TIMER_TITLE) return;
        FrameSetTimer(m_frameId, TIMER_SUBTITLE, 1);
        FrameSetTimer(m_frameId, TIMER_END, m_hold);
    }

    // Y grows upwards, so the subtitle gets the lower place. Both sides give up the same width to
    // keep the text in the middle: 1280 leaves 696, while 600 gives up a third on each side and
    // leaves 200.
    void OnFrameLayout(const FrameMsgLayout& layout) override {
        constexpr f32 GAP = 12, PARTY_WIDTH = 292;  // of the party's window, which stands on the right
        const f32 side = std::min(PARTY_WIDTH, layout.size.width / 3);
        const Size2f room{layout.size.width - 2 * side, layout.size.height};
        const f32 title = FrameMeasure(m_titleId, room).height, subtitle = FrameMeasure(m_subtitleId, room).height;
        const f32 bottom = (room.height - title - GAP - subtitle) / 2;
        FrameSetRect(m_subtitleId, {side, bottom}, {room.width, subtitle});
        FrameSetRect(m_titleId, {side, bottom + subtitle + GAP}, {room.width, title});
    }

    // The timers go first, since one still pending could fade a line in or start the closing fade
    // again.
    void Hide() const {
        for (const u32 timer : {TIMER_TITLE, TIMER_SUBTITLE, TIMER_END})
            FrameKillTimer(m_frameId, timer);
        FrameFade(m_frameId, 1, 0, 1, FRAME_FADE_DESTROY);
    }

private:
    FrameId AddLine(i32 code, const char16_t* text, i32 style, GrColor color) const {
        const FrameId id =
            FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT | CTLTEXT_STYLE_CENTER | CTLTEXT_STYLE_VCENTER, code,
                        CtlTextProc, text && *text ? text : nullptr);
        FrameSetTextStyle(id, style);
        CtlTextSetColor(id, &color);
        FrameSetOpacity(id, 0);
        return id;
    }

    FrameId m_titleId = 0, m_subtitleId = 0;
    f32 m_hold = 0;
};

constexpr FrameMsgProc GmLabelProc = UiCtlProc<CGmLabel>;

void Show(FrameId parentId, i32 childCode, const LabelCreate& create) {
    GmLabelHideAll();
    FrameCreate(parentId, FRAME_STYLE_FILL, childCode, GmLabelProc, &create);
}

struct MapKind {
    u32 markerType;
    u32 subtitle;
    bool isNamedInGame = false;  // and not only as an outpost
};
constexpr MapKind MAP_KINDS[] = {{0, 819},          {1, 23682},  {2, 23681, true},  {5, 31435},
                                 {6, 31435},        {7, 818},    {8, 1213},         {9, 820},
                                 {10, 32240},       {11, 31434}, {12, 23682},       {13, 32241},
                                 {14, 23681, true}, {15, 23682}, {18, 71287, true}, {19, 77605}};

// A type that isn't in the table, such as 3, gets an empty subtitle and isn't named in game.
MapKind GetMapKind(u32 markerType) {
    const auto found = std::ranges::find(MAP_KINDS, markerType, &MapKind::markerType);
    return found == std::end(MAP_KINDS) ? MapKind{markerType, TEXT_EMPTY} : *found;
}

const char16_t* EncodeGuild(const char16_t* name, const char16_t* tag) {
    return TextEncodeIdArgs(TEXT_GUILD, {{TEXT_STR1, name}, {TEXT_STR2, tag}});
}

}  // namespace

void GmLabelShow(FrameId parentId, i32 childCode, const UiMsgMapLabel& label) {
    Show(parentId, childCode,
         {.title = label.title,
          .subtitle = label.subtitle,
          .subtitleStyle = label.isHeader ? TEXT_STYLE_HEADER_2 : TEXT_STYLE_BANNER_SUB,
          .color = label.color,
          .hold = label.seconds > 0 ? label.seconds : 4});
}

void GmLabelShowMapTitle(FrameId parentId, i32 childCode) {
    constexpr u32 NAMELESS_MAP = 646;
    const u32 mapId = MissionCliGetMapId();
    const MissionRow& map = ConstMissionGetData(mapId);
    const MapKind kind = GetMapKind(GmMissionGetMarkerType(mapId));
    // An outpost of any kind passes, another map only if its kind is named in game. Leaving here
    // keeps an earlier label on screen, because only Show hides it.
    if (mapId == NAMELESS_MAP || (MissionCliGetMap() != MISSION_MAP_OUTPOST && !kind.isNamedInGame)) return;

    LabelCreate label{.title = TextEncodeId(map.name), .subtitle = TextEncodeId(kind.subtitle), .delay = 3, .hold = 6};
    const u32 hallGuild = kind.markerType == MISSION_CATEGORY_GUILD_HALL ? GuildCliGetHallGuild() : 0;
    // Without a hall guild or its name, the subtitle of the map's kind stays.
    if (hallGuild && GuildCliGetName(hallGuild)) {
        label.subtitle = EncodeGuild(GuildCliGetName(hallGuild), GuildCliGetTag(hallGuild));
        label.subtitleStyle = TEXT_STYLE_HEADER_2;
    }
    // This comes after the guild's line because it wraps whatever subtitle has been chosen so far.
    if (const GuildOutpostHolder* holder = map.factionThreshold ? GuildCliGetOutpostHolder(mapId) : nullptr) {
        label.subtitle = TextEncodeIdArgs(
            TEXT_HELD_BY, {{TEXT_CODED1, label.subtitle}, {TEXT_CODED2, EncodeGuild(holder->name, holder->tag)}});
        label.subtitleStyle = TEXT_STYLE_HEADER_2;
    }
    Show(parentId, childCode, label);
}

// The exchange empties s_labels before the loop, so a label that erases itself can't disturb the
// iteration, and none is told to go twice.
void GmLabelHideAll() {
    for (const CGmLabel* label : std::exchange(s_labels, {}))
        label->Hide();
}
