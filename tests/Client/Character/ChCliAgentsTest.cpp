#include "Client/Character/ChCliInt.h"
#include "Client/ClientRun.h"
#include "Client/Friend/Friend.h"
#include "Events/CharEvents.h"
#include "Events/PartyEvents.h"
#include "Support/CheckRecorder.h"
#include "Text/TextNames.h"

namespace
{
class ChCliAgents : public ClientRun
{
protected:
    void Join(uint32_t player, uint32_t agent, const char16_t* name)
    {
        Receive(In::PlayerJoin{.player = PlayerId(player),
                               .agent = AgentId(agent),
                               .appearance = 0x00700001,
                               .secondaryProfession = ProfessionId{4},
                               .flags = 1,
                               .name = name});
    }
};

std::vector<PlayerId> Members(PlayerId player)
{
    const PlayerGroup* group = CharCliPlayerGetLinkedGroupList(player);
    return group ? std::vector<PlayerId>(group->members.begin(), group->members.end()) : std::vector<PlayerId>();
}
}

TEST_F(ChCliAgents, DefinitionsAreFoundByTheirIds)
{
    const std::u16string name = Coded(TEXT_CANCEL);
    Receive(In::NpcDefine{.definition = 5,
                          .modelFile = FileId(7),
                          .skinFile = FileId(8),
                          .flags = 9,
                          .profession = ProfessionId{3},
                          .level = 20,
                          .name = name.c_str()});
    Join(2, 50, u"Ana");

    const CharDefinition* npc = CharCliDefinitionFind(DefinitionId(0x20000005));
    ASSERT_TRUE(npc);
    EXPECT_EQ(npc->modelFile, FileId(7));
    EXPECT_EQ(npc->skinFile, FileId(8));
    EXPECT_EQ(npc->level, 20u);
    const CharDefinition* player = CharCliDefinitionFind(DefinitionId(0x30000002));
    ASSERT_TRUE(player);
    EXPECT_EQ(player->profession, ProfessionId{7}) << "from the appearance";
    EXPECT_EQ(player->secondaryProfession, ProfessionId{4});
    EXPECT_EQ(player->flags, 9u) << "players can be chosen when they are dead";

    for (const uint32_t id : {0x10000005u, 0x40000002u, 0x20000006u, 0x30000003u, 0x2FFFFFFFu})
        EXPECT_EQ(CharCliDefinitionFind(DefinitionId(id)), nullptr);
}

TEST_F(ChCliAgents, WhoIsMostInvolvedIsRankedOnceAFrame)
{
    constexpr TimeMs INTERVAL = 5000;
    const auto step = [&](TimeMs milliseconds)
    {
        m_serverClock.Advance(m_serverClock.Now() + milliseconds);
        return Events<ObserverRanked>().size();
    };
    Receive(In::MarkerSet{.marker = 3, .place = PathPos{10, 10}});
    for (int i = 0; i < 9; ++i)
        Receive(In::ObserverFollowMarker{.marker = 3});
    EXPECT_EQ(step(0), 1u);
    TimeAdvance(50);
    EXPECT_EQ(step(50), 1u) << "of what it was told since";
    for (const TimeMs milliseconds : {INTERVAL, 720 * INTERVAL})
    {
        TimeAdvance(50);
        EXPECT_EQ(step(milliseconds), 1u) << "in a step of " << milliseconds;
    }
}

TEST_F(ChCliAgents, WhoLeavesKeepsTheNames)
{
    Enter(0);
    Join(1, 50, u"Ana");
    EXPECT_EQ(CharCliPlayerGetAgent(), AgentId(50));
    EXPECT_EQ(std::u16string(CharCliPlayerGetPlainName(PlayerId(1))), u"Ana");
    EXPECT_EQ(std::u16string(CharCliPlayerGetName(PlayerId(1))),
              std::u16string(CodedText{TEXT_CHAT_TEXT, Lit1(u"Ana")}));

    Receive(In::AgentColor{.agent = AgentId(50), .color = 0x64000000});
    Receive(In::HenchmanAdd{.agent = AgentId(50)});
    Receive(In::HenchmanAdd{.agent = AgentId(50)});
    Receive(In::Morale{.agent = AgentId(50), .value = 90});
    EXPECT_EQ(Events(), "AgentProfessions HenchmanListed MoraleChanged");
    Receive(In::PlayerLeave{.player = PlayerId(1)});
    EXPECT_EQ(Events(), "HenchmanUnlisted");
    EXPECT_EQ(CharCliPlayerGetAgent(), AgentId{});
    EXPECT_EQ(CharCliPlayerGetRecord(PlayerId(1)).profession, ProfessionId{});
    EXPECT_EQ(std::u16string(CharCliPlayerGetPlainName(PlayerId(1))), u"Ana");
    EXPECT_EQ(s_client->agents.Find(AgentId(50))->color, 0u);
    EXPECT_EQ(CharCliAgentGetMorale(AgentId(50)), 90u) << "it outlives its agent";
}

TEST_F(ChCliAgents, WhoWasMetIsListedWithoutWhatStandsInBrackets)
{
    Join(1, 50, u"Ana [RND]");
    FriendListAddPlayer(PlayerId(1), FriendKind::MET);
    EXPECT_TRUE(FriendListFind(u"Ana"));
    FriendListReset();
}

TEST_F(ChCliAgents, PlayersAreInTheGroupOfWhomTheyAreLinkedTo)
{
    for (const uint32_t player : {1u, 2u, 3u})
        Join(player, player + 50, u"Ana");
    EXPECT_EQ(Events(), "AgentProfessions AgentProfessions AgentProfessions");
    const auto link = [&](uint32_t player, uint32_t to)
    { Receive(In::PlayerLink{.player = PlayerId(player), .linkedPlayer = PlayerId(to)}); };
    link(2, 1);
    link(3, 1);
    link(3, 1);
    EXPECT_EQ(Events(), "PlayerGroupChanged PlayerGroupChanged") << "nothing for a link that was there";
    EXPECT_EQ(Members(PlayerId(3)), (std::vector{PlayerId(2), PlayerId(3)}));

    Receive(In::PlayerGroupValue{.player = PlayerId(1), .value = 2});
    EXPECT_EQ(Events(), "PlayerGroupChanged PlayerGroupChanged") << "one for each member";
    EXPECT_EQ(CharCliPlayerGetLinkedGroupList(PlayerId(2))->value, 2u);

    link(2, 0);
    EXPECT_EQ(CharCliPlayerGetLinkedGroupList(PlayerId(2)), nullptr);
    Receive(In::PlayerLeave{.player = PlayerId(3)});
    EXPECT_TRUE(s_client->players.Find(PlayerId(1))->group.members.IsEmpty());
    Events();
    link(1, 9);
    EXPECT_EQ(Events(), "") << "nobody knows player 9";

    // The group goes with whom it belongs to.
    link(2, 1);
    Events();
    Receive(In::PlayerLeave{.player = PlayerId(1)});
    EXPECT_EQ(CharCliPlayerGetLinkedGroupList(PlayerId(2)), nullptr);
    EXPECT_EQ(Events(), "PlayerGroupChanged");
}

TEST_F(ChCliAgents, MinionsTellTheirNames)
{
    const AgentId agent{70};
    const std::u16string first = Coded(TEXT_CANCEL), second = Coded(TEXT_UNNAMED);
    Receive(In::AgentName{.agent = agent, .name = first.c_str()});
    Receive(In::MinionAdd{.agent = agent, .partyKey = 3, .definition = 0x20000005});
    Receive(In::MinionAdd{.agent = agent, .partyKey = 4, .definition = 0x20000006});
    EXPECT_EQ(Events(), "");
    EXPECT_TRUE(CharCliMinionFind(agent));
    EXPECT_EQ(s_client->agents.Find(agent)->minionPartyKey, 3u) << "the first owner stays";

    Receive(In::AgentName{.agent = agent, .name = first.c_str()});
    EXPECT_EQ(Events(), "");
    Receive(In::AgentName{.agent = agent, .name = second.c_str()});
    EXPECT_EQ(Events(), "AgentNameChanged");
    EXPECT_EQ(std::u16string(CharCliAgentGetName(agent)), second);

    // What can't be decoded is no name.
    Receive(In::AgentName{.agent = agent, .name = u"Ana"});
    EXPECT_TRUE(s_client->agents.Find(agent)->name.empty());

    Receive(In::AgentGone{.agent = agent});
    EXPECT_FALSE(CharCliMinionFind(agent));
}

TEST_F(ChCliAgents, TheOwnCharacterMayHaveAnotherName)
{
    Enter(0);
    Join(1, 50, u"Ana");
    const std::u16string name = Coded(TEXT_CANCEL);
    Receive(In::OwnName{.name = name.c_str()});
    EXPECT_EQ(std::u16string(CharCliAgentGetName(AgentId(50))), name);
    EXPECT_EQ(std::u16string(CharCliPlayerGetName(PlayerId(1))), name);
    EXPECT_EQ(std::u16string(CharCliAgentGetName(AgentId(51))), Coded(TEXT_UNNAMED));
}

// A place may be open for days, and who comes later is another agent.
TEST_F(ChCliAgents, TheTenThousandthHasSkillsProfessionsAndAPetToo)
{
    constexpr AgentId OWN{50}, HERO{60};
    Enter(0);
    Join(1, IdNumber(OWN), u"Ana");
    Receive(In::HeroDataAdd{.data = {.hero = HeroId{3}}});
    Receive(In::HeroActivate{.hero = HeroId{3}, .agent = HERO});
    for (uint32_t i = IdNumber(OWN); i <= 10000; ++i)
    {
        const AgentId agent{i};
        Receive(In::ProfessionSet{.agent = agent, .primary = ProfessionId{2}});
        Receive(In::AttributePoints{.agent = agent, .totalPoints = 9});
        Receive(In::SkillBarLoad{.agent = agent, .isNew = 1});
        Receive(In::PetAdd{.pet = agent, .owner = OWN});
    }
    for (const AgentId agent : {OWN, HERO, AgentId{10000}})
    {
        EXPECT_EQ(CharCliAgentGetPrimary(agent), ProfessionId{2}) << IdNumber(agent);
        EXPECT_TRUE(s_client->attributes.Has(agent)) << IdNumber(agent);
        EXPECT_TRUE(s_client->skills.bars.Has(agent)) << IdNumber(agent);
        EXPECT_TRUE(CharCliPetFind(agent)) << IdNumber(agent);
    }
}

TEST_F(ChCliAgents, PairsKeepTheLatestValue)
{
    for (const uint32_t value : {1u, 2u})
        Receive(In::AgentPair{.agent = AgentId(5), .value = value});
    EXPECT_EQ(s_client->pairs.Count(), 2u);
    Receive(In::AgentDataRemove{.agent = AgentId(5)});
    EXPECT_EQ(CharCliAgentGetPairValue(AgentId(5)), 2u) << "one pair goes";
    Receive(In::AgentDataRemove{.agent = AgentId(5)});
    EXPECT_EQ(CharCliAgentGetPairValue(AgentId(5)), 0u);
}

TEST_F(ChCliAgents, TitlesAreNamedByTheirTiers)
{
    const std::u16string label = Coded(TEXT_CANCEL), tip = Coded(TEXT_UNNAMED);
    Receive(In::Title{.title = TitleId{3}, .points = 40, .tier = 2, .label = label.c_str(), .tip = tip.c_str()});
    Receive(In::Title{.title = TitleId{4}, .points = 50, .label = label.c_str()});
    Receive(In::TitlePoints{.title = TitleId{3}, .points = 41});
    Receive(In::TitlePoints{.title = TitleId{4}, .points = 51});
    Receive(In::TitlePoints{.title = TitleId{9}, .points = 51});
    EXPECT_EQ(Events(), "TitleChanged TitleChanged TitleChanged") << "one without a tip keeps its points";
    EXPECT_EQ(CharCliTitleGetPoints(TitleId{3}), 41u);
    EXPECT_EQ(CharCliTitleGetPoints(TitleId{4}), 50u);
    ASSERT_EQ(CharCliTitleEnum().size(), 2u);
    EXPECT_EQ(CharCliTitleEnum()[1]->title, TitleId{4});

    Receive(In::TitleTier{.tier = 2, .a = 1, .b = 125, .name = label.c_str()});
    EXPECT_EQ(std::u16string(CharCliTitleFormatRank(1, 125)),
              std::u16string(CodedText{TEXT_DECIMAL, Num1(12), Num2(5)}));
    EXPECT_EQ(std::u16string(CharCliTitleTierGetName(2, 0, false)), label);
    const CodedText rank = CharCliTitleFormatRank(1, 125);
    EXPECT_EQ(std::u16string(CharCliTitleTierGetName(2, 0, true)),
              std::u16string(
                  TextConcat(TEXT_MALE_SUBJECT, {TEXT_TITLE_WITH_RANK, Str1(CodedText(label.c_str())), Str2(rank)})));
}

TEST_F(ChCliAgents, AResetForgetsEverything)
{
    Enter(0);
    Join(1, 50, u"Ana");
    Receive(In::OwnTag{.tag = 5});
    Receive(In::HenchmanAdd{.agent = AgentId(50)});
    CharCliContextReset();
    EXPECT_EQ(CharCliPlayerGetPlainName(PlayerId(1)), nullptr);
    EXPECT_EQ(s_client->ownTag, 0u);
    EXPECT_TRUE(CharCliHenchmanEnum().empty());
    Join(1, 50, u"Bo");
    EXPECT_EQ(std::u16string(CharCliPlayerGetPlainName(PlayerId(1))), u"Bo");
}

// Ids are numbers of 32 bits: a server can't fill the memory with one message.
TEST_F(ChCliAgents, IdsBeyondTheTablesAreRefused)
{
    const uint32_t far = 0xFFFFFFFF;
    Receive(In::NpcDefine{.definition = far});
    Receive(In::NpcComposites{.definition = 65536, .composites = {8, {}}});
    Receive(In::PlayerDefine{.player = PlayerId(far)});
    Receive(In::PlayerLeave{.player = PlayerId(far)});
    Receive(In::AgentColor{.agent = AgentId(far)});
    Receive(In::HenchmanAdd{.agent = AgentId(far)});
    Receive(In::MinionAdd{.agent = AgentId(far), .definition = 0x20000001});
    Receive(In::Title{.title = TitleId{256}});
    Receive(In::TitleTier{.tier = far});
    EXPECT_EQ(Events(), "");
    EXPECT_EQ(s_client->definitions.Count() + s_client->players.Count() + s_client->agents.Count() +
                  s_client->titles.Count() + s_client->titleTiers.Count(),
              0u);
}

// Records move to let another one in, so a server that names all agents would hold up the client.
TEST_F(ChCliAgents, OnlySoManyHaveRecords)
{
    constexpr uint32_t MANY = 10000, MOST = 5000;
    constexpr HeroId HERO{3};
    Receive(In::HeroDataAdd{.data = {.hero = HERO}});
    for (uint32_t i = 1; i <= MANY; ++i)
    {
        const AgentId agent{i};
        Receive(In::HeroActivate{.hero = HERO, .agent = agent});
        Receive(In::PetAdd{.pet = agent});
        Receive(In::HenchmanAdd{.agent = agent});
        Receive(In::ProfessionSet{.agent = agent});
        Receive(In::AttributePoints{.agent = agent});
        Receive(In::SkillBarLoad{.agent = agent, .isNew = 1});
        Receive(In::BuffSourceAdd{.target = agent, .source = agent, .skill = SkillId{1}, .buff = BuffId{1}});
        Receive(In::BuffTargetAdd{.target = agent, .source = agent, .skill = SkillId{1}, .buff = BuffId{1}});
    }
    for (const size_t count : {s_client->heroes.active.Count(), s_client->pets.Count(), s_client->henchmen.Count(),
                               s_client->professions.Count(), s_client->attributes.Count(),
                               s_client->skills.bars.Count(), s_client->buffs.Count()})
        EXPECT_TRUE(count > 0 && count < MOST) << count;
}

// Windows go on showing their professions and skills. All others make room for those who come later.
TEST_F(ChCliAgents, WhoeverIsListedKeepsRecordsOutOfSight)
{
    constexpr AgentId PLAYER{50}, HENCHMAN{51}, MINION{52}, STRANGER{53};
    constexpr AgentId ALL[] = {PLAYER, HENCHMAN, MINION, STRANGER};
    for (const uint32_t player : {2, 1})
        Join(player, IdNumber(PLAYER), u"Ana");
    Receive(In::PlayerDefine{.player = PlayerId{2}, .name = u"Odo"});     // who had that id before
    Receive(In::HenchmanAdd{.agent = HENCHMAN});
    Receive(In::MinionAdd{.agent = MINION, .definition = 0x20000001});
    for (const AgentId agent : ALL)
        Receive(In::ProfessionSet{.agent = agent});
    uint32_t last = 100;
    const auto kept = [&]
    {
        for (size_t i = 0; i <= RECORDS_MOST; ++i)
            Receive(In::ProfessionSet{.agent = AgentId{++last}});
        EXPECT_TRUE(s_client->professions.Has(AgentId{last}));
        std::vector<AgentId> found;
        std::ranges::copy_if(ALL, std::back_inserter(found),
                             [](AgentId agent) { return s_client->professions.Has(agent); });
        return found;
    };
    EXPECT_EQ(kept(), (std::vector{PLAYER, HENCHMAN, MINION}));
    Receive(In::PlayerLeave{.player = PlayerId{1}});
    EXPECT_EQ(kept(), (std::vector{HENCHMAN, MINION}));
}

// A server could hold up the client otherwise, as all of them hear what it tells.
TEST_F(ChCliAgents, OnlySoManyBelongToAGroup)
{
    constexpr uint32_t MANY = 1000;
    Join(1, 50, u"Ana");
    for (uint32_t player = 2; player <= MANY; ++player)
        Receive(In::PlayerLink{.player = PlayerId{player}, .linkedPlayer = PlayerId{1}});
    const size_t members = s_client->players.Find(PlayerId{1})->group.members.Count();
    EXPECT_TRUE(members > 0 && members < MANY / 2) << members;
}
TEST_F(ChCliAgents, OnlySoManyPartiesKnowAMinion)
{
    constexpr uint32_t KEY = 3, MANY = 1000;
    Enter(static_cast<uint32_t>(InstanceKind::FIELD));
    for (uint32_t party = 1; party <= MANY; ++party)
        Receive(In::MatchPartyAdd{.party = PartyId{party}, .partyKey = KEY});
    Receive(In::MinionAdd{.agent = AgentId{70}, .partyKey = KEY, .definition = 0x20000005});
    const size_t parties = Events<PartyMinionAdded>().size();
    EXPECT_TRUE(parties > 0 && parties < MANY / 2) << parties;
}

TEST(ChCliRelation, FollowsTagsAndFlags)
{
    constexpr uint32_t OWN = 7;
    const struct
    {
        uint32_t tag;
        bool isPlayer;
        uint32_t flags;
        Allegiance expected;
    } cases[] = {
        {0x616E696D, false, 0x10, Allegiance::ANIMAL},     // "anim"
        {0x6E6F6E63, false, 0, Allegiance::NPC},           // "nonc"
        {0x6E6F6E6E, false, 0, Allegiance::NPC},           // "nonn"
        {8, true, 0, Allegiance::ENEMY},
        {OWN, true, 0x300, Allegiance::FRIEND},
        {OWN, false, 0x310, Allegiance::FRIEND},
        {OWN, false, 0x300, Allegiance::NPC},
        {OWN, false, 0x100, Allegiance::ALLY_5},
        {OWN, false, 0, Allegiance::ALLY},
    };
    for (const auto& c : cases)
        EXPECT_EQ(CharRelationOf(OWN, c.tag, c.isPlayer, c.flags), c.expected) << c.tag << ' ' << c.flags;
}

TEST(ChCliSkillTarget, IsWhomTheSkillIsFor)
{
    const CharSkillTarget own{.isOwn = true, .isPlayer = true, .isInParty = true},
        friendly{.isPlayer = true, .isInParty = true}, npc{.relation = Allegiance::NPC, .definitionFlags = 0x4200},
        pet{.isOwnPet = true, .relation = Allegiance::ALLY}, enemy{.relation = Allegiance::ENEMY};
    const auto dead = [](CharSkillTarget target, uint32_t flags = 0)
    {
        target.stateFlags = CHAR_DEAD | flags;
        target.definitionFlags |= CHAR_SELECTABLE_DEAD;
        return target;
    };
    const CharSkillTarget targets[] = {own,       friendly,       npc,         pet,           enemy,
                                       dead(own), dead(friendly), dead(enemy), dead(enemy, 4)};

    // Which of them each kind takes, the first in the lowest bit.
    const std::pair<uint32_t, uint32_t> cases[] = {{0, 0x001},  {1, 0x01F},  {2, 0x01E},  {3, 0x00F},  {4, 0x00E},
                                                   {5, 0x010},  {6, 0x040},  {7, 0x008},  {8, 0},      {9, 0x004},
                                                   {10, 0},     {11, 0x0E0}, {12, 0x003}, {13, 0x002}, {14, 0},
                                                   {15, 0x040}, {16, 0x010}, {18, 0x004}, {19, 0x004}};
    for (const auto& [kind, expected] : cases)
        for (size_t i = 0; i < std::size(targets); ++i)
            EXPECT_EQ(CharIsSkillTarget(kind, targets[i]), (expected >> i & 1) != 0)
                << "kind " << kind << ", target " << i;

    CheckRecorder checks;
    EXPECT_FALSE(CharIsSkillTarget(17, own));
    EXPECT_EQ(checks.Take(), 1u);
}
