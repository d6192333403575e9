/*
 * Builds small text files in a temporary archive and checks what the text decoder makes of them. A
 * test encodes a string id with its arguments, hands the coded text to a decode function and gets
 * the shown text through a callback, often only after TextUpdate has run. MakeFile lays out a
 * file's bytes and the fixture stores them under ids worked out from language and index. The
 * fixture also sets the text cache up for 16 strings a file, so that string 18 is index 2 of the
 * second file. The last test does without the fixture and feeds damaged and very long coded texts
 * to the validator and the decoder.
 */
#include "Text/TextApi.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <map>
#include <string>
#include <vector>

#include "Base/Crypt.h"
#include "Base/File.h"
#include "Base/Io.h"
#include "Base/Prop.h"
#include "Base/Str.h"
#include "Platform/PlatBase.h"
#include "Platform/PlatTime.h"
#include "Text/Lang.h"
#include "Text/TextFile.h"
#include "Text/TextId.h"
#include "Text/TextMarkup.h"

namespace {

using Strings = std::map<u32, std::u16string>;  // by index in the file

std::vector<u8> Bytes(const void* data, std::size_t bytes) {
    const u8* first = static_cast<const u8*>(data);
    return {first, first + bytes};
}

// The layout is header, key material, offsets, texts. There is one more offset than there are
// strings, counted in UTF-16 units from the start of the texts, so string i runs from offset i to
// offset i + 1. A gap in the map becomes an empty string: {1: "a", 2: "secret"} gives count 3 and
// the offsets 0, 0, 1, 7. An empty map gives count 0 and the single offset 0.
std::vector<u8> MakeFile(const Strings& strings, const std::vector<u8>& keyMaterial = {}) {
    const TextFileHeader header{TEXT_FILE_SIGNATURE, TEXT_FILE_VERSION,
                                static_cast<u16>(strings.empty() ? 0 : strings.rbegin()->first + 1),
                                static_cast<u32>(keyMaterial.size())};
    std::vector<u32> offsets{0};
    std::u16string texts;
    for (u32 i = 0; i < header.count; ++i) {
        if (const auto found = strings.find(i); found != strings.end()) texts += found->second;
        offsets.push_back(static_cast<u32>(texts.size()));
    }
    std::vector<u8> body = Bytes(offsets.data(), offsets.size() * 4);
    const std::vector<u8> textBytes = Bytes(texts.data(), texts.size() * 2);
    body.insert(body.end(), textBytes.begin(), textBytes.end());
    std::vector<u8> file = Bytes(&header, sizeof header);
    // Only offsets and texts are encrypted. The header and the key material stay readable in front
    // of them, since the reader needs both to derive the same key.
    if (!keyMaterial.empty()) {
        file.insert(file.end(), keyMaterial.begin(), keyMaterial.end());
        TArray<u8> key, crypted;
        CptKeyDerive(CPT_RC4, keyMaterial, &key);
        const HCryptKey cipher = CptKeyCreate(CPT_RC4, key.Span());
        CptKeyCrypt(cipher, &crypted, body);
        HandleClose(cipher);
        body.assign(crypted.begin(), crypted.end());
    }
    file.insert(file.end(), body.begin(), body.end());
    return file;
}

// Static because the lambda that counts has no captures. The constructor sets it back for each
// test.
u32 s_downloads;

class TextApi : public testing::Test {
protected:
    static constexpr u32 PER_FILE = 16;

    TextApi() {
        std::string name = testing::TempDir() + "TextXXXXXX";
        m_folder = mkdtemp(name.data());
        m_archive = FileOpenArchive(PlatPathFromNative(m_folder + "/t.dat").c_str(), FILE_OPEN_READ | FILE_OPEN_WRITE);
        FileSetDefaultArchive(m_archive);
        s_downloads = 0;
        PropContextSet(m_context);
        TextCacheConfigure([](u32) { ++s_downloads; }, PER_FILE);
    }
    // The folder goes last, after the archive in it is closed. The secure strings are taken back
    // because they would otherwise hold for the next test too.
    ~TextApi() override {
        PropContextSet(nullptr);
        PropContextDestroy(m_context);
        HandleClose(m_archive);
        IoShutdown();
        TextSetSecureStrings(TEXT_NONE, nullptr);
        std::filesystem::remove_all(m_folder);
    }

    // The file ids are language * 100 + index + 1.
    void SetFiles(u32 language, u32 count) {
        std::vector<u32> ids;
        for (u32 i = 0; i < count; ++i)
            ids.push_back(language * 100 + i + 1);
        TextCacheSetLanguageFiles(language, ids);
    }
    void Store(u32 language, u32 index, const std::vector<u8>& data) {
        const HFile file = FileOpenArchiveId(m_archive, language * 100 + index + 1, 0, FILE_OPEN_WRITE);
        FileWrite(file, data);
        HandleClose(file);
    }
    // The second file exists but has no strings, so a test that needs only the first one has no
    // file left to download.
    void Write(u32 language, const Strings& strings) {
        SetFiles(language, 2);
        Store(language, 0, MakeFile(strings));
        Store(language, 1, MakeFile({}));
    }

    std::string m_folder;
    HArchive m_archive;
    PropContext* m_context = PropContextCreate(PROP_CONTEXT_INTERACTIVE);
};

// The text is copied into the vector during the call, so the pointer need not outlive the
// callback.
void Take(void* argument, const char16_t* text) {
    static_cast<std::vector<std::u16string>*>(argument)->push_back(text);
}

// The answer may come within the decode call or from a later TextUpdate. The loop lets at most
// 1000 units of text time pass, well under the 5000 after which a missing file is given up, so the
// files asked for here must be stored.
std::u16string Decode(const char16_t* codedText, decltype(&TextDecode) decode = TextDecode) {
    std::vector<std::u16string> answers;
    decode(codedText, Take, &answers);
    for (u32 i = 0; answers.empty() && i < 1000; ++i) {
        PlatSleep(1);
        TextUpdate(1);
    }
    EXPECT_EQ(answers.size(), 1u);
    return answers.empty() ? u"(nothing)" : answers[0];
}

}  // namespace

// Kinds 1 to 6 fill the places E001 to E006 with numbers. A text of kind 7 and a coded text of
// kind 10 both go to E007, and likewise 8 and 11 to E008, 9 and 12 to E009.
TEST_F(TextApi, FillsAllPlacesOfAText) {
    Write(LANG_ENGLISH, {{2, u"\n"},
                         {4, u"\xE001"},
                         {5, u"\xE001 \xE002 \xE003 \xE004 \xE005 \xE006 | \xE007 \xE008 \xE009"},
                         {6, u"<img fileId=[nosep]\xE001> [Guild] \xE001"},
                         {7, u"\xE007 and \xE007"},
                         {8, u"a \xE00Aking\xE00Bqueen\xE00C of \xE001"},
                         {9, u"\xE000"}});
    // Kind 12 fills E009 with string 7, whose two places both take string 4 with 1000: "1,000 and
    // 1,000". The [nosep] inside an argument is plain text and stays.
    const std::u16string all =
        Decode(TextEncodeIdArgs(5, {{1, 1},
                                    {2, 22},
                                    {3, 333},
                                    {4, 4444},
                                    {5, 55555},
                                    {6, ~0u},
                                    {7, u"plain [nosep]"},
                                    {8, u""},
                                    {12, TextEncodeIdArgs(7, {{10, TextEncodeIdArgs(4, {{TEXT_NUM1, 1000}})}})}}));
    EXPECT_EQ(all, u"1 22 333 4,444 55,555 4,294,967,295 | plain [nosep]  1,000 and 1,000");

    // In the string itself [nosep] vanishes and keeps the separators out of the number after it,
    // but only that one: 192402 first, 192,402 later. Other words in brackets stay.
    EXPECT_EQ(Decode(TextEncodeIdArgs(6, {{1, 192402}})), u"<img fileId=192402> [Guild] 192,402");
    EXPECT_EQ(Decode(TextEncodeIdArgs(9, {{1, 7}})), u"");
    EXPECT_EQ(Decode(TextConcatId(TextEncodeId(TEXT_EMPTY), TEXT_NONE)), u"");
    // Joined parts keep their own arguments, so the same place gives 1 in the first and 2 in the
    // second.
    EXPECT_EQ(Decode(TextConcatIdArgs(TextEncodeIdArgs(4, {{1, 1}}), 4, {{1, 2}})), u"12");
    EXPECT_EQ(Decode(TextEncodeCodedArgs(TextEncodeIdArgs(4, {{1, 1}}), {{1, 3}})), u"3");
    // What nobody has written shows what it would say.
    EXPECT_EQ(Decode(TextEncodeIdArgs(12, {{2, 1000}, {10, TextEncodeId(13)}, {9, u"x"}})), u"[12 1000 x [13]]");

    EXPECT_EQ(Decode(TextEncodeIdArgs(8, {{1, 1}})), u"a king of 1");
    EXPECT_EQ(Decode(TextConcatId(TextEncodeIdArgs(8, {{1, 1}}), TEXT_FEMALE)), u"a queen of 1");
    TextSetSex(1);
    EXPECT_EQ(Decode(TextEncodeIdArgs(8, {{1, 1}})), u"a queen of 1");
    EXPECT_EQ(Decode(TextConcatId(TextEncodeIdArgs(8, {{1, 1}}), TEXT_MALE)), u"a king of 1");
}

// A place filled with text that has a "<" gets <quote=N> in front, N being the length of the text:
// 5 for "We <3", 3 for "<b>". "Ann" needs none. Nothing is added inside a tag, after a <quote>
// that the string already has, or for TEXT_LITERAL. A nested coded text is quoted once, not again
// by the outer string.
TEST_F(TextApi, QuotesInMarkupWhatPeopleWrote) {
    Write(LANG_ENGLISH, {{2, u"<b>\xE007</b> is \xE008"},
                         {3, u"<c=\xE007>[\xE008]</c>"},
                         {4, u"\xE007: <quote>\xE008"},
                         {5, u"\xE007"},
                         {TEXT_LITERAL, u"\xE007"}});
    const auto param = [](u32 kind, const char16_t* text) { return TextParam(kind, text); };
    const TextParam heart = param(TEXT_STR1, u"We <3"), tag = param(TEXT_STR2, u"<b>");
    const char16_t* const nested = TextEncodeIdArgs(5, {heart});
    const struct {
        const char16_t* codedText;
        const char16_t* shown;
    } cases[] = {
        {TextEncodeIdArgs(2, {heart, tag}), u"<b><quote=5>We <3</b> is <quote=3><b>"},
        {TextEncodeIdArgs(2, {param(TEXT_STR1, u"Ann"), param(TEXT_CODED2, nested)}), u"<b>Ann</b> is <quote=5>We <3"},
        {TextEncodeIdArgs(2, {param(TEXT_STR1, u"<quote=9>"), tag}), u"<b><quote=9><quote=9></b> is <quote=3><b>"},
        {TextEncodeIdArgs(3, {param(TEXT_STR1, u"<"), tag}), u"<c=<>[<quote=3><b>]</c>"},
        {TextEncodeIdArgs(4, {heart, param(TEXT_CODED2, nested)}), u"<quote=5>We <3: <quote>We <3"},
        {TextEncodeIdArgs(TEXT_LITERAL, {param(TEXT_STR1, u"<b>")}), u"<b>"},  // is meant
    };
    for (const auto& test : cases)
        EXPECT_EQ(Decode(test.codedText, TextDecodeMarkup), test.shown);
    EXPECT_EQ(Decode(cases[0].codedText), u"<b>We <3</b> is <b>");
}

TEST_F(TextApi, AnswersInTheLanguageOfTheCall) {
    Write(LANG_ENGLISH, {{2, u"English \xE001"}});
    Write(LANG_GERMAN, {{2, u"Deutsch \xE001"}});
    Write(LANG_FRENCH, {{2, u"Français \xE001"}});
    std::vector<std::u16string> answers;
    for (const u32 language : {LANG_FRENCH, LANG_GERMAN, LANG_ENGLISH}) {
        TextSetLanguage(language);
        TextDecode(TextEncodeIdArgs(2, {{1, 1234567}}), Take, &answers);
    }
    // The coded texts are temporary. A request that still waits for its file must get by without
    // them.
    TextReleaseTempBuffers();
    for (u32 i = 0; answers.size() < 3 && i < 1000; ++i) {
        PlatSleep(1);
        TextUpdate(1);
    }
    // The files may be read in any order, so the answers are sorted before they are compared.
    std::sort(answers.begin(), answers.end());
    EXPECT_EQ(answers, (std::vector<std::u16string>{u"Deutsch 1.234.567", u"English 1,234,567",
                                                    u"Français 1\u00A0234\u00A0567"}));
}

TEST_F(TextApi, WaitsForAFileThatIsDownloaded) {
    Write(LANG_ENGLISH, {{2, u"English"}});
    SetFiles(LANG_GERMAN, 2);
    // Reads the English file first. Having it at hand must not answer the German requests below.
    Decode(TextEncodeId(2));
    TextSetLanguage(LANG_GERMAN);
    std::vector<std::u16string> answers, cancelled;
    TextDecode(TextEncodeId(2), Take, &answers);
    TextDecode(TextEncodeId(3), Take, &cancelled);
    TextDecode(TextEncodeId(PER_FILE), Take, &cancelled);
    // A request is known by callback and argument together. This drops both requests for cancelled
    // and leaves the one for answers, though all three use Take.
    TextDecodeCancel(Take, &cancelled);
    // Strings 2 and 3 share the first file and 16 is in the second, so three requests make two
    // downloads.
    EXPECT_EQ(s_downloads, 2u);
    TextUpdate(4999);
    EXPECT_TRUE(answers.empty());
    Store(LANG_GERMAN, 0, MakeFile({{2, u"Deutsch"}}));
    for (u32 i = 0; answers.empty() && i < 1000; ++i) {
        // Text time stands still at 4999, one short of giving up, so only the file that has
        // arrived can bring the answer.
        TextUpdate(0);
        PlatSleep(1);
    }
    EXPECT_EQ(answers, std::vector<std::u16string>{u"Deutsch"});

    // The other one stays away.
    answers.clear();
    TextDecode(TextEncodeId(PER_FILE + 1), Take, &answers);
    TextUpdate(5000);
    EXPECT_EQ(answers, std::vector<std::u16string>{u"[17]"});
    EXPECT_TRUE(cancelled.empty());
    EXPECT_EQ(s_downloads, 2u);
}

// First and Other wait for the same string, so First cancels and decodes while the waiting
// requests are being answered. By then the file is given up and Second is answered inside the
// call, which puts "[3]" before "[2]". The text given to First must survive that nested call.
TEST_F(TextApi, CallbacksMayDecodeAndCancel) {
    SetFiles(LANG_ENGLISH, 1);
    struct Chain {
        std::vector<std::u16string> texts;
        static void First(void* argument, const char16_t* text) {
            Chain* chain = static_cast<Chain*>(argument);
            TextDecodeCancel(Other, argument);
            TextDecode(TextEncodeId(3), Second, argument);
            chain->texts.push_back(text);  // still valid
        }
        static void Second(void* argument, const char16_t* text) { Take(&static_cast<Chain*>(argument)->texts, text); }
        static void Other(void*, const char16_t*) { ADD_FAILURE() << "was cancelled"; }
    } chain;
    TextDecode(TextEncodeId(2), Chain::First, &chain);
    TextDecode(TextEncodeId(2), Chain::Other, &chain);
    TextUpdate(5000);
    EXPECT_EQ(chain.texts, (std::vector<std::u16string>{u"[3]", u"[2]"}));
}

TEST_F(TextApi, TakesNoBrokenFilesAndNoSecretsFromPlainOnes) {
    SetFiles(LANG_ENGLISH, 5);
    const std::vector<u8> good = MakeFile({{1, u"a"}, {2, u"secret"}});
    std::vector<u8> offsets = good;
    // Changes the low byte of the third offset, where string 2 starts, from 1 to 200. That is past
    // its end at 7 and past all the text.
    offsets[sizeof(TextFileHeader) + 8] = 200;
    Store(LANG_ENGLISH, 0, offsets);
    Store(LANG_ENGLISH, 1, {good.begin(), good.end() - 1});
    Store(LANG_ENGLISH, 2, {'Q', 'T'});
    Store(LANG_ENGLISH, 3, good);
    Store(LANG_ENGLISH, 4, MakeFile({{1, u"a"}, {2, u"secret"}}, {1, 2, 3}));
    // One bit a string: 2, 18, 34, 50 and 66 are marked, in three words of 32 bits. The fourth
    // file is well formed but not encrypted, so its marked string is withheld, while the encrypted
    // fifth shows "secret".
    u32 secureBits[3] = {};
    for (u32 file = 0; file < 5; ++file)
        secureBits[(file * PER_FILE + 2) / 32] |= 1u << (file * PER_FILE + 2) % 32;
    TextSetSecureStrings(96, secureBits);
    const std::u16string expected[] = {u"[2]", u"[18]", u"[34]", u"[50]", u"secret"};
    for (u32 file = 0; file < 5; ++file)
        EXPECT_EQ(Decode(TextEncodeId(file * PER_FILE + 2)), expected[file]);
}

TEST(CodedText, NothingThatAServerSendsCanStopTheClient) {
    EXPECT_FALSE(TextValidateCoded(u""));
    const std::u16string good =
        TextEncodeIdArgs(100000, {{1, 0xFFFFFFFF}, {7, u"text"}, {11, TextConcatId(TextEncodeId(2), 3)}, {6, 0}});
    EXPECT_TRUE(TextValidateCoded(good.c_str()));
    // Cut or changed anywhere, it is refused or still harmless.
    u32 accepted = 0;
    for (std::size_t i = 0; i < good.size(); ++i) {
        std::u16string cut = good.substr(0, i);
        for (const char16_t word : {0, 1, 7, 10, 13, 14, 16, 20, 0xFFFF}) {
            std::u16string changed = good;
            // A zero ends the text here for whoever reads it as a C string, so this round is
            // another cut.
            changed[i] = word;
            for (const std::u16string& text : {cut, changed}) {
                if (!TextValidateCoded(text.c_str())) continue;
                ++accepted;
                std::vector<std::u16string> answers;
                TextDecode(text.c_str(), Take, &answers);
                // What the validator accepts must be answered once within the call, as no
                // TextUpdate follows.
                EXPECT_EQ(answers.size(), 1u);
            }
        }
    }
    // Keeps the loop from passing just because everything was refused.
    EXPECT_GT(accepted, 20u);

    // However deep it is nested, and whatever the client puts around it.
    const char16_t* deep = TextEncodeId(2);
    // Each round adds a level and over 500 characters, so some 120 levels are enough. The 20
    // rounds below add 10,000 characters more after the check, as the client would around a text
    // it has already accepted.
    while (StrLen(deep) < 60000)
        deep = TextEncodeIdArgs(2, {{10, deep}, {8, std::u16string(500, u'x').c_str()}});
    EXPECT_TRUE(TextValidateCoded(deep));
    for (u32 i = 0; i < 20; ++i)
        deep = TextEncodeIdArgs(2, {{11, deep}, {7, std::u16string(500, u'x').c_str()}});
    std::vector<std::u16string> answers;
    TextDecode(deep, Take, &answers);
    EXPECT_EQ(answers.size(), 1u);
    TextReleaseTempBuffers();
}
