#pragma once
#include <span>

#include "Graphics/GrTypes.h"

// Cuts a material's stack of texture layers into passes of stages, as many as the device can combine in one
// pass. The last stage of a pass has no layer; its colour op says how the pass blends with the target.

// Beside those of EGrTexOp, which the client uses itself, materials can have these ops.
enum EGrStageOp : u32 {
    GR_TEXOP_MODULATE_ALPHA_ADD = 5,  // what lies under it fades with the layer's alpha
    GR_TEXOP_ADD_SMOOTH = 6,
    GR_TEXOP_BLEND_COLOR = 9,  // by the layer's colour in place of its alpha
    GR_TEXOP_BLEND_COLOR_INVERSE = 10,
    GR_TEXOP_BLEND_PREMULTIPLIED = 11,
    GR_TEXOP_BLEND_PREMULTIPLIED_INVERSE = 12,
    GR_TEXOP_MODULATE_COMPLEMENT = 15,
    // Only in stages: the layer and what lies under it have changed places.
    GR_TEXOP_LOAD_ALPHA_TEST2_REVERSED = 17,
    GR_TEXOP_LOAD_ALPHA_TEST_REVERSED = 18,
    GR_TEXOP_MODULATE_ALPHA_ADD_REVERSED = 19,
    GR_TEXOP_ADD_ALPHA_REVERSED = 20,
    GR_TEXOP_BLEND_INVERSE_REVERSED = 21,
    GR_TEXOP_BLEND_REVERSED = 22,
};

struct GrStage {
    u32 colorOp;  // EGrTexOp, EGrStageOp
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
