
#include <gtest/gtest.h>

#include <cmath>

#include "Base/Log.h"
#include "Graphics/MeshReduce.h"
#include "Model/MdlDecompInternal.h"
#include "Pack/StoredModel.h"

namespace {

TArray<u8> Bytes(std::initializer_list<u8> bytes) {
    TArray<u8> array;
    array.Append(std::span<const u8>(bytes.begin(), bytes.size()));
    return array;
}
template <class T>
std::vector<T> As(std::span<const u8> bytes) {
    std::vector<T> values(bytes.size() / sizeof(T));
    std::memcpy(values.data(), bytes.data(), values.size() * sizeof(T));
    return values;
}

// A square of n x n quads, flat but for its last corner.
StoredMesh Plane(u32 n) {
    StoredMesh mesh;
    mesh.texCoords.resize(1);
    for (u32 y = 0; y <= n; ++y)
        for (u32 x = 0; x <= n; ++x) {
            mesh.positions.push_back({x * 10.0f, y * 10.0f, x + y == 2 * n ? -50.0f : 0.0f});
            mesh.normals.push_back({0, 0, -1});
            mesh.texCoords[0].push_back({x * 0.15f, y * -0.1f});
            if (x == n || y == n) continue;
            const u16 at = static_cast<u16>(y * (n + 1) + x), below = static_cast<u16>(at + n + 1);
            for (const u16 index : {at, below, static_cast<u16>(at + 1)})
                mesh.indices.push_back(index);
            for (const u16 index : {static_cast<u16>(at + 1), below, static_cast<u16>(below + 1)})
                mesh.indices.push_back(index);
        }
    return mesh;
}

// The expanded streams of a stored model.
class CExpanded {
public:
    explicit CExpanded(const std::vector<u8>& stored)
        : m_stored(stored),
          m_source(RiffOpen(RIFF_OPEN_IN_PLACE, m_stored)),
          m_out(RiffCreate(RIFF_TYPE_MODEL)),
          m_collision(RiffCreate(RIFF_TYPE_MODEL)),
          m_isGood(MdlDecompChunks(77, m_source, m_out, m_collision)) {}
    ~CExpanded() {
        HandleClose(m_source);
        HandleClose(m_out);
        HandleClose(m_collision);
    }
    bool IsGood() const { return m_isGood; }
    CByteReader Get(u32 chunkId) const {
        return CByteReader(CRiffChunk(chunkId == MODEL_CHUNK_INFO ? m_collision : m_out, chunkId).data);
    }

private:
    const std::vector<u8> m_stored;
    const HRiff m_source, m_out, m_collision;
    const bool m_isGood;
};

}  // namespace

TEST(ModelKeys, TimesAreDecodedByTheChangeOfTheirSteps) {
    const struct {
        TArray<u8> code;
        std::vector<u32> times;  // empty: broken
    } cases[] = {
        {Bytes({0x45, 0x40, 0x40}), {5, 10, 15}},
        {Bytes({0x45, 0x40, 0x01}), {5, 10, 14}},
        {Bytes({0x45, 0x40, 0x0B}), {}},  // 4 after 10
        {Bytes({0x05}), {4294967291}},
        {Bytes({0xFF, 0xFF, 0xFF, 0xFF, 0x1F}), {0xFFFFFFFF}},
        {Bytes({0xFF, 0xFF, 0xFF, 0xFF, 0x20}), {}},
        {Bytes({0x45, 0x80}), {}},
    };
    for (const auto& [code, times] : cases) {
        CByteReader reader(code.Span());
        TArray<u8> out;
        const u32 count = times.empty() ? 3 : static_cast<u32>(times.size());
        ASSERT_EQ(ExpandUnsignedDeltaDeltaVLEToDword(reader, count, &out), !times.empty());
        if (!times.empty()) {
            EXPECT_EQ(As<u32>(out.Span()), times);
        }
    }
}

TEST(ModelKeys, AnglesAreDecodedByTheirChange) {
    const struct {
        TArray<u8> code;
        u16 previous;
        i32 value;  // -1: broken
    } cases[] = {
        {Bytes({0x81, 0x01}), 10, 75},      {Bytes({0x41}), 0, 65535}, {Bytes({0xBF, 0xFF, 0x07}), 0, 65535},
        {Bytes({0x80, 0x80, 0x08}), 0, -1}, {Bytes({0x80}), 0, -1},    {Bytes({}), 0, -1},
    };
    for (const auto& [code, previous, expected] : cases) {
        CByteReader reader(code.Span());
        u16 value = 0;
        EXPECT_EQ(ExpandSignedDeltaVLEToWord(reader, previous, &value), expected >= 0);
        if (expected >= 0) {
            EXPECT_EQ(value, expected);
        }
    }
}

TEST(ModelKeys, RotationsComeBackOnOneSide) {
    std::vector<StoredKey<Coord4f>> keys;
    for (u32 i = 0; i < 200; ++i) {
        const f32 angle = i * 0.1f, length = std::sqrt(1 + std::cos(i * 0.3f) * std::cos(i * 0.3f));
        const f32 sine = std::sin(angle) / length;
        keys.push_back({i * i * 10, {sine, 0, sine * std::cos(i * 0.3f), std::cos(angle)}});
    }
    keys.push_back({1000000, {0, std::sqrt(0.5f), 0, std::sqrt(0.5f)}});  // straight up
    TArray<u8> stored, out;
    StoredWriteRotations(keys, &stored);
    EXPECT_LT(stored.Count(), keys.size() * 8);
    CByteReader reader(stored.Span());
    const u32 count = static_cast<u32>(keys.size());
    ASSERT_TRUE(ExpandRotationKeys(reader, count, &out));
    EXPECT_TRUE(reader.IsAtEnd());
    const std::vector<u32> times = As<u32>(out.Span().first(count * 4));
    const std::vector<Coord4f> rotations = As<Coord4f>(out.Span().subspan(count * 4));
    ASSERT_EQ(rotations.size(), keys.size());
    const auto dot = [](const Coord4f& a, const Coord4f& b) { return a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w; };
    for (u32 i = 0; i < count; ++i) {
        EXPECT_EQ(times[i], keys[i].time);
        EXPECT_NEAR(std::abs(dot(rotations[i], keys[i].value)), 1, 1e-4) << i;
        EXPECT_GE(dot(rotations[i], rotations[i ? i - 1 : 0]), 0) << i;
    }
}

TEST(ModelDecomp, AMeshComesBackWithSimplerLists) {
    StoredModel model;
    model.texturePaths = {u"Stone.dds"};
    model.materials.push_back({.layers = {{}}});
    model.meshes.push_back(Plane(8));
    model.detailThresholds[0] = 8;
    model.detailThresholds[1] = 30;
    model.geometryClassFlags = 0x1234;
    const CExpanded expanded(model.Write());
    ASSERT_TRUE(expanded.IsGood());
    CByteReader reader = expanded.Get(MODEL_CHUNK_GEOMETRY);
    const auto header = reader.Read<MdlFileGeometry>();
    EXPECT_EQ(u32{header.meshCount}, 1);
    reader.Skip(8 + 9);  // a material with one layer
    const auto mesh = reader.Read<MdlFileMesh>();
    const StoredMesh& source = model.meshes[0];
    ASSERT_EQ(u32{mesh.vertexCount}, source.positions.size());
    EXPECT_EQ(u32{mesh.fvf}, 0x15);
    EXPECT_LT(u32{mesh.indexCounts[1]}, u32{mesh.indexCounts[0]} / 4);
    EXPECT_EQ(As<u16>(reader.Bytes(mesh.indexCounts[0] * 2)), source.indices);
    EXPECT_LT(u32{mesh.indexCounts[2]}, u32{mesh.indexCounts[1]});
    reader.Skip((mesh.indexCounts[1] + mesh.indexCounts[2]) * 2);
    for (u32 i = 0; i < mesh.vertexCount; ++i) {
        EXPECT_EQ(reader.Read<Coord3f>(), source.positions[i]);
        EXPECT_NEAR(reader.Read<Coord3f>().z, -1, 1e-4);
        const auto uv = reader.Read<Coord2f>();
        EXPECT_NEAR(uv.x, source.texCoords[0][i].x, 1e-4);
        EXPECT_NEAR(uv.y, source.texCoords[0][i].y, 1e-4);
    }
    EXPECT_EQ(reader.Read<u32>(), 1);  // a group of one transform, the first
    EXPECT_EQ(reader.Read<u32>(), 0);
    EXPECT_TRUE(reader.IsOk() && reader.IsAtEnd());
    EXPECT_EQ(As<u32>(expanded.Get(MODEL_CHUNK_INFO).Rest()), (std::vector<u32>{1, 0x1234, 0}));
}

TEST(ModelDecomp, ADamagedChunkLeavesTheOthers) {
    static std::u16string s_log;
    const LogSink sink = [](ELogSeverity, const char16_t* text) { s_log += text; };
    StoredModel model;
    model.texturePaths = {u"Stone.dds"};
    model.meshes.push_back(Plane(2));
    model.meshes[0].indices[4] = 9;  // there is no such vertex
    LogSinkRegister(sink);
    const CExpanded expanded(model.Write());
    LogSinkUnregister(sink);
    EXPECT_FALSE(expanded.IsGood());
    EXPECT_EQ(expanded.Get(MODEL_CHUNK_GEOMETRY).Left(), 0);
    EXPECT_EQ(expanded.Get(MODEL_CHUNK_TEXTURE_PATHS).Left(), 4 + 20);
    EXPECT_GT(expanded.Get(MODEL_CHUNK_SKELETON).Left(), 0);
    EXPECT_NE(s_log.find(u"Model Decomp failed on '0x00004d' chunk 3000"), std::u16string::npos);
}

TEST(ModelDecomp, SoundsFindTheirSequences) {
    StoredModel model;
    const auto sequence = [](u32 id) {
        MdlFileSequence record = {};
        record.id = id;
        record.end = 100;
        return record;
    };
    const auto sound = [](u32 id, u8 variant, i32 time) {
        StoredSound record = {id, variant, {}};
        record.sound.time = time;
        return record;
    };
    constexpr u32 AMBIENT = 0xD3BDF2C9;
    model.sequences = {sequence(3), sequence(7), sequence(7), sequence(9)};
    model.sounds = {sound(9, 0, 20), sound(7, 1, 50), sound(AMBIENT, 0, 500),
                    sound(9, 0, -5), sound(7, 2, 1),  sound(8, 0, 1)};
    const CExpanded expanded(model.Write());
    ASSERT_TRUE(expanded.IsGood());
    CByteReader reader = expanded.Get(MODEL_CHUNK_SKELETON);
    const auto header = reader.Read<MdlFileSkeleton>();
    reader.Skip(sizeof(MdlFileGeoAnim) + sizeof(MdlFileGeoAnimKeys));
    EXPECT_EQ(u32{header.seqCount}, 4);
    EXPECT_EQ(u32{reader.Read<MdlFileSequence>().end}, 100);
    reader.Skip(3 * sizeof(MdlFileSequence));
    ASSERT_EQ(u32{header.soundCount}, 4);
    EXPECT_EQ(As<u32>(reader.Bytes(16)), (std::vector<u32>{2, 3, 3, 0x10000}));
    for (const i32 time : {50, -5, 20, 0})
        EXPECT_EQ(i32{reader.Read<MdlFileSound>().time}, time);
    EXPECT_TRUE(reader.IsOk() && reader.IsAtEnd());
}

TEST(ModelCloth, EdgesJoinTrianglesAndTheirNeighbours) {
    const Coord3f corners[] = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {1, 1, 0}};
    const u16 indices[] = {0, 1, 2, 2, 1, 3};
    MeshAdjacency adjacency;
    MeshReduceAdjBuild(sizeof(Coord3f), 4, corners, 6, indices, 0.1f, &adjacency);
    const struct {
        u32 lockCount;
        bool bends;
        std::vector<u16> pairs;
    } cases[] = {
        {0, false, {0, 1, 1, 2, 0, 2, 1, 3, 2, 3}},
        {0, true, {0, 1, 1, 2, 0, 2, 0, 3, 1, 3, 2, 3}},
        {2, false, {1, 2, 0, 2, 1, 3, 2, 3}},
    };
    for (const auto& [lockCount, bends, expected] : cases) {
        TArray<u16> pairs;
        TArray<f32> lengths;
        MdlDecompClothEdges(sizeof(Coord3f), reinterpret_cast<const u8*>(corners), indices, lockCount, adjacency, bends,
                            &pairs, &lengths);
        EXPECT_EQ(std::vector<u16>(pairs.begin(), pairs.end()), expected);
        EXPECT_EQ(lengths.Count(), expected.size() / 2);
    }
}

TEST(ModelCloth, EveryPartHangsFromALockedVertex) {
    const u16 two[] = {0, 1, 2, 3, 4, 5}, joined[] = {0, 1, 2, 2, 4, 5, 5, 3, 0}, unused[] = {1, 2, 3};
    EXPECT_FALSE(MdlClothValidate(6, two, 1));
    EXPECT_TRUE(MdlClothValidate(6, joined, 1));
    EXPECT_FALSE(MdlClothValidate(6, unused, 1));
    EXPECT_FALSE(MdlClothValidate(6, joined, 0));
    EXPECT_FALSE(MdlClothValidate(6, std::span(joined).first(4), 1));
}

TEST(ModelCloth, FromAfarTheOtherVerticesLieInTrianglesOfTheSimplerMesh) {
    const StoredMesh plane = Plane(8);
    StoredCloth cloth;
    cloth.positions = plane.positions;
    cloth.positions.back().z = 0;
    cloth.texCoords = plane.texCoords[0];
    cloth.indices = plane.indices;
    cloth.groups = {{0}};
    cloth.lockCount = 9;
    cloth.lockGroups.assign(9, 0);
    cloth.weights = {{9, 255}, {80, 51}};
    StoredModel model;
    model.cloths.push_back(cloth);
    const CExpanded expanded(model.Write());
    ASSERT_TRUE(expanded.IsGood());
    CByteReader reader = expanded.Get(MODEL_CHUNK_GEOMETRY);
    reader.Skip(sizeof(MdlFileGeometry));
    const auto section = reader.Read<MdlFileClothSection>();
    EXPECT_EQ(u32{section.bytes}, reader.Left());
    const auto header = reader.Read<MdlFileCloth>();
    ASSERT_FALSE(header.clothFlags & MODEL_CLOTH_NO_REDUCED_LEVEL);
    EXPECT_LT(u32{header.reducedIndexCount}, cloth.indices.size() * 2 / 3);
    EXPECT_EQ(u16{header.softLockCount}, 72);
    reader.Skip(8 + 9 * 4);
    std::vector<Coord3f> places;
    for (u32 i = 0; i < header.vertexCount; ++i, reader.Skip(8))
        places.push_back(reader.Read<Coord3f>());
    reader.Skip(header.indexCount * 2);
    const std::vector<f32> softLocks = As<f32>(reader.Bytes(header.softLockCount * 4));
    for (u32 i = 0; i < softLocks.size(); ++i) {
        const Coord3f& place = places[i + 9];
        EXPECT_EQ(softLocks[i], place == cloth.positions[9] ? 1 : place == cloth.positions[80] ? 0.2f : 0);
    }
    reader.Skip(8 * (header.edgeCounts[0] + header.edgeCounts[1]) + header.reducedIndexCount * 2);
    const u32 softCount = header.vertexCount - header.firstSoftVertex;
    const std::vector<Coord3f> weights = As<Coord3f>(reader.Bytes(softCount * 12));
    for (u32 i = 0; i < softCount; ++i) {
        Coord3f place;
        for (const f32 weight : {weights[i].x, weights[i].y, weights[i].z})
            place += places[reader.Read<u16>()] * weight;
        const Coord3f way = place - places[header.firstSoftVertex + i];
        EXPECT_LT(MathDot(way, way), 1e-4f);
    }
    EXPECT_TRUE(reader.IsOk() && reader.IsAtEnd());
}
