#pragma once
#include "Model/MdlInst.h"

// What hangs from the action points of an instance.

void ModelLinkChild(CModel* parent, u32 actionPointId, CModel* child, u32 flags);
void ModelUnlinkChild(CModel* parent, MdlActionPoint* point, CModel* child);
void ModelUnlinkAll(CModel* parent);
// Particles of the child that are born on its parent's surface; again when the parent was built anew.
void ModelAttachSurfaceEmitters(CModel* parent, CModel* child, bool attach);

// After the pose: `bones` are the matrices of the bones that carry the points.
void ModelPlaceActionPoints(CModel* model, std::span<const GrMatrix> bones);
