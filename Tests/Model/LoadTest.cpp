#include <thread>

#include "Base/Log.h"
#include "Base/Riff.h"
#include "Graphics/Recorder.h"
#include "Model/MdlParseInternal.h"
#include "Model/ModelFiles.h"

namespace {

std::u16string s_log;

class Loading : public testing::Test {
protected:
    Loading() {
        s_log.clear();
        LogSinkRegister(TakeLog);
    }
    ~Loading() override { LogSinkUnregister(TakeLog); }
    static void TakeLog(ELogSeverity, const char16_t* text) { (s_log += text) += u'\n'; }
    static bool HasLogged(const char16_t* text) { return s_log.find(text) != std::u16string::npos; }
    static std::vector<u8> GetChunk(u32 fileId, u32 chunkId) {
        const std::vector<u8> file = CModelFiles::Read(fileId, MODEL_STREAM_EXPANDED);
        const HRiff riff = RiffOpen(RIFF_OPEN_IN_PLACE, file);
        const std::span<const u8> chunk = RiffChunkLock(riff, chunkId);
        const std::vector<u8> copy(chunk.begin(), chunk.end());
        RiffChunkUnlock(riff, chunkId);
        HandleClose(riff);
        return copy;
    }

    CRecorder m_device;  // that draws nothing
    CModelFiles m_files;
};

}  // namespace

TEST_F(Loading, InstancesOfAFileShareItsData) {
    const std::u16string name = m_files.Write(7, MakePost());
    const ModelHolder first(ModelCreateBasic(name.c_str(), {})), second(ModelCreateBasic(name.c_str(), {}));
    EXPECT_TRUE(ModelIsLoaded(first));
    EXPECT_EQ(first->m_geom, second->m_geom);
    EXPECT_EQ(first->m_skel, second->m_skel);
    EXPECT_EQ(first->m_geom->m_instanceCount, 2);
    EXPECT_EQ(first->m_skel->m_instanceCount, 2);
    EXPECT_NE(first->m_grModel, second->m_grModel);
}

TEST_F(Loading, UnusedDataGoesWithTheLastInstanceUnlessItIsRetained) {
    const std::u16string name = m_files.Write(7, MakePost());
    const auto makeAndClose = [&] { HandleClose(ModelCreateBasic(name.c_str(), {})); };
    makeAndClose();
    EXPECT_FALSE(ModelDataIsCached(MODEL_DATA_GEOMETRY, name.c_str()));
    ModelSetRetainData(true);
    makeAndClose();
    ModelDataExpire();
    EXPECT_TRUE(ModelDataIsCached(MODEL_DATA_GEOMETRY, name.c_str()));
    ModelSetRetainData(false);
    makeAndClose();
    EXPECT_FALSE(ModelDataIsCached(MODEL_DATA_SKELETON, name.c_str()));
}

TEST_F(Loading, AMissingFileGivesAWhiteColumnUntilItComes) {
    const ModelHolder model(ModelCreateBasic(m_files.Name(99).c_str(), {}));
    EXPECT_FALSE(ModelIsLoaded(model));
    EXPECT_TRUE(model->m_grModel);
    ModelList list;
    ModelPlaySequence(model, 5, 0);
    ModelAnimate(model, 1, &list, 0);
    EXPECT_EQ(list.Count(), 1);
    EXPECT_TRUE(s_log.empty());

    EXPECT_FALSE(ModelHasCome(model));
    const std::u16string name = m_files.Write(99, MakePost());
    EXPECT_TRUE(ModelHasCome(model));
    const ModelHolder anew(ModelCreateBasic(name.c_str(), {}));
    EXPECT_TRUE(ModelIsLoaded(anew)) << "while the column still stands";
    EXPECT_FALSE(ModelHasCome(anew));
}

TEST_F(Loading, WithoutItsSkeletonAModelIsAWhiteColumnForEverybody) {
    const std::u16string path = m_files.In("Post.mdl");
    std::vector<u8> data = ExpandModel(MakePost());
    const HRiff riff = RiffOpen(RIFF_OPEN_IN_PLACE, data);
    const std::span<const u8> skeleton = RiffChunkLock(riff, MODEL_CHUNK_SKELETON);
    data[static_cast<std::size_t>(skeleton.data() - data.data())] ^= 0xFF;  // of another version
    RiffChunkUnlock(riff, MODEL_CHUNK_SKELETON);
    HandleClose(riff);
    const HFile file = FileOpen(path.c_str(), FILE_OPEN_WRITE);
    FileWrite(file, data);
    HandleClose(file);

    const ModelHolder model(ModelCreateBasic(path.c_str(), {}));
    EXPECT_FALSE(ModelIsLoaded(model));
    const HGrTexture white = GrBuildColorTexture(0xFFFFFFFF);
    ModelSetTexture(model, 0, white);
    ModelSetMaterialMode(model, MODEL_MATERIAL_SOURCE);
    HandleClose(white);
    ModelList list;
    ModelAnimate(model, 1, &list, 0);
    EXPECT_EQ(list.Count(), 1);
}

TEST_F(Loading, PartsNeedBonesThatAreMadeForThem) {
    const std::u16string name = m_files.Write(7, MakePost());
    const ModelHolder model(ModelCreateFromSkeleton(name.c_str(), {}, 0));
    const char16_t* const parts[] = {name.c_str()};
    ModelSetGeometryFiles(model, parts);
    EXPECT_FALSE(ModelIsLoaded(model));
    EXPECT_TRUE(model->m_grModel);
}

TEST_F(Loading, ALooseFileIsReadAsItIs) {
    const std::u16string path = m_files.In("Post.mdl");
    const HFile file = FileOpen(path.c_str(), FILE_OPEN_WRITE);
    FileWrite(file, ExpandModel(MakePost()));
    HandleClose(file);
    std::u16string upper = path;
    for (char16_t& c : upper)
        c = c >= u'a' && c <= u'z' ? c - 32 : c;
    const ModelHolder model(ModelCreateBasic(path.c_str(), {}));
    EXPECT_TRUE(ModelIsLoaded(model));
    EXPECT_TRUE(model->m_geom->m_geometryFlags & MODEL_GEOMETRY_FLAG_LOOSE_FILE);
    EXPECT_TRUE(ModelDataIsCached(MODEL_DATA_GEOMETRY, upper.c_str()));
}

TEST_F(Loading, AnOldExpandedFormIsMadeAnew) {
    const std::u16string name = m_files.Write(7, MakePost());
    HandleClose(ModelCreateBasic(name.c_str(), {}));
    std::vector<u8> old = m_files.Read(7, MODEL_STREAM_EXPANDED);
    const std::vector<u8> skeleton = GetChunk(7, MODEL_CHUNK_SKELETON);
    *std::search(old.begin(), old.end(), skeleton.begin(), skeleton.end()) = MODEL_VERSION - 1;
    m_files.Write(7, old, MODEL_STREAM_EXPANDED);

    const ModelHolder model(ModelCreateBasic(name.c_str(), {}));
    EXPECT_TRUE(ModelIsLoaded(model));
    EXPECT_TRUE(HasLogged(u"Model: load failed on '0x000007' (6)"));
    EXPECT_TRUE(HasLogged(u"Model: rebloating '0x000007'"));
}

TEST_F(Loading, ADamagedChunkIsRefusedForAReason) {
    StoredModel post = MakePost();
    post.extents.push_back({1, 5, 5, 0});
    post.visTracks = {{.times = {5}, .objects = {{MODEL_VIS_SUBMODEL, 1}}}};
    m_files.Write(7, post);
    HandleClose(ModelCreateBasic(m_files.Name(7).c_str(), {}));
    const std::vector<u8> geometry = GetChunk(7, MODEL_CHUNK_GEOMETRY), skeleton = GetChunk(7, MODEL_CHUNK_SKELETON);

    const u32 mesh = sizeof(MdlFileGeometry) + sizeof(MdlFileLayeredMtl) + 9;
    const u32 indices = mesh + sizeof(MdlFileMesh);
    const struct {
        u32 offset;
        u32 value;
        u32 code;
    } geometryCases[] = {
        {0, 37, 6},
        {offsetof(MdlFileGeometry, layeredMtlCount), 0xFF, 11},
        {offsetof(MdlFileGeometry, shaderCount), 2, 11},
        {offsetof(MdlFileGeometry, lightCount), 200, 20},
        {offsetof(MdlFileGeometry, meshCount), 255, 14},
        {offsetof(MdlFileGeometry, collisionCount), 1, 14},
        {offsetof(MdlFileGeometry, streakSystemCount), 1, 29},
        {offsetof(MdlFileGeometry, visObjectListCount), 0xFFFFFFFF, 28},
        {offsetof(MdlFileGeometry, cloudBlockBytes), 88, 15},
        {offsetof(MdlFileGeometry, sectionFlags), MODEL_SECTION_CLOTHS, 16},
        {offsetof(MdlFileGeometry, sectionFlags), MODEL_SECTION_LIGHTNINGS, 27},
        {mesh, 1, 14},                                                // its material
        {mesh + offsetof(MdlFileMesh, vertexCount), 0x40000000, 14},  // whose bytes don't fit 32 bits
        {mesh + offsetof(MdlFileMesh, transformCount), 0, 14},
        {indices, 24, 14},                               // a vertex behind the last
        {static_cast<u32>(geometry.size()) - 4, 2, 28},  // a submodel behind the last
    };
    for (const auto& [offset, value, code] : geometryCases) {
        std::vector<u8> chunk = geometry;
        const bool isByte = offset >= 24 && offset < 32;
        std::memcpy(chunk.data() + offset, &value, isByte ? 1 : offset == indices || offset == mesh ? 2 : 4);
        CModelGeometry out(u"");
        out.m_texPaths = {u"Any"};
        EXPECT_EQ(ModelGeometryParse(&out, chunk), code) << offset;
    }
    const struct {
        u32 offset;
        u32 value;
        u32 code;
    } skeletonCases[] = {
        {0, 39, 6},
        {offsetof(MdlFileSkeleton, extentsCount), 0x10000001, 19},
        {offsetof(MdlFileSkeleton, seqCount), 0, 8},
        {offsetof(MdlFileSkeleton, geoAnimCount), 0, 12},
        {offsetof(MdlFileSkeleton, geoAnimCount), 1, 9},  // the action point's bone is gone
        {offsetof(MdlFileSkeleton, visTrackCount), 0xFFFFFFF, 17},
        {offsetof(MdlFileSkeleton, soundCount), 99999, 25},
        {offsetof(MdlFileSkeleton, uvAnimCount), 99999, 13},
        {offsetof(MdlFileSkeleton, colorTrackCount), 1, 18},
        {offsetof(MdlFileSkeleton, floatTrackCount), 1, 15},
    };
    for (const auto& [offset, value, code] : skeletonCases) {
        std::vector<u8> chunk = skeleton;
        std::memcpy(chunk.data() + offset, &value, offset < 80 ? 4 : offset < 84 ? 2 : 1);
        CModelSkeleton out(u"");
        MdlSkeletonData data;
        EXPECT_EQ(ModelSkeletonParse(&out, &data, chunk), code) << offset;
    }

    // Every shorter chunk is refused, or holds less.
    for (std::size_t bytes = 0; bytes < geometry.size(); ++bytes) {
        CModelGeometry out(u"");
        out.m_texPaths = {u"Any"};
        const std::vector<u8> chunk(geometry.begin(), geometry.begin() + static_cast<i32>(bytes));
        EXPECT_NE(ModelGeometryParse(&out, chunk), 0) << bytes;
    }
    std::vector<u8> longer = geometry;
    longer.push_back(0);
    CModelGeometry out(u"");
    out.m_texPaths = {u"Any"};
    EXPECT_EQ(ModelGeometryParse(&out, longer), 4);
}

// Its size is the scale of what hangs on it.
TEST_F(Loading, ABodyOfAnImpossibleSizeIsCutDown) {
    m_files.Write(7, MakePost());
    HandleClose(ModelCreateBasic(m_files.Name(7).c_str(), {}));
    std::vector<u8> chunk = GetChunk(7, MODEL_CHUNK_SKELETON);
    for (const f32 impossible : {NAN, -1.0f, INFINITY}) {
        std::memcpy(&chunk[offsetof(MdlFileSkeleton, defaultScale)], &impossible, sizeof impossible);
        std::memcpy(&chunk[sizeof(MdlFileSkeleton) + offsetof(MdlFileExtents, radius)], &impossible, sizeof impossible);
        CModelSkeleton out(u"");
        MdlSkeletonData data;
        EXPECT_EQ(ModelSkeletonParse(&out, &data, chunk), 0u);
        const f32 radius = out.m_extents[0].radius;
        EXPECT_TRUE(radius >= 0 && radius <= 1e5f) << radius;
        EXPECT_TRUE(out.m_defaultScale >= 0 && out.m_defaultScale <= 100) << out.m_defaultScale;
    }
}

TEST_F(Loading, SequencesAreBorrowedFromOtherFiles) {
    StoredModel lender = MakePost(), borrower = MakePost();
    borrower.sequences.resize(1);
    borrower.sequenceFiles = {m_files.Name(8)};
    borrower.bones[1].rotations.clear();
    m_files.Write(8, lender);
    HandleClose(ModelCreateBasic(m_files.Name(8).c_str(), {}));  // expands it
    const ModelHolder model(ModelCreateBasic(m_files.Write(7, borrower).c_str(), {}));
    ASSERT_TRUE(ModelIsLoaded(model));
    ASSERT_EQ(model->m_skel->m_lineage.size(), 1);
    ModelPlaySequence(model, POST_BEND, MODEL_PLAY_NO_BLEND | MODEL_PLAY_ONCE);
    ModelList list;
    ModelAnimate(model, 2, &list, 0);
    TArray<Coord3f> tip;
    ModelGetActionPoints(model, POST_TIP, &tip, nullptr);
    ASSERT_EQ(tip.Count(), 1);
    EXPECT_NEAR(tip[0].z, -50, 0.1f);  // bent
}

TEST_F(Loading, APreloadedModelIsMadeWithoutReading) {
    const std::u16string name = m_files.Write(7, MakePost());
    EXPECT_TRUE(ModelPreload(name.c_str()));  // there is no expanded form to wait for
    HandleClose(ModelCreateBasic(name.c_str(), {}));
    EXPECT_FALSE(ModelDataIsCached(MODEL_DATA_GEOMETRY, name.c_str()));
    for (u32 i = 0; i < 5000 && !ModelPreload(name.c_str()); ++i)
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    EXPECT_TRUE(ModelDataIsCached(MODEL_DATA_GEOMETRY, name.c_str()));
    ModelPreloadShutdown();
    EXPECT_FALSE(ModelDataIsCached(MODEL_DATA_GEOMETRY, name.c_str()));
}
