#include "Platform/Os/OsPath.h"

#include "Base/rtl/Array.h"
#include "Base/rtl/Path.h"
#include "Support/CheckRecorder.h"
#include "Support/TestRoot.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace
{
// Windows paths as this file writes them: with plain slashes, which stand for backslashes.
std::u16string Path(std::u16string path)
{
    std::replace(path.begin(), path.end(), u'/', u'\\');
    return path;
}

std::string Show(const std::u16string& text)
{
    return WinTextToHost(text);
}

std::string Found(const std::u16string& pattern, uint32_t flags)
{
    Array<PathFoundFile> found;
    PathFindFiles(found, Path(pattern).c_str(), flags);
    std::vector<std::string> paths;
    for (const PathFoundFile& file : found)
        paths.push_back(Show(file.path));
    std::sort(paths.begin(), paths.end());
    std::string all;
    for (const std::string& path : paths)
        all += path + " ";
    std::replace(all.begin(), all.end(), '\\', '/');
    return all;
}
}

TEST(Path, SplitsAndJoins)
{
    const struct
    {
        std::u16string path, drive, folder, name, extension;
    } cases[] = {
        {u"C:/dir/file.txt", u"C:", u"/dir/", u"file", u".txt"},
        {u"//srv/share/dir/name.ext", u"//srv/share", u"/dir/", u"name", u".ext"},
        {u"//srv/share", u"//srv/share", u"", u"", u""},
        {u"//srv/", u"//srv", u"/", u"", u""},
        {u"///", u"", u"///", u"", u""},
        {u"C:name", u"C:", u"", u"name", u""},
        {u"dir.v2/file", u"", u"dir.v2/", u"file", u""},
        {u"archive.tar.gz", u"", u"", u"archive.tar", u".gz"},
        {u"", u"", u"", u"", u""},
    };
    for (const auto& c : cases)
    {
        char16_t drive[PATH_PART_SIZE], folder[PATH_PART_SIZE], name[PATH_PART_SIZE], extension[PATH_PART_SIZE];
        PathSplit(Path(c.path).c_str(), drive, folder, name, extension);
        EXPECT_EQ(drive, Path(c.drive)) << Show(c.path);
        EXPECT_EQ(folder, Path(c.folder)) << Show(c.path);
        EXPECT_EQ(name, Path(c.name)) << Show(c.path);
        EXPECT_EQ(extension, Path(c.extension)) << Show(c.path);

        char16_t back[PATH_SIZE];
        PathMake(back, PATH_SIZE, drive, folder, name, extension);
        EXPECT_EQ(back, Path(c.path));
    }

    const std::u16string longName(400, u'n');
    char16_t name[PATH_PART_SIZE];
    PathSplit(longName.c_str(), nullptr, nullptr, name, nullptr);
    EXPECT_EQ(name, longName.substr(0, 255));
}

TEST(Path, MakesPathsFromParts)
{
    char16_t path[PATH_SIZE];
    PathMake(path, PATH_SIZE, u"C:", u"/a/b", u"\\name", u"txt");
    EXPECT_EQ(path, Path(u"C:/a/b/name.txt"));
    char16_t small[8] = u"xxxxxxx";
    PathMake(small, 7, u"C:", u"folder", u"name", nullptr);
    EXPECT_EQ(std::u16string(small, 8), std::u16string(u"C:fold\0\0", 8));
    PathMake(small, 0, u"D:", nullptr, nullptr, nullptr);
    EXPECT_EQ(small[0], u'C');

    char16_t joined[PATH_SIZE] = u"C:\\folder";
    PathJoin(joined, joined, u"Crash.dmp", PATH_SIZE);
    EXPECT_EQ(joined, Path(u"C:/folder/Crash.dmp"));
    PathGetFolder(joined, joined, PATH_SIZE);
    EXPECT_EQ(joined, Path(u"C:/folder/"));
    PathGetFolder(joined, u"file.txt", PATH_SIZE);
    EXPECT_EQ(joined[0], 0);
}

TEST(Path, ChangesExtensions)
{
    char16_t path[PATH_SIZE];
    PathRemoveExt(path, u"C:\\a.b\\Ky.exe", PATH_SIZE);
    EXPECT_EQ(path, Path(u"C:/a.b/Ky"));
    PathSetExt(path, u"C:\\a.b\\Ky.exe", u".dat", PATH_SIZE);
    EXPECT_EQ(path, Path(u"C:/a.b/Ky.dat"));
    PathDefaultExt(path, u"shot", u".jpg", PATH_SIZE);
    EXPECT_EQ(std::u16string(path), u"shot.jpg");
    PathDefaultExt(path, u"shot.bmp", u".jpg", PATH_SIZE);
    EXPECT_EQ(std::u16string(path), u"shot.bmp");

    CheckRecorder checks;
    PathSetExt(path, u"shot", path, PATH_SIZE);
    PathJoin(nullptr, u"a", u"b", PATH_SIZE);
    PathGetFolder(path, u"a", 0);
    EXPECT_EQ(checks.Take(), 3u);
}

TEST(Path, FindsTheWayFromOneToAnother)
{
    const struct
    {
        std::u16string from, to, way;
        uint32_t flags;
        size_t shared;
    } cases[] = {
        {u"C:/a/b/", u"C:/a/c/f.txt", u"../c/f.txt", 0, 4},
        {u"C:/a/b", u"C:/a/c/f.txt", u"../c/f.txt", PATH_IS_FOLDER, 4},
        {u"C:/a/b", u"c:/A/c", u"./c", 0, 4},
        {u"C:/a/b/x", u"C:/d", u"../../d", 0, 3},
        {u"C:/ab/x", u"C:/abc/x", u"../abc/x", 0, 3},
        {u"C:/a/", u"C:/a", u".", 0, 4},
        {u"C:/a", u"D:/a", u"", 0, 0},
        {u"//srv/one/a", u"//srv/two/a", u"", 0, 0},
        {u"a/b/", u"a/c", u"../c", 0, 1},
    };
    for (const auto& c : cases)
    {
        char16_t way[PATH_SIZE];
        const bool found = PathMakeRelative(way, c.flags, Path(c.from).c_str(), 0, Path(c.to).c_str(), PATH_SIZE);
        EXPECT_EQ(found, !c.way.empty()) << Show(c.from + u" " + c.to);
        EXPECT_EQ(way, Path(c.way)) << Show(c.from + u" " + c.to);
        EXPECT_EQ(PathCommonPrefix(Path(c.from).c_str(), Path(c.to).c_str()), c.shared) << Show(c.from + u" " + c.to);
    }
    char16_t way[4] = u"xxx";
    EXPECT_FALSE(PathMakeRelative(way, 0, u"C:\\a\\b\\", 0, u"C:\\a\\c", 4));
    EXPECT_EQ(way[0], 0);
}

TEST(Path, FindsNamesWithinPaths)
{
    EXPECT_EQ(std::u16string(PathGetFileName(u"C:\\a/b.c")), u"b.c");
    EXPECT_EQ(std::u16string(PathGetFileName(u"C:b")), u"b");
    EXPECT_EQ(std::u16string(PathGetFileName(u"\\\\srv\\share")), u"");
    EXPECT_EQ(std::u16string(PathGetExtension(u"a.b\\archive.tar.gz")), u".gz");
    EXPECT_EQ(std::u16string(PathGetExtension(u"a.b\\README")), u"");
    EXPECT_EQ(std::u16string(PathNextComponent(u"a/b\\c")), u"b\\c");
    for (const auto& [path, relative] :
         {std::pair{u"", true}, {u"a\\b", true}, {u"..", true}, {u"\\a", false}, {u"/a", false}, {u"c:a", false}})
        EXPECT_EQ(PathIsRelative(path), relative) << Show(path);
}

TEST(Path, FollowsTheCurrentFolder)
{
    TestRoot root;
    root.Write("a/b/file");
    ASSERT_TRUE(SetDir(u"C:\\a"));
    char16_t path[PATH_SIZE] = u"b\\..\\file";
    EXPECT_TRUE(PathGetFull(path, path, PATH_SIZE));
    EXPECT_EQ(path, Path(u"C:/a/file"));
    EXPECT_TRUE(PathGetFullFrom(path, u"file", PATH_SIZE, u"C:\\a\\b"));
    EXPECT_EQ(path, Path(u"C:/a/b/file"));
    EXPECT_FALSE(PathGetFullFrom(path, u"file", PATH_SIZE, u"C:\\none"));
    EXPECT_EQ(path[0], 0);
    GetDir(path, PATH_SIZE);
    EXPECT_EQ(path, Path(u"C:/a"));

    char16_t small[6];
    EXPECT_FALSE(PathGetFull(small, u"longer", 6));
    EXPECT_EQ(small[0], 0);
    EXPECT_FALSE(PathGetFull(path, u"", PATH_SIZE));
    GetModuleName(nullptr, small, 6);     // cut, it would name another folder
    EXPECT_EQ(small[0], 0);
}

TEST(Path, CreatesAndRemovesFolderChains)
{
    TestRoot root;
    root.Write("file");
    EXPECT_EQ(PathCreateDirectory(u"C:\\a\\b\\c", 0), PATH_FOLDER_FAILED);
    EXPECT_EQ(PathCreateDirectory(u"C:\\a\\b\\c", PATH_FOLDER_SYSTEM_ERRORS), ERROR_PATH_NOT_FOUND);
    EXPECT_EQ(PathCreateDirectory(u"C:\\a\\b\\c\\", PATH_FOLDER_CHAIN), PATH_FOLDER_OK);
    EXPECT_TRUE(std::filesystem::is_directory(root / "a/b/c"));
    EXPECT_EQ(PathCreateDirectory(u"C:\\a\\b", 0), PATH_FOLDER_OK);
    EXPECT_EQ(PathCreateDirectory(u"C:\\a\\b", PATH_FOLDER_MUST_BE_NEW), PATH_FOLDER_EXISTS);
    EXPECT_EQ(PathCreateDirectory(u"C:\\a\\b", PATH_FOLDER_MUST_BE_NEW | PATH_FOLDER_SYSTEM_ERRORS),
              ERROR_ALREADY_EXISTS);
    EXPECT_EQ(PathCreateDirectory(u"C:\\file", 0), PATH_FOLDER_IS_FILE);
    EXPECT_EQ(PathCreateDirectory(u"C:\\", PATH_FOLDER_CHAIN), PATH_FOLDER_OK);
    EXPECT_EQ(PathCreateDirectory(u"C:\\", PATH_FOLDER_SYSTEM_ERRORS), 0u);
    EXPECT_EQ(PathCreateDirectory(u"C:\\d\\e\\f.txt", PATH_FOLDER_CHAIN | PATH_FOLDER_OF_FILE), PATH_FOLDER_OK);
    EXPECT_TRUE(std::filesystem::is_directory(root / "d/e"));
    EXPECT_FALSE(std::filesystem::exists(root / "d/e/f.txt"));

    root.Write("a/kept");
    PathRemoveDirectory(u"C:\\a\\b\\c\\x.txt", PATH_FOLDER_CHAIN | PATH_FOLDER_OF_FILE);
    EXPECT_FALSE(std::filesystem::exists(root / "a/b"));
    EXPECT_TRUE(PathIsFile(u"C:\\a\\kept"));
    PathRemoveDirectory(u"C:\\d\\e", 0);
    EXPECT_TRUE(std::filesystem::exists(root / "d"));
    EXPECT_TRUE(PathDeleteFile(u"C:\\a\\kept"));
    EXPECT_FALSE(PathIsFile(u"C:\\a\\kept"));
    EXPECT_FALSE(PathIsFile(u"C:\\a"));
}

TEST(Path, SearchesFoldersAndWhatIsBelow)
{
    TestRoot root;
    for (const char* name : {"d/1.txt", "d/2.log", "d/s/3.txt", "d/s/t/4.txt", "d/u.txt/5.bin"})
        root.Write(name, "12345");
    EXPECT_EQ(Found(u"C:/d/*.txt", PATH_FIND_FILES), "C:/d/1.txt ");
    EXPECT_EQ(Found(u"C:/d/*.txt", PATH_FIND_FILES | PATH_FIND_FOLDERS), "C:/d/1.txt C:/d/u.txt ");
    EXPECT_EQ(Found(u"C:/d/*.txt", PATH_FIND_FILES | PATH_FIND_BELOW), "C:/d/1.txt C:/d/s/3.txt C:/d/s/t/4.txt ");
    EXPECT_EQ(Found(u"C:/d/**/*.txt", PATH_FIND_FILES), "C:/d/s/3.txt C:/d/s/t/4.txt ");
    EXPECT_EQ(Found(u"C:/d/*", PATH_FIND_FOLDERS | PATH_FIND_BELOW), "C:/d/s C:/d/s/t C:/d/u.txt ");
    EXPECT_EQ(Found(u"C:/none/*", PATH_FIND_FILES), "");

    Array<PathFoundFile> found;
    PathFindFiles(found, u"C:\\d\\2.*", PATH_FIND_FILES);
    ASSERT_EQ(found.Count(), 1u);
    EXPECT_EQ(found[0].size, 5u);
    EXPECT_EQ(found[0].kind, PATH_FIND_FILES);
    EXPECT_GT(found[0].written, 0u);
}
