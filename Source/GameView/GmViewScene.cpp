/*
 * Turns game messages into camera movement and a coloured picture. A table pairs the messages with
 * handlers, most of which pass their values on to the camera, while death, resurrection and a
 * change of the watched agent all meet in ShowOwnFate. The colouring has one place, ColorPicture,
 * which weighs death against the screen effect stored in g_gmView, so it must run whenever either
 * changes. GmViewOpenScene sets the modes for a new map, and GmViewCloseScene takes them back.
 */
#include "Game/Char/CharCli.h"
#include "Game/Char/CharCliMove.h"
#include "Game/Char/CharUiMsg.h"
#include "Game/Cinematic/CinematicCli.h"
#include "Game/Mission/MsCli.h"
#include "GameView/GmViewInternal.h"
#include "Graphics/PostProc.h"
#include "Settings/Pref.h"
#include "Sound/SndMain.h"
#include "Text/ConstFile.h"
#include "View/AvApi.h"
#include "Windows/Core/GmCam.h"
#include "Windows/Core/GmWalk.h"

// How the game moves the camera and colours the picture: whom it follows, blows, spells, death and cinematics.

namespace {

constexpr u32 FILE_SOUND_DEATH = 265625, FILE_SOUND_LIFE = 265626;

void PlayToPlayer(u32 file) {
    // Both sounds concern the player's own fate, so an observer doesn't hear them.
    if (!MissionCliIsObserver()) SndPlay(ConstFileName(file), SND_TYPE_EFFECT | SND_FLAG_NO_HANDLE);
}

// ---- The camera ----

void OnGetCamera(const GmViewMsg& msg) {
    // The sender provides the structure, and it is filled in place.
    auto& camera = *static_cast<CinematicCamera*>(msg.out);
    GmCamGetView(&camera.eye, &camera.target, &camera.fieldOfView);
}

void OnEffectAdded(const GmViewMsg& msg) {
    const auto& added = msg.As<UiMsgEffect>();
    if (added.agentId == CharCliAgentGetControlled()) GmCamActionBegin(*added.effect);
}

void OnJitter(const GmViewMsg& msg) {
    const auto& jitter = msg.As<UiMsgCameraJitter>();
    GmCamSetJitter(jitter.amplitude, jitter.seconds);
}

void OnShake(const GmViewMsg& msg) {
    const auto& [amplitude, period, seconds] = msg.As<UiMsgCameraShake>();
    GmCamShake(amplitude, period, seconds);
}

// The jitter weakens evenly with distance. An amplitude of 1 has lost 0.32 at 100 units and is
// felt as 0.68; from about 312 units on nothing remains, and the camera is left alone.
void JitterFromAfar(f32 amplitude, f32 seconds, const Coord3f& way) {
    constexpr f32 LOSS = 0.0032f;  // for each unit
    const f32 felt = amplitude - MathLength(way) * LOSS;
    if (felt > 0) GmCamSetJitter(felt, seconds);
}

void OnJitterAgent(const GmViewMsg& msg) {
    const auto& jitter = msg.As<UiMsgCameraJitterAgent>();
    // The agent may have no view here, and then there is no position to measure from.
    if (AvValidate(jitter.agentId))
        JitterFromAfar(jitter.amplitude, jitter.seconds, AvGetPosition(jitter.agentId) - AvGetFocusPosition());
}

void OnJitterPoint(const GmViewMsg& msg) {
    const auto& jitter = msg.As<UiMsgCameraJitterPoint>();
    const Coord3f& focus = AvGetFocusPosition();
    // Height is left out, so only the distance on the ground counts, whereas OnJitterAgent
    // measures in all three directions.
    JitterFromAfar(jitter.amplitude, jitter.seconds, {jitter.point.x - focus.x, jitter.point.y - focus.y, 0});
}

// ---- The picture ----

struct ScreenEffect {
    // These are the values at full strength. ColorPicture scales blur, waves and tint down to 0
    // and blurScale towards 1; the frequency, speed and colour of the effect stay as they are.
    f32 blur, blurScale;
    f32 waves, waveFrequency, waveSpeed;
    f32 tint;
    GrColor color;
};
// Presets count from 1, so preset 1 is the first row, and 0 means no effect.
constexpr ScreenEffect s_screenEffects[GM_SCREEN_EFFECTS] = {
    {0.8f, 1.02f, 0.04f, 0.7576f, 1, 0, 0xFFFFFFFF},    {0.6f, 1.01f, 0.01f, 2.5757f, 0.5f, 1, 0xFF439500},
    {0.6f, 1.01f, 0.01f, 1.7575f, 0.5f, 1, 0xFF7878FC}, {0.8f, 1.02f, 0.04f, 1.2f, 2, 1, 0xFF1CF0F8},
    {0.9f, 1.04f, 0.04f, 0.7576f, 1, 0, 0xFFFFFFFF},    {0.7f, 1.04f, 0.02f, 1.6f, 1, 0.75f, 0xFF125FED},
    {0.6f, 1.01f, 0.01f, 0.7576f, 0.5f, 1, 0xFF439500}, {0.6f, 1.01f, 0.01f, 0.7576f, 0.5f, 1, 0xFF7878FC},
};

void OnScreenEffect(const GmViewMsg& msg) {
    const auto& effect = msg.As<UiMsgScreenEffect>();
    GmViewSetScreenEffect(effect.preset, effect.strength);
}

void OnScreenFlash(const GmViewMsg& msg) {
    if (const FrameId id = GmViewCreateWindow(msg.view, CONTROL_OVERLAY, msg.param))
        FrameFade(id, 0.5f, 0, 0.25f, FRAME_FADE_DESTROY | FRAME_FADE_FROM_SOURCE);
}

// The fallen see all in grey until they rise, also a friend whom they watch meanwhile.
bool HasFallen() {
    return AvLiesDead(CharCliAgentGetControlled());
}

void ColorPicture() {
    // Death comes before any effect. The effect stays stored meanwhile, and the call after the
    // resurrection finds it again.
    if (HasFallen()) {
        PostProcSetMotionBlurTarget(0, 1);
        PostProcSetDistortionTarget(0, 1, 1);
        PostProcSetTintTarget(0, 0xFF000000, 0.4f);
        return PostProcBlendIn(4);
    }
    const u32 preset = g_gmView.screenEffect;
    const f32 strength = g_gmView.screenEffectStrength;
    // Written this way round, the test also turns away a strength that is not a number.
    if (!preset || preset > GM_SCREEN_EFFECTS || !(strength > 0)) return PostProcBlendOut(1);
    const ScreenEffect& effect = s_screenEffects[preset - 1];
    // Squaring keeps weak effects faint. Strength 0.5 gives 0.25, so the first preset gets a blur
    // of 0.2 and a scale of 0.02 * 0.25 + 1 = 1.005.
    const f32 amount = strength * strength;
    PostProcSetMotionBlurTarget(effect.blur * amount, (effect.blurScale - 1) * amount + 1);
    PostProcSetTintTarget(effect.tint * amount, effect.color, 1);
    PostProcSetDistortionTarget(effect.waves * amount, effect.waveFrequency, effect.waveSpeed);
    PostProcBlendIn(1);
}

void ShowOwnFate() {
    GmCamSetMode(GM_CAM_MODE_ORBIT, HasFallen());
    ColorPicture();
}

void OnDied(const GmViewMsg&) {
    ShowOwnFate();
    PlayToPlayer(FILE_SOUND_DEATH);
}

void OnResurrected(const GmViewMsg&) {
    ShowOwnFate();
    // Otherwise he might run on as he did before he died.
    GmWalkClearAutorun();
    PlayToPlayer(FILE_SOUND_LIFE);
}

void OnViewAgentChanged(const GmViewMsg& msg) {
    GmCamSetAgent(msg.param.Value());
    ShowOwnFate();  // perhaps he has another body
}

// ---- Cinematics ----

void OnCinematicStart(const GmViewMsg& msg) {
    // From here on GmViewOnRender3d draws the world again.
    g_gmView.Set(GM_VIEW_FLAG_AWAITS_CINEMATIC, false);
    FrameInvalidateLayout(msg.view);
    GmCamSetMode(GM_CAM_MODE_CINEMATIC, true);
    // Speech messages are not received during a cinematic. OnCinematicEnd subscribes again, so the
    // two must stay a pair.
    FrameUnsubscribeMsg(msg.view, UI_MSG_AGENT_SPEECH);
    GmWalkClearAutorun();
    GmViewReleaseSticks();
    // Windows are hidden under a show type of their own, and OnCinematicEnd lifts exactly that
    // one.
    GmViewSetShowAll(msg.view, SHOW_TYPE_CINEMATIC, false);
    AvHideLabels();
}

void OnCinematicEnd(const GmViewMsg& msg) {
    GmCamSetMode(GM_CAM_MODE_CINEMATIC, false);
    FrameSubscribeMsg(msg.view, UI_MSG_AGENT_SPEECH);
    GmViewSetShowAll(msg.view, SHOW_TYPE_CINEMATIC, true);
    GmViewIntroduceMatch(msg.view);
    AvShowLabels();
}

constexpr GmViewReaction s_reactions[] = {
    {UI_MSG_PLAYER_CHANGED, [](const GmViewMsg& msg) { GmWalkEnable(msg.param.Value()); }},
    {UI_MSG_VIEW_AGENT_CHANGED, OnViewAgentChanged},
    {UI_MSG_AGENT_VIEW_DESTROYED, [](const GmViewMsg& msg) { GmCamForgetAgent(msg.param.Value()); }},
    {UI_MSG_AGENT_INIT_REPORTING, [](const GmViewMsg& msg) { GmCamSetMarker(msg.As<u32>()); }},
    {UI_MSG_GET_CAMERA, OnGetCamera},
    {UI_MSG_EFFECT_ADDED, OnEffectAdded},
    {UI_MSG_EFFECT_REMOVED, [](const GmViewMsg& msg) { GmCamActionEnd(msg.As<CharEffect>().effectId); }},
    {UI_MSG_CAMERA_JITTER, OnJitter},
    {UI_MSG_CAMERA_SHAKE, OnShake},
    {UI_MSG_CAMERA_JITTER_AGENT, OnJitterAgent},
    {UI_MSG_CAMERA_JITTER_POINT, OnJitterPoint},
    {UI_MSG_SCREEN_EFFECT, OnScreenEffect},
    {UI_MSG_SCREEN_FLASH, OnScreenFlash},
    {UI_MSG_PLAYER_DIED, OnDied},
    {UI_MSG_PLAYER_RESURRECTED, OnResurrected},
    {UI_MSG_CINEMATIC_START, OnCinematicStart},
    {UI_MSG_CINEMATIC_END, OnCinematicEnd},
};

}  // namespace

std::span<const GmViewReaction> GmViewGetSceneReactions() {
    return s_reactions;
}

void GmViewOpenScene() {
    const bool isObserver = MissionCliIsObserver();
    const bool isAutomatic = isObserver && PrefGetFlag(PREF_FLAG_OBSERVER_CAMERA);
    // Modes of the previous map must not carry over, so all are reset before the new ones are set.
    GmCamResetModes();
    GmCamSetMode(GM_CAM_MODE_OBSERVE, isObserver);
    GmCamSetMode(GM_CAM_MODE_OBSERVE_AUTO, isAutomatic);
    GmCamSetMode(GM_CAM_MODE_OUTPOST, GmViewIsOutpost());
    // A marker takes precedence; without one the camera follows the watched agent.
    if (const u32 markerId = AvGetViewMarker())
        GmCamSetMarker(markerId);
    else
        GmCamSetAgent(AvGetViewAgent());
    // Only after the reset above, which would otherwise undo the orbit of a player who arrives
    // dead.
    ShowOwnFate();

    // Walking starts afresh on each map, and only for a player; an observer has nobody to walk.
    GmWalkShutdown();
    if (!isObserver)
        GmWalkEnable(MissionCliGetPlayerId());
    else if (!isAutomatic)
        CharCliSendCameraFlag(false);
}

void GmViewCloseScene() {
    PlayToPlayer(FILE_SOUND_LIFE);
    PostProcBlendOut(1);  // who travels while he is dead arrives alive
    GmWalkShutdown();
    GmCamResetModes();
}

// The values are stored even while the player lies dead, and show once he has risen. A preset or
// strength of 0 ends the effect.
void GmViewSetScreenEffect(u32 preset, f32 strength) {
    g_gmView.screenEffect = preset;
    g_gmView.screenEffectStrength = strength;
    ColorPicture();
}
