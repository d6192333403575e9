/*
 * Pins down the string functions for 8-bit and 16-bit characters, from copying, searching and
 * printing to numbers, tokens and encodings. Most cases sit at an edge: a buffer that is one too
 * small, a number out of range, broken UTF-8, a format that doesn't fit its arguments. Where a
 * function writes to a buffer, the size it is given counts the terminating zero, and the length it
 * returns does not. The print helpers below turn StrPrintf's result into a string, so that a whole
 * line can be compared at once.
 */
#include "Base/Str.h"

#include <gtest/gtest.h>

#include <cmath>
#include <string>

#include "Platform/PlatBase.h"

namespace {

// The limit may be smaller than the buffer but not larger than its 256. The length returned has to
// be that of the text really written, not of the text that would have been needed, as snprintf has
// it.
template <class... Args>
std::string Print8(u32 chars, const char* format, const Args&... args) {
    char buffer[256];
    const u32 length = StrPrintf(buffer, chars, format, args...);
    EXPECT_EQ(length, StrLen(buffer));
    return buffer;
}
template <class... Args>
std::u16string Print16(const char16_t* format, const Args&... args) {
    char16_t buffer[256];
    StrPrintf(buffer, format, args...);
    return buffer;
}

}  // namespace

TEST(Str, CopiesAndAppendsWhatFits) {
    char16_t text[8] = u"1234567";
    StrCopy(text, u"abcde", 3);
    EXPECT_EQ(text, std::u16string(u"ab"));
    // The size is that of the whole buffer, not of what is added: 5 holds ab, two more characters
    // and the zero.
    StrAppend(text, u"xyz", 5);
    EXPECT_EQ(text, std::u16string(u"abxy"));
    StrCopy(text, u"abcde", 1);
    EXPECT_EQ(text, std::u16string());
    // Has no zero within its size, so there is no end to append to: the d is dropped and the last
    // character gives way to a zero.
    char brim[3] = {'a', 'b', 'c'};
    StrAppend(brim, "d", 3);
    EXPECT_STREQ(brim, "ab");
    char16_t lower[4];
    // Only A to Z are lowered, so the Ä stays, and the D no longer fits.
    StrCopyLower(lower, u"ÄBCD", 4);
    EXPECT_EQ(lower, std::u16string(u"Äbc"));
    char digits[3];
    // A number that is too long loses its last digits.
    EXPECT_EQ(StrFromU64(digits, 3, 12345), 2u);
    EXPECT_STREQ(digits, "12");
    char16_t all[32];
    EXPECT_EQ(StrFromU64(all, 32, 0xFFFFFFFFFFFFFFFF), 20u);
    EXPECT_EQ(all, std::u16string(u"18446744073709551615"));
}

TEST(Str, ComparesWithinALimitAndWithoutCase) {
    EXPECT_EQ(StrCmp("abc", "abd", 2), 0);
    EXPECT_EQ(StrCmp("a", "ab"), -1);
    EXPECT_EQ(StrCmp("\xE9", "a"), -1);  // 8-bit characters have a sign
    // The same value is 233 in 16 bits, above the 97 of an a, but -23 as a signed 8-bit character.
    EXPECT_EQ(StrCmp(u"\xE9", u"a"), 1);
    EXPECT_EQ(StrCmpI(u"Keel", u"kEEL"), 0);
    // Case is ignored for A to Z only, so these two differ.
    EXPECT_EQ(StrCmpI(u"Ä", u"ä"), -1);
    EXPECT_EQ(StrHashI(u"abc"), StrHashI(u"ABC"));
    EXPECT_NE(StrHash(u"abc"), StrHash(u"ABC"));
    EXPECT_EQ(StrHash(""), 0x325D1EAEu);
}

TEST(Str, Finds) {
    const char* text = "one two";
    EXPECT_EQ(StrChr(text, 'o', 1), text);
    // The limit covers indexes 0 to 3, and the t is at 4.
    EXPECT_EQ(StrChr(text, 't', 4), nullptr);
    // The terminating zero can be searched for as well.
    EXPECT_EQ(StrChr(text, 0), text + 7);
    EXPECT_EQ(StrRChr(text, 'o'), text + 6);
    EXPECT_EQ(StrRChr("", 'o'), nullptr);
    EXPECT_EQ(StrStr(text, ""), text);
    EXPECT_EQ(StrStr(text, "Two"), nullptr);
    EXPECT_EQ(StrStrI(text, "Two"), text + 4);
}

TEST(Str, PrintsEveryConversion) {
    EXPECT_EQ(Print8(4, "%d", 12345), "123");
    EXPECT_EQ(Print8(6, "%d", 12345), "12345");
    const u32 none = 0;
    EXPECT_EQ(Print8(256, "%d %u %i|%5d|%-5d|%05d|%+d|% d", -1, 4000000000u, none, 42, 42, -42, 7, 7),
              "-1 4000000000 0|   42|42   |-0042|+7| 7");
    EXPECT_EQ(Print8(256, "%x %X %#x %08x %.3u %llu", 0xBEEFu, 0xBEEFu, 255, 0x1234, 7u, 1ull << 40),
              "beef BEEF 0xff 00001234 007 1099511627776");
    // A negative int is read as 32 bits, not widened to 64 first.
    EXPECT_EQ(Print8(256, "%u %x", -1, -1), "4294967295 ffffffff");
    // Rounding may carry into a new digit: 99.95 becomes 100.0, which fills the width of 5. The
    // sign counts towards the width, so -003.142 has 8 characters.
    EXPECT_EQ(Print8(256, "%f %.2f %08.3f %g %5.1f%%", 1.5, 2.345f, -3.14159, 0.1, 99.95),
              "1.500000 2.35 -003.142 0.1 100.0%");
    EXPECT_EQ(Print8(256, "%s %S|%6s|%-4s|%.2s|%.*s|%c%c", "a", u"b", "cd", "ef", "ghi", 1, "jkl", 'm', u'n'),
              "a b|    cd|ef  |gh|j|mn");
    // Here %s takes narrow text in a 16-bit format, and further down it takes 16-bit text: the
    // type of the argument decides, not the letter.
    EXPECT_EQ(Print16(u"%s %S %c", "narrow", u"wide", 'x'), u"narrow wide x");
    EXPECT_EQ(Print8(256, "%p", static_cast<const void*>(nullptr)), "0000000000000000");
    // Without a zero at the end this can't be read as text, so %p has to print the address, as it
    // does for a void pointer.
    const char bytes[] = {'n', 'o', ' ', 'e', 'n', 'd'};
    EXPECT_EQ(Print8(256, "%p", bytes), Print8(256, "%p", static_cast<const void*>(bytes)));
}

TEST(Str, SurvivesFormatsThatDontFitTheirArguments) {
    // The argument's type wins over the letter, so 5 prints under %s and text under %d and %f. A
    // conversion with no argument left prints nothing, and neither does a single % at the end.
    EXPECT_EQ(Print8(256, "%s %d %f|%s|%d|%", 5, "text", "text", static_cast<const char*>(nullptr)),
              "5 text text|(null)||");
    // The huge width stops at the buffer: seven spaces and the zero fill the 8, and the digit is
    // never reached.
    EXPECT_EQ(Print8(8, "%99999999999d", 1), "       ");
}

TEST(Str, AppendsToAGrowableString) {
    TArray<char16_t> text;
    StrAppendPrintf(text, u"%s", "head ");
    std::u16string want = u"head ";
    for (u32 i = 0; i < 200; ++i) {
        StrAppendPrintf(text, u"%u,", i);
        want += Print16(u"%u,", i);
    }
    const std::u16string longer(5000, u'x');
    StrAppendPrintf(text, u"%s", longer.c_str());
    EXPECT_EQ(text.Data(), want + longer);
    // Count includes the zero, of which there is only one, because each append starts on top of
    // the old one.
    EXPECT_EQ(text.Count(), want.size() + longer.size() + 1);
}

TEST(Str, ReadsNumbers) {
    const char* end;
    EXPECT_EQ(StrToInt(" -12x", &end), -12);
    EXPECT_STREQ(end, "x");
    EXPECT_EQ(StrToInt("0x1F", nullptr), 31);
    // The prefix counts only when a hexadecimal digit follows. Otherwise the number is the 0
    // alone, and the end is at the x.
    EXPECT_EQ(StrToInt("0xg", &end), 0);
    EXPECT_STREQ(end, "xg");
    EXPECT_EQ(StrToInt("none", &end), 0);
    EXPECT_STREQ(end, "none");
    // Signed numbers out of range stop at the nearest limit, while -1 read as unsigned below wraps
    // round to the largest value.
    EXPECT_EQ(StrToInt("99999999999"), 0x7FFFFFFF);
    EXPECT_EQ(StrToInt("-99999999999"), -0x7FFFFFFF - 1);
    EXPECT_EQ(StrToUnsigned(u"4294967295"), 0xFFFFFFFFu);
    EXPECT_EQ(StrToUnsigned(u"-1"), 0xFFFFFFFFu);
    EXPECT_EQ(StrToInt64("-9223372036854775808"), INT64_MIN);
    EXPECT_EQ(StrToUnsigned(u"ff", nullptr, 16), 255u);

    // taken is how many characters belong to the number. An e without digits is left over, so 2e
    // takes 1; a comma ends the number; 1e99 is too large for an f32 and becomes infinity.
    struct {
        const char16_t* text;
        f32 value;
        u32 taken;
    } const floats[] = {{u"1.5", 1.5f, 3}, {u" -.25e1z", -2.5f, 7}, {u"2e", 2.f, 1},
                        {u".", 0.f, 0},    {u"1e99", INFINITY, 4},  {u"3,5", 3.f, 1}};
    for (const auto& row : floats) {
        const char16_t* at;
        EXPECT_EQ(StrToFloat(row.text, &at), row.value);
        EXPECT_EQ(at, row.text + row.taken);
    }
}

TEST(Str, ReadsAndWritesGuids) {
    Guid guid;
    // The groups may be divided in another way than usual, and 0x may stand in front; writing
    // gives the usual form.
    EXPECT_TRUE(GuidFromString(&guid, "0x00112233-4455-6677-8899AABB-CCDDEEFF"));
    char16_t text[40];
    GuidToString(guid, 40, text);
    EXPECT_EQ(text, std::u16string(u"00112233-4455-6677-8899-AABBCCDDEEFF"));
    // One bad digit at the very end has to clear the whole guid, not leave the digits read so far.
    EXPECT_FALSE(GuidFromString(&guid, "00112233-4455-6677-8899-AABBCCDDEEFg"));
    EXPECT_EQ(guid, Guid{});
}

TEST(Str, SplitsALineIntoTokens) {
    // The quote is among the delimiters here. Quoted text is one token, which keeps its spaces and
    // may be empty, and it ends at the closing quote, so d follows without a space.
    const char16_t* cursor = u"a \"b c\" \"\"d";
    char16_t token[8];
    for (const char16_t* want : {u"a", u"b c", u"", u"d"}) {
        EXPECT_TRUE(StrTokenize(&cursor, token, 8, u" \""));
        EXPECT_EQ(token, std::u16string(want));
    }
    EXPECT_FALSE(StrTokenize(&cursor, token, 8, u" \""));

    cursor = u"abcdef \"open";
    EXPECT_TRUE(StrTokenize(&cursor, token, 4, u" "));
    EXPECT_EQ(token, std::u16string(u"abc"));  // cut, but passed whole
    TArray<char16_t> word;
    // The quote isn't a delimiter this time, so it stays in the word.
    EXPECT_TRUE(StrTokenize(&cursor, &word, u" "));
    EXPECT_EQ(word.Data(), std::u16string(u"\"open"));
}

TEST(Str, ConvertsUtf8) {
    char bytes[4];
    // The é takes two bytes, and the zero makes 3. With only 2 nothing is written, as half a
    // character would be invalid.
    EXPECT_EQ(StrToUtf8(bytes, u"é", 3), 2u);
    EXPECT_STREQ(bytes, "\xC3\xA9");
    EXPECT_EQ(StrToUtf8(bytes, u"é", 2), 0u);
    // 1 + 2 + 3 bytes and the zero.
    EXPECT_EQ(StrUtf8Bytes(u"aé€"), 7u);

    char16_t units[8];
    // The stray 0x80 and the 0xF0 that begins nothing valid are skipped, without taking the
    // character behind them along.
    EXPECT_EQ(StrFromUtf8(units, "a\x80\xF0€b", 8), 3u);
    EXPECT_EQ(units, std::u16string(u"a€b"));
    EXPECT_EQ(StrFromUtf8(units, "a\xE2\x82", 8), 1u);
    // The last argument limits the bytes read, the one before it the units written.
    EXPECT_EQ(StrFromUtf8(units, "abc", 8, 2), 2u);
    EXPECT_EQ(StrFromUtf8(units, "abc", 3), 2u);
}

TEST(Str, ConvertsToTheCodePageOfTheUser) {
    char16_t wide[4];
    EXPECT_EQ(OsStrToWide(wide, "0123456789", 4), 3u);
    EXPECT_EQ(wide, std::u16string(u"012"));

    // The first three pages use one byte for their character, the others two. The same 中 has
    // different bytes in 950 and 936, so mixed up tables would show.
    struct {
        u32 page;
        char16_t unit;
        const char* bytes;
    } const rows[] = {{1252, u'€', "\x80"},     {1250, u'ł', "\xB3"},     {1251, u'я', "\xFF"},
                      {932, u'あ', "\x82\xA0"}, {949, u'가', "\xB0\xA1"}, {950, u'中', "\xA4\xA4"},
                      {936, u'中', "\xD6\xD0"}};
    for (const auto& row : rows) {
        const auto page = std::make_unique<CPlatCodePage>(row.page);
        char out[3] = {};
        char bytes[2];
        // Encode answers how many bytes it wrote. The zeros in out, which is one longer, end the
        // string.
        std::copy_n(bytes, page->Encode(row.unit, bytes), out);
        EXPECT_STREQ(out, row.bytes) << row.page;
        const char* cursor = row.bytes;
        EXPECT_EQ(page->Decode(cursor), row.unit);
        EXPECT_FALSE(*cursor);
    }
    const CPlatCodePage japanese(932);
    // A first byte whose second is missing gives a question mark, and the cursor must stop at the
    // zero, not behind it.
    const char* cut = "\x82";
    EXPECT_EQ(japanese.Decode(cut), u'?');
    EXPECT_FALSE(*cut);
}

TEST(Str, KnowsItsCharacters) {
    EXPECT_EQ(CharToLower(u'Ö'), u'ö');
    // 0xD7 is the multiplication sign, which has no lower case although it stands among capitals.
    // 0xDE is the capital Þ, and it is expected to stay as it is too.
    EXPECT_EQ(CharToLower(0xD7), 0xD7);
    EXPECT_EQ(CharToLower(0xDE), 0xDE);
    EXPECT_TRUE(CharIsLetter(u'ж'));
    EXPECT_FALSE(CharIsLetter(u'1'));
    EXPECT_EQ(CharGetRange(0), 0);
    EXPECT_EQ(CharGetRange(0x7F), -1);
    // The last character of its range: the next one belongs to none and gives -1.
    EXPECT_EQ(CharGetRange(0xFFE6), 16);
    EXPECT_EQ(CharGetRange(0xFFE7), -1);
}
