/*
 * Hands the input behind the first byte to one map layer and, if that accepts it, queries or
 * destroys the result. Values 0 and 1 choose props, 2 and 3 zones and 4 sight, while higher ones
 * do nothing.
 */
#include "Map/Props/PrApi.h"
#include "Map/Sight/StApi.h"
#include "Map/Terrain/TrnApi.h"
#include "Map/Zones/ZnApi.h"

// Props, ground cover and sight of map files. The first byte chooses the layer, and whether it travels or is expanded.

extern "C" int LLVMFuzzerTestOneInput(const u8* data, std::size_t bytes) {
    if (!bytes) return 0;
    constexpr Rect4f RECT = {0, 0, 3072, 3072};
    const u32 kind = data[0];
    const std::span<const u8> input(data + 1, bytes - 1);
    const MapNames names = {u"One", u"Two", u"Three"};
    TArray<u8> expanded;
    CMsProgress progress;
    // The expanded form is imported only if the expansion succeeded, so this tests that the one's
    // output suits the other.
    if (kind == 0 && PrDataBloat(input, names, progress, &expanded)) {
        if (CProps* props = PrDataImport(RECT, expanded.Span(), names, true)) PrDestroy(props);
    }
    if (kind == 1)
        if (CProps* props = PrDataImport(RECT, input, names, true)) PrDestroy(props);
    if (kind == 2) ZnBloat(RECT, 0, input, &expanded);
    if (kind == 3)
        if (CZones* zones = ZnImport(RECT, 0, input, names)) {
            // The terrain is made when zones are first accepted and then kept for all later
            // inputs. It is set before the placements are asked for.
            static CTerrain* const s_terrain = TrnCreate(RECT, 0);
            ZnSetTerrain(*zones, s_terrain);
            std::vector<ZnPlacement> plants;
            ZnGetPlacements(*zones, 1, 0, &plants);
            ZnDestroy(zones);
        }
    if (kind == 4)
        if (CSight* sight = StLoad({}, RECT, input)) {
            f32 fraction;
            // The two lines cross the map along different diagonals, the second with one more
            // argument than the first.
            StQueryLine(*sight, {0, 0, 0}, {3000, 2000, 100}, 12, &fraction);
            StQueryLine(*sight, {0, 3000, 0}, {3000, 10, 100}, 12, &fraction, 5);
            StDestroy(sight);
        }
    return 0;
}
