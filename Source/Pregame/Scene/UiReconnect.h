#pragma once
#include "Frame/FrMsg.h"

// The question whether to go back to a game that was lost, or still runs.

u32 DlgReconnectProc(const FrameHdr* hdr, const void* msg, void* out);  // the create parameter is a ReconnectParam*

struct ReconnectParam {
    u32 withTimer;  // the player can't agree before three seconds are over
    const char16_t* text;
};
enum EReconnectNotify : u32 { RECONNECT_NOTIFY_YES = FRAME_NOTIFY_EX, RECONNECT_NOTIFY_NO };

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
