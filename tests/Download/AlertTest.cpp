#include "Download/Alert/Alert.h"

#include "Base/rtl/Setting.h"
#include "Download/Alert/DnImage.h"
#include "Download/Dn/DnArchive.h"
#include "Platform/Os/OsUrl.h"
#include "Support/ChildProcess.h"
#include "Support/OnDisplay.h"
#include "Support/TestRoot.h"

#include <gtest/gtest.h>

namespace
{
constexpr uint32_t HELP_PAGE = 1;
}     // namespace

TEST(Alert, IsPrintedWhereNobodyCanAnswer)
{
    testing::internal::CaptureStderr();
    AlertShow("No device", HELP_PAGE);
    EXPECT_FALSE(AlertAsk("Old driver", "Go on?", HELP_PAGE));
    DnErrorShow("No archive");
    DnArchiveTellFailure(u"C:\\Spiele und \u00C4hnliches \u0436\\Ky.dat");
    const std::string printed = testing::internal::GetCapturedStderr();
    for (const char* text :
         {"No device", "Old driver", "Go on?", "No archive", "Spiele und Ähnliches ж/Ky.dat. Please"})
        EXPECT_NE(printed.find(text), std::string::npos) << text;
}

// It would wait for an answer in a window that nobody sees.
TEST(Alert, IsPrintedWhereTheDisplayCantBeOpened)
{
    ChildProcess program(
        []
        {
            unsetenv("KY_UNATTENDED");
            unsetenv("WAYLAND_DISPLAY");
            setenv("DISPLAY", ":none", 1);
            testing::internal::CaptureStderr();
            DnErrorShow("No archive");
            return testing::internal::GetCapturedStderr().find("No archive") == std::string::npos;
        });
    EXPECT_EQ(program.Wait(), 0);
}

TEST_ON_DISPLAY(Alert, IsAnsweredByKeys)
{
    TestRoot root;
    root.Write("own.ini", "[Web]\nSupport=https://s\n");
    SettingUseFile(u"C:\\own.ini");
    // Stands for the browser.
    root.Write("xdg-open", "#!/bin/sh\necho \"$1\" >>" + (root / "opened").string() + "\n");
    std::filesystem::permissions(root / "xdg-open", std::filesystem::perms::owner_all);
    setenv("PATH", ((root / "").string() + ":" + std::getenv("PATH")).c_str(), 1);
    unsetenv("KY_UNATTENDED");

    const char* text = "The graphics adapter of this computer has a driver that is known to make trouble.";
    PressInNextWindow("Return");
    EXPECT_TRUE(AlertAsk(text, "Would you like to continue?", HELP_PAGE));
    PressInNextWindow("Tab Return");
    EXPECT_FALSE(AlertAsk(text, "Would you like to continue?", HELP_PAGE));
    PressInNextWindow("Tab Return Tab Return");     // the link leaves it open
    AlertShow(text, HELP_PAGE);
    EXPECT_EQ(root.Read("opened"), "https://s/support/3d-init-failure.html\n");
    PressInNextWindow("space");
    DnErrorShow("Unable To Open Archive File\n\nKyrovan is unable to access its archive file C:\\Ky.dat.");
    SettingUseFile(nullptr);
}

TEST(DnImage, LiesInTheMiddleAsFarAsTheWindowHasRoom)
{
    const struct
    {
        int width, height;
        OsRect rect, expected;
    } cases[] = {
        {460, 136, {28, 50, 488, 186}, {28, 50, 488, 186}},
        {512, 360, {28, 50, 488, 186}, {0, 0, 512, 360}},
        {100, 100, {400, 300, 512, 360}, {406, 260, 506, 360}},
        {600, 20, {0, 0, 512, 10}, {0, 0, 512, 20}},
    };
    for (const auto& each : cases)
    {
        const OsRect rect = DnImageCenter({each.width, each.height, {}}, each.rect);
        EXPECT_TRUE(rect.left == each.expected.left && rect.top == each.expected.top &&
                    rect.right == each.expected.right && rect.bottom == each.expected.bottom)
            << each.width << " x " << each.height;
    }
}
