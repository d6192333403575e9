#pragma once
#include "Frame/FrMsg.h"

// Two questions on the way into a game, and the clock of the first.

// ---- Whether to go back to a game that was lost, or still runs ----
u32 DlgReconnectProc(const FrameHdr* hdr, const void* msg, void* out);  // the create parameter is a ReconnectParam*

struct ReconnectParam {
    u32 withTimer;  // the player can't agree before three seconds are over
    const char16_t* text;
};
enum EReconnectNotify : u32 { RECONNECT_NOTIFY_YES = FRAME_NOTIFY_EX, RECONNECT_NOTIFY_NO };

// ---- Which kind of character is to be created ----
u32 PvpChoiceProc(const FrameHdr* hdr, const void* msg, void* out);

enum EPvpChoiceNotify : u32 {
    PVP_CHOICE_NOTIFY_BACK = FRAME_NOTIFY_EX,
    PVP_CHOICE_NOTIFY_DONE,  // value: 1 for a PvP character; -1 when the account may create none
};

// ---- Counts down to 0 ----
class CountdownTimer {
public:
    void Set(i32 seconds) { m_seconds = static_cast<f32>(seconds); }  // below 0: so many are left
    bool Advance(f32 seconds);                                        // true when another whole second shows
    i32 GetWholeSeconds() const;
    const char16_t* GetText() const;  // minutes and seconds, coded

private:
    f32 m_seconds = 0;
};
