#include "Ui/Game/Character/Attributes.h"

#include "../../../tools/Support/Server.h"
#include "Client/Character/ChCli.h"
#include "Events/CharEvents.h"
#include "GameControls/WindowFixture.h"
#include "Text/Const/ConstAttrib.h"
#include "Text/Const/ConstTitle.h"
#include "Ui/BareControls/CtlBtn.h"
#include "Ui/BareControls/CtlFrameList.h"
#include "Ui/BareControls/CtlView.h"
#include "Ui/Game/Character/FeatBoard.h"
#include "Ui/Game/Skill/AttribList.h"

#include <random>

namespace
{
constexpr PlayerId PLAYER{1};
constexpr AgentId OWN{7}, HERO{8};
constexpr uint32_t REACHED = UINT32_MAX;
}

class AttributesTest : public WindowTest
{
protected:
    AttributesTest()
    {
        m_server.Enter(InstanceKind::TOWN);
        m_server.Say(In::PlayerJoin{.player = PLAYER, .agent = OWN, .name = u"Ana"});
    }
    void Say(const In::Title& title)
    {
        const CodedText name = TextEncodeString(ConstTitleGet(title.title).name);
        m_server.Say(In::TitleTier{.tier = title.tier, .name = static_cast<const char16_t*>(name)});
        m_server.Say(title);
    }

    static std::vector<uint32_t> Order(FrameId list)
    {
        std::vector<uint32_t> ids;
        for (auto place = FrSendMessage(list, CtlFrameListFindMsg{{FrRelative::FIRST, 0}}); place.item != FrameId{};
             place = FrSendMessage(list, CtlFrameListFindMsg{{FrRelative::NEXT, place.id}}))
            ids.push_back(place.id);
        return ids;
    }

    GameServer m_server;
};

// However the server's news come in: what is reached leads, and then whoever is nearest to the next rank.
TEST_F(AttributesTest, TitlesStandByWhatIsReached)
{
    constexpr uint32_t WITH_NEXT = 2;
    std::vector<In::Title> titles = {
        {.title = TitleId{5}, .points = 900, .tier = 1, .tierPoints = 500, .nextPoints = REACHED},
        {.title = TitleId{9}, .flags = WITH_NEXT, .points = 990, .tier = 2, .tierPoints = 500, .nextPoints = 1000},
        {.title = TitleId{2}, .flags = WITH_NEXT, .points = 510, .tier = 3, .tierPoints = 500, .nextPoints = 1000},
        {.title = TitleId{7}, .flags = WITH_NEXT, .points = 110, .tier = 4, .tierPoints = 100, .nextPoints = 500},
        {.title = TitleId{3}, .flags = WITH_NEXT, .points = 20, .tier = 5, .nextPoints = 25},
    };
    Open(AttribTitlesPageProc, 0, {}, {300, 500});
    const FrameId nothing = At(1);
    EXPECT_TRUE(FrIsVisible(nothing)) << "and says so";
    for (const In::Title& title : titles)
        Say(title);
    Settle();
    EXPECT_FALSE(FrIsVisible(nothing));
    const FrameId list = CtlViewGetContent(At(0));
    const std::vector<uint32_t> order = {5, 9, 2, 7, 3};
    EXPECT_EQ(Order(list), order);

    std::mt19937 random{1};
    for (int round = 0; round < 20; ++round)
    {
        std::ranges::shuffle(titles, random);
        for (In::Title title : titles)
        {
            const uint32_t points = std::exchange(title.points, title.tierPoints + random() % 4);
            Say(title);
            title.points = points;
            Say(title);
        }
        ASSERT_EQ(Order(list), order) << round;
    }
}

TEST_F(AttributesTest, OneTitleIsShownToOthers)
{
    constexpr uint32_t TICK = 0;
    Say({.title = TitleId{5},
         .points = 900,
         .tier = 4,
         .tierPoints = 500,
         .nextPoints = REACHED,
         .lowestShownTier = 4});
    Say({.title = TitleId{6},
         .points = 900,
         .tier = 3,
         .tierPoints = 500,
         .nextPoints = REACHED,
         .lowestShownTier = 4});
    Open(AttribTitlesPageProc, 0, {}, {300, 300});
    const FrameId list = CtlViewGetContent(At(0)), shown = CtlFrameListGetItem(list, 5);
    EXPECT_FALSE(FrIsVisible(FrGetChild(CtlFrameListGetItem(list, 6), TICK))) << "its rank is too low";

    Click(shown);
    EXPECT_EQ(m_server.Sent<Out::TitleSelect>().title, TitleId{5});
    m_server.Say(In::PlayerTitle{.player = PLAYER, .tier = 4});
    EXPECT_TRUE(CtlBtnIsChecked(FrGetChild(shown, TICK)));
    Click(FrGetChild(shown, TICK));
    EXPECT_EQ(m_server.CountSent<Out::TitleClear>(), 1u);
    EXPECT_EQ(m_server.CountSent<Out::TitleSelect>(), 1u);
}

// Points only move between ranks and what is left, whatever is clicked, and the rows tell how they stand.
TEST_F(AttributesTest, PointsAreGivenAndTakenBack)
{
    constexpr int32_t POINTS = 40;
    m_server.Say(In::ProfessionSet{.agent = HERO, .primary = ProfessionId{1}, .secondary = ProfessionId{2}});
    m_server.Say(In::AttributePoints{.agent = HERO, .freePoints = POINTS, .totalPoints = POINTS});
    m_server.Say(In::AttributeRanks{.agent = HERO});
    Open(AttribListProc, 0, {}, {320, 600});
    FrSendMessage(m_opened, GmAgentMsg{HERO});
    Settle();
    const FrameId list = CtlViewGetContent(At(0));
    const auto rows = FrGetChildren(list);
    ASSERT_EQ(rows.Count(), CharCliAttribEnum(HERO).size());

    std::mt19937 random{5};
    for (int step = 0; step < 300; ++step)
    {
        const FrameId row = rows[random() % rows.Count()];
        m_user.Click(FrGetChild(row, random() % 3 ? 1 : 0));
        int32_t left = CharCliAttribGetFreePoints(HERO);
        ASSERT_GE(left, 0);
        for (const AttribEntry& entry : CharCliAttribEnum(HERO))
            for (int32_t rank = 1; rank <= entry.rank; ++rank)
                left += static_cast<int32_t>(CharDataGetRankCost(static_cast<uint32_t>(rank)));
        ASSERT_EQ(left, POINTS) << step;
    }
    m_user.Wait(0.1f);
    Settle();
    for (const AttribEntry& entry : CharCliAttribEnum(HERO))
        EXPECT_NE(Read(CtlFrameListGetItem(list, IdNumber(entry.attribute))).find(std::to_string(entry.rank)),
                  std::string::npos);
    EXPECT_EQ(m_server.CountSent<Out::AttributeRaise>() > m_server.CountSent<Out::AttributeLower>(), true);
}

TEST_F(AttributesTest, ThoseOfTheFirstProfessionComeFirst)
{
    const auto professions = [this]
    {
        std::string all;
        Settle();
        for (const FrameId row : FrGetChildren(CtlViewGetContent(At(0))))
            if (const auto next = std::to_string(IdNumber(ConstAttribGetProfession(AttributeId{FrGetChildId(row)})));
                !all.ends_with(next))
                all += next;
        return all;
    };
    m_server.Say(In::ProfessionSet{.agent = HERO, .primary = ProfessionId{2}, .secondary = ProfessionId{1}});
    m_server.Say(In::AttributePoints{.agent = HERO});
    m_server.Say(In::AttributeRanks{.agent = HERO});
    Open(AttribListProc, 0, {}, {320, 600});
    FrSendMessage(m_opened, GmAgentMsg{HERO});
    EXPECT_EQ(professions(), "21");
    for (const uint32_t second : {3u, 1u})
    {
        m_server.Say(In::ProfessionSet{.agent = HERO, .primary = ProfessionId{2}, .secondary = ProfessionId{second}});
        m_server.Say(In::AttributeRanks{.agent = HERO});
        EXPECT_EQ(professions(), "2" + std::to_string(second));
    }
}

TEST_F(AttributesTest, FeatsStandUntilTheFirstGap)
{
    constexpr uint32_t SET = 3;
    Open(FeatBoardProc, 0, FeatBoardOpened{OWN, SET}, {400, 380});
    EXPECT_EQ(m_server.Sent<Out::FeatsAsk>().set, SET);
    const auto tell = [&](uint32_t set, uint32_t position, const char16_t* name)
    {
        const std::string shown = Read(m_opened);
        m_server.Say(In::Feat{.set = set, .position = position, .score = 100 - position, .name = name});
        m_server.Say(In::FeatsEnd{.set = set});
        EXPECT_EQ(Read(m_opened), shown) << "however often a list comes, it is shown once for a picture";
        m_user.Wait(0.1f);
        Settle();
    };
    for (const uint32_t position : {0u, 1u, 2u, 4u})
        m_server.Say(In::Feat{.set = SET, .position = position, .score = 100 - position, .name = u"Mira"});
    tell(SET, 3, u"Boris");
    EXPECT_NE(Read(m_opened).find("100 | Mira | 99 | Mira | 98 | Mira | 4. | 97 | Boris | 5. | 96 | Mira"),
              std::string::npos)
        << Read(m_opened);
    tell(SET, 1, u"Tarn");
    EXPECT_EQ(Read(m_opened).find("Tarn"), std::string::npos) << "nobody is first";
    tell(SET + 1, 0, u"Elin");
    EXPECT_EQ(Read(m_opened).find("Elin"), std::string::npos) << "of another board";

    FrSetLabel(m_opened, TextId{3});     // as it was called for somebody else
    GamePost(FeatBoardOpened{{}, SET});
    EXPECT_EQ(FrGetLabel(m_opened), std::u16string()) << "that one is nobody's";
}

TEST_F(AttributesTest, WithoutARecordThereIsNoNumber)
{
    constexpr uint32_t WINS = 3;
    Open(AttribSummaryPageProc);
    EXPECT_EQ(Read(At(WINS)), "Wins in a row");
}
