#pragma once
#include "Base/Types.h"

// The languages of texts and voices.

enum ELanguage : u32 {
    LANG_ENGLISH = 0,
    LANG_KOREAN = 1,
    LANG_FRENCH = 2,
    LANG_GERMAN = 3,
    LANG_ITALIAN = 4,
    LANG_SPANISH = 5,
    LANG_CHINESE_TRADITIONAL = 6,
    LANG_CHINESE_SIMPLIFIED = 7,
    LANG_JAPANESE = 8,
    LANG_POLISH = 9,
    LANG_RUSSIAN = 10,
    LANG_PSEUDO = 17,  // has texts of its own, 11 to 16 have none
    LANGUAGES = 18,
};

bool LangIsUsable(u32 language);  // this world is written in it
u32 LangGetDefault();             // the system's language, or English when that isn't usable
bool LangHasAudio(u32 language);
u32 LangGetAudioLanguage(u32 language);  // itself when it has voices, else the nearest that does

// The languages that can be chosen, in the order in which they are listed.
u32 LangGetCount();
u32 LangGetByIndex(u32 index);

// String ids; TEXT_NONE for a language without a name.
u32 LangGetNameText(u32 language);
u32 LangGetShortNameText(u32 language);
