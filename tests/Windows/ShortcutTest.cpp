#include "Win/Shortcut.h"

#include "Support/TestRoot.h"

#include <gtest/gtest.h>

#include <chrono>
#include <thread>

// It happens in a process of its own.
TEST(Removal, LeavesNoEmptyFolders)
{
    const auto script = std::filesystem::temp_directory_path() / "_uninky$.bat";
    for (const std::string folder : {"100% Fun", "Łódź & 한국"})
    {
        const TestRoot root;
        root.Write("Games/Other/game.txt");
        root.Write("Games/New/" + folder + "/Ky.exe");
        root.Write("letter", "to Anna");     // somebody has called it like the script, too
        std::filesystem::remove(script);
        std::filesystem::create_hard_link(root / "letter", script);
        ASSERT_TRUE(WinDeleteLater((root / ("Games/New/" + folder + "/Ky.exe")).make_preferred().u16string().c_str()));
        for (int tries = 0; tries < 2000 && std::filesystem::exists(script); ++tries)
            std::this_thread::sleep_for(std::chrono::milliseconds(50));
        EXPECT_FALSE(std::filesystem::exists(root / "Games/New")) << folder;
        EXPECT_TRUE(std::filesystem::exists(root / "Games/Other"));
        EXPECT_EQ(root.Read("letter"), "to Anna");
    }
}
