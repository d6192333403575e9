#pragma once
#include "Frame/FrMsg.h"
#include "Settings/LoginBlock.h"

// The game's interface: its start and end, and small services that all its screens use. The client's event context
// starts it; everything runs on the thread of that context.

// ---- Start and end ----
bool UiInitialize(const LoginBlock& login);  // opens the window; false: the program is ending
void UiCreateRoot();                         // after it: the frame below which everything is shown
void UiShutdown();                           // also after a failed start
const LoginBlock& UiGetLoginBlock();
void UiSetFrameRateLimit(u32 fps);  // 0: only the player's own limit
i32 UiGetInterfaceSize();           // as the player wants it, -1 to 4
void UiSetWindowStyle(u32 style);   // of GR_METRIC_BORDERLESS; a window with a frame gets its own size back

// Downloads, texts and what waits for the game server: once a frame, by the game view or else by the root.
void UiUpdateServices(f32 seconds);

// ---- Which screen is showing ----
enum EUiState : u32 {
    UI_STATE_ACCOUNT = 0,
    UI_STATE_PREGAME_LOGIN = 1,
    UI_STATE_PREGAME_CHAR_SELECT = 2,
    UI_STATE_PREGAME_CHAR_CREATE_PREPARE = 3,
    UI_STATE_CHAR_CREATE = 4,
    UI_STATE_PREGAME_NONE = 5,
    UI_STATE_STORE = 6,
    UI_STATE_LOADING = 7,
    UI_STATE_GAME = 8,
    UI_STATE_GAME_LEAVING = 9,
    UI_STATE_NONE = 10,
};
u32 UiGetState();

u32 UiGetSkillIconFileId(u32 skillId, bool allowHd);

// ---- Sounds ----
void UiPlaySound(u32 fileId, bool isAlone = false);  // alone: not while the same sound plays

// ---- Web pages ----
// The root frame asks the player first, if the player wants to be asked.
void UiOpenUrl(u32 urlId);  // of Base/Url.h
void UiOpenUrlText(const char* address);
void UiOpenUrlWide(const char16_t* address);
bool UrlIsWiki(const char* address);

// ---- Places ----
void UiGetPreferredDistrict(u32 mapId, i32* territory, u32* language);  // where the player would like to arrive
u32 UiErrorTypeGetText(i32 territory);                                  // string id of its name
// The edges (FRAME_ANCHOR_) to which a frame belongs that lies there in another one; none on an axis: its middle.
u32 UiPlacementGetSides(Coord2f offset, Size2f size, Size2f outerSize, bool noCenter);

// ---- Gamepads ----
void UiGamepadStart();                 // bindings; nothing when gamepads are switched off
void UiLoadGamepadTuning(u32 fileId);  // also hands it to the frame engine
struct UiGamepadTuning {
    f32 autorunCancel = 0;           // cosine of the angle
    f32 cursorAccelerationTime = 0;  // seconds
    f32 cursorMaxSnapArea = 0;
    u32 cursorDiameter = 0;     // pixels
    u32 cursorOverlaySize = 0;  // pixels
    f32 cursorSpeeds[3] = {};   // slow, normal, fast
    f32 cursorDeadZones[2] = {};
    f32 flickThreshold = 0;
    f32 flickTimeout = 0;  // seconds
};
const UiGamepadTuning& UiGetGamepadTuning();
f32 UiGetGamepadCursorSpeed();  // the normal one
f32 UiGamepadSliderToSpeed(u32 value);
u32 UiGamepadSpeedToSlider(f32 speed);
u32 UiGetActiveGamepadFamily();  // 0 while none is in use, else 1 or 2
