#include "Platform/Exe/W9xSocket.h"

#include "Base/Error/Check.h"

int W9xSocketConnect(uint32_t*, const ExeAddress&, SocketNotifyProc, uintptr_t, const void*, uint32_t, uint32_t,
                     uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return 1;
}
void W9xSocketCancelConnect(SocketNotifyProc, uint32_t)
{
}
bool W9xSocketSend(W9xSocketRec*, const void*, uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return false;
}
void W9xSocketShutdown(W9xSocketRec*, bool)
{
}
void W9xSocketDestroy(W9xSocketRec*)
{
}
void W9xSocketSetOption(W9xSocketRec*, bool)
{
}
void W9xSocketStopThread()
{
}
