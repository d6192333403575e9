#pragma once
#include <initializer_list>
#include <utility>

#include "Frame/Controls/CtlFrameList.h"
#include "Game/UiMsg.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiCtl.h"
#include "Ui/Core/UiMargins.h"
#include "Windows/Hud/GmHudInternal.h"
#include "Windows/Party/PtUtil.h"

// What the frames of this folder are made of.

// ---- Where a child goes in what is left of its parent, beside the places of Ui/Core/UiMargins.h ----
constexpr u32 PT_FROM_BOTTOM_CENTERED = FRAME_MARGIN_STACK_V | FRAME_MARGIN_BOTTOM | FRAME_MARGIN_CENTER;
constexpr u32 PT_FROM_LEFT_AT_BOTTOM = FRAME_MARGIN_STACK_H | FRAME_MARGIN_LEFT | FRAME_MARGIN_BOTTOM;
constexpr u32 PT_REST_OF_ROW = FRAME_MARGIN_FILL_H | FRAME_MARGIN_CENTER;
constexpr u32 PT_EDGES_H = FRAME_MARGIN_LEFT | FRAME_MARGIN_RIGHT, PT_EDGES_V = FRAME_MARGIN_TOP | FRAME_MARGIN_BOTTOM;

constexpr FrameMarginsParams PtWidth(f32 width) {
    return {.inputMask = FrameMarginsParams::INPUT_WIDTH, .width = width};
}
constexpr FrameMarginsParams PtMinWidth(f32 width) {
    return {.inputMask = FrameMarginsParams::INPUT_MIN_WIDTH, .width = width};
}
constexpr FrameMarginsParams PtSquare(f32 side) {
    return {
        .inputMask = FrameMarginsParams::INPUT_WIDTH | FrameMarginsParams::INPUT_HEIGHT, .width = side, .height = side};
}

// A shrinking rectangle in which children are placed, or only measured: one description serves both.
class CPtMargins {
public:
    CPtMargins(FrameId frameId, Size2f size, bool isMeasuring)
        : m_frameId(frameId), m_size(size), m_rect{0, 0, size.width, size.height}, m_isMeasuring(isMeasuring) {}

    Rect4f Place(i32 childCode, u32 placeFlags, FrameMarginsParams params = {});  // empty: missing or hidden
    void Inset(f32 amount, u32 edges);
    void Widen();           // to the frame's whole width
    void EndRow(u32 edge);  // takes off the tallest of those that were placed side by side, and widens

    bool IsMeasuring() const { return m_isMeasuring; }
    const Rect4f& GetRect() const { return m_rect; }
    f32 GetUsedHeight() const { return m_usedHeight; }

private:
    FrameId m_frameId;
    Size2f m_size;
    Rect4f m_rect;
    bool m_isMeasuring;
    f32 m_takenHeight = 0, m_rowHeight = 0, m_usedHeight = 0;
};

// As wide as it may be, and as high as what Arrange places. Its helpers take it when a child isn't there.
class CPtControl : public CUiCtl {
protected:
    virtual void Arrange(CPtMargins& margins) = 0;
    void OnFrameLayout(const FrameMsgLayout& layout) override;
    void OnFrameMeasure(const FrameMsgMeasure& measure) override;

    bool IsShown(i32 childCode) const { return Child(childCode) && FrameIsShown(Child(childCode)); }
    void Send(i32 childCode, u32 msgId, FrameParam msg = {}, void* out = nullptr) const;
    u32 Ask(i32 childCode, u32 msgId) const;  // for a number; 0 without an answer
    void Show(i32 childCode, bool isShown) const;
    void Enable(i32 childCode, bool isEnabled) const;
    void Rearrange() const;
    void Subscribe(std::initializer_list<u32> msgIds) const;
    FrameId CreateButton(i32 childCode, u32 textId, u32 classFlags = 0) const;
    FrameId Question(i32 childCode, const char16_t* codedText) const;  // yes is DLG_MSG_NOTIFY_BTN_6
};

// Stores the answer of a message; true, as OnMessage says of one that is done with.
template <class T>
bool PtAnswer(void* out, const T& answer) {
    ASSERT(out);
    *static_cast<T*>(out) = answer;
    return true;
}

// ---- Lists ----
inline const FrameMsgNotify* PtGetItemNotify(const FrameMsgNotify& notify) {  // of a frame list; null: its own
    return notify.notifyId == CTL_FRAME_LIST_NOTIFY_ITEM ? notify.param.As<const FrameMsgNotify>() : nullptr;
}
template <class F>
void PtForEachItem(FrameId listId, F visit) {  // visit(item, its code); none may be deleted meanwhile
    FrameId itemId;
    u32 code;
    for (CtlFrameListGetRelatedItem(listId, CTL_FRAME_LIST_FIRST, 0, &itemId, &code); itemId;
         CtlFrameListGetRelatedItem(listId, CTL_FRAME_LIST_NEXT, code, &itemId, &code))
        visit(itemId, code);
}
FrameId PtCreateView(FrameId parentId, u32 styles, i32 childCode, u32 pageStyles, FrameMsgProc pageProc,
                     FrameParam pageParam = {});  // that scrolls up and down

// ---- Pictures ----
struct PtSheet {
    u32 fileId;
    Coord2u dims, cell;
    u32 count;
};

// Gives the class T, made with UiCtlProc, the images of its `SHEET`.
template <class T>
class TPtImages {
public:
    static void Register() {
        ASSERT(!sm_buttonImageList);
        sm_buttonImageList = UiCutImages(T::SHEET.fileId, T::SHEET.dims, T::SHEET.cell, T::SHEET.count);
    }
    static void Unregister() { HandleClose(std::exchange(sm_buttonImageList, {})); }

protected:
    static inline HFrameImageList sm_buttonImageList;
};

void PtAddHighlight(FrameId frameId, const Rect4f& rect, u32 layer, HGrModel* model = nullptr);
// An image at the bottom, and the highlight over it while the pointer is there.
void PtDrawButton(FrameId frameId, const FrameMsgDraw& draw, const Rect4f& rect, HFrameImageList images, u32 image);
