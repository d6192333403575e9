#include "Base/Profile.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <string>

#include "Base/Log.h"
#include "Base/Path.h"
#include "Platform/PlatFile.h"

namespace {

class Profile : public testing::Test {
protected:
    ~Profile() override {
        HandleClose(m_profile);
        LogQueueDestroy(m_log);
    }
    std::u16string Get(const char16_t* section, const char16_t* key, u32 index = 0) const {
        return ProfileGetString(m_profile, section, key, u"-", index);
    }
    std::u16string Logged() const {
        const char16_t* text = LogQueueRead(m_log, nullptr);
        return text ? text : u"";
    }
    // Sections and their keys, in order.
    static std::u16string Names(HProfile profile) {
        std::u16string names;
        const HProfSectionEnum sections = ProfileSectionEnumCreate(profile);
        while (const char16_t* section = ProfileSectionEnumNext(sections)) {
            names.append(u"[").append(section).append(u"]");
            const HProfKeyEnum keys = ProfileKeyEnumCreate(profile, section);
            while (const char16_t* key = ProfileKeyEnumNext(keys))
                names.append(key).append(u" ");
            HandleClose(keys);
        }
        HandleClose(sections);
        return names;
    }

    HProfile m_profile = ProfileCreate();
    LogQueue* m_log = LogQueueCreate(0);
};

}  // namespace

TEST_F(Profile, ReadsSectionsKeysAndValues) {
    ProfileAddText(m_profile,
                   u"\xFEFF;comment\r\n"
                   u"early = 1\r\n"
                   u"[ Two words ] list = 1 , 2 ,3  ; the rest\n"
                   u"first=,a\n"
                   u"quoted = \"a, b\" , x;y, \" in \"out \" \", last ,\n"
                   u"lines = \"one\r\ntwo\"\n"
                   u"bare\n"
                   u"inner blanks  = ;none\n"
                   u"list = 9\n"
                   u"[ two WORDS ]\n"
                   u"LIST=,,,4\n"
                   u"[]late=1\n"
                   u"[cut]end = value  ");
    EXPECT_EQ(Names(m_profile), u"[]early late [ Two words ]list first quoted lines bare inner blanks [cut]end ");
    const char16_t* section = u" two words ";
    EXPECT_EQ(Get(u"", u"early"), u"1");
    EXPECT_EQ(Get(section, u"list", 0), u"-");  // set to nothing by the last line
    EXPECT_EQ(ProfileGetInt(m_profile, section, u"List", 0, 2), 0);
    EXPECT_EQ(Get(section, u"list", 3), u"4");
    EXPECT_EQ(Get(section, u"first", 0), u"-");
    EXPECT_EQ(Get(section, u"first", 1), u"a");
    EXPECT_EQ(Get(section, u"quoted", 0), u"a, b");
    EXPECT_EQ(Get(section, u"quoted", 1), u"x;y");
    EXPECT_EQ(Get(section, u"quoted", 2), u" in out  ");
    EXPECT_EQ(Get(section, u"quoted", 3), u"last");
    EXPECT_EQ(Get(section, u"quoted", 4), u"-");
    EXPECT_EQ(Get(section, u"lines"), u"one\ntwo");
    EXPECT_EQ(Get(section, u"bare"), u"-");
    EXPECT_EQ(Get(section, u"inner blanks"), u"-");
    EXPECT_EQ(Get(u"cut", u"end"), u"value");
    EXPECT_EQ(Get(u"none", u"end"), u"-");
}

TEST_F(Profile, ReadsNumbersAndComplains) {
    ProfileAddText(m_profile, u"\xFEFFn=12ab, 0x10, 010, ab, -5, 1.5 , \"7 \"");
    const auto unsignedAt = [&](u32 index) { return ProfileGetUnsigned(m_profile, u"", u"n", 99, index); };
    EXPECT_EQ(ProfileGetInt(m_profile, u"", u"n", 99), 12);
    EXPECT_EQ(Logged(), u"The profile string []:n:'12ab' contains trailing non-whitespace characters.");
    EXPECT_EQ(unsignedAt(1), 16u);
    EXPECT_EQ(unsignedAt(2), 8u);
    EXPECT_EQ(unsignedAt(6), 7u);
    EXPECT_EQ(unsignedAt(7), 99u);
    EXPECT_EQ(Logged(), u"");
    EXPECT_EQ(ProfileGetInt(m_profile, u"", u"n", 99, 3), 99);
    EXPECT_EQ(Logged(), u"The profile string []:n:'ab' is not a valid integer.");
    EXPECT_EQ(ProfileGetInt(m_profile, u"", u"n", 99, 4), -5);
    EXPECT_EQ(ProfileGetFloat(m_profile, u"", u"n", 99, 5), 1.5f);
    EXPECT_EQ(Logged(), u"");
    ProfileAddText(m_profile, u"n=1");
    EXPECT_EQ(Logged(), u"Profile: Invalid unicode file");
}

TEST_F(Profile, SavesWhatItReadsBack) {
    const std::u16string path = PlatFolderGetTemp() + u"\\Profile" + PlatFromUtf8(std::to_string(getpid())) + u".ini";
    EXPECT_FALSE(ProfileAddFile(m_profile, path.c_str()));
    const char16_t* const values[] = {u"plain", u"", u" edges ", u"a, b", u"x ;y", u"two\nlines", u"quote\"d"};
    for (u32 i = 0; i < std::size(values); ++i)
        ProfileSetString(m_profile, u"Second", u"Values", values[i], i);
    ProfileSetUnsigned(m_profile, u"First", u"n", 4000000000, 1);
    ProfileSetString(m_profile, u"Second", u"last", std::u16string(10000, u'x').c_str());
    EXPECT_TRUE(ProfileSave(m_profile, path.c_str()));

    const HProfile read = ProfileCreate();
    EXPECT_TRUE(ProfileAddFile(read, path.c_str()));
    const HProfile beside = ProfileCreate();  // as another program does at the same time
    EXPECT_TRUE(ProfileAddFile(beside, path.c_str()));
    HandleClose(beside);
    EXPECT_EQ(Names(read), u"[Second]Values last [First]n ");
    for (u32 i = 0; i < std::size(values) - 1; ++i)
        EXPECT_EQ(ProfileGetString(read, u"second", u"values", u"", i), std::u16string(values[i]));
    EXPECT_EQ(ProfileGetString(read, u"Second", u"Values", u"", 6), std::u16string(u"quoted"));
    EXPECT_EQ(ProfileGetUnsigned(read, u"First", u"n", 0, 1), 4000000000u);
    EXPECT_EQ(StrLen(ProfileGetString(read, u"Second", u"last", u"")), 10000u);
    HandleClose(read);
    EXPECT_TRUE(PathDeleteFile(path.c_str()));
}
