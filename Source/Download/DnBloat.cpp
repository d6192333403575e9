#include "Download/DnBloat.h"

#include <algorithm>

#include "Base/Log.h"
#include "Base/Riff.h"
#include "Graphics/GrTexture.h"
#include "Map/MapApi.h"
#include "Map/Terrain/TrnApi.h"
#include "Model/MdlDecomp.h"

u32 DnBloatGetFileType(std::span<const u8> data) {
    const auto beginsWith = [data](const char* magic) {
        return data.size() >= 4 && std::equal(magic, magic + 4, data.begin());
    };
    switch (RiffGetType(data)) {
        case RIFF_TYPE_INVALID:
            if (beginsWith("ATEX")) return DN_FILE_TEXTURE;
            return beginsWith("ATTX") ? DN_FILE_TERRAIN_TEXTURE : DN_FILE_OTHER;
        case RIFF_TYPE_MAP_PART:
            return DN_FILE_MAP_PART;
        case RIFF_TYPE_MODEL:
            return DN_FILE_MODEL;
        case RIFF_TYPE_PORTRAIT_MODEL:
            return DN_FILE_PORTRAIT_MODEL;
        default:
            return DN_FILE_READY;
    }
}

bool DnBloatIsForClient(std::span<const u8> data) {
    return DnBloatGetFileType(data) == DN_FILE_MAP_PART;
}

bool DnBloatProcess(u32 fileId, std::span<const u8> data, TArray<u8>* replacement) {
    const u32 type = DnBloatGetFileType(data);
    bool isGood = true;
    switch (type) {
        case DN_FILE_TEXTURE:
            isGood = GrTextureBloat(data, replacement);
            break;
        case DN_FILE_MAP_PART:
            isGood = MapBloatClientFile(fileId, data);
            break;
        case DN_FILE_MODEL:
        case DN_FILE_PORTRAIT_MODEL:
            isGood = MdlBloat(fileId, data);
            break;
        case DN_FILE_TERRAIN_TEXTURE:
            TrnTexFileBloat(data, replacement);  // kept as it is when it isn't one
            break;
        default:
            break;
    }
    // The data stays as it came, and more stands behind it.
    const std::span<const u8> kept = replacement->Span();
    if (isGood && !kept.empty() && (kept.size() < data.size() || !std::equal(data.begin(), data.end(), kept.begin())))
        LogMsg(LOG_ERROR, "Bloating mismatch %#x type %u", fileId, type);
    return isGood;
}
