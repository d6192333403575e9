/*
 * Reads, writes, converts, scales and flips pictures by handing them to the codecs and pixel
 * routines of the Img layer. A picture is a table of pointers to its mip levels, with a palette
 * where its format needs one. Reading lets the probes decide the file type from the data, while
 * writing goes by the extension of the name. Where a conversion, flip or mip chain takes a level
 * count, 0 stands for as many levels as the size allows. Pictures handed out by the reading
 * functions belong to the caller, who gives them back with GrImageFree.
 */
#include "Image/GrImage.h"

#include "Base/File.h"
#include "Base/Str.h"
#include "Image/ImgFile.h"
#include "Image/ImgFlip.h"
#include "Image/ImgMem.h"
#include "Image/ImgPal.h"
#include "Image/ImgScale.h"
#include "Platform/PlatFile.h"

namespace {

// Tried from first to last, and the first probe that accepts the data decides. TGA has no
// signature at its start to tell it by, so it stands at the end.
constexpr struct {
    std::optional<ImgFileInfo> (*probe)(std::span<const u8> data);
    bool (*read)(std::span<const u8> data, const ImgFileInfo& info, u8* const* levels, GrColor* palette);
} READERS[] = {
    {ImgAtexProbe, ImgAtexRead}, {ImgDdsReadHeader, ImgDdsReadLevels},
    {ImgBmpProbe, ImgBmpRead},   {ImgDcxProbe, ImgDcxRead},
    {ImgPcxProbe, ImgPcxRead},   {ImgPsdProbe, ImgPsdRead},
    {ImgTgaProbe, ImgTgaRead},
};

constexpr struct {
    const char16_t* extension;
    bool (*write)(TArray<u8>& output, const u8* const* levels, const GrColor* palette, const ImgFileInfo& info);
} WRITERS[] = {
    {u"atex", ImgAtexWrite}, {u"attx", ImgAttxWrite},  {u"bmp", ImgBmpWrite}, {u"dcx", ImgDcxWrite},
    {u"dds", ImgDdsWrite},   {u"jpg", ImgJpegWrite},   {u"pcx", ImgPcxWrite}, {u"psd", ImgPsdWrite},
    {u"raw", ImgRawWrite},   {u"rle", ImgBmpRleWrite}, {u"tga", ImgTgaWrite},
};

// Where the full chain has 9 levels, 0 and 12 both give 9, and 3 stays 3.
u32 SettleLevels(const Coord2u& dims, u32 levels) {
    const u32 all = ImgCalcLevels(dims);
    return levels && levels < all ? levels : all;
}

// One level of ARGB 8888, as the scaler wants it.
class CScratch {
public:
    explicit CScratch(const Coord2u& dims) : m_bits(ImgMemAlloc(GR_FORMAT_ARGB8888, dims, 1, nullptr)) {}
    ~CScratch() { MemFree(m_bits); }
    // A copy would free the same block a second time.
    CScratch(const CScratch&) = delete;
    CScratch& operator=(const CScratch&) = delete;
    u8* const* Bits() const { return m_bits; }

private:
    u8** m_bits;
};

}  // namespace

u8** GrImageAlloc(u32 format, const Coord2u& dims, u32 levels, GrColor** palette) {
    return ImgMemAlloc(format, dims, levels, palette);
}

// Frees the whole picture in one call; the levels aren't freed one by one.
void GrImageFree(u8** bits) {
    MemFree(bits);
}

void GrImageFree(u8*** cube) {
    MemFree(cube);
}

u32 GrImageCalcLevelCount(const Coord2u& dims) {
    return ImgCalcLevels(dims);
}

// The output pointers may be null. Without bits only the header is probed and no pixels are
// allocated. On failure none of the outputs is written.
bool GrImageRead(std::span<const u8> data, u8*** bits, GrColor** palette, u32* format, Coord2u* dims, u32* levels) {
    for (const auto& reader : READERS) {
        std::optional<ImgFileInfo> info = reader.probe(data);
        if (!info) continue;
        if (bits) {
            GrColor* filePalette;
            // Zero levels asks for room for the full chain, even if the file holds fewer;
            // info->levels tells how many of them the file provides.
            u8** image = ImgMemAlloc(info->format, info->dims, 0, &filePalette);
            if (!reader.read(data, *info, image, filePalette)) {
                MemFree(image);
                // The probe has settled the type, so the remaining readers aren't tried.
                return false;
            }
            if (palette) {
                *palette = filePalette;
            } else if (filePalette) {
                // A caller who takes no palette couldn't make sense of indices, so the picture is
                // expanded to true color, with alpha only if the palette has some.
                const u32 expandedFormat = ImgPalHasAlpha(filePalette) ? GR_FORMAT_ARGB8888 : GR_FORMAT_RGB888;
                u8** expanded = ImgMemAlloc(expandedFormat, info->dims, 0, nullptr);
                GrImageBlt(expanded, nullptr, expandedFormat, image, filePalette, info->format, info->dims,
                           info->levels, 0);
                // Only after the conversion, which still reads the old pixels and the palette.
                MemFree(image);
                image = expanded;
                // The format reported below must match the expanded pixels. Without bits there is
                // no expansion, and the caller is told the file's own format.
                info->format = expandedFormat;
            }
            *bits = image;
        }
        if (format) *format = info->format;
        if (dims) *dims = info->dims;
        if (levels) *levels = info->levels;
        return true;
    }
    return false;
}

bool GrImageReadFile(const char16_t* name, u8*** bits, GrColor** palette, u32* format, Coord2u* dims, u32* levels) {
    const HFile file = FileOpen(name, FILE_OPEN_READ | FILE_OPEN_SHARED_READ);
    if (!file) return false;
    const std::span<const u8> data = FileLock(file);
    const bool isRead = GrImageRead(data, bits, palette, format, dims, levels);
    // The data lies in the locked file, so the lock lasts until decoding is over; the picture has
    // memory of its own.
    FileUnlock(file, data.data());
    HandleClose(file);
    return isRead;
}

// Cubes come from DDS data only. Unlike in GrImageRead, bits must not be null here.
bool GrImageReadCube(std::span<const u8> data, u8**** bits, u32* format, Coord2u* dims, u32* levels) {
    const std::optional<ImgFileInfo> info = ImgDdsReadCubeHeader(data);
    if (!info) return false;
    *bits = ImgMemAllocCube(info->format, info->dims, 0);
    ImgDdsReadCubeLevels(data, *info, *bits);
    if (format) *format = info->format;
    if (dims) *dims = info->dims;
    if (levels) *levels = info->levels;
    return true;
}

bool GrImageWrite(TArray<u8>& output, const char16_t* name, const u8* const* bits, const GrColor* palette, u32 format,
                  const Coord2u& dims, u32 levels) {
    const char16_t* dot = StrRChr(name, u'.');
    // A name without a dot is taken as the extension itself, so "tga" works as well as "sky.tga".
    const char16_t* extension = dot ? dot + 1 : name;
    output.SetChunk(65536);
    // Old contents go even when no writer is found. On success the array holds just the new file.
    output.Truncate(0);
    for (const auto& writer : WRITERS) {
        if (!StrCmpI(writer.extension, extension))
            return writer.write(output, bits, palette, {format, dims, SettleLevels(dims, levels)});
    }
    return false;
}

bool GrImageWriteFile(const char16_t* path, const u8* const* bits, const GrColor* palette, u32 format,
                      const Coord2u& dims, u32 levels) {
    TArray<u8> output;
    // The picture is encoded in memory first, so a format that can't be written leaves the file on
    // disk untouched.
    if (!GrImageWrite(output, path, bits, palette, format, dims, levels)) return false;
    return PlatFileReplace(path, output.Span(), false);
}

void GrImageBlt(u8* const* destBits, const GrColor* destPalette, u32 destFormat, const u8* const* sourceBits,
                const GrColor* sourcePalette, u32 sourceFormat, const Coord2u& dims, u32 levels, u32 bltFlags) {
    ImgBlt(destBits, destPalette, destFormat, nullptr, sourceBits, sourcePalette, sourceFormat, nullptr, dims,
           SettleLevels(dims, levels), bltFlags);
}

void GrImageBltRect(u8* const* destBits, const GrColor* destPalette, u32 destFormat, const Coord2u& destPos,
                    const Coord2u& destDims, const u8* const* sourceBits, const GrColor* sourcePalette,
                    u32 sourceFormat, const ImgRect& sourceRect, const Coord2u& sourceDims, u32 levels, u32 bltFlags) {
    // The two pictures may differ in size, and the shorter chain sets the limit: with 9 and 7
    // levels, 7 are copied. A count other than 0 is passed on as it is.
    if (!levels) levels = std::min(ImgCalcLevels(destDims), ImgCalcLevels(sourceDims));
    ImgBltRect(destBits, destPalette, destFormat, destPos, destDims, nullptr, sourceBits, sourcePalette, sourceFormat,
               sourceRect, sourceDims, nullptr, levels, bltFlags);
}

// The scaler knows only ARGB 8888, so other formats take a detour through a scratch picture on the
// side that needs it. From RGB 565 to ARGB 8888, for instance, only the source gets one. Just the
// first level is scaled.
void GrImageScale(const GrImageScaleParams& params) {
    const bool isDestArgb = params.destFormat == GR_FORMAT_ARGB8888;
    const bool isSourceArgb = params.sourceFormat == GR_FORMAT_ARGB8888;
    std::optional<CScratch> dest, source;
    if (!isDestArgb) dest.emplace(params.destDims);
    if (!isSourceArgb) {
        source.emplace(params.sourceDims);
        // The level count has to be 1: 0 would mean the full chain, and the scratch picture has a
        // single level.
        GrImageBlt(source->Bits(), nullptr, GR_FORMAT_ARGB8888, params.sourceBits, params.sourcePalette,
                   params.sourceFormat, params.sourceDims, 1, 0);
    }
    ImgScale(reinterpret_cast<u32*>(isDestArgb ? params.destBits[0] : dest->Bits()[0]), params.destDims,
             reinterpret_cast<const u32*>(isSourceArgb ? params.sourceBits[0] : source->Bits()[0]), params.sourceDims,
             params.sharpness);
    if (!isDestArgb) {
        GrImageBlt(params.destBits, params.destPalette, params.destFormat, dest->Bits(), nullptr, GR_FORMAT_ARGB8888,
                   params.destDims, 1, 0);
    }
}

void GrImageBuildMips(u8* const* bits, const GrColor* palette, u32 format, u32 width, u32 height, u32 levelsProvided,
                      u32 levelsWanted, f32 sharpness) {
    const Coord2u dims = {width, height};
    CImgMipScaler scaler(bits, palette, format, dims, levelsProvided, SettleLevels(dims, levelsWanted), sharpness);
    // The body is empty because Step does the work and its result says whether to go on.
    while (scaler.Step()) {
    }
}

void GrImageFlip(u8* const* bits, u32 format, const Coord2u& dims, u32 levels, u32 flags) {
    // Bits 0 and 1 of the flags are independent switches, so 3 turns both flips on.
    ImgFlip(bits, format, dims, SettleLevels(dims, levels), flags & 1, flags & 2);
}
