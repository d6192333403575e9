#include "Text/Lang.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <set>
#include <string>

#include "Text/ConstKey.h"
#include "Text/TextId.h"

TEST(Lang, EveryListedLanguageHasNamesOfItsOwn) {
    std::set<u32> languages, names;
    for (u32 i = 0; i < LangGetCount(); ++i) {
        const u32 language = LangGetByIndex(i);
        languages.insert(language);
        names.insert({LangGetNameText(language), LangGetShortNameText(language)});
    }
    EXPECT_EQ(languages.size(), LangGetCount());
    EXPECT_EQ(names.size(), 2 * LangGetCount());
    EXPECT_FALSE(names.contains(TEXT_NONE));
    EXPECT_EQ(LangGetNameText(11), TEXT_NONE);
}

TEST(Lang, WhoseLanguageNobodyHasWrittenInGetsEnglish) {
    const char* const old = std::getenv("LC_ALL");
    const std::string kept = old ? old : "";
    for (const auto& [locale, language] : {std::pair{"fr_FR.UTF-8", LANG_ENGLISH}, {"de_CH.UTF-8", LANG_GERMAN}}) {
        setenv("LC_ALL", locale, 1);
        EXPECT_EQ(LangGetDefault(), language) << locale;
    }
    setenv("LC_ALL", kept.c_str(), 1);
}

TEST(ConstKey, NoCommandHasMoreKeysThanThePlayerSees) {
    // A command with two keys is meant to have them: the arrows beside the letters, a key for screenshots that
    // desktops leave to the game, and one for the options that types nothing at the login.
    std::multiset<u32> commands;
    for (const u32 command : ConstKeyGetDefaultBindings())
        if (command >= CONST_KEY_FIRST) commands.insert(command);
    for (const u32 command : commands) {
        const bool hasTwo = command == CONST_KEY_FORWARD || command == CONST_KEY_BACKWARD ||
                            command == CONST_KEY_TURN_LEFT || command == CONST_KEY_TURN_RIGHT ||
                            command == CONST_KEY_SCREENSHOT || command == CONST_KEY_OPTIONS;
        EXPECT_EQ(commands.count(command), hasTwo ? 2u : 1u) << command;
    }
    EXPECT_EQ(ConstKeyGetDefaultBindings()[KEY_UNKNOWN], u32{KEY_UNKNOWN});
}
