/*
 * Holds one character summary and keeps it usable through bad input and changes of map. Decode
 * fills it from stored bytes, and Set replaces it only when something that counts has changed, so
 * its result can tell a caller whether there is anything new to store.
 */
#include "Pregame/Character/UiChSummary.h"

#include <algorithm>
#include <tuple>

#include "Game/Char/CharConst.h"

bool CUiChSummary::Decode(std::span<const u8> bytes, u32* error) {
    u32 ignored;
    if (CharSummaryDecode(bytes, &m_summary, error ? error : &ignored)) return true;
    // The failed decode worked on m_summary itself, so the fields kept here are whatever it holds
    // by now.
    CharSummary fresh;
    fresh.itemCount = m_summary.itemCount;
    std::ranges::copy(m_summary.items, fresh.items);
    fresh.isPvp = m_summary.isPvp;
    fresh.displayFlag = m_summary.displayFlag;
    m_summary = fresh;
    return false;
}

bool CUiChSummary::Set(const CharSummary& given, bool updateLocation) {
    CharSummary next = given;
    if (next.isPvp && next.chapter == 1) next.chapter = 0;
    const bool isPassage = next.mapId < MISSIONS && ConstMissionGetData(next.mapId).flags & MISSION_KEEP_LOCATION;
    if (!updateLocation || isPassage) {
        // The three fields describe one place and are kept together. They then compare as equal
        // below, so a mere change of place returns false.
        next.mapId = m_summary.mapId;
        next.locationWord = m_summary.locationWord;
        next.guildHallKey = m_summary.guildHallKey;
    }
    const auto get = [](const CharSummary& summary) {
        return std::tuple(summary.isPvp, summary.appearance, summary.level, summary.chapter,
                          summary.secondaryProfession, summary.mapId, summary.locationWord, summary.guildHallKey);
    };
    // Only the first itemCount entries count; leftovers behind them make no difference.
    const auto getItems = [](const CharSummary& summary) { return std::span(summary.items, summary.itemCount); };
    if (get(next) == get(m_summary) && std::ranges::equal(getItems(next), getItems(m_summary))) return false;
    m_summary = next;
    return true;
}

bool CUiChSummary::GetItem(u32 index, u32* compositeId, u32* color, u32* flag) const {
    ASSERT(compositeId);
    ASSERT(color);
    const bool isThere = index < m_summary.itemCount;
    const CharSummary::Item item = isThere ? m_summary.items[index] : CharSummary::Item{};
    *compositeId = item.compositeId;
    *color = item.color;
    if (flag) *flag = item.flag;
    return isThere;
}

// The profession has no field of its own but is read out of the appearance value.
u32 CUiChSummary::GetProfession() const {
    constexpr u32 APPEARANCE_PROFESSION = 3;
    return CharCliAppearanceGet(APPEARANCE_PROFESSION, m_summary.appearance);
}
