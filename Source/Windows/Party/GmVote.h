#pragma once
#include "Frame/FrMsg.h"

// Reports a player for one of six reasons. The create parameter points to a UiMsgVoteOpen.

u32 GmVoteProc(const FrameHdr* hdr, const void* msg, void* out);

// The codes before these are the reasons, in the order in which they stand.
enum EGmVoteChild : i32 {
    GM_VOTE_CHILD_CANCEL = 6,
    GM_VOTE_CHILD_VOTE,
    GM_VOTE_CHILD_IMAGE,
    GM_VOTE_CHILD_DESCRIPTION,
    GM_VOTE_CHILD_HEADING
};
