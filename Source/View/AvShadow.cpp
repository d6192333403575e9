/*
 * Gives each model a shadow as a map overlay, either a plain spot or an outline rendered anew at
 * each visible update. AvShadowUpdate fades, colours, places and draws one shadow;
 * AvShadowUpdateProximity ranks them by distance and starts a transition for those that should
 * change kind. These need further updates until they have faded out, and then
 * AvShadowCompleteTransitions swaps the textures of all of them together. The shared state lists
 * the free texture indices, and a shadow holds its index until it gives it back. AvShadowStartup
 * has to come first, since it loads the spot and fixes the sun's angle.
 */
#include "View/AvShadow.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "Base/Math.h"
#include "Graphics/GrDevice.h"
#include "Graphics/GrGeoset.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTexture.h"
#include "Graphics/GrTransform.h"
#include "Map/MapApi.h"
#include "Text/ConstFile.h"
#include "View/AvManager.h"

// An outline is the body as the sun sees it, drawn white into a texture of its own and laid on the ground, where it
// takes light away. There are only so many textures: every frame the shadows next to the player get them. Whoever gains
// or loses one fades out, changes, and fades in again.

namespace {

constexpr u32 SHADOW_KEY = HANDLE_KEY("shad");
constexpr u32 FILE_SPOT = 9087;
constexpr f32 RADIUS_MAX = 150, HEIGHT_MAX = 200;  // what is larger has a spot
constexpr u32 OVERLAY_FLAGS = MAP_OVERLAY_OTHER_COLOR | MAP_OVERLAY_OTHER_ALPHA;
// No smaller than any side in SETTINGS, so the copy into a shadow's own texture never enlarges the
// picture.
constexpr u32 TARGET_SIDE = 256;
constexpr i32 SPOT = -1;  // in place of a texture's index

struct Setting {
    u32 count;
    u32 side;
};
// With a count of 0 there are no textures and all shadows are spots.
constexpr Setting SETTINGS[AV_SHADOW_SETTINGS] = {{0, 0}, {0, 0}, {1, 128}, {9, 128}, {32, 256}};

class CAvShadow final : public CRefObject {
public:
    CAvShadow(HModel model, const Coord3f& position, bool isNear);
    ~CAvShadow() override;

    bool Update(const AvShadowUpdateParam& param);
    bool UpdateFade(f32 seconds, f32 distance);
    void SizeSpot(HModel model);
    void Fit(std::span<const HGrModel> models, const Coord3f& position);
    void Draw(const AvShadowUpdateParam& param);
    void SetTexture(i32 index);  // SPOT: none
    void GiveBack();
    void BeginTransition(bool toOutline);

    const bool m_isNear;
    HMapOverlay m_overlay;
    Coord3f m_position;
    f32 m_radius = 0, m_height = 0;
    f32 m_radiusSeen = 0, m_heightSeen = 0;  // since it was fitted last
    u32 m_framesSeen = 0;
    f32 m_alpha = 1;
    // Positive fades out, negative fades in; 4 takes a quarter of a second.
    f32 m_fadeRate = 0;  // a second
    f32 m_sortKey = 0;
    // Set with each change of texture, because a spot and an outline measure the overlay
    // differently.
    bool m_isSizeDirty = false;
    i32 m_index = SPOT;
    bool m_isInTransition = false, m_isPendingOutline = false;
    bool m_isLeaving = false;  // it fades for good, and gives its texture back then
};

struct Shadows {
    // Plain pointers that own nothing; a shadow's destructor takes it out of both arrays.
    TArray<CAvShadow*> shadows;  // those that may have an outline
    TArray<CAvShadow*> transitions;
    std::vector<HGrTexture> textures;
    TArray<u32> freeIndices;
    u32 setting = 0;
    HGrTexture spot, target;
    HGrModel copyQuad;
    f32 cosine = 0, sine = 1;  // of the sun's elevation
    ModelList models;
    bool isStarted = false;
    bool isFresh = false;  // nobody has one of the textures yet
};
Shadows& State() {
    static Shadows& shadows = *new Shadows;
    return shadows;
}

// The last element fills the gap, so the order isn't kept. A shadow that isn't in the array
// changes nothing.
void Remove(TArray<CAvShadow*>* array, CAvShadow* shadow) {
    CAvShadow** const found = std::find(array->begin(), array->end(), shadow);
    if (found == array->end()) return;
    *found = *array->Top();
    array->SetCount(array->Count() - 1);
}

CAvShadow* Get(HShadow shadow) {
    return HandleGet<CAvShadow>(shadow, SHADOW_KEY);
}

i32 TakeIndex() {  // SPOT: all textures are in use
    TArray<u32>& free = State().freeIndices;
    if (free.IsEmpty()) return SPOT;
    const u32 index = *free.Top();
    free.SetCount(free.Count() - 1);
    return static_cast<i32>(index);
}

// ---- One shadow ----

CAvShadow::CAvShadow(HModel model, const Coord3f& position, bool isNear) : m_isNear(isNear), m_position(position) {
    f32 radius, top, bottom;
    ModelGetExtents(model, 0, &radius, &top, &bottom);
    const f32 scale = ModelGetScale(model);
    // Creates the overlay, which SetTexture below needs. Large models return right after it and
    // keep the spot for good: scale 2 with radius 80 gives 160, over the limit.
    SizeSpot(model);
    if (scale * radius >= RADIUS_MAX || scale * (top - bottom) >= HEIGHT_MAX) return;
    State().shadows.Add(this);
    // Only a near one may take a free texture at once; the others wait for
    // AvShadowUpdateProximity.
    if (const i32 index = isNear ? TakeIndex() : SPOT; index != SPOT) SetTexture(index);
}

CAvShadow::~CAvShadow() {
    GiveBack();
    Remove(&State().shadows, this);
    Remove(&State().transitions, this);
    HandleCloseSafe(m_overlay);
}

// The overlay goes on showing the texture, so SetTexture has to follow unless the shadow is being
// destroyed.
void CAvShadow::GiveBack() {
    if (m_index != SPOT) State().freeIndices.Add(static_cast<u32>(std::exchange(m_index, SPOT)));
}

// Doesn't give an old index back; that has to happen before, or the index is lost to the free
// list.
void CAvShadow::SetTexture(i32 index) {
    const Shadows& state = State();
    m_index = index;
    m_isSizeDirty = true;
    MapOverlaySetLayerTexture(m_overlay, 0, index == SPOT ? state.spot : state.textures[static_cast<u32>(index)]);
}

void CAvShadow::SizeSpot(HModel model) {
    constexpr u32 FLAGS = OVERLAY_FLAGS;
    constexpr f32 PART = 0.75f;
    f32 radius, top, bottom;
    ModelGetExtents(model, 1, &radius, &top, &bottom);
    // A radius of 40 at scale 1 gives a spot of 30.
    radius = std::clamp(ModelGetScale(model) * radius * PART, 1.0f, RADIUS_MAX);
    if (m_overlay)
        MapOverlaySetRadius(m_overlay, radius);
    else
        m_overlay = MapOverlayCreateRadius(radius, {&State().spot, 1}, {&FLAGS, 1});
    m_isSizeDirty = false;
}

// It grows at once, with room to spare, and shrinks only after a while.
void CAvShadow::Fit(std::span<const HGrModel> models, const Coord3f& position) {
    constexpr f32 SPARE = 10;
    constexpr u32 PATIENCE = 500;  // frames
    Coord3f least, most;
    GrModelsGetBounds(models, &least, &most);
    // The farthest reach to any of the four sides, so that a square around the position holds the
    // whole body, up to RADIUS_MAX.
    const f32 radius =
        std::clamp(std::max({position.x - least.x, most.x - position.x, position.y - least.y, most.y - position.y}),
                   1.0f, RADIUS_MAX);
    // Z grows downwards, so the least z is the top.
    const f32 height = std::clamp(position.z - least.z, 1.0f, HEIGHT_MAX);
    // Both measurements are at least 1, so after this reset the outline is fitted anew at once.
    if (std::exchange(m_isSizeDirty, false)) m_radius = m_height = 0;
    // A first radius of 40 makes 50, and up to 50 nothing changes; 52 would make 62. After 500
    // frames in which nothing outgrew it, the largest radius and height seen in that time are
    // taken, without spare room.
    if (radius > m_radius || height > m_height) {
        if (radius > m_radius) m_radius = radius + SPARE;
        if (height > m_height) m_height = height + SPARE;
    } else {
        m_radiusSeen = std::max(m_radiusSeen, radius);
        m_heightSeen = std::max(m_heightSeen, height);
        if (++m_framesSeen < PATIENCE) return;
        m_radius = m_radiusSeen;
        m_height = m_heightSeen;
    }
    m_radiusSeen = m_heightSeen = 0;
    m_framesSeen = 0;
    // How far the shadow of the top reaches along x: at 45 degrees, as far as the body is high.
    const f32 length = m_height * State().cosine / State().sine;
    MapOverlaySetRect(m_overlay, {-m_radius, -m_radius, m_radius + length, m_radius});
}

// Needs a texture of its own: m_index is used as an index and must not be SPOT.
void CAvShadow::Draw(const AvShadowUpdateParam& param) {
    Shadows& state = State();
    const Coord3f& position = param.position;
    state.models.SetCount(0);
    ModelAnimate(param.model, param.seconds, &state.models,
                 MODEL_ANIMATE_KEEP_DETAIL | MODEL_ANIMATE_SMALL | MODEL_ANIMATE_HIDE_EFFECTS);
    // With nothing to draw, the texture keeps its last picture.
    if (state.models.IsEmpty()) return;
    Fit(state.models.Span(), position);

    constexpr f32 SUN_DISTANCE = 12500;
    constexpr GrColor WHITE = 0xFFFFFFFF;
    constexpr f32 BORDER = 0.01f;  // stays empty, since the edge of the picture goes on beyond it
    // Half the overlay's length as seen from the sun, so that picture and overlay cover the same
    // ground. With radius 50, height 80 and 45 degrees the overlay is 180 long, and 180 * 0.707 =
    // 127 is twice the 63.6 that comes out here.
    const f32 half = m_height / 2, width = m_radius * state.sine + half * state.cosine;
    const Coord3f middle = position - Coord3f{0, 0, half};
    GrDevicePushHaze({});
    // The haze is full just behind the near depth, so the body, much farther away, comes out plain
    // white.
    GrDeviceSetHaze({}, WHITE, GR_NEAR_DEPTH, 1 + GR_NEAR_DEPTH);
    GrTransformLoadIdentity(GR_TRANSFORM_PROJECTION);
    GrTransformOrtho(GR_TRANSFORM_PROJECTION, {-width, -m_radius, width, m_radius}, 2 * SUN_DISTANCE);
    GrTransformLoadIdentity(GR_TRANSFORM_VIEW);
    GrTransformLookAt(GR_TRANSFORM_VIEW, middle - Coord3f{state.cosine, 0, state.sine} * SUN_DISTANCE, middle,
                      {0, 1, 0});
    GrModelsSetFrustum(state.models.Span());
    GrDeviceSetRenderTarget({}, state.target, false);
    GrDeviceClear({}, GR_CLEAR_COLOR, 0);
    GrDeviceSetViewport({}, {BORDER, BORDER, 1 - BORDER, 1 - BORDER});
    GrDeviceRender({}, state.models.Span(), GR_RENDER_KEEP_ORDER);
    // Flushed while the haze and the target are still set for the body.
    GrDeviceFlush({});
    GrDevicePopHaze({});
    // All shadows share one target, so its picture is copied before the next shadow draws over it.
    // For textures of side 128 the copy also halves it.
    GrDeviceSetRenderTarget({}, state.textures[static_cast<u32>(m_index)], false);
    GrDeviceRender({}, {&state.copyQuad, 1}, GR_RENDER_KEEP_ORDER);
    GrDeviceFlush({});
}

// False: nothing of it can be seen.
bool CAvShadow::UpdateFade(f32 seconds, f32 distance) {
    constexpr f32 FADE_START = 1000, DARKEST = 0.75f;
    // Full up to 1000 from the camera, then falling to 0 at AvShadowGetDistance.
    f32 strength = std::clamp((AvShadowGetDistance() - distance) / (AvShadowGetDistance() - FADE_START), 0.0f, 1.0f);
    if (m_fadeRate != 0) {
        m_alpha = std::clamp(m_alpha - m_fadeRate * seconds, 0.0f, 1.0f);
        if (m_alpha == 0 || m_alpha == 1) m_fadeRate = 0;
        if (m_isLeaving && m_alpha == 0 && m_index != SPOT) {
            GiveBack();
            SetTexture(SPOT);
        }
    }
    // The weaker of distance and fade decides.
    strength = std::min(strength, m_alpha);
    // AvShadowCompleteTransitions waits for this flag, so one waiting shadow that isn't updated
    // holds up the swap for all.
    if (m_fadeRate == 0) m_isInTransition = false;

    // In the shadow only the light of the sky is left, and the stronger the sun, the more is missing there.
    const EnvLightGroup light = MapEnvGetLight(0);
    const auto getPart = [](GrColor color, u32 shift) { return static_cast<f32>(color >> shift & 255); };
    // The weights add up to 1, so a white sun gives 255 times its intensity.
    const f32 sun =
        (0.212671f * getPart(light.sun, 16) + 0.71516f * getPart(light.sun, 8) + 0.072169f * getPart(light.sun, 0)) *
        light.sunIntensity;
    // A white sun of intensity 0.6 with ambient intensity 0.1 leaves 0.5; an ambient channel of
    // 100 then makes 255 - 50 = 205 at full strength. Because of DARKEST at least 64 is taken at
    // full strength, even without sun.
    const f32 left = std::clamp(1 - sun / 255 + light.ambientIntensity, 0.0f, DARKEST);
    const auto take = [&](u32 shift) {
        return MathRoundToUnsigned(strength * (255 - left * getPart(light.ambient, shift)));
    };
    MapOverlaySetColor(m_overlay, GrColorMake(take(16), take(8), take(0)));
    return strength != 0;
}

// True exactly when Draw was called, which animates the model by param.seconds; on false the model
// hasn't been animated here.
bool CAvShadow::Update(const AvShadowUpdateParam& param) {
    // Kept even when nothing can be seen, since AvShadowUpdateProximity ranks by it.
    m_position = param.position;
    if (!UpdateFade(param.seconds, param.cameraDistance)) return false;
    MapOverlaySetPosition(m_overlay, {m_position.x, m_position.y, param.plane}, {0, 1});
    if (m_index != SPOT) {
        Draw(param);
        return true;
    }
    // After an outline the overlay still has the outline's rectangle.
    if (m_isSizeDirty) SizeSpot(param.model);
    return false;
}

void CAvShadow::BeginTransition(bool toOutline) {
    const bool m_inProximityTransition = m_isInTransition;
    ASSERT(m_inProximityTransition == false);
    constexpr f32 FADE_RATE = 4;
    // Fades out the present kind first; the new one is only noted until
    // AvShadowCompleteTransitions.
    m_alpha = 1;
    m_fadeRate = FADE_RATE;
    m_isInTransition = true;
    m_isPendingOutline = toOutline;
    State().transitions.Add(this);
}

// ---- The textures ----

void FreeTextures() {
    // Overlays go back to the spot before the textures are closed, so state.spot must still exist.
    // The indices needn't be given back one by one, because the free list is emptied as a whole.
    Shadows& state = State();
    for (CAvShadow* shadow : state.transitions) {
        shadow->m_isInTransition = false;
        shadow->m_alpha = 1;
        shadow->m_fadeRate = 0;
    }
    state.transitions.SetCount(0);
    for (CAvShadow* shadow : state.shadows)
        if (shadow->m_index != SPOT) shadow->SetTexture(SPOT);
    for (const HGrTexture texture : state.textures)
        HandleClose(texture);
    state.textures.clear();
    state.freeIndices.SetCount(0);
    HandleCloseSafe(std::exchange(state.copyQuad, {}));
    HandleCloseSafe(std::exchange(state.target, {}));
}

void CreateTextures() {
    Shadows& state = State();
    const Setting& setting = SETTINGS[state.setting];
    // The textures then stay empty, and AvShadowUpdateProximity does nothing.
    if (!setting.count || !(GrDeviceGetMetric({}, GR_METRIC_CAPS) & GR_CAPS_RENDER_TARGETS)) return;
    for (u32 index = 0; index < setting.count; ++index) {
        state.textures.push_back(GrTextureCreateRenderTarget({setting.side, setting.side}, true));
        state.freeIndices.Add(index);
    }
    state.target = GrTextureCreateRenderTarget({TARGET_SIDE, TARGET_SIDE}, true);
    GrDevicePrepareTextures({}, state.textures);
    GrDevicePrepareTextures({}, {&state.target, 1});

    constexpr u32 LOAD = GR_TEXOP_LOAD;
    const HGrMaterial material = GrMaterialCreate(1, &state.target, &LOAD, nullptr, nullptr, nullptr,
                                                  GR_MATERIAL_FLAT | GR_MATERIAL_NO_DEPTH_WRITE, GR_SORT_PLAIN);
    // The quad has to take its transform and frustum under identity matrices; the pops below
    // restore the former ones.
    for (const EGrTransform transform : {GR_TRANSFORM_PROJECTION, GR_TRANSFORM_VIEW, GR_TRANSFORM_WORLD}) {
        GrTransformPush(transform);
        GrTransformLoadIdentity(transform);
    }
    constexpr f32 SIDE = GR_NEAR_DEPTH;
    state.copyQuad = GrBuildQuadModel({-SIDE, -SIDE, SIDE, SIDE}, SIDE, GR_TEXTURE_MODE_PICTURE, material);
    GrModelSetTransform(state.copyQuad, 0);
    GrModelSetFrustum(state.copyQuad);
    for (const EGrTransform transform : {GR_TRANSFORM_PROJECTION, GR_TRANSFORM_VIEW, GR_TRANSFORM_WORLD})
        GrTransformPop(transform);
    HandleClose(material);
}

}  // namespace

// ---- Life ----

f32 AvShadowGetDistance() {
    return State().setting == AV_SHADOW_SETTINGS - 1 ? AV_SHADOW_DISTANCE_BEST : AV_SHADOW_DISTANCE;
}

void AvShadowStartup() {
    constexpr f32 LOWEST = 40 * MATH_PI / 180, HIGHEST = 85 * MATH_PI / 180;
    constexpr u32 TEXTURE_FLAGS = 0x20;
    Shadows& state = State();
    // The limits keep the sine away from 0 and the shadow's length in bounds: at 40 degrees it is
    // 1.19 times the height, at 85 degrees 0.09 times.
    const f32 elevation = std::clamp(MapEnvGetLight(1).sunElevation, LOWEST, HIGHEST);
    state.cosine = std::cos(elevation);
    state.sine = std::sin(elevation);
    state.spot = GrTextureCreateFromFile(ConstFileName(FILE_SPOT), TEXTURE_FLAGS);
    state.isStarted = true;
    CreateTextures();
}

void AvShadowShutdown() {
    Shadows& state = State();
    if (!std::exchange(state.isStarted, false)) return;
    // Before the spot is closed, because this hands the spot to the overlays.
    FreeTextures();
    HandleCloseSafe(std::exchange(state.spot, {}));
    state.models.Clear();
}

u32 AvShadowGetPref() {
    return State().setting;
}

void AvShadowSetPref(u32 value) {
    if (value >= AV_SHADOW_SETTINGS) ASSERT_SWITCH(value);
    Shadows& state = State();
    // Before the start the value is only stored, and AvShadowStartup creates the textures for it.
    if (std::exchange(state.setting, value) == value || !state.isStarted) return;
    FreeTextures();
    CreateTextures();
    state.isFresh = true;
}

// ---- Shadows ----

HShadow AvShadowCreate(HModel model, const Coord3f& position, bool isNear) {
    return HandleCreate<HShadow>(new CAvShadow(model, position, isNear), "HShadow", SHADOW_KEY);
}

bool AvShadowUpdate(HShadow shadow, const AvShadowUpdateParam& param) {
    return Get(shadow)->Update(param);
}

void AvShadowFadeOut(HShadow shadow, f32 seconds) {
    CAvShadow* const ptr = Get(shadow);
    // No longer part of a swap, it keeps the texture it has while it fades. 2 seconds give a rate
    // of 0.5; 0 or less ends the leaving and shows it in full.
    Remove(&State().transitions, ptr);
    ptr->m_isInTransition = false;
    ptr->m_isLeaving = seconds > 0;
    ptr->m_alpha = 1;
    ptr->m_fadeRate = seconds > 0 ? 1 / seconds : 0;
}

// After a change of the setting the outlines are there at once: a picture may be taken of the next frame.
static void ChangeOutline(CAvShadow* shadow, bool wantsOutline) {
    if (State().isFresh)
        shadow->SetTexture(wantsOutline ? TakeIndex() : SPOT);
    else
        shadow->BeginTransition(wantsOutline);
}

void AvShadowUpdateProximity(u32 viewAgentId) {
    Shadows& state = State();
    // One swap at a time: the next choice waits until AvShadowCompleteTransitions has emptied the
    // list.
    if (state.shadows.IsEmpty() || !state.transitions.IsEmpty() || state.textures.empty()) return;
    const CAvAgent* const viewAgent = ManagerFindAgent(viewAgentId);
    const Coord3f focus = viewAgent ? viewAgent->GetPosition() : Coord3f{};
    for (CAvShadow* shadow : state.shadows) {
        const Coord3f way = shadow->m_position - focus;
        // -1 is below any squared distance, so near ones are served first.
        shadow->m_sortKey = shadow->m_isNear ? -1 : MathDot(way, way);
    }
    std::sort(state.shadows.begin(), state.shadows.end(),
              [](const CAvShadow* a, const CAvShadow* b) { return a->m_sortKey < b->m_sortKey; });
    std::size_t left = state.textures.size();
    // Shadows that are leaving still hold their textures: of 9 with 2 held that way, 7 are shared
    // out.
    for (const CAvShadow* shadow : state.shadows)
        left -= shadow->m_isLeaving && shadow->m_index != SPOT;
    for (CAvShadow* shadow : state.shadows) {
        if (shadow->m_isLeaving) continue;
        const bool wantsOutline = left;
        left -= wantsOutline;
        // Who already has the right kind is left alone and doesn't fade.
        if (wantsOutline != (shadow->m_index != SPOT)) ChangeOutline(shadow, wantsOutline);
    }
    state.isFresh = false;
}

void AvShadowCompleteTransitions() {
    Shadows& state = State();
    constexpr f32 FADE_RATE = -4;
    if (std::ranges::any_of(state.transitions, &CAvShadow::m_isInTransition)) return;
    // All are given back before any is taken; in a single loop one shadow could find the list
    // empty while a later one still held its texture.
    for (CAvShadow* shadow : state.transitions)
        shadow->GiveBack();
    for (CAvShadow* shadow : state.transitions) {
        // A near shadow created in the meantime may have taken the last texture. TakeIndex then
        // returns SPOT, and this one stays a spot until a later choice.
        shadow->SetTexture(shadow->m_isPendingOutline ? TakeIndex() : SPOT);
        shadow->m_alpha = 0;
        // From 0 back to 1 in a quarter of a second, in the updates that follow.
        shadow->m_fadeRate = FADE_RATE;
    }
    state.transitions.SetCount(0);
}
