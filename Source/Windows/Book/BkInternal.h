#pragma once
#include "Frame/Controls/CtlText.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Frame/Controls/CtlView.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlDivider.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiCtl.h"
#include "Windows/Book/BkUtil.h"

// What the frames of books have in common. The window has one child, whose class depends on the book's type. That one
// shows pages, each in a holder, which scrolls the page's content so that a part of it can be shown.

enum EBookText : u32 {
    TEXT_BOOK_ACTION = 31437,
    TEXT_BOOK_ADD_PAGE = 69948,
    TEXT_BOOK_PAGE_MISSING = 69949,
    TEXT_BOOK_TAKE_PAGE = 69950,
    TEXT_BOOK_CONTENTS = 71972,
    TEXT_BOOK_CIPHER_HINT = 72194,
    TEXT_BOOK_CIPHER_CHOOSE = 77603,
};

constexpr Size2f BK_PAGE_SIZE{256, 450};

// ---- The book within the window ----
u32 BkBookProc(const FrameHdr* hdr, const void* msg, void* out);
u32 BkCipherProc(const FrameHdr* hdr, const void* msg, void* out);
u32 BkCollectionProc(const FrameHdr* hdr, const void* msg, void* out);
u32 BkScrollProc(const FrameHdr* hdr, const void* msg, void* out);

enum EBkMsg : u32 {
    BK_MSG_OPENED = FRAME_MSG_EX,
    BK_MSG_CHANGED,  // the book's data
    BK_MSG_REFRESH,  // what lies in the bags
};
enum EBkNotify : u32 {
    BK_NOTIFY_CLOSE = FRAME_NOTIFY_EX,
    BK_NOTIFY_ACTION,
    BK_NOTIFY_REMOVE_PAGE,  // value: page
    BK_NOTIFY_ADD_PAGE,     // value: page
};

// ---- Pages ----
// Holders and pages pass on each message from FRAME_MSG_EX up and each notification from FRAME_NOTIFY_EX up.
u32 BkPageHolderProc(const FrameHdr* hdr, const void* msg, void* out);
constexpr u32 BK_HOLDER_MSG_SET_CONTENT = 0x7FFFFFFF;  // CtlViewChildCreate

u32 BkPageProc(const FrameHdr* hdr, const void* msg, void* out);  // the paper: the class below all the others
u32 BkLeftPageProc(const FrameHdr* hdr, const void* msg, void* out);
u32 BkRightPageProc(const FrameHdr* hdr, const void* msg, void* out);
u32 BkTocPageProc(const FrameHdr* hdr, const void* msg, void* out);
u32 BkTocCipherPageProc(const FrameHdr* hdr, const void* msg, void* out);

enum EBkPageSide : u32 { BK_PAGE_LEFT, BK_PAGE_RIGHT, BK_PAGE_BLANK };
enum EBkPageMsg : u32 {
    BK_PAGE_MSG_SET_ALT = FRAME_MSG_EX,  // value: a left page without a picture
    BK_PAGE_MSG_SET_SIDE,                // value: EBkPageSide
    BK_PAGE_MSG_SHOW,                    // value: page; for the two tables of contents BkTocRange
    BK_PAGE_MSG_ENABLE,                  // value: its button can be clicked
};
enum EBkPageNotify : u32 {
    BK_PAGE_NOTIFY_ADD = FRAME_NOTIFY_EX,  // value: page
    BK_PAGE_NOTIFY_ACTION,
    BK_PAGE_NOTIFY_REMOVE,
};

struct BkTocRange {
    u32 min;
    u32 max;  // behind the last page
    bool isRight;
};
enum EBkTocNotify : u32 {
    BK_TOC_NOTIFY_ADD = FRAME_NOTIFY_EX,  // value: page
    BK_TOC_NOTIFY_OPEN,                   // value: page
    BK_TOC_NOTIFY_GET_ITEM = 10,          // data u32*: the item that was dropped on the book, BK_NO_ITEM none
    BK_TOC_NOTIFY_ITEM_TAKEN,             // it was dragged away again
};
constexpr u32 BK_NO_ITEM = 0xFFFFFFFF;

// A line of a table of contents. It raises the first two notifications above, without a value.
u32 BkTocEntryProc(const FrameHdr* hdr, const void* msg, void* out);
constexpr u32 BK_TOC_ENTRY_MSG_SET_PAGE = FRAME_MSG_EX;  // value

// ---- Pictures of pages ----
u32 BkPictureProc(const FrameHdr* hdr, const void* msg, void* out);
constexpr u32 BK_PICTURE_MSG_SET = FRAME_MSG_EX;  // BkPicture
struct BkPicture {
    bool fromFile;  // else it is an item's
    u32 fileId;
    enum { SMALL, LARGE } mode;
    bool isGrey;
};
inline BkPicture BkPictureOf(const ItemBookPageDef& page, bool isSmall, bool isGrey = false) {
    return {!(page.flags & BOOK_PAGE_ITEM_PICTURE), page.fileId, isSmall ? BkPicture::SMALL : BkPicture::LARGE, isGrey};
}
inline void BkPictureSetMissing(FrameId pictureId, bool isMissing) {
    FrameSetOpacity(pictureId, isMissing ? 0.5f : 1.0f);
}

// ---- Art ----
enum EBkArt : u32 {
    BK_ART_CIPHER_PAGE,
    BK_ART_CIPHER_STRIP,
    BK_ART_CIPHER_SLOT,
    BK_ART_LEFT_PAGE,  // with a frame for a picture
    BK_ART_LEFT_PAGE_ALT,
    BK_ART_MISSING_PAGE,
    BK_ART_RIGHT_PAGE,
    BK_ART_SCROLL,
    BK_ART_FOLD_LEFT,
    BK_ART_FOLD_RIGHT,
    BK_ART_CORNER,
    BK_ART_FILES,
};
void BkArtInit(u32 bookType);  // the art of this type, in place of another
void BkArtRelease();
HGrMaterial BkArtGetMaterial(u32 file);  // a new handle
Size2f BkArtGetDims(u32 file);
// While the frame draws the layer. The art's upper left part, of that size, is shown; a negative width mirrors all of
// it.
void BkArtDraw(FrameId frameId, const Rect4f& rect, u32 file, Size2f size, u32 layer = FRAME_BACKGROUND_LAYER);
constexpr u32 BK_CORNER_LAYER = FRAME_BORDER_LAYER;
void BkArtDrawCorner(FrameId frameId, bool leftSide, const Rect4f& rect);  // where a leaf can be taken hold of
HGrMaterial BkArtCreateMaterial(HGrTexture texture);                       // closes the texture
HGrMaterial BkArtLoadMaterial(u32 fileId);

// Light and shade on both sides of the fold of a turning leaf. As they are, the first shades the leaf to the right of
// its fold, the second what the leaf uncovers to the left; mirrored, the other way round.
u32 BkArtFoldLeftProc(const FrameHdr* hdr, const void* msg, void* out);
u32 BkArtFoldRightProc(const FrameHdr* hdr, const void* msg, void* out);
constexpr u32 BK_FOLD_MSG_SET_MIRRORED = FRAME_MSG_EX;  // value

// ---- Texts and buttons, in the styles of books ----
u32 BkTextTitleProc(const FrameHdr* hdr, const void* msg, void* out);   // a CtlTextProc, as the next two
u32 BkTextHeaderProc(const FrameHdr* hdr, const void* msg, void* out);  //
u32 BkTextSmallProc(const FrameHdr* hdr, const void* msg, void* out);
u32 BkTextBodyProc(const FrameHdr* hdr, const void* msg, void* out);  // a CtlTextMlProc
u32 BkViewProc(const FrameHdr* hdr, const void* msg, void* out);      // a CtlViewProc

u32 BkButtonProc(const FrameHdr* hdr, const void* msg, void* out);  // back to the contents
constexpr u32 BK_BUTTON_STYLE_CLOSE = 0x1000000;

// The small one that adds a page. Its images come in rows of three.
u32 BkTabButtonProc(const FrameHdr* hdr, const void* msg, void* out);
enum EBkTabMsg : u32 { BK_TAB_MSG_SET_COLUMN = 95, BK_TAB_MSG_SET_ROW };
enum EBkTabRow : u32 { BK_TAB_ROW_ADD_CIPHER = 2, BK_TAB_ROW_PRESENT = 3, BK_TAB_ROW_ADD = 4, BK_TAB_ROW_NONE = 5 };
constexpr u32 BK_TAB_COLUMN_STATE = 3;  // plain, hovered or pressed

// ---- Children ----
constexpr u32 BK_CHILD_STYLES = FRAME_STYLE_PARENT_LAYOUT;

// A view of texts or of lines through which the mouse reaches the book.
inline FrameId BkCreateView(FrameId parentId, i32 childCode, FrameMsgProc pageProc) {
    const CtlViewChildCreate page{0, pageProc, {}};
    const FrameId viewId =
        FrameCreate(parentId, BK_CHILD_STYLES | CTL_VIEW_STYLE_SCROLL_ON_RIGHT, childCode, BkViewProc, &page);
    for (const FrameId id : {viewId, CtlViewGetPage(viewId)})
        FrameSetMouseFlags(id, 0, FRAME_ALL_FLAGS);
    return viewId;
}

// Answers whether it has changed; then the parent must be laid out again.
inline bool BkShow(FrameId frameId, bool isShown) {
    if (FrameIsShown(frameId) == isShown) return false;
    FrameShow(frameId, isShown);
    FrameInvalidateLayout(FrameGetParent(frameId));
    return true;
}
