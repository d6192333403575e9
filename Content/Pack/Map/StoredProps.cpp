#include "Pack/Map/StoredProps.h"

#include "Base/Math.h"

StoredChunk StoreMapProps(std::span<const StoredProp> props) {
    CChunkWriter writer;
    writer.Write<u32>(0x39583392).Write<u8>(17).Write<u8>(0).Write(static_cast<u16>(props.size()));
    std::vector<u16> planes, textures;  // pairs
    for (std::size_t i = 0; i < props.size(); ++i) {
        const StoredProp& prop = props[i];
        const u16 index = static_cast<u16>(i);
        writer.Write(writer.AddName(prop.model)).Write(prop.position);
        for (const u8 angle : prop.angles)
            writer.Write(angle);
        writer.Write(static_cast<u8>(MathRoundToUnsigned((prop.scale - 0.0078125f) * 256 / 1.9921875f)));
        writer.Write(prop.flags).Write(static_cast<u8>(prop.outline.size()));
        for (const Coord2i& point : prop.outline)
            writer.Write(static_cast<i16>(point.x)).Write(static_cast<i16>(point.y));
        if (prop.planeKey) planes.insert(planes.end(), {prop.planeKey, index});
        if (!prop.texture.empty()) textures.insert(textures.end(), {index, writer.AddName(prop.texture)});
    }
    const auto writePairs = [&writer](const std::vector<u16>& pairs) {
        writer.Write(static_cast<u16>(pairs.size() / 2));
        for (const u16 value : pairs)
            writer.Write(value);
    };
    writer.Write<u8>(4);
    writePairs(planes);
    if (!textures.empty()) {
        writer.Write<u8>(6).Write<u8>(0);
        writePairs(textures);
    }
    return writer.Write<u8>(MS_CHUNK_END).Take();
}
