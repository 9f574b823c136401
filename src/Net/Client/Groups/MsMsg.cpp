#include "Net/Client/Groups/MsMsg.h"

namespace
{
const GameGroup<GameIdsTo(139, 154), GameIdsTo(369, 431)> s_group;
}
