#pragma once
#include <cstdlib>

#include "Base/Types.h"

// A number from the environment, for tests that can go on for longer, or go another way.

inline u32 GetSetting(const char* name, u32 otherwise) {
    const char* const text = std::getenv(name);
    return text ? static_cast<u32>(std::atoi(text)) : otherwise;
}
