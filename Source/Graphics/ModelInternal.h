#pragma once
#include "Base/Array.h"
#include "Graphics/FrustumInternal.h"
#include "Graphics/GrKept.h"
#include "Graphics/LightInternal.h"
#include "Graphics/MaterialInternal.h"

// The model object. GrDeviceRender walks thousands of them for each frame: what it reads stands first, and the
// submodels stand right behind the object.

struct GrSubmodel {
    CGrGeometry* geometry;
    CGrMaterial* material;
    GrColor color;
    bool visible;
    bool dynamic;  // the geometry is a CGrDynBase
    u8 alpha;      // of its own; the colour has what the model's fade leaves of it
    u32 constCount;
    DdiMatConst* consts;  // sorted by index
};

struct GrSubmodels {  // an array behind the model
    GrSubmodel* first;
    u32 count;
    u32 Count() const { return count; }
    GrSubmodel* begin() const { return first; }
    GrSubmodel* end() const { return first + count; }
    GrSubmodel& operator[](u32 index) const { return first[index]; }
};

class CGrModel final : public CGrIdObject {
public:
    static CGrModel* Create(u32 submodelCount);
    ~CGrModel() override;

    void SetGeometry(u32 submodel, CGrGeometry* geometry);
    void SetMaterial(u32 submodel, CGrMaterial* material);
    void SetFrustum(GrFrustum* frustum);
    void SetColor(u32 submodel, GrColor color) const;

    void DrawsAnew() const {  // what was queued for it doesn't hold any more
        if (m_keeper) m_keeper->Forget();
    }
    void StandsElsewhere() const {  // or its textures do
        if (m_keeper) m_keeper->ForgetJoined();
    }

    void ForgetPose() { m_boundsChanged = m_groupsChanged = true; }

    // The box in world space of what is not empty.
    void UpdateBounds();

    GrMatrix GetGroupMatrix(const GrGroup& group) const;  // the mean of its transforms
    // Matrices of a submodel's transform groups. Valid until the model moves.
    std::span<const GrMatrix> GetGroupMatrices(u32 submodel);
    const GrMatrix& GetWorldTransform(u32 index) const {
        return index < m_worldToCombined.Count() ? m_worldToCombined.Data()[index] : GR_MATRIX_IDENTITY;
    }

    bool m_visible = true;
    bool m_boundsChanged = true;
    bool m_hasDynamic = false;  // whose bounds change by themselves
    bool m_isJoinable = false;
    u8 m_fade = 255;
    u32 m_queueStamp = 0;       // of the run that keeps it
    u32 m_renderRefCount = 0;   // runs that keep it
    GrFrustum* m_frustum = nullptr;
    CGrLightZone* m_lightZone = nullptr;  // null: the default one
    Coord3f m_center, m_extent;           // of the bounds; the extent is negative when they are empty
    const GrSubmodels m_submodel;

    u32 m_tag = 0;
    u32 m_mode = 0;
    u32 m_cachedCount = 0;              // lists of the render cache that hold it
    CGrKeptModels* m_keeper = nullptr;  // one of them
    TArray<GrMatrix> m_worldToCombined;
    TArray<GrMatrix> m_textureTransform;
    TArray<GrMatrix22> m_bumpTransform;

private:
    explicit CGrModel(u32 submodelCount);
    static void* operator new(std::size_t bytes, u32 submodelCount);
    void Drop(CRefObject* object) const;

    bool m_groupsChanged = true;
    TArray<GrMatrix> m_groupMatrices;  // of all submodels
};

CGrModel* GrModelFromHandle(HGrModel model);
// What several joinable models draw, in their order, as the first of them looks.
CGrModel* GrModelJoin(std::span<CGrModel* const> models);
CGrGeometry* GrModelGetSubmodelGeometry(HGrModel model, u32 submodel);
std::span<const GrMatrix> GrModelGetSubmodelTransforms(HGrModel model, u32 submodel);  // as GetGroupMatrices
