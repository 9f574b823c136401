// Crash reports: what happened, on which machine, where each register pointed, and what the log said last.
//
// A failed check, a processor exception and memory running out each write a report into the crash log in the user
// folder, show it to the player and end the process with code 1. All of that works while the heap is exhausted or
// damaged.
#pragma once

#include "Base/rtl/Types.h"
#include "Win/Kernel.h"

// Adds a section that every later report ends with.
void EdReportAddSection(const char* title, const char* text);

// Looks up where reports go. Called once the user folder is known: later, the process may be too broken for it.
void EdReportPrepare();

// The filter for processor exceptions: reports them, and lets the process end. Breakpoints are passed over.
LONG EdExceptionReport(EXCEPTION_POINTERS* exception);

// The texts of the crash dialog, in the user's language.
enum class EdText : uint32_t
{
    SEND,
    DONT_SEND,
    WHAT_HAPPENED,
    THANKS,
    NOTES,
    INCLUDE_ADDRESS,
    SENT,
    NOT_SENT,
    CANCEL_SEND,     // with the seconds left
    DETAILS,
    COUNT
};
void EdSetText(EdText index, const char* text);

// Where the player can be answered, for reports sent by mail.
void EdSetReplyAddress(const char16_t* address);

// At the program's start. When another process of this program failed and started this one to show its report, does
// so and answers true: then the program ends.
bool EdShowHandedReport();

// Whether a program that fails starts another one to show its report. Else it is only written down: where nobody sits, the
// other one would wait for ever.
void EdSetCrashDialog(bool isShown);
