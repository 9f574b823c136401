#include "Net/Client/Groups/GuMsg.h"

namespace
{
const GameGroup<GameIdsTo(183, 195), GameIdsTo(279, 309)> s_group;
}
