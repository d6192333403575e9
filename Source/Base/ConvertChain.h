#pragma once
#include "Base/Array.h"

// Brings old data up to date in steps: functions[k] turns version k into version k + 1.

using ConvertProc = bool (*)(std::span<const u8> data, void* context, TArray<u8>* out);

// Runs the steps from `first` until `end`, a missing step or one that fails. Answers where it stopped, and
// leaves the latest data in `output`, which must not hold `data` itself.
u32 ConvertChain(std::span<const u8> data, u32 first, u32 end, const ConvertProc* functions, void* context,
                 TArray<u8>* output);
