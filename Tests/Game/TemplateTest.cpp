/*
 * Checks the text codes that stand for a set of skills or of equipment, and the files in which
 * such sets are kept. The code tests turn data into text and back and compare whole structures,
 * then offer texts that are no codes. The file test takes the store through a life in a fresh home
 * folder: load, save, list, unload, load again and rename. Outcomes show in an error value and in
 * the messages to the interface, whose order counts.
 */
#include <cstdlib>
#include <filesystem>

#include "Game/Account/AcctCliTemplate.h"
#include "Game/GameRun.h"
#include "Setup/InInstall.h"
#include "Text/ConstSkill.h"

namespace {

// A warden who has learned some mending.
constexpr AccountTemplateDataSkill SKILL_DATA{1, 3, 3, {0, 1, 5}, {9, 12, 4}, {1, 2, 3, 9, 17, 0, 0, 21}};

// Copies the raw bytes into a string, zeros included because the length is given. Comparing two
// such strings compares the whole structures, so a decoder must also fill the entries beyond the
// counts.
std::string ToHex(const void* data, u32 bytes) {
    return {static_cast<const char*>(data), bytes};
}

}  // namespace

TEST(Template, CodesCarryWhatTheyStandFor) {
    const std::u16string code = AccountCliTemplateEncodeSkills(SKILL_DATA);
    EXPECT_EQ(AcctCliTemplateGetCodeType(code.c_str()), ACCOUNT_TEMPLATE_TYPE_SKILL);
    AccountTemplateDataSkill skills;
    u32 error;
    ASSERT_TRUE(AccountCliTemplateDecodeSkills(code.c_str(), &skills, &error));
    EXPECT_EQ(error, ACCOUNT_TEMPLATE_SUCCESS);
    EXPECT_EQ(ToHex(&skills, sizeof skills), ToHex(&SKILL_DATA, sizeof skills));
    AccountTemplateDataEquip equip;
    EXPECT_FALSE(AccountCliTemplateDecodeEquip(code.c_str(), &equip, &error));
    EXPECT_EQ(error, ACCOUNT_TEMPLATE_BAD_CODE);

    AccountTemplateDataEquip worn{.count = 2, .entries = {{0, 17, 2, {5, 389}, 0}, {8, 339, 0, {}, 15}}};
    const std::u16string equipCode = AccountCliTemplateEncodeEquip(worn);
    EXPECT_EQ(AcctCliTemplateGetCodeType(equipCode.c_str()), ACCOUNT_TEMPLATE_TYPE_EQUIP);
    ASSERT_TRUE(AccountCliTemplateDecodeEquip(equipCode.c_str(), &equip, &error));
    EXPECT_EQ(ToHex(&equip, sizeof equip), ToHex(&worn, sizeof worn));

    AccountTemplateDataSkill emptySlots = SKILL_DATA;
    // SKILLS and 0 both mean an empty slot and must give the same code. Slots 5 and 6 are empty
    // with a skill behind them, so the gap has to keep its place.
    emptySlots.skill[5] = SKILLS;  // another way to say that there is none
    EXPECT_EQ(AccountCliTemplateEncodeSkills(emptySlots), code);
}

TEST(Template, OtherTextsAreNoCodes) {
    const std::u16string code = AccountCliTemplateEncodeSkills(SKILL_DATA);
    // Near misses matter most here: a real code cut short by 4 characters, made longer, or with a
    // space before it. The answer for no code is ACCOUNT_TEMPLATE_TYPES.
    const std::u16string texts[] = {
        u"",         u"Hello",         code.substr(0, code.size() - 4), code + u"AAAA",
        u" " + code, code + u" Hello", std::u16string(300, u'A'),       u"\u65E5\u672C\u8A9E",
        u"////",     u"===="};
    for (const std::u16string& text : texts)
        EXPECT_EQ(AcctCliTemplateGetCodeType(text.c_str()), ACCOUNT_TEMPLATE_TYPES) << text.size();
}

TEST(Template, ASecondaryProfessionMustBeOfUse) {
    AccountTemplateDataSkill data = SKILL_DATA;
    EXPECT_TRUE(AccountCliTemplateUsesSecondary(data));
    // This cuts off the third attribute, 5, which belongs to the secondary profession. Skill 9 in
    // slot 3 still needs that profession; once it goes too, nothing does, and the profession is
    // set to 0.
    data.attribCount = 2;
    EXPECT_TRUE(AccountCliTemplateUsesSecondary(data));  // by a skill
    data.skill[3] = 0;
    AccountCliTemplateDropUnusedSecondary(&data);
    EXPECT_EQ(data.profSecondary, 0u);
}

TEST(Template, FilesLieInFolders) {
    std::string home = testing::TempDir() + "TemplatesXXXXXX";
    // mkdtemp writes the folder's real name over the X's in the string. HOME must point there
    // before templates are loaded, or the test would work in the user's own folder.
    setenv("HOME", mkdtemp(home.data()), 1);
    const char* texts[IN_STRS];
    std::fill(std::begin(texts), std::end(texts), "Ostrevale");
    InInstallInit(texts);
    CGameRun run;
    u32 error;
    AccountTemplateDataSkill data{};
    const auto save = [&](const char16_t* name, bool overwrite) {
        AccountCliTemplateSaveSkills(ACCOUNT_TEMPLATE_STORE_LOCAL, name, SKILL_DATA, overwrite, &error);
        return error;
    };
    // Lists the folders directly under the filter, each followed by a slash, then the templates
    // there. The id starts at 0 and each call moves it on until there are no more.
    const auto list = [](const char16_t* filter) {
        std::u16string names;
        for (u32 id = 0; AccountCliTemplateDirEnum(ACCOUNT_TEMPLATE_TYPE_SKILL, filter, &id);)
            names += AccountCliTemplateDirGetPath(id) + std::u16string(u"/ ");
        for (u32 id = 0; AccountCliTemplateEnum(ACCOUNT_TEMPLATE_TYPE_SKILL, filter, &id);)
            names += AccountCliTemplateGetName(id) + std::u16string(u" ");
        return names;
    };

    AccountCliTemplateLoad(ACCOUNT_TEMPLATE_TYPE_SKILL);
    EXPECT_EQ(run.TakeUiMsgs(), (MsgIds{UI_MSG_TEMPLATE_STORE_READY}));
    EXPECT_EQ(save(u"Warden", false), ACCOUNT_TEMPLATE_SUCCESS);
    EXPECT_EQ(save(u"Warden", false), ACCOUNT_TEMPLATE_BAD_FILE);
    // The space and the question mark are dropped, so this is Warden again and overwrites it. In
    // the next name the dots are dropped and only Old\Mender remains; of the last nothing remains,
    // which makes it a bad name.
    EXPECT_EQ(save(u" Warden?", true), ACCOUNT_TEMPLATE_SUCCESS);
    EXPECT_EQ(save(u"..\\..\\Old\\Mender ", false), ACCOUNT_TEMPLATE_SUCCESS);
    EXPECT_EQ(save(u"../..", false), ACCOUNT_TEMPLATE_BAD_NAME);
    // Three messages for five attempts: the refused ones send none.
    EXPECT_EQ(run.TakeUiMsgs(), (MsgIds{UI_MSG_TEMPLATE_ADDED, UI_MSG_TEMPLATE_CHANGED, UI_MSG_TEMPLATE_ADDED}));
    EXPECT_EQ(list(u"\\"), u"\\Old/ Warden ");
    EXPECT_EQ(list(u"\\Old\\"), u"Mender ");

    // Another start of the game finds the same.
    AccountCliTemplateUnload(ACCOUNT_TEMPLATE_TYPE_SKILL);
    EXPECT_EQ(run.TakeUiMsgs(), (MsgIds{UI_MSG_TEMPLATE_REMOVED, UI_MSG_TEMPLATE_REMOVED}));
    EXPECT_EQ(list(u"\\"), u"");
    AccountCliTemplateLoad(ACCOUNT_TEMPLATE_TYPE_SKILL);
    EXPECT_EQ(list(u"\\"), u"\\Old/ Warden ");

    u32 mender = 0;
    AccountCliTemplateEnum(ACCOUNT_TEMPLATE_TYPE_SKILL, u"\\Old\\", &mender);
    ASSERT_TRUE(AccountCliTemplateLoadSkills(mender, &data, &error));
    EXPECT_EQ(ToHex(&data, sizeof data), ToHex(&SKILL_DATA, sizeof data));
    // The new name is taken from the top folder, not from Old, so it collides with the Warden
    // there. As Healer the template moves up and leaves Old empty but still listed.
    EXPECT_FALSE(AccountCliTemplateRename(mender, u"Warden", &error));
    EXPECT_EQ(error, ACCOUNT_TEMPLATE_BAD_FILE);
    EXPECT_TRUE(AccountCliTemplateRename(mender, u"Healer", &error));
    EXPECT_EQ(list(u"\\"), u"\\Old/ Warden Healer ");
    EXPECT_EQ(list(u"\\Old\\"), u"");
    std::filesystem::remove_all(home);
}
