#include "../Support/Pockets.h"
#include "Board.h"
#include "Events/TradeEvents.h"
#include "Messages/TradeMsg.h"
#include "Ui/Game/Item/GmGoldEdit.h"
#include "Ui/Game/Item/GmGoldSplit.h"
#include "Ui/Game/Item/GmTrade.h"
#include "Ui/GameControls/UiCtlDlg.h"

namespace
{
constexpr PlayerId PARTNER{7};

class Market : public CtlInstance
{
public:
    void Create()
    {
        m_server.Enter(InstanceKind::TOWN);
        m_server.Say(In::GoldAdd{.agent = Pockets::OWNER, .amount = 12'345});
        m_blade = m_pockets.Make({.type = ITEM_TYPE_BLADE, .file = 420500, .name = u"Blade"});
        m_server.Say(In::TradeStarted{.partner = PARTNER});
    }
    void Offer()
    {
        m_server.Say(In::TradePartnerItem{.item = m_blade, .quantity = 1});
        m_server.Say(In::TradePartnerGold{.gold = 1'500});
    }

private:
    GameServer m_server;
    Pockets m_pockets{m_server};
    ItemId m_blade{};
};
FR_MESSAGE(64, MarketOfferMsg);
constexpr FrRow<Market> ROWS[] = {FrOn<FrCreateMsg, &Market::Create>, FrOn<MarketOfferMsg, &Market::Offer>};
constinit const FrClass MARKET = {.rows = ROWS};

void Build(Board& board)
{
    constexpr uint32_t FRAME = UI_CTL_DLG_CLOSE | UI_CTL_DLG_CAPTION;
    board.Row(u"");
    const FrameId market = board.Add(MARKET, {1, 1});
    const auto add = [&](bool isAsked) {
        UiCtlDlgDress(board.Add(GmTradeProc, {}, 0, TradeStarted{isAsked, PARTNER}), TEXT_TRADE_2, FRAME);
    };
    add(false);
    add(true);
    board.Play("offered",
               [=](User& user)
               {
                   FrSendMessage(market, MarketOfferMsg{});
                   user.Wait(0.5f);
               });
}
const BoardEntry s_trade("trade", Build);

void BuildGold(Board& board)
{
    board.Row(u"");
    board.Add(MARKET, {1, 1});
    const FrameId split = board.Add(GmGoldSplitProc, {}, GM_GOLD_EDIT_CARRIED,
                                    GmGoldSplitParam{TEXT_HOW_MUCH_GOLD_TO_DROP, TEXT_DROP_GOLD});
    FrHandlerPush(split, &UiCtlDlgProc);
}
const BoardEntry s_gold("gold-split", BuildGold);
}
