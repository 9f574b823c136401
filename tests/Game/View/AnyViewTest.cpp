// Whatever a server says and the player does, in whatever order, the view in play goes on: as a player and as somebody who
// only watches, while it is made and when it ends.
#include "../../../tools/Support/Pockets.h"
#include "Events/MissionEvents.h"
#include "Events/ShellEvents.h"
#include "Events/WindowEvents.h"
#include "Game/ViewFixture.h"
#include "Net/Client/GcAuthCmd.h"
#include "Net/Client/GcConn.h"
#include "Net/Client/GcRequest.h"
#include "Net/Msg/AnyMessage.h"
#include "Support/Allocations.h"
#include "Text/ActionNames.h"
#include "Text/TextNames.h"
#include "Ui/Game/Menu/GmStartMenu.h"
#include "Ui/Game/Menu/GmStartMenuBar.h"
#include "Ui/Shell/UiDistrict.h"

namespace
{
constexpr uint32_t FEW = 16;     // agents, players and so on: messages meet those of others

class AnyViewTest : public ViewTest
{
protected:
    AnyViewTest()
    {
        // Not those of the connection itself, nor those that lead to another map.
        constexpr uint32_t OTHERS[] = {In::SealedDeck::ID,    In::TransferKeep::ID, In::TransferOrder::ID,
                                       In::ErrorRedirect::ID, In::GuildLinked::ID,  In::InstanceInfo::ID};
        for (uint32_t id = 0; id < GAME_IDS_END; ++id)
            if (m_channel->Incoming(id) && (id < In::RequestDone::ID || id > In::ServerNotice::ID) &&
                std::ranges::find(OTHERS, id) == std::end(OTHERS))
                m_ids.push_back(id);
        GcConnUseAuthServer(u"127.0.0.1:9");     // whom lists of districts ask, and nobody answers
        UiDistrictCountsCreate();
    }
    ~AnyViewTest() override
    {
        UiDistrictCountsDestroy();
        GcRequestDestroyAll();
        GcAuthClose();
        MsgChannelRelease(m_channel);
    }

    uint32_t Any(uint32_t count) { return static_cast<uint32_t>(m_random() % count); }

    void ReceiveAny() { ReceiveAny(m_ids[Any(static_cast<uint32_t>(m_ids.size()))]); }
    void ReceiveAny(uint32_t id, bool namesTexts = false)
    {
        AnyMessage message(m_channel->Incoming(id)->format, m_random, namesTexts);
        const std::vector<uint32_t> record = message.Words(FEW, 0.75);
        EXPECT_TRUE(m_channel->Incoming(id)->handler(record.data(), nullptr)) << "message " << id;
    }
    void DoAny()
    {
        const float x = static_cast<float>(Any(1000)) / 1000, y = static_cast<float>(Any(1000)) / 1000;
        const AgentId agent{Any(FEW)};
        const uint32_t key = Any(ACTION_END), modifiers = Any(3) * 2;
        switch (m_random() % 7)
        {
        case 0:
        case 1:
            FrSendMessage(GmViewGetFrame(), FrKeyDownMsg{{key, false, modifiers}});
            if (m_random() % 4)
                FrSendMessage(GmViewGetFrame(), FrKeyUpMsg{{key, false, modifiers}});
            break;
        case 2:
            ControlsTest::Click(x * SIDE, y * SIDE);
            break;
        case 3:
            GamePost(AgentChosen{Any(8), agent});
            break;
        case 4:
            GamePost(EquipWanted{ItemId{Any(FEW)}, agent});
            GamePost(ItemMoveWanted{ItemId{Any(FEW)}, Any(FEW), Any(FEW), x > 0.5f});
            break;
        case 5:
            GamePost(CommanderToggle{HeroId{Any(FEW)}});
            GamePost(PetCommanderToggle{agent});
            break;
        default:
            FrNotifyParent(GmViewFind(GmChild::START_MENU), GmStartMenuChosen{Any(GM_START_ENTRIES)});
        }
    }

    void TakePart()
    {
        constexpr PlayerId OWN{1}, OTHER{2};
        constexpr PartyId PARTY{1};
        for (const PlayerId player : {OWN, OTHER})
            Join(player, AgentId(IdNumber(player)), u"Ana");
        m_server.Say(In::PartyBegin{.party = PARTY});
        for (const PlayerId player : {OWN, OTHER})
            m_server.Say(In::PartyPlayerAdd{.party = PARTY, .player = player, .bits = 1});
        m_server.Say(In::PartyEnd{.party = PARTY});
        m_server.Say(In::PartyOwn{.party = PARTY, .isLeader = true});
        m_server.Say(In::TradeStarted{.partner = OTHER});
    }
    static void OpenWindows()
    {
        for (uint32_t window = 0; window < uint32_t(GmWindow::COUNT); ++window)
            GmWindowOpen(GmWindow(window));
    }
    static size_t CountFrames(FrameId frame)
    {
        size_t count = 1;
        for (const FrameId child : FrGetChildren(frame))
            count += CountFrames(child);
        return count;
    }

    std::mt19937 m_random{7 + static_cast<uint32_t>(testing::UnitTest::GetInstance()->random_seed())};
    std::vector<uint32_t> m_ids;
    MsgChannel* const m_channel = MsgChannelAcquire(MSG_PROTOCOL_GAME, MsgSide::OWN);
};
}

TEST_F(AnyViewTest, NothingEndsIt)
{
    for (int round = 0; round < 24; ++round)
    {
        m_server.Enter(round % 3 ? InstanceKind::FIELD : InstanceKind::TOWN, MapId(1 + Any(14)));
        m_server.Say(In::PlayerJoin{.player = PlayerId(1), .agent = AgentId(1), .name = u"Ana"});
        for (int i = 0; i < 200; ++i)
            ReceiveAny();
        const FrameId view = OpenView({round % 5 == 0});
        for (int frame = 0; frame < 12; ++frame)
        {
            for (int i = 0; i < 15; ++i)
                ReceiveAny(), DoAny();
            ShowFrame(0.1f);
        }
        FrDestroy(view);
    }
}

// By the thousand in one frame, as from a server that means harm, to somebody who leads a party, trades and has windows open.
TEST_F(AnyViewTest, NoKindOfMessageHoldsItUp)
{
    constexpr int MANY = 1000;
    constexpr double MOST_SECONDS = 5;       // of the processor, with the sanitizers
    constexpr size_t MOST_FRAMES = 1500;     // lists grow by a line for each skill
    const auto now = []
    {
        timespec time;
        clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
        return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) * 1e-9;
    };
    m_server.Enter(InstanceKind::TOWN, MapId(1));
    OpenView();
    for (const uint32_t id : m_ids)
    {
        SCOPED_TRACE(id);
        TakePart();
        if (id % 16 == 0)
            OpenWindows();
        const size_t frames = CountFrames(FR_ROOT);
        const double start = now();
        for (int i = 0; i < MANY && now() - start < MOST_SECONDS; ++i)
            ReceiveAny(id, true);
        const size_t made = CountFrames(FR_ROOT);
        ShowFrame(0.1f);
        EXPECT_LT(now() - start, MOST_SECONDS);
        EXPECT_LT(made, frames + MOST_FRAMES);
    }
}

#ifdef __SANITIZE_ADDRESS__
// However many messages come between two pictures, windows read what has changed once. Memory shows who works.
TEST_F(AnyViewTest, WindowsDoTheirWorkOnceAPicture)
{
    constexpr AgentId OWN{1};
    constexpr uint32_t MOST = 60;     // for ten messages
    m_server.Enter(InstanceKind::TOWN, MapId(1));
    const Pockets pockets(m_server);
    OpenView();
    TakePart();
    m_server.Say(In::SkillBarLoad{.agent = OWN, .isNew = true});
    OpenWindows();
    ShowFrame(0.1f);
    uint32_t last = 1;
    const auto cost = [&](const std::function<void(uint32_t)>& say)
    { return CountSteadyAllocations([&] { say(last = 3 - last); }); };
    const auto resize = [&](uint32_t number)
    { m_server.Say(In::ContainerResize{.agent = OWN, .container = Pockets::BACKPACK, .slots = 20 + number}); };
    const auto earn = [&](uint32_t number) { m_server.Say(In::PointCounterAdd{.amount = number}); };
    const std::u16string title{CodedText(TEXT_ACCEPT)};
    const auto announce = [&](uint32_t number)
    { m_server.Say(In::ScreenLine{.title = title.c_str(), .color = number}); };
    const auto learn = [&](uint32_t number) { m_server.Say(In::KnownSkillAdd{.skill = SkillId{number}, .count = 1}); };
    EXPECT_LT(cost(resize), MOST);
    EXPECT_LT(cost(earn), MOST);
    EXPECT_LT(cost(learn), MOST);
    EXPECT_LT(cost(announce), MOST);
}
#endif
