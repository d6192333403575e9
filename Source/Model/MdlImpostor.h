#pragma once
#include "Model/MdlData.h"

// Pictures that stand in for models far away.

constexpr u32 MODEL_IMPOSTOR_ANGLES = 8;

bool ModelImpostorsEnabled();
u32 ImpostorCreate(CModelGeometry* geometry, CModelSkeleton* skeleton, const Coord3f& position, const Coord3f& forward,
                   const Coord3f& up, u32 flags);  // its id, never 0
void ImpostorDestroy(u32 impostor);                // 0: nothing happens
void ImpostorSetPlacement(u32 impostor, const Coord3f& position, const Coord3f& forward, const Coord3f& up);

// Whether there is a picture for this view. `handled`: the model itself may be left out once the fade is over.
bool ImpostorSelect(u32 impostor, const Coord3f& camera, f32 switchDistanceSq, i32 now, u32 animateFlags,
                    bool* handled);
i32 ImpostorGetFade(u32 impostor);  // -1 before the first selection
HGrModel ImpostorGetModel(u32 impostor);
void ImpostorSetFacing(u32 impostor, const Coord4f viewRows[3], const Coord2f& direction, f32 scale);
// True when the picture alone is shown; else the model joins in with `modelOpacity`.
bool ImpostorFade(u32 impostor, f32 opacity, u32* modelOpacity);

void ImpostorUpdate(i32 now);
