#pragma once
#include <vector>

#include "Graphics/GrTypes.h"

// What the water is drawn with: five techniques, from a plain moving texture up to programs with reflection and sun.

enum EWaterTechnique : u32 {
    WATER_PLAIN = 0,
    WATER_NOISE = 1,  // a film of 32 pictures over the reflection
    WATER_BUMP = 2,   // the reflection is moved about
    WATER_PROGRAM = 3,
    WATER_PROGRAM_SUN = 4,
    WATER_TECHNIQUES = 5,  // none yet
};

enum EWaterTransform : u32 {  // texture transforms of the model
    WATER_TRANSFORM_PATTERN = 0,
    WATER_TRANSFORM_REFLECTION = 1,
    WATER_TRANSFORM_PERTURBATION = 2,  // also as bump transform
    WATER_TRANSFORM_SUN = 3,
};

constexpr u32 WATER_NOISE_LAYERS = 32;

struct WaterTextures {  // null: the technique has no use for it
    HGrTexture reflection, color, pattern, perturbation, fresnel, specular;
    std::vector<HGrTexture> noise;

    void Close();
};

// Null when the device can't draw it. `noiseLayer`: of WATER_NOISE.
HGrMaterial WaterCreateMaterial(u32 technique, const WaterTextures& textures, u32 noiseLayer);
HGrModel WaterCreateModel(HGrMaterial material);

HGrTexture WaterBuildFresnel();
HGrTexture WaterBuildSpecular();
HGrTexture WaterBuildPerturbation();

Coord2u WaterGetReflectionDims(Coord2u screen, bool isHigh);
