/*
 * Advances the layers of the loaded map once per frame, then lists the models that the water's
 * reflection and the screen need. MapUpdate has to run first, because it stores the camera, the
 * water's visibility and the frame count that both render passes read back from CMap.
 * MapRenderReflection fills CMap::renderModels and empties it again, while MapRender appends to
 * lists of its caller. MapRenderSnapshot runs all three with a camera of its own, then updates
 * once more with the old one.
 */
#include <algorithm>

#include "Base/Math.h"
#include "Graphics/GrDevice.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTransform.h"
#include "Graphics/PostProc.h"
#include "Map/Environment/MapWater.h"
#include "Map/Environment/ShrApi.h"
#include "Map/MapApi.h"
#include "Map/MapInternal.h"
#include "Map/MapSound.h"
#include "Map/MapVis.h"
#include "Map/Occluders.h"
#include "Map/Path/PathApi.h"
#include "Map/Terrain/TrnApi.h"
#include "Map/Zones/ZnApi.h"

// The passes of a frame. They only collect models; the game view draws them.

namespace {

constexpr f32 LISTENER_RANGE = 360;  // from the player's character towards the camera
constexpr u32 LIGHT_ZONE_WORLD = 0, LIGHT_ZONE_SKY = 2;
constexpr Coord3f UP = {0, 0, -1};

enum EReflection : u32 {  // how much of the world the water shows
    REFLECT_SKY = 0,
    REFLECT_LAND = 1,
    REFLECT_MODELS = 2,
    REFLECT_ALL = 3,  // whatever the map wants
};

void LoadLookAt(const Coord3f& eye, const Coord3f& target, const Coord3f& up) {
    GrTransformLoadIdentity(GR_TRANSFORM_VIEW);
    GrTransformLookAt(GR_TRANSFORM_VIEW, eye, target, up);
}

void SetOccluders(const CMap& map) {
    TArray<Coord3f> points;
    OccludersQuery(*map.occluders, map.camera.eye, &points);
    GrTransformSetOccluders(points.Span());
}

void UpdateVisibility(CMap& map, const Coord3f& eye, bool* isChanged) {
    const MapCellRect all = TrnGetVertexRect(*map.terrain);
    // The iterator is only a way to reach the terrain's height grid; its runs are not walked.
    const TMapIter<f32> heights = TrnMapHeightIter(*map.terrain, all);
    *isChanged = MapVisUpdate({map.params.rect, &heights.Grid(), map.visData}, eye, -EnvGetWaterDepth(*map.environment),
                              &map.isWaterVisible);
    if (!map.isUpdated) MapVisFillAll();
}

void UpdateListener(const CMap& map, const Coord3f& eye, const Coord3f& target, const Coord3f& direction) {
    const f32 distance = std::min(MathLength(target - eye), LISTENER_RANGE);
    // A camera 1000 away puts the listener 360 from the target, one 200 away puts it at the eye
    // itself. In a cinematic it stays at the eye whatever the distance.
    SndSetListener(map.isCinematic ? eye : target - direction * distance, direction);
    SndUpdate();
}

}  // namespace

// Casts up to three rays from just in front of the eye and answers true at the first model that
// one of them hits. The circle is tested first, in the plane, so that models are intersected only
// when the line of sight crosses it.
bool MapHidesTarget(const Circle2f& circle, std::span<const HGrModel> models, const Coord3f& eye,
                    const Coord3f& target) {
    constexpr f32 ASIDE[] = {0, -6, 6};  // a trunk may stand just beside the middle
    const Coord3f look = MathNormalize(target - eye), start = eye + look * MAP_NEAR_DISTANCE, way = target - start;
    // Horizontal and at right angles to the view: for a way of (0, 100, 0) it is (-1, 0, 0). It
    // moves only the far end of a ray, so the three fan out from one start.
    const Coord3f side = MathNormalize(Coord3f{-way.y, way.x, 0});
    f32 enter, leave;
    // The dot product is not positive when the target is no farther away than the near distance,
    // which leaves no line to test.
    if (MathDot(way, look) <= 0 ||
        !MathIntersectSegmentCircle2d(circle, {start.x, start.y}, {way.x, way.y}, &enter, &leave))
        return false;
    return std::ranges::any_of(ASIDE, [&](f32 aside) {
        const Coord3f line = way + side * aside, direction = MathNormalize(line);
        return std::ranges::any_of(models, [&](HGrModel model) {
            // Set anew for each model, because the call gets a pointer and may change it.
            f32 distance = MathLength(line);
            return GrModelIntersectRay(model, start, direction, 0, &distance);
        });
    });
}

void MapUpdate(f32 seconds, const Coord3f& eye, const Coord3f& target, const Coord3f& up, Coord3f* direction) {
    CMap& map = *MapGet();
    ++map.frame;
    MapSoundUpdate(*map.sound, target);
    *direction = MathNormalize(target - eye);

    EnvUpdate(*map.environment, map.water, seconds, target, *direction);
    ShrUpdate(*map.shore, seconds, MapWaterGetLevel(*map.water), eye);
    bool isGroundNew;
    UpdateVisibility(map, eye, &isGroundNew);
    if (!map.isDeviceTold) GrDeviceEndScene({});
    map.isDeviceTold = true;

    const EnvLightGroup light = EnvGetLight(*map.environment);
    const Coord3f sun = EnvGetSunDirection(*map.environment);
    TrnTexSetLightColors(light.sun, light.sunIntensity, light.ambient, light.ambientIntensity, sun);
    ShrSetLight(*map.shore, sun, light.sun, light.sunIntensity, light.ambient, light.ambientIntensity);

    TrnUpdateView(*map.terrain, eye, target, !map.isUpdated || !isGroundNew);
    PrUpdateVisible(*map.props, eye, target, EnvGetViewDistance(*map.environment));
    ZnUpdate(*map.zones, eye, target);
    UpdateListener(map, eye, target, *direction);

    // Compared exactly with the camera of the previous update, so an unmoved view leaves the
    // overlays as they are here.
    if (const CMap::Camera camera = {eye, target, up}; camera != map.camera) {
        MapOverlayInvalidateAll(*map.overlays);
        map.camera = camera;
    }
    // Set this late because UpdateVisibility and TrnUpdateView above must both still see that this
    // is the first update.
    map.isUpdated = true;
    if (MapGetPref(MAP_PREF_VIS_DEBUG)) MapVisDebugDraw();
}

void MapRenderReflection(f32 seconds, std::span<const HGrModel> extraModels) {
    CMap& map = *MapGet();
    if (!map.isWaterVisible || !EnvIsReflectionActive(*map.environment)) return;
    const u32 level = MapGetPref(MAP_PREF_REFLECTIONS);
    // The highest level turns on every flag. Below it the environment's flags decide and the level
    // limits them further: level 1 with flags for land and models adds the land but no models.
    const u32 shown = level == REFLECT_ALL ? ~0u : EnvGetWaterFlags(*map.environment);
    const f32 height = MapWaterGetLevel(*map.water);
    // Reflects a point in the water's plane: with the water at -10, an eye at z = -200 goes to 2 *
    // -10 + 200 = 180.
    const auto mirror = [height](const Coord3f& point) { return Coord3f{point.x, point.y, 2 * height - point.z}; };
    const Coord3f eye = mirror(map.camera.eye), target = mirror(map.camera.target);

    GrTransformPush(GR_TRANSFORM_VIEW);
    LoadLookAt(eye, target, UP);
    ModelPushView();
    ModelSetView(eye, MathNormalize(target - eye));

    ModelList& models = map.renderModels;
    ASSERT(!models.Count());
    if (level >= REFLECT_MODELS) {
        if (shown & WATER_SHOWS_EXTRAS) models.Append(extraModels);
        if (shown & WATER_SHOWS_MODELS) {
            PrAnimate(*map.props, true, seconds, map.frame, &models, nullptr);
            ZnGetRenderModels(*map.zones, 1, seconds, EnvGetSwaySpeed(*map.environment), map.frame, &models);
        }
    }
    if (level >= REFLECT_LAND && shown & WATER_SHOWS_LAND) TrnGetModels(*map.terrain, MAP_VIS_WATER, &models);
    SetOccluders(map);
    GrModelsSetFrustum(models.Span());

    const u32 skyStart = models.Count();
    // The sky is seen from x = y = 0, so travelling across the map doesn't shift it, while height
    // and direction are kept. An eye at (500, 300, -100) looking at (600, 300, -50) becomes (0, 0,
    // -100) looking at (100, 0, -50).
    LoadLookAt({0, 0, eye.z}, {target.x - eye.x, target.y - eye.y, target.z}, UP);
    EnvRender(*map.environment, eye, &models);
    GrModelsSetFrustum(models.Span().subspan(skyStart));

    MapWaterRenderReflection(*map.water, models.Span());
    // This pass and MapRenderSnapshot both assert on entry that the shared list is empty.
    models.Truncate(0);
    ModelPopView();
    GrTransformPop(GR_TRANSFORM_VIEW);
}

// Appends to the caller's lists without emptying them. The view of map.camera must already be
// loaded, since only the sky gets a view loaded here. Both `modelsB` and `clear` may be null, but
// `clear` needs a `clearColor` with it.
void MapRender(f32 seconds, ModelList* models, ModelList* modelsB, bool* clear, GrColor* clearColor) {
    ASSERT(models);
    ASSERT(!clear || clearColor);
    CMap& map = *MapGet();
    const Coord3f &eye = map.camera.eye, &target = map.camera.target;

    PrAnimate(*map.props, false, seconds, map.frame, models, modelsB);
    ZnGetRenderModels(*map.zones, 0, seconds, EnvGetSwaySpeed(*map.environment), map.frame, models);
    if (map.areOverlaysShown) MapOverlayUpdateAll(*map.overlays, seconds, map, models);
    TrnGetModels(*map.terrain, MAP_VIS_BLOCKS, models);
    if (map.isWaterVisible) ShrGetModels(*map.shore, models);
    MapVisDebugCollect(models);
    PathDebugCollect(*map.path, models);
    SetOccluders(map);
    GrModelsSetFrustum(models->Span());
    if (modelsB) GrModelsSetFrustum(modelsB->Span());

    GrTransformPush(GR_TRANSFORM_VIEW);
    const u32 skyStart = models->Count();
    LoadLookAt({0, 0, eye.z}, {target.x - eye.x, target.y - eye.y, target.z}, map.camera.up);
    EnvRender(*map.environment, eye, models);
    if (map.isWaterVisible) MapWaterAddToRenderList(*map.water, models);
    // Taken after the last sky and water models are appended, since the span doesn't grow with the
    // list.
    const std::span<const HGrModel> skyModels = models->Span().subspan(skyStart);
    GrModelsSetFrustum(skyModels);
    // Called for its effect on the current zone; the result is dropped. The world's zone is
    // selected again once the sky models have taken theirs.
    EnvGetLightZone(*map.environment, LIGHT_ZONE_SKY);
    GrModelsSetCurrentLightZone(skyModels);
    EnvGetLightZone(*map.environment, LIGHT_ZONE_WORLD);
    GrTransformPop(GR_TRANSFORM_VIEW);
    MapVisDebugCollectPicture(models);

    if (!clear) return;
    *clear = map.isWaterVisible;  // without water the sky and the land fill the screen
    // The alpha is forced to opaque. Without water the colour stays as the caller set it.
    if (*clear) *clearColor = EnvGetHazeColor(*map.environment) | 0xFF000000;
}

void MapRenderSnapshot(const Coord3f& eye, const Coord3f& target, const Coord3f& up, HGrTexture renderTarget) {
    CMap& map = *MapGet();
    // A copy, because MapUpdate overwrites map.camera and the last step here needs the old one.
    const CMap::Camera oldCamera = map.camera;
    ModelList& models = map.renderModels;
    ASSERT(!models.Count());
    // Makes the next update count as a first one, so that UpdateVisibility calls MapVisFillAll.
    map.isUpdated = false;
    GrTransformPush(GR_TRANSFORM_VIEW);
    LoadLookAt(eye, target, up);
    Coord3f direction;
    // No time passes, yet map.frame still goes up, here and in the update at the end.
    MapUpdate(0, eye, target, up, &direction);

    ModelSuspendImpostors(true);
    ModelSuspendMaterialWait(true);
    // Goes before MapRender, which leaves its models in the same list that this pass needs empty.
    MapRenderReflection(0, {});
    ModelSetView(eye, direction);
    const bool wereOverlaysShown = std::exchange(map.areOverlaysShown, false);
    bool isClear;
    GrColor clearColor = 0xFF000000;
    MapRender(0, &models, nullptr, &isClear, &clearColor);
    map.areOverlaysShown = wereOverlaysShown;
    ModelSuspendMaterialWait(false);
    ModelSuspendImpostors(false);

    if (renderTarget) {
        GrDeviceSetRenderTarget({}, renderTarget, true);
        // Cleared whatever isClear says; without water clearColor is still the opaque black set
        // above.
        GrDeviceClear({}, GR_CLEAR_COLOR | GR_CLEAR_DEPTH, clearColor);
        GrDeviceRender({}, models.Span(), 0);
        GrDeviceFlush({});
        GrDeviceSetRenderTarget({}, {}, true);
    } else {
        PostProcRender(&models, nullptr, isClear, clearColor);
    }
    models.Truncate(0);
    GrTransformPop(GR_TRANSFORM_VIEW);
    MapUpdate(0, oldCamera.eye, oldCamera.target, oldCamera.up, &direction);
}
