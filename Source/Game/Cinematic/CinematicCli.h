#pragma once
#include "Base/Coord.h"

// Scripted sequences: while one plays it leads the camera, and the interface steps back.

// What the view and the map do meanwhile. They set these at their start.
struct CinematicHooks {
    void (*begin)() = nullptr;
    void (*end)() = nullptr;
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
