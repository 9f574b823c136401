#include "Net/Client/GcGameCmd.h"

#include "Base/Error/Check.h"

void GcGameRegister()
{
    ED_NOT_IMPLEMENTED();
}

void GcGameUnregister()
{
    ED_NOT_IMPLEMENTED();
}

void GcGameConnect(uint32_t, const ExeAddress&, std::span<const uint8_t>)
{
    ED_NOT_IMPLEMENTED();
}

bool GcGameConnecting()
{
    return false;
}

MsgConn* GcGetGameConnection()
{
    return nullptr;
}

uint32_t GcGameGetStatus(uint32_t* key)
{
    *key = 0;
    return GC_GAME_CLOSED;
}

void GcGameLeave()
{
    ED_NOT_IMPLEMENTED();
}
