/*
 * Simulates clouds of particles and writes them out as triangles or quads. The emitters and the
 * moving particles live in the cloud, and its world matrix is applied only when vertices are
 * written. A step first advances the particles that are already there, then lets the enabled
 * emitters give birth, and each newborn is advanced by the part of the step that follows its
 * birth. The colour and scale tables share one rate, so a single index made from a particle's age
 * serves both. Emitters, their transforms and their models have to be set before the step that
 * uses them; stopping drops the emitters, while the particles live on.
 */
#include "Graphics/GrCloud.h"

#include <vector>

#include "Graphics/EffectInternal.h"
#include "Graphics/GeosetInternal.h"
#include "Graphics/GrFvf.h"
#include "Graphics/GrPerf.h"
#include "Graphics/GrTransform.h"
#include "Graphics/ModelInternal.h"

namespace {

// A particle takes up to four vertices, as a quad. Clouds of triangles keep to the same limit, so
// a cloud may turn to quads later and still fit.
constexpr u32 MAX_PARTICLES = EFFECT_MAX_VERTICES / 4;
constexpr u32 MAX_RESERVED = 128;  // particles of one emitter that there is room for from the start
constexpr u32 RAMP_CAP = 256;
// Flat quads have one of this many fixed angles. It must be divisible by 4, because the corners of
// a quad are found a quarter turn apart in one table.
constexpr u32 TURNS = 16;

using CloudVertex = EffectVertex;

// Four numbers at once. What belongs to no axis travels in the fourth place, so that a particle is three of them.
using F32x4 [[gnu::vector_size(16)]] = f32;
struct CloudParticle {
    F32x4 position;      // and its age
    F32x4 velocity;      // and its lifetime
    F32x4 acceleration;  // and its turn, one of TURNS

    f32 GetAge() const { return position[3]; }
    f32 GetLifetime() const { return velocity[3]; }
    u32 GetTurn() const { return static_cast<u32>(acceleration[3]); }
};

// The fourth place is dropped, so age, lifetime or turn has to be put back when the result goes
// into a particle again.
Coord3f ToCoord(const F32x4& v) {
    return {v[0], v[1], v[2]};
}
F32x4 FromCoord(const Coord3f& v, f32 fourth) {
    return F32x4{v.x, v.y, v.z, fourth};
}

// The fields without a default come first, in the order in which GrCloudAddEmitter lists them. A
// model set here is held by a reference that must be given back exactly once, by Stop or when
// another model takes its place.
struct CloudEmitter {
    u32 shape;
    f32 period;
    GrSpan shapeSize;
    Coord3f velocity;
    GrSpan inheritVelocity, radialSpeed, randomSpeed, particleMass;
    // Seconds since the last birth. It starts at a whole period, so that the first enabled step
    // gives birth at its very beginning.
    f32 timer = 0;
    bool hasStarted = false;  // until then it may still be put anywhere
    // Where the last step ended and how fast the emitter moved in it, per second. The next step's
    // path starts from these.
    Coord3f previousPosition = {}, previousVelocity = {};
    CGrModel* model = nullptr;
    std::vector<u32> submodels = {};
    GrMatrix transform = GR_MATRIX_IDENTITY;
};

// Acts only on particles that pass from the front of the plane to its back. The normal must have
// length 1, or reflecting and sliding would change the speed by a wrong amount.
struct CloudObstacle {
    Coord4f plane;
    u32 type;
    f32 coefficient;
};

struct CloudFlipbook {
    u32 firstCell = 0, frameCount = 0;
    f32 framesPerSecond = 0;
    std::vector<Coord2f> corners;  // four for each frame
};

// Where an emitter was during a step: from one position and velocity to the next, smoothly.
class CEmitterPath {
public:
    // A cubic for s from 0 to 1 that meets both ends and both tangents. Tangents are ways per
    // step, not per second. From 0 to 4 with tangents 2 and 6, m_2 is 12 - 4 - 6 = 2 and m_3 is -8
    // + 2 + 6 = 0; halfway gives 2 * 0.5 + 2 * 0.25 = 1.5, and the end gives 4.
    CEmitterPath(const Coord3f& from, const Coord3f& to, const Coord3f& fromTangent, const Coord3f& toTangent)
        : m_0(from),
          m_1(fromTangent),
          m_2((to - from) * 3 - fromTangent * 2 - toTangent),
          m_3((from - to) * 2 + fromTangent + toTangent) {}
    Coord3f GetPosition(f32 s) const { return ((m_3 * s + m_2) * s + m_1) * s + m_0; }
    // The derivative by s. It has to be divided by the length of the step to become a velocity.
    Coord3f GetTangent(f32 s) const { return (m_3 * (3 * s) + m_2 * 2) * s + m_1; }

private:
    const Coord3f m_0, m_1, m_2, m_3;
};

// The vertices of one of the submodels that an emitter may use, where the model has them now.
class CModelVertices {
public:
    struct Vertex {
        Coord3f position, normal;
    };

    // The submodel is drawn once here, so the births of one emitter in one step share it. Only
    // pointers into the model are kept, so the object must not outlive the step. It stays empty
    // for other shapes, without a model, or when the geometry isn't a geoset.
    explicit CModelVertices(const CloudEmitter& emitter) {
        if (emitter.shape != GR_CLOUD_SHAPE_MODEL || !emitter.model) return;
        const u32 submodel = emitter.submodels[GrRand() % emitter.submodels.size()];
        ASSERT(submodel < emitter.model->m_submodel.Count());
        const CGrGeometry* geometry = emitter.model->m_submodel[submodel].geometry;
        if (geometry->GetType() != DDI_ID_GEOSET) return;
        m_vertices = static_cast<const CGrGeoset*>(geometry)->m_vertices;
        m_transforms = emitter.model->GetGroupMatrices(submodel).data();
    }
    bool IsEmpty() const { return !m_vertices || !m_vertices->m_count; }
    // Must not be called when IsEmpty, since the remainder would divide by 0. The conversion
    // writes raw position and normal into Vertex, so its members have to stay in that order.
    Vertex Pick() const {
        const u32 index = GrRand() % m_vertices->m_count;
        const void* source = static_cast<const u8*>(m_vertices->m_data) + std::size_t{index} * m_vertices->m_stride;
        Vertex vertex;
        GrFvfConvert(&vertex, GR_FVF_POSITION | GR_FVF_NORMAL, source, m_vertices->m_fvf, 1, m_transforms);
        return vertex;
    }

private:
    const CGrVertices* m_vertices = nullptr;
    const GrMatrix* m_transforms = nullptr;
};

class CGrCloud final : public CGrEffect {
public:
    CGrCloud(u32 transformIndex, f32 scale, const Coord3f& force, const Coord3f& acceleration, f32 drag,
             const GrRange& lifetime, CGrCloud* rebirthCloud, u32 flags);
    ~CGrCloud() override;

    // Fill asserts these counts, so neither the number of particles nor the quad flag may change
    // between asking for them and filling.
    u32 GetVertexCount() const override { return m_particleArray.Count() * (IsQuads() ? 4 : 3); }
    u32 GetIndexCount() const override { return IsQuads() ? 6 * m_particleArray.Count() : 0; }
    void Fill(u32 vertexCount, void* vertices, u32 vertexFvf, u32 indexCount, u16* indices, const GrMatrix& world,
              const GrMatrix& view, bool* worldSpace, u32 drawFlags) override;

    u32 AddEmitter(const CloudEmitter& emitter);
    void SetColorRamp(u32 keyCount, const f32* times, const GrColor* colors);
    void SetScaleRamp(u32 keyCount, const f32* times, const f32* scales);
    void SetFlipbook(u32 cellsAcross, u32 cellsDown, u32 firstCell, u32 frameCount, f32 framesPerSecond);
    bool Update(f32 seconds, std::span<const bool> enabled);
    f32 Stop();
    f32 GetLife() const;

    std::vector<CloudEmitter> m_emitters;
    std::vector<CloudObstacle> m_obstacles;

private:
    struct Box {
        // Starts inside out, so that the first point sets both ends. Comparisons go place by
        // place; the fourth place takes ages along, which nobody reads.
        F32x4 minimum = {INFINITY, INFINITY, INFINITY}, maximum = {-INFINITY, -INFINITY, -INFINITY};
        void Add(const F32x4& point) {
            minimum = point < minimum ? point : minimum;
            maximum = point > maximum ? point : maximum;
        }
    };

    bool IsQuads() const { return m_flags & GR_CLOUD_QUAD_GEOMETRY; }
    void Advance(u32 first, f32 seconds, Box* box);
    bool MeetObstacles(CloudParticle* particle, const Coord3f& oldPosition, Coord3f oldVelocity, f32 seconds) const;
    void GiveBirth(CloudEmitter& emitter, const Coord3f& emitterPosition, f32 seconds, Box* box);
    void Sort(const GrMatrix& world, const GrMatrix& view);
    template <u32 CORNERS>
    void WriteVertices(CloudVertex* vertex, const F32x4* corners, u32 cornerStride, const GrMatrix& world,
                       bool halfColor) const;

    const F32x4 m_force, m_acceleration;
    const f32 m_drag;
    const GrSpan m_particleLifetime;
    CGrCloud* const m_rebirthCloud;
    u32 m_flags;
    f32 m_scale;  // of all particles, or the largest one in the table
    // Table entries per second of age, shared by m_colors and m_scales. At 0 there is just a
    // constant colour.
    f32 m_rampRate = 0;
    TArray<GrColor> m_colors;
    TArray<f32> m_scales;  // empty: m_scale; else as many as there are colours
    CloudFlipbook m_flipbook;
    TArray<CloudParticle> m_particleArray;
};

// Flat quads imply quad geometry, so the code that counts vertices needs to look at one flag only.
// The rebirth cloud is kept alive by a reference until the destructor.
CGrCloud::CGrCloud(u32 transformIndex, f32 scale, const Coord3f& force, const Coord3f& acceleration, f32 drag,
                   const GrRange& lifetime, CGrCloud* rebirthCloud, u32 flags)
    : CGrEffect(transformIndex),
      m_force(FromCoord(force, 0)),
      m_acceleration(FromCoord(acceleration, 0)),
      m_drag(drag),
      m_particleLifetime(lifetime),
      m_rebirthCloud(rebirthCloud),
      m_flags(flags & GR_CLOUD_FLAT_QUADS ? flags | GR_CLOUD_QUAD_GEOMETRY : flags),
      m_scale(scale) {
    if (rebirthCloud) rebirthCloud->AddRef();
    m_colors.SetCount(1);
    m_colors[0] = 0xFFFFFFFF;
}

CGrCloud::~CGrCloud() {
    Stop();
    if (m_rebirthCloud) m_rebirthCloud->Release();
}

// ---- Simulation ----

u32 CGrCloud::AddEmitter(const CloudEmitter& emitter) {
    m_emitters.push_back(emitter);
    const f32 longestLife = m_particleLifetime.Max();
    CloudEmitter& added = m_emitters.back();
    // Keeps one emitter from having more than MAX_PARTICLES alive at once, and keeps the loop over
    // births short when the period is tiny.
    added.period = std::max(added.period, longestLife / MAX_PARTICLES);
    added.timer = added.period;
    u32 room = m_particleArray.Count();
    // The sum of what the emitters can have alive, each up to MAX_RESERVED. With a longest life of
    // 2 and a period of 0.25 that is 8 + 1 = 9 particles.
    for (const CloudEmitter& e : m_emitters)
        room += static_cast<u32>(std::min<f32>(MAX_RESERVED, std::trunc(longestLife / e.period) + 1));
    m_particleArray.Reserve(room, m_particleArray.Count());
    return static_cast<u32>(m_emitters.size() - 1);
}

bool CGrCloud::Update(f32 seconds, std::span<const bool> enabled) {
    GrPerfAddCounter(GR_COUNTER_PARTICLES, m_particleArray.Count());
    // Even a step of 0 seconds counts as a start. From then on, moving an emitter is movement
    // along a path and no longer a placement.
    for (CloudEmitter& emitter : m_emitters)
        emitter.hasStarted = true;
    // Must come before the emitters are handled, as their speed is found by dividing by the length
    // of the step.
    if (seconds == 0) return !m_particleArray.IsEmpty();

    Box box;
    // Before the births, because newborns are advanced on their own and would otherwise move
    // twice.
    Advance(0, seconds, &box);
    for (std::size_t i = m_emitters.size(); i--;) {
        CloudEmitter& emitter = m_emitters[i];
        const auto& m = emitter.transform.m;
        const Coord3f position = {m[0][3], m[1][3], m[2][3]};
        // Emitters beyond the end of `enabled` count as disabled. A disabled one doesn't run its
        // timer either, so no births pile up for when it is enabled again.
        if (i < enabled.size() && enabled[i]) GiveBirth(emitter, position, seconds, &box);
        // Also without a birth: the next one counts the way and the speed from here.
        emitter.previousVelocity = (position - emitter.previousPosition) * (1 / seconds);
        emitter.previousPosition = position;
    }
    // The farthest corner of a particle is the tip of the triangle, 1.5 sizes from its centre.
    // With a scale table m_scale is the largest entry, so the margin covers that too.
    const f32 margin = 1.5f * m_scale;
    SetBounds(ToCoord(box.minimum - margin), ToCoord(box.maximum + margin));
    return !m_particleArray.IsEmpty();
}

// The list is emptied after the models are released, so a second call, as from the destructor,
// releases nothing twice. Indices of emitters are void afterwards. The result is how long the
// cloud still has to be updated until the last particle is gone.
f32 CGrCloud::Stop() {
    for (const CloudEmitter& emitter : m_emitters)
        if (emitter.model) emitter.model->Release();
    m_emitters.clear();
    return GetLife();
}

// An upper limit in seconds: obstacles may kill particles sooner, and further births may extend
// it. An empty cloud gives 0.
f32 CGrCloud::GetLife() const {
    f32 left = 0;
    for (const CloudParticle& particle : m_particleArray)
        left = std::max(left, particle.GetLifetime() - particle.GetAge());
    return left;
}

// The particles from `first` on.
void CGrCloud::Advance(u32 first, f32 seconds, Box* box) {
    // The 0 in the fourth place of `along` leaves the lifetime out of the movement, and `older`
    // adds the step to the age alone. So one vector sum moves a particle and ages it.
    const F32x4 along = {seconds, seconds, seconds, 0}, older = {0, 0, 0, seconds};
    CloudParticle* const particles = m_particleArray.Data();
    u32 count = m_particleArray.Count();
    for (u32 i = count; i-- > first;) {
        CloudParticle& particle = particles[i];
        const F32x4 oldPosition = particle.position, oldVelocity = particle.velocity;
        // Drag works on the speed at the start of the step. With speed 10, drag 0.5, no
        // acceleration and 0.1 seconds the change is -0.5; the particle moves (10 - 0.25) * 0.1 =
        // 0.975 and goes on at 9.5.
        const F32x4 change = (particle.acceleration - m_drag * oldVelocity) * along;
        particle.position = oldPosition + (oldVelocity + change * 0.5f) * along + older;
        particle.velocity = oldVelocity + change;
        // The last particle fills the gap of a dead one. Going from the end down, that one has
        // already been advanced and added to the box, so none is skipped or moved twice. The order
        // of particles isn't kept.
        if (particle.GetAge() > particle.GetLifetime() ||
            (!m_obstacles.empty() && !MeetObstacles(&particle, ToCoord(oldPosition), ToCoord(oldVelocity), seconds)))
            particle = particles[--count];
        else
            box->Add(particle.position);
    }
    m_particleArray.Truncate(count);
}

// False when the particle dies.
bool CGrCloud::MeetObstacles(CloudParticle* particle, const Coord3f& oldPosition, Coord3f oldVelocity,
                             f32 seconds) const {
    // Obstacles are met one after the other, in the order of the list. Each later one tests the
    // way from the step's original start to the position as the earlier ones have left it.
    Coord3f position = ToCoord(particle->position), velocity = ToCoord(particle->velocity);
    for (const CloudObstacle& obstacle : m_obstacles) {
        const Coord3f normal = {obstacle.plane.x, obstacle.plane.y, obstacle.plane.z};
        const f32 newDistance = GrPlaneDistance(obstacle.plane, position);
        const f32 oldDistance = GrPlaneDistance(obstacle.plane, oldPosition);
        // Only a passage from front to back counts, so a particle that is already behind the plane
        // or on it moves freely. It also makes the divisor below greater than 0.
        if (!(newDistance <= 0 && oldDistance > 0)) continue;
        if (obstacle.type == GR_CLOUD_OBSTACLE_KILL) return false;

        // Back to where they met; the rest of the step comes after it.
        const f32 hit = oldDistance / (oldDistance - newDistance), rest = 1 - hit;
        position = oldPosition * rest + position * hit;
        velocity = oldVelocity * rest + velocity * hit;
        Coord3f acceleration = ToCoord(particle->acceleration);
        // If the velocity at the meeting point already leads to the front, the parts along the
        // normal are removed from velocity and acceleration, and the particle slides along the
        // plane.
        if (GrPlaneDistance(obstacle.plane, position + velocity) > 0)
            for (Coord3f* v : {&velocity, &oldVelocity, &acceleration})
                *v += normal * -MathDot(normal, *v);
        switch (obstacle.type) {
            case GR_CLOUD_OBSTACLE_REFLECT:
                // Turns the part along the normal round, then goes on to damping. A speed of -4
                // along the normal becomes 4, and with coefficient 0.25 it leaves at 3. The old
                // velocity gets the same treatment, since the next obstacle interpolates from it.
                velocity += normal * (-2 * MathDot(normal, velocity));
                oldVelocity += normal * (-2 * MathDot(normal, oldVelocity));
                [[fallthrough]];
            case GR_CLOUD_OBSTACLE_DAMP:
                velocity = velocity * (1 - obstacle.coefficient);
                oldVelocity = oldVelocity * (1 - obstacle.coefficient);
                // The remaining share of the step is travelled with the new velocity. Without it
                // the particle would lose that time at the plane.
                position += velocity * (seconds * rest);
                break;
            case GR_CLOUD_OBSTACLE_STOP:
                // Acceleration goes as well, or gravity would set the particle moving again in the
                // next step. It rests at the meeting point until its lifetime is over.
                velocity = oldVelocity = acceleration = {};
                break;
            default:
                ASSERT_SWITCH(obstacle->type);
        }
        // Age, lifetime and turn are put back into the fourth places; the age already includes
        // this step.
        particle->position = FromCoord(position, particle->GetAge());
        particle->velocity = FromCoord(velocity, particle->GetLifetime());
        particle->acceleration = FromCoord(acceleration, particle->acceleration[3]);
    }
    return true;
}

void CGrCloud::GiveBirth(CloudEmitter& emitter, const Coord3f& emitterPosition, f32 seconds, Box* box) {
    emitter.timer += seconds;
    if (emitter.timer < emitter.period) return;
    const auto& m = emitter.transform.m;
    const Coord3f xAxis = {m[0][0], m[0][1], m[0][2]}, yAxis = {m[1][0], m[1][1], m[1][2]};
    const CEmitterPath path(emitter.previousPosition, emitterPosition, emitter.previousVelocity * seconds,
                            emitterPosition - emitter.previousPosition);
    const CModelVertices vertices(emitter);

    // Not those that would be dead by now.
    const f32 longestLife = m_particleLifetime.Max();
    // Drops whole periods, so the rhythm stays. With a longest life of 1, a period of 0.25 and
    // 10.1 on the timer, 36 periods go and 1.1 is left, which makes four births instead of forty.
    if (emitter.timer > longestLife)
        emitter.timer -= MathFloor((emitter.timer - longestLife) / emitter.period) * emitter.period;
    while (emitter.timer >= emitter.period) {
        emitter.timer -= emitter.period;
        // The period has already been taken off, so births lost to a full cloud aren't made up for
        // later, and the loop still ends.
        if (m_particleArray.Count() == MAX_PARTICLES) continue;
        const f32 s = (seconds - emitter.timer) / seconds;
        Coord3f position = path.GetPosition(s), offset;
        const GrSpan& size = emitter.shapeSize;
        switch (emitter.shape) {
            case GR_CLOUD_SHAPE_RING:
                if (!size.IsZero()) {
                    const f32 angle = GrRandAngle(), radius = GrRandIn(size);
                    offset = xAxis * (radius * std::cos(angle)) + yAxis * (radius * std::sin(angle));
                }
                break;
            case GR_CLOUD_SHAPE_LINE:
                if (!size.IsZero()) offset = xAxis * GrRandIn(size);
                break;
            case GR_CLOUD_SHAPE_MODEL:
                if (!vertices.IsEmpty()) {
                    const CModelVertices::Vertex vertex = vertices.Pick();
                    // The vertex replaces the place on the path; the path still counts for the
                    // inherited velocity.
                    position = vertex.position;
                    offset = GrRandHemisphere(size, vertex.normal);
                }
                break;
            case GR_CLOUD_SHAPE_RECT:
                if (!size.IsZero()) {
                    const f32 x = GrRandSigned(), y = GrRandSigned();
                    // Here the range isn't a span to draw from but two extents: its upper end
                    // along x, its lower end along y.
                    offset = xAxis * (size.Max() * x) + yAxis * (size.min * y);
                }
                break;
            case GR_CLOUD_SHAPE_SPHERE:
                offset = GrRandVector(size);
                break;
            default:
                ASSERT_SWITCH(emitter->shape);
        }
        Coord3f velocity = emitter.velocity;
        if (!emitter.inheritVelocity.IsZero())
            velocity += path.GetTangent(s) * (GrRandIn(emitter.inheritVelocity) / seconds);
        // The offset keeps its length, so particles that start farther out fly faster: an offset
        // of 3 and a factor of 2 add a speed of 6.
        if (!emitter.radialSpeed.IsZero()) velocity += offset * GrRandIn(emitter.radialSpeed);
        velocity += GrRandVector(emitter.randomSpeed);
        const f32 mass = GrRandIn(emitter.particleMass), lifetime = GrRandIn(m_particleLifetime);
        CloudParticle particle = {FromCoord(position + offset, 0), FromCoord(velocity, lifetime),
                                  m_force / mass + m_acceleration};
        // Set last, because the sum of force and acceleration has filled the fourth place with 0.
        // Each turn is a whole number, which a float holds exactly.
        particle.acceleration[3] = static_cast<f32>(GrRand() % TURNS);
        // Add gives the index of the newborn, the last one, so only it is advanced, by the time
        // since its birth. It may die right here, of age or at an obstacle.
        Advance(m_particleArray.Add(particle), emitter.timer, box);
    }
}

// ---- Looks ----

void CGrCloud::SetColorRamp(u32 keyCount, const f32* times, const GrColor* colors) {
    // A single colour still needs a full table when there is one for scales, because both are read
    // with the same index.
    if (keyCount > 1 || m_scales.Count()) {
        GrRampBakeColors(keyCount, times, colors, m_particleLifetime.Max(), RAMP_CAP, &m_colors, &m_rampRate);
        return;
    }
    m_colors.SetCount(1);
    m_colors[0] = colors[0];
    m_rampRate = 0;
}

void CGrCloud::SetScaleRamp(u32 keyCount, const f32* times, const f32* scales) {
    m_scales.Clear();
    m_scale = scales[0];
    if (keyCount == 1) return;
    m_scales.SetCount(GrRampCountEntries(m_particleLifetime.Max(), RAMP_CAP, &m_rampRate));
    // A colour table of the same length is kept. Otherwise there was one constant colour, which is
    // now repeated so that the shared index stays valid.
    if (m_colors.Count() != m_scales.Count()) {
        const GrColor color = m_colors[0];
        m_colors.SetCount(m_scales.Count());
        std::fill(m_colors.begin(), m_colors.end(), color);
    }
    CGrRampWalk walk(keyCount, times);
    for (u32 i = 0; i < m_scales.Count(); ++i) {
        // The time of entry i in seconds, growing as the walk requires. Entry 0 is at 0 without a
        // division, so a rate of 0 does no harm there.
        walk.Advance(i ? i / m_rampRate : 0);
        m_scales[i] = (1 - walk.m_fraction) * scales[walk.m_lower] + walk.m_fraction * scales[walk.m_upper];
    }
    // From here on m_scale serves the margin of the bounds only; the sizes come from the table.
    m_scale = std::max(0.0f, *std::max_element(scales, scales + keyCount));
}

void CGrCloud::SetFlipbook(u32 cellsAcross, u32 cellsDown, u32 firstCell, u32 frameCount, f32 framesPerSecond) {
    // Frames need quads: a triangle's texture coordinates reach beyond its square and would show
    // the neighbouring cells.
    m_flags |= GR_CLOUD_QUAD_GEOMETRY;
    m_flipbook = {firstCell, frameCount, framesPerSecond, {}};
    const f32 width = 1.0f / cellsAcross, height = 1.0f / cellsDown;
    for (u32 i = 0; i < frameCount; ++i) {
        // Cells run from left to right, then down. With 4 across, 2 down and a first cell of 2,
        // frame 3 is cell 5: column 1 and row 1, so u = 0.25 and v = 0.5.
        const f32 u = (firstCell + i) % cellsAcross * width, v = (firstCell + i) / cellsAcross * height;
        for (const Coord2f& corner : {Coord2f{u, v}, {u + width, v}, {u + width, v + height}, {u, v + height}})
            m_flipbook.corners.push_back(corner);
    }
}

// ---- Drawing ----

// From far to near; the order stays.
void CGrCloud::Sort(const GrMatrix& world, const GrMatrix& view) {
    // Kept between calls to save allocations and shared by all clouds, so two clouds must not be
    // sorted at the same time.
    static TArray<GrSortKey> s_order;
    static TArray<CloudParticle> s_sorted;
    const auto column = [&](u32 i) {
        return view.m[2][0] * world.m[0][i] + view.m[2][1] * world.m[1][i] + view.m[2][2] * world.m[2][i];
    };
    // The view's depth direction, brought into the space of the particles, so one dot product
    // gives a depth. Translations are left out: they add the same to each particle and don't
    // change the order.
    const Coord3f depthAxis = {column(0), column(1), column(2)};
    const u32 count = m_particleArray.Count();
    s_order.SetCount(count);
    // The depth key sits in the upper 32 bits and the index in the lower ones. Equal depths
    // therefore fall back on the index, and the cast to u32 below gets the index back.
    for (u32 i = 0; i < count; ++i)
        s_order.Data()[i] =
            GrSortKey{GrDepthKey(MathDot(ToCoord(m_particleArray.Data()[i].position), depthAxis))} << 32 | i;
    GrSort(s_order.Span());
    s_sorted.SetCount(count);
    for (u32 i = 0; i < count; ++i)
        s_sorted.Data()[i] = m_particleArray.Data()[static_cast<u32>(s_order.Data()[i])];
    std::copy_n(s_sorted.Data(), count, m_particleArray.Data());
}

// `corners`: the first ones for each turn, the next ones `cornerStride` further on.
template <u32 CORNERS>
void CGrCloud::WriteVertices(CloudVertex* vertex, const F32x4* corners, u32 cornerStride, const GrMatrix& world,
                             bool halfColor) const {
    // The triangle encloses the square of the quad and maps the texture onto it in the same way,
    // so both show the same picture; the rest of the triangle lies outside 0 to 1.
    constexpr Coord2f QUAD[] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}}, TRIANGLE[] = {{0.5f, -1}, {1.5f, 1}, {-0.5f, 1}};
    const Coord2f* uvs = CORNERS == 4 ? QUAD : TRIANGLE;
    const bool isTurned = m_flags & GR_CLOUD_FLAT_QUADS, isAnimated = CORNERS == 4 && m_flipbook.frameCount;
    const f32* const scales = m_scales.Count() ? m_scales.Data() : nullptr;
    F32x4 column[4];
    for (u32 i = 0; i < 4; ++i)
        column[i] = F32x4{world.m[0][i], world.m[1][i], world.m[2][i]};
    for (const CloudParticle& particle : m_particleArray) {
        const f32 age = particle.GetAge();
        // Counted by the colours, which is valid for the scales too, as both setters keep the
        // tables equally long.
        const u32 entry = GrRampIndex(age, m_rampRate, m_colors.Count());
        const GrColor fullColor = m_colors.Data()[entry], color = halfColor ? GrColorHalf(fullColor) : fullColor;
        const f32 size = scales ? scales[entry] : m_scale;
        const F32x4 center = column[0] * particle.position[0] + column[1] * particle.position[1] +
                             column[2] * particle.position[2] + column[3];
        const F32x4* corner = isTurned ? corners + particle.GetTurn() : corners;
        if (isAnimated) {
            const u32 frame = static_cast<u32>(m_flipbook.framesPerSecond * age + 0.5f) + m_flipbook.firstCell;
            uvs = &m_flipbook.corners[frame % m_flipbook.frameCount * 4];
        }
        for (u32 i = 0; i < CORNERS; ++i, ++vertex, corner += cornerStride) {
            F32x4 front = center + *corner * size;  // the position and, behind it, the colour
            // The colour's bits travel as a float and are only copied, never computed with. The
            // copy of 16 bytes relies on the vertex starting with three floats of position,
            // followed directly by the colour.
            front[3] = std::bit_cast<f32>(color);
            std::memcpy(static_cast<void*>(vertex), &front, sizeof front);
            vertex->uv = uvs[i];
        }
    }
}

void CGrCloud::Fill(u32 vertexCount, void* vertices, u32 vertexFvf, u32 indexCount, u16* indices, const GrMatrix& world,
                    const GrMatrix& view, bool* worldSpace, u32 drawFlags) {
    ASSERT(vertexFvf == CloudVertex::Fvf);
    ASSERT(vertexCount ==
           ((m_flags & GR_CLOUD_QUAD_GEOMETRY) ? 4 * m_particleArray.Count() : 3 * m_particleArray.Count()));
    ASSERT(indexCount == ((m_flags & GR_CLOUD_QUAD_GEOMETRY) ? 6 * m_particleArray.Count() : 0));
    *worldSpace = true;
    // Has to come before writing, since the vertices follow the order of the array.
    if (drawFlags & GR_MATERIAL_SORT_MASK && m_particleArray.Count() > 1) Sort(world, view);

    const Coord3f xRow = {world.m[0][0], world.m[0][1], world.m[0][2]};
    // The length of one row stands for the size of the whole matrix, which holds for rotation with
    // an even scale. Corners are added in world space and so need it separately.
    const f32 scale = MathSqrt(MathDot(xRow, xRow));
    const bool halfColor = drawFlags & GR_MATERIAL_HALF_DYNAMIC_COLOR;
    CloudVertex* const vertex = static_cast<CloudVertex*>(vertices);
    if (m_flags & GR_CLOUD_FLAT_QUADS) {
        // Two rounds of angles, so that no index has to wrap: the last turn, 15, reads 15, 19, 23
        // and 27. The corners lie 0.5 from the centre in the world's xy plane, however the cloud
        // is rotated.
        F32x4 corners[TURNS * 2];
        for (u32 i = 0; i < arrsize(corners); ++i) {
            const f32 angle = i * (2 * MATH_PI / TURNS);
            corners[i] = F32x4{0.5f * std::cos(angle), -0.5f * std::sin(angle)} * scale;
        }
        WriteVertices<4>(vertex, corners, TURNS / 4, world, halfColor);
    } else {  // towards the viewer
        constexpr Coord2f QUAD[] = {{-0.5f, 0.5f}, {0.5f, 0.5f}, {0.5f, -0.5f}, {-0.5f, -0.5f}};
        constexpr Coord2f TRIANGLE[] = {{0, 1.5f}, {1, -0.5f}, {-1, -0.5f}};
        // Takes the viewer's right and up directions into the world, so the corners face the
        // viewer. They are the same for the whole cloud and are computed once.
        const GrMatrix toWorld = GrMatrixInverse(view);
        F32x4 corners[4];
        for (u32 i = 0; i < (IsQuads() ? 4 : 3); ++i) {
            const Coord2f& corner = IsQuads() ? QUAD[i] : TRIANGLE[i];
            corners[i] = FromCoord(GrMatrixRotateVector(toWorld, {corner.x * scale, corner.y * scale, 0}), 0);
        }
        if (IsQuads())
            WriteVertices<4>(vertex, corners, 1, world, halfColor);
        else
            WriteVertices<3>(vertex, corners, 1, world, halfColor);
    }
    // Two triangles for each quad; the second quad gets 4, 5, 7 and 7, 5, 6. Without quads there
    // are no indices and nothing is written.
    for (u32 first = 0; indices && first < vertexCount; first += 4, indices += 6)
        for (u32 i = 0; i < 6; ++i)
            indices[i] = static_cast<u16>(first + std::array{0, 1, 3, 3, 1, 2}[i]);
}

CGrCloud* FromHandle(HGrCloud cloud) {
    return GrIdFromHandle<CGrCloud>(cloud, GR_KEY_GEOMETRY, DDI_ID_DYNASET);
}

}  // namespace

HGrCloud GrCloudCreate(u32 transformIndex, f32 scale, const Coord3f& force, const Coord3f& acceleration, f32 drag,
                       const GrRange& particleLifetime, f32 rebirthProbability, HGrCloud rebirthCloud, u32 flags) {
    CGrCloud* rebirthCloudPtr = rebirthCloud ? FromHandle(rebirthCloud) : nullptr;
    ASSERT(rebirthCloudPtr || !rebirthProbability);
    // With a lifetime above 0 the shortest period that AddEmitter permits is above 0 too, and
    // periods are divided by.
    ASSERT(particleLifetime.min > 0);
    return EffectCreateHandle<HGrCloud>(
        new CGrCloud(transformIndex, scale, force, acceleration, drag, particleLifetime, rebirthCloudPtr, flags),
        "HGrCloud");
}

u32 GrCloudAddEmitter(HGrCloud cloud, u32 shape, f32 period, const GrRange& shapeSize, const Coord3f& velocity,
                      const GrRange& inheritVelocity, const GrRange& radialSpeed, const GrRange& randomSpeed,
                      const GrRange& particleMass) {
    ASSERT(period > 0);
    // The force is divided by the mass at birth.
    ASSERT(particleMass.min > 0);
    return FromHandle(cloud)->AddEmitter(
        {shape, period, shapeSize, velocity, inheritVelocity, radialSpeed, randomSpeed, particleMass});
}

void GrCloudSetEmitterTransform(HGrCloud cloud, u32 emitter) {
    CGrCloud* ptr = FromHandle(cloud);
    // An index without an emitter is ignored, as happens after the cloud has been stopped.
    if (emitter >= ptr->m_emitters.size()) return;
    CloudEmitter& target = ptr->m_emitters[emitter];
    target.transform = *GrTransformGetCurrent(GR_TRANSFORM_WORLD);
    const auto& m = target.transform.m;
    // Before the first update the emitter is placed, not moved. Otherwise its first births would
    // be strewn along the way from the origin.
    if (!target.hasStarted) target.previousPosition = {m[0][3], m[1][3], m[2][3]};
}

void GrCloudSetEmitterModel(HGrCloud cloud, u32 emitter, HGrModel model, u32 submodelCount, const u32* submodel) {
    CGrCloud* ptr = FromHandle(cloud);
    CGrModel* modelPtr = model ? GrModelFromHandle(model) : nullptr;
    ASSERT(!model || modelPtr);
    ASSERT(emitter != (unsigned)-1);
    ASSERT(submodelCount && submodel);
    // Leaves before the reference is taken, so none is lost when the emitter is gone.
    if (emitter >= ptr->m_emitters.size()) return;
    CloudEmitter& target = ptr->m_emitters[emitter];
    // The new model is referenced before the old one is released, so setting the same model again
    // can't destroy it in between. A null model just takes the old one away.
    if (modelPtr) modelPtr->AddRef();
    if (target.model) target.model->Release();
    target.model = modelPtr;
    target.submodels.assign(submodel, submodel + submodelCount);
}

// Replaces the whole list; a count of 0 removes the obstacles. The three arrays run in parallel
// and are copied.
void GrCloudSetObstacles(HGrCloud cloud, u32 count, const Coord4f* planes, const u32* types, const f32* coefficients) {
    std::vector<CloudObstacle>& obstacles = FromHandle(cloud)->m_obstacles;
    obstacles.clear();
    for (u32 i = 0; i < count; ++i)
        obstacles.push_back({planes[i], types[i], coefficients[i]});
}

void GrCloudSetColorRamp(HGrCloud cloud, u32 rampKeyCount, const f32* rampTime, const GrColor* rampColor) {
    ASSERT(rampKeyCount);
    ASSERT(rampTime);
    ASSERT(rampColor);
    FromHandle(cloud)->SetColorRamp(rampKeyCount, rampTime, rampColor);
}

void GrCloudSetScaleRamp(HGrCloud cloud, u32 rampKeyCount, const f32* rampTime, const f32* rampScale) {
    ASSERT(rampKeyCount);
    ASSERT(rampTime);
    ASSERT(rampScale);
    FromHandle(cloud)->SetScaleRamp(rampKeyCount, rampTime, rampScale);
}

void GrCloudSetFlipbook(HGrCloud cloud, u32 cellsAcross, u32 cellsDown, u32 firstCell, u32 frameCount,
                        f32 framesPerSecond) {
    // At least one cell each way, since the size of a cell is found by dividing by these.
    FromHandle(cloud)->SetFlipbook(std::max(cellsAcross, 1u), std::max(cellsDown, 1u), firstCell, frameCount,
                                   framesPerSecond);
}

// True while particles are alive. An emitter that is still waiting for its first birth doesn't
// count, so false doesn't mean that the cloud is finished.
bool GrCloudUpdate(HGrCloud cloud, f32 seconds, const Coord3f*, std::span<const bool> enabled) {
    return FromHandle(cloud)->Update(seconds, enabled);
}

f32 GrCloudStop(HGrCloud cloud) {
    return FromHandle(cloud)->Stop();
}

f32 GrCloudGetLife(HGrCloud cloud) {
    return FromHandle(cloud)->GetLife();
}
