/*
 * Hands settings and raw data on between a sample and its parts, and gives the software mixer's
 * sample its memory. lock() and unlock() go straight to lockOwn() and unlockOwn() when there are
 * no parts; otherwise they gather the channels into m_lockBuffer and spread them out again. load()
 * and clear() write through that same pair, so they work for both cases. A software sample needs
 * alloc() first and, if made without data, setDataPointer() before lockOwn() accepts it.
 */
#include <algorithm>
#include <cstring>

#include "Mixer/System/SystemInternal.h"

namespace Smix {

Sample::~Sample() {
    // Parts are owned and deleted directly, without release(), so no channels are stopped on their
    // account.
    for (Sample* part : m_parts)
        delete part;
}

// ---- What is set on a sample holds for its parts ----
i32 Sample::setDefaults(f32 frequency, f32 volume, f32 pan, i32 priority) {
    for (Sample* part : m_parts)
        part->setDefaults(frequency, volume, pan, priority);
    return SoundI::setDefaults(frequency, volume, pan, priority);
}
i32 Sample::setVariations(f32 frequency, f32 volume, f32 pan) {
    for (Sample* part : m_parts)
        part->setVariations(frequency, volume, pan);
    return SoundI::setVariations(frequency, volume, pan);
}
i32 Sample::set3DMinMaxDistance(f32 min, f32 max) {
    // A part that refuses ends the call before this sample itself is changed.
    for (Sample* part : m_parts)
        SMIX_TRY(part->set3DMinMaxDistance(min, max));
    return SoundI::set3DMinMaxDistance(min, max);
}
i32 Sample::set3DConeSettings(f32 insideAngle, f32 outsideAngle, f32 outsideVolume) {
    for (Sample* part : m_parts)
        part->set3DConeSettings(insideAngle, outsideAngle, outsideVolume);
    return SoundI::set3DConeSettings(insideAngle, outsideAngle, outsideVolume);
}
i32 Sample::set3DCustomRolloff(std::span<const RolloffPoint> points) {
    for (Sample* part : m_parts)
        SMIX_TRY(part->set3DCustomRolloff(points));
    return SoundI::set3DCustomRolloff(points);
}
i32 Sample::setMode(u32 flags) {
    for (Sample* part : m_parts)
        SMIX_TRY(part->setMode(flags));
    return SoundI::setMode(flags);
}
i32 Sample::setLoopCount(i32 count) {
    for (Sample* part : m_parts)
        SMIX_TRY(part->setLoopCount(count));
    return SoundI::setLoopCount(count);
}
i32 Sample::setLoopPoints(u32 start, u32 startUnit, u32 end, u32 endUnit) {
    // Converted once, here, since a byte position counts all channels while a part holds one: byte
    // 4000 of 16-bit stereo is frame 1000, but would be frame 2000 in a mono part.
    SMIX_TRY(SoundI::setLoopPoints(start, startUnit, end, endUnit));
    for (Sample* part : m_parts) {
        part->m_loopStart = m_loopStart;
        part->m_loopLength = m_loopLength;
    }
    return ResultOk;
}

// ---- Data ----
// Copies between the channels of a sample that lies in parts and a buffer that has them side by side.
static void weave(u8* all, u8* part, u32 bytes, u32 width, u32 stride, bool isToPart) {
    // With 16-bit stereo, width is 2 and stride 4, so bytes 2 and 3 of a part belong to bytes 4
    // and 5 of the whole, counted from its channel's first byte.
    for (u32 i = 0; i + width <= bytes; i += width, all += stride) {
        isToPart ? std::memcpy(part + i, all, width) : std::memcpy(all, part + i, width);
    }
}

i32 Sample::lock(u32 offset, u32 length, void** p1, void** p2, u32* len1, u32* len2) {
    if (!p1 || !p2 || !len1 || !len2) return ResultBadParam;
    *p1 = *p2 = nullptr;
    *len1 = *len2 = 0;
    if (m_parts.empty()) return lockOwn(offset, length, p1, p2, len1, len2);
    const auto count = static_cast<u32>(m_parts.size()), width = static_cast<u32>(formatBits(m_format)) / 8;
    if (!width) return ResultBadFormat;
    // Only whole frames split evenly: 1003 bytes of 16-bit stereo become 1000, and less than one
    // frame becomes 0, which is refused below.
    length -= length % (count * width);
    if (!length || !m_lockBuffer.alloc(length)) return length ? ResultNoMemory : ResultBadParam;
    for (u32 i = 0; i < count; ++i) {
        void* piece[2] = {};
        u32 size[2] = {};
        SMIX_TRY(m_parts[i]->lock(offset / count, length / count, &piece[0], &piece[1], &size[0], &size[1]));
        u8* to = m_lockBuffer.data() + i * width;
        weave(to, static_cast<u8*>(piece[0]), size[0], width, count * width, false);
        // A part's lock may wrap; size[0] bytes from each part fill size[0] * count bytes here, so
        // the second piece goes on after those.
        weave(to + size[0] * count, static_cast<u8*>(piece[1]), size[1], width, count * width, false);
        SMIX_TRY(m_parts[i]->unlock(piece[0], piece[1], size[0], size[1]));
    }
    m_lockOffset = offset;
    *p1 = m_lockBuffer.data();
    *len1 = length;
    return ResultOk;
}

i32 Sample::unlock(void* p1, void* p2, u32 len1, u32 len2) {
    if (m_parts.empty()) return unlockOwn(p1, p2, len1, len2);
    // With parts, the lengths passed in are ignored: the whole buffer goes back to where lock()
    // took it from.
    if (!m_lockBuffer || p1 != m_lockBuffer.data()) return ResultBadParam;
    const auto count = static_cast<u32>(m_parts.size()), width = static_cast<u32>(formatBits(m_format)) / 8;
    const auto length = static_cast<u32>(m_lockBuffer.count());
    for (u32 i = 0; i < count; ++i) {
        void* piece[2] = {};
        u32 size[2] = {};
        SMIX_TRY(m_parts[i]->lock(m_lockOffset / count, length / count, &piece[0], &piece[1], &size[0], &size[1]));
        u8* from = m_lockBuffer.data() + i * width;
        weave(from, static_cast<u8*>(piece[0]), size[0], width, count * width, true);
        weave(from + size[0] * count, static_cast<u8*>(piece[1]), size[1], width, count * width, true);
        SMIX_TRY(m_parts[i]->unlock(piece[0], piece[1], size[0], size[1]));
    }
    m_lockBuffer.release();
    return ResultOk;
}

i32 Sample::load() {
    u32 bytes = 0, frameBytes = 0;
    SMIX_TRY(samplesToBytes(1, &frameBytes, m_channels, m_format));
    SMIX_TRY(samplesToBytes(m_length, &bytes, m_channels, m_format));
    // Rounded down so that no piece ends inside a frame: with 6-byte frames, 2730 * 6 = 16380.
    const u32 piece = 16384 / frameBytes * frameBytes;
    for (u32 offset = 0; offset < bytes;) {
        void* data[2] = {};
        u32 size[2] = {};
        SMIX_TRY(lock(offset, std::min(piece, bytes - offset), &data[0], &data[1], &size[0], &size[1]));
        u32 done = 0;
        const i32 result = data[0] ? readData(data[0], size[0], &done) : ResultFileBad;
        // Unlocked before the result is looked at, so that a decoding failure leaves nothing
        // locked; for parts this is also what stores the data.
        unlock(data[0], data[1], size[0], size[1]);
        if (result) return result;
        offset += size[0];
    }
    return ResultOk;
}

i32 Sample::clear() {
    u32 bytes = 0;
    SMIX_TRY(samplesToBytes(m_length, &bytes, m_channels, m_format));
    void* data[2] = {};
    u32 size[2] = {};
    SMIX_TRY(lock(0, bytes, &data[0], &data[1], &size[0], &size[1]));
    if (data[0]) std::memset(data[0], 0, size[0]);
    if (data[1]) std::memset(data[1], 0, size[1]);
    return unlock(data[0], data[1], size[0], size[1]);
}

// ---- The software mixer's samples ----
i32 SampleSoftware::alloc(const WaveFormat& format, bool isData) {
    constexpr u64 GUARD = 64;  // bytes on both sides, for loops that look a little further than they need
    if (!formatBits(format.format)) return ResultBadFormat;
    // 64 bits keep a long sound from overflowing before the check below; 1000 frames of 16-bit
    // stereo need 4000 bytes, 4128 with both guards.
    const u64 bytes = u64{format.lengthPcm} * static_cast<u32>(format.channels * formatBits(format.format)) / 8;
    if (bytes > 0xFFFFFFFF - 2 * GUARD) return ResultNoMemory;
    if (isData && !m_memory.alloc(bytes + 2 * GUARD)) return ResultNoMemory;
    m_data = isData ? m_memory.data() + GUARD : nullptr;
    m_bytes = static_cast<u32>(bytes);
    return ResultOk;
}

i32 SampleSoftware::lockOwn(u32 offset, u32 length, void** p1, void** p2, u32* len1, u32* len2) {
    if (!m_data || offset >= m_bytes || length > m_bytes) return ResultBadParam;
    // Wraps at the end like a ring: of 1000 bytes, offset 900 and length 300 give 100 bytes at 900
    // and 200 at 0.
    const u32 first = std::min(length, m_bytes - offset);
    *p1 = m_data + offset;
    *len1 = first;
    *p2 = first < length ? m_data : nullptr;
    *len2 = length - first;
    return ResultOk;
}

i32 SampleSoftware::setDataPointer(void* data) {
    // The block is not freed here and must hold at least the m_bytes from alloc(), as locks are
    // checked against that alone.
    m_data = static_cast<u8*>(data);
    return ResultOk;
}

}  // namespace Smix
