#pragma once
#include "Frame/FrApi.h"
#include "Text/TextApi.h"

// What the parts of the feat board share.

u32 FeatEntryProc(const FrameHdr* hdr, const void* msg, void* out);   // one line; the create parameter is a MissionFeat
u32 FeatDetailProc(const FrameHdr* hdr, const void* msg, void* out);  // its tooltip; that of it is one of these

struct FeatPlace {
    u32 feat;
    u32 cycle;
    u32 rank;  // from 0 on
};

constexpr u32 FEAT_MEDALS = 3;  // ranks that have one

constexpr u32 FeatCycleGetTitle(u32 cycle) {
    constexpr u32 TITLES[] = {31715, 31843, 58890};
    return TITLES[cycle];
}
inline const char16_t* FeatEncodeRank(u32 rank) {
    constexpr u32 TEXT_RANK = 27505;
    return TextEncodeIdArgs(TEXT_RANK, {{TEXT_NUM1, rank + 1}});
}
