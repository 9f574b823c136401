#include "Platform/Exe/ExeSocket.h"

#include "Base/Error/Check.h"
#include "Platform/Exe/ExeDriver.h"
#include "Platform/Exe/ExeThread.h"

int SocketConnect(uint32_t* id, const ExeAddress& address, SocketNotifyProc notify, uintptr_t connectParameter,
                  const void* initialData, uint32_t initialSize, uint32_t sendBufferSize, uint32_t receiveBufferSize)
{
    constexpr int INVALID_ARGUMENT = 10022;
    if (!ED_CHECK(id && notify))
        return INVALID_ARGUMENT;
    ExeEnsureStarted();
    return g_exeDriver.connectSocket(id, address, notify, connectParameter, initialData, initialSize, sendBufferSize,
                                     receiveBufferSize);
}

void SocketCancelConnect(SocketNotifyProc notify, uint32_t id)
{
    g_exeDriver.cancelConnect(notify, id);
}

bool SocketSend(W9xSocketRec* socket, const void* data, uint32_t size)
{
    return g_exeDriver.sendSocket(socket, data, size);
}

void SocketShutdown(W9xSocketRec* socket, bool notify)
{
    g_exeDriver.shutdownSocket(socket, notify);
}

void SocketDestroy(W9xSocketRec* socket)
{
    g_exeDriver.destroySocket(socket);
}

void SocketSetNoDelay(W9xSocketRec* socket, bool delay)
{
    g_exeDriver.setSocketOption(socket, delay);
}
