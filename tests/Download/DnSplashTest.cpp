#include "Download/Dn/DnSplash.h"

#include "Download/Dn/DnWindow.h"
#include "Support/OnDisplay.h"
#include "Win/Window.h"

#include <gtest/gtest.h>

TEST_ON_DISPLAY(DnInstallLocationDialog, IsAnsweredByKeys)
{
    unsetenv("KY_UNATTENDED");
    const auto ask = [](const std::string& keys, bool isUninstall, bool patches)
    {
        PressInNextWindow(keys);
        return DnInstallLocationDialog(u"C:\\Program Files\\Kyrovan\\Ky.exe", isUninstall, patches);
    };
    EXPECT_EQ(ask("Return", false, false), MainInstallAnswer::RUN_INSTALLED);
    EXPECT_EQ(ask("Tab Return", false, true), MainInstallAnswer::UNINSTALL);
    EXPECT_EQ(ask("Tab Return", true, false), MainInstallAnswer::RUN_THIS);
    EXPECT_EQ(ask("alt+F4", false, false), MainInstallAnswer::STOP);
}

// The game's own window is behind it by then, and hears of the end, too.
TEST_ON_DISPLAY(DnWindow, TakesItsMessagesWhenTheSessionEnds)
{
    DnWindow splash;
    const HWND window = OsWindowGetCurrent();
    const WNDCLASSW windowClass = {.lpfnWndProc = DefWindowProcW, .lpszClassName = u"Dramhold_Test_Class"};
    RegisterClassW(&windowClass);
    const HWND game = CreateWindowExW(0, u"Dramhold_Test_Class", u"", 0, 0, 0, 9, 9, 0, nullptr, nullptr, nullptr);
    EXPECT_TRUE(splash.Pump());
    PostMessage(window, WM_ENDSESSION, TRUE, 0);
    PostMessage(game, WM_ENDSESSION, TRUE, 0);
    EXPECT_FALSE(splash.Pump());
    DestroyWindow(game);
}
