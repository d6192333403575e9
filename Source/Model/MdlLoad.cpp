/*
 * Reads model files and shares the result: geometry and skeleton are cached as separate entries
 * under the file's name. ModelLoad looks up what is wanted, reads only the parts that are new and
 * hands out pointers without a reference. Holders count themselves with ModelDataAddRef and
 * ModelDataRelease; what nobody holds any longer waits on s_unused until ModelDataExpire deletes
 * it or a new reference takes it off. A skeleton holds references to the skeletons of its sequence
 * files and, if it is a clone, to its source. Archive files are read from an expanded stream,
 * which is made from the stored one when needed.
 */
#include <algorithm>
#include <cmath>
#include <optional>

#include "Base/Log.h"
#include "Base/Path.h"
#include "Base/Str.h"
#include "Base/Time.h"
#include "Model/MdlDecomp.h"
#include "Model/MdlDecompInternal.h"
#include "Model/MdlParseInternal.h"
#include "Model/MdlTex.h"

namespace {

constexpr u32 UNUSED_MS = 1000;
// A model with less than this is drawn as fast as its picture.
constexpr u32 IMPOSTOR_MIN_INDICES = 300;
constexpr f32 IMPOSTOR_MIN_HEIGHT = 2;

THash<CModelData, MdlDataKey> s_cache(&CModelData::m_hashLink);
TList<CModelData> s_unused(&CModelData::m_unusedLink);  // the first one expires first
bool s_retain = false;

// ---- Files ----

HFile OpenStream(u32 fileId, u8 stream, u32* error = nullptr) {
    return FileOpenArchiveId({}, fileId, stream, FILE_OPEN_READ, error);
}

// Writes the streams that are loaded from the one that was downloaded.
void Expand(u32 fileId) {
    // Failure isn't reported: callers learn of it when they open the stream they want again.
    const HFile file = OpenStream(fileId, MODEL_STREAM_STORED);
    if (!file) return;
    const std::span<const u8> data = FileLock(file);
    if (!data.empty()) MdlBloat(fileId, data);
    FileUnlock(file, data.data());
    HandleClose(file);
}

HFile ModelFileOpen(const char16_t* fileName) {
    // A name without an archive id is opened as a plain file. With an id, the expanded stream is
    // made only if it can't be opened, and then tried once more.
    const u32 fileId = ExtractArchiveFileId(fileName);
    if (!fileId) return FileOpen(fileName, FILE_OPEN_READ);
    const HFile file = OpenStream(fileId, MODEL_STREAM_EXPANDED);
    if (file) return file;
    Expand(fileId);
    return OpenStream(fileId, MODEL_STREAM_EXPANDED);
}

// One unreadable string discards the whole list, so a caller gets every name or none.
std::vector<std::u16string> ReadNames(HRiff riff, u32 chunkId) {
    const CRiffChunk chunk(riff, chunkId);
    CByteReader reader(chunk.data);
    std::vector<std::u16string> names;
    const u32 count = reader.Read<u32>();
    for (u32 i = 0; i < count; ++i)
        if (!RiffParseStrW(reader, &names.emplace_back())) return {};
    return names;
}

void LogFailure(const std::u16string& name, u32 code) {
    LogMsg(LOG_ERROR, "Model: load failed on '%S' (%u)", FileGetDisplayName(name.c_str()).c_str(), code);
}

// An open model file and its chunks.
class CModelFile {
public:
    // The file stays the caller's, who must destroy this object before closing the handle. With an
    // unknown type m_riff stays null, which callers test.
    CModelFile(HFile file, const char16_t* name) : m_file(file) {
        m_data = FileLock(file);
        const u32 type = RiffGetType(m_data);
        if (type == RIFF_TYPE_MODEL || type == RIFF_TYPE_PORTRAIT_MODEL)
            m_riff = RiffOpen(RIFF_OPEN_IN_PLACE, m_data);
        else
            LogMsg(LOG_ERROR, "Model: invalid model file '%S'", FileGetDisplayName(name).c_str());
    }
    ~CModelFile() {
        // m_riff was opened in place on the locked bytes, so it has to go before they are
        // unlocked.
        if (m_riff) HandleClose(m_riff);
        FileUnlock(m_file, m_data.data());
    }
    CModelFile(const CModelFile&) = delete;
    CModelFile& operator=(const CModelFile&) = delete;

    HRiff m_riff;

private:
    HFile m_file;
    std::span<const u8> m_data;
};

// ---- The two parts ----

u32 LoadSequenceFiles(CModelSkeleton* skeleton) {
    // One file that can't be used fails the whole skeleton. A name that is neither an archive id
    // nor relative isn't even loaded, and fails here as well.
    for (const std::u16string& file : skeleton->m_data->sequenceFiles) {
        CModelSkeleton* sub = nullptr;
        if (ExtractArchiveFileId(file.c_str()) || PathIsRelative(file.c_str()))
            ModelLoad(MdlResolvePath(skeleton->m_name, file).c_str(), nullptr, &sub);
        // Each bone of this skeleton looks for its keys at the same place there.
        if (!sub || !sub->IsValid() || sub->m_geoAnims.size() != skeleton->m_geoAnims.size()) {
            LogFailure(skeleton->m_name, MODEL_ERROR_SEQUENCE_FILE);
            // Passed up so that FinishAdding takes this skeleton out of the cache, too, if a file
            // was missing further down.
            if (sub) skeleton->m_missingFile = sub->m_missingFile;
            // ModelLoad leaves a new entry without references and off s_unused, so nothing else
            // would free it. One with a count belongs to somebody and stays.
            if (sub && !sub->m_instanceCount) delete sub;
            return MODEL_ERROR_LENGTH;
        }
        ModelDataAddRef(sub);
        skeleton->m_lineage.push_back(sub);
    }
    return MODEL_OK;
}

bool IsWorthAnImpostor(const CModelGeometry& geometry, const CModelSkeleton& skeleton) {
    // Without meshes there are no indices to weigh, and the skeleton keeps its flag.
    if (geometry.m_meshes.empty()) return true;
    u64 indices = 0;
    for (const MdlMesh& mesh : geometry.m_meshes)
        indices += mesh.indexCounts[2];
    const MdlExtents& extents = skeleton.m_extents[0];
    // With one part, 299 indices are too few and 300 are enough; with two parts the number doesn't
    // matter. A height of 1.5 rules out either. The negated comparison lets a height that is NaN
    // pass.
    return (indices >= IMPOSTOR_MIN_INDICES || geometry.GetPartCount() > 1) &&
           !(std::fabs(extents.top - extents.bottom) < IMPOSTOR_MIN_HEIGHT);
}

void Read(const char16_t* fileName, CModelGeometry* geometry, CModelSkeleton* skeleton) {  // what is wanted of it
    HFile file = ModelFileOpen(fileName);
    if (!file) {
        // A loose file yields the id 0, so its empty entry stays cached, while FinishAdding drops
        // that of an archive file.
        for (CModelData* data : std::initializer_list<CModelData*>{geometry, skeleton})
            if (data) data->m_missingFile = ExtractArchiveFileId(fileName);
        return;
    }
    std::optional<CModelFile> model(std::in_place, file, fileName);
    // A result other than 0 is a failure. Only the skeleton's failure leads to a new expansion;
    // geometry alone never does.
    if (skeleton && model->m_riff && ModelSkeletonLoad(model->m_riff, skeleton)) {
        const u32 fileId = ExtractArchiveFileId(fileName);
        if (fileId) {  // the expanded form may be an old one
            LogMsg(LOG_PERF, "Model: rebloating '%S'", FileGetDisplayName(fileName).c_str());
            // The lock and then the handle must be gone before Expand writes the stream anew.
            model.reset();
            HandleClose(file);
            Expand(fileId);
            file = OpenStream(fileId, MODEL_STREAM_EXPANDED);
            if (!file) return;
            model.emplace(file, fileName);
            if (model->m_riff) ModelSkeletonLoad(model->m_riff, skeleton);
        }
    }
    // Read after the possible second expansion, so that both parts come from the same stream.
    if (geometry && model->m_riff) ModelGeometryLoad(model->m_riff, geometry);
    model.reset();
    HandleClose(file);
}

// What the cache has, or a new one in it, which nobody can take away while it is read.
template <class T>
T* FindOrAdd(EModelDataKind kind, const char16_t* fileName, bool* isNew) {
    CModelData* data = s_cache.Find({kind, fileName});
    *isNew = !data;
    if (!data) {
        data = new T(fileName);
        // Added before it is read: a sequence file that leads back to this name finds the entry
        // instead of reading it without end.
        s_cache.Add(data);
        ++data->m_instanceCount;
    }
    return static_cast<T*>(data);
}

void FinishAdding(CModelData* data) {
    // Not ModelDataRelease, which would put the entry on s_unused. The caller of ModelLoad
    // receives it with a count that may be 0 and has to add a reference.
    --data->m_instanceCount;
    // The caller keeps its pointer, but the next ModelLoad of this name tries the file again.
    if (data->m_missingFile) s_cache.Remove(data);
}

}  // namespace

std::u16string MdlResolvePath(const std::u16string& modelFile, const std::u16string& path) {
    if (ExtractArchiveFileId(modelFile.c_str()) || ExtractArchiveFileId(path.c_str()) || !PathIsRelative(path.c_str()))
        return path;
    char16_t dir[PATH_CHARS], joined[PATH_CHARS];
    PathGetDir(dir, modelFile.c_str(), PATH_CHARS);
    // A model file without a directory leaves the path as it is.
    if (!*dir) return path;
    PathJoin(joined, dir, path.c_str(), PATH_CHARS);
    return joined;
}

i32 MdlSecondsToTicks(f32 seconds) {
    const f32 ticks = seconds * MODEL_TICKS_PER_SECOND;
    constexpr f32 limit = 2147483520;  // the largest that fits
    // Converting a float beyond the range of i32 is undefined, hence the clamp to 2^31 - 128, the
    // last float below 2^31. NaN is unequal to itself and becomes 0.
    return ticks == ticks ? static_cast<i32>(std::clamp(ticks, -limit, limit)) : 0;
}

// ---- Shared data ----

u32 MdlDataKey::GetHash() const {
    // The kind is left out, so both parts of a file have the same hash and operator== tells them
    // apart. Hash and comparison must treat case alike.
    return StrHashI(m_name.c_str());
}

bool MdlDataKey::operator==(const MdlDataKey& other) const {
    return m_kind == other.m_kind && !StrCmpI(m_name.c_str(), other.m_name.c_str());
}

CModelGeometry::~CModelGeometry() {
    ModelGeometryReset(this);
}

MdlSkeletonContent::MdlSkeletonContent() {
    // One empty object serves all skeletons without data, so m_data can be read through without a
    // test, also after a reset.
    static const auto s_none = std::make_shared<const MdlSkeletonData>();
    m_data = s_none;
}

CModelSkeleton::~CModelSkeleton() {
    ModelSkeletonReset(this);
}

void ModelGeometryReset(CModelGeometry* geometry) {
    ModelGeometryFreeMaterials(geometry);
    for (HGrGeoset geoset : geometry->m_geosets)
        HandleClose(geoset);
    for (HGrGeoset geoset : geometry->m_collisions)
        HandleClose(geoset);
    // Assigns the content alone; name, count and cache link belong to the other base and stay.
    static_cast<MdlGeometryContent&>(*geometry) = {};
}

void ModelSkeletonReset(CModelSkeleton* skeleton) {
    std::vector<CModelSkeleton*> lineage;
    lineage.swap(skeleton->m_lineage);
    CModelSkeleton* parent = skeleton->m_parent;
    static_cast<MdlSkeletonContent&>(*skeleton) = {};
    for (CModelSkeleton* sub : lineage)
        ModelDataRelease(sub);
    if (parent) ModelDataRelease(parent);
}

void ModelDataAddRef(CModelData* data) {
    data->m_unusedLink.Unlink();
    ++data->m_instanceCount;
}

void ModelDataRelease(CModelData* data, bool immediate) {
    const u32 m_instanceCount = data->m_instanceCount;
    ASSERT(m_instanceCount);
    if (--data->m_instanceCount) return;
    if (immediate) {
        delete data;
        return;
    }
    // The same delay for each entry keeps s_unused in order of expiry, on which ModelDataExpire
    // relies when it stops at the first that is too young.
    data->m_expiry = TimeGetMs() + UNUSED_MS;
    s_unused.Link(data);
}

void ModelDataExpire() {
    const u32 now = TimeGetMs();
    while (CModelData* first = s_unused.Head()) {
        // The signed difference survives the wrap of the clock: with now = 5 and m_expiry =
        // 0xFFFFFFFB it is 10, so the entry has expired.
        if (static_cast<i32>(now - first->m_expiry) <= 0) return;
        delete first;
    }
}

void ModelDataFreeUnused() {
    while (CModelData* first = s_unused.Head())  // others may follow it
        delete first;
}

void ModelSetRetainData(bool retain) {
    s_retain = retain;
}

void ModelDataNoInstances() {
    if (s_retain) return;
    ModelDataFreeUnused();
    ModelTexShutdown();
}

bool ModelDataIsCached(EModelDataKind kind, const char16_t* fileName) {
    // Also true for an entry that is still being read or whose data failed to parse.
    return s_cache.Find({kind, fileName});
}

// ---- Loading ----

u32 ModelSkeletonLoad(HRiff riff, CModelSkeleton* skeleton) {
    const auto data = std::make_shared<MdlSkeletonData>();
    data->soundPaths = ReadNames(riff, MODEL_CHUNK_SOUND_PATHS);
    data->sequenceFiles = ReadNames(riff, MODEL_CHUNK_SEQUENCE_FILES);
    data->spawnFiles = ReadNames(riff, MODEL_CHUNK_SPAWN_FILES);
    u32 result = MODEL_OK;
    // A file without this chunk is no error; the skeleton then has just the names.
    if (const CRiffChunk chunk(riff, MODEL_CHUNK_SKELETON); !chunk.data.empty())
        result = ModelSkeletonParse(skeleton, data.get(), chunk.data);
    if (result) LogFailure(skeleton->m_name, result);
    // Has to be set before LoadSequenceFiles, which takes the file names from it.
    skeleton->m_data = data;
    if (!result) result = LoadSequenceFiles(skeleton);
    if (result) ModelSkeletonReset(skeleton);
    return result;
}

void ModelGeometryLoad(HRiff riff, CModelGeometry* geometry) {
    geometry->m_texPaths = ReadNames(riff, MODEL_CHUNK_TEXTURE_PATHS);
    geometry->m_amatPaths = ReadNames(riff, MODEL_CHUNK_AMAT_PATHS);
    u32 result = MODEL_OK;
    if (const CRiffChunk chunk(riff, MODEL_CHUNK_GEOMETRY); !chunk.data.empty())
        result = ModelGeometryParse(geometry, chunk.data);
    if (result) {
        LogFailure(geometry->m_name, result);
        ModelGeometryReset(geometry);
    }
    // Comes after the parse and the reset so that neither can undo it. The material code chooses
    // its effect table by this flag.
    if (!ExtractArchiveFileId(geometry->m_name.c_str())) geometry->m_geometryFlags |= MODEL_GEOMETRY_FLAG_LOOSE_FILE;
}

void ModelLoad(const char16_t* fileName, CModelGeometry** geometry, CModelSkeleton** skeleton) {
    bool loadGeometry = false, loadSkeleton = false;
    if (geometry) *geometry = FindOrAdd<CModelGeometry>(MODEL_DATA_GEOMETRY, fileName, &loadGeometry);
    if (skeleton) *skeleton = FindOrAdd<CModelSkeleton>(MODEL_DATA_SKELETON, fileName, &loadSkeleton);
    if (!loadGeometry && !loadSkeleton) return;

    Read(fileName, loadGeometry ? *geometry : nullptr, loadSkeleton ? *skeleton : nullptr);
    // Needs both parts, so it is judged only when both were read by this call.
    if (loadGeometry && loadSkeleton && !IsWorthAnImpostor(**geometry, **skeleton))
        (*skeleton)->m_skeletonFlags &= ~MODEL_SKELETON_FLAG_IMPOSTOR;

    if (loadGeometry) FinishAdding(*geometry);
    if (loadSkeleton) FinishAdding(*skeleton);
}

HFile ModelOpenCollisionData(const char16_t* fileName, u32* error) {
    u32 lastError = 0;
    const u32 fileId = ExtractArchiveFileId(fileName);
    HFile file;
    if (fileId) {
        file = OpenStream(fileId, MODEL_STREAM_COLLISION, &lastError);
        if (!file) {
            // The expansion may write the collision stream as well, so a second attempt is
            // worthwhile.
            Expand(fileId);
            file = OpenStream(fileId, MODEL_STREAM_COLLISION, &lastError);
        }
    } else {
        file = FileOpen(fileName, FILE_OPEN_READ, &lastError);
    }
    if (!file)
        LogMsg(LOG_ERROR, "Model: collision data for model file '%S' could not be opened (%u)",
               FileGetDisplayName(fileName).c_str(), lastError);
    if (error) *error = lastError;
    return file;
}

// ---- Copies of skeletons ----

CModelSkeleton* ModelSkeletonClone(CModelSkeleton* source) {
    const CModelSkeleton* m_parent = source->m_parent;
    // Only an original can be cloned. The clone isn't in the cache and starts without a reference,
    // but holds one to its source and one to each cloned sub.
    ASSERT(!m_parent);
    CModelSkeleton* clone = new CModelSkeleton(source->m_name.c_str());
    clone->m_parent = source;
    clone->m_missingFile = source->m_missingFile;
    ModelDataAddRef(source);
    for (CModelSkeleton* sub : source->m_lineage) {
        clone->m_lineage.push_back(ModelSkeletonClone(sub));
        ModelDataAddRef(clone->m_lineage.back());
    }
    ModelSkeletonRefreshClone(clone);
    return clone;
}

void ModelSkeletonRefreshClone(CModelSkeleton* clone) {
    const CModelSkeleton* m_parent = clone->m_parent;
    ASSERT(m_parent);
    // Copies the content, with m_data shared rather than duplicated. m_parent and m_lineage are
    // the clone's own, so each sub is refreshed from the source it was cloned from.
    static_cast<MdlSkeletonContent&>(*clone) = *m_parent;
    for (CModelSkeleton* sub : clone->m_lineage)
        ModelSkeletonRefreshClone(sub);
}
