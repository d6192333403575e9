#include "Ui/Core/UiLanguage.h"

#include <vector>

#include "Base/Assert.h"
#include "Base/Url.h"
#include "Download/DnApi.h"
#include "Frame/FrApi.h"
#include "Game/Mission/MsCli.h"
#include "Net/NetConst.h"
#include "Net/NetLogin.h"
#include "Settings/Pref.h"
#include "Setup/InInstall.h"
#include "Text/ConstFile.h"
#include "Text/TextApi.h"
#include "Ui/Core/UiApi.h"

namespace {

constexpr u32 NO_LANGUAGE = 0xFFFFFFFF;
constexpr u32 LAST_CHOICE = LANG_RUSSIAN;  // of those that the interface tries by itself

struct LanguageUse {
    u32 current = NO_LANGUAGE;
    u32 shownInstead = NO_LANGUAGE;
};
LanguageUse s_uses[LANGUAGE_USES];
std::vector<u32> s_lateFiles;  // of texts, that are to be downloaded

bool ValidateLanguage(u32 language) {
    return language < LANGUAGES;
}

bool IsChinaTerritory(i32 territory) {
    return territory == TERRITORY_CHS || territory == TERRITORY_CHINA;
}

// In the two Chinese territories everything is Simplified Chinese, but voices may be English.
bool IsAllowedInChina(u32 language, u32 use) {
    return language == LANG_CHINESE_SIMPLIFIED || (use == LANGUAGE_USE_AUDIO && language == LANG_ENGLISH);
}

u32 GetRefusal(u32 language, u32 use, bool* isAllowed) {
    *isAllowed = false;
    if (!(use == LANGUAGE_USE_TEXT ? LangIsUsable(language) : LangHasAudio(language)))
        return LANGUAGE_REFUSAL_NOT_USABLE;

    const u32 state = UiGetState();
    if (state == UI_STATE_PREGAME_LOGIN || state == UI_STATE_NONE) {
        const i32 territory = static_cast<i32>(InInstallGetTerritory());
        *isAllowed = !IsChinaTerritory(territory) || IsAllowedInChina(language, use);
        return LANGUAGE_REFUSAL_NONE;
    }
    if (MissionCliIsGameMaster()) {
        *isAllowed = true;
        return LANGUAGE_REFUSAL_NONE;
    }
    if (state == UI_STATE_STORE && (language == LANG_CHINESE_TRADITIONAL || language > LANG_RUSSIAN))
        return LANGUAGE_REFUSAL_STORE;

    const bool isChina = IsChinaTerritory(NetGameClientGetHomeTerritory());
    *isAllowed = isChina ? IsAllowedInChina(language, use) : language != LANG_CHINESE_SIMPLIFIED;
    if (*isAllowed) return LANGUAGE_REFUSAL_NONE;
    return isChina ? LANGUAGE_REFUSAL_HOME_TERRITORY : LANGUAGE_REFUSAL_OTHER_TERRITORY;
}

constexpr u32 KEEP_FONTS = 1, TEMPORARY = 2;  // of FrameSetLanguage

void ShowInstead(u32 language) {
    s_uses[LANGUAGE_USE_TEXT].shownInstead = language;
    TextSetLanguage(language);
    FrameSetLanguage(language, language == LANG_ENGLISH ? KEEP_FONTS | TEMPORARY : TEMPORARY);
}

}  // namespace

u32 UiLanguageGet(u32 use) {
    ASSERT(use < LANGUAGE_USES);
    const LanguageUse& languages = s_uses[use];
    return languages.shownInstead != NO_LANGUAGE ? languages.shownInstead : languages.current;
}

u32 UiLanguageGetCurrent(u32 use) {
    ASSERT(use < LANGUAGE_USES);
    return s_uses[use].current;
}

bool UiLanguageIsSimplifiedChinese(u32 language) {
    return language == LANG_CHINESE_SIMPLIFIED;
}

bool UiLanguageIsAllowed(u32 language, u32 use, u32* refusal) {
    ASSERT(use < LANGUAGE_USES);
    bool isAllowed;
    const u32 reason = GetRefusal(language, use, &isAllowed);
    if (refusal) *refusal = reason;
    return isAllowed;
}

bool UiLanguageSet(u32 language, u32 use, u32* refusal) {
    if (!UiLanguageIsAllowed(language, use, refusal)) return false;
    UiLanguageApply(language, use);
    return true;
}

void UiLanguageApply(u32 language, u32 use) {
    ASSERT(ValidateLanguage(language));
    ASSERT(use < LANGUAGE_USES);
    if (s_uses[use].current == language) return;
    s_uses[use] = {language, NO_LANGUAGE};
    if (use == LANGUAGE_USE_AUDIO) {
        MissionCliSetAudioLanguage(language);
        PrefSetValue(PREF_VALUE_LANGUAGE_AUDIO, language);
        return;
    }
    PrefSetValue(PREF_VALUE_LANGUAGE, language);
    TextSetLanguage(language);
    NetGameClientSetLanguage(language);
    UrlSetLanguage(language <= LANG_RUSSIAN ? static_cast<i32>(language) : i32{LANG_ENGLISH});
    MissionCliSetTextLanguage(language);
    FrameSetLanguage(language, 0);
}

u32 UiLanguageGetDefault() {
    const u32 wanted = LangGetDefault();
    if (UiLanguageIsAllowed(wanted, LANGUAGE_USE_TEXT)) return wanted;
    for (u32 language = 0; language <= LAST_CHOICE; ++language) {
        if (UiLanguageIsAllowed(language, LANGUAGE_USE_TEXT)) return language;
    }
    return wanted;
}

void UiLanguageReset() {
    UiLanguageApply(UiLanguageGetDefault(), LANGUAGE_USE_TEXT);
    UiLanguageApply(LangGetAudioLanguage(s_uses[LANGUAGE_USE_TEXT].current), LANGUAGE_USE_AUDIO);
}

void UiLanguageShowAlternate() {
    const u32 alternateLanguage = UiLanguageGetDefault();
    ASSERT(ValidateLanguage(alternateLanguage));
    const u32 shown = UiLanguageGet(LANGUAGE_USE_TEXT);
    const u32 language = shown == LANG_ENGLISH ? alternateLanguage : u32{LANG_ENGLISH};
    if (language != shown && UiLanguageIsAllowed(language, LANGUAGE_USE_TEXT)) ShowInstead(language);
}

void UiLanguageRestore() {
    LanguageUse& text = s_uses[LANGUAGE_USE_TEXT];
    if (text.shownInstead != NO_LANGUAGE && UiLanguageIsAllowed(text.current, LANGUAGE_USE_TEXT)) {
        text.shownInstead = NO_LANGUAGE;
        TextSetLanguage(text.current);
        FrameSetLanguage(text.current, TEMPORARY);
    }
    LanguageUse& audio = s_uses[LANGUAGE_USE_AUDIO];
    if (audio.shownInstead != NO_LANGUAGE && UiLanguageIsAllowed(audio.current, LANGUAGE_USE_AUDIO))
        audio.shownInstead = NO_LANGUAGE;
}

void UiLanguageToggle(u32 primaryLanguage, u32 alternateLanguage, u32 use) {
    ASSERT(ValidateLanguage(primaryLanguage));
    ASSERT(ValidateLanguage(alternateLanguage));
    const u32 shown = UiLanguageGet(use);
    const u32 target = primaryLanguage != shown ? primaryLanguage : alternateLanguage;
    if (target == shown || !UiLanguageIsAllowed(target, use)) return;
    if (use == LANGUAGE_USE_TEXT)
        ShowInstead(target);
    else
        s_uses[use].shownInstead = target;
}

void UiLanguageShowDefault() {
    const u32 language = UiLanguageGetDefault();
    UiLanguageToggle(language, language, LANGUAGE_USE_TEXT);
}

void UiLanguageInitTextFiles() {
    const auto download = [](u32 fileId) {
        DownloadRequest({&fileId, 1}, DOWNLOAD_FLAG_HIGH_PRIORITY);
        s_lateFiles.push_back(fileId);
    };
    TextCacheConfigure(download, TEXT_STRINGS_PER_FILE);
    for (u32 index = 0; index < LangGetCount(); ++index) {
        const u32 language = LangGetByIndex(index);
        TextCacheSetLanguageFiles(language, ConstTextGetFileIds(language));
    }
}

// Who has waited for one in vain shows English texts in its place.
void UiLanguageTakeLateFiles() {
    if (std::erase_if(s_lateFiles, [](u32 fileId) { return FileExistsId({}, fileId, 0); }))
        FrameSetLanguage(UiLanguageGet(LANGUAGE_USE_TEXT), KEEP_FONTS | TEMPORARY);
}
