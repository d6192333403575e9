#pragma once
#include "Model/MdlInst.h"

// What the renderer simulates and the model drives: clouds of particles, cloths, lightnings, streaks and lights.

void ModelBuildEffects(CModel* model);
void ModelCloseEffects(CModel* model);

// With the pose: what hangs from the action points, whose bones have these matrices.
void ModelPlaceEffects(CModel* model, std::span<const GrMatrix> bones);
// After the pose. Particles, if any live, mark the model as busy.
void ModelUpdateEffects(CModel* model, i32 ticks, bool mayChangeDetail);
f32 ModelGetLife(CModel* model, bool stopEmitting);  // of the last particle, with those of linked models
