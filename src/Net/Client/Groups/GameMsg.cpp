#include "Net/Client/Groups/GameMsg.h"

#include "Base/Error/Check.h"

#include <array>

namespace
{
constexpr uint32_t MOST_IDS = 512;

// Filled before the program starts, so it must be there before everything else.
constinit std::array<MsgHandler, MOST_IDS> s_handlers{};
}

void GameSetHandler(uint32_t id, MsgHandler handler)
{
    if (ED_CHECK(id < MOST_IDS && (!handler || !s_handlers[id])))
        s_handlers[id] = handler;
}

bool GameCallHandler(const uint32_t* record, void* parameter)
{
    const uint32_t id = *record;
    return id >= MOST_IDS || !s_handlers[id] || s_handlers[id](record, parameter);
}
