#include "Base/Error/Check.h"
#include "Platform/Exe/ExeApi.h"
#include "Support/OnDisplay.h"
#include "Win/File.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <sys/wait.h>
#include <unistd.h>

TEST(CrashDialog, OutlivesTheProcessThatFailed)
{
    EXPECT_TRUE(PassesOnDisplay("DISABLED_CrashDialog.OpensAndCloses"));
}
TEST(DISABLED_CrashDialog, OpensAndCloses)
{
    const auto run = [](const char* command) { return std::system(command) == 0; };
    const auto folder = std::filesystem::temp_directory_path() / ("dialog" + std::to_string(getpid()));
    std::filesystem::create_directories(folder);
    const pid_t child = fork();
    if (child == 0)
    {
        unsetenv("KY_UNATTENDED");
        EdSetAssertHandler(nullptr);
        ExeSetUserDir(WinPathFromHost(folder.string()).c_str());
        ED_FAIL("shown to the player");
        _exit(98);
    }
    int status = 0;
    waitpid(child, &status, 0);
    std::filesystem::remove_all(folder);
    EXPECT_EQ(WIFEXITED(status) ? WEXITSTATUS(status) : -1, 1);

    EXPECT_TRUE(run("timeout 30 xdotool search --sync --onlyvisible --name '^Ky.exe$' windowfocus --sync"));
    EXPECT_TRUE(run("xdotool type 'It fell.'; xdotool key Escape"));
    EXPECT_TRUE(
        run("for i in $(seq 100); do xdotool search --name '^Ky.exe$' >/dev/null || exit 0; sleep 0.1; done; exit 1"));
}
