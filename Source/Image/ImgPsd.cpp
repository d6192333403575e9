/*
 * Reads and writes the merged image of a PSD file as 8-bit planes, which ChannelByte maps to the
 * bytes of interleaved pixels. ImgPsdProbe checks the header and picks a format; ImgPsdRead counts
 * on that check and must get the info found for the same data. Both reach the pixels through
 * FindCompression. Writing makes unpacked files with empty sections, and ImgRawWrite puts out bare
 * pixels with no header at all.
 */
#include "Image/ImgFileInternal.h"
#include "Image/ImgPal.h"

// Photoshop documents: of all that they hold only the merged image is read, which lies at the end, one colour
// plane after the other. Numbers are big-endian.

namespace {

constexpr u32 HEADER_BYTES = 26;
constexpr u32 PALETTE_BYTES = IMG_PAL_COLORS * 3;

enum EColorMode : u16 { MODE_GREY = 1, MODE_INDEXED = 2, MODE_RGB = 3 };
enum ECompression : u16 { PSD_COMP_RAW = 0, PSD_COMP_RLE = 1 };

// Places in the file.
enum EField : u32 { AT_VERSION = 4, AT_CHANNELS = 12, AT_HEIGHT = 14, AT_WIDTH = 18, AT_DEPTH = 22, AT_MODE = 24 };

u32 Get16(std::span<const u8> data, std::size_t offset) {
    return __builtin_bswap16(ImgFileGet<u16>(data, offset));
}

u32 Get32(std::span<const u8> data, std::size_t offset) {
    return __builtin_bswap32(ImgFileGet<u32>(data, offset));
}

void Put16(TArray<u8>& output, u32 offset, u32 value) {
    ImgFilePut<u16>(output, offset, __builtin_bswap16(static_cast<u16>(value)));
}

// The byte of a pixel that a channel fills: the file has red, green, blue, alpha.
u32 ChannelByte(u32 channel, u32 pixelBytes) {
    // In memory blue comes first and alpha last, so the file's red goes to byte 2 and its blue to
    // byte 0.
    constexpr u32 BYTES[] = {2, 1, 0, 3};
    return pixelBytes == 1 ? 0 : BYTES[channel];
}

// Behind the palette, the resources and the layers, each with its length. 0 when the file ends before.
std::size_t FindCompression(std::span<const u8> data) {
    // With three empty sections the result is 26 + 3 * 4 = 38, so no real place is 0. A length may
    // lead past the end of the file; the check before the next length, or the last one, catches
    // that.
    std::size_t at = HEADER_BYTES;
    for (u32 section = 0; section < 3; ++section) {
        if (at + 4 > data.size()) return 0;
        at += 4 + std::size_t{Get32(data, at)};
    }
    return at + 2 <= data.size() ? at : 0;
}

// PackBits: a run of one byte or different ones. A row must fill its width just when its bytes end.
bool DecodeRow(u8* out, u32 step, u32 width, std::span<const u8> coded) {
    constexpr u8 NOTHING = 128;  // some writers end their rows with it
    u32 x = 0;
    for (std::size_t at = 0; at < coded.size();) {
        const u8 code = coded[at++];
        if (code == NOTHING) continue;
        const bool isRun = code > NOTHING;
        // Codes up to 127 copy the next code + 1 bytes, so 2 copies three. Codes from 129 repeat
        // the next byte 257 - code times, so 254 gives it three times.
        const u32 count = isRun ? 257 - code : code + 1;
        const u32 stored = isRun ? 1 : count;
        // Tested before anything is written, which keeps x <= width and at <= coded.size(), so
        // neither subtraction can wrap.
        if (count > width - x || stored > coded.size() - at) return false;
        for (u32 i = 0; i < count; ++i, ++x) out[std::size_t{x} * step] = coded[at + (isRun ? 0 : i)];
        at += stored;
    }
    return x == width;
}

}  // namespace

std::optional<ImgFileInfo> ImgPsdProbe(std::span<const u8> data) {
    if (data.size() < HEADER_BYTES || std::memcmp(data.data(), "8BPS", 4)) return {};
    if (Get16(data, AT_VERSION) != 1 || Get16(data, AT_DEPTH) != 8) return {};
    const u32 channels = Get16(data, AT_CHANNELS);
    ImgFileInfo info;
    switch (Get16(data, AT_MODE)) {
        case MODE_GREY:
            // GR_FORMATS marks a number of channels that can't be used. Grey and RGB may have more
            // channels than needed, which stay unread; in RGB the fourth is taken as alpha.
            info.format = channels ? GR_FORMAT_L8 : GR_FORMATS;
            break;
        case MODE_INDEXED:
            info.format = channels == 1 ? GR_FORMAT_P8 : GR_FORMATS;
            break;
        case MODE_RGB:
            info.format = channels == 3 ? GR_FORMAT_RGB888 : channels > 3 ? GR_FORMAT_ARGB8888 : GR_FORMATS;
            break;
    }
    if (info.format == GR_FORMATS) return {};
    // ImgPsdRead takes the colours from a fixed place and in a fixed number, so the section must
    // have exactly this size.
    if (info.format == GR_FORMAT_P8 && Get32(data, HEADER_BYTES) != PALETTE_BYTES) return {};
    info.dims = {Get32(data, AT_WIDTH), Get32(data, AT_HEIGHT)};

    const std::size_t at = FindCompression(data);
    if (!at) return {};
    const std::size_t left = data.size() - at - 2;
    const u32 compression = Get16(data, at);
    // Two packed bytes can stand for 128 bytes of a plane, hence 64 for each; unpacked ones stand
    // for themselves.
    if (compression > PSD_COMP_RLE || !ImgFileIsPlausible(info, left, compression == PSD_COMP_RLE ? 64 : 1)) return {};
    // The bare planes, or the lengths of the rows of all planes.
    const u64 needed = compression == PSD_COMP_RLE
                           ? u64{channels} * info.dims.y * 2
                           : u64{info.dims.x} * info.dims.y * ImgFmtGetBitsPerPixel(info.format) / 8;
    // For packed files this proves only that the table of row lengths is there; ImgPsdRead checks
    // the rows themselves as it gets to them.
    return needed <= left ? std::optional(info) : std::nullopt;
}

bool ImgPsdRead(std::span<const u8> data, const ImgFileInfo& info, u8* const* levels, GrColor* palette) {
    if (palette) {
        // All reds come first, then all greens, then all blues, behind the section's length.
        const u8* reds = data.data() + HEADER_BYTES + 4;
        for (u32 i = 0; i < IMG_PAL_COLORS; ++i)
            palette[i] = GrColorMake(reds[i], reds[IMG_PAL_COLORS + i], reds[2 * IMG_PAL_COLORS + i]);
    }
    const std::size_t compression = FindCompression(data);
    std::span<const u8> planes = data.subspan(compression + 2);
    const bool isPacked = Get16(data, compression) == PSD_COMP_RLE;
    std::span<const u8> rowLengths = planes;
    // The table covers every channel of the file, read or not: with 5 channels and 100 rows the
    // packed rows start 1000 bytes further on.
    if (isPacked) planes = planes.subspan(std::size_t{Get16(data, AT_CHANNELS)} * info.dims.y * 2);

    const u32 pixelBytes = ImgFmtGetBitsPerPixel(info.format) / 8;  // as many channels are read
    for (u32 channel = 0; channel < pixelBytes; ++channel) {
        u8* out = levels[0] + ChannelByte(channel, pixelBytes);
        for (u32 y = 0; y < info.dims.y; ++y, out += std::size_t{info.dims.x} * pixelBytes) {
            std::size_t bytes = info.dims.x;
            if (isPacked) {
                // Lengths and rows are both stored channel by channel, so the two spans move on in
                // step.
                bytes = Get16(rowLengths, 0);
                rowLengths = rowLengths.subspan(2);
                // A bad row ends the reading, with the rows before it already written to the
                // level.
                if (bytes > planes.size() || !DecodeRow(out, pixelBytes, info.dims.x, planes.first(bytes)))
                    return false;
            } else {
                for (u32 x = 0; x < info.dims.x; ++x)
                    out[std::size_t{x} * pixelBytes] = planes[x];
            }
            planes = planes.subspan(bytes);
        }
    }
    return true;
}

bool ImgPsdWrite(TArray<u8>& output, const u8* const* levels, const GrColor* palette, const ImgFileInfo& info) {
    if (info.levels != 1) return false;
    u16 mode = MODE_RGB;
    switch (info.format) {
        case GR_FORMAT_ARGB8888:
        case GR_FORMAT_RGB888:
            break;
        case GR_FORMAT_L8:
            mode = MODE_GREY;
            break;
        case GR_FORMAT_P8:
            mode = MODE_INDEXED;
            break;
        default:
            return false;
    }
    const u32 pixelBytes = ImgFmtGetBitsPerPixel(info.format) / 8;
    const u32 paletteBytes = mode == MODE_INDEXED ? PALETTE_BYTES : 0;
    const u32 headerBytes = HEADER_BYTES + 4 + paletteBytes + 4 + 4 + 2;  // no resources, no layers, not packed
    const u64 pixels = u64{info.dims.x} * info.dims.y;
    ASSERT(headerBytes + pixels * pixelBytes < MAX_ALLOC);
    output.SetCount(static_cast<u32>(headerBytes + pixels * pixelBytes));
    // The zeroes also stand for the lengths of the empty sections and for PSD_COMP_RAW, so neither
    // is written on its own.
    std::memset(output.Data(), 0, headerBytes);
    std::memcpy(output.Data(), "8BPS", 4);
    Put16(output, AT_VERSION, 1);
    Put16(output, AT_CHANNELS, pixelBytes);
    ImgFilePut<u32>(output, AT_HEIGHT, __builtin_bswap32(info.dims.y));
    ImgFilePut<u32>(output, AT_WIDTH, __builtin_bswap32(info.dims.x));
    Put16(output, AT_DEPTH, 8);
    Put16(output, AT_MODE, mode);
    if (mode == MODE_INDEXED) {
        ASSERT(palette);
        ImgFilePut<u32>(output, HEADER_BYTES, __builtin_bswap32(PALETTE_BYTES));
        u8* reds = output.Data() + HEADER_BYTES + 4;
        for (u32 i = 0; i < IMG_PAL_COLORS; ++i) {
            reds[i] = static_cast<u8>(palette[i] >> 16);
            reds[IMG_PAL_COLORS + i] = static_cast<u8>(palette[i] >> 8);
            reds[2 * IMG_PAL_COLORS + i] = static_cast<u8>(palette[i]);
        }
    }
    u8* out = output.Data() + headerBytes;
    for (u32 channel = 0; channel < pixelBytes; ++channel) {
        // Each plane takes the same byte of every pixel: for ARGB 8888 the reds are bytes 2, 6, 10
        // and so on.
        const u8* source = levels[0] + ChannelByte(channel, pixelBytes);
        for (u64 i = 0; i < pixels; ++i)
            *out++ = source[i * pixelBytes];
    }
    return true;
}

bool ImgRawWrite(TArray<u8>& output, const u8* const* levels, const GrColor*, const ImgFileInfo& info) {
    // Without a header there's no place for a palette, so paletted pixels are refused.
    if (info.levels != 1 || ImgFmtClassify(info.format) & IMG_FMT_PALETTED) return false;
    const u64 bytes = u64{info.dims.x} * info.dims.y * ImgFmtGetBitsPerPixel(info.format) / 8;
    ASSERT(bytes < MAX_ALLOC);
    output.Assign(levels[0], static_cast<u32>(bytes));
    return true;
}
