// What the sources of crash reports share. Nothing here takes heap memory while a report is written.
#pragma once

#include "Base/rtl/Log.h"
#include "Base/rtl/StrFormat.h"
#include "Base/rtl/Types.h"
#include "Win/Kernel.h"

#include <atomic>

constexpr size_t ED_REPORT_SIZE = LOG_QUEUE_ROOM;

struct EdReport
{
    std::atomic<size_t> used = 0;     // when the writer gets stuck, another thread saves what there is
    char text[ED_REPORT_SIZE] = {};

    size_t Room() const { return ED_REPORT_SIZE - used; }
};

// The text that will be cut when it is too long; line ends are CR LF, and a lone line feed becomes a blank.
void EdReportPrintfUnchecked(EdReport* report, const char* format, ...);
template <typename... Args>
void EdReportPrintf(EdReport& report, StrFormatA<Args...> format, Args... args)
{
    EdReportPrintfUnchecked(&report, format.Text(), args...);
}
void EdReportHeading(EdReport& report, const char* title);

// The program and the machine.
void EdReportWriteSystem(EdReport& report);

// A thread's stack as it was when its registers were read; without one, memory is read as it is now.
struct EdStackCopy
{
    static constexpr size_t SIZE = 32 * 1024;

    uint64_t address = 0;
    size_t size = 0;
    uint8_t bytes[SIZE];
};

enum class EdMemory
{
    NONE,
    AROUND_REGISTERS
};

// The thread is told by its id, as debuggers do.
void EdReportWriteThread(EdReport& report, const char16_t* name, DWORD thread, const CONTEXT& context, EdMemory memory,
                         const EdStackCopy* stack = nullptr);

bool EdReportAppendToLog(const EdReport& report);

// Code, registers and place of the code that called EdAssertFailed last on this thread.
struct EdCallerFrame
{
    uint64_t programCounter;
    uint64_t stackPointer;
    uint64_t framePointer;
};
EdCallerFrame EdGetCallerFrame();

// The handler of failed checks in the client.
void EdAssertReport(const char* expression, const char* file, int line);

// Shows a report to the player, who may mail it. Returns at once where nobody could answer.
struct EdCrash
{
    const char* kind;     // "Assertion" or "Exception"
    const char* file;
    uint32_t line;
};
void EdShowCrashDialog(const EdReport& report, const EdCrash& crash);
