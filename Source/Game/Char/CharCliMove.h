#pragma once
#include "Game/Agent/AgApi.h"

// How the player moves the character and looks at the world. The character moves at once; the server is told, and
// puts it right where it must. Dead characters don't move.

// Forward and strafe are -1, 0 or 1. Only a walk straight forward turns the body; else it looks where the camera does.
// `remember` concerns the keys that move and nothing here.
void CharCliMoveDirection(Coord2f direction, f32 distance, i32 forward, i32 strafe, bool remember);
void CharCliMoveToPoint(const MarkerPoint& point);  // nothing when it lies outside the map
void CharCliStopMoving();
void CharCliSetTurnRate(f32 rate);  // -1 to 1
bool CharCliMoveGoalIsRecent();     // the server has sent the character somewhere in the last 2.5 s

// ---- Camera ----
Coord2f CharCliGetCameraDir();  // (0, 0) without a controlled character
void CharCliSetCameraDir(Coord2f direction);
void CharCliSetCameraClose(bool on);           // the camera is at the eyes: the body turns with it
void CharCliSendCameraFlag(bool isAutomatic);  // of an observer

// ---- Watching ----
void CharCliSendTarget(u32 targetAgent, u32 hintAgent);
void CharCliWatchAgent(u32 agentId);
void CharCliWatchPlayer(u32 player);
void CharCliRequestObserveMarker(u32 marker);
void CharCliRequestTeleport(const MarkerPoint& point);  // game masters
