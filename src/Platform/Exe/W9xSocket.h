// The sockets of the Windows back end, as the driver table takes them. Everyone else calls ExeSocket.h.
#pragma once

#include "Platform/Exe/ExeSocket.h"

int W9xSocketConnect(uint32_t* id, const ExeAddress& address, SocketNotifyProc notify, uintptr_t connectParameter,
                     const void* initialData, uint32_t initialSize, uint32_t sendBufferSize,
                     uint32_t receiveBufferSize);
void W9xSocketCancelConnect(SocketNotifyProc notify, uint32_t id);
bool W9xSocketSend(W9xSocketRec* socket, const void* data, uint32_t size);
void W9xSocketShutdown(W9xSocketRec* socket, bool notify);
void W9xSocketDestroy(W9xSocketRec* socket);
void W9xSocketSetOption(W9xSocketRec* socket, bool delay);

void W9xSocketStopThread();     // at process exit, by the stop of the workers
