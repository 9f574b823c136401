#include "Download/Dn/DnArchive.h"

#include "Platform/Install/InInstall.h"
#include "Platform/Os/OsReg.h"
#include "Support/ChildProcess.h"
#include "Support/TestRoot.h"

#include <gtest/gtest.h>

namespace
{
void WriteDisc(const char16_t* path, FileId file, const std::string& content)
{
    const Owned<HArchive> disc(FileOpenArchive(path, FILE_ACCESS_READ | FILE_ACCESS_WRITE));
    const Owned<HFile> stream(FileOpenArchiveEntry(disc.get(), file, 0, FILE_ACCESS_WRITE));
    ASSERT_TRUE(stream && FileWrite(stream.get(), content.data(), content.size()));
}

std::string ReadFile(FileId file)
{
    const FileContent content(file);
    return {content.Bytes().begin(), content.Bytes().end()};
}

// The program runs from C:\game, and was installed from C:\disc\install.
void CopyDiscs()
{
    constexpr char16_t PRODUCT_KEY[] = u"Software\\Dramhold\\Kyrovan";
    const char* texts[IN_STRING_COUNT] = {"Kyrovan"};
    InInitialize(texts, {});
    ASSERT_TRUE(DnArchiveOpen(true));
    EXPECT_TRUE(DnArchiveCopyFromDisc()) << "no disc is known";

    const HKEY key = OsRegCreateKey(HKEY_CURRENT_USER, PRODUCT_KEY, KEY_ALL_ACCESS);
    OsRegSetString(key, u"Path", u"C:\\game\\Ky.exe");
    OsRegSetString(key, u"CD", u"C:\\disc\\install\\");
    WriteDisc(u"C:\\disc\\install\\Ky.dat", FileId{5000}, "from the disc");
    const auto describe = [](const std::string& disc)
    {
        std::ofstream(std::string(getenv("KY_ROOT")) + "/disc/CDROM.ini")
            << "[CDROM]\nBytes = 100, 100\nChapter = 7\nDisc = " + disc;
    };

    // The second disc isn't there, and nobody can insert it.
    describe("1, 2\n");
    testing::internal::CaptureStderr();
    EXPECT_FALSE(DnArchiveCopyFromDisc());
    EXPECT_NE(testing::internal::GetCapturedStderr().find("Please insert disc 2."), std::string::npos);
    EXPECT_EQ(ReadFile(FileId{5000}), "from the disc");

    describe("1, 1\n");
    EXPECT_TRUE(DnArchiveCopyFromDisc());
    describe("2, 2\n");
    EXPECT_FALSE(DnArchiveCopyFromDisc()) << "the wrong disc";
    OsRegCloseKey(key);
    DnArchiveClose();
}
}     // namespace

TEST(DnArchive, IsFilledFromDiscs)
{
    TestRoot root;
    root.Write("game/Ky.exe");
    root.Write("disc/install/readme");
    const std::string program = root / "game/Ky.exe";
    std::filesystem::copy_file("/proc/self/exe", program, std::filesystem::copy_options::overwrite_existing);
    std::filesystem::permissions(program, std::filesystem::perms::owner_all);
    ChildProcess process(
        {program, "--gtest_also_run_disabled_tests", "--gtest_filter=DISABLED_DnArchive.IsFilledFromDiscs"});
    EXPECT_EQ(process.Wait(), 0);
}
TEST(DISABLED_DnArchive, IsFilledFromDiscs)
{
    CopyDiscs();
}
