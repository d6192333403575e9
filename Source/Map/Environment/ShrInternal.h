#pragma once
#include <string>

#include "Map/Environment/EnvInternal.h"

// Where a wave runs up: points along the water's edge. The water lies to the left of who walks along them.
struct ShrChain {
    bool isClosed = false;  // the last point leads to the first
    f32 height = 0;         // z
    f32 alpha = 1;
    f32 frequency = 0;  // waves a second; 0: the water stands still
    std::vector<Coord2f> points;
    std::u16string texture;
    Rect4f bounds;
    Coord2u textureDims;  // read on first use
};

bool ShrReadChains(std::span<const u8> data, const MapNames& names, std::vector<ShrChain>* chains);

// The strip over all segments that begin in the rectangle. False: there are none.
bool ShrBuildStrip(const ShrChain& chain, const Rect4f& rect, std::vector<EnvVertex>* vertices,
                   std::vector<u16>* indices);

// How a wave looks in a part of its period, from 0 to 1.
struct ShrWave {
    f32 offset;  // of the texture
    f32 alpha;
};
ShrWave ShrGetWave(f32 phase);
