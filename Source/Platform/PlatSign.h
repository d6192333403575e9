#pragma once
#include <array>
#include <span>

#include "Base/Types.h"

// By what a message comes with one sees who has written it, and that it is whole.

// The code that only those who share the key can make: HMAC with SHA-256.
std::array<u8, 32> PlatSignMakeCode(std::span<const u8> key, std::span<const u8> message);

// Whether the owner of an RSA key has signed data of this SHA-256 digest, as "openssl dgst -sha256 -sign" does. The key
// is its modulus in hexadecimal digits, of 2048 bits at least.
[[nodiscard]] bool PlatSignVerify(const char* modulus, std::span<const u8, 32> digest, std::span<const u8> signature);
