/*
 * Moves the pages of an open book, shown by two sheet frames: one lies flat with the open spread,
 * the other carries the leaf that turns. CPageTurner holds the state of a turn and knows nothing
 * of frames; CBook feeds it mouse points and page requests, runs its Update on each frame update
 * and passes the result on to the sheets. A turn is asked for by setting a target page, and Update
 * moves the front page one step toward it whenever the leaf has come to rest. Requests to add or
 * remove pages go to the parent as notifications.
 */
#include <algorithm>
#include <cmath>

#include "Base/Math.h"
#include "Base/Time.h"
#include "Ui/Core/UiApi.h"
#include "Windows/Book/BkSheet.h"
#include "Windows/Item/GmItemFrame.h"

// An open book whose leaves are turned with the mouse, or by what is clicked. They are turned one after the other; who
// jumps far sees the last of them only.

namespace {

constexpr f32 WIDTH = BK_SPREAD_SIZE.width, HEIGHT = BK_SPREAD_SIZE.height;
constexpr u32 SOUND_LEAF_RELEASED = 332785, SOUND_PAGE_TURN = 332789, SOUND_MANY_PAGES = 332791;

// Where a leaf can be taken hold of: at its corners or anywhere.
constexpr Rect4f s_pageElements[] = {
    {0, 0, 64, 64},
    {WIDTH - 64, 0, WIDTH, 64},
    {0, HEIGHT - 64, 64, HEIGHT},
    {WIDTH - 64, HEIGHT - 64, WIDTH, HEIGHT},
    {0, 0, WIDTH / 2, HEIGHT},
    {WIDTH / 2, 0, WIDTH, HEIGHT},
};
constexpr u32 PAGE_ELEMENTS = arrsize(s_pageElements);  // also: none
constexpr u32 PAGE_CORNERS = 4;                         // the first ones
// Elements on the left have even indices and those on the right odd ones, so the order of the
// table matters. PAGE_ELEMENTS is even too and would pass for a left one, which is why Grab sorts
// it out first.
constexpr EBkTurn GetDirection(u32 pageElement) {
    return pageElement % 2 ? BK_TURN_FORWARD : BK_TURN_BACKWARD;
}

// The first match counts, so a corner wins over the half that contains it. Right and top edges are
// exclusive: an x equal to WIDTH hits nothing and gives PAGE_ELEMENTS, the index past the end.
u32 BkBookHitTest(Coord2f point) {
    const auto found = std::ranges::find_if(s_pageElements, [&](const Rect4f& rect) {
        return point.x >= rect.left && point.x < rect.right && point.y >= rect.bottom && point.y < rect.top;
    });
    return static_cast<u32>(found - s_pageElements);
}

// While a leaf turns, the front page is still the old one and m_turnPage is the page on the leaf.
// A default-made turner has no front page, and Grab refuses it.
class CPageTurner {
public:
    CPageTurner() = default;
    CPageTurner(u32 pageCount, i32 page) : m_pageCount(pageCount), m_pageFront(page), m_pageTarget(page) {
        ASSERT(page < static_cast<i32>(pageCount));
    }

    i32 GetFrontPage() const { return m_pageFront; }
    i32 GetTurnPage() const { return m_turnPage; }  // on the leaf that moves, or BK_PAGE_NONE
    BkSheetPlace GetPlace(bool isBack) const { return {m_leaf.value, isBack, m_direction}; }

    void Update(f32 seconds) {
        constexpr f32 NEAR = 1;
        if (m_leaf.value != m_leaf.target) {
            MathSmoothDamp(m_leaf, seconds);
            // The next step waits for exact equality, which damping alone approaches ever more
            // slowly, so the last unit is skipped.
            if (std::fabs(m_leaf.value - m_leaf.target) < NEAR) m_leaf.value = m_leaf.target;
        }
        if (m_pageTarget == m_pageFront || IsGrabbed() || m_leaf.value != m_leaf.target) return;
        // From page 2 to 4: when the first leaf rests, the front page becomes 3 and a leaf with
        // page 4 sets out; when that one rests, the front page is 4 and no leaf is left.
        const i32 step = m_pageTarget > m_pageFront ? 1 : -1;
        m_pageFront += step;
        m_turnPage = m_pageFront == m_pageTarget ? BK_PAGE_NONE : m_pageFront + step;
        if (m_turnPage == BK_PAGE_NONE) return;
        BeginTurn(step);
        if (m_soundsEachLeaf) UiPlaySound(SOUND_PAGE_TURN);
    }

    // From page 2 to 20 it jumps to 17 and turns three leaves from there; from 20 to 2 it jumps to
    // 5. After the first jump the distance is exactly three, so the second test does not fire as
    // well.
    void GoToPage(i32 page) {
        constexpr i32 MOST_LEAVES = 3;
        if (page > m_pageFront + MOST_LEAVES) JumpTo(page - MOST_LEAVES);
        if (page < m_pageFront - MOST_LEAVES) JumpTo(page + MOST_LEAVES);
        SetTarget(page);
    }

    // ---- The mouse ----

    void Grab(Coord2f point) {
        const u32 element = BkBookHitTest(point);
        if (element == PAGE_ELEMENTS || m_pageTarget != m_pageFront || m_pageFront == BK_PAGE_NONE) return;
        const EBkTurn direction = GetDirection(element);
        // There is no leaf to take forward from the last page or backward from page 0.
        if (m_pageFront == (direction == BK_TURN_FORWARD ? static_cast<i32>(m_pageCount) - 1 : 0)) return;
        BeginTurn(direction == BK_TURN_FORWARD ? 1 : -1);
        m_turnPage = m_pageFront + (direction == BK_TURN_FORWARD ? 1 : -1);
        m_leaf.smoothTime = SECONDS_HELD;
        m_grabElement = element;
        m_grabTime = TimeGetMs();
        // Must come after m_grabElement is set, as Drag does nothing without it. It replaces the
        // target that BeginTurn chose, so the leaf eases toward the mouse instead of crossing the
        // book.
        Drag(point);
    }
    void Drag(Coord2f point) {
        if (IsGrabbed()) m_leaf.target = std::clamp(point.x, 0.0f, WIDTH);
    }
    void Release(Coord2f point) {
        if (!IsGrabbed()) return;
        constexpr f32 ENOUGH = 0.65f * WIDTH;  // of the way back
        constexpr u32 FLING_MS = 1000;
        const u32 element = BkBookHitTest(point);
        const bool isForward = m_direction == BK_TURN_FORWARD;
        const bool isClick = m_grabElement < PAGE_CORNERS && element == m_grabElement;
        // A click that stays in one corner turns the leaf without a drag. Otherwise the place
        // decides: if WIDTH were 1000, a forward leaf would turn when let go left of 650, a
        // backward one right of 350.
        const bool isTurned = isClick || (isForward ? point.x < ENOUGH : point.x > WIDTH - ENOUGH);
        m_pageTarget = isTurned ? m_turnPage : m_pageFront;
        // A forward leaf ends at 0 and a backward one at WIDTH; a leaf that is not turned goes to
        // the opposite side, where it began.
        m_leaf.target = isForward == isTurned ? 0 : WIDTH;
        m_grabElement = PAGE_ELEMENTS;
        UiPlaySound(isTurned && TimeGetMs() - m_grabTime < FLING_MS ? SOUND_PAGE_TURN : SOUND_LEAF_RELEASED);
    }

private:
    static constexpr f32 SECONDS_HELD = 0.15f, SECONDS_TURNED = 0.1f;

    bool IsGrabbed() const { return m_grabElement != PAGE_ELEMENTS; }

    void BeginTurn(i32 step) {
        m_direction = step > 0 ? BK_TURN_FORWARD : BK_TURN_BACKWARD;
        m_leaf.value = step > 0 ? WIDTH : 0;
        m_leaf.target = WIDTH - m_leaf.value;
    }

    // Replaces the whole state, so a held leaf, a running turn and the direction are dropped too.
    void JumpTo(i32 page) { *this = CPageTurner(m_pageCount, page); }

    // A leaf that is under way goes on from where it is.
    void SetTarget(i32 page) {
        ASSERT(page < static_cast<i32>(m_pageCount));
        constexpr i32 MANY = 3;
        m_pageTarget = page;
        m_grabElement = PAGE_ELEMENTS;
        const i32 way = page - m_pageFront;
        if (way) {
            // BeginTurn puts the leaf at its starting edge, so the old position is saved and put
            // back if the leaf was still moving.
            const TSmoothDamp<f32> old = m_leaf;
            BeginTurn(way);
            if (old.value != old.target) m_leaf.value = old.value;
            m_turnPage = m_pageFront + (way > 0 ? 1 : -1);
        } else if (m_direction != BK_TURN_NONE) {  // it falls back
            m_leaf.target = m_direction == BK_TURN_FORWARD ? WIDTH : 0;
        }
        // Three leaves share one sound; on shorter ways the first leaf sounds here and the later
        // ones in Update.
        m_soundsEachLeaf = std::abs(way) < MANY;
        m_leaf.smoothTime = SECONDS_TURNED;
        UiPlaySound(m_soundsEachLeaf ? SOUND_PAGE_TURN : SOUND_MANY_PAGES);
    }

    TSmoothDamp<f32> m_leaf{SECONDS_TURNED};  // where its free edge is
    EBkTurn m_direction = BK_TURN_NONE;
    bool m_soundsEachLeaf = false;
    u32 m_grabElement = PAGE_ELEMENTS;
    u32 m_grabTime = 0;
    i32 m_turnPage = BK_PAGE_NONE;
    u32 m_pageCount = 0;
    i32 m_pageFront = BK_PAGE_NONE;
    i32 m_pageTarget = BK_PAGE_NONE;
};

class CBook : public CUiCtl {
    // Codes 0 and 1 are the sheets and also index m_sheetPages; the buttons start at CHILD_CLOSE,
    // which OnFrameNotify relies on.
    enum EChild : i32 { CHILD_SHEETS, CHILD_CLOSE = 2, CHILD_CONTENTS };

    void OnFrameCreate(FrameParam) override {
        BkArtInit(BOOK_TYPE_TURNING);
        for (const i32 code : {0, 1})
            FrameSetLayer(FrameCreate(m_frameId, 0, CHILD_SHEETS + code, BkSheetProc), -code);
        FrameSetLayer(FrameCreate(m_frameId, BK_BUTTON_STYLE_CLOSE, CHILD_CLOSE, BkButtonProc), 1);
        FrameSetLayer(FrameCreate(m_frameId, 0, CHILD_CONTENTS, BkButtonProc), 1);
        GmItemSetHandCursor(m_frameId, true);
    }
    void OnFrameLayout(const FrameMsgLayout&) override {
        constexpr f32 BUTTON_HEIGHT = 380;
        for (const i32 code : {0, 1})
            FrameSetRect(Child(code), {}, BK_SPREAD_SIZE);
        FrameMove(Child(CHILD_CLOSE), {WIDTH - 6, BUTTON_HEIGHT});  // they stick out of it
        FrameMove(Child(CHILD_CONTENTS), {-58, BUTTON_HEIGHT});
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override { *measure.size = BK_SPREAD_SIZE; }

    void OnFrameMouseDown(const FrameMsgMouse& mouse) override {
        if (!mouse.button) m_turner.Grab(mouse.point);
    }
    void OnFrameMouseMove(const FrameMsgMouse& mouse) override {
        if (mouse.buttonState & 1) m_turner.Drag(mouse.point);
    }
    void OnFrameMouseUp(const FrameMsgMouse& mouse) override {
        if (!mouse.button) m_turner.Release(mouse.point);
    }
    void OnFrameUpdate(const FrameMsgUpdate& update) override { BkBookUpdateSheets(update.elapsed); }

    void OnOpened() {
        m_pageCount = BkContextGet().bookDef.pageCount;
        m_turner = CPageTurner(m_pageCount, PAGE_INDEX_TOC);
        BkBookUpdateSheets(0);
        // The call above sends a page only if its number is new to the sheet. Another book can
        // have the same numbers, so both are sent again.
        Refresh();
    }
    void OnChanged() {  // perhaps it has become another book
        // An equal page count keeps the open page and reloads the sheets; a different one starts
        // again at the contents.
        BkContextGet().bookDef.pageCount == m_pageCount ? Refresh() : OnOpened();
    }
    void Refresh() const {
        for (const i32 code : {0, 1})
            Send(code, BK_SHEET_MSG_SET_PAGE, m_sheetPages[code]);
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode >= CHILD_CLOSE) {
            if (notify.notifyId != CTL_BTN_NOTIFY_CLICK) return;
            if (notify.childCode == CHILD_CONTENTS) return m_turner.GoToPage(PAGE_INDEX_TOC);
            return FrameNotify(m_frameId, BK_NOTIFY_CLOSE);
        }
        switch (notify.notifyId) {
            case BK_SHEET_NOTIFY_ACTION:
                return FrameNotify(m_frameId, BK_NOTIFY_ACTION);
            case BK_SHEET_NOTIFY_ADD_PAGE:
            case BK_SHEET_NOTIFY_TOC_ADD:
                return FrameNotify(m_frameId, BK_NOTIFY_ADD_PAGE, notify.param);
            case BK_SHEET_NOTIFY_REMOVE_PAGE:
                return FrameNotify(m_frameId, BK_NOTIFY_REMOVE_PAGE, m_sheetPages[notify.childCode]);
            case BK_SHEET_NOTIFY_TOC_OPEN:
                return m_turner.GoToPage(static_cast<i32>(notify.param.Value()));
        }
    }

    // Of the two sheets one shows the spread that lies open, the other the leaf that moves. Each keeps its page as long
    // as it can: when a leaf has come to rest, it is the spread.
    void BkBookUpdateSheets(f32 seconds) {
        if (BkContextGet().book == ITEM_BOOKS) return;
        m_turner.Update(seconds);
        const i32 frontPage = m_turner.GetFrontPage(), turnPage = m_turner.GetTurnPage();
        // Say sheet 1 has turned with page 5 over page 4 on sheet 0. At rest the front page is 5,
        // so sheet 1 becomes the back one with its page untouched, and sheet 0 is free for the
        // next leaf.
        const i32 back = m_sheetPages[0] == frontPage   ? 0
                         : m_sheetPages[1] == frontPage ? 1
                         : m_sheetPages[0] == turnPage  ? 1
                                                        : 0;
        for (const i32 code : {0, 1}) {
            const bool isBack = code == back;
            const FrameId sheetId = Child(code);
            const i32 page = isBack ? frontPage : turnPage;
            // The page is sent only when it changes, the place below on each call because the leaf
            // moves.
            if (std::exchange(m_sheetPages[code], page) != page) FrameSendMsg(sheetId, BK_SHEET_MSG_SET_PAGE, page);
            FrameSetLayer(sheetId, isBack ? -1 : 0);
            const BkSheetPlace place = m_turner.GetPlace(isBack);
            FrameSendMsg(sheetId, BK_SHEET_MSG_PLACE, &place);
        }
    }

    CPageTurner m_turner;
    u32 m_pageCount = 0;
    i32 m_sheetPages[2] = {BK_PAGE_NONE, BK_PAGE_NONE};

public:
    static constexpr UiHandler HANDLERS[] = {
        UiOn<BK_MSG_OPENED, &CBook::OnOpened>(), UiOn<BK_MSG_CHANGED, &CBook::OnChanged>(),
        UiOn<BK_MSG_REFRESH, &CBook::Refresh>(), UiOn<FRAME_MSG_UPDATE, &CBook::OnFrameUpdate>()};
};

}  // namespace

u32 BkBookProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CBook>(hdr, msg, out);
}
