#include "Events/GameShow.h"

#include <utility>

namespace
{
GamePostProc s_proc;
uint32_t s_shown = 0;     // events that are being told, within each other
}

GamePostProc GameSetPostProc(GamePostProc proc)
{
    return std::exchange(s_proc, proc);
}

void GamePostRecord(const FrType& type, void* event)
{
    if (s_proc)
        s_proc(type, event);
}

void GameShowRecord(const FrType& type, void* event)
{
    ++s_shown;
    GamePostRecord(type, event);
    --s_shown;
}

bool GameIsShowing()
{
    return s_shown;
}
