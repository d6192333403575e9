#pragma once
#include "Base/Types.h"

// How many districts a map has, for each language of a territory. The account server knows, and is asked at most every
// 31 seconds. UI_MSG_DISTRICT_COUNTS_READY tells that an answer has come.

void DistrictCountsCreate();  // these three belong to the interface's context
void DistrictCountsDestroy();
void DistrictCountsReset();
void DistrictCountsPrune();  // forgets what is older than five minutes

void DistrictCountsRequest(u32 mapId, i32 territory);
enum EDistrictCounts : u32 { DISTRICT_COUNTS_NONE, DISTRICT_COUNTS_FRESH, DISTRICT_COUNTS_OLD };
EDistrictCounts DistrictCountsGetStatus(u32 mapId, i32 territory);  // fresh also while the server is being asked
u32 DistrictCountsGet(u32 mapId, i32 territory, u32 language);      // asked for before
