#pragma once
#include <span>

#include "Base/File.h"

// Files of the data archive by their ids. Those below 400000 have fixed meanings; the sample world's own begin
// there.

enum EConstFile : u32 {
    FILE_PREFS = 3,
    FILE_MESSAGE_OF_THE_DAY = 10,
    FILE_RECONNECT = 11,
    FILE_COMPOSITE_DATA = 13290,
    FILE_ITEM_PICTURE = 54560,  // of items without one, and behind it its mask
    FILE_FORMS = 96337,
    FILE_GAMEPAD_CURSOR = 105896,
    FILE_SOUND_ENVIRONMENTS = 175191,
    FILE_SOUND_CATEGORIES = 175192,
    FILE_INLINE_ICONS = 192402,
    FILE_MODEL_EFFECTS = 206255,
    FILE_ENVIRONMENT_CUBE = 296939,
    FILE_GAMEPAD_PROFILE = 382125,
    FILE_PROGRAM = 386666,

    FILE_TEXTS = 400000,
    FILE_GLYPHS = 402000,
    FILE_MAP = 403000,
    FILE_MAP_TEXTURES = 403100,        // terrain, sky and water
    FILE_CHARACTER_TEXTURES = 404000,  // + 2n; the odd id behind each holds the copy in half the size
    FILE_MODELS = 405000,
    FILE_ROCK = FILE_MODELS,
    FILE_PEOPLE = 405300,  // skeletons and parts
    FILE_BOAR = 405390,
    FILE_HOUND = 405391,
    FILE_MODEL_TEXTURES = 405500,
    FILE_SOUNDS = 406000,
    FILE_PICTURES = 407000,          // of the world map
    FILE_PLACE_PICTURES = 407100,    // + map
    FILE_CAPES = 407500,             // + 2 x shape; the odd id behind each holds its trim
    FILE_CAPE_PATTERNS = 407520,     // + pattern
    FILE_GUILD_EMBLEMS = 407600,     // + emblem
    FILE_PREGAME_TEXTURES = 408000,  // of the scene behind the login
    FILE_CARD_BAND = 408500,  // of the selection of characters
    FILE_CARD_PLACEHOLDER = 408501,
    FILE_BOOK_PICTURES = 409400,  // of their pages
    FILE_SKILL_ICONS = 410000,
    FILE_SKILL_ICONS_HD = 414000,
};

constexpr u32 TEXT_FILES = 99;  // of a language
constexpr u32 TEXT_STRINGS_PER_FILE = 1024;
constexpr u32 ConstFileText(u32 language, u32 index) {
    return FILE_TEXTS + 100 * language + index;
}

constexpr u32 GLYPH_FILES = 13;  // of a font in one size
constexpr u32 ConstFileGlyphs(u32 sizeStep, u32 font, u32 range) {
    return FILE_GLYPHS + GLYPH_FILES * (8 * sizeStep + font) + range;
}

constexpr u32 ConstFileSkillIcon(u32 skillId) {
    return FILE_SKILL_ICONS + skillId;
}
constexpr u32 ConstFileSkillIconHd(u32 skillId) {
    return FILE_SKILL_ICONS_HD + skillId;
}

// The name of a file where a path is asked for: FrameSetCursor(frameId, ConstFileName(8957), {}). It ends with the
// statement, so keep it in a variable when it has to last.
class ConstFileName {
public:
    explicit ConstFileName(u32 fileId) { FileIdToPath(fileId, m_name); }
    operator const char16_t*() const { return m_name; }

private:
    char16_t m_name[FILE_ID_MAX_PATH];
};

u32 ConstGetProgramFileId();
std::span<const u32, TEXT_FILES> ConstTextGetFileIds(u32 language);
std::span<const u32> ConstManifestGet(u32 manifest);  // 0 to 2: what the program wants to hold, as base ids
