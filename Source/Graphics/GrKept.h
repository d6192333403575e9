#pragma once
#include <span>

#include "Base/Array.h"
#include "Graphics/GrTypes.h"

// The render cache: models that are drawn in the same order frame after frame, such as the interface. What was
// queued for them is kept and queued again, until one of them changes or the list does. After some frames without a
// change neighbours that only differ in their place are joined into one draw; their geosets must not change then.

class CGrDevice;
class CGrModel;

class CGrKeptModels {
public:
    CGrKeptModels() = default;
    ~CGrKeptModels();
    CGrKeptModels(const CGrKeptModels&) = delete;
    CGrKeptModels& operator=(const CGrKeptModels&) = delete;

    // The caller may close its handles.
    void Set(std::span<const HGrModel> models);
    void Replace(u32 first, std::span<const HGrModel> models);
    void Render(HGrDevice device);           // as GrDeviceRender with GR_RENDER_KEEP_ORDER
    void Forget() { m_isRecorded = false; }  // a model draws in another way than before
    void ForgetJoined() {                    // a model has moved, which only the joined draws don't notice
        if (!m_joined.IsEmpty()) Forget();
    }

private:
    bool MayKeep();
    void Take(CGrModel* model);
    void Drop(CGrModel* model);
    void Record(CGrDevice* device, std::span<CGrModel* const> models);
    bool Join();
    void DropJoined();

    TArray<CGrModel*> m_models;
    TArray<u8> m_records;
    u32 m_triangles = 0;
    bool m_isRecorded = false;
    TArray<CGrModel*> m_joined;  // what is drawn in place of the models; empty: they are themselves
    u32 m_restingFrames = 0;     // since a change, until joining was tried
    u32 m_patience = FIRST_PATIENCE;

    static constexpr u32 FIRST_PATIENCE = 8, LAST_PATIENCE = 1024;  // frames; more after each time that it didn't pay
};
