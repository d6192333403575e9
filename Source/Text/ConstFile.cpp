/*
 * Answers which archive files hold the texts of a language and which ones belong to each stage of
 * loading. The spans point into constant tables, so callers may keep them.
 */
#include "Text/ConstFile.h"

#include <array>

#include "Base/Assert.h"
#include "Text/Lang.h"

namespace {

// Stored as a table because the getter returns a span, which needs real arrays behind it. Language
// 2 with index 5 gives 400205.
constexpr auto s_textFileIds = [] {
    std::array<std::array<u32, TEXT_FILES>, LANGUAGES> ids{};
    for (u32 language = 0; language < LANGUAGES; ++language)
        for (u32 index = 0; index < TEXT_FILES; ++index)
            ids[language][index] = ConstFileText(language, index);
    return ids;
}();

// What the program waits for before it starts, what follows while it runs, and what can wait longest.
constexpr u32 s_startManifest[] = {
    FILE_COMPOSITE_DATA, FILE_FORMS,           FILE_GAMEPAD_CURSOR, FILE_SOUND_CATEGORIES,
    FILE_INLINE_ICONS,   FILE_GAMEPAD_PROFILE, ConstFileText(0, 0),
};
// Text files are listed with language 0, whose ids are the base ids.
constexpr u32 s_gameManifest[] = {ConstFileText(0, 1), ConstFileText(0, 2)};
constexpr u32 s_lateManifest[] = {ConstFileText(0, 98)};

}  // namespace

u32 ConstGetProgramFileId() {
    return FILE_PROGRAM;
}

std::span<const u32, TEXT_FILES> ConstTextGetFileIds(u32 language) {
    ASSERT(language < LANGUAGES);
    return s_textFileIds[language];
}

std::span<const u32> ConstManifestGet(u32 manifest) {
    switch (manifest) {
        case 0:
            return s_startManifest;
        case 1:
            return s_gameManifest;
        case 2:
            return s_lateManifest;
        default:
            ASSERT_SWITCH(manifest);
    }
}
