/*
 * Does what all codecs share, around the methods that each kind supplies: it checks arguments,
 * converts units and keeps track of the current subsound. Opening has to come first, as it stores
 * the file that later calls use. Tags come from the codec itself or from its file after a read,
 * and gather in a list that remembers which of them have not been read since they last changed.
 */
#include "Mixer/File/CodecInternal.h"

#include <algorithm>


namespace Smix {

// ---- Codec ----

i32 Codec::open(File* file, u32 mode, const CreateSoundExInfo* info) {
    m_file = file;
    m_mode = mode;
    return onOpen(mode, info);
}

i32 Codec::read(void* data, u32 bytes, u32* done) {
    *done = 0;
    const i32 result = onRead(data, bytes, done);
    // The end of the file counts too, since its last bytes may have brought tags along.
    if (!result || result == ResultFileEof) harvestTags();
    return result;
}

void Codec::harvestTags() {
    Metadata tags;
    if (!m_file || !m_file->takeMetadata(&tags)) return;
    if (!m_metadata) m_metadata = std::make_unique<Metadata>();
    m_metadata->merge(tags);
}

void Codec::addTag(i32 type, const char* name, std::span<const u8> data, i32 dataType, bool isUnique) {
    if (!m_metadata) m_metadata = std::make_unique<Metadata>();
    m_metadata->addTag(type, name, data, dataType, isUnique);
}

// Where there are fewer formats than subsounds, the last format serves the rest: with a single
// one, subsound 7 gets format 0.
i32 Codec::getWaveFormat(i32 subSound, WaveFormat* format) const {
    if (m_waveFormats.empty()) return ResultInternal;
    if (subSound < 0 || subSound >= std::max(m_subSoundCount, 1)) return ResultBadParam;
    *format = m_waveFormats[std::min<std::size_t>(subSound, m_waveFormats.size() - 1)];
    return ResultOk;
}

i32 Codec::setPosition(i32 subSound, u32 position, u32 unit) {
    if (m_subSoundCount && subSound >= m_subSoundCount) return ResultBadParam;
    if (subSound < 0) subSound = m_currentSubSound;
    // Without subsounds, whatever index was passed means the file's one sound.
    if (!m_subSoundCount) subSound = 0;
    WaveFormat format;
    SMIX_TRY(getWaveFormat(subSound, &format));
    // A unit that the codec doesn't understand is turned into frames: 1500 ms at 44100 Hz become
    // frame 66150. Raw bytes have no such conversion and are refused.
    if (!(getUnits() & unit)) {
        if (unit == UnitMs)
            position = static_cast<u32>(f64{format.frequency} * position / 1000);
        else if (unit != UnitPcmBytes || bytesToSamples(position, &position, format.channels, format.format))
            return ResultBadFormat;
        unit = UnitPcm;
        if (!(getUnits() & unit)) return ResultBadFormat;
    }
    const i32 result = onSetPosition(subSound, position, unit);
    // The end of the file is a valid place to stand, so reaching it counts as success.
    if (result && result != ResultFileEof) return result;
    m_currentSubSound = subSound;
    return ResultOk;
}

i32 Codec::getPosition(u32* position, u32 unit) {
    if (unit == UnitRawBytes) {
        *position = m_file->tell() - m_dataOffset;
        return ResultOk;
    }
    return onGetPosition(position, unit);
}

i32 Codec::getLength(u32* length, u32 unit) {
    *length = 0;
    if (unit != UnitRawBytes) return onGetLength(length, unit);
    WaveFormat format;
    SMIX_TRY(getWaveFormat(m_currentSubSound, &format));
    *length = format.lengthBytes;
    return ResultOk;
}

// ---- Tags ----

void Metadata::addTag(i32 type, const char* name, std::span<const u8> data, i32 dataType, bool isUnique) {
    const auto same =
        std::ranges::find_if(m_tags, [&](const Tag& tag) { return tag.type == type && tag.name == name; });
    Tag& tag = isUnique && same != m_tags.end() ? *same : m_tags.emplace_back();
    tag.type = type;
    tag.dataType = dataType;
    tag.name = name;
    tag.data.assign(data.begin(), data.end());
    tag.isUpdated = true;
    tag.isUnique = isUnique;
}

// Goes through addTag, so that unique tags replace their predecessors and each tag taken over
// counts as changed.
void Metadata::merge(Metadata& other) {
    for (Tag& tag : other.m_tags)
        addTag(tag.type, tag.name.c_str(), tag.data, tag.dataType, tag.isUnique);
    other.m_tags.clear();
}

void Metadata::count(i32* tags, i32* updated) const {
    *tags = static_cast<i32>(m_tags.size());
    *updated = static_cast<i32>(std::ranges::count(m_tags, true, &Tag::isUpdated));
}

// The answer points into the list itself, so it must not be kept beyond the next addTag or merge.
i32 Metadata::getTag(const char* name, i32 index, const Tag** found) {
    for (Tag& tag : m_tags) {
        if (name && tag.name != name) continue;
        // The index counts down over the tags whose name fits: with 2, two are passed over and the
        // third is returned.
        if (index < 0 ? !tag.isUpdated : index-- > 0) continue;
        tag.isUpdated = false;
        *found = &tag;
        return ResultOk;
    }
    return ResultTagNotFound;
}

}  // namespace Smix
