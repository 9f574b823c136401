#include "Stage.h"

#include "Ui/Game/Item/GmGoldEdit.h"
#include "Ui/Game/Item/GmTradeCart.h"

namespace
{
void BuildMoney(Board& board)
{
    constexpr AgentId INVENTORY{1};
    constexpr uint32_t CARRIED = 23'456, STORED = 654'321, PRICE = 40'000;
    GameServer& server = BoardServer(board);
    server.Enter(InstanceKind::TOWN);
    server.Say(In::InventoryCreate{.agent = INVENTORY});
    server.Say(In::GoldAdd{.agent = INVENTORY, .amount = CARRIED});
    server.Say(In::StorageGoldAdd{.agent = INVENTORY, .amount = STORED});

    board.Row(u"Carried, stored; left; small; always with platinum; as one number; a price that is too high");
    const auto add = [&](uint32_t style, uint32_t gold, float height = 22)
    {
        const FrameId frame = board.Add(GmGoldProc, {140, height}, style);
        if (gold)
            FrSendMessage(frame, GmGoldMsg{gold});
    };
    add(GM_GOLD_CARRIED, 0);
    add(GM_GOLD_STORED, 0);
    add(GM_GOLD_CARRIED | GM_GOLD_LEFT, 0);
    add(0, 999, 16);
    add(GM_GOLD_PLATINUM_TOO, 999);
    add(GM_GOLD_ONE_NUMBER, 123'456);
    add(GM_GOLD_RED_ABOVE_CARRIED, PRICE);
    add(GM_GOLD_RED_ABOVE_ALL, PRICE);

    board.Row(u"An amount to enter; disabled");
    for (const uint32_t style : {+GM_GOLD_EDIT_CARRIED, GM_GOLD_EDIT_CARRIED | FR_STYLE_DISABLED})
        FrSendMessage(board.Add(GmGoldEditProc, {}, style), GmGoldEditSetMsg{1250});

    board.Row(u"What is offered in a trade, and what the partner offers");
    board.Add(GmTradeCartProc);
    board.Add(GmTradeCartProc, {}, GM_TRADE_CART_VEILED);
    board.Play([](User& user) { user.Wait(0.5f); });
}
const BoardEntry s_money("money", BuildMoney);
}
