#pragma once
#include <span>

#include "Graphics/GrTypes.h"

// Cuts a material's stack of texture layers into passes of stages, as many as the device can combine in one
// pass. The last stage of a pass has no layer; its colour op says how the pass blends with the target.

struct GrStage {
    u32 colorOp;  // EGrTexOp
    u32 alphaOp;  // GR_TEXOP_FIRST_EFFECT: pass the alpha through
    u32 texFlags;
    i32 texLayer;  // whose texture the stage samples, -1 for none
    i32 unused;    // -1
};

// Passes are asked for in order, from 0 until `last` is set. stageCounts[pass] is the largest number of stages,
// at least 2, on entry and the number used afterwards; those of the earlier passes stand as they came back.
// False when there is no such pass.
bool GrStageBuildPass(std::span<const u32> ops, const u32* flags, u32 pass, u32* stageCounts, GrStage* stages,
                      bool* last);

bool CheckLoadOp(u32 op);         // replaces what lies under it
bool GrStageOpIsOrdered(u32 op);  // its operands can't change places
