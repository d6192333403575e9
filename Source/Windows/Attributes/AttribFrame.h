#pragma once
#include "Frame/FrApi.h"

// The window about the player's character: portrait, experience and level, and pages of factions, titles and the
// account.

u32 AttribFrameProc(const FrameHdr* hdr, const void* msg, void* out);

enum EAttribFrameChild : i32 {
    ATTRIB_CHILD_STATS,
    ATTRIB_CHILD_PORTRAIT,
    ATTRIB_CHILD_PAGES,
    ATTRIB_CHILD_NAME,
    ATTRIB_CHILD_PROFESSIONS,
};
enum EAttribPage : i32 { ATTRIB_PAGE_ACCOUNT, ATTRIB_PAGE_FACTIONS, ATTRIB_PAGE_TITLES };

// A stat of the character behind its name. The create parameter is the value of an ECharStat.
u32 GmCharStatProc(const FrameHdr* hdr, const void* msg, void* out);
