#include "Text/Lang.h"

#include "Base/Assert.h"
#include "Base/OsSystem.h"
#include "Text/TextId.h"

namespace {

constexpr u32 s_languages[] = {
    LANG_ENGLISH,
    LANG_KOREAN,
    LANG_FRENCH,
    LANG_GERMAN,
    LANG_ITALIAN,
    LANG_SPANISH,
    LANG_CHINESE_TRADITIONAL,
    LANG_JAPANESE,
    LANG_PSEUDO,
    LANG_CHINESE_SIMPLIFIED,
    LANG_POLISH,
    LANG_RUSSIAN,
};

}  // namespace

bool LangIsUsable(u32 language) {
    return language == LANG_ENGLISH || language == LANG_GERMAN || language == LANG_PSEUDO;
}

u32 LangGetDefault() {
    const u32 systemLanguage = OsLocaleGetLanguage();
    return LangIsUsable(systemLanguage) ? systemLanguage : u32{LANG_ENGLISH};
}

bool LangHasAudio(u32 language) {
    return LangIsUsable(language) && language != LANG_PSEUDO;
}

u32 LangGetAudioLanguage(u32 language) {
    return LangHasAudio(language) ? language : LangGetDefault();
}

u32 LangGetCount() {
    return arrsize(s_languages);
}

u32 LangGetByIndex(u32 index) {
    ASSERT(index < arrsize(s_languages));
    return s_languages[index];
}

u32 LangGetNameText(u32 language) {
    return language <= LANG_RUSSIAN || language == LANG_PSEUDO ? TEXT_LANGUAGE_NAMES + language : TEXT_NONE;
}

u32 LangGetShortNameText(u32 language) {
    if (language == LANG_PSEUDO) return TEXT_LANGUAGE_SHORT_NAMES + LANG_RUSSIAN + 1;
    return language <= LANG_RUSSIAN ? TEXT_LANGUAGE_SHORT_NAMES + language : TEXT_NONE;
}
