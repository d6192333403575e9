/*
 * Shows one entry of a skill list and decodes the skill's name, which the group sorts by. A new
 * entry has neither view mode nor children; the first view mode that it is sent builds them, and
 * each change of mode builds them anew. The name arrives later through OnFrameTextReady, which
 * updates the text and tells the group to sort again. A press of the mouse first selects as in
 * other rows and then may begin a drag, if the owner allows it. The functions at the end serve
 * other frames with the same label, picture and drag.
 */
#include <string>
#include <utility>

#include "Frame/Controls/CtlText.h"
#include "Game/Char/CharConst.h"
#include "Text/ConstFont.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Windows/Core/GmWorld.h"
#include "Windows/Hud/GmSkBar.h"
#include "Windows/Skill/GmCtlSkImage.h"
#include "Windows/Skill/GmCtlSkListInternal.h"
#include "Windows/Skill/GmCtlSkStat.h"
#include "Windows/Skill/GmSkHelpers.h"
#include "Windows/Skill/GmTipSkill.h"

// One copy of a skill in a list: an icon, or a row with its name and its costs.

namespace {

constexpr u32 TEXT_KNOWN = 903, TEXT_UNLOCKED = 904, TEXT_NAME_WITH_LABEL = 31485;
constexpr GrColor COLOR_SPECIAL = 0xFFB932E6, COLOR_ELITE = 0xFFE6B932;
constexpr f32 LARGE_ICON = 84, SMALL_ICON = 44, ROW_HEIGHT = 26, STAT_WIDTH = 35;

class CSkListEntry : public CUiRow {
    enum EChild : i32 {
        CHILD_IMAGE,
        CHILD_COST,  // in the order of GmCtlSkStatGetColumns
        CHILD_ACTIVATION,
        CHILD_RECHARGE,
        CHILD_EXTRA_COST,
        CHILD_NAME,
        CHILD_LABEL,
    };

public:
    void OnFrameCreate(FrameParam createParam) override {
        ASSERT(createParam);
        m_entry = *createParam.As<const GmSkListEntry>();
        ASSERT(m_entry.skillId);
        UpdateTip();
        DecodeName(0);
    }

    bool OnMessage(u32 msgId, FrameParam msg, void* out) override {
        // With the no-card style the two selection messages are taken as handled here, so the row
        // never hears that it was selected.
        return FrameTestStyles(m_frameId, GM_CTL_SKILL_LIST_STYLE_NO_CARD)  // for which one would be selected
                   ? msgId == CTL_FRAME_LIST_ITEM_MSG_SELECTED || msgId == CTL_FRAME_LIST_ITEM_MSG_DESELECTED
                   : CUiRow::OnMessage(msgId, msg, out);
    }

    void OnFrameLanguage(const FrameMsgLanguage& language) override { DecodeName(language.flag); }
    void OnFrameTextReady(const FrameMsgTextReady& ready) override {
        m_name = ready.text;
        UpdateName();
        // Tag 0 comes from the decoding at creation and makes the group sort the entry into place.
        // A decoding with another tag just changes the shown text.
        if (!ready.tag) FrameNotify(m_frameId, GM_SK_ENTRY_NOTIFY_NAME);
    }

    void OnFrameMouseHover(bool isHovered) override {
        CUiRow::OnFrameMouseHover(isHovered);
        Mark(GM_CTL_SKILL_IMAGE_MSG_SHOW_OVERLAY_8, isHovered);
    }
    void OnFrameMouseDown(const FrameMsgMouse& mouse) override {
        if (!UiIsClick(mouse)) return;
        // Kept in a local because the base handler can cause this frame to go, and then no member
        // may be read. The check below comes before m_entry is used.
        const FrameId frameId = m_frameId;
        CUiRow::OnFrameMouseDown(mouse);
        if (!FrameIsValid(frameId)) return;
        GmSkEntryBeginDrag(frameId, m_entry, m_agentId, GM_SK_ENTRY_NOTIFY_MAY_DRAG, GM_SK_ENTRY_NOTIFY_DRAG_SIZE);
    }

    void OnFrameRectChanged(const FrameMsgRect&) override { PlaceTip(); }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        // Indexed by view mode. The last, empty size is for an entry that hasn't been sent a mode
        // yet.
        const Size2f sizes[SKILL_LIST_VIEW_MODES + 1] = {
            {LARGE_ICON, LARGE_ICON}, {SMALL_ICON, SMALL_ICON}, {measure.maxSize.width, ROW_HEIGHT}, {}};
        *measure.size = sizes[m_viewMode];
    }
    void Arrange(CUiRoom& room) override {
        if (m_viewMode == SKILL_LIST_VIEW_ROWS) return ArrangeRow(room);
        room.Inset(2);
        room.Rest(CHILD_IMAGE);
    }

private:
    bool HasLabel() const { return m_entry.flags & GM_SK_ENTRY_LABELS; }
    // A desaturated row shows its label at the right, where the costs would be. Otherwise the
    // label becomes part of the name and the costs stay.
    bool HasLabelApart() const { return HasLabel() && m_entry.flags & GM_SK_ENTRY_DESATURATED; }

    TArray<char16_t> GetName() const {
        TArray<char16_t> name;
        // The terminator is copied too, so the receiver can compare the data as a string. A name
        // that isn't decoded yet gives an array of one zero.
        name.Assign(m_name.c_str(), static_cast<u32>(m_name.size()) + 1);
        return name;
    }
    GmSkListEntry GetEntry() const { return m_entry; }
    void SetAgent(u32 agentId) {
        if (std::exchange(m_agentId, agentId) != agentId) UpdateTip();
    }
    void SetViewMode(u32 viewMode) {
        ASSERT(viewMode < SKILL_LIST_VIEW_MODES);
        // m_viewMode starts at SKILL_LIST_VIEW_MODES, which no valid mode equals, so the first
        // call always builds the children.
        if (std::exchange(m_viewMode, viewMode) != viewMode) CreateChildren();
    }

    void DecodeName(u32 tag) const {
        FrameDecodeText(m_frameId, TextEncodeId(ConstSkillGetData(m_entry.skillId).name), tag);
    }
    void UpdateName() const {
        const FrameId nameId = Child(CHILD_NAME);
        // Icons have no name child. CreateRow calls this again, so a name that was decoded
        // meanwhile isn't lost.
        if (!nameId) return;
        if (!HasLabel() || HasLabelApart()) return CtlTextSetText(nameId, m_name.c_str());
        const char16_t* label = GmSkEntryGetLabel(m_entry.flags);
        // The name goes in as plain text and the label as coded text; the kinds of the two
        // arguments must match what they hold.
        CtlTextSetCodedText(
            nameId, TextEncodeIdArgs(TEXT_NAME_WITH_LABEL, {{TEXT_STR1, m_name.c_str()}, {TEXT_CODED2, label}}));
    }

    // A row is marked behind its texts, an icon on its picture.
    void Mark(u32 iconMsg, bool isOn) const {
        if (m_viewMode != SKILL_LIST_VIEW_ROWS) Send(CHILD_IMAGE, iconMsg, isOn);
    }
    void OnSelect() override { Mark(GM_CTL_SKILL_IMAGE_MSG_SHOW_OVERLAY_14, IsSelected()); }
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        if (m_viewMode == SKILL_LIST_VIEW_ROWS) CUiRow::OnFrameDraw(draw);
    }
    Rect4f GetHighlightRect(const FrameMsgDraw& draw) const override {
        const Rect4f& rect = draw.frameRect;
        // Leaves out the lowest unit, the same that ArrangeRow keeps free below the picture, so
        // marks of neighbouring rows don't touch.
        return {rect.left, rect.bottom + 1, rect.right, rect.top};
    }

    void UpdateTip() const {
        // Without an agent there is nobody whose attributes give exact numbers, so the tip shows a
        // range.
        GmTipSkillSet(m_frameId, {.skillId = m_entry.skillId,
                                  .powerType = m_agentId ? TIP_SKILL_POWER_AGENT : TIP_SKILL_POWER_RANGE,
                                  .agentId = m_agentId});
        PlaceTip();
    }
    void PlaceTip() const {
        if (m_viewMode != SKILL_LIST_VIEW_ROWS) {
            return FrameSetTipPlacement(m_frameId, FRAME_TIP_TOP | FRAME_TIP_RIGHT, FRAME_TIP_BOTTOM | FRAME_TIP_LEFT,
                                        {});
        }
        // The corners are mirrored by the half of the screen that the row is in. That changes when
        // the row moves, so OnFrameRectChanged places the tip again.
        const bool isLeft = UiGetScreenSide(m_frameId).isLeft;
        FrameSetTipPlacement(m_frameId, FRAME_TIP_BOTTOM | (isLeft ? FRAME_TIP_RIGHT : FRAME_TIP_LEFT),
                             FRAME_TIP_TOP | (isLeft ? FRAME_TIP_LEFT : FRAME_TIP_RIGHT), {});
    }

    void CreateChildren() {
        FrameDestroyChildren(m_frameId);
        GmSkEntryShowOn(UiCreatePassive(m_frameId, 0, CHILD_IMAGE, GmCtlSkImageProc), m_entry);
        if (m_viewMode == SKILL_LIST_VIEW_ROWS) CreateRow();
        // The new picture doesn't know of a selection made before, so the mark is sent again.
        OnSelect();
        PlaceTip();
        Rearrange();
    }
    void CreateRow() const {
        constexpr u32 TEXT_STYLES = FRAME_STYLE_PARENT_LAYOUT | CTLTEXT_STYLE_SINGLE_LINE;
        const FrameId nameId = FrameCreate(m_frameId, TEXT_STYLES, CHILD_NAME, CtlTextProc);
        FrameSetTextStyle(nameId, TEXT_STYLE_BODY);
        const u32 flags = ConstSkillGetData(m_entry.skillId).flags;
        // A skill with both flags gets the special colour.
        if (flags & (SKILLFLAG_SPECIAL | SKILLFLAG_ELITE))
            CtlTextSetColor(nameId, flags & SKILLFLAG_SPECIAL ? &COLOR_SPECIAL : &COLOR_ELITE);
        UpdateName();

        if (HasLabelApart()) {
            const FrameId labelId = FrameCreate(m_frameId, TEXT_STYLES | CTLTEXT_STYLE_RIGHT, CHILD_LABEL, CtlTextProc,
                                                GmSkEntryGetLabel(m_entry.flags));
            return FrameSetTextStyle(labelId, TEXT_STYLE_BODY_DEEMPHASIS);
        }
        // The code goes up for a column without a stat as well, so each stat keeps its own child
        // code. When the second column is 0, the third is still created as CHILD_COST + 2, which
        // is CHILD_RECHARGE.
        for (i32 code = CHILD_COST; const u32 statType : GmCtlSkStatGetColumns(m_entry.skillId)) {
            const GmCtlSkStatCreate stat{m_entry.skillId, statType};
            if (statType) UiCreatePassive(m_frameId, FRAME_STYLE_PARENT_LAYOUT, code, GmCtlSkStatProc, &stat);
            ++code;
        }
    }

    // Each call takes its part from the room that the earlier ones left, so the order decides the
    // places. The picture is a square of 26 - 3 = 23, and the name comes last with what remains.
    void ArrangeRow(CUiRoom& room) const {
        constexpr f32 ABOVE_TEXT = 5;
        room.Inset(1, FRAME_MARGIN_BOTTOM);
        room.Inset(1, FRAME_MARGIN_LEFT);
        const f32 side = ROW_HEIGHT - 3;
        room.Left(CHILD_IMAGE, {side, side});
        room.Inset(2, FRAME_MARGIN_RIGHT);
        if (!HasLabelApart()) ArrangeStats(room);
        room.Gap(ABOVE_TEXT);
        room.TopRight(CHILD_LABEL);
        room.Inset(3, FRAME_MARGIN_LEFT);
        room.Inset(5, FRAME_MARGIN_RIGHT);
        room.TopLeft(CHILD_NAME);
    }
    void ArrangeStats(CUiRoom& room) const {  // a missing one keeps its column
        // Goes from the right edge inwards: recharge, activation, cost. Without a recharge 35 is
        // taken off all the same, so the activation times of all rows stay below each other. The
        // extra cost comes last and reserves nothing when it's missing.
        for (const i32 stat : {CHILD_RECHARGE, CHILD_ACTIVATION, CHILD_COST}) {
            room.Right(stat, {.minWidth = STAT_WIDTH});
            if (!Child(stat)) room.Inset(STAT_WIDTH, FRAME_MARGIN_RIGHT);
        }
        room.Right(CHILD_EXTRA_COST);
    }

    GmSkListEntry m_entry;
    u32 m_agentId = 0;
    std::u16string m_name;
    // Also tells whether the children exist: at SKILL_LIST_VIEW_MODES there are none.
    u32 m_viewMode = SKILL_LIST_VIEW_MODES;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<GM_SK_ENTRY_MSG_GET_NAME, &CSkListEntry::GetName>(),
                                             UiOn<GM_SK_ENTRY_MSG_GET_ENTRY, &CSkListEntry::GetEntry>(),
                                             UiOn<GM_SK_ENTRY_MSG_SET_AGENT, &CSkListEntry::SetAgent>(),
                                             UiOn<GM_SK_ENTRY_MSG_SET_VIEW_MODE, &CSkListEntry::SetViewMode>(),
                                             UiOn<FRAME_MSG_LANGUAGE, &CSkListEntry::OnFrameLanguage>()};
};

}  // namespace

u32 GmCtlSkListEntryProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CSkListEntry>(hdr, msg, out);
}

// Flags with neither label give the text for unlocked, so callers test GM_SK_ENTRY_LABELS first.
const char16_t* GmSkEntryGetLabel(u32 flags) {
    return TextEncodeId(flags & GM_SK_ENTRY_KNOWN ? TEXT_KNOWN : TEXT_UNLOCKED);
}

void GmSkEntryShowOn(FrameId imageId, const GmSkListEntry& entry) {
    // Skill 0 is an empty picture and isn't shown as disabled.
    FrameSendMsg(imageId, GM_CTL_SKILL_IMAGE_MSG_SHOW_DISABLED, entry.skillId && !GmSkIsAllowedInMap(entry.skillId));
    FrameSendMsg(imageId, GM_CTL_SKILL_IMAGE_MSG_SET_DESATURATED, entry.flags & GM_SK_ENTRY_DESATURATED);
    FrameSendMsg(imageId, GM_CTL_SKILL_IMAGE_MSG_SET_SKILL, entry.skillId);
}

// The entry is taken by value because the caller passes a member of the source frame, which a
// notification may destroy. That is also why the source is checked after each of the two.
void GmSkEntryBeginDrag(FrameId sourceId, GmSkListEntry entry, u32 agentId, u32 mayDragNotify, u32 sizeNotify) {
    // Stays 0 when nobody answers, so a drag needs explicit consent.
    u32 mayDrag = 0;
    FrameNotify(sourceId, mayDragNotify, 0, &mayDrag);
    if (!mayDrag || !FrameIsValid(sourceId)) return;
    Size2f size{56, 56};
    FrameNotify(sourceId, sizeNotify, 0, &size);
    if (!FrameIsValid(sourceId)) return;
    // The pointer holds the picture at its centre: 28, 28 for the default size, or half of what
    // the owner has put into size.
    GmSkEntryShowOn(FrameCreateDragFrame(0, GmCtlSkImageProc, {}, size, {size.width / 2, size.height / 2}), entry);
    const GmSkDrag drag{entry.skillId, agentId, CHAR_SKILL_HOTKEYS};
    FrameDragDropBegin(sourceId, 0, FRAME_DROP_ON_RELEASE, GM_DRAG_SKILL, &drag, sizeof drag);
}
