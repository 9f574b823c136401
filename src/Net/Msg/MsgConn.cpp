#include "Net/Msg/MsgConn.h"

#include "Base/Error/Check.h"

void MsgConnSend(MsgConn*, uint32_t, const void*)
{
    ED_NOT_IMPLEMENTED();
}

void MsgConnSendArgs(MsgConn*, std::span<const uintptr_t>)
{
    ED_NOT_IMPLEMENTED();
}
