#include "Frame/Controls/CtlImg.h"
#include "Game/Mission/MsCli.h"
#include "Graphics/GrTexture.h"
#include "View/CpsApi.h"
#include "Windows/Book/BkInternal.h"
#include "Windows/Item/GmCtlItemImage.h"

namespace {

// ---- The holder ----

class CPageHolder : public CUiCtl {
public:
    bool OnMessage(u32 msgId, FrameParam msg, void* out) override {
        if (msgId < FRAME_MSG_EX) return false;
        if (msgId == BK_HOLDER_MSG_SET_CONTENT) {
            const auto& content = UiMsgAs<CtlViewChildCreate>(msg);
            UiDestroyChild(m_frameId, CHILD_CONTENT);
            FrameCreate(m_frameId, content.styles, CHILD_CONTENT, content.proc, content.createParam);
        } else if (const FrameId contentId = Child(CHILD_CONTENT)) {
            FrameSendMsg(contentId, msgId, msg, out);
        }
        return true;
    }

private:
    static constexpr i32 CHILD_CONTENT = 0;

    void OnFrameCreate(FrameParam) override {
        FrameSetScroll(m_frameId, {});  // from now on it cuts off what stands out of it
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.notifyId >= FRAME_NOTIFY_EX) FrameNotify(m_frameId, notify.notifyId, notify.param, notify.data);
    }
    void OnFrameLayout(const FrameMsgLayout&) override {
        if (const FrameId contentId = Child(CHILD_CONTENT)) FrameSetRect(contentId, {}, BK_PAGE_SIZE);
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override { *measure.size = BK_PAGE_SIZE; }
};

// ---- The paper ----

class CPage : public CUiCtl {
    void OnFrameCreate(FrameParam) override { FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS); }
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        if (!UiIsLayer(draw, FRAME_BACKGROUND_LAYER) || m_side == BK_PAGE_BLANK) return;
        const u32 file = IsCipher()                ? BK_ART_CIPHER_PAGE
                         : m_side == BK_PAGE_RIGHT ? BK_ART_RIGHT_PAGE
                         : m_alt                   ? BK_ART_LEFT_PAGE_ALT
                                                   : BK_ART_LEFT_PAGE;
        BkArtDraw(m_frameId, draw.frameRect, file, BK_PAGE_SIZE);
    }
    void OnFrameGetInsets(Rect4f& insets) override {
        insets = IsCipher()               ? Rect4f{8, 12, 16, 24}
                 : m_side == BK_PAGE_LEFT ? Rect4f{20, 12, 8, 24}
                                          : Rect4f{8, 20, 20, 24};
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override { *measure.size = BK_PAGE_SIZE; }

    void SetAlt(u32 isAlt) {
        if (std::exchange(m_alt, isAlt) != isAlt) Redraw();
    }
    void SetSide(u32 side) {
        if (std::exchange(m_side, side) != side) Redraw();
    }
    static bool IsCipher() { return BkContextGet().bookDef.bookType == BOOK_TYPE_CIPHER; }

    u32 m_alt = false;
    u32 m_side = BK_PAGE_BLANK;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<BK_PAGE_MSG_SET_ALT, &CPage::SetAlt>(),
                                             UiOn<BK_PAGE_MSG_SET_SIDE, &CPage::SetSide>()};
};

// ---- A picture ----

class CPicture : public CUiCtl {
    static constexpr i32 CHILD_IMAGE = 0;

    void OnFrameCreate(FrameParam) override {
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT | FRAME_STYLE_FILL, CHILD_IMAGE, CtlImgProc);
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
    }
    void Arrange(CUiRoom& room) override {
        room.FitWidth();
        room.Rest(CHILD_IMAGE);
    }

    void Set(const BkPicture& picture) const {
        constexpr u32 FLAGS = GR_TEXTURE_FULL_DETAIL | GR_TEXTURE_KEEP_RESIDENT;
        const HGrTexture texture =
            picture.fromFile ? GrTextureCreateFromFile(ConstFileName(picture.fileId),
                                                       picture.isGrey ? FLAGS | GR_TEXTURE_ENABLE_MODIFICATION : FLAGS)
                             : CpsGetUiTexture(picture.fileId, 0);
        if (picture.isGrey) GrTextureAdjustColor(texture, 0, 1, 0, 0.3f, 0.8f);
        const HGrMaterial material = BkArtCreateMaterial(texture);
        Size2f size, shown{1, 1};
        if (picture.mode == BkPicture::LARGE) {
            size = {240, 330};
            shown = {240.0f / 256, 330.0f / 512};
        } else {
            if (!picture.fromFile) shown.width = GM_ITEM_ICON_WIDTH;
            size = {64 * shown.width, 64};
        }
        CtlImgSetImage(Child(CHILD_IMAGE), material, size, shown, {});
        HandleClose(material);
    }

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<BK_PICTURE_MSG_SET, &CPicture::Set>()};
};

// ---- The left page: the picture ----

class CLeftPage : public CUiCtl {
public:
    static constexpr FrameMsgProc BASE = BkPageProc;

private:
    enum EChild : i32 { CHILD_TAKE, CHILD_ACTION, CHILD_DIVIDER, CHILD_PICTURE, CHILD_NAME };

    void OnFrameCreate(FrameParam) override {
        m_takeId = FrameCreate(m_frameId, BK_CHILD_STYLES | CTL_BTN_STYLE_NO_BOX, CHILD_TAKE, UiCtlBtnProc,
                               TextEncodeId(TEXT_BOOK_TAKE_PAGE));
        m_actionId = FrameCreate(m_frameId, BK_CHILD_STYLES | CTL_BTN_STYLE_NO_BOX, CHILD_ACTION, UiCtlBtnProc,
                                 TextEncodeId(TEXT_BOOK_ACTION));
        m_pictureId = FrameCreate(m_frameId, BK_CHILD_STYLES, CHILD_PICTURE, BkPictureProc);
        m_nameId = FrameCreate(m_frameId, BK_CHILD_STYLES, CHILD_NAME, BkTextTitleProc);
        FrameCreate(m_frameId, BK_CHILD_STYLES | UI_DIVIDER_STYLE_OTHER_ART, CHILD_DIVIDER, UiCtlDividerProc);
        FrameSendMsg(m_frameId, BK_PAGE_MSG_SET_SIDE, BK_PAGE_LEFT);
    }
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        if (UiIsLayer(draw, BK_CORNER_LAYER)) BkArtDrawCorner(m_frameId, true, draw.frameRect);
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.notifyId != CTL_BTN_NOTIFY_CLICK) return;
        if (notify.childCode == CHILD_TAKE) FrameNotify(m_frameId, BK_PAGE_NOTIFY_REMOVE);
        if (notify.childCode == CHILD_ACTION) FrameNotify(m_frameId, BK_PAGE_NOTIFY_ACTION);
    }
    void Arrange(CUiRoom& room) override {
        room.Top(CHILD_NAME);
        room.Top(CHILD_DIVIDER);
        for (const i32 button : {CHILD_ACTION, CHILD_TAKE})
            room.BottomMiddle(button, {.minWidth = 100});
        room.Place(CHILD_PICTURE, FRAME_MARGIN_CENTER);
    }

    void ShowPage(u32 pageIndex) const {
        const BkPageInfo info = BkUtilGetPageInfo(pageIndex);
        const ItemBookPageDef& page = *info.pageDef;
        const bool hasPicture = info.hasPage && page.fileId;
        CtlTextSetCodedText(m_nameId, BkUtilGetBookName());
        if (hasPicture) {
            const BkPicture picture = BkPictureOf(page, page.flags & BOOK_PAGE_SMALL_PICTURE);
            FrameSendMsg(m_pictureId, BK_PICTURE_MSG_SET, &picture);
        }
        BkShow(m_pictureId, hasPicture);
        FrameSendMsg(m_frameId, BK_PAGE_MSG_SET_ALT, !hasPicture);
        BkShow(m_takeId, info.hasPage && page.flags & BOOK_PAGE_REMOVABLE);
        BkShow(m_actionId, BkContextGet().bookDef.flags & BOOK_FLAG_ACTION);
        FrameEnable(m_actionId, MissionCliGetMap() == MISSION_MAP_OUTPOST);
    }

    FrameId m_takeId = 0, m_actionId = 0, m_pictureId = 0, m_nameId = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<BK_PAGE_MSG_SHOW, &CLeftPage::ShowPage>()};
};

// ---- The right page: the text, or that it is missing ----

constexpr i32 CHILD_ADD = 0;

// They are clicked like the button beside them.
class CAddWords : public CUiCtl {
public:
    static constexpr FrameMsgProc BASE = BkTextTitleProc;

private:
    void OnFrameMouseDown(const FrameMsgMouse& mouse) override {
        if (!mouse.button) CtlBtnClick(FrameGetChild(FrameGetParent(m_frameId), CHILD_ADD));
    }
};

class CRightPage : public CUiCtl {
public:
    static constexpr FrameMsgProc BASE = BkPageProc;

private:
    enum EChild : i32 {
        CHILD_DIVIDER = CHILD_ADD + 1,
        CHILD_MISSING_PICTURE,
        CHILD_BODY,
        CHILD_ADD_TEXT,
        CHILD_TITLE,
        CHILD_MISSING_TEXT,
        CHILD_NUMBER,
    };

    void OnFrameCreate(FrameParam) override {
        const auto add = [this](i32 code, FrameMsgProc proc, FrameParam param = {}, u32 styles = 0) {
            return FrameCreate(m_frameId, BK_CHILD_STYLES | styles, code, proc, param);
        };
        m_bodyId = BkCreateView(m_frameId, CHILD_BODY, BkTextBodyProc);
        m_titleId = add(CHILD_TITLE, BkTextTitleProc);
        m_dividerId = add(CHILD_DIVIDER, UiCtlDividerProc, {}, UI_DIVIDER_STYLE_OTHER_ART);
        const Size2f dims = BkArtGetDims(BK_ART_MISSING_PAGE);
        const CtlImgImage missing{
            BkArtGetMaterial(BK_ART_MISSING_PAGE), {101 / dims.width, 103 / dims.height}, {}, dims};
        m_missingPictureId = add(CHILD_MISSING_PICTURE, CtlImgProc, &missing);
        HandleClose(missing.material);
        m_missingTextId = add(CHILD_MISSING_TEXT, BkTextTitleProc, TextEncodeId(TEXT_BOOK_PAGE_MISSING));
        m_addId = add(CHILD_ADD, BkTabButtonProc);
        FrameSendMsg(m_addId, BK_TAB_MSG_SET_ROW, BK_TAB_ROW_ADD);
        m_addTextId = add(CHILD_ADD_TEXT, UiCtlProc<CAddWords>, TextEncodeId(TEXT_BOOK_ADD_PAGE));
        FrameSetMouseFlags(m_addTextId, FRAME_MOUSE_DEFAULT, 0);
        m_numberId = add(CHILD_NUMBER, BkTextHeaderProc);
        FrameSendMsg(m_frameId, BK_PAGE_MSG_SET_SIDE, BK_PAGE_RIGHT);
    }
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        const bool isLast = m_pageIndex + 1 == BkContextGet().bookDef.pageCount;
        if (UiIsLayer(draw, BK_CORNER_LAYER) && !isLast) BkArtDrawCorner(m_frameId, false, draw.frameRect);
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == CHILD_ADD && notify.notifyId == CTL_BTN_NOTIFY_CLICK)
            FrameNotify(m_frameId, BK_PAGE_NOTIFY_ADD, m_pageIndex);
    }

    void Arrange(CUiRoom& room) override {
        room.Place(CHILD_NUMBER, FRAME_MARGIN_BOTTOM | FRAME_MARGIN_CENTER);
        if (IsShown(CHILD_MISSING_PICTURE)) return ArrangeMissing(room);
        room.Top(CHILD_TITLE);
        room.Top(CHILD_DIVIDER);
        room.Gap(FrameGetTextHeight(m_frameId) / 2);
        room.Inset(32, FRAME_MARGIN_BOTTOM);
        room.Top(CHILD_BODY);
    }
    static void ArrangeMissing(CUiRoom& room) {
        room.Gap(100);
        for (const i32 child : {CHILD_MISSING_PICTURE, CHILD_MISSING_TEXT}) {
            room.TopMiddle(child);
            room.Gap(20);
        }
        room.Left(CHILD_ADD);
        room.Inset(10, FRAME_MARGIN_LEFT);
        room.Left(CHILD_ADD_TEXT);
        room.EndRow(FRAME_MARGIN_TOP | FRAME_MARGIN_CENTER);
    }

    void ShowPage(u32 pageIndex) {
        const bool isOther = std::exchange(m_pageIndex, pageIndex) != pageIndex;
        const BkPageInfo info = BkUtilGetPageInfo(pageIndex);
        const char16_t* const title = BkUtilGetPageTitle(info);
        if (title) CtlTextSetCodedText(m_titleId, title);
        if (info.texts.body) CtlTextMlSetCodedText(m_bodyId, info.texts.body);
        if (isOther) CtlViewSetVScrollPos(m_bodyId, 0);
        CtlTextSetCodedText(m_numberId, TextEncodeIdArgs(TEXT_NUMBER, {{TEXT_NUM1, pageIndex}}));

        const bool isMissing = !info.hasPage;
        FrameShow(m_titleId, !isMissing && title);
        FrameShow(m_bodyId, !isMissing && info.texts.body);
        FrameShow(m_dividerId, !isMissing);
        FrameShow(m_missingPictureId, isMissing);
        FrameShow(m_missingTextId, isMissing);
        for (const FrameId id : {m_addId, m_addTextId})
            FrameShow(id, isMissing && info.pageItem);
        FrameInvalidateLayout(m_frameId);
        Redraw();  // the last page has no corner
    }

    u32 m_pageIndex = 0;
    FrameId m_bodyId = 0, m_titleId = 0, m_dividerId = 0, m_numberId = 0;
    FrameId m_missingPictureId = 0, m_missingTextId = 0, m_addId = 0, m_addTextId = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<BK_PAGE_MSG_SHOW, &CRightPage::ShowPage>()};
};

}  // namespace

u32 BkPageHolderProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CPageHolder>(hdr, msg, out);
}
u32 BkPageProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CPage>(hdr, msg, out);
}
u32 BkPictureProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CPicture>(hdr, msg, out);
}
u32 BkLeftPageProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CLeftPage>(hdr, msg, out);
}
u32 BkRightPageProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CRightPage>(hdr, msg, out);
}
