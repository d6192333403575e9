/*
 * Provides square buttons drawn from picture sheets, and helpers that create, check and place rows
 * of them as filters. CIconButton sets the size, suppresses the stock look and has each derived
 * class draw its picture through DrawIcon. A filter button carries a value, set by message after
 * its creation, which decides its picture and its tip. The helpers share one rule: the button at
 * an index has the code firstCode + index, so they must be called with the same firstCode and
 * order.
 */
#include "Windows/Vendor/VnIconButton.h"

#include "Base/Str.h"
#include "Frame/Controls/CtlBtn.h"
#include "Game/Item/ItemConstWire.h"
#include "Text/ConstChar.h"
#include "Ui/Core/UiTip.h"
#include "Windows/Core/GmApi.h"
#include "Windows/Item/GmItemFrame.h"
#include "Windows/Vendor/VnParts.h"

// Stops the build if the two codes drift apart, so that one can stand for the other.
static_assert(VN_BAG_EQUIPMENT == BAG_SLOT_NONE);

namespace {

constexpr f32 BUTTON_SIZE = 32;

// A sheet has 256 / 32 = 8 cells across and 128 / 32 = 4 down, so cell numbers run from 0 to 31.
constexpr GmItemSheet SheetOf(u32 fileId) {
    return {fileId, {256, 128}, {32, 32}};
}

class CIconButton : public CUiCtl {
public:
    static constexpr FrameMsgProc BASE = CtlBtnProc;

    // The part message is answered without drawing anything; OnFrameDraw paints the button
    // instead.
    bool OnMessage(u32 msgId, FrameParam, void* out) override {
        if (msgId == CTL_BTN_MSG_GET_METRICS)
            *static_cast<CtlBtnMetrics*>(out) = {.boxHeight = BUTTON_SIZE, .boxWidth = BUTTON_SIZE};
        return msgId == CTL_BTN_MSG_GET_METRICS || msgId == FRAME_MSG_DRAW_PART;  // no stock parts
    }

protected:
    virtual void DrawIcon(const FrameMsgDrawPart& part) const = 0;

private:
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        if (!UiIsLayer(draw, FRAME_BOX_LAYER)) return;
        // The state is left at 0, so DrawIcon has to ask the frame whether it is pushed, checked
        // or enabled.
        DrawIcon({.part = CTL_BTN_PART_BOX, .state = 0, .rect = draw.frameRect, .layer = FRAME_BOX_LAYER, .data = {}});
        if (FrameIsHovered(m_frameId) && FrameIsEnabled(m_frameId))
            UiAddHoverLight(m_frameId, draw.frameRect, FRAME_BOX_LAYER);
    }
    // Hovering and enabling both decide about the light in OnFrameDraw, hence the redraw.
    void OnFrameMouseHover(bool) override { Redraw(); }
    void OnFrameEnable(bool) override { Redraw(); }
    void OnFrameGetInsets(Rect4f& insets) override { insets = {}; }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override { *measure.size = {BUTTON_SIZE, BUTTON_SIZE}; }
};

class CBagButton : public CIconButton {
    void DrawIcon(const FrameMsgDrawPart& part) const override {
        constexpr u32 FILE_BAG_BUTTONS = 409300, LOOKS = 4, KIND_EQUIPMENT = 4, PUSHED = 1, CHECKED = 2;
        // The button's child code is the bag itself, so the parent has to create it under that
        // code.
        const u32 bag = static_cast<u32>(FrameGetChildCode(m_frameId));
        // Other bags share four kinds in turn, and equipment has the fifth. Bag 6 is of kind 2;
        // pushed and checked it shows cell 2 * 4 + 3 = 11.
        const u32 kind = bag == VN_BAG_EQUIPMENT ? KIND_EQUIPMENT : bag % KIND_EQUIPMENT;
        // A disabled button looks pushed, whether it is checked or not.
        const u32 look = !FrameIsEnabled(m_frameId)
                             ? PUSHED
                             : PUSHED * CtlBtnIsPushed(m_frameId) + CHECKED * CtlBtnIsChecked(m_frameId);
        GmItemAddCell(m_frameId, part.rect, SheetOf(FILE_BAG_BUTTONS), kind * LOOKS + look, part.layer);
    }
};

class CFilterButton : public CIconButton {
protected:
    // `values` in the order of the sheet's pictures; what isn't among them gets the last.
    CFilterButton(u32 fileId, std::span<const u32> values) : m_fileId(fileId), m_values(values) {}
    virtual const char16_t* GetTip(u32 value) const = 0;

private:
    void OnFrameCreate(FrameParam) override { FrameSetTipPlacement(m_frameId, FRAME_TIP_TOP, FRAME_TIP_BOTTOM, {}); }
    u32 GetValue() const { return m_value; }
    // The tip and the picture both depend on the value, so they are renewed together.
    void SetValue(u32 value) {
        m_value = value;
        UiTipSetText(m_frameId, GetTip(m_value));
        Redraw();
    }
    void DrawIcon(const FrameMsgDrawPart& part) const override {
        constexpr u32 FILE_CHECKED = 152641;
        // The search stops before the last entry, so a value that isn't found yields the last
        // index; the table must not be empty. Each picture has two cells, the second for the
        // pushed button: index 2 uses cells 4 and 5.
        const u32 picture =
            static_cast<u32>(std::find(m_values.begin(), m_values.end() - 1, m_value) - m_values.begin());
        GmItemAddCell(m_frameId, part.rect, SheetOf(m_fileId), 2 * picture + CtlBtnIsPushed(m_frameId), part.layer);
        if (CtlBtnIsChecked(m_frameId)) UiDrawArtPart(m_frameId, part, FILE_CHECKED, {32, 32});
    }

    const u32 m_fileId;
    const std::span<const u32> m_values;
    u32 m_value = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<VN_FILTER_MSG_GET_VALUE, &CFilterButton::GetValue>(),
                                             UiOn<VN_FILTER_MSG_SET_VALUE, &CFilterButton::SetValue>()};
};

class CProfessionButton : public CFilterButton {
public:
    CProfessionButton() : CFilterButton(FILE_BUTTONS, PICTURES) {}

private:
    static constexpr u32 FILE_BUTTONS = 152638, PICTURES[] = {1, 2, 5, 6, 4, 3, 7, 8, 10, 9, 0};
    const char16_t* GetTip(u32 profession) const override {
        return TextEncodeId(ConstCharGetProfessionName(profession));
    }
};

class CItemTypeButton : public CFilterButton {
public:
    CItemTypeButton() : CFilterButton(FILE_BUTTONS, PICTURES) {}

private:
    static constexpr u32 FILE_BUTTONS = 152635, PICTURES[] = {0, 27, 2, 15, 5, 26, 32, 35, 36, 40, 12, 22};

    // Names the kinds of upgrade that the type takes.
    const char16_t* GetTip(u32 type) const override {
        constexpr u32 PREFIX = 0x10000, SUFFIX = 0x100000, TYPE_ARMOR = 0, TYPE_FOCUS = 12, TYPE_INSCRIPTION = 40;
        constexpr u32 TEXT_ONE = 54505, TEXT_TWO = 54506, TEXT_INSCRIPTION = 39906, TEXT_FOCUS[] = {39659, 39661};
        std::pair<u32, u32> names{GmItemTypeGetTextId(type, PREFIX), GmItemTypeGetTextId(type, SUFFIX)};
        // Armor names its two kinds in the reverse order.
        if (type == TYPE_ARMOR) std::swap(names.first, names.second);
        // These two types replace the looked-up names. TEXT_NONE as the second name leads an
        // inscription to the wording for one kind below.
        if (type == TYPE_INSCRIPTION) names = {TEXT_INSCRIPTION, TEXT_NONE};
        if (type == TYPE_FOCUS) names = {TEXT_FOCUS[0], TEXT_FOCUS[1]};
        if (names.first == TEXT_NONE || names.second == TEXT_NONE)
            return VnTextWithText(TEXT_ONE, TextEncodeId(names.first == TEXT_NONE ? names.second : names.first));
        return TextEncodeIdArgs(TEXT_TWO,
                                {{TEXT_CODED1, TextEncodeId(names.first)}, {TEXT_CODED2, TextEncodeId(names.second)}});
    }
};

}  // namespace

u32 VnBagButtonProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CBagButton>(hdr, msg, out);
}

u32 VnProfessionButtonProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CProfessionButton>(hdr, msg, out);
}

u32 VnUnlockItemTypeProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CItemTypeButton>(hdr, msg, out);
}

// Creates the buttons from the last to the first, each with its own number after the common name.
// Only the first one created, which has the highest index, gets the group style, since the
// exchange clears it.
void VnFilterCreate(FrameId parentId, i32 firstCode, FrameMsgProc proc, std::span<const u32> values,
                    const char16_t* name) {
    u32 group = CTL_BTN_STYLE_GROUP;
    // For three values the index runs 2, 1, 0; with no values nothing is created.
    for (u32 index = static_cast<u32>(values.size()); index--;) {
        char16_t ownName[32];
        if (name) StrPrintf(ownName, u"%s%u", name, index);
        const FrameId id = FrameCreate(parentId, CTL_BTN_STYLE_RADIO | std::exchange(group, 0),
                                       firstCode + static_cast<i32>(index), proc, {}, name ? ownName : nullptr);
        FrameSendMsg(id, VN_FILTER_MSG_SET_VALUE, values[index]);
    }
}

// Sets every button, not just the chosen one, so a value that isn't in the list leaves them all
// unchecked.
void VnFilterCheck(FrameId parentId, i32 firstCode, std::span<const u32> values, u32 value) {
    for (u32 index = 0; index < values.size(); ++index)
        CtlBtnSetChecked(FrameGetChild(parentId, firstCode + static_cast<i32>(index)), values[index] == value);
}

// In a narrow room the gaps shrink first and then the buttons. For 11 buttons, a width of 396
// gives a pitch of 36 with gaps of 4, 374 gives 34 with gaps of 2, and 200 gives 18 with buttons
// of 18 and no gap.
void VnFilterPlace(CUiRoom& room, i32 firstCode, u32 count) {
    constexpr f32 GAP = 4;
    // Rounded down, so that the row doesn't grow wider than the room.
    const f32 pitch = std::min(BUTTON_SIZE + GAP, std::floor(room.GetRect().Width() / static_cast<f32>(count)));
    const f32 size = std::min(BUTTON_SIZE, pitch);
    for (u32 index = 0; index < count; ++index) {
        room.TopLeft(firstCode + static_cast<i32>(index), {size, size});
        room.Inset(pitch - size, FRAME_MARGIN_LEFT);
    }
    room.EndRow(FRAME_MARGIN_TOP);
}
