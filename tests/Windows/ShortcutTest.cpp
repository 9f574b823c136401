#include "Win/Shortcut.h"

#include "Support/TestRoot.h"

#include <gtest/gtest.h>

#include <chrono>
#include <thread>

// It happens in a process of its own.
TEST(Removal, LeavesNoEmptyFolders)
{
    const TestRoot root;
    root.Write("Games/Other/game.txt");
    root.Write("Games/New/100% Fun/Ky.exe");
    ASSERT_TRUE(WinDeleteLater(u"C:\\Games\\New\\100% Fun\\Ky.exe"));
    for (int tries = 0; tries < 600 && std::filesystem::exists(root / "Games/New"); ++tries)
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
    EXPECT_FALSE(std::filesystem::exists(root / "Games/New"));
    EXPECT_TRUE(std::filesystem::exists(root / "Games/Other"));
}
