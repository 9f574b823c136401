// The tests of the network diagnosis, each a line of its window. They run on a thread of their own, "Diag", and whatever
// fails is written into the log.
#pragma once

#include "Base/rtl/Array.h"
#include "Win/Types.h"

#include <atomic>
#include <string>
#include <vector>

using DiagLog = Array<char>;     // as StrArrayPrintfA appends to it

struct DiagTest
{
    const char* name;
    void (*run)(struct DiagRun& run, const char16_t* host);
    std::vector<std::u16string> hosts;     // an empty one for what needs none
};

// Those for which the settings have what they need.
std::vector<DiagTest> DiagListTests();

struct DiagRun
{
    explicit DiagRun(const char16_t* path);
    ~DiagRun();     // cancels the tests and waits for them
    DiagRun(const DiagRun&) = delete;
    DiagRun& operator=(const DiagRun&) = delete;

    void Cancel();
    bool IsCanceled() const;

    const std::u16string logPath;
    const std::vector<DiagTest> tests = DiagListTests();
    const HANDLE cancel;     // an event that stays set
    HANDLE thread = nullptr;

    // For the window, which the thread wakes whenever they have changed.
    std::atomic<size_t> done = 0;     // tests; the next one is at work
    std::atomic<bool> hasEnded = false;
    HWND window = 0;

    DiagLog log;     // the thread's own
};

// Starts the thread; the window is woken, unless there is none.
void DiagStartTests(DiagRun& run, HWND window);
void DiagWake(const DiagRun& run);

// The program that a command line names, where it is one of the system's; else empty. By its name alone, one would be found that
// somebody has put beside the client.
std::u16string DiagFindOfSystem(std::u16string_view commandLine);

// Runs a program of the system until it ends, or the event is set. What it writes goes into the log, line by line.
void DiagExecCommand(const char16_t* commandLine, DiagLog& log, HANDLE cancel);

// For failures of the system: "CreatePipe() failed 5", and the reason.
void DiagLogFailure(DiagLog& log, const char* function, uint32_t error);
