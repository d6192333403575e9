#pragma once
#include <vector>

#include "Base/Partition.h"
#include "Graphics/GrInternal.h"
#include "Graphics/GrLight.h"

class CGrLightZone;

class CGrLight : public CRefObject, public PartitionItem {
public:
    CGrLight(CGrLightZone* zone, EGrLight type) : m_zone(zone), m_type(type) {}
    ~CGrLight() override;

    CGrLightZone* const m_zone;  // a reference
    const EGrLight m_type;
    bool m_enabled = false;
    Coord3f m_color, m_ambient;  // x red, y green, z blue
    Coord3f m_vector;            // direction or position, in world space
    f32 m_nearRange = 0, m_range = 0;
    u32 m_slot = 0;       // in the batch that GrDeviceRender is writing,
    u32 m_slotStamp = 0;  // when this is the batch's stamp
};

class CGrLightZone : public CRefObject {
public:
    explicit CGrLightZone(u32 flags) : m_flags(flags) {}

    const u32 m_flags;
    std::vector<CGrLight*> m_directional;  // enabled; no references
    std::vector<CGrLight*> m_omni;         // except those that stand on the map, in the partition
};

// At most seven of a kind take part in a draw: the programs have no room for more.
constexpr u32 GR_MAX_LIGHTS = 14;

// The lights that reach a box, omni lights from the nearest on. A null zone is the default one.
u32 GrLightsGather(const CGrLightZone* zone, const Coord3f& center, const Coord3f& extent,
                   CGrLight* lights[GR_MAX_LIGHTS]);

CGrLightZone* GrLightZoneFromHandle(HGrLightZone zone);  // null for a null handle
CGrLightZone* GrLightZoneGetCurrent();
