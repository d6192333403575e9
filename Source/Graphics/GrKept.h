#pragma once
#include <span>

#include "Base/Array.h"
#include "Graphics/GrTypes.h"

// The render cache: models that are drawn in the same order frame after frame, such as the interface. What was
// queued for them is kept and queued again, until one of them changes or the list does.

class CGrModel;

class CGrKeptModels {
public:
    CGrKeptModels() = default;
    ~CGrKeptModels() { Set({}); }
    CGrKeptModels(const CGrKeptModels&) = delete;
    CGrKeptModels& operator=(const CGrKeptModels&) = delete;

    // The caller may close its handles.
    void Set(std::span<const HGrModel> models);
    void Replace(u32 first, std::span<const HGrModel> models);
    void Render(HGrDevice device);           // as GrDeviceRender with GR_RENDER_KEEP_ORDER
    void Forget() { m_isRecorded = false; }  // a model draws in another way than before

private:
    bool MayKeep();
    void Take(CGrModel* model);
    void Drop(CGrModel* model);

    TArray<CGrModel*> m_models;
    TArray<u8> m_records;
    u32 m_triangles = 0;
    bool m_isRecorded = false;
};
