// Agents and what happens to them, heroes, pets and equipment, as a server tells it.
#include "AgentView/AvCharQueue.h"
#include "Client/Character/ChCliInt.h"
#include "Client/Item/ItemRun.h"
#include "Engine/Agent/agint.h"
#include "Events/AgentEvents.h"
#include "Support/Allocations.h"

namespace
{
constexpr AgentId AGENT{5}, SOURCE{6};
constexpr uint32_t BUNDLE = 6;

class ChCliEvent : public ItemRun
{
protected:
    ChCliEvent()
    {
        AgSetMapBounds({0, 0, 20000, 20000});
        Receive(In::AgentSpawn{.agent = AGENT,
                               .spawnValue = IdNumber(CharCliNpcDefinition(3)),
                               .type = 1,
                               .place = PathPos{100, 100},
                               .facing = {1, 0},
                               .speedFactor = 1});
        Events();
    }
    ~ChCliEvent() override { AgRemoveAllAgents(true); }

    using enum AgentEventKind;

    void Event(AgentEventKind kind, uint32_t value)
    {
        Receive(In::AgentEvent{.eventKind = kind, .agent = AGENT, .value = value});
    }
    void Value(AgentEventKind kind, float value)
    {
        Receive(In::AgentValueWithTarget{.eventKind = kind, .agent = AGENT, .target = SOURCE, .value = value});
    }
    void Wear(uint32_t slot, ItemId item) { Receive(In::EquipmentSet{.agent = AGENT, .slot = slot, .item = item}); }
};
}

TEST_F(ChCliEvent, HealthAndLevelAreKeptAndShown)
{
    Event(LEVEL, 12);
    Event(MOST_HEALTH, 200);
    Value(HEALTH_FRACTION, 0.5f);
    EXPECT_EQ(AvCharGetLevel(AGENT), 12u);
    EXPECT_EQ(CharCliCharacterGetLevel(AGENT), 12u);
    EXPECT_EQ(AvCharGetHealth(AGENT).maximum, 200u);
    EXPECT_FLOAT_EQ(AvCharGetHealth(AGENT).fraction, 0.5f);
    EXPECT_EQ(CharPoolPeek(s_client->agents.Find(AGENT)->vitals.health, AgGetServerTime()), 100);

    Receive(In::AgentStateFlags{.agent = AGENT, .flags = CHAR_DEAD});
    EXPECT_TRUE(CharAgentFind(AGENT)->stateFlags & CHAR_DEAD);
    EXPECT_TRUE(AvCharGetFlags(AGENT) & CHAR_DEAD);

    // While nobody is to see it, it counts all the same.
    Events();
    Receive(In::ControlFlags{.flags = CHAR_CONTROL_NO_VIEW});
    Event(SKILL_USED, 7);
    Event(MOST_HEALTH, 300);
    EXPECT_EQ(Events(), "");
    EXPECT_EQ(AvCharGetHealth(AGENT).maximum, 200u);
    EXPECT_EQ(s_client->agents.Find(AGENT)->vitals.health.maximum, 300);
}

TEST_F(ChCliEvent, BundlesAreTakenAndDropped)
{
    const ItemId sword{11}, jar{12}, box{13};
    Create(sword, SWORD);
    Create(jar, BUNDLE);
    Create(box, BUNDLE);
    Events();
    const struct
    {
        ItemId item;
        const char* events;
        ItemId bundle;
    } steps[] = {{sword, "", {}}, {jar, "BundleTaken", jar},    {box, "BundleTaken", box},
                 {box, "", box},  {sword, "BundleDropped", {}}, {{}, "", {}}};
    for (const auto& step : steps)
    {
        Wear(0, step.item);
        EXPECT_EQ(Events(), step.events) << IdNumber(step.item);
        EXPECT_EQ(CharCliAgentGetBundle(AGENT), step.bundle);
    }

    Wear(9, sword);
    Receive(In::EquipmentSetAll{.agent = SOURCE});
    Receive(In::EquipmentSetAll{.agent = AGENT, .items = {sword, {}, {}, jar}});
    EXPECT_EQ(CharCliCharacterGetEquipment(AGENT, 0), sword);
    EXPECT_EQ(CharCliCharacterGetEquipment(AGENT, 5), jar);
}

TEST_F(ChCliEvent, SomebodyLooksLikeAnotherForAWhile)
{
    for (const uint32_t index : {3u, 4u})
        Receive(In::NpcDefine{.definition = index, .modelFile = FileId{100 + index}});
    Receive(In::AgentTransform{.agent = AGENT, .definition = 4});
    EXPECT_EQ(CharCliAgentGetDefinition(AGENT)->modelFile, FileId{104});
    EXPECT_EQ(CharCliAgentGetBaseDefinition(AGENT)->modelFile, FileId{103});
    Receive(In::AgentTransform{.agent = AGENT});
    EXPECT_EQ(CharCliAgentGetDefinition(AGENT)->modelFile, FileId{103});
}

// Points and adrenaline are shown when the blow that brought them has landed. A reset may come first.
TEST_F(ChCliEvent, WhatABlowBringsWaitsForItButNotForAReset)
{
    SkillId charged{1};
    while (!ConstSkillGet(charged).charge)
        charged = SkillId{IdNumber(charged) + 1};
    Receive(In::SkillBarLoad{.agent = AGENT, .skills = {1, {charged}}, .isNew = 1});
    AvCharQueueStart();
    AvCharAwaitGlobal(7);     // the blow
    Events();
    for (int i = 0; i < 3; ++i)
        Receive(In::AdrenalineGain{.agent = AGENT, .amount = 5});
    EXPECT_EQ(Events(), "AdrenalineGained AdrenalineGained AdrenalineGained");
    AvCharReleaseGlobalAction(7);
    AvCharQueueUpdate();
    EXPECT_EQ(Events(), "AdrenalineChanged") << "all of it is shown, and once";

    AvCharAwaitGlobal(7);
    Receive(In::AdrenalineGain{.agent = AGENT, .amount = 5});
    Receive(In::PointCounterAdd{.counter = 1, .amount = 5});
    EXPECT_EQ(Events(), "AdrenalineGained");
    CharCliContextReset();
    AvCharQueueShutdown();
    EXPECT_EQ(Events(), "");

    Receive(In::PointCounterAdd{.counter = 1, .amount = 5});
    EXPECT_EQ(Events(), "PointCounterChanged") << "nothing is taken for what still waits";
}

#ifdef __SANITIZE_ADDRESS__
TEST_F(ChCliEvent, AFightTakesNoMemory)
{
    GameSetPostProc([](const FrType&, void*) {});
    EXPECT_EQ(CountSteadyAllocations(
                  [&]
                  {
                      Event(SKILL_USED, 7);
                      Event(STRIKES, 0);
                      Value(WOUND, -0.01f);
                      Value(HEAL, 0.01f);
                      Receive(In::AgentStateFlags{.agent = AGENT, .flags = CHAR_DEAD});
                      Receive(In::AgentStateFlags{.agent = AGENT});
                  }),
              0u);
}
#endif

// --- Heroes and pets ---

TEST_F(ChCliEvent, HeroesComeAndGo)
{
    constexpr HeroId HERO{7};
    Receive(In::HeroActivate{.hero = HERO, .agent = AGENT});
    EXPECT_EQ(Events(), "") << "the player hasn't got it";
    Receive(In::HeroDataAdd{.data = {.hero = HERO, .level = 3}});
    Receive(In::HeroDataAdd{.data = {.hero = HERO, .level = 4}});
    Receive(In::HeroDataAdd{.data = {.hero = HeroId{200}}});
    EXPECT_EQ(Events(), "HeroAdded");

    Receive(In::HeroActivate{.hero = HERO, .agent = AGENT, .inventory = 9, .mode = 1});
    Receive(In::HeroActivate{.hero = HERO, .agent = AGENT});
    Receive(In::CommanderMode{.agent = AGENT, .mode = 2});
    Receive(In::CommanderTarget{.agent = AGENT, .target = SOURCE});
    Event(NEW_LEVEL, 15);
    EXPECT_EQ(Events(), "HeroActivated HeroModeChanged HeroTargetChanged AgentLevelChanged");
    const HeroActive* active = CharCliHeroFindByAgent(AGENT);
    ASSERT_TRUE(active);
    EXPECT_EQ(active->mode, 2u);
    EXPECT_EQ(active->flag.x, INFINITY) << "there is none";
    Receive(In::HeroFlag{.agent = AGENT, .place = PathPos{3, 4}});
    EXPECT_EQ(active->flag.y, 4);
    EXPECT_EQ(CharCliHeroFind(HERO)->agent, AGENT);
    EXPECT_EQ(CharCliHeroFind(HERO)->level, 15u);

    Receive(In::HeroDisable{.hero = HERO});
    EXPECT_TRUE(CharCliHeroIsDisabled(HERO));
    Events();
    Receive(In::AgentDataRemove{.agent = AGENT});
    Receive(In::HeroDeactivate{.agent = AGENT});
    EXPECT_EQ(Events(), "HeroDeactivated");
    EXPECT_EQ(CharCliHeroFind(HERO)->agent, AgentId{});

    // On another map it may be there again before the former agent is gone.
    Receive(In::HeroActivate{.hero = HERO, .agent = AGENT});
    Receive(In::HeroActivate{.hero = HERO, .agent = SOURCE});
    Receive(In::HeroDeactivate{.agent = AGENT});
    EXPECT_EQ(CharCliHeroFind(HERO)->agent, SOURCE);
    EXPECT_EQ(CharCliHeroPoolCount(), 1u);
}

TEST_F(ChCliEvent, MercenariesWearWhatThePlayerDoes)
{
    constexpr HeroId HERO{30};
    constexpr PlayerId PLAYER{2};
    Enter(0, PLAYER);
    Receive(In::PlayerJoin{.player = PLAYER, .agent = AGENT, .appearance = 0x1234, .name = u"Ana"});
    Receive(In::HeroDataAdd{.data = {.hero = HERO}});
    Create(ItemId{11});
    Place(ItemId{11}, EQUIPMENT, 3);
    Receive(In::PointCounterAdd{.counter = COUNTER_LEVEL, .amount = 7});
    CharCliMercenarySet(HERO, 2);
    const HeroData& hero = *CharCliHeroFind(HERO);
    EXPECT_EQ(hero.appearance, 0x1234u);
    EXPECT_EQ(hero.name, u"Ana");
    EXPECT_EQ(hero.level, 7u);
    EXPECT_EQ(hero.components, (std::array<uint32_t, 5>{0, 430000}));
    Sent<Out::HeroKick>();
    EXPECT_EQ(Sent<Out::MercenarySet>().voicePlusOne, 3u);

    CharCliMercenaryClear(HERO);
    EXPECT_EQ(hero.components[1], 0u);
    EXPECT_TRUE(hero.name.empty());
    EXPECT_TRUE(CharCliHeroIsDisabled(HERO));
    Sent<Out::HeroKick>();
    EXPECT_EQ(Sent<Out::MercenarySet>().voicePlusOne, 0u);
}

TEST_F(ChCliEvent, PetsFollowOrdersAndGoWithTheirAgent)
{
    In::PetAdd add{.pet = AGENT, .owner = SOURCE, .mode = 1};
    add.name = Coded(TEXT_GUILD).c_str();
    Receive(add);
    Receive(add);
    Receive(In::CommanderMode{.agent = AGENT, .mode = 2});
    Receive(In::CommanderMode{.agent = AGENT, .mode = 3});
    Receive(In::PetRename{.pet = AGENT});
    EXPECT_EQ(CharCliPetFind(AGENT)->mode, 2u);
    EXPECT_TRUE(CharCliPetFind(AGENT)->name.empty());
    Receive(In::AgentDataRemove{.agent = AGENT});
    Receive(In::AgentDataRemove{.agent = AGENT});
    Receive(In::PetRemove{.pet = AGENT});
    EXPECT_EQ(Events(), "PetAdded PetModeChanged PetRenamed PetRemoved");
    EXPECT_TRUE(CharCliPetEnum().empty());
}
