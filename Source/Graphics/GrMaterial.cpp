/*
 * Turns layers, stages or material files into shader descriptions and builds materials on them.
 * The ways of making a material fill a GrShaderDesc and end in CGrMaterial::SetShader, which looks
 * for an equal shader in one shared table, adds it when there is none, and sets what drawing asks
 * of the material. Layers are expanded into passes of stages when GetPassStages is called; stages
 * given by the caller are stored ready-made. A material whose file hasn't arrived starts with
 * plain layers and waits in a list that GrMaterialsEndFrame goes through.
 */
#include "Graphics/GrMaterial.h"

#include "Graphics/DeviceInternal.h"
#include "Graphics/FileInternal.h"
#include "Graphics/GrStage.h"
#include "Graphics/MaterialInternal.h"

namespace {

constexpr u32 MAX_LAYERS = 16;
constexpr u32 MAX_STAGES = 2 * MAX_LAYERS + 1;  // a texture and a colour for each, and the closing one
// Ends each pass. Its alpha op is GR_TEXOPS and its colour op holds the buffer op of the pass. It
// also serves as the blank from which StageFromLayer starts, hence the -1 for no texture and no
// transform.
constexpr DdiStage CLOSING_STAGE = {0, 0, GR_TEXOPS, 0, -1, 0, -1, {-1, -1}};

constexpr u32 TEXFLAG_SOURCES =
    GR_TEXFLAG_MODEL_COLOR | GR_TEXFLAG_MODEL_ALPHA | GR_TEXFLAG_LIT_COLOR | GR_TEXFLAG_LIT_ALPHA;

using ShaderTable = THash<CGrShader, GrShaderDesc>;
// The table is allocated once and not freed, so code that runs while the program ends still finds
// it.
ShaderTable& Shaders() {
    static ShaderTable& shaders = *new ShaderTable(&CGrShader::m_hashLink);
    return shaders;
}

// Needs the stage's colour op and coordinate set in place, so it is called last, after both are
// filled in. A negative set means generated coordinates.
void FixStageFlags(DdiStage* stage) {
    if (stage->colorOp == GR_TEXOP_PERTURB) stage->texFlags |= GR_TEXFLAG_PERTURB;
    if (stage->texArray < 0)
        stage->texFlags |= GR_TEXFLAG_PROCEDURAL_3D;
    else
        stage->texFlags &= ~GR_TEXFLAG_PROJECTED;  // only generated coordinates have a third one to divide by
}

// A stage that names a texture layer takes its coordinate set, and its transform if the flag asks
// for one, from the description; a stage without one brings in a colour. The first stage of a pass
// has nothing before it, so its missing arguments are filled in here.
DdiStage StageFromLayer(const GrShaderDesc& desc, const GrStage& from, bool first) {
    DdiStage stage = CLOSING_STAGE;
    stage.colorOp = from.colorOp;
    stage.alphaOp = from.alphaOp;
    stage.texFlags = from.texFlags;
    const u32 sources = from.texFlags & TEXFLAG_SOURCES;
    if (from.texLayer >= 0) {
        stage.layer = from.texLayer;
        stage.texArray = desc.texArrays[from.texLayer];
        if (from.texFlags & GR_TEXFLAG_TRANSFORM) stage.transform = desc.transforms[from.texLayer];
        stage.argFlags = GR_STAGE_TEXTURE;
        // The shifts turn texture flags straight into argument flags: by 5 to the left for second
        // arguments, by 1 to the right for first ones. That is 6 bits apart, as
        // GR_STAGE_COLOR_FACTOR 0x4 and GR_STAGE_SECOND_COLOR_FACTOR 0x100 are. The values and the
        // order of both sets of flags must stay in step.
        if (first && from.colorOp)
            stage.argFlags |= from.texFlags & GR_TEXFLAG_DXTL ? GR_STAGE_SECOND_COLOR_FACTOR : sources << 5;
    } else {
        stage.argFlags = sources >> 1;
        const bool alphaOnly = sources && !(sources & (GR_TEXFLAG_MODEL_COLOR | GR_TEXFLAG_LIT_COLOR));
        if (first) {
            // Colour and alpha are completed separately: a first stage that names just the model's
            // alpha still gets its colour from the diffuse one.
            if (!(stage.argFlags & (GR_STAGE_COLOR_FACTOR | GR_STAGE_COLOR_DIFFUSE)))
                stage.argFlags |= GR_STAGE_COLOR_DIFFUSE;
            if (!(stage.argFlags & (GR_STAGE_ALPHA_FACTOR | GR_STAGE_ALPHA_DIFFUSE)))
                stage.argFlags |= GR_STAGE_ALPHA_DIFFUSE;
        } else if (alphaOnly) {
            // A later colour stage that brings just alpha applies the layer's op to alpha. Its
            // colour op becomes GR_TEXOP_FIRST_EFFECT, which GrMaterialCreate doesn't accept from
            // callers.
            stage.alphaOp = from.colorOp;
            stage.colorOp = GR_TEXOP_FIRST_EFFECT;
        }
    }
    FixStageFlags(&stage);
    return stage;
}

// The flags that follow from the passes as a device with all stages would draw them.
u32 FlagsFromPasses(const GrShaderDesc& desc) {
    // Needs the finished ops or stages, so callers run it once the description is filled. It walks
    // the passes in order with one array of counts, since building a pass from layers is handed
    // the counts of the passes before it.
    u32 flags = 0;
    u32 stageCounts[DDI_MAX_PASSES];
    DdiStage stages[MAX_STAGES];
    bool last = false;
    for (u32 pass = 0; pass < DDI_MAX_PASSES && !last; ++pass) {
        // Room on the way in, the number of stages written on the way out.
        stageCounts[pass] = arrsize(stages);
        if (!desc.GetPassStages(pass, stageCounts, stages, &last)) break;
        const u32 count = stageCounts[pass];
        // The last stage of a pass is the closing one, so this looks at the buffer op. Only the
        // first pass decides whether the shader blends with what is already drawn.
        if (!pass && GrTexOpBlends(stages[count - 1].colorOp)) flags |= DDI_SHADER_BLENDS;
        for (u32 i = 0; i < count; ++i)
            if (pass && stages[i].texFlags & GR_TEXFLAG_DEPTH_EQUAL) flags |= DDI_SHADER_LATER_PASS_DEPTH_EQUAL;
    }
    // Equal depth in a later pass counts only under a first pass that blends; with an opaque first
    // pass the result is 0.
    return flags & DDI_SHADER_BLENDS ? flags : 0;
}

// Callers combine the result over their layers or stages, so a single lit layer makes the whole
// shader lit.
u32 FlagsFromLayer(u32 texFlags, i32 texArray) {
    u32 flags = 0;
    if (texFlags & (GR_TEXFLAG_MODEL_COLOR | GR_TEXFLAG_MODEL_ALPHA)) flags |= DDI_SHADER_FACTOR_DRAW_COLOR;
    if (texFlags & GR_TEXFLAG_DXTL) flags |= DDI_SHADER_FACTOR_ZERO;
    if (texFlags & (GR_TEXFLAG_LIT_COLOR | GR_TEXFLAG_LIT_ALPHA)) flags |= DDI_SHADER_LIT;
    if (texArray == GR_TEXARRAY_CAMERA_NORMAL || texArray == GR_TEXARRAY_REFLECTION) flags |= DDI_SHADER_NEEDS_NORMALS;
    return flags;
}

// Whether nothing but the place of its vertices tells one piece from another.
bool CanJoin(const GrShaderDesc& desc) {
    // Things that change with the model's own transform: joined pieces would share one and look
    // different. Lit shaders, generated coordinates, stages given by the caller and binary chunks
    // rule joining out too.
    constexpr u32 OF_MODEL = GR_TEXFLAG_TRANSFORM | GR_TEXFLAG_PERTURB | GR_TEXFLAG_PROCEDURAL_3D;
    const auto dependsOnModel = [](u32 texFlags) { return texFlags & OF_MODEL; };
    const auto isGenerated = [](i32 texArray) { return texArray < 0; };
    return desc.stages.empty() && desc.chunk.empty() && !(desc.flags & DDI_SHADER_LIT) &&
           std::none_of(desc.texFlags.begin(), desc.texFlags.end(), dependsOnModel) &&
           std::none_of(desc.texArrays.begin(), desc.texArrays.end(), isGenerated);
}

HGrMaterial MakeHandle(CGrMaterial* material) {
    return HandleCreate<HGrMaterial>(material, "HGrMaterial", GR_KEY_MATERIAL);
}

class CGrMaterialProgram : public CRefObject {
public:
    std::vector<u32> m_tokens;
    std::vector<std::string> m_constants;
};

// ---- Material files ----

// All materials made from one file share this object.
class CGrMaterialFile : public CRefObject, public GrFileName {
public:
    explicit CGrMaterialFile(const char16_t* name) : GrFileName{name} { m_wait.Open(name); }
    // The bytes are taken once, by the first material that asks after the wait is over; later
    // calls return at the first test. A file that yields no bytes still becomes ready, with m_data
    // empty, so its materials stop waiting and keep plain layers.
    bool IsReady() {
        if (m_ready || !m_wait.IsReady(m_name.c_str())) return m_ready;
        m_wait.Take([&](std::span<const u8> bytes) {
            m_data.assign(bytes.begin(), bytes.end());
            return true;
        });
        return m_ready = true;
    }

    THashLink m_hashLink;
    std::vector<u8> m_data;  // empty when the file is no good

private:
    CGrFileWait m_wait;
    bool m_ready = false;
};

// Holds no reference to the material: the material's destructor takes the entry out while its file
// is pending. The transforms are copied because the caller's list may be gone when the file
// arrives.
struct WaitingMaterial {
    CGrMaterial* material;
    std::vector<i32> transforms;
};

struct Files {
    THash<CGrMaterialFile, GrFileName> byName{&CGrMaterialFile::m_hashLink};
    std::vector<WaitingMaterial> waiting;
};
Files& State() {
    static Files& files = *new Files;
    return files;
}

// One layer for each texture, for a material without a usable file.
GrShaderDesc PlainLayers(u32 textureCount, u32 materialFlags) {
    // Three textures give one GR_TEXOP_LOAD and two GR_TEXOP_MODULATE. Without textures there is
    // still one layer, flagged as identity, because a description needs something to build a pass
    // from.
    GrShaderDesc desc;
    desc.flags = GrShaderFlagsFromMaterial(materialFlags);
    const u32 layers = std::max(textureCount, 1u);
    desc.ops.assign(layers, GR_TEXOP_MODULATE);
    desc.ops[0] = GR_TEXOP_LOAD;
    desc.texFlags.assign(layers, textureCount ? 0 : GR_TEXFLAG_TEXTURE_IDENTITY | GR_TEXFLAG_MODULATE_ARG);
    desc.texArrays.assign(layers, 0);
    desc.transforms.assign(layers, 0);
    return desc;
}

// The texture count comes from the material, so its textures must be set before. Data that can't
// be parsed, empty data included, gives plain layers in place of whatever the parser had filled
// in.
void SetFromData(CGrMaterial* material, std::span<const u8> data, std::span<const i32> transforms) {
    GrShaderDesc desc;
    u32 sortOrder = GR_SORT_PLAIN;
    const u32 textureCount = static_cast<u32>(material->GetTextureIds().size());
    if (!GrMaterialParse(data, transforms, material->m_flags, textureCount, &desc, &sortOrder))
        desc = PlainLayers(textureCount, material->m_flags);
    // m_file has to be set by now for the textures to have a say in the sort order; a material
    // made from data in memory keeps the order that was parsed.
    material->SetShader(std::move(desc), material->m_file ? material->SortWithTextures(sortOrder) : sortOrder);
}

// Takes the file when it is there.
bool SetFromFile(const WaitingMaterial& waiting) {
    CGrMaterial* material = waiting.material;
    CGrMaterialFile* file = static_cast<CGrMaterialFile*>(material->m_file);
    if (!file->IsReady()) return false;
    SetFromData(material, file->m_data, waiting.transforms);
    // Cleared last, once the real shader is in place: until then IsReady says no and the
    // destructor looks for a waiting entry.
    material->m_filePending = false;
    return true;
}

// Keeps bytes that a back end may still read.
class CGrBlock : public CRefObject {
public:
    explicit CGrBlock(std::vector<u8> data) : m_data(std::move(data)) {}

private:
    const std::vector<u8> m_data;
};

}  // namespace

// ---- Shaders ----

u32 GrShaderDesc::GetHash() const {
    // Lists are hashed as raw bytes, so equal elements must have equal bytes, padding included.
    // The lists are mixed in one after the other, so the same values in another list give another
    // hash. A field that tells shaders apart belongs here as well as in the comparison.
    u32 hash = flags * 31 + textureTypeMask;
    const auto mix = [&](const auto& values) {
        hash = hash * 0x01000193 ^ HashBytes(values.data(), values.size() * sizeof values[0]);
    };
    mix(ops);
    mix(texFlags);
    mix(texArrays);
    mix(transforms);
    mix(stages);
    mix(stageCounts);
    mix(chunk);
    mix(chunkTransforms);
    return hash;
}

CGrShader::CGrShader(GrShaderDesc desc) : CGrIdObject(DDI_ID_SHADER), GrShaderDesc(std::move(desc)) {}

CGrShader::~CGrShader() {
    // A back end may read the programs until it has dropped its own shader object.
    if (!IsBinary()) return;
    // Moving a vector hands over its buffer without copying, so addresses inside the chunk stay
    // good in the block. The reference taken here covers the call to GrDevicesKeep; after the
    // release the block lives as long as the devices hold it.
    CGrBlock* block = new CGrBlock(std::move(chunk));
    block->AddRef();
    GrDevicesKeep(block);
    block->Release();
}

// The caller puts the room of `out` into passStageCounts[pass] and finds the number of stages
// there afterwards. When the pass doesn't exist or doesn't fit, the result is false, but `out`
// still holds a drawable pass: the diffuse colour and a closing stage.
bool GrShaderDesc::GetPassStages(u32 pass, u32* passStageCounts, DdiStage* out, bool* last) const {
    const u32 room = passStageCounts[pass];
    // The smallest pass is one stage and its closing stage.
    if (room >= 2) {
        if (!stageCounts.empty()) {
            if (pass < stageCounts.size() && stageCounts[pass] <= room) {
                // The passes lie one behind the other. With stage counts {3, 2}, pass 1 starts at
                // stages[3], copies 2 and is the last.
                u32 first = 0;
                for (u32 i = 0; i < pass; ++i)
                    first += stageCounts[i];
                std::copy_n(&stages[first], stageCounts[pass], out);
                passStageCounts[pass] = stageCounts[pass];
                *last = pass + 1 == stageCounts.size();
                return true;
            }
        } else {
            GrStage built[MAX_STAGES];
            // `built` has MAX_STAGES places, so a caller with more room must not raise the limit.
            passStageCounts[pass] = std::min(room, MAX_STAGES);
            if (GrStageBuildPass(ops, texFlags.data(), pass, passStageCounts, built, last)) {
                // The builder works on ops and flags alone; coordinate sets and transforms are
                // looked up here by the texture layer of each stage.
                for (u32 i = 0; i < passStageCounts[pass]; ++i)
                    out[i] = StageFromLayer(*this, built[i], !i);
                return true;
            }
        }
    }
    passStageCounts[pass] = 2;
    out[0] = out[1] = CLOSING_STAGE;
    out[0].argFlags = GR_STAGE_COLOR_DIFFUSE | GR_STAGE_ALPHA_DIFFUSE;
    *last = true;
    return false;
}

// ---- The material object ----

CGrMaterial::CGrMaterial(u32 materialFlags, std::span<const HGrTexture> textures)
    : CGrIdObject(DDI_ID_MATERIAL), m_flags(materialFlags) {
    // What follows from the material's flags alone is set here; SetShader sets the rest, so a
    // material isn't complete before its first call.
    m_draw.material = GetId();
    m_draw.drawFlags = materialFlags & GR_MATERIAL_DRAW_MASK;
    m_draw.waits = materialFlags & GR_MATERIAL_WAIT_UNTIL_READY;
    for (HGrTexture handle : textures) {
        // A missing texture keeps its place as a null pointer and an invalid id, because stages
        // find their textures by index. The material holds a reference to each texture that is
        // there, so callers may close their handles.
        CGrTexture* texture = handle ? GrTextureFromHandle(handle) : nullptr;
        if (texture) texture->AddRef();
        m_textures.push_back(texture);
        m_textureIds.push_back(texture ? texture->GetId() : DDI_INVALID_ID);
    }
}

CGrMaterial::~CGrMaterial() {
    // The list holds plain pointers, and GrMaterialsEndFrame would use this one after its end. The
    // flag spares the search for materials that don't wait.
    if (m_filePending) std::erase_if(State().waiting, [&](const auto& waiting) { return waiting.material == this; });
    if (m_file) m_file->Release();
    if (m_shader) m_shader->Release();
    for (CGrTexture* texture : m_textures)
        if (texture) texture->Release();
}

// Called once when a material is made, and again when its file arrives after it started with plain
// layers.
void CGrMaterial::SetShader(GrShaderDesc desc, u32 sortOrder) {
    ASSERT(sortOrder < GR_SORTS);
    // Must come before the search: the mask is part of the hash, so the same layers over a render
    // target and over an ordinary texture use different shaders. Bit 2 stands for m_textures[2];
    // textures from the 33rd on have no bit.
    for (u32 i = 0; i < m_textures.size() && i < 32; ++i)
        if (m_textures[i] && m_textures[i]->IsRenderTarget()) desc.textureTypeMask |= 1u << i;
    CGrShader* shader = Shaders().Find(desc);
    if (!shader) {
        shader = new CGrShader(std::move(desc));
        Shaders().Add(shader);
    }
    // Taken before the old shader is let go. When the file describes just what the plain layers
    // did, both are the same object, and releasing first could destroy it.
    shader->AddRef();
    if (m_shader) {
        // Devices may still be using the old shader, so they are given hold of it before this
        // material drops its own reference.
        GrDevicesKeep(m_shader);
        m_shader->Release();
    }
    m_shader = shader;
    m_draw.shader = shader->GetId();
    m_draw.shaderFlags = shader->flags;
    m_draw.blends = shader->flags & DDI_SHADER_BLENDS;
    // An opaque material with two textures doesn't draw alone, a blending one with two does, and a
    // blending one with a single texture doesn't.
    m_draw.drawsAlone = m_draw.blends && m_textures.size() > 1;
    // Joining also needs GR_MATERIAL_NO_HAZE and none of the flags in GR_MATERIAL_SORT_MASK,
    // besides a shader in which nothing depends on the model.
    m_draw.canJoin = !m_draw.drawsAlone && m_draw.drawFlags & GR_MATERIAL_NO_HAZE &&
                     !(m_draw.drawFlags & GR_MATERIAL_SORT_MASK) && CanJoin(*shader);
    m_draw.sort = static_cast<u8>(sortOrder);
}

// What the post-processing draws into can only be shown by models that are drawn after everything else.
u32 CGrMaterial::SortWithTextures(u32 sortOrder) const {
    for (const CGrTexture* texture : m_textures)
        if (texture && texture->m_postProcess) return GR_SORT_OVERLAY;
    return sortOrder;
}

// Once true the answer is kept, so the textures are no longer asked. The pending file comes first
// because until it arrives the material has stand-by layers, even if its textures are there.
bool CGrMaterial::IsReady() {
    if (m_ready) return true;
    if (m_filePending) return false;
    for (const CGrTexture* texture : m_textures)
        if (texture && (texture->m_state == CGrTexture::WAITING || texture->m_waitingWrites)) return false;
    return m_ready = true;
}

CGrMaterial* GrMaterialFromHandle(HGrMaterial material) {
    return GrIdFromHandle<CGrMaterial>(material, GR_KEY_MATERIAL, DDI_ID_MATERIAL);
}

u32 GrShaderFlagsFromMaterial(u32 materialFlags) {
    constexpr struct {
        u32 material, shader;
    } map[] = {
        {GR_MATERIAL_ALPHA_ONLY, DDI_SHADER_ALPHA_ONLY},         {GR_MATERIAL_NO_DEPTH_TEST, DDI_SHADER_NO_DEPTH_TEST},
        {GR_MATERIAL_NO_DEPTH_WRITE, DDI_SHADER_NO_DEPTH_WRITE}, {GR_MATERIAL_DISABLE_CULLING, DDI_SHADER_CULL_NONE},
        {GR_MATERIAL_HALF_LIT_COLOR, DDI_SHADER_HALF_LIT_COLOR},
    };
    // Culling is on unless the material turns it off; the table then adds DDI_SHADER_CULL_NONE, so
    // exactly one of the two culling flags is set here.
    u32 flags = materialFlags & GR_MATERIAL_DISABLE_CULLING ? 0 : u32{DDI_SHADER_CULL_CCW};
    for (const auto& entry : map)
        if (materialFlags & entry.material) flags |= entry.shader;
    return flags;
}

void GrMaterialsEndFrame() {
    // The test does the work: SetFromFile gives the material its real shader and returns true,
    // which drops the entry. Nothing it calls may add to or remove from this list while it runs.
    std::erase_if(State().waiting, SetFromFile);
}

// ---- Layers and stages ----

HGrMaterial GrMaterialCreate(u32 layerCount, const HGrTexture* textures, const u32* textureOps, const u32* textureFlags,
                             const i32* textureArrays, const i32* textureTransforms, u32 materialFlags, u32 sortOrder) {
    ASSERT(layerCount && layerCount <= MAX_LAYERS);
    ASSERT(textures);
    ASSERT(textureOps);
    u32 first = 0;  // layers under the last one that replaces everything can't be seen
    // For the ops LOAD, MODULATE, LOAD, BLEND, `first` ends at 2: two layers remain, and
    // textures[2] becomes texture 0 of the material. Without a LOAD all layers stay.
    for (u32 i = 0; i < layerCount; ++i) {
        ASSERT(textureOps[i] < GR_TEXOP_FIRST_EFFECT);
        if (textureOps[i] == GR_TEXOP_LOAD) first = i;
    }
    GrShaderDesc desc;
    desc.flags = GrShaderFlagsFromMaterial(materialFlags);
    for (u32 i = first; i < layerCount; ++i) {
        u32 flags = textureFlags ? textureFlags[i] : 0;
        const i32 texArray = textureArrays ? textureArrays[i] : 0;
        if (!textures[i]) flags |= GR_TEXFLAG_TEXTURE_IDENTITY;
        // An op argument or GR_TEXFLAG_DXTL given by the caller is left as it is.
        if (flags & GR_TEXFLAG_TEXTURE_IDENTITY && !(flags & (GR_TEXFLAG_OP_ARG_MASK | GR_TEXFLAG_DXTL)))
            flags |= GR_TEXFLAG_MODULATE_ARG;  // a layer of nothing
        desc.ops.push_back(textureOps[i]);
        desc.texFlags.push_back(flags);
        desc.texArrays.push_back(texArray);
        desc.transforms.push_back(textureTransforms ? textureTransforms[i] : 0);
        desc.flags |= FlagsFromLayer(flags, texArray);
    }
    desc.flags |= FlagsFromPasses(desc);
    // Starts at the same layer as the description, so that index i means the same layer in both.
    CGrMaterial* material = new CGrMaterial(materialFlags, {textures + first, layerCount - first});
    material->SetShader(std::move(desc), material->SortWithTextures(sortOrder));
    return MakeHandle(material);
}

// Unlike in GrMaterialCreate, the lists of flags, coordinate sets and transforms are read without
// a test for null, so they must be given.
HGrMaterial GrMaterialCreateStages(u32 passCount, const u32* bufferOps, const u32* stageCounts, u32 stageCount,
                                   const u32* argFlags, const HGrTexture* textures, const u32* colorOps,
                                   const u32* alphaOps, const u32* textureFlags, const i32* textureArrays,
                                   const i32* textureTransforms, u32 materialFlags, u32 sortOrder) {
    ASSERT(passCount && passCount <= DDI_MAX_PASSES);
    GrShaderDesc desc;
    desc.flags = GrShaderFlagsFromMaterial(materialFlags);
    u32 i = 0;
    for (u32 pass = 0; pass < passCount; ++pass) {
        // `i` runs on through all passes. Stage counts {2, 1} take elements 0 and 1, then 2; with
        // the closing stages that makes 5 stored stages and the stored counts {3, 2}.
        for (u32 end = i + stageCounts[pass]; i < end; ++i) {
            ASSERT(i < stageCount);
            constexpr u32 FACTOR_ARGS = GR_STAGE_COLOR_FACTOR | GR_STAGE_ALPHA_FACTOR | GR_STAGE_SECOND_COLOR_FACTOR |
                                        GR_STAGE_SECOND_ALPHA_FACTOR;
            if (argFlags[i] & FACTOR_ARGS) desc.flags |= DDI_SHADER_FACTOR_DRAW_COLOR;
            if (argFlags[i] & (GR_STAGE_COLOR_DIFFUSE | GR_STAGE_SECOND_COLOR_DIFFUSE)) desc.flags |= DDI_SHADER_LIT;
            desc.flags |= FlagsFromLayer(textureFlags[i], textureArrays[i]);
            // The texture index is the caller's `i`, not the place in desc.stages, which is ahead
            // by one closing stage for each earlier pass. The material gets the caller's whole
            // texture list, so the two agree.
            DdiStage stage = {argFlags[i],
                              colorOps[i],
                              alphaOps[i],
                              textureFlags[i],
                              textures[i] ? static_cast<i32>(i) : -1,
                              textureArrays[i],
                              textureTransforms[i],
                              {-1, -1}};
            // The back ends write the lit colour only for stages that name it first, or have this flag.
            if (argFlags[i] & (GR_STAGE_SECOND_COLOR_DIFFUSE | GR_STAGE_SECOND_ALPHA_DIFFUSE))
                stage.texFlags |= GR_TEXFLAG_LIT_COLOR;
            FixStageFlags(&stage);
            desc.stages.push_back(stage);
        }
        desc.stages.push_back(CLOSING_STAGE);
        // FlagsFromPasses reads this op from the last stage of the first pass to tell whether the
        // shader blends.
        desc.stages.back().colorOp = bufferOps[pass];
        // One more for the closing stage, since GetPassStages copies it along with the others.
        desc.stageCounts.push_back(stageCounts[pass] + 1);
    }
    desc.flags |= FlagsFromPasses(desc);
    CGrMaterial* material = new CGrMaterial(materialFlags, {textures, stageCount});
    material->SetShader(std::move(desc), material->SortWithTextures(sortOrder));
    return MakeHandle(material);
}

// ---- Material files ----

HGrMaterial GrMaterialCreateFromData(std::span<const u8> data, std::span<const HGrTexture> textures,
                                     std::span<const i32> textureTransforms, u32 materialFlags) {
    CGrMaterial* material = new CGrMaterial(materialFlags, textures);
    SetFromData(material, data, textureTransforms);
    return MakeHandle(material);
}

HGrMaterial GrMaterialCreateFromFile(const char16_t* name, std::span<const HGrTexture> textures,
                                     std::span<const i32> textureTransforms, u32 materialFlags) {
    Files& files = State();
    // Materials with the same file name share one object, so the file is waited for and its bytes
    // are stored once.
    CGrMaterialFile* file = files.byName.Find({name});
    if (!file) {
        file = new CGrMaterialFile(name);
        files.byName.Add(file);
    }
    CGrMaterial* material = new CGrMaterial(materialFlags, textures);
    material->m_file = file;
    file->AddRef();
    // The file and this flag must be set before SetFromFile, which reads the one and clears the
    // other.
    material->m_filePending = true;
    WaitingMaterial waiting = {material, {textureTransforms.begin(), textureTransforms.end()}};
    // When another material has already brought the file in, this one is complete at once and
    // never enters the list.
    if (!SetFromFile(waiting)) {
        SetFromData(material, {}, {});  // plain layers until then
        files.waiting.push_back(std::move(waiting));
    }
    return MakeHandle(material);
}

bool GrMaterialIsReady(HGrMaterial material) {
    return GrMaterialFromHandle(material)->IsReady();
}

// ---- Programs ----

HGrMaterialProgram GrMaterialProgramCreate(EGrProgram, std::span<const u32> tokens,
                                           std::span<const char* const> constantNames) {
    CGrMaterialProgram* program = new CGrMaterialProgram;
    program->m_tokens.assign(tokens.begin(), tokens.end());
    // Tokens and names are copied, so the caller's lists needn't outlive the call.
    program->m_constants.assign(constantNames.begin(), constantNames.end());
    return HandleCreate<HGrMaterialProgram>(program, "HGrMaterialProgram", GR_KEY_MATERIAL_PROGRAM);
}

HGrMaterial GrMaterialCreateFromPrograms(std::span<const HGrMaterialProgram> pixelPrograms, const HGrMaterialProgram*,
                                         const u32* textureCounts, const HGrTexture* textures, const u32*, const i32*,
                                         const i32*, const u32*, u32 materialFlags, u32 sortOrder) {
    ASSERT(!pixelPrograms.empty());
    CGrMaterial* material = new CGrMaterial(materialFlags, {textures, textureCounts[0]});
    // Plain layers give the material a shader, so its draw data is filled in as for other
    // materials. Just the first texture count is used, for the textures and the layers alike.
    material->SetShader(PlainLayers(textureCounts[0], materialFlags), sortOrder);
    material->m_drawable = false;  // no back end has GR_CAPS_PROGRAM_MATERIALS
    return MakeHandle(material);
}

// ---- Plain colours ----

HGrMaterial GrBuildSolidMaterial(GrColor color) {
    const HGrTexture texture = GrBuildColorTexture(color);
    // The top byte is alpha: 0xFF102030 gives 255 and replaces what lies below, 0x80102030 gives
    // 128 and blends.
    const u32 op = color >> 24 == 255 ? GR_TEXOP_LOAD : GR_TEXOP_BLEND;
    const HGrMaterial material = GrMaterialCreate(1, &texture, &op, nullptr, nullptr, nullptr, 0, GR_SORT_PLAIN);
    // Closes this function's handle; the material holds its own reference to the texture.
    HandleClose(texture);
    return material;
}

HGrMaterial GrBuildColorMaterial(GrColor color, u32 materialFlags, u32 textureFlags) {
    const HGrTexture texture = GrBuildColorTexture(color);
    // Blends even for an opaque colour, because the model's alpha is multiplied in and may fall
    // below one. The caller's texture flags are added to these two and can't take them away.
    const u32 op = GR_TEXOP_BLEND, flags = GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_MODEL_ALPHA | textureFlags;
    const HGrMaterial material =
        GrMaterialCreate(1, &texture, &op, &flags, nullptr, nullptr, materialFlags, GR_SORT_PLAIN);
    HandleClose(texture);
    return material;
}
