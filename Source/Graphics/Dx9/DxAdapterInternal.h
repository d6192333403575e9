#pragma once
#include <memory>
#include <vector>

#include "Graphics/Ddi.h"
#include "Platform/PlatD3d9.h"

// The graphics cards that Direct3D 9 offers, with what each can do and which of its drivers' faults to go round.

enum EDxCompat : u32 {
    DX_COMPAT_NO_CLIP_PLANES = 0x1,  // the projection clips instead
    DX_COMPAT_NO_HAZE_RANGE = 0x8,
    DX_COMPAT_NO_ANISOTROPY = 0x10,
    DX_COMPAT_SOFTWARE_VERTICES = 0x40,
    DX_COMPAT_PLAIN_LOCKS = 0x100,  // of buffers
    DX_COMPAT_NO_SAMPLES = 0x200,
    DX_COMPAT_NO_BUMP = 0x400,
    DX_COMPAT_NO_RENDER_TARGETS = 0x1000,
    DX_COMPAT_DEPTH_16 = 0x4000,  // in a window
    DX_COMPAT_NO_TEXTURES_32 = 0x8000,
    DX_COMPAT_SOFTWARE_SKINNING = 0x20000,
    DX_COMPAT_AVOID_DXT1 = 0x200000,
    DX_COMPAT_NOT_RECOMMENDED = 0x400000,
    DX_COMPAT_ALWAYS_DEPTH = 0x800000,  // render targets without depth get a surface for it, too
    DX_COMPAT_VERTEX_SHADER_1_1 = 0x4000000,
    DX_COMPAT_MEMORY_16 = 0x8000000,  // MiB
    DX_COMPAT_MEMORY_64 = 0x10000000,
};

struct DxCompat {
    u32 flags = 0;             // EDxCompat, and some that only reports tell
    u32 families[2] = {2, 2};  // GR_METRIC_VENDOR_FAMILY and the one after it
    const char16_t* vendor = u"";
};
DxCompat DxCompatFind(u32 vendorId, u32 deviceId, u64 driverVersion);

struct DxAdapter {
    u32 ordinal = 0;
    PlatD3dIdentifier identifier;
    std::string description;  // the system's, else the driver's
    DxCompat compat;
    u32 flags = 0;  // EGrCaps
    u32 maxVertexConsts = 0;
    u32 pixelShader = 0, vertexShader = 0;  // version tokens
    u32 textureStages = 0;
    u32 videoMemory = 0;                         // bytes
    bool hasQualities = false;                   // of multisampling, in place of numbers of samples
    PlatD3dSamples GetSamples(u32 level) const;  // of GR_METRIC_ANTIALIAS
};

// Listed anew when nobody holds the list any more. Null without the library.
using DxAdapters = std::shared_ptr<const std::vector<DxAdapter>>;
DxAdapters DxAdaptersGet();

u32 DxAdapterInfo(const DdiCmdAdapterInfo& command);
u32 DxModeInfo(const DdiCmdModeInfo& command);

bool DxIs32Bit(EPlatD3dFormat displayFormat);
