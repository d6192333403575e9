/*
 * Starts the packing of the evening behind the login, and gives its models their looping sounds.
 */
#include "Pack/Pack.h"
#include "Pack/Pregame/Evening.h"
#include "Pack/Shapes.h"
#include "Text/ConstFile.h"

// The index is read after the path was added and so points to it. Coordinates lose their fraction
// and must fit into 16 bits.
void EveningAddSound(StoredModel* model, u32 loop, const Coord3f& at, f32 range) {
    constexpr u32 WITHOUT_SEQUENCE = 0xD3BDF2C9;
    model->soundPaths.push_back(PackFileName(FILE_SOUNDS + loop));
    model->sounds.push_back({WITHOUT_SEQUENCE,
                             0,
                             {.time = 0,
                              .pathIndex = static_cast<u32>(model->soundPaths.size() - 1),
                              .range = range,
                              .x = static_cast<i16>(at.x),
                              .y = static_cast<i16>(at.y),
                              .z = static_cast<i16>(at.z)}});
}

void PackPregame() {
    PackEveningLand();
    PackEveningSky();
    PackEveningThings();
}
