/*
 * Looks up fixups by the hash of a word, the language and the position, and checks the type found
 * or that there is none.
 */
#include "Text/TextFixup.h"

#include <gtest/gtest.h>

#include "Base/Str.h"

TEST(TextFixup, DependsOnLanguageAndPosition) {
    const struct {
        u32 hash, language, position;
        i32 type;  // -1: none
    } cases[] = {
        {0x33A5EAC2, LANG_FRENCH, 0, 3},   {0x33A5EAC2, LANG_KOREAN, 0, -1},
        {0x33A5EAC2, LANG_FRENCH, 1, -1},  {0x9BB7CEB3, LANG_GERMAN, 0, 3},
        {0x9BB7CEB3, LANG_ENGLISH, 1, 4},  {0x9BB7CEB3, TEXT_FIXUP_ANY_LANGUAGE, TEXT_FIXUP_ANYWHERE, 3},
        {0x0477E01A, LANG_POLISH, 1, 4},   {0, LANG_ENGLISH, 0, -1},
        {0xFFFFFFFF, LANG_ENGLISH, 0, -1},
    };
    // One hash can have several entries: 0x9BB7CEB3 gives 3 at position 0 in German but 4 at
    // position 1 in English.
    for (const auto& c : cases) {
        const TextFixup* fixup = TextFixupFind(c.hash, c.language, c.position);
        EXPECT_EQ(fixup ? static_cast<i32>(fixup->type) : -1, c.type) << c.hash << " " << c.language;
    }
    const TextFixup* fixup = TextFixupFind(StrHashI(u"nosep"), LANG_ENGLISH, TEXT_FIXUP_BEFORE_PARAMETER);
    ASSERT_TRUE(fixup);
    EXPECT_EQ(fixup->type, TEXT_FIXUP_NUMBER);
}
