/*
 * Recognises, reads and writes TGA images of one level. ImgTgaProbe checks the sizes, the colour
 * map and the footer's offsets against the length of the data. ImgTgaRead parses the same header
 * but doesn't repeat those checks, so it needs data that the probe accepted, along with the
 * probe's info. ImgTgaWrite chooses header values that FindFormat turns back into the same pixel
 * format; it tries packets first and falls back to plain rows if they save nothing.
 */
#include <algorithm>
#include <vector>

#include "Base/Str.h"
#include "Image/ImgFileInternal.h"
#include "Image/ImgPal.h"

// Truevision TGA files. They have no mark at their beginning, so that nearly every header can be one: this is the
// last kind to be tried.

namespace {

constexpr u32 HEADER_BYTES = 18;
constexpr u32 FOOTER_BYTES = 26;
constexpr char SIGNATURE[] = "TRUEVISION-XFILE.";  // with its terminator
constexpr u32 MAX_PACKET = 128;                    // pixels

enum EImageType : u8 { TYPE_PALETTED = 1, TYPE_COLOR = 2, TYPE_GREY = 3, TYPE_PACKED = 8 };
enum EDescriptor : u8 { ALPHA_BITS = 0x0F, RIGHT_TO_LEFT = 0x10, TOP_TO_BOTTOM = 0x20 };

// Places in the file.
enum EField : u32 {
    AT_ID_BYTES = 0,
    AT_HAS_MAP = 1,
    AT_TYPE = 2,
    AT_MAP_FIRST = 3,
    AT_MAP_COUNT = 5,
    AT_MAP_BITS = 7,
    AT_WIDTH = 12,
    AT_HEIGHT = 14,
    AT_BITS = 16,
    AT_DESCRIPTOR = 17,
};

// Without the map flag the map fields stay 0 whatever the file holds there, so that the map's size
// comes out as 0 bytes and later sums need no special case. The data must hold HEADER_BYTES.
struct Header {
    explicit Header(std::span<const u8> data)
        : hasMap(data[AT_HAS_MAP] & 1),
          isPacked(data[AT_TYPE] & TYPE_PACKED),
          type(data[AT_TYPE] & ~TYPE_PACKED),
          bits(data[AT_BITS]),
          descriptor(data[AT_DESCRIPTOR]) {
        if (!hasMap) return;
        mapFirst = ImgFileGet<u16>(data, AT_MAP_FIRST);
        mapCount = ImgFileGet<u16>(data, AT_MAP_COUNT);
        mapBits = data[AT_MAP_BITS];
    }
    u32 PixelBytes() const { return (bits + 7) / 8; }
    u32 MapEntryBytes() const { return (mapBits + 7) / 8; }

    bool hasMap, isPacked;
    u32 type, bits, descriptor;
    u32 mapFirst = 0, mapCount = 0, mapBits = 0;
};

// GR_FORMATS means that the file is refused. Alpha bits tell formats of equal size apart: 16 bits
// with 1 of alpha are ARGB1555, with 0 RGB555, and with 4 they are refused.
u32 FindFormat(const Header& header) {
    const u32 alphaBits = header.descriptor & ALPHA_BITS;
    if (alphaBits > 8 || alphaBits > header.bits) return GR_FORMATS;
    if (header.type == TYPE_PALETTED) return header.hasMap && header.bits == 8 ? GR_FORMAT_P8 : GR_FORMATS;
    if (header.type != TYPE_COLOR && (header.type != TYPE_GREY || header.bits != 8)) return GR_FORMATS;
    switch (header.bits) {
        case 8:
            return alphaBits == 8 ? GR_FORMAT_A8 : GR_FORMAT_L8;
        case 15:
            return alphaBits <= 1 ? GR_FORMAT_RGB555 : GR_FORMATS;
        case 16:
            return alphaBits == 0 ? GR_FORMAT_RGB555 : alphaBits == 1 ? GR_FORMAT_ARGB1555 : GR_FORMATS;
        case 24:
            return alphaBits <= 1 ? GR_FORMAT_RGB888 : GR_FORMATS;
        case 32:
            return GR_FORMAT_ARGB8888;
        default:
            return GR_FORMATS;
    }
}

// Compares the last 18 bytes, in upper case, so that a lower-case signature passes too. The length
// check also makes sure of the two offsets that lie before the signature.
bool HasFooter(std::span<const u8> data) {
    if (data.size() <= FOOTER_BYTES) return false;
    const u8* signature = data.data() + data.size() - sizeof SIGNATURE;
    return std::equal(signature, signature + sizeof SIGNATURE, SIGNATURE,
                      [](u8 a, char b) { return CharToUpperAscii(a) == static_cast<char16_t>(b); });
}

GrColor ReadMapColor(const u8* entry, u32 bits) {
    switch (bits) {
        case 15:
        case 16: {
            const u32 value = entry[0] | entry[1] << 8;
            // 15 bits have no place for alpha and count as opaque; of 16 the top one decides.
            // 0x7C00 is full red both times, but with alpha 255 at 15 bits and 0 at 16.
            const u32 alpha = bits == 15 || value & 0x8000 ? 255 : 0;
            return GrColorMake(EQ_UP(8, 5, value >> 10 & 31), EQ_UP(8, 5, value >> 5 & 31), EQ_UP(8, 5, value & 31),
                               alpha);
        }
        case 24:
            return GrColorMake(entry[2], entry[1], entry[0]);
        default:
            return GrColorMake(entry[2], entry[1], entry[0], entry[3]);
    }
}

// Packets of equal pixels or of different ones. They run on from row to row.
bool EncodePackets(TArray<u8>& output, const u8* pixels, u32 pixelBytes, const Coord2u& dims, u32 limit) {
    const u64 count = u64{dims.x} * dims.y;
    // The file's order begins with the bottom row: in an image of 4 x 3, i = 0 gives row 3 - 1 - 0
    // = 2 and so pixel 8 in memory.
    const auto pixel = [&](u64 i) { return pixels + ((dims.y - 1 - i / dims.x) * dims.x + i % dims.x) * pixelBytes; };
    // 0 can stand for no open packet, because the file's header comes first and puts packets at
    // place 18 or later.
    u32 literals = 0;  // the place of the open packet's header
    for (u64 i = 0; i < count;) {
        // Tested before each step, so the output can pass the limit by no more than a packet's
        // header and one pixel. The room that ImgTgaWrite reserves for the footer covers that.
        if (output.Count() >= limit) return false;
        const u8* value = pixel(i);
        u32 run = 1;
        while (run < MAX_PACKET && i + run < count && !std::memcmp(pixel(i + run), value, pixelBytes))
            ++run;
        // The low seven bits hold the count less one: 3 equal pixels give 0x82, 128 give 0xFF. A
        // run also closes the open packet of different pixels, since later ones can't be joined to
        // a packet that lies before the run.
        if (run > 1) {
            output.Add(static_cast<u8>(0x80 | (run - 1)));
            literals = 0;
        } else if (literals && output[literals] < MAX_PACKET - 1) {
            ++output[literals];
        } else {
            literals = output.Add(0);
        }
        output.Append(value, pixelBytes);
        i += run;
    }
    return output.Count() < limit;
}

}  // namespace

std::optional<ImgFileInfo> ImgTgaProbe(std::span<const u8> data) {
    if (data.size() < HEADER_BYTES) return {};
    const Header header(data);
    const ImgFileInfo info = {
        FindFormat(header), {ImgFileGet<u16>(data, AT_WIDTH), ImgFileGet<u16>(data, AT_HEIGHT)}, 1};
    if (info.format == GR_FORMATS) return {};
    if (header.hasMap) {
        if (!header.mapCount || header.mapFirst + header.mapCount > IMG_PAL_COLORS) return {};
        if (header.mapBits != 15 && header.mapBits != 16 && header.mapBits != 24 && header.mapBits != 32) return {};
    }
    u64 needed = HEADER_BYTES + data[AT_ID_BYTES] + header.mapCount * header.MapEntryBytes();
    if (needed > data.size()) return {};
    // A packet can stand for up to 128 pixels, so a packed file's length doesn't follow from its
    // dimensions, and needed stays at the start of the packets. If they end early, ImgTgaRead
    // leaves the rest zero.
    if (!ImgFileIsPlausible(info, data.size() - needed, header.isPacked ? MAX_PACKET : 1)) return {};
    if (!header.isPacked) needed += u64{info.dims.x} * info.dims.y * header.PixelBytes();
    if (needed > data.size()) return {};
    if (HasFooter(data)) {
        const std::size_t footer = data.size() - FOOTER_BYTES;
        if (needed > footer) return {};
        // ImgTgaRead ends the pixels at these offsets, so they mustn't lie before needed. A plain
        // 2 x 2 image of 24 bits without ID or map needs 18 + 12 = 30 bytes: an offset of 29 is
        // refused, and 0 is passed over.
        for (const std::size_t at : {footer, footer + 4}) {
            const u32 offset = ImgFileGet<u32>(data, at);
            if (offset && (offset < needed || offset > data.size())) return {};
        }
    }
    return info;
}

bool ImgTgaRead(std::span<const u8> data, const ImgFileInfo& info, u8* const* levels, GrColor* palette) {
    const Header header(data);
    std::size_t at = HEADER_BYTES + data[AT_ID_BYTES];
    if (palette) {
        for (u32 i = 0; i < IMG_PAL_COLORS; ++i) {
            // If the map starts at 16, i = 3 becomes 4294967283, which is not below the count, so
            // the colour is opaque black, as it is past the map's end.
            const u32 entry = i - header.mapFirst;  // wraps below the first one
            palette[i] = entry < header.mapCount
                             ? ReadMapColor(&data[at + entry * header.MapEntryBytes()], header.mapBits)
                             : 0xFF000000;
        }
    }
    at += header.mapCount * header.MapEntryBytes();

    std::size_t end = data.size();
    if (HasFooter(data)) {
        end -= FOOTER_BYTES;
        for (const u32 offset : {ImgFileGet<u32>(data, end), ImgFileGet<u32>(data, end + 4)}) {
            if (offset) end = std::min<std::size_t>(end, offset);
        }
    }
    std::span<const u8> source = data.subspan(at, end - at);

    // Unpacked pixels lie in the file's order, which is then turned.
    const u32 pixelBytes = header.PixelBytes();
    const std::size_t rowBytes = std::size_t{info.dims.x} * pixelBytes;
    const std::size_t imageBytes = rowBytes * info.dims.y;
    std::vector<u8> unpacked;
    if (header.isPacked) {
        unpacked.resize(imageBytes);  // what the file leaves out is zero
        std::size_t from = 0, to = 0;
        while (to < imageBytes && from < source.size()) {
            const u8 packet = source[from++];
            // A packet that runs past the image is clipped. At 24 bits, 0x82 fills 9 bytes from 3
            // stored ones, while 0x02 has 9 stored. The copy below steps by the stored size, so it
            // repeats the first kind and copies the second once.
            const std::size_t bytes = std::min((packet % MAX_PACKET + 1) * std::size_t{pixelBytes}, imageBytes - to);
            const std::size_t storedBytes = packet & 0x80 ? pixelBytes : bytes;
            if (storedBytes > source.size() - from) break;
            for (std::size_t i = 0; i < bytes; i += storedBytes)
                std::memcpy(&unpacked[to + i], &source[from], storedBytes);
            from += storedBytes;
            to += bytes;
        }
        source = unpacked;
    }
    for (u32 y = 0; y < info.dims.y; ++y) {
        u8* out = levels[0] + y * rowBytes;
        // Output starts at the top. Without TOP_TO_BOTTOM the file's last row is the top one: at
        // height 3, y = 0 takes row 2.
        const u8* row = source.data() + (header.descriptor & TOP_TO_BOTTOM ? y : info.dims.y - 1 - y) * rowBytes;
        if (header.descriptor & RIGHT_TO_LEFT) {
            for (u32 x = 0; x < info.dims.x; ++x)
                std::memcpy(out + x * pixelBytes, row + (info.dims.x - 1 - x) * pixelBytes, pixelBytes);
        } else {
            std::memcpy(out, row, rowBytes);
        }
    }
    return true;
}

bool ImgTgaWrite(TArray<u8>& output, const u8* const* levels, const GrColor* palette, const ImgFileInfo& info) {
    if (info.levels != 1 || info.dims.x > 0xFFFF || info.dims.y > 0xFFFF) return false;
    // These must suit FindFormat: grey with 8 alpha bits is read back as A8, with 0 as L8. The
    // descriptor's direction bits stay 0, which means bottom row first, the order of both ways of
    // writing below.
    u8 type = TYPE_COLOR, alphaBits = 0;
    switch (info.format) {
        case GR_FORMAT_ARGB8888:
            alphaBits = 8;
            break;
        case GR_FORMAT_ARGB1555:
            alphaBits = 1;
            break;
        case GR_FORMAT_RGB888:
        case GR_FORMAT_RGB555:
            break;
        case GR_FORMAT_L8:
            type = TYPE_GREY;
            break;
        case GR_FORMAT_A8:
            type = TYPE_GREY, alphaBits = 8;
            break;
        case GR_FORMAT_P8:
            type = TYPE_PALETTED, alphaBits = 8;
            break;
        default:
            return false;
    }
    const u32 bits = ImgFmtGetBitsPerPixel(info.format), pixelBytes = bits / 8;
    output.SetCount(HEADER_BYTES);
    std::memset(output.Data(), 0, HEADER_BYTES);
    output[AT_TYPE] = type;
    ImgFilePut<u16>(output, AT_WIDTH, static_cast<u16>(info.dims.x));
    ImgFilePut<u16>(output, AT_HEIGHT, static_cast<u16>(info.dims.y));
    output[AT_BITS] = static_cast<u8>(bits);
    output[AT_DESCRIPTOR] = alphaBits;
    if (type == TYPE_PALETTED) {
        ASSERT(palette);
        const u32 entryBytes = ImgPalHasAlpha(palette) ? 4 : 3;
        output[AT_HAS_MAP] = 1;
        ImgFilePut<u16>(output, AT_MAP_COUNT, IMG_PAL_COLORS);
        output[AT_MAP_BITS] = static_cast<u8>(entryBytes * 8);
        for (u32 i = 0; i < IMG_PAL_COLORS; ++i)
            output.Append(reinterpret_cast<const u8*>(&palette[i]), entryBytes);
    }

    const u32 start = output.Count();
    const std::size_t rowBytes = std::size_t{info.dims.x} * pixelBytes;
    const u64 plainEnd = start + u64{rowBytes} * info.dims.y;
    ASSERT(plainEnd + FOOTER_BYTES < MAX_ALLOC);
    output.Reserve(static_cast<u32>(plainEnd) + FOOTER_BYTES, start);
    // Packets stay if they end below plainEnd. Otherwise the part already written is cut off and
    // plain rows take its place.
    if (EncodePackets(output, levels[0], pixelBytes, info.dims, static_cast<u32>(plainEnd))) {
        output[AT_TYPE] |= TYPE_PACKED;
    } else {
        output.Truncate(start);
        for (u32 y = info.dims.y; y--;)
            output.Append(levels[0] + y * rowBytes, static_cast<u32>(rowBytes));
    }
    // Two offsets of 0, which the probe and the reader pass over.
    const u8 noAreas[8] = {};
    output.Append(noAreas, sizeof noAreas);
    output.Append(reinterpret_cast<const u8*>(SIGNATURE), sizeof SIGNATURE);
    return true;
}
