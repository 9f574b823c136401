// A player beside a realm, with the companion whom the realm plays: they form a party, whisper, and trade.
#include "Client/Character/ChCli.h"
#include "Client/Chat/CtChat.h"
#include "Client/Item/ItCli.h"
#include "Client/Party/PyCli.h"
#include "Client/RealmPlayer.h"
#include "Client/Trade/TrdCli.h"
#include "Events/ChatEvents.h"
#include "Events/MissionEvents.h"
#include "Events/PartyEvents.h"
#include "Events/TradeEvents.h"
#include "Messages/TradeMsg.h"
#include "Net/Client/GcGameCmd.h"

namespace
{
constexpr float LONGEST = 30;     // seconds until the player gives up

uint32_t s_paid = 0;
ItemId s_blade{};

void Note(const std::string& what, uint32_t number)
{
    ClientProcess::Note(what + " " + std::to_string(number));
}

void OnPartySet()
{
    const std::span<const PyCliPlayer> players = PyCliPartyGetPlayers({});
    Note("party of", static_cast<uint32_t>(players.size()));
    if (players.size() == 1)
        PyCliInviteByName(u"Mira");
    else
    {
        CommCliSendChat(u"\"Mira Belle,Let's trade", AgentId{});
        CommCliSendChat(u"\"Mira,Let's trade", AgentId{});
    }
}

// The own whisper is shown, too.
bool IsAnswer(const ChatLine& line)
{
    return line.channel == CHAT_WHISPER &&
           std::u16string_view(line.text).find(u"You said") != std::u16string_view::npos;
}

// A name that was mistyped would be completed over the right one.
bool OffersMistyped()
{
    const std::vector<char16_t> names = CtNameListCopy();
    return std::u16string_view(names.data(), names.size()).find(u"Belle") != std::u16string_view::npos;
}

void AskToTrade()
{
    for (const PyCliPlayer& player : PyCliPartyGetPlayers({}))
        if (const AgentId agent = CharCliPlayerGetAgentId(player.player); agent != CharCliPlayerGetAgent())
            CharCliTradeRequest(agent);
}

void OnPost(const FrType& type, void* event)
{
    if (&type == &FR_TYPE<MapWanted>)
        static_cast<MapWanted*>(event)->isLoaded = true;
    if (&type == &FR_TYPE<OwnPartySet>)
        OnPartySet();
    if (&type == &FR_TYPE<ChatLine> && IsAnswer(*static_cast<ChatLine*>(event)))
    {
        ClientProcess::Note(OffersMistyped() ? "whisper, with a wrong name" : "whisper");
        AskToTrade();
    }
    if (&type == &FR_TYPE<TradeStarted>)
    {
        s_blade = ItCliGetWeaponSet(ItCliGetActiveWeaponSet()).main;
        TrdCliOfferItem(s_blade, 1);
    }
    if (&type == &FR_TYPE<TradeDone> && static_cast<TradeDone*>(event)->request == Out::TradeOfferItem::ID)
        TrdCliSubmitOffer(100);
    if (&type == &FR_TYPE<TradePartnerSubmitted>)
    {
        s_paid = static_cast<TradePartnerSubmitted*>(event)->gold;     // another price in some weeks
        ClientProcess::Note(s_paid ? "she pays" : "she pays nothing");
        EvtTimerAdd([](uintptr_t, float) { TrdCliAccept(); }, 0, 0.2f);
    }
    if (&type == &FR_TYPE<TradeCompleted>)
        EvtTimerAdd(
            [](uintptr_t, float)
            {
                Note("gold besides", ItCliGetGold() - s_paid);
                ClientProcess::Note(ItCliItemIsPlaced(s_blade) ? "has the blade" : "without the blade");
                GcGameLeave();
            },
            0, 0.5f);
    if (&type == &FR_TYPE<GameConnectionClosed>)
        EvtPostQuit();
}

void Start()
{
    CtChatInit();
    CtNameListEnable();
    GameSetPostProc(OnPost);
    EvtTimerAdd([](uintptr_t, float) { GcGameLeave(); }, 0, LONGEST);
    RealmPlayerEnter([](uint32_t) {});
}
}

TEST(RealmCompanion, JoinsWhispersAndTrades)
{
    const TestRoot root;
    const Realm realm(root / "", "");
    ASSERT_TRUE(realm.WaitUntilReady()) << realm.Log();
    EXPECT_EQ(ClientProcess::Run(root, realm.AuthAddress(), Start),
              "party of 1; party of 2; whisper; she pays; gold besides 400; without the blade; ")
        << realm.Log();
}
