/*
 * Keeps a 3D backdrop of models, lights and a sprung camera for the screens before a game. The
 * constructor creates the models and takes the camera's origin from an action point of the set.
 * Later PregameSetCameraMode and PregameFrameCamera move the targets of the camera springs,
 * PregameUpdate lets the values follow, and PregameRender places the eye from those values and
 * draws. Gestures write value and target together, so the view follows the hand at once. Heights
 * run downwards: z falls as something rises.
 */
#include "Ui/Pregame/PregameScene.h"

#include <algorithm>
#include <cmath>

#include "Frame/FrApi.h"
#include "Graphics/GrDevice.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTransform.h"
#include "Graphics/PostProc.h"
#include "Settings/Param.h"
#include "Sound/SndMain.h"
#include "Text/ConstFile.h"
#include "Ui/Core/UiApi.h"

namespace {

constexpr Coord3f UP{0, 0, -1};
constexpr GrColor HAZE_COLOR = 0xFF111523;
constexpr f32 FAR_PLANE = 48000;

// ---- Models ----

struct SceneModel {
    u32 fileId;
    u32 flags;
};
constexpr u32 MODEL_FLAGS = MODEL_CREATE_SHOW_AT_ONCE | MODEL_CREATE_NO_IMPOSTOR;
// The order has to match EPregameModel, whose values index the models created from this table.
constexpr SceneModel s_models[PREGAME_MODELS] = {
    {301007, MODEL_FLAGS},
    {301072, MODEL_FLAGS},
    {300852, MODEL_FLAGS},
    {300851, MODEL_FLAGS},
    {229360, MODEL_FLAGS},
    {164377, MODEL_FLAGS},
    {301069, MODEL_FLAGS | MODEL_CREATE_MTL_100},
    {301016, MODEL_FLAGS},
    {301026, MODEL_FLAGS},
};

// ---- Lights ----

constexpr GrRgb SUN_COLOR{70, 73, 80}, SUN_AMBIENT{99, 77, 52};

// Already of unit length, so it needs no normalizing: about (0.52, 0.81, 0.27).
Coord3f GetSunDirection() {
    constexpr f32 HEADING = 1, HEIGHT = 0.2783089876174927f;
    return {std::cos(HEADING) * std::cos(HEIGHT), std::sin(HEADING) * std::cos(HEIGHT), std::sin(HEIGHT)};
}

void SetKeyLight(HGrLight light) {
    GrLightSetDirection(light, GetSunDirection(), false);
    GrLightSetColor2(light, SUN_AMBIENT, 0.35f);
    GrLightSetColor(light, SUN_COLOR, 0.8f);
}

// The fill and rim lights belong to lightZone, the key light doesn't. The rim light takes the
// sun's direction once, here, while PregameUpdate sets the key light again on each call.
void CreateLights(CPregameScene& scene) {
    scene.keyLight = GrLightCreate(GR_LIGHT_DIRECTIONAL, SUN_COLOR, 0.8f);
    SetKeyLight(scene.keyLight);
    scene.lightZone = GrLightZoneCreate(GR_LIGHT_ZONE_ALONE);
    scene.fillLight = GrLightCreateInZone(scene.lightZone, GR_LIGHT_DIRECTIONAL, {87, 146, 183}, 0.553554f);
    GrLightSetColor2(scene.fillLight, {139, 85, 43}, 0.503504f);
    GrLightSetDirection(scene.fillLight, {-0.263263f, -0.801802f, -0.177177f}, false);
    scene.rimLight = GrLightCreateInZone(scene.lightZone, GR_LIGHT_DIRECTIONAL, SUN_COLOR, 0.6182184f);
    GrLightSetDirection(scene.rimLight, GetSunDirection(), false);
}

// ---- Camera ----

constexpr f32 FOV_WIDE = 1.308997f, FOV_CLOSE = 0.8726647f;
constexpr f32 PITCH_LOW = 0.0190058f;
constexpr f32 DISTANCE_MIN = 85, DISTANCE_MAX = 250;

enum EGesture : u32 { GESTURE_TILT = 0x1, GESTURE_TURN = 0x2, GESTURE_ZOOM = 0x4 };
// Indexed by camera mode: the first mode allows no gesture, the second turning alone, the last two
// all three. A new mode needs an entry here, or the lookups run past the end.
constexpr u32 s_gestures[] = {0, GESTURE_TURN, GESTURE_TILT | GESTURE_TURN | GESTURE_ZOOM,
                              GESTURE_TILT | GESTURE_TURN | GESTURE_ZOOM};

// With value and target equal the spring has no way left to go, so the camera jumps instead of
// gliding.
void SetBoth(TSmoothDamp<f32>& spring, f32 value) {
    spring.value = spring.target = value;
}

// The offset turns with the yaw: its x part shifts the target along the horizontal line towards
// the eye, its y part lifts it. At yaw 0 and pitch 0, offset {-50, 75} and distance 100 put the
// target 50 behind the origin and the eye 50 before it, both 75 up.
void PregamePlaceCamera(const CPregameScene& scene, bool useTargets, Coord3f* eye, Coord3f* target) {
    const auto get = [useTargets](const auto& spring) { return useTargets ? spring.target : spring.value; };
    const f32 distance = get(scene.distance), yaw = get(scene.yaw), pitch = get(scene.pitch);
    const Coord2f offset = get(scene.offset);
    const f32 x = std::sin(yaw), y = std::cos(yaw);
    *target = scene.origin + Coord3f{offset.x * x, offset.x * y, -offset.y};
    *eye = *target + Coord3f{std::cos(pitch) * x, std::cos(pitch) * y, -std::sin(pitch)} * distance;
}

void LookAt(const Coord3f& eye, const Coord3f& target) {
    GrTransformLoadIdentity(GR_TRANSFORM_VIEW);
    GrTransformLookAt(GR_TRANSFORM_VIEW, eye, target, UP);
}

void SetProjection(const CPregameScene& scene, f32 fov) {
    const u32 fit = ParamGetFlag(PARAM_OLDFOV) ? GR_PERSPECTIVE_WIDTH : GR_PERSPECTIVE_HEIGHT;
    FrameSetProjection(scene.frameId, fov, FAR_PLANE, fit);
}

// How much of the vertical line through the origin the camera shows when it has come to rest.
f32 GetVisibleHeight(const CPregameScene& scene) {
    // Overwrites the loaded projection and view with those of the camera at rest. PregameRender
    // loads its own again before it draws.
    Coord3f eye, target;
    PregamePlaceCamera(scene, true, &eye, &target);
    SetProjection(scene, scene.fov.target);
    LookAt(eye, target);
    const auto getZ = [&](f32 screenY) {
        const Coord3f point = GrTransformUnproject(0, screenY, false);
        const Coord3f direction = MathNormalizeFast(point - eye);
        return direction.z * std::hypot(point.x - scene.origin.x, point.y - scene.origin.y) + point.z;
    };
    // As z grows downwards, the lower edge has the larger z and the difference comes out positive.
    return getZ(-1) - getZ(1);
}

void PregameZoom(CPregameScene& scene, f32 delta) {
    if (!(s_gestures[scene.mode] & GESTURE_ZOOM)) return;
    SetBoth(scene.distance, std::clamp(scene.distance.value + delta, DISTANCE_MIN, DISTANCE_MAX));
}

}  // namespace

// ---- Life ----

CPregameScene::CPregameScene(FrameId id) : frameId(id) {
    ModelSetLightingMode(1);
    ModelSetView({}, {0, 1, 0});
    for (u32 i = 0; i < PREGAME_MODELS; ++i)
        models[i] = ModelCreate(ConstFileName(s_models[i].fileId), {}, s_models[i].flags);
    CreateLights(*this);
    PostProcReset();
    PostProcSetBloomBase(0.5f, true);

    // A step of zero seconds poses the set before its action points are read. The list that this
    // fills isn't meant for drawing, so it is emptied at once.
    ModelAnimate(models[PREGAME_MODEL_SET], 0, &renderList, 0);
    renderList.Truncate(0);
    constexpr u32 ACTION_POINT_ORIGIN = 36543;
    TArray<Coord3f> positions, directions;
    ModelGetActionPoints(models[PREGAME_MODEL_SET], ACTION_POINT_ORIGIN, &positions, &directions);
    // A set without such a point leaves origin and forward at their initial values. The direction
    // loses its z part, so that the model placed there stands upright.
    if (positions.Count()) origin = positions[0];
    if (directions.Count()) forward = MathNormalize(Coord3f{directions[0].x, directions[0].y, 0});
    ModelSetPositionForward(models[PREGAME_MODEL_PLACE], origin, forward);
}

CPregameScene::~CPregameScene() {
    for (const HModel model : models)
        HandleClose(model);
    HandleClose(keyLight);
    HandleClose(fillLight);
    HandleClose(rimLight);
    HandleClose(lightZone);
    ModelSetLightingMode(0);
}

void PregameSetHaze() {
    GrDeviceSetHaze({}, HAZE_COLOR, 1190, 13503);
    GrDeviceSetHazeRange({}, 4999, 5000);
}

// ---- Camera ----

void PregameSetCameraMode(CPregameScene& scene, u32 mode) {
    ASSERT(mode < arrsize(s_gestures));
    switch (mode) {
        case PREGAME_CAMERA_LOGIN:
            scene.pitch.target = 0;
            scene.distance.target = 100;
            scene.fov.target = FOV_WIDE;
            break;
        case PREGAME_CAMERA_TURN:
            scene.pitch.target = PITCH_LOW;
            scene.distance.target = 120.00001f;
            scene.fov.target = FOV_WIDE;
            break;
        case PREGAME_CAMERA_CLOSE:
            scene.pitch.target = PITCH_LOW;
            scene.distance.target = DISTANCE_MIN;
            scene.fov.target = FOV_CLOSE;
            scene.yaw.target = 0;
            break;
        case PREGAME_CAMERA_SELECT:
            scene.fov.target = FOV_WIDE;
            // Only the way from the login screen resets the view. From any other mode the player
            // keeps the pitch, distance and yaw already chosen.
            if (scene.mode != PREGAME_CAMERA_LOGIN) break;
            scene.pitch.target = PITCH_LOW;
            scene.distance.target = 100;
            scene.yaw.target = 0;
            break;
    }
    // Set after the switch, which still compares with the old mode, and before PregameFrameCamera,
    // which reads the new one.
    scene.mode = mode;
    PregameFrameCamera(scene, true);
}

void PregameFrameCamera(CPregameScene& scene, bool) {
    if (scene.mode == PREGAME_CAMERA_LOGIN) {
        scene.offset.target = {-50, 75};
        return;
    }
    // GetVisibleHeight reads the offset's target, so a fixed one goes in first. Otherwise the
    // result would depend on the framing before.
    scene.offset.target = {0, 35};
    const f32 visible = GetVisibleHeight(scene) * (scene.mode == PREGAME_CAMERA_TURN ? 0.8f : 1);
    constexpr f32 height = 70;
    // If all 70 units fit, their middle is aimed at. If not, the top stays in view and the lower
    // part is cut: with 50 visible the aim is 70 - 25 = 45, which shows 20 to 70.
    scene.offset.target = {0, visible >= height ? height / 2 : height - visible / 2};
}

// ---- Each frame ----

void PregameUpdate(CPregameScene& scene, f32 seconds) {
    SetKeyLight(scene.keyLight);
    if (scene.mode == PREGAME_CAMERA_LOGIN) {
        // At 0.01 radians a second a full turn takes some ten and a half minutes. The wrap keeps
        // yaw within half a turn of 0, so a later mode that targets 0 never unwinds whole turns.
        f32 yaw = scene.yaw.value + 0.01f * seconds;
        if (yaw > MATH_PI) yaw -= 2 * MATH_PI;
        SetBoth(scene.yaw, yaw);
    }
    MathSmoothDamp(scene.pitch, seconds);
    MathSmoothDamp2(scene.offset, seconds);
    MathSmoothDamp(scene.distance, seconds);
    MathSmoothDamp(scene.fov, seconds);
    MathSmoothDamp(scene.yaw, seconds);

    ModelUpdate(seconds);
    PostProcSetBloomBase(0.5f, true);
    PostProcUpdate(seconds);
}

void PregameRender(CPregameScene& scene, f32 seconds) {
    const auto animate = [&scene, seconds](EPregameModel model, ModelList& list) {
        ModelAnimate(scene.models[model], seconds, &list, 0);
    };

    scene.windClock += seconds;
    // Normalizing leaves the strength at 5.6 and lets only the direction wander. The phase in x
    // keeps the vector from being zero when the clock stands at 0.
    const Coord3f wind{std::sin(3.223f * scene.windClock + 0.1243123f), std::sin(2.223f * scene.windClock), 0};
    ModelSetWind(MathNormalizeFast(wind) * 5.6f);

    PregamePlaceCamera(scene, false, &scene.eye, &scene.target);
    SndSetListener(scene.eye, MathNormalizeFast(scene.target - scene.eye));
    GrDeviceFlush({});
    SetProjection(scene, scene.fov.value);
    // The render target can be replaced, so the reflecting model gets the texture again whenever
    // the handle differs from the last one.
    if (const HGrTexture texture = PostProcGetRenderTarget(POST_SURFACE_SCENE); texture != scene.reflectionTexture) {
        scene.reflectionTexture = texture;
        constexpr u32 TEXTURE_SLOT = 5;
        ModelSetTexture(scene.models[PREGAME_MODEL_REFLECTION], TEXTURE_SLOT, texture);
    }
    LookAt(scene.eye, scene.target);
    // Unprojecting relies on the projection and view loaded above, so this has to come after both.
    ModelSetView(GrTransformUnproject(0, 0, false), GrTransformGetPickDirection(0, 0));

    animate(PREGAME_MODEL_SET, scene.renderList);
    if (scene.reflectionTexture) animate(PREGAME_MODEL_REFLECTION, scene.reflectionList);
    animate(PREGAME_MODEL_NEAR, scene.renderList);
    animate(PREGAME_MODEL_FAR, scene.renderList);
    const bool isRich = GrDeviceGetMetric({}, GR_METRIC_CAPS) & GR_CAPS_PIXEL_SHADER_1_4 &&
                        GrDeviceGetMetric({}, GR_METRIC_SHADER_QUALITY) >= 2;
    animate(isRich ? PREGAME_MODEL_RICH : PREGAME_MODEL_PLAIN, scene.renderList);
    GrModelsSetFrustum(scene.renderList.Span());
    GrModelsSetFrustum(scene.reflectionList.Span());

    // The sky turns with the camera, but never comes nearer.
    const u32 count = scene.renderList.Count();
    // The sky is appended last, so that everything from count onwards is sky and gets its own view
    // below, while the models before it keep theirs.
    animate(PREGAME_MODEL_SKY, scene.renderList);
    LookAt({0, 0, scene.eye.z}, {scene.target.x - scene.eye.x, scene.target.y - scene.eye.y, scene.target.z});
    GrModelsSetFrustum(scene.renderList.Span().subspan(count));

    PostProcRender(&scene.renderList, &scene.reflectionList, true, HAZE_COLOR);
    // Animating appends to the lists. Left full, they would bring this frame's models into the
    // next one.
    scene.renderList.Truncate(0);
    scene.reflectionList.Truncate(0);
}

// ---- Gestures ----

constexpr u32 BUTTON_MIDDLE = 1, BUTTON_RIGHT = 2;

// A press counts only while the other of the two buttons is up, so one drag can't start inside
// another.
u32 PregameOnMouseDown(const FrameMsgMouse& mouse) {
    if (UiGetState() == UI_STATE_STORE) return 0;
    const bool isMiddle = mouse.button == BUTTON_MIDDLE && !(mouse.buttonState & FRAME_MOUSE_RIGHT);
    const bool isRight = mouse.button == BUTTON_RIGHT && !(mouse.buttonState & FRAME_MOUSE_MIDDLE);
    return (isMiddle || isRight) && FrameQueryMouseButton(mouse.button);
}

void PregameOnMouseDelta(CPregameScene& scene, const FrameMsgMouse& mouse) {
    constexpr f32 RADIANS = 0.0013962634f;  // for each unit
    const u32 allowed = s_gestures[scene.mode];
    if (mouse.buttonState & FRAME_MOUSE_RIGHT) {
        if (mouse.point.x != 0 && allowed & GESTURE_TURN) {
            f32 yaw = scene.yaw.value + mouse.point.x * RADIANS;
            // Yaw stays above -pi and up to pi. One correction is enough as long as a single
            // message turns by less than a full circle.
            if (yaw > MATH_PI) yaw -= 2 * MATH_PI;
            if (yaw <= -MATH_PI) yaw += 2 * MATH_PI;
            SetBoth(scene.yaw, yaw);
        }
        if (mouse.point.y != 0 && allowed & GESTURE_TILT)
            SetBoth(scene.pitch, std::clamp(scene.pitch.value - mouse.point.y * RADIANS, -0.24504423f, 0.94247788f));
    } else if (mouse.buttonState & FRAME_MOUSE_MIDDLE && mouse.point.y != 0) {
        // Comes to about -1.05 for each unit: a y of 10 brings the camera some 10.5 nearer.
        PregameZoom(scene, -750 * mouse.point.y * RADIANS);
    }
}

// An amount of 120 brings the camera 13.75 nearer: from 100 to 86.25, and then only to 85, where
// PregameZoom stops.
void PregameOnWheel(CPregameScene& scene, const FrameMsgMouse& mouse) {
    if (UiGetState() == UI_STATE_STORE || scene.mode == PREGAME_CAMERA_LOGIN) return;
    PregameZoom(scene, mouse.amount / -120 * 13.75f);
}
