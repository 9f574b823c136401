#include "Download/Diag/DiagTests.h"

#include "Base/rtl/OwnFile.h"
#include "Base/rtl/Path.h"
#include "Base/rtl/Setting.h"
#include "Base/rtl/Str.h"
#include "Net/Client/DnsName.h"
#include "Platform/Exe/ExeAddr.h"
#include "Platform/Exe/ExeSocket.h"
#include "Platform/Exe/ExeThread.h"
#include "Platform/Main/Param.h"
#include "Platform/Os/OsPath.h"
#include "Platform/Os/OsSystemInfo.h"
#include "Win/Direct3D9.h"
#include "Win/Kernel.h"
#include "Win/Library.h"
#include "Win/System.h"
#include "Win/Window.h"

#include <algorithm>
#include <memory>
#include <mutex>
#include <optional>
#include <string_view>
#include <utility>

namespace
{
constexpr uint16_t GAME_PORT = 6112;
constexpr uint16_t WEB_PORT = 80;
constexpr DWORD PATIENCE_MS = 10000;
constexpr DWORD GIVE_UP_MS = 1000;     // until it is tried again
constexpr size_t HOST_SIZE = 256;
constexpr size_t MOST_RESPONSE = 65536;
constexpr char RULE[] = "==============================================================================\n";

void LogHeading(DiagLog& log, const char* title)
{
    StrArrayPrintfA(log, "\n%s= %s\n%s", RULE, title, RULE);
}

// An event that one other thread sets once.
struct Done
{
    Done() = default;
    Done(const Done&) = delete;
    Done& operator=(const Done&) = delete;
    ~Done() { CloseHandle(event); }
    void Set() const { SetEvent(event); }

    const HANDLE event = CreateEventW(nullptr, FALSE, FALSE, nullptr);
};

// Waits until it is done. When that takes too long, or the player cancels, it is given up; then it is done soon.
template <typename GiveUp>
void Await(const DiagRun& run, const Done& done, GiveUp&& giveUp)
{
    const HANDLE ends[] = {done.event, run.cancel};
    if (WaitForMultipleObjects(2, ends, FALSE, PATIENCE_MS) == WAIT_OBJECT_0)
        return;
    do
        giveUp();
    while (WaitForSingleObject(done.event, GIVE_UP_MS) != WAIT_OBJECT_0);
}

// --- Names ---

struct Lookup
{
    Done done;
    std::vector<ExeAddress> addresses;
};

void OnLookup(uintptr_t parameter, const char16_t*, std::span<const ExeAddress> addresses)
{
    auto& lookup = *reinterpret_cast<Lookup*>(parameter);
    lookup.addresses.assign(addresses.begin(), addresses.end());
    lookup.done.Set();
}

// None, with a line in the log, when the name leads nowhere.
std::vector<ExeAddress> DiagLookupHost(DiagRun& run, const char16_t* host, uint16_t port)
{
    Lookup lookup;
    const uint32_t key = ExeAddrLookup(OnLookup, host, port, reinterpret_cast<uintptr_t>(&lookup));
    Await(run, lookup.done, [key] { ExeAddrCancelLookup(OnLookup, key); });
    if (lookup.addresses.empty())
        StrArrayPrintfA(run.log, "%S - address lookup failed\n", host);
    return std::move(lookup.addresses);
}

// --- Whether servers can be reached ---

struct TcpTest;
struct Attempt
{
    TcpTest* test;
    ExeAddress address;
    bool isConnected = false;
};
struct TcpTest
{
    Done done;
    std::vector<Attempt> attempts;
    std::atomic<size_t> left;

    void End()
    {
        if (--left == 0)
            done.Set();
    }
};

bool OnTcpNotice(W9xSocketRec* socket, SocketNotice notice, SocketInfo* info, uintptr_t* attemptWord)
{
    if (notice == SocketNotice::CONNECTED || notice == SocketNotice::CONNECT_FAILED)
        *attemptWord = info->connectParameter;
    auto& attempt = *reinterpret_cast<Attempt*>(*attemptWord);
    if (notice == SocketNotice::CONNECTED)
        attempt.isConnected = true;
    if (notice == SocketNotice::CLOSED)
        SocketDestroy(socket);
    if (notice == SocketNotice::CLOSED || notice == SocketNotice::CONNECT_FAILED)
        attempt.test->End();
    return false;     // it was only to be reached
}

void DiagTestTcp(DiagRun& run, const char16_t* host)
{
    const std::vector<ExeAddress> addresses = DiagLookupHost(run, host, GAME_PORT);
    if (addresses.empty())
        return;
    TcpTest test;
    for (const uint16_t port : {GAME_PORT, WEB_PORT})
        for (const ExeAddress& address : addresses)
            ExeAddrSetPort(port, &test.attempts.emplace_back(Attempt{&test, address}).address);
    test.left = test.attempts.size();
    for (const Attempt& attempt : test.attempts)
    {
        uint32_t id;
        SocketConnect(&id, attempt.address, OnTcpNotice, reinterpret_cast<uintptr_t>(&attempt), nullptr, 0, 0, 0);
    }
    Await(run, test.done, [] { SocketCancelConnect(OnTcpNotice, 0); });

    StrArrayPrintfA(run.log, "%S\n", host);
    for (const Attempt& attempt : test.attempts)
    {
        char16_t address[32];
        ExeAddrToString(attempt.address, address, std::size(address), ExeAddrStyle::IP_AND_PORT);
        StrArrayPrintfA(run.log, "%20S - connect %s\n", address, attempt.isConnected ? "succeeded" : "failed");
    }
    StrArrayPrintfA(run.log, "\n");
}

// --- The address that others see ---

struct HttpTest
{
    Done done;
    bool isConnected = false;
    std::string response;

    std::mutex lock;
    W9xSocketRec* socket = nullptr;     // while it is open
};

// The text between the body's tags, once both are there.
std::optional<std::string> FindBody(const std::string& response)
{
    constexpr std::string_view BEGIN = "<body>";
    const char* const begin = StrFindIA(response.c_str(), BEGIN.data());
    const char* const end = begin ? StrFindIA(begin, "</body>") : nullptr;
    return end ? std::optional(std::string(begin + BEGIN.size(), end)) : std::nullopt;
}

bool OnHttpNotice(W9xSocketRec* socket, SocketNotice notice, SocketInfo* info, uintptr_t* testWord)
{
    if (notice == SocketNotice::CONNECTED || notice == SocketNotice::CONNECT_FAILED)
        *testWord = info->connectParameter;
    auto& test = *reinterpret_cast<HttpTest*>(*testWord);
    switch (notice)
    {
    case SocketNotice::CONNECT_FAILED:
        test.done.Set();
        return false;
    case SocketNotice::CONNECTED:
    {
        const std::lock_guard guard(test.lock);
        test.isConnected = true;
        test.socket = socket;
        return true;
    }
    case SocketNotice::DATA:
        info->consumed = info->size;
        test.response.append(reinterpret_cast<const char*>(info->data), info->size);
        // A server may keep the connection open for more requests.
        return test.response.size() < MOST_RESPONSE && !FindBody(test.response);
    case SocketNotice::CLOSED:
    {
        const std::lock_guard guard(test.lock);
        SocketDestroy(std::exchange(test.socket, nullptr));
    }
        test.done.Set();
        return false;
    }
    return false;
}

void DiagTestHttp(DiagRun& run, const char16_t* host)
{
    const std::vector<ExeAddress> addresses = DiagLookupHost(run, host, WEB_PORT);
    if (addresses.empty())
        return;
    char request[1024];
    const size_t size = StrPrintfA(request, sizeof request, "GET /index.html HTTP/1.1\r\nHost: %S\r\n\r\n", host);
    HttpTest test;
    uint32_t id;
    SocketConnect(&id, addresses.front(), OnHttpNotice, reinterpret_cast<uintptr_t>(&test), request,
                  static_cast<uint32_t>(size), 0, 0);
    Await(run, test.done,
          [&test]
          {
              SocketCancelConnect(OnHttpNotice, 0);
              const std::lock_guard guard(test.lock);
              if (test.socket)
                  SocketShutdown(test.socket, true);
          });

    if (!test.isConnected)
        StrArrayPrintfA(run.log, "Connect failed\n");
    else if (const auto body = FindBody(test.response))
        StrArrayPrintfA(run.log, "%s\n\n", body->c_str());
    else
        StrArrayPrintfA(run.log, "Invalid http response\n");
}

// --- The way through the network ---

enum class DiagOs
{
    CLASSIC,     // the 9x family and NT 4
    NT_5_0,
    LATER
};

DiagOs DiagOsClass()
{
    OSVERSIONINFOW version = {.dwOSVersionInfoSize = sizeof(version)};
    GetVersionExW(&version);
    if (version.dwPlatformId == 1)
        return DiagOs::CLASSIC;
    if (version.dwPlatformId != 2 || version.dwMajorVersion > 5)
        return DiagOs::LATER;
    if (version.dwMajorVersion < 5)
        return DiagOs::CLASSIC;
    return version.dwMinorVersion ? DiagOs::LATER : DiagOs::NT_5_0;
}

const char16_t* RouteCommand()
{
    switch (DiagOsClass())
    {
    case DiagOs::CLASSIC:
        return u"tracert -w 500";
    case DiagOs::NT_5_0:
        return u"pathping -w 500 -q 3";
    case DiagOs::LATER:
        break;
    }
    return u"pathping -w 500 -q 3 -4";
}

// One program for each address, all at the same time.
struct Route
{
    char16_t command[128] = {};
    HANDLE cancel = nullptr;
    HANDLE thread = nullptr;
    DiagLog log;
};

void DiagRunPerAddress(DiagRun& run, const char16_t* command, const std::vector<ExeAddress>& addresses)
{
    std::vector<Route> routes(addresses.size());
    for (size_t i = 0; i < routes.size(); ++i)
    {
        Route& route = routes[i];
        char16_t address[32];
        ExeAddrToString(addresses[i], address, std::size(address), ExeAddrStyle::IP);
        StrPrintfW(route.command, std::size(route.command), u"%s %s", command, address);
        route.cancel = run.cancel;
        const auto execute = [](ExeThreadRecord* record) -> uint32_t
        {
            auto& mine = *static_cast<Route*>(record->parameter);
            DiagExecCommand(mine.command, mine.log, mine.cancel);
            return 0;
        };
        route.thread = ExeThreadCreate(execute, &route, u"Exec");
        if (!route.thread)
            DiagLogFailure(route.log, "ThreadCreate", GetLastError());
    }
    for (const Route& route : routes)
    {
        if (route.thread)
        {
            WaitForSingleObject(route.thread, INFINITE);
            CloseHandle(route.thread);
        }
        if (!route.log.IsEmpty())
            StrArrayPrintfA(run.log, "%s", route.log.Data());
    }
}

void DiagTestRoute(DiagRun& run, const char16_t* host)
{
    const std::vector<ExeAddress> addresses = DiagLookupHost(run, host, WEB_PORT);
    DiagRunPerAddress(run, RouteCommand(), addresses);
}

// --- This computer ---

void TestAdapters(DiagRun& run, const char16_t*)
{
    DiagExecCommand(u"ipconfig /all", run.log, run.cancel);
}

void TestConnections(DiagRun& run, const char16_t*)
{
    DiagExecCommand(u"netstat -n", run.log, run.cancel);
}

// For systems without a report of their own.
void DescribeSystem(DiagLog& log)
{
    OsSystemInfoRecord system = {};
    OsSystemInfoGet(&system);
    StrArrayPrintfA(log, "Processors: %u, %.12s, %u MHz\nMemory: %u MB\n", system.processors, system.cpuVendor,
                    system.cpuMhz, system.memoryMb);
    StrArrayPrintfA(log, "DirectX: %u\nVideo memory: %u MB\nAdapter: vendor %#x, device %#x\n", system.directXCode,
                    system.videoMemoryMb, system.adapterVendor, system.adapterDevice);
    StrArrayPrintfA(log, "Sound: %.24s, %.16s\n", system.soundName, system.soundDriver);

    // Loaded by name: somebody who lacks it is the one who needs this report.
    HMODULE const library = LoadLibraryA("d3d9.dll");
    const auto create = reinterpret_cast<decltype(&Direct3DCreate9)>(GetProcAddress(library, "Direct3DCreate9"));
    IDirect3D9* const direct3D = create ? create(D3D_SDK_VERSION) : nullptr;
    auto identifier = std::make_unique<D3DADAPTER_IDENTIFIER9>();
    if (direct3D && direct3D->GetAdapterIdentifier(0, 0, identifier.get()) == D3D_OK)
        StrArrayPrintfA(log, "Renderer: %s\nDriver: %s, version %llu\n", identifier->Description, identifier->Driver,
                        identifier->DriverVersion.QuadPart);
    else
        StrArrayPrintfA(log, "Direct3D isn't there\n");
    if (direct3D)
        direct3D->Release();
    FreeLibrary(library);
}

// False when there is none.
bool DiagAppendFile(DiagLog& log, const char16_t* path)
{
    FileError error = {};
    FileContent content = FileReadOwn(path, &error);
    const std::u16string text(content.Text());
    if (text.size() <= 1)     // the mark at its beginning
    {
        StrArrayPrintfA(log, "Error %u: unable to read file %S\n", static_cast<uint32_t>(error), path);
        return false;
    }
    StrArrayPrintfA(log, "%S\n", text.c_str() + 1);
    return true;
}

void DiagTestDirectX(DiagRun& run, const char16_t*)
{
    if (DiagFindOfSystem(u"dxdiag").empty())
        return DescribeSystem(run.log);

    char16_t folder[PATH_SIZE], path[PATH_SIZE], command[PATH_SIZE + 32];
    PathGetTemp(folder, PATH_SIZE);
    StrPrintfW(path, PATH_SIZE, u"%sKYT%u.txt", folder, GetCurrentProcessId());
    StrPrintfW(command, std::size(command), u"dxdiag /whql:off /t \"%s\"", path);
    DiagExecCommand(command, run.log, run.cancel);
    if (!run.IsCanceled() && !DiagAppendFile(run.log, path))
        DescribeSystem(run.log);
    PathDeleteFile(path);
}

// --- The run ---

std::u16string ServerName(const char16_t* prefix)
{
    char16_t host[HOST_SIZE];
    DnsNameBuild(0, prefix, 1, 1, std::size(host), host, ParamGetSwitch(ParamSlot::FQDN));
    return host;
}

// As Windows programs read it.
void SaveLog(const DiagRun& run)
{
    std::string text;
    for (const char c : run.log)
    {
        if (c == '\n')
            text += '\r';
        if (c && c != '\r')
            text += c;
    }
    if (const Owned<HFile> file{FileOpenOwn(run.logPath.c_str(), FILE_ACCESS_WRITE)})
        FileWrite(file.get(), text.data(), text.size());
}

void DiagRunTest(DiagRun& run, const DiagTest& test)
{
    LogHeading(run.log, test.name);
    const DWORD start = GetTickCount();
    for (const std::u16string& host : test.hosts)
        if (!run.IsCanceled())
            test.run(run, host.c_str());
    StrArrayPrintfA(run.log, "Completed in %3.2f seconds\n\n", (GetTickCount() - start) * 0.001);
}

uint32_t DiagTestThread(ExeThreadRecord* record)
{
    auto& run = *static_cast<DiagRun*>(record->parameter);
    OSVERSIONINFOW version = {.dwOSVersionInfoSize = sizeof(version)};
    GetVersionExW(&version);
    StrArrayPrintfA(run.log, "Dramhold diagnostic utility [%u]\n\n", AppGetBuild());
    StrArrayPrintfA(run.log, "Windows version: %u.%u\nBuild %u\n%S\n\n", version.dwMajorVersion, version.dwMinorVersion,
                    version.dwBuildNumber, static_cast<const char16_t*>(version.szCSDVersion));
    for (const DiagTest& test : run.tests)
    {
        if (run.IsCanceled())
            break;
        DiagRunTest(run, test);
        ++run.done;
        DiagWake(run);
    }
    LogHeading(run.log, "Result");
    StrArrayPrintfA(run.log, "Test %s\n<EOF>\n", run.IsCanceled() ? "canceled" : "complete");
    SaveLog(run);
    run.hasEnded = true;
    DiagWake(run);
    return 0;
}
}

std::vector<DiagTest> DiagListTests()
{
    const auto setting = [](const char16_t* key) { return std::u16string(SettingGet(u"Diagnosis", key)); };
    std::vector<DiagTest> tests = {
        {"Gathering adapter settings", TestAdapters, {u""}},
        {"Detecting network connections", TestConnections, {u""}},
        {"Discovering external address", DiagTestHttp, {setting(u"AddressEcho")}},
        {"Checking server connectivity", DiagTestTcp, {setting(u"Server"), ServerName(u"File"), ServerName(u"Auth")}},
        {"Tracing network paths", DiagTestRoute, {setting(u"Route")}},
        {"Running DirectX diagnostic", DiagTestDirectX, {u""}},
    };
    for (DiagTest& test : tests)
        if (test.run == DiagTestHttp || test.run == DiagTestTcp || test.run == DiagTestRoute)
            std::erase(test.hosts, u"");
    std::erase_if(tests, [](const DiagTest& test) { return test.hosts.empty(); });
    return tests;
}

DiagRun::DiagRun(const char16_t* path) : logPath(path), cancel(CreateEventW(nullptr, TRUE, FALSE, nullptr))
{
}

DiagRun::~DiagRun()
{
    Cancel();
    if (thread)
    {
        WaitForSingleObject(thread, INFINITE);
        CloseHandle(thread);
    }
    CloseHandle(cancel);
}

void DiagRun::Cancel()
{
    SetEvent(cancel);
}

bool DiagRun::IsCanceled() const
{
    return WaitForSingleObject(cancel, 0) == WAIT_OBJECT_0;
}

void DiagStartTests(DiagRun& run, HWND window)
{
    run.window = window;
    run.thread = ExeThreadCreate(DiagTestThread, &run, u"Diag");
}

void DiagWake(const DiagRun& run)
{
    constexpr UINT NO_MESSAGE = 0;
    if (run.window)
        PostMessage(run.window, NO_MESSAGE, 0, 0);
}
