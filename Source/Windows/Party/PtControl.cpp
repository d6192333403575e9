#include "Windows/Party/PtControl.h"

#include <algorithm>
#include <bit>

#include "Frame/Controls/CtlBtn.h"
#include "Frame/Controls/CtlView.h"
#include "Frame/Dialog/DlgMsg.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlDlg.h"

Rect4f CPtMargins::Place(i32 childCode, u32 placeFlags, FrameMarginsParams params) {
    const FrameId id = FrameGetChild(m_frameId, childCode);
    if (!id || !FrameIsShown(id)) return {};
    if (m_isMeasuring) {
        if (placeFlags & FRAME_MARGIN_FILL_V) placeFlags ^= FRAME_MARGIN_FILL_V | FRAME_MARGIN_TOP;
        Size2f used{};
        FrameMarginsMeasure(id, placeFlags, &m_rect, &used, &params);
    } else {
        FrameMarginsLayout(id, placeFlags, &m_rect, &params);
    }
    const auto [width, height] = params.size;
    m_usedHeight = std::max(m_usedHeight, m_takenHeight + height);
    if (placeFlags & FRAME_MARGIN_STACK_V)
        m_takenHeight += height;
    else
        m_rowHeight = std::max(m_rowHeight, height);
    return {params.position.x, params.position.y, params.position.x + width, params.position.y + height};
}

void CPtMargins::Inset(f32 amount, u32 edges) {
    FrameMarginsInset(amount, edges, &m_rect);
    m_takenHeight += amount * static_cast<f32>(std::popcount(edges & PT_EDGES_V));
    m_usedHeight = std::max(m_usedHeight, m_takenHeight);
}

void CPtMargins::Widen() {
    m_rect.left = 0;
    m_rect.right = m_size.width;
}

void CPtMargins::EndRow(u32 edge) {
    Inset(std::exchange(m_rowHeight, 0), edge);
    Widen();
}

void CPtControl::OnFrameLayout(const FrameMsgLayout& layout) {
    CPtMargins margins(m_frameId, layout.size, false);
    Arrange(margins);
}

void CPtControl::OnFrameMeasure(const FrameMsgMeasure& measure) {
    constexpr f32 WIDER_THAN_ANY_SCREEN = 50000;
    CPtMargins margins(m_frameId, measure.maxSize, true);
    Arrange(margins);
    *measure.size = {measure.maxSize.width < WIDER_THAN_ANY_SCREEN ? measure.maxSize.width : 0,
                     margins.GetUsedHeight()};
}

void CPtControl::Send(i32 childCode, u32 msgId, FrameParam msg, void* out) const {
    if (const FrameId id = Child(childCode)) FrameSendMsg(id, msgId, msg, out);
}

u32 CPtControl::Ask(i32 childCode, u32 msgId) const {
    u32 answer = 0;
    Send(childCode, msgId, {}, &answer);
    return answer;
}

void CPtControl::Show(i32 childCode, bool isShown) const {
    const FrameId id = Child(childCode);
    if (!id || FrameIsShown(id) == isShown) return;
    FrameShow(id, isShown);
    Rearrange();
}

void CPtControl::Enable(i32 childCode, bool isEnabled) const {
    if (const FrameId id = Child(childCode)) FrameEnable(id, isEnabled);
}

void CPtControl::Rearrange() const {
    FrameInvalidateSize(m_frameId);
    FrameInvalidateLayout(m_frameId);
}

void CPtControl::Subscribe(std::initializer_list<u32> msgIds) const {
    for (const u32 msgId : msgIds)
        FrameSubscribeMsg(m_frameId, msgId);
}

FrameId CPtControl::CreateButton(i32 childCode, u32 textId, u32 classFlags) const {
    const FrameId id = FrameCreate(m_frameId, CTL_BTN_STYLE_NO_BOX | UI_STYLE_IN_LAYOUT, childCode, UiCtlBtnProc,
                                   TextEncodeId(textId));
    if (classFlags) FrameSetClassFlags(id, UiCtlBtnProc, classFlags, 0);
    return id;
}

FrameId CPtControl::Question(i32 childCode, const char16_t* codedText) const {
    return UiAsk(m_frameId, childCode, DLG_MSG_STYLE_IMAGE_0, codedText);
}

FrameId PtCreateView(FrameId parentId, u32 styles, i32 childCode, u32 pageStyles, FrameMsgProc pageProc,
                     FrameParam pageParam) {
    const CtlViewChildCreate page{pageStyles, pageProc, pageParam};
    return FrameCreate(parentId, styles | CTL_VIEW_STYLE_SCROLL_ON_RIGHT, childCode, UiCtlViewProc, &page);
}

void PtAddHighlight(FrameId frameId, const Rect4f& rect, u32 layer, HGrModel* model) {
    constexpr u32 FILE_HIGHLIGHT = 152636;
    constexpr Coord2u DIMS{32, 32};
    FrameAddArt(frameId, rect, ConstFileName(FILE_HIGHLIGHT), DIMS, {0, 0}, DIMS, GR_TEXOP_MODULATE_2X, GR_TEXFLAG_DXTL,
                layer, model);
}

void PtDrawButton(FrameId frameId, const FrameMsgDraw& draw, const Rect4f& rect, HFrameImageList images, u32 image) {
    if (UiIsLayer(draw, FRAME_BACKGROUND_LAYER)) FrameAddImage(frameId, rect, images, image, FRAME_BACKGROUND_LAYER);
    if (UiIsLayer(draw, FRAME_IMAGE_LAYER) && FrameIsHovered(frameId) && FrameIsEnabled(frameId))
        PtAddHighlight(frameId, rect, FRAME_IMAGE_LAYER);
}
