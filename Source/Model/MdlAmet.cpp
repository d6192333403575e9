#include "Model/MdlAmet.h"

#include <algorithm>

#include "Base/File.h"
#include "Base/Log.h"
#include "Base/Path.h"
#include "Base/Riff.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrTexture.h"
#include "Model/MdlApi.h"
#include "Model/MdlConvert.h"
#include "Model/MdlData.h"
#include "Platform/PlatSystem.h"

// The file is words of 32 bits. Where a field stands for something else in the file, it holds the distance from itself
// in bytes. Nothing is believed: what leads out of the file is an entry that isn't there.

namespace {

constexpr u32 MAGIC = 0x54454D41, VERSION = 1;  // "AMET"
constexpr u32 FILE_IDS = 1;                     // materials and textures are files of the archive, else paths

enum EField : u32 {
    FIELD_FLAGS = 12,
    FIELD_KEY_COUNT = 16,
    FIELD_KEYS = 20,
    FIELD_LAYERED = 28,  // an entry for each key
    FIELD_MATERIAL_COUNT = 32,
    FIELD_MATERIALS = 36,
    FIELD_BINARY = 40,  // for each key an array with an entry for each material
    FIELD_CONSTANT_NAMES = 48,
    FIELD_TEXTURE_COUNT = 52,
    FIELD_TEXTURES = 56,
    FIELD_COLOR_COUNT = 60,
    FIELD_COLORS = 64,
    FIELD_CONSTANTS = 72,
};

enum ELayeredEntry : u32 {
    LAYERED_FLAGS = 0,
    LAYERED_COUNT = 4,
    LAYERED_TEXOPS = 8,
    LAYERED_TEXTYPES = 12,
    LAYERED_TEXINDICES = 16,
    LAYERED_TEXFLAGS = 20,
    LAYERED_TEXARRAYS = 24,
};

enum EBinaryEntry : u32 {
    BINARY_MATERIAL = 0,
    BINARY_TEXTURE_COUNT = 4,
    BINARY_TEXTYPES = 8,
    BINARY_TEXINDICES = 12,
    BINARY_PARAM_COUNT = 16,
    BINARY_PARAM_NAMES = 20,
    BINARY_PARAM_TYPES = 24,
    BINARY_PARAM_VALUES = 28,
    BINARY_BYTES = 32,
};

enum ETexType : u32 {
    TEXTYPE_COLOR = 0,
    TEXTYPE_TEXTURE = 1,
    TEXTYPE_NONE = 2,   // of a layer
    TEXTYPE_MODEL = 2,  // of a binary material
};

enum EParamType : u32 {
    PARAM_VALUE = 3,
    PARAM_ANIMATED = 4,
};

constexpr u32 MAX_LAYERS = 16;    // of any material
constexpr u32 MAX_TEXTURES = 32;  // of a material file

HGrTexture At(const std::vector<HGrTexture>& textures, u32 index) {
    return index < textures.size() ? textures[index] : HGrTexture();
}

}  // namespace

// ---- The file ----

// A reader at the place that a field names.
CByteReader CMdlEffectTable::Follow(u32 field) const {
    CByteReader reader(m_data.Span());
    reader.Seek(field);
    const i64 target = i64{field} + reader.Read<i32>();
    if (!reader.IsOk() || target < 0)
        reader.Fail();
    else
        reader.Seek(static_cast<std::size_t>(target));
    return reader;
}

// The same for an element of an array of fields, to which `field` leads.
CByteReader CMdlEffectTable::FollowAt(u32 field, u32 index) const {
    CByteReader array = Follow(field);
    return array.Skip(std::size_t{index} * sizeof(u32)) ? Follow(array.Position()) : array;
}

std::u16string CMdlEffectTable::ReadPath(u32 field) const {
    CByteReader reader = Follow(field);
    std::u16string path;
    return RiffParseStrW(reader, &path) ? path : std::u16string();
}

// The file that a field names by its id or by its path; empty for none.
std::u16string CMdlEffectTable::GetFileName(u32 field) const {
    if (!m_hasFileIds) {
        const std::u16string path = ReadPath(field);
        return path.empty() ? path : m_artRoot + path;
    }
    CByteReader reader(m_data.Span());
    reader.Seek(field);
    const u32 fileId = reader.Read<u32>();
    char16_t name[FILE_ID_MAX_PATH] = {};
    if (fileId && !(fileId & FILE_ID_RESERVED_BIT)) FileIdToPath(fileId, name);
    return name;
}

bool CMdlEffectTable::ReadHeader() {
    CByteReader header(m_data.Span());
    if (header.Read<u32>() != MAGIC || header.Read<u32>() != VERSION) return false;
    if (header.Read<u32>() >= m_data.Count()) return false;
    m_hasFileIds = header.Read<u32>() & FILE_IDS;
    const auto readCount = [&](u32 field) {
        header.Seek(field);
        return header.Read<u32>();
    };
    const u32 keyCount = readCount(FIELD_KEY_COUNT), materialCount = readCount(FIELD_MATERIAL_COUNT);
    const u32 textureCount = readCount(FIELD_TEXTURE_COUNT), colorCount = readCount(FIELD_COLOR_COUNT);
    if (!header.IsOk() || !Follow(FIELD_KEYS).ReadArray(&m_keys, keyCount)) return false;
    if (m_hasFileIds) {
        if (!Follow(FIELD_MATERIALS).ReadArray(&m_materialIds, materialCount)) return false;
    } else {
        const CByteReader paths = Follow(FIELD_MATERIALS);
        if (materialCount > paths.Left() / sizeof(u32)) return false;
        for (u32 i = 0; i < materialCount; ++i)
            m_materialPaths.push_back(ReadPath(paths.Position() + i * sizeof(u32)));
    }
    TArray<GrColor> colors;
    const CByteReader textures = Follow(FIELD_TEXTURES);
    if (!Follow(FIELD_COLORS).ReadArray(&colors, colorCount) || textureCount > textures.Left() / sizeof(u32))
        return false;
    for (u32 i = 0; i < textureCount; ++i)
        m_textures.push_back(GrTextureCreateFromFile(GetFileName(textures.Position() + i * sizeof(u32)).c_str(), 0));
    for (const GrColor color : colors)
        m_colorTextures.push_back(GrBuildColorTexture(color));
    return true;
}

void CMdlEffectTable::ModelEffectsInitialize(const char16_t* fileName) {
    m_artRoot = PlatEnvironmentPath("ArtRoot");
    if (m_artRoot.empty()) m_artRoot = u"C:\\art\\";
    if (const HFile file = FileOpen(fileName, FILE_OPEN_READ)) {
        const std::span<const u8> data = FileLock(file);
        m_data.Assign(data);
        if (!data.empty()) FileUnlock(file, data.data());
        HandleClose(file);
    }
    if (ReadHeader()) return;
    LogMsg(LOG_ERROR, "ModelEffectsInitialize() failed on file '%S'", FileGetDisplayName(fileName).c_str());
    Release();
}

void CMdlEffectTable::Release() {
    for (std::vector<HGrTexture>* textures : {&m_textures, &m_colorTextures}) {
        for (const HGrTexture texture : *textures)
            HandleCloseSafe(texture);
        textures->clear();
    }
    m_data.Clear();
    m_keys.Clear();
    m_materialIds.Clear();
    m_materialPaths.clear();
}

// ---- Effects ----

i32 CMdlEffectTable::FindKey(u32 key) const {
    const u32* const found = std::lower_bound(m_keys.begin(), m_keys.end(), key);
    return found != m_keys.end() && *found == key ? static_cast<i32>(found - m_keys.begin()) : -1;
}

std::optional<MdlLayeredEffect> CMdlEffectTable::FindLayered(u32 key) const {
    const i32 index = FindKey(key);
    if (index < 0) return {};
    const CByteReader entry = FollowAt(FIELD_LAYERED, static_cast<u32>(index));
    const u32 place = entry.Position();
    const auto readWord = [&](u32 field) {
        CByteReader reader = entry;
        reader.Skip(field);
        return reader.Read<u32>();
    };
    MdlLayeredEffect effect;
    effect.flags = readWord(LAYERED_FLAGS);
    CByteReader texOps = Follow(place + LAYERED_TEXOPS), texTypes = Follow(place + LAYERED_TEXTYPES);
    CByteReader texIndices = Follow(place + LAYERED_TEXINDICES), texFlags = Follow(place + LAYERED_TEXFLAGS);
    CByteReader texArrays = Follow(place + LAYERED_TEXARRAYS);
    for (u32 i = std::min(readWord(LAYERED_COUNT), MAX_LAYERS); i; --i) {
        MdlLayeredEffect::Layer layer = {};
        layer.texOp = ModelConvertTexOp(texOps.Read<u32>());
        layer.texFlags = ModelConvertTexFlags(texFlags.Read<u32>());
        layer.texArray = std::max(texArrays.Read<i32>(), GR_TEXARRAY_REFLECTION);
        const u32 texType = texTypes.Read<u32>(), texIndex = texIndices.Read<u32>();
        if (texType != TEXTYPE_NONE)
            layer.texture = At(texType == TEXTYPE_COLOR ? m_colorTextures : m_textures, texIndex);
        if (!texOps.IsOk() || !texTypes.IsOk() || !texIndices.IsOk() || !texFlags.IsOk() || !texArrays.IsOk())
            return {};
        effect.layers.push_back(layer);
    }
    return effect;
}

i32 CMdlEffectTable::FindMaterial(const std::u16string& modelFile, const std::u16string& material) const {
    if (m_hasFileIds) {
        const u32 fileId = ExtractArchiveFileId(material.c_str());
        const u32* const found = std::lower_bound(m_materialIds.begin(), m_materialIds.end(), fileId);
        return found != m_materialIds.end() && *found == fileId ? static_cast<i32>(found - m_materialIds.begin()) : -1;
    }
    // The path from the folder of all art, without ".\" at its beginning.
    char16_t full[PATH_CHARS], relative[PATH_CHARS];
    if (!PathFromString(full, MdlResolvePath(modelFile, material).c_str(), PATH_CHARS) ||
        !PathMakeRelative(relative, PATH_RELATIVE_FOLDER, m_artRoot.c_str(), 0, full, PATH_CHARS)) {
        LogMsg(LOG_PERF, "unable to create effect key for model %s", FileGetDisplayName(modelFile.c_str()).c_str());
        return -1;
    }
    StrLower(relative, PATH_CHARS);
    const std::u16string path = StrLen(relative) > 2 ? relative + 2 : u"";
    const auto found = std::lower_bound(m_materialPaths.begin(), m_materialPaths.end(), path,
                                        [](const auto& a, const auto& b) { return StrCmpI(a.c_str(), b.c_str()) < 0; });
    return found != m_materialPaths.end() && *found == path ? static_cast<i32>(found - m_materialPaths.begin()) : -1;
}

std::optional<MdlBinaryEffect> CMdlEffectTable::FindBinary(u32 key, const std::u16string& modelFile,
                                                           const std::u16string& material) const {
    const i32 index = FindKey(key), materialIndex = FindMaterial(modelFile, material);
    CByteReader entry;
    if (index >= 0 && materialIndex >= 0) {
        entry = FollowAt(FIELD_BINARY, static_cast<u32>(index));
        entry.Skip(std::size_t{static_cast<u32>(materialIndex)} * BINARY_BYTES);
    }
    const u32 place = entry.Position();
    const auto readWord = [&](u32 field) {
        CByteReader reader = entry;
        reader.Skip(field);
        return reader.Read<u32>();
    };
    MdlBinaryEffect effect;
    if (entry.Left() >= BINARY_BYTES) effect.material = GetFileName(place + BINARY_MATERIAL);
    if (effect.material.empty()) {
        if (m_hasFileIds)
            LogMsg(LOG_PERF, "binary material 0x%x lacks effect entry for for 0x%x",
                   ExtractArchiveFileId(material.c_str()), key);
        else
            LogMsg(LOG_PERF, "binary material '%s' lacks effect entry for 0x%x", material.c_str(), key);
        return {};
    }

    CByteReader texTypes = Follow(place + BINARY_TEXTYPES), texIndices = Follow(place + BINARY_TEXINDICES);
    for (u32 i = std::min(readWord(BINARY_TEXTURE_COUNT), MAX_TEXTURES); i; --i) {
        const u32 texType = texTypes.Read<u32>(), texIndex = texIndices.Read<u32>();
        effect.textures.push_back({texType == TEXTYPE_MODEL ? HGrTexture() : At(m_textures, texIndex), texIndex});
    }
    CByteReader names = Follow(place + BINARY_PARAM_NAMES), types = Follow(place + BINARY_PARAM_TYPES);
    CByteReader values = Follow(place + BINARY_PARAM_VALUES);
    for (u32 i = readWord(BINARY_PARAM_COUNT); i && values.IsOk(); --i) {
        const u32 name = names.Read<u32>(), type = types.Read<u32>(), value = values.Read<u32>();
        if (type == PARAM_ANIMATED) effect.animatedConsts.push_back(value);
        if (type != PARAM_VALUE) continue;
        CByteReader text = FollowAt(FIELD_CONSTANT_NAMES, name), constants = Follow(FIELD_CONSTANTS);
        const char* const constantName = RiffParseStrA(text);
        constants.Skip(std::size_t{value} * sizeof(Coord4f));
        const auto constant = constants.Read<Coord4f>();
        if (constantName && constants.IsOk()) effect.values.push_back({GrMatConstGetIndex(constantName), constant});
    }
    if (!texTypes.IsOk() || !texIndices.IsOk() || !names.IsOk() || !types.IsOk() || !values.IsOk()) return {};
    return effect;
}

// ---- The two tables ----

CMdlEffectTable& MdlGetEffectTable(bool isLooseFile) {
    static CMdlEffectTable* const s_tables = new CMdlEffectTable[2];
    return s_tables[isLooseFile];
}

void ModelEffectsStartup(u32 fileId, const char16_t* looseFile) {
    CMdlEffectTable &archive = MdlGetEffectTable(false), &loose = MdlGetEffectTable(true);
    archive.Release();
    loose.Release();
    if (fileId) {
        char16_t name[FILE_ID_MAX_PATH];
        FileIdToPath(fileId, name);
        archive.ModelEffectsInitialize(name);
    }
    if (looseFile) loose.ModelEffectsInitialize(looseFile);
}
