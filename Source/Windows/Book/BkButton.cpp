/*
 * Draws the buttons of the book windows from strips of images, on top of the ordinary button
 * control. CImageButton works out a state from enabled, pushed and hovered, and hands it to the
 * derived class, which picks the image. The image lists are static and shared by the buttons of a
 * class, so they are made in Register and closed in Unregister rather than with each button.
 */
#include <utility>

#include "Windows/Book/BkInternal.h"

namespace {

// A button that shows nothing but one image, for which T has GetImage(state) and GetImageRect(rect).
template <class T>
class CImageButton : public CUiCtl {
public:
    static constexpr FrameMsgProc BASE = CtlBtnProc;

    bool OnMessage(u32 msgId, FrameParam msg, void*) override {
        if (msgId == FRAME_MSG_DRAW) Draw(UiMsgAs<FrameMsgDraw>(msg));
        return msgId == FRAME_MSG_DRAW || msgId == FRAME_MSG_DRAW_PART || msgId == FRAME_MSG_GET_INSETS;
    }

    void OnFrameEnable(bool) override { Redraw(); }
    void OnFrameMouseHover(bool) override { Redraw(); }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override { *measure.size = T::SIZE; }

private:
    void Draw(const FrameMsgDraw& draw) const {
        if (!UiIsLayer(draw, FRAME_BACKGROUND_LAYER)) return;
        // 0 is idle, 1 hovered and 2 pushed; a disabled button looks like a pushed one, whether or
        // not the mouse is over it.
        const u32 state = !FrameIsEnabled(m_frameId) || CtlBtnIsPushed(m_frameId) ? 2 : FrameIsHovered(m_frameId);
        static_cast<const T*>(this)->DrawImage(draw.clientRect, state);
    }
};

HFrameImageList s_imgListClose, s_imgListToc, s_imgList;

class CButton : public CImageButton<CButton> {
public:
    static constexpr Size2f SIZE{64, 36};

    static void Register() {
        ASSERT(!s_imgListClose);
        ASSERT(!s_imgListToc);
        // Three images, one for each state; stacked, they need 3 * 36 = 108 of the 128 rows.
        s_imgListClose = UiCutImages(329767, {64, 128}, {64, 36}, 3);
        s_imgListToc = UiCutImages(332772, {64, 128}, {64, 36}, 3);
    }
    static void Unregister() {
        // Emptying the handle lets the asserts in Register pass the next time.
        HandleCloseSafe(std::exchange(s_imgListClose, {}));
        HandleCloseSafe(std::exchange(s_imgListToc, {}));
    }

    void DrawImage(const Rect4f& rect, u32 state) const {
        const bool closes = FrameTestStyles(m_frameId, BK_BUTTON_STYLE_CLOSE);
        FrameAddImage(m_frameId, rect, closes ? s_imgListClose : s_imgListToc, state, FRAME_BACKGROUND_LAYER);
    }
};

class CTabButton : public CImageButton<CTabButton> {
public:
    static constexpr Size2f SIZE{22, 22};

    static void Register() {
        ASSERT(!s_imgList);
        s_imgList = UiCutImages(329741, {256, 64}, {32, 32}, IMAGES);
    }
    static void Unregister() { HandleCloseSafe(std::exchange(s_imgList, {})); }

    void DrawImage(const Rect4f& rect, u32 state) const {
        // Each row has three images. With the column left to the state, a hovered button in row 2
        // shows image 1 + 3 * 2 = 7; a row of 5 already gives 15 and draws nothing.
        const u32 image = (m_column == BK_TAB_COLUMN_STATE ? state : m_column) + 3 * m_row;
        if (image < IMAGES)  // it stands out a little
            FrameAddImage(m_frameId, {rect.left - 5, rect.bottom - 5, rect.right + 6, rect.top + 6}, s_imgList, image,
                          FRAME_BACKGROUND_LAYER);
    }

private:
    void SetColumn(u32 column) {
        m_column = column;
        Redraw();
    }
    void SetRow(u32 row) {
        m_row = row;
        Redraw();
    }

    static constexpr u32 IMAGES = 15;

    u32 m_column = BK_TAB_COLUMN_STATE;
    u32 m_row = BK_TAB_ROW_NONE;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<BK_TAB_MSG_SET_COLUMN, &CTabButton::SetColumn>(),
                                             UiOn<BK_TAB_MSG_SET_ROW, &CTabButton::SetRow>()};
};

}  // namespace

u32 BkButtonProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CButton>(hdr, msg, out);
}
u32 BkTabButtonProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CTabButton>(hdr, msg, out);
}
