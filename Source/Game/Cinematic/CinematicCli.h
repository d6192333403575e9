#pragma once
#include "Base/Coord.h"
#include "Game/ViewHook.h"

// Scripted sequences: while one plays it leads the camera, and the interface steps back.

// What agent view and map do about it: AvCinematicBegin and MapBeginCinematic, and their ends. The view sets these
// functions at its start.
struct CinematicHooks {
    TViewHook<void()> begin;
    TViewHook<void()> end;
};
extern CinematicHooks g_cinematicHooks;

bool CinematicCliIsRunning();
void CinematicCliRequestSkip();  // it ends when enough players want that

enum ECinematicAdvance : u32 {
    CINEMATIC_ENDED = 0x1,  // UI_MSG_CINEMATIC_END follows with the next MissionCliTick
    CINEMATIC_BLEND = 0x2,  // move the camera there instead of cutting
};
struct CinematicCamera {
    Coord3f eye, target;
    f32 fieldOfView;
};
u32 CinCliAdvance(f32 seconds, CinematicCamera* camera);  // only while one is running

struct UiMsgCinematicVotes {  // to skip
    u32 votes;
    u32 total;
};
