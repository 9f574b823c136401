#include "Ui/Game/Shared/Skill/GmSkBar.h"

#include "../../../../tools/Support/Pockets.h"
#include "Client/Character/ChCli.h"
#include "Events/WindowEvents.h"
#include "GameControls/GameFixture.h"
#include "Text/Const/ConstSkill.h"
#include "Ui/Game/Shared/Skill/GmSkMarks.h"
#include "Ui/Game/Shared/Window/GmDrag.h"

#include <random>

namespace
{
constexpr AgentId OWN{7}, HERO{8};

class GmSkBarTest : public GameWindowTest
{
protected:
    GmSkBarTest()
    {
        m_server.Enter(InstanceKind::TOWN);
        m_server.Say(In::PlayerJoin{.player = PlayerId(1), .agent = OWN, .name = u"Ana"});
    }

    void Load(AgentId agent, std::initializer_list<uint32_t> skills)
    {
        In::SkillBarLoad in{.agent = agent, .isNew = true};
        for (const uint32_t skill : skills)
        {
            in.skills.items[in.skills.count++] = SkillId(skill);
            in.copies.items[in.copies.count++] = 0;
        }
        m_server.Say(in);
    }
    void Know(uint32_t skill, uint32_t count = 1)
    {
        m_server.Say(In::KnownSkillAdd{.skill = SkillId(skill), .count = count});
    }
    void OpenBar(AgentId agent, uint32_t style)
    {
        Open(GmSkBarProc, style, {}, {400, 50});
        FrSendMessage(m_opened, GmAgentMsg{agent});
        Settle();
    }

    // From outside the bar, or from one of its slots. Answers what the slot makes of it.
    uint32_t Drop(uint32_t skill, uint32_t slot, uint32_t from = GmDragSkill::NO_SLOT)
    {
        GmDragSkill dragged = {SkillId(skill), OWN, from};
        const FrDrag drag = {{&FR_TYPE<GmDragSkill>, &dragged}};
        const uint32_t answer = FrSendMessage(At(slot), FrDragOverMsg{drag}).answer;
        if (answer)
            FrSendMessage(At(slot), FrDropMsg{drag});
        return answer;
    }
    static std::string Bar(AgentId agent = OWN)
    {
        std::string bar;
        for (uint32_t slot = 0; slot < SKILL_BAR_SLOTS; ++slot)
            bar += (slot ? " " : "") + std::to_string(IdNumber(CharCliSkillBarGetSlot(agent, slot).skill));
        return bar;
    }
};
}

TEST_F(GmSkBarTest, SkillsThatAreDroppedMoveOrMakeRoom)
{
    constexpr uint32_t ELITE = 253, ELITE_2 = 254, OF_WEAVERS = 5, OF_WEAVERS_2 = 6, OF_MILLERS = 7, OF_MILLERS_2 = 8;
    Load(OWN, {150, ELITE, 0, 0, 0, OF_WEAVERS, OF_WEAVERS_2, OF_MILLERS});
    for (const uint32_t skill : {150u, ELITE, ELITE_2, OF_MILLERS_2})
        Know(skill);
    OpenBar(OWN, GM_SK_BAR_ROW);

    EXPECT_EQ(Drop(150, 3), GM_DRAG_PUT);
    EXPECT_EQ(Bar(), "0 253 0 150 0 5 6 7") << "one copy is known, so it moves";
    Drop(ELITE_2, 4);
    EXPECT_EQ(Bar(), "0 0 0 150 254 5 6 7") << "one elite skill";
    Drop(OF_MILLERS_2, 0);
    EXPECT_EQ(Bar(), "8 0 0 150 254 0 0 7") << "the two guilds don't get on";
    Drop(160, 1);
    EXPECT_EQ(Bar(), "8 0 0 150 254 0 0 7") << "nobody has learnt it";
    Drop(8, 7, 0);
    EXPECT_EQ(Bar(), "7 0 0 150 254 0 0 8") << "within the bar they change places";
    EXPECT_EQ(Drop(150, 3), GM_DRAG_REFUSED) << "it lies there";

    m_server.Enter(InstanceKind::FIELD);
    EXPECT_EQ(Drop(150, 1), GM_DRAG_REFUSED) << "only towns have time for it";
}

TEST_F(GmSkBarTest, ADropNeverBreaksTheRules)
{
    std::mt19937 random(5);
    std::vector<uint32_t> skills;
    for (uint32_t skill = 1; skill < SKILL_COUNT; skill += 7)
        if (ConstSkillGet(SkillId(skill)).name != TEXT_NONE)
        {
            skills.push_back(skill);
            Know(skill, 1 + skill % 2);
        }
    Load(OWN, {});
    OpenBar(OWN, GM_SK_BAR_ROW);
    for (uint32_t i = 0; i < 500; ++i)
    {
        const uint32_t skill = skills[random() % skills.size()], slot = random() % SKILL_BAR_SLOTS;
        Drop(skill, slot);
        uint32_t elites = 0, ofThree = 0;
        for (uint32_t at = 0; at < SKILL_BAR_SLOTS; ++at)
        {
            const SkillId held = CharCliSkillBarGetSlot(OWN, at).skill;
            elites += held != SkillId{} && ConstSkillGet(held).flags & SKILL_ELITE;
            ofThree += held != SkillId{} && ConstSkillGet(held).flags & SKILL_THREE_ON_BAR;
        }
        ASSERT_LE(elites, 1u) << skill;
        ASSERT_LE(ofThree, 3u) << skill;
    }
}

// The server may have put another skill there while this one was dragged.
TEST_F(GmSkBarTest, ASlotIsOnlyEmptiedOfWhatWasTaken)
{
    Load(OWN, {150, 151});
    OpenBar(OWN, GM_SK_BAR_ROW);
    GmDragSkill dragged = {SkillId(150), OWN, 0};
    const FrDrag taken = {{&FR_TYPE<GmDragSkill>, &dragged}, 0, 0, GM_DRAG_TAKEN};
    Load(OWN, {152, 151});
    FrSendMessage(At(0), FrDragEndMsg{taken});
    EXPECT_EQ(Bar(), "152 151 0 0 0 0 0 0");
    Load(OWN, {150, 151});
    FrSendMessage(At(0), FrDragEndMsg{taken});
    EXPECT_EQ(Bar(), "0 151 0 0 0 0 0 0");
}

TEST_F(GmSkBarTest, AClickDoesWhatTheBarIsFor)
{
    Load(OWN, {150});
    Load(HERO, {150});
    static AgentId s_wanted;
    class Hearer : public CtlInstance
    {
    public:
        void Open(const DeckBuilderWanted& in) { s_wanted = in.agent; }
        void Tell(DeckBuilderAsked& in) { in.agent = s_wanted; }
    };
    static constexpr FrRow<Hearer> ROWS[] = {FrHear<DeckBuilderWanted, &Hearer::Open>,
                                             FrHear<DeckBuilderAsked, &Hearer::Tell>};
    static constinit const FrClass HEARER = {.rows = ROWS};
    FrCreate(FR_ROOT, {.id = 77, .proc = &HEARER});
    s_wanted = {};

    constexpr uint32_t SHADE = 0;
    OpenBar(OWN, GM_SK_BAR_ROW | GM_SK_BAR_LINK);
    Click(At(5));
    EXPECT_EQ(s_wanted, OWN);
    GamePost(DeckBuilderShows{OWN});
    EXPECT_TRUE(FrIsValid(FrGetChild(At(1), SHADE)));
    GamePost(DeckBuilderShows{});
    EXPECT_FALSE(FrIsValid(FrGetChild(At(1), SHADE)));

    m_server.Say(In::HeroActivate{.hero = HeroId(1), .agent = HERO});
    m_server.Enter(InstanceKind::FIELD);
    m_server.Say(In::PlayerJoin{.player = PlayerId(1), .agent = OWN, .name = u"Ana"});
    m_server.Say(In::HeroActivate{.hero = HeroId(1), .agent = HERO});
    Load(HERO, {150});
    OpenBar(HERO, GM_SK_BAR_ROW | GM_SK_BAR_USE);
    GameServer::ForgetSent();
    Click(At(1));
    EXPECT_EQ(GameServer::CountSent<Out::HeroUseSkill>(), 0u) << "an empty slot";
    Click(At(0));
    EXPECT_EQ(GameServer::Sent<Out::HeroUseSkill>().skill, SkillId(150));
}

// Whoever carries something in both hands can't strike with the weapon that is put away.
TEST_F(GmSkBarTest, AttacksWaitUntilTheHandsAreFree)
{
    constexpr uint32_t WITH_A_BLADE = 152, IMAGE = 2;
    m_server.Enter(InstanceKind::FIELD);
    Pockets pockets(m_server);
    pockets.Put(pockets.Make({.type = ITEM_TYPE_BLADE}), Pockets::EQUIPMENT, 0);
    const ItemId sack = pockets.Make({.type = ITEM_TYPE_BUNDLE});
    Load(OWN, {WITH_A_BLADE});
    OpenBar(OWN, uint32_t{GM_SK_BAR_ROW} | GM_SK_BAR_USE);
    const auto isReady = [&] { return FrIsVisible(FrGetChild(FrGetChild(At(0u), IMAGE), GM_SK_READY)); };
    EXPECT_TRUE(isReady());
    for (const bool isCarrying : {true, false})
    {
        m_server.Say(In::Bundle{.agent = Pockets::OWNER, .item = isCarrying ? sack : ItemId{}});
        Settle();
        EXPECT_EQ(isReady(), !isCarrying);
    }
}
