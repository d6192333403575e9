#pragma once
#include <memory>
#include <span>
#include <string>

#include "Base/Coord.h"

// Direct3D 9, and what its system tells about the memory of graphics cards. No library offers it on Linux, so the
// program has none; whoever has one installs it before the first graphics device is made. Objects live as long as
// somebody holds them. Those of the default pool have to be gone before the device is reset.

enum EPlatD3dResult : u32 {
    PLAT_D3D_OK,
    PLAT_D3D_NOT_AVAILABLE,
    PLAT_D3D_DEVICE_LOST,
    PLAT_D3D_DRIVER_ERROR,  // inside the driver: the device should be reset
    PLAT_D3D_OUT_OF_MEMORY,
    PLAT_D3D_OUT_OF_VIDEO_MEMORY,
    PLAT_D3D_INVALID_CALL,
    PLAT_D3D_FAILED,
};

enum EPlatD3dFormat : u32 {
    PLAT_D3D_FORMAT_NONE = 0,
    PLAT_D3D_FORMAT_R8G8B8 = 20,
    PLAT_D3D_FORMAT_A8R8G8B8 = 21,
    PLAT_D3D_FORMAT_X8R8G8B8 = 22,
    PLAT_D3D_FORMAT_D24S8 = 75,
    PLAT_D3D_FORMAT_D16 = 80,
    PLAT_D3D_FORMAT_R5G6B5 = 100,
    PLAT_D3D_FORMAT_X1R5G5B5,
    PLAT_D3D_FORMAT_A1R5G5B5,
    PLAT_D3D_FORMAT_A4R4G4B4,
    PLAT_D3D_FORMAT_A8,
    PLAT_D3D_FORMAT_L8,
    PLAT_D3D_FORMAT_A8L8,
    PLAT_D3D_FORMAT_A4L4,
    PLAT_D3D_FORMAT_V8U8,
    PLAT_D3D_FORMAT_R32F,
    PLAT_D3D_FORMAT_DXT1,
    PLAT_D3D_FORMAT_DXT2,
    PLAT_D3D_FORMAT_DXT3,
    PLAT_D3D_FORMAT_DXT4,
    PLAT_D3D_FORMAT_DXT5,
    PLAT_D3D_FORMAT_INTZ,  // depth that can be sampled
};

enum EPlatD3dPool : u32 {
    PLAT_D3D_POOL_DEFAULT = 0,
    PLAT_D3D_POOL_MANAGED = 1,  // the device keeps a copy and survives a reset with it
    PLAT_D3D_POOL_SYSTEM = 2,
};

enum EPlatD3dUsage : u32 {
    PLAT_D3D_USAGE_RENDER_TARGET = 0x1,
    PLAT_D3D_USAGE_DEPTH_STENCIL = 0x2,
    PLAT_D3D_USAGE_WRITE_ONLY = 0x4,  // this and the next ones are for buffers
    PLAT_D3D_USAGE_DYNAMIC = 0x8,
    PLAT_D3D_USAGE_SOFTWARE = 0x10,
};

enum EPlatD3dLock : u32 {
    PLAT_D3D_LOCK_READ_ONLY = 0x1,
    PLAT_D3D_LOCK_DISCARD = 0x2,       // the old contents aren't needed
    PLAT_D3D_LOCK_NO_OVERWRITE = 0x4,  // nothing that a draw still reads is changed
    PLAT_D3D_LOCK_NO_DIRTY = 0x8,      // the caller says what changed
    PLAT_D3D_LOCK_NO_SYSTEM_LOCK = 0x10,
};

enum EPlatD3dClear : u32 {
    PLAT_D3D_CLEAR_TARGET = 1,
    PLAT_D3D_CLEAR_DEPTH = 2,
    PLAT_D3D_CLEAR_STENCIL = 4,
};

// States beside those that material files name by their numbers.
enum EPlatD3dState : u32 {
    PLAT_D3D_RS_DEPTH_TEST = 7,
    PLAT_D3D_RS_FOG = 28,
    PLAT_D3D_RS_FOG_COLOR = 34,
    PLAT_D3D_RS_TEXTURE_FACTOR = 60,
    PLAT_D3D_RS_DEPTH_WRITE = 0x100,
    PLAT_D3D_RS_DEPTH_FUNC,
    PLAT_D3D_RS_COLOR_WRITES,  // bits: red, green, blue, alpha
    PLAT_D3D_RS_DITHER,
    PLAT_D3D_RS_NORMALIZE_NORMALS,
    PLAT_D3D_RS_LOCAL_VIEWER,
    PLAT_D3D_RS_MULTISAMPLE,
    PLAT_D3D_RS_AMBIENT,     // a colour
    PLAT_D3D_RS_DEPTH_BIAS,  // bits of a float
    PLAT_D3D_TSS_BUMP_MATRIX = 7,  // four states, row after row
    PLAT_D3D_TSS_COORD_INDEX = 11,
};

enum EPlatD3dFvf : u32 {  // elements of vertices that need no declaration
    PLAT_D3D_FVF_POSITION = 0x2,
    PLAT_D3D_FVF_SCREEN_POSITION = 0x4,  // in pixels, with 1 / w
    PLAT_D3D_FVF_POSITION_GROUP = 0x8006,
    PLAT_D3D_FVF_NORMAL = 0x10,
    PLAT_D3D_FVF_DIFFUSE = 0x40,
    PLAT_D3D_FVF_TEXCOORDS = 0x100,  // times their number
};

enum EPlatD3dElement : u32 {
    PLAT_D3D_ELEMENT_POSITION,
    PLAT_D3D_ELEMENT_BLEND_INDICES,
    PLAT_D3D_ELEMENT_NORMAL,
    PLAT_D3D_ELEMENT_TANGENT,
    PLAT_D3D_ELEMENT_BINORMAL,
    PLAT_D3D_ELEMENT_COLOR,
    PLAT_D3D_ELEMENT_TEXCOORD,
};
struct PlatD3dElement {
    u32 offset;
    u32 floats;  // 0: four bytes as of a colour
    EPlatD3dElement usage;
    u32 index;
    bool operator==(const PlatD3dElement&) const = default;
};

enum EPlatD3dPrimitive : u32 { PLAT_D3D_LINES, PLAT_D3D_LINE_STRIP, PLAT_D3D_TRIANGLES };

// ---- Descriptions ----
struct PlatD3dIdentifier {
    std::string description;
    u32 vendorId, deviceId;
    u64 driverVersion;  // four parts of 16 bits
};
struct PlatD3dMode {
    u32 width = 0, height = 0, refreshRate = 0;
    EPlatD3dFormat format = PLAT_D3D_FORMAT_X8R8G8B8;
};
struct PlatD3dCaps {
    bool rasterizes = false, transforms = false;  // in hardware
    bool hasGamma = false, hasAnisotropy = false, hasTrilinear = false, hasCubeMips = false;
    bool hasAnyTextureSize = false;
    u32 maxAnisotropy = 1, maxClipPlanes = 0, maxVertexConsts = 0, maxBlendStages = 0, maxTextures = 0;
    u32 vertexShader = 0, pixelShader = 0;  // version tokens
};
struct PlatD3dMemory {
    std::u16string description;
    u64 dedicated, shared;  // bytes
};
constexpr u32 PLAT_D3D_SAMPLES_BY_QUALITY = 1;  // the driver's own kinds
struct PlatD3dSamples {
    u32 type = 0;  // 0 none, else their number
    u32 quality = 0;
    bool operator==(const PlatD3dSamples&) const = default;
};
struct PlatD3dSurfaceInfo {
    u32 width = 0, height = 0;
    EPlatD3dFormat format = PLAT_D3D_FORMAT_NONE;
    PlatD3dSamples samples = {};
};
constexpr u32 PLAT_D3D_INTERVAL_DEFAULT = 0, PLAT_D3D_INTERVAL_ONE = 1, PLAT_D3D_INTERVAL_IMMEDIATE = 0x80000000;
struct PlatD3dPresent {
    PlatD3dSurfaceInfo backBuffer;
    EPlatD3dFormat depthFormat = PLAT_D3D_FORMAT_D24S8;
    void* window = nullptr;
    bool isWindowed = true;
    bool isLockable = false;
    u32 refreshRate = 0;
    u32 interval = PLAT_D3D_INTERVAL_DEFAULT;
};
struct PlatD3dViewport {  // from the upper left corner
    u32 x, y, width, height;
    f32 minDepth = 0, maxDepth = 1;
};
struct PlatD3dMaterial {
    Coord4f diffuse, ambient, specular, emissive;
    f32 power;
};
struct PlatD3dGamma {
    u16 ramp[3][256];
    bool operator==(const PlatD3dGamma&) const = default;
};
struct PlatD3dBits {
    u8* bits = nullptr;
    u32 pitch = 0;
};

// ---- Objects ----
class IPlatD3dObject {  // also a shader or a vertex declaration
public:
    virtual ~IPlatD3dObject() = default;
};

class IPlatD3dSurface : public IPlatD3dObject {
public:
    virtual PlatD3dSurfaceInfo GetInfo() = 0;
    virtual EPlatD3dResult Lock(u32 flags, PlatD3dBits* bits) = 0;
    virtual void Unlock() = 0;
};

class IPlatD3dTexture : public IPlatD3dObject {  // face 0 unless it is a cube
public:
    virtual std::shared_ptr<IPlatD3dSurface> GetSurface(u32 face, u32 level) = 0;
    virtual EPlatD3dResult AddDirtyRect(const Rect4i& rect) = 0;
    virtual void SetLod(u32 skippedLevels) = 0;
    virtual void SetPriority(u32 priority) = 0;
    virtual void Preload() = 0;
};

class IPlatD3dBuffer : public IPlatD3dObject {
public:
    virtual EPlatD3dResult Lock(u32 offset, u32 bytes, u32 flags, void** data) = 0;
    virtual void Unlock() = 0;
};

struct PlatD3dTextureParams {
    u32 width, height, levels;
    u32 usage;
    EPlatD3dFormat format;
    EPlatD3dPool pool;
};

class IPlatD3dDevice {
public:
    using Surface = std::shared_ptr<IPlatD3dSurface>;
    using Texture = std::shared_ptr<IPlatD3dTexture>;
    using Buffer = std::shared_ptr<IPlatD3dBuffer>;
    using Object = std::shared_ptr<IPlatD3dObject>;
    virtual ~IPlatD3dDevice() = default;

    virtual EPlatD3dResult TestCooperativeLevel() = 0;
    virtual EPlatD3dResult Reset(const PlatD3dPresent& params) = 0;
    virtual EPlatD3dResult Present() = 0;
    virtual EPlatD3dResult GetDisplayMode(PlatD3dMode* mode) = 0;
    virtual EPlatD3dResult SetDialogMode(bool on) = 0;
    virtual PlatD3dGamma GetGamma() = 0;
    virtual void SetGamma(const PlatD3dGamma& gamma) = 0;
    virtual void Evict() = 0;  // managed textures leave the video memory

    virtual EPlatD3dResult BeginScene() = 0;
    virtual EPlatD3dResult EndScene() = 0;
    virtual EPlatD3dResult Clear(u32 flags, GrColor color, f32 depth, u32 stencil) = 0;  // within the viewport
    virtual EPlatD3dResult SetViewport(const PlatD3dViewport& viewport) = 0;
    virtual EPlatD3dResult SetClipPlane(u32 index, const Coord4f& plane) = 0;
    virtual EPlatD3dResult SetMaterial(const PlatD3dMaterial& material) = 0;
    virtual EPlatD3dResult SetRenderState(u32 state, u32 value) = 0;
    virtual EPlatD3dResult SetSamplerState(u32 sampler, u32 state, u32 value) = 0;
    virtual EPlatD3dResult SetStageState(u32 stage, u32 state, u32 value) = 0;

    virtual EPlatD3dResult GetBackBuffer(Surface* surface) = 0;
    virtual EPlatD3dResult GetDepthSurface(Surface* surface) = 0;
    virtual EPlatD3dResult SetRenderTarget(const Surface& surface) = 0;  // with a viewport over all of it
    virtual EPlatD3dResult SetDepthSurface(const Surface& surface) = 0;
    virtual EPlatD3dResult CreateRenderTarget(const PlatD3dSurfaceInfo& info, Surface* surface) = 0;
    virtual EPlatD3dResult CreateDepthSurface(const PlatD3dSurfaceInfo& info, Surface* surface) = 0;
    virtual EPlatD3dResult CreateSystemSurface(const PlatD3dSurfaceInfo& info, Surface* surface) = 0;
    virtual EPlatD3dResult CreateTexture(const PlatD3dTextureParams& params, Texture* texture) = 0;
    virtual EPlatD3dResult CreateCubeTexture(const PlatD3dTextureParams& params, Texture* texture) = 0;
    virtual EPlatD3dResult CreateVertexBuffer(u32 bytes, u32 usage, EPlatD3dPool pool, Buffer* buffer) = 0;
    virtual EPlatD3dResult CreateIndexBuffer(u32 bytes, u32 usage, EPlatD3dPool pool, Buffer* buffer) = 0;  // of u16
    virtual EPlatD3dResult CreateDeclaration(std::span<const PlatD3dElement> elements, Object* declaration) = 0;
    virtual EPlatD3dResult CreateVertexShader(std::span<const u32> tokens, Object* shader) = 0;
    virtual EPlatD3dResult CreatePixelShader(std::span<const u32> tokens, Object* shader) = 0;

    virtual EPlatD3dResult StretchRect(const Surface& source, const Surface& dest) = 0;  // all of it, unfiltered
    virtual EPlatD3dResult GetRenderTargetData(const Surface& source, const Surface& dest) = 0;
    virtual EPlatD3dResult UpdateTexture(const Texture& source, const Texture& dest) = 0;  // what is dirty

    // Null sets none.
    virtual EPlatD3dResult SetTexture(u32 sampler, const Texture& texture) = 0;
    virtual EPlatD3dResult SetStream(const Buffer& buffer, u32 stride) = 0;
    virtual EPlatD3dResult SetIndices(const Buffer& buffer) = 0;
    virtual EPlatD3dResult SetVertexFormat(u32 fvf) = 0;
    virtual EPlatD3dResult SetDeclaration(const Object& declaration) = 0;
    virtual EPlatD3dResult SetVertexShader(const Object& shader) = 0;
    virtual EPlatD3dResult SetPixelShader(const Object& shader) = 0;
    virtual EPlatD3dResult SetVertexConsts(u32 first, std::span<const Coord4f> values) = 0;
    virtual EPlatD3dResult SetPixelConsts(u32 first, std::span<const Coord4f> values) = 0;

    virtual EPlatD3dResult Draw(EPlatD3dPrimitive primitive, u32 firstVertex, u32 primitives) = 0;
    virtual EPlatD3dResult DrawIndexed(EPlatD3dPrimitive primitive, i32 baseVertex, u32 minIndex, u32 vertices,
                                       u32 firstIndex, u32 primitives) = 0;
    virtual EPlatD3dResult DrawFromMemory(EPlatD3dPrimitive primitive, u32 primitives, const void* vertices,
                                          u32 stride) = 0;
};

enum EPlatD3dProcessing : u32 {
    PLAT_D3D_SOFTWARE_VERTICES = 1,
    PLAT_D3D_HARDWARE_VERTICES = 2,
    PLAT_D3D_PURE_DEVICE = 4,
};

class IPlatD3d9 {
public:
    virtual u32 GetAdapterCount() = 0;
    virtual EPlatD3dResult GetIdentifier(u32 adapter, PlatD3dIdentifier* identifier) = 0;
    virtual EPlatD3dResult GetDisplayMode(u32 adapter, PlatD3dMode* mode) = 0;
    virtual u32 GetModeCount(u32 adapter, EPlatD3dFormat format) = 0;
    virtual EPlatD3dResult GetMode(u32 adapter, EPlatD3dFormat format, u32 index, PlatD3dMode* mode) = 0;
    virtual EPlatD3dResult GetCaps(u32 adapter, PlatD3dCaps* caps) = 0;
    virtual EPlatD3dResult CheckFormat(u32 adapter, EPlatD3dFormat display, u32 usage, EPlatD3dFormat format) = 0;
    virtual EPlatD3dResult CheckDepthMatch(u32 adapter, EPlatD3dFormat display, EPlatD3dFormat target,
                                           EPlatD3dFormat depth) = 0;
    virtual EPlatD3dResult CheckSamples(u32 adapter, EPlatD3dFormat format, u32 samples, u32* qualities) = 0;
    virtual EPlatD3dResult CreateDevice(u32 adapter, u32 processing, const PlatD3dPresent& params,
                                        std::unique_ptr<IPlatD3dDevice>* device) = 0;
    virtual bool GetMemory(u32 adapter, PlatD3dMemory* memory) = 0;  // false when DXGI is missing
    virtual u32 GetFreeVideoMemory() = 0;                            // 0 when DirectDraw is missing

protected:
    ~IPlatD3d9() = default;
};

IPlatD3d9* PlatD3d9Get();
void PlatD3d9Set(IPlatD3d9* library);
