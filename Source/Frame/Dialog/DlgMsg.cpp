/*
 * Runs a modal message box as one frame procedure: creation makes the children, a later message
 * puts skin classes over them, and what the children report goes to the parent as an answer that
 * normally ends the box. Layout and measuring share one walk over the children, so the size asked
 * for matches the way it is filled. The image list is shared by all boxes and read while a box is
 * made, so it must be set before that.
 */
#include "Frame/Dialog/DlgMsg.h"

#include "Event/Event.h"
#include "Frame/Controls/CtlBtn.h"
#include "Frame/Controls/CtlImg.h"
#include "Frame/Controls/CtlInternal.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Frame/Controls/CtlView.h"

namespace {

// These widths are what Measure offers the children, not the result: a wide box with a picture
// offers 600, yet short contents make it narrower, down to LEAST_SIZE.
constexpr f32 WIDTH = 360, WIDTH_WIDE = 560, MORE_WITH_IMAGE = 40;
constexpr Size2f LEAST_SIZE{330, 130};
constexpr f32 LEAST_BTN_WIDTH = 120;
constexpr f32 IMAGE_SIZE = 56;
constexpr u32 SIZE_STYLES = FRAME_STYLE_PARENT_LAYOUT | FRAME_STYLE_PARENT_SIZE;

// A duplicate handle owned here, closed when another list replaces it and on EVENT_QUIT. While it
// is empty, a picture child is still made but gets no image.
HFrameImageList s_imageList;

// ---- Making ----

void AddBtn(FrameId id, i32 code, u32 keyStyles) {
    FrameCreate(id, CTL_BTN_STYLE_NO_BOX | CTL_BTN_STYLE_ASPECT_4_5 | SIZE_STYLES | keyStyles, code, CtlBtnProc);
}

void AddBtns(FrameId id, u32 styles) {
    // The first matching pair wins, so 5, 2, 6 and 4 together give only 5 and 2. What fits neither
    // pair ends in one button with both key styles, even when no button style is set.
    constexpr u32 ACCEPTS = CTL_BTN_STYLE_KEYS_ALT, CANCELS = CTL_BTN_STYLE_KEY_9;
    const auto has = [styles](u32 mask) { return (styles & mask) == mask; };
    if (has(DLG_MSG_STYLE_BTN_5 | DLG_MSG_STYLE_BTN_2)) {
        AddBtn(id, DLG_MSG_CHILD_BTN_5, ACCEPTS);
        AddBtn(id, DLG_MSG_CHILD_BTN_2, CANCELS);
    } else if (has(DLG_MSG_STYLE_BTN_6 | DLG_MSG_STYLE_BTN_4)) {
        AddBtn(id, DLG_MSG_CHILD_BTN_6, ACCEPTS);
        // With three buttons the cancel key belongs to button 2, so 4 gets none; with two, 4 takes
        // it.
        AddBtn(id, DLG_MSG_CHILD_BTN_4, has(DLG_MSG_STYLE_BTN_2) ? 0 : CANCELS);
        if (has(DLG_MSG_STYLE_BTN_2)) AddBtn(id, DLG_MSG_CHILD_BTN_2, CANCELS);
    } else {
        AddBtn(id, has(DLG_MSG_STYLE_BTN_5) ? DLG_MSG_CHILD_BTN_5 : DLG_MSG_CHILD_BTN_2, ACCEPTS | CANCELS);
    }
}

void AddImage(FrameId id, u32 styles) {
    // The place in this table is the index in the image list; the style bits run the other way,
    // from 0x80000 for 0 to 0x20000 for 2. If several are set, the lowest index wins.
    constexpr u32 STYLES[] = {DLG_MSG_STYLE_IMAGE_0, DLG_MSG_STYLE_IMAGE_1, DLG_MSG_STYLE_IMAGE_2};
    for (u32 index = 0; index < arrsize(STYLES); ++index) {
        if (!(styles & STYLES[index])) continue;
        const FrameId imageId = FrameCreate(id, 0, DLG_MSG_CHILD_IMAGE, CtlImgProc);
        if (!s_imageList) return;
        Size2f texSize;
        Coord2f texOrigin;
        const HGrMaterial material = FrameImageListGetImage(s_imageList, index, &texSize, &texOrigin);
        CtlImgSetImage(imageId, material, FrameImageListGetImageDims(s_imageList), texSize, texOrigin);
        // The list hands out a handle that its caller must close; otherwise each box with a
        // picture would leave one open.
        HandleClose(material);
        return;
    }
}

void OnCreate(FrameId id, u32 styles, const char16_t* codedText) {
    AddImage(id, styles);
    const CtlViewChildCreate page{0, CtlTextMlProc, {}};
    const FrameId textId =
        FrameCreate(id, CTL_VIEW_STYLE_SCROLL_ON_RIGHT | SIZE_STYLES, DLG_MSG_CHILD_TEXT, CtlViewProc, &page);
    AddBtns(id, styles);
    if (styles & DLG_MSG_STYLE_BTN_CHECK)
        FrameCreate(id, CTL_BTN_STYLE_TOGGLE | SIZE_STYLES, DLG_MSG_CHILD_CHECK, CtlBtnProc);
    if (codedText) CtlTextMlSetCodedText(textId, codedText);
}

void AddSkins(FrameId id) {
    const auto procs = CtlAsk<DlgMsgProcs>(id, DLG_MSG_MSG_GET_PROCS);
    // The codes from 2 to 6 include the check box at 3, so it gets the button skin too. A null
    // procedure is passed over, as FrameSubclass would keep an empty class place for it.
    for (i32 code = DLG_MSG_CHILD_BTN_2; code <= DLG_MSG_CHILD_BTN_6; ++code) {
        const FrameId btnId = FrameGetChild(id, code);
        if (btnId && procs.btnProc) FrameSubclass(btnId, procs.btnProc);
    }
    if (procs.textProc) FrameSubclass(FrameGetChild(id, DLG_MSG_CHILD_TEXT), procs.textProc);
}

// ---- Answers ----

void Answer(const FrameHdr* hdr, u32 notifyId, FrameParam param = {}) {
    // The parent is told while the box still exists. If it destroys the box in answer,
    // FrameDestroy does nothing for the dead frame. A clicked link ends the box just as a button
    // does.
    FrameNotify(hdr->frameId, notifyId, param);
    if (notifyId != DLG_MSG_NOTIFY_CHECK && !(hdr->styles & DLG_MSG_STYLE_KEEP_OPEN)) FrameDestroy(hdr->frameId);
}

void OnNotify(const FrameHdr* hdr, const FrameMsgNotify& notify) {
    switch (notify.childCode) {
        case DLG_MSG_CHILD_TEXT:
            if (notify.notifyId == CTL_TEXT_ML_NOTIFY_CLICK) Answer(hdr, DLG_MSG_NOTIFY_LINK, notify.param);
            break;
        case DLG_MSG_CHILD_CHECK:
            if (notify.notifyId == CTL_BTN_NOTIFY_CHECKED || notify.notifyId == CTL_BTN_NOTIFY_UNCHECKED)
                Answer(hdr, DLG_MSG_NOTIFY_CHECK, notify.notifyId == CTL_BTN_NOTIFY_CHECKED);
            break;
        case DLG_MSG_CHILD_BTN_2:
        case DLG_MSG_CHILD_BTN_4:
        case DLG_MSG_CHILD_BTN_5:
        case DLG_MSG_CHILD_BTN_6:
            // Children and notifications stand in the same order, so the distance carries over:
            // button 5 is 3 past button 2, and DLG_MSG_NOTIFY_BTN_2 + 3 is DLG_MSG_NOTIFY_BTN_5.
            if (notify.notifyId == CTL_BTN_NOTIFY_CLICK)
                Answer(hdr, DLG_MSG_NOTIFY_BTN_2 + static_cast<u32>(notify.childCode - DLG_MSG_CHILD_BTN_2));
            break;
        default:
            break;
    }
}

// ---- Layout ----

// The buttons stand in the lower right corner, the check box above them at the left. The picture and the text share
// the rest. `place` lays out or measures one child and takes its room off the margins, `inset` a gap; both add the room
// to an area.
struct Areas {
    Size2f btns, image, check, text, gaps;
};

template <class Place, class Inset>
void Arrange(FrameId id, const Rect4f& rect, Areas* areas, Place place, Inset inset) {
    constexpr u32 BTN_PLACE = FRAME_MARGIN_BOTTOM | FRAME_MARGIN_RIGHT | FRAME_MARGIN_STACK_H;
    constexpr u32 IMAGE_PLACE = FRAME_MARGIN_TOP | FRAME_MARGIN_LEFT | FRAME_MARGIN_STACK_H;
    constexpr u32 CHECK_PLACE = FRAME_MARGIN_BOTTOM | FRAME_MARGIN_LEFT | FRAME_MARGIN_STACK_V;
    constexpr u32 TEXT_PLACE = FRAME_MARGIN_TOP | FRAME_MARGIN_LEFT | FRAME_MARGIN_STACK_V;
    Rect4f margins = rect;
    // Each button goes to the right end of what is left, so this list runs from right to left and
    // the box shows 6, 4, 2 or 5, 2. A button measured at 80 becomes 120 wide.
    for (const i32 code : {DLG_MSG_CHILD_BTN_2, DLG_MSG_CHILD_BTN_5, DLG_MSG_CHILD_BTN_4, DLG_MSG_CHILD_BTN_6}) {
        FrameMarginsParams params{FrameMarginsParams::INPUT_MIN_WIDTH, LEAST_BTN_WIDTH};
        if (const FrameId btnId = FrameGetChild(id, code)) place(btnId, BTN_PLACE, &margins, &areas->btns, &params);
    }
    // The buttons have used up margin from the right. The rest starts again with the full width
    // and gives up only a strip as high as the tallest button, so `place` must record that height
    // even in a layout.
    margins = rect;
    FrameMarginsInset(areas->btns.height, FRAME_MARGIN_BOTTOM, &margins);

    const FrameId imageId = FrameGetChild(id, DLG_MSG_CHILD_IMAGE), checkId = FrameGetChild(id, DLG_MSG_CHILD_CHECK);
    if (imageId) {
        FrameMarginsParams params{FrameMarginsParams::INPUT_WIDTH | FrameMarginsParams::INPUT_HEIGHT, IMAGE_SIZE,
                                  IMAGE_SIZE};
        place(imageId, IMAGE_PLACE, &margins, &areas->image, &params);
        inset(10, FRAME_MARGIN_LEFT, &margins, &areas->image);
    }
    if (checkId) {
        // The gaps around the check box count as its area: 10, a height of 20 and 16 make 46.
        // Without a check box the area still holds the 14 between text and buttons.
        inset(10, FRAME_MARGIN_BOTTOM, &margins, &areas->check);
        place(checkId, CHECK_PLACE, &margins, &areas->check, nullptr);
    }
    inset(checkId ? 16 : 14, FRAME_MARGIN_BOTTOM, &margins, &areas->check);
    inset(10, FRAME_MARGIN_TOP, &margins, &areas->gaps);
    if (imageId) inset(20, FRAME_MARGIN_RIGHT, &margins, &areas->gaps);
    // The text comes last because it gets what is left. When a normal box with a picture is
    // measured, that is 400 - 66 - 20 = 314 of the width.
    place(FrameGetChild(id, DLG_MSG_CHILD_TEXT), TEXT_PLACE, &margins, &areas->text, nullptr);
}

void OnLayout(FrameId id, Size2f size) {
    Areas areas;
    Arrange(
        id, {0, 0, size.width, size.height}, &areas,
        [](FrameId childId, u32 flags, Rect4f* margins, Size2f* area, FrameMarginsParams* params) {
            FrameMarginsParams own;
            // The size is read back from the params below, so a child that comes without any needs
            // these.
            if (!params) params = &own;
            FrameMarginsLayout(childId, flags, margins, params);
            area->height = std::max(area->height, params->size.height);
        },
        [](f32 amount, u32 edges, Rect4f* margins, Size2f*) { FrameMarginsInset(amount, edges, margins); });
}

Size2f Measure(FrameId id, u32 styles, Size2f maxSize) {
    const f32 width = (styles & DLG_MSG_STYLE_WIDE ? WIDTH_WIDE : WIDTH) +
                      (FrameGetChild(id, DLG_MSG_CHILD_IMAGE) ? MORE_WITH_IMAGE : 0);
    Areas areas;
    Arrange(id, {0, 0, width, maxSize.height}, &areas, FrameMarginsMeasure, FrameMarginsReserve);
    // The rows lie above one another, so the widest sets the width and the heights add up. Buttons
    // of 30, the gap of 14 and a text of 40 with its gap of 10 make 94, which LEAST_SIZE raises to
    // 130.
    const Size2f size{
        std::max({areas.btns.width, areas.check.width, areas.text.width + areas.gaps.width + areas.image.width}),
        areas.check.height + areas.btns.height + std::max(areas.image.height, areas.text.height + areas.gaps.height)};
    return {std::max(size.width, LEAST_SIZE.width), std::max(size.height, LEAST_SIZE.height)};
}

// ---- Messages ----

constexpr i32 BtnOfTextMsg(u32 msgId) {  // the numbers stand in the order of the buttons but for one between them
    // DLG_MSG_MSG_SET_BTN_5_TEXT is 2 past DLG_MSG_MSG_SET_CHECK_TEXT, and 2 + 3 is child 5.
    // DLG_MSG_MSG_SET_CHECKED must not come here: it lies 1 before and would give button 2.
    return msgId == DLG_MSG_MSG_SET_BTN_2_TEXT
               ? i32{DLG_MSG_CHILD_BTN_2}
               : static_cast<i32>(msgId - DLG_MSG_MSG_SET_CHECK_TEXT) + DLG_MSG_CHILD_CHECK;
}
static_assert(BtnOfTextMsg(DLG_MSG_MSG_SET_BTN_6_TEXT) == DLG_MSG_CHILD_BTN_6);

}  // namespace

u32 DlgMsgProc(const FrameHdr* hdr, const void* msg, void* out) {
    const FrameId id = hdr->frameId;
    switch (hdr->msgId) {
        case FRAME_MSG_CLASS_CREATE: {
            const auto& create = *static_cast<const FrameMsgClassCreate*>(msg);
            *create.baseProc = CtlDefDlgProc;
            *create.styles |= FRAME_STYLE_POPUP | FRAME_STYLE_MODAL;
            return 0;
        }
        case FRAME_MSG_CREATE:
            OnCreate(id, hdr->styles, static_cast<const FrameMsgCreate*>(msg)->createParam.As<const char16_t>());
            break;
        case FRAME_MSG_POST_CREATE:
            AddSkins(id);
            break;
        case FRAME_MSG_NOTIFY:
            OnNotify(hdr, *static_cast<const FrameMsgNotify*>(msg));
            break;
        case FRAME_MSG_LAYOUT:
            OnLayout(id, static_cast<const FrameMsgLayout*>(msg)->size);
            break;
        case FRAME_MSG_MEASURE: {
            const auto& measure = *static_cast<const FrameMsgMeasure*>(msg);
            *measure.size = Measure(id, hdr->styles, measure.maxSize);
            break;
        }
        case DLG_MSG_MSG_IS_CHECKED:
            ASSERT(FrameTestStyles(id, DLG_MSG_STYLE_BTN_CHECK));
            *static_cast<u32*>(out) = CtlBtnIsChecked(FrameGetChild(id, DLG_MSG_CHILD_CHECK));
            break;
        case DLG_MSG_MSG_SET_CHECKED:
            ASSERT(FrameTestStyles(id, DLG_MSG_STYLE_BTN_CHECK));
            // The message pointer is itself the value here and must not be followed.
            CtlBtnSetChecked(FrameGetChild(id, DLG_MSG_CHILD_CHECK), FrameParam(msg).Value());
            break;
        case DLG_MSG_MSG_SET_TEXT:
            CtlTextMlSetCodedText(FrameGetChild(id, DLG_MSG_CHILD_TEXT), static_cast<const char16_t*>(msg));
            FrameInvalidate(id);
            break;
        case DLG_MSG_MSG_SET_BTN_2_TEXT:
        case DLG_MSG_MSG_SET_CHECK_TEXT:
        case DLG_MSG_MSG_SET_BTN_4_TEXT:
        case DLG_MSG_MSG_SET_BTN_5_TEXT:
        case DLG_MSG_MSG_SET_BTN_6_TEXT:
            if (const FrameId btnId = FrameGetChild(id, BtnOfTextMsg(hdr->msgId)))
                CtlBtnSetText(btnId, static_cast<const char16_t*>(msg));
            FrameInvalidate(id);
            break;
        case DLG_MSG_MSG_SET_IMAGE:
            // Needs a box made with a picture style, since otherwise there is no such child.
            FrameSendMsg(FrameGetChild(id, DLG_MSG_CHILD_IMAGE), CTL_IMG_MSG_SET_IMAGE, msg);
            FrameInvalidate(id);
            break;
        default:
            break;
    }
    return FrameDefProc(hdr, msg, out);
}

bool DlgMsgIsChecked(FrameId frameId) {
    return CtlAsk<u32>(frameId, DLG_MSG_MSG_IS_CHECKED);
}
void DlgMsgSetText(FrameId frameId, const char16_t* codedText) {
    ASSERT(codedText);
    FrameSendMsg(frameId, DLG_MSG_MSG_SET_TEXT, codedText);
}
void DlgMsgSetBtnText(FrameId frameId, i32 childCode, const char16_t* codedText) {
    ASSERT(codedText);
    for (u32 msgId = DLG_MSG_MSG_SET_BTN_2_TEXT; msgId <= DLG_MSG_MSG_SET_BTN_6_TEXT; ++msgId) {
        // Without the first test, a caption for button 2 would also be sent as a check state.
        // Child 3 matches too, so this can caption the check box.
        if (msgId != DLG_MSG_MSG_SET_CHECKED && BtnOfTextMsg(msgId) == childCode)
            FrameSendMsg(frameId, msgId, codedText);
    }
}

void DlgMsgInvalidatePresses(FrameId frameId) {
    for (i32 code = DLG_MSG_CHILD_BTN_2; code <= DLG_MSG_CHILD_BTN_6; ++code)
        if (const FrameId btnId = FrameGetChild(frameId, code)) FrameInvalidatePresses(btnId);
}

void DlgMsgSetImageList(HFrameImageList imageList) {
    ASSERT(imageList);
    // The new handle is duplicated and stored before the old one is closed, so the same list may
    // be set again. The caller keeps its own handle.
    HandleCloseSafe(std::exchange(s_imageList, HandleDuplicate(imageList)));
    constexpr EventHandler onQuit = [](const EventInfo&, const void*) {
        HandleCloseSafe(std::exchange(s_imageList, {}));
    };
    // Taking the handler off first keeps it registered once, however often a list is set.
    EventUnregisterHandler(EVENT_QUIT, onQuit);
    EventRegisterHandler(EVENT_QUIT, onQuit, 0);
}
