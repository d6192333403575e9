#pragma once
#include "Base/Coord.h"
#include "Frame/FrMsg.h"

// The camera of the game. It follows an agent or a marker; how, is up to a controller that the modes choose. The game
// view asks it once a frame from where the world is seen. Heights grow downwards, a yaw a looks along (cos a, sin a),
// and a positive pitch looks down. The interface's thread only.

struct CharEffect;

// ---- The view ----
// False, and the three stay as they are, while there is nothing to follow. The field of view is in radians.
bool GmCamUpdate(f32 seconds, Coord3f* eye, Coord3f* target, f32* fov);
void GmCamGetView(Coord3f* position, Coord3f* target, f32* fov);
Coord3f GmCamGetLookVector(bool live);  // from the eye to the target; only the live one is turned by GmCamSetReverse
// How it will look at somebody who stands at that point and looks there, before there is anybody.
void GmCamGetPreviewView(const Coord2f& point, f32 yaw, Coord3f* eye, Coord3f* target);

// ---- Modes ----
enum EGmCamMode : u32 {
    GM_CAM_MODE_CINEMATIC = 0,  // ends by itself with the script
    GM_CAM_MODE_ORBIT = 1,      // circles the character
    GM_CAM_MODE_FREE = 2,       // flown with keys of its own
    GM_CAM_MODE_STEER = 3,      // while one walks with a stick
    GM_CAM_MODE_ALIGN = 4,      // with keys
    GM_CAM_MODE_SPARE = 5,      // only stored: the pointer turns the camera
    GM_CAM_MODE_BEHIND = 6,     // with the mouse
    GM_CAM_MODE_OBSERVE = 7,
    GM_CAM_MODE_OBSERVE_AUTO = 8,  // frames the fight
    GM_CAM_MODE_OUTPOST = 9,       // only stored
    GM_CAM_MODE_VERSUS = 10,       // frames the character and its opponent
    GM_CAM_MODES = 11,
};
void GmCamSetMode(u32 mode, u32 value);
u32 GmCamGetMode(u32 mode);
void GmCamResetModes();  // also forgets whom it follows

// ---- What it follows ----
void GmCamSetAgent(u32 agentId);
void GmCamForgetAgent(u32 agentId);  // nothing when it follows another one
void GmCamSetMarker(u32 markerId);
void GmCamSetFocusAgent(u32 agentId);  // keeps that one in sight; the same one again, the followed one or 0 ends it
void GmCamActionBegin(const CharEffect& effect);  // on the controlled character; a few skills move the camera
void GmCamActionEnd(u32 effectId);
void GmCamSetJitter(f32 amplitude, f32 seconds);
void GmCamShake(f32 amplitude, f32 period, f32 seconds);

// ---- Settings; they outlive the map ----
void GmCamSetFov(f32 degrees);
void GmCamSetSensitivity(f32 factor);
void GmCamApplyPrefs();  // those two, as the player has set them
void GmCamSetInvertY(bool on);

// ---- Input ----
enum EGmCamInput : u32 {  // as the bits of the middle and the right mouse button
    GM_CAM_INPUT_ZOOM = 0x2,
    GM_CAM_INPUT_ROTATE = 0x4,
};
void GmCamInput(u32 flags, Coord2f delta);  // of a pointer, y upwards
void GmCamSetStick(Coord2f stick);          // turns it until the stick is back at (0, 0)
void GmCamZoom(f32 steps);                  // positive ones lead in
void GmCamSetDirection(Coord2f direction);  // of the stick that walks
void GmCamSetReverse(bool on);
void GmCamSetDetached(bool on);  // turning it doesn't steer the character
bool GmCamIsDetached();
// What the player did last decides whether it swings behind the character.
void GmCamNoteWalk();
void GmCamNoteClickInteract();
void GmCamNoteClickSelect();

// The keys of the free camera. True when the key was taken.
void GmCamRegisterFreeKeys(FrameId frameId);
bool GmCamFreeKeyDown(u32 key);
bool GmCamFreeKeyUp(u32 key);
