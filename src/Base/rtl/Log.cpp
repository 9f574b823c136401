#include "Base/rtl/Log.h"

#include "Base/rtl/Lasting.h"
#include "Base/rtl/List.h"
#include "Base/rtl/Mem.h"
#include "Base/rtl/Str.h"
#include "Base/rtl/Time.h"
#include "Platform/Os/OsStr.h"
#include "Win/Kernel.h"

#include <array>
#include <atomic>
#include <iterator>
#include <mutex>
#include <new>
#include <utility>

namespace
{
constexpr size_t MAX_TEXT = 1024;
constexpr TimeMs ONCE_MS = 10'000;
constexpr uint32_t ONCE_MOST_TEXTS = 16;     // of one place: what others send may have another number each time
constexpr DWORD CRASH_WAIT_MS = 200;

// The queue holds lines and readers in one list: a reader stands before the line that it returned last, or before
// the one that it will return next.
struct Entry
{
    ListLink link;
    uint32_t level;     // LOG_LEVELS marks a reader
};

struct Line : Entry
{
    char16_t* Text() { return reinterpret_cast<char16_t*>(this + 1); }
};

struct Once
{
    ListLink link;
    uintptr_t key1;
    uint32_t key2;
    TimeMs time;
    char16_t* text;
};
}

class LogReader : public Entry
{
public:
    bool wasReturned = false;     // the line behind it
};

namespace
{
struct State
{
    // Entered again when a crash happens inside the log.
    std::recursive_mutex lock;
    List<Entry, &Entry::link> queue;
    List<Once, &Once::link> once;     // oldest first
    size_t readers = 0;
    size_t used = 0;     // of LOG_QUEUE_ROOM
};

constinit std::array<std::atomic<LogSink>, 4> s_sinks = {};

// Modules log until the process is gone, and a crash report reads it without taking memory.
constinit Lasting<State> s_log;

bool IsReader(const Entry& entry)
{
    return entry.level == LOG_LEVELS;
}

// What a line takes of the room, with its level and its end.
size_t RoomOf(Entry* line)
{
    constexpr size_t FRAME = 6;
    return StrLenW(static_cast<Line*>(line)->Text()) + FRAME;
}

void FreeLine(State& log, Entry* line)
{
    log.used -= RoomOf(line);
    line->link.Unlink();
    MemFree(line);
}

// Frees the lines that no reader needs.
void LogQueueTrim(State& log)
{
    while (Entry* first = log.queue.First())
    {
        if (IsReader(*first))
            break;
        FreeLine(log, first);
    }
}

// Frees the oldest lines until the others fit into the room. One that a reader has in hand stays.
void DropOldLines(State& log)
{
    bool isInHand = false;
    for (Entry* entry = log.queue.First(); entry && log.used > LOG_QUEUE_ROOM;)
    {
        Entry* next = log.queue.Next(*entry);
        if (IsReader(*entry))
            isInHand = isInHand || static_cast<LogReader*>(entry)->wasReturned;
        else if (!std::exchange(isInHand, false))
            FreeLine(log, entry);
        entry = next;
    }
}

void LogQueueSink(uint32_t level, const char16_t* text)
{
    const size_t size = StrSizeW(text);
    auto* line = ::new (MemAlloc(sizeof(Line) + size)) Line{{{}, level}};
    MemCopy(line->Text(), text, size);

    State& log = *s_log;
    std::lock_guard guard(log.lock);
    log.queue.Append(*line);
    log.used += RoomOf(line);
    if (!log.readers)
        FreeLine(log, line);     // the last reader closed while this line was on its way
    DropOldLines(log);
}

void FreeOnce(Once* entry)
{
    MemFree(entry->text);
    delete entry;
}

bool LogSeenRecently(uintptr_t key1, uint32_t key2, const char16_t* text)
{
    State& log = *s_log;
    std::lock_guard guard(log.lock);
    const TimeMs now = TimeGetMs();
    while (Once* oldest = log.once.First())
    {
        if (now - oldest->time < ONCE_MS)
            break;
        FreeOnce(oldest);
    }
    uint32_t texts = 0;
    for (const Once& entry : log.once)
        if (entry.key1 == key1 && entry.key2 == key2 &&
            (++texts == ONCE_MOST_TEXTS || StrCompareW(entry.text, text) == 0))
            return true;
    log.once.Append(*new Once{{}, key1, key2, now, StrDupW(text)});
    return false;
}
}

void LogPrintV(uint32_t level, const char* format, va_list args)
{
    if (!ED_CHECK(format) || !ED_CHECK(level < LOG_LEVELS))
        return;
    char text[MAX_TEXT];
    char16_t wide[MAX_TEXT];
    StrVPrintfA(text, std::size(text), format, args);
    OsStrToWide(wide, text, std::size(wide));
    LogDispatch(level, wide);
}

void LogPrintVW(uint32_t level, const char16_t* format, va_list args)
{
    if (!ED_CHECK(format) || !ED_CHECK(level < LOG_LEVELS))
        return;
    char16_t text[MAX_TEXT];
    StrVPrintfW(text, std::size(text), format, args);
    LogDispatch(level, text);
}

void LogPrintUnchecked(uint32_t level, const char* format, ...)
{
    va_list args;
    va_start(args, format);
    LogPrintV(level, format, args);
    va_end(args);
}

void LogPrintUncheckedW(uint32_t level, const char16_t* format, ...)
{
    va_list args;
    va_start(args, format);
    LogPrintVW(level, format, args);
    va_end(args);
}

void LogPrintOnceUnchecked(uint32_t level, uintptr_t key1, uint32_t key2, const char* format, ...)
{
    if (!ED_CHECK(format) || !ED_CHECK(level < LOG_LEVELS))
        return;
    char text[MAX_TEXT];
    char16_t wide[MAX_TEXT];
    va_list args;
    va_start(args, format);
    StrVPrintfA(text, std::size(text), format, args);
    va_end(args);
    OsStrToWide(wide, text, std::size(wide));
    if (!LogSeenRecently(key1, key2, wide))
        LogDispatch(level, wide);
}

void LogPrintOnceUncheckedW(uint32_t level, uintptr_t key1, uint32_t key2, const char16_t* format, ...)
{
    if (!ED_CHECK(format) || !ED_CHECK(level < LOG_LEVELS))
        return;
    char16_t text[MAX_TEXT];
    va_list args;
    va_start(args, format);
    StrVPrintfW(text, std::size(text), format, args);
    va_end(args);
    if (!LogSeenRecently(key1, key2, text))
        LogDispatch(level, text);
}

void LogAddSink(LogSink sink)
{
    if (!ED_CHECK(sink))
        return;
    for (auto& slot : s_sinks)
    {
        LogSink empty = nullptr;
        if (slot.compare_exchange_strong(empty, sink))
            return;
    }
}

void LogRemoveSink(LogSink sink)
{
    for (auto& slot : s_sinks)
    {
        LogSink held = sink;
        if (slot.compare_exchange_strong(held, nullptr))
            return;
    }
}

void LogDispatch(uint32_t level, const char16_t* text)
{
    for (const auto& slot : s_sinks)
        if (const LogSink sink = slot)
            sink(level, text);
}

LogReader* LogQueueOpen(uint32_t flags)
{
    auto* reader = new LogReader;
    reader->level = LOG_LEVELS;

    State& log = *s_log;
    std::lock_guard guard(log.lock);
    if (flags & LOG_QUEUE_FROM_START)
        log.queue.Prepend(*reader);
    else
        log.queue.Append(*reader);
    if (++log.readers == 1)
        LogAddSink(LogQueueSink);
    return reader;
}

LogLine LogQueueNext(LogReader* reader)
{
    if (!ED_CHECK(reader))
        return {nullptr, LOG_LEVELS};
    State& log = *s_log;
    std::lock_guard guard(log.lock);

    Entry* entry = reader;
    do
    {
        entry = log.queue.Next(*entry);
        if (entry && !IsReader(*entry) && std::exchange(reader->wasReturned, false))
            entry = log.queue.Next(*entry);
    } while (entry && IsReader(*entry));

    log.queue.InsertBefore(entry, *reader);
    reader->wasReturned = entry;
    LogQueueTrim(log);
    if (!entry)
        return {nullptr, LOG_LEVELS};
    return {static_cast<Line*>(entry)->Text(), entry->level};
}

void LogQueueClose(LogReader* reader)
{
    if (!ED_CHECK(reader))
        return;
    State& log = *s_log;
    std::lock_guard guard(log.lock);
    delete reader;
    if (--log.readers == 0)
        LogRemoveSink(LogQueueSink);
    LogQueueTrim(log);
}

bool LogQueueVisit(size_t room, size_t frame, void (*visit)(void* context, const LogLine& line), void* context)
{
    State& log = *s_log;
    std::unique_lock guard(log.lock, std::try_to_lock);
    for (DWORD waited = 0; !guard && waited < CRASH_WAIT_MS; ++waited)
    {
        Sleep(1);
        guard.try_lock();
    }
    if (!guard)
        return false;

    Entry* first = nullptr;
    for (Entry* entry = log.queue.Last(); entry; entry = log.queue.Prev(*entry))
    {
        const size_t size = IsReader(*entry) ? 0 : StrLenW(static_cast<Line*>(entry)->Text()) + frame;
        if (size > room)
            break;
        room -= size;
        first = entry;
    }
    for (Entry* entry = first; entry; entry = log.queue.Next(*entry))
        if (!IsReader(*entry))
            visit(context, {static_cast<Line*>(entry)->Text(), entry->level});
    return true;
}
