#pragma once
#include <span>

#include "Base/Types.h"

// Which districts are open to whom, and in which languages. A district belongs to one of the territories of
// Net/NetConst.h or is international.

bool GmTerritoryIsCompatible(i32 homeTerritory, i32 territory);  // may an account from there enter?
std::span<const u32> GmTerritoryGetLanguages(i32 territory);     // of its districts
u32 GmDistrictLanguage(i32 territory, u32 language);             // the district for who speaks this language
