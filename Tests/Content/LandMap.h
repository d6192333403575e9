#pragma once
#include "MapFrame.h"
#include "Pack/Valley.h"
#include "Text/ConstLand.h"
#include "World.h"

// The map of a land as the client finds it in the archive.
class LandMap : public SampleWorld {
protected:
    static constexpr Coord2u DIMS = {480, 270};

    explicit LandMap(ELand land) : m_device(DIMS, "Content") {
        MapOpenOrCreate(ConstFileName(ConstLandGetMapFile(land)));
    }
    ~LandMap() override {
        MapDestroy();
        ModelShutdown();
    }

    // As the game view does it, until the land is there in all its detail.
    void Draw(const Coord3f& eye, const Coord3f& target) {
        for (u32 frame = 0; frame < 40; ++frame)
            DrawFrame(eye, target, 0.05f);
    }
    void DrawFrame(const Coord3f& eye, const Coord3f& target, f32 seconds) {
        GrDeviceEndFrame({});
        DrawMapFrame(seconds, eye, target);
    }

    const CPictureDevice m_device;
};

class ValleyMap : public LandMap {
protected:
    ValleyMap() : LandMap(LAND_VALLEY) {
        // A map that can't be loaded becomes an empty one.
        EXPECT_EQ(MapGetRect(), (Rect4f{0, 0, VALLEY_SIZE, VALLEY_SIZE}));
    }
};
