#pragma once
#include <array>

#include "Base/Types.h"

// The agreement over Curve25519, as RFC 7748 has it. Two sides that know each other's public value share 32 bytes that
// nobody else can find out. Nothing here takes longer for one secret than for another.

using PlatCurveKey = std::array<u8, 32>;

PlatCurveKey PlatCurveMakeSecret();
PlatCurveKey PlatCurveGetPublic(const PlatCurveKey& secret);
// False for a public value that would make the shared bytes known to everybody.
[[nodiscard]] bool PlatCurveAgree(const PlatCurveKey& secret, const PlatCurveKey& publicValue, PlatCurveKey* shared);
