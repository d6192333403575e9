#include "Pack/Pack.h"

#include <gtest/gtest.h>

#include <fstream>

#include "Base/Io.h"
#include "Platform/PlatBase.h"

namespace fs = std::filesystem;

namespace {

// A small world of its own.
class PackTest : public testing::Test {
protected:
    PackTest() {
        std::string name = testing::TempDir() + "PackXXXXXX";
        m_folder = mkdtemp(name.data());
        for (const char* folder : {"Forms", "Text/en", "Text/de"})
            fs::create_directories(m_folder / folder);
    }
    ~PackTest() override {
        IoShutdown();
        fs::remove_all(m_folder);
    }
    void Write(const char* name, const char* text) const { std::ofstream(m_folder / name) << text; }
    std::vector<std::string> Errors() const {  // without what the tables miss in so small a world
        std::vector<std::string> errors;
        for (const std::string& error : PackGetErrors()) {
            if (error.find("there is no string ") != std::string::npos) continue;
            errors.push_back(error.substr(error.find('/') + 1));
        }
        return errors;
    }

    fs::path m_folder;
};

}  // namespace

TEST_F(PackTest, TellsWhatIsWrongWithItsPlace) {
    Write("Text/en/A.txt",
          "; fine\n1 =\n 5 = %1% of %2% %% \n6 = 100%\n7 = [Enter]\n8 = %10%\nnonsense\n200000 = x\n9 = a\\q\n");
    Write("Text/en/B.txt", "5 = %1% of %2% %%\n1 = \"\"\n");
    Write("Text/de/A.txt", "5 = %1% von %2%\n77 = neu\n");
    Write("Forms/A.txt", "[Window]\nDefSize = 10, 10\nButton = 1, 2\nbutton = 3, 4\n");
    Write("Forms/B.txt", "Lost = 1\n[window]\nnonsense\n");
    PackBegin(m_folder);
    PackTexts();
    PackForms();
    PackRun();
    const std::vector<std::string> expected{
        "Forms/A.txt:4: the same name is in ",
        "Forms/B.txt:1: a line is ",
        "Forms/B.txt:2: the same name is in ",
        "Forms/B.txt:3: a line is ",
        "Text/de/A.txt:2: English has no such string",
        "Text/en/A.txt:4: a percent sign is written %%",
        "Text/en/A.txt:5: [Enter] has no meaning here",
        "Text/en/A.txt:6: there is no %10%",
        "Text/en/A.txt:7: a line is ",
        "Text/en/A.txt:8: string ids end at 100297",
        "Text/en/A.txt:9: a backslash ",
        "Text/en/B.txt:2: another text for this string is in ",
    };
    const std::vector<std::string> errors = Errors();
    ASSERT_EQ(errors.size(), expected.size()) << testing::PrintToString(errors);
    for (std::size_t i = 0; i < errors.size(); ++i)
        EXPECT_EQ(errors[i].substr(0, expected[i].size()), expected[i]);
}

TEST_F(PackTest, LetsTheClientJudgeForms) {
    Write("Forms/A.txt", "[Window]\nButton = 1, 2, 3, 4, R\n");
    PackBegin(m_folder);
    PackForms();
    PackFiles& files = PackRun();
    EXPECT_TRUE(Errors().empty());
    ASSERT_TRUE(PackWrite(m_folder / "a", files));
    PackCheck(m_folder / "a");
    EXPECT_FALSE(Errors().empty());  // what is held by the right edge needs to know where that was
}

TEST_F(PackTest, EqualFilesGiveEqualArchives) {
    PackFiles files;
    for (u32 fileId = 1; fileId < 150; ++fileId)
        files[fileId][static_cast<u8>(fileId % 3)] = PackData(fileId % 20 * 400, static_cast<u8>(fileId % 7));
    const auto read = [this](const char* name) {
        std::ifstream file(m_folder / name, std::ios::binary);
        return std::string(std::istreambuf_iterator<char>(file), {});
    };
    ASSERT_TRUE(PackWrite(m_folder / "a", files));
    for (u32 i = 0; i < 3; ++i) {
        ASSERT_TRUE(PackWrite(m_folder / "b", files));
        EXPECT_TRUE(read("a") == read("b"));
        fs::remove(m_folder / "b");
    }
    const HArchive archive = FileOpenArchive(PlatPathFromNative((m_folder / "a").string()).c_str(), FILE_OPEN_READ);
    for (const auto& [fileId, streams] : files) {
        for (const auto& [stream, data] : streams) {
            const HFile file = FileOpenArchiveId(archive, fileId, stream, FILE_OPEN_READ);
            ASSERT_TRUE(file) << fileId;
            const std::span<const u8> stored = FileLock(file);
            EXPECT_TRUE(std::ranges::equal(stored, data)) << fileId;
            FileUnlock(file, stored.data());
            HandleClose(file);
        }
    }
    PackClose(archive);
}
