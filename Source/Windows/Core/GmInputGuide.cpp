#include "Windows/Core/GmInputGuide.h"

#include <utility>

#include "Event/OsInput.h"
#include "Frame/Controls/CtlText.h"
#include "Graphics/GrFont.h"
#include "Text/ConstFont.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiCtl.h"
#include "Ui/Core/UiInput.h"
#include "Ui/Core/UiPlacementContainer.h"

namespace {

enum ELayoutBits : u32 {
    GAME = 1 << INPUT_GUIDE_LAYOUT_GAME,
    OUTPOST = 1 << INPUT_GUIDE_LAYOUT_OUTPOST,
    WORLD_MAP = 1 << INPUT_GUIDE_LAYOUT_WORLD_MAP,
};

struct InputGuideRow {
    u32 layouts;
    u32 modifier;
    u32 button;
    u32 text;
};
constexpr InputGuideRow INPUT_GUIDE_ROWS[] = {
    {WORLD_MAP, 0, OS_PAD_RIGHT_SHOULDER, 79583},   {OUTPOST, 0, OS_PAD_Y, 79579},
    {GAME | OUTPOST, 0, OS_PAD_LEFT, 79590},        {GAME | OUTPOST, 0, OS_PAD_RIGHT, 79591},
    {GAME | OUTPOST, 1, OS_PAD_UP, 79580},          {GAME | OUTPOST, 1, OS_PAD_DOWN, 79580},
    {GAME | OUTPOST, 1, OS_PAD_LEFT, 79581},        {GAME | OUTPOST, 1, OS_PAD_RIGHT, 79582},
    {GAME | OUTPOST, 1, OS_PAD_RIGHT_STICK, 79584}, {GAME | OUTPOST, 2, OS_PAD_UP, 79585},
    {GAME | OUTPOST, 2, OS_PAD_DOWN, 79586},        {GAME | OUTPOST, 2, OS_PAD_LEFT, 79587},
    {GAME | OUTPOST, 2, OS_PAD_RIGHT, 79588},       {GAME | OUTPOST, 2, OS_PAD_RIGHT_STICK, 79589},
};

constexpr i32 ROWS = 7;
constexpr Size2f ROW_SIZE{175, 45};
constexpr f32 ICON = 32, TEXT_INDENT = 41;

// While the gamepad has a pointer, the cross moves that.
const InputGuideRow* GmInputGuideLookup(i32 index, u32 layout, bool hasPointer) {
    const bool isModified = FrameGamepadIsModifierActive(1) || FrameGamepadIsModifierActive(2);
    for (const InputGuideRow& row : INPUT_GUIDE_ROWS) {
        const bool isOfCross = row.button == OS_PAD_LEFT || row.button == OS_PAD_RIGHT;
        const bool isOffered =
            row.modifier ? FrameGamepadIsModifierActive(row.modifier) : !isModified && !(hasPointer && isOfCross);
        if (row.layouts >> layout & 1 && isOffered && !index--) return &row;
    }
    return nullptr;
}

// The texts are its children, with the numbers of their rows as codes. The icons keep to the nearer edge of the screen.
class CGmInputGuide : public CUiCtl {
    void SetLayout(u32 layout) {
        ASSERT(layout <= INPUT_GUIDE_LAYOUT_WORLD_MAP);
        m_layout = layout;
        Rebuild();
    }

    void OnPointer(u32 isLive) {
        m_hasPointer = isLive;
        Rebuild();
    }

    void Rebuild() const {
        const u32 styles = CTLTEXT_STYLE_VCENTER | (m_isLeft ? 0 : CTLTEXT_STYLE_RIGHT);
        FrameDestroyChildren(m_frameId);
        for (i32 index = 0; const InputGuideRow* const row = GetRow(index); ++index)
            CtlTextSetFlags(FrameCreate(m_frameId, styles, index, CtlTextProc, TextEncodeId(row->text)),
                            GR_TEXT_SHADOW_DOWN_RIGHT);
        FrameInvalidateLayout(m_frameId);
        Redraw();
    }

    const InputGuideRow* GetRow(i32 index) const {
        return index < ROWS && FrameIsGamepadActive() ? GmInputGuideLookup(index, m_layout, m_hasPointer) : nullptr;
    }

    static f32 GetBottom(i32 index, Size2f size) { return size.height - static_cast<f32>(index + 1) * ROW_SIZE.height; }

    void OnFrameCreate(FrameParam createParam) override {
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
        FrameSetTextStyle(m_frameId, TEXT_STYLE_HEADER_1);
        SetLayout(createParam ? createParam.Value() : INPUT_GUIDE_LAYOUT_OUTPOST);
    }

    void OnFrameRectChanged(const FrameMsgRect& rect) override {
        const bool isLeft = UiPlacementIsInLeftHalf(m_frameId, rect);
        if (std::exchange(m_isLeft, isLeft) != isLeft) Rebuild();
    }

    void OnFrameDraw(const FrameMsgDraw& draw) override {
        if (!UiIsLayer(draw, FRAME_OVERLAY_LAYER)) return;
        const f32 left = m_isLeft ? 0 : draw.size.width - ICON;
        for (i32 index = 0; const InputGuideRow* const row = GetRow(index); ++index) {
            const f32 bottom = GetBottom(index, draw.size) + (ROW_SIZE.height - ICON) / 2;
            UiInputAddIcon(m_frameId, {left, bottom, left + ICON, bottom + ICON},
                           UiInputGetGamepadButtonIcon(row->button), FRAME_OVERLAY_LAYER);
        }
    }

    void OnFrameLayout(const FrameMsgLayout& layout) override {
        constexpr Size2f TEXT{ROW_SIZE.width - TEXT_INDENT, ROW_SIZE.height};
        const f32 left = m_isLeft ? TEXT_INDENT : layout.size.width - ROW_SIZE.width;
        for (i32 index = 0; const FrameId id = Child(index); ++index)
            FrameSetRect(id, {left, GetBottom(index, layout.size)}, TEXT);
    }

    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        *measure.size = {ROW_SIZE.width, ROWS * ROW_SIZE.height};
    }

    u32 m_layout = INPUT_GUIDE_LAYOUT_OUTPOST;
    bool m_isLeft = true;
    bool m_hasPointer = false;

public:
    static constexpr u32 STYLES = FRAME_STYLE_POPUP;
    static constexpr UiHandler HANDLERS[] = {UiOn<INPUT_GUIDE_MSG_SET_LAYOUT, &CGmInputGuide::SetLayout>(),
                                             UiOn<FRAME_MSG_GAMEPAD_MODE, &CGmInputGuide::Rebuild>(),
                                             UiOn<FRAME_MSG_GAMEPAD_POINTER, &CGmInputGuide::OnPointer>(),
                                             UiOn<FRAME_MSG_GAMEPAD_BINDINGS, &CGmInputGuide::Rebuild>(),
                                             UiOn<FRAME_MSG_GAMEPAD_MODIFIER, &CGmInputGuide::Rebuild>()};
};

}  // namespace

u32 GmInputGuideProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CGmInputGuide>(hdr, msg, out);
}
