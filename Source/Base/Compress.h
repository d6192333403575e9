#pragma once
#include <span>

#include "Base/Types.h"

// The program's own compression, as the data archive stores it and the file servers send it. The
// compressed data knows neither its full size nor a checksum: whoever keeps it keeps those too.
//
// With an older version of the same data at hand, runs are also taken from there, which makes a new
// version of a file a small difference. Expanding then needs the same old data. Any thread.

// Answers the compressed size. It is at most the source's size; equal to it, the data was stored as it
// is. `output` has room for the source's size.
u32 CmpCompress(std::span<u8> output, std::span<const u8> source, std::span<const u8> oldSource = {});

// Fills `output`, which has exactly the size of the original. False, with a log line, for corrupt data;
// `output` then holds anything.
[[nodiscard]] bool CmpDecompress(std::span<u8> output, std::span<const u8> compressed,
                                 std::span<const u8> oldSource = {});
