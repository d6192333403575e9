/*
 * Creates, fills and binds textures on the device, and keeps what a frame draws within the
 * adapter's video memory. ProbeFormats works out which formats the device takes, as bit masks that
 * GetTextureFormats hands out. MakeTexture builds the device object; SetTexture stamps it with the
 * frame number and adds its size to m_frameTextureBytes. GovernTextures reads those stamps and
 * that sum, so it has to run before the frame number moves on. Changes of detail go through
 * SkipLevels, which keeps skippedLevels equal to the device's LOD.
 */
#include <algorithm>

#include "Graphics/Dx9/DxContextInternal.h"
#include "Image/ImgFormat.h"

// Textures, and the governor that takes their largest levels away when the card's memory runs out.

namespace {

// Indexed by GR_FORMAT number, so the order must follow that numbering. NONE marks a number
// without a device format. DXT5 stands at 19, 21 and 22; a search from the front finds 19.
constexpr EPlatD3dFormat FORMATS[GR_FORMATS] = {
    PLAT_D3D_FORMAT_A8R8G8B8, PLAT_D3D_FORMAT_X8R8G8B8, PLAT_D3D_FORMAT_A4R4G4B4, PLAT_D3D_FORMAT_A1R5G5B5,
    PLAT_D3D_FORMAT_R8G8B8,   PLAT_D3D_FORMAT_R5G6B5,   PLAT_D3D_FORMAT_X1R5G5B5, PLAT_D3D_FORMAT_R32F,
    PLAT_D3D_FORMAT_A8L8,     PLAT_D3D_FORMAT_A4L4,     PLAT_D3D_FORMAT_NONE,     PLAT_D3D_FORMAT_L8,
    PLAT_D3D_FORMAT_A8,       PLAT_D3D_FORMAT_NONE,     PLAT_D3D_FORMAT_V8U8,     PLAT_D3D_FORMAT_DXT1,
    PLAT_D3D_FORMAT_DXT2,     PLAT_D3D_FORMAT_DXT3,     PLAT_D3D_FORMAT_DXT4,     PLAT_D3D_FORMAT_DXT5,
    PLAT_D3D_FORMAT_NONE,     PLAT_D3D_FORMAT_DXT5,     PLAT_D3D_FORMAT_DXT5,     PLAT_D3D_FORMAT_INTZ,
    PLAT_D3D_FORMAT_NONE,     PLAT_D3D_FORMAT_NONE,     PLAT_D3D_FORMAT_NONE,
};

// The masks are u32, so a format number has to stay below 32.
constexpr u32 Bit(u32 format) {
    return 1u << format;
}
constexpr u32 FORMATS_32 = Bit(GR_FORMAT_ARGB8888) | Bit(GR_FORMAT_XRGB8888) | Bit(GR_FORMAT_RGB888);

}  // namespace

// Reverse of FORMATS, though not an exact one: the two X formats come back as their alpha twins,
// and a format with several entries as the first of them.
u32 DxFormatToGr(EPlatD3dFormat format) {
    switch (format) {
        case PLAT_D3D_FORMAT_X8R8G8B8:  // whose alpha nobody reads
            return GR_FORMAT_ARGB8888;
        case PLAT_D3D_FORMAT_X1R5G5B5:
            return GR_FORMAT_ARGB1555;
        default: {
            const auto found = std::find(std::begin(FORMATS), std::end(FORMATS), format);
            ASSERT(format != PLAT_D3D_FORMAT_NONE && found != std::end(FORMATS));
            return static_cast<u32>(found - std::begin(FORMATS));
        }
    }
}

u32 DxSurfaceBytes(const PlatD3dSurfaceInfo& info) {
    // Depth formats have no entry in FORMATS and would trip the assert in DxFormatToGr, so their
    // sizes are given here. D24S8 at 1024 x 768 takes 1024 * 768 * 32 / 8 = 3145728 bytes.
    const bool isDepth = info.format == PLAT_D3D_FORMAT_D24S8 || info.format == PLAT_D3D_FORMAT_D16;
    const u32 bits = !isDepth                               ? ImgFmtGetBitsPerPixel(DxFormatToGr(info.format))
                     : info.format == PLAT_D3D_FORMAT_D24S8 ? 32
                                                            : 16;
    return info.width * info.height * bits / 8;
}

// ---- Formats ----

void CDxContext::ProbeFormats() {
    IPlatD3d9& library = *PlatD3d9Get();
    const u32 ordinal = m_adapter.ordinal;
    const EPlatD3dFormat display = m_present.backBuffer.format;
    const auto has = [](EPlatD3dResult result) {
        ASSERT(result == PLAT_D3D_OK || result == PLAT_D3D_NOT_AVAILABLE);
        return result == PLAT_D3D_OK;
    };
    // Earlier findings are dropped first, so that a second probe can also take abilities away.
    m_textureFormats = m_targetFormats = 0;
    m_caps &= ~(GR_CAPS_RENDER_TARGETS | GR_CAPS_RENDER_TARGET_ALPHA | GR_CAPS_DEPTH_TEXTURES);
    const bool hasTargets = !(GetCompat() & DX_COMPAT_NO_RENDER_TARGETS);
    for (u32 i = 0; i < GR_FORMATS; ++i) {
        const EPlatD3dFormat format = FORMATS[i];
        // Skips the target check as well: with DX_COMPAT_NO_TEXTURES_32 the formats of FORMATS_32
        // become neither textures nor targets.
        if (format == PLAT_D3D_FORMAT_NONE || (GetCompat() & DX_COMPAT_NO_TEXTURES_32 && FORMATS_32 & Bit(i))) continue;
        if (has(library.CheckFormat(ordinal, display, 0, format))) m_textureFormats |= Bit(i);
        // INTZ is bound as depth-stencil, not as a colour target, and so has its own check behind
        // the loop.
        if (!hasTargets || i == GR_FORMAT_INTZ) continue;
        if (!has(library.CheckFormat(ordinal, display, PLAT_D3D_USAGE_RENDER_TARGET, format)) ||
            !has(library.CheckDepthMatch(ordinal, display, format, m_present.depthFormat)))
            continue;
        m_targetFormats |= Bit(i);
        m_caps |= GR_CAPS_RENDER_TARGETS;
        if (ImgFmtGetAlphaBits(i)) m_caps |= GR_CAPS_RENDER_TARGET_ALPHA;
    }
    if (!hasTargets || !has(library.CheckFormat(ordinal, display, PLAT_D3D_USAGE_DEPTH_STENCIL, PLAT_D3D_FORMAT_INTZ)))
        return;
    m_targetFormats |= Bit(GR_FORMAT_INTZ);
    m_caps |= GR_CAPS_DEPTH_TEXTURES;
}

u32 CDxContext::GetTextureFormats(const DdiTexture& texture) const {
    if (texture.IsRenderTarget()) return m_targetFormats;
    const bool avoidsDxt1 = texture.flags & GR_TEXTURE_AVOID_DXT1 && GetCompat() & DX_COMPAT_AVOID_DXT1;
    return avoidsDxt1 ? m_textureFormats & ~Bit(GR_FORMAT_DXT1) : m_textureFormats;
}

// ---- Life ----

bool CDxContext::MakeTexture(DdiTexture& texture) {
    DxTexture& dxTexture = static_cast<DxTexture&>(texture);
    const bool isCube = texture.type == DDI_TEXTURE_CUBE, isTarget = texture.IsRenderTarget();
    // Written back into the texture, because the upload loop and GetBytes go by this count.
    if (isCube && !(m_caps & GR_CAPS_CUBE_MIPS)) texture.levels = 1;
    const u32 targetUsage =
        texture.format == GR_FORMAT_INTZ ? PLAT_D3D_USAGE_DEPTH_STENCIL : PLAT_D3D_USAGE_RENDER_TARGET;
    // The runtime backs managed textures with system memory and can restore them by itself.
    // Direct3D 9 takes render targets in the default pool only.
    const PlatD3dTextureParams params = {
        texture.dims.x,          texture.dims.y,
        texture.levels,          isTarget ? targetUsage : 0,
        FORMATS[texture.format], isTarget ? PLAT_D3D_POOL_DEFAULT : PLAT_D3D_POOL_MANAGED};
    const auto create = [&] {
        return (isCube ? m_device->CreateCubeTexture(params, &dxTexture.device)
                       : m_device->CreateTexture(params, &dxTexture.device)) == PLAT_D3D_OK;
    };
    bool isMade = create();
    if (!isMade && isTarget) {
        // A target needs video memory at once, so managed resources are evicted and, outside a
        // batch, the buffers destroyed before the one retry.
        m_device->Evict();
        if (!m_isInBatch) m_buffers.DestroyAll();
        isMade = create();
    }
    // Stamped with the current frame, so UseTexture starts to count its bytes in the next one.
    dxTexture.lastFrame = m_frame;
    if (!isMade) {
        dxTexture.device = nullptr;
        return false;
    }
    if (isTarget) return true;
    if (texture.flags & GR_TEXTURE_HIGH_PRIORITY) {
        dxTexture.device->SetPriority(1);
        dxTexture.device->Preload();
    }
    for (u32 face = 0; face < (isCube ? 6 : 1); ++face)
        for (u32 level = 0; level < texture.levels; ++level) {
            const IPlatD3dDevice::Surface surface = dxTexture.device->GetSurface(face, level);
            PlatD3dBits lock;
            // One level that can't be locked fails the whole texture; device is emptied so that no
            // half-filled object stays behind.
            if (surface->Lock(0, &lock) != PLAT_D3D_OK) {
                dxTexture.device = nullptr;
                return false;
            }
            ReadPicture(texture, face, level, lock.bits, lock.pitch);
            surface->Unlock();
        }
    if (texture.flags & GR_TEXTURE_RELOADABLE) m_renderer.DdiTextureUploaded(texture.id);
    if (m_textureDetail) SkipLevels(&dxTexture, GetDetail(texture));
    return true;
}

// Something to draw with, whatever it shows.
void CDxContext::MakePlaceholder(DdiTexture& texture) {
    constexpr u32 SIDE = 4;
    constexpr PlatD3dTextureParams PARAMS = {SIDE, SIDE, 1, 0, PLAT_D3D_FORMAT_A4R4G4B4, PLAT_D3D_POOL_MANAGED};
    // The replacement is a managed 4 x 4 texture, so flag, size, level count and depth are changed
    // to match it; GetBytes and SkipLevels rely on them.
    texture.flags &= ~GR_TEXTURE_RENDER_TARGET;
    texture.dims = {SIDE, SIDE};
    texture.levels = 1;
    texture.bitsPerPixel = 16;
    IPlatD3dDevice::Texture* device = &static_cast<DxTexture&>(texture).device;
    if (texture.type == DDI_TEXTURE_CUBE)
        m_device->CreateCubeTexture(PARAMS, device);
    else
        m_device->CreateTexture(PARAMS, device);
}

void CDxContext::UpdateTexture(DdiTexture& texture, const Rect4i& rect) {
    constexpr u32 MAX_LEVELS = 32;
    const DxTexture& dxTexture = static_cast<const DxTexture&>(texture);
    ASSERT(dxTexture.IsManaged());
    IPlatD3dDevice::Surface surfaces[MAX_LEVELS];
    void* levels[MAX_LEVELS];
    u32 pitches[MAX_LEVELS];
    for (u32 level = 0; level < texture.levels; ++level) {
        PlatD3dBits lock;
        surfaces[level] = dxTexture.device->GetSurface(0, level);
        // All levels stay locked together because the renderer writes the rectangle into each of
        // them in one call. NO_DIRTY keeps the lock from marking whole levels as changed.
        DX_CHECK(surfaces[level]->Lock(PLAT_D3D_LOCK_NO_DIRTY, &lock));
        levels[level] = lock.bits;
        pitches[level] = lock.pitch;
    }
    m_renderer.DdiTextureBltRect(texture.id, levels, texture.format, pitches, texture.dims, rect, texture.levels);
    for (u32 level = 0; level < texture.levels; ++level)
        surfaces[level]->Unlock();
    // The locks reported no change, so without this call the runtime would not upload the new
    // pixels. The rectangle is in pixels of the top level and covers the smaller levels too.
    DX_CHECK(dxTexture.device->AddDirtyRect(rect));
}

// ---- Use ----

u32 DxTexture::GetBytes(u32 skipped) const {
    // Size of the largest level still in use, plus a third for the smaller ones below it. 256 x
    // 256 at 32 bits with one level skipped: 128 * 128 * 4 = 65536, times 4 / 3 gives 87381. A
    // side never shrinks below 1.
    const u32 bytes = std::max(dims.x >> skipped, 1u) * std::max(dims.y >> skipped, 1u) * bitsPerPixel / 8;
    return levels > 1 ? static_cast<u32>(u64{bytes} * 4 / 3) : bytes;
}

void CDxContext::UseTexture(DdiTexture& texture) {
    DxTexture& dxTexture = static_cast<DxTexture&>(texture);
    // Only the first use in a frame counts the bytes. It also resets usage to infinity, so that
    // SetTexture can gather the minimum of this frame alone.
    if (dxTexture.lastFrame == m_frame) return;
    dxTexture.lastFrame = m_frame;
    dxTexture.usage = std::numeric_limits<f32>::infinity();
    m_frameTextureBytes += dxTexture.GetBytes(dxTexture.skippedLevels);
}

void CDxContext::SetTexture(u32 unit, DdiTexture* texture) {
    if (!texture) {
        DX_CHECK(m_device->SetTexture(unit, nullptr));
        return;
    }
    UseTexture(*texture);
    DxTexture& dxTexture = static_cast<DxTexture&>(*texture);
    // The smallest value of the frame stays, so a texture drawn both near and far is treated as
    // near. UseTexture has to come first, as it resets the value.
    dxTexture.usage = std::min(dxTexture.usage, m_textureUsage);
    DX_CHECK(m_device->SetTexture(unit, dxTexture.device));
}

// ---- Levels ----

u32 CDxContext::GetDetail(const DdiTexture& texture) const {
    // One level less for GR_TEXTURE_DETAIL_PLUS, but not below 0: 2 becomes 1, and 0 stays 0.
    return m_textureDetail - (m_textureDetail && texture.flags & GR_TEXTURE_DETAIL_PLUS);
}

// False when nothing changes.
bool CDxContext::SkipLevels(DxTexture* texture, u32 levels) {
    // The smallest level always remains: with 5 levels at most 4 are skipped. A texture with one
    // level ends at 0 and so isn't changed.
    levels = std::min(levels, texture->levels - 1);
    if (!texture->device || !texture->IsManaged() || texture->flags & GR_TEXTURE_FULL_DETAIL ||
        (texture->dims.x <= 4 && texture->dims.y <= 4) || levels == texture->skippedLevels)
        return false;
    texture->device->SetLod(texture->skippedLevels = levels);
    return true;
}

void CDxContext::SetTextureDetail(u32 levels) {
    // Going on with an equal value would undo the levels that GovernTextures has taken away.
    if (levels == m_textureDetail) return;
    m_textureDetail = levels;
    for (const std::unique_ptr<DdiTexture>& texture : m_textures.All())
        if (texture) SkipLevels(static_cast<DxTexture*>(texture.get()), GetDetail(*texture));
}

// Once a frame. What lies far away loses its detail first and gets it back last.
void CDxContext::GovernTextures(u32 targetBytes) {
    constexpr u32 MOST_REDUCED = 4, RESERVE = 1 << 20, FRAMES_UNTIL_RESTORED = 600;
    const u64 budget = m_adapter.videoMemory;
    u64 total = u64{targetBytes} + m_frameTextureBytes;
    // Nothing to govern when the memory size is unknown, or when targets alone fill seven eighths
    // of it and textures could hardly help.
    if (!budget || targetBytes >= budget / 8 * 7) return;
    const bool reduces = total > budget;
    // Detail returns only with a reserve of 1 MB and after more than 600 frames without excess, so
    // that levels don't flicker back and forth. With a budget of 64 MB, a total of 63 MB changes
    // nothing.
    if (!reduces && (total + RESERVE >= budget || m_frame - m_lastReduction <= FRAMES_UNTIL_RESTORED)) return;

    std::vector<DxTexture*> candidates;
    for (const std::unique_ptr<DdiTexture>& entry : m_textures.All()) {
        DxTexture* texture = static_cast<DxTexture*>(entry.get());
        if (!texture || texture->lastFrame != m_frame || !texture->IsManaged() ||
            texture->flags & (GR_TEXTURE_FULL_DETAIL | GR_TEXTURE_KEEP_RESIDENT))
            continue;
        // Reducing needs a further level to fall back on. Restoring stops at m_textureDetail,
        // which also keeps skipped - 1 below from wrapping around.
        if (reduces ? texture->skippedLevels + 1 < texture->levels : texture->skippedLevels > m_textureDetail)
            candidates.push_back(texture);
    }
    std::stable_sort(candidates.begin(), candidates.end(), [&](const DxTexture* a, const DxTexture* b) {
        // Swapping the arguments reverses the order. Reducing starts with the fewest skipped
        // levels, restoring with the most; usage decides only between equals.
        if (!reduces) std::swap(a, b);
        return a->skippedLevels != b->skippedLevels ? a->skippedLevels < b->skippedLevels : a->usage > b->usage;
    });
    // Set even if no candidate can shrink, so the wait counts from the last frame over budget.
    if (reduces) m_lastReduction = m_frame;
    u32 changed = 0;
    for (DxTexture* texture : candidates) {
        const u32 skipped = texture->skippedLevels, before = texture->GetBytes(skipped);
        if (reduces) {
            if (total <= budget || changed == MOST_REDUCED) return;
            if (!SkipLevels(texture, skipped + 1)) continue;
            // Estimated rather than measured: 256 x 256 at 32 bits with all its levels goes from
            // 349525 to 87381 bytes and frees 262144.
            total -= before - texture->GetBytes(skipped + 1);
            ++changed;
        } else if (total + texture->GetBytes(skipped - 1) - before + RESERVE < budget) {
            // One texture a frame. A candidate that doesn't fit is passed over, and a smaller one
            // behind it may still get its level back.
            SkipLevels(texture, skipped - 1);
            return;
        }
    }
}
