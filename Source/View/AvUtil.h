#pragma once
#include "Model/MdlApi.h"

// Small questions about models and rays.

// Whether the archive has the file of a model. If not, it is on its way, and the caller goes on without it.
bool AvUtilHasModel(u32 fileId);
// For what needs a model even if the server names none: in place of 0 a file that never comes.
u32 AvUtilGetModelFile(u32 fileId);

bool AvUtilGetActionPoint(HModel model, u32 pointId, Coord3f* point);  // zero, and false, without one
bool AvUtilGetActionPoints(HModel model, u32 pointId, std::span<Coord3f> points);
f32 AvUtilGetSeqDuration(HModel model, u32 sequenceIndex);  // seconds; 1 for the index -1

// A ray with a unit direction against an upright cylinder; a hit nearer than `distance` narrows it.
struct AvCylinder {
    Coord2f center;
    f32 radius;
    f32 top, bottom;  // top < bottom: z grows downwards
};
bool AvUtilRayCylinder(const AvCylinder& cylinder, const Coord3f& start, const Coord3f& direction, f32* distance);
