/*
 * Builds the 3D scene behind the pregame screens, steers its camera and draws it. Camera modes and
 * gestures write to damped springs; PregameUpdate moves those towards their targets and animates
 * the characters, and PregameRender turns the current values into a view and hands the collected
 * models to post-processing. Framing works from the springs' targets instead, so it judges the
 * view in which the camera will come to rest. It overwrites the view and projection transforms on
 * the way, so drawing has to set both again. The render list is shared scratch space, emptied
 * again by whoever fills it.
 */
#include "Pregame/Scene/PregameScene.h"

#include <algorithm>
#include <cmath>

#include "Frame/FrApi.h"
#include "Graphics/GrDevice.h"
#include "Graphics/GrLight.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTexture.h"
#include "Graphics/GrTransform.h"
#include "Graphics/PostProc.h"
#include "Pregame/Scene/PregameCharacters.h"
#include "Settings/Param.h"
#include "Sound/SndMain.h"
#include "Text/ConstFile.h"
#include "Ui/Core/UiApi.h"

namespace {

constexpr Coord3f UP{0, 0, -1};
// Shared by the device haze and the post-processing call in PregameRender, so that the two stay
// the same colour.
constexpr GrColor HAZE_COLOR = 0xFF111523;
// Just behind the sky. The near plane moves with it, and the camera of the login stands close to the face of whoever is
// shown next.
constexpr f32 FAR_PLANE = 30720;

// ---- Models ----

struct SceneModel {
    u32 fileId;
    u32 flags;
};
constexpr u32 MODEL_FLAGS = MODEL_CREATE_SHOW_AT_ONCE | MODEL_CREATE_NO_IMPOSTOR;
// Indexed by EPregameModel, so the rows must keep the order of that enum.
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

// Turns two angles into a unit vector, about (0.52, 0.81, 0.27). Its z is positive, which is
// downwards in this world.
Coord3f GetSunDirection() {
    constexpr f32 HEADING = 1, HEIGHT = 0.2783089876174927f;
    return {std::cos(HEADING) * std::cos(HEIGHT), std::sin(HEADING) * std::cos(HEIGHT), std::sin(HEIGHT)};
}

// Runs at creation and again in each PregameUpdate, so a change made to this light elsewhere lasts
// no longer than until the next update.
void SetKeyLight(HGrLight light) {
    GrLightSetDirection(light, GetSunDirection(), false);
    GrLightSetColor2(light, SUN_AMBIENT, 0.35f);
    GrLightSetColor(light, SUN_COLOR, 0.8f);
}

// The fill and rim lights live in a zone of their own, and PregameUpdate assigns the characters'
// models to it. The key light is created outside that zone.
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
// Limits for the player's zoom. The distances that the camera modes ask for, 85 to 120, lie within
// them.
constexpr f32 DISTANCE_MIN = 85, DISTANCE_MAX = 250;

enum EGesture : u32 { GESTURE_TILT = 0x1, GESTURE_TURN = 0x2, GESTURE_ZOOM = 0x4 };
// Indexed by camera mode. A new mode needs a row here, or the assertion in PregameSetCameraMode
// fires.
constexpr u32 s_gestures[] = {0, GESTURE_TURN, GESTURE_TILT | GESTURE_TURN | GESTURE_ZOOM,
                              GESTURE_TILT | GESTURE_TURN | GESTURE_ZOOM};

// Moving value and target together makes the camera follow at once. With the value alone, the
// spring would pull it back to the old target.
void SetBoth(TSmoothDamp<f32>& spring, f32 value) {
    spring.value = spring.target = value;
}

// Both points hang on the origin. offset.x runs along the same horizontal direction as the eye: at
// {-50, 75}, distance 100 and pitch 0, the target lies 50 behind the origin and the eye 50 in
// front of it, both 75 up. A positive pitch raises the eye, since up is -z.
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

// The setting decides whether the angle spans the width or the height of the frame, which changes
// how much GetVisibleHeight finds.
void SetProjection(const CPregameScene& scene, f32 fov) {
    const u32 fit = ParamGetFlag(PARAM_OLDFOV) ? GR_PERSPECTIVE_WIDTH : GR_PERSPECTIVE_HEIGHT;
    FrameSetProjection(scene.frameId, fov, FAR_PLANE, fit);
}

// How much of the vertical line through the origin the camera shows when it has come to rest.
f32 GetVisibleHeight(const CPregameScene& scene) {
    Coord3f eye, target;
    PregamePlaceCamera(scene, true, &eye, &target);
    SetProjection(scene, scene.fov.target);
    LookAt(eye, target);
    // Follows the ray through the middle of a screen edge towards the vertical line through the
    // origin: the z where the ray starts, plus the direction's z times the horizontal distance to
    // that line.
    const auto getZ = [&](f32 screenY) {
        const Coord3f point = GrTransformUnproject(0, screenY, false);
        const Coord3f direction = MathNormalizeFast(point - eye);
        return direction.z * std::hypot(point.x - scene.origin.x, point.y - scene.origin.y) + point.z;
    };
    // z grows downwards, so the bottom edge minus the top edge gives a positive height.
    return getZ(-1) - getZ(1);
}

// Starts from the current value, so zooming during a glide ends the glide there. At 245, a step of
// 13.75 stops at 250.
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

    // Animated by zero seconds before its action points are read. The models that this puts in the
    // list are not to be drawn, so the list is emptied.
    ModelAnimate(models[PREGAME_MODEL_SET], 0, &renderList, 0);
    renderList.Truncate(0);
    constexpr u32 ACTION_POINT_ORIGIN = 36543;
    TArray<Coord3f> positions, directions;
    ModelGetActionPoints(models[PREGAME_MODEL_SET], ACTION_POINT_ORIGIN, &positions, &directions);
    if (positions.Count()) origin = positions[0];
    // Flattened to the ground plane, so that what is placed with it stands upright. Without a
    // direction the default {0, 1, 0} stays.
    if (directions.Count()) forward = MathNormalize(Coord3f{directions[0].x, directions[0].y, 0});
    ModelSetPositionForward(models[PREGAME_MODEL_PLACE], origin, forward);
    GrTextureWaitForFiles();
}

CPregameScene::~CPregameScene() {
    // A slot holds a reference to its model, which is given back here; free slots have none.
    for (const PregameCharSlot& slot : charSlots)
        if (slot.model) slot.model->Release();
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
    // Only targets change here, so the camera glides to the new pose during the following updates.
    // What a case leaves out, such as the yaw for the login, stays as it was.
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
            // Coming from the login, the view is reset. From other modes the pitch, distance and
            // yaw that the player has chosen are kept.
            if (scene.mode != PREGAME_CAMERA_LOGIN) break;
            scene.pitch.target = PITCH_LOW;
            scene.distance.target = 100;
            scene.yaw.target = 0;
            break;
    }
    // Set after the switch, which still needs the old mode, and before the framing, which needs
    // the new one.
    scene.mode = mode;
    PregameFrameCamera(scene, true);
}

// Chooses the height at which the camera looks. The targets for pitch, distance and field of view
// must be set before, because the visible height is computed from them.
void PregameFrameCamera(CPregameScene& scene, bool processComposites) {
    if (scene.mode == PREGAME_CAMERA_LOGIN) {
        scene.offset.target = {-50, 75};
        return;
    }
    constexpr f32 DEFAULT_HEIGHT = 70;
    // GetVisibleHeight reads this target too. Starting from a fixed one keeps the result
    // independent of the previous framing.
    scene.offset.target = {0, DEFAULT_HEIGHT / 2};
    f32 visible = GetVisibleHeight(scene);
    if (const CUiChModel* character = PregameGetFramed(scene)) {
        if (processComposites) CpsUpdate();
        scene.heights = character->GetHeightRange();
        // Both zero means that there are no usable heights yet, and 70 serves until there are.
        // With no character at all, the previous heights stay in use.
        if (!scene.heights.smallest && !scene.heights.tallest)
            scene.heights = {DEFAULT_HEIGHT, DEFAULT_HEIGHT, DEFAULT_HEIGHT};
    }
    f32 height = scene.heights.current;
    if (scene.mode == PREGAME_CAMERA_TURN) {  // there is room for the tallest one
        visible *= 0.8f;
        height = scene.heights.tallest;
    }
    // A character that fits is centred; otherwise the top of the view is put at its head and the
    // feet are cut off. With a height of 70, a visible 100 gives 35, while a visible 60 gives 40
    // and shows 10 to 70.
    scene.offset.target = {0, visible >= height ? height / 2 : height - visible / 2};
}

// ---- Characters ----

CUiChModel* PregameGetFramed(const CPregameScene& scene) {
    // PREGAME_NO_SLOT is larger than any index, so the bounds check below also covers the case
    // that neither slot is set. A free slot gives null as well.
    const u32 slot = scene.focusSlot != PREGAME_NO_SLOT ? scene.focusSlot : scene.charCreation;
    return slot < scene.charSlots.size() ? scene.charSlots[slot].model : nullptr;
}

void PregamePlaceFocusMarker(CPregameScene& scene, const CUiChModel& character) {
    constexpr u32 ACTION_POINT = 39456;
    TArray<Coord3f> positions, directions;
    character.GetActionPoints(ACTION_POINT, &positions, &directions);
    const Coord3f position = positions.Count() ? positions[0] : Coord3f{0, 0, -60};
    const Coord3f forward = directions.Count() ? Coord3f{directions[0].x, directions[0].y, 0} : Coord3f{};
    // True without a direction, and also for one that is purely vertical once flattened.
    // Normalizing a zero vector would give no usable direction.
    const bool looksUp = MathDot(forward, forward) == 0;
    ModelSetPositionForward(scene.models[PREGAME_MODEL_MARKER], position,
                            looksUp ? Coord3f{0, 1, 0} : MathNormalize(forward));
}

// The vertical stretch of the screen between the heads of the smallest and the tallest possible
// build, with the camera at rest. It is empty without a new character or while its heights are
// still zero.
PregameSpan PregameCreationSpan(const CPregameScene& scene) {
    CUiChModel* const model = PregameGetCreation(scene);
    if (!model) return {};
    const CUiChModel::Heights heights = model->GetHeightRange();
    if (!heights.smallest && !heights.tallest) return {};
    Coord3f eye, target;
    PregamePlaceCamera(scene, true, &eye, &target);
    SetProjection(scene, scene.fov.target);
    LookAt(eye, target);
    // Takes the point at this height above the origin through view and projection by hand,
    // including the division by w.
    const auto getY = [&scene](f32 height) {
        Coord3f point = scene.origin - Coord3f{0, 0, height};
        GrTransformPoints(GR_TRANSFORM_VIEW, false, {&point, 1});
        Coord4f projected{point.x, point.y, point.z, 1};
        GrTransformProject({&projected, 1});
        return projected.y / projected.w;
    };
    const f32 smallest = getY(heights.smallest), tallest = getY(heights.tallest);
    // Sorted, so the result does not depend on which way the projected y runs.
    return {std::min(smallest, tallest), std::max(smallest, tallest)};
}

// ---- Each frame ----

void PregameUpdate(CPregameScene& scene, f32 seconds) {
    if (const CUiChModel* character = PregameGetFramed(scene)) {
        const f32 height = character->GetHeight();
        // Reframes when the height differs by more than 1 from the one the camera was set for: 70
        // to 70.5 is ignored, 70 to 72 is not. This also catches a switch to a character of
        // another height. Zero is skipped as not yet known.
        if (height && std::fabs(height - scene.heights.current) > 1) {
            PregamePlaceFocusMarker(scene, *character);
            PregameFrameCamera(scene, true);
        }
    }
    SetKeyLight(scene.keyLight);
    if (scene.mode == PREGAME_CAMERA_LOGIN) {
        // The login view circles slowly: at 0.01 radians a second, a full turn takes about ten and
        // a half minutes.
        f32 yaw = scene.yaw.value + 0.01f * seconds;
        if (yaw > MATH_PI) yaw -= 2 * MATH_PI;
        SetBoth(scene.yaw, yaw);
    }
    MathSmoothDamp(scene.pitch, seconds);
    MathSmoothDamp2(scene.offset, seconds);
    MathSmoothDamp(scene.distance, seconds);
    MathSmoothDamp(scene.fov, seconds);
    // As the yaw is kept in (-pi, pi], a glide to 0 covers half a turn at most.
    MathSmoothDamp(scene.yaw, seconds);

    CpsUpdate();
    ModelUpdate(seconds);
    PostProcSetBloomBase(0.5f, true);
    PostProcUpdate(seconds);

    // Animates the characters out of focus too. The list only serves to put their models into the
    // light zone; it is emptied again because PregameRender collects just the character in focus.
    for (const PregameCharSlot& slot : scene.charSlots)
        if (slot.model) slot.model->Animate(seconds, &scene.renderList);
    GrModelsSetLightZone(scene.renderList.Span(), scene.lightZone);
    scene.renderList.Truncate(0);
}

void PregameRender(CPregameScene& scene, f32 seconds) {
    const auto animate = [&scene, seconds](EPregameModel model, ModelList& list) {
        ModelAnimate(scene.models[model], seconds, &list, 0);
    };

    scene.windClock += seconds;
    // Two sines of different frequency let the direction wander, while normalizing keeps the
    // strength at 5.6.
    const Coord3f wind{std::sin(3.223f * scene.windClock + 0.1243123f), std::sin(2.223f * scene.windClock), 0};
    ModelSetWind(MathNormalizeFast(wind) * 5.6f);

    PregamePlaceCamera(scene, false, &scene.eye, &scene.target);
    SndSetListener(scene.eye, MathNormalizeFast(scene.target - scene.eye));
    GrDeviceFlush({});
    SetProjection(scene, scene.fov.value);
    // The texture is handed over only when post-processing has a different one, not in each frame.
    if (const HGrTexture texture = PostProcGetRenderTarget(POST_SURFACE_SCENE); texture != scene.reflectionTexture) {
        scene.reflectionTexture = texture;
        constexpr u32 TEXTURE_SLOT = 5;
        ModelSetTexture(scene.models[PREGAME_MODEL_REFLECTION], TEXTURE_SLOT, texture);
    }
    // Must come after PregamePlaceCamera and before the frustum calls below. Framing may have left
    // the view of the resting camera behind.
    LookAt(scene.eye, scene.target);
    ModelSetView(GrTransformUnproject(0, 0, false), GrTransformGetPickDirection(0, 0));

    animate(PREGAME_MODEL_SET, scene.renderList);
    if (scene.reflectionTexture) animate(PREGAME_MODEL_REFLECTION, scene.reflectionList);
    animate(PREGAME_MODEL_NEAR, scene.renderList);
    animate(PREGAME_MODEL_FAR, scene.renderList);
    const bool isRich = GrDeviceGetMetric({}, GR_METRIC_CAPS) & GR_CAPS_PIXEL_SHADER_1_4 &&
                        GrDeviceGetMetric({}, GR_METRIC_SHADER_QUALITY) >= 2;
    animate(isRich ? PREGAME_MODEL_RICH : PREGAME_MODEL_PLAIN, scene.renderList);
    // Only the slot in focus is drawn. A character that is being created appears once focusSlot
    // points to it, even though the camera frames it before that.
    if (scene.focusSlot < scene.charSlots.size() && scene.charSlots[scene.focusSlot].model) {
        animate(PREGAME_MODEL_PLACE, scene.renderList);
        animate(PREGAME_MODEL_MARKER, scene.renderList);
        // PregameUpdate has already animated it, so its models are only collected here.
        scene.charSlots[scene.focusSlot].model->GetModels(&scene.renderList);
    }
    // Has to happen while the view of the scene is still set, since the sky replaces it below.
    GrModelsSetFrustum(scene.renderList.Span());
    GrModelsSetFrustum(scene.reflectionList.Span());

    // The sky turns with the camera, but never comes nearer.
    const u32 count = scene.renderList.Count();
    animate(PREGAME_MODEL_SKY, scene.renderList);
    // The same direction and height, but without the camera's horizontal position. Only the models
    // added after `count` get this view.
    LookAt({0, 0, scene.eye.z}, {scene.target.x - scene.eye.x, scene.target.y - scene.eye.y, scene.target.z});
    GrModelsSetFrustum(scene.renderList.Span().subspan(count));

    PostProcRender(&scene.renderList, &scene.reflectionList, true, HAZE_COLOR);
    scene.renderList.Truncate(0);
    scene.reflectionList.Truncate(0);
}

// ---- Gestures ----

constexpr u32 BUTTON_MIDDLE = 1, BUTTON_RIGHT = 2;

u32 PregameOnMouseDown(const FrameMsgMouse& mouse) {
    if (UiGetState() == UI_STATE_STORE) return 0;
    // A drag with one of the two buttons cannot begin while the other is held.
    const bool isMiddle = mouse.button == BUTTON_MIDDLE && !(mouse.buttonState & FRAME_MOUSE_RIGHT);
    const bool isRight = mouse.button == BUTTON_RIGHT && !(mouse.buttonState & FRAME_MOUSE_MIDDLE);
    return (isMiddle || isRight) && FrameQueryMouseButton(mouse.button);
}

void PregameOnMouseDelta(CPregameScene& scene, const FrameMsgMouse& mouse) {
    // This is 0.08 degrees, so a movement of 100 units turns the camera by 8 degrees.
    constexpr f32 RADIANS = 0.0013962634f;  // for each unit
    const u32 allowed = s_gestures[scene.mode];
    if (mouse.buttonState & FRAME_MOUSE_RIGHT) {
        if (mouse.point.x != 0 && allowed & GESTURE_TURN) {
            f32 yaw = scene.yaw.value + mouse.point.x * RADIANS;
            // One correction is enough for a movement of less than a full turn. The second test
            // includes -pi, which becomes pi, so each heading has a single value.
            if (yaw > MATH_PI) yaw -= 2 * MATH_PI;
            if (yaw <= -MATH_PI) yaw += 2 * MATH_PI;
            SetBoth(scene.yaw, yaw);
        }
        // The pitch is held between about -14 and 54 degrees.
        if (mouse.point.y != 0 && allowed & GESTURE_TILT)
            SetBoth(scene.pitch, std::clamp(scene.pitch.value - mouse.point.y * RADIANS, -0.24504423f, 0.94247788f));
    } else if (mouse.buttonState & FRAME_MOUSE_MIDDLE && mouse.point.y != 0) {
        // Comes to about -1.05 for each unit, so a movement of 10 brings the camera some 10.5
        // nearer.
        PregameZoom(scene, -750 * mouse.point.y * RADIANS);
    }
}

void PregameOnWheel(CPregameScene& scene, const FrameMsgMouse& mouse) {
    if (UiGetState() == UI_STATE_STORE || scene.mode == PREGAME_CAMERA_LOGIN) return;
    // An amount of 120 brings the camera 13.75 nearer; a negative amount moves it away.
    PregameZoom(scene, mouse.amount / -120 * 13.75f);
}
