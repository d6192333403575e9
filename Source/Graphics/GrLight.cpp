/*
 * Files enabled lights where they can be looked up and picks those that reach a box. Place puts a
 * light in a list of its zone or, for omni lights of the default zone once there is a map, in the
 * cells of that map; TakeOut undoes this, and Move does both after a change of position or range.
 * GrLightsGather reads the same lists and cells and returns directional lights followed by the
 * nearest omni lights. Disabled lights are filed nowhere, so each change of m_enabled goes with a
 * Place or a TakeOut.
 */
#include "Graphics/GrLight.h"

#include <algorithm>
#include <utility>

#include "Graphics/GrTransform.h"
#include "Graphics/LightInternal.h"

namespace {

// Each kind gets half of the array, so that many of one can't crowd out the other.
constexpr u32 MAX_OF_A_KIND = GR_MAX_LIGHTS / 2;

struct Zones {
    CPartition map;  // the default zone's omni lights, by place
    CGrLightZone* defaultZone = new CGrLightZone(GR_LIGHT_ZONE_ALONE);
    CGrLightZone* current = defaultZone;
    Zones() {
        // The zone is referenced twice, as the default and as the current one; selecting another
        // zone gives back only the second.
        defaultZone->AddRef();
        current->AddRef();
    }
};
Zones& State() {
    // Never freed, so that lights released during exit can still find it.
    static Zones& zones = *new Zones;
    return zones;
}

HGrLightZone MakeHandle(CGrLightZone* zone) {
    return HandleCreate<HGrLightZone>(zone, "HGrLightZone", GR_KEY_LIGHT_ZONE);
}

HGrLight Create(CGrLightZone* zone, EGrLight type, GrRgb color, f32 intensity) {
    // Given back in the destructor of CGrLight.
    zone->AddRef();
    const HGrLight light = HandleCreate<HGrLight>(new CGrLight(zone, type), "HGrLight", GR_KEY_LIGHT);
    GrLightSetColor(light, color, intensity);
    GrLightEnable(light);
    return light;
}

CGrLight* FromHandle(HGrLight light) {
    CGrLight* ptr = HandleGet<CGrLight>(light, GR_KEY_LIGHT);
    ASSERT(ptr);
    return ptr;
}

Coord3f ToFloats(GrRgb color, f32 intensity) {
    return Coord3f{f32(color.red), f32(color.green), f32(color.blue)} * (intensity / 255);
}

std::vector<CGrLight*>& ListOf(CGrLight* light) {
    return light->m_type == GR_LIGHT_DIRECTIONAL ? light->m_zone->m_directional : light->m_zone->m_omni;
}

void TakeOut(CGrLight* light) {
    // A light with cells is in the map, otherwise in a list. Neither needs its old position, so
    // Move may come after the position has changed.
    if (light->cells.IsEmpty())
        std::erase(ListOf(light), light);
    else
        PartitionRemove(State().map, light);
}

// Puts an enabled light where GrLightsGather looks for it.
void Place(CGrLight* light) {
    Zones& zones = State();
    if (light->m_type == GR_LIGHT_OMNI && light->m_zone == zones.defaultZone && zones.map.created)
        PartitionUpdateCircle(zones.map, light, {light->m_vector.x, light->m_vector.y}, light->m_range);
    // Also takes the lights that got no cell in the map, so that none is lost.
    if (light->cells.IsEmpty()) ListOf(light).push_back(light);
}

void Move(CGrLight* light) {
    if (!light->m_enabled) return;
    TakeOut(light);
    Place(light);
}

// Zero inside the box. With a half extent of 2, a point 5 away along x has a gap of 3 and gives 9.
f32 SquaredDistance(const Coord3f& point, const Coord3f& center, const Coord3f& extent) {  // from a box
    const auto outside = [](f32 offset, f32 half) { return std::max(std::fabs(offset) - half, 0.0f); };
    const Coord3f offset = point - center;
    const Coord3f gap = {outside(offset.x, extent.x), outside(offset.y, extent.y), outside(offset.z, extent.z)};
    return MathDot(gap, gap);
}

}  // namespace

CGrLight::~CGrLight() {
    // Before the release, as ListOf still needs the zone.
    if (m_enabled) TakeOut(this);
    m_zone->Release();
}

u32 GrLightsGather(const CGrLightZone* zone, const Coord3f& center, const Coord3f& extent,
                   CGrLight* lights[GR_MAX_LIGHTS]) {
    const CGrLightZone* defaultZone = State().defaultZone;
    const CGrLightZone* zones[2] = {zone ? zone : defaultZone, nullptr};
    // The default zone is itself created with GR_LIGHT_ZONE_ALONE, so passing it doesn't read it
    // twice.
    if (zone && !(zone->m_flags & GR_LIGHT_ZONE_ALONE)) zones[1] = defaultZone;

    u32 count = 0;
    struct Near {
        f32 distance;
        CGrLight* light;
    } nearest[MAX_OF_A_KIND];
    u32 nearCount = 0;
    const auto consider = [&](CGrLight* light) {
        const f32 distance = SquaredDistance(light->m_vector, center, extent);
        // A light exactly at its range is out of reach, so a range of 0 lets nothing through, not
        // even at distance 0.
        if (!(distance < light->m_range * light->m_range)) return;
        u32 place = nearCount;  // sorted as they come; there are few
        while (place && nearest[place - 1].distance > distance)
            --place;
        if (place == MAX_OF_A_KIND) return;
        if (nearCount < MAX_OF_A_KIND) ++nearCount;
        // Moves the farther ones up by one; when the array is full, the farthest falls out. With
        // distances 1, 4, 9 and room for a fourth, a new 2 goes to place 1.
        std::copy_backward(nearest + place, nearest + nearCount - 1, nearest + nearCount);
        nearest[place] = {distance, light};
    };
    for (const CGrLightZone* source : zones) {
        if (!source) break;
        // Directional lights are taken as they come, those of the model's own zone before those of
        // the default one.
        for (CGrLight* light : source->m_directional)
            if (count < MAX_OF_A_KIND) lights[count++] = light;
        for (CGrLight* light : source->m_omni)
            consider(light);
        CPartition& map = State().map;
        if (source != defaultZone || !map.created) continue;
        // A light at the edge of the map also reaches what stands beyond it.
        const Rect4f& edge = map.rect;
        // Kept within the map but at least 1 wide: with edges 0 and 100, a box from 120 to 130
        // becomes 99 to 100.
        const Rect4f rect = {std::clamp(center.x - extent.x, edge.left, edge.right - 1),
                             std::clamp(center.y - extent.y, edge.bottom, edge.top - 1),
                             std::clamp(center.x + extent.x, edge.left + 1, edge.right),
                             std::clamp(center.y + extent.y, edge.bottom + 1, edge.top)};
        // A light may lie in several cells; the stamp lets each through once per query.
        ++map.queryStamp;
        for (PartitionCell* cell : PartitionQueryCells(map, PartitionGetCellRect(map, rect)))
            for (PartitionTag* tag = cell->tags.Head(); tag; tag = cell->tags.Next(tag))
                if (std::exchange(tag->item->stampA, map.queryStamp) != map.queryStamp)
                    consider(static_cast<CGrLight*>(tag->item));
    }
    for (u32 i = 0; i < nearCount; ++i)
        lights[count++] = nearest[i].light;
    return count;
}

CGrLightZone* GrLightZoneFromHandle(HGrLightZone zone) {
    return HandleGet<CGrLightZone>(zone, GR_KEY_LIGHT_ZONE);
}
CGrLightZone* GrLightZoneGetCurrent() {
    return State().current;
}

HGrLightZone GrLightZoneCreate(u32 flags) {
    return MakeHandle(new CGrLightZone(flags));
}

HGrLightZone GrLightZoneSelect(HGrLightZone zone) {
    CGrLightZone* ptr = GrLightZoneFromHandle(zone);
    ASSERT(ptr);
    // Referenced before the release, since the zone may already be the current one.
    ptr->AddRef();
    State().current->Release();
    State().current = ptr;
    return zone;
}

HGrLightZone GrLightZoneSelectDefault() {
    static const HGrLightZone s_defaultZone = MakeHandle(State().defaultZone);
    return GrLightZoneSelect(s_defaultZone);
}

HGrLight GrLightCreate(EGrLight type, GrRgb color, f32 intensity) {
    return Create(State().defaultZone, type, color, intensity);
}

HGrLight GrLightCreateInZone(HGrLightZone zone, EGrLight type, GrRgb color, f32 intensity) {
    CGrLightZone* ptr = GrLightZoneFromHandle(zone);
    return Create(ptr ? ptr : State().defaultZone, type, color, intensity);
}

void GrLightSetColor(HGrLight light, GrRgb color, f32 intensity) {
    FromHandle(light)->m_color = ToFloats(color, intensity);
}

void GrLightSetColor2(HGrLight light, GrRgb color, f32 intensity) {
    FromHandle(light)->m_ambient = ToFloats(color, intensity);
}

// The vector is only rotated, so the translation of the world matrix has no effect. No Move is
// needed, as the list of a directional light doesn't depend on its vector.
void GrLightSetDirection(HGrLight light, const Coord3f& direction, bool worldTransform) {
    FromHandle(light)->m_vector = MathNormalize(
        worldTransform ? GrMatrixRotateVector(*GrTransformGetCurrent(GR_TRANSFORM_WORLD), direction) : direction);
}

void GrLightSetPosition(HGrLight light, const Coord3f& position, bool worldTransform) {
    CGrLight* ptr = FromHandle(light);
    ASSERT(ptr->m_type != GR_LIGHT_DIRECTIONAL);
    ptr->m_vector =
        worldTransform ? GrMatrixTransformPoint(*GrTransformGetCurrent(GR_TRANSFORM_WORLD), position) : position;
    Move(ptr);
}

void GrLightSetRange(HGrLight light, f32 nearRange, f32 farRange) {
    CGrLight* ptr = FromHandle(light);
    ASSERT(ptr->m_type != GR_LIGHT_DIRECTIONAL);
    ptr->m_nearRange = nearRange;
    ptr->m_range = farRange;
    // The range decides which cells of the map the light covers.
    Move(ptr);
}

void GrLightEnable(HGrLight light) {
    CGrLight* ptr = FromHandle(light);
    // Without this test a second call would file the light twice.
    if (!std::exchange(ptr->m_enabled, true)) Place(ptr);
}

void GrLightDisable(HGrLight light) {
    CGrLight* ptr = FromHandle(light);
    if (std::exchange(ptr->m_enabled, false)) TakeOut(ptr);
}

void GrLightSetMapRect(HGrDevice, const Rect4f& rect, u32 cellTiles) {
    Zones& zones = State();
    // A copy, since m_omni is cleared and then refilled by Place.
    std::vector<CGrLight*> lights = zones.defaultZone->m_omni;
    for (u32 i = 0; i < zones.map.dims.x * zones.map.dims.y; ++i)
        while (PartitionTag* tag = zones.map.cells[i].tags.Head()) {
            lights.push_back(static_cast<CGrLight*>(tag->item));
            PartitionRemove(zones.map, tag->item);
        }
    PartitionCreate(zones.map, rect, cellTiles);
    zones.defaultZone->m_omni.clear();
    for (CGrLight* light : lights)
        Place(light);
}
