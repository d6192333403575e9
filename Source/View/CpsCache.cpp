/*
 * Hands out textures by file id and builds creature models, keeping a handle of its own for each
 * picture and each creature skin so that they are not loaded or tinted again. Callers of the
 * texture cache receive duplicates, while the cache's own handles stay open until the flush. A
 * picture that is not on disk yet can be replaced by its enlarged half size, and a later request
 * upgrades the entry once the file has arrived. The interface pictures at the end bypass the
 * cache.
 */
#include <unordered_map>

#include "Base/Log.h"
#include "Base/Riff.h"
#include "Game/Char/CharCli.h"
#include "Game/Mission/MsCli.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTexture.h"
#include "Image/GrImage.h"
#include "Model/MdlDecomp.h"
#include "Text/ConstFile.h"
#include "View/AvUtil.h"
#include "View/CpsTexture.h"

namespace {

struct CacheEntry {
    HGrTexture texture;
    bool isPlaceholder = false;
};
struct Cache {
    std::unordered_map<u32, CacheEntry> textures;  // by file; bit 31 for the half size
    std::unordered_map<u32, HGrTexture> skins;     // of creatures, by class
};
Cache& State() {
    static Cache& cache = *new Cache;
    return cache;
}

bool FileExists(u32 fileId) {
    return FileExistsId({}, fileId, 0);
}

// The half-size picture, blown up to the size of the one that is still missing.
HGrTexture CreatePlaceholder(u32 halfFileId) {
    u8** srcBits = nullptr;
    u32 format, levels;
    Coord2u dims;
    if (!GrImageReadFile(ConstFileName(halfFileId), &srcBits, nullptr, &format, &dims, &levels)) return {};
    ASSERT(srcBits);
    // A half picture of 128 x 64 with 7 levels becomes one of 256 x 128 with 8: level 0 is scaled
    // up from it, and levels 1 to 7 are its own levels copied unchanged.
    const Coord2u fullDims = {2 * dims.x, 2 * dims.y};
    u8** const imgBits = GrImageAlloc(format, fullDims, levels + 1);
    ASSERT(imgBits);
    GrImageScale({.destBits = imgBits,
                  .destFormat = format,
                  .destDims = fullDims,
                  .sourceBits = srcBits,
                  .sourceFormat = format,
                  .sourceDims = dims,
                  .sharpness = 1});
    GrImageBlt(imgBits + 1, nullptr, format, srcBits, nullptr, format, dims, levels, 0);
    const HGrTexture texture = GrTextureCreate({.bits = imgBits,
                                                .format = format,
                                                .dims = fullDims,
                                                .levels = levels + 1,
                                                .flags = GR_TEXTURE_ENABLE_MODIFICATION});
    GrImageFree(imgBits);
    GrImageFree(srcBits);
    ASSERT(texture);
    return texture;
}

}  // namespace

HGrTexture CpsCacheGetTexture(u32 fileId, u32 flags, bool* isPlaceholder) {
    ASSERT(fileId);
    const bool isHalf = flags & CPS_CACHE_HALF, mayBePlaceholder = flags & CPS_CACHE_PLACEHOLDER;
    // For file 500, half alone loads 501, and half with placeholder loads 500 and drops its top
    // level. The full size with placeholder loads 500, or enlarges 501 while 500 is absent; the
    // full size alone loads 500.
    const u32 fileToLoad = isHalf && !mayBePlaceholder ? fileId + 1 : fileId;
    auto& textures = State().textures;
    // An existing entry is left alone by try_emplace. Both ways of getting a half size share one
    // key, so the first one loaded serves the other as well.
    const auto [found, isNew] = textures.try_emplace(isHalf ? fileId | FILE_ID_RESERVED_BIT : fileId);
    CacheEntry& entry = found->second;
    // A finished texture is not loaded again. A placeholder is reconsidered on each full-size
    // request, but torn down only when the real file exists.
    if (isNew || (entry.isPlaceholder && !isHalf && FileExists(fileToLoad))) {
        HandleCloseSafe(std::exchange(entry, {}).texture);
        if (mayBePlaceholder && !isHalf && !FileExists(fileToLoad)) entry.texture = CreatePlaceholder(fileId + 1);
        // Up to here only CreatePlaceholder can have filled the texture, so a handle means a
        // placeholder. If it gave nothing, the full file is loaded after all.
        entry.isPlaceholder = static_cast<bool>(entry.texture);
        if (!entry.texture) {
            const HGrTexture texture =
                GrTextureCreateFromFile(ConstFileName(fileToLoad), GR_TEXTURE_ENABLE_MODIFICATION);
            ASSERT(texture);
            if (isHalf && mayBePlaceholder) GrTextureRemoveLevel(texture, 0);
            entry.texture = texture;
        }
    }
    if (isPlaceholder) *isPlaceholder = entry.isPlaceholder;
    return HandleDuplicate(entry.texture);
}

// Duplicates handed out earlier are handles of their own and stay with their holders.
void CpsCacheFlush() {
    Cache& cache = State();
    for (const auto& [key, entry] : cache.textures)
        HandleClose(entry.texture);
    for (const auto& [classId, texture] : cache.skins)
        HandleClose(texture);
    cache = {};
}

// ---- Creatures ----

u32 CpsGetNpcComposites(u32 agentId, u32 (&ids)[CPS_NPC_COMPOSITES]) {
    u32 count = 0, index = 0, id;
    while (CharCliCharacterEnumCompositeData(agentId, &index, &id)) {
        // The check comes before the store, so a creature with exactly CPS_NPC_COMPOSITES pieces
        // passes in silence, and the first piece beyond that ends the loop with a message.
        if (count == arrsize(ids)) {
            LogMsg(LOG_PERF,
                   "CharCliCharacterEnumCompositeData() returned more than %u composite ids and the model geometry was "
                   "truncated.",
                   count);
            break;
        }
        ids[count++] = id;
    }
    return count;
}

// The first creature of a class loads and tints the skin and leaves it in the cache; later ones
// receive a duplicate that is tinted already and return early.
HModel CpsCacheCreateMonsterModel(u32 agentId, u32 classId, const Coord3f& position) {
    const u32 look = CharCliAgentGetClassAppearance(agentId);
    const CharClass& charClass = *CharCliClassGetData(classId);
    const bool hasHueShift = look & 0xFFFFFF;
    auto& skins = State().skins;
    const auto known = skins.find(classId);
    const bool isKnown = known != skins.end();

    HGrTexture textures[MODEL_NUM_TEX_BLITIDS];
    HGrTexture& skin = textures[MODEL_TEX_BLITID_SKIN];
    if (isKnown)
        skin = HandleDuplicate(known->second);
    else if (charClass.textureFileId)
        skin = GrTextureCreateFromFile(ConstFileName(charClass.textureFileId), GR_TEXTURE_ENABLE_MODIFICATION);

    const bool hasOutpostModel = charClass.flags & CHAR_CLASS_OUTPOST_MODEL;
    const u32 flags = hasOutpostModel && MissionCliGetMap() == MISSION_MAP_OUTPOST ? u32{MODEL_CREATE_NO_SOUNDS} : 0;
    const ConstFileName fileName(AvUtilGetModelFile(charClass.modelFileId));
    u32 ids[CPS_NPC_COMPOSITES];
    const u32 count = charClass.flags & CHAR_CLASS_COMPOSITE ? CpsGetNpcComposites(agentId, ids) : 0;
    const HModel model = count ? ModelCreateFromSkeleton(fileName, position, flags, textures)
                               : ModelCreate(fileName, position, flags, textures);
    if (count) ModelSetGeometryFileIds(model, {ids, count});
    constexpr u32 SOUND_VALUE_OUTPOST = 0xD0997AE3;
    if (hasOutpostModel) ModelSetSoundValue(model, SOUND_VALUE_OUTPOST, 1);
    ModelSetRenderGroup(model, GR_MODEL_COMPOSITE);
    HandleCloseSafe(skin);
    // A known skin must not be shifted again, since the cached texture is shared. A class with
    // neither a hue shift nor a texture file has nothing of its own to keep.
    if (isKnown || (!hasHueShift && !charClass.textureFileId)) return model;

    HGrTexture texture;
    // Asked of the model and not taken from skin, because a class without a texture file still
    // gets its shift, on the texture that the model brought along.
    ModelGetTexture(model, MODEL_TEX_BLITID_SKIN, &texture, nullptr);
    if (hasHueShift && texture) {
        // Each of the three low bytes is signed. A look of 0xF60A05 gives 5, 10 and -10, so the
        // last three arguments become 0.314, 1.1 and 0.9.
        const auto shift = [look](u32 byte) { return static_cast<f32>(static_cast<i8>(look >> 8 * byte)); };
        CpsTexAdjustColor(texture, {0, 1, shift(0) * 0.0628f, 1 + shift(1) * 0.01f, 1 + shift(2) * 0.01f});
    } else if (hasHueShift) {
        LogMsg(LOG_ERROR,
               "Monster class %u specifies a hue shift but model does not use MODEL_TEX_BLITID_SKIN.  FileId=%x.",
               classId, charClass.modelFileId);
    }
    // The map takes over this handle, so it is not closed here.
    if (texture) skins.emplace(classId, texture);
    return model;
}

HModel CpsCacheCreateModelFromFiles(u32 modelFileId, u32 geometryFileId, const Coord3f& position) {
    const ConstFileName fileName(modelFileId);
    const HModel model =
        geometryFileId ? ModelCreateFromSkeleton(fileName, position, 0) : ModelCreate(fileName, position, 0);
    if (geometryFileId) ModelSetGeometryFileIds(model, {&geometryFileId, 1});
    ModelSetRenderGroup(model, GR_MODEL_COMPOSITE);
    return model;
}

// ---- Pictures for the interface ----

namespace {

constexpr u32 CHUNK_UI_IMPOSTOR = 4003;

// The picture that stands in a model file of its own, if there is one.
HGrTexture ReadPicture(std::span<const u8> file, u32 textureFlags) {
    const u32 type = RiffGetType(file);
    if (type != RIFF_TYPE_MODEL && type != RIFF_TYPE_PORTRAIT_MODEL) return {};
    const HRiff riff = RiffOpen(RIFF_OPEN_IN_PLACE, file);
    const std::span<const u8> chunk = RiffChunkLock(riff, CHUNK_UI_IMPOSTOR);
    CByteReader reader(chunk);
    const u32 version = reader.Read<u32>();
    reader.Skip(sizeof(u32));
    const u32 count = reader.Read<u32>(), offset = reader.Read<u32>();
    HGrTexture picture;
    if (reader.IsOk() && version == 1 && count == 1 && offset >= reader.Position() && offset <= chunk.size()) {
        TGrTextureDesc<u8**> desc;
        desc.flags = textureFlags | GR_TEXTURE_TRANSFER_OWNERSHIP;
        // An image that cannot be read gives a white texture, not a null handle. With the
        // ownership flag the pixels go over to the texture, so they are not freed here as in
        // CreatePlaceholder.
        picture = GrImageRead(reader.Rest(), &desc.bits, nullptr, &desc.format, &desc.dims, &desc.levels)
                      ? GrTextureCreate(desc)
                      : ModelCreateWhiteTexture(GR_TEXTURE_ENABLE_MODIFICATION);
    }
    if (!chunk.empty()) RiffChunkUnlock(riff, CHUNK_UI_IMPOSTOR);
    HandleClose(riff);
    return picture;
}

}  // namespace

void CpsLoadUiImpostor(const char16_t* fileName, HGrTexture* picture, u32 pictureFlags, HGrTexture* mask,
                       u32 maskFlags) {
    if (picture) *picture = {};
    if (mask) *mask = {};
    if (const u32 fileId = ExtractArchiveFileId(fileName)) {
        if (!FileExistsId({}, fileId, MODEL_STREAM_UI_IMPOSTOR) && !IMdlDecompUnpackUiImpostor(fileId)) return;
        const auto load = [fileId](u8 stream, HGrTexture* texture, u32 flags) {
            char16_t name[FILE_ID_MAX_PATH];
            FileIdToPathVariant(fileId, stream, name);
            if (texture && FileExistsName({}, name)) *texture = GrTextureCreateFromFile(name, flags);
        };
        load(MODEL_STREAM_UI_IMPOSTOR, picture, pictureFlags);
        load(MODEL_STREAM_UI_IMPOSTOR_MASK, mask, maskFlags);
    } else if (picture) {
        // A name without an archive id is read as a plain file, which yields a picture only; the
        // mask stays null.
        const HFile file = FileOpen(fileName, FILE_OPEN_READ);
        if (!file) return;
        const std::span<const u8> data = FileLock(file);
        *picture = ReadPicture(data, pictureFlags);
        FileUnlock(file, data.data());
        HandleClose(file);
    }
}
