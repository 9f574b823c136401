#include "Base/Error/EdError.h"

#include "Base/Error/Check.h"
#include "Base/Error/EdInt.h"
#include "Base/rtl/Array.h"
#include "Base/rtl/Lasting.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Path.h"
#include "Base/rtl/Str.h"
#include "Platform/Exe/ExeApi.h"
#include "Platform/Os/OsPath.h"
#include "Platform/Os/OsSystemInfo.h"
#include "Win/Crash.h"
#include "Win/DebugHelp.h"
#include "Win/File.h"
#include "Win/Lock.h"
#include "Win/System.h"

#include <algorithm>
#include <atomic>
#include <iterator>
#include <mutex>
#include <string>
#include <utility>

namespace
{
constexpr DWORD LONGEST_PAUSE_MS = 3000;     // in which a report doesn't grow; a busy machine needs more than one
constexpr DWORD LONGEST_DUMP_MS = 60000;     // some systems look at each library first, which takes a busy one 15 s
constexpr size_t MOST_FRAMES = 100;
constexpr size_t STACK_SHOWN = 1024;
constexpr size_t LEAST_LOG = 0x10000;     // room that the extra sections leave to the log
constexpr size_t REPEATS_SEEN = 4;

// Sections of other modules.
constinit Lasting<Array<char>> s_extraSections{ArrayStep(256)};
constinit WinLock s_extraLock;

// Looked up beforehand, because asking for them takes memory.
constinit char16_t s_computerName[128] = u"*unknown*";
constinit char s_logPath[1024] = "";
constinit char s_dumpPath[1024] = "";

// The first report needs no memory at all; others take theirs from the system.
constinit EdReport s_firstReport;
constinit std::atomic<bool> s_firstIsTaken = false;

// The report that is being written, for the case that it never ends.
constinit std::atomic<EdReport*> s_current = nullptr;

constinit std::atomic<uint32_t> s_reports = 0;

// Who reports or has done so, in turn. A thread's own variable may take memory when it is first used.
constinit std::atomic<DWORD> s_reporting[64] = {};
constinit std::atomic<uint32_t> s_begun = 0;

void EndProcess()
{
    RtlSetFatalExit();
    WinEndProcess(1);
}

// ---------------------------------------------------------------------------------------------- memory as text

// Reads the thread's stack from its copy and everything else as it is now.
bool Read(void* stackCopy, uint64_t address, void* buffer, size_t size)
{
    const auto* stack = static_cast<const EdStackCopy*>(stackCopy);
    if (stack && address >= stack->address && size <= stack->size && address - stack->address <= stack->size - size)
    {
        MemCopy(buffer, stack->bytes + (address - stack->address), size);
        return true;
    }
    return ReadProcessMemory(GetCurrentProcess(), reinterpret_cast<const void*>(address), buffer, size, nullptr);
}

struct MemoryLine
{
    uint8_t bytes[16];

    uint32_t Word(size_t index) const
    {
        uint32_t word;
        MemCopy(&word, bytes + 4 * index, sizeof word);
        return word;
    }
};

bool ReadLine(const EdStackCopy* stack, uint64_t address, MemoryLine& line)
{
    return Read(const_cast<EdStackCopy*>(stack), address, line.bytes, sizeof line.bytes);
}

// The bytes as characters, with points for those that have none, and the line's end.
void WriteAsText(EdReport& report, const MemoryLine& line)
{
    char text[sizeof line.bytes + 1] = {};
    for (size_t i = 0; i < sizeof line.bytes; ++i)
        text[i] = line.bytes[i] >= 32 && line.bytes[i] <= 126 ? static_cast<char>(line.bytes[i]) : '.';
    EdReportPrintf(report, "%s\r\n", text);
}

void WriteAround(EdReport& report, const char* name, uint64_t value, const EdStackCopy* stack)
{
    const uint64_t middle = value & ~uint64_t(3);
    for (int offset = -32; offset < 64; offset += 16)
        if (MemoryLine line; ReadLine(stack, middle + static_cast<uint64_t>(int64_t{offset}), line))
            EdReportPrintf(report, "%s%+ 3d %p  %08x %08x %08x %08x \r\n", name, offset,
                           reinterpret_cast<void*>(middle + static_cast<uint64_t>(int64_t{offset})), line.Word(0),
                           line.Word(1), line.Word(2), line.Word(3));
}

void WriteCode(EdReport& report, uint64_t programCounter)
{
    EdReportHeading(report, "Code");
    for (uint64_t address = programCounter - 32; address < programCounter + 64; address += 16)
    {
        MemoryLine line;
        if (!ReadLine(nullptr, address, line))
            continue;
        EdReportPrintf(report, "%p  ", reinterpret_cast<void*>(address));
        for (size_t i = 0; i < sizeof line.bytes; i += 4)
            EdReportPrintf(report, "%02x%02x%02x%02x ", line.bytes[i], line.bytes[i + 1], line.bytes[i + 2],
                           line.bytes[i + 3]);
        EdReportPrintf(report, " ");
        WriteAsText(report, line);
    }
    EdReportPrintf(report, "\r\n");
}

void WriteTrace(EdReport& report, const CONTEXT& context, const EdStackCopy* stack)
{
    EdReportHeading(report, "Trace");
    WinFrame frame = {};
    frame.registers = context;
    for (size_t i = 0; i < MOST_FRAMES; ++i)
    {
        if (!WinWalkStack(&frame, i == 0, Read, const_cast<EdStackCopy*>(stack)))
            break;
        EdReportPrintf(report, "Pc:%016llx Fr:%016llx Rt:%016llx Arg:%016llx %016llx %016llx %016llx \r\n",
                       frame.registers.Rip, frame.registers.Rbp, frame.returnAddress, frame.arguments[0],
                       frame.arguments[1], frame.arguments[2], frame.arguments[3]);
    }
    EdReportPrintf(report, "\r\n");
}

void WriteStack(EdReport& report, uint64_t stackPointer, const EdStackCopy* stack)
{
    EdReportHeading(report, "Stack");
    // Behind the main thread's stack stand the options and the environment, which may hold passwords.
    const uint64_t texts = WinFindProcessTexts().arguments;
    const uint64_t end = stackPointer < texts ? std::min(texts - sizeof(MemoryLine) + 1, stackPointer + STACK_SHOWN)
                                              : stackPointer + STACK_SHOWN;
    MemoryLine line;
    for (uint64_t address = stackPointer; address < end && ReadLine(stack, address, line); address += sizeof line.bytes)
    {
        EdReportPrintf(report, "%p  %08x %08x %08x %08x ", reinterpret_cast<void*>(address), line.Word(0), line.Word(1),
                       line.Word(2), line.Word(3));
        WriteAsText(report, line);
    }
    EdReportPrintf(report, "\r\n");
}

// ---------------------------------------------------------------------------------------------- sections

struct LogWriter
{
    EdReport* report;
    const char16_t* written[REPEATS_SEEN];     // the last lines, each replaced in turn
    size_t next;
};

void WriteLogLine(void* context, const LogLine& line)
{
    auto& log = *static_cast<LogWriter*>(context);
    for (const char16_t* written : log.written)
        if (written && StrCompareW(written, line.text) == 0)
            return;
    log.written[log.next++ % REPEATS_SEEN] = line.text;
    EdReportPrintf(*log.report, "(%u) %S\r\n", line.level, line.text);
}

// The newest lines that leave room for what is still to come.
void WriteLog(EdReport& report, size_t reserved)
{
    constexpr size_t FRAME = 6;     // "(2) " and the line's end
    constexpr size_t END = 2;       // the empty line
    EdReportHeading(report, "LogQueue");
    const size_t room = report.Room() > reserved + END ? report.Room() - reserved - END : 0;
    LogWriter writer = {&report, {}, 0};
    if (!LogQueueVisit(room, FRAME, WriteLogLine, &writer))
        EdReportPrintf(report, "Another thread holds the log.\r\n");
    EdReportPrintf(report, "\r\n");
}

// Where the program lies in memory, without which the addresses above say nothing.
void WriteModules(EdReport& report)
{
    EdReportHeading(report, "Modules");
    WinVisitModules(
        [](void* parameter, const WinModule& module)
        {
            EdReportPrintf(*static_cast<EdReport*>(parameter), "%p %08llx %s\r\n", reinterpret_cast<void*>(module.base),
                           module.size, module.name);
            return true;
        },
        &report);
    EdReportPrintf(report, "\r\n");
}

void WriteEnd(EdReport& report)
{
    const Array<char>& extra = *s_extraSections;
    const size_t size = std::min(extra.Count(), ED_REPORT_SIZE - LEAST_LOG);
    WriteModules(report);
    WriteLog(report, size + 1);
    const size_t copied = std::min(size, report.Room() - 1);
    MemCopy(report.text + report.used, extra.Data(), copied);
    report.used += copied;
}

// ---------------------------------------------------------------------------------------------- one report

// What there is of a report whose writer got stuck.
void SaveUnfinished()
{
    static constinit size_t s_seen = 0;
    const EdReport* report = s_current;
    if (report && std::exchange(s_seen, report->used) != report->used)
        return WinCallLater(LONGEST_PAUSE_MS, SaveUnfinished);     // it goes on, but slowly
    if (report)
        EdReportAppendToLog(*report);
    EndProcess();
}

EdReport& Begin()
{
    // A failure while the same thread reports: nothing more can be told.
    const DWORD thread = GetCurrentThreadId();
    if (std::ranges::any_of(s_reporting, [=](DWORD reporting) { return reporting == thread; }))
    {
        if (const EdReport* report = s_current)
            EdReportAppendToLog(*report);
        EndProcess();
    }
    s_reporting[s_begun++ % std::size(s_reporting)] = thread;
    ++s_reports;

    EdReport* report = &s_firstReport;
    if (s_firstIsTaken.exchange(true))
        report = static_cast<EdReport*>(VirtualAlloc(nullptr, sizeof(EdReport), MEM_COMMIT, PAGE_READWRITE));
    if (!report)
        EndProcess();
    s_current = report;
    WinCallLater(LONGEST_PAUSE_MS, SaveUnfinished);
    EdReportHeading(*report, "Crash");
    return *report;
}

void EdReportFinish(const EdReport& report, const EdCrash& crash, const CONTEXT& context,
                    const EXCEPTION_RECORD* exception)
{
    EdReportAppendToLog(report);
    WinCallLater(LONGEST_DUMP_MS, EndProcess);

    // When several threads fail, the first one talks to the player and ends the process. It does so before the dump, which
    // may take too long.
    const bool isFirst = &report == &s_firstReport;
    if (isFirst || s_reports == 1)
        EdShowCrashDialog(report, crash);
    const WinThreadState thread = {GetCurrentThreadId(), &context};
    WinWriteDump(s_dumpPath, &thread, 1, exception);
    WinCallLater(0, nullptr);
    if (s_reports.fetch_sub(1) > 1 && !isFirst)
        Sleep(INFINITE);
}

// A build with the address sanitizer leaves exceptions to it, unless a test asks for the filter.
#ifndef __SANITIZE_ADDRESS__
[[maybe_unused]] const ExceptionFilter s_formerFilter = SetUnhandledExceptionFilter(EdExceptionReport);
#endif
}

void EdReportPrintfUnchecked(EdReport* report, const char* format, ...)
{
    char* start = report->text + report->used;
    va_list args;
    va_start(args, format);
    const size_t length = StrVPrintfA(start, report->Room(), format, args);
    va_end(args);
    for (size_t i = 0; i < length; ++i)
        if (start[i] == '\n' && (i == 0 || start[i - 1] != '\r'))
            start[i] = ' ';
    report->used += length;
}

void EdReportHeading(EdReport& report, const char* title)
{
    EdReportPrintf(report, "*--> %s <--*\r\n", title);
}

void EdReportWriteSystem(EdReport& report)
{
    SYSTEMTIME now;
    GetLocalTime(&now);
    EdReportPrintf(report,
                   "App: %s\r\nProgramId: %u\r\nBuild: %u\r\nWhen: %d/%d/%d %02d:%02d:%02d\r\nFlags: %#x\r\n\r\n",
                   "Ky.exe", 1, AppGetBuild(), now.wMonth, now.wDay, now.wYear, now.wHour, now.wMinute, now.wSecond,
                   ExeGetProgramId() ? 1 : 0);

    char addresses[256] = "";
    DWORD found[16];
    const size_t count = WinGetLocalAddresses(found, std::size(found));
    for (size_t i = 0, length = 0; i < count; ++i)
        length += StrPrintfA(addresses + length, std::size(addresses) - length, "%s%u.%u.%u.%u", i ? " " : "",
                             found[i] & 0xFF, found[i] >> 8 & 0xFF, found[i] >> 16 & 0xFF, found[i] >> 24);

    SYSTEM_INFO machine;
    GetSystemInfo(&machine);
    OSVERSIONINFOW version = {.dwOSVersionInfoSize = sizeof(version)};
    GetVersionExW(&version);
    const OsCpuIdentity cpu = OsGetCpuIdentity();
    EdReportHeading(report, "System");
    EdReportPrintf(
        report, "Name: %S\r\nIpAddr: %s\r\nProcessors: %u [%.*s:%d:%d:%d]\r\nOSVersion: %d.%d (%s bit)\r\n\r\n",
        static_cast<const char16_t*>(s_computerName), static_cast<const char*>(addresses), machine.dwNumberOfProcessors,
        static_cast<int>(sizeof cpu.vendor), static_cast<const char*>(cpu.vendor), cpu.signature >> 8 & 15,
        cpu.signature >> 4 & 15, cpu.signature & 15, version.dwMajorVersion, version.dwMinorVersion, "64");
}

void EdReportWriteThread(EdReport& report, const char16_t* name, DWORD thread, const CONTEXT& context, EdMemory memory,
                         const EdStackCopy* stack)
{
    EdReportPrintf(report, "*--> %SThread %#x <--*\r\n", name, thread);
    EdReportPrintf(report, "rax=%016llx rbx=%016llx rcx=%016llx rdx=%016llx rsi=%016llx rdi=%016llx\r\n", context.Rax,
                   context.Rbx, context.Rcx, context.Rdx, context.Rsi, context.Rdi);
    EdReportPrintf(
        report, "r8=%016llx r9=%016llx r10=%016llx r11=%016llx r12=%016llx r13=%016llx r14=%016llx r15=%016llx\r\n",
        context.R8, context.R9, context.R10, context.R11, context.R12, context.R13, context.R14, context.R15);
    EdReportPrintf(report, "rip=%016llx rsp=%016llx rbp=%016llx\r\n", context.Rip, context.Rsp, context.Rbp);
    EdReportPrintf(report, "cs=%04x ss=%04x ds=%04x es=%04x fs=%04x gs=%04x efl=%08x\r\n\r\n", context.SegCs,
                   context.SegSs, context.SegDs, context.SegEs, context.SegFs, context.SegGs, context.EFlags);

    if (memory == EdMemory::AROUND_REGISTERS)
    {
        const struct
        {
            const char* name;
            uint64_t value;
        } registers[] = {{"rax", context.Rax}, {"rbx", context.Rbx}, {"rcx", context.Rcx},
                         {"rdx", context.Rdx}, {"rsi", context.Rsi}, {"rdi", context.Rdi}};
        for (const auto& reg : registers)
            WriteAround(report, reg.name, reg.value, stack);
    }
    EdReportPrintf(report, "\r\n");
    WriteCode(report, context.Rip);
    WriteTrace(report, context, stack);
    WriteStack(report, context.Rsp, stack);
}

void EdReportPrepare()
{
    const auto hostPath = [](char(&out)[1024], const char16_t* fileName)
    {
        char16_t folder[PATH_SIZE], path[PATH_SIZE];
        ExeGetUserDir(PATH_SIZE, folder);
        PathJoin(path, folder, fileName, PATH_SIZE);
        StrCopyA(out, WinPathToHost(path).c_str(), std::size(out));
    };
    hostPath(s_logPath, u"Dramhold.log");
    hostPath(s_dumpPath, u"Crash.dmp");
    WinMakePrivate(s_logPath);     // the first time takes memory, too; and others could read those of older versions

    DWORD size = std::size(s_computerName);
    if (!GetComputerNameW(s_computerName, &size))
        StrCopyW(s_computerName, u"*unknown*", std::size(s_computerName));

    // The first question for the local time reads the time zone, which takes memory.
    SYSTEMTIME now;
    GetLocalTime(&now);
}

bool EdReportAppendToLog(const EdReport& report)
{
    // Before the program knows its user folder, looking for one is a risk worth taking: the report is lost without it.
    if (!s_logPath[0])
        EdReportPrepare();
    return WinAppendFile(s_logPath, report.text, report.used);
}

void EdReportAddSection(const char* title, const char* text)
{
    std::lock_guard guard(s_extraLock);
    Array<char>& sections = *s_extraSections;
    const auto append = [&](const char* part) { sections.Append(std::span(part, StrLenA(part))); };
    for (const char* part : {"*--> ", title, " <--*\r\n", text, "\r\n"})
        append(part);
}

void EdAssertReport(const char* expression, const char* file, int line)
{
    EdReport& report = Begin();
    CONTEXT context;
    RtlCaptureContext(&context);
    const EdCallerFrame caller = EdGetCallerFrame();
    context.Rip = caller.programCounter;
    context.Rsp = caller.stackPointer;
    context.Rbp = caller.framePointer;

    EdReportPrintf(report, "%s: %s\r\n%s(%d)\r\n", "Assertion", expression, file, line);
    EdReportWriteSystem(report);
    EdReportWriteThread(report, u"", GetCurrentThreadId(), context, EdMemory::AROUND_REGISTERS);
    WriteEnd(report);
    EdReportFinish(report, {"Assertion", file, static_cast<uint32_t>(line)}, context, nullptr);
    EndProcess();
}

LONG EdExceptionReport(EXCEPTION_POINTERS* exception)
{
    const EXCEPTION_RECORD& record = *exception->ExceptionRecord;
    CONTEXT& context = *exception->ContextRecord;
    if (record.ExceptionCode == EXCEPTION_BREAKPOINT)
    {
        ++context.Rip;
        return EXCEPTION_CONTINUE_EXECUTION;
    }

    EdReport& report = Begin();
    EdReportPrintf(report, "%s: %08x %s\r\n", "Exception", record.ExceptionCode, "");
    if (record.ExceptionCode == EXCEPTION_ACCESS_VIOLATION)
        EdReportPrintf(report, "Memory at address %016llx could not be %s\r\n", record.ExceptionInformation[1],
                       record.ExceptionInformation[0] == EXCEPTION_WRITE_FAULT ? "written" : "read");
    EdReportWriteSystem(report);
    EdReportWriteThread(report, u"", GetCurrentThreadId(), context,
                        record.ExceptionCode == EXCEPTION_STACK_OVERFLOW ? EdMemory::NONE : EdMemory::AROUND_REGISTERS);
    WriteEnd(report);
    EdReportFinish(report, {"Exception", "EdError.cpp", __LINE__}, context, &record);
    return EXCEPTION_EXECUTE_HANDLER;     // whoever asked has things to save before the end
}
