#pragma once
#include <array>
#include <span>

#include "Base/Types.h"

// ChaCha20 and Poly1305 as RFC 8439 puts them together: only who has the key can read what is sealed with it, and
// nobody else can change it unnoticed. A number seals once with a key.

using PlatSealKey = std::array<u8, 32>;
using PlatSealCode = std::array<u8, 16>;

// Seals the content in its place. The head stays readable, but the code covers it, too.
PlatSealCode PlatSealClose(const PlatSealKey& key, u64 number, std::span<const u8> head, std::span<u8> content);
// False, and the content stays as it is, when anything differs from what was sealed.
[[nodiscard]] bool PlatSealOpen(const PlatSealKey& key, u64 number, std::span<const u8> head, std::span<u8> content,
                                const PlatSealCode& code);
