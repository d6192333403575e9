/*
 * Textures come into being here from pixels in memory, from files or as render targets, and the
 * back ends draw what they need through the Ddi functions. A file texture starts as WAITING, and
 * ReadFile turns it to READY or BROKEN once its file is taken, either in LoadLater, at the end of
 * a frame or in a forced wait. After an upload the pixels of a reloadable texture are dropped, and
 * GetBlock reads the file again when they are wanted. Until a picture is there, the back ends are
 * told of a small transparent placeholder. GrTexturesEndFrame must run once a frame, since it
 * takes the files that have arrived and then lets the queued modifications go on.
 */
#include "Graphics/GrTexture.h"

#include <tuple>

#include "Base/Log.h"
#include "Graphics/DeviceInternal.h"
#include "Graphics/TextureInternal.h"
#include "Image/GrImage.h"
#include "Image/ImgAlpha.h"
#include "Image/ImgFile.h"
#include "Image/ImgMem.h"

namespace {

constexpr u32 CURSOR_SIDE = 32;
constexpr u32 COLOR_TEXTURE_SIDE = 4;

// Both tables chain their textures through m_hashLink, so a texture can be in one of them at a
// time. The kind decides which, and one name may thus stand for a flat texture and for a cube.
struct Textures {
    THash<CGrTexture, GrFileName> files{&CGrTexture::m_hashLink};
    THash<CGrTexture, GrFileName> cubeFiles{&CGrTexture::m_hashLink};
    TList<CGrTexture> waiting{&CGrTexture::m_waitLink};
};
Textures& State() {
    static Textures& textures = *new Textures;  // never destroyed: textures may die at exit
    return textures;
}

template <class T>
u32 CountLevels(T* const* levels) {
    // The array must end with a null pointer: {a, b, null} counts as 2.
    u32 count = 0;
    while (levels[count])
        ++count;
    return count;
}

// A wrong size is logged and nothing more; the texture is kept as it is.
void CheckCursor(const CGrTexture& texture) {
    if (texture.m_flags & GR_TEXTURE_CURSOR && texture.m_dims != Coord2u{CURSOR_SIDE, CURSOR_SIDE})
        LogMsg(LOG_ERROR, "Cursor dimensions must be %ux%u", CURSOR_SIDE, CURSOR_SIDE);
}

// Both arrays need at least `levels` pointers. `dims` is the size of level 0, from which the byte
// count of each smaller level follows.
void CopyLevels(u8** dest, const u8* const* source, u32 format, const Coord2u& dims, u32 levels) {
    for (u32 level = 0; level < levels; ++level)
        std::memcpy(dest[level], source[level], ImgCalcLevelSize(format, dims, level));
}

template <class Block>
CGrTexture* Create(EDdiTexture kind, const TGrTextureDesc<Block>& desc) {
    ASSERT(desc.format < GR_FORMATS && !(ImgFmtClassify(desc.format) & IMG_FMT_PALETTED));
    // The ownership flag speaks of this one call, so it isn't kept among the flags that the back
    // ends get to see.
    CGrTexture* texture = new CGrTexture(kind, desc.flags & ~GR_TEXTURE_TRANSFER_OWNERSHIP);
    texture->m_format = desc.format;
    texture->m_dims = desc.dims;
    const u32 allLevels = ImgCalcLevels(desc.dims);
    // Asking for 12 levels where the full chain has 5 gives 5, and asking for 0 gives 5 too.
    texture->m_levels = desc.levels ? std::min(desc.levels, allLevels) : allLevels;
    return texture;
}

CGrTexture* CreateFromFile(EDdiTexture kind, const char16_t* name, u32 flags) {
    // With either of these flags the texture isn't marked as reloadable here, so DropBits leaves
    // its pixels alone. A modified picture would lose its changes if it were read from the file
    // again.
    constexpr u32 KEEPS_BITS = GR_TEXTURE_SOURCE_ONLY | GR_TEXTURE_ENABLE_MODIFICATION;
    const bool shared = !(flags & GR_TEXTURE_ENABLE_MODIFICATION);
    auto& files = kind == DDI_TEXTURE_CUBE ? State().cubeFiles : State().files;
    // The flags of the first caller hold for a shared texture: a later one gets the same object,
    // whatever else it asked for. Modifiable textures are neither looked up nor entered.
    if (shared)
        if (CGrTexture* texture = files.Find({name})) return texture;
    CGrTexture* texture = new CGrTexture(kind, flags & KEEPS_BITS ? flags : flags | GR_TEXTURE_RELOADABLE);
    // The file may be taken right here, so the texture can already be READY or BROKEN when it is
    // returned.
    texture->LoadLater(name);
    if (shared) files.Add(texture);
    return texture;
}

// One level and no pixels: the contents come from drawing.
CGrTexture* CreateRenderTarget(u32 format, const Coord2u& dims) {
    CGrTexture* texture = new CGrTexture(DDI_TEXTURE_2D, GR_TEXTURE_RENDER_TARGET);
    texture->m_format = format;
    texture->m_dims = dims;
    texture->m_levels = 1;
    return texture;
}

}  // namespace

// ---- The texture object ----

CGrTexture::~CGrTexture() {
    MemFree(m_bits);
}

void CGrTexture::LoadLater(const char16_t* name) {
    m_name = name;
    m_state = WAITING;
    m_wait.Open(name);
    // A file that is there already is taken at once, and the texture then doesn't enter the
    // waiting list.
    if (!TakeFile()) State().waiting.Link(this);
}

// True means that the file has been dealt with, not that it could be decoded: the state may be
// BROKEN afterwards.
bool CGrTexture::TakeFile() {
    if (!m_wait.IsReady(m_name.c_str())) return false;
    ReadFile();
    return true;
}

void CGrTexture::WaitForFile() {
    // The state alone isn't enough. A duplicate that is still to be made is WAITING as well, but
    // has opened no file to wait for.
    if (m_state == WAITING && m_wait.IsOpen()) ReadFile();
}

void CGrTexture::ReadFile() {
    // The state must be set before the back ends are told below, because LevelDims and the format
    // list go by it.
    m_state = m_wait.Take([this](std::span<const u8> file) { return Read(file); }) ? READY : BROKEN;
    // Broken textures leave the waiting list too, else they would be tried again each frame. Those
    // who walk the list must fetch the next texture before they come here.
    m_waitLink.Unlink();
    if (m_state == BROKEN) return;
    CheckCursor(*this);
    // The back ends have a placeholder of another size.
    GrDevicesDropResource(DDI_ID_TEXTURE, GetId());
    GrDevicesTextureChanged(this);
}

// Decodes into a local pointer of the right depth, faces and levels for a cube but levels alone
// for a flat picture, and sets m_bits after success. The texture owns the block from then on.
bool CGrTexture::Read(std::span<const u8> file) {
    if (m_kind == DDI_TEXTURE_CUBE) {
        u8*** bits;
        if (!GrImageReadCube(file, &bits, &m_format, &m_dims, &m_levels)) return false;
        m_bits = bits;
    } else {
        u8** bits;
        if (!GrImageRead(file, &bits, nullptr, &m_format, &m_dims, &m_levels)) return false;
        m_bits = bits;
    }
    return true;
}

// Gives the pixels, and reads the file again on the spot if they were dropped. Null for textures
// that are waiting or broken, and for those without pixels that can't be reloaded.
void* CGrTexture::GetBlock() {
    if (m_bits || m_state != READY || !(m_flags & GR_TEXTURE_RELOADABLE)) return m_bits;
    // Another file may have taken the place of the one whose size and format the back ends know.
    const auto known = std::tuple(m_format, m_dims, m_levels);
    m_wait.Open(m_name.c_str());
    // The result needs no check: if decoding fails, m_bits is still null, and the comparison below
    // undoes what may have been written to the size and format.
    m_wait.Take([this](std::span<const u8> file) { return Read(file); });
    // If 256 by 256 was known and the file now holds 128 by 128, the new block is freed, the known
    // values return and the caller gets null, which Convert draws as transparent black. Otherwise
    // the copy into a back end's surface would go by a wrong size.
    if (std::tuple(m_format, m_dims, m_levels) != known) {
        DropBits();
        std::tie(m_format, m_dims, m_levels) = known;
    }
    return m_bits;
}

void CGrTexture::DropBits() {
    // Pixels that can't be read again are the sole copy, so they stay.
    if (!(m_flags & GR_TEXTURE_RELOADABLE)) return;
    MemFree(m_bits);
    m_bits = nullptr;
}

CGrTexture* GrTextureFromHandle(HGrTexture texture) {
    CGrTexture* ptr = GrIdFromHandle<CGrTexture>(texture, GR_KEY_TEXTURE, DDI_ID_TEXTURE);
    // A handle to a rectangle of a sheet stands for the whole sheet, so changes and drawing go to
    // the shared picture.
    return ptr->m_sheet ? ptr->m_sheet : ptr;
}

HGrTexture GrTextureMakeHandle(CGrTexture* texture) {
    return HandleCreate<HGrTexture>(texture, "HGrTexture", GR_KEY_TEXTURE);
}

void GrTexturesEndFrame() {
    TList<CGrTexture>& waiting = State().waiting;
    for (CGrTexture* texture = waiting.Head(); texture;) {
        // TakeFile may unlink the texture, after which its successor couldn't be found.
        CGrTexture* next = waiting.Next(texture);
        texture->TakeFile();
        texture = next;
    }
    // This comes after the files, so that a change that waited for one of them can be done in the
    // same frame.
    GrTextureModificationsEndFrame();
}

// ---- Creation ----

HGrTexture GrTextureCreate(const GrTextureDesc& desc) {
    CGrTexture* texture = Create(DDI_TEXTURE_2D, desc);
    CheckCursor(*texture);
    // The block is taken over if the caller offers it and its layout passes the check; otherwise
    // its pixels are copied. The levels are counted for offered blocks alone, so an array that is
    // merely lent needs no null at its end.
    if (desc.flags & GR_TEXTURE_TRANSFER_OWNERSHIP &&
        ImgMemIsValid(desc.bits, desc.format, desc.dims, CountLevels(desc.bits), false)) {
        texture->SetBits(desc.bits);
    } else {
        u8** bits = GrImageAlloc(desc.format, desc.dims, texture->m_levels);
        CopyLevels(bits, desc.bits, desc.format, desc.dims, texture->m_levels);
        texture->SetBits(bits);
    }
    return GrTextureMakeHandle(texture);
}

HGrTextureCube GrTextureCubeCreate(const GrTextureCubeDesc& desc) {
    CGrTexture* texture = Create(DDI_TEXTURE_CUBE, desc);
    // The levels of the first face stand for those of all six in this check.
    if (desc.flags & GR_TEXTURE_TRANSFER_OWNERSHIP &&
        ImgMemIsValidCube(desc.bits, desc.format, desc.dims, CountLevels(desc.bits[0]))) {
        texture->SetBits(desc.bits);
    } else {
        u8*** bits = ImgMemAllocCube(desc.format, desc.dims, texture->m_levels);
        for (u32 face = 0; face < 6; ++face)
            CopyLevels(bits[face], desc.bits[face], desc.format, desc.dims, texture->m_levels);
        texture->SetBits(bits);
    }
    return {GrTextureMakeHandle(texture)};
}

HGrTexture GrTextureCreateEmpty(u32 format, const Coord2u& dims, u32 levels, u32 flags) {
    // GrTextureCreate would copy from desc.bits, which is null here, so the shared Create is
    // called and the block is made below. Modification is switched on whatever the caller passes,
    // as an empty picture is there to be filled.
    CGrTexture* texture =
        Create(DDI_TEXTURE_2D, GrTextureDesc{nullptr, format, dims, levels, flags | GR_TEXTURE_ENABLE_MODIFICATION});
    u8** bits = GrImageAlloc(format, dims, texture->m_levels);
    for (u32 level = 0; level < texture->m_levels; ++level)
        std::memset(bits[level], 0, ImgCalcLevelSize(format, dims, level));
    texture->SetBits(bits);
    return GrTextureMakeHandle(texture);
}

HGrTexture GrTextureCreateFromFile(const char16_t* name, u32 flags) {
    return name ? GrTextureMakeHandle(CreateFromFile(DDI_TEXTURE_2D, name, flags)) : HGrTexture{};
}

HGrTextureCube GrTextureCubeCreateFromFile(const char16_t* name, u32 flags) {
    return {name ? GrTextureMakeHandle(CreateFromFile(DDI_TEXTURE_CUBE, name, flags)) : HGrTexture{}};
}

// Goes through the same list as GrTexturesEndFrame, but reads without asking whether the file is
// ready. Queued modifications aren't applied here.
void GrTextureWaitForFiles() {
    TList<CGrTexture>& waiting = State().waiting;
    for (CGrTexture* texture = waiting.Head(); texture;) {
        CGrTexture* next = waiting.Next(texture);
        texture->WaitForFile();
        texture = next;
    }
}

HGrTexture GrTextureCreateRenderTarget(const Coord2u& dims, bool) {
    return GrTextureMakeHandle(CreateRenderTarget(GR_FORMAT_ARGB8888, dims));
}

HGrTexture GrTextureCreateRenderTargetFormat(const Coord2u& dims, u32 format, bool) {
    CGrTexture* texture = CreateRenderTarget(format, dims);
    texture->m_postProcess = true;
    return GrTextureMakeHandle(texture);
}

// Changes the object in place, so existing handles remain good. The back ends must drop their
// surface, which has the old size and format, and make it anew.
void GrTextureResetRenderTarget(HGrTexture texture, const Coord2u& dims, u32 format) {
    CGrTexture* ptr = GrTextureFromHandle(texture);
    ASSERT(ptr->IsRenderTarget());
    ptr->m_dims = dims;
    ptr->m_format = format;
    GrDevicesDropResource(DDI_ID_TEXTURE, ptr->GetId());
}

u32 GrTextureSample(HGrTexture texture, const Coord2f& uv, u32 level) {
    CGrTexture* ptr = GrTextureFromHandle(texture);
    u8** bits = ptr->GetBits();
    // Without pixels the result is the same as for a fully transparent texel.
    if (!bits) return 0;
    ASSERT(level < ptr->m_levels);
    Coord2u dims = ptr->m_dims;
    // The sampler needs the size of the level itself: 64 by 32 at level 2 is 16 by 8.
    for (u32 i = 0; i < level; ++i)
        dims = ImgHalveDims(dims);
    return ImgSampleAlpha(bits[level], ptr->m_format, dims, uv);
}

bool GrTextureBloat(std::span<const u8> data, TArray<u8>* replacement, AtexBloatParam** job) {
    // The length is checked first, as the comparison reads four bytes.
    if (data.size() < 4 || std::memcmp(data.data(), "ATEX", 4)) return false;
    return ImgAtexBloat(data, *replacement, job);
}

// ---- Textures of one colour ----

HGrTexture GrBuildColorTexture(GrColor color) {
    return GrBuildColorTextureEx(color, 0);
}

HGrTexture GrBuildColorTextureEx(GrColor color, u32 textureFlags) {
    GrColor pixels[COLOR_TEXTURE_SIDE * COLOR_TEXTURE_SIDE];
    std::fill(std::begin(pixels), std::end(pixels), color);
    u8* level = reinterpret_cast<u8*>(pixels);
    return GrTextureCreate({&level, GR_FORMAT_ARGB8888, {COLOR_TEXTURE_SIDE, COLOR_TEXTURE_SIDE}, 1, textureFlags});
}

HGrTextureCube GrBuildColorTextureCube(GrColor color, u32 textureFlags) {
    GrColor pixels[COLOR_TEXTURE_SIDE * COLOR_TEXTURE_SIDE];
    std::fill(std::begin(pixels), std::end(pixels), color);
    u8* level = reinterpret_cast<u8*>(pixels);
    // All six faces point to the same pixels; when GrTextureCubeCreate copies them, each face gets
    // its own.
    u8** faces[6] = {&level, &level, &level, &level, &level, &level};
    return GrTextureCubeCreate({faces, GR_FORMAT_ARGB8888, {COLOR_TEXTURE_SIDE, COLOR_TEXTURE_SIDE}, 1, textureFlags});
}

// ---- Callbacks ----

namespace {

// Takes the id that back ends use. There is no step from a sheet's rectangle to its sheet, as in
// GrTextureFromHandle.
CGrTexture* Get(u32 texture) {
    return static_cast<CGrTexture*>(GrIdGetObject(DDI_ID_TEXTURE, texture));
}

constexpr Coord2u PLACEHOLDER_DIMS = {4, 4};  // of a texture that has no picture, which is transparent black

// Before the texture is ready, m_dims can't be relied on, so the chain starts from the
// placeholder: level 1 is then 2 by 2.
Coord2u LevelDims(const CGrTexture& texture, u32 level) {
    Coord2u dims = texture.IsReady() ? texture.m_dims : PLACEHOLDER_DIMS;
    while (level--)
        dims = ImgHalveDims(dims);
    return dims;
}

void Convert(const CGrTexture& texture, const u8* source, void* dest, u32 format, u32 pitch, u32 level) {
    const Coord2u dims = LevelDims(texture, level);
    u8* destBits = static_cast<u8*>(dest);
    TArray<GrColor> blank;
    u32 sourceFormat = texture.m_format;
    // A missing picture becomes zeroed pixels of the level's size, 16 of them for the placeholder.
    // Their format is ARGB8888 whatever the texture has, so the source format changes with them.
    if (!source) {
        blank.SetCountZeroed(dims.x * dims.y);
        source = reinterpret_cast<const u8*>(blank.Data());
        sourceFormat = GR_FORMAT_ARGB8888;
    }
    if (ImgBlt(&destBits, nullptr, format, &pitch, &source, nullptr, sourceFormat, nullptr, dims, 1, 0) > 1)
        LogMsgThrottled(LOG_PERF, __FILE__, __LINE__, u"DdiTextureBlt(): %s to %s", ImgFmtGetName(sourceFormat),
                        ImgFmtGetName(format));
}

// All formats in which a back end may keep pictures of one format, the best one first.
struct Candidates {
    u32 format[GR_FORMATS + 2];
    u32 count = 0;
    void Add(u32 candidate) {
        // A repeated format keeps its earlier, better place, which also keeps the list within the
        // array.
        if (std::find(format, format + count, candidate) == format + count) format[count++] = candidate;
    }
};

// The source's own format comes first, as it needs no conversion. Direct conversions follow from
// small to large pixels, and then 32-bit and similar formats as a last resort.
Candidates ListCandidates(u32 source) {
    Candidates list;
    list.Add(source);
    // What the picture has and a candidate must have too. If colour and alpha are wanted, a format
    // with colour alone leaves the alpha bit over in the test below and is passed by.
    const u32 wanted = ImgFmtClassify(source) & (IMG_FMT_COLOR | IMG_FMT_ALPHA | IMG_FMT_BUMP | IMG_FMT_LUMINANCE);
    const u32 sourceBits = ImgFmtGetBitsPerPixel(source);
    for (u32 bits : {4, 8, 16, 24, 32})  // no format that loses channels or precision
        for (u32 format = 0; format < GR_FORMATS; ++format)
            if (ImgFmtGetBitsPerPixel(format) == bits && bits >= sourceBits && ImgBltIsDirect(format, source) &&
                !(wanted & ~ImgFmtClassify(format)) && !(ImgFmtClassify(format) & IMG_FMT_PALETTED))
                list.Add(format);
    list.Add(GR_FORMAT_ARGB8888);
    const bool hasAlpha = ImgFmtClassify(source) & IMG_FMT_ALPHA;
    // One more chance for a back end that lacks ARGB8888, in the reverse channel order and without
    // alpha if the source has none.
    list.Add(source == GR_FORMAT_VU88 ? GR_FORMAT_UV88 : hasAlpha ? GR_FORMAT_ABGR8888 : GR_FORMAT_BGR888);
    return list;
}

}  // namespace

// The short way without conversion: null tells the back end to use one of the Blt functions. The
// pointer holds until the pixels are dropped, thus no longer than to DdiTextureUploaded for a
// reloadable texture.
const u8* DdiTextureGetPixels(u32 texture, u32 face, u32 level, u32 format) {
    CGrTexture& data = *Get(texture);
    if (data.m_format != format || !data.GetBits()) return nullptr;
    return (data.m_kind == DDI_TEXTURE_CUBE ? data.GetCubeBits()[face] : data.GetBits())[level];
}

void DdiTextureUploaded(u32 texture) {
    Get(texture)->DropBits();
}

void DdiTextureBlt(u32 texture, void* dest, u32 format, u32 pitch, u32 level) {
    CGrTexture& data = *Get(texture);
    ASSERT(data.m_kind == DDI_TEXTURE_2D);
    u8** bits = data.GetBits();
    // Missing pixels still fill `dest`, with transparent black.
    Convert(data, bits ? bits[level] : nullptr, dest, format, pitch, level);
}

void DdiTextureCubeBlt(u32 texture, u32 face, void* dest, u32 format, u32 pitch, u32 level) {
    CGrTexture& data = *Get(texture);
    ASSERT(data.m_kind == DDI_TEXTURE_CUBE);
    u8*** bits = data.GetCubeBits();
    Convert(data, bits ? bits[face][level] : nullptr, dest, format, pitch, level);
}

void DdiTextureBltRect(u32 texture, void* const* destLevels, u32 format, const u32* pitches, const Coord2u&,
                       const Rect4i& rect, u32 levels) {
    CGrTexture& data = *Get(texture);
    ASSERT(data.m_kind == DDI_TEXTURE_2D);
    u8** bits = data.GetBits();
    // Unlike the Blt functions for whole levels, this leaves the destination as it was when there
    // are no pixels.
    if (!bits) return;
    const Coord2u destBlock = ImgFmtGetBlockDims(format), sourceBlock = ImgFmtGetBlockDims(data.m_format);
    // The coarser of the two block widths rules, for both axes: between blocks of 4 and single
    // pixels the mask is 3. This works for square blocks whose side is a power of two.
    const u32 mask = std::max(destBlock.x, sourceBlock.x) - 1;
    // `levels` must not exceed MAX_LEVEL_COUNT.
    u32 sourcePitches[MAX_LEVEL_COUNT];
    ImgBltCalcPitches(data.m_format, data.m_dims.x, levels, sourcePitches);
    Coord2u dims = data.m_dims;
    for (u32 level = 0; level < levels; ++level, dims = ImgHalveDims(dims)) {
        // The part of the level that the rectangle touches, in whole blocks.
        const auto begin = [&](i32 at) { return (static_cast<u32>(at) >> level) & ~mask; };
        // The end is rounded up twice, to a pixel of the level and then to a block. With mask 3, a
        // rectangle from 6 to 10 at level 1 begins at 3, thus 0, and ends at (10 + 1) >> 1 = 5,
        // thus 8. Small levels are cut at their side, which may be less than a block.
        const auto end = [&](i32 at, u32 side) {
            const u32 last = (static_cast<u32>(at) + (1u << level) - 1) >> level;
            return std::min((last + mask) & ~mask, side);
        };
        // On odd sizes the start can fall off the level: a side of 5 halves to 2, and a left edge
        // of 4 gives 2. It is moved to 1, so that one pixel is still copied.
        const u32 x0 = std::min(begin(rect.left), dims.x - 1), x1 = end(rect.right, dims.x);
        const u32 y0 = std::min(begin(rect.top), dims.y - 1), y1 = end(rect.bottom, dims.y);
        // Pitches are per row of blocks. For 4 by 4 blocks of 4 bits per pixel a unit is 8 bytes,
        // so x0 = 8 lies 16 bytes into the row.
        const auto at = [&](const void* start, u32 pitch, u32 pixelFormat, const Coord2u& block) {
            const u32 unitBytes = ImgFmtGetBitsPerPixel(pixelFormat) * block.x * block.y / 8;
            return static_cast<const u8*>(start) + std::size_t{y0 / block.y} * pitch + x0 / block.x * unitBytes;
        };
        u8* dest = const_cast<u8*>(at(destLevels[level], pitches[level], format, destBlock));
        const u8* source = at(bits[level], sourcePitches[level], data.m_format, sourceBlock);
        ImgBlt(&dest, nullptr, format, &pitches[level], &source, nullptr, data.m_format, &sourcePitches[level],
               {x1 - x0, y1 - y0}, 1, 0);
    }
}

// Until the picture is there this gives the placeholder's size and one level, which matches what
// Convert writes.
void DdiTextureGetInfo(u32 texture, Coord2u* dims, u32* levels, u32* flags) {
    const CGrTexture& data = *Get(texture);
    *dims = LevelDims(data, 0);
    *levels = data.IsReady() ? data.m_levels : 1;
    *flags = data.m_flags;
}

// A back end asks with 0, 1, 2 and so on and takes the first format that it can use. False ends
// the list, with GR_FORMATS and 0 bits as the answer.
bool DdiTextureGetFormat(u32 texture, u32 candidate, u32* format, u32* bitsPerPixel) {
    const CGrTexture& data = *Get(texture);
    Candidates list;
    if (!data.IsReady()) {
        list = ListCandidates(GR_FORMAT_ARGB8888);
    } else if (data.IsRenderTarget()) {
        list.Add(data.m_format);
        // A render target has no pixels to convert, so there is at most one substitute, and none
        // for INTZ.
        if (data.m_format != GR_FORMAT_INTZ) list.Add(GR_FORMAT_ABGR8888);
    } else {
        list = ListCandidates(data.m_format);
    }
    const bool exists = candidate < list.count;
    *format = exists ? list.format[candidate] : u32{GR_FORMATS};
    *bitsPerPixel = exists ? ImgFmtGetBitsPerPixel(*format) : 0;
    return exists;
}

u32 DdiTextureGetType(u32 texture) {
    return Get(texture)->m_kind;
}
