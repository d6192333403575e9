/*
 * Decides by constant tables which territories' districts an account may enter and which language
 * its district has.
 */
#include "Net/GmTerritory.h"

#include <algorithm>

#include "Net/NetConst.h"

namespace {

constexpr u32 s_groups[TERRITORIES] = {0, 0, 0, 0, 0, 6, 7};  // accounts meet within their group only
constexpr u32 s_europeanLanguages[] = {0, 2, 3, 4, 5, 9, 10};
constexpr u32 s_otherLanguages[] = {0};

bool IsTerritory(i32 territory) {
    return territory >= 0 && territory < TERRITORIES;
}

}  // namespace

bool GmTerritoryIsCompatible(i32 homeTerritory, i32 territory) {
    if (!IsTerritory(homeTerritory)) return false;
    // International districts take only accounts of group 0; groups 6 and 7 each hold one
    // territory, so those accounts meet nobody else.
    if (territory == TERRITORY_INTERNATIONAL) return !s_groups[homeTerritory];
    return IsTerritory(territory) && s_groups[homeTerritory] == s_groups[territory];
}

std::span<const u32> GmTerritoryGetLanguages(i32 territory) {
    if (territory == TERRITORY_EUROPE) return s_europeanLanguages;
    return s_otherLanguages;
}

u32 GmDistrictLanguage(i32 territory, u32 language) {
    const std::span<const u32> languages = GmTerritoryGetLanguages(territory);
    // Language 9 stays 9 in Europe and becomes 0 elsewhere.
    return std::ranges::find(languages, language) != languages.end() ? language : 0;
}
