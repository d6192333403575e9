#pragma once
#include "Game/Mission/CharSummary.h"

// The summary of a character as the interface keeps it: read from the character list, or compared with what the
// character is now.

class CUiChSummary {
public:
    void Init() { m_summary = {}; }
    // False for bytes that aren't a summary: the record is fresh then but for its items, its kind and its display flag.
    bool Decode(std::span<const u8> bytes, u32* error = nullptr);
    void Encode(TArray<u8>* bytes) const { CharSummaryEncode(m_summary, bytes); }  // appends
    // True when something has changed, the display flag left aside. Without `updateLocation`, and on maps that are only
    // passed through, the record keeps where the character was.
    bool Set(const CharSummary& next, bool updateLocation);

    const CharSummary& Get() const { return m_summary; }
    bool GetItem(u32 index, u32* compositeId, u32* color, u32* flag) const;  // false, and zeros, behind the last
    u32 GetProfession() const;
    bool HasGuildHallKey() const { return !m_summary.guildHallKey.IsNone(); }

private:
    CharSummary m_summary;
};
