#pragma once
#include "Model/MdlData.h"

// Makes one geometry out of those of several files that were made for the same skeleton. `output` is empty; the
// skeleton is a copy for this instance alone, and its bones are rewritten. `results`: the class flags of each part, 0
// for one that doesn't fit.
void ModelCombine(CModelGeometry* output, std::span<CModelGeometry* const> parts, CModelSkeleton* skeleton,
                  const HGrTexture* blitTexs, u32* results);
