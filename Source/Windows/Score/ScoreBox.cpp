/*
 * Shows small boxes with a value or a running time, an icon in a team's color and a label, in a
 * row at a screen edge. CScoreBoxes keeps a child frame per box id: the first message for an id
 * creates a CScoreBox, later ones are passed on to it as BOX_MSG_SET. Either way CScoreBox::Set
 * creates, updates or destroys the box's children to match the message and lays them out anew.
 * Only a later message can set off a pulse.
 */
#include <algorithm>
#include <string>

#include "Frame/Controls/CtlImg.h"
#include "Frame/Controls/CtlText.h"
#include "Game/Mission/MsCliMatch.h"
#include "Game/UiMsg.h"
#include "Graphics/GrFont.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrTexture.h"
#include "Text/ConstColor.h"
#include "Text/ConstFont.h"
#include "Text/ConstTime.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Controls/UiCtlTip.h"
#include "Ui/Core/UiCtl.h"
#include "Windows/Compass/CompassQuestEffect.h"
#include "Windows/Score/Score.h"

namespace {

constexpr f32 ICON_SIDE = 52;

// ---- One box; const UiMsgScoreBoxSet* ----

constexpr u32 BOX_MSG_SET = FRAME_MSG_EX;  // UiMsgScoreBoxSet

class CScoreBox : public CUiCtl {
    enum EChild : i32 { CHILD_PULSE, CHILD_ICON, CHILD_TIME, CHILD_VALUE, CHILD_LABEL };
    static constexpr f32 GAP = 4, TICK_SECONDS = 0.5f;

public:
    static void Register() {
        constexpr u32 FILE_ICONS = 332780, COUNT = 18;
        ASSERT(!s_iconImageList);
        // Nine cells of 52 fit in 512 and two in 128, which makes the 18 images. The list is
        // shared by all boxes, hence the assertion that it is not made twice.
        s_iconImageList = UiCutImages(FILE_ICONS, {512, 128}, {52, 52}, COUNT);
    }
    static void Unregister() { HandleClose(std::exchange(s_iconImageList, {})); }

private:
    // The value goes before the time. With neither there it still names CHILD_TIME, so callers
    // must check that the child exists.
    i32 GetText() const { return Child(CHILD_VALUE) ? CHILD_VALUE : CHILD_TIME; }

    void OnFrameCreate(FrameParam createParam) override {
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
        // Framing is only noted here; OnPostCreate puts it into effect.
        Set(*createParam.As<const UiMsgScoreBoxSet>(), false);
    }
    void OnFrameTimer(const FrameMsgTimer&) override { ShowTime(); }

    Size2f MeasureText(Size2f room) const {
        if (!Child(GetText())) return {};
        if (!Child(CHILD_ICON) || !m_isFramed) return FrameMeasure(Child(GetText()), {});
        // A framed box with an icon holds its text to the room beside the icon: 98 of 150 units.
        return FrameMeasure(Child(GetText()), {std::max(room.width - ICON_SIDE, 0.0f), room.height});
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        const f32 label = Child(CHILD_LABEL) ? FrameMeasure(Child(CHILD_LABEL), measure.maxSize).height : 0;
        const f32 text = MeasureText(measure.maxSize).height, icon = Child(CHILD_ICON) ? ICON_SIDE : 0;
        *measure.size = {measure.maxSize.width, label + GAP + std::max(text, icon)};
    }
    void Arrange(CUiRoom& room) override {
        room.Top(CHILD_LABEL);
        room.Gap(GAP);
        Rect4f margins = room.GetRect();
        const FrameId textId = Child(GetText()), iconId = Child(CHILD_ICON);
        const Size2f size = MeasureText({margins.Width(), margins.Height()});
        if (textId && iconId) {
            // Framed, text and icon are centred together; unframed, the text alone is, and the
            // icon follows on its right. In a width of 150 with a text of 40, the lead is 55 - 26
            // = 29 when framed, so both fill 29 to 121; unframed the text starts at 55. A negative
            // lead is raised to 0, which keeps a wide text from starting left of the box.
            const f32 lead = (margins.Width() - size.width) / 2 - (m_isFramed ? ICON_SIDE / 2 : 0);
            FrameMarginsInset(std::max(lead, 0.0f), FRAME_MARGIN_LEFT, &margins);
        }
        const bool isAlone = !textId || !iconId;
        // Hangs the frame from the upper edge, as y grows upwards, and moves the left margin past
        // it; so the text has to be placed before the icon. A lone one is centred instead.
        const auto place = [&](FrameId id, Size2f dims) {
            if (!id) return;
            const f32 x = isAlone ? (margins.left + margins.right - dims.width) / 2 : margins.left;
            FrameSetRect(id, {x, margins.top - dims.height}, dims);
            if (id == textId && Child(CHILD_PULSE))
                FrameSetRect(Child(CHILD_PULSE), {x, margins.top - dims.height}, dims);
            margins.left += dims.width;
        };
        place(textId, size);
        place(iconId, {ICON_SIDE, ICON_SIDE});
    }

    // ---- What it shows ----

    void OnPostCreate() { SetFramed(m_isFramed); }
    void Change(const UiMsgScoreBoxSet& box) { Set(box, true); }
    // The order counts: SetValue has to settle whether there is a value before the choice between
    // value and time is made below.
    void Set(const UiMsgScoreBoxSet& msg, bool pulses) {
        const MissionScoreBox& box = msg.box;
        m_boxId = msg.boxId;
        const bool isFramed = box.flags & MISSION_SCORE_FRAMED;
        if (m_isFramed != isFramed && pulses) SetFramed(isFramed);
        m_isFramed = isFramed;
        SetLabel(box);
        SetValue(box, pulses);
        SetIcon(box);
        // Stops the timer before the time's text may be destroyed; ShowTime, which writes to that
        // text, starts it again if it is still wanted.
        FrameKillTimer(m_frameId, 0);
        if (box.flags & MISSION_SCORE_TIMER && !Child(CHILD_VALUE)) {  // there is room for one of the two
            if (!Child(CHILD_TIME)) CreateText(CHILD_TIME, CTLTEXT_STYLE_SINGLE_LINE, TEXT_STYLE_HEADER_2);
            // Forgets what was shown, so that ShowTime writes the text even into a frame that was
            // just created.
            m_seconds = ~0u;
            ShowTime();
        } else {
            UiDestroyChild(m_frameId, CHILD_TIME);
        }
        Rearrange();
    }
    void SetFramed(bool isFramed) {
        if (isFramed && !m_tipClass) m_tipClass = FrameSubclass(m_frameId, UiCtlTipProc);
        if (!isFramed && m_tipClass) FrameUnsubclass(m_frameId, std::exchange(m_tipClass, 0));
    }
    FrameId CreateText(i32 childCode, u32 styles, i32 textStyle) const {
        const FrameId textId = FrameCreate(m_frameId, styles | UI_STYLE_IN_LAYOUT, childCode, CtlTextProc);
        FrameSetTextStyle(textId, textStyle);
        CtlTextSetFlags(textId, GR_TEXT_OUTLINE);
        return textId;
    }
    void SetLabel(const MissionScoreBox& box) const {
        if (!*box.label) return UiDestroyChild(m_frameId, CHILD_LABEL);
        if (!Child(CHILD_LABEL)) CreateText(CHILD_LABEL, CTLTEXT_STYLE_CENTER, TEXT_STYLE_HEADER_2);
        CtlTextSetCodedText(Child(CHILD_LABEL), box.label);
        CtlTextSetColor(Child(CHILD_LABEL), &box.labelColor);
    }
    void SetValue(const MissionScoreBox& box, bool pulses) {
        // Compared before it is stored, and stored even when empty: going from 5 to nothing and
        // back to 5 counts as new and pulses again.
        const bool isNew = m_value != box.value;
        m_value = box.value;
        if (!*box.value) return UiDestroyChild(m_frameId, CHILD_VALUE);
        if (!Child(CHILD_VALUE)) CreateText(CHILD_VALUE, CTLTEXT_STYLE_VCENTER, TEXT_STYLE_BODY);
        const FrameId valueId = Child(CHILD_VALUE);
        CtlTextSetCodedText(valueId, box.value);
        CtlTextSetColor(valueId, &box.valueColor);
        FrameSetTextStyle(valueId, box.flags & MISSION_SCORE_LARGE ? TEXT_STYLE_BANNER : TEXT_STYLE_BODY);
        if (!isNew || !pulses) return;
        // Measured after text and style are set, as both can change the height. An earlier pulse
        // is destroyed first, since its child code is used again.
        const f32 size = 2 * FrameMeasure(valueId, {}).height;
        UiDestroyChild(m_frameId, CHILD_PULSE);
        FrameSetLayer(FrameCreate(m_frameId, 0, CHILD_PULSE, CompassQuestEffectProc, &size), 1);
    }
    void SetIcon(const MissionScoreBox& box) const {
        constexpr u32 ICONS = 18, COLOR_OF_NO_TEAM = 7;
        constexpr u32 WITHOUT_PICTURE = 1 << 11 | 1 << 12 | 1 << 13 | 1 << 15;
        UiDestroyChild(m_frameId, CHILD_ICON);
        // The range is checked first, which also keeps the shift below 32. The mask marks 11, 12,
        // 13 and 15: for icon 12, the shift brings its bit to the lowest place and the icon is
        // left out.
        if (box.icon >= ICONS || WITHOUT_PICTURE >> box.icon & 1) return;
        Size2f texSize;
        Coord2f texOrigin;
        const HGrTexture texture = FrameImageListExtractImage(s_iconImageList, box.icon, &texSize, &texOrigin);
        const ConstColorInfo& team = ConstColorGetTeamInfo(box.teamColorId ? box.teamColorId : COLOR_OF_NO_TEAM);
        GrTextureAdjustColor(texture, team.brightness, team.contrast, team.hue, team.saturation, team.value);
        const u32 op = GR_TEXOP_BLEND, flags = GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_MODEL_ALPHA;
        const HGrMaterial material = GrMaterialCreate(1, &texture, &op, &flags, nullptr, nullptr, GR_MATERIAL_FLAT, 0);
        const CtlImgImage image{material, texSize, texOrigin, {ICON_SIDE, ICON_SIDE}};
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_ICON, CtlImgProc, &image);
        HandleClose(material);
        HandleClose(texture);
    }
    void ShowTime() {
        const u32 seconds = MissionCliGetScoreTimer(m_boxId) / 1000;
        // The timer runs twice a second, but the text is written only when the whole second has
        // changed: 61500 and 61999 both give 61.
        if (std::exchange(m_seconds, seconds) != seconds)
            CtlTextSetCodedText(Child(CHILD_TIME), ConstTimeFormatSeconds(seconds));
        FrameRestartTimer(m_frameId, 0, TICK_SECONDS);
    }

    static inline HFrameImageList s_iconImageList;

    u32 m_boxId = 0;
    bool m_isFramed = false;
    u32 m_tipClass = 0;  // its index, 0 none
    u32 m_seconds = 0;   // that are shown
    std::u16string m_value;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<FRAME_MSG_POST_CREATE, &CScoreBox::OnPostCreate>(),
                                             UiOn<BOX_MSG_SET, &CScoreBox::Change>()};
};

// ---- All of them: in a row along the nearest edge of the screen, and one behind it ----

class CScoreBoxes : public CUiCtl {
    static constexpr Size2f BOX{150, 100};
    static constexpr f32 GAP = 8;
    static constexpr i32 BOX_BEHIND = 3;

    void OnFrameCreate(FrameParam) override { FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS); }
    void Set(const UiMsgScoreBoxSet& set) const {
        const i32 boxId = static_cast<i32>(set.boxId);
        if (Child(boxId))
            Send(boxId, BOX_MSG_SET, &set);
        else
            FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT, boxId, UiCtlProc<CScoreBox>, &set);
        FrameInvalidateSize(m_frameId);
    }
    void Remove(const u32& boxId) const {
        UiDestroyChild(m_frameId, static_cast<i32>(boxId));
        FrameInvalidateSize(m_frameId);
    }
    void OnFrameRectChanged(const FrameMsgRect&) override { FrameInvalidateLayout(m_frameId); }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        if (!FrameGetRelative(m_frameId, FRAME_REL_CHILD_FIRST)) return;  // it needs no room
        const bool isUpright = measure.maxSize.width < measure.maxSize.height;
        // Room for three is asked for along the edge however many boxes there are, so the length
        // stays the same when one comes or goes: 3 * 158 - 8 = 466 in width. The second row counts
        // only while its box exists.
        const f32 rows = Child(BOX_BEHIND) ? 2 : 1, along = 3;
        const auto getLength = [](f32 box, f32 count) { return count * (box + GAP) - GAP; };
        *measure.size = {getLength(BOX.width, isUpright ? rows : along),
                         getLength(BOX.height, isUpright ? along : rows)};
    }
    void OnFrameLayout(const FrameMsgLayout& layout) override {
        // By box id. In a width of 466, ids 1, 0 and 2 start at 0, 158 and 316, while 4 and 5
        // start at 79 and 237, a centred pair that overlaps those three places.
        constexpr struct {
            f32 along;    // in boxes from the middle
            f32 inwards;  // in rows from the edge
        } PLACES[MISSION_SCORE_BOXES] = {{0, 0}, {-1, 0}, {1, 0}, {0, 1}, {-0.5f, 0}, {0.5f, 0}};
        const auto [width, height] = layout.size;
        const bool isUpright = height > width;
        const UiScreenSide side = UiGetScreenSide(m_frameId);
        const Size2f step{BOX.width + GAP, BOX.height + GAP};
        for (i32 boxId = 0; boxId < static_cast<i32>(MISSION_SCORE_BOXES); ++boxId) {
            const FrameId id = Child(boxId);
            if (!id) continue;
            const auto& [along, inwards] = PLACES[boxId];
            Coord2f corner;
            if (isUpright)
                corner = {side.isLeft ? inwards * step.width : width - BOX.width - inwards * step.width,
                          (height - BOX.height) / 2 + along * step.height};
            else
                corner = {(width - BOX.width) / 2 + along * step.width,
                          side.isLow ? inwards * step.height : height - BOX.height - inwards * step.height};
            const f32 boxHeight = std::min(FrameMeasure(id, BOX).height, BOX.height);
            // A box lower than 100 is aligned with the upper edge of its place: with a height of
            // 56 it is raised by 44.
            FrameSetRect(id, {corner.x, corner.y + BOX.height - boxHeight}, {BOX.width, boxHeight});
        }
    }

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_SCORE_BOX_SET, &CScoreBoxes::Set>(),
                                             UiOn<UI_MSG_SCORE_BOX_REMOVED, &CScoreBoxes::Remove>()};
};

}  // namespace

u32 ScoreBoxesProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CScoreBoxes>(hdr, msg, out);
}
