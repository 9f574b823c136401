#include "Win/Crash.h"

#include "Win/Kernel.h"

// clang-format off
#include "Win/HeadersBegin.h"
#include <iphlpapi.h>
#include "Win/HeadersEnd.h"
// clang-format on

namespace
{
constexpr WCHAR REPORT[] = u"Kyrovan crash report";     // what a process with handed data is called

// A thread that is there from the start, since a broken process may not be able to begin one.
struct Watch
{
    HANDLE changed = CreateEventW(nullptr, FALSE, FALSE, nullptr);
    std::atomic<void (*)()> procedure = nullptr;
    std::atomic<DWORD> milliseconds = INFINITE;
};

DWORD WINAPI RunWatch(void* parameter)
{
    auto& watch = *static_cast<Watch*>(parameter);
    for (;;)
        if (WaitForSingleObject(watch.changed, watch.milliseconds) == WAIT_TIMEOUT)
        {
            watch.milliseconds = INFINITE;
            if (const auto procedure = watch.procedure.exchange(nullptr))
                procedure();
        }
}

Watch& TheWatch()
{
    static Watch& watch = *new Watch;
    return watch;
}
[[maybe_unused]] const HANDLE s_watcher = CreateThread(nullptr, 0x10000, RunWatch, &TheWatch(), 0, nullptr);
}

bool WinAppendFile(const char* hostPath, const void* data, size_t size)
{
    WCHAR path[1024];
    if (!MultiByteToWideChar(CP_UTF8, 0, hostPath, -1, path, std::size(path)))
        return false;
    const HANDLE file = CreateFileW(path, FILE_APPEND_DATA, FILE_SHARE_READ | FILE_SHARE_WRITE, nullptr, OPEN_ALWAYS,
                                    FILE_ATTRIBUTE_NORMAL, nullptr);
    if (file == INVALID_HANDLE_VALUE)
        return false;
    WinMakePrivate(hostPath);
    DWORD written = 0;
    const bool isWritten = WriteFile(file, data, static_cast<DWORD>(size), &written, nullptr) && written == size;
    return CloseHandle(file) && isWritten;
}

void WinMakePrivate(const char* hostPath)
{
    WCHAR path[1024];
    SECURITY_DESCRIPTOR descriptor;
    InitializeSecurityDescriptor(&descriptor, SECURITY_DESCRIPTOR_REVISION);
    SetSecurityDescriptorDacl(&descriptor, TRUE, WinAccessList(WinAccess::OWNER_ONLY), FALSE);
    if (MultiByteToWideChar(CP_UTF8, 0, hostPath, -1, path, std::size(path)))
        SetFileSecurityW(path, DACL_SECURITY_INFORMATION, &descriptor);
}

// A program without a console has none, unless somebody gave it one.
void WinWriteError(const void* data, size_t size)
{
    DWORD written = 0;
    if (const HANDLE error = GetStdHandle(STD_ERROR_HANDLE))
        WriteFile(error, data, static_cast<DWORD>(size), &written, nullptr);
}

// They stand far from any stack.
WinProcessTexts WinFindProcessTexts()
{
    return {};
}

size_t WinGetLocalAddresses(DWORD* addresses, size_t most)
{
    alignas(MIB_IPADDRTABLE) static BYTE s_bytes[4096];
    ULONG size = sizeof s_bytes;
    auto& table = *reinterpret_cast<MIB_IPADDRTABLE*>(s_bytes);
    if (GetIpAddrTable(&table, &size, FALSE) != NO_ERROR)
        return 0;
    size_t count = 0;
    for (DWORD i = 0; i < table.dwNumEntries && count < most; ++i)
        if (const DWORD address = table.table[i].dwAddr; address && (address & 0xFF) != 127)
            addresses[count++] = address;
    return count;
}

void WinCallLater(DWORD milliseconds, void (*procedure)())
{
    Watch& watch = TheWatch();
    watch.procedure = procedure;
    watch.milliseconds = procedure ? milliseconds : INFINITE;
    SetEvent(watch.changed);
}

void WinEndProcess(int code)
{
    TerminateProcess(GetCurrentProcess(), static_cast<UINT>(code));
}

// An exit ends all other threads first, here.
void WinGuardExit()
{
}

bool WinMayHaveUser()
{
    return !getenv("KY_UNATTENDED");
}

// The data lies in memory that both processes see; the new one gets it as its standard input.
bool WinStartAnew(const WinData* parts, size_t count)
{
    size_t size = sizeof(size_t);
    for (size_t i = 0; i < count; ++i)
        size += parts[i].size;
    SECURITY_ATTRIBUTES inherited = {sizeof inherited, nullptr, TRUE};
    const HANDLE memory =
        CreateFileMappingW(INVALID_HANDLE_VALUE, &inherited, PAGE_READWRITE, 0, static_cast<DWORD>(size), nullptr);
    auto* at = memory ? static_cast<BYTE*>(MapViewOfFile(memory, FILE_MAP_WRITE, 0, 0, 0)) : nullptr;
    if (!at)
        return false;
    size -= sizeof size;
    memcpy(at, &size, sizeof size);
    at += sizeof size;
    for (size_t i = 0; i < count; at += parts[i++].size)
        memcpy(at, parts[i].bytes, parts[i].size);

    WCHAR program[1024], title[std::size(REPORT)];
    GetModuleFileNameW(nullptr, program, std::size(program));
    std::copy(std::begin(REPORT), std::end(REPORT), title);
    STARTUPINFOEXW startup = {};
    startup.StartupInfo.cb = sizeof startup;
    startup.StartupInfo.lpTitle = title;
    startup.StartupInfo.dwFlags = STARTF_USESTDHANDLES;
    startup.StartupInfo.hStdInput = memory;

    // The memory alone: with a connection, servers would take the new process for the player until its window is closed.
    alignas(16) static BYTE s_list[256];
    SIZE_T listSize = sizeof s_list;
    auto* const list = reinterpret_cast<LPPROC_THREAD_ATTRIBUTE_LIST>(s_list);
    HANDLE handed[] = {memory};
    if (InitializeProcThreadAttributeList(list, 1, 0, &listSize) &&
        UpdateProcThreadAttribute(list, 0, PROC_THREAD_ATTRIBUTE_HANDLE_LIST, handed, sizeof handed, nullptr, nullptr))
        startup.lpAttributeList = list;
    PROCESS_INFORMATION information = {};
    return CreateProcessW(program, nullptr, nullptr, nullptr, TRUE, EXTENDED_STARTUPINFO_PRESENT, nullptr, nullptr,
                          &startup.StartupInfo, &information);
}

WinData WinTakeHandedData()
{
    STARTUPINFOW startup = {};
    GetStartupInfoW(&startup);
    if (!(startup.dwFlags & STARTF_USESTDHANDLES) || !startup.lpTitle || std::u16string_view(startup.lpTitle) != REPORT)
        return {};
    const auto* bytes = static_cast<const BYTE*>(MapViewOfFile(startup.hStdInput, FILE_MAP_READ, 0, 0, 0));
    size_t size = 0;
    if (bytes)
        memcpy(&size, bytes, sizeof size);
    return {bytes ? bytes + sizeof size : nullptr, size};
}
