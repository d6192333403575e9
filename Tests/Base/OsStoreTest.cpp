/*
 * Tests the registry, the stored login and the random ids that the program expects from its
 * system. The registry is kept in text files, which the fixture moves to a temporary folder for
 * each test. The login goes through a table of keyring functions, replaced here by a map in
 * memory. Both replacements hold for the whole process and are taken back at the end.
 */
#include "Base/OsStore.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <filesystem>
#include <fstream>
#include <map>
#include <thread>
#include <vector>

#include "Platform/PlatBase.h"

namespace {

class OsRegTest : public testing::Test {
protected:
    void SetUp() override {
        char folder[] = "/tmp/OsRegTestXXXXXX";
        m_folder = mkdtemp(folder);
        PlatRegSetFolder(PlatPathFromNative(m_folder.native()).c_str());
    }
    void TearDown() override {
        // The registry must leave the folder before it is removed.
        PlatRegSetFolder(nullptr);
        std::filesystem::remove_all(m_folder);
    }
    std::filesystem::path m_folder;
    OsRegKey m_user = PlatRegRoot(PLAT_REG_USER);
    OsRegKey m_machine = PlatRegRoot(PLAT_REG_MACHINE);
};

TEST_F(OsRegTest, ValuesKeepTheirTypeAndNamesIgnoreCase) {
    // Backslash, quotes, line break and brackets also have a meaning in the text file, so they
    // survive only if they are escaped on writing and restored on reading.
    const char16_t* const text = u"C:\\Games\\\"Ünicode\"\n[x] = 1";
    OsRegKey key = OsRegCreateKey(m_user, u"Software\\Halcyra\\Ostrevale");
    EXPECT_TRUE(OsRegWriteString(key, u"Path", u"old"));
    // Replaces the value above, because the names differ only in case.
    EXPECT_TRUE(OsRegWriteString(key, u"path", text));
    EXPECT_TRUE(OsRegWriteDword(key, u"", 0xFFFFFFFF));
    OsRegCloseKey(key);

    // The path differs in case from the one created and ends with a separator; both must lead to
    // the same key.
    key = OsRegOpenKey(m_user, u"SOFTWARE\\halcyra\\ostrevale\\");
    char16_t read[64];
    OsRegReadString(key, u"PATH", arrsize(read), read);
    EXPECT_EQ(std::u16string(read), text);
    // The size counts the terminator: room for 4 leaves 3 characters of the text.
    OsRegReadString(key, u"Path", 4, read);
    EXPECT_EQ(std::u16string(read), u"C:\\");
    u32 number;
    EXPECT_TRUE(OsRegReadDword(key, u"", &number));
    EXPECT_EQ(number, 0xFFFFFFFF);
    // Reading a text as a number fails and sets the result to 0, while a number read as text gives
    // an empty string.
    EXPECT_FALSE(OsRegReadDword(key, u"Path", &number));
    EXPECT_EQ(number, 0u);
    OsRegReadString(key, u"", arrsize(read), read);
    EXPECT_EQ(std::u16string(read), u"");
    OsRegDeleteValue(key, u"Path");
    OsRegReadString(key, u"Path", arrsize(read), read);
    EXPECT_EQ(std::u16string(read), u"");
    OsRegCloseKey(key);

    // Buffer and size come in the opposite order from OsRegReadString.
    OsRegReadProgramString(u"Halcyra\\Ostrevale", u"Path", read, arrsize(read));
    EXPECT_EQ(std::u16string(read), u"");

    struct stat info;
    ASSERT_EQ(stat((m_folder / "registry.txt").c_str(), &info), 0);
    EXPECT_EQ(info.st_mode & 0777, 0600u) << "only its owner may read it";
}

TEST_F(OsRegTest, KeysWithSubKeysStayAndTheMachineIsReadOnly) {
    OsRegCloseKey(OsRegCreateKey(m_user, u"Software\\A\\B"));
    OsRegCloseKey(OsRegCreateKey(m_user, u"Software\\A\\C"));
    OsRegKey key = OsRegOpenKey(m_user, u"Software\\A");
    EXPECT_EQ(PlatRegList(key), (std::vector<std::u16string>{u"B", u"C"}));
    // Deleting returns 0 on success, and a key goes only after its last sub-key.
    EXPECT_NE(OsRegDeleteKey(m_user, u"Software\\A"), 0u);
    EXPECT_EQ(OsRegDeleteKey(key, u"B"), 0u);
    EXPECT_EQ(OsRegDeleteKey(key, u"C"), 0u);
    EXPECT_EQ(OsRegDeleteKey(m_user, u"Software\\A"), 0u);
    EXPECT_FALSE(OsRegWriteDword(key, u"late", 1));  // the key is gone, and must not come back
    OsRegCloseKey(key);
    EXPECT_FALSE(OsRegOpenKey(m_user, u"Software\\A"));

    // The program can't create keys for the machine, so the test writes the file by hand. This
    // also fixes its format: a bracketed line with the full path, then quoted names and values.
    std::ofstream(m_folder / "machine-registry.txt")
        << "[Software]\n[Software\\DirectSong]\n\"MusicPath\" = \"/music\"\n";
    EXPECT_FALSE(OsRegCreateKey(m_machine, u"Software"));
    char16_t path[64];
    OsRegReadProgramString(u"DirectSong", u"MusicPath", path, arrsize(path));
    EXPECT_EQ(std::u16string(path), u"/music");
}

// Four threads, each with its own open key, add ten values to the same key. A writer that saved an
// older copy of the file would wipe out what the others had added meanwhile.
TEST_F(OsRegTest, ProgramsThatWriteAtTheSameTimeLoseNothing) {
    std::vector<std::thread> writers;
    for (u32 i = 0; i < 4; ++i)
        writers.emplace_back([this, i] {
            OsRegKey key = OsRegCreateKey(m_user, u"Shared");
            // The letter runs from a to j and the digit is the thread's number, so no two threads
            // share a name and 40 values must be there.
            for (char16_t name[] = u"a0"; name[0] < 'k'; ++name[0]) {
                name[1] = static_cast<char16_t>('0' + i);
                EXPECT_TRUE(OsRegWriteDword(key, name, i));
            }
            OsRegCloseKey(key);
        });
    for (std::thread& writer : writers)
        writer.join();
    OsRegKey key = OsRegOpenKey(m_user, u"Shared");
    u32 count = 0;
    for (char16_t name[] = u"a0"; name[0] < 'k'; ++name[0])
        for (name[1] = '0'; name[1] < '4'; ++name[1]) {
            u32 number;
            count += OsRegReadDword(key, name, &number);
        }
    EXPECT_EQ(count, 40u);
    OsRegCloseKey(key);
}

// ---- Credentials ----
std::map<std::u16string, std::pair<std::u16string, std::string>> s_keyring;
// The entries read, write and delete a login. They can't capture anything, so the map lies
// outside. The secret travels as bytes with a length, and the user and secret are lent to the
// callback only while it runs.
constexpr PlatKeyring KEYRING = {
    [](const char16_t* target, PlatSecretProc found, void* argument) {
        const auto entry = s_keyring.find(target);
        if (entry == s_keyring.end()) return false;
        const auto& [user, secret] = entry->second;
        found(argument, user.c_str(), secret.data(), static_cast<u32>(secret.size()));
        return true;
    },
    [](const char16_t* target, const char16_t* user, const void* secret, u32 bytes) {
        s_keyring[target] = {user, {static_cast<const char*>(secret), bytes}};
        return true;
    },
    [](const char16_t* target) { return s_keyring.erase(target) == 1; },
};

std::u16string ReadLogin() {
    // This text stays if the callback never runs, which keeps that case apart from a missing
    // login, reported by a null credential.
    std::u16string login = u"not called";
    OsCredRead(
        [](const OsCredential* credential, void* userData) {
            std::u16string& login = *static_cast<std::u16string*>(userData);
            login = credential ? std::u16string(credential->userName) + u"/" + credential->secret : u"none";
        },
        &login);
    return login;
}

TEST(OsCred, OneLoginIsKeptForTheProduct) {
    PlatKeyringSet(&KEYRING);
    EXPECT_EQ(ReadLogin(), u"none");
    EXPECT_TRUE(OsCredWrite(u"me@example.com", u"pässword", nullptr, nullptr));
    EXPECT_EQ(ReadLogin(), u"me@example.com/pässword");
    // The secret is stored in units of two bytes, so taking one away leaves an odd length that
    // can't be read as text.
    s_keyring.begin()->second.second.pop_back();
    EXPECT_EQ(ReadLogin(), u"none") << "half a character is no secret";
    bool result = false;
    OsCredDelete([](bool done, void* out) { *static_cast<bool*>(out) = done; }, &result);
    EXPECT_TRUE(result);
    // Nothing is left to delete, and the callback may be omitted.
    EXPECT_FALSE(OsCredDelete(nullptr, nullptr));
    PlatKeyringSet(nullptr);
}

TEST(OsGuid, IsRandom) {
    Guid first, second;
    EXPECT_TRUE(OsCreateGuid(&first));
    EXPECT_TRUE(OsCreateGuid(&second));
    EXPECT_FALSE(first == second);
    // The top four bits of this field hold the version of the id, and 4 means made from random
    // numbers.
    EXPECT_EQ(first.data3 >> 12, 4);
}

}  // namespace
