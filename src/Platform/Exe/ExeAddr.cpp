#include "Platform/Exe/ExeAddr.h"

#include "Base/rtl/Array.h"
#include "Base/rtl/Char.h"
#include "Base/rtl/Lasting.h"
#include "Base/rtl/List.h"
#include "Base/rtl/Str.h"
#include "Platform/Exe/ExeApi.h"
#include "Platform/Exe/ExeLock.h"
#include "Platform/Exe/ExeThread.h"
#include "Platform/Os/OsStr.h"
#include "Win/Socket.h"
#include "Win/Window.h"

#include <algorithm>
#include <mutex>
#include <utility>

namespace
{
constexpr size_t HOST_SIZE = 128;
constexpr uint32_t HIGHEST_PORT = 65535;

// Numbers that are left out count as 0: the text 10.1 is the address 10.1.0.0. Moves behind the address.
bool ParseIp(const char16_t** text, uint32_t* ip)
{
    const char16_t* at = *text;
    while (CharIsWhite(*at))
        ++at;
    *ip = 0;
    for (int shift = 24; shift >= 0; shift -= 8)
    {
        if (*at < '0' || *at > '9')
            return false;
        const uint32_t number = StrToUintW(at, &at, 10);
        if (number > 255)
            return false;
        *ip |= number << shift;
        if (!*at || CharIsWhite(*at) || *at == ':' || shift == 0)
            break;
        if (*at++ != '.')
            return false;
    }
    *text = at;
    return true;
}
}     // namespace

bool ExeAddrParse(ExeAddress* address, const char16_t* text, uint32_t defaultPort)
{
    if (!ED_CHECK(address && text))
        return false;
    *address = {};
    uint32_t ip;
    if (!ParseIp(&text, &ip))
        return false;
    const uint32_t port = *text == ':' ? StrToUintW(text + 1) : defaultPort;
    if (port == 0 || port > HIGHEST_PORT)
        return false;
    *address = {AF_INET, htons(static_cast<uint16_t>(port)), htonl(ip), {}};
    return true;
}

void ExeAddrToString(const ExeAddress& address, char16_t* text, uint32_t size, ExeAddrStyle style)
{
    if (!ED_CHECK(text) || !ED_CHECK(style <= ExeAddrStyle::IP_AND_PORT))
        return;
    const uint32_t ip = ntohl(address.ip);
    if (style == ExeAddrStyle::IP)
        StrPrintfW(text, size, u"%u.%u.%u.%u", ip >> 24, ip >> 16 & 255, ip >> 8 & 255, ip & 255);
    else
        StrPrintfW(text, size, u"%u.%u.%u.%u:%u", ip >> 24, ip >> 16 & 255, ip >> 8 & 255, ip & 255,
                   uint32_t{ExeAddrGetPort(address)});
}

void ExeAddrSetPort(uint16_t port, ExeAddress* address)
{
    address->port = htons(port);
}

uint16_t ExeAddrGetPort(const ExeAddress& address)
{
    return ntohs(address.port);
}

int ExeAddrCompare(const ExeAddress& a, const ExeAddress& b)
{
    if (a.ip != b.ip)
        return a.ip < b.ip ? -1 : 1;
    return a.port - b.port;
}

bool ExeAddrEqualIp(const ExeAddress& a, const ExeAddress& b)
{
    return a.ip == b.ip;
}

// ---------------------------------------------------------------------------------------- look-up

namespace
{
constexpr UINT STOP = 0x8000;
constexpr UINT RESOLVED = 0x8001;     // first: the system's task, 0 for a look-up that never had one or lost it
constexpr LPARAM FAILED = 0xFFFFFFFF;

struct ExeAddrLookupRec
{
    ListLink link;
    uint32_t key;
    HANDLE task;
    ExeAddrLookupProc completion;
    uint16_t port;
    uintptr_t parameter;
    char16_t host[HOST_SIZE];
    alignas(HOSTENT) char entry[MAXGETHOSTSTRUCT];
};

struct Lookups
{
    ExeLock lock{LockRank::LOOKUP};
    List<ExeAddrLookupRec, &ExeAddrLookupRec::link> pending;
    uint32_t lastKey = 1;
    HWND window = 0;
    HANDLE thread = nullptr;
    HANDLE ready = nullptr;
};
constinit Lasting<Lookups> s_lookups;

// Completes a look-up that nobody else can find any more.
void OnResult(ExeAddrLookupRec* record, uint32_t error)
{
    Array<ExeAddress> addresses;
    const auto* entry = reinterpret_cast<const HOSTENT*>(record->entry);
    if (!error && entry->h_addrtype == AF_INET && entry->h_length == sizeof(uint32_t) && entry->h_addr_list)
        for (char** address = entry->h_addr_list; *address; ++address)
            addresses.Add(ExeAddress{AF_INET, htons(record->port), *reinterpret_cast<const uint32_t*>(*address), {}});
    record->completion(record->parameter, record->host, std::span<const ExeAddress>(addresses));
    delete record;
    ExeCountStat(ExeStat::LOOKUPS_RUNNING, -1);
}

void OnMessage(WPARAM task, LPARAM information)
{
    ExeAddrLookupRec* found = nullptr;
    {
        std::lock_guard guard(s_lookups->lock);
        for (ExeAddrLookupRec& record : s_lookups->pending)
            if (reinterpret_cast<WPARAM>(record.task) == task)
            {
                found = &record;
                break;
            }
        if (!found)
            return;
        found->task = nullptr;
        found->link.Unlink();
    }
    OnResult(found, static_cast<uint32_t>(information >> 16) & 0xFFFF);
}

void FailAll()
{
    for (;;)
    {
        ExeAddrLookupRec* record;
        {
            std::lock_guard guard(s_lookups->lock);
            record = s_lookups->pending.First();
            if (!record)
                return;
            if (record->task)
                WSACancelAsyncRequest(record->task);
            record->link.Unlink();
        }
        OnResult(record, FAILED >> 16);
    }
}

uint32_t ThreadMain(ExeThreadRecord*)
{
    constexpr char16_t NAME[] = u"IoLookupWnd";
    WNDCLASSW windowClass = {};
    windowClass.lpfnWndProc = DefWindowProcW;
    windowClass.lpszClassName = NAME;
    RegisterClassW(&windowClass);
    const HWND window = CreateWindowExW(0, NAME, NAME, 0, 0, 0, 0, 0, HWND_MESSAGE, nullptr, nullptr, nullptr);
    if (!window)
        ExeReportSystemError("CreateWindow %#x", GetLastError());
    s_lookups->window = window;     // whoever waits for the event sees it
    SetEvent(s_lookups->ready);

    for (MSG message; GetMessage(&message, 0, 0, 0) && message.message != STOP;)
    {
        if (message.message == RESOLVED)
            OnMessage(message.wParam, message.lParam);
        else
            DispatchMessage(&message);
    }
    FailAll();
    DestroyWindow(window);
    return 0;
}

// Under the lock.
void StartThread()
{
    if (s_lookups->thread)
        return;
    s_lookups->ready = CreateEventW(nullptr, TRUE, FALSE, nullptr);
    s_lookups->thread = ExeThreadCreate(ThreadMain, nullptr, u"ExeLookup");
    if (s_lookups->thread)
        WaitForSingleObject(s_lookups->ready, INFINITE);
    ED_CHECK(s_lookups->window);
}
}     // namespace

uint32_t ExeAddrLookup(ExeAddrLookupProc completion, const char16_t* host, uint16_t defaultPort, uintptr_t parameter)
{
    if (!ED_CHECK(completion) || !ED_CHECK(host))
        return 0;
    ExeEnsureStarted();
    ExeCountStat(ExeStat::LOOKUPS_RUNNING, 1);
    ExeCountStat(ExeStat::LOOKUPS_STARTED, 1);

    auto* record = new ExeAddrLookupRec{};
    record->completion = completion;
    record->port = defaultPort;
    record->parameter = parameter;
    StrCopyW(record->host, host, HOST_SIZE);
    char name[HOST_SIZE];
    OsStrToAnsi(name, host, HOST_SIZE);
    if (char* colon = StrFindCharA(name, ':'))
    {
        *colon = 0;
        if (const uint32_t port = StrToUintA(colon + 1))
            record->port = static_cast<uint16_t>(port);
    }

    std::lock_guard guard(s_lookups->lock);
    StartThread();
    s_lookups->pending.Append(*record);
    const uint32_t key = s_lookups->lastKey += 2;     // odd, so never 0
    record->key = key;
    record->task = WinFindHost(s_lookups->window, RESOLVED, name, record->entry, sizeof(record->entry));
    if (!record->task)
        PostMessage(s_lookups->window, RESOLVED, 0, FAILED);
    return key;
}

void ExeAddrCancelLookup(ExeAddrLookupProc completion, uint32_t key)
{
    std::lock_guard guard(s_lookups->lock);
    for (ExeAddrLookupRec& record : s_lookups->pending)
    {
        if (record.completion != completion || (key && record.key != key) || !record.task)
            continue;
        WSACancelAsyncRequest(std::exchange(record.task, nullptr));
        PostMessage(s_lookups->window, RESOLVED, 0, FAILED);
    }
}

void ExeAddrStopThread(uint32_t timeoutMs)
{
    if (!s_lookups->thread)
        return;
    PostMessage(s_lookups->window, STOP, 0, 0);
    WaitForSingleObject(s_lookups->thread, timeoutMs);
    CloseHandle(std::exchange(s_lookups->thread, nullptr));
    CloseHandle(std::exchange(s_lookups->ready, nullptr));
    s_lookups->window = 0;
}
