#include "Platform/Exe/ExeSocket.h"

#include "Base/Error/Check.h"
#include "Platform/Exe/ExeThread.h"
#include "Platform/Exe/W9xSocket.h"

int SocketConnect(uint32_t* id, const ExeAddress& address, SocketNotifyProc notify, uintptr_t connectParameter,
                  const void* initialData, uint32_t initialSize, uint32_t sendBufferSize, uint32_t receiveBufferSize)
{
    constexpr int INVALID_ARGUMENT = 10022;
    if (!ED_CHECK(id && notify))
        return INVALID_ARGUMENT;
    ExeEnsureStarted();
    return W9xSocketConnect(id, address, notify, connectParameter, initialData, initialSize, sendBufferSize,
                            receiveBufferSize);
}

void SocketCancelConnect(SocketNotifyProc notify, uint32_t id)
{
    W9xSocketCancelConnect(notify, id);
}

bool SocketSend(W9xSocketRec* socket, const void* data, uint32_t size)
{
    return W9xSocketSend(socket, data, size);
}

void SocketShutdown(W9xSocketRec* socket, bool notify)
{
    W9xSocketShutdown(socket, notify);
}

void SocketDestroy(W9xSocketRec* socket)
{
    W9xSocketDestroy(socket);
}

void SocketSetNoDelay(W9xSocketRec* socket, bool delay)
{
    W9xSocketSetOption(socket, delay);
}
