#include "Net/Client/Groups/AcctMsg.h"

namespace
{
const GameGroup<GameIds{}, GameIdsTo(16, 30)> s_group;
}
