#pragma once
#include <span>

#include "Graphics/GrTypes.h"

// The contract between the renderer and its back ends. The renderer writes command records into a queue; a
// flush hands the queue as one run of records to the entry of the back end. The back end knows objects only
// by id and reads what it needs through the callback table while the run lasts, on the device's thread.
//
// A back end puts its entry into the table below with a static object:
//   static const DdiRegister s_register(GR_INTERFACE_GLES3, GlDdiExecute);

// ---- Ids ----
enum EDdiIdType : u32 {
    DDI_ID_DEVICE = 1,
    DDI_ID_DYNASET = 2,  // geometry that is written anew for every draw: dynasets, clouds, streaks, cloth
    DDI_ID_FRUSTUM = 3,
    DDI_ID_GEOSET = 4,
    DDI_ID_MODEL = 5,
    DDI_ID_PERF_GRAPH = 6,  // ids start at 1
    DDI_ID_SHADER = 7,      // how a material draws, shared by all that differ only in their textures
    DDI_ID_MATERIAL = 8,
    DDI_ID_TEXTURE = 10,
    DDI_IDS = 11,
};
constexpr u32 DDI_INVALID_ID = 0xFFFFFFFF;

enum EDdiTexture : u32 {
    DDI_TEXTURE_2D = 0,
    DDI_TEXTURE_CUBE = 2,
};

// ---- Results ----
enum EDdiResult : u32 {
    DDI_RESULT_OK = 0,
    DDI_RESULT_FAILED = 1,
    DDI_RESULT_DEVICE_LOST = 2,    // the entry answers 0 in its place
    DDI_RESULT_RESET_PENDING = 3,  // the same
    DDI_RESULT_NO_DEVICE = 4,
    DDI_RESULT_NO_API = 5,
    DDI_RESULT_END_OF_LIST = 6,
    DDI_RESULT_UNSUPPORTED = 7,
    DDI_RESULT_OUT_OF_VIDEO_MEMORY = 8,
    DDI_RESULT_BAD_COMMAND = 9,
};

// ---- Entries ----
enum EGrInterface : u32 {
    GR_INTERFACE_CHOSEN = 0,  // as an argument: the one that GrDeviceChooseInterface answers
    GR_INTERFACE_DX9 = 1,
    GR_INTERFACE_GLES3 = 2,
    GR_INTERFACE_NULL = 3,
    GR_INTERFACES = 4,
};

struct GrCommand;
// Executes a run of records for the device and answers the result of the last one.
using DdiExecute = u32 (*)(u32 deviceId, u32 bytes, const GrCommand* commands);

// Answers the entry that stood there before, null for none. Tests put a recorder in place of a back end.
DdiExecute DdiSetEntry(u32 interfaceId, DdiExecute entry);

struct DdiRegister {
    DdiRegister(u32 interfaceId, DdiExecute entry) { DdiSetEntry(interfaceId, entry); }
};

// ---- Command records ----
enum EDdiCommand : u32 {
    DDI_CMD_CLEAR = 0,
    DDI_CMD_CLIP_PLANES = 1,
    DDI_CMD_DESTROY_WINDOW = 2,
    DDI_CMD_COPY_BACK_BUFFER = 3,
    DDI_CMD_SET_CURSOR = 4,
    DDI_CMD_DESTROY = 5,
    DDI_CMD_DISABLE_CAPS = 6,
    DDI_CMD_GET_NAME = 7,
    DDI_CMD_GET_WINDOW = 8,
    DDI_CMD_HAZE = 9,
    DDI_CMD_HAZE_RANGE = 10,
    DDI_CMD_IME = 11,
    DDI_CMD_CREATE = 12,
    DDI_CMD_RESET = 13,  // ends the scene and makes the device's surfaces anew
    DDI_CMD_PERF_HUD = 14,
    DDI_CMD_PRESENT = 15,
    DDI_CMD_READ_BACK = 16,
    DDI_CMD_VALIDATE = 17,
    DDI_CMD_SET_RENDER_TARGET = 18,
    DDI_CMD_VIEWPORT = 20,
    DDI_CMD_DRAW_BATCH = 21,
    DDI_CMD_SET_MATERIAL = 22,  // 22 to 25 only inside a batch
    DDI_CMD_DRAW_DYNASET = 23,
    DDI_CMD_DRAW_GEOSET = 24,
    DDI_CMD_SET_SHADER = 25,
    DDI_CMD_ADAPTER_INFO = 26,
    DDI_CMD_MODE_INFO = 27,
    DDI_CMD_DESTROY_RESOURCE = 28,
    DDI_CMD_SET_LIGHT = 29,
    DDI_CMD_PERF_GRAPH = 30,
    DDI_CMD_VALIDATE_MATERIAL = 32,
    DDI_CMD_TEXTURE_UPDATE = 33,
    DDI_CMD_TEXTURE_UPDATE_RECT = 34,
};

// Records follow each other in memory at multiples of 8 bytes. Pointers in them hold until the run ends.
struct alignas(8) GrCommand {
    u32 bytes;  // of the whole record
    u32 id;
};

template <EDdiCommand Id>
struct TDdiCmd : GrCommand {
    static constexpr EDdiCommand ID = Id;
};

enum EGrClear : u32 {
    GR_CLEAR_COLOR = 1,
    GR_CLEAR_DEPTH = 2,
    GR_CLEAR_STENCIL = 4,
};
struct DdiCmdClear : TDdiCmd<DDI_CMD_CLEAR> {
    u32 flags;
    GrColor color;
};
struct DdiCmdClipPlanes : TDdiCmd<DDI_CMD_CLIP_PLANES> {
    u32 applyNow;
    u32 count;
    const Coord4f* Planes() const { return reinterpret_cast<const Coord4f*>(this + 1); }  // world space
};
struct DdiCmdDestroyWindow : TDdiCmd<DDI_CMD_DESTROY_WINDOW> {};
struct DdiCmdCopyBackBuffer : TDdiCmd<DDI_CMD_COPY_BACK_BUFFER> {
    u32 texture;
};
struct DdiCmdSetCursor : TDdiCmd<DDI_CMD_SET_CURSOR> {
    u32 texture;  // DDI_INVALID_ID: none
    Coord2u hotSpot;
};
struct DdiCmdDestroy : TDdiCmd<DDI_CMD_DESTROY> {};
struct DdiCmdDisableCaps : TDdiCmd<DDI_CMD_DISABLE_CAPS> {
    u32 caps;
};
struct DdiCmdGetName : TDdiCmd<DDI_CMD_GET_NAME> {
    u32* flag;
    char16_t* text;
    u32 textChars;
};
struct DdiCmdGetWindow : TDdiCmd<DDI_CMD_GET_WINDOW> {
    void** window;
};
struct DdiCmdHaze : TDdiCmd<DDI_CMD_HAZE> {
    GrColor color;
    f32 start, end;
};
struct DdiCmdHazeRange : TDdiCmd<DDI_CMD_HAZE_RANGE> {
    f32 nearDistance, farDistance;
};
struct DdiCmdIme : TDdiCmd<DDI_CMD_IME> {
    u32 operation;
    u32 value, value2;
};
struct GrDdiCallbacks;
struct DdiCmdCreate : TDdiCmd<DDI_CMD_CREATE> {
    u32 adapter;
    const GrDdiCallbacks* callbacks;
};
struct DdiCmdReset : TDdiCmd<DDI_CMD_RESET> {};
struct DdiCmdPerfHud : TDdiCmd<DDI_CMD_PERF_HUD> {
    u32 on;
};
struct DdiCmdPresent : TDdiCmd<DDI_CMD_PRESENT> {
    u32 skip;  // end the frame without showing it
};
// Converts the smaller of the two sizes; null source bits fill the destination with zero bytes.
using DdiReadBackConvert = void (*)(void* destBits, u32 destFormat, const Coord2u& destDims, const void* sourceBits,
                                    u32 sourceFormat, const Coord2u& sourceDims, u32 sourcePitch);
struct DdiCmdReadBack : TDdiCmd<DDI_CMD_READ_BACK> {
    DdiReadBackConvert convert;
    u32 format;
    Coord2u dims;
    void* bits;
};
struct DdiCmdValidate : TDdiCmd<DDI_CMD_VALIDATE> {
    u32 pending;  // which settings changed: EGrPending
};
struct DdiCmdSetRenderTarget : TDdiCmd<DDI_CMD_SET_RENDER_TARGET> {
    u32 texture;       // DDI_INVALID_ID: the back buffer
    u32 depthTexture;  // DDI_INVALID_ID: none
    u32 useDepth;
};
struct DdiCmdViewport : TDdiCmd<DDI_CMD_VIEWPORT> {
    Rect4f rect;  // fractions of the target, y from its bottom edge
    u32 applyNow;
};
struct DdiCmdAdapterInfo : TDdiCmd<DDI_CMD_ADAPTER_INFO> {
    u32 adapter;
    u32 nameChars;
    char16_t* name;  // may be null
    u32* flags;      // EGrCaps
    u32* videoMemory;
};
struct DdiCmdModeInfo : TDdiCmd<DDI_CMD_MODE_INFO> {
    u32 adapter;
    u32 mode;
    u32 *width, *height;
    u32* colorBits;
    u32* refreshRate;
};
struct DdiCmdDestroyResource : TDdiCmd<DDI_CMD_DESTROY_RESOURCE> {
    u32 type;  // EDdiIdType: geoset, performance graph, shader or texture
    u32 resource;
};
enum EGrLight : u32 {
    GR_LIGHT_DIRECTIONAL = 0,
    GR_LIGHT_OMNI = 1,
};
constexpr u32 DDI_LIGHT_SLOTS = 32;
struct DdiCmdSetLight : TDdiCmd<DDI_CMD_SET_LIGHT> {
    u32 slot;
    u32 type;
    f32 color[3];  // blue, green, red
    f32 ambient[3];
    Coord3f vector;  // direction or position
    f32 nearRange;
    f32 range;
};
struct DdiCmdPerfGraph : TDdiCmd<DDI_CMD_PERF_GRAPH> {
    u32 graph;
    f32 firstSample;
    const f32* Samples() const { return &firstSample; }  // one for each line of the graph
};
struct DdiCmdValidateMaterial : TDdiCmd<DDI_CMD_VALIDATE_MATERIAL> {
    u32 shader;
};
struct DdiCmdTextureUpdate : TDdiCmd<DDI_CMD_TEXTURE_UPDATE> {
    u32 wordCount;  // bit b of word w names texture 32 w + b
    u32 firstWord;
    const u32* Words() const { return &firstWord; }
};
struct DdiCmdTextureUpdateRect : TDdiCmd<DDI_CMD_TEXTURE_UPDATE_RECT> {
    u32 texture;
    Rect4i rect;  // in pixels of level 0
};

// ---- Draw batches ----
// A batch is this record and the nested ones behind it. In front of a draw stand, in this order, a shader
// record when the shader changed and a material record when the material changed.
struct DdiCmdDrawBatch : TDdiCmd<DDI_CMD_DRAW_BATCH> {
    GrColor ambient;  // for devices that light by states of their own
    u32 batchBytes;   // with all nested records
};

enum EDdiShaderFlag : u32 {
    DDI_SHADER_CULL_CCW = 0x4,
    DDI_SHADER_CULL_CW = 0x8,
    DDI_SHADER_CULL_NONE = 0x10,
    DDI_SHADER_ALPHA_ONLY = 0x40,
    DDI_SHADER_NO_DEPTH_TEST = 0x80,
    DDI_SHADER_NO_DEPTH_WRITE = 0x100,
    DDI_SHADER_HALF_LIT_COLOR = 0x1000,
    DDI_SHADER_FACTOR_DRAW_COLOR = 0x20000,  // the texture factor is the draw colour
    DDI_SHADER_FACTOR_ZERO = 0x40000,        // or 0, which wins
    DDI_SHADER_LIT = 0x80000,
    DDI_SHADER_NEEDS_NORMALS = 0x100000,
    DDI_SHADER_NEEDS_TANGENT_FRAME = 0x200000,
    DDI_SHADER_LATER_PASS_DEPTH_EQUAL = 0x400000,
    DDI_SHADER_BLENDS = 0x4000000,
    DDI_SHADER_DEPTH_BIAS = 0x40000000,  // each later pass lies a little nearer
};
struct DdiCmdSetShader : TDdiCmd<DDI_CMD_SET_SHADER> {
    u32 shader;
    u32 flags;  // EDdiShaderFlag
};
struct DdiCmdSetMaterial : TDdiCmd<DDI_CMD_SET_MATERIAL> {
    u32 material;
    f32 usage;  // grows with the distance; textures with the largest value lose detail first
};

struct DdiMatConst {
    u32 index;
    f32 value[4];
};
template <EDdiCommand Id>
struct TDdiCmdDraw : TDdiCmd<Id> {
    u32 model;
    u32 submodel;
    u32 geometry;
    u32 frustum;
    u32 flags;  // those of GR_MATERIAL_DRAW_MASK
    GrColor color;
    u32 group;                  // draws of one group may change places
    u32 lightMask;              // bit n: light slot n
    const DdiMatConst* consts;  // sorted by index
    u32 constCount;
};
using DdiCmdDrawDynaset = TDdiCmdDraw<DDI_CMD_DRAW_DYNASET>;
using DdiCmdDrawGeoset = TDdiCmdDraw<DDI_CMD_DRAW_GEOSET>;

// ---- Callbacks ----
struct DdiPerfGraphInfo {
    const char16_t* name;
    u32 lineCount;
    const char16_t* const* lineNames;
    const GrColor* lineColors;
    f32 minimum, maximum;
    u32 toggleCount;
    const char16_t* const* toggleNames;
    u32 toggleMask;
};

constexpr u32 DDI_MAX_PASSES = 8;
struct DdiStage {
    u32 argFlags;
    u32 colorOp;  // of the last stage of a pass: how the pass blends with the target
    u32 alphaOp;
    u32 texFlags;
    i32 layer;      // of the material, -1 for none
    i32 texArray;   // coordinate set, or GR_TEXARRAY_...
    i32 transform;  // texture-transform slot, -1 for none
    i32 unused[2];  // -1
    bool operator==(const DdiStage&) const = default;
};

// Ids are those of the records. An id that names nothing is a broken contract, unless said otherwise. What a
// function points to belongs to the renderer and holds until the run ends.
struct GrDdiCallbacks {
    std::span<const u32> (*DdiMaterialGetLayers)(u32 material);  // texture ids, -1 for a layer without one
    u32 (*DdiUnused1)();
    std::span<const Coord4f> (*DdiDeviceGetConstants)(u32 device);   // by index of the material constant
    bool (*DdiGetDeviceMetric)(u32 device, u32 metric, u32* value);  // false leaves the value untouched
    bool (*DdiGetDeviceMode)(u32 device, u32* mode);
    void* (*DdiGetDeviceParentWindow)(u32 device);  // null: a top-level window
    const char* (*DdiGetDeviceTitle)(u32 device);
    void (*DdiSetDeviceMetric)(u32 device, u32 mode, u32 metric, u32 value, bool markPending);
    void (*DdiSetDeviceMode)(u32 device, u32 mode, bool markAllPending);
    void (*DdiDeviceReset)(u32 device);
    u32 (*DdiDynasetGetFvf)(u32 dynaset);
    u32 (*DdiDynasetGetIndexCount)(u32 dynaset);  // 0: three vertices make a triangle
    u32 (*DdiDynasetGetVertexCount)(u32 dynaset);
    // `worldSpace` comes back set when the positions need no further transform.
    void (*DdiDynasetFill)(u32 vertexCount, void* vertices, u32 fvf, u32 indexCount, u16* indices, u32 dynaset,
                           u32 frustum, const GrMatrix* transforms, bool* worldSpace, u32 drawFlags);
    void (*DdiFvfComputeDepths)(f32* depths, const void* vertices, u32 fvf, u32 count, const Coord4f* planes);
    void (*DdiFvfConvert)(void* dest, u32 destFvf, const void* source, u32 sourceFvf, u32 count,
                          const GrMatrix* transforms);
    void (*DdiGeosetGetIndices)(u32 geoset, u32* indexCount, const u16** indices, u32* vertexCount);
    void (*DdiGeosetGetVertices)(u32 geoset, u32* vertexCount, const void** vertices, u32* fvf);
    void (*DdiIdSetPresent)(u32 device, u32 type, u32 id);  // the back end holds something for the id
    u32 (*DdiModelGetTag)(u32 model);
    void (*DdiPerfAddCounter)(u32 counter, u32 amount);
    void (*DdiPerfGraphGetInfo)(u32 graph, DdiPerfGraphInfo* info);  // an unknown graph has no lines
    void (*DdiPerfGraphSetToggles)(u32 graph, u32 mask);
    // stageCounts: on entry the most stages for this pass and the counts used for the earlier ones.
    bool (*DdiShaderGetPassStages)(u32 shader, u32 pass, u32 stageCounts[DDI_MAX_PASSES], DdiStage* stages,
                                   u32* shaderFlags, u32* textureTypeMask, bool* lastPass);
    u32 (*GrMatConstRegister)(const char* name, u32 registerCount);
    const char* (*DdiMatConstGetName)(u32 constant);
    // The chunk with its header of 8 bytes; empty when there is none.
    std::span<const u8> (*DdiShaderGetChunk)(u32 shader, u32 chunkId, u32* shaderFlags, u32* textureTypeMask,
                                             std::span<const i32>* transforms);
    u32 (*DdiUnused27)();
    u32 (*DdiUnused28)();
    bool (*DdiShaderIsBinary)(u32 shader);
    void (*DdiTextureUploaded)(u32 texture);
    void (*DdiTextureBlt)(u32 texture, void* dest, u32 format, u32 pitch, u32 level);
    void (*DdiTextureBltRect)(u32 texture, void* const* destLevels, u32 format, const u32* pitches, const Coord2u& dims,
                              const Rect4i& rect, u32 levels);
    void (*DdiTextureCubeBlt)(u32 texture, u32 face, void* dest, u32 format, u32 pitch, u32 level);
    void (*DdiTextureGetInfo)(u32 texture, Coord2u* dims, u32* levels, u32* flags);           // EGrTextureFlag
    bool (*DdiTextureGetFormat)(u32 texture, u32 candidate, u32* format, u32* bitsPerPixel);  // best first
    u32 (*DdiTextureGetType)(u32 texture);                                                    // EDdiTexture
    u32 (*DdiUnused37)();
    void (*DdiFrustumGetMatrices)(u32 frustum, GrMatrix44* view, GrMatrix44* projection, Coord3f* eye);
    // For each transform group the plane that gives the depth of a position as it is stored.
    std::span<const Coord4f> (*DdiModelGetDepthPlanes)(u32 frustum, u32 model, u32 submodel);
    std::span<const GrMatrix> (*DdiModelGetSubmodelTransforms)(u32 model, u32 submodel);  // one for each group
    u32 (*DdiUnused41)();
    // Sources are those of the pass: -1 for none, the slot in the low byte, bit 0x100 for a bump matrix. The
    // first bits of a matrix that isn't one are 0xFFFFFFFF.
    std::span<const GrMatrix22> (*DdiModelGetPerturbMatrices)(u32 model, std::span<const i32> sources);
    std::span<const GrMatrix44> (*DdiModelGetTexCoordMatrices)(u32 model, std::span<const i32> sources);
};
static_assert(sizeof(GrDdiCallbacks) == 44 * sizeof(void*));

// Called directly: the matrices of a submodel's transform groups, at least one; and that of the first group alone.
std::span<const GrMatrix34> DdiModelGetGroupMatrices(u32 model, u32 submodel);
GrMatrix34 DdiModelGetWorldMatrix(u32 model, u32 submodel);
// A level as the renderer has it, in rows without gaps. Null when its format is another one, or when there is none.
const u8* DdiTextureGetPixels(u32 texture, u32 face, u32 level, u32 format);
