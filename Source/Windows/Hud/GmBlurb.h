#pragma once
#include "Frame/FrApi.h"

// Items of frame queues that tell the player news.

// The lines with which the server comments on a mission. It stays in its queue, and asks for a turn with each new one.
u32 GmBlurbProc(const FrameHdr* hdr, const void* msg, void* out);

// What the account has unlocked, with its picture; it says so in the chat, too.
u32 GmUnlockBlurbProc(const FrameHdr* hdr, const void* msg, void* out);

struct GmUnlockBlurbCreate {
    u32 msgId;       // UI_MSG_UNLOCK_HERO, _ITEM, _MAP or _SKILL
    FrameParam msg;  // what that carries
};
