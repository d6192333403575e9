#pragma once
#include "Text/Lang.h"

// The languages of the interface: one for texts, one for voices. Each is the player's choice, which a held key or a
// screen can override for a while.

enum ELanguageUse : u32 {
    LANGUAGE_USE_TEXT = 0,
    LANGUAGE_USE_AUDIO = 1,
    LANGUAGE_USES = 2,
};

enum ELanguageRefusal : u32 {
    LANGUAGE_REFUSAL_NONE = 0,  // also at the login screen, where it depends on the place of the installation
    LANGUAGE_REFUSAL_OTHER_TERRITORY = 1,
    LANGUAGE_REFUSAL_NOT_USABLE = 2,
    LANGUAGE_REFUSAL_STORE = 3,
    LANGUAGE_REFUSAL_HOME_TERRITORY = 4,
};

u32 UiLanguageGet(u32 use);         // what is shown or heard now
u32 UiLanguageGetCurrent(u32 use);  // the player's choice
bool UiLanguageIsSimplifiedChinese(u32 language);

bool UiLanguageIsAllowed(u32 language, u32 use, u32* refusal = nullptr);
bool UiLanguageSet(u32 language, u32 use, u32* refusal = nullptr);  // does nothing when it isn't allowed
void UiLanguageApply(u32 language, u32 use);                        // doesn't ask
u32 UiLanguageGetDefault();
void UiLanguageReset();  // both to the defaults

// For a while, until UiLanguageRestore or another choice.
void UiLanguageShowAlternate();  // English, or the system's language in an English interface
void UiLanguageRestore();
void UiLanguageToggle(u32 primary, u32 alternate, u32 use);
void UiLanguageShowDefault();

void UiLanguageInitTextFiles();  // at the start: where the texts of all languages lie
void UiLanguageTakeLateFiles();  // once a frame
