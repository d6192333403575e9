#pragma once
#include <vector>

#include "Base/ByteReader.h"
#include "Base/Hash.h"
#include "Graphics/GrInternal.h"
#include "Graphics/TextureInternal.h"

// How a material draws, without its textures: materials that agree in all of it share one shader object.
struct GrShaderDesc {
    u32 flags = 0;            // EDdiShaderFlag
    u32 textureTypeMask = 0;  // bit n: the texture of layer n is a render target

    // One element for each layer. Empty for a material that was given as stages.
    std::vector<u32> ops, texFlags;
    std::vector<i32> texArrays, transforms;

    // Of all passes, each with its closing stage.
    std::vector<DdiStage> stages;
    std::vector<u32> stageCounts;

    // The "DX9S" chunk of a material file; the layers serve devices that can't use it.
    std::vector<u8> chunk;
    std::vector<i32> chunkTransforms;

    // As the callback DdiShaderGetPassStages.
    bool GetPassStages(u32 pass, u32* passStageCounts, DdiStage* out, bool* last) const;
    u32 GetHash() const;
    bool operator==(const GrShaderDesc&) const = default;
};

class CGrShader : public CGrIdObject, public GrShaderDesc {
public:
    explicit CGrShader(GrShaderDesc desc);
    ~CGrShader() override;
    bool IsBinary() const { return !chunk.empty(); }

    THashLink m_hashLink;
};

// What GrDeviceRender reads of a material, in one place.
struct GrMaterialDraw {
    u32 shader = 0;  // ids
    u32 material = 0;
    u32 shaderFlags = 0;      // EDdiShaderFlag
    u32 drawFlags = 0;        // of GR_MATERIAL_DRAW_MASK
    u8 sort = 0;              // EGrSort
    bool blends = false;      // its first pass with the target
    bool drawsAlone = false;  // its passes don't mix with those of other draws
    bool waits = false;       // for its file and textures
    bool canJoin = false;     // several pieces of one colour may be drawn as one
};

class CGrMaterial : public CGrIdObject {
public:
    CGrMaterial(u32 materialFlags, std::span<const HGrTexture> textures);
    ~CGrMaterial() override;
    void SetShader(GrShaderDesc desc, u32 sortOrder);
    u32 SortWithTextures(u32 sortOrder) const;

    bool IsReady();
    std::span<const u32> GetTextureIds() const { return m_textureIds; }

    GrMaterialDraw m_draw;
    const u32 m_flags;
    bool m_drawable = true;        // on a device that has what its shader needs
    CRefObject* m_file = nullptr;  // what it was made from, so that others find it
    bool m_filePending = false;    // the file isn't there yet

private:
    bool m_ready = false;
    CGrShader* m_shader = nullptr;
    std::vector<CGrTexture*> m_textures;  // null for a layer without one
    std::vector<u32> m_textureIds;
};

CGrMaterial* GrMaterialFromHandle(HGrMaterial material);

// Whether a pass that closes with the op mixes with what the target holds.
constexpr bool GrTexOpBlends(u32 bufferOp) {
    return bufferOp > GR_TEXOP_LOAD_ALPHA_TEST2;
}

u32 GrShaderFlagsFromMaterial(u32 materialFlags);
// Reads a material file. False when it isn't one.
bool GrMaterialParse(std::span<const u8> data, std::span<const i32> textureTransforms, u32 materialFlags,
                     u32 textureCount, GrShaderDesc* desc, u32* sortOrder);

// Material files: records begin with a tag. An offset counts from the field that holds it; Follow answers a reader of
// the chunk at the place that the field names.
constexpr u32 GrMaterialTag(const char (&text)[5]) {
    return u8(text[0]) | u8(text[1]) << 8 | u8(text[2]) << 16 | u32(u8(text[3])) << 24;
}
constexpr u32 TAG_DX9S = GrMaterialTag("DX9S");
constexpr u32 TAG_SHAD = GrMaterialTag("SHAD");
constexpr u32 TAG_TECH = GrMaterialTag("TECH");
constexpr u32 TAG_PASS = GrMaterialTag("PASS");
CByteReader GrMaterialFollow(CByteReader chunk, CByteReader& field);

void GrMaterialsEndFrame();  // takes over the files that have arrived
