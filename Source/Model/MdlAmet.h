#pragma once
#include <optional>
#include <string>
#include <vector>

#include "Base/ByteReader.h"
#include "Graphics/GrTypes.h"

// The effects file ("AMET") says what the effects of an instance do to its materials. Layered materials get more
// layers; a binary material gives way to another material file. The effects are found by their key, CModel::m_effectIds
// as a number, for which the combination has an entry of its own.

enum EMdlEffectFlag : u32 {
    MODEL_EFFECT_COLORED = 0x1,    // by the colour that the game sets
    MODEL_EFFECT_PROJECTED = 0x2,  // its textures lie over the model as it is seen
};

struct MdlLayeredEffect {
    u32 flags = 0;  // EMdlEffectFlag
    struct Layer {
        HGrTexture texture;  // null: none
        u32 texOp, texFlags;
        i32 texArray;
    };
    std::vector<Layer> layers;
};

struct MdlBinaryEffect {
    std::u16string material;  // the file that takes its place
    struct Texture {
        HGrTexture texture;  // null: the model's
        u32 index;           // of the texture among those of the material
    };
    std::vector<Texture> textures;
    struct Value {
        u32 constant;  // GrMatConstGetIndex
        Coord4f value;
    };
    std::vector<Value> values;
    std::vector<u32> animatedConsts;  // among those of the material
};

class CMdlEffectTable {
public:
    ~CMdlEffectTable() { Release(); }
    void ModelEffectsInitialize(const char16_t* fileName);  // into an empty table
    void Release();

    bool IsLoaded() const { return !m_data.IsEmpty(); }
    bool HasKey(u32 key) const { return FindKey(key) >= 0; }
    // Answers nothing for a key that the file hasn't. The textures are the table's.
    std::optional<MdlLayeredEffect> FindLayered(u32 key) const;
    // `modelFile` names the material file when it isn't one of the archive.
    std::optional<MdlBinaryEffect> FindBinary(u32 key, const std::u16string& modelFile,
                                              const std::u16string& material) const;

private:
    CByteReader Follow(u32 field) const;
    CByteReader FollowAt(u32 field, u32 index) const;
    std::u16string ReadPath(u32 field) const;
    std::u16string GetFileName(u32 field) const;
    i32 FindKey(u32 key) const;
    i32 FindMaterial(const std::u16string& modelFile, const std::u16string& material) const;
    bool ReadHeader();

    TArray<u8> m_data;
    bool m_hasFileIds = false;
    std::u16string m_artRoot;
    TArray<u32> m_keys;         // rising
    TArray<u32> m_materialIds;  // rising
    std::vector<std::u16string> m_materialPaths;
    std::vector<HGrTexture> m_textures, m_colorTextures;
};

// One table for the models of the archive, one for those of loose files.
CMdlEffectTable& MdlGetEffectTable(bool isLooseFile);
