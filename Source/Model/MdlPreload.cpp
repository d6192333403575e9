#include "Base/Hash.h"
#include "Model/MdlTex.h"

namespace {

constexpr u32 MAX_PRELOADS = 32;  // that have finished

// A model that somebody will need: first its file, then a hidden instance, which keeps the data.
struct Preload : THashKeyVal<u32> {  // by file id; in order of use
    explicit Preload(u32 fileId) : THashKeyVal(fileId) {}
    ~Preload() {
        HandleCloseSafe(file);
        HandleCloseSafe(model);
    }
    HFile file;
    HModel model;
    THashLink hashLink;
    TLink pendingLink;
};

THash<Preload, THashKeyVal<u32>> s_preloads(&Preload::hashLink);
TList<Preload> s_pending(&Preload::pendingLink);
u32 s_count = 0;

void Poll(Preload* preload) {
    if (!FileIsReady(preload->file)) return;
    char16_t name[FILE_ID_MAX_PATH];
    FileIdToPath(preload->m_value, name);
    preload->model = ModelCreate(name, {}, MODEL_CREATE_NO_SOUNDS);
    preload->pendingLink.Unlink();
    HandleClose(preload->file);
    preload->file = {};
}

void Remove(Preload* preload) {
    delete preload;
    --s_count;
}

}  // namespace

bool ModelPreload(const char16_t* fileName) {
    const u32 fileId = ExtractArchiveFileId(fileName);
    if (!fileId) return true;
    Preload* preload = s_preloads.Find(fileId);
    if (!preload) {
        if (ModelDataIsCached(MODEL_DATA_GEOMETRY, fileName)) return true;
        const HFile file = FileOpenArchiveId({}, fileId, MODEL_STREAM_EXPANDED, FILE_OPEN_READ);
        if (!file) return true;  // whoever makes the model expands it
        preload = new Preload(fileId);
        preload->file = file;
        s_preloads.Add(preload);
        s_pending.Link(preload);
        ++s_count;
    }
    if (!preload->model) Poll(preload);
    s_preloads.Reposition(preload);
    return static_cast<bool>(preload->model);
}

void ModelPreloadUpdate() {
    for (Preload *preload = s_pending.Head(), *next; preload; preload = next) {
        next = s_pending.Next(preload);
        Poll(preload);
    }
    for (Preload *preload = s_preloads.Head(), *next; preload && s_count > MAX_PRELOADS; preload = next) {
        next = s_preloads.Next(preload);
        if (preload->model) Remove(preload);
    }
}

void ModelPreloadShutdown() {
    while (Preload* preload = s_preloads.Head())
        Remove(preload);
}

void ModelShutdown() {
    ModelPreloadShutdown();
    ModelDataFreeUnused();
    ModelTexShutdown();
}
