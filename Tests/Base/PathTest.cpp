#include "Base/Path.h"

#include <gtest/gtest.h>
#include <stdlib.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <string>

#include "Platform/PlatFile.h"

namespace {

// A new folder for each test.
class PathDisk : public testing::Test {
protected:
    PathDisk() {
        std::string name = testing::TempDir() + "PathXXXXXX";
        m_native = mkdtemp(name.data());
        m_folder = PlatPathFromNative(m_native) + u"\\";
    }
    ~PathDisk() override { std::filesystem::remove_all(m_native); }
    std::u16string In(const char16_t* name) const { return m_folder + name; }
    void Write(const char* name, const char* text = "x") const { std::ofstream(m_native + "/" + name) << text; }

    std::string m_native;
    std::u16string m_folder;
};

}  // namespace

TEST(Path, SplitsIntoParts) {
    struct {
        const char16_t *path, *drive, *dir, *fname, *ext;
    } const rows[] = {
        {u"\\\\srv\\share\\dir\\f.ext", u"\\\\srv\\share", u"\\dir\\", u"f", u".ext"},
        {u"C:\\a.b\\file", u"C:", u"\\a.b\\", u"file", u""},
        {u"C:file.tar.gz", u"C:", u"", u"file.tar", u".gz"},
        {u"/home/x/.hidden", u"", u"/home/x/", u"", u".hidden"},
        {u"\\\\srv", u"\\\\srv", u"", u"", u""},
        {u"", u"", u"", u"", u""},
    };
    for (const auto& row : rows) {
        char16_t drive[PATH_PART_CHARS], dir[PATH_PART_CHARS], fname[PATH_PART_CHARS], ext[PATH_PART_CHARS];
        PathSplit(row.path, drive, dir, fname, ext);
        EXPECT_EQ(drive, std::u16string(row.drive));
        EXPECT_EQ(dir, std::u16string(row.dir));
        EXPECT_EQ(fname, std::u16string(row.fname));
        EXPECT_EQ(ext, std::u16string(row.ext));
    }
}

TEST(Path, PutsPartsTogether) {
    char16_t path[PATH_CHARS];
    const auto is = [&](const char16_t* want) { return path == std::u16string(want); };
    PathMake(path, PATH_CHARS, nullptr, u"data/sub", u"x", nullptr);
    EXPECT_TRUE(is(u"data\\sub\\x"));
    PathMake(path, PATH_CHARS, u"C:", u"\\", u"\\x", u"txt");
    EXPECT_TRUE(is(u"C:\\x.txt"));
    PathJoin(path, path, u"more", PATH_CHARS);  // onto itself
    EXPECT_TRUE(is(u"C:\\x.txt\\more"));
    PathGetDir(path, path, PATH_CHARS);
    EXPECT_TRUE(is(u"C:\\x.txt\\"));
    PathSetDefaultExt(path, u"log", u".log", PATH_CHARS);
    EXPECT_TRUE(is(u"log.log"));
    PathSetDefaultExt(path, u"a.txt", u".log", PATH_CHARS);
    EXPECT_TRUE(is(u"a.txt"));
    PathSetExt(path, path, u"bak", PATH_CHARS);
    EXPECT_TRUE(is(u"a.bak"));
    PathRemoveExt(path, path, PATH_CHARS);
    EXPECT_TRUE(is(u"a"));
    PathExtractFileName(path, u"C:\\d\\name.e", 5);
    EXPECT_TRUE(is(u"name"));
    EXPECT_EQ(PathGetFileName(u"\\\\srv\\share"), std::u16string());
    EXPECT_EQ(PathGetExtension(u"a.b\\c.d.e"), std::u16string(u".e"));
    EXPECT_EQ(PathGetExtension(u"a.b\\c"), std::u16string());
}

TEST(Path, MakesRelativePaths) {
    struct {
        const char16_t *from, *to, *want;
        u32 fromFlags;
    } const rows[] = {
        {u"C:\\a\\b\\", u"C:\\a\\c\\f.txt", u"..\\c\\f.txt", 0},
        {u"C:\\a\\b", u"C:\\a\\c\\f.txt", u"..\\c\\f.txt", 2},
        {u"C:\\a\\b", u"C:\\a\\c\\f.txt", u".\\c\\f.txt", 0},
        {u"C:\\a\\", u"C:\\a\\f.txt", u".\\f.txt", 0},
        {u"C:\\a\\", u"D:\\b\\f", nullptr, 0},
        {u"C:\\abc\\", u"C:\\xbc\\f", u"..\\xbc\\f", 0},
        {u"\\A\\b\\", u"\\a\\x", u"..\\x", 0},
        {u"C:\\a\\b\\", u"C:\\a\\b\\", u".", 0},
    };
    for (const auto& row : rows) {
        char16_t path[PATH_CHARS];
        EXPECT_EQ(PathMakeRelative(path, row.fromFlags, row.from, 0, row.to, PATH_CHARS), row.want != nullptr);
        EXPECT_EQ(path, std::u16string(row.want ? row.want : u""));
    }
}

TEST_F(PathDisk, MakesPathsAbsolute) {
    char16_t path[PATH_CHARS];
    EXPECT_TRUE(PathFromString(path, u"C:\\a\\.\\b/../c\\", PATH_CHARS));
    EXPECT_EQ(path, std::u16string(u"\\a\\c\\"));
    EXPECT_TRUE(PathFromString(path, u"\\..\\..", PATH_CHARS));
    EXPECT_EQ(path, std::u16string(u"\\"));
    EXPECT_FALSE(PathFromString(path, u"", PATH_CHARS));
    EXPECT_FALSE(PathFromString(path, std::u16string(300, u'x').c_str(), PATH_CHARS));
    EXPECT_FALSE(PathFromString(path, u"\\abc", 4));
    EXPECT_EQ(path, std::u16string());

    EXPECT_TRUE(PathGetFullFromDir(path, u"..\\x", PATH_CHARS, m_folder.c_str()));
    const std::u16string up = PlatPathFromNative(std::filesystem::path(m_native).parent_path().string());
    EXPECT_EQ(path, up + u"\\x");
    EXPECT_FALSE(PathGetFullFromDir(path, u"x", PATH_CHARS, In(u"missing").c_str()));

    PathGetProgramFile(path, PATH_CHARS);
    EXPECT_TRUE(PathIsFile(path));
}

TEST_F(PathDisk, CreatesAndRemovesFolders) {
    const std::u16string deep = In(u"a\\b\\c");
    EXPECT_EQ(PathCreateDirectory(deep.c_str(), 0), PATH_ERROR_OTHER);
    EXPECT_EQ(PathCreateDirectory(deep.c_str(), PATH_FLAG_OS_ERROR), PLAT_ERROR_FILE_NOT_FOUND);
    EXPECT_EQ(PathCreateDirectory(deep.c_str(), PATH_FLAG_PARENTS), PATH_SUCCESS);
    EXPECT_EQ(PathCreateDirectory(deep.c_str(), 0), PATH_SUCCESS);
    EXPECT_EQ(PathCreateDirectory(deep.c_str(), PATH_FLAG_NEW), PATH_ERROR_EXISTS);
    EXPECT_EQ(PathCreateDirectory(In(u"d\\file.txt").c_str(), PATH_FLAG_FILE), PATH_SUCCESS);
    EXPECT_TRUE(std::filesystem::is_directory(m_native + "/d"));
    Write("file");
    EXPECT_EQ(PathCreateDirectory(In(u"file").c_str(), 0), PATH_ERROR_IS_FILE);

    std::filesystem::create_directory_symlink("d", m_native + "/link");
    PathRemoveDirectory(In(u"link").c_str(), 0);
    EXPECT_TRUE(std::filesystem::is_directory(m_native + "/link"));
    PathRemoveDirectory(deep.c_str(), PATH_FLAG_PARENTS);  // up to the folder that isn't empty
    EXPECT_FALSE(std::filesystem::exists(m_native + "/a"));
    EXPECT_TRUE(std::filesystem::exists(m_native));
}

TEST_F(PathDisk, FindsFilesByPattern) {
    for (const char* name : {"qz001.jpg", "QZ12.jpg", "noext", ".hidden", "a.b.c"})
        Write(name);
    std::filesystem::create_directories(m_native + "/sub/deep.er");
    Write("sub/qz7.jpg", "1234");
    std::filesystem::create_directory_symlink("..", m_native + "/sub/up");

    const auto find = [&](const char16_t* pattern, u32 flags) {
        TArray<PathFound> found;
        PathFindFiles(found, In(pattern).c_str(), flags);
        std::string names;
        for (const PathFound& file : found)
            names += PlatToUtf8(file.path + m_folder.size()) + " ";
        return names;
    };
    EXPECT_EQ(find(u"qz???.???", PATH_FIND_FILES), "QZ12.jpg qz001.jpg ");
    EXPECT_EQ(find(u"*.*", PATH_FIND_FILES), "QZ12.jpg a.b.c noext qz001.jpg ");
    EXPECT_EQ(find(u"*.c", PATH_FIND_FILES), "a.b.c ");
    EXPECT_EQ(find(u"*", PATH_FIND_FOLDERS), "sub ");
    EXPECT_EQ(find(u"*h*", PATH_FIND_FILES | PATH_FIND_HIDDEN), ".hidden ");
    EXPECT_EQ(find(u"qz7*", PATH_FIND_FILES | PATH_FIND_TREE), "sub\\qz7.jpg ");
    EXPECT_EQ(find(u"sub\\**", PATH_FIND_FILES | PATH_FIND_FOLDERS), "sub\\deep.er sub\\qz7.jpg sub\\up ");
    EXPECT_EQ(find(u"missing\\*", PATH_FIND_FILES), "");
}

TEST_F(PathDisk, FindsNamesWhateverTheirCase) {
    Write("Capture.Txt");
    EXPECT_TRUE(PathIsFile(In(u"capture.txt").c_str()));
    EXPECT_FALSE(PathIsFile(m_folder.c_str()));
    Write("taken");
    EXPECT_FALSE(PlatFileMove(In(u"CAPTURE.TXT").c_str(), In(u"taken").c_str()));
    EXPECT_EQ(PlatLastError(), PLAT_ERROR_EXISTS);
    EXPECT_TRUE(PlatFileMove(In(u"CAPTURE.TXT").c_str(), In(u"\x10D.txt").c_str()));
    EXPECT_TRUE(std::filesystem::exists(m_native + "/č.txt"));
    EXPECT_TRUE(PathDeleteFile(In(u"\x10D.txt").c_str()));
    EXPECT_FALSE(PathDeleteFile(In(u"\x10D.txt").c_str()));
    EXPECT_EQ(PlatLastError(), PLAT_ERROR_FILE_NOT_FOUND);
}
