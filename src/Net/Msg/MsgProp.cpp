#include "Net/Msg/MsgProp.h"

#include "Base/rtl/Array.h"
#include "Base/rtl/Prop.h"

namespace
{
using Connections = Array<MsgConn*>;

const PropModule s_module(
    PropSlot::MESSAGES, []() -> void* { return new Connections; },
    [](void* state) { delete static_cast<Connections*>(state); });
}

void MsgPropRemove(const MsgConn* connection, uint32_t index)
{
    auto* connections = PropGet<Connections>(PropSlot::MESSAGES);
    if (ED_CHECK(connections && index < connections->Count()) && ED_CHECK((*connections)[index] == connection))
        (*connections)[index] = nullptr;
}
