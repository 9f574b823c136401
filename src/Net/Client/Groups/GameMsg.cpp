#include "Net/Client/Groups/GameMsg.h"

#include "Base/Error/Check.h"
#include "Messages/Game.h"
#include "Net/Client/GcGameCmd.h"

#include <algorithm>
#include <array>

constinit GameWatchProc g_gameWatch = nullptr;

namespace
{
// Filled before the program starts, so it must be there before everything else.
constinit std::array<GameHandler, GAME_IDS_END> s_handlers{};

GameSendProc s_sendProc;

bool Ignore(const uint32_t* record, void*)
{
    if (g_gameWatch)
        g_gameWatch(record[0]);
    return true;
}

#define MESSAGE(ID, TOKENS) {MsgFormatOf<GameOut<ID>>(MSG_FORMAT<ID, TOKENS>)},
constexpr MsgOut OUTGOING[] = {
#include "Messages/GameOut.inc"
};
#undef MESSAGE

#define MESSAGE(ID, TOKENS) {MsgFormatOf<GameIn<ID>>(MSG_FORMAT<ID, TOKENS>), Ignore},
constexpr MsgIn INCOMING[] = {
#include "Messages/GameIn.inc"
};
#undef MESSAGE
}

void GameSendRecord(uint32_t size, const uint32_t* record)
{
    if (s_sendProc)
        s_sendProc(size, record);
    else
        MsgConnSend(GcGetGameConnection(), size, record);
}

GameSendProc GameSetSendProc(GameSendProc proc)
{
    return std::exchange(s_sendProc, proc);
}

void GameSetHandler(uint32_t id, GameHandler handler)
{
    if (ED_CHECK(id < GAME_IDS_END && (!handler || !s_handlers[id])))
        s_handlers[id] = handler;
}

void GameRegisterMessages()
{
    // Thousands come in a second, so connections call those who take them themselves.
    std::array<MsgIn, std::size(INCOMING)> incoming;
    std::ranges::transform(INCOMING, incoming.begin(),
                           [](const MsgIn& message)
                           {
                               const GameHandler handler = s_handlers[message.format[0]];
                               return MsgIn{message.format, handler ? handler : message.handler};
                           });
    MsgChannelRegister(MSG_PROTOCOL_GAME, MsgSide::OWN, OUTGOING, incoming);
}
