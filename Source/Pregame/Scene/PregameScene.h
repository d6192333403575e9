#pragma once
#include <vector>

#include "Base/Math.h"
#include "Frame/FrMsg.h"
#include "Model/MdlApi.h"
#include "Pregame/Character/UiChModel.h"
#include "Pregame/Character/UiChSummary.h"
#include "Ui/Core/UiScreens.h"

// The valley behind the login and the selection of characters: its models and lights, and a camera that glides to
// where a screen wants it. The world's up direction is -z.

enum EPregameModel : u32 {
    PREGAME_MODEL_SET = 0,     // tells where characters stand
    PREGAME_MODEL_MARKER = 1,  // at the feet of the character in focus
    PREGAME_MODEL_PLAIN = 2,   // one of these two, as the device can
    PREGAME_MODEL_RICH = 3,
    PREGAME_MODEL_REFLECTION = 4,  // shows the last frame
    PREGAME_MODEL_PLACE = 5,       // below the character in focus
    PREGAME_MODEL_SKY = 6,
    PREGAME_MODEL_NEAR = 7,
    PREGAME_MODEL_FAR = 8,
    PREGAME_MODELS
};

constexpr u32 PREGAME_NO_SLOT = 0xFFFFFFFF;
struct PregameCharSlot {  // in the order of the selection; without a model it is free
    CUiChModel* model;
    char16_t name[NET_NAME_CHARS];
};
struct DeferredCharLoad {  // a character whose files are still on their way
    u32 slot;
    CharSummary summary;
};

struct CPregameScene {
    explicit CPregameScene(FrameId frameId);
    ~CPregameScene();

    const FrameId frameId;
    HGrLight keyLight, fillLight, rimLight;
    HGrLightZone lightZone;        // of the characters
    HGrTexture reflectionTexture;  // last given to PREGAME_MODEL_REFLECTION; not a reference
    HModel models[PREGAME_MODELS];

    // The camera looks at `offset` (sideways, up) from the origin.
    u32 mode = PREGAME_CAMERA_LOGIN;
    TSmoothDamp<f32> pitch{1, 0, 0};
    TSmoothDamp<f32> yaw{1, 0, 0};  // in (-pi, pi]
    TSmoothDamp<Coord2f> offset{1, {-50, 75}, {-50, 75}};
    TSmoothDamp<f32> distance{1, 100, 100};
    TSmoothDamp<f32> fov{1, 1.308997f, 1.308997f};
    Coord3f eye, target;  // of the frame that is drawn

    Coord3f origin, forward{0, 1, 0};  // where characters stand and look
    f32 windClock = 0;                 // seconds

    std::vector<PregameCharSlot> charSlots;
    std::vector<DeferredCharLoad> deferred;
    u32 focusSlot = PREGAME_NO_SLOT;          // that the camera shows
    u32 savedFocus = PREGAME_NO_SLOT;         // while something covers the screens
    u32 createSlot = PREGAME_NO_SLOT;         // that the player has chosen for a new character
    u32 charCreation = PREGAME_NO_SLOT;       // of the character that is being created
    CUiChModel::Heights heights{70, 70, 70};  // of the character in view, for which the camera is set

    ModelList renderList, reflectionList;
};

// Of the character that the camera shows, or else the one that is being created; null: none.
CUiChModel* PregameGetFramed(const CPregameScene& scene);
void PregamePlaceFocusMarker(CPregameScene& scene, const CUiChModel& character);
PregameSpan PregameCreationSpan(const CPregameScene& scene);

void PregameSetHaze();
void PregameSetCameraMode(CPregameScene& scene, u32 mode);
void PregameFrameCamera(CPregameScene& scene, bool processComposites);  // so that the character in focus is in view
void PregameUpdate(CPregameScene& scene, f32 seconds);
void PregameRender(CPregameScene& scene, f32 seconds);

// The player's gestures, as far as the mode allows them.
u32 PregameOnMouseDown(const FrameMsgMouse& mouse);
void PregameOnMouseDelta(CPregameScene& scene, const FrameMsgMouse& mouse);
void PregameOnWheel(CPregameScene& scene, const FrameMsgMouse& mouse);
