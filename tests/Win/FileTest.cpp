#include "Win/File.h"
#include "Win/Shell.h"
#include "Win/System.h"

#include <gtest/gtest.h>

#include <chrono>
#include <cstdlib>
#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

namespace
{
// "C:\" is an empty folder of the machine while the test runs.
class Files : public testing::Test
{
protected:
    void SetUp() override
    {
        char name[] = "/tmp/WinFileTest-XXXXXX";
        m_root = mkdtemp(name);
        WinSetRoot(m_root);
    }
    void TearDown() override
    {
        WinSetRoot("/");
        std::filesystem::remove_all(m_root);
    }

    void Write(const std::string& name, const std::string& text = "")
    {
        std::filesystem::create_directories(std::filesystem::path(m_root + "/" + name).parent_path());
        std::ofstream(m_root + "/" + name) << text;
    }

    static std::u16string FullPath(const char16_t* path)
    {
        WCHAR buffer[MAX_PATH] = u"";
        GetFullPathNameW(path, MAX_PATH, buffer, nullptr);
        return buffer;
    }

    static std::u16string Find(const char16_t* pattern)
    {
        std::u16string names;
        WIN32_FIND_DATAW data;
        const HANDLE search = FindFirstFileW(pattern, &data);
        if (search == INVALID_HANDLE_VALUE)
            return names;
        do
            names += data.cFileName + std::u16string(data.dwFileAttributes & FILE_ATTRIBUTE_DIRECTORY ? u"/ " : u" ");
        while (FindNextFileW(search, &data));
        EXPECT_EQ(GetLastError(), ERROR_NO_MORE_FILES);
        FindClose(search);
        return names;
    }

    std::string m_root;
};

HANDLE Open(const char16_t* path, DWORD access, DWORD share, DWORD disposition = OPEN_EXISTING)
{
    return CreateFileW(path, access, share, nullptr, disposition, FILE_ATTRIBUTE_NORMAL, nullptr);
}
}

TEST_F(Files, ShareOnlyWhatBothSidesAllow)
{
    constexpr DWORD BOTH = GENERIC_READ | GENERIC_WRITE;
    constexpr DWORD SHARE_BOTH = FILE_SHARE_READ | FILE_SHARE_WRITE;
    const struct
    {
        DWORD firstAccess, firstShare, secondAccess, secondShare;
        bool opens;
    } cases[] = {
        {GENERIC_READ, FILE_SHARE_READ, GENERIC_READ, FILE_SHARE_READ, true},
        {GENERIC_READ, 0, GENERIC_READ, SHARE_BOTH, false},
        {GENERIC_READ, SHARE_BOTH, GENERIC_READ, 0, false},
        {BOTH, 0, GENERIC_READ, FILE_SHARE_READ, false},
        {BOTH, FILE_SHARE_READ, GENERIC_READ, FILE_SHARE_READ,
         false},     // the second doesn't allow the first to write
        {BOTH, FILE_SHARE_READ, GENERIC_READ, SHARE_BOTH, true},
        {GENERIC_WRITE, FILE_SHARE_READ, GENERIC_WRITE, SHARE_BOTH, false},
        {GENERIC_WRITE, SHARE_BOTH, GENERIC_WRITE, SHARE_BOTH, true},
    };
    Write("a", "text");
    for (const auto& c : cases)
    {
        const HANDLE first = Open(u"C:\\a", c.firstAccess, c.firstShare);
        ASSERT_NE(first, INVALID_HANDLE_VALUE);
        const HANDLE second = Open(u"C:\\a", c.secondAccess, c.secondShare, OPEN_ALWAYS);
        EXPECT_EQ(second != INVALID_HANDLE_VALUE, c.opens) << &c - cases;
        if (c.opens)
            CloseHandle(second);
        else
            EXPECT_EQ(GetLastError(), ERROR_SHARING_VIOLATION);
        EXPECT_FALSE(DeleteFileW(u"C:\\a"));
        EXPECT_EQ(GetLastError(), ERROR_SHARING_VIOLATION);
        CloseHandle(first);
    }
    EXPECT_TRUE(DeleteFileW(u"C:\\a"));
}

// Nor does anybody wait for it who may write: another user of the machine could else keep a game from its player.
TEST_F(Files, AreKeptFromNobodyByWhoMayOnlyRead)
{
    Write("a", "text");
    const int reader = open((m_root + "/a").c_str(), O_RDONLY | O_CLOEXEC);
    struct flock all = {.l_type = F_RDLCK, .l_whence = SEEK_SET, .l_start = 4, .l_len = 0, .l_pid = 0};
    ASSERT_EQ(fcntl(reader, F_OFD_SETLK, &all), 0);
    ASSERT_EQ(flock(reader, LOCK_EX), 0);
    const auto began = std::chrono::steady_clock::now();
    const HANDLE file = Open(u"C:\\a", GENERIC_READ | GENERIC_WRITE, 0);
    EXPECT_NE(file, INVALID_HANDLE_VALUE);
    EXPECT_LT(std::chrono::steady_clock::now() - began, std::chrono::milliseconds(900));
    CloseHandle(file);
    EXPECT_TRUE(DeleteFileW(u"C:\\a"));
    close(reader);
}

// Truncation must wait for the right to open: the other side's content would be lost.
TEST_F(Files, RefusedOpensChangeNothing)
{
    Write("a", "text");
    const HANDLE reader = Open(u"C:\\a", GENERIC_READ, FILE_SHARE_READ);
    EXPECT_EQ(Open(u"C:\\a", GENERIC_WRITE, 0, CREATE_ALWAYS), INVALID_HANDLE_VALUE);
    EXPECT_EQ(GetFileSize(reader, nullptr), 4u);
    CloseHandle(reader);
    ASSERT_TRUE(SetFileAttributesW(u"C:\\a", FILE_ATTRIBUTE_READONLY));
    EXPECT_EQ(Open(u"C:\\a", GENERIC_WRITE, 0, CREATE_ALWAYS), INVALID_HANDLE_VALUE);
    EXPECT_EQ(GetLastError(), ERROR_ACCESS_DENIED);
    EXPECT_FALSE(DeleteFileW(u"C:\\a"));
    EXPECT_EQ(std::filesystem::file_size(m_root + "/a"), 4u);
}

TEST_F(Files, TellWhyTheyDontOpen)
{
    Write("a");
    Write("folder/b");
    std::filesystem::create_symlink("folder/new", m_root + "/link");
    std::filesystem::create_symlink("unmounted/new", m_root + "/lost");
    const struct
    {
        const char16_t* path;
        DWORD access, disposition, error;
        bool opens;
    } cases[] = {
        {u"C:\\missing", GENERIC_READ, OPEN_EXISTING, ERROR_FILE_NOT_FOUND, false},
        {u"C:\\missing\\a", GENERIC_WRITE, CREATE_ALWAYS, ERROR_PATH_NOT_FOUND, false},
        {u"C:\\a\\b", GENERIC_READ, OPEN_EXISTING, ERROR_PATH_NOT_FOUND, false},
        {u"C:\\a", GENERIC_WRITE, CREATE_NEW, ERROR_FILE_EXISTS, false},
        {u"C:\\a", GENERIC_WRITE, OPEN_ALWAYS, ERROR_ALREADY_EXISTS, true},
        {u"C:\\a", GENERIC_WRITE, OPEN_EXISTING, ERROR_SUCCESS, true},
        {u"C:\\new", GENERIC_WRITE, OPEN_ALWAYS, ERROR_SUCCESS, true},
        {u"C:\\link", GENERIC_WRITE, CREATE_ALWAYS, ERROR_SUCCESS, true},
        {u"C:\\folder\\new", GENERIC_READ, OPEN_EXISTING, ERROR_SUCCESS, true},
        {u"C:\\lost", GENERIC_WRITE, OPEN_ALWAYS, ERROR_FILE_NOT_FOUND, false},
        {u"C:\\folder", GENERIC_READ, OPEN_EXISTING, ERROR_ACCESS_DENIED, false},
        {u"C:\\a?", GENERIC_WRITE, CREATE_ALWAYS, ERROR_INVALID_NAME, false},
        {u"D:\\a", GENERIC_READ, OPEN_EXISTING, ERROR_PATH_NOT_FOUND, false},
        {u"\\\\server\\share\\a", GENERIC_READ, OPEN_EXISTING, ERROR_BAD_NETPATH, false},
        {u"c:/FOLDER/../folder/B", GENERIC_READ, OPEN_EXISTING, ERROR_SUCCESS, true},
    };
    for (const auto& c : cases)
    {
        SetLastError(999);
        const HANDLE file = Open(c.path, c.access, 0, c.disposition);
        EXPECT_EQ(GetLastError(), c.error) << &c - cases;
        EXPECT_EQ(file != INVALID_HANDLE_VALUE, c.opens) << &c - cases;
        if (c.opens)
            CloseHandle(file);
    }
}

TEST_F(Files, ReadAndWriteAtTheirPositionOrAnyOther)
{
    const HANDLE file = Open(u"C:\\a", GENERIC_READ | GENERIC_WRITE, 0, CREATE_NEW);
    DWORD count = 0;
    EXPECT_TRUE(WriteFile(file, "0123456789", 10, &count, nullptr));
    OVERLAPPED place = {};
    place.Offset = 0xFFFFFFF0;
    EXPECT_TRUE(WriteFile(file, "far", 3, &count, &place));
    LONG high = 0;
    EXPECT_EQ(SetFilePointer(file, 0, &high, FILE_CURRENT), 10u);
    EXPECT_EQ(SetFilePointer(file, -1, &(high = 0), FILE_BEGIN), 0xFFFFFFFF);
    EXPECT_EQ(GetLastError(), NO_ERROR);
    LARGE_INTEGER size = {};
    EXPECT_TRUE(GetFileSizeEx(file, &size));
    EXPECT_EQ(size.QuadPart, 0xFFFFFFF3);

    EXPECT_EQ(SetFilePointer(file, 4, nullptr, FILE_BEGIN), 4u);
    EXPECT_TRUE(SetEndOfFile(file));
    EXPECT_EQ(SetFilePointer(file, 2, nullptr, FILE_BEGIN), 2u);
    char bytes[8] = "";
    EXPECT_TRUE(ReadFile(file, bytes, sizeof bytes, &count, nullptr));
    EXPECT_EQ(std::string(bytes, count), "23");
    CloseHandle(file);
    EXPECT_FALSE(ReadFile(file, bytes, 1, &count, nullptr));
}

TEST_F(Files, ArePrivateOrGoneWhenAskedFor)
{
    SECURITY_DESCRIPTOR descriptor = {TRUE, WinAccessList(WinAccess::OWNER_ONLY)};
    SECURITY_ATTRIBUTES ownerOnly = {sizeof ownerOnly, &descriptor, FALSE};
    CloseHandle(CreateFileW(u"C:\\secret", GENERIC_WRITE, 0, &ownerOnly, CREATE_NEW, 0, nullptr));
    using std::filesystem::perms;
    EXPECT_EQ(std::filesystem::status(m_root + "/secret").permissions(), perms::owner_read | perms::owner_write);

    const HANDLE passing =
        CreateFileW(u"C:\\passing", GENERIC_WRITE, 0, nullptr, CREATE_NEW, FILE_FLAG_DELETE_ON_CLOSE, nullptr);
    EXPECT_TRUE(std::filesystem::exists(m_root + "/passing"));
    CloseHandle(passing);
    EXPECT_FALSE(std::filesystem::exists(m_root + "/passing"));
}

// An archive in somebody's home, say, which has what its player has set: others of the machine could read it, and damage the game.
TEST_F(Files, AreForEveryoneOnlyWhereTheFolderIs)
{
    using std::filesystem::perms;
    Write("shared");
    SECURITY_DESCRIPTOR everyone = {TRUE, nullptr};
    const perms all = perms(0666), own = perms(0600);
    const struct
    {
        perms folder, before, after;
    } cases[] = {{perms(0755), own, own},
                 {perms(0755), all, own},
                 {perms(0775), own, perms(0660)},
                 {perms(0777), own, all},
                 {perms(01777), perms(0644), own}};
    for (const auto& [folder, before, after] : cases)
    {
        std::filesystem::permissions(m_root, folder);
        std::filesystem::permissions(m_root + "/shared", before);
        EXPECT_TRUE(SetFileSecurityW(u"C:\\shared", DACL_SECURITY_INFORMATION, &everyone));
        EXPECT_EQ(std::filesystem::status(m_root + "/shared").permissions(), after) << std::oct << int(folder);
    }
}

TEST_F(Files, MoveWithoutReplacingUnlessTold)
{
    Write("a", "a");
    Write("b", "bb");
    EXPECT_FALSE(MoveFileW(u"C:\\a", u"C:\\b"));
    EXPECT_EQ(GetLastError(), ERROR_ALREADY_EXISTS);
    EXPECT_EQ(std::filesystem::file_size(m_root + "/b"), 2u);
    EXPECT_TRUE(MoveFileExW(u"C:\\a", u"C:\\b", MOVEFILE_REPLACE_EXISTING));
    EXPECT_EQ(std::filesystem::file_size(m_root + "/b"), 1u);
    EXPECT_FALSE(std::filesystem::exists(m_root + "/a"));
    EXPECT_TRUE(MoveFileW(u"C:\\b", u"C:\\B")) << "which is the same file";
    EXPECT_TRUE(std::filesystem::exists(m_root + "/B"));
}

// Their names are known, so whoever may write there could lead them to any file of the user.
TEST_F(Files, LieWhereNobodyElseWritesWhileTheyAreTemporary)
{
    using std::filesystem::perms;
    const std::string shared = m_root + "/tmp";
    std::filesystem::create_directory(shared);
    std::filesystem::permissions(shared, perms::all | perms::sticky_bit);
    WCHAR folder[MAX_PATH] = u"";
    ASSERT_GT(GetTempPathW(MAX_PATH, folder), 0u);
    EXPECT_EQ(std::filesystem::status(WinPathToHost(folder)).permissions() & (perms::group_write | perms::others_write),
              perms::none);
}

// Such as the description of a disc, above a game that was unpacked there.
TEST_F(Files, OfStrangersAreNotReadWhereEverybodyMayLeaveThem)
{
    if (getuid() != 0)
        GTEST_SKIP() << "only root can be another user";
    using std::filesystem::perms;
    for (const bool isShared : {false, true})
    {
        const std::string folder = isShared ? "shared" : "own";
        Write((folder + "/CDROM.ini").c_str());
        std::filesystem::permissions(m_root + "/" + folder, perms::all | (isShared ? perms::sticky_bit : perms::none));
        const std::u16string path = u"C:\\" + WinTextFromHost(folder) + u"\\CDROM.ini";
        const auto isRead = [&]
        {
            const HANDLE file =
                CreateFileW(path.c_str(), GENERIC_READ, FILE_SHARE_READ, nullptr, OPEN_EXISTING, 0, nullptr);
            return file != INVALID_HANDLE_VALUE && CloseHandle(file) &&
                   GetFileAttributesW(path.c_str()) != INVALID_FILE_ATTRIBUTES;
        };
        EXPECT_TRUE(isRead());
        ASSERT_EQ(chown((m_root + "/" + folder + "/CDROM.ini").c_str(), 12345, 12345), 0);
        EXPECT_EQ(isRead(), !isShared);
        EXPECT_EQ(GetFileAttributesW(path.c_str()) == INVALID_FILE_ATTRIBUTES, isShared);
    }
}

// Nor are their links followed, which could lead to any file of the player.
TEST_F(Files, OfThePlayerAreOutOfReachForLinksOfStrangers)
{
    if (getuid() != 0)
        GTEST_SKIP() << "only root can be another user";
    using std::filesystem::perms;
    Write("own", "dear");
    std::filesystem::create_directory(m_root + "/shared");
    std::filesystem::permissions(m_root + "/shared", perms::all | perms::sticky_bit);
    for (const auto& [name, target] : {std::pair("/shared/Ky.dat", "/own"), std::pair("/shared/Ky.new", "/new")})
    {
        const std::string link = m_root + name;
        std::filesystem::create_symlink(m_root + target, link);
        ASSERT_EQ(lchown(link.c_str(), 12345, 12345), 0);
        const std::u16string path = WinPathFromHost(link);
        EXPECT_EQ(CreateFileW(path.c_str(), GENERIC_WRITE, 0, nullptr, CREATE_ALWAYS, 0, nullptr),
                  INVALID_HANDLE_VALUE);
        EXPECT_EQ(GetFileAttributesW(path.c_str()), INVALID_FILE_ATTRIBUTES);
    }
    EXPECT_EQ(std::filesystem::file_size(m_root + "/own"), 4u);
    EXPECT_FALSE(std::filesystem::exists(m_root + "/new"));

    // His own lead anywhere.
    const std::string link = m_root + "/shared/link";
    std::filesystem::create_symlink(m_root + "/own", link);
    const HANDLE file = Open(WinPathFromHost(link).c_str(), GENERIC_WRITE, 0);
    EXPECT_NE(file, INVALID_HANDLE_VALUE);
    CloseHandle(file);
}

// Nor does a user without a home share it with others, who may even have taken its name.
TEST_F(Files, LieWhereNobodyElseWritesForWhoeverHasNoHome)
{
    if (getuid() != 0)
        GTEST_SKIP() << "only root can be another user";
    const uid_t nobody = 1'000'000 + static_cast<uid_t>(getpid());
    const std::string taken = "/tmp/kyrovan-" + std::to_string(nobody);
    std::filesystem::create_directory(taken);
    const pid_t child = fork();
    if (child == 0)
    {
        unsetenv("HOME");
        WinSetRoot("/");
        WCHAR folder[MAX_PATH] = u"";
        if (setresuid(nobody, nobody, nobody) != 0 || SHGetFolderPathW(0, CSIDL_PROFILE, nullptr, 0, folder) != S_OK)
            _exit(1);
        const std::string home = WinPathToHost(folder);
        struct stat state = {};
        const bool isOwn = lstat(home.c_str(), &state) == 0 && state.st_uid == nobody && !(state.st_mode & 077);
        rmdir(home.c_str());
        _exit(isOwn ? 0 : 2);
    }
    int status = 0;
    waitpid(child, &status, 0);
    std::filesystem::remove(taken);
    EXPECT_EQ(status, 0);
}

TEST_F(Files, AreFoundByPattern)
{
    for (const char* name : {"One.dat", "one.txt", "two", "Folder/x"})
        Write(name);
    std::filesystem::create_directory_symlink("/", m_root + "/link");
    const struct
    {
        const char16_t* pattern;
        const char16_t* found;
    } cases[] = {
        {u"C:\\*.*", u"./ ../ Folder/ link One.dat one.txt two "},
        {u"C:\\one.*", u"One.dat one.txt "},
        {u"one.*t", u"One.dat one.txt "},
        {u"C:\\t?o", u"two "},
        {u"C:\\folder\\x", u"x "},
        {u"C:\\*.exe", u""},
        {u"C:\\none\\*", u""},
    };
    for (const auto& c : cases)
        EXPECT_EQ(Find(c.pattern), c.found) << &c - cases;
}

TEST_F(Files, HaveOneFullPath)
{
    Write("Folder/a");
    ASSERT_TRUE(SetCurrentDirectoryW(u"C:\\folder"));
    const struct
    {
        const char16_t* path;
        const char16_t* full;
    } cases[] = {
        {u"a", u"C:\\Folder\\a"},     {u"..\\b\\.\\c", u"C:\\b\\c"}, {u"\\b//c", u"C:\\b\\c"},
        {u"..\\..\\..\\x", u"C:\\x"}, {u"c:x", u"C:\\Folder\\x"},    {u"C:\\", u"C:\\"},
        {u"C:\\a\\", u"C:\\a\\"},     {u"z:\\a", u"Z:\\a"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(FullPath(c.path), c.full) << &c - cases;
    EXPECT_EQ(GetFullPathNameW(u"a", 3, nullptr, nullptr), 12u);
    EXPECT_EQ(WinPathToHost(u"C:\\..\\..\\FOLDER\\A"), m_root + "/Folder/a");

    // The program lies outside the root, and can be opened all the same.
    WCHAR program[MAX_PATH];
    ASSERT_GT(GetModuleFileNameW(nullptr, program, MAX_PATH), 3u);
    EXPECT_EQ(program[0], u'Z');
    EXPECT_NE(GetFileAttributesW(program), INVALID_FILE_ATTRIBUTES);
}

// Such as that of the game, or the user's own.
TEST_F(Files, LieInFoldersWhoseNamesWindowsWouldRefuse)
{
    const std::string name = "Games: \"new\"\t<1|2>?*\\";
    Write(name + "/a");
    const std::u16string folder = WinPathFromHost(m_root + "/" + name);
    EXPECT_EQ(WinPathToHost((folder + u"\\a").c_str()), m_root + "/" + name + "/a");
    EXPECT_EQ(Find((folder + u"\\a*").c_str()), u"a ");
    EXPECT_EQ(Find((folder + u"\\..\\Games*").c_str()), folder.substr(folder.rfind(u'\\') + 1) + u"/ ");
    ASSERT_TRUE(SetCurrentDirectoryW(folder.c_str()));
    EXPECT_NE(GetFileAttributesW(u"a"), INVALID_FILE_ATTRIBUTES);
    EXPECT_EQ(WinPathToHost(u"C:\\\uF02F..\uF02Fx").find("/../"), std::string::npos) << "only what Windows lacks";
}

TEST(Text, ConvertsBetweenCodePages)
{
    const struct
    {
        UINT codePage;
        std::string narrow;
        std::u16string wide;
    } cases[] = {
        {1252, "caf\xE9 \x80", u"caf\u00E9 \u20AC"},
        {932, "\x83\x4A", u"\u30AB"},
        {CP_UTF8, "\xF0\x9F\x98\x80!", u"\U0001F600!"},
    };
    for (const auto& c : cases)
    {
        WCHAR wide[16] = u"";
        char narrow[16] = "";
        EXPECT_EQ(MultiByteToWideChar(c.codePage, 0, c.narrow.c_str(), -1, wide, 16), int(c.wide.size()) + 1);
        EXPECT_EQ(wide, c.wide);
        EXPECT_EQ(WideCharToMultiByte(c.codePage, 0, c.wide.c_str(), -1, narrow, 16, nullptr, nullptr),
                  int(c.narrow.size()) + 1);
        EXPECT_EQ(narrow, c.narrow);
    }
    char narrow[8] = "";
    EXPECT_EQ(WideCharToMultiByte(1252, 0, u"a\u30AB\U0001F600b", -1, narrow, 8, nullptr, nullptr), 5);
    EXPECT_STREQ(narrow, "a??b");
    EXPECT_EQ(WideCharToMultiByte(1252, 0, u"too long a text", -1, narrow, 8, nullptr, nullptr), 0);
    EXPECT_EQ(GetLastError(), ERROR_INSUFFICIENT_BUFFER);
    EXPECT_EQ(WinTextToHost(u"a\xD800"
                            u"b"),
              "a\xEF\xBF\xBD"
              "b");
    EXPECT_EQ(WinTextFromHost("\xC0\x80 \xE2\x82"), u"\uFFFD \uFFFD");
}
