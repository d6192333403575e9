/*
 * Composes the textures of a body from pictures, each component painting into its own rectangles
 * of the model's textures, and paints tabards as a stack of coloured layers. A component takes its
 * handles from the picture cache, is polled until the placeholders among them have been replaced,
 * and blits its skin and colour, dyed where that is permitted. Pictures from the cache are shared,
 * so a change of colour goes to a working copy, which is laid down and closed. Rectangles are
 * looked up at full resolution and divided just before use.
 */
#include "View/CpsTexture.h"

#include <algorithm>
#include <bit>

#include "Base/Log.h"
#include "Graphics/GrTexture.h"
#include "Image/ImgBlt.h"
#include "Image/ImgFormat.h"
#include "Text/ConstChar.h"
#include "Text/ConstGuild.h"
#include "View/CpsData.h"

namespace {

constexpr u32 s_scaleR[] = {1, 2};  // by resolution

enum EBlit : u32 { BLIT_SKIN = 0, BLIT_COLOR = 1, BLIT_EMBLEM = 2 };

Coord2i ToPoint(i32 x, i32 y) {
    return {x, y};
}

// The rectangle that holds all of a component's.
Rect4i GetComponentBounds(const CpsPaintPlace& place, u32 blitId) {
    const Coord2u dims = ConstCompositeGetTexture(blitId).dims;
    // Starts inside out, so that the first rectangle sets the sides: {0, 0, 64, 32} and {64, 0,
    // 128, 96} give {0, 0, 128, 96}. With no rectangles it stays inside out, which
    // CpsTexBlitColored tests for.
    Rect4i bounds = {static_cast<i32>(dims.x), static_cast<i32>(dims.y), 0, 0};
    for (const Rect4i& rect : ConstCompositeGetRects(place.profession, place.sex, blitId, place.component)) {
        bounds.left = std::min(bounds.left, rect.left);
        bounds.top = std::min(bounds.top, rect.top);
        bounds.right = std::max(bounds.right, rect.right);
        bounds.bottom = std::max(bounds.bottom, rect.bottom);
    }
    return bounds;
}

// Edges are divided, not sizes, so rectangles that touch at full resolution still touch at half: a
// shared edge at 33 becomes 16 for both.
Rect4i Scale(const Rect4i& rect, u32 resolution) {
    const i32 scale = static_cast<i32>(s_scaleR[resolution]);
    return {rect.left / scale, rect.top / scale, rect.right / scale, rect.bottom / scale};
}

// The caller has to close the handle, and must expect an empty one.
HGrTexture GetTarget(HModel model, u32 blitId) {
    HGrTexture target;
    ModelGetTexture(model, blitId, &target, nullptr);
    return target;
}

// What the pictures, one over the other, have in the component's rectangles comes to its place in the target.
void BlitLayers(const CpsPaintPlace& place, HGrTexture target, u32 blitId,
                std::initializer_list<std::pair<HGrTexture, u32>> layers) {
    const Rect4i bounds = Scale(GetComponentBounds(place, blitId), place.resolution);
    for (const Rect4i& full : ConstCompositeGetRects(place.profession, place.sex, blitId, place.component)) {
        const Rect4i rect = Scale(full, place.resolution);
        // The picture begins at the corner of the bounds, not at that of the target. At half
        // resolution a rectangle {128, 64, 256, 128} within bounds {128, 0, 256, 128} becomes {64,
        // 32, 128, 64}; its part of the picture is {0, 32, 64, 64}, which lands at (64, 32).
        const Rect4i source = {rect.left - bounds.left, rect.top - bounds.top, rect.right - bounds.left,
                               rect.bottom - bounds.top};
        // Later layers lie over earlier ones, so the order of the list matters.
        for (const auto& [texture, bltFlags] : layers)
            GrTextureBlt(target, ToPoint(rect.left, rect.top), texture, source, 0, bltFlags);
    }
}

// Has to run before any lookup, since these numbers choose the rectangles and index s_scaleR.
void CheckPlace(const CpsPaintPlace& place, u32 blitId) {
    ASSERT(blitId < MODEL_NUM_TEX_BLITIDS);
    ASSERT(place.component < COMPOSITE_COMPONENTS);
    ASSERT(place.profession < CHAR_PROFESSIONS);
    ASSERT(place.resolution < arrsize(s_scaleR));
}

}  // namespace

// Dye 0 and numbers past the known materials both fall back to ITEM_DYE_MATERIAL_ANY.
ConstColorInfo CpsUnpackDye(u32 color, u32 itemFlags, u32 dye) {
    return ConstItemColorUnpack(color, itemFlags, dye && dye < ITEM_DYE_MATERIALS ? dye : ITEM_DYE_MATERIAL_ANY);
}

void CpsTexAdjustColor(HGrTexture texture, const ConstColorInfo& color) {
    GrTextureAdjustColor(texture, color.brightness, color.contrast, color.hue, color.saturation, color.value);
}

HGrTexture CpsTexCreateBlank(u32 blitId, u32 resolution, u32 textureFlags) {
    ASSERT(resolution < arrsize(s_scaleR));
    const ConstBlitTexture& texture = ConstCompositeGetTexture(blitId);
    const u32 scale = s_scaleR[resolution];
    if (resolution == CPS_RESOLUTION_HALF) textureFlags |= GR_TEXTURE_DETAIL_PLUS;
    return GrTextureCreateEmpty(texture.format, {texture.dims.x / scale, texture.dims.y / scale}, 0, textureFlags);
}

// The source stays the caller's to close. A model without the texture is passed over in silence.
void CpsTexBlitRects(const CpsPaintPlace& place, HGrTexture source, u32 blitId, u32 bltFlags) {
    CheckPlace(place, blitId);
    const HGrTexture target = GetTarget(place.model, blitId);
    if (!target) return;
    BlitLayers(place, target, blitId, {{source, bltFlags}});
    HandleClose(target);
}

// With a mask, the untouched source goes down first and a recoloured copy is blended over it
// through the mask's alpha. Without one, only the recoloured copy is painted.
void CpsTexBlitColored(const CpsPaintPlace& place, HGrTexture source, u32 blitId, u32 bltFlags,
                       const ConstColorInfo& color, HGrTexture mask) {
    CheckPlace(place, blitId);
    const HGrTexture target = GetTarget(place.model, blitId);
    if (!target)
        return LogMsg(LOG_ERROR, "Composite::ITextureBlit(): ModelGetTexture() with blit id %u failed", blitId);
    if (mask) {
        const Rect4i rect = Scale(GetComponentBounds(place, blitId), place.resolution);
        // The sides must be positive before they are cast to unsigned; empty bounds leave nothing
        // to paint.
        if (rect.Width() > 0 && rect.Height() > 0) {
            // Both sides are powers of two, and the width is never less than the height: bounds of
            // 100 by 130 give 256 by 256, and 130 by 60 give 256 by 64. The copy must cover the
            // bounds, because BlitLayers reads it at the same places as the source.
            const u32 height = std::bit_ceil(static_cast<u32>(rect.Height()));
            const u32 width = std::max(std::bit_ceil(static_cast<u32>(rect.Width())), height);
            const HGrTexture work =
                GrTextureCreateEmpty(GR_FORMAT_DXT5, {width, height}, 0, GR_TEXTURE_ENABLE_MODIFICATION);
            GrTextureCopy(work, {}, source, 0);
            // Only the mask's alpha arrives; the colours stay those of the source.
            GrTextureCopy(work, {}, mask, GR_BLT_PRESERVE_DEST_RGB);
            CpsTexAdjustColor(work, color);
            BlitLayers(place, target, blitId, {{source, bltFlags}, {work, GR_BLT_BLEND | GR_BLT_PRESERVE_DEST_ALPHA}});
            HandleClose(work);
        }
    } else {
        const HGrTexture work = GrTextureDuplicate(source);
        CpsTexAdjustColor(work, color);
        BlitLayers(place, target, blitId, {{work, bltFlags}});
        HandleClose(work);
    }
    HandleClose(target);
}

// ---- Emblems ----

namespace {

// Styles count from 1, and the caller must keep 0 out. Style 1 takes entry 0; a style past 13 is
// held to the last, so 20 takes entry 12.
const ConstColorInfo& GetTrimColor(u32 style) {
    static constexpr ConstColorInfo STYLES[] = {
        {0.15f, 0.6f, 0, 0, 1},        {0.15f, 1, 0.8f, 0.65f, 1},   {0.15f, 1, 0.6f, 0.9f, 0.4f},
        {0.15f, 0.9f, 0, 0.9f, 0.35f}, {0.15f, 1, 3.8f, 0.8f, 0.5f}, {0.15f, 0.8f, 2.2f, 0.6f, 0.7f},
        {0.15f, 0.5f, 5, 1, 0.2f},     {0.15f, 1, 0.5f, 0.8f, 0.7f}, {0.15f, 0, 0, 0, 0},
        {0.3f, 0.8f, 0, 0, 1},         {0.15f, 1, 5.8f, 0.7f, 0.6f}, {0.3f, 1, 0, 0, 1},
        {0.9f, 1, 2.8f, 0.9f, 1}};
    return STYLES[std::min(style, arrsize(STYLES)) - 1];
}

// Lays a picture that holds two over the target: first its shade, then its own colours.
void PaintPacked(HGrTexture target, const Coord2i& position, HGrTexture source, const ConstColorInfo& color) {
    const HGrTexture work = GrTextureDuplicate(source);
    // This pass changes only the target's alpha. It has to come first, while the copy is still as
    // loaded: adjusting and unpacking alter it.
    GrTextureCopy(target, position, work, GR_BLT_BLEND | GR_BLT_PRESERVE_DEST_RGB);
    CpsTexAdjustColor(work, color);
    GrTextureUnpack(work, true);
    GrTextureCopy(target, position, work, GR_BLT_BLEND | GR_BLT_PRESERVE_DEST_ALPHA);
    HandleClose(work);
}

}  // namespace

// The layers go from the bottom up: background, pattern, trim, emblem. Without a tabard only the
// background is painted, in the team's colour.
void CpsTexPaintTabard(HGrTexture texture, u32 resolution, u32 teamColorId, const GuildTabard* tabard) {
    ASSERT(teamColorId || tabard);
    ASSERT(resolution < arrsize(s_scaleR));
    const u32 cacheFlags = resolution == CPS_RESOLUTION_HALF ? CPS_CACHE_HALF | CPS_CACHE_PLACEHOLDER : 0;
    // A team's colour replaces those of background and pattern; trim and emblem don't ask here and
    // keep their own.
    const auto getColor = [&](u32 packed) {  // the number may be the server's
        return teamColorId ? ConstColorGetTeamInfo(teamColorId) : ConstColorUnpackTabard(packed & 0xFF);
    };
    const ConstCapeFiles& files = ConstGuildGetCapeFiles(tabard ? tabard->pattern : 0);
    const HGrTexture background = CpsCacheGetTexture(files.background, cacheFlags);
    GrTextureCopy(texture, {}, background, 0);
    // Recolours the whole texture, so it has to come before the other layers are laid on it.
    CpsTexAdjustColor(texture, getColor(tabard ? tabard->background : 0));
    if (const u32 patternFile = tabard ? ConstGuildGetPatternFile(tabard->variant) : 0) {
        const HGrTexture work = GrTextureDuplicate(background), pattern = CpsCacheGetTexture(patternFile, cacheFlags);
        // The copy now has the background's colours and the pattern's alpha, so the pattern is the
        // background again in another colour, cut out by that alpha.
        GrTextureCopy(work, {}, pattern, GR_BLT_PRESERVE_DEST_RGB);
        ConstColorInfo color = getColor(tabard->patternColors);
        // Under a team both colours are the same, and the pattern would not stand out without this
        // difference.
        if (teamColorId) color.brightness -= 0.25f;
        CpsTexAdjustColor(work, color);
        GrTextureCopy(texture, {}, work, GR_BLT_BLEND | GR_BLT_PRESERVE_DEST_ALPHA);
        HandleClose(pattern);
        HandleClose(work);
    }
    if (tabard && tabard->flags) {
        const HGrTexture trim = CpsCacheGetTexture(files.trim, cacheFlags);
        PaintPacked(texture, {}, trim, GetTrimColor(tabard->flags));
        HandleClose(trim);
    }
    if (const u32 emblemFile = tabard ? ConstGuildGetEmblemFileId(tabard->emblem) : 0) {
        const HGrTexture emblem = CpsCacheGetTexture(emblemFile, cacheFlags);
        // Worked out at full size and divided last. For a texture 384 wide, 384 / 6 * 4 - 64 is
        // 192, and 96 at half resolution.
        const u32 x = (ConstCompositeGetTexture(BLIT_EMBLEM).dims.x / 6 * 4 - 64) / s_scaleR[resolution];
        PaintPacked(texture, {static_cast<i32>(x), 0}, emblem, ConstColorUnpackTabard(tabard->emblemColors & 0xFF));
        HandleClose(emblem);
    }
    HandleClose(background);
}

HGrTexture CpsCreateTabardTexture(u32 resolution) {
    return CpsTexCreateBlank(BLIT_EMBLEM, resolution, GR_TEXTURE_ENABLE_MODIFICATION);
}

void CpsPaintTabard(HGrTexture texture, u32 resolution, u32 teamColorId, const GuildTabard* tabard) {
    CpsTexPaintTabard(texture, resolution, teamColorId, tabard);
}

// ---- Components ----

void CCompositeComponent::Clear() {
    // Each handle is swapped for an empty one, so that the destructor closes nothing twice after
    // an explicit Clear.
    for (HGrTexture& texture : m_texture)
        HandleCloseSafe(std::exchange(texture, {}));
    ClearColors();
    m_id = m_fileBase = m_placeholders = 0;
    m_canDye = m_canColorSkin = m_isHalf = m_isOverlay = false;
}

// May be called on a component in use: old handles are closed as new ones are fetched. Dye and
// skin colours are kept, and apply to the new composite unless ClearColors is called.
bool CCompositeComponent::Set(u32 id, u32 sex, u32 resolution) {
    ASSERT(id);
    const CpsDataItem& item = CpsDataGetItem(id);
    m_id = id;
    m_fileBase = sex ? u32{CPS_DATA_FILES_OF_SEX} : 0;
    m_isOverlay = item.header & CPS_DATA_OVERLAY;
    m_isHalf = resolution == CPS_RESOLUTION_HALF;
    const bool isItem = item.GetType() >= CPS_TYPE_ITEM;
    // An item needs a mask to be dyed, since without one the dye would cover the whole picture.
    // Types below CPS_TYPE_ITEM may be coloured either way.
    m_canDye = !isItem || item.file[m_fileBase + CPS_DATA_FILE_DYE_MASK];
    // The header can permit this for an item without a mask; then the whole skin picture is
    // recoloured.
    m_canColorSkin = !isItem || item.file[m_fileBase + CPS_DATA_FILE_SKIN_MASK] || item.header & CPS_DATA_COLORED_SKIN;
    m_placeholders = 0;
    for (u32 i = 0; i < TEXTURES; ++i) {
        HandleCloseSafe(std::exchange(m_texture[i], {}));
        // The files have to lie in the order of ETexture. A 0 leaves the slot empty, and its bit
        // unset.
        const u32 fileId = item.file[m_fileBase + CPS_DATA_FILE_COLOR + i];
        if (!fileId) continue;
        bool isPlaceholder;
        m_texture[i] = CpsCacheGetTexture(fileId, m_isHalf ? CPS_CACHE_HALF : CPS_CACHE_PLACEHOLDER, &isPlaceholder);
        // If slots 0 and 2 are waiting, the bits are 1 | 4 = 5.
        if (isPlaceholder) m_placeholders |= 1u << i;
    }
    return m_placeholders;
}

// Asks again only for slots whose bit is set, now without CPS_CACHE_PLACEHOLDER. If the bits are 5
// and slot 0 is answered, 4 remains and the result is still true.
bool CCompositeComponent::PollTextures() {
    if (!m_placeholders) return false;
    ASSERT(m_id);
    const CpsDataItem& item = CpsDataGetItem(m_id);
    for (u32 index = 0; index < TEXTURES; ++index) {
        if (!(m_placeholders >> index & 1)) continue;
        bool isPlaceholder;
        const HGrTexture texture = CpsCacheGetTexture(item.file[m_fileBase + CPS_DATA_FILE_COLOR + index],
                                                      m_isHalf ? u32{CPS_CACHE_HALF} : 0, &isPlaceholder);
        if (isPlaceholder) {
            // The new handle is given back, and the picture already held goes on standing in.
            HandleClose(texture);
            continue;
        }
        ASSERT(m_texture[index]);
        HandleClose(std::exchange(m_texture[index], texture));
        m_placeholders &= ~(1u << index);
    }
    return m_placeholders;
}

u32 CCompositeComponent::GetGeometry(bool* overlay) const {
    ASSERT(m_id);
    ASSERT(overlay);
    *overlay = m_isOverlay;
    return CpsDataGetItem(m_id).file[m_fileBase + CPS_DATA_FILE_GEOMETRY];
}

void CCompositeComponent::Blit(const CpsPaintPlace& place) const {
    ASSERT(place.model);
    // Skin is blended with what the target already holds, so the order in which components are
    // painted shows; colour is laid without the blend flag.
    if (const HGrTexture skin = m_texture[TEXTURE_SKIN]) {
        if (m_canColorSkin && m_skin)
            CpsTexBlitColored(place, skin, BLIT_SKIN, GR_BLT_BLEND, *m_skin, m_texture[TEXTURE_SKIN_MASK]);
        else
            CpsTexBlitRects(place, skin, BLIT_SKIN, GR_BLT_BLEND);
    }
    if (const HGrTexture color = m_texture[TEXTURE_COLOR]) {
        if (m_canDye && m_dye)
            CpsTexBlitColored(place, color, BLIT_COLOR, 0, *m_dye, m_texture[TEXTURE_DYE_MASK]);
        else
            CpsTexBlitRects(place, color, BLIT_COLOR, 0);
    }
}
