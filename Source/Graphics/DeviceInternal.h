#pragma once
#include <vector>

#include "Base/Array.h"
#include "Base/List.h"
#include "Graphics/GrDevice.h"
#include "Graphics/GrInternal.h"

// The device object and its command queue, for the files of this room that write commands.

class CGrModel;
class CGrTexture;

// Records for one run of the back end. It keeps its memory, and what its records name, until the run is over.
class CGrQueue {
public:
    bool IsEmpty() const { return !m_bytes; }

    // The header is filled in; the rest is not initialised.
    template <class C>
    C* Add(u32 extraBytes = 0) {
        const u32 bytes = (sizeof(C) + extraBytes + 7) & ~7u;
        C* record = reinterpret_cast<C*>(Reserve(bytes));
        record->bytes = bytes;
        record->id = C::ID;
        m_bytes += bytes;
        return record;
    }

    // For many records at once: room for at most `bytes`, of which Commit takes those up to `end`.
    u8* Reserve(u32 bytes) {
        if (m_capacity - m_bytes < bytes) Grow(bytes);
        return m_data + m_bytes;
    }
    void Commit(const u8* end) { m_bytes = static_cast<u32>(end - m_data); }

    u32 GetBytes() const { return m_bytes; }
    std::span<const u8> GetRecords(u32 from) const { return {m_data + from, m_bytes - from}; }

    void Keep(CRefObject* object) {
        object->AddRef();
        m_kept.Add(object);
    }
    void KeepModel(CGrModel* model);
    DdiMatConst* CopyConsts(const DdiMatConst* consts, u32 count);

    u32 Execute(u32 interfaceId, u32 deviceId);  // and empties it

    CGrQueue();
    ~CGrQueue();
    CGrQueue(const CGrQueue&) = delete;
    CGrQueue& operator=(const CGrQueue&) = delete;

private:
    void Grow(u32 bytes);

    u8* m_data = nullptr;
    u32 m_bytes = 0;
    u32 m_capacity = 0;
    u32 m_stamp;  // of the run, so that a model is kept once
    TArray<CRefObject*> m_kept;
    TArray<CGrModel*> m_models;
    std::vector<TArray<DdiMatConst>> m_consts;  // blocks that never move while the run is being written
    u32 m_constBlock = 0;
};

struct GrHaze {
    GrColor color = 0;
    f32 start = 0, end = 0;
    f32 nearDistance = 0, farDistance = 0;
};

class CGrDevice : public CGrIdObject {
public:
    CGrDevice(u32 interfaceId);
    ~CGrDevice() override;

    CGrQueue& Queue() { return m_queue[m_writing]; }
    bool HasRecords() { return m_running || !Queue().IsEmpty(); }  // queued, or in the hands of the back end
    bool Flush();
    // Hands over what is queued, then this one record whose answer is wanted.
    u32 ExecuteNow(GrCommand* record, u32 bytes);
    template <class C>
    u32 ExecuteNow(C record) {
        record.id = C::ID;
        return ExecuteNow(&record, sizeof record);
    }
    // From the first clear or draw to the next flush.
    bool InSubFrame() const { return m_inSubFrame; }
    void EnterSubFrame() { m_inSubFrame = true; }

    void SetMetric(u32 mode, u32 metric, u32 value, bool markPending);
    void SetMode(u32 mode, bool markAllPending);
    bool GetMetric(u32 mode, u32 metric, u32* value) const;

    void SetResourcePresent(u32 type, u32 id);
    void DropResource(u32 type, u32 id);
    bool IsResourcePresent(u32 type, u32 id) const {
        return id / 32 < m_present[type].Count() && m_present[type][id / 32] >> id % 32 & 1;
    }

    TLink m_link;
    const u32 m_interface;
    u32 m_mode = GR_MODE_WINDOWED;
    u32 m_pending = GR_PENDING_ALL;
    TArray<char> m_title;  // 8-bit; empty: untitled
    GrHaze m_haze;
    TArray<GrHaze> m_hazeStack;
    Rect4f m_backBufferViewport = {0, 0, 1, 1};
    u32 m_target = DDI_INVALID_ID;  // texture; the back buffer when invalid
    TArray<Coord4f> m_constants;    // global values of the material constants
    u32 m_endSceneCount = 0;
    u32 m_resetCount = 0;
    bool m_skipNextPresent = false;
    u32 m_debugMode = GR_DEBUG_NONE;
    CGrTexture* m_cursorTexture = nullptr;  // last given to GrDeviceSetCursor
    Coord2u m_cursorHotSpot;
    bool m_cursorChanged = false;  // its picture, so that the back end needs it again

private:
    u32 m_metric[GR_MODES][GR_METRICS] = {};
    u32 m_metricValid[GR_MODES] = {};
    CGrQueue m_queue[2];  // one is written while the other one runs
    u32 m_writing = 0;
    bool m_running = false;
    bool m_inSubFrame = false;
    TArray<u32> m_present[DDI_IDS];  // bit sets of the ids for which the back end holds something
};

CGrDevice* GrDeviceFromHandle(HGrDevice device);  // null: the default device
CGrDevice* GrDeviceFromId(u32 id);

// Of an object that a queued record may still name: keeps it until all queues have run.
void GrDevicesKeep(CRefObject* object);
// Has every back end drop what it holds for the id.
void GrDevicesDropResource(u32 type, u32 id);
// After a change of a picture: a part of it that keeps its size, or all of it.
void GrDevicesUpdateTexture(CGrTexture* texture, const Rect4i& rect);
void GrDevicesTextureChanged(CGrTexture* texture);

extern const GrDdiCallbacks GR_DDI_CALLBACKS;
u32 DdiExecuteRun(u32 interfaceId, u32 deviceId, u32 bytes, const GrCommand* commands);

// The body of GrDeviceRender. Answers the number of triangles.
u32 GrRenderModels(CGrDevice* device, std::span<CGrModel* const> models, u32 flags);

void GrTexturesEndFrame();  // takes over what has arrived from files, applies waiting modifications
void GrPerfEndFrame();
