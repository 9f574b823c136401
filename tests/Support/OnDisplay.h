// Tests that need a display run on one of their own, with a window manager, in a process of their own.
#pragma once

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <string>

// Runs the test of that name, which is disabled so that it runs only here, once the window manager is there: windows from
// before it would get their focus and frames at any time. True when it passed. Libraries of the host keep some memory to
// their end, so leaks are not counted.
inline bool PassesOnDisplay(const std::string& test, const std::string& setUp = "true")
{
    const std::string self = std::filesystem::read_symlink("/proc/self/exe");
    const std::string command =
        "ASAN_OPTIONS=detect_leaks=0 LC_ALL=C.UTF-8 xvfb-run -a -s '-screen 0 1024x768x24 -noreset' bash -c '" + setUp +
        "; openbox >/dev/null 2>&1 & until xdotool get_desktop >/dev/null 2>&1; do sleep 0.05; done; exec \"$0\" "
        "--gtest_also_run_disabled_tests --gtest_filter=" +
        test + "' " + self;
    return std::system(command.c_str()) == 0;
}
