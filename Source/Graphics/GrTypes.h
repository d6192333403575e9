#pragma once
#include "Base/Coord.h"
#include "Base/Handle.h"

// The vocabulary of the renderer: handles, vertex formats, matrices and the flags of materials, textures
// and draws. Everything in this room runs on the one thread that owns the graphics device.
//
// World space: x and y span the map, z grows downwards. A point of the screen has x and y from -1 to 1 with
// y upwards. Where a device is asked for, a null handle means the default one.

// ---- Handles ----
// Objects are released with HandleClose. An object keeps what it was made of (a material its textures, a
// model its geometry and materials), so a caller may close those handles at once.
using HGrDevice = THandle<struct HGrDeviceTag>;
using HGrTexture = THandle<struct HGrTextureTag>;
using HGrTextureSheet = THandle<struct HGrTextureSheetTag>;
using HGrMaterial = THandle<struct HGrMaterialTag>;
using HGrMaterialProgram = THandle<struct HGrMaterialProgramTag>;
using HGrGeoset = THandle<struct HGrGeosetTag>;
using HGrModel = THandle<struct HGrModelTag>;
using HGrLight = THandle<struct HGrLightTag>;
using HGrLightZone = THandle<struct HGrLightZoneTag>;
using HGrFont = THandle<struct HGrFontTag>;
using HGrPerfGraph = THandle<struct HGrPerfGraphTag>;

// Each of these also serves where its base is asked for: a material takes cube textures, a model any geometry.
struct HGrTextureCube : HGrTexture {};
struct HGrDynaset : HGrGeoset {};
struct HGrCloud : HGrGeoset {};
struct HGrLightning : HGrGeoset {};
struct HGrStreak : HGrGeoset {};
struct HGrCloth : HGrGeoset {};

constexpr u32 GR_KEY_DEVICE = HANDLE_KEY("grdv");
constexpr u32 GR_KEY_TEXTURE = HANDLE_KEY("grtx");
constexpr u32 GR_KEY_TEXTURE_SHEET = HANDLE_KEY("grts");
constexpr u32 GR_KEY_MATERIAL = HANDLE_KEY("grmt");
constexpr u32 GR_KEY_MATERIAL_PROGRAM = HANDLE_KEY("grmp");
constexpr u32 GR_KEY_GEOMETRY = HANDLE_KEY("grgm");
constexpr u32 GR_KEY_MODEL = HANDLE_KEY("grmd");
constexpr u32 GR_KEY_LIGHT = HANDLE_KEY("grlt");
constexpr u32 GR_KEY_LIGHT_ZONE = HANDLE_KEY("grlz");
constexpr u32 GR_KEY_FONT = HANDLE_KEY("grfo");
constexpr u32 GR_KEY_PERF_GRAPH = HANDLE_KEY("grpg");

// ---- Matrices ----
enum EGrMatrixFlag : u32 {
    GR_MATRIX_SCALED = 1,             // the axes haven't length 1
    GR_MATRIX_NON_UNIFORM_SCALE = 2,  // nor the same length, or aren't at right angles
    GR_MATRIX_ORTHO = 4,              // a projection without division: the third row is the depth
};

// Takes a point p to (row 0 . p + m[0][3], row 1 . p + m[1][3], row 2 . p + m[2][3]).
struct GrMatrix {
    f32 m[3][4];
    u32 flags;
};

struct GrMatrix44 {  // for row vectors, row after row
    f32 m[4][4];
};
struct GrMatrix34 {  // as GrMatrix, without its flags, so that several make one run of constants
    f32 m[3][4];
};
struct GrMatrix22 {
    f32 m[2][2];
};

// A value between the two, drawn by chance. min <= max.
struct GrRange {
    f32 min, max;
};

// ---- Vertex formats ----
// A vertex holds its elements in the order of these bits.
enum EGrFvf : u32 {
    GR_FVF_POSITION = 0x1,
    GR_FVF_GROUP = 0x2,  // u32 index of the transform group
    GR_FVF_NORMAL = 0x4,
    GR_FVF_DIFFUSE = 0x8,  // GrColor
    GR_FVF_TANGENT = 0x10,
    GR_FVF_BITANGENT = 0x20,
    GR_FVF_TANGENT_FRAME = 0x40,  // normal, tangent and bitangent, each packed into the bytes of a u32
    GR_FVF_TEXCOORD_MASK = 0xFF00,
};
constexpr u32 GR_FVF_TEXCOORDS(u32 count) {
    return ((1u << count) - 1) << 8;
}  // two floats each

// ---- Texture ops ----
// How a layer combines with what lies under it, and how a pass blends with the target.
enum EGrTexOp : u32 {
    GR_TEXOP_LOAD = 0,
    GR_TEXOP_LOAD_ALPHA_TEST = 1,
    GR_TEXOP_LOAD_ALPHA_TEST2 = 2,
    GR_TEXOP_ADD = 3,
    GR_TEXOP_ADD_ALPHA = 4,
    GR_TEXOP_BLEND = 7,
    GR_TEXOP_BLEND_INVERSE = 8,
    GR_TEXOP_MODULATE = 13,
    GR_TEXOP_MODULATE_2X = 14,
    GR_TEXOP_FIRST_EFFECT = 16,  // from here on only in stages; as alpha op: pass the alpha through
    GR_TEXOP_PERTURB = 23,
    GR_TEXOPS = 24,  // also "no op"
};

// ---- Texture flags of a layer or stage ----
enum EGrTexFlag : u32 {
    GR_TEXFLAG_ADD_ARG = 0x1,  // how the colour argument joins the layer
    GR_TEXFLAG_MODULATE_ARG = 0x2,
    GR_TEXFLAG_MODULATE_2X_ARG = 0x4,
    GR_TEXFLAG_OP_ARG_MASK = 0x7,
    GR_TEXFLAG_MODEL_COLOR = 0x8,  // what the colour argument is
    GR_TEXFLAG_MODEL_ALPHA = 0x10,
    GR_TEXFLAG_LIT_COLOR = 0x20,  // lit, or the colour stored in the vertices
    GR_TEXFLAG_LIT_ALPHA = 0x40,
    GR_TEXFLAG_CLAMP_U = 0x80,
    GR_TEXFLAG_CLAMP_V = 0x100,
    GR_TEXFLAG_WRAP_U = 0x200,
    GR_TEXFLAG_WRAP_V = 0x400,
    GR_TEXFLAG_TRANSFORM = 0x800,   // the layer has a texture transform
    GR_TEXFLAG_PROJECTED = 0x1000,  // coordinates are divided by z
    GR_TEXFLAG_ANISOTROPIC = 0x2000,
    GR_TEXFLAG_MIP_BLUR = 0x4000,
    GR_TEXFLAG_MIP_SHARPEN = 0x8000,
    GR_TEXFLAG_MIP_POINT = 0x10000,
    GR_TEXFLAG_MIP_LINEAR = 0x20000,
    GR_TEXFLAG_ALPHA_TEST_HIGH = 0x40000,  // alpha test against 0xC0
    GR_TEXFLAG_DEPTH_EQUAL = 0x80000,  // of later passes: drawn where the first pass was; holds for all later stages
    GR_TEXFLAG_DXTL = 0x100000,        // colour scaled by the texture's own alpha
    GR_TEXFLAG_TEXTURE_IDENTITY = 0x200000,  // the layer has no texture of its own
    GR_TEXFLAG_WIREFRAME = 0x400000,         // starts a new pass
    GR_TEXFLAG_PERTURB = 0x800000,           // the stage moves the coordinates of the next one
    GR_TEXFLAG_PROCEDURAL_3D = 0x1000000,    // three generated coordinates
};
constexpr u32 DDI_TEXFLAG_PROCEDURAL_3D = GR_TEXFLAG_PROCEDURAL_3D;

// Texture array words: 0 and up name a coordinate set of the vertices.
constexpr i32 GR_TEXARRAY_CAMERA_POSITION = -1;
constexpr i32 GR_TEXARRAY_CAMERA_NORMAL = -2;
constexpr i32 GR_TEXARRAY_REFLECTION = -3;

// ---- Material flags ----
enum EGrMaterialFlag : u32 {
    GR_MATERIAL_WAIT_UNTIL_READY = 0x2,  // not drawn before its file and textures are there
    GR_MATERIAL_ALPHA_ONLY = 0x10,
    GR_MATERIAL_NO_DEPTH_TEST = 0x20,
    GR_MATERIAL_NO_DEPTH_WRITE = 0x40,
    GR_MATERIAL_DISABLE_CULLING = 0x80,
    GR_MATERIAL_NO_HAZE = 0x100,
    GR_MATERIAL_NO_ANTIALIAS = 0x200,
    GR_MATERIAL_WRAP_LIGHTING = 0x800,
    GR_MATERIAL_NO_DIRECTIONAL_LIGHT = 0x1000,
    GR_MATERIAL_HALF_DYNAMIC_COLOR = 0x2000,  // vertex colours of dynamic geometry halved
    GR_MATERIAL_HALF_LIT_COLOR = 0x4000,
    GR_MATERIAL_SORT_MIN = 0x20000,  // triangles back to front by their smallest, summed or largest depth
    GR_MATERIAL_SORT_SUM = 0x40000,
    GR_MATERIAL_SORT_MAX = 0x80000,
    GR_MATERIAL_SORT_MASK = 0xE0000,
    GR_MATERIAL_INTERFACE = 0x2000000,  // pixel-exact drawing of flat pictures
    // Those that travel in the flags of a draw record.
    GR_MATERIAL_DRAW_MASK = 0xE3B40,
};
constexpr u32 GR_MATERIAL_FLAT = 0x20003E0;  // what interface pictures are drawn with
constexpr u32 GR_MATERIAL_FULL_SCREEN_PASS = 0x3E0;

// ---- Sort orders of materials: drawn group by group, 0 first ----
enum EGrSort : u32 {
    GR_SORT_PLAIN = 0,
    GR_SORT_TERRAIN = 1,
    GR_SORT_PROGRAM = 2,
    GR_SORT_SKY_DOME = 3,
    GR_SORT_DECAL = 4,
    GR_SORT_WATER = 5,  // from here on from far to near
    GR_SORT_SHORE = 6,
    GR_SORT_UPPER_SKY = 7,
    GR_SORT_CLOUDS = 8,
    GR_SORT_TRANSLUCENT = 11,
    GR_SORT_INTERFACE_MODULATE = 12,
    GR_SORT_PARTICLES = 15,
    GR_SORT_OVERLAY = 16,  // drawn only with GR_RENDER_OVERLAY
    GR_SORTS = 17,
};

// ---- Texture creation flags ----
enum EGrTextureFlag : u32 {
    GR_TEXTURE_TRANSFER_OWNERSHIP = 0x1,    // adopts the caller's image block
    GR_TEXTURE_SOURCE_ONLY = 0x2,           // serves copies, is never drawn
    GR_TEXTURE_CURSOR = 0x4,                // 32 x 32
    GR_TEXTURE_DETAIL_PLUS = 0x8,           // loses one level less to the detail setting
    GR_TEXTURE_FULL_DETAIL = 0x10,          // never loses a level
    GR_TEXTURE_KEEP_RESIDENT = 0x20,        // the memory governor leaves it alone
    GR_TEXTURE_ENABLE_MODIFICATION = 0x40,  // keeps its bits, shares its object with nobody
    GR_TEXTURE_AVOID_DXT1 = 0x80,
    GR_TEXTURE_HIGH_PRIORITY = 0x200,  // created early
    GR_TEXTURE_RENDER_TARGET = 0x10000,
    GR_TEXTURE_RELOADABLE = 0x20000,  // its bits can be read again, so they go once the back end has them
};
