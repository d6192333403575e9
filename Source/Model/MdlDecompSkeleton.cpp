/*
 * Turns a stored skeleton into its expanded form in three stages. A reader object first walks the
 * sections in stored order and keeps each as a view into the input or as a decoded array.
 * MdlBloatCombineSkeletons may then change the sequences and events, and last everything is
 * written in expanded order. The header goes out twice, first to hold its place and at the end
 * with the final counts. The stored bytes must stay alive throughout, since several sections are
 * copied from them only at the end.
 */
#include <algorithm>
#include <cstddef>
#include <vector>

#include "Base/Log.h"
#include "Model/MdlDecompInternal.h"

// The skeleton of a stored model: a header, the extents, then the sections that its flags announce. The expanded form
// has them in another order. Keys are decoded, and every sound finds its sequence.

namespace {

// The bits only tell whether a section is there. The order in which sections lie is that of the
// reads in Expand, not that of the bits.
enum ESection : u32 {
    SECTION_ACTION_POINTS = 0x8,
    SECTION_GEO_ANIMS = 0x10,
    SECTION_UV_ANIMS = 0x20,
    SECTION_COLOR_TRACKS = 0x40,
    SECTION_VIS_TRACKS = 0x80,
    SECTION_EVENTS = 0x100,
    SECTION_SOUNDS = 0x200,
    SECTION_FLOAT_TRACKS = 0x400,
    SECTION_CONST_FLOAT_TRACKS = 0x800,
    SECTION_CONST_VECTOR_TRACKS = 0x1000,
    SECTION_CONST_BYTE_TRACKS = 0x2000,
    SECTION_DEFORMERS = 0x4000,
    SECTION_SPAWNS = 0x8000,
};

// The stored header is the beginning of the expanded one.
constexpr u32 STORED_HEADER_BYTES = offsetof(MdlFileSkeleton, geoAnimCount);
// Eleven fields of four bytes each come before geoAnimCount. The counts from there on are not in
// the stored header, so they start at zero and are filled in as the sections are read.
static_assert(STORED_HEADER_BYTES == 44);

constexpr u32 SOUND_WIDE_VARIANT = 0x10000;  // in the word with the number of sounds
// Tested only after the lookup by id has failed, so a sequence that really had this id would win.
constexpr u32 SOUND_WITHOUT_SEQUENCE = 0xD3BDF2C9;
constexpr u32 SOUND_AMBIENT_INDEX = 0x10000;  // in place of a sequence

// Keeps a sound with its unresolved reference, because the index of its sequence is known only
// once the sequences have been combined.
struct StoredSound {
    u32 sequenceId;
    u32 variant;  // which of the sequences with this id
    MdlFileSound sound;
};

class CSkeletonReader {
public:
    CSkeletonReader(std::span<const u8> stored, TArray<u8>* out) : m_reader(stored), m_writer(*out), m_out(out) {}
    bool Expand(HRiff source, u32 fileId, MdlSkeletonResult* result);

private:
    bool Has(u32 section) const { return m_header.sectionFlags & section; }
    // Stored counts take 32 bits even where the header field is narrower. A count of 300 read as
    // u8 would be cut to 44, which differs from 300, so the reader fails and Expand returns false
    // at its final check.
    template <class T>
    T ReadCount() {  // with as many bits as the header has for it
        const u32 count = m_reader.Read<u32>();
        if (count != static_cast<T>(count)) m_reader.Fail();
        return static_cast<T>(count);
    }
    // Without the section the view stays empty and the count is 0, so the later write adds
    // nothing.
    template <class T>
    T ReadTracks(u32 section, const MdlRecordLayout& layout, std::span<const u8>* tracks) {  // answers their number
        if (!Has(section)) return 0;
        const T count = ReadCount<T>();
        *tracks = MdlReadRecords(m_reader, count, layout);
        return count;
    }
    // Times are stored as variable-length differences of differences and become 32-bit words,
    // while the values follow as they are. The output so has all times first and then all values,
    // as the expanded records want it.
    template <class T>
    void ReadKeys(u32 count, TArray<u8>* keys) {
        ExpandUnsignedDeltaDeltaVLEToDword(m_reader, count, keys);
        keys->Append(m_reader.Bytes(count * sizeof(T)));
    }
    void ReadGeoAnims();
    void ReadUvAnims();
    void ReadSequences(u32 count);
    void ReadSounds();
    void ReadSpawns();
    void WriteSounds(u32 fileId);

    CByteReader m_reader;
    CByteWriter m_writer;
    TArray<u8>* const m_out;
    MdlFileSkeleton m_header = {};
    // The stored form has each animation directly followed by its keys, the expanded one all
    // animations and then all keys. Two buffers for each kind pull them apart in one pass.
    TArray<u8> m_geoAnims, m_geoAnimKeys, m_uvAnims, m_uvAnimKeys;
    TArray<u8> m_events;
    // Must be ordered by id when WriteSounds runs, since it searches by halving.
    TArray<MdlFileSequence> m_sequences;
    TArray<StoredSound> m_sounds;
    std::span<const u8> m_keyedSounds;
    TArray<u32> m_spawns;
};

void CSkeletonReader::ReadGeoAnims() {
    m_header.geoAnimCount = m_reader.Read<u32>();
    m_header.finalPopCount = m_reader.Read<i32>();
    // Testing the reader in each round ends the loop early when a count promises more than the
    // input holds.
    for (u32 i = 0; i < m_header.geoAnimCount && m_reader.IsOk(); ++i) {
        m_geoAnims.Append(m_reader.Bytes(sizeof(MdlFileGeoAnim)));
        const auto keys = m_reader.Read<MdlFileGeoAnimKeys>();
        // The three key counts go in front of the keys, so that a loader knows how many of each
        // follow.
        CByteWriter(m_geoAnimKeys).Write(keys);
        ReadKeys<Coord3f>(keys.positionKeyCount, &m_geoAnimKeys);
        ExpandRotationKeys(m_reader, keys.rotationKeyCount, &m_geoAnimKeys);
        ReadKeys<Coord3f>(keys.scaleKeyCount, &m_geoAnimKeys);
    }
}

void CSkeletonReader::ReadUvAnims() {
    m_header.uvAnimCount = m_reader.Read<u32>();
    m_header.uvWord = m_reader.Read<u32>();
    for (u32 i = 0; i < m_header.uvAnimCount && m_reader.IsOk(); ++i) {
        m_uvAnims.Append(m_reader.Bytes(sizeof(MdlFileUvAnim)));
        const auto keys = m_reader.Read<MdlFileUvAnimKeys>();
        CByteWriter(m_uvAnimKeys).Write(keys);
        ReadKeys<Coord3f>(keys.translationKeyCount, &m_uvAnimKeys);
        ReadKeys<Coord3f>(keys.scaleKeyCount, &m_uvAnimKeys);
    }
}

void CSkeletonReader::ReadSequences(u32 count) {
    // A skeleton needs at least one sequence; with none the expansion fails.
    if (!count) m_reader.Fail();
    for (u32 i = 0; i < count && m_reader.IsOk(); ++i) {
        // skelIndex stays 0, which means this skeleton. The value is stored before loopStart,
        // though the expanded record has them the other way round.
        MdlFileSequence sequence = {};
        sequence.id = m_reader.Read<u32>();
        sequence.start = m_reader.Read<u32>();
        sequence.end = m_reader.Read<u32>();
        sequence.firstEvent = m_reader.Read<u8>();
        sequence.endEvent = m_reader.Read<u8>();
        sequence.value = m_reader.Read<f32>();
        sequence.loopStart = m_reader.Read<i32>();
        m_sequences.Add(sequence);
    }
}

void CSkeletonReader::ReadSounds() {
    // The low 16 bits are the number of sounds and bit 16 is the width of their variants: 0x10003
    // means three sounds with variants of two bytes.
    const u32 word = m_reader.Read<u32>();
    m_header.keyedSoundCount = m_reader.Read<u32>();
    for (u32 i = 0; i < (word & 0xFFFF) && m_reader.IsOk(); ++i) {
        StoredSound stored = {};
        stored.sound.time = m_reader.Read<i32>();
        stored.sequenceId = m_reader.Read<u32>();
        stored.variant = word & SOUND_WIDE_VARIANT ? m_reader.Read<u16>() : m_reader.Read<u8>();
        stored.sound.pathIndex = m_reader.Read<u8>();
        stored.sound.range = m_reader.Read<f32>();
        stored.sound.x = m_reader.Read<i16>();
        stored.sound.y = m_reader.Read<i16>();
        stored.sound.z = m_reader.Read<i16>();
        m_sounds.Add(stored);
    }
    m_keyedSounds = m_reader.Bytes(m_header.keyedSoundCount * sizeof(MdlFileKeyedSound));
}

// Turns columns into records: for two spawns the stored times t0 t1, bytes a0 a1 and bytes b0 b1
// become the words t0 t1 a0 b0 a1 b1.
void CSkeletonReader::ReadSpawns() {
    m_header.spawnCount = ReadCount<u16>();
    m_reader.ReadArray(&m_spawns, m_header.spawnCount);
    const std::span<const u8> first = m_reader.Bytes(m_header.spawnCount), second = m_reader.Bytes(m_header.spawnCount);
    // The loop indexes both columns up to the count, so it must not run after a failed read.
    if (!m_reader.IsOk()) return;
    for (u32 i = 0; i < m_header.spawnCount; ++i) {
        m_spawns.Add(first[i]);
        m_spawns.Add(second[i]);
    }
}

// Needs the combined sequences, because the written indices refer to them. It also sets
// soundCount, so it has to come before the header is overwritten.
void CSkeletonReader::WriteSounds(u32 fileId) {
    struct Sound {
        u32 sequence;
        MdlFileSound sound;
    };
    std::vector<Sound> kept;
    for (const StoredSound& stored : m_sounds) {
        const MdlFileSequence* const first =
            std::lower_bound(m_sequences.begin(), m_sequences.end(), stored.sequenceId,
                             [](const MdlFileSequence& sequence, u32 id) { return sequence.id < id; });
        // The search finds the first sequence with the id and the variant counts on from there.
        // With ids 4, 7, 7, 9 the sound 7:1 gets index 2, while 7:2 lands on id 9 and is dropped
        // with a message. The bounds check also covers an id beyond the last.
        const u32 index = static_cast<u32>(first - m_sequences.begin()) + stored.variant;
        if (index < m_sequences.Count() && m_sequences[index].id == stored.sequenceId) {
            kept.push_back({index, stored.sound});
        } else if (stored.sequenceId == SOUND_WITHOUT_SEQUENCE) {
            kept.push_back({SOUND_AMBIENT_INDEX, stored.sound});
            // With equal times the stable sort leaves ambient sounds in their stored order.
            kept.back().sound.time = 0;
        } else {
            LogMsg(LOG_ERROR, "Model (%S): Sound effect missing sequence %u:%u", MdlGetDisplayName(fileId).c_str(),
                   stored.sequenceId, stored.variant);
        }
    }
    // The expanded form wants ascending sequence indices; within a sequence the sounds go by time.
    std::stable_sort(kept.begin(), kept.end(), [](const Sound& a, const Sound& b) {
        return a.sequence != b.sequence ? a.sequence < b.sequence : a.sound.time < b.sound.time;
    });
    m_header.soundCount = static_cast<u32>(kept.size());
    for (const Sound& sound : kept)
        m_writer.Write(sound.sequence);
    for (const Sound& sound : kept)
        m_writer.Write(sound.sound);
    m_writer.WriteBytes(m_keyedSounds);
}

bool CSkeletonReader::Expand(HRiff source, u32 fileId, MdlSkeletonResult* result) {
    const u32 headerPlace = m_writer.Position();
    if (!m_reader.ReadTo(&m_header, STORED_HEADER_BYTES)) return false;
    // Only holds the place, as most counts are still unknown.
    m_writer.Write(m_header);
    const std::span<const u8> extents = m_reader.Bytes(std::size_t{m_header.extentsCount} * sizeof(MdlFileExtents));
    if (!m_reader.IsOk()) return false;
    result->extentsCount = m_header.extentsCount;
    result->extents.Assign(extents);

    // Everything is read before it is written.
    std::span<const u8> actionPoints;
    if (Has(SECTION_ACTION_POINTS)) {
        m_header.actionPointCount = m_reader.Read<u32>();
        actionPoints = m_reader.Bytes(std::size_t{m_header.actionPointCount} * sizeof(MdlFileActionPoint));
    }
    if (Has(SECTION_GEO_ANIMS)) ReadGeoAnims();
    if (Has(SECTION_EVENTS)) {
        m_header.eventCount = ReadCount<u16>();
        m_events.Assign(m_reader.Bytes(m_header.eventCount * MDL_EVENT_BYTES));
    }
    ReadSequences(m_header.seqCount);
    std::span<const u8> deformers, colorTracks, constFloats, constBytes, constVectors, visTracks, floatTracks;
    m_header.deformerCount = ReadTracks<u16>(SECTION_DEFORMERS, MDL_DEFORMERS, &deformers);
    // A deformer section that is announced but empty is refused.
    if (Has(SECTION_DEFORMERS) && !m_header.deformerCount) return false;
    if (Has(SECTION_SOUNDS)) ReadSounds();
    m_header.colorTrackCount = ReadTracks<u16>(SECTION_COLOR_TRACKS, MDL_WORD_TRACKS, &colorTracks);
    if (Has(SECTION_UV_ANIMS)) ReadUvAnims();
    m_header.constFloatTrackCount = ReadTracks<u8>(SECTION_CONST_FLOAT_TRACKS, MDL_WORD_TRACKS, &constFloats);
    m_header.constByteTrackCount = ReadTracks<u8>(SECTION_CONST_BYTE_TRACKS, MDL_BYTE_TRACKS, &constBytes);
    m_header.constVectorTrackCount = ReadTracks<u8>(SECTION_CONST_VECTOR_TRACKS, MDL_VECTOR_TRACKS, &constVectors);
    if (Has(SECTION_SPAWNS)) ReadSpawns();
    m_header.visTrackCount = ReadTracks<u32>(SECTION_VIS_TRACKS, MDL_VIS_TRACKS, &visTracks);
    m_header.floatTrackCount = ReadTracks<u8>(SECTION_FLOAT_TRACKS, MDL_WORD_TRACKS, &floatTracks);
    // Bytes left over are an error just like missing ones, so a section read with the wrong size
    // does not pass unnoticed.
    if (!m_reader.IsOk() || !m_reader.IsAtEnd()) return false;

    MdlBloatCombineSkeletons(source, fileId, m_header, &m_events, &m_sequences, result);
    // Combining may have changed both lists, so the counts are taken anew from what will be
    // written.
    m_header.eventCount = static_cast<u16>(m_events.Count() / MDL_EVENT_BYTES);
    m_header.seqCount = m_sequences.Count();

    m_writer.WriteBytes(extents);
    m_writer.WriteBytes(actionPoints);
    m_writer.WriteBytes(m_geoAnims.Span());
    m_writer.WriteBytes(m_geoAnimKeys.Span());
    m_writer.WriteBytes(visTracks);
    m_writer.WriteBytes(m_events.Span());
    m_writer.WriteArray<MdlFileSequence>(m_sequences.Span());
    m_writer.WriteBytes(deformers);
    WriteSounds(fileId);
    m_writer.WriteBytes(m_uvAnims.Span());
    m_writer.WriteBytes(m_uvAnimKeys.Span());
    for (const auto& tracks : {colorTracks, floatTracks, constFloats, constBytes, constVectors})
        m_writer.WriteBytes(tracks);
    m_writer.WriteArray<u32>(m_spawns.Span());
    m_writer.Overwrite(headerPlace, m_header);
    return true;
}

}  // namespace

// Measures records of varying length without copying them, and answers the bytes they cover. With
// a header of 8 bytes and elements of 8, a record with 3 elements takes 8 + 24 = 32 bytes. A
// failed read gives an empty view.
std::span<const u8> MdlReadRecords(CByteReader& reader, u32 count, const MdlRecordLayout& layout) {
    const std::span<const u8> rest = reader.Rest();
    for (u32 i = 0; i < count && reader.IsOk(); ++i) {
        CByteReader header = reader.Part(layout.headerBytes);
        header.Skip(layout.countOffset);
        reader.Skip(std::size_t{header.Read<u32>()} * layout.elementBytes);
    }
    return reader.IsOk() ? rest.first(rest.size() - reader.Left()) : std::span<const u8>();
}

bool MdlDecompSkeleton(HRiff source, u32 fileId, std::span<const u8> stored, TArray<u8>* out,
                       MdlSkeletonResult* result) {
    // Four bytes or fewer count as no skeleton at all: that is a success, with out and result
    // untouched.
    if (stored.size() <= 4) return true;
    // A separate reader, so that Expand still begins at the first byte. Input too short for these
    // flags is caught there, when the header is read.
    CByteReader reader(stored);
    reader.Skip(offsetof(MdlFileSkeleton, classFlags));
    result->linkFlags = reader.Read<u32>();
    return CSkeletonReader(stored, out).Expand(source, fileId, result);
}
