// Tests that need a display run on one of their own, with a window manager, in a process of their own.
#pragma once

#include "Realm.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <string>

// Goes before the command that it runs on a display of its own.
inline const std::string ON_DISPLAY = (Realm::ServersFolder() / "../tools/on-display").string() + " 1024x768 ";

// Runs the test of that name, which is disabled so that it runs only here, after the commands given. True when it passed.
// Libraries of the host keep some memory to their end, so leaks are not counted.
inline bool PassesOnBareDisplay(const std::string& test, const std::string& setUp = "true")
{
    const std::string self = std::filesystem::read_symlink("/proc/self/exe");
    const std::string command = "ASAN_OPTIONS=detect_leaks=0 LC_ALL=C.UTF-8 " + ON_DISPLAY + "bash -c '" + setUp +
                                "; \"$0\" --gtest_also_run_disabled_tests --gtest_filter=" + test + "' " + self;
    return std::system(command.c_str()) == 0;
}

// Passes a test there once a window manager is there: windows from before it would get their focus and frames at any time.
inline bool PassesOnDisplay(const std::string& test, const std::string& setUp = "true")
{
    return PassesOnBareDisplay(
        test, setUp + "; openbox >/dev/null 2>&1 & until xdotool get_desktop >/dev/null 2>&1; do sleep 0.05; done");
}

// A test whose body runs on a display of its own, after the commands given, if any:
//
//     TEST_ON_DISPLAY(Keyboard, IsFrench, "setxkbmap fr") { ... }
#define TEST_ON_DISPLAY(SUITE, NAME, ...)                                                                              \
    TEST(SUITE, NAME)                                                                                                  \
    {                                                                                                                  \
        EXPECT_TRUE(PassesOnDisplay(#SUITE ".DISABLED_" #NAME __VA_OPT__(, ) __VA_ARGS__));                            \
    }                                                                                                                  \
    TEST(SUITE, DISABLED_##NAME)

// Such a test with a fixture, which stands on the display only.
#define TEST_F_ON_DISPLAY(FIXTURE, NAME, ...)                                                                          \
    TEST(FIXTURE##OnDisplay, NAME)                                                                                     \
    {                                                                                                                  \
        EXPECT_TRUE(PassesOnDisplay(#FIXTURE ".DISABLED_" #NAME __VA_OPT__(, ) __VA_ARGS__));                          \
    }                                                                                                                  \
    TEST_F(FIXTURE, DISABLED_##NAME)

// Presses keys, "Tab Return", in the next window of the game that shows, after the commands given. It doesn't wait for that: the
// caller shows the window. A search fails when another window goes away meanwhile, as the one before does.
inline void PressInNextWindow(const std::string& keys, const std::string& before = "true")
{
    const std::string picture =
        std::getenv("KY_PICTURES") ? "sleep 0.5; import -window root $KY_PICTURES/window-$$.png; " : "";
    const std::string goesThere =
        "timeout 300 sh -c 'until id=$(xdotool search --sync --onlyvisible --name Kyrovan) && "
        "xdotool windowfocus --sync $id; do sleep 0.05; done' 2>/dev/null; ";
    const std::string command = "(" + goesThere + before + "; " + picture + "xdotool key --delay 50 " + keys + ") &";
    EXPECT_EQ(std::system(command.c_str()), 0);
}
