/*
 * Reads and writes DDS images, with cube maps for reading only. Reading takes two steps: a header
 * function checks the file through Probe and answers an ImgFileInfo, then the matching levels
 * function copies the pixels by it. That order matters, as the copying checks no bounds and relies
 * on Probe having counted only levels that the data holds. Writing puts the header and the levels
 * into one array.
 */
#include <algorithm>

#include "Image/ImgFileInternal.h"

// DirectDraw surfaces: a header that describes the pixels by a code or by masks, then the levels.

namespace {

constexpr u32 HEADER_BYTES = 128;  // with the magic
constexpr u32 HEADER_SIZE = 124;

enum EHeaderFlag : u32 {
    DDSD_CAPS = 0x1,
    DDSD_HEIGHT = 0x2,
    DDSD_WIDTH = 0x4,
    DDSD_PITCH = 0x8,
    DDSD_PIXELFORMAT = 0x1000,
    DDSD_MIPMAPCOUNT = 0x20000,
    DDSD_LINEARSIZE = 0x80000,
};
enum EPixelFlag : u32 {
    DDPF_ALPHAPIXELS = 0x1,
    DDPF_ALPHA = 0x2,
    DDPF_FOURCC = 0x4,
    DDPF_RGB = 0x40,
    DDPF_LUMINANCE = 0x20000,
    DDPF_BUMPDUDV = 0x80000,
};
constexpr u32 DDSCAPS_TEXTURE = 0x1000;
constexpr u32 DDSCAPS_COMPLEX_MIPMAP = 0x400008;
constexpr u32 DDSCAPS2_CUBEMAP = 0x200;
constexpr u32 DDSCAPS2_ALL_FACES = 0xFC00;

// Places in the file.
enum EField : u32 {
    AT_SIZE = 4,
    AT_FLAGS = 8,
    AT_HEIGHT = 12,
    AT_WIDTH = 16,
    AT_PITCH = 20,
    AT_LEVELS = 28,
    AT_PIXEL_SIZE = 76,
    AT_PIXEL_FLAGS = 80,
    AT_FOURCC = 84,
    AT_BITS = 88,
    AT_RED = 92,
    AT_GREEN = 96,
    AT_BLUE = 100,
    AT_ALPHA = 104,
    AT_CAPS = 108,
    AT_CAPS2 = 112,
};

constexpr u32 FourCc(const char (&text)[5]) {
    // The first letter lands in the lowest byte, so a little-endian file shows the text in reading
    // order: "DDS " becomes 0x20534444.
    return static_cast<u32>(text[0] | text[1] << 8 | text[2] << 16 | text[3] << 24);
}
constexpr u32 MAGIC = FourCc("DDS ");
constexpr struct {
    u32 code, format;
} CODES[] = {
    {FourCc("DXT1"), GR_FORMAT_DXT1}, {FourCc("DXT2"), GR_FORMAT_DXT2}, {FourCc("DXT3"), GR_FORMAT_DXT3},
    {FourCc("DXT4"), GR_FORMAT_DXT4}, {FourCc("DXT5"), GR_FORMAT_DXT5}, {FourCc("DXTA"), GR_FORMAT_DXTA},
    {FourCc("DXTL"), GR_FORMAT_DXTL}, {FourCc("DXTN"), GR_FORMAT_DXTN},
};

// A code settles the format alone, then the bump flag does, and the masks decide the rest.
// GR_FORMATS stands for no match, which Probe refuses.
u32 FindFormat(std::span<const u8> data) {
    const auto field = [&](u32 offset) { return ImgFileGet<u32>(data, offset); };
    const u32 flags = field(AT_PIXEL_FLAGS);
    if (flags & DDPF_FOURCC) {
        for (const auto& code : CODES) {
            if (code.code == field(AT_FOURCC)) return code.format;
        }
        return GR_FORMATS;
    }
    if (flags & DDPF_BUMPDUDV) {
        const bool isVu88 = field(AT_BITS) == 16 && field(AT_RED) == 0xFF && field(AT_GREEN) == 0xFF00;
        return isVu88 ? GR_FORMAT_VU88 : GR_FORMATS;
    }
    ImgChannelMasks masks;
    // Fields that the flags rule out aren't read, so leftovers there can't spoil the match: an
    // alpha-only file gives no colour masks, and a luminance file gives its one mask as red.
    if (!(flags & DDPF_ALPHA)) {
        masks.red = field(AT_RED);
        if (!(flags & DDPF_LUMINANCE)) {
            masks.green = field(AT_GREEN);
            masks.blue = field(AT_BLUE);
        }
    }
    if (flags & (DDPF_ALPHAPIXELS | DDPF_ALPHA)) masks.alpha = field(AT_ALPHA);
    return ImgFileFindFormat(masks, flags & DDPF_LUMINANCE, field(AT_BITS));
}

std::size_t LevelsOffset(std::span<const u8> data) {
    // The size counts from its own field, behind the 4 bytes of the magic: 124 puts the levels at
    // 128, and 120 puts them at 124.
    return AT_SIZE + std::size_t{ImgFileGet<u32>(data, AT_SIZE)};
}

// Files may hold fewer levels than they say: as many count as the data has for each of the faces.
std::optional<ImgFileInfo> Probe(std::span<const u8> data, u32 faces) {
    const auto field = [&](u32 offset) { return ImgFileGet<u32>(data, offset); };
    // The length has to be checked first: the fields read here and in FindFormat lie within these
    // 128 bytes.
    if (data.size() < HEADER_BYTES || field(0) != MAGIC) return {};
    if (field(AT_SIZE) < HEADER_SIZE && field(AT_SIZE) != 120) return {};
    constexpr u32 NEEDED = DDSD_HEIGHT | DDSD_WIDTH | DDSD_PIXELFORMAT;
    const u32 flags = field(AT_FLAGS);
    if ((flags & NEEDED) != NEEDED) return {};
    if (field(AT_PIXEL_SIZE) != 32) return {};
    // Flag and code must agree: both present or both absent.
    if (!(field(AT_PIXEL_FLAGS) & DDPF_FOURCC) != !field(AT_FOURCC)) return {};
    const u32 caps2 = field(AT_CAPS2);
    if (caps2 & DDSCAPS2_CUBEMAP && (caps2 & DDSCAPS2_ALL_FACES) != DDSCAPS2_ALL_FACES) return {};
    if (faces == 6 && !(caps2 & DDSCAPS2_CUBEMAP)) return {};

    ImgFileInfo info;
    info.format = FindFormat(data);
    info.dims = {field(AT_WIDTH), field(AT_HEIGHT)};
    if (info.format == GR_FORMATS || !info.dims.x || !info.dims.y) return {};
    const u32 levels = flags & DDSD_MIPMAPCOUNT ? std::min(field(AT_LEVELS), ImgCalcLevels(info.dims)) : 1;
    const std::size_t offset = LevelsOffset(data);
    // A header that reaches the end of the data leaves 0 bytes, where the subtraction could wrap
    // around. For one face of 16 x 16 pixels in DXT1 with 165 bytes behind the header, the levels
    // of 128 and 32 bytes fit; the 5 left are too few for the next, of 8, so two levels count.
    u64 left = offset < data.size() ? (data.size() - offset) / faces : 0;
    for (info.levels = 0; info.levels < levels; ++info.levels) {
        const u64 bytes = ImgCalcLevelSize(info.format, info.dims, info.levels);
        if (bytes > left) break;
        left -= bytes;
    }
    if (!info.levels || !ImgFileIsPlausible(info, data.size(), 1)) return {};
    return info;
}

// Levels lie back to back without padding. The answer is the end of the last one, where the next
// face of a cube map starts.
const u8* CopyLevels(const u8* source, const ImgFileInfo& info, u8* const* levels) {
    for (u32 level = 0; level < info.levels; ++level) {
        const std::size_t bytes = ImgCalcLevelSize(info.format, info.dims, level);
        std::memcpy(levels[level], source, bytes);
        source += bytes;
    }
    return source;
}

}  // namespace

std::optional<ImgFileInfo> ImgDdsReadHeader(std::span<const u8> data) {
    return Probe(data, 1);
}

std::optional<ImgFileInfo> ImgDdsReadCubeHeader(std::span<const u8> data) {
    return Probe(data, 6);
}

bool ImgDdsReadLevels(std::span<const u8> data, const ImgFileInfo& info, u8* const* levels, GrColor* palette) {
    ASSERT(!palette);
    CopyLevels(data.data() + LevelsOffset(data), info, levels);
    return true;
}

// Each face has all its levels before the next face begins, so the source runs on from call to
// call. The info must come from ImgDdsReadCubeHeader: the flat one counts levels for a single
// face, and six such faces could run past the end.
bool ImgDdsReadCubeLevels(std::span<const u8> data, const ImgFileInfo& info, u8* const* const* faces) {
    const u8* source = data.data() + LevelsOffset(data);
    for (u32 face = 0; face < 6; ++face)
        source = CopyLevels(source, info, faces[face]);
    return true;
}

bool ImgDdsWrite(TArray<u8>& output, const u8* const* levels, const GrColor*, const ImgFileInfo& info) {
    const u32 type = ImgFmtClassify(info.format);
    if (type & IMG_FMT_PALETTED) return false;
    // 64 bits keep the true sum for the assertion, before it is narrowed for SetCount.
    u64 bytes = HEADER_BYTES;
    for (u32 level = 0; level < info.levels; ++level)
        bytes += ImgCalcLevelSize(info.format, info.dims, level);
    ASSERT(bytes < MAX_ALLOC);
    output.SetCount(static_cast<u32>(bytes));
    // Fields not put below must read as 0: Probe, for one, refuses a code without its flag. The
    // levels fill the rest of the array, so clearing the header is enough.
    std::memset(output.Data(), 0, HEADER_BYTES);

    const auto put = [&](u32 offset, u32 value) { ImgFilePut(output, offset, value); };
    u32 flags = DDSD_CAPS | DDSD_HEIGHT | DDSD_WIDTH | DDSD_PIXELFORMAT;
    u32 caps = DDSCAPS_TEXTURE;
    // A lone level needs neither flag nor count, as Probe takes 1 when the flag is missing.
    if (info.levels > 1) {
        flags |= DDSD_MIPMAPCOUNT;
        caps |= DDSCAPS_COMPLEX_MIPMAP;
        put(AT_LEVELS, info.levels);
    }
    if (type & IMG_FMT_COMPRESSED) {
        const auto* code = std::find_if(std::begin(CODES), std::end(CODES),
                                        [&](const auto& entry) { return entry.format == info.format; });
        if (code == std::end(CODES)) ASSERT_SWITCH(format);
        flags |= DDSD_LINEARSIZE;
        put(AT_PITCH, static_cast<u32>(ImgCalcLevelSize(info.format, info.dims, 0)));
        put(AT_PIXEL_FLAGS, DDPF_FOURCC);
        put(AT_FOURCC, code->code);
    } else {
        u32 pixelFlags = 0;
        if (type & IMG_FMT_BUMP) {
            pixelFlags = DDPF_BUMPDUDV;
        } else if (type & IMG_FMT_ALPHA && !(type & (IMG_FMT_COLOR | IMG_FMT_LUMINANCE))) {
            pixelFlags = DDPF_ALPHA;
        } else {
            if (type & IMG_FMT_COLOR) pixelFlags |= DDPF_RGB;
            if (type & IMG_FMT_LUMINANCE) pixelFlags |= DDPF_LUMINANCE;
            if (type & IMG_FMT_ALPHA) pixelFlags |= DDPF_ALPHAPIXELS;
        }
        const u32 bits = ImgFmtGetBitsPerPixel(info.format);
        const ImgChannelMasks masks = ImgFileGetMasks(info.format);
        flags |= DDSD_PITCH;
        put(AT_PITCH, info.dims.x * bits / 8);
        put(AT_PIXEL_FLAGS, pixelFlags);
        put(AT_BITS, bits);
        put(AT_RED, masks.red);
        put(AT_GREEN, masks.green);
        put(AT_BLUE, masks.blue);
        put(AT_ALPHA, masks.alpha);
    }
    put(0, MAGIC);
    put(AT_SIZE, HEADER_SIZE);
    put(AT_FLAGS, flags);
    put(AT_HEIGHT, info.dims.y);
    put(AT_WIDTH, info.dims.x);
    put(AT_PIXEL_SIZE, 32);
    put(AT_CAPS, caps);

    u8* out = output.Data() + HEADER_BYTES;
    for (u32 level = 0; level < info.levels; ++level) {
        const std::size_t levelBytes = ImgCalcLevelSize(info.format, info.dims, level);
        std::memcpy(out, levels[level], levelBytes);
        out += levelBytes;
    }
    return true;
}
