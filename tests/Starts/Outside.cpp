#include "Starts/Outside.h"

#include "Base/Crypt/CptSign.h"
#include "Base/rtl/File.h"
#include "Base/rtl/Prop.h"
#include "Download/Dn/DnWindow.h"
#include "Platform/Exe/ExeSocket.h"
#include "Platform/Exe/ExeThread.h"
#include "Platform/Exe/ExeTimer.h"
#include "Platform/Exe/W9xWork.h"
#include "Win/File.h"
#include "Win/Kernel.h"
#include "Win/Process.h"

#include <algorithm>
#include <deque>
#include <map>
#include <memory>
#include <optional>

// A function in place of the one that the linker knows by that symbol.
#define STANDS_FOR(symbol, Result, name, ...)                                                                          \
    Result name(__VA_ARGS__) asm("__wrap_" symbol);                                                                    \
    Result name(__VA_ARGS__)

Outside g_outside;

namespace
{
uint32_t s_now = 0;
uint64_t s_order = 0;
std::map<std::pair<uint32_t, uint64_t>, std::function<void()>> s_deeds;     // by time and order

void Pass(uint32_t ms)
{
    const uint32_t end = s_now + ms;
    while (!s_deeds.empty() && s_deeds.begin()->first.first <= end)
    {
        const auto first = s_deeds.extract(s_deeds.begin());
        s_now = first.key().first;
        first.mapped()();
    }
    s_now = end;
    if (s_now >= g_outside.end)
        g_outside.onEnd();
}

void Work()
{
    while (W9xWorkRunNext())
        ;
}
}

uint32_t OutsideNow()
{
    return s_now;
}

void OutsideAfter(uint32_t ms, std::function<void()> deed)
{
    s_deeds.emplace(std::pair(s_now + ms, ++s_order), std::move(deed));
}

// ------------------------------------------------------------------------------------------------ timers

namespace
{
struct Timer
{
    ExeTimerProc proc;
    uintptr_t parameter;
    PropContext* context;
    std::optional<uint32_t> due;
    uint32_t settings = 0;
};

void Set(const std::shared_ptr<Timer>& timer, int32_t delay, bool onlyEarlier)
{
    if (delay == EXE_TIMER_STOP)
    {
        if (!onlyEarlier)
            timer->due.reset();
        return;
    }
    const uint32_t due = s_now + static_cast<uint32_t>(delay);
    if (timer->due && (*timer->due == due || (onlyEarlier && *timer->due < due)))
        return;
    timer->due = due;
    OutsideAfter(static_cast<uint32_t>(delay),
                 [timer, setting = ++timer->settings]
                 {
                     if (!timer->due || timer->settings != setting || !timer->proc)
                         return;
                     timer->due.reset();
                     PropContext* const former = PropGetContext();
                     PropSetContext(timer->context);
                     const int32_t next = timer->proc(timer->parameter);
                     PropSetContext(former);
                     if (next != EXE_TIMER_STOP && timer->proc)
                         Set(timer, std::max(next, 1), true);
                 });
}

std::vector<std::shared_ptr<Timer>> s_timers;
std::shared_ptr<Timer> Find(ExeTimerRec* timer)
{
    return *std::ranges::find(s_timers, reinterpret_cast<Timer*>(timer), [](const auto& one) { return one.get(); });
}
}

STANDS_FOR("_Z14ExeTimerCreatePP11ExeTimerRecPFimEimP11PropContext", void, SimTimerCreate, ExeTimerRec** out,
           ExeTimerProc proc, int32_t delay, uintptr_t parameter, PropContext* context)
{
    s_timers.push_back(std::make_shared<Timer>(Timer{proc, parameter, context, {}, 0}));
    *out = reinterpret_cast<ExeTimerRec*>(s_timers.back().get());
    Set(s_timers.back(), delay, false);
}

STANDS_FOR("_Z11ExeTimerSetP11ExeTimerRecij", void, SimTimerSet, ExeTimerRec* timer, int32_t delay, uint32_t flags)
{
    Set(Find(timer), std::max(delay, static_cast<int32_t>(g_outside.busy)), flags & EXE_TIMER_ONLY_EARLIER);
}

STANDS_FOR("_Z15ExeTimerDestroyP11ExeTimerRecj", void, SimTimerDestroy, ExeTimerRec* timer, uint32_t)
{
    const std::shared_ptr<Timer> found = Find(timer);
    found->proc = nullptr;
    std::erase(s_timers, found);
}

// ------------------------------------------------------------------------------------------------ clock

STANDS_FOR("_Z12ExeTimeGetMsv", TimeMs, SimGetMs, )
{
    return g_outside.clock + s_now;
}

STANDS_FOR("_Z8ExeSleepj", void, SimSleep, uint32_t ms)
{
    if (g_outside.end)
        Pass(ms);
}

// ------------------------------------------------------------------------------------------------ names

namespace
{
struct Lookup
{
    ExeAddrLookupProc completion;
    uintptr_t parameter;
    std::vector<ExeAddress> found;

    void Complete()
    {
        if (const ExeAddrLookupProc proc = std::exchange(completion, nullptr))
            proc(parameter, u"", found);
    }
};
std::vector<std::shared_ptr<Lookup>> s_lookups;
}

// The last byte of an address names the server, and the one before it the place.
STANDS_FOR("_Z13ExeAddrLookupPFvmPKDsSt4spanIK10ExeAddressLm18446744073709551615EEES0_tm", uint32_t, SimLookup,
           ExeAddrLookupProc completion, const char16_t*, uint16_t port, uintptr_t parameter)
{
    const auto lookup = s_lookups.emplace_back(std::make_shared<Lookup>(Lookup{completion, parameter, {}}));
    uint32_t delay = 5;
    const auto count = static_cast<uint32_t>(g_outside.servers.size());
    for (uint32_t i = 0; i < count; ++i)
        if (g_outside.servers[i]->name == parameter)
        {
            const OutsideServer::Places places = g_outside.servers[i]->OnLookup();
            if (lookup->found.empty())
                delay = places.delay;
            for (uint32_t place = places.first; place < places.first + places.count; ++place)
            {
                ExeAddress address;
                ExeAddrParse(&address, u"127.106.0.1", port);
                address.ip += (places.isElsewhere ? count - 1 : i) << 24 | (place & 0xFF) << 16;
                lookup->found.push_back(address);
            }
        }
    OutsideAfter(delay, [lookup] { lookup->Complete(); });
    return 1;
}

STANDS_FOR("_Z19ExeAddrCancelLookupPFvmPKDsSt4spanIK10ExeAddressLm18446744073709551615EEEj", void, SimCancelLookup,
           ExeAddrLookupProc, uint32_t)
{
    for (const auto& lookup : std::exchange(s_lookups, {}))
    {
        lookup->found.clear();
        OutsideAfter(0, [lookup] { lookup->Complete(); });
    }
}

// ------------------------------------------------------------------------------------------------ lines

namespace
{
struct Socket : Line, std::enable_shared_from_this<Socket>
{
    OutsideServer* server = nullptr;
    SocketNotifyProc notify = nullptr;
    uintptr_t parameter = 0, userWord = 0;
    Bytes initial, left;
    std::deque<Bytes> arrived;     // at the player's line; the one without bytes ends it
    uint32_t sendsFrom = 0;        // what the server has said before is on its way until then
    uint32_t lastUsed = s_now;
    uint32_t id = 0;
    bool isConnecting = true, isStalled = false, isShut = false, isClosed = false, isHeard = false;

    W9xSocketRec* Record() { return reinterpret_cast<W9xSocketRec*>(this); }
    void Fail()
    {
        if (!std::exchange(isConnecting, false))
            return;
        SocketInfo info = {.connectParameter = parameter};
        notify(nullptr, SocketNotice::CONNECT_FAILED, &info, &userWord);
        Free();
    }
    void Open()
    {
        if (!std::exchange(isConnecting, false))
            return;
        SocketInfo info = {.connectParameter = parameter};
        isHeard = true;
        server->OnOpen(*this);
        SendToServer(initial);
        if (!notify(Record(), SocketNotice::CONNECTED, &info, &userWord))
            ShutDown();
    }
    bool IsStalled()
    {
        constexpr uint32_t QUIET_MS = 60000;
        isStalled |= stallsWhenQuiet && s_now - std::exchange(lastUsed, s_now) >= QUIET_MS;
        return isStalled;
    }
    void SendToServer(const Bytes& bytes)
    {
        if (IsStalled())
            return;
        OutsideAfter(server->latency,
                     [self = shared_from_this(), bytes]
                     {
                         if (self->isHeard)
                             self->server->OnData(*self, bytes);
                     });
    }
    // Both ends hear of it.
    void ShutDown()
    {
        if (std::exchange(isShut, true))
            return;
        OutsideAfter(1, [self = shared_from_this()] { self->Close(); });
    }
    void Close()
    {
        isShut = true;
        if (std::exchange(isHeard, false))
            server->OnClosed(*this);
        if (!std::exchange(isClosed, true))
            notify(Record(), SocketNotice::CLOSED, nullptr, &userWord);
    }
    void Arrive(const Bytes& bytes);
    void Deliver(std::span<const uint8_t> bytes)
    {
        if (bytes.empty())
            Close();
        constexpr size_t PIECE = 2920;
        while (!bytes.empty() && !isShut)
        {
            const size_t size = std::min(bytes.size(), PIECE - left.size());
            left.insert(left.end(), bytes.begin(), bytes.begin() + static_cast<ptrdiff_t>(size));
            bytes = bytes.subspan(size);
            SocketInfo info = {.data = left.data(), .size = static_cast<uint32_t>(left.size())};
            const bool keeps = notify(Record(), SocketNotice::DATA, &info, &userWord);
            left.erase(left.begin(), left.begin() + std::min(info.consumed, info.size));
            if (!keeps)
                ShutDown();
        }
    }
    uint32_t Queue(uint32_t delay)
    {
        sendsFrom = std::max(sendsFrom, s_now) + delay;
        return sendsFrom - s_now + server->latency;
    }
    void Send(const Bytes& bytes, uint32_t delay) override
    {
        if (!IsStalled())
            OutsideAfter(Queue(delay), [self = shared_from_this(), bytes] { self->Arrive(bytes); });
    }
    void HangUp() override
    {
        if (!IsStalled())
            OutsideAfter(Queue(0), [self = shared_from_this()] { self->Arrive({}); });
    }
    void Free();
};
std::vector<std::shared_ptr<Socket>> s_sockets;

// The player's line, which all share: those that have something to deliver take turns.
std::deque<std::shared_ptr<Socket>> s_turns;
bool s_isLineBusy = false;
double s_lineFreeAt = 0;     // ms

void DeliverNext()
{
    std::erase_if(s_turns, [](const auto& socket) { return socket->isShut; });
    s_isLineBusy = !s_turns.empty();
    if (!s_isLineBusy)
        return;
    const std::shared_ptr<Socket> socket = s_turns.front();
    s_turns.pop_front();
    s_lineFreeAt += 1000.0 * static_cast<double>(socket->arrived.front().size()) / g_outside.speed;
    OutsideAfter(static_cast<uint32_t>(s_lineFreeAt) - s_now,
                 [=]
                 {
                     const Bytes bytes = std::move(socket->arrived.front());
                     socket->arrived.pop_front();
                     if (!socket->arrived.empty())
                         s_turns.push_back(socket);
                     socket->Deliver(bytes);
                     DeliverNext();
                 });
}

void Socket::Arrive(const Bytes& bytes)
{
    if (!g_outside.speed)
        return Deliver(bytes);
    arrived.push_back(bytes);
    if (arrived.size() == 1)
        s_turns.push_back(shared_from_this());
    if (s_isLineBusy)
        return;
    s_lineFreeAt = std::max(s_lineFreeAt, static_cast<double>(s_now));
    DeliverNext();
}

void Socket::Free()
{
    std::erase_if(s_sockets, [&](const auto& one) { return one.get() == this; });
}
}

STANDS_FOR("_Z13SocketConnectPjRK10ExeAddressPFbP12W9xSocketRec12SocketNoticeP10SocketInfoPmEmPKvjjj", int, SimConnect,
           uint32_t* id, const ExeAddress& address, SocketNotifyProc notify, uintptr_t parameter, const void* data,
           uint32_t size, uint32_t, uint32_t)
{
    const auto socket = std::make_shared<Socket>();
    static uint32_t s_lastId = 0;
    *id = socket->id = ++s_lastId;
    socket->server = g_outside.servers.at((address.ip >> 24) - 1);
    socket->notify = notify;
    socket->parameter = parameter;
    const auto* bytes = static_cast<const uint8_t*>(data);
    socket->initial.assign(bytes, bytes + size);
    s_sockets.push_back(socket);
    const OutsideServer::Answer answer = socket->server->OnConnect(address.ip >> 16 & 0xFF, ExeAddrGetPort(address));
    OutsideAfter(answer.delay, [=] { answer.isOpen ? socket->Open() : socket->Fail(); });
    return 0;
}

STANDS_FOR("_Z19SocketCancelConnectPFbP12W9xSocketRec12SocketNoticeP10SocketInfoPmEj", void, SimCancel,
           SocketNotifyProc, uint32_t id)
{
    for (const auto& socket : s_sockets)
        if (socket->isConnecting && (id == 0 || socket->id == id))
            OutsideAfter(0, [socket] { socket->Fail(); });
}

STANDS_FOR("_Z10SocketSendP12W9xSocketRecPKvj", bool, SimSend, W9xSocketRec* socket, const void* data, uint32_t size)
{
    const auto* bytes = static_cast<const uint8_t*>(data);
    reinterpret_cast<Socket*>(socket)->SendToServer({bytes, bytes + size});
    return true;
}

STANDS_FOR("_Z14SocketShutdownP12W9xSocketRecb", void, SimShutDown, W9xSocketRec* socket, bool)
{
    reinterpret_cast<Socket*>(socket)->ShutDown();
}

STANDS_FOR("_Z13SocketDestroyP12W9xSocketRec", void, SimDestroy, W9xSocketRec* socket)
{
    reinterpret_cast<Socket*>(socket)->Free();
}

// ------------------------------------------------------------------------------------------------ files

// How long the disk takes doesn't count: who has queued something for it does that at once. Waiting for threads that do it would
// take most of the time.
STANDS_FOR("_Z15ExeThreadCreatePFjP15ExeThreadRecordEPvPKDs", HANDLE, SimCreateThread, ExeThreadProc, void*,
           const char16_t*)
{
    return CreateEventW(nullptr, TRUE, TRUE, nullptr);     // it has ended
}

void RealHoldCalls(bool holds) asm("__real__Z16W9xWorkHoldCallsb");
STANDS_FOR("_Z16W9xWorkHoldCallsb", void, SimHoldCalls, bool holds)
{
    RealHoldCalls(holds);
    if (!holds)
        Work();
}

STANDS_FOR("_Z16FlushFileBuffersPv", BOOL, SimFlush, HANDLE)
{
    return TRUE;
}

STANDS_FOR("_Z12OsPatchApplyPK13CptSignedFilePKDsb", bool, SimPatch, const CptSignedFile* image, const char16_t*, bool)
{
    return g_outside.startProgram(image->Bytes());
}

std::optional<std::vector<uint8_t>> RealReadFile(const char16_t* path) asm("__real__Z15OsPatchReadFilePKDs");
STANDS_FOR("_Z15OsPatchReadFilePKDs", std::optional<std::vector<uint8_t>>, SimReadFile, const char16_t* path)
{
    if (std::u16string_view(path).ends_with(u".ini"))
        return RealReadFile(path);
    return std::vector<uint8_t>{'r', 'u', 'n', 's'};
}

STANDS_FOR("_Z13EvtIsPlaybackv", bool, SimIsPlayback, )
{
    return false;
}

// ------------------------------------------------------------------------------------------------ a player at the splash

STANDS_FOR("_Z15WinIsUnattendedv", BOOL, SimIsUnattended, )
{
    return false;
}

STANDS_FOR("_Z14OsWindowCreateP8OsWindowPKDsiib", void, SimCreateWindow, OsWindow*, const char16_t*, int, int, bool)
{
}

STANDS_FOR("_Z15OsWindowDestroyP8OsWindow", void, SimDestroyWindow, OsWindow*)
{
}

STANDS_FOR("_Z15OsWindowAddFontP8OsWindowibb", uint32_t, SimAddFont, OsWindow*, int, bool, bool)
{
    return 0;
}

// Where there is only a text to read, the player does that, and then the start ends.
STANDS_FOR("_ZN8DnWindow4PumpEv", bool, SimPump, DnWindow* window)
{
    return s_now < g_outside.patience && !DlgFindByFlags(*window, DLG_CLICKABLE, DLG_CLICKABLE);
}
