#include "Win/DebugHelp.h"

#include "Win/Crash.h"
#include "Win/Windows.h"

// clang-format off
#include "Win/HeadersBegin.h"
#include <dbghelp.h>
#include <psapi.h>
#include "Win/HeadersEnd.h"
// clang-format on

namespace
{
constexpr size_t WORD_SIZE = sizeof(uint64_t);

// The registers of the caller, as the tables of the program tell; 0 in Rip when there is none.
CONTEXT CallerOf(const CONTEXT& registers, ReadMemoryProc read, void* parameter)
{
    CONTEXT caller = registers;
    uint64_t word = 0;
    if (!read(parameter, registers.Rsp, &word, sizeof word))
        return {};
    DWORD64 base = 0;
    if (RUNTIME_FUNCTION* const function = RtlLookupFunctionEntry(registers.Rip, &base, nullptr))
    {
        void* handlerData = nullptr;
        DWORD64 frame = 0;
        RtlVirtualUnwind(UNW_FLAG_NHANDLER, base, registers.Rip, function, &caller, &handlerData, &frame, nullptr);
        return caller;
    }
    // Without an entry it calls nobody, and its return address is the word on top.
    caller.Rip = word;
    caller.Rsp += WORD_SIZE;
    return caller;
}

// As its own header says. The system would look through all modules for each answer, and a report has little time.
DWORD SizeOf(HMODULE module)
{
    const auto* base = reinterpret_cast<const BYTE*>(module);
    const LONG header = reinterpret_cast<const IMAGE_DOS_HEADER*>(base)->e_lfanew;
    return reinterpret_cast<const IMAGE_NT_HEADERS*>(base + header)->OptionalHeader.SizeOfImage;
}
}

BOOL WinWalkStack(WinFrame* frame, BOOL first, ReadMemoryProc read, void* parameter)
{
    if (!first)
        frame->registers = CallerOf(frame->registers, read, parameter);
    if (!first && !frame->registers.Rip)     // the first one may be a call into nothing
        return FALSE;
    const CONTEXT caller = CallerOf(frame->registers, read, parameter);
    frame->returnAddress = caller.Rip;
    if (!caller.Rip || !read(parameter, caller.Rsp, frame->arguments, sizeof frame->arguments))
        std::fill_n(frame->arguments, std::size(frame->arguments), 0);
    return TRUE;
}

void WinVisitModules(ModuleProc proc, void* parameter)
{
    static HMODULE s_modules[512];
    DWORD size = 0;
    if (!EnumProcessModules(GetCurrentProcess(), s_modules, sizeof s_modules, &size))
        return;
    const size_t count = std::min<size_t>(size / sizeof(HMODULE), std::size(s_modules));
    for (size_t i = 0; i < count; ++i)
    {
        char name[MAX_PATH] = "";
        GetModuleFileNameA(s_modules[i], name, sizeof name);
        if (!proc(parameter, {reinterpret_cast<uint64_t>(s_modules[i]), SizeOf(s_modules[i]), name}))
            return;
    }
}

BOOL WinWriteDump(const char* hostPath, const WinThreadState* threads, DWORD threadCount,
                  const EXCEPTION_RECORD* exception)
{
    WCHAR path[1024];
    if (!MultiByteToWideChar(CP_UTF8, 0, hostPath, -1, path, std::size(path)))
        return FALSE;
    const HANDLE file = CreateFileW(path, GENERIC_WRITE, 0, nullptr, CREATE_ALWAYS, FILE_ATTRIBUTE_NORMAL, nullptr);
    if (file == INVALID_HANDLE_VALUE)
        return FALSE;
    WinMakePrivate(hostPath);     // stacks hold what the player typed
    // A dump needs no symbols. Some systems read all that there are first, unless somebody has begun to use fewer.
    SymSetOptions(SYMOPT_DEFERRED_LOADS | SYMOPT_PUBLICS_ONLY);
    SymInitialize(GetCurrentProcess(), nullptr, FALSE);
    // The system adds all other threads by itself.
    EXCEPTION_RECORD none = {};
    CONTEXT context = threadCount ? *threads->context : CONTEXT{};
    EXCEPTION_POINTERS pointers = {exception ? const_cast<EXCEPTION_RECORD*>(exception) : &none, &context};
    MINIDUMP_EXCEPTION_INFORMATION information = {threadCount ? threads->threadId : 0, &pointers, FALSE};
    // With what the stacks point to, since they alone tell of few objects.
    const BOOL isWritten =
        MiniDumpWriteDump(GetCurrentProcess(), GetCurrentProcessId(), file, MiniDumpWithIndirectlyReferencedMemory,
                          threadCount ? &information : nullptr, nullptr, nullptr);
    return CloseHandle(file) && isWritten;
}
