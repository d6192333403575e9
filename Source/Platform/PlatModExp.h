#pragma once
#include <span>

#include "Base/Types.h"

// power = base ^ exponent mod modulus, of numbers of any size with their least significant byte first. The power has as
// many bytes as the modulus. With an odd modulus the time that it takes doesn't tell the exponent.
void PlatModExp(std::span<u8> power, std::span<const u8> base, std::span<const u8> exponent,
                std::span<const u8> modulus);
