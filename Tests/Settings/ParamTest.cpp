#include "Settings/Param.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdlib>
#include <string>

#include "Base/Path.h"
#include "Platform/PlatShell.h"

// The command line is that of the process, so the test starts itself again with another one.
TEST(Param, ReadsTheCommandLine) {
    const std::string longText(300, 'x');
    if (!std::getenv("QZ_TEST_PARAM")) {
        setenv("QZ_TEST_PARAM", "1", 1);
        EXPECT_EXIT((execl("/proc/self/exe", "TestSettings", "--gtest_filter=Param.ReadsTheCommandLine", "-LOG",
                           "unknown", "-port:0x10", "/email", "me@example.org", "-record", "/tmp/a run.rec",
                           ("-map=" + longText).c_str(), "-nodownload", nullptr),
                     _exit(2)),
                    ::testing::ExitedWithCode(0), "");
        return;
    }
    EXPECT_FALSE(ParamGetFlag(PARAM_LOG));
    ParamParse();
    EXPECT_TRUE(ParamGetFlag(PARAM_LOG));
    EXPECT_TRUE(ParamGetFlag(PARAM_NODOWNLOAD));
    EXPECT_FALSE(ParamGetFlag(PARAM_MUTE));
    EXPECT_EQ(ParamGetValue(PARAM_PORT), 16u);
    EXPECT_EQ(ParamGetString(PARAM_EMAIL), std::u16string(u"me@example.org"));
    EXPECT_EQ(ParamGetString(PARAM_RECORD), std::u16string(u"/tmp/a run.rec"));
    EXPECT_EQ(ParamGetString(PARAM_PLAYBACK), std::u16string());
    EXPECT_EQ(ParamGetString(PARAM_MAP), std::u16string(PATH_CHARS - 1, u'x'));
    ParamSetFlag(PARAM_FQDN, 1);
    ParamParse();
    EXPECT_TRUE(ParamGetFlag(PARAM_FQDN));
}

TEST(Param, ARecordedRunKeepsItsOptionsButNoPassword) {
    ParamSetFlag(PARAM_OLDFOV, 1);
    ParamSetString(PARAM_EMAIL, u"me@example.org");
    ParamSetString(PARAM_PASSWORD, u"secret");
    TArray<u8> blob;
    ParamSave(&blob);

    ParamSetFlag(PARAM_OLDFOV, 0);
    ParamSetFlag(PARAM_BMP, 1);
    ParamSetString(PARAM_EMAIL, u"");
    ParamSetString(PARAM_PASSWORD, u"");
    CByteReader reader(blob.Span());
    ParamLoad(&reader);
    EXPECT_TRUE(reader.IsOk() && reader.IsAtEnd());
    EXPECT_TRUE(ParamGetFlag(PARAM_OLDFOV));
    EXPECT_TRUE(ParamGetFlag(PARAM_BMP));
    EXPECT_EQ(ParamGetString(PARAM_EMAIL), std::u16string(u"me@example.org"));
    EXPECT_EQ(ParamGetString(PARAM_PASSWORD), std::u16string());
}

TEST(Param, APasswordKeepsItsQuotesAndIsHidden) {
    if (!std::getenv("QZ_TEST_PASSWORD")) {
        setenv("QZ_TEST_PASSWORD", "1", 1);
        EXPECT_EXIT((execl("/proc/self/exe", "TestSettings", "--gtest_filter=Param.APassword*", "-password",
                           "say \"friend\"", nullptr),
                     _exit(2)),
                    ::testing::ExitedWithCode(0), "");
        return;
    }
    ParamParse();
    EXPECT_EQ(ParamGetString(PARAM_PASSWORD), std::u16string(u"say \"friend\""));
    char argument[] = "say \"friend\"";
    char* arguments[] = {argument, nullptr};
    PlatCommandLineHide(arguments, ParamGetString(PARAM_PASSWORD));
    EXPECT_STREQ(argument, "************") << "everybody on the machine can read the command line";
}
