/*
 * Draws an agent's or a player's row: health and energy bars, name, ready mark and condition dots,
 * with the styles deciding which of these exist. SetAgent is the centre: it stores whom the row is
 * for, derives the state bits anew and passes the agent on to the children. Afterwards the bars
 * are read afresh on every frame update, while name colour, marks, dots and the ready mark follow
 * messages. For each bar a complete BarLook is computed first and then sent by ShowBar. Images are
 * shared statics that Register has to load before the frames using them are created.
 */
#include "Windows/Hud/GmAgentStatus.h"

#include <cmath>
#include <utility>

#include "Frame/Controls/CtlImageList.h"
#include "Game/Char/CharCli.h"
#include "Game/Char/CharCliAction.h"
#include "Game/Char/CharConditionWire.h"
#include "Game/Party/PartyCli.h"
#include "Graphics/GrFont.h"
#include "Text/ConstColor.h"
#include "Text/ConstHudFile.h"
#include "Ui/Controls/UiCtlProgress.h"
#include "View/AvApi.h"
#include "View/AvUiMsg.h"
#include "Windows/Chat/GmChat.h"
#include "Windows/Core/GmCoreAction.h"
#include "Windows/Core/GmWorld.h"
#include "Windows/Hud/GmHudInternal.h"

namespace {

// ---- The bars ----

constexpr u32 BAR_FULL = 2048;
// Sent in place of a team colour when the skin alone should decide how the bar looks.
constexpr u32 NO_TEAM = COLOR_IDS;

// These numbers go to the progress control unchanged, so they have to agree with its own skin
// numbering.
enum ESkin : u32 {
    SKIN_BLEEDING = 0,
    SKIN_DRAINED = 1,
    SKIN_DISABLED = 2,
    SKIN_ENERGY = 3,
    SKIN_HEALTH = UI_PROGRESS_STAT_SKIN_HEALTH,
    SKIN_POISONED = 7,
    SKIN_EMPTY = 8,
};

// Everything a bar shows at one moment. The defaults describe an empty, uncapped bar without team,
// text or arrows, so that {SKIN_DISABLED} is already a complete look.
struct BarLook {
    u32 skin;
    u32 team = NO_TEAM;
    u32 value = 0;
    u32 cap = BAR_FULL;
    const char16_t* text = nullptr;
    i32 arrows = 0;
};

// Sends every field, including the defaults, so that no text, arrows or team colour stays behind
// when a bar turns disabled or empty.
void ShowBar(FrameId barId, const BarLook& look) {
    CtlProgressSetValue(barId, look.value);
    CtlProgressSetCodedText(barId, look.text);
    FrameSendMsg(barId, UI_PROGRESS_STAT_MSG_SET_CAP, look.cap);
    FrameSendMsg(barId, UI_PROGRESS_STAT_MSG_SET_ARROWS, look.arrows);
    FrameSendMsg(barId, UI_PROGRESS_STAT_MSG_SET_TEAM, look.team);
    FrameSendMsg(barId, UI_PROGRESS_STAT_MSG_SET_SKIN, look.skin);
}

// Negative numbers give 0, and so does NaN, because its comparison with 0 is false.
f32 ToPart(f32 number) {  // 0 to 1, whatever it was
    return number > 0 ? std::min(number, 1.0f) : 0;
}
// Scales to the maximum that CreateBar sets: 0.5 becomes 1024, and anything from 1 up becomes
// 2048.
u32 ToBarValue(f32 part) {
    return static_cast<u32>(std::lround(ToPart(part) * BAR_FULL));
}

// `reach` is the part of the bar that a wound has left of it, or 0 for no such wound.
void FillBar(BarLook* look, const AvStat& stat, f32 reach) {
    // stat.value is the ceiling for the fraction. With fraction 0.9 and value 1, the bar gets 1843
    // of a cap of 2048; with a reach of 0.8 both shrink, to 1475 of 1638, so the wounded part
    // stays visibly out of use.
    const f32 shown = std::min(stat.fraction, stat.value);
    look->value = ToBarValue(reach ? reach * shown : shown);
    look->cap = ToBarValue(reach ? reach : stat.value);
}

// Adds the points as text and the rate as arrows, negative when the stat is falling. The rate is a
// part of the maximum: at 0.0125 of 480 points, 6 points change, which makes 3 arrows at 2 points
// each.
void AddNumbers(BarLook* look, const AvStat& stat, f32 pointsAnArrow, u32 leastPoints) {
    constexpr f32 MOST_ARROWS = 100;
    const double exact = double{ToPart(std::min(stat.fraction, stat.value))} * stat.maximum;
    // The small addition makes up for float fractions just below a whole number: 0.29f of 100
    // comes to 28.999999 and would otherwise be cut to 28. leastPoints keeps a living character
    // with a sliver of health from showing 0.
    const u32 points = std::max(static_cast<u32>(exact + 0.001), leastPoints);
    look->text = HudNumberText(stat.status & CHAR_STATUS_DEAD ? 0 : points);
    const f32 arrows = stat.rate * static_cast<f32>(stat.maximum) / pointsAnArrow;
    // Clamping comes before rounding, so that an extreme rate can't overflow the integer.
    look->arrows = static_cast<i32>(std::lround(std::clamp(arrows, -MOST_ARROWS, MOST_ARROWS)));
}

// ---- The mark of a player who is ready ----

class CReady : public CUiCtl {
public:
    static void Register() { s_imageList = UiCutImages(FILE_STATUS_READY, {128, 32}, {32, 32}, 3); }
    static void Unregister() { HandleClose(std::exchange(s_imageList, {})); }

private:
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        // The second of the three images is the mark, stretched from 32 by 32 to the size of the
        // frame.
        if (UiIsLayer(draw, FRAME_IMAGE_LAYER))
            FrameAddImage(m_frameId, draw.clientRect, s_imageList, 1, FRAME_IMAGE_LAYER);
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override { *measure.size = {24, 24}; }

    static inline HFrameImageList s_imageList;
};

constexpr FrameMsgProc GmAgentStatusReadyProc = UiCtlProc<CReady>;

// ---- The dots ----

class CGmAgentStatusDot : public CUiCtl {
    // The dots take consecutive child codes from CHILD_DOT on, so nothing else may use a code
    // after it.
    static constexpr i32 CHILD_COMBO = 0, CHILD_DOT = 1;
    // The position of a flag is also its image index and its offset from CHILD_DOT. Reordering the
    // flags therefore needs the same change in the image, whose 32 by 32 pixels hold just four
    // cells.
    static constexpr u32 DOT_FLAGS[] = {CHAR_CONDITION_WARDED, CHAR_CONDITION_WEAKENED, CHAR_CONDITION_CURSED,
                                        CHAR_CONDITION_ARMED};
    static constexpr f32 SIZE = 16;

public:
    static void Register() {
        // Combo state 0 means none and has no image, hence one image fewer than there are states.
        s_comboImageList = UiCutImages(FILE_STATUS_COMBO, {32, 32}, {16, 16}, CHAR_COMBO_STATES - 1);
        s_dotImageList = UiCutImages(FILE_STATUS_DOTS, {32, 32}, {16, 16}, arrsize(DOT_FLAGS));
    }
    static void Unregister() {
        HandleClose(std::exchange(s_comboImageList, {}));
        HandleClose(std::exchange(s_dotImageList, {}));
    }

private:
    void OnFrameCreate(FrameParam) override {
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
        const CtlImageListImage combo{s_comboImageList, 0};
        FrameCreate(m_frameId, FRAME_STYLE_HIDDEN, CHILD_COMBO, CtlImageListProc, &combo);
        // Every dot is created up front and hidden; later changes just show or hide them.
        for (u32 i = 0; i < arrsize(DOT_FLAGS); ++i) {
            const CtlImageListImage dot{s_dotImageList, i};
            FrameCreate(m_frameId, FRAME_STYLE_HIDDEN, CHILD_DOT + static_cast<i32>(i), CtlImageListProc, &dot);
        }
    }
    // Packs the visible dots from the right edge leftwards, without gaps for hidden ones. In a
    // frame of 48 by 20 the first visible child lands at x 32 and y 2, the next at x 16.
    void OnFrameLayout(const FrameMsgLayout& layout) override {
        const f32 side = std::min(layout.size.height, SIZE);
        f32 x = layout.size.width;
        UiForEachChild(m_frameId, [&](FrameId id) {
            if (FrameIsShown(id)) FrameSetRect(id, {x -= side, (layout.size.height - side) / 2}, {side, side});
        });
    }
    // The width grows with the visible dots, so the row gives no space to hidden ones: two dots at
    // a height of 22 ask for 32 by 16, and none ask for a width of 0.
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        const f32 side = std::min(measure.maxSize.height, SIZE);
        *measure.size = {0, side};
        UiForEachChild(m_frameId, [&](FrameId id) { measure.size->width += FrameIsShown(id) ? side : 0; });
    }

    void SetAgent(u32 agentId) {
        m_agentId = agentId;
        // For anything but a character both values are 0, which hides whatever the previous agent
        // had.
        const bool isCharacter = AvFindChar(agentId);
        SetFlags(isCharacter ? AvGetCharFlags(agentId) : 0);
        SetComboState(isCharacter ? AvGetComboState(agentId) : 0);
    }
    void OnFlags(const UiMsgCharFlags& change) const {
        if (change.agentId == m_agentId) SetFlags(change.flags);
    }
    // A state reported for another agent therefore clears the one shown here.
    void OnComboState(const UiMsgAgentValue& change) const {  // only one agent has one
        SetComboState(change.agentId == m_agentId ? change.value : 0);
    }
    void SetFlags(u32 flags) const {
        for (u32 i = 0; i < arrsize(DOT_FLAGS); ++i)
            Show(CHILD_DOT + static_cast<i32>(i), flags & DOT_FLAGS[i]);
    }
    void SetComboState(u32 comboState) const {
        // States beyond the known range hide the image rather than index past the list. State 1
        // uses image 0.
        const bool hasOne = comboState && comboState < CHAR_COMBO_STATES;
        if (hasOne) CtlImageListSetImageIndex(Child(CHILD_COMBO), comboState - 1);
        Show(CHILD_COMBO, hasOne);
    }

    static inline HFrameImageList s_comboImageList, s_dotImageList;
    u32 m_agentId = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<AGENT_STATUS_DOT_MSG_SET_AGENT, &CGmAgentStatusDot::SetAgent>(),
                                             UiOn<UI_MSG_CHAR_FLAGS_CHANGED, &CGmAgentStatusDot::OnFlags>(),
                                             UiOn<UI_MSG_AGENT_COMBO_STATE, &CGmAgentStatusDot::OnComboState>()};
};

// ---- All of it ----

class CGmAgentStatus : public CUiCtl {
    enum EChild : i32 { CHILD_ACTIONS, CHILD_READY, CHILD_NAME, CHILD_HEALTH, CHILD_ENERGY, CHILD_DOTS };
    // Bits of m_state. DISABLED is set from outside and outlasts a change of agent; the others are
    // derived again for the new one.
    enum EState : u32 { DEAD = 0x1, DISABLED = 0x2, HOVERED = 0x4, OUT_OF_RANGE = 0x8, TARGETED = 0x10 };
    static constexpr f32 HEIGHT = 22, ENERGY_HEIGHT = 12;

    void OnFrameCreate(FrameParam createParam) override {
        constexpr u32 STYLES = FRAME_STYLE_PARENT_LAYOUT;
        if (Has(AGENT_STATUS_STYLE_ACTIONS)) FrameCreate(m_frameId, STYLES, CHILD_ACTIONS, GmCoreActionProc);
        if (Has(AGENT_STATUS_STYLE_SHOW_ENERGY)) CreateBar(CHILD_ENERGY);
        if (Has(AGENT_STATUS_STYLE_SHOW_HEALTH)) CreateBar(CHILD_HEALTH);
        // A row with numbers has neither name nor dots. Messages to the children are sent by code
        // regardless of which ones the styles have created.
        if (!Has(AGENT_STATUS_STYLE_NUMBERS)) {
            if (!Has(AGENT_STATUS_STYLE_NO_DOTS)) FrameCreate(m_frameId, STYLES, CHILD_DOTS, GmAgentStatusDotProc);
            const u32 styles = STYLES | Pass(AGENT_STATUS_STYLE_NO_DOTS, PARTY_ENTRY_STYLE_NO_LEVEL) |
                               Pass(AGENT_STATUS_STYLE_DIM, PARTY_ENTRY_STYLE_DIM) |
                               Pass(AGENT_STATUS_STYLE_ABSENT, PARTY_ENTRY_STYLE_CHARACTER);
            FrameCreate(m_frameId, styles, CHILD_NAME, GmPartyEntryProc);
            Send(CHILD_NAME, PARTY_ENTRY_MSG_SET_TEXT_FLAGS, GR_TEXT_SHADOW_DOWN_RIGHT);
        }
        // This comes last because the children have to exist to receive the agent. The create
        // parameter is the agent id itself, not a pointer.
        ShowAgent(createParam.Value());
    }
    // Health and energy are polled here, so the bars need no message when either changes.
    void OnFrameUpdate(const FrameMsgUpdate&) override { UpdateBars(); }
    void OnFrameMouseHover(bool isHovered) override { SetState(HOVERED, isHovered); }
    void OnFrameEnable(bool isEnabled) override { TakeMouse(isEnabled); }

    void OnFrameMouseDown(const FrameMsgMouse& mouse) override {
        if (!UiIsClick(mouse)) return;
        const bool hasNumbers = Has(AGENT_STATUS_STYLE_NUMBERS), isDouble = UiIsDoubleClick(mouse);
        if (hasNumbers && GmChatIsCalloutKeyDown() && AvIsCharacter(m_agentId)) CallOut();
        // A row set up by player sends the player number, under its own message below; otherwise
        // the agent id goes out.
        UiMsgGameSelect select{UiMsgGameSelect::FLAG_DUE_TO_CLICK, m_player ? m_player : m_agentId};
        if (isDouble) select.flags |= UiMsgGameSelect::FLAG_DBL_CLICK;
        // A double click interacts with the agent, but not in a row with numbers, where clicks
        // merely select.
        if (!isDouble || hasNumbers) select.flags |= UiMsgGameSelect::FLAG_NO_INTERACT;
        // Handlers of the broadcast may destroy this frame. The id is kept in a local so that no
        // member is touched afterwards, and it is checked before the notification.
        const FrameId frameId = m_frameId;
        FrameBroadcastMsg(m_player ? UI_MSG_GAME_SELECT_PLAYER : UI_MSG_GAME_SELECT, &select);
        if (HudIsOutpost() && FrameIsValid(frameId)) FrameNotify(frameId, AGENT_STATUS_NOTIFY_SELECTED, 1);
    }

    void Arrange(CUiRoom& room) override {
        room.Left(CHILD_ACTIONS);
        if (IsShown(CHILD_ACTIONS)) room.Inset(3, FRAME_MARGIN_LEFT);
        // With both bars, energy takes the bottom 12 and health the 22 above it. With one bar,
        // both calls refer to the full room, but just one of the children exists.
        if (HasBothBars())
            room.Bottom(CHILD_ENERGY, {.height = ENERGY_HEIGHT});
        else
            room.Rest(CHILD_ENERGY);
        room.Rest(CHILD_HEALTH);

        // From here on the children lie over the health bar, inside its edges.
        room.Inset(3, FRAME_MARGIN_LEFT);
        room.Inset(4, FRAME_MARGIN_RIGHT);
        room.Left(CHILD_READY);
        room.Right(CHILD_DOTS);
        if (IsShown(CHILD_DOTS)) room.Inset(4, FRAME_MARGIN_RIGHT);
        // Characters have their names at the left, other agents in the middle. An absent character
        // has no agent to ask, so its style decides.
        const bool isCharacter = Has(AGENT_STATUS_STYLE_ABSENT) || AvGetType(m_agentId) == AV_TYPE_CHAR;
        if (isCharacter) room.Inset(2, FRAME_MARGIN_LEFT);
        room.Place(CHILD_NAME, FRAME_MARGIN_CENTER | (isCharacter ? FRAME_MARGIN_LEFT : 0));
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        *measure.size =
            Has(AGENT_STATUS_STYLE_BAR_SIZE) ? HudMeasureBar(measure.maxSize) : Size2f{measure.maxSize.width, HEIGHT};
        if (HasBothBars()) measure.size->height += ENERGY_HEIGHT;
    }

    bool Has(u32 style) const { return FrameTestStyles(m_frameId, style); }
    bool HasBothBars() const { return Has(AGENT_STATUS_STYLE_SHOW_ENERGY) && Has(AGENT_STATUS_STYLE_SHOW_HEALTH); }
    u32 Pass(u32 ownStyle, u32 childStyle) const { return Has(ownStyle) ? childStyle : 0; }
    void SendToBars(u32 msgId, u32 value) const {
        Send(CHILD_HEALTH, msgId, value);
        Send(CHILD_ENERGY, msgId, value);
    }
    // The second argument sets mouse flags and the third clears them, so exactly one of the two is
    // nonzero.
    void TakeMouse(bool takes) const {
        FrameSetMouseFlags(m_frameId, takes ? FRAME_MOUSE_DEFAULT : 0, takes ? 0 : FRAME_ALL_FLAGS);
    }

    // The maximum of 2048 belongs with ToBarValue; values and caps are given on that scale.
    void CreateBar(EChild child) const {
        const u32 styles = FRAME_STYLE_PARENT_LAYOUT | UI_PROGRESS_STAT_STYLE_FULL_TEXT |
                           Pass(AGENT_STATUS_STYLE_BAR_SIZE, UI_PROGRESS_STAT_STYLE_WIDE) |
                           Pass(AGENT_STATUS_STYLE_DIM, UI_PROGRESS_STAT_STYLE_DIM) |
                           Pass(AGENT_STATUS_STYLE_OPEN_RIGHT, UI_PROGRESS_STAT_STYLE_OPEN_RIGHT) |
                           Pass(AGENT_STATUS_STYLE_OPEN_LEFT, UI_PROGRESS_STAT_STYLE_OPEN_LEFT);
        CtlProgressSetMax(UiCreatePassive(m_frameId, styles, child, UiCtlProgressStatProc, {}, -1), BAR_FULL);
    }

    // ---- What it is told ----

    void ShowAgent(u32 agentId) { SetAgent(agentId, 0); }
    // The agent is looked up once, here. The player number is kept beside it because selection,
    // name and the ready mark go by player.
    void ShowPlayer(u32 player) { SetAgent(CharCliPlayerGetAgent(player), player); }
    void SetTargeted(bool isTargeted) { SetState(TARGETED, isTargeted); }
    void SetName(const char16_t* name) const { Send(CHILD_NAME, PARTY_ENTRY_MSG_SET_NAME, name); }
    void SetProfessions(const GmProfessionLevel& character) const {
        Send(CHILD_NAME, PARTY_ENTRY_MSG_SET_PROFESSIONS, &character);
    }
    void OnAppeared(u32 agentId) { SetInRange(agentId, true); }
    void OnVanished(u32 agentId) { SetInRange(agentId, false); }
    void SetInRange(u32 agentId, bool isInRange) {
        if (agentId == m_agentId && Has(AGENT_STATUS_STYLE_TRACK_RANGE)) SetState(OUT_OF_RANGE, !isInRange);
    }
    void OnFlags(const UiMsgCharFlags& change) {
        // Changes to other flags are ignored here; the dots receive the same message themselves.
        if (change.agentId == m_agentId && change.changed & CHAR_STATUS_DEAD)
            SetState(DEAD, change.flags & CHAR_STATUS_DEAD);
    }
    void OnTarget(const UiMsgTargetChanged& change) { OnTargetChanged(change.manualTarget); }

    void SetAgent(u32 agentId, u32 player) {
        if (std::exchange(m_agentId, agentId) != agentId) {  // so that the old colours don't fade into the new
            SendToBars(UI_PROGRESS_STAT_MSG_SET_TEAM, NO_TEAM);
            SendToBars(UI_PROGRESS_STAT_MSG_SET_SKIN, UI_CTL_PROGRESS_STAT_SKINS);
        }
        m_player = player;
        // This and the calls below read m_agentId and m_player, so both have to be stored by now.
        UpdateFlags();
        Send(CHILD_ACTIONS, CORE_ACTION_MSG_SET_AGENT, agentId);
        Send(CHILD_NAME, player ? PARTY_ENTRY_MSG_SET_PLAYER : PARTY_ENTRY_MSG_SET_AGENT, player ? player : agentId);
        Send(CHILD_DOTS, AGENT_STATUS_DOT_MSG_SET_AGENT, agentId);
        TakeMouse(true);
        UpdateReady();
        UpdateBars();
        FrameInvalidateLayout(m_frameId);
        // Runs last so that an outpost's parent learns of the selection if the new agent is
        // already the manual target.
        OnTargetChanged(AvGetManualTarget());
    }

    void SetEnabled(bool isEnabled) {
        // The state has to change before UpdateBars, which picks the disabled look from it.
        SetState(DISABLED, !isEnabled);
        if (const FrameId dotsId = Child(CHILD_DOTS)) FrameShow(dotsId, isEnabled);
        Send(CHILD_NAME, PARTY_ENTRY_MSG_SET_VISIBLE, isEnabled);
        // In an outpost even a disabled row can still be clicked.
        TakeMouse(isEnabled || HudIsOutpost());
        UpdateBars();
    }

    // In an outpost the list's own selection is what counts, and only the parent clears it.
    void OnTargetChanged(u32 target) {
        // The test for 0 keeps a row without an agent from counting as chosen when there is no
        // target.
        const bool isTarget = target && target == m_agentId;
        if (isTarget || HudIsGameMap()) SetState(TARGETED, isTarget);
        if (isTarget && HudIsOutpost()) FrameNotify(m_frameId, AGENT_STATUS_NOTIFY_SELECTED, 1);
    }

    void CallOut() const {
        // Death replaces the other callouts. The living get one for each bar the row shows.
        if (AvGetCharFlags(m_agentId) & CHAR_STATUS_DEAD) return CharCliSendCallout(CHAR_CALLOUT_DEAD, m_agentId);
        if (Has(AGENT_STATUS_STYLE_SHOW_HEALTH)) CharCliSendCallout(CHAR_CALLOUT_HEALTH, m_agentId);
        if (Has(AGENT_STATUS_STYLE_SHOW_ENERGY)) CharCliSendCallout(CHAR_CALLOUT_ENERGY, m_agentId);
    }

    // ---- What it shows ----

    void UpdateFlags() {
        m_state &= DISABLED;
        if (AvGetCharFlags(m_agentId) & CHAR_STATUS_DEAD) m_state |= DEAD;
        if (m_agentId && m_agentId == AvGetManualTarget()) m_state |= TARGETED;
        if (FrameIsHovered(m_frameId)) m_state |= HOVERED;
        if (Has(AGENT_STATUS_STYLE_TRACK_RANGE) && !AvValidate(m_agentId)) m_state |= OUT_OF_RANGE;
        ShowState();
    }
    void SetState(EState state, bool isSet) {
        // Returning early spares the messages when nothing changes, and also guarantees that the
        // XOR below flips the bit the right way.
        if (bool(m_state & state) == isSet) return;
        m_state ^= state;
        ShowState();
    }
    void ShowState() const {
        Send(CHILD_NAME, PARTY_ENTRY_MSG_SET_COLOR, GetNameColor());
        if (!Has(AGENT_STATUS_STYLE_HIGHLIGHT)) return;
        SendToBars(UI_PROGRESS_STAT_MSG_MARK, bool(m_state & HOVERED));
        SendToBars(UI_PROGRESS_STAT_MSG_MARK2, bool(m_state & TARGETED));
    }
    // The order of the tests is the priority: a dead agent that is also the target stays grey, not
    // yellow.
    GrColor GetNameColor() const {
        if (m_state & DISABLED) return 0xFF808080;
        if (m_state & DEAD) return 0xFFA0A0A0;
        if (m_state & OUT_OF_RANGE) return 0xFFC0C0C0;
        return m_state & TARGETED && Has(AGENT_STATUS_STYLE_HIGHLIGHT) ? 0xFFFFEB46 : 0xFFFFFFFF;
    }

    void UpdateReady() const {
        // Without a player the party stays 0, which ends the condition below before any party
        // lookup.
        const u32 party = m_player ? PartyCliGetPartyId() : 0;
        const bool isReady = party && PartyCliFindPlayer(party, m_player) && m_agentId != CharCliAgentGetControlled() &&
                             HudIsOutpost() && !MissionCliIsObserver() && PartyCliIsPlayerReady(party, m_player);
        // The child's existence is the record of the current state, so no separate flag is kept.
        // The layout is redone just when the mark comes or goes.
        if (isReady == bool(Child(CHILD_READY))) return;
        if (isReady)
            UiCreatePassive(m_frameId, FRAME_STYLE_PARENT_LAYOUT, CHILD_READY, GmAgentStatusReadyProc, {}, 1);
        else
            UiDestroyChild(m_frameId, CHILD_READY);
        FrameInvalidateLayout(m_frameId);
    }

    void UpdateBars() const {
        if (const FrameId id = Child(CHILD_ENERGY)) ShowBar(id, GetEnergyLook());
        if (const FrameId id = Child(CHILD_HEALTH)) ShowBar(id, GetHealthLook());
    }
    BarLook GetEnergyLook() const {
        constexpr f32 POINTS_AN_ARROW = 0.33f;  // a second
        if (m_state & DISABLED) return {SKIN_DISABLED};
        if (!AvIsCharacter(m_agentId)) return {SKIN_EMPTY};
        const AvStat energy = AvGetEnergy(m_agentId);
        BarLook look{SKIN_ENERGY};
        FillBar(&look, energy, 0);
        if (Has(AGENT_STATUS_STYLE_NUMBERS)) AddNumbers(&look, energy, POINTS_AN_ARROW, 0);
        return look;
    }
    // Disabled comes first, then agents without character data: the absent style gives these a
    // full bar, other rows an empty one.
    BarLook GetHealthLook() const {
        constexpr f32 POINTS_AN_ARROW = 2, DEEP_WOUND_REACH = 0.8f;
        constexpr u32 TEAM_UNSEEN = 7;
        if (m_state & DISABLED) return {SKIN_DISABLED};
        if (!AvIsCharacter(m_agentId))
            return Has(AGENT_STATUS_STYLE_ABSENT) ? BarLook{.skin = SKIN_HEALTH, .value = BAR_FULL}
                                                  : BarLook{SKIN_EMPTY};
        const AvStat health = AvGetCharStatus(m_agentId);
        BarLook look{SKIN_HEALTH};
        // A team colour takes the place of the condition skins. Among those poison wins over
        // bleeding, and bleeding over drained, as the bar can wear one at a time. Agents out of
        // view, and teams above 7, share colour 7.
        if (Has(AGENT_STATUS_STYLE_TEAM_COLOR))
            look.team = AvFindChar(m_agentId) ? std::min(AvGetTeamColour(m_agentId), TEAM_UNSEEN) : TEAM_UNSEEN;
        else if (health.status & CHAR_CONDITION_POISONED)
            look.skin = SKIN_POISONED;
        else if (health.status & CHAR_CONDITION_BLEEDING)
            look.skin = SKIN_BLEEDING;
        else if (health.status & CHAR_CONDITION_DRAINED)
            look.skin = SKIN_DRAINED;
        // A deep wound leaves the bar 0.8 of its length; the 0 otherwise means unshortened, not
        // empty.
        FillBar(&look, health, health.status & CHAR_CONDITION_DEEP_WOUND ? DEEP_WOUND_REACH : 0);
        // The least of 1 is for health alone; energy may well show 0.
        if (Has(AGENT_STATUS_STYLE_NUMBERS)) AddNumbers(&look, health, POINTS_AN_ARROW, 1);
        return look;
    }

    u32 m_agentId = 0;
    u32 m_player = 0;  // 0: it was given the agent
    u32 m_state = 0;

public:
    // The target arrives in two ways: from the game's own change, and from the parent through
    // AGENT_STATUS_MSG_SET_TARGETED, which is how a selection in an outpost gets cleared.
    static constexpr UiHandler HANDLERS[] = {UiOn<AGENT_STATUS_MSG_SET_AGENT, &CGmAgentStatus::ShowAgent>(),
                                             UiOn<AGENT_STATUS_MSG_SET_PLAYER, &CGmAgentStatus::ShowPlayer>(),
                                             UiOn<AGENT_STATUS_MSG_SET_ENABLED, &CGmAgentStatus::SetEnabled>(),
                                             UiOn<AGENT_STATUS_MSG_SET_TARGETED, &CGmAgentStatus::SetTargeted>(),
                                             UiOn<AGENT_STATUS_MSG_SET_NAME, &CGmAgentStatus::SetName>(),
                                             UiOn<AGENT_STATUS_MSG_SET_PROFESSIONS, &CGmAgentStatus::SetProfessions>(),
                                             UiOn<UI_MSG_AGENT_VIEW_CREATED, &CGmAgentStatus::OnAppeared>(),
                                             UiOn<UI_MSG_AGENT_VIEW_DESTROYED, &CGmAgentStatus::OnVanished>(),
                                             UiOn<UI_MSG_CHAR_FLAGS_CHANGED, &CGmAgentStatus::OnFlags>(),
                                             UiOn<UI_MSG_TARGET_CHANGED, &CGmAgentStatus::OnTarget>(),
                                             UiOn<UI_MSG_PARTY_PLAYER_READY, &CGmAgentStatus::UpdateReady>(),
                                             UiOn<FRAME_MSG_UPDATE, &CGmAgentStatus::OnFrameUpdate>()};
};

}  // namespace

u32 GmAgentStatusProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CGmAgentStatus>(hdr, msg, out);
}

// The dots also work apart from the row: they follow flag and combo changes themselves once
// AGENT_STATUS_DOT_MSG_SET_AGENT has named an agent.
u32 GmAgentStatusDotProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CGmAgentStatusDot>(hdr, msg, out);
}
