/*
 * Hosts the service pages in one page control and chooses each page's procedure and tab text from
 * a table. A VENDOR_MSG_ADD_SERVICE message carries an offer, which AddPage turns into a page and
 * hands on as the page's create parameter. Selecting a tab refreshes the pages, and a close
 * notification from a page destroys the whole window.
 */
#include "Windows/Vendor/VnFrame.h"

#include "Frame/Controls/CtlPage.h"
#include "Ui/Controls/UiCtlPage.h"
#include "Windows/Core/GmViewWindows.h"
#include "Windows/Vendor/VnPage.h"

namespace {

struct PageKind {
    FrameMsgProc proc;
    u32 tabText;
};
// The service number is the index, so the rows must stand in the order of the CHAR_TRANSACTION
// values. The assertion below checks just their number, not their order. A null procedure marks a
// service without a page.
constexpr PageKind VnPageKindTable[] = {
    {VnAcctNameSetProc, 58765},
    {VnBuyProc, VN_TEXT_BUY},
    {VnCollectProc, 968},
    {VnCraftProc, VN_TEXT_CRAFT},
    {VnCustomizeProc, VN_TEXT_CUSTOMIZE},
    {VnGuildAddServiceProc, 980},
    {VnGuildAdjustFactionProc, 1008},
    {nullptr, TEXT_NONE},
    {VnGuildRegisterProc, 1023},
    {VnGuildTabardProc, 1036},
    {VnLearnSkillProc, 1038},
    {VnSellProc, VN_TEXT_SELL},
    {VnTradeBuyProc, 1049},
    {VnTradeSellProc, 1056},
    {VnUnlockHeroProc, 36206},
    {VnUnlockItemProc, 1071},
    {VnUnlockSkillProc, 1077},
};
static_assert(arrsize(VnPageKindTable) == CHAR_TRANSACTIONS);

class CVendorFrame : public CUiCtl {
    void OnFrameCreate(FrameParam) override {
        m_pagesId = FrameCreate(m_frameId, CTL_PAGE_STYLE_AUTO_HIDE_TABS | FRAME_STYLE_PARENT_SIZE | FRAME_STYLE_FILL,
                                VN_FRAME_CHILD_PAGES, UiCtlPageProc);
    }

    void AddPage(const CharTransactionService& offer) {
        if (!VnHasPage(offer.service)) return;
        // There is one cache of materials.
        if (offer.service == CHAR_TRANSACTION_CRAFT && std::exchange(m_hasCrafter, true)) return;
        const PageKind& kind = VnPageKindTable[offer.service];
        // The count serves as the code of the new page, so codes run from 0 without gaps, as the
        // loop in OnFrameNotify needs.
        CtlPageAddPage(m_pagesId, {TextEncodeId(kind.tabText), 0, m_pageCount, kind.proc, &offer});
        ++m_pageCount;
        FrameInvalidateSize(m_frameId);
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        ASSERT(notify.childCode == VN_FRAME_CHILD_PAGES);
        if (notify.notifyId == CTL_PAGE_NOTIFY_SELECT) {
            // The refresh goes to the pages in the background too, not just to the selected one.
            for (i32 code = 0; code < m_pageCount; ++code)
                FrameSendMsg(CtlPageGetPageFrame(m_pagesId, code), VN_PAGE_MSG_REFRESH);
        } else if (notify.notifyId == CTL_PAGE_NOTIFY_PAGE &&
                   notify.param.As<const CtlPageNotification>()->notifyId == VN_PAGE_NOTIFY_CLOSE) {
            FrameDestroy(m_frameId);
        }
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        *measure.size = FrameMeasure(m_pagesId, measure.maxSize);
    }

    FrameId m_pagesId = 0;
    i32 m_pageCount = 0;
    // Set by the first crafter's offer; later ones are dropped without a page.
    bool m_hasCrafter = false;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<VENDOR_MSG_ADD_SERVICE, &CVendorFrame::AddPage>()};
};

}  // namespace

// The range check must come first, as it guards the table access.
bool VnHasPage(u32 service) {
    return service < CHAR_TRANSACTIONS && VnPageKindTable[service].proc;
}

u32 VnFrameProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CVendorFrame>(hdr, msg, out);
}
