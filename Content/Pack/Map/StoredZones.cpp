/*
 * Writes the plants of a map as one chunk: first the definitions, then the sprite pictures that
 * they use, then the zones that refer to definitions by number. While the definitions are written,
 * the file name of each plant is gathered in a list that leaves with the chunk, and sprites are
 * noted by their place in that list.
 */
#include "Pack/Map/StoredZones.h"

#include <algorithm>
#include <bit>

#include "Base/Math.h"

StoredChunk StoreMapZones(const std::vector<std::vector<StoredGrowth>>& defs, const std::vector<StoredZone>& zones) {
    constexpr f32 MAX_SPRITE = 9.6f;
    CChunkWriter writer;
    MapNames names;
    // Both lists run in step: codes[i] is the size of the picture sprites[i].
    std::vector<u32> sprites;  // places in `names`
    std::vector<u8> codes;     // of their sizes
    writer.Write(ZONES_MAGIC).Write(ZONES_VERSION);
    writer.Write<u8>(ZONES_CHUNK_DEFS).Write<u32>(0).Write(static_cast<u32>(defs.size()));
    for (u32 id = 1; id <= defs.size(); ++id) {
        const std::vector<StoredGrowth>& entries = defs[id - 1];
        u32 plantCount = 0;
        for (const StoredGrowth& entry : entries)
            plantCount += static_cast<u32>(entry.plants.size());
        writer.Write(id).Write(u'\0').Write(static_cast<u32>(entries.size())).Write(plantCount);
        // Stores the entries field by field. The type that `get` returns decides how many bytes
        // are written, so changing the type of a field changes the format.
        const auto writeColumn = [&](auto get) {
            for (const StoredGrowth& entry : entries)
                writer.Write(get(entry));
        };
        writeColumn([](const StoredGrowth& entry) { return entry.distanceClass; });
        writeColumn([](const StoredGrowth& entry) { return entry.size; });
        writeColumn([](const StoredGrowth& entry) { return entry.spacing; });
        writeColumn([](const StoredGrowth& entry) { return entry.density; });
        writeColumn([](const StoredGrowth& entry) { return entry.variation; });
        writeColumn([](const StoredGrowth& entry) { return entry.pattern; });
        writeColumn([](const StoredGrowth& entry) { return static_cast<u32>(entry.plants.size()); });
        for (const StoredGrowth& entry : entries) {
            // Shares become running sums from 0 to 1: shares of 1 and 3 are written as 0.25 and 1.
            // They must not add up to zero.
            f32 all = 0, sum = 0;
            for (const StoredPlant& plant : entry.plants)
                all += plant.share;
            for (const StoredPlant& plant : entry.plants)
                writer.Write((sum += plant.share) / all);
        }
        for (const StoredGrowth& entry : entries)
            for (const StoredPlant& plant : entry.plants) {
                writer.Write(plant.flags);
                const auto isSame = [&](u32 other) { return names[other] == plant.file; };
                // A picture is listed once, however many plants use it. Its code is the power of
                // two of its area less 6: 64 by 64 is 2 to the 12th and gives 6. Both sides must
                // be powers of two.
                if (entry.size < MAX_SPRITE && std::ranges::none_of(sprites, isSame)) {
                    sprites.push_back(static_cast<u32>(names.size()));
                    codes.push_back(static_cast<u8>(std::countr_zero(plant.picture.x * plant.picture.y) - 6));
                }
                // This comes after the sprite is noted, since the size of the list before the push
                // is the place of this name.
                names.push_back(plant.file);
            }
    }

    // Rounds up to an even number, as two codes share a byte: three codes get a zero as the
    // fourth.
    codes.resize((codes.size() + 1) & ~std::size_t{1});
    // The length in bytes: for three sprites 1 + 12 + 2 = 15.
    writer.Write<u8>(ZONES_CHUNK_TEXTURES).Write(static_cast<u32>(1 + 4 * sprites.size() + codes.size() / 2));
    writer.Write(static_cast<u8>(sprites.size()));
    for (const u32 name : sprites)
        writer.Write(name);
    for (std::size_t i = 0; i < codes.size(); i += 2)
        writer.Write(static_cast<u8>(codes[i] | codes[i + 1] << 4));

    writer.Write<u8>(ZONES_CHUNK_ZONES).Write<u32>(0).Write(static_cast<u32>(zones.size()));
    for (const StoredZone& zone : zones) {
        // Counted from the lowest altitude, below which a zone can't be stored.
        const f32 steps = (zone.altitude - ZONE_MIN_ALTITUDE) / ZONE_ALTITUDE_STEP;
        writer.Write(MapFileZone{zone.def, zone.seed, static_cast<u16>(MathRoundToUnsigned(steps))});
        writer.Write(static_cast<u32>(zone.corners.size()));
        for (const Coord2f& corner : zone.corners)
            writer.Write(corner);
    }
    StoredChunk chunk = writer.Write<u8>(MS_CHUNK_END).Write<u32>(0).Take();
    chunk.names = std::move(names);
    return chunk;
}
