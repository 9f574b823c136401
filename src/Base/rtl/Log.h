// The log: lines of text at four levels, from any thread, for up to four sinks.
//
// One sink is the log queue, which keeps the newest lines for the crash report while it has a reader. Lines are cut at
// 1023 characters.
#pragma once

#include "Base/rtl/StrFormat.h"
#include "Base/rtl/Types.h"

#include <cstdarg>

enum LogLevel : uint32_t
{
    LOG_DETAIL = 0,
    LOG_INFO = 1,
    LOG_FAILURE = 2,
    LOG_FATAL = 3,
    LOG_LEVELS = 4
};

void LogPrintV(uint32_t level, const char* format, va_list args);
void LogPrintVW(uint32_t level, const char16_t* format, va_list args);

// What the checked forms below call.
void LogPrintUnchecked(uint32_t level, const char* format, ...);
void LogPrintUncheckedW(uint32_t level, const char16_t* format, ...);
void LogPrintOnceUnchecked(uint32_t level, uintptr_t key1, uint32_t key2, const char* format, ...);
void LogPrintOnceUncheckedW(uint32_t level, uintptr_t key1, uint32_t key2, const char16_t* format, ...);

template <typename... Args>
void LogPrint(uint32_t level, StrFormatA<Args...> format, Args... args)
{
    LogPrintUnchecked(level, format.Text(), args...);
}

template <typename... Args>
void LogPrintW(uint32_t level, StrFormatW<Args...> format, Args... args)
{
    LogPrintUncheckedW(level, format.Text(), args...);
}

// Logs a line unless the same text was logged from the same place within the last 10 seconds:
//     LogPrintOnce(LOG_FAILURE, __FILE__, __LINE__, "...");
template <typename... Args>
void LogPrintOnce(uint32_t level, const char* file, uint32_t line, StrFormatA<Args...> format, Args... args)
{
    LogPrintOnceUnchecked(level, reinterpret_cast<uintptr_t>(file), line, format.Text(), args...);
}

template <typename... Args>
void LogPrintOnceW(uint32_t level, const char* file, uint32_t line, StrFormatW<Args...> format, Args... args)
{
    LogPrintOnceUncheckedW(level, reinterpret_cast<uintptr_t>(file), line, format.Text(), args...);
}

// Sinks are called on the thread that logs, with no lock held. A fifth one is not added.
using LogSink = void (*)(uint32_t level, const char16_t* text);
void LogAddSink(LogSink sink);
void LogRemoveSink(LogSink sink);
void LogDispatch(uint32_t level, const char16_t* text);

// Readers of the log queue. Lines are kept from the first reader's place on, and not at all without one. When they outgrow
// the room, the oldest go, whether somebody has read them or not.
constexpr size_t LOG_QUEUE_ROOM = 0x80000;     // characters: as many as a crash report holds
class LogReader;

enum LogQueueFlags : uint32_t
{
    LOG_QUEUE_FROM_START = 1     // else only lines that are logged later
};

struct LogLine
{
    const char16_t* text;     // null at the end; holds until the reader's next call
    uint32_t level;           // LOG_LEVELS at the end
};

LogReader* LogQueueOpen(uint32_t flags);
LogLine LogQueueNext(LogReader* reader);
void LogQueueClose(LogReader* reader);

// For the crash report: visits the queued lines in order, but only the newest ones, as many as fit into the room when
// each takes its length and the frame. Takes no memory. False when another thread holds the log and does not let go.
bool LogQueueVisit(size_t room, size_t frame, void (*visit)(void* context, const LogLine& line), void* context);
