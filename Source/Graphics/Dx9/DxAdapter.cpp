/*
 * Builds the list of Direct3D 9 adapters that can rasterise and answers queries about them by
 * their place in that list. For each adapter the identifier leads to the compatibility flags, and
 * these shape the memory size, capability flags and shader versions worked out after them. The
 * finished list is shared: a query takes a reference from DxAdaptersGet, which lists again only
 * when the last holder has let go. The sample levels that DxAdapter::GetSamples turns into device
 * settings depend on the hasQualities mark left by the capability test.
 */
#include <algorithm>

#include "Base/Assert.h"
#include "Base/OsSystem.h"
#include "Base/Str.h"
#include "Graphics/Dx9/DxAdapterInternal.h"
#include "Graphics/GrDevice.h"

namespace {

constexpr u32 VENDOR_NVIDIA = 0x10DE;

// Also replaces the adapter's description with the system's when the library can tell it, so the
// driver's must be stored before. This comes ahead of the fixed 16 and 64 MiB answers, so that
// those adapters get the better name too.
u32 GetVideoMemory(IPlatD3d9& library, DxAdapter* adapter) {
    constexpr u64 MOST = 0xDFFFFFFF, UNKNOWN = 0x20000000;
    PlatD3dMemory memory;
    u64 bytes = 0;
    if (library.GetMemory(adapter->ordinal, &memory)) {
        char description[256];
        StrToUtf8(description, memory.description.c_str(), sizeof description);
        adapter->description = description;
        bytes = memory.dedicated + memory.shared;
        // A sum smaller than one of its parts has wrapped round.
        if (bytes < memory.dedicated) bytes = MOST;
    }
    if (adapter->compat.flags & DX_COMPAT_MEMORY_16) return 16 << 20;
    if (adapter->compat.flags & DX_COMPAT_MEMORY_64) return 64 << 20;
    if (!bytes) bytes = library.GetFreeVideoMemory();
    // Zero still means unknown here and becomes 512 MiB. The cap, one byte below 3.5 GiB, makes
    // the cast to 32 bits lossless: 3 GiB dedicated and 4 GiB shared give the cap, not a
    // remainder.
    return static_cast<u32>(std::min(bytes ? bytes : UNKNOWN, MOST));
}

u32 GetShaderFlags(const PlatD3dCaps& caps, DxAdapter* adapter) {
    constexpr struct {
        u32 version, flag;
    } PIXEL_SHADERS[] = {{0x0101, GR_CAPS_PIXEL_SHADER_1_1},
                         {0x0104, GR_CAPS_PIXEL_SHADER_1_4},
                         {0x0200, GR_CAPS_PIXEL_SHADER_2_0},
                         {0x0300, GR_CAPS_PIXEL_SHADER_3_0}};
    u32 flags = 0;
    // Only the low word of the token holds the version, major above minor. The flags add up:
    // 0xFFFF0200 gives 1.1, 1.4 and 2.0, but not 3.0.
    for (const auto& shader : PIXEL_SHADERS)
        if ((caps.pixelShader & 0xFFFF) >= shader.version) flags |= shader.flag;
    if ((caps.vertexShader & 0xFFFF) >= 0x0101) flags |= GR_CAPS_VERTEX_SHADER_2;
    if (adapter->compat.flags & DX_COMPAT_VERTEX_SHADER_1_1) {  // in software
        ASSERT(adapter->compat.flags & DX_COMPAT_SOFTWARE_VERTICES);
        adapter->vertexShader = 0xFFFE0101;
        flags |= GR_CAPS_VERTEX_SHADER_2 | GR_CAPS_HARDWARE_TRANSFORM;
    }
    // Vertex shaders are offered only together with pixel shaders, and this holds for the software
    // ones above as well. Without them maxVertexConsts stays 0.
    if (!(flags & GR_CAPS_PIXEL_SHADER_1_1)) flags &= ~GR_CAPS_VERTEX_SHADER_2;
    if (flags & GR_CAPS_VERTEX_SHADER_2) {
        flags |= GR_CAPS_VERTEX_SHADER_1;
        adapter->maxVertexConsts = std::clamp(caps.maxVertexConsts, 96u, 256u);
    }
    return flags;
}

u32 GetSampleFlags(IPlatD3d9& library, DxAdapter* adapter) {
    if (adapter->compat.flags & DX_COMPAT_NO_SAMPLES) return 0;
    u32 flags = 0, qualities = 0;
    const auto has = [&](u32 samples) {
        return library.CheckSamples(adapter->ordinal, PLAT_D3D_FORMAT_X8R8G8B8, samples, &qualities) == PLAT_D3D_OK;
    };
    if (has(2)) flags |= GR_CAPS_SAMPLES_2;
    if (has(3)) flags |= GR_CAPS_SAMPLES_3;
    if (has(4)) flags |= GR_CAPS_SAMPLES_4;
    const bool hasNumbers = flags;
    if (has(8)) flags |= GR_CAPS_SAMPLES_8;
    // Numbers of samples win; quality levels are asked for only if 2, 3 and 4 all fail. The call
    // that succeeds here is the last to write qualities, which the tests below rely on.
    if (hasNumbers || !has(PLAT_D3D_SAMPLES_BY_QUALITY)) return flags;
    adapter->hasQualities = true;
    flags |= GR_CAPS_SAMPLES_2;
    const bool isNvidia = adapter->identifier.vendorId == VENDOR_NVIDIA;
    if (isNvidia && qualities >= 1) flags |= GR_CAPS_SAMPLES_3;
    if (qualities >= (isNvidia ? 2u : 1u)) flags |= GR_CAPS_SAMPLES_4;
    return flags;
}

u32 GetFlags(IPlatD3d9& library, const PlatD3dCaps& caps, DxAdapter* adapter) {
    u32 flags = GR_CAPS_DX9 | GR_CAPS_HARDWARE_CURSOR | GR_CAPS_HARDWARE_RASTER;
    if (caps.transforms) flags |= GR_CAPS_HARDWARE_TRANSFORM;
    if (caps.hasCubeMips) flags |= GR_CAPS_CUBE_MIPS;
    if (caps.hasAnisotropy && !(adapter->compat.flags & DX_COMPAT_NO_ANISOTROPY)) {
        // The steps add up: a maximum of 8 sets the flags for 4 and 8.
        if (caps.maxAnisotropy >= 4) flags |= GR_CAPS_ANISOTROPY_4;
        if (caps.maxAnisotropy >= 8) flags |= GR_CAPS_ANISOTROPY_8;
        if (caps.maxAnisotropy >= 16) flags |= GR_CAPS_ANISOTROPY_16;
    }
    if (caps.hasTrilinear) flags |= GR_CAPS_TRILINEAR;
    if (caps.hasGamma) flags |= GR_CAPS_GAMMA;
    if (caps.hasAnyTextureSize) flags |= GR_CAPS_ANY_TEXTURE_SIZE;
    return flags | GetShaderFlags(caps, adapter) | GetSampleFlags(library, adapter);
}

DxAdapters List(IPlatD3d9& library) {
    auto adapters = std::make_shared<std::vector<DxAdapter>>();
    for (u32 i = 0; i < library.GetAdapterCount(); ++i) {
        PlatD3dCaps caps;
        DxAdapter adapter;
        // Skipped adapters leave no gap in the list, so place and ordinal can differ: if adapter 1
        // of three fails, place 1 holds ordinal 2. Calls to the library need the ordinal.
        adapter.ordinal = i;
        if (library.GetCaps(i, &caps) != PLAT_D3D_OK || !caps.rasterizes) continue;
        if (library.GetIdentifier(i, &adapter.identifier) != PLAT_D3D_OK) continue;
        const PlatD3dIdentifier& identifier = adapter.identifier;
        adapter.description = identifier.description;
        // Must come before GetVideoMemory and GetFlags, which both read the compatibility flags.
        // The shader tokens below are also set before GetFlags, because it may overwrite
        // vertexShader.
        adapter.compat = DxCompatFind(identifier.vendorId, identifier.deviceId, identifier.driverVersion);
        adapter.pixelShader = caps.pixelShader;
        adapter.vertexShader = caps.vertexShader;
        adapter.textureStages = std::min(caps.maxBlendStages, caps.maxTextures);
        adapter.videoMemory = GetVideoMemory(library, &adapter);
        adapter.flags = GetFlags(library, caps, &adapter);
        adapters->push_back(std::move(adapter));
    }
    if (adapters->empty()) return adapters;
    const DxAdapter& first = adapters->front();
    const u64 version = first.identifier.driverVersion;
    OsAdapterInfo info = {first.identifier.vendorId, first.identifier.deviceId, first.videoMemory >> 20, {}, {}};
    StrCopy(info.description, first.description.c_str(), sizeof info.description);
    // The version is four 16-bit parts, highest first: 0x0009000F000B0A0C prints as 9.15.11.2572.
    StrPrintf(info.text2, sizeof info.text2, "%u.%u.%u.%u", static_cast<u32>(version >> 48),
              static_cast<u32>(version >> 32 & 0xFFFF), static_cast<u32>(version >> 16 & 0xFFFF),
              static_cast<u32>(version & 0xFFFF));
    OsSetAdapterInfo(info);
    return adapters;
}

}  // namespace

bool DxIs32Bit(EPlatD3dFormat displayFormat) {
    return displayFormat >= PLAT_D3D_FORMAT_R8G8B8 && displayFormat <= PLAT_D3D_FORMAT_X8R8G8B8;
}

// Level 0, levels past the table and adapters barred from multisampling get the default value.
// Level 3 means 4 samples; with qualities it becomes quality 2 on NVIDIA cards and quality 1 on
// others.
PlatD3dSamples DxAdapter::GetSamples(u32 level) const {
    constexpr u32 LEVELS = 5;
    constexpr u32 SAMPLES[LEVELS] = {0, 2, 3, 4, 8};
    constexpr u32 QUALITIES[2][LEVELS] = {{0, 0, 0, 1, 1}, {0, 0, 1, 2, 2}};
    if (!level || level >= LEVELS || compat.flags & DX_COMPAT_NO_SAMPLES) return {};
    if (!hasQualities) return {SAMPLES[level], 0};
    return {PLAT_D3D_SAMPLES_BY_QUALITY, QUALITIES[identifier.vendorId == VENDOR_NVIDIA][level]};
}

// The static pointer is weak, so it doesn't keep the list alive. An empty list is still not null:
// callers see NO_DEVICE then, and NO_API only without the library.
DxAdapters DxAdaptersGet() {
    static std::weak_ptr<const std::vector<DxAdapter>> s_adapters;
    IPlatD3d9* library = PlatD3d9Get();
    if (!library) return nullptr;
    DxAdapters adapters = s_adapters.lock();
    if (!adapters) s_adapters = adapters = List(*library);
    return adapters;
}

// ---- Queries ----

u32 DxAdapterInfo(const DdiCmdAdapterInfo& command) {
    const DxAdapters adapters = DxAdaptersGet();
    if (!adapters) return DDI_RESULT_NO_API;
    if (command.adapter >= adapters->size()) return DDI_RESULT_NO_DEVICE;
    const DxAdapter& adapter = (*adapters)[command.adapter];
    // This name is the driver's, even where the adapter's own description was replaced by the
    // system's. Outputs that are null are left out.
    if (command.name && command.nameChars)
        StrFromUtf8(command.name, adapter.identifier.description.c_str(), command.nameChars);
    if (command.flags) *command.flags = adapter.flags;
    if (command.videoMemory) *command.videoMemory = adapter.videoMemory;
    return DDI_RESULT_OK;
}

// A caller can count modes up from 0 until END_OF_LIST, which a mode that can't be read answers as
// well. Unlike in DxAdapterInfo, the four outputs must all be given.
u32 DxModeInfo(const DdiCmdModeInfo& command) {
    const DxAdapters adapters = DxAdaptersGet();
    if (!adapters) return DDI_RESULT_NO_API;
    if (command.adapter >= adapters->size()) return DDI_RESULT_NO_DEVICE;
    IPlatD3d9& library = *PlatD3d9Get();
    const u32 ordinal = (*adapters)[command.adapter].ordinal;
    if (command.mode >= library.GetModeCount(ordinal, PLAT_D3D_FORMAT_X8R8G8B8)) return DDI_RESULT_END_OF_LIST;
    PlatD3dMode mode;
    if (library.GetMode(ordinal, PLAT_D3D_FORMAT_X8R8G8B8, command.mode, &mode) != PLAT_D3D_OK)
        return DDI_RESULT_END_OF_LIST;
    *command.width = mode.width;
    *command.height = mode.height;
    *command.colorBits = DxIs32Bit(mode.format) ? 24 : 16;
    *command.refreshRate = mode.refreshRate;
    return DDI_RESULT_OK;
}
