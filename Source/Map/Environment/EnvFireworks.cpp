/*
 * Simulates fireworks with emitters that create particles, and particles kept in one array per
 * texture. On each update, Spawn starts emitters when their pauses run out, Age moves particles
 * and drops the old ones, the emitters fly on and burst, and Draw writes the arrays into the
 * dynamic geometry of a single model. All bursts share one directional light, which belongs to at
 * most one particle at a time; m_isLit tells whether it is taken. The functions at the end let the
 * environment use the class through a pointer.
 */
#include <algorithm>
#include <cmath>

#include "Base/Time.h"
#include "Graphics/GrGeoset.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTexture.h"
#include "Graphics/GrTransform.h"
#include "Map/Environment/EnvInternal.h"
#include "Sound/SndMain.h"

// Shells rise into the sky with a trail of smoke and burst into rings and spheres of sparks; between them it flashes
// in the distance. The brightest spark lights the land.

namespace {

// The bursts fill this by position, so the order of the members matters. The last two have
// defaults and are left out there.
struct Particle {
    Coord3f position, velocity;
    f32 lifetime;  // seconds
    f32 startSize, endSize;
    GrColor color;
    f32 fadeIn, hold;  // parts of the lifetime; then it fades out
    f32 age = 0;
    bool isFlash = false;  // gives light
};

enum EArray : u32 { ARRAY_SPARKS = 0, ARRAY_SPHERES = 1, ARRAY_SMOKE = 2, ARRAYS = 4 };  // one for each texture
constexpr u32 TEX_OPS[ARRAYS] = {GR_TEXOP_ADD_ALPHA, GR_TEXOP_ADD_ALPHA, GR_TEXOP_BLEND, GR_TEXOP_ADD_ALPHA};

enum EEmitter : u32 { EMITTER_FLASH, EMITTER_RING, EMITTER_SPHERE, EMITTERS };
// A shell's flight from start to target; smokeTime counts from its last puff. A flash uses only
// the target and ends with its first update.
struct Emitter {
    EEmitter kind;
    Coord3f start, target;
    f32 time = 0, smokeTime = 0;
};
constexpr u32 MAX_EMITTERS = 19;
// Spawn multiplies a value from the range by another random factor, so a pause can be shorter than
// the lower bound.
constexpr GrRange PAUSES[EMITTERS] = {{1, 5}, {0.25f, 3}, {0.5f, 3}};  // seconds

constexpr GrColor WHITE = 0xFFFFFFFF;
constexpr u32 COLORS = 6;
constexpr GrColor PALETTES[2][COLORS] = {
    {GrColorMake(16, 247, 255), GrColorMake(0, 150, 233), GrColorMake(0, 211, 255), GrColorMake(238, 69, 0),
     GrColorMake(200, 41, 0), GrColorMake(247, 158, 0)},
    {GrColorMake(33, 135, 90), GrColorMake(7, 255, 230), GrColorMake(76, 200, 63), GrColorMake(41, 137, 6),
     GrColorMake(44, 185, 131), GrColorMake(163, 105, 144)}};
constexpr f32 FLIGHT_TIME = 1, FLASH_TIME = 0.6f, SPARK_TIME = 2, SMOKE_TIME = 2;
constexpr f32 SMOKE_PAUSE = 1.0f / 40;
constexpr f32 FLASH_SIZE = 5000, FLASH_START_SIZE = 250;
constexpr f32 LIGHT_INTENSITY = 2;

// Points lie on half a cylinder around the origin, at a horizontal distance of 14036. The angles
// of 11.25 to 72 degrees put them between about 2738 and 13349 high; up is negative z.
Coord3f GetRandomSkyPoint() {
    constexpr f32 DISTANCE = 14036;
    const f32 azimuth = RandFloatRange(-MATH_PI, 0);
    const f32 height = std::sin(RandFloatRange(MATH_PI / 16, 2 * MATH_PI / 5));
    return Coord3f{std::cos(azimuth), std::sin(azimuth), -height} * DISTANCE;
}

Coord3f GetRandomDirection() {
    const Coord3f point = {RandFloatRange(-1, 1), RandFloatRange(-1, 1), RandFloatRange(-1, 1)};
    // A vector shorter than 0.1 is replaced by straight up, as normalizing one near zero would
    // give no usable direction.
    return MathDot(point, point) < 0.01f ? Coord3f{0, 0, -1} : MathNormalize(point);
}

f32 GetFade(const Particle& particle, f32 part) {
    if (part < particle.fadeIn) return part / particle.fadeIn;
    const f32 end = particle.fadeIn + particle.hold;
    return part >= end && end < 1 ? 1 - (part - end) / (1 - end) : 1;
}

}  // namespace

// Owns its handles and closes them in the destructor, so it can't be copied.
class CEnvFireworks {
public:
    CEnvFireworks(const char16_t* const (&textures)[4], const char16_t* sound, u32 palette);
    ~CEnvFireworks();
    CEnvFireworks(const CEnvFireworks&) = delete;
    CEnvFireworks& operator=(const CEnvFireworks&) = delete;

    void Update(f32 seconds, const Coord3f& forward);
    HGrModel Model() const { return m_model; }

private:
    void Spawn(f32 seconds);
    void Age(f32 seconds);
    bool UpdateEmitter(Emitter& emitter, f32 seconds);  // false: it is done
    void BurstRing(const Coord3f& position);
    void BurstSphere(const Coord3f& position);
    void AddFlash(u32 array, Particle particle);
    void Draw(u32 array, const Coord3f& forward);

    const GrColor (&m_palette)[COLORS];
    TArray<Particle> m_particles[ARRAYS];
    // The model's geosets are these same objects, so what Draw writes here is what the model
    // shows.
    HGrDynaset m_sets[ARRAYS];
    HGrModel m_model;
    HGrLight m_light;
    // Set by AddFlash and cleared by Age when the particle with isFlash dies; no other code may
    // remove that particle.
    bool m_isLit = false;  // one particle gives light
    TArray<Emitter> m_emitters;
    // Starting at zero, each kind sends out its first emitter on the first update.
    f32 m_pauses[EMITTERS] = {};
    HSound m_sound;
};

CEnvFireworks::CEnvFireworks(const char16_t* const (&textures)[4], const char16_t* sound, u32 palette)
    : m_palette(PALETTES[palette ? 1 : 0]), m_light(GrLightCreate(GR_LIGHT_DIRECTIONAL, {}, 0)) {
    GrLightSetDirection(m_light, {0, 0, 1}, false);
    HGrGeoset geometry[ARRAYS];
    HGrMaterial materials[ARRAYS];
    for (u32 i = 0; i < ARRAYS; ++i) {
        geometry[i] = m_sets[i] = GrDynasetCreate(ENV_FVF);
        const HGrTexture texture = GrTextureCreateFromFile(textures[i], 0);
        constexpr u32 TEX_FLAGS = GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_LIT_COLOR | GR_TEXFLAG_LIT_ALPHA |
                                  GR_TEXFLAG_CLAMP_U | GR_TEXFLAG_CLAMP_V;
        constexpr u32 FLAGS = GR_MATERIAL_NO_DEPTH_WRITE | GR_MATERIAL_DISABLE_CULLING | GR_MATERIAL_NO_HAZE;
        const u32 sortOrder = TEX_OPS[i] == GR_TEXOP_BLEND ? 9 : 10;  // smoke behind the sparks
        materials[i] = GrMaterialCreate(1, &texture, &TEX_OPS[i], &TEX_FLAGS, nullptr, nullptr, FLAGS, sortOrder);
        HandleCloseSafe(texture);
    }
    m_model = GrModelCreate(ARRAYS, geometry, materials);
    // Particle positions are used unchanged, so the model gets an identity transform, whatever the
    // current world transform is.
    GrTransformPush(GR_TRANSFORM_WORLD);
    GrTransformLoadIdentity(GR_TRANSFORM_WORLD);
    GrModelSetTransform(m_model, 0);
    GrTransformPop(GR_TRANSFORM_WORLD);
    // The sets aren't closed along with the materials, because Draw goes on writing to them.
    for (const HGrMaterial material : materials)
        HandleClose(material);
    // Without a sound name m_sound stays null, which the destructor allows for.
    if (sound && *sound) m_sound = SndPlay(sound, SND_TYPE_EFFECT);
}

CEnvFireworks::~CEnvFireworks() {
    HandleClose(m_model);
    for (const HGrDynaset set : m_sets)
        HandleClose(set);
    HandleClose(m_light);
    HandleCloseSafe(m_sound);
}

// ---- Particles ----

void CEnvFireworks::AddFlash(u32 array, Particle particle) {
    // The exchange returns the old state, so the particle gets the light only if it was free.
    // Otherwise it is added all the same but gives no light.
    particle.isFlash = !std::exchange(m_isLit, true);
    m_particles[array].Add(particle);
}

void CEnvFireworks::Age(f32 seconds) {
    for (TArray<Particle>& particles : m_particles)
        for (u32 i = particles.Count(); i--;) {
            Particle& particle = particles[i];
            particle.age += seconds;
            particle.position += particle.velocity * seconds;
            if (particle.age <= particle.lifetime) continue;
            // Darkens the light before giving it up, or it would keep its last colour until the
            // next flash.
            if (particle.isFlash) {
                GrLightSetColor(m_light, {}, 0);
                m_isLit = false;
            }
            particle = *particles.Top();
            particles.Truncate(particles.Count() - 1);
        }
}

void CEnvFireworks::Draw(u32 array, const Coord3f& forward) {
    const TArray<Particle>& particles = m_particles[array];
    // Turns the horizontal part of the view direction by 90 degrees, so the quads stay level.
    // Right and up are half a unit long for a forward of length 1, which makes size the full edge
    // of a quad.
    const Coord2f side = MathNormalize(Coord2f{forward.y, -forward.x});
    const Coord3f right = Coord3f{side.x, side.y, 0} * 0.5f, up = MathCross(forward, right);
    const Coord3f corners[] = {up - right, up + right, right - up, -right - up};
    constexpr Coord2f TEXTURE[] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};
    constexpr u16 INDICES[] = {0, 1, 3, 3, 1, 2};

    // Four vertices and six indices for each particle. Indices of 16 bits reach 16384 particles in
    // one array.
    EnvVertex* vertex = static_cast<EnvVertex*>(GrDynasetLockVertices(m_sets[array], particles.Count() * 4));
    u16* index = GrDynasetLockIndices(m_sets[array], particles.Count() * 6);
    Coord3f minimum, maximum;
    u32 first = 0;
    for (const Particle& particle : particles) {
        const f32 part = std::clamp(particle.age / particle.lifetime, 0.0f, 1.0f);
        const f32 size = std::lerp(particle.startSize, particle.endSize, part), fade = GetFade(particle, part);
        // Smoke has alpha 48; at a fade of 0.5 it becomes 48 * 127 / 255 = 23.
        const u32 alpha = (particle.color >> 24) * static_cast<u32>(fade * 255) / 255;
        for (u32 i = 0; i < 4; ++i)
            *vertex++ = {particle.position + corners[i] * size, (particle.color & 0xFFFFFF) | alpha << 24, TEXTURE[i]};
        for (const u16 corner : INDICES)
            *index++ = static_cast<u16>(first + corner);
        first += 4;
        // Corners lie about 0.71 * size from the centre, so widening by the full size keeps the
        // quad inside the bounds.
        const auto widen = [size](f32 center, f32* low, f32* high) {
            *low = std::min(*low, center - size);
            *high = std::max(*high, center + size);
        };
        widen(particle.position.x, &minimum.x, &maximum.x);
        widen(particle.position.y, &minimum.y, &maximum.y);
        widen(particle.position.z, &minimum.z, &maximum.z);
        if (!particle.isFlash) continue;
        // The light shines from the particle towards the origin and fades along with it, up to
        // LIGHT_INTENSITY.
        GrLightSetDirection(m_light, MathNormalize(-particle.position), false);
        GrLightSetColor(m_light,
                        {static_cast<u8>(particle.color >> 16), static_cast<u8>(particle.color >> 8),
                         static_cast<u8>(particle.color)},
                        LIGHT_INTENSITY * fade);
    }
    GrDynasetUnlockIndices(m_sets[array]);
    GrDynasetUnlockVertices(m_sets[array], minimum, maximum);
}

// ---- Emitters ----

void CEnvFireworks::BurstRing(const Coord3f& position) {
    constexpr u32 SPARKS = 59;
    // One random number drives both speed and flash, so faster rings flash larger: 0.5 gives a
    // speed of 1850 and a final flash size of 5750. This white flash bypasses AddFlash and gives
    // no light.
    const f32 strength = RandFloat(), speed = std::lerp(1200.0f, 2500.0f, strength);
    const Coord3f axis = GetRandomDirection();
    m_particles[ARRAY_SPARKS].Add({position,
                                   {},
                                   FLASH_TIME,
                                   FLASH_START_SIZE,
                                   FLASH_SIZE * std::lerp(0.8f, 1.5f, strength),
                                   WHITE,
                                   RandFloatRange(0.05f, 0.15f),
                                   RandFloatRange(0, 0.6f)});
    const GrColor color = m_palette[static_cast<u32>(RandFloat() * COLORS)];
    for (u32 i = 0; i < SPARKS; ++i) {
        constexpr f32 TOO_NEAR = 0.95f;  // to the axis, for a direction across
        Coord3f direction = GetRandomDirection();
        if (MathDot(direction, axis) >= TOO_NEAR) direction = GetRandomDirection();
        // Removes the part along the axis, which leaves a direction in the plane of the ring. For
        // axis (0, 0, 1), the direction (0.6, 0, 0.8) becomes (1, 0, 0). Equal speeds then keep
        // the sparks on a circle.
        const Coord3f across = MathNormalize(direction - axis * MathDot(direction, axis));
        m_particles[ARRAY_SPARKS].Add({position, across * speed, SPARK_TIME, 100, 500, color, 0.1f, 0.3f});
    }
    // Has no size and so can't be seen; it only carries the light, in the colour of the sparks and
    // for as long as they live.
    AddFlash(ARRAY_SPARKS, {position, {}, SPARK_TIME, 0, 0, color, 0.1f, 0.3f});
}

void CEnvFireworks::BurstSphere(const Coord3f& position) {
    constexpr u32 SPARKS = 99;
    constexpr f32 SPEED = 2000;
    const GrColor color = m_palette[static_cast<u32>(RandFloat() * COLORS)];
    // Equal speeds in random directions form a hollow sphere, which reaches a radius of 2000 * 2 =
    // 4000 when the sparks die.
    for (u32 i = 0; i < SPARKS; ++i)
        m_particles[ARRAY_SPHERES].Add(
            {position, GetRandomDirection() * SPEED, SPARK_TIME, 100, 1000, color, 0.1f, 0.3f});
    AddFlash(ARRAY_SPHERES, {position, {}, SPARK_TIME, 0, 0, color, 0.1f, 0.3f});
}

bool CEnvFireworks::UpdateEmitter(Emitter& emitter, f32 seconds) {
    if (emitter.kind == EMITTER_FLASH) {
        AddFlash(ARRAY_SPARKS, {emitter.target, {}, FLASH_TIME, FLASH_START_SIZE, FLASH_SIZE, WHITE, 0.1f, 0});
        return false;
    }
    emitter.time += seconds;
    // Held at 1, so that a shell bursts exactly at its target even if the last step overshoots the
    // flight time.
    const f32 part = std::min(emitter.time / FLIGHT_TIME, 1.0f);
    const Coord3f position = emitter.start + (emitter.target - emitter.start) * part;
    emitter.smokeTime += seconds;
    // At most one puff per update, and the count restarts at zero. With steps of 1/60 second there
    // is a puff on every second update.
    if (emitter.smokeTime > SMOKE_PAUSE) {
        emitter.smokeTime = 0;
        m_particles[ARRAY_SMOKE].Add({position, {}, SMOKE_TIME, 100, 2000, 0x30FFFFFF, 0.1f, 0.4f});
    }
    if (emitter.time <= FLIGHT_TIME) return true;
    if (emitter.kind == EMITTER_RING)
        BurstRing(position);
    else
        BurstSphere(position);
    return false;
}

void CEnvFireworks::Spawn(f32 seconds) {
    for (u32 kind = 0; kind < EMITTERS; ++kind) {
        m_pauses[kind] -= seconds;
        if (m_pauses[kind] > 0) continue;
        // The pause starts anew even if there is no room for the emitter, which is then dropped
        // rather than delayed.
        m_pauses[kind] = RandFloat() * RandFloatRange(PAUSES[kind].min, PAUSES[kind].max);
        const Coord3f target = GetRandomSkyPoint();
        // The start lies straight below the target at height 0, so shells rise vertically.
        if (m_emitters.Count() < MAX_EMITTERS)
            m_emitters.Add({static_cast<EEmitter>(kind), {target.x, target.y, 0}, target});
    }
}

void CEnvFireworks::Update(f32 seconds, const Coord3f& forward) {
    Spawn(seconds);
    // Ageing comes before the emitters, so new particles are first drawn at age 0, where they were
    // created.
    Age(seconds);
    u32 left = 0;
    for (Emitter& emitter : m_emitters)
        if (UpdateEmitter(emitter, seconds)) m_emitters[left++] = emitter;
    m_emitters.Truncate(left);
    // Empty arrays are drawn too, which clears the geometry of particles that have just died.
    for (u32 array = 0; array < ARRAYS; ++array)
        Draw(array, forward);
}

// ---- For the environment ----

CEnvFireworks* EnvFireworksCreate(const char16_t* const (&textures)[4], const char16_t* sound, u32 palette) {
    // The caller owns the result and has to give it back to EnvFireworksDestroy.
    return new CEnvFireworks(textures, sound, palette);
}

void EnvFireworksDestroy(CEnvFireworks* fireworks) {
    delete fireworks;
}

void EnvFireworksUpdate(CEnvFireworks& fireworks, f32 seconds, const Coord3f& forward) {
    fireworks.Update(seconds, forward);
}

void EnvFireworksRender(const CEnvFireworks& fireworks, ModelList* models) {
    // Adds the geometry as the last update left it; the handle remains the property of the
    // fireworks.
    models->Add(fireworks.Model());
}
