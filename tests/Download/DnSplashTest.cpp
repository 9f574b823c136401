#include "Download/Dn/DnSplash.h"

#include "Base/Crypt/CptSign.h"
#include "Download/Client/FcApi.h"
#include "Support/OnDisplay.h"
#include "Support/TestKey.h"

#include <gtest/gtest.h>

// Or it would hand over to itself again and again.
TEST(DnSplash, KnowsTheRunningProgramBySomeOtherVersion)
{
    const TestRoot root;
    const TestProgramKey key(root);
    std::ostringstream program;
    program << std::ifstream("/proc/self/exe", std::ios::binary).rdbuf();
    std::string bytes = program.str();
    for (const bool isRunning : {true, false})
    {
        constexpr FileId VERSION{380000};
        const auto image = CptSignedFile::Check(FC_FILE_PROGRAM, VERSION, TestSign(FC_FILE_PROGRAM, VERSION, bytes));
        ASSERT_TRUE(image);
        EXPECT_EQ(image->IsRunningProgram(), isRunning);
        bytes[bytes.size() / 2] ^= 1;
    }
}

TEST(DnInstallLocationDialog, IsAnsweredByKeys)
{
    EXPECT_TRUE(PassesOnDisplay("DISABLED_ShownLocationDialog.IsAnsweredByKeys"));
}
TEST(DISABLED_ShownLocationDialog, IsAnsweredByKeys)
{
    unsetenv("KY_UNATTENDED");
    const auto ask = [](const std::string& keys, bool isUninstall, bool patches)
    {
        const std::string picture =
            std::getenv("KY_PICTURES") ? "sleep 0.5; import -window root $KY_PICTURES/location-$$.png; " : "";
        const std::string press =
            "(id=$(xdotool search --sync --onlyvisible --name Kyrovan); xdotool windowfocus --sync "
            "$id; " +
            picture + "xdotool key --delay 50 " + keys + ") &";
        EXPECT_EQ(std::system(press.c_str()), 0);
        return DnInstallLocationDialog(u"C:\\Program Files\\Kyrovan\\Ky.exe", isUninstall, patches);
    };
    EXPECT_EQ(ask("Return", false, false), MainInstallAnswer::RUN_INSTALLED);
    EXPECT_EQ(ask("Tab Return", false, true), MainInstallAnswer::UNINSTALL);
    EXPECT_EQ(ask("Tab Return", true, false), MainInstallAnswer::RUN_THIS);
    EXPECT_EQ(ask("alt+F4", false, false), MainInstallAnswer::STOP);
}
