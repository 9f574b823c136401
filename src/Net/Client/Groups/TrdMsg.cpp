#include "Net/Client/Groups/TrdMsg.h"

namespace
{
const GameGroup<GameIdsTo(0, 7), GameIdsTo(0, 9)> s_group;
}
