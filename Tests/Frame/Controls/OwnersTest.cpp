/*
 * Runs random sessions, one for each seed, until the time is up. In each step COwners fills up its
 * controls, aims at one, lets the random hands act, and may deliver held texts and tick. What the
 * controls tell arrives in COwners::Proc, which now and then answers through Interfere(). The
 * callbacks find the object through s_owners, so there can be just one at a time.
 */
#include <vector>

#include "Base/Key.h"
#include "Base/Setting.h"
#include "Frame/Controls/CtlBtn.h"
#include "Frame/Controls/CtlDropList.h"
#include "Frame/Controls/CtlEditAutoComplete.h"
#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlInternal.h"
#include "Frame/Controls/CtlList.h"
#include "Frame/Controls/CtlPage.h"
#include "Frame/Controls/CtlScroll.h"
#include "Frame/Controls/CtlSlider.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Frame/Controls/CtlTextSelectable.h"
#include "Frame/Controls/CtlView.h"
#include "Frame/Dialog/DlgMsg.h"
#include "Frame/RandomHands.h"
#include "Platform/PlatTime.h"

// Stock controls whose owners do anything in answer to what they are told: they change, hide and end any control and
// make new ones. Whatever it is, nobody touches what is gone. Run it with the address sanitizer, too;
// QZ_TEST_SECONDS=3600 goes on for an hour.

namespace {

constexpr u32 USED_KEYS[] = {KEY_TAB,  KEY_ENTER, KEY_ESCAPE,    KEY_UP,     KEY_DOWN,  KEY_LEFT, KEY_RIGHT,
                             KEY_HOME, KEY_END,   KEY_BACKSPACE, KEY_DELETE, KEY_SPACE, 'A',      'B'};
// Among them an empty text, line breaks, a long line that has to wrap, and markup with tags that
// are left open.
constexpr const char16_t* TEXTS[] = {u"",
                                     u"a",
                                     u"Alice",
                                     u"Bob",
                                     u"x\ny\nz",
                                     u"one two three four five six seven eight nine ten eleven twelve thirteen",
                                     u"<a=1>a link that wraps around a corner</a> and <li>more</li><quote=3><b>"};

class COwners;

// A row of KINDS. Create() passes a random subset of the style bits, and change may be null for a
// kind that has nothing to change.
struct Kind {
    FrameMsgProc proc;
    u32 styles;  // any of them
    const void* createParam;
    void (*change)(COwners& owners, FrameId id);
};

class COwners {
public:
    explicit COwners(u32 seed) : m_hands(seed, USED_KEYS) {
        // The window procedure and the text decoder are plain functions without a pointer to the
        // object, so they reach it through this.
        s_owners = this;
        FrameSetTextDecoder({Decode, Cancel});
    }
    // The decoder stays installed. Once this is null it answers at once and no longer touches the
    // requests, which are about to go.
    ~COwners() { s_owners = nullptr; }

    void Run(u32 steps) {
        FrameSetScreen({1024, 768}, 1);
        FrameGamepadSupportEnable();
        const FrameId rootId = FrameConstruct(nullptr, 0, 0, nullptr, {}, nullptr);
        while (steps--) {
            // Drops what ended during the last step. Create() may give up without adding anything,
            // so filling up goes on until there are 12.
            std::erase_if(m_controls, [](const Control& control) { return !IsThere(control); });
            while (m_controls.size() < 12)
                Create();
            Point();
            // Answers are given just while the hands act, texts arrive and time passes. Creating
            // and the direct Interfere() below run without them.
            m_answers = true;
            m_hands.Act();
            if (!Below(3)) Deliver();
            if (Below(2)) m_hands.Tick();
            m_answers = false;
            if (!Below(10)) Interfere();
        }
        // Answers are off by now, so nothing new is made while the whole tree goes down.
        FrameDestroy(rootId);
        m_hands.LetGo();
    }

    u32 Below(u32 end) { return m_hands.Below(end); }
    const char16_t* GetText() { return m_hands.Pick(TEXTS); }
    // A code is never used twice by one COwners, which is what lets IsThere() notice an id that
    // was given to another frame.
    u32 GetNewCode() { return ++m_lastCode; }

    static u32 Proc(const FrameHdr* hdr, const void* msg, void* out) {
        if (hdr->msgId == FRAME_MSG_CLASS_CREATE)
            *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = CtlDefDlgProc;
        // Just what controls tell on their own account counts, not the notices below
        // FRAME_NOTIFY_EX. OnTold() may end this very frame before the message goes on to
        // FrameDefProc.
        if (hdr->msgId == FRAME_MSG_NOTIFY && static_cast<const FrameMsgNotify*>(msg)->notifyId >= FRAME_NOTIFY_EX)
            s_owners->OnTold();
        return FrameDefProc(hdr, msg, out);
    }

    u32 m_told = 0;

private:
    struct Control {
        FrameId id;  // may be another frame's by now
        i32 code;
        const Kind* kind;
    };
    struct Request {
        std::u16string text;
        FrameTextCallback callback;
        void* argument;
    };

    // A valid id isn't enough, as it may have been given out again: the code must match, too. A
    // frame that is being destroyed counts as gone.
    static bool IsThere(const Control& control) {
        return FrameIsValid(control.id) && FrameGetChildCode(control.id) == control.code &&
               !FrameIsDestroying(control.id);
    }
    // Null if there are none or if the one picked is gone; it doesn't look for another. The
    // pointer goes into m_controls, so it is good only until that grows or shrinks.
    const Control* GetAny() {
        if (m_controls.empty()) return nullptr;
        const Control& control = m_controls[Below(static_cast<u32>(m_controls.size()))];
        return IsThere(control) ? &control : nullptr;
    }

    void Create();
    void Interfere();

    // Counts everything but answers about one in four. Answers are off meanwhile, because
    // Interfere() makes controls tell things again and would otherwise nest without end.
    void OnTold() {
        ++m_told;
        if (!m_answers || Below(4)) return;
        m_answers = false;
        Interfere();
        m_answers = true;
    }

    // Takes a random point of the screen, or the same fractions within a control if one is found:
    // 0.25 in a control from 100 to 300 gives 150. Controls may lie partly outside the screen,
    // hence the clamping.
    void Point() {  // mostly at a control
        Coord2f point{m_hands.Unit(), m_hands.Unit()};
        if (const Control* const control = GetAny()) {
            const Rect4f& rect = FrameFromId(control->id)->m_outerRect;
            point = FrameScreenFraction({rect.left + point.x * rect.Width(), rect.bottom + point.y * rect.Height()});
        }
        m_hands.PointAt({std::clamp(point.x, 0.0f, 1.0f), std::clamp(point.y, 0.0f, 1.0f)});
    }

    // ---- Texts come at once or later ----

    void Deliver() {
        for (u32 count = Below(6); count-- && !m_requests.empty();) {
            // Copied and taken out before the call, since the callback can lead to new requests or
            // cancel others, which would move or free the entry.
            const Request request = m_requests.front();
            m_requests.erase(m_requests.begin());
            request.callback(request.argument, request.text.c_str());
        }
    }
    // Half of the texts wait in m_requests as copies, the others come back unchanged before this
    // returns, so a control has to cope with both orders.
    static void Decode(const char16_t* text, FrameTextCallback callback, void* argument) {
        if (s_owners && s_owners->Below(2)) return s_owners->m_requests.push_back({text, callback, argument});
        callback(argument, text);
    }
    // Removes all requests of this argument. Otherwise Deliver() would later call back for a
    // control that is gone.
    static void Cancel(FrameTextCallback, void* argument) {
        if (s_owners) std::erase_if(s_owners->m_requests, [=](const Request& r) { return r.argument == argument; });
    }

    static inline COwners* s_owners;
    CRandomHands m_hands;
    std::vector<Control> m_controls;
    std::vector<Request> m_requests;
    u32 m_lastCode = 100;
    bool m_answers = false;
};

// ---- What can be done to each kind ----

void ChangeBtn(COwners& owners, FrameId id) {
    owners.Below(2) ? CtlBtnClick(id) : CtlBtnSetChecked(id, owners.Below(2));
}

void ChangeEdit(COwners& owners, FrameId id) {
    // The limit is 1 to 80 letters, never 0.
    owners.Below(2) ? CtlEditSetText(id, owners.GetText()) : CtlEditSetMaxChars(id, 1 + owners.Below(80));
}

void ChangeWords(COwners& owners, FrameId id) {
    static constexpr char16_t WORDS[] = u"Alice\0alan\0Bob\0Alan Smithee\0";
    if (owners.Below(2)) return ChangeEdit(owners, id);
    // Words end with a zero each. The first 11 places are "Alice" and "alan" with their zeros, 6
    // and 5; the other choice is the whole array.
    CtlEditAutoCompleteSetWords(id, std::span(WORDS).first(owners.Below(2) ? arrsize(WORDS) : 11));
}

void ChangeList(COwners& owners, FrameId id) {
    // The row may be one past the last, which always inserts. Past that check there is at least
    // one row, so Below(count) has something to choose from.
    const u32 count = CtlListGetRowCount(id), row = owners.Below(count + 1), change = owners.Below(6);
    const CtlListItem item{.fieldMask = CtlListItem::FIELD_TEXT | CtlListItem::FIELD_STYLE | CtlListItem::FIELD_INDEX,
                           .index = row,
                           .style = owners.Below(5) ? 0u : u32{CTL_LIST_ITEM_STYLE_DISABLED},
                           .text = owners.GetText()};
    if (row == count || change < 2) return CtlListInsertRow(id, {&item, 1});
    if (change == 2) return CtlListDeleteRow(id, row);
    if (change == 3) return CtlListMoveRow(id, row, owners.Below(count));
    if (change == 4) return CtlListActivateRow(id, row, {});
    owners.Below(4) ? CtlListSelect(id, row) : CtlListClear(id);
}

void ChangeDropList(COwners& owners, FrameId id) {
    const u32 count = CtlDropListGetItemCount(id), change = owners.Below(6);
    // An empty list always gets an item first, so the choice among count items below is never from
    // none.
    if (!count || change < 2) return CtlDropListAddItem(id, owners.GetText(), 0);
    if (change == 2) return CtlDropListCloseList(id);
    if (change == 3) return CtlDropListSelect(id, owners.Below(count));
    owners.Below(6) ? CtlDropListOpenList(id) : CtlDropListClear(id);
}

// The id is that of a CtlView whose page is the frame list, as KINDS sets it up.
void ChangeFrameList(COwners& owners, FrameId id) {
    const TArray<FrameId> items = CtlFrameListGetItems(id);
    const u32 change = owners.Below(6);
    if (items.IsEmpty() || change < 2) {
        const u32 styles = owners.Below(6) ? 0u : u32{FRAME_STYLE_HIDDEN};
        CtlFrameListAddItem(id, styles, owners.GetNewCode(), CtlTextSelectableProc, owners.GetText());
        return;
    }
    const u32 code = static_cast<u32>(FrameGetChildCode(items[owners.Below(items.Count())]));
    if (change == 2) return CtlFrameListDeleteItem(id, code);
    if (change == 3) return CtlFrameListShowItem(id, code, owners.Below(2));
    // Just a shown item is selected. For a hidden one this falls through to clearing the selection
    // or the list.
    if (change == 4 && CtlFrameListIsItemShown(id, code)) return CtlFrameListSelect(id, code);
    owners.Below(4) ? CtlFrameListClearSelection(id) : CtlFrameListClear(id);
}

void ChangePage(COwners& owners, FrameId id) {
    const i32 page = CtlPageGetSelectedPage(id);
    // No selected page gives a negative number, so a page is added. It gets COwners::Proc and so
    // can answer like any other owner.
    if (page < 0 || owners.Below(2)) {
        CtlPageAddPage(id, {owners.GetText(), 0, static_cast<i32>(owners.GetNewCode()), COwners::Proc, {}});
        return;
    }
    owners.Below(2) ? CtlPageDisablePage(id, page) : CtlPageEnablePage(id, page);
}

void ChangeScroll(COwners& owners, FrameId id) {
    CtlScrollSetRange(id, 0, owners.Below(50));
    // Scrolls by -30 to 29. The cast comes before the subtraction, which would wrap around in u32.
    CtlScrollSmoothScroll(id, static_cast<i32>(owners.Below(60)) - 30);
}

void ChangeSlider(COwners& owners, FrameId id) {
    // From -4 to 0 up to 0 to 8, so the ends never cross but may both be 0.
    CtlSliderSetRange(id, -static_cast<i32>(owners.Below(5)), static_cast<i32>(owners.Below(9)));
}

void ChangeText(COwners& owners, FrameId id) {
    CtlTextMlSetCodedText(id, owners.GetText());
}

void ChangeBox(COwners& owners, FrameId id) {
    DlgMsgSetText(id, owners.GetText());
}

constexpr u32 LIST_STYLES = CTL_FRAME_LIST_STYLE_SELECT_NEIGHBOUR | CTL_FRAME_LIST_STYLE_AUTO_SELECT;
constexpr CtlViewChildCreate LIST_PAGE{FRAME_STYLE_TABSTOP | LIST_STYLES, CtlFrameListSelectProc, {}};
constexpr CtlSliderRange RANGE{-3, 17};
// The first row has to stay a plain owner: Create() falls back on it. The parameters point to
// constants that outlive every frame.
constexpr Kind KINDS[] = {
    {COwners::Proc, FRAME_STYLE_POPUP, nullptr, nullptr},
    {COwners::Proc, FRAME_STYLE_POPUP | FRAME_STYLE_HIDDEN, nullptr, nullptr},
    {CtlBtnProc, CTL_BTN_STYLE_TOGGLE | CTL_BTN_STYLE_KEYS | CTL_BTN_STYLE_KEY_9, u"", ChangeBtn},
    {CtlEditProc, CTL_EDIT_STYLE_MULTILINE | CTL_EDIT_STYLE_KEEP_SELECTION, nullptr, ChangeEdit},
    {CtlEditAutoCompleteProc, CTL_EDIT_AUTO_STYLE_SHOW_ALL, nullptr, ChangeWords},
    {CtlListProc, CTL_LIST_STYLE_ORIGIN_BOTTOM | CTL_LIST_STYLE_NO_SELECT, nullptr, ChangeList},
    {CtlDropListProc, 0, nullptr, ChangeDropList},
    {CtlViewProc, CTL_VIEW_STYLE_SCROLL_ON_RIGHT, &LIST_PAGE, ChangeFrameList},
    {CtlPageProc, 0, nullptr, ChangePage},
    {CtlScrollProc, CTL_SCROLL_STYLE_HORIZONTAL, nullptr, ChangeScroll},
    {CtlSliderProc, CTL_SLIDER_STYLE_VERTICAL, &RANGE, ChangeSlider},
    {CtlTextMlProc, 0, u"", ChangeText},
    {DlgMsgProc, DLG_MSG_STYLE_BTN_2 | DLG_MSG_STYLE_KEEP_OPEN, u"", ChangeBox},
};

void COwners::Create() {
    // One time in three it is a plain owner for sure, so that others find a parent. Message boxes
    // are mostly skipped, and beyond 40 controls nothing is made.
    const Kind& kind = Below(3) ? m_hands.Pick(KINDS) : KINDS[0];
    if (m_controls.size() > 40 || (kind.proc == DlgMsgProc && Below(3))) return;
    const Control* const owner = GetAny();
    const u32 common = Below(3) ? u32{FRAME_STYLE_TABSTOP} : 0;
    const i32 code = static_cast<i32>(GetNewCode());
    // Only frames with Proc become parents, as they answer what their children tell; otherwise the
    // parent is 0. The owner is read before push_back below, which may move the array it points
    // into.
    const FrameId id = FrameCreate(owner && owner->kind->proc == Proc ? owner->id : 0,
                                   common | (kind.styles & m_hands.Below(~0u)), code, kind.proc, kind.createParam);
    if (!FrameIsValid(id)) return;
    m_controls.push_back({id, code, &kind});
    FrameSetRect(id, {m_hands.Unit() * 500, m_hands.Unit() * 500}, {m_hands.Unit() * 400, m_hands.Unit() * 200});
    // Up to 11 changes give it some contents. Each may end the frame, so it is checked before
    // every one.
    for (u32 changes = kind.change ? Below(12) : 0; changes-- && FrameIsValid(id);)
        kind.change(*this, id);
}

void COwners::Interfere() {
    const Control* const control = GetAny();
    if (!control) return;
    const FrameId id = control->id;
    // 8 to 13 fall to the default, so six in fourteen change the control in its own way.
    switch (Below(14)) {
        case 0:
            return FrameDestroy(id);
        case 1:
            return FrameClose(id);
        case 2:
        case 3:
            return FrameShow(id, Below(2));
        case 4:
            return FrameEnable(id, Below(2));
        case 5:
            return FrameSetFocus(Below(5) ? id : 0);
        case 6:
            return FrameActivate(id);
        case 7:
            return Create();
        default:
            if (control->kind->change) control->kind->change(*this, id);
    }
}

}  // namespace

TEST(CtlOwners, DoAnythingWhenTheyAreTold) {
    const u32 ms = GetSetting("QZ_TEST_SECONDS", 2) * 1000, startMs = PlatTimeMs();
    u32 told = 0;
    // Time is checked between seeds, so a run that has begun is finished. The unsigned difference
    // stays right when the clock wraps around.
    for (u32 seed = GetSetting("QZ_TEST_SEED", 0); PlatTimeMs() - startMs < ms; ++seed) {
        // Printed before the run, so a crash leaves its seed as the last line; QZ_TEST_SEED starts
        // from there.
        std::fprintf(stderr, "seed %u\n", seed);
        COwners owners(seed);
        owners.Run(1000);
        told += owners.m_told;
    }
    // Without this the test would pass even if the controls told their owners nothing.
    EXPECT_GT(told, 1000u);
}
