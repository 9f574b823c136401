#include "Base/Error/Check.h"
#include "Base/Error/EdError.h"
#include "Platform/Exe/ExeApi.h"
#include "Support/OnDisplay.h"
#include "Support/TestRoot.h"
#include "Win/File.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <sys/wait.h>
#include <unistd.h>

// The report is handed over by a file whose number is fixed, and that may be taken or just the next one. A letter that is
// marked shows the details.
TEST(CrashDialog, OutlivesTheProcessThatFailedAndNeedsNoMouse)
{
    for (const char* set : {"OPEN_FILES=3", "OPEN_FILES=9", "OPEN_FILES=12 SHOW_DETAILS=alt+w"})
        EXPECT_TRUE(PassesOnDisplay("DISABLED_CrashDialog.OpensAndCloses", std::string("export ") + set)) << set;
}
TEST(DISABLED_CrashDialog, OpensAndCloses)
{
    const auto run = [](const char* command) { return std::system(command) == 0; };
    const auto folder = MakeTestFolder();
    const pid_t child = fork();
    if (child == 0)
    {
        unsetenv("KY_UNATTENDED");
        EdSetAssertHandler(nullptr);
        EdSetCrashDialog(true);
        ExeSetUserDir(WinPathFromHost(folder.string()).c_str());
        while (dup(STDIN_FILENO) + 1 < std::atoi(std::getenv("OPEN_FILES")))
            ;
        ED_FAIL("shown to the player");
        _exit(98);
    }
    int status = 0;
    waitpid(child, &status, 0);
    std::filesystem::remove_all(folder);
    EXPECT_EQ(WIFEXITED(status) ? WEXITSTATUS(status) : -1, 1);

    // A search ends in an error when it comes upon a window that goes just then.
    constexpr char GOES_THERE[] = "timeout 30 bash -c \"until xdotool search --sync --onlyvisible --name '^Ky.exe$' "
                                  "windowfocus --sync; do sleep 0.1; done\"";
    EXPECT_TRUE(run(GOES_THERE));
    EXPECT_TRUE(run("xdotool type 'It fell. Why?'"));
    if (std::getenv("SHOW_DETAILS"))
    {
        // On a busy machine the keys are released long before anybody looks.
        EXPECT_TRUE(
            run("viewer=$(xdotool search --onlyvisible --name '^Ky.exe$' getwindowpid) && kill -STOP $viewer && "
                "xdotool key $SHOW_DETAILS; kill -CONT $viewer"));
        EXPECT_TRUE(run("timeout 30 bash -c \"until xdotool search --onlyvisible --name '^Ky.exe$' getwindowgeometry | "
                        "grep -q x4..; do sleep 0.1; done\""));
        EXPECT_TRUE(run(GOES_THERE));
    }
    if (std::getenv("KY_PICTURES"))
    {
        EXPECT_TRUE(run("sleep 1; import -window root $KY_PICTURES/crash$SHOW_DETAILS.png"));
    }
    EXPECT_TRUE(run("xdotool key shift+Tab shift+Tab Return"));     // the button that closes stands before the notes
    EXPECT_TRUE(
        run("for i in $(seq 100); do xdotool search --name '^Ky.exe$' >/dev/null || exit 0; sleep 0.1; done; exit 1"));
}
