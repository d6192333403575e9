/*
 * Turns PCX and DCX files into pixels and back. A probe checks a file and gives its format and
 * size; the matching read function relies on what the probe proved, such as the header's presence
 * and the palette's place, so it must get the info found for the same bytes. The DCX functions run
 * the PCX ones once for each page, with sizes halved from page to page. Probing and reading both
 * split a DCX file with FindPages, so they see the same pages.
 */
#include <algorithm>
#include <vector>

#include "Image/ImgFileInternal.h"
#include "Image/ImgPal.h"

// ZSoft PCX files: rows of one colour plane after the other, each run-length coded. A DCX file is a list of them,
// which here are the levels of one image.

namespace {

constexpr u32 HEADER_BYTES = 128;
constexpr u32 TRAILER_BYTES = 1 + IMG_PAL_COLORS * 3;  // a mark and the palette
constexpr u8 TRAILER_MARK = 12;
constexpr u8 RUN = 0xC0;  // and up: the low bits count
constexpr u32 MAX_RUN = 63;

constexpr u32 DCX_MAGIC = 0x3ADE68B1;
constexpr u32 DCX_MAX_PAGES = 1024;

// Places in the file.
enum EField : u32 {
    AT_MIN_X = 4,
    AT_MIN_Y = 6,
    AT_MAX_X = 8,
    AT_MAX_Y = 10,
    AT_RESOLUTION_X = 12,
    AT_RESOLUTION_Y = 14,
    AT_COLORS = 16,
    AT_RESERVED = 64,
    AT_PLANES = 65,
    AT_LINE_BYTES = 66,
    AT_PALETTE_INFO = 68,
};
constexpr u16 PALETTE_COLOR = 1;
constexpr u16 PALETTE_GREY = 2;

constexpr u32 PlaneCount(u32 format) {
    return format == GR_FORMAT_RGB888 ? 3 : 1;
}

// The pages' places. None when the table isn't sound.
std::vector<std::span<const u8>> FindPages(std::span<const u8> data) {
    if (data.size() < 12 || ImgFileGet<u32>(data, 0) != DCX_MAGIC) return {};
    std::vector<u32> offsets;
    while (offsets.size() < DCX_MAX_PAGES) {
        const std::size_t at = 4 + 4 * offsets.size();
        if (at + 4 > data.size()) return {};
        const u32 offset = ImgFileGet<u32>(data, at);
        if (!offset) break;
        // Offsets must rise strictly, so no page is empty and the subtraction of neighbours below
        // can't go under zero.
        if (offset >= data.size() || (!offsets.empty() && offset <= offsets.back())) return {};
        offsets.push_back(offset);
    }
    // The first page must start behind the offsets. The end mark isn't counted, as a table of
    // DCX_MAX_PAGES has none.
    if (offsets.empty() || offsets[0] < 4 + 4 * offsets.size()) return {};
    std::vector<std::span<const u8>> pages;
    for (std::size_t i = 0; i < offsets.size(); ++i) {
        const std::size_t end = i + 1 < offsets.size() ? offsets[i + 1] : data.size();
        pages.push_back(data.subspan(offsets[i], end - offsets[i]));
    }
    return pages;
}

}  // namespace

std::optional<ImgFileInfo> ImgPcxProbe(std::span<const u8> data) {
    if (data.size() < HEADER_BYTES) return {};
    const auto field = [&](u32 offset) { return ImgFileGet<u16>(data, offset); };
    constexpr u8 RUN_LENGTH_CODED = 1, BITS = 8;
    if (data[0] != 10 || data[1] <= 4 || data[2] != RUN_LENGTH_CODED || data[3] != BITS) return {};
    // Both corners lie inside the image, so 0 to 319 is a width of 320. Checking their order first
    // keeps the subtraction from wrapping.
    if (field(AT_MAX_X) < field(AT_MIN_X) || field(AT_MAX_Y) < field(AT_MIN_Y)) return {};
    ImgFileInfo info;
    info.dims = {field(AT_MAX_X) - field(AT_MIN_X) + 1u, field(AT_MAX_Y) - field(AT_MIN_Y) + 1u};
    // Rows with padding are refused, because ImgPcxRead takes the bytes of a row to be exactly its
    // width.
    if (data[AT_RESERVED] || field(AT_LINE_BYTES) != info.dims.x) return {};
    const u32 planes = data[AT_PLANES], paletteInfo = field(AT_PALETTE_INFO);
    if (paletteInfo != PALETTE_COLOR && paletteInfo != PALETTE_GREY) return {};

    std::size_t bytes = data.size() - HEADER_BYTES;
    if (planes == 3) {
        info.format = GR_FORMAT_RGB888;
    } else if (planes == 1 && paletteInfo == PALETTE_GREY) {
        info.format = GR_FORMAT_L8;
    } else if (planes == 1 && bytes >= TRAILER_BYTES && data[data.size() - TRAILER_BYTES] == TRAILER_MARK) {
        info.format = GR_FORMAT_P8;
        bytes -= TRAILER_BYTES;
    } else {
        return {};
    }
    // Each row of a plane needs at least one byte. A run of two bytes gives up to 63 pixels, so
    // about 32 for each byte is the densest that the coding can be.
    if (bytes < u64{planes} * info.dims.y || !ImgFileIsPlausible(info, bytes, (MAX_RUN + 1) / 2)) return {};
    return info;
}

bool ImgPcxRead(std::span<const u8> data, const ImgFileInfo& info, u8* const* levels, GrColor* palette) {
    std::span<const u8> coded = data.subspan(HEADER_BYTES);
    if (info.format == GR_FORMAT_P8) {
        const u8* colors = data.data() + data.size() - TRAILER_BYTES + 1;
        coded = coded.first(coded.size() - TRAILER_BYTES);
        for (u32 i = 0; palette && i < IMG_PAL_COLORS; ++i)
            palette[i] = GrColorMake(colors[3 * i], colors[3 * i + 1], colors[3 * i + 2]);
    }
    std::size_t at = 0;
    // Data that ends early isn't an error: the rest of the image becomes 0. As 0 is below RUN, it
    // counts as one pixel, so the row loop still comes to its end.
    const auto next = [&] { return at < coded.size() ? coded[at++] : u8{0}; };
    const u32 planes = PlaneCount(info.format);
    u8* row = levels[0];
    for (u32 y = 0; y < info.dims.y; ++y, row += std::size_t{info.dims.x} * planes) {
        for (u32 plane = planes; plane--;) {  // red comes first and lies last
            for (u32 x = 0; x < info.dims.x;) {
                u8 value = next();
                u32 count = 1;
                if (value >= RUN) {
                    // 0xC5 0x07 stands for five pixels of 7. A count of 0 takes its value byte and
                    // fills nothing.
                    count = value - RUN;
                    value = next();
                }
                // What a run holds beyond the row's end is dropped; the next plane starts with a
                // new code.
                for (; count && x < info.dims.x; --count, ++x)
                    row[std::size_t{x} * planes + plane] = value;
            }
        }
    }
    return true;
}

bool ImgPcxWrite(TArray<u8>& output, const u8* const* levels, const GrColor* palette, const ImgFileInfo& info) {
    const u32 format = info.format;
    // A width of 65536 would fit the corner fields, which hold one less, but not AT_LINE_BYTES.
    if (info.levels != 1 || info.dims.x > 0xFFFF || info.dims.y > 0xFFFF) return false;
    if (format != GR_FORMAT_RGB888 && format != GR_FORMAT_L8 && format != GR_FORMAT_P8) return false;
    const u32 planes = PlaneCount(format);
    output.SetCount(HEADER_BYTES);
    std::memset(output.Data(), 0, HEADER_BYTES);
    output[0] = 10;
    output[1] = 5;
    output[2] = 1;
    output[3] = 8;
    ImgFilePut<u16>(output, AT_MAX_X, static_cast<u16>(info.dims.x - 1));
    ImgFilePut<u16>(output, AT_MAX_Y, static_cast<u16>(info.dims.y - 1));
    ImgFilePut<u16>(output, AT_RESOLUTION_X, 72);
    ImgFilePut<u16>(output, AT_RESOLUTION_Y, 72);
    output[AT_PLANES] = static_cast<u8>(planes);
    ImgFilePut<u16>(output, AT_LINE_BYTES, static_cast<u16>(info.dims.x));
    ImgFilePut<u16>(output, AT_PALETTE_INFO, format == GR_FORMAT_L8 ? PALETTE_GREY : PALETTE_COLOR);

    const u8* row = levels[0];
    for (u32 y = 0; y < info.dims.y; ++y, row += std::size_t{info.dims.x} * planes) {
        for (u32 plane = planes; plane--;) {
            const auto at = [&](u32 x) { return row[std::size_t{x} * planes + plane]; };
            for (u32 x = 0; x < info.dims.x;) {
                const u8 value = at(x);
                u32 run = 1;
                while (run < MAX_RUN && x + run < info.dims.x && at(x + run) == value)
                    ++run;
                // A single value from 0xC0 up would read as a count, so it's stored as a run of
                // one: 200 becomes 0xC1 0xC8.
                if (run > 1 || value >= RUN) output.Add(static_cast<u8>(RUN + run));
                output.Add(value);
                x += run;
            }
        }
    }

    if (planes == 1) {
        ASSERT(palette || format == GR_FORMAT_L8);
        output.Add(TRAILER_MARK);
        for (u32 i = 0; i < IMG_PAL_COLORS; ++i) {
            const GrColor color = format == GR_FORMAT_L8 ? i * 0x010101 : palette[i];
            const u8 bytes[3] = {static_cast<u8>(color >> 16), static_cast<u8>(color >> 8), static_cast<u8>(color)};
            output.Append(bytes, 3);
        }
        std::memcpy(output.Data() + AT_COLORS, output.end() - 16 * 3, 16 * 3);  // programs of old know 16 colours
    }
    return true;
}

std::optional<ImgFileInfo> ImgDcxProbe(std::span<const u8> data) {
    std::optional<ImgFileInfo> info;
    Coord2u dims;
    for (const std::span<const u8> page : FindPages(data)) {
        const std::optional<ImgFileInfo> found = ImgPcxProbe(page);
        if (!found) return {};
        if (!info) {
            // The first page sets the format and size of the whole. A later one must have the same
            // format and half the size of the page before, and there can't be more pages than a
            // full chain has levels.
            info = found;
        } else if (found->format != info->format || found->dims != dims || info->levels == ImgCalcLevels(info->dims)) {
            return {};
        } else {
            ++info->levels;
        }
        dims = ImgHalveDims(found->dims);
    }
    return info;
}

bool ImgDcxRead(std::span<const u8> data, const ImgFileInfo& info, u8* const* levels, GrColor* palette) {
    ImgFileInfo page = {info.format, info.dims, 1};
    for (const std::span<const u8> bytes : FindPages(data)) {
        // Each page moves on to the next level's pointer. For P8 every page writes the palette
        // again, so the last one's stays.
        if (!ImgPcxRead(bytes, page, levels++, palette)) return false;
        page.dims = ImgHalveDims(page.dims);
    }
    return true;
}

bool ImgDcxWrite(TArray<u8>& output, const u8* const* levels, const GrColor* palette, const ImgFileInfo& info) {
    if (!info.levels || info.levels > DCX_MAX_PAGES) return false;
    const u32 slots = std::min(info.levels + 1, DCX_MAX_PAGES);  // a full table has no end mark
    // The table goes first, filled with zeroes, and gets each offset once the page's place is
    // known. For 9 levels it has 10 slots, so the first page lies at 44 and the last slot stays 0
    // as the end mark.
    output.SetCount(4 + 4 * slots);
    std::memset(output.Data(), 0, output.Count());
    ImgFilePut<u32>(output, 0, DCX_MAGIC);
    TArray<u8> page;
    page.SetChunk(65536);
    ImgFileInfo pageInfo = {info.format, info.dims, 1};
    for (u32 level = 0; level < info.levels; ++level) {
        // ImgPcxWrite begins by setting the count to the header's size, so one buffer serves all
        // pages. When it fails, output keeps the table and the pages before.
        if (!ImgPcxWrite(page, levels + level, palette, pageInfo)) return false;
        ImgFilePut<u32>(output, 4 + 4 * level, output.Count());
        output.Append(page.Span());
        pageInfo.dims = ImgHalveDims(pageInfo.dims);
    }
    return true;
}
