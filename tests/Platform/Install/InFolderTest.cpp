#include "Platform/Install/InFolder.h"

#include "Platform/Install/InInstall.h"
#include "Platform/Os/OsPath.h"
#include "Platform/Os/OsSystemInfo.h"
#include "Support/ChildProcess.h"
#include "Support/OnDisplay.h"
#include "Support/TestRoot.h"
#include "Win/File.h"

namespace
{
void UseTexts()
{
    const char* texts[IN_STRING_COUNT] = {"Kyrovan",
                                          "&Location",
                                          "&Folders",
                                          "Select installation folder",
                                          "Invalid name",
                                          "Error: unable to create folder.",
                                          "OK",
                                          "Cancel",
                                          "",
                                          "",
                                          "",
                                          "",
                                          "",
                                          "Required: %u MB, available: %u MB",
                                          "Uninstall done"};
    InInitialize(texts, {});
}

bool Check(const char16_t* folder, std::string* full = nullptr)
{
    char16_t path[PATH_SIZE];
    std::u16string(folder).copy(path, PATH_SIZE);
    path[std::u16string(folder).size()] = 0;
    const bool isUsable = InCheckFolder(0, PATH_SIZE, path);
    if (full)
        *full = WinTextToHost(path);
    return isUsable;
}
}

static void CheckFolders()
{
    const TestRoot root;
    UseTexts();
    root.Write("file", "");
    root.Write("Games/Other/game.txt", "");
    root.Write("Shared/_temp0$.dat/of another user", "");
    root.Write("Shared/_temp1$.dat", "another name of something else");
    const bool hasRoom = OsGetDiskFreeBytes(u"C:\\") >= 3'600'000'000;

    testing::internal::CaptureStderr();
    std::string full;
    EXPECT_EQ(Check(u"C:\\Games\\.\\New\\Kyrovan", &full), hasRoom);
    const std::string room = testing::internal::GetCapturedStderr();
    EXPECT_EQ(room.empty(), hasRoom);
    EXPECT_EQ(room.find("Required: 3600 MB") != room.npos, !hasRoom) << room;
    EXPECT_EQ(full, hasRoom ? "C:\\Games\\New\\Kyrovan" : "C:\\Games\\.\\New\\Kyrovan");
    EXPECT_FALSE(std::filesystem::exists(root / "Games/New"));
    EXPECT_EQ(InTryToWrite(u"C:\\Shared"), 0u);
    EXPECT_EQ(root.Read("Shared/_temp1$.dat"), "another name of something else");

    const std::u16string tooLong = u"C:\\" + std::u16string(250, 'a');
    const struct
    {
        const char16_t* folder;
        const char* message;
        const char* code;
    } cases[] = {{u"", "Invalid name: Invalid name ", "(3)\n"},
                 {u"C:\\file", "Invalid name: Error: unable to create folder. ", ")\n"},
                 {tooLong.c_str(), "Invalid name: Error: unable to create folder. ", "(206)\n"}};
    for (const auto& c : cases)
    {
        testing::internal::CaptureStderr();
        EXPECT_FALSE(Check(c.folder));
        const std::string message = testing::internal::GetCapturedStderr();
        EXPECT_TRUE(message.starts_with(c.message)) << message;
        EXPECT_TRUE(message.ends_with(c.code)) << message;
    }
    EXPECT_EQ(root.Read("Games/Other/game.txt"), "");
}

// In a process of its own, because a process gets its texts only once.
TEST(InFolder, TellsWhyAFolderWontDoAndLeavesNothing)
{
    ChildProcess process(
        []
        {
            CheckFolders();
            return 0;
        });
    EXPECT_EQ(process.Wait(), 0);
}

// Opens the home, marks a folder there, and types a name of one's own after it. All of that is cut, and takes the place of
// another text.
TEST_ON_DISPLAY(InFolder, IsChosenByKeys)
{
    const TestRoot root;
    const bool hasRoom = OsGetDiskFreeBytes(u"C:\\") >= 3'600'000'000;
    if (!hasRoom)
        GTEST_SKIP() << "the disk is too full to install anywhere";
    UseTexts();
    for (const char* folder : {"home/.hidden/x", "home/Games/Old/x", "home/Music/x", "srv/x"})
        root.Write(folder);
    setenv("HOME", (root / "home").c_str(), 1);
    unsetenv("KY_UNATTENDED");
    const std::string picture = std::getenv("KY_PICTURES") ? "import -window root $KY_PICTURES/folder-page.png; " : "";
    // Tab leads into the tree; the first row is the home.
    const std::string keys = "until id=$(xdotool search --onlyvisible --name \"Select installation folder\" "
                             "2>/dev/null); do sleep 0.05; done; "
                             "xdotool windowfocus --sync $id; "
                             "xdotool key --delay 30 Tab Down Right Right Right; " +
                             picture +
                             "xdotool key --delay 30 Down shift+Tab End BackSpace BackSpace; "
                             "xdotool type --delay 30 xy; xdotool key --delay 30 ctrl+a ctrl+x a ctrl+a ctrl+v Return";
    ASSERT_EQ(std::system(("(" + keys + ") &").c_str()), 0);
    char16_t path[PATH_SIZE] = u"C:\\start";
    ASSERT_TRUE(InBrowseFolder(PATH_SIZE, path));
    EXPECT_EQ(WinTextToHost(path), "C:\\home\\Games\\Old\\Kyrovxy");
}
