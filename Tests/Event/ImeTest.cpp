/*
 * Drives the input layer through an in-memory window and compares the events that come out,
 * written as short strings. A test sends or posts window messages, or lets the CService double
 * call the store and sink it was given. OsInputImeSetText and OsInputImeSetSelection play the part
 * of the edited control, so a composition lands where they last put the selection. Events() drains
 * the queue through Describe(), so an expectation covers what happened since the drain before it.
 */
#include "Event/Ime.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <functional>
#include <string>
#include <vector>

#include "Base/Mem.h"
#include "Event/EventInput.h"
#include "Event/OsInput.h"
#include "Event/OsInputWindow.h"
#include "Platform/PlatBase.h"
#include "Platform/PlatIme.h"
#include "Platform/PlatTextService.h"

namespace {

std::string Describe(const OsInputEvent& event) {
    std::string out;
    const auto strings = [](const void* data, u32 bytes) {
        std::u16string text(static_cast<const char16_t*>(data), bytes / sizeof(char16_t));
        std::ranges::replace(text, u'\0', u',');
        return PlatToUtf8(text);
    };
    switch (event.type) {
        case OS_INPUT_IME_STATE:
            return "state " + std::to_string(event.a) + " " + std::to_string(event.b);
        case OS_INPUT_IME_COMPOSITION: {
            const auto* header = static_cast<const EventImeComposition*>(event.data);
            out = header->composing ? "composes " : "text ";
            out += strings(header + 1, header->textBytes) + " " + std::to_string(header->start) + "-" +
                   std::to_string(header->end) + " caret " + std::to_string(header->caret);
            // The runs begin right after the text, whose length varies, so they may be misaligned
            // for EventImeRun. That is why they are copied out with memcpy and not read through a
            // cast pointer.
            const auto* runs = reinterpret_cast<const u8*>(header + 1) + header->textBytes;
            for (u32 i = 0; i < header->runCount; ++i) {
                EventImeRun run;
                std::memcpy(&run, runs + i * sizeof run, sizeof run);
                out += " [" + std::to_string(run.start) + "-" + std::to_string(run.end) + " " +
                       std::to_string(run.attribute) + "]";
            }
            return out;
        }
        case OS_INPUT_IME_READING: {
            const auto* header = static_cast<const EventImeReading*>(event.data);
            return "reading " + strings(header + 1, header->stringBytes);
        }
        case OS_INPUT_IME_CANDIDATES_OPENED:
        case OS_INPUT_IME_CANDIDATES_CHANGED: {
            const auto* header = static_cast<const EventImeCandidates*>(event.data);
            // "opened 18+7/9 of 25" reads: the page starts at candidate 18, carries 7 strings, has
            // room for 9, and the list holds 25.
            return (event.type == OS_INPUT_IME_CANDIDATES_OPENED ? "opened " : "changed ") +
                   std::to_string(header->pageStart) + "+" + std::to_string(header->stringCount) + "/" +
                   std::to_string(header->pageSize) + " of " + std::to_string(header->count) + " " +
                   strings(header + 1, header->stringBytes);
        }
        case OS_INPUT_IME_SELECTION:
            return "selection " + std::to_string(event.a) + "-" + std::to_string(event.b);
        case OS_INPUT_KEY_DOWN:
            return "key " + std::to_string(event.a);
        default:
            // Events without a case show just their number, so expectations such as "event 7" and
            // "event 11" depend on the values of the event types.
            return "event " + std::to_string(event.type);
    }
}

i64 Proc(PlatWindow* window, u32 message, u64 wParam, i64 lParam) {
    return OsInputWindowMessage(window, message, wParam, lParam);
}

// What a text service would do.
class CService final : public IPlatTextService {
public:
    // Both pointers are borrowed, and null until this call. The tests then use them to act as the
    // service, so the service has to be set and the window opened before m_store or m_sink is
    // touched.
    bool Activate(IPlatTextStore* store, IPlatTextServiceSink* sink) override {
        m_store = store;
        m_sink = sink;
        return true;
    }
    void Deactivate() override { m_log += "deactivated "; }
    void SetFocus(bool hasFocus) override { m_log += hasFocus ? "focus " : "blur "; }
    // An empty m_onLock would throw here, so a test sets it before it requests a lock.
    void OnLockGranted(u32 lock) override { m_onLock(lock); }
    void OnLayoutChange() override { m_log += "moved "; }
    // True means that the service keeps the key, and no key event follows for it. 'A' is kept,
    // other keys pass.
    bool OnKey(bool, u32 virtualKey) override { return virtualKey == 'A'; }
    // Together with the language below, this answer gives "state 1 4" under the locale "C", where
    // a window without a service reports "state 1 0".
    bool IsOpen() override { return true; }
    u32 GetLanguage() override { return 8; }
    void TerminateComposition() override { m_log += "terminated "; }
    void AbortCandidates() override { m_log += "aborted "; }
    void SelectCandidate(u32 candidate) override { m_log += "chosen " + std::to_string(candidate) + " "; }
    void SetPageStarts(std::span<const u32> starts) override { m_log += std::to_string(starts.size()) + " pages "; }

    IPlatTextStore* m_store = nullptr;
    IPlatTextServiceSink* m_sink = nullptr;
    std::function<void(u32 lock)> m_onLock;
    // Entries end in a blank, so the log can be compared as one string that also proves what was
    // not called.
    std::string m_log;
};

// The game window, in memory, and the control that is edited in it.
class Ime : public testing::Test {
protected:
    // DISPLAY has to go before the window is created: without it there is no X server to connect
    // to, and the window stays in memory.
    Ime() {
        unsetenv("DISPLAY");
        m_window = PlatWindowCreate({.client = {100, 100, 300, 200}, .proc = Proc});
    }
    // The input layer lets go of the window before the window is destroyed. The service is unset
    // because m_service dies with the fixture, and a registered pointer to it would dangle in the
    // next test.
    ~Ime() override {
        OsInputDetach(m_window);
        PlatWindowDestroy(m_window);
        PlatTextServiceSet(nullptr);
    }
    // Leaves "two", 4 to 7, selected in "one two", and drops the events of attaching so that they
    // don't show up in the first expectation. To change the locale, a test detaches and opens
    // again.
    void Open(const char* locale) {
        setenv("LC_ALL", locale, 1);
        OsInputAttach(m_window);
        OsInputImeSetText(u"one two");
        OsInputImeSetSelection(7, 4, 7);
        Events();
    }
    // The message carries a pointer to the parameter, which lives until PlatWindowSend returns.
    // That works for a sent message; a posted one would outlive it, hence
    // PlatWindowPostComposition elsewhere.
    void Compose(PlatComposition composition) {
        PlatWindowSend(m_window, PLAT_MSG_IME_COMPOSITION, 0, reinterpret_cast<i64>(&composition));
    }
    using Log = std::vector<std::string>;
    Log Events() {
        Log log;
        // The receiver owns the data of an event. It is freed in the loop step, after Describe()
        // has copied what it needs into a string.
        for (OsInputEvent event; OsInputGetEvent(&event); MemFree(event.data))
            log.push_back(Describe(event));
        return log;
    }
    PlatWindow* m_window;
    CService m_service;
};

}  // namespace

// In a long frame all that follows comes at once, also from dead keys.
TEST_F(Ime, CompositionsWaitForWhatWasTypedBefore) {
    Open("en_US.UTF-8");
    ImeEnable();
    // Handles messages until the pump has no more to do for now, then gives the last event. back()
    // needs at least one event, so a pump that yields nothing would be undefined behaviour, not a
    // failed check.
    const auto pump = [this] {
        for (bool quit = false; OsInputPumpMessage(&quit);) {
        }
        return Events().back();
    };
    pump();
    OsInputImeSetText(u"ca");
    OsInputImeSetSelection(2, 2, 2);
    // The character is queued ahead of both compositions. If they were placed at once they would
    // go into "ca", where the 'f' is still absent.
    PlatWindowPost(m_window, PLAT_MSG_CHAR, 'f', 0);
    PlatWindowPostComposition(m_window, {.text = u"\u00B4"});
    PlatWindowPostComposition(m_window, {.text = u"\u00E9", .isResult = true});
    // The pump stops at the character, although two compositions are still queued, so that the
    // control can take it in first.
    EXPECT_EQ(pump(), "event " + std::to_string(OS_INPUT_CHAR));
    // Now the test answers as the control would, with the 'f' inserted. The result then lands at 3
    // and ends at 4.
    OsInputImeSetText(u"caf");
    OsInputImeSetSelection(3, 3, 3);
    EXPECT_EQ(pump(), "text caf\u00E9, 4-4 caret 4");
}

TEST_F(Ime, CompositionsTakeThePlaceOfTheSelection) {
    Open("ja_JP.UTF-8");
    Compose({.text = u"x"});
    EXPECT_EQ(Events(), Log{});  // nothing is edited yet
    ImeEnable();
    // Positions in the message count from the start of the composition, those in the event from
    // the start of the text. With the selection at 4, cursor 1 becomes caret 5 and clause 1-2
    // becomes run 5-6.
    Compose({.text = u"\u306B\u307B", .cursor = 1, .clauses = {{0, 1, 1}, {1, 2, 2}}});
    Compose({.text = u"\u65E5", .isResult = true});
    PlatWindowSend(m_window, PLAT_MSG_IME_ENDCOMPOSITION, 0, 0);
    EXPECT_EQ(Events(), (Log{"state 1 4", "composes one \u306B\u307B, 4-6 caret 5 [4-5 1] [5-6 2]",
                             "text one \u65E5, 5-5 caret 5"}));
    // Cancelling takes "ab" out again and leaves the caret at 5, while completing keeps "cd" and
    // puts the caret behind it, at 7.
    Compose({.text = u"ab", .cursor = 2});
    ImeCancelComposition();
    Compose({.text = u"cd", .cursor = 2});
    ImeCompleteComposition();
    EXPECT_EQ(Events(), (Log{"composes one \u65E5ab, 5-7 caret 7", "text one \u65E5, 5-5 caret 5",
                             "composes one \u65E5cd, 5-7 caret 7", "text one \u65E5cd, 7-7 caret 7"}));
    Compose({.text = u"ef", .cursor = 2});
    Events();
    // New text for the control ends the link to the composition, so the cancel that follows must
    // not write the old text into the new control.
    OsInputImeSetText(u"another control");
    ImeCancelComposition();  // is not for that one
    EXPECT_EQ(Events(), Log{});
}

TEST_F(Ime, TheLanguageDecidesWhatIsShown) {
    Open("zh_TW.UTF-8");
    ImeEnable();
    // Under this locale the unfinished text stays out of the control and comes as a reading, one
    // string per character. The result alone is inserted.
    Compose({.text = u"ab"});
    Compose({.text = u"\u65E5", .isResult = true});
    PlatWindowSend(m_window, PLAT_MSG_IME_ENDCOMPOSITION, 0, 0);
    EXPECT_EQ(Events(), (Log{"state 1 2", "reading a,b,", "text one \u65E5, 5-5 caret 5", "event 11"}));
    ImeDisable();
    OsInputDetach(m_window);
    Open("C");  // a method may be at work all the same
    // Here the composition goes into the text again. The message names no cursor, so the caret is
    // at the start of the composition, 4.
    ImeEnable();
    Compose({.text = u"ab"});
    EXPECT_EQ(Events(), (Log{"state 0 0", "state 1 0", "composes one ab, 4-6 caret 4"}));
}

// ---- With a text service ----

TEST_F(Ime, ATextServiceEditsUnderALock) {
    CService& service = m_service;
    PlatTextServiceSet(&service);
    Open("C");
    // Attaching already calls the service, and the comparison at the end is about what comes
    // after.
    service.m_log.clear();
    ImeEnable();
    EXPECT_EQ(Events(), Log{"state 1 4"});

    IPlatTextStore& store = *service.m_store;
    std::u16string text;
    PlatTextChange change;
    PlatTextSelection selection;
    EXPECT_EQ(store.GetText(0, PLAT_TEXT_END, &text), PLAT_TEXT_NO_LOCK);
    std::vector<u32> locks;
    // Runs once per granted lock. The write lock asked for during the read is put off until the
    // read ends, but is granted before the outer RequestLock returns, which is why both locks are
    // in the list right after it.
    service.m_onLock = [&](u32 lock) {
        locks.push_back(lock);
        if (lock == PLAT_TEXT_READ) {
            EXPECT_EQ(store.RequestLock(PLAT_TEXT_WRITE | PLAT_TEXT_SYNC), PLAT_TEXT_SYNCHRONOUS);
            EXPECT_EQ(store.RequestLock(PLAT_TEXT_READ), PLAT_TEXT_FAILED);
            EXPECT_EQ(store.RequestLock(PLAT_TEXT_WRITE), PLAT_TEXT_ASYNC);
            EXPECT_EQ(store.GetText(4, PLAT_TEXT_END, &text), PLAT_TEXT_OK);
            EXPECT_EQ(text, u"two");
            // The end of the text, 7, is a valid position and gives an empty range. 8 lies past it
            // and is refused.
            EXPECT_EQ(store.GetText(7, 7, &text), PLAT_TEXT_OK);
            EXPECT_EQ(store.GetText(8, 9, &text), PLAT_TEXT_BAD_POSITION);
            EXPECT_EQ(store.InsertTextAtSelection(u"x", &change), PLAT_TEXT_NO_LOCK);
            return;
        }
        store.OnStartComposition();
        EXPECT_EQ(store.InsertTextAtSelection(u"\u306B\u307B", &change), PLAT_TEXT_OK);
        // The selection 4-7 was replaced by two characters: start 4, old end 7, new end 6.
        EXPECT_EQ(change, (PlatTextChange{4, 7, 6}));
        // The text is 6 long by now, so the end 99 is cut to 6.
        store.SetSelection({6, 99});
        EXPECT_EQ(store.GetSelection(&selection), PLAT_TEXT_OK);
        EXPECT_EQ(selection, (PlatTextSelection{6, 6, true}));
        store.OnUpdateComposition(4, 2);
        // Text set by the control while the service holds the lock is ignored; the events below
        // still show the service's edit.
        OsInputImeSetText(u"not now");
    };
    EXPECT_EQ(store.RequestLock(PLAT_TEXT_READ), PLAT_TEXT_OK);
    EXPECT_EQ(locks, (std::vector<u32>{PLAT_TEXT_READ, PLAT_TEXT_WRITE}));
    // Attributes use positions in the whole text. The composition covers 4 to 6, so the second
    // clause is dropped from the event.
    const PlatClause attributes[] = {{4, 6, 0}, {6, 8, 1}};  // one is beyond the composition
    store.OnEndEdit(attributes);
    store.OnEndComposition(4, 2);
    store.OnEndEdit({});
    EXPECT_EQ(Events(), (Log{"composes one \u306B\u307B, 6-6 caret 6 [4-6 0]", "text one \u306B\u307B, 6-6 caret 6"}));
    // A lock under which just the selection changes yields a selection event and no text event.
    service.m_onLock = [&](u32) { store.SetSelection({0, 3}); };
    store.RequestLock(PLAT_TEXT_WRITE);
    EXPECT_EQ(Events(), Log{"selection 0-3"});
    EXPECT_EQ(service.m_log, "focus moved ");
}

TEST_F(Ime, ATextServiceLeavesItsWindowsToTheGame) {
    CService& service = m_service;
    PlatTextServiceSet(&service);
    Open("C");
    ImeEnable();
    Events();
    service.m_log.clear();
    // The pages are cut anew for the game. A first page of 8 becomes pages of 9, so selection 20
    // is on the one from 18, with 25 - 18 = 7 strings. A page of 12 becomes 10. Both cuts give
    // three pages, which the service is told, and blanks inside the candidates are dropped.
    PlatCandidates candidates{.strings = std::vector<std::u16string>(25, u"a b"), .pageStarts = {0, 8, 16}};
    candidates.selection = 20;
    service.m_sink->OnCandidates(candidates);
    candidates.pageStarts = {0, 12};
    candidates.selection = 0;
    service.m_sink->OnCandidates(candidates);
    ImeSelectCandidate(3);
    ImeCloseCandidates();
    service.m_sink->OnCandidatesClosed();
    // The list is closed by now, so this reaches nobody: the log has a single "aborted".
    ImeCloseCandidates();
    service.m_sink->OnReading({.text = u"xy"});
    service.m_sink->OnReadingClosed();
    PlatWindowSend(m_window, PLAT_MSG_KEYDOWN, 'A', 0x1E << PLAT_KEY_SCAN_SHIFT);  // kept by the method
    PlatWindowSend(m_window, PLAT_MSG_KEYDOWN, 'Q', 0x10 << PLAT_KEY_SCAN_SHIFT);
    EXPECT_EQ(Events(),
              (Log{"opened 18+7/9 of 25 ab,ab,ab,ab,ab,ab,ab,", "changed 0+10/10 of 25 ab,ab,ab,ab,ab,ab,ab,ab,ab,ab,",
                   "event 7", "reading x,y,", "event 11", "key 81"}));
    EXPECT_EQ(service.m_log, "3 pages 3 pages chosen 3 aborted ");
}
