/*
 * Keeps what samples and streams have in common: settings, conversion between milliseconds, frames
 * and bytes, sync points, sub-sounds and reading from the codec. Positions and lengths are stored
 * in frames, and the other units are converted on the way in and out. setSubSound() and
 * setSentence() both end in applySentence(), which works out length and loop anew while the mixer
 * is held off. release() first waits for the loader, then stops the channels, lets go of children
 * and parent, and destroys the sound last.
 */
#include <algorithm>
#include <cmath>

#include "Base/Str.h"
#include "Mixer/File/CodecInternal.h"
#include "Mixer/Sound/StreamInternal.h"
#include "Mixer/System/LoaderInternal.h"
#include "Mixer/System/SystemInternal.h"
#include "Platform/PlatTime.h"

namespace Smix {

u32 mergeModes(u32 mode, u32 flags) {
    // A group that flags does not mention stays as it is. Where flags names several of one group,
    // the first one tested below wins, such as loop off over a normal loop.
    const auto replace = [&](u32 group, u32 chosen) {
        if (flags & group) mode = (mode & ~group) | chosen;
    };
    replace(LOOP_MODES, flags & ModeLoopOff ? ModeLoopOff : flags & ModeLoopNormal ? ModeLoopNormal : ModeLoopBidi);
    replace(RELATIVE_MODES, flags & ModeHeadRelative ? ModeHeadRelative : ModeWorldRelative);
    replace(ROLLOFF_MODES, flags & ModeInverseRolloff  ? ModeInverseRolloff
                           : flags & ModeLinearRolloff ? ModeLinearRolloff
                                                       : ModeCustomRolloff);
    replace(Mode2D | Mode3D, flags & Mode3D ? Mode3D : Mode2D);
    // These have no opposite flag, so leaving one out switches it off; a caller that wants to keep
    // them must pass them again, as setLoopCount() does.
    constexpr u32 SWITCHES = ModeIgnoreGeometry | ModeVirtualFromStart;
    return (mode & ~SWITCHES) | (flags & SWITCHES);
}

// Defined here because the header only declares Metadata, and its unique_ptr needs the whole type
// to destroy it.
SoundI::SoundI() = default;
SoundI::~SoundI() = default;

void SoundI::forgetSystem() {
    m_system = nullptr;
    // The default group is a member of the system, so the pointer must go along with it.
    m_group = nullptr;
    for (SoundI* child : m_subSounds) {
        if (child) child->forgetSystem();
    }
}

i32 SoundI::release() {
    // The exchange lets just one call through, even if two threads release the sound at once.
    if (m_isReleasing.exchange(true)) return ResultBadHandle;
    while ((m_openState != OpenReady && m_openState != OpenFailed) || m_isBusy)
        PlatSleep(2);  // the loader is at it
    // Sub-sounds share the codec, so one that is released alone must not cancel the file under its
    // siblings.
    if (m_codec && m_codec->getFile() && !m_parent) m_codec->getFile()->cancel();
    if (m_system && m_system->isInitialised()) m_system->stopSound(this);
    for (SoundI* child : m_subSounds) {
        if (!child) continue;
        // Cleared first, or the child would call setSubSound() on this sound and change the slots
        // while they are being walked.
        child->m_parent = nullptr;
        child->release();
    }
    // Empties the parent's slot, so that no pointer to this sound is left there, and shortens its
    // sentence to match.
    if (m_parent) m_parent->setSubSound(m_indexInParent, nullptr);
    delete this;
    return ResultOk;
}

// ---- Settings ----
i32 SoundI::setDefaults(f32 frequency, f32 volume, f32 pan, i32 priority) {
    // Frequency is not clamped, as a negative one has a meaning; a volume of 1.5 becomes 1.
    m_defaults = {frequency, std::clamp(volume, 0.0f, 1.0f), std::clamp(pan, -1.0f, 1.0f),
                  std::clamp(priority, 0, 256)};
    return ResultOk;
}

i32 SoundI::setVariations(f32 frequency, f32 volume, f32 pan) {
    if (frequency >= 0) m_variations.frequency = frequency;
    if (volume >= 0) m_variations.volume = volume;
    if (pan >= 0) m_variations.pan = pan;
    return ResultOk;
}

i32 SoundI::set3DMinMaxDistance(f32 min, f32 max) {
    // Written as a negation so that NaN is refused too; equal distances are allowed.
    if (!(min >= 0 && max >= min)) return ResultBadParam;
    m_3D.minDistance = min;
    m_3D.maxDistance = max;
    return ResultOk;
}

i32 SoundI::set3DConeSettings(f32 insideAngle, f32 outsideAngle, f32 outsideVolume) {
    m_3D.insideAngle = std::clamp(insideAngle, 0.0f, 360.0f);
    m_3D.outsideAngle = std::clamp(outsideAngle, 0.0f, 360.0f);
    m_3D.outsideVolume = std::clamp(outsideVolume, 0.0f, 1.0f);
    return ResultOk;
}

i32 SoundI::set3DCustomRolloff(std::span<const RolloffPoint> points) {
    for (std::size_t i = 0; i < points.size(); ++i) {
        // Distances must strictly rise, so two points at one distance are refused. The check is
        // made only now, and later changes to the caller's array go unseen.
        if (i && !(points[i].distance > points[i - 1].distance)) return ResultBadParam;
        if (!(points[i].volume >= 0 && points[i].volume <= 1)) return ResultBadParam;
    }
    m_3D.rolloff = points;
    return ResultOk;
}

i32 SoundI::setMode(u32 flags) {
    // A hardware sound stays 2D or 3D as it was made; without these flags mergeModes() leaves that
    // group alone.
    if (m_mode & ModeHardware) flags &= ~(Mode2D | Mode3D);
    m_mode = mergeModes(m_mode, flags);
    return ResultOk;
}

i32 SoundI::setLoopCount(i32 count) {
    // setMode() is virtual, so for a sample with parts this reaches them too. The count is stored
    // only if the mode was accepted.
    SMIX_TRY(setMode((m_mode & (ModeIgnoreGeometry | ModeVirtualFromStart)) | (count ? ModeLoopNormal : ModeLoopOff)));
    m_loopCount = count;
    return ResultOk;
}

i32 SoundI::setLoopPoints(u32 start, u32 startUnit, u32 end, u32 endUnit) {
    u32 first = 0, last = 0;
    SMIX_TRY(toFrames(start, startUnit, &first));
    SMIX_TRY(toFrames(end, endUnit, &last));
    // The end is inclusive, and 0 or anything past the sound means its last frame: with 1000
    // frames, start 100 and end 0 give frames 100 to 999, a length of 900.
    if (!last || last >= m_length) last = m_length - 1;
    if (first >= m_length) first = 0;
    if (first >= last) return ResultBadParam;
    m_loopStart = first;
    m_loopLength = last - first + 1;
    return ResultOk;
}

i32 SoundI::getLoopPoints(u32* start, u32 startUnit, u32* end, u32 endUnit) const {
    if (start) SMIX_TRY(fromFrames(m_loopStart, startUnit, start));
    return end ? fromFrames(m_loopStart + m_loopLength - 1, endUnit, end) : ResultOk;
}

i32 SoundI::setSoundGroup(SoundGroupI* group) {
    if (!m_system) return ResultUninitialised;
    // The null case needs the system, which is why a sound that has lost it is turned away above.
    m_group = group ? group : &m_system->m_soundGroup;
    return ResultOk;
}

// ---- What it is ----
static u32 toWhole(f64 value) {  // a sound may be backwards by nature
    // Capped one below LENGTH_UNKNOWN, so that a very long time is not taken for an unknown
    // length.
    return static_cast<u32>(std::min(std::abs(value), f64{LENGTH_UNKNOWN - 1}));
}

i32 SoundI::toFrames(u32 value, u32 unit, u32* frames) const {
    switch (unit) {
        // Milliseconds go by the default frequency, so setDefaults() changes what they mean: 500
        // ms are 22050 frames at 44100, but 11025 at 22050.
        case UnitMs:
            *frames = toWhole(f64{m_defaults.frequency} * value / 1000);
            return ResultOk;
        case UnitPcm:
            *frames = value;
            return ResultOk;
        case UnitPcmBytes:
            return bytesToSamples(value, frames, m_channels, m_format);
        default:
            return ResultBadFormat;
    }
}

i32 SoundI::fromFrames(u32 frames, u32 unit, u32* value) const {
    switch (unit) {
        // A frequency of 0 would divide by zero, so it gives 0 ms.
        case UnitMs:
            *value = m_defaults.frequency != 0 ? toWhole(1000.0 * frames / m_defaults.frequency) : 0;
            return ResultOk;
        case UnitPcm:
            *value = frames;
            return ResultOk;
        case UnitPcmBytes:
            return samplesToBytes(frames, value, m_channels, m_format);
        default:
            return ResultBadFormat;
    }
}

i32 SoundI::getName(char* text, i32 length) const {
    if (!text || length <= 0) return ResultBadParam;
    // At most 256 is passed as the size, however large the caller says the buffer is.
    StrCopy(text, m_isNamed ? m_name.c_str() : "(null)", static_cast<u32>(std::min(length, 256)));
    return ResultOk;
}

i32 SoundI::getLength(u32* length, u32 unit) const {
    if (!length) return ResultBadParam;
    if (unit == UnitSentence) {
        *length = static_cast<u32>(m_sentence.size());
    } else if (unit & (UnitMs | UnitPcm | UnitPcmBytes)) {
        *length = LENGTH_UNKNOWN;
        // An unknown length is returned as it stands, with success, in each of these units;
        // converting it would make it look like a real one.
        if (m_length != LENGTH_UNKNOWN) return fromFrames(m_length, unit, length);
    } else {
        return m_codec ? m_codec->getLength(length, unit) : ResultBadParam;
    }
    return ResultOk;
}

i32 SoundI::getFormat(i32* type, i32* format, i32* channels, i32* bits) const {
    if (type) *type = m_type;
    if (format) *format = m_format;
    if (channels) *channels = m_channels;
    if (bits) *bits = formatBits(m_format);
    return ResultOk;
}

Metadata* SoundI::getMetadata() const {
    // While there is a codec its tags count, so sub-sounds that share it show the same ones;
    // m_metadata serves once it is gone.
    return m_codec ? m_codec->m_metadata.get() : m_metadata.get();
}

i32 SoundI::getNumTags(i32* tags, i32* updated) const {
    i32 counts[2] = {};
    if (const Metadata* metadata = getMetadata()) metadata->count(&counts[0], &counts[1]);
    if (tags) *tags = counts[0];
    if (updated) *updated = counts[1];
    return ResultOk;
}

i32 SoundI::getTag(const char* name, i32 index, const Tag** tag) const {
    Metadata* metadata = getMetadata();
    return metadata ? metadata->getTag(name, index, tag) : ResultTagNotFound;
}

i32 SoundI::getOpenState(i32* state, i32* percentBuffered) const {
    // Read once, since a loader may change it meanwhile and the tests below must agree with each
    // other.
    const i32 openState = m_openState;
    const bool isReadable = openState == OpenReady || openState == OpenBuffering;
    const File* file = isReadable && m_codec ? m_codec->getFile() : nullptr;
    const bool isPlaying = isStream() && static_cast<const Stream*>(this)->isPlaying();
    if (state) *state = isPlaying && openState == OpenReady ? i32{OpenPlaying} : openState;
    if (percentBuffered) *percentBuffered = file ? file->getPercentBuffered() : 0;
    // The state is filled in even when this returns the loader's error.
    return m_request ? m_request->result.load() : ResultOk;
}

// ---- Sync points ----
i32 SoundI::addSyncPoint(u32 offset, u32 unit, const char* name, SyncPoint** point) {
    u32 frame = 0;
    if (toFrames(offset, unit, &frame)) return ResultBadParam;
    auto made = std::make_unique<SyncPoint>(SyncPoint{frame, name ? name : ""});
    if (point) *point = made.get();
    // Keeps the list sorted, with equal offsets in the order they were added. The points are
    // allocated one by one, so the pointer given out stays valid while the list grows.
    const auto next = std::ranges::upper_bound(m_syncPoints, frame, {}, [](const auto& each) { return each->offset; });
    m_syncPoints.insert(next, std::move(made));
    return ResultOk;
}

i32 SoundI::deleteSyncPoint(const SyncPoint* point) {
    return std::erase_if(m_syncPoints, [&](const auto& each) { return each.get() == point; }) ? ResultOk
                                                                                              : ResultBadParam;
}

// ---- Sub-sounds ----
i32 SoundI::checkSubSound(const SoundI& sound) const {
    constexpr u32 KIND = ModeHardware | ModeSoftware;
    if (sound.isStream() != isStream() || (sound.m_mode & KIND) != (m_mode & KIND)) return ResultSubsoundMode;
    // A sound without a format yet takes any; setSentence() then adopts that of the first
    // sub-sound it meets, and the rest must match it.
    if (m_format && (sound.m_format != m_format || sound.m_channels != m_channels)) return ResultBadFormat;
    return m_mode & ModeSoftware || isStream() ? ResultOk : ResultNeedsSoftware;
}

i32 SoundI::setSubSound(i32 index, SoundI* sound) {
    if (index < 0 || index >= getNumSubSounds()) return ResultBadParam;
    // A sound has one parent at most, so even setting it again in its own slot is refused.
    if (sound && sound->m_parent) return ResultSubsoundAllocated;
    if (!m_sentence.empty() && sound) SMIX_TRY(checkSubSound(*sound));

    if (m_system) m_system->m_graph.lockDSP();  // it may be playing
    SoundI*& slot = m_subSounds[static_cast<u32>(index)];
    // The sound that was here is detached, not destroyed; whoever replaces it must release it.
    if (slot) slot->m_parent = nullptr;
    slot = sound;
    if (sound) {
        sound->m_parent = this;
        sound->m_indexInParent = index;
    }
    // A copy, because applySentence() needs the old sentence intact to pass it on. One sub-sound
    // may occur in several entries, and an empty slot counts 0 frames.
    std::vector<Entry> sentence = m_sentence;
    for (Entry& entry : sentence) {
        if (entry.subSound == index) entry.length = sound ? sound->m_length : 0;
    }
    if (!sentence.empty()) applySentence(std::move(sentence));
    if (m_system) m_system->m_graph.unlockDSP();
    return ResultOk;
}

i32 SoundI::getSubSound(i32 index, SoundI** sound) const {
    if (!sound || index < 0 || index >= getNumSubSounds()) return ResultBadParam;
    *sound = m_subSounds[static_cast<u32>(index)];
    return ResultOk;
}

i32 SoundI::setSentence(std::span<const i32> order) {
    if (m_subSounds.empty()) return ResultBadParam;
    std::vector<i32> all;
    if (order.empty()) {
        for (i32 i = 0; i < getNumSubSounds(); ++i)
            all.push_back(i);
        // The span points into all, which therefore has to outlive the loop below.
        order = all;
    }
    std::vector<Entry> sentence;
    for (const i32 index : order) {
        SoundI* sound = nullptr;
        SMIX_TRY(getSubSound(index, &sound));
        if (sound) {
            SMIX_TRY(checkSubSound(*sound));
            if (!m_format) {
                m_format = sound->m_format;
                m_channels = sound->m_channels;
                m_defaults.frequency = sound->m_defaults.frequency;
            }
        }
        sentence.push_back({index, sound ? sound->m_length : 0});
    }
    // Locked only after every check, as an early return above would otherwise leave the mixer
    // locked.
    if (m_system) m_system->m_graph.lockDSP();
    applySentence(std::move(sentence));
    if (m_system) m_system->m_graph.unlockDSP();
    return ResultOk;
}

void SoundI::applySentence(std::vector<Entry> sentence) {
    // After the swap the parameter holds the old order, which updateSentence() gets along with the
    // sound. The caller must hold the DSP lock if there is a system.
    std::swap(m_sentence, sentence);
    m_length = 0;
    for (const Entry& entry : m_sentence)
        m_length += entry.length;
    // Loop points from before may lie outside the new length, so the loop becomes the whole sound.
    m_loopStart = 0;
    m_loopLength = m_length;
    if (m_system) m_system->updateSentence(this, sentence);
}

u32 SoundI::findEntry(u32 frame, u32* frameInEntry) const {
    u32 index = 0;
    // With lengths 1000, 0 and 500, frame 1200 passes the first entry, skips the empty one and
    // gives entry 2, frame 200. A frame past the end stays in the last entry, with the excess in
    // frameInEntry.
    while (index + 1 < m_sentence.size() && frame >= m_sentence[index].length)
        frame -= m_sentence[index++].length;
    *frameInEntry = frame;
    return index;
}

// ---- Data ----
i32 SoundI::readData(void* buffer, u32 bytes, u32* done) {
    if (done) *done = 0;
    if (!m_codec) return ResultPluginMissing;
    if (!buffer) return ResultBadParam;
    constexpr u32 PIECE = 16384;
    u8* to = static_cast<u8*>(buffer);
    u32 total = 0;
    i32 result = ResultOk;
    while (total < bytes && !result) {
        u32 read = 0;
        result = m_codec->read(to + total, std::min(bytes - total, PIECE), &read);
        // End of file is no failure here: bytes that came with it are still counted, and the
        // caller gets both them and ResultFileEof. After another error, done stays 0.
        if (result && result != ResultFileEof) return result;
        if (m_pcmRead && read) SMIX_TRY(m_pcmRead(this, to + total, read));
        total += read;
        // A codec that gives nothing and reports no error would otherwise keep the loop running
        // for ever.
        if (!read) break;
    }
    if (done) *done = total;
    return result;
}

i32 SoundI::seekData(u32 frame) {
    if (!m_codec) return ResultPluginMissing;
    // The shared codec has to be told which sub-sound is meant; a sound without a parent is number
    // 0.
    const i32 subSound = m_parent ? m_indexInParent : 0;
    SMIX_TRY(m_codec->setPosition(subSound, frame, UnitPcm));
    return m_pcmSetPosition ? m_pcmSetPosition(this, subSound, frame, UnitPcm) : ResultOk;
}

}  // namespace Smix
