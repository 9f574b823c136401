// Another process of this program, with one test that is named DISABLED_. Whoever starts it closes the handle.
#pragma once

#include "Win/Kernel.h"

#include <string>

inline HANDLE StartTest(const std::u16string& name)
{
    WCHAR program[1024];
    GetModuleFileNameW(nullptr, program, std::size(program));
    std::u16string options = u"test --gtest_also_run_disabled_tests --gtest_filter=" + name;
    STARTUPINFOW startup = {};
    startup.cb = sizeof startup;
    PROCESS_INFORMATION process = {};
    if (!CreateProcessW(program, options.data(), nullptr, nullptr, FALSE, 0, nullptr, nullptr, &startup, &process))
        return nullptr;
    CloseHandle(process.hThread);
    return process.hProcess;
}
