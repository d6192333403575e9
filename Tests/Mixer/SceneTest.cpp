#include "Mixer/SystemStage.h"
#include "Platform/PlatTime.h"

using namespace Smix;

// What surrounds a sound: reverbs and walls.

namespace {

class Scene : public SystemStage {
protected:
    // How loud it still is after a sound has ended.
    f32 GetEcho(const Coord3f* position) {
        const u32 channel = Play(Open(0.5f, 2000, position ? static_cast<u32>(Mode3D) : 0));
        if (position) SetChannel3DAttributes(channel, position, nullptr);
        for (i32 i = 0; i < 8; ++i) {
            UpdateSystem(m_system);
            Mix(256);
        }
        EXPECT_EQ(StopChannel(channel), ResultOk);
        Mix(1024);
        f32 loudest = 0;
        for (const f32 value : Mix(8192))
            loudest = std::max(loudest, std::abs(value));
        Mix(RATE * 4);  // and now it is over
        return loudest;
    }
    static ReverbProperties Hall() {
        ReverbProperties hall;
        hall.environment = 5;
        hall.room = 0;
        hall.roomHf = 0;
        hall.reflections = 0;
        hall.reverb = 1000;
        hall.decayTime = 1;
        hall.diffusion = hall.density = 100;
        return hall;
    }
};

TEST_F(Scene, TheReverbAnswersChannelsUntilItIsOff) {
    EXPECT_EQ(GetEcho(nullptr), 0);
    EXPECT_EQ(m_system->setReverbProperties(Hall()), ResultOk);
    EXPECT_GT(GetEcho(nullptr), 0.001f);
    EXPECT_EQ(m_system->setReverbProperties({}), ResultOk);
    EXPECT_EQ(GetEcho(nullptr), 0);
    ReverbProperties properties;
    properties.instance = 4;
    EXPECT_EQ(m_system->setReverbProperties(properties), ResultReverbInstance);
}

TEST_F(Scene, ReverbPropertiesStayWithinTheirRange) {
    ReverbProperties properties;
    properties.instance = 2;
    properties.decayTime = 50;
    properties.environment = 30;
    properties.room = 100;
    EXPECT_EQ(m_system->m_reverb->setProperties(properties), ResultOk);
    properties = {};
    properties.instance = 2;
    m_system->m_reverb->getProperties(&properties);
    EXPECT_EQ(properties.decayTime, 20);
    EXPECT_EQ(properties.environment, 25);
    EXPECT_EQ(properties.room, 0);
}

TEST_F(Scene, AZoneEchoesWhereTheListenerIs) {
    ReverbI* zone = nullptr;
    ASSERT_EQ(m_system->createReverbZone(ReverbZoneBlend, &zone), ResultOk);
    ASSERT_EQ(zone->set3DAttributes({100, 0, 0}, 10, 20), ResultOk);
    ASSERT_EQ(zone->setProperties(Hall()), ResultOk);
    f32 gain = 0, presence = 0;
    zone->zoneGain({120, 0, 0}, &gain, &presence);
    EXPECT_EQ(gain, 0);
    zone->zoneGain({115, 0, 0}, &gain, &presence);
    EXPECT_NEAR(gain, 0.0316f, 1e-4f);
    EXPECT_NEAR(presence, 0.5f, 1e-6f);

    Coord3f listener, source{1, 0, 0};
    const f32 outside = GetEcho(&source);
    listener = {100, 0, 0}, source = {101, 0, 0};
    PlaceListener(m_system, 0, &listener, nullptr, nullptr, nullptr);
    const f32 inside = GetEcho(&source);
    EXPECT_GT(inside, 0.001f);
    EXPECT_LT(outside, inside / 100);
    EXPECT_EQ(m_system->releaseReverbZone(zone), ResultOk);
    EXPECT_EQ(m_system->releaseReverbZone(zone), ResultBadHandle);
}

TEST(ReverbBlend, TwoHalvesMakeTheirMeanAndAnOffOneOnlyLowersTheLevel) {
    ReverbProperties one, other;
    one.room = -1000, other.room = -1000;
    one.decayTime = 1, other.decayTime = 3;
    one.hfReference = 2000, other.hfReference = 8000;
    ReverbBlend blend;
    blend.add(one, 0.5f);
    blend.add(other, 0.5f);
    EXPECT_EQ(blend.get().room, -1000);
    EXPECT_FLOAT_EQ(blend.get().decayTime, 2);
    EXPECT_NEAR(blend.get().hfReference, 4000, 1);
    blend.add(one, 1);  // a third zone over the others makes it no louder
    EXPECT_EQ(blend.get().room, -1000);

    ReverbBlend fading;
    fading.add(one, 0.5f);
    fading.addRoom(-10000, 0.5f);
    EXPECT_NEAR(fading.get().room, -1347, 2);
    EXPECT_FLOAT_EQ(fading.get().decayTime, 1);
}

// ---- Walls ----
// A square of that half size across the z axis, whose front looks along it.
void AddWall(Geometry& geometry, f32 z, f32 size, f32 direct, f32 reverb, bool isDoubleSided = true) {
    const Coord3f corners[] = {{-size, -size, z}, {size, -size, z}, {size, size, z}, {-size, size, z}};
    geometry.addPolygon(direct, reverb, isDoubleSided, corners);
}

void ExpectOcclusion(GeometryManager& manager, const Coord3f& from, const Coord3f& to, f32 direct, f32 reverb) {
    f32 found[2] = {-1, -1};
    manager.lineTest(from, to, &found[0], &found[1]);
    EXPECT_NEAR(found[0], direct, 1e-6f) << from.x << " " << from.z << " to " << to.x << " " << to.z;
    EXPECT_NEAR(found[1], reverb, 1e-6f);
}

TEST(Geometry, WallsBetweenTwoPointsHoldSoundBack) {
    GeometryManager manager;
    const Coord3f listener{0, 0, -1}, source{0, 0, 5};
    ExpectOcclusion(manager, listener, source, 0, 0);
    Geometry* geometry = manager.create();
    AddWall(*geometry, 0, 1, 0.5f, 0.25f);
    AddWall(*geometry, 1, 1, 0.5f, 0, false);
    ExpectOcclusion(manager, listener, source, 0.75f, 0.25f);
    ExpectOcclusion(manager, source, listener, 0.5f, 0.25f);  // one of them only works from its front
    ExpectOcclusion(manager, {2, 0, -1}, {2, 0, 5}, 0, 0);
    ExpectOcclusion(manager, listener, {0, 0, -0.5f}, 0, 0);
    ExpectOcclusion(manager, listener, {0, 0, 0}, 0, 0);  // ends on it
    ExpectOcclusion(manager, {-0.5f, 0.2f, -3}, {0.9f, 0.1f, 0.5f}, 0.5f, 0.25f);

    geometry->place({10, 0, 0}, {0, 0, -2}, {0, 2, 0}, {2, 0, 0});  // turned to the x axis, and twice as large
    ExpectOcclusion(manager, listener, source, 0, 0);
    ExpectOcclusion(manager, {9, 1.5f, 1.5f}, {13, 1.5f, 1.5f}, 0.75f, 0.25f);
    geometry->setActive(false);
    ExpectOcclusion(manager, {9, 0, 0}, {13, 0, 0}, 0, 0);
    geometry->setActive(true);
    const Coord3f line[] = {{0, 0, 0}, {1, 0, 0}, {1, 0, 0}};
    geometry->addPolygon(1, 1, true, line);  // without a surface
    ExpectOcclusion(manager, {9, 0, 0}, {13, 0, 0}, 0.75f, 0.25f);
    manager.release(geometry);
    ExpectOcclusion(manager, {9, 0, 0}, {13, 0, 0}, 0, 0);
}

// Many walls in many places give what a look at each of them gives.
TEST(Geometry, FindsTheWallsAmongMany) {
    GeometryManager manager;
    for (i32 i = 0; i < 20; ++i) {
        Geometry* geometry = manager.create();
        for (i32 j = 0; j < 30; ++j)
            AddWall(*geometry, static_cast<f32>(j), 0.4f, j == i ? 0.5f : 0, 0);
        geometry->place({static_cast<f32>(i), 0, 0});
    }
    for (i32 i = 0; i < 20; ++i) {
        const f32 x = static_cast<f32>(i), wall = static_cast<f32>(i);
        ExpectOcclusion(manager, {x, 0, wall - 0.5f}, {x, 0, wall + 0.5f}, 0.5f, 0);
        ExpectOcclusion(manager, {x, 0, wall + 0.5f}, {x, 0, 40}, 0, 0);
    }
}

TEST_F(Scene, AWallMakesASoundQuieter) {
    Start(8, 4);
    const u32 channel = Play(Open(1, 1000, ModeLoopNormal | Mode3D));
    const Coord3f position{0, 0, 0.5f};
    SetChannel3DAttributes(channel, &position, nullptr);
    EXPECT_NEAR(Levels()[0], 0.7071f, 1e-3f);
    AddWall(*m_system->m_geometry.create(), 0.25f, 1, 0.75f, 0);
    f32 level = 1;
    for (i32 i = 0; i < 2000 && level > 0.1769f; ++i) {  // it takes its time
        const f32 next = Levels()[0];
        EXPECT_LE(next, level + 1e-4f);
        level = next;
        PlatSleep(1);
    }
    EXPECT_NEAR(level, 0.7071f / 4, 1e-3f);
}

}  // namespace
