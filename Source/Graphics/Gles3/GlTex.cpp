/*
 * Makes the device's textures, fills them from the renderer's pictures and later brings changed
 * rectangles up to date. One table pairs a format of the renderer with what GL needs for storage
 * and upload, and both paths look it up there. MakeTexture reserves all levels at once and then
 * writes them face by face, while UpdateTexture has the renderer write the changed part into
 * scratch memory and sends just that. Both take the same scratch buffer, whose contents last only
 * until the next request for it.
 */
#include <algorithm>

#include "Base/Log.h"
#include "Graphics/Gles3/GlContextInternal.h"
#include "Image/ImgFormat.h"

// Textures. The renderer converts every picture into a format of the device, which has no block formats.

namespace {

struct Format {
    EGrFormat format;
    u32 internal, external, type;
    bool isTarget;
};
constexpr Format FORMATS[] = {
    {GR_FORMAT_R32F, GL_R32F, GL_RED, GL_FLOAT, false},
    {GR_FORMAT_INTZ, GL_DEPTH24_STENCIL8, GL_DEPTH_STENCIL, GL_UNSIGNED_INT_24_8, true},
    {GR_FORMAT_ARGB8888, GL_RGBA8, GL_RGBA, GL_UNSIGNED_BYTE, false},
    {GR_FORMAT_ABGR8888, GL_RGBA8, GL_RGBA, GL_UNSIGNED_BYTE, true},
    {GR_FORMAT_BGR888, GL_RGB8, GL_RGB, GL_UNSIGNED_BYTE, true},
    {GR_FORMAT_UV88, GL_RG8_SNORM, GL_RG, GL_BYTE, false},
};

// Only for formats of the table, which are those that GetTextureFormats offers: the entry found is
// dereferenced at once.
const Format& GetFormat(u32 format) {
    return *std::find_if(std::begin(FORMATS), std::end(FORMATS),
                         [&](const Format& entry) { return entry.format == format; });
}

u32 GetTarget(const DdiTexture& texture) {
    return texture.type == DDI_TEXTURE_CUBE ? GL_TEXTURE_CUBE_MAP : GL_TEXTURE_2D;
}

GLsizei ToSize(u32 side) {
    return static_cast<GLsizei>(side);
}

}  // namespace

// Each format is the bit of its own number, so these numbers must stay below 32.
u32 CGlContext::GetTextureFormats(const DdiTexture& texture) const {
    u32 formats = 0;
    for (const Format& entry : FORMATS)
        if (entry.isTarget || !texture.IsRenderTarget()) formats |= 1u << entry.format;
    return formats;
}

// m_activeUnit mirrors GL's state. Code that calls glActiveTexture by itself must keep it in step,
// or the next bind goes to the wrong unit.
void CGlContext::BindTexture(u32 unit, u32 target, u32 name) {
    if (unit != m_activeUnit) glActiveTexture(GL_TEXTURE0 + unit);
    m_activeUnit = unit;
    glBindTexture(target, name);
}

void CGlContext::SetTexture(u32 unit, DdiTexture* texture) {
    if (texture)
        BindTexture(unit, GetTarget(*texture), static_cast<const GlTexture*>(texture)->name);
    else
        BindTexture(unit, GL_TEXTURE_2D, 0);
}

u8* CGlContext::GetScratch(EDdiBuffer kind, u32 bytes) {
    constexpr u32 MOST_KEPT = 16 << 20;
    TArray<u8>& scratch = m_scratch[kind];
    // A buffer that grew past 16 MiB for one huge picture is given up as soon as a request fits
    // into that size again.
    if (scratch.Capacity() > MOST_KEPT && bytes <= MOST_KEPT) scratch.Clear();
    scratch.Truncate(0);
    scratch.SetCount(bytes);
    return scratch.Data();
}

bool CGlContext::MakeTexture(DdiTexture& texture) {
    GlTexture& glTexture = static_cast<GlTexture&>(texture);
    const Format& format = GetFormat(texture.format);
    const u32 target = GetTarget(texture);
    glGenTextures(1, &glTexture.name);
    BindTexture(GL_UNIT_UPLOAD, target, glTexture.name);
    // GL keeps errors until somebody asks. One left over from before would be taken for a failure
    // of the storage below.
    while (glGetError() != GL_NO_ERROR) {  // somebody else's
    }
    glTexStorage2D(target, ToSize(texture.levels), format.internal, ToSize(texture.dims.x), ToSize(texture.dims.y));
    if (const u32 error = glGetError(); error != GL_NO_ERROR) {
        LogMsg(LOG_ERROR, "No room for a texture of %ux%u: 0x%04x", texture.dims.x, texture.dims.y, error);
        glDeleteTextures(1, &glTexture.name);
        glTexture.name = 0;
        return false;
    }
    const auto setChannels = [&](GLint red, GLint green, GLint blue) {
        glTexParameteri(target, GL_TEXTURE_SWIZZLE_R, red);
        glTexParameteri(target, GL_TEXTURE_SWIZZLE_G, green);
        glTexParameteri(target, GL_TEXTURE_SWIZZLE_B, blue);
    };
    // The bytes are sent as they lie in memory, so blue lands in GL's red channel; the swizzle
    // puts them right when a shader reads.
    if (texture.format == GR_FORMAT_ARGB8888) setChannels(GL_BLUE, GL_GREEN, GL_RED);  // blue comes first
    if (texture.format == GR_FORMAT_UV88) setChannels(GL_GREEN, GL_RED, GL_ONE);       // V comes first
    if (texture.IsRenderTarget()) return true;
    const bool isCube = texture.type == DDI_TEXTURE_CUBE;
    const u32 pixelBytes = texture.bitsPerPixel / 8;
    for (u32 face = 0; face < (isCube ? 6 : 1); ++face) {
        Coord2u dims = texture.dims;
        for (u32 level = 0; level < texture.levels; ++level, dims = ImgHalveDims(dims)) {
            const u8* pixels = DdiTextureGetPixels(texture.id, face, level, texture.format);
            // Without pixels in this very format they are converted into scratch memory, in rows
            // without gaps. The next level may overwrite them, as glTexSubImage2D has read them
            // when it returns.
            if (!pixels) {
                u8* const converted = GetScratch(DDI_BUFFER_VERTICES, dims.x * dims.y * pixelBytes);
                ReadPicture(texture, face, level, converted, dims.x * pixelBytes);
                pixels = converted;
            }
            glTexSubImage2D(isCube ? GL_TEXTURE_CUBE_MAP_POSITIVE_X + face : target, static_cast<GLint>(level), 0, 0,
                            ToSize(dims.x), ToSize(dims.y), format.external, format.type, pixels);
        }
    }
    if (texture.flags & GR_TEXTURE_RELOADABLE) m_renderer.DdiTextureUploaded(texture.id);
    return true;
}

void CGlContext::UpdateTexture(DdiTexture& texture, const Rect4i& rect) {
    const GlTexture& glTexture = static_cast<const GlTexture&>(texture);
    // Enough for every size: a side of 32 bits can be halved to 1 in no more than 32 levels.
    constexpr u32 MAX_LEVELS = 32;
    void* levels[MAX_LEVELS];
    u32 pitches[MAX_LEVELS];
    const u32 pixelBytes = texture.bitsPerPixel / 8;
    // The levels lie one after the other; only the changed parts are written and read.
    u32 bytes = 0;
    for (u32 level = 0; level < texture.levels; ++level)
        bytes += static_cast<u32>(ImgCalcLevelSize(texture.format, texture.dims, level));
    u8* pixels = GetScratch(DDI_BUFFER_VERTICES, bytes);
    for (u32 level = 0; level < texture.levels; ++level) {
        levels[level] = pixels;
        pitches[level] = std::max(texture.dims.x >> level, 1u) * pixelBytes;
        pixels += ImgCalcLevelSize(texture.format, texture.dims, level);
    }
    m_renderer.DdiTextureBltRect(texture.id, levels, texture.format, pitches, texture.dims, rect, texture.levels);

    const Format& format = GetFormat(texture.format);
    BindTexture(GL_UNIT_UPLOAD, GL_TEXTURE_2D, glTexture.name);
    Coord2u dims = texture.dims;
    for (u32 level = 0; level < texture.levels; ++level, dims = ImgHalveDims(dims)) {
        // All pixels that the rectangle touches.
        const auto begin = [&](i32 at, u32 side) { return std::min(at >> level, static_cast<i32>(side) - 1); };
        const auto end = [&](i32 at, u32 side) {
            return std::min((at + (1 << level) - 1) >> level, static_cast<i32>(side));
        };
        // The start rounds down and the end up. A rectangle from 5 to 7 covers pixels 2 and 3 on
        // level 1, and pixel 1 alone on level 2. As the start stays below the side, even a rest
        // that halving cut off refreshes the last pixel.
        const i32 x = begin(rect.left, dims.x), y = begin(rect.top, dims.y);
        // Only a part of each row is sent, so GL must know the full width to find the next one.
        glPixelStorei(GL_UNPACK_ROW_LENGTH, ToSize(dims.x));
        glTexSubImage2D(GL_TEXTURE_2D, static_cast<GLint>(level), x, y, end(rect.right, dims.x) - x,
                        end(rect.bottom, dims.y) - y, format.external, format.type,
                        static_cast<const u8*>(levels[level]) + static_cast<u32>(y) * pitches[level] +
                            static_cast<u32>(x) * pixelBytes);
    }
    // MakeTexture counts on 0, which means rows as wide as the picture that is sent.
    glPixelStorei(GL_UNPACK_ROW_LENGTH, 0);
}
