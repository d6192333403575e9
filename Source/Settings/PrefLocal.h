#pragma once
#include <span>

#include "Base/Array.h"

// The preferences that belong to this machine, for recordings: the same build can begin a run with them again.

void PrefSaveLocal(TArray<u8>* blob);
void PrefLoadLocal(std::span<const u8> blob);  // a damaged blob costs what is damaged, and what stands behind it
