#pragma once
#include <map>
#include <memory>
#include <string>

#include "Base/Math.h"
#include "Graphics/GrLight.h"
#include "Map/Environment/EnvApi.h"

// What an environment is made of. Its default and its regions have settings of one kind, in groups; a region brings
// some of the groups, and takes the others from the default.

constexpr f32 ENV_FAR_DISTANCE = 33941;  // as far as anything is seen: the radius of the sky and of the water
constexpr f32 ENV_CLOUD_RADIUS = 28072;

// ---- Settings ----
enum EEnvGroup : u32 {
    ENV_GROUP_CLOUDS = 0x1,
    ENV_GROUP_POST_PROCESS = 0x2,
    ENV_GROUP_HAZE = 0x4,
    ENV_GROUP_LIGHT = 0x8,
    ENV_GROUP_EXTRA = 0x20,
    ENV_GROUP_SKY = 0x40,
    ENV_GROUP_WATER = 0x80,
    ENV_GROUP_WIND = 0x100,
    ENV_GROUPS_ALL = 0xFFFFFFFF,
};

struct EnvColor {  // 0 to 255
    f32 red = 255, green = 255, blue = 255, alpha = 255;
    void Round();
    GrRgb ToRgb() const;
    GrColor ToColor() const;
    bool operator==(const EnvColor&) const = default;
};

// The groups that blend where regions meet. They hold nothing but floats, so that all of them are mixed in one go.
struct EnvBlend {
    struct PostProcess {
        f32 bloom = 0;
        f32 saturation = 1;
        f32 tintAmount = 0;
        EnvColor tint;
    } postProcess;
    struct Haze {
        EnvColor color = {96, 128, 128};
        f32 start = 5000, end = 15000;
        f32 rangeA = -1000, rangeB = -1000;  // heights between which it thins out; equal ones: everywhere alike
    } haze;
    struct Light {
        EnvColor ambient = {200, 200, 255};
        f32 ambientIntensity = 0.7f;
        EnvColor sun = {255, 255, 128};
        f32 sunIntensity = 0.8f;
    } light;
    struct Sky {
        f32 upperScale = 1;  // of the second dome
        f32 hazeOffset = 0, hazeFalloff = 0;
        f32 scroll1 = 0, scroll2 = 0;
        f32 sunSize = 0;
    } sky;
    struct Water {
        f32 amplitude = 1;
        f32 noiseScale = 1;
        f32 perturbation = 1, perturbationSpeed = 1;
        f32 patternScale = 1, patternSpeed = 1;
        f32 fresnel = 0.5f;
        f32 specular = 0, specularSize = 0.5f;
        EnvColor absorption = {0xB0, 0xD0, 0x80, 0xC0};
        EnvColor pattern = {0x80, 0x80, 0x80, 0x60};
    } water;
    struct Wind {
        f32 heading = 0, elevation = 0;  // radians
        f32 gusts = 0;                   // 0 to 1
        f32 strength = 0;
    } wind;
};
constexpr std::size_t ENV_BLEND_FLOATS = sizeof(EnvBlend) / sizeof(f32);

// Names are null for none, and lie in the environment that the settings belong to.
struct EnvSettings {
    EnvBlend blend;
    f32 sunElevation = MATH_PI / 4;  // only that of the default counts
    struct Clouds {
        f32 opacity = 1;
        f32 thickness = 0;  // part of the altitude
        f32 altitude = 1600;
        f32 tiling = 4;
        f32 speed = 0.5f;
        const char16_t* texture = nullptr;
    } clouds;
    const char16_t* extraTexture = nullptr;  // kept for the sake of the format; nothing shows it
    const char16_t* skyLayers[3] = {};
    const char16_t* sunTexture = nullptr;
    struct Water {
        u32 kind = 1;     // 0 to 3
        u32 content = 7;  // of the reflection
        f32 offset = 0;   // height of the plane
        const char16_t* pattern = nullptr;
        const char16_t* perturbation = nullptr;
    } water;
};

// A circle or a polygon with a soft edge.
struct EnvRegion : PartitionItem {
    Coord2f center;
    f32 innerSq = 0, outerSq = 0;  // of a polygon, the first one is the width of its edge
    std::vector<Coord2f> polygon;
    u32 groups = 0;  // EEnvGroup: those that it brings
    i32 index = -1;  // -1: the default
    bool isOff = false;
    EnvSettings settings;
};
bool EnvRegionGetWeight(Coord2f point, const EnvRegion& region, f32* weight);  // false: outside

struct EnvTag {
    u32 id;
    i32 region;  // -1: the default
};

// ---- Whose sky and clouds are shown ----
// The default and the regions around the camera add their weights; the two heaviest are drawn.
constexpr i32 ENV_NONE = -2;
struct EnvWeight {
    i32 region;
    f32 weight;
};
class CEnvSelection {
public:
    static constexpr u32 MAX_LAYERS = 2;

    void Reset() { m_weights.Truncate(0); }
    void Add(i32 region, f32 weight);
    void Normalize(f32 total);
    bool Choose();  // true when others are drawn than before
    void Invalidate() { m_chosen[0] = ENV_NONE; }
    std::span<const EnvWeight> Get() const { return m_weights.Span(); }

private:
    TArray<EnvWeight> m_weights;
    i32 m_chosen[MAX_LAYERS] = {ENV_NONE, ENV_NONE};
};

// ---- Lights ----
class CEnvLight {
public:
    CEnvLight(const Rect4f& mapRect, const EnvSettings& settings);
    ~CEnvLight();
    CEnvLight(const CEnvLight&) = delete;
    CEnvLight& operator=(const CEnvLight&) = delete;

    void Update(const Coord3f& forward, const EnvSettings& previous, const EnvSettings& settings);
    HGrLightZone SelectZone(u32 zone) const;
    const Coord3f& Direction() const { return m_direction; }

private:
    void SetDirection(f32 elevation);

    HGrLightZone m_cameraZone, m_aloneZone;
    HGrLight m_camera;    // above and behind the viewer, in a zone of its own
    HGrLight m_suns[2];   // in the default zone, and in one that nothing else lights
    Coord3f m_direction;  // that the sunlight goes
};

// ---- Drawing ----
// Geometry of sky and clouds: rings of vertices, the first and the last of each at the same place.
struct EnvVertex {
    Coord3f position;
    GrColor color;
    Coord2f texture;
};
constexpr u32 ENV_FVF = GR_FVF_POSITION | GR_FVF_DIFFUSE | GR_FVF_TEXCOORDS(1);
void EnvAddTriangle(std::vector<u16>* indices, u32 a, u32 b, u32 c);
void EnvAddQuad(std::vector<u16>* indices, u32 first,
                u32 ringVertices);  // to the next vertex and ring; seen from above
HGrGeoset EnvCreateGeoset(std::span<const EnvVertex> vertices, std::span<const u16> indices);

// ---- Clouds ----
class CEnvClouds {
public:
    explicit CEnvClouds(const CEnvironment& environment) : m_environment(environment) {}
    ~CEnvClouds();
    CEnvClouds(const CEnvClouds&) = delete;
    CEnvClouds& operator=(const CEnvClouds&) = delete;

    void BuildShadows(const CTerrain& terrain);
    void Update(f32 seconds, const Coord3f& wind);
    void Render(const Coord3f& camera, ModelList* models);

    CEnvSelection m_selection;

private:
    static constexpr u32 MAX_SHADOWS = 5;
    void AddShadow(const EnvSettings::Clouds& clouds, const CTerrain& terrain);
    HGrTexture FindShadow(f32 altitude) const;  // null: none
    void BuildModels();

    const CEnvironment& m_environment;
    struct Shadow {
        f32 altitude;
        HGrTexture texture;
    };
    std::vector<Shadow> m_shadows;  // where the land stands above the clouds
    struct Layer {
        HGrModel model;
        bool hasShadow = false;
    };
    Layer m_layers[CEnvSelection::MAX_LAYERS];
    HGrGeoset m_dome;
    Coord2f m_scroll;
};

// ---- Sky ----
class CEnvSky {
public:
    explicit CEnvSky(const CEnvironment& environment) : m_environment(environment) {}
    ~CEnvSky();
    CEnvSky(const CEnvSky&) = delete;
    CEnvSky& operator=(const CEnvSky&) = delete;

    void AddTexture(const char16_t* name);  // loads it before it is needed; null does nothing
    void Update(f32 seconds, const EnvSettings& previous, const EnvSettings& settings);
    void Render(const EnvBlend::Sky& sky, ModelList* models);

    CEnvSelection m_selection;

private:
    void Create();
    void SelectLayers();
    void BuildSun(const EnvSettings& settings);
    HGrTexture GetLayer(const char16_t* name) const;

    const CEnvironment& m_environment;
    bool m_isCreated = false;
    bool m_usesPrograms = false;
    bool m_hasUpperLayer = true;
    HGrModel m_lower, m_upper, m_sun;
    HGrTexture m_placeholder;
    std::map<std::u16string, HGrTexture, std::less<>> m_textures;
    f32 m_scroll1 = 0, m_scroll2 = MATH_PI / 2;  // radians
};

// ---- Water ----
struct EnvWaterFrame {
    f32 seconds;
    Coord3f camera;
    Coord3f sunDirection;
    EnvColor sun;  // with its intensity
    EnvBlend::Water look;
    f32 offset;
    Coord2f wind;  // a unit direction
};
bool MapWaterUpdate(CMapWater& water, const EnvWaterFrame& frame);  // whether it reflects

// ---- Fireworks ----
class CEnvFireworks;
CEnvFireworks* EnvFireworksCreate(const char16_t* const (&textures)[4], const char16_t* sound, u32 palette);
void EnvFireworksDestroy(CEnvFireworks* fireworks);
void EnvFireworksUpdate(CEnvFireworks& fireworks, f32 seconds, const Coord3f& forward);
void EnvFireworksRender(const CEnvFireworks& fireworks, ModelList* models);

// ---- The environment ----
struct CEnvironment {
    explicit CEnvironment(MapNames files) : names(std::move(files)) {}
    const EnvSettings& Settings(i32 region) const {
        return region < 0 ? base.settings : regions[static_cast<std::size_t>(region)]->settings;
    }

    const MapNames names;
    EnvRegion base;                                   // the default
    std::vector<std::unique_ptr<EnvRegion>> regions;  // they never move
    std::vector<EnvTag> tags;
    CPartition partition;

    Rect4f rect;
    EnvSettings previous;  // as the last frame showed them
    f32 previousHazeScale = 1;
    bool isShown = false;  // there was a frame
    bool isReflectionActive = false;
    f32 windClock = 0;
    Coord3f windDirection = {1, 0, 0};

    CEnvClouds clouds{*this};
    CEnvSky sky{*this};
    std::unique_ptr<CEnvLight> light;
    CEnvFireworks* fireworks = nullptr;
    EnvSettings savedSettings;  // of the default, while there are fireworks
    std::u16string nightSky;    // that they show
};

// Reads the stored form. Null: damaged.
std::unique_ptr<CEnvironment> EnvImport(std::span<const u8> data, const MapNames& names);
