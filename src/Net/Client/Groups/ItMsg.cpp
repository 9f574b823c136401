#include "Net/Client/Groups/ItMsg.h"

namespace
{
const GameGroup<GameIdsTo(104, 138), GameIdsTo(310, 367)> s_group;
}
