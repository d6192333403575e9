/*
 * Turns a list of props into one binary chunk. A single pass writes each prop's record with its
 * outline points right behind it, and sets aside pairs for planes and for own textures. Those
 * follow as blocks of their own, because their counts are known only after the pass. The texture
 * block is left out when no prop has a texture, while the plane block is there even when empty.
 */
#include "Pack/Map/StoredProps.h"

#include "Base/Math.h"

StoredChunk StoreMapProps(std::span<const StoredProp> props) {
    CChunkWriter writer;
    writer.Write(PROPS_MAGIC).Write(PROPS_VERSION).Write<u8>(PROPS_CHUNK_PROPS).Write(static_cast<u16>(props.size()));
    std::vector<u16> planes, textures;  // pairs
    for (std::size_t i = 0; i < props.size(); ++i) {
        const StoredProp& prop = props[i];
        const u16 index = static_cast<u16>(i);
        // The scale travels as a whole number of steps above PROP_MIN_SCALE, so a smaller one has
        // no stored form.
        writer.Write(
            MapFileProp{.model = writer.AddName(prop.model),
                        .position = prop.position,
                        .angles = {prop.angles[0], prop.angles[1], prop.angles[2]},
                        .scale = static_cast<u8>(MathRoundToUnsigned((prop.scale - PROP_MIN_SCALE) / PROP_SCALE_STEP)),
                        .flags = prop.flags,
                        .outlinePoints = static_cast<u8>(prop.outline.size())});
        for (const Coord2i& point : prop.outline)
            writer.Write(static_cast<i16>(point.x)).Write(static_cast<i16>(point.y));
        if (prop.planeKey) planes.insert(planes.end(), {prop.planeKey, index});
        if (!prop.texture.empty()) textures.insert(textures.end(), {index, writer.AddName(prop.texture)});
    }
    const auto writePairs = [&writer](const std::vector<u16>& pairs) {
        // Two entries make a pair: three props with planes give six values and a count of 3.
        writer.Write(static_cast<u16>(pairs.size() / 2));
        for (const u16 value : pairs)
            writer.Write(value);
    };
    writer.Write<u8>(PROPS_CHUNK_PLANES);
    writePairs(planes);
    if (!textures.empty()) {
        writer.Write<u8>(PROPS_CHUNK_TEXTURES).Write<u8>(0);
        writePairs(textures);
    }
    return writer.Write<u8>(MS_CHUNK_END).Take();
}
