#pragma once
#include "Frame/FrApi.h"

// The dialogs in which the player gains a skill. Each takes the record of the UI message that opens it.

// One of those of the bosses just defeated; UiMsgSkillCapture. The server always gets an answer.
u32 GmSkCaptureProc(const FrameHdr* hdr, const void* msg, void* out);

// One that the account has unlocked, for a tome; UiMsgTomeOpen.
u32 GmSkTomeProc(const FrameHdr* hdr, const void* msg, void* out);

enum EGmSkChoiceChild : i32 { GM_SK_CHOICE_ACCEPT, GM_SK_CHOICE_CANCEL };  // of both

// Offers to put a new skill on the bar at once; UiMsgSkillPlace. The server always gets an answer.
u32 GmSkPlaceProc(const FrameHdr* hdr, const void* msg, void* out);

enum EGmSkPlaceChild : i32 {
    GM_SK_PLACE_TITLE,
    GM_SK_PLACE_LEARNED,
    GM_SK_PLACE_CARD,
    GM_SK_PLACE_NO_ROOM,
    GM_SK_PLACE_LATER,
    GM_SK_PLACE_EQUIP,
    GM_SK_PLACE_CANCEL,
    GM_SK_PLACE_BORDER,
    GM_SK_PLACE_NEW_SKILL,
    GM_SK_PLACE_FIRST_SLOT,
};
