#include <gtest/gtest.h>

#include <algorithm>
#include <string>

#include "Base/Str.h"
#include "Text/ConstSealedDeck.h"
#include "Text/ConstSkill.h"
#include "Text/ConstTxtEmb.h"
#include "Text/Lang.h"
#include "Text/TxtEmbInternal.h"

TEST(ConstTxtEmb, TranslationsTakeTheSameValues) {
    const auto values = [](const char16_t* text) {  // "%u%u%S"
        std::string found;
        for (; *text; ++text)
            if (*text == u'%') found += static_cast<char>(text[1]);
        return found;
    };
    for (u32 language = 0; language < LANGUAGES; ++language) {
        for (const TxtEmb& row : TxtEmbGetTranslation(language)) {
            char16_t english[1024];
            OsStrToWide(english, ConstTxtEmbGet(row.id), arrsize(english));
            EXPECT_EQ(values(row.text), values(english)) << row.id << " in " << language;
        }
    }
}

TEST(ConstSealedDeck, HoldsSoManySkillsOfEachProfession) {
    constexpr u32 SEED = 5, PROFESSION = 1;
    SealedDeckRules rules{.count = 3};
    TArray<u32> deck, again;
    ConstSealedDeckBuild(&deck, SEED, rules);
    u32 count = 0, known = 0;
    for (const u32 skill : deck)
        count += ConstSkillGetData(skill).profession == PROFESSION;
    EXPECT_EQ(count, rules.count);
    for (u32 skill = 1; skill < SKILLS; ++skill)
        for (const bool isElite : {false, true})
            known += ConstSealedDeckHasSkill(skill, SEED, PROFESSION, isElite);
    EXPECT_EQ(known, rules.count);

    ConstSealedDeckBuild(&again, SEED + 1, rules);
    EXPECT_FALSE(std::ranges::equal(again, deck));
    ConstSealedDeckBuild(&again, SEED, rules);
    EXPECT_TRUE(std::ranges::equal(again, deck));
    for (bool& hasChapter : rules.hasChapter)
        hasChapter = false;
    ConstSealedDeckBuild(&again, SEED, rules);
    EXPECT_TRUE(again.IsEmpty());
}
