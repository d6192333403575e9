#include <algorithm>

#include "Pack/Pack.h"
#include "Pack/Props/Prop.h"

// What effects do to the materials of models: a file of 32-bit words. Where a field stands for something else in the
// file, it holds the distance from itself in bytes.

namespace {

constexpr u32 TINTED = 1;  // the effect colours the model with a colour that code sets

struct Layer {
    u32 operation;  // as model files number them; so are the flags
    u32 flags;
    u32 color;
};
constexpr u32 ADD_ALPHA = 2, BLEND = 4;
constexpr u32 IN_MODEL_COLOR = 0x2 | 0x4;

constexpr u32 KEY_FADING = 1, KEY_PICTURE = 2;  // no effects: only for materials that are files of their own
struct Effect {
    u32 key;
    u32 flags = 0;
    std::vector<Layer> layers = {};  // that are added to the material
};
const Effect s_single[] = {
    {10, TINTED, {{BLEND, IN_MODEL_COLOR, 0x80FFFFFF}}},  // in the colour of its team, or aglow
    {8, 0, {{ADD_ALPHA, 0, 0xFF59442B}}},                 // struck: a flash of sunlight
    {5, 0, {{ADD_ALPHA, 0, 0xFF262218}}},                 // under the mouse
    {3, 0, {{ADD_ALPHA, 0, 0xFF101C30}}},                 // under a spell
};

// A model may have any of them together. Their keys then stand in the bytes of one, the highest first. Of what happens
// to it, only the most important shows.
std::vector<Effect> CombineEffects() {
    std::vector<Effect> all = {{KEY_FADING},
                               {KEY_PICTURE},
                               {4, 0, {{ADD_ALPHA, 0, 0xFF262218}}}};  // before the game, where no other one is used
    for (u32 chosen = 1; chosen < 1u << arrsize(s_single); ++chosen) {
        Effect sum{0};
        for (u32 i = arrsize(s_single); i--;) {
            if (!(chosen >> i & 1)) continue;
            const Effect& effect = s_single[i];
            sum.key = sum.key << 8 | effect.key;
            sum.flags |= effect.flags;
            if (!(effect.flags & TINTED)) sum.layers.clear();
            sum.layers.insert(sum.layers.begin(), effect.layers.begin(), effect.layers.end());
        }
        all.push_back(sum);
    }
    std::ranges::sort(all, {}, &Effect::key);
    return all;
}

enum EField : u32 {
    FIELD_LENGTH = 2,
    FIELD_EFFECT_COUNT = 4,
    FIELD_EFFECT_KEYS = 5,
    FIELD_LAYERS = 7,
    FIELD_MATERIAL_COUNT = 8,
    FIELD_MATERIAL_KEYS = 9,
    FIELD_MATERIALS = 10,
    FIELD_CONSTANT_NAMES = 12,
    FIELD_TEXTURES = 14,
    FIELD_COLOR_COUNT = 15,
    FIELD_COLORS = 16,
    FIELD_CONSTANTS = 18,
    FIELDS = 19,
};

class CWords {
public:
    u32 Add(std::initializer_list<u32> words) {  // answers their place
        const u32 place = static_cast<u32>(m_words.size());
        m_words.insert(m_words.end(), words);
        return place;
    }
    void Link(u32 field, u32 place) { m_words[field] = (place - field) * sizeof(u32); }
    u32& operator[](u32 place) { return m_words[place]; }
    PackData Take() {
        m_words[FIELD_LENGTH] = static_cast<u32>(m_words.size() * sizeof(u32));
        m_words.push_back(0);  // the file is longer than its length
        const u8* bytes = reinterpret_cast<const u8*>(m_words.data());
        return {bytes, bytes + m_words.size() * sizeof(u32)};
    }

private:
    std::vector<u32> m_words;
};

}  // namespace

void PackEffects() {
    constexpr u32 MAGIC = 0x54454D41, VERSION = 1, FILE_IDS = 1;  // "AMET"
    const std::vector<Effect> effects = CombineEffects();
    const u32 count = static_cast<u32>(effects.size());
    CWords file;
    file.Add({MAGIC, VERSION, 0, FILE_IDS});
    while (file.Add({}) < FIELDS)
        file.Add({0});
    file[FIELD_EFFECT_COUNT] = count;
    for (const u32 field : {FIELD_CONSTANT_NAMES, FIELD_TEXTURES, FIELD_CONSTANTS})
        file.Link(field, FIELDS);  // empty lists

    // Crystals look the same with any effect, but they can fade.
    file[FIELD_MATERIAL_COUNT] = 1;
    file.Link(FIELD_MATERIAL_KEYS, file.Add({FILE_CRYSTAL_MATERIAL}));
    const auto addMaterial = [&](u32 fileId) {
        constexpr u32 OF_MODEL = 2, TEXTURES = 2, ENTRY_FIELDS = 8;
        const u32 entry = file.Add({fileId, TEXTURES, 0, 0, 0, 0, 0, 0});
        file.Link(entry + 2, file.Add({OF_MODEL, OF_MODEL}));
        file.Link(entry + 3, file.Add({0, 1}));
        for (u32 field = 5; field < ENTRY_FIELDS; ++field)  // no parameters
            file.Link(entry + field, entry);
        return entry;
    };
    const u32 crystal = addMaterial(FILE_CRYSTAL_MATERIAL), fadingCrystal = addMaterial(FILE_FADING_CRYSTAL_MATERIAL);

    file.Link(FIELD_EFFECT_KEYS, file.Add({}));
    for (const auto& effect : effects)
        file.Add({effect.key});
    const u32 layers = file.Add({}), materials = layers + count;
    file.Link(FIELD_LAYERS, layers);
    file.Link(FIELD_MATERIALS, materials);
    for (u32 i = 0; i < 2 * count; ++i)
        file.Add({0});
    for (u32 i = 0; i < count; ++i) {
        const std::vector<Layer>& ofEffect = effects[i].layers;
        const u32 entry = file.Add({effects[i].flags, static_cast<u32>(ofEffect.size()), 0, 0, 0, 0, 0});
        file.Link(layers + i, entry);
        file.Link(materials + i, effects[i].key == KEY_FADING ? fadingCrystal : crystal);
        for (u32 field = 0; field < 5; ++field) {
            file.Link(entry + 2 + field, file.Add({}));
            for (const Layer& layer : ofEffect) {  // operation, kind (a colour), which colour, flags, coordinates
                const u32 words[5] = {layer.operation, 0, file[FIELD_COLOR_COUNT], layer.flags, 0};
                file.Add({words[field]});
                if (field == 2) ++file[FIELD_COLOR_COUNT];
            }
        }
    }
    file.Link(FIELD_COLORS, file.Add({}));
    for (const auto& effect : effects)
        for (const Layer& layer : effect.layers)
            file.Add({layer.color});
    PackStore(FILE_MODEL_EFFECTS, file.Take());
}
