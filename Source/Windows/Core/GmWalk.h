#pragma once
#include <optional>

#include "Frame/FrMsg.h"
#include "Game/Agent/AgApi.h"

// Turns keys, the mouse and a stick into the movement of the player's character, and chooses the camera that goes with
// each. The game view hands the input on. Screen points are from -1 to 1, y upwards, and are cast into the world with
// the transforms of the moment.

void GmWalkEnable(u32 player);
void GmWalkShutdown();
void GmWalkUpdate(f32 seconds);
void GmWalkSuspend();  // what is held stops steering, until the next key, click or stick input
void GmWalkClearAutorun();
void GmWalkSetDoubleTap(bool on);  // forward runs on, backward turns around
void GmWalkWalkToPoint(const MarkerPoint& point);

void GmWalkRegisterKeys(FrameId frameId);
bool GmWalkKeyDown(u32 key);  // both: true for a key that moves
bool GmWalkKeyUp(u32 key);

void GmWalkSetStick(Coord2f stick);  // y leads away from the camera

std::optional<MarkerPoint> GmWalkPickGround(Coord2f point);  // under it, in the current view
void GmWalkClickToMove(Coord2f point);  // the left button went down on the ground; held, it keeps walking
void GmWalkMouseBegin();                // it went down while another button is held
void GmWalkMouseMove(Coord2f point);
void GmWalkMouseUp();
void GmWalkSetButtons(u32 buttonState, bool unsuspend);

// For game masters.
constexpr u32 GM_WALK_LOCATIONS = 1;  // the type of the map's start points that are its locations
void GmWalkTeleportToCursor(Coord2f point);
void GmWalkTeleportToLocation(u32 index);
