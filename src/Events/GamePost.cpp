#include "Events/GamePost.h"

#include <utility>

namespace
{
GamePostProc s_proc;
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
