/*
 * Checks the rules for names, e-mail addresses, passwords and chat text by tables of cases. A row
 * holds what was typed, the expected result and the text that should come back, where '#' takes
 * the place of a character that broke a rule. The validators write into a buffer of the caller,
 * while GmNameNormalize and ConstFilterChatText change the text in place.
 */
#include "Net/GmName.h"

#include <gtest/gtest.h>

#include <string>

#include "Net/GmChatText.h"

namespace {

struct NameCase {
    const char16_t* name;
    u32 mode;
    u32 failed;
    const char16_t* copy;  // null: the name itself
};
struct Names : testing::Test {
    using CheckProc = void (*)(char16_t*, const char16_t*, u32, u32, u32*, u32*);
    // The checkers for character, guild and tag have one signature, so one loop serves them. The
    // copy is compared for refused names too, and a failure prints the name's length and mode.
    static void Check(CheckProc check, std::initializer_list<NameCase> cases) {
        for (const NameCase& test : cases) {
            char16_t copy[40];
            u32 failed, further;
            check(copy, test.name, 40, test.mode, &failed, &further);
            EXPECT_EQ(failed, test.failed) << std::u16string(test.name).size() << " " << test.mode;
            EXPECT_EQ(std::u16string(copy), test.copy ? test.copy : test.name);
        }
    }
};

}  // namespace

TEST_F(Names, AreCheckedByTheRulesOfTheirMode) {
    // Too long a name is cut to 19 characters without a mark, while " Anna  Tarn " keeps its 12
    // and gets a '#' for the leading, the doubled and the trailing space. In mode 4 a trailing
    // space counts against the script, not the form.
    Check(NameCheckCharacter, {
                                  {u"Anna Of The Tarn", 2, 0, nullptr},
                                  {u"An", 2, NAME_RULE_MIN_LENGTH, nullptr},
                                  {u"Anna Of The Tarn Hollow", 2, NAME_RULE_MAX_LENGTH, u"Anna Of The Tarn Ho"},
                                  {u"Anna 4", 2, NAME_RULE_SCRIPT, u"Anna #"},
                                  {u"anna TaRn", 2, NAME_RULE_FORM, u"#nna Ta#n"},
                                  {u" Anna  Tarn ", 2, NAME_RULE_FORM, u"#Anna #Tarn#"},
                                  {u"한국어", 4, 0, nullptr},
                                  {u"한국어 ", 4, NAME_RULE_SCRIPT, u"한국어#"},
                                  {u"Anna", 4, NAME_RULE_SCRIPT, u"####"},
                                  {u"さくらハナ", 3, 0, nullptr},
                              });
    // Guild names are free in their capitals but not in their spaces; in a tag a space already
    // breaks the script rule.
    Check(NameCheckGuild, {{u"Friends of the TARN", 2, 0, nullptr}, {u"Friends ", 2, NAME_RULE_FORM, u"Friends#"}});
    Check(NameCheckTag, {{u"TaRn", 2, 0, nullptr}, {u"A b", 2, NAME_RULE_SCRIPT, u"A#b"}});
    EXPECT_EQ(NameGetModes(TERRITORY_KOREA).size(), 2u);
    EXPECT_EQ(NameGetModes(TERRITORY_UNKNOWN).size(), 1u);
    EXPECT_EQ(NameGetTagModes(TERRITORY_CHINA)[0], 0u);
}

TEST_F(Names, AreWrittenInOneForm) {
    const struct {
        const char16_t *typed, *name;
        u32 result;
    } cases[] = {{u"  anna \t OF the tarn ", u"Anna Of The Tarn", NET_SUCCESS},
                 {u"a 1", u"A 1", NET_ERR_INCOMPLETE},
                 {u"   ", u"", NET_ERR_INCOMPLETE}};
    for (const auto& test : cases) {
        std::u16string name = test.typed;
        EXPECT_EQ(GmNameNormalize(name.data()), test.result);
        // Read up to the terminator, since the string object keeps its old size: the first case
        // shrinks from 21 characters to 16 in place.
        EXPECT_EQ(std::u16string(name.c_str()), test.name);
    }
}

TEST(Accounts, EmailAddressesAreChecked) {
    const struct {
        const char16_t* email;
        u32 flags, result;
        const char16_t* copy;
    } cases[] = {
        {u"anna+1@mail.example.org", 0, NET_SUCCESS, nullptr},
        {u"anna@localhost", 0, NET_ERR_INCOMPLETE, nullptr},
        {u"anna@localhost", EMAIL_ANY_HOST, NET_SUCCESS, nullptr},
        {u"anna.example", 0, NET_ERR_INCOMPLETE, nullptr},
        {u"@example.org", 0, NET_ERR_INCOMPLETE, nullptr},
        {u"", 0, NET_ERR_INCOMPLETE, nullptr},
        {u"anna@example.org.", 0, NET_ERR_CHARACTER, u"anna@example.org#"},
        {u"an na@example.org", 0, NET_ERR_CHARACTER, u"an#na@example.org"},
        {u"anna@exam+ple.org", 0, NET_ERR_CHARACTER, u"anna@exam#ple.org"},
        {u"anna@a@example.org", 0, NET_ERR_CHARACTER, u"anna@a#example.org"},
        {u"anna..b@example.org", 0, NET_ERR_CHARACTER, u"anna.#b@example.org"},
        {u"anna\\tarn", 0, NET_ERR_CHARACTER, u"anna#tarn"},
        {u"anna\\tarn", EMAIL_BACKSLASH_AT | EMAIL_ANY_HOST, NET_SUCCESS, nullptr},
    };
    // An incomplete address comes back unmarked, while a forbidden character becomes '#', as the
    // second '@' or the second of two dots does.
    for (const auto& test : cases) {
        char16_t copy[64];
        EXPECT_EQ(GmEmailValidate(copy, test.email, 64, test.flags), test.result);
        EXPECT_EQ(std::u16string(copy), test.copy ? test.copy : test.email);
    }
    // 60 letters and the 12 characters from the '@' on make 72, more than the buffer of 64 holds.
    const std::u16string longName(60, 'a');
    char16_t copy[64];
    EXPECT_EQ(GmEmailValidate(copy, (longName + u"@example.org").c_str(), 64, 0), u32{NET_ERR_TOO_LONG});
    EXPECT_FALSE(GmPasswordIsValid(u"secret"));
    EXPECT_TRUE(GmPasswordIsValid(u"secret7"));
}

TEST(ChatText, ShowsWhatIsNotAllowed) {
    const struct {
        const char16_t* typed;
        i32 territory;
        u32 allowAll, failures;
        const char16_t* text;
    } cases[] = {
        {u"Grüß dich, Анна!", TERRITORY_INTERNATIONAL, 0, 0, u"Grüß dich, Анна!"},
        {u"한국", TERRITORY_AMERICA, 0, CHAT_FAILURE_TERRITORY, u"##"},
        {u"한국", TERRITORY_KOREA, 0, 0, u"한국"},
        {u"한국", TERRITORY_AMERICA, 1, 0, u"한국"},
        {u"a\n\xD800\x202E", TERRITORY_AMERICA, 1, CHAT_FAILURE_INVALID, u"a###"},
        {u"123456789012345\U0001F600", TERRITORY_AMERICA, 0, CHAT_FAILURE_TOO_LONG, u"123456789012345"},
        {u"Hi \U0001F600", TERRITORY_AMERICA, 0, 0, u"Hi \U0001F600"},
        {u"12345678901234567", TERRITORY_AMERICA, 0, CHAT_FAILURE_TOO_LONG, u"1234567890123456"},
    };
    // The buffer holds 16 units and the terminator. Fifteen digits and a surrogate pair need 17,
    // so the pair is dropped whole and 15 remain, where 17 digits are cut to 16.
    for (const auto& test : cases) {
        char16_t text[17];
        u32 failures;
        EXPECT_EQ(GmChatTextSanitize(text, test.typed, 17, test.territory, test.allowAll, &failures),
                  u32{test.failures ? NET_ERR_CHAT_TEXT : NET_SUCCESS});
        EXPECT_EQ(failures, test.failures);
        EXPECT_EQ(std::u16string(text), test.text);
    }
}

TEST(ChatText, MasksTheWordsOfItsLevel) {
    const std::u16string typed = u"Damn, that SHIT is classic";
    // The strong word is masked at levels 2 and 3, the mild one at 3 alone, and level 4 masks
    // nothing again. "classic" stays, as a word inside another doesn't count.
    const char16_t* const masked[] = {typed.c_str(), typed.c_str(), u"Damn, that **** is classic",
                                      u"****, that **** is classic", typed.c_str()};
    for (u32 level = 0; level < 5; ++level) {
        std::u16string text = typed;
        ConstFilterChatText(text.data(), level);
        EXPECT_EQ(text, masked[level]) << level;
    }
}
