#pragma once
#include "Graphics/Ddi/DdiBufferInternal.h"
#include "Graphics/Ddi/DdiTextureInternal.h"

// Executes draw batches: finds for every draw its geometry, textures, lights, program and constants, and hands the
// context only what differs from the draw before.

class CDdiContext;
class CDdiPass;
class CDdiProgram;

enum EDdiColorWrites : u32 {
    DDI_COLOR_WRITES_ALL,
    DDI_COLOR_WRITES_ALPHA,
    DDI_COLOR_WRITES_NONE,
};

enum EDdiDepthFunc : u32 {
    DDI_DEPTH_ALWAYS,
    DDI_DEPTH_LESSEQUAL,
    DDI_DEPTH_EQUAL,
};
struct DdiDepth {
    EDdiDepthFunc func = DDI_DEPTH_LESSEQUAL;
    bool isWritten = true;
    bool isTested = true;
    u32 bias = 0;  // steps of the depth buffer by which the draw lies nearer
    bool operator==(const DdiDepth&) const = default;
};

class CDdiDraw {
public:
    explicit CDdiDraw(CDdiContext& context) : m_context(context) {}
    u32 Run(const DdiCmdDrawBatch& batch);  // EDdiResult
    void Forget();                          // the device is new: all its states are the defaults here
    void AllowWrites();                     // of all colours and the depth, for a device whose clears heed that

private:
    struct Item {
        const DdiCmdDrawGeoset* draw;  // or a dynaset's, which looks alike
        const DdiCmdSetMaterial* material;
        const DdiCmdSetShader* shader;
        DdiGeometry geometry;
        GrMatrix34 world;
    };
    struct Matrix {  // four rows, each multiplied with a column vector
        Coord4f row[4];
    };
    struct Lights {
        u32 directionalCount = 0, pointCount = 0;
        u32 directional[8], point[8];  // slots
        Coord4f ambient;
    };

    void BuildItems(const DdiCmdDrawBatch& batch);
    void EndGroup();
    void DrawItem(const Item& item, CDdiPass& pass, u32 passIndex);
    void BindTextures(const CDdiPass& pass, u32 material);
    void SelectLights(const Item& item);
    CDdiProgram* GetProgram(const Item& item, CDdiPass& pass);
    void SetDepth(u32 shaderFlags, u32 drawFlags, u32 passFlags, u32 passIndex);
    void SetView(u32 frustum);
    void ClipByProjection(const Coord4f& plane);
    void SendConsts(const Item& item, const CDdiPass& pass);
    std::span<const Coord4f> GetConst(u32 id, const Item& item, const CDdiPass& pass);
    Coord4f GetLightConst(u32 id) const;
    Coord4f GetMaterialConst(u32 index, const DdiCmdDrawGeoset& draw) const;
    std::span<const Coord4f> GetBumpMatrices(const DdiCmdDrawGeoset& draw, const CDdiPass& pass);
    std::span<const Coord4f> One(const Coord4f& value);
    std::span<const Coord4f> Rows(const Matrix& matrix);
    static Matrix Multiply(const Matrix& a, const Matrix& b);  // b acts first
    static Matrix Transpose(const GrMatrix44& matrix);

    CDdiContext& m_context;

    // The batch in hand. Draws of one group are gathered by their vertex format, four of them apart.
    static constexpr u32 CHAINS = 4;
    struct Chain {
        u32 fvf = 0;
        TArray<u32> items;
    };
    TArray<Item> m_items;
    TArray<u32> m_order;
    Chain m_chains[CHAINS];

    // What the device has. The first three are forgotten with each batch.
    const DdiCmdSetMaterial* m_material = nullptr;
    u32 m_frustum = 0xFFFFFFFF;
    CDdiProgram* m_program = nullptr;
    EDdiColorWrites m_colorWrites = DDI_COLOR_WRITES_ALL;
    DdiDepth m_depth;

    // What constants are made of.
    GrColor m_textureFactor = 0xFFFFFFFF;
    Lights m_lights;
    Matrix m_view, m_projection, m_viewProjection;
    Coord4f m_eye;
    Matrix m_world = {{{}, {}, {}, {0, 0, 0, 1}}};  // of the draw in hand
    Matrix m_result;
    Coord4f m_bumpMatrices[SHADER_MAX_STAGES];
};
