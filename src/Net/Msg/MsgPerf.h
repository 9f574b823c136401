// Traffic counters, for the performance display. Any thread may read them.
#pragma once

#include "Base/rtl/Types.h"

enum class MsgDirection : uint32_t
{
    RECEIVED = 0,
    SENT = 1,
};

void MsgPerfAdd(MsgDirection direction, uint32_t bytes);

// Bytes a second, over the last four seconds.
uint32_t MsgPerfGetRate(MsgDirection direction);
