#pragma once
#include "Model/MdlInst.h"

// What an instance plays, from frame to frame.

void ModelStartSequence(CModel* model, const MdlSequence* sequence, u32 flags);
const MdlSequence* ModelFindSequenceById(const CModel* model,
                                         u32 sequenceId);  // or what replaces it; there must be one
void ModelRestartChildren(CModel* model, u32 sequenceId);  // that follow their parent

// Moves all slots on and answers the weight of the blend slot. What still plays marks the model as dirty.
f32 ModelAdvance(CModel* model, i32 ticks);

void ModelAddDeformer(CModel* model, const MdlSequence* sequence, u32 variant, f32 weight, u32 flags);

// ---- Sounds ----
// Those of a sequence from one time to another, counted from its start.
void ModelFireSounds(CModel* model, const MdlSequence* sequence, i32 from, i32 to);
void ModelStartAmbientSounds(CModel* model);
void ModelUpdateSounds(CModel* model);
void ModelCloseSounds(CModel* model);

// ---- Models that a sequence brings along; times of its animation set ----
void ModelFireSpawns(CModel* model, const MdlSequence* sequence, i32 from, i32 to);
void ModelSpawnAtBuild(CModel* model);
