/*
 * Wraps the dictionary coder with a stored form for data that doesn't shrink. Equal sizes are the
 * only mark of that form, so CmpDecompress compares them before it lets DictDecode read the
 * stream. Neither direction works in place.
 */
#include "Base/Compress.h"

#include <algorithm>
#include <functional>

#include "Base/Compress/CmpDict.h"
#include "Base/Log.h"

static bool Overlap(std::span<const u8> a, std::span<const u8> b) {
    return std::less<>{}(a.data(), b.data() + b.size()) && std::less<>{}(b.data(), a.data() + a.size());
}

u32 CmpCompress(std::span<u8> output, std::span<const u8> source, std::span<const u8> oldSource) {
    ASSERT(source.size() <= output.size());
    ASSERT(!Overlap(output, source));
    ASSERT(!Overlap(output, oldSource));
    const u32 sourceBytes = static_cast<u32>(source.size());
    // Versions that differ much in size have little in common.
    if (2 * oldSource.size() < source.size() || 2 * source.size() < oldSource.size()) oldSource = {};

    const u32 outputBytes = DictEncode(output.first(sourceBytes), source, oldSource);
    // At least 4 bytes must be saved, or the data is stored. For a source of 100 bytes, 96 are
    // returned as they are; at 97 the copy overwrites the stream.
    if (outputBytes + 4 <= sourceBytes) return outputBytes;
    std::copy(source.begin(), source.end(), output.begin());
    return sourceBytes;
}

bool CmpDecompress(std::span<u8> output, std::span<const u8> compressed, std::span<const u8> oldSource) {
    ASSERT(compressed.size() <= output.size());
    ASSERT(!Overlap(output, compressed));
    ASSERT(!Overlap(output, oldSource));
    if (compressed.size() == output.size()) {
        std::copy(compressed.begin(), compressed.end(), output.begin());
        return true;
    }
    if (DictDecode(output, compressed, oldSource)) return true;
    LogMsg(LOG_ERROR, "CmpDecompress(): corrupt data");
    return false;
}
