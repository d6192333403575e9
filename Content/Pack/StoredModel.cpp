/*
 * Turns a StoredModel into the bytes of a chunked model file. StoredModel::Write creates the
 * container, lets one function fill each chunk and then serializes the whole. Geometry and
 * skeleton start with a header whose section flags tell which optional blocks follow, so a flag
 * and the code that writes its block have to depend on the same condition. Blocks carry no names
 * or offsets: their order, the widths of their fields and the counts ahead of them are all that
 * gives the bytes a meaning. The writers append to one shared array per chunk, which is why
 * helpers may open a CByteWriter of their own on it.
 */
#include "Pack/StoredModel.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "Base/ByteReader.h"
#include "Base/Riff.h"

namespace {

// These ids are part of the file format, so a changed number makes a different chunk. Write fills
// them in its own order, not in that of the numbers.
enum EChunk : u32 {
    CHUNK_GEOMETRY = 3000,
    CHUNK_SKELETON = 3001,
    CHUNK_PATH_POINTS = 3002,
    CHUNK_TEXTURE_PATHS = 3003,
    CHUNK_SOUND_PATHS = 3004,
    CHUNK_SEQUENCE_FILES = 3005,
    CHUNK_PLANES = 3007,
    CHUNK_MATERIAL_FILES = 3008,
    CHUNK_SPAWN_FILES = 3009,
    CHUNK_PICTURE = 4003,
    CHUNK_PICTURE_DYES = 4010,
};

// Bits of sectionFlags in the geometry header. WriteGeometry writes the blocks in its own order,
// which is not the order of the bits: clouds, for one, come last.
enum EGeometrySection : u32 {
    GEOMETRY_VERTEX_GROUPS = 0x1,
    GEOMETRY_LIGHTS = 0x2,
    GEOMETRY_CLOUDS = 0x4,
    GEOMETRY_MESHES = 0x8,
    GEOMETRY_COLLISION = 0x10,
    GEOMETRY_CLOTHS = 0x20,
    GEOMETRY_LIGHTNINGS = 0x80,
    GEOMETRY_VIS_OBJECTS = 0x100,
    GEOMETRY_STREAKS = 0x200,
};

// Bits of sectionFlags in the skeleton header. The one for geo anims is set without a condition,
// because WriteSkeleton puts in a bone when the model has none.
enum ESkeletonSection : u32 {
    SKELETON_ACTION_POINTS = 0x8,
    SKELETON_GEO_ANIMS = 0x10,
    SKELETON_UV_ANIMS = 0x20,
    SKELETON_COLOR_TRACKS = 0x40,
    SKELETON_VIS_TRACKS = 0x80,
    SKELETON_EVENTS = 0x100,
    SKELETON_SOUNDS = 0x200,
    SKELETON_DEFORMERS = 0x4000,
    SKELETON_SPAWNS = 0x8000,
};

template <class T>
u32 Count(const std::vector<T>& list) {
    return static_cast<u32>(list.size());
}
u32 FlagIf(bool condition, u32 flag) {
    return condition ? flag : 0;
}
// The number of elements isn't added here. Callers write it beforehand, in a header, a record or a
// count of its own.
template <class T>
void WriteAll(CByteWriter& writer, const std::vector<T>& list) {
    writer.WriteArray<T>(list);
}

// Seven bits in each byte, one less in the first: it has the sign.
void WriteCode(u32 magnitude, bool sign, CByteWriter& writer) {
    // The top bit says that another byte follows. The magnitude 100 without sign gives 0xA4 (the
    // low six bits, 36, and the top bit) and then 0x01. Zero still takes one byte.
    u32 byte = (magnitude & 0x3F) | (sign ? 0x40 : 0);
    for (magnitude >>= 6; magnitude; magnitude >>= 7) {
        // A byte is held back until it is known whether more bits remain, since that decides its
        // top bit.
        writer.Write(static_cast<u8>(byte | 0x80));
        byte = magnitude & 0x7F;
    }
    writer.Write(static_cast<u8>(byte));
}

// The angles around x, y and z that give this rotation, each as a part of 65535 of a turn.
void AnglesFromQuaternion(const Coord4f& q, u16 (&angles)[3]) {
    // These are the entries of the rotation matrix that the three angles need. The formulas hold
    // for a quaternion of length 1.
    const f64 m00 = 1 - 2.0 * (q.y * q.y + q.z * q.z), m01 = 2.0 * (q.x * q.y + q.z * q.w);
    const f64 m02 = 2.0 * (q.x * q.z - q.y * q.w), m12 = 2.0 * (q.y * q.z + q.x * q.w);
    const f64 m11 = 1 - 2.0 * (q.x * q.x + q.z * q.z), m21 = 2.0 * (q.y * q.z - q.x * q.w);
    const f64 m22 = 1 - 2.0 * (q.x * q.x + q.y * q.y);
    // Rounding can push the sine slightly beyond 1, where asin has no result, hence the clamp.
    f64 turns[3] = {std::atan2(m12, m22), std::asin(std::clamp(-m02, -1.0, 1.0)), std::atan2(m01, m00)};
    // Here the other four entries are close to zero and atan2 would return noise. The whole turn
    // is given to x instead, and z stays at 0.
    if (std::abs(m02) > 0.99999) {  // straight up x and z turn alike
        turns[0] = std::atan2(-m21, m11);
        turns[2] = 0;
    }
    // From minus half a turn to plus half a turn becomes 0 to 65535, so no rotation is 32768 and a
    // quarter turn is 49151.
    for (u32 i = 0; i < 3; ++i)
        angles[i] = static_cast<u16>(std::lround((turns[i] / std::numbers::pi + 1) * 65535 / 2));
}

// Packs a vector into four bytes: x in 16 bits, y in 15, and the sign of z in the top bit. The
// size of z is lost and can only be found again from a length of 1, so the vectors have to be
// normalized. (0, 0, -1) becomes 0x8000 and 0xC000.
void WriteVectors(const std::vector<Coord3f>& vectors, CByteWriter& writer) {
    for (const Coord3f& v : vectors) {
        writer.Write(static_cast<u16>(std::lround((v.x + 1) * 65535 / 2)));
        writer.Write(static_cast<u16>(std::lround((v.y + 1) * 32767 / 2) | (v.z < 0 ? 0x8000 : 0)));
    }
}

// Splits each coordinate into a whole part and a 16-bit fraction. Whole parts seldom change from
// vertex to vertex, so they are kept as runs, separately for u and v. The u values 0.25, 0.5 and
// 1.5 give the whole parts 0 and 1 with the lengths 2 and 1. Runs go on from one set into the
// next.
void WriteTexCoords(const std::vector<std::vector<Coord2f>>& sets, CByteWriter& writer) {
    std::vector<u16> lengths[2];
    std::vector<i16> values[2];
    TArray<u8> fractions;
    // The fractions go to a buffer of their own, because the runs stand before them in the file
    // and are complete only after the last coordinate.
    CByteWriter fractionWriter(fractions);
    for (const std::vector<Coord2f>& set : sets)
        for (const Coord2f& uv : set)
            for (u32 axis = 0; axis < 2; ++axis) {
                // Rounding down keeps the fraction positive for negative coordinates too: -0.25 is
                // -1 and 0.75.
                const f32 coordinate = axis ? uv.y : uv.x, whole = std::floor(coordinate);
                const i16 value = static_cast<i16>(whole);
                // A run also ends at 65535, as one more would wrap its 16-bit length to 0.
                if (values[axis].empty() || values[axis].back() != value || lengths[axis].back() == 0xFFFF) {
                    values[axis].push_back(value);
                    lengths[axis].push_back(0);
                }
                ++lengths[axis].back();
                fractionWriter.Write(static_cast<u16>(std::lround((coordinate - whole) * 65535)));
            }
    // Both counts are written even without any coordinates, as two zeros. After them come the
    // lengths for u and v, the values for u and v, and the fractions with u and v in turn.
    writer.Write(static_cast<u16>(lengths[0].size()));
    writer.Write(static_cast<u16>(lengths[1].size()));
    for (const auto& list : lengths)
        WriteAll(writer, list);
    for (const auto& list : values)
        WriteAll(writer, list);
    writer.WriteBytes(fractions.Span());
}

// One layer with its own texture is enough to give all layers the additional list. The header
// flag, WriteMaterials and WriteFileMaterials all ask here, so they can't disagree about whether
// it exists.
bool HasOwnTextures(const StoredModel& model) {
    return std::any_of(model.materials.begin(), model.materials.end(), [](const StoredMaterial& material) {
        return std::any_of(material.layers.begin(), material.layers.end(),
                           [](const StoredLayer& layer) { return layer.ownTexture; });
    });
}

// First one record per material, then the layers field by field: the first field of all layers of
// all materials, then the second, and so on. The layer count in each record tells which entries
// belong to it.
void WriteMaterials(const StoredModel& model, CByteWriter& writer) {
    for (const StoredMaterial& material : model.materials)
        writer.Write(MdlFileLayeredMtl{.mtlFlags = material.flags,
                                       .sortKind = material.sortKind,
                                       .colorTrackId = material.colorTrackId,
                                       .pixelShaderId = material.pixelShaderId,
                                       .shaderCount = static_cast<u8>(material.layers.size())});
    // The second argument is there for its type alone, which sets the width in the file whatever
    // the width of the field in memory.
    const auto writeLayers = [&](auto StoredLayer::*field, auto asType) {
        for (const StoredMaterial& material : model.materials)
            for (const StoredLayer& layer : material.layers)
                writer.Write(static_cast<decltype(asType)>(layer.*field));
    };
    writeLayers(&StoredLayer::texFlags, u16{});
    writeLayers(&StoredLayer::texArray, i8{});
    writeLayers(&StoredLayer::uvAnimId, u32{});
    writeLayers(&StoredLayer::texOp, u8{});
    writeLayers(&StoredLayer::texture, u8{});
    if (HasOwnTextures(model)) writeLayers(&StoredLayer::ownTexture, u8{});
}

// The textures of all materials are gathered into one list behind the records, and textureCount
// divides it up again. It follows the order of the materials.
void WriteFileMaterials(const StoredModel& model, CByteWriter& writer) {
    std::vector<u8> textures;
    for (const StoredFileMaterial& material : model.fileMaterials) {
        MdlFileBinaryMtl record = {};
        record.amatIndex = material.file;
        record.textureCount = static_cast<u8>(material.textures.size());
        writer.Write(record);
        textures.insert(textures.end(), material.textures.begin(), material.textures.end());
    }
    writer.WriteArray<u16>(std::vector<u16>(textures.size()));  // flags
    WriteAll(writer, textures);
    // The additional list has to cover these textures as well, so they get a zero each.
    if (HasOwnTextures(model)) WriteAll(writer, std::vector<u8>(textures.size()));
}

// A cloth is a row of counts and settings followed by lists in a fixed order. Vertices, locked
// vertices and weights are counted in 16 bits, so none of them may exceed 65535.
void WriteCloth(const StoredCloth& cloth, CByteWriter& writer) {
    u32 transformCount = 0;
    for (const std::vector<u32>& group : cloth.groups)
        transformCount += Count(group);
    writer.Write(Count(cloth.groups));
    writer.Write(transformCount);
    writer.Write(cloth.material);
    writer.Write(cloth.flags);
    writer.Write(1.0f);
    writer.Write(cloth.rigidness);
    writer.Write(static_cast<u8>(cloth.bends));
    writer.Write(static_cast<u8>(!cloth.texCoords.empty()));
    writer.Write(static_cast<u16>(cloth.positions.size()));
    writer.Write(Count(cloth.indices));
    writer.Write(static_cast<u16>(cloth.lockCount));
    writer.Write(u8{0});
    writer.Write(static_cast<u16>(cloth.weights.size()));
    // The sizes of all groups come first and then their members in one stream, so the sizes are
    // what separates the groups.
    for (const std::vector<u32>& group : cloth.groups)
        writer.Write(Count(group));
    for (const std::vector<u32>& group : cloth.groups)
        WriteAll(writer, group);
    WriteAll(writer, cloth.lockGroups);
    // Position and texture coordinate alternate here, unlike in a mesh. If there are coordinates
    // at all, there must be one for every position.
    for (u32 i = 0; i < cloth.positions.size(); ++i) {
        writer.Write(cloth.positions[i]);
        if (!cloth.texCoords.empty()) writer.Write(cloth.texCoords[i]);
    }
    WriteAll(writer, cloth.indices);
    // Written field by field, so that padding inside Weight can't get into the file.
    for (const StoredCloth::Weight& weight : cloth.weights) {
        writer.Write(weight.vertex);
        writer.Write(weight.weight);
    }
}

void WriteLightnings(const std::vector<StoredLightning>& lightnings, CByteWriter& writer) {
    if (lightnings.empty()) return;
    std::vector<MdlFileLightningSystem> systems;
    std::vector<MdlFileLightningSource> sources;
    std::vector<MdlFileLightningTarget> targets;
    for (const StoredLightning& lightning : lightnings) {
        systems.push_back(lightning.system);
        // The counts come from the lists and replace whatever the record held. Sources and targets
        // of all systems are pooled behind the systems, so these counts are what assigns them.
        systems.back().sourceCount = Count(lightning.sources);
        systems.back().targetCount = Count(lightning.targets);
        sources.insert(sources.end(), lightning.sources.begin(), lightning.sources.end());
        targets.insert(targets.end(), lightning.targets.begin(), lightning.targets.end());
    }
    for (const u32 count : {Count(systems), Count(sources), Count(targets)})
        writer.Write(count);
    WriteAll(writer, systems);
    WriteAll(writer, sources);
    WriteAll(writer, targets);
}

void WriteClouds(const StoredModel& model, CByteWriter& writer) {
    if (model.clouds.empty()) return;
    std::vector<MdlFileEmitter> emitters;
    for (const StoredCloud& cloud : model.clouds)
        emitters.insert(emitters.end(), cloud.emitters.begin(), cloud.emitters.end());
    // The size in bytes of the records alone, without this number and the three counts after it.
    // With two clouds and three emitters it is two cloud records and three emitter records.
    writer.Write(static_cast<u32>(Count(model.clouds) * sizeof(MdlFileCloud) + emitters.size() * sizeof emitters[0]));
    writer.Write(Count(model.clouds));
    writer.Write(Count(emitters));
    writer.Write(u32{0});  // obstacles
    for (const StoredCloud& cloud : model.clouds) {
        // A copy, because the model is const and the emitter count has to match the list.
        MdlFileCloud record = cloud.cloud;
        record.emitterCount = Count(cloud.emitters);
        writer.Write(record);
    }
    WriteAll(writer, emitters);
}

void WriteGeometry(const StoredModel& model, TArray<u8>* out) {
    MdlFileGeometry header = {};
    header.version = MODEL_VERSION;
    // Each condition here is repeated where the block is written below. If the two differ,
    // everything after that block is read from the wrong place. Vertex groups are the exception:
    // their bit follows isPart and has no block here.
    header.sectionFlags =
        FlagIf(model.isPart, GEOMETRY_VERTEX_GROUPS) | FlagIf(!model.meshes.empty(), GEOMETRY_MESHES) |
        FlagIf(!model.collisions.empty(), GEOMETRY_COLLISION) | FlagIf(!model.cloths.empty(), GEOMETRY_CLOTHS) |
        FlagIf(!model.lights.empty(), GEOMETRY_LIGHTS) | FlagIf(!model.clouds.empty(), GEOMETRY_CLOUDS) |
        FlagIf(!model.lightnings.empty(), GEOMETRY_LIGHTNINGS) | FlagIf(!model.streaks.empty(), GEOMETRY_STREAKS) |
        FlagIf(!model.visTracks.empty(), GEOMETRY_VIS_OBJECTS);
    header.modelSignature = model.modelSignature;
    header.visibilitySignature = model.visibilitySignature;
    header.layeredMtlCount = static_cast<u8>(model.materials.size());
    // The sum is held in one byte, so the layers of all materials together may be 255 at most. The
    // same goes for the textures of the file materials below.
    for (const StoredMaterial& material : model.materials)
        header.shaderCount = static_cast<u8>(header.shaderCount + material.layers.size());
    header.binaryMtlCount = static_cast<u8>(model.fileMaterials.size());
    for (const StoredFileMaterial& material : model.fileMaterials)
        header.binaryTextureCount = static_cast<u8>(header.binaryTextureCount + material.textures.size());
    header.texCoordByteFlag = HasOwnTextures(model);
    header.classFlags = model.geometryClassFlags;
    std::copy_n(model.detailThresholds, 2, header.detailThresholds);
    CByteWriter writer(*out);
    // The record is cut off before lightCount, because that count exists in the file only when
    // there are lights.
    writer.WriteBytes({reinterpret_cast<const u8*>(&header), offsetof(MdlFileGeometry, lightCount)});
    if (!model.lights.empty()) {
        writer.Write(Count(model.lights));
        WriteAll(writer, model.lights);
    }
    WriteMaterials(model, writer);
    WriteFileMaterials(model, writer);
    if (!model.cloths.empty()) {
        const u32 place = writer.Position();
        writer.Write(u32{0});
        writer.Write(Count(model.cloths));
        for (const StoredCloth& cloth : model.cloths)
            WriteCloth(cloth, writer);
        // Now the size is known and replaces the zero. The 8 leaves out the size and the count:
        // when the cloths take 100 bytes, the position is place + 108 and 100 is written.
        writer.Overwrite(place, writer.Position() - place - 8);
    }
    WriteLightnings(model.lightnings, writer);
    if (!model.meshes.empty()) {
        writer.Write(Count(model.meshes));
        // StoredWriteMesh opens its own writer on the same array, so the mesh lands right behind
        // the count.
        for (const StoredMesh& mesh : model.meshes)
            StoredWriteMesh(mesh, out);
    }
    if (!model.collisions.empty()) {
        writer.Write(Count(model.collisions));
        for (const StoredCollision& collision : model.collisions) {
            writer.Write(Count(collision.indices));
            writer.Write(Count(collision.positions));
            WriteAll(writer, collision.indices);
            WriteAll(writer, collision.positions);
        }
    }
    // The streaks decide about the whole block: systems without a streak are not written, in
    // accord with the flag.
    if (!model.streaks.empty()) {
        writer.Write(Count(model.streakSystems));
        writer.Write(Count(model.streaks));
        WriteAll(writer, model.streakSystems);
        WriteAll(writer, model.streaks);
    }
    // The geometry holds just the objects of each track. Its times and initial state are written
    // by WriteTracks in the skeleton, and the two halves belong together by their order in
    // visTracks.
    if (!model.visTracks.empty()) {
        writer.Write(Count(model.visTracks));
        for (const StoredVisTrack& track : model.visTracks) {
            writer.Write(Count(track.objects));
            WriteAll(writer, track.objects);
        }
    }
    WriteClouds(model, writer);
}

// All times first, packed, then all values. The caller has to write the number of keys before, as
// nothing here marks the end.
template <class T>
void WriteKeys(const std::vector<StoredKey<T>>& keys, TArray<u8>* out) {
    std::vector<u32> times;
    for (const StoredKey<T>& key : keys)
        times.push_back(key.time);
    StoredWriteTimes(times, out);
    for (const StoredKey<T>& key : keys)
        CByteWriter(*out).Write(key.value);
}

// Each bone tells how many levels of the hierarchy end before it; in composited skeletons it names its parent. Answers
// how many levels are left at the end.
u32 WriteBones(const StoredModel& model, const std::vector<StoredBone>& bones, TArray<u8>* out) {
    CByteWriter writer(*out);
    // Holds the indices from the root down to the current bone. Bones must come depth first, so
    // that a parent is still on the path when its child is reached.
    std::vector<i32> path;
    for (i32 i = 0; i < static_cast<i32>(bones.size()); ++i) {
        const StoredBone& bone = bones[i];
        u32 popCount = 0;
        // With the parents -1, 0, 1, 0 the last bone takes bones 2 and 1 off the path and writes
        // 2. A root with parent -1 empties it entirely.
        for (; !path.empty() && path.back() != bone.parent; ++popCount)
            path.pop_back();
        path.push_back(i);
        const auto pointCount = std::count_if(model.actionPoints.begin(), model.actionPoints.end(),
                                              [i](const auto& point) { return i32(point.transform) == i; });
        writer.Write(bone.pivot);
        // Three things share one number: the flags, how many action points sit on this bone, and
        // the level count or the parent. They are joined with OR, so bone.flags must leave the
        // bits of the other two clear. The parent is shifted by one, which makes a root 0.
        writer.Write(bone.flags | static_cast<u32>(pointCount) << MODEL_GEO_ANIM_ACTION_POINT_SHIFT |
                     (model.isComposited ? static_cast<u32>(bone.parent + 1) : popCount));
        // The three counts stand before all the keys, since the packed keys have no end mark.
        writer.Write(static_cast<u16>(bone.positions.size()));
        writer.Write(static_cast<u16>(bone.rotations.size()));
        writer.Write(static_cast<u16>(bone.scales.size()));
        WriteKeys(bone.positions, out);
        StoredWriteRotations(bone.rotations, out);
        WriteKeys(bone.scales, out);
    }
    return Count(path);
}

void WriteTracks(const StoredModel& model, TArray<u8>* out) {
    CByteWriter writer(*out);
    if (!model.colorTracks.empty()) {
        writer.Write(Count(model.colorTracks));
        for (const StoredColorTrack& track : model.colorTracks) {
            writer.Write(MdlFileTrack{track.id, Count(track.keys)});
            for (const auto& key : track.keys)
                writer.Write(key.time);
            // With the value 0x80FF4020 the bytes are FF, 40, 20 and 80: the top byte goes last.
            for (const auto& key : track.keys)  // red first
                for (const u32 shift : {16, 8, 0, 24})
                    writer.Write(static_cast<u8>(key.value >> shift));
        }
    }
    if (!model.uvAnims.empty()) {
        writer.Write(Count(model.uvAnims));
        writer.Write(u32{0});
        for (const StoredUvAnim& anim : model.uvAnims) {
            writer.Write(anim.anim);
            writer.Write(static_cast<u16>(anim.translations.size()));
            writer.Write(static_cast<u16>(anim.scales.size()));
            WriteKeys(anim.translations, out);
            WriteKeys(anim.scales, out);
        }
    }
    if (!model.spawns.empty()) {
        writer.Write(Count(model.spawns));
        for (const auto& spawn : model.spawns)
            writer.Write(spawn.time);
        // Between the times and the values stands one zero byte for each spawn. Leaving it out
        // would shift the values.
        for (u32 i = 0; i < model.spawns.size(); ++i)
            writer.Write(u8{0});
        for (const auto& spawn : model.spawns)
            writer.Write(spawn.value);
    }
    if (!model.visTracks.empty()) {
        writer.Write(Count(model.visTracks));
        for (const StoredVisTrack& track : model.visTracks) {
            writer.Write(MdlFileVisTrack{track.flags, Count(track.times), track.initialState});
            WriteAll(writer, track.times);
        }
    }
}

void WriteSkeleton(const StoredModel& model, TArray<u8>* out) {
    // A model without bones or sequences still gets one of each, so that there is something for
    // its vertices and its playback to refer to.
    const std::vector<StoredBone> bones = model.bones.empty() ? std::vector<StoredBone>(1) : model.bones;
    std::vector<MdlFileSequence> sequences = model.sequences;
    if (sequences.empty()) {
        sequences.push_back({});
        sequences[0].id = sequences[0].end = 1;
    }
    // Kept in one place because it governs the flag and the block. One kind of sound suffices for
    // both counts to be written.
    const bool hasSounds = !model.sounds.empty() || !model.keyedSounds.empty();
    MdlFileSkeleton header = {};
    header.version = MODEL_VERSION;
    header.sectionFlags =
        SKELETON_GEO_ANIMS | FlagIf(model.isComposited, MODEL_SKELETON_SECTION_COMPOSITED) |
        FlagIf(model.hasImpostor, MODEL_SKELETON_SECTION_IMPOSTOR) |
        FlagIf(!model.actionPoints.empty(), SKELETON_ACTION_POINTS) | FlagIf(!model.events.empty(), SKELETON_EVENTS) |
        FlagIf(hasSounds, SKELETON_SOUNDS) | FlagIf(!model.uvAnims.empty(), SKELETON_UV_ANIMS) |
        FlagIf(!model.colorTracks.empty(), SKELETON_COLOR_TRACKS) |
        FlagIf(!model.visTracks.empty(), SKELETON_VIS_TRACKS) | FlagIf(!model.deformers.empty(), SKELETON_DEFORMERS) |
        FlagIf(!model.spawns.empty(), SKELETON_SPAWNS);
    header.modelSignature = model.modelSignature;
    header.visibilitySignature = model.visibilitySignature;
    header.extentsCount = Count(model.extents);
    header.seqCount = Count(sequences);
    header.classFlags = model.skeletonClassFlags;
    header.linkPointId = model.linkPointId;
    CByteWriter writer(*out);
    // Cut off before geoAnimCount, as the extents and action points come between the header and
    // that count.
    writer.WriteBytes({reinterpret_cast<const u8*>(&header), offsetof(MdlFileSkeleton, geoAnimCount)});
    WriteAll(writer, model.extents);
    if (!model.actionPoints.empty()) {
        writer.Write(Count(model.actionPoints));
        WriteAll(writer, model.actionPoints);
    }
    writer.Write(Count(bones));
    // The number of levels left over is known only after the last bone but stands before the
    // first. A zero keeps its place until WriteBones returns.
    const u32 finalPopCount = writer.Position();
    writer.Write(u32{0});
    writer.Overwrite(finalPopCount, WriteBones(model, bones, out));
    if (!model.events.empty()) {
        writer.Write(Count(model.events));
        for (const StoredModel::Event& event : model.events)
            writer.Write(event.time);
        for (const StoredModel::Event& event : model.events)
            writer.Write(event.value);
    }
    // There is no count here, it is seqCount in the header. The braces let the compiler reject a
    // field that would not fit into the wider type.
    for (const MdlFileSequence& sequence : sequences) {
        writer.Write(u32{sequence.id});
        writer.Write(u32{sequence.start});
        writer.Write(u32{sequence.end});
        writer.Write(sequence.firstEvent);
        writer.Write(sequence.endEvent);
        writer.Write(f32{sequence.value});
        writer.Write(i32{sequence.loopStart});
    }
    if (!model.deformers.empty()) {
        writer.Write(Count(model.deformers));
        for (const StoredDeformer& deformer : model.deformers) {
            // As with the clouds, the count is set on a copy from the actual list.
            MdlFileDeformer record = deformer.deformer;
            record.boneCount = Count(deformer.bones);
            writer.Write(record);
            WriteAll(writer, deformer.bones);
        }
    }
    if (hasSounds) {
        writer.Write(Count(model.sounds));
        writer.Write(Count(model.keyedSounds));
        for (const StoredSound& sound : model.sounds) {
            writer.Write(i32{sound.sound.time});
            writer.Write(sound.sequenceId);
            writer.Write(sound.variant);
            // One byte for the index, so a sound can refer only to the first 256 paths.
            writer.Write(static_cast<u8>(sound.sound.pathIndex));
            writer.Write(f32{sound.sound.range});
            for (const i16 coordinate : {sound.sound.x, sound.sound.y, sound.sound.z})
                writer.Write(coordinate);
        }
        WriteAll(writer, model.keyedSounds);
    }
    WriteTracks(model, out);
}

// Without names the chunk stays empty, without even the count.
void WriteNames(const std::vector<std::u16string>& names, TArray<u8>* out) {
    if (names.empty()) return;
    CByteWriter writer(*out);
    writer.Write(u32{1});
    writer.Write(Count(names));
    // The closing zero is written as well, since it is what ends a name: "ab" takes three
    // characters or six bytes. A name therefore can't have a zero inside.
    for (const std::u16string& name : names)
        writer.WriteArray<char16_t>({name.c_str(), name.size() + 1});
}

void WritePathPoints(const std::vector<MdlFilePathPoint>& points, TArray<u8>* out) {
    if (points.empty()) return;
    CByteWriter writer(*out);
    writer.Write(MODEL_PATH_POINTS_VERSION);
    writer.Write(Count(points));
    WriteAll(writer, points);
}

void WriteSolids(const std::vector<StoredSolid>& solids, TArray<u8>* out) {
    if (solids.empty()) return;
    CByteWriter writer(*out);
    writer.Write(MODEL_PLANES_VERSION);
    writer.Write(Count(solids));
    // Each solid has its plane count directly before its planes, so solids of different sizes can
    // follow one another.
    for (const StoredSolid& solid : solids) {
        writer.Write(solid.kind);
        writer.Write(Count(solid.planes));
        WriteAll(writer, solid.planes);
    }
}

}  // namespace

// Stores how far each time misses the guess that the last step repeats. The times 0, 10, 20, 30
// give 0, 10, 0, 0, and so one byte each. Even spacing is cheap, however long the animation.
void StoredWriteTimes(std::vector<u32> times, TArray<u8>* out) {
    CByteWriter writer(*out);
    u32 previous = 0, beforePrevious = 0;
    for (const u32 time : times) {
        const u32 change = time - (2 * previous - beforePrevious);
        // The difference wraps around when a time comes earlier than guessed, and as a signed
        // number it shows this. The sign bit is set here for growth, zero included, but in
        // StoredWriteRotations for a decrease.
        const bool grows = static_cast<i32>(change) >= 0;
        WriteCode(grows ? change : 0 - change, grows, writer);
        beforePrevious = previous;
        previous = time;
    }
}

// Times first, then x, y and z of each key as changes from the key before. The first key counts
// from 0, and the number of keys is left to the caller.
void StoredWriteRotations(const std::vector<StoredKey<Coord4f>>& keys, TArray<u8>* out) {
    std::vector<u32> times;
    for (const StoredKey<Coord4f>& key : keys)
        times.push_back(key.time);
    StoredWriteTimes(times, out);
    CByteWriter writer(*out);
    u16 previous[3] = {}, angles[3];
    for (const StoredKey<Coord4f>& key : keys) {
        AnglesFromQuaternion(key.value, angles);
        for (u32 i = 0; i < 3; ++i) {
            // The cut to 16 bits takes the short way around: from 65530 to 4 is a change of 10,
            // not -65526. Adding it in 16 bits leads back to the same angle.
            const i16 change = static_cast<i16>(angles[i] - previous[i]);
            WriteCode(static_cast<u32>(std::abs(change)), change < 0, writer);
            previous[i] = angles[i];
        }
    }
}

// Only vertexCount is written for the vertices, so normals, each set of texture coordinates, and
// tangents and bitangents if present need exactly one entry per position.
void StoredWriteMesh(const StoredMesh& mesh, TArray<u8>* out) {
    constexpr u32 NO_REDUCED_LISTS = 0x2 | 0x4, TANGENTS = 0x8, BITANGENTS = 0x10;
    const u32 vertexCount = Count(mesh.positions);
    // A mesh without groups hangs on transform 0 as a whole. Groups store just a number of
    // vertices, so the vertices have to be sorted by group.
    const std::vector<StoredMesh::Group> groups =
        mesh.groups.empty() ? std::vector<StoredMesh::Group>{{vertexCount, {0}}} : mesh.groups;
    u32 transformCount = 0;
    for (const StoredMesh::Group& group : groups)
        transformCount += Count(group.transforms);
    CByteWriter writer(*out);
    writer.Write(FlagIf(!mesh.isReduced, NO_REDUCED_LISTS) | FlagIf(!mesh.tangents.empty(), TANGENTS) |
                 FlagIf(!mesh.bitangents.empty(), BITANGENTS));
    // The first of these seven is the material, not a count. The order is fixed, and all of them
    // precede the lists they measure.
    for (const u32 count : {mesh.material, Count(mesh.indices), vertexCount, Count(mesh.texCoords), Count(groups),
                            transformCount, Count(mesh.lockedVertices)})
        writer.Write(count);
    WriteAll(writer, mesh.indices);
    WriteAll(writer, mesh.positions);
    WriteVectors(mesh.normals, writer);
    WriteVectors(mesh.tangents, writer);
    WriteVectors(mesh.bitangents, writer);
    WriteTexCoords(mesh.texCoords, writer);
    // Sizes, numbers of transforms and transforms are three separate lists. A group can have at
    // most 65535 vertices and 255 transforms.
    for (const StoredMesh::Group& group : groups)
        writer.Write(static_cast<u16>(group.vertexCount));
    for (const StoredMesh::Group& group : groups)
        writer.Write(static_cast<u8>(group.transforms.size()));
    for (const StoredMesh::Group& group : groups)
        WriteAll(writer, group.transforms);
    WriteAll(writer, mesh.lockedVertices);
}

std::vector<u8> StoredModel::Write() const {
    const HRiff riff = RiffCreate(picture.empty() ? RIFF_TYPE_MODEL : RIFF_TYPE_PORTRAIT_MODEL);
    // Lends the array of one chunk to the given function and ends the write access after it. The
    // functions read nothing but the model, so no chunk depends on another being done.
    const auto writeChunk = [riff](u32 id, const auto& write) {
        write(&RiffChunkLockWrite(riff, id));
        RiffChunkUnlockWrite(riff, id);
    };
    writeChunk(CHUNK_GEOMETRY, [this](TArray<u8>* out) { WriteGeometry(*this, out); });
    writeChunk(CHUNK_SKELETON, [this](TArray<u8>* out) { WriteSkeleton(*this, out); });
    writeChunk(CHUNK_PATH_POINTS, [this](TArray<u8>* out) { WritePathPoints(pathPoints, out); });
    writeChunk(CHUNK_PLANES, [this](TArray<u8>* out) { WriteSolids(solids, out); });
    writeChunk(CHUNK_TEXTURE_PATHS, [this](TArray<u8>* out) { WriteNames(texturePaths, out); });
    writeChunk(CHUNK_MATERIAL_FILES, [this](TArray<u8>* out) { WriteNames(materialFiles, out); });
    writeChunk(CHUNK_SOUND_PATHS, [this](TArray<u8>* out) { WriteNames(soundPaths, out); });
    writeChunk(CHUNK_SEQUENCE_FILES, [this](TArray<u8>* out) { WriteNames(sequenceFiles, out); });
    writeChunk(CHUNK_SPAWN_FILES, [this](TArray<u8>* out) { WriteNames(spawnFiles, out); });
    // The same condition chose the type of the file above, so a portrait model has both picture
    // chunks and a plain model has neither.
    if (!picture.empty()) {
        writeChunk(CHUNK_PICTURE, [this](TArray<u8>* out) { CByteWriter(*out).WriteBytes(picture); });
        writeChunk(CHUNK_PICTURE_DYES, [this](TArray<u8>* out) { CByteWriter(*out).WriteBytes(pictureDyes); });
    }
    TArray<u8> file;
    // Serializing has to come before closing, as the chunks are held by the container. The result
    // is copied out and doesn't depend on the handle.
    RiffSerialize(riff, &file);
    HandleClose(riff);
    return {file.begin(), file.end()};
}
