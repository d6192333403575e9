#include "Pack/Art/Canvas.h"
#include "Pack/Pregame/Evening.h"

f32 NoiseLayers(f32 x, f32 y, u32 seed, u32 octaves) {
    f32 sum = 0, weight = 0.5f;
    for (u32 octave = 0; octave < octaves; ++octave, weight /= 2, x *= 2.03f, y *= 2.03f)
        sum += weight * Noise(x, y, seed + octave);
    return sum / (1 - 2 * weight);
}

void PackPregame() {
    PackEveningLand();
    PackEveningSky();
    PackEveningThings();
}
