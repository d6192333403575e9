/*
 * Reads and writes Windows bitmaps of one level, plain or, for paletted pixels, run-length packed.
 * ImgBmpProbe checks the header against the size of the data and derives the format and
 * dimensions; ImgBmpRead repeats none of those checks, so it must get the same data and the info
 * that the probe returned. Both ways of writing share one function, which falls back to plain rows
 * when packing saves nothing. In memory the rows run from the top down without padding, so each
 * path turns them over.
 */
#include <algorithm>

#include "Image/ImgFileInternal.h"
#include "Image/ImgPal.h"

// Windows bitmaps. Their rows run from the bottom up and are padded to 4 bytes.

namespace {

constexpr u32 INFO_BYTES = 40;
constexpr u32 FILE_BYTES = 14;
constexpr u32 MASK_BYTES = 12;
constexpr u32 PALETTE_BYTES = IMG_PAL_COLORS * 4;
constexpr u8 RLE_UNSET = 255;  // pixels that packed data leaves out

enum ECompression : u32 { BI_RGB = 0, BI_RLE8 = 1, BI_BITFIELDS = 3 };

// Places in the file.
enum EField : u32 {
    AT_FILE_SIZE = 2,
    AT_RESERVED = 6,
    AT_OFFSET = 10,
    AT_INFO_SIZE = 14,
    AT_WIDTH = 18,
    AT_HEIGHT = 22,
    AT_PLANES = 26,
    AT_BITS = 28,
    AT_COMPRESSION = 30,
    AT_IMAGE_SIZE = 34,
    AT_COLORS_USED = 46,
    AT_COLORS_IMPORTANT = 50,
    AT_MASKS = 54,
    AT_ALPHA_MASK = 66,
};

// Computed in 64 bits, since a width from a file may be anything. At 24 bits, 5 pixels take 15
// bytes and are padded to 16.
u64 RowBytes(u32 width, u32 bits) {
    return (u64{width} * bits / 8 + 3) & ~u64{3};
}

struct Header {
    explicit Header(std::span<const u8> data)
        : infoSize(ImgFileGet<u32>(data, AT_INFO_SIZE)),
          offset(ImgFileGet<u32>(data, AT_OFFSET)),
          bits(ImgFileGet<u16>(data, AT_BITS)) {
        if (infoSize < INFO_BYTES) return;
        compression = ImgFileGet<u32>(data, AT_COMPRESSION);
        imageSize = ImgFileGet<u32>(data, AT_IMAGE_SIZE);
        colorsUsed = ImgFileGet<u32>(data, AT_COLORS_USED);
    }
    // Where the palette begins: behind the masks, when they aren't part of the header.
    u64 PaletteOffset() const {
        // With a 40-byte header this gives 54, or 66 when three masks follow it.
        return u64{FILE_BYTES} + infoSize + (infoSize == INFO_BYTES && compression == BI_BITFIELDS ? MASK_BYTES : 0);
    }

    u32 infoSize, offset, bits;
    u32 compression = BI_RGB, imageSize = 0, colorsUsed = 0;
};

u32 FindFormat(std::span<const u8> data, const Header& header) {
    const bool hasMasks = header.compression == BI_BITFIELDS && data.size() >= AT_MASKS + MASK_BYTES;
    if (!hasMasks) {
        switch (header.bits) {
            case 8:
                return GR_FORMAT_P8;
            case 16:
                return GR_FORMAT_RGB555;
            // Covers 24 and 32 bits; of a 32-bit pixel ImgBmpRead then copies the first 3 bytes
            // and drops the fourth.
            default:
                return GR_FORMAT_RGB888;
        }
    }
    ImgChannelMasks masks;
    masks.red = ImgFileGet<u32>(data, AT_MASKS);
    masks.green = ImgFileGet<u32>(data, AT_MASKS + 4);
    masks.blue = ImgFileGet<u32>(data, AT_MASKS + 8);
    // A header of 56 bytes ends at 70, just behind the alpha mask at 66.
    if (header.infoSize >= 56) masks.alpha = ImgFileGet<u32>(data, AT_ALPHA_MASK);
    if (header.bits == 8 && header.colorsUsed && masks == ImgChannelMasks{}) return GR_FORMAT_P8;
    const u32 format = ImgFileFindFormat(masks, false, header.bits);
    // The format may be narrower than a stored pixel but not wider, because ImgBmpRead copies a
    // whole destination pixel from each stored one.
    return format != GR_FORMATS && ImgFmtGetBitsPerPixel(format) <= header.bits ? format : GR_FORMATS;
}

// Codes of two bytes: a run, or a zero and what to do. Data that has ended reads as zeros, each pair of which
// ends a row, so that this always comes to an end.
void DecodeRle(u8* out, std::span<const u8> data, const Coord2u& dims) {
    std::size_t at = 0;
    const auto next = [&] { return at < data.size() ? data[at++] : u8{0}; };
    const u64 end = u64{dims.x} * dims.y;
    u64 position = 0;        // counts pixels from the bottom row up
    bool isRowFull = false;  // the row before is complete, but its end hasn't been read
    // Turns the position over on the way out: at 4 by 3 pixels, position 9 is column 1 of the
    // third row from the bottom and goes to out[1]. Stops at the end of the picture, however large
    // the count.
    const auto put = [&](u64 count, auto value) {
        for (; count && position < end; --count, ++position) {
            const u64 row = dims.y - 1 - position / dims.x;
            out[row * dims.x + position % dims.x] = value();
        }
    };
    // A run that's too long is cut at the row's end, and further pixels are dropped until a code
    // moves on. With a width of 4, a run of 6 writes 4 pixels and sets `isRowFull`.
    const auto putRow = [&](u32 count, auto value) {  // stays in its row
        if (isRowFull) return;
        const u32 room = dims.x - static_cast<u32>(position % dims.x);
        put(std::min(count, room), value);
        isRowFull = count >= room;
    };

    while (position < end) {
        const u8 count = next(), code = next();
        if (count) {
            putRow(count, [&] { return code; });
        } else if (code == 0) {
            // After a full row the position already stands at the next one, so the code only
            // clears the flag; filling here would add an empty row.
            if (!isRowFull) put(dims.x - position % dims.x, [] { return RLE_UNSET; });
            isRowFull = false;
        } else if (code == 1) {
            put(end, [] { return RLE_UNSET; });
        } else if (code == 2) {
            // With a width of 10, a move of 3 right and 2 up passes 23 pixels. These become index
            // 0, unlike the rest of a row that ends early.
            const u32 right = next(), up = next();
            put(right + u64{up} * dims.x, [] { return u8{0}; });
            if (right || up) isRowFull = false;
        } else {
            // Worked out before reading, since putRow may take fewer bytes than the code
            // announces. 5 literals occupy 6 bytes, as they're padded to an even count.
            const std::size_t last = at + code + (code & 1);
            putRow(code, next);
            at = std::min(last, data.size());
        }
    }
}

// Rows from the bottom up; no run crosses the end of a row.
void EncodeRle(TArray<u8>& output, const u8* pixels, const Coord2u& dims) {
    // Values of 0 to 2 after a zero byte are commands, so a block of literals needs at least 3;
    // 254 is even and thus needs no padding.
    constexpr u32 MAX_RUN = 255, MAX_LITERALS = 254, MIN_RUN = 4, MIN_LITERALS = 3;
    for (u32 y = dims.y; y--;) {
        const u8* row = pixels + std::size_t{y} * dims.x;
        u32 literals = 0;  // before x, not yet written
        const auto flush = [&](u32 x) {
            const u8* first = row + x - literals;
            if (literals < MIN_LITERALS) {
                for (u32 i = 0; i < literals; ++i) {
                    output.Add(1);
                    output.Add(first[i]);
                }
            } else {
                output.Add(0);
                output.Add(static_cast<u8>(literals));
                output.Append(first, literals);
                if (literals & 1) output.Add(0);
            }
            literals = 0;
        };
        for (u32 x = 0; x < dims.x;) {
            u32 run = 1;
            // Stays within the row and within what a byte can hold. A row of 7 7 7 7 9, if it's
            // the top one, becomes 4 7 1 9 0 1.
            while (run < MAX_RUN && x + run < dims.x && row[x + run] == row[x])
                ++run;
            if (run >= MIN_RUN) {
                flush(x);
                output.Add(static_cast<u8>(run));
                output.Add(row[x]);
                x += run;
            } else {
                ++x;
                if (++literals == MAX_LITERALS) flush(x);
            }
        }
        flush(dims.x);
        output.Add(0);
        // The top row comes last and ends the data instead of the row.
        output.Add(y ? 0 : 1);
    }
}

bool Write(TArray<u8>& output, const u8* pixels, const GrColor* palette, const ImgFileInfo& info, bool rle) {
    if (info.levels != 1) return false;
    bool hasMasks = false;
    switch (info.format) {
        case GR_FORMAT_XRGB8888:
        case GR_FORMAT_RGB565:
            hasMasks = true;
            break;
        case GR_FORMAT_RGB888:
        case GR_FORMAT_BGR888:
        case GR_FORMAT_RGB555:
            break;
        case GR_FORMAT_P8:
            ASSERT(palette);
            break;
        default:
            return false;
    }
    const bool isPaletted = info.format == GR_FORMAT_P8;
    const u32 bits = ImgFmtGetBitsPerPixel(info.format);
    const u32 headerBytes = FILE_BYTES + INFO_BYTES + (hasMasks ? MASK_BYTES : 0) + (isPaletted ? PALETTE_BYTES : 0);
    const u64 rowBytes = RowBytes(info.dims.x, bits);
    // Plain rows begin at a multiple of 4, so 54 becomes 56; packed data follows the header
    // directly.
    const u32 alignedHeaderBytes = (headerBytes + 3) & ~3u;
    const u64 plainBytes = alignedHeaderBytes + rowBytes * info.dims.y;
    ASSERT(plainBytes < MAX_ALLOC);
    output.Reserve(static_cast<u32>(plainBytes), headerBytes);
    // Fields that aren't set below stay 0, among them the reserved one, which the probe requires
    // to be 0.
    std::memset(output.Data(), 0, headerBytes);

    output[0] = 'B';
    output[1] = 'M';
    ImgFilePut<u32>(output, AT_INFO_SIZE, INFO_BYTES);
    ImgFilePut<u32>(output, AT_WIDTH, info.dims.x);
    ImgFilePut<u32>(output, AT_HEIGHT, info.dims.y);
    ImgFilePut<u16>(output, AT_PLANES, 1);
    ImgFilePut<u16>(output, AT_BITS, static_cast<u16>(bits));
    if (hasMasks) {
        const ImgChannelMasks masks = ImgFmtGetMasks(info.format);
        ImgFilePut<u32>(output, AT_MASKS, masks.red);
        ImgFilePut<u32>(output, AT_MASKS + 4, masks.green);
        ImgFilePut<u32>(output, AT_MASKS + 8, masks.blue);
    }
    if (isPaletted) {
        ImgFilePut<u32>(output, AT_COLORS_USED, IMG_PAL_COLORS);
        ImgFilePut<u32>(output, AT_COLORS_IMPORTANT, IMG_PAL_COLORS);
        for (u32 i = 0; i < IMG_PAL_COLORS; ++i)
            ImgFilePut<u32>(output, FILE_BYTES + INFO_BYTES + i * 4, palette[i] & 0xFFFFFF);
    }

    u32 offset = headerBytes;
    u32 compression = hasMasks ? BI_BITFIELDS : BI_RGB;
    if (isPaletted && rle) {
        EncodeRle(output, pixels, info.dims);
        // Packed data is kept only if the file gets smaller than a plain one; otherwise the plain
        // branch overwrites it.
        if (output.Count() < plainBytes) compression = BI_RLE8;
    }
    if (compression != BI_RLE8) {
        offset = alignedHeaderBytes;
        output.SetCount(static_cast<u32>(plainBytes));
        // Clears the gap before the rows, their padding and the leftovers of packing that didn't
        // pay.
        std::memset(output.Data() + headerBytes, 0, plainBytes - headerBytes);
        const std::size_t pixelRowBytes = std::size_t{info.dims.x} * bits / 8;
        for (u32 y = 0; y < info.dims.y; ++y) {
            u8* row = output.Data() + offset + y * rowBytes;
            std::memcpy(row, pixels + (info.dims.y - 1 - y) * pixelRowBytes, pixelRowBytes);
            if (info.format == GR_FORMAT_BGR888) {  // the file has room for one order only
                for (u32 x = 0; x < info.dims.x; ++x)
                    std::swap(row[3 * x], row[3 * x + 2]);
            }
        }
    }
    ImgFilePut<u32>(output, AT_FILE_SIZE, output.Count());
    ImgFilePut<u32>(output, AT_OFFSET, offset);
    ImgFilePut<u32>(output, AT_IMAGE_SIZE, output.Count() - offset);
    ImgFilePut<u32>(output, AT_COMPRESSION, compression);
    return true;
}

}  // namespace

std::optional<ImgFileInfo> ImgBmpProbe(std::span<const u8> data) {
    // 30 bytes reach to the end of the bit depth, the last field that Header reads
    // unconditionally.
    if (data.size() < 30 || data[0] != 'B' || data[1] != 'M') return {};
    const Header header(data);
    if (header.infoSize < 16 || header.infoSize > data.size()) return {};
    if (ImgFileGet<u32>(data, AT_FILE_SIZE) != data.size()) return {};
    if (ImgFileGet<u32>(data, AT_RESERVED)) return {};
    if (header.offset < u64{header.infoSize} + FILE_BYTES || header.offset > data.size()) return {};
    if (ImgFileGet<u16>(data, AT_PLANES) != 1) return {};
    if (header.bits != 8 && header.bits != 16 && header.bits != 24 && header.bits != 32) return {};
    const bool isPacked = header.compression == BI_RLE8;
    if (isPacked ? header.bits != 8 : header.compression != BI_RGB && header.compression != BI_BITFIELDS) return {};

    const u32 format = FindFormat(data, header);
    if (format == GR_FORMATS) return {};
    if (format == GR_FORMAT_P8) {
        if (header.infoSize < INFO_BYTES) return {};
        // The palette must end before the pixels: 256 colours behind a 40-byte header need an
        // offset of at least 1078. ImgBmpRead relies on this when it subtracts the two.
        if (header.PaletteOffset() + u64{header.colorsUsed} * 4 > header.offset) return {};
    }

    // Rows that run downwards have a negative height, which is beyond any size that is let through.
    const ImgFileInfo info = {format, {ImgFileGet<u32>(data, AT_WIDTH), ImgFileGet<u32>(data, AT_HEIGHT)}, 1};
    const u64 left = data.size() - header.offset;
    if (header.imageSize > left) return {};
    if (!ImgFileIsPlausible(info, left, isPacked ? 128 : 1)) return {};
    if (!isPacked) {
        const u64 needed = RowBytes(info.dims.x, header.bits) * info.dims.y;
        // An image size of 0 counts as not stated; any other must cover all rows, as `left` must.
        if (needed > left || (header.imageSize && header.imageSize < needed)) return {};
    }
    return info;
}

bool ImgBmpRead(std::span<const u8> data, const ImgFileInfo& info, u8* const* levels, GrColor* palette) {
    const Header header(data);
    if (palette) {
        // The count comes from the space before the pixels rather than from colorsUsed, which may
        // be 0. With the palette at 54, an offset of 118 leaves room for 16 colours; the rest
        // become opaque black.
        const u64 count = (header.offset - header.PaletteOffset()) / 4;
        for (u32 i = 0; i < IMG_PAL_COLORS; ++i)
            palette[i] = 0xFF000000 | (i < count ? ImgFileGet<u32>(data, header.PaletteOffset() + i * 4) : 0);
    }
    const std::span<const u8> pixels = data.subspan(header.offset);
    if (header.compression == BI_RLE8) {
        DecodeRle(levels[0], pixels, info.dims);
        return true;
    }
    const u64 rowBytes = RowBytes(info.dims.x, header.bits);
    const u32 sourceSize = header.bits / 8, destSize = ImgFmtGetBitsPerPixel(info.format) / 8;
    u8* out = levels[0];
    // The last row in the file is the top one and is read first, so `out` can run forwards.
    for (u32 y = info.dims.y; y--; out += std::size_t{info.dims.x} * destSize) {
        const u8* row = pixels.data() + y * rowBytes;
        if (sourceSize == destSize) {
            std::memcpy(out, row, std::size_t{info.dims.x} * destSize);
        } else {
            for (u32 x = 0; x < info.dims.x; ++x)
                std::memcpy(out + x * destSize, row + x * sourceSize, destSize);
        }
    }
    return true;
}

bool ImgBmpWrite(TArray<u8>& output, const u8* const* levels, const GrColor* palette, const ImgFileInfo& info) {
    return Write(output, levels[0], palette, info, false);
}

// The file may still be plain: formats without a palette are never packed, nor is data that
// doesn't shrink.
bool ImgBmpRleWrite(TArray<u8>& output, const u8* const* levels, const GrColor* palette, const ImgFileInfo& info) {
    return Write(output, levels[0], palette, info, true);
}
