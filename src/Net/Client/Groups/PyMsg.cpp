#include "Net/Client/Groups/PyMsg.h"

namespace
{
const GameGroup<GameIdsTo(156, 182), GameIdsTo(432, 484)> s_group;
}
