#pragma once
#include <span>

#include "Base/Types.h"

// Continues a standard CRC-32 (as of zlib) over more bytes. It begins with 0.
u32 CrcCompute(u32 crc, std::span<const u8> data);
