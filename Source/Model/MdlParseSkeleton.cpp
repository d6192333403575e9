#include <algorithm>

#include "Model/MdlParseInternal.h"

namespace {

constexpr u32 MAX_TICKS = 1 << 30;  // of sequences: three hours, and far from where sums would overflow
constexpr u32 KEY_ALIGN = 4;        // times, so that the values lie at multiples of 16 bytes

// What hangs on a body is scaled by these, which keeps within what ModelSetScale takes.
constexpr f32 MAX_SIZE = 100000, MAX_DEFAULT_SCALE = 100;

// What is no number becomes the least one.
f32 Limit(f32 value, f32 least, f32 most) {
    return std::min(std::max(least, value), most);
}

// What the keys of one channel take in memory.
u32 KeyBytes(u32 count) {
    return ((count + KEY_ALIGN - 1) / KEY_ALIGN * KEY_ALIGN) * sizeof(i32) + count * sizeof(Coord4f);
}

class CSkeletonReader {
public:
    CSkeletonReader(CModelSkeleton* skeleton, MdlSkeletonData* data, std::span<const u8> chunk)
        : m_out(*skeleton), m_data(*data), m_reader(chunk) {}
    u32 Read();

private:
    bool ReadExtents();
    bool AreActionPointsOnBones() const;
    MdlKeys ReadKeys(u32 count, u32 floats, u8** memory);
    bool ReadGeoAnims();
    bool ReadVisTracks();
    bool ReadEvents();
    bool ReadSequences();
    bool ReadDeformers();
    bool ReadSounds();
    bool ReadUvAnims();
    template <class V>
    bool ReadTracks(std::vector<TMdlTrack<V>>* tracks, u32 count);
    bool ReadSpawns();
    bool IsStatic() const;

    CModelSkeleton& m_out;
    MdlSkeletonData& m_data;
    CByteReader m_reader;
    MdlFileSkeleton m_header = {};
};

bool CSkeletonReader::ReadExtents() {
    std::vector<MdlFileExtents> records;
    if (!MdlReadVector(m_reader, &records, m_header.extentsCount)) return false;
    for (MdlFileExtents& record : records) {
        record.radius = Limit(record.radius, 0, MAX_SIZE);
        record.top = Limit(record.top, -MAX_SIZE, MAX_SIZE);
        record.bottom = Limit(record.bottom, -MAX_SIZE, MAX_SIZE);
    }
    if (records.empty()) return true;
    for (MdlExtents& extents : m_out.m_extents)
        extents = {records[0].radius, records[0].top, records[0].bottom};
    for (const MdlFileExtents& record : records)
        if (record.set < MODEL_EXTENTS_SETS) m_out.m_extents[record.set] = {record.radius, record.top, record.bottom};
    return true;
}

bool CSkeletonReader::AreActionPointsOnBones() const {
    return std::all_of(m_out.m_actionPoints.begin(), m_out.m_actionPoints.end(),
                       [&](const MdlFileActionPoint& point) { return point.transform < m_out.m_geoAnims.size(); });
}

// ---- Keys: every channel gets its times and its values as MdlKeys lays them out ----

MdlKeys CSkeletonReader::ReadKeys(u32 count, u32 floats, u8** memory) {
    if (!count) return {};
    MdlKeys keys = {reinterpret_cast<const i32*>(*memory), count};
    u8* value = *memory + KeyBytes(count) - count * sizeof(Coord4f);
    m_reader.ReadTo(*memory, count * sizeof(i32));
    for (u32 i = 0; i < count; ++i, value += sizeof(Coord4f))
        m_reader.ReadTo(value, floats * sizeof(f32));
    *memory += KeyBytes(count);
    return keys;
}

bool CSkeletonReader::ReadGeoAnims() {
    std::vector<MdlFileGeoAnim> records;
    if (!m_header.geoAnimCount || !MdlReadVector(m_reader, &records, m_header.geoAnimCount)) return false;
    std::size_t bytes = 0;
    CByteReader sizes = m_reader;
    for (u32 i = 0; i < records.size(); ++i) {
        const auto counts = sizes.Read<MdlFileGeoAnimKeys>();
        sizes.Skip(16 * counts.positionKeyCount + 20 * counts.rotationKeyCount + 16 * counts.scaleKeyCount);
        bytes += KeyBytes(counts.positionKeyCount) + KeyBytes(counts.rotationKeyCount) + KeyBytes(counts.scaleKeyCount);
    }
    if (!sizes.IsOk()) return false;

    m_data.geoAnimKeys.resize(bytes);
    u8* memory = m_data.geoAnimKeys.data();
    for (const MdlFileGeoAnim& record : records) {
        const auto counts = m_reader.Read<MdlFileGeoAnimKeys>();
        MdlGeoAnim& anim = m_out.m_geoAnims.emplace_back(MdlGeoAnim{record.pivot, record.flags, {}, {}, {}});
        anim.position = ReadKeys(counts.positionKeyCount, 3, &memory);
        anim.rotation = ReadKeys(counts.rotationKeyCount, 4, &memory);
        anim.scale = ReadKeys(counts.scaleKeyCount, 3, &memory);
    }
    return m_reader.IsOk();
}

bool CSkeletonReader::ReadUvAnims() {
    std::vector<MdlFileUvAnim> records;
    if (!MdlReadVector(m_reader, &records, m_header.uvAnimCount)) return false;
    std::size_t bytes = 0;
    CByteReader sizes = m_reader;
    for (u32 i = 0; i < records.size(); ++i) {
        const auto counts = sizes.Read<MdlFileUvAnimKeys>();
        sizes.Skip(16 * (counts.translationKeyCount + counts.scaleKeyCount));
        bytes += KeyBytes(counts.translationKeyCount) + KeyBytes(counts.scaleKeyCount);
    }
    if (!sizes.IsOk()) return false;

    m_data.uvAnimKeys.resize(bytes);
    u8* memory = m_data.uvAnimKeys.data();
    for (const MdlFileUvAnim& record : records) {
        const auto counts = m_reader.Read<MdlFileUvAnimKeys>();
        MdlUvAnim& anim = m_out.m_uvAnims.emplace_back(MdlUvAnim{record.offset, record.flags, record.id, {}, {}});
        anim.translation = ReadKeys(counts.translationKeyCount, 3, &memory);
        anim.scale = ReadKeys(counts.scaleKeyCount, 3, &memory);
    }
    return m_reader.IsOk();
}

// ---- Tracks ----

bool CSkeletonReader::ReadVisTracks() {
    for (u32 i = 0; i < m_header.visTrackCount; ++i) {
        const auto record = m_reader.Read<MdlFileVisTrack>();
        MdlVisTrack& track = m_data.visTracks.emplace_back(MdlVisTrack{record.flags, record.initialState, {}});
        if (!MdlReadVector(m_reader, &track.times, record.keyCount)) return false;
    }
    return true;
}

template <class V>
bool CSkeletonReader::ReadTracks(std::vector<TMdlTrack<V>>* tracks, u32 count) {
    for (u32 i = 0; i < count; ++i) {
        const auto record = m_reader.Read<MdlFileTrack>();
        TMdlTrack<V>& track = tracks->emplace_back();
        track.id = record.id;
        MdlReadVector(m_reader, &track.times, record.keyCount);
        if (!MdlReadVector(m_reader, &track.values, record.keyCount)) return false;
    }
    return true;
}

// ---- Sequences and what goes with them ----

bool CSkeletonReader::ReadEvents() {
    std::vector<u32> times;
    std::vector<u8> values;
    MdlReadVector(m_reader, &times, m_header.eventCount);
    if (!MdlReadVector(m_reader, &values, m_header.eventCount)) return false;
    for (u32 i = 0; i < times.size(); ++i)
        m_data.events.push_back({values[i], static_cast<f32>(times[i]) * MODEL_SECONDS_PER_TICK});
    return true;
}

bool CSkeletonReader::ReadSequences() {
    std::vector<MdlFileSequence> records;
    if (!MdlReadVector(m_reader, &records, m_header.seqCount)) return false;
    for (const MdlFileSequence& record : records) {
        // An empty range may stand anywhere.
        const u32 eventCount = record.endEvent > record.firstEvent ? record.endEvent - record.firstEvent : 0;
        if (record.skelIndex > m_data.sequenceFiles.size()) return false;
        if (eventCount && record.endEvent > m_data.events.size()) return false;
        if (record.start > record.end || record.end > MAX_TICKS) return false;
        m_data.sequences.push_back({record.id, record.skelIndex, static_cast<i32>(record.start),
                                    static_cast<i32>(record.end), record.loopStart, record.value, eventCount,
                                    eventCount ? m_data.events.data() + record.firstEvent : nullptr});
    }
    return !records.empty();
}

bool CSkeletonReader::ReadDeformers() {
    for (u32 i = 0; i < m_header.deformerCount; ++i) {
        const auto record = m_reader.Read<MdlFileDeformer>();
        MdlDeformer& deformer = m_out.m_deformers.emplace_back(MdlDeformer{record.sequenceId, record.variant, {}});
        if (!MdlReadVector(m_reader, &deformer.bones, record.boneCount)) return false;
        for (u32 bone : deformer.bones)
            if (!bone || bone > m_header.geoAnimCount) return false;
    }
    return true;
}

bool CSkeletonReader::ReadSounds() {
    MdlReadVector(m_reader, &m_data.soundSequences, m_header.soundCount);
    MdlReadVector(m_reader, &m_data.sounds, m_header.soundCount);
    if (!MdlReadVector(m_reader, &m_data.keyedSounds, m_header.keyedSoundCount)) return false;
    const auto isKnown = [&](const auto& sound) { return sound.pathIndex < m_data.soundPaths.size(); };
    return std::all_of(m_data.sounds.begin(), m_data.sounds.end(), isKnown) &&
           std::all_of(m_data.keyedSounds.begin(), m_data.keyedSounds.end(), isKnown);
}

bool CSkeletonReader::ReadSpawns() {
    MdlReadVector(m_reader, &m_data.spawnTimes, m_header.spawnCount);
    if (!MdlReadVector(m_reader, &m_data.spawns, m_header.spawnCount)) return false;
    return std::all_of(m_data.spawns.begin(), m_data.spawns.end(),
                       [&](const MdlFileSpawn& spawn) { return spawn.fileIndex < m_data.spawnFiles.size(); });
}

bool CSkeletonReader::IsStatic() const {
    const MdlGeoAnim& bone = m_out.m_geoAnims[0];
    return m_data.sequences.size() == 1 && m_data.visTracks.empty() && m_out.m_geoAnims.size() == 1 &&
           !bone.position.count && !bone.rotation.count && !bone.scale.count &&
           !(bone.flags & (MODEL_GEO_ANIM_FACES_CAMERA | MODEL_GEO_ANIM_FACES_CAMERA_UPRIGHT)) &&
           m_header.finalPopCount >= 0 && m_data.colorTracks.empty() && m_out.m_uvAnims.empty();
}

u32 CSkeletonReader::Read() {
    if (CByteReader(m_reader).Read<u32>() != MODEL_VERSION) return MODEL_ERROR_VERSION;
    m_header = m_reader.Read<MdlFileSkeleton>();
    if (!m_reader.IsOk()) return MODEL_ERROR_HEADER;
    m_out.m_modelSignature = m_header.modelSignature;
    m_out.m_visibilitySignature = m_header.visibilitySignature;
    m_out.m_classFlags = m_header.classFlags;
    m_out.m_linkPointId = m_header.linkPointId;
    m_out.m_defaultScale = Limit(m_header.defaultScale, 0, MAX_DEFAULT_SCALE);
    m_out.m_impostorSize = m_header.impostorSize;
    m_out.m_finalPopCount = m_header.finalPopCount & MODEL_GEO_ANIM_POP_MASK;

    if (!ReadExtents()) return MODEL_ERROR_EXTENTS;
    if (!MdlReadVector(m_reader, &m_out.m_actionPoints, m_header.actionPointCount)) return MODEL_ERROR_ACTION_POINTS;
    if (!ReadGeoAnims()) return MODEL_ERROR_GEO_ANIMS;
    if (!AreActionPointsOnBones()) return MODEL_ERROR_ACTION_POINTS;
    if (!ReadVisTracks()) return MODEL_ERROR_VIS_TRACKS;
    if (!ReadEvents()) return MODEL_ERROR_EVENTS;
    if (!ReadSequences()) return MODEL_ERROR_SEQUENCES;
    if (!ReadDeformers()) return MODEL_ERROR_DEFORMERS;
    if (!ReadSounds()) return MODEL_ERROR_SOUNDS;
    if (!ReadUvAnims()) return MODEL_ERROR_UV_ANIMS;
    if (!ReadTracks(&m_data.colorTracks, m_header.colorTrackCount)) return MODEL_ERROR_COLOR_TRACKS;
    if (!ReadTracks(&m_data.floatTracks, m_header.floatTrackCount)) return MODEL_ERROR_FLOAT_TRACKS;
    if (!ReadTracks(&m_data.constFloatTracks, m_header.constFloatTrackCount)) return MODEL_ERROR_CONST_FLOATS;
    if (!ReadTracks(&m_data.constByteTracks, m_header.constByteTrackCount)) return MODEL_ERROR_CONST_BYTES;
    if (!ReadTracks(&m_data.constVectorTracks, m_header.constVectorTrackCount)) return MODEL_ERROR_CONST_VECTORS;
    if (!ReadSpawns()) return MODEL_ERROR_SPAWNS;

    for (TMdlTrack<GrColor>& track : m_data.colorTracks)
        for (GrColor& color : track.values)  // stored as the bytes red, green, blue, alpha
            color = (color & 0xFF00FF00) | (color & 0xFF) << 16 | (color >> 16 & 0xFF);
    if (m_header.sectionFlags & MODEL_SKELETON_SECTION_COMPOSITED)
        m_out.m_skeletonFlags |= MODEL_SKELETON_FLAG_COMPOSITED;
    if (m_header.sectionFlags & MODEL_SKELETON_SECTION_IMPOSTOR) m_out.m_skeletonFlags |= MODEL_SKELETON_FLAG_IMPOSTOR;
    if (!IsStatic()) m_out.m_skeletonFlags |= MODEL_SKELETON_FLAG_ANIMATED;
    if (!(m_out.m_impostorSize > 0)) m_out.m_impostorSize = ImpostorSizeFromSkeleton(m_out);
    return MODEL_OK;
}

}  // namespace

f32 ImpostorSizeFromSkeleton(const CModelSkeleton& skeleton) {
    const MdlExtents& extents = skeleton.m_extents[0];
    const f64 size = f64{std::max(extents.top, 2 * extents.radius)} * 5.2083335f / 0.767327f;
    return std::clamp(static_cast<f32>(size), 3000.0f, 16000.0f);
}

u32 ModelSkeletonParse(CModelSkeleton* skeleton, MdlSkeletonData* data, std::span<const u8> chunk) {
    return CSkeletonReader(skeleton, data, chunk).Read();
}
