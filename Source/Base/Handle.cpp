#include "Base/Handle.h"

#include "Base/List.h"
#include "Base/Lock.h"
#include "Base/Str.h"

struct HandleRec {
    CRefObject* object;  // null while the record is free
    const char* typeName;
    HandleRec* nextFree;
    u32 accessKey;
};

namespace {

constexpr u32 KEY_NONE = 0;  // any key opens it
constexpr u32 KEY_FREE = 0xFFFFFFFF;

constexpr u32 CHUNK_RECORDS = 256;

struct HandleChunk {
    HandleRec rec[CHUNK_RECORDS];
    TLink link;
};

// New records come from one free list and closed ones go to the other, so that a stale handle points to a
// free record, and is found out, for as long as possible.
struct HandleState {
    CCritSect lock;
    TList<HandleChunk> chunks{&HandleChunk::link};
    HandleRec* freeLists[2] = {};
    u32 selector = 0;  // the list that takes closed records
    u32 allocCount = 0;
    u32 chunkCount = 0;
};
HandleState& State() {
    static HandleState& state = *new HandleState;  // never destroyed: others close handles at exit
    return state;
}

void PushFree(HandleRec*& list, HandleRec* rec) {
    rec->object = nullptr;
    rec->accessKey = KEY_FREE;
    rec->nextFree = list;
    list = rec;
}

HandleRec* TakeRecord() {
    HandleState& s = State();
    CAutoLock lock(s.lock);
    ++s.allocCount;
    for (u32 attempt = 0; attempt < 2; ++attempt) {
        HandleRec*& list = s.freeLists[1 - s.selector];
        if (HandleRec* rec = list) {
            list = rec->nextFree;
            return rec;
        }
        s.selector = 1 - s.selector;
    }
    ASSERT(s.allocCount - 1 == s.chunkCount * CHUNK_RECORDS);
    ++s.chunkCount;
    HandleChunk* chunk = new HandleChunk;
    s.chunks.Link(chunk);
    for (u32 i = 1; i < CHUNK_RECORDS; ++i)
        PushFree(s.freeLists[1 - s.selector], &chunk->rec[i]);
    return &chunk->rec[0];
}

void ReturnRecord(HandleRec* rec) {
    HandleState& s = State();
    CAutoLock lock(s.lock);
    PushFree(s.freeLists[s.selector], rec);
    ASSERT(s.allocCount);
    if (--s.allocCount) return;
    s.chunkCount = 0;
    while (HandleChunk* chunk = s.chunks.Head())
        delete chunk;
    s.freeLists[0] = s.freeLists[1] = nullptr;
}

}  // namespace

HandleRec* HandleRecCreate(CRefObject* object, const char* typeName, u32 accessKey) {
    ASSERT(object);
    object->AddRef();
    HandleRec* rec = TakeRecord();
    rec->object = object;
    rec->typeName = typeName;
    rec->accessKey = accessKey;
    return rec;
}

CRefObject* HandleRecGet(HandleRec* rec, u32 accessKey) {
    if (!rec) return nullptr;
    ASSERT(rec->object);
    if (rec->accessKey != KEY_NONE && rec->accessKey != accessKey) {
        char text[80];
        StrPrintf(text, "accessKey (0x%x) != rec->accessKey (0x%x),  recObject (0x%x)", accessKey, rec->accessKey,
                  static_cast<const void*>(rec->object));
        ASSERT_FAIL(text);
    }
    return rec->object;
}

HandleRec* HandleRecDuplicate(HandleRec* handle) {
    ASSERT(handle);
    const HandleRec* rec = handle;
    ASSERT(rec->object);
    return HandleRecCreate(rec->object, rec->typeName, rec->accessKey);
}

void HandleRecClose(HandleRec* handle) {
    ASSERT(handle);
    HandleRec* rec = handle;
    ASSERT(rec->object);
    rec->object->Release();
    ReturnRecord(rec);
}
