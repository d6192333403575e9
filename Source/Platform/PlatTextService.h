#pragma once
#include <span>
#include <string>
#include <vector>

#include "Platform/PlatIme.h"

// A framework in which an input method edits the game's text itself, and leaves it to the game to draw its list of
// candidates and its reading string. No library offers that on Linux, so the program has none and takes what PlatIme.h
// tells it; whoever has one installs it before the game window is made.

enum EPlatTextLock : u32 {
    PLAT_TEXT_SYNC = 1,  // at once or not at all
    PLAT_TEXT_READ = 2,
    PLAT_TEXT_WRITE = 6,  // and read
};

enum EPlatTextResult : u32 {
    PLAT_TEXT_OK,
    PLAT_TEXT_ASYNC,  // the lock will be granted when the present one ends
    PLAT_TEXT_NO_LOCK,
    PLAT_TEXT_SYNCHRONOUS,  // refused: there is a lock already
    PLAT_TEXT_BAD_POSITION,
    PLAT_TEXT_FAILED,
};

struct PlatTextSelection {
    u32 start = 0, end = 0;
    bool isCaretAtStart = false;
    bool isInterim = false;  // a character that the next key may still change
    bool operator==(const PlatTextSelection&) const = default;
};

struct PlatTextChange {
    u32 start, oldEnd, newEnd;
    bool operator==(const PlatTextChange&) const = default;
};

constexpr u32 PLAT_TEXT_END = 0xFFFFFFFF;  // as the end of a range

// The game's text. All but RequestLock need a lock.
class IPlatTextStore {
public:
    virtual EPlatTextResult RequestLock(u32 lock) = 0;  // calls IPlatTextService::OnLockGranted
    virtual EPlatTextResult GetSelection(PlatTextSelection* selection) = 0;
    virtual EPlatTextResult SetSelection(const PlatTextSelection& selection) = 0;
    virtual EPlatTextResult GetText(u32 start, u32 end, std::u16string* text) = 0;
    virtual EPlatTextResult SetText(u32 start, u32 end, std::u16string_view text, PlatTextChange* change) = 0;
    virtual EPlatTextResult InsertTextAtSelection(std::u16string_view text, PlatTextChange* change) = 0;
    virtual EPlatTextResult GetTextExt(Rect4i* caret, bool* isClipped) = 0;  // on the screen

    virtual void OnStartComposition() = 0;
    virtual void OnUpdateComposition(u32 start, u32 length) = 0;
    virtual void OnEndComposition(u32 start, u32 length) = 0;
    virtual void OnEndEdit(std::span<const PlatClause> changedAttributes) = 0;  // after each lock for writing

protected:
    ~IPlatTextStore() = default;
};

struct PlatCandidates {
    std::vector<std::u16string> strings;
    std::vector<u32> pageStarts;
    u32 page = 0;
    i32 selection = -1;
    bool isVertical = false;
};

struct PlatReading {
    std::u16string text;
    i32 errorIndex = -1;
    bool isVertical = false;
};

// What the method shows, and whether it is on.
class IPlatTextServiceSink {
public:
    virtual void OnCandidates(const PlatCandidates& candidates) = 0;
    virtual void OnCandidatesClosed() = 0;
    virtual void OnReading(const PlatReading& reading) = 0;
    virtual void OnReadingClosed() = 0;
    virtual void OnStateChanged() = 0;

protected:
    ~IPlatTextServiceSink() = default;
};

class IPlatTextService {
public:
    virtual bool Activate(IPlatTextStore* store, IPlatTextServiceSink* sink) = 0;
    virtual void Deactivate() = 0;
    virtual void SetFocus(bool hasFocus) = 0;  // whether the store's text is edited
    virtual void OnLockGranted(u32 lock) = 0;
    virtual void OnLayoutChange() = 0;                    // the text moved
    virtual bool OnKey(bool isDown, u32 virtualKey) = 0;  // true when the method keeps the key
    virtual bool IsOpen() = 0;
    virtual u32 GetLanguage() = 0;  // as OsLocaleGetLanguage; of a plain keyboard 0
    virtual void TerminateComposition() = 0;
    virtual void AbortCandidates() = 0;
    virtual void SelectCandidate(u32 candidate) = 0;
    virtual void SetPageStarts(std::span<const u32> starts) = 0;

protected:
    ~IPlatTextService() = default;
};

IPlatTextService* PlatTextServiceGet();
void PlatTextServiceSet(IPlatTextService* service);
