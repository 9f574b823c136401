// Connections that a module context knows by index. Nothing enters any yet, so every index in use is 0, which is none.
#pragma once

#include "Base/rtl/Types.h"

class MsgConn;

// Forgets the connection that stands at the index of the current context.
void MsgPropRemove(const MsgConn* connection, uint32_t index);
