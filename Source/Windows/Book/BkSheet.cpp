#include "Windows/Book/BkSheet.h"

#include <algorithm>

#include "Base/Math.h"

// The leaf is bent over flat, so that its fold lies halfway between its free edge and where that edge lay. What is seen
// of the next spread is the leaf's other side, between edge and fold, and the page below it, beyond the fold.

namespace {

class CSheet : public CUiCtl {
    enum EChild : i32 { CHILD_LEFT, CHILD_RIGHT, CHILD_FOLD_LEFT, CHILD_FOLD_RIGHT, CHILD_TOC_LEFT, CHILD_TOC_RIGHT };

    void OnFrameCreate(FrameParam) override {
        UiCreatePassive(m_frameId, FRAME_STYLE_HIDDEN, CHILD_FOLD_LEFT, BkArtFoldLeftProc, {}, 1);
        UiCreatePassive(m_frameId, FRAME_STYLE_HIDDEN, CHILD_FOLD_RIGHT, BkArtFoldRightProc, {}, 1);
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override { *measure.size = BK_SPREAD_SIZE; }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        const bool isToc = notify.childCode == CHILD_TOC_LEFT || notify.childCode == CHILD_TOC_RIGHT;
        switch (notify.notifyId) {
            case BK_PAGE_NOTIFY_ADD:
                return FrameNotify(m_frameId, isToc ? BK_SHEET_NOTIFY_TOC_ADD : BK_SHEET_NOTIFY_ADD_PAGE, notify.param);
            case BK_PAGE_NOTIFY_ACTION:  // of a table of contents: BK_TOC_NOTIFY_OPEN
                return FrameNotify(m_frameId, isToc ? u32{BK_SHEET_NOTIFY_TOC_OPEN} : u32{BK_SHEET_NOTIFY_ACTION},
                                   notify.param);
            case BK_PAGE_NOTIFY_REMOVE:
                return FrameNotify(m_frameId, BK_SHEET_NOTIFY_REMOVE_PAGE);
        }
    }

    // ---- What it shows ----

    FrameId GetOrCreateHolder(i32 code, FrameMsgProc content) const {
        if (const FrameId holderId = Child(code)) return holderId;
        const FrameId holderId = FrameCreate(m_frameId, 0, code, BkPageHolderProc);
        const CtlViewChildCreate create{0, content, {}};
        FrameSendMsg(holderId, BK_HOLDER_MSG_SET_CONTENT, &create);
        return holderId;
    }
    void Destroy(i32 left, i32 right) const {
        UiDestroyChild(m_frameId, left);
        UiDestroyChild(m_frameId, right);
    }

    void BkSheetSetPage(i32 page) const {
        if (page != PAGE_INDEX_TOC) Destroy(CHILD_TOC_LEFT, CHILD_TOC_RIGHT);
        if (page <= i32{PAGE_INDEX_TOC}) Destroy(CHILD_LEFT, CHILD_RIGHT);
        if (page == PAGE_INDEX_TOC) return BkSheetShowContents();
        if (page == BK_PAGE_NONE) return;
        for (const FrameId holderId :
             {GetOrCreateHolder(CHILD_LEFT, BkLeftPageProc), GetOrCreateHolder(CHILD_RIGHT, BkRightPageProc)})
            FrameSendMsg(holderId, BK_PAGE_MSG_SHOW, page);
    }

    void BkSheetShowContents() const {
        constexpr u32 LINES = 9;  // on each page
        const u32 end = BkContextGet().bookDef.pageCount;
        const auto show = [&](i32 code, u32 first) {
            const BkTocRange range{std::min(end, first), std::min(end, first + LINES), code == CHILD_TOC_RIGHT};
            FrameSendMsg(GetOrCreateHolder(code, BkTocPageProc), BK_PAGE_MSG_SHOW, &range);
        };
        show(CHILD_TOC_LEFT, 1);
        show(CHILD_TOC_RIGHT, 1 + LINES);
    }

    // ---- Where it shows it ----

    void BkSheetLayout(const BkSheetPlace& place) const {
        constexpr f32 WIDTH = BK_PAGE_SIZE.width, HEIGHT = BK_PAGE_SIZE.height, LEAST_WIDTH = 8;
        const FrameId leftId = Child(Child(CHILD_LEFT) ? CHILD_LEFT : CHILD_TOC_LEFT);
        const FrameId rightId = Child(Child(CHILD_RIGHT) ? CHILD_RIGHT : CHILD_TOC_RIGHT);
        if (!leftId || !rightId) return;

        f32 left = 0, width = WIDTH;
        if (!place.isBack && place.direction == BK_TURN_FORWARD) {
            left = place.position;
            width = (BK_SPREAD_SIZE.width - place.position) / 2;
        } else if (!place.isBack) {
            width = place.position / 2;
        }
        const f32 fold = left + width;
        const bool isShown = place.isBack || (place.direction != BK_TURN_NONE && width > LEAST_WIDTH);
        for (const FrameId pageId : {leftId, rightId})
            FrameShow(pageId, isShown);
        if (isShown) {
            const Size2f size{MathRound(width), HEIGHT};
            FrameSetRect(leftId, {MathRound(left) + 0.5f, 0}, size);
            FrameSetScroll(leftId, {});
            FrameSetRect(rightId, {MathRound(fold), 0}, size);
            FrameSetScroll(rightId, {place.isBack ? 0 : width - WIDTH, 0});
        }
        LayoutFold(place, isShown && !place.isBack, fold, std::min(width, BkArtGetDims(BK_ART_FOLD_LEFT).width));
    }

    void LayoutFold(const BkSheetPlace& place, bool isShown, f32 fold, f32 width) const {
        constexpr f32 NEAR_EDGE = 20, FADE = 64;  // the shading fades where the leaf comes to rest
        const bool isForward = place.direction == BK_TURN_FORWARD;
        const f32 edgeDistance =
            std::min(BK_SPREAD_SIZE.width - place.position - NEAR_EDGE, place.position - NEAR_EDGE);
        for (const i32 code : {CHILD_FOLD_LEFT, CHILD_FOLD_RIGHT}) {
            const FrameId stripId = Child(code);
            FrameShow(stripId, isShown);
            if (!isShown) continue;
            const bool isLeftOfFold = (code == CHILD_FOLD_LEFT) == isForward;
            FrameSendMsg(stripId, BK_FOLD_MSG_SET_MIRRORED, isForward);
            FrameSetRect(stripId, {isLeftOfFold ? fold - width + 0.5f : fold - 0.5f, 0}, {width, BK_PAGE_SIZE.height});
            FrameSetOpacity(stripId, std::clamp(edgeDistance / FADE, 0.0f, 1.0f));
            FrameInvalidate(stripId);
        }
    }

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<BK_SHEET_MSG_PLACE, &CSheet::BkSheetLayout>(),
                                             UiOn<BK_SHEET_MSG_SET_PAGE, &CSheet::BkSheetSetPage>()};
};

}  // namespace

u32 BkSheetProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CSheet>(hdr, msg, out);
}
