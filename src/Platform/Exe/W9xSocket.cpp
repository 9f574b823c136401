#include "Platform/Exe/W9xSocket.h"

#include "Base/rtl/Array.h"
#include "Base/rtl/Log.h"
#include "Platform/Exe/ExeApi.h"
#include "Platform/Exe/ExeLock.h"
#include "Platform/Exe/ExeThread.h"
#include "Win/Socket.h"
#include "Win/Window.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <mutex>
#include <random>
#include <utility>

namespace
{
constexpr uint32_t READ_BUFFER_SIZE = 2920;

// A peer that lets so much wait, and more, reads no longer.
constexpr size_t MOST_UNSENT = 8 << 20;

// Every socket has a message of its own, because the system uses the handle of a closed socket again at once, and
// notes about the old one may still wait.
constexpr UINT FIRST_MESSAGE = 0x8000;
constexpr uint32_t MESSAGES = 0x4000;

constexpr UINT COMPLETE_CONNECT = WM_USER;     // with the socket's id: the connect ends now, one way or the other
}     // namespace

struct W9xSocketRec
{
    ExeLock lock{LockRank::SOCKET};     // for the send buffer and the flags
    Array<uint8_t> sendBuffer;
    size_t sent = 0;     // of the send buffer
    bool connected = false;
    bool closed = false;
    bool overfull = false;

    // Until the connect is reported. Only the socket thread looks here after the connect has begun.
    bool connecting = true;
    uintptr_t connectParameter = 0;
    uint8_t initialByte = 0;

    // These stay as they are.
    UINT message = 0;
    uint32_t id = 0;
    SOCKET socket = INVALID_SOCKET;
    SocketNotifyProc notify = nullptr;

    // The socket thread's own
    uint8_t readBuffer[READ_BUFFER_SIZE];
    uint32_t readCount = 0;
    uintptr_t userWord = 0;
};

namespace
{
// The socket table, and the thread's window with it.
struct Table
{
    ExeLock lock{LockRank::SOCKET_TABLE};
    W9xSocketRec* byMessage[MESSAGES] = {};
    uint32_t lastId = 0;
    uint32_t lastMessage = 0;
    HWND window = 0;
    HANDLE thread = nullptr;
    HANDLE ready = nullptr;
};
Table s_table;

// What the system has is fetched in large pieces and handed on in small ones.
char s_received[65536];     // the socket thread's

// Under the table's lock.
void AddToTable(W9xSocketRec* record)
{
    if (++s_table.lastId == 0)
        s_table.lastId = 1;
    record->id = s_table.lastId;
    uint32_t slot = ++s_table.lastMessage % MESSAGES;
    for (uint32_t tried = 0; s_table.byMessage[slot] && tried < MESSAGES; ++tried)
        slot = ++s_table.lastMessage % MESSAGES;
    record->message = FIRST_MESSAGE | slot;
    ED_CHECK(!s_table.byMessage[slot]);     // the system allows fewer sockets than there are messages
    s_table.byMessage[slot] = record;
}

void RemoveFromTable(const W9xSocketRec* record)
{
    std::lock_guard guard(s_table.lock);
    W9xSocketRec*& entry = s_table.byMessage[record->message - FIRST_MESSAGE];
    if (entry == record)
        entry = nullptr;
}

void Free(W9xSocketRec* record)
{
    RemoveFromTable(record);
    if (record->socket != INVALID_SOCKET)
        closesocket(record->socket);
    delete record;
}

// Until the system takes no more: only then does it tell when there is room again. The count of bytes that it took.
size_t Send(SOCKET socket, const uint8_t* bytes, size_t size)
{
    size_t done = 0;
    while (done < size)
    {
        const int sent = send(socket, reinterpret_cast<const char*>(bytes + done), static_cast<int>(size - done), 0);
        if (sent <= 0)
            break;
        done += static_cast<size_t>(sent);
    }
    return done;
}

void SetOption(SOCKET socket, int level, int option, int value)
{
    setsockopt(socket, level, option, reinterpret_cast<const char*>(&value), sizeof(value));
}

HWND Window()
{
    std::lock_guard guard(s_table.lock);
    return s_table.window;
}

// ---------------------------------------------------------------------------------------- on the socket thread
//
// After CONNECT_FAILED and CLOSED the record may be gone: nothing touches it behind them.

bool Notify(W9xSocketRec* record, SocketNotice notice, SocketInfo* info)
{
    return record->notify(record, notice, info, &record->userWord);
}

void ShutDown(W9xSocketRec* record, bool notify)
{
    if (record->socket == INVALID_SOCKET)
        return;
    shutdown(record->socket, SD_BOTH);
    if (notify)
        PostMessage(Window(), record->message, record->socket, FD_CLOSE);
}

void ReportClosed(W9xSocketRec* record)
{
    {
        std::lock_guard guard(record->lock);
        if (std::exchange(record->closed, true))
            return;
    }
    RemoveFromTable(record);
    Notify(record, SocketNotice::CLOSED, nullptr);
}

// The peer's address is there once the connection stands.
bool FindPeer(const W9xSocketRec* record, ExeAddress* peer)
{
    int error = 0;
    int size = sizeof(error);
    if (getsockopt(record->socket, SOL_SOCKET, SO_ERROR, reinterpret_cast<char*>(&error), &size) != 0 || error != 0)
        return false;
    SOCKADDR_IN address = {};
    size = sizeof(address);
    if (getpeername(record->socket, reinterpret_cast<sockaddr*>(&address), &size) != 0)
        return false;
    *peer = {static_cast<uint16_t>(address.sin_family), address.sin_port, address.sin_addr.s_addr, {}};
    return true;
}

void OnConnect(W9xSocketRec* record)
{
    if (!std::exchange(record->connecting, false))
        return;
    SocketInfo info = {};
    info.connectParameter = record->connectParameter;
    info.initialByte = record->initialByte;
    if (!FindPeer(record, &info.peer))
    {
        record->notify(nullptr, SocketNotice::CONNECT_FAILED, &info, &record->userWord);
        Free(record);
        return;
    }
    const bool keep = Notify(record, SocketNotice::CONNECTED, &info);
    {
        std::lock_guard guard(record->lock);
        record->connected = true;
    }
    if (keep)
        return;
    ShutDown(record, false);
    ReportClosed(record);
}

// Hands bytes on and keeps what the procedure leaves. False when the socket is no longer read.
bool Deliver(W9xSocketRec* record, const uint8_t* data, uint32_t size)
{
    while (size > 0)
    {
        const uint32_t piece = std::min(size, READ_BUFFER_SIZE - record->readCount);
        if (piece == 0)     // nobody takes anything any more
        {
            ShutDown(record, false);
            ReportClosed(record);
            return false;
        }
        SocketInfo info = {};
        if (record->readCount == 0)
            info.data = data;
        else
        {
            std::memcpy(record->readBuffer + record->readCount, data, piece);
            info.data = record->readBuffer;
        }
        info.size = record->readCount + piece;
        data += piece;
        size -= piece;

        const bool keep = Notify(record, SocketNotice::DATA, &info);
        const uint32_t consumed = std::min(info.consumed, info.size);
        record->readCount = info.size - consumed;
        std::memmove(record->readBuffer, info.data + consumed, record->readCount);
        if (!keep)
        {
            ShutDown(record, false);
            ReportClosed(record);     // the system would only tell once the peer has ended, too
            return false;
        }
    }
    return true;
}

void OnRead(W9xSocketRec* record)
{
    for (;;)
    {
        const int received = recv(record->socket, s_received, sizeof(s_received), 0);
        if (received < 0 && WSAGetLastError() == WSAEWOULDBLOCK)
            return;
        if (received <= 0)
        {
            ShutDown(record, false);
            ReportClosed(record);
            return;
        }
        if (!Deliver(record, reinterpret_cast<uint8_t*>(s_received), static_cast<uint32_t>(received)))
            return;
        // Less than asked for is all there was: what comes next is reported anew.
        if (received < static_cast<int>(sizeof(s_received)))
            return;
    }
}

// The end may be told before the last bytes were read.
void OnClose(W9xSocketRec* record)
{
    if (record->connecting)
    {
        OnConnect(record);
        return;
    }
    int left;
    while ((left = recv(record->socket, s_received, sizeof(s_received), 0)) > 0)
        if (!Deliver(record, reinterpret_cast<uint8_t*>(s_received), static_cast<uint32_t>(left)))
            return;
    ReportClosed(record);
}

void OnWrite(W9xSocketRec* record)
{
    {
        std::lock_guard guard(record->lock);
        if (!record->connected || record->closed || record->sendBuffer.IsEmpty())
            return;
        const size_t left = record->sendBuffer.Count() - record->sent;
        const size_t sent = Send(record->socket, record->sendBuffer.Data() + record->sent, left);
        record->sent += sent;
        if (sent == left)
        {
            record->sendBuffer.Free();
            record->sent = 0;
            return;
        }
        if (WSAGetLastError() == WSAEWOULDBLOCK)
            return;
    }
    ShutDown(record, false);
    ReportClosed(record);
}

W9xSocketRec* FindByMessage(UINT message, WPARAM socket)
{
    std::lock_guard guard(s_table.lock);
    W9xSocketRec* record = s_table.byMessage[message - FIRST_MESSAGE];
    return record && record->socket == socket ? record : nullptr;
}

W9xSocketRec* FindById(uint32_t id)
{
    std::lock_guard guard(s_table.lock);
    const auto found =
        std::ranges::find_if(s_table.byMessage, [&](const W9xSocketRec* record) { return record && record->id == id; });
    return found == std::end(s_table.byMessage) ? nullptr : *found;
}

// All that is there is read at once, but each read may bring another message: they would pile up before those of other lines.
void ForgetReads(HWND window, UINT message)
{
    MSG next;
    while (PeekMessage(&next, window, message, message, PM_NOREMOVE) && (next.lParam & 0xFFFF) == FD_READ)
        PeekMessage(&next, window, message, message, PM_REMOVE);
}

LRESULT WindowProcedure(HWND window, UINT message, WPARAM first, LPARAM second)
{
    if (message == COMPLETE_CONNECT)
    {
        if (W9xSocketRec* record = FindById(static_cast<uint32_t>(second)))
            OnConnect(record);
        return 0;
    }
    if (message < FIRST_MESSAGE || message >= FIRST_MESSAGE + MESSAGES)
        return DefWindowProcW(window, message, first, second);

    W9xSocketRec* record = FindByMessage(message, first);
    if (!record || !ED_CHECK(!record->closed))
        return 0;
    switch (second & 0xFFFF)
    {
    case FD_READ:
        ForgetReads(window, message);
        OnRead(record);
        break;
    case FD_WRITE:
        OnWrite(record);
        break;
    case FD_CONNECT:
        OnConnect(record);
        break;
    case FD_CLOSE:
        OnClose(record);
        break;
    }
    return 0;
}

uint32_t ThreadMain(ExeThreadRecord*)
{
    constexpr char16_t NAME[] = u"IoSelectWindow";
    HWND window;
    {
        std::lock_guard guard(s_table.lock);
        ED_CHECK(!s_table.window);
        WNDCLASSW windowClass = {};
        windowClass.lpfnWndProc = WindowProcedure;
        windowClass.lpszClassName = NAME;
        RegisterClassW(&windowClass);
        window = s_table.window =
            CreateWindowExW(0, NAME, NAME, 0, 0, 0, 0, 0, HWND_MESSAGE, nullptr, nullptr, nullptr);
        if (!window)
            ExeReportSystemError("CreateWindow %#x", GetLastError());
        SetEvent(s_table.ready);
    }
    MSG message;
    while (GetMessage(&message, 0, 0, 0) && message.message != WM_CLOSE)
        DispatchMessage(&message);
    std::lock_guard guard(s_table.lock);
    if (IsWindow(window))
        DestroyWindow(window);
    return 0;
}

// The first socket starts the thread.
HWND GetWindow()
{
    static constinit ExeLock startLock(LockRank::START);
    std::lock_guard starting(startLock);
    if (const HWND window = Window())
        return window;
    s_table.ready = CreateEventW(nullptr, TRUE, FALSE, nullptr);
    s_table.thread = ExeThreadCreate(ThreadMain, nullptr, u"W9xSock");
    if (s_table.thread)
        WaitForSingleObject(s_table.ready, INFINITE);
    return Window();
}

// Another user of the machine may have lines to a server there from every port of the usual address. There are millions of others.
int Connect(SOCKET socket, const SOCKADDR_IN& server)
{
    constexpr uint32_t LOOPBACK = 127, HOSTS = 1 << 24;
    const auto connectNow = [&] { return connect(socket, reinterpret_cast<const sockaddr*>(&server), sizeof server); };
    if (connectNow() == 0)
        return 0;
    const int error = WSAGetLastError();
    if (error == WSAEWOULDBLOCK || ntohl(server.sin_addr.s_addr) >> 24 != LOOPBACK)
        return error;
    SOCKADDR_IN own = {};
    own.sin_family = AF_INET;
    own.sin_addr.s_addr = htonl(LOOPBACK << 24 | (1 + std::random_device()() % (HOSTS - 2)));
    if (bind(socket, reinterpret_cast<const sockaddr*>(&own), sizeof own) != 0)
        return error;
    return connectNow() == 0 ? 0 : WSAGetLastError();
}
}     // namespace

int W9xSocketConnect(uint32_t* id, const ExeAddress& address, SocketNotifyProc notify, uintptr_t connectParameter,
                     const void* initialData, uint32_t initialSize, uint32_t sendBufferSize, uint32_t receiveBufferSize)
{
    const HWND window = GetWindow();
    auto* record = new W9xSocketRec;
    record->socket = socket(AF_INET, SOCK_STREAM, IPPROTO_TCP);
    int error = record->socket == INVALID_SOCKET ? WSAGetLastError() : 0;
    if (!error && sendBufferSize)
        SetOption(record->socket, SOL_SOCKET, SO_SNDBUF, static_cast<int>(sendBufferSize));
    if (!error && receiveBufferSize)
        SetOption(record->socket, SOL_SOCKET, SO_RCVBUF, static_cast<int>(receiveBufferSize));
    record->notify = notify;
    record->connectParameter = connectParameter;
    if (initialData && initialSize)
    {
        record->initialByte = *static_cast<const uint8_t*>(initialData);
        record->sendBuffer.Append(std::span(static_cast<const uint8_t*>(initialData), initialSize));
    }

    // Once the socket thread finds the record, it may end the connect and free it: also for a cancel from another thread.
    std::lock_guard guard(s_table.lock);
    AddToTable(record);
    *id = record->id;
    if (!error)
    {
        const SOCKET handle = record->socket;
        SOCKADDR_IN peer = {};
        peer.sin_family = AF_INET;
        peer.sin_port = address.port;
        peer.sin_addr.s_addr = address.ip;
        const bool isHeard =
            WSAAsyncSelect(handle, window, record->message, FD_READ | FD_WRITE | FD_CONNECT | FD_CLOSE) == 0;
        error = isHeard ? Connect(handle, peer) : WSAGetLastError();
    }
    // The system reports only connects that have begun.
    if (error && error != WSAEWOULDBLOCK)
        PostMessage(window, COMPLETE_CONNECT, 0, static_cast<LPARAM>(record->id));
    return error;
}

void W9xSocketCancelConnect(SocketNotifyProc notify, uint32_t id)
{
    std::lock_guard guard(s_table.lock);
    for (const W9xSocketRec* record : s_table.byMessage)
        if (record && (id ? record->id == id : record->notify == notify))
            PostMessage(s_table.window, COMPLETE_CONNECT, 0, static_cast<LPARAM>(record->id));
}

bool W9xSocketSend(W9xSocketRec* record, const void* data, uint32_t size)
{
    if (!ED_CHECK(record && (data || !size)))
        return false;
    auto* bytes = static_cast<const uint8_t*>(data);
    std::unique_lock guard(record->lock);
    if (record->closed || record->overfull)
        return false;
    size_t sent = 0;
    if (record->connected && record->sendBuffer.IsEmpty())
        sent = Send(record->socket, bytes, size);
    if (sent == size)
        return true;

    if (record->sendBuffer.Count() - record->sent + size - sent > MOST_UNSENT)
    {
        record->overfull = true;
        guard.unlock();
        LogPrint(LOG_FAILURE, "The peer of a connection reads no longer");
        ShutDown(record, true);
        return false;
    }

    // What was sent from a long buffer leaves it before the rest grows further.
    if (record->sent > record->sendBuffer.Count() / 2)
    {
        record->sendBuffer.Remove(0, record->sent);
        record->sent = 0;
    }
    const size_t needed = record->sendBuffer.Count() + size - sent;
    if (needed > record->sendBuffer.Capacity())
        record->sendBuffer.Reserve(std::max(needed, 2 * record->sendBuffer.Capacity()));
    record->sendBuffer.Append(std::span(bytes + sent, size - sent));
    return true;
}

void W9xSocketShutdown(W9xSocketRec* record, bool notify)
{
    if (ED_CHECK(record))
        ShutDown(record, notify);
}

void W9xSocketDestroy(W9xSocketRec* record)
{
    if (ED_CHECK(record) && ED_CHECK(!record->connected || record->closed))
        Free(record);
}

void W9xSocketSetOption(W9xSocketRec* record, bool delay)
{
    if (ED_CHECK(record))
        SetOption(record->socket, IPPROTO_TCP, TCP_NODELAY, !delay);
}

void W9xSocketStopThread()
{
    HWND window;
    {
        std::lock_guard guard(s_table.lock);
        window = std::exchange(s_table.window, nullptr);
    }
    if (!s_table.thread)
        return;
    PostMessage(window, WM_CLOSE, 0, 0);
    WaitForSingleObject(s_table.thread, INFINITE);
    CloseHandle(std::exchange(s_table.thread, nullptr));
    CloseHandle(std::exchange(s_table.ready, nullptr));
}
