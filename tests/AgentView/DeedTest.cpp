#include "AgentView/AvGhost.h"
#include "AgentView/AvProj.h"
#include "AgentView/AvRun.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTrans.h"
#include "Text/Const/ConstSkill.h"
#include "Text/TextNames.h"

#include <cmath>

namespace
{
constexpr SkillId SKILL{1};

class DeedTest : public AvRun
{
protected:
    DeedTest()
    {
        g_avServices.getDefinition = [](DefinitionId) -> const CharDefinition*
        {
            static constexpr CharDefinition PERSON{
                .flags = CHAR_SELECTABLE_DEAD, .profession = ProfessionId{1}, .level = 3};
            return &PERSON;
        };
        g_avServices.getAllegiance = [](AgentId agent)
        { return agent == AGENT ? Allegiance::FRIEND : Allegiance::ENEMY; };
        g_avServices.isInTown = [] { return false; };
        const Rect map = MapGetRect();
        m_middle = {(map.x0 + map.x1) / 2, (map.y0 + map.y1) / 2};
        AddChar(AGENT, {0, 0});
        AddChar(OTHER, {60, 0});
        Play(0.1f);
        Posted();
    }

    void AddChar(AgentId agent, const Vec2& place)
    {
        Receive(Standing(agent, At(place)));
        AvCharCreate(agent, DefinitionId{1});
    }
    PathPos At(const Vec2& place) const { return {m_middle.x + place.x, m_middle.y + place.y}; }

    static CharView& View(AgentId agent) { return *AvManagerFindCharView(agent); }
    static float Health(AgentId agent) { return AvCharGetHealth(agent).fraction; }

private:
    Vec2 m_middle;
};
}

TEST_F(DeedTest, AWoundShowsWithTheBlow)
{
    AvCharSetMeterMax(OTHER, METER_HEALTH, 100);
    AvCharSetAttackTiming(AGENT, 1, 1);
    AvCharMeleeAttack(AGENT, OTHER, false);
    Play(0.3f);
    AvCharBlowLands(AGENT);
    AvCharHealthChange(OTHER, AGENT, -0.25f, 0, 0);
    Play(0.1f);
    EXPECT_EQ(Health(OTHER), 1);
    EXPECT_FLOAT_EQ(AvCharGetRecord(OTHER).meters[METER_HEALTH].adjusted, 0.75f);
    Play(0.15f);
    EXPECT_FLOAT_EQ(Health(OTHER), 0.75f);
    EXPECT_TRUE(View(OTHER).isInCombat);
    Play(4.5f);
    EXPECT_FALSE(View(OTHER).isInCombat);
}

TEST_F(DeedTest, ArrowsLeaveStreaks)
{
    // Items are as large as their types here.
    g_avServices.getItem = [](ItemId item)
    { return std::optional(AvItem{.type = static_cast<uint8_t>(IdNumber(item))}); };
    constexpr uint32_t SWORD = 27, BOW = 5;
    for (const auto& [weapon, streak] : {std::pair(SWORD, 0), std::pair(BOW, 2)})
    {
        View(AGENT).SetWeapons(ItemId{weapon}, {});
        AvCharMeleeAttack(AGENT, OTHER, false);
        Play(0.1f);
        EXPECT_EQ(View(AGENT).actionFlags, streak) << weapon;
    }
}

// A model that comes in another frame of a playback than it did moves all that waits for its blows.
TEST_F(DeedTest, RecordingsDoNotCountWhatWaitsForModels)
{
    static std::string s_counted;
    static int s_shown;
    s_counted.clear();
    s_shown = 0;
    GameSetPostProc([](const FrType& type, void*)
                    { GameIsShowing() ? void(++s_shown) : void(s_counted += std::string(type.name) + " "); });
    AvCharSetMeterMax(OTHER, METER_HEALTH, 100);
    AvCharActivateSkill(AGENT, OTHER, SKILL);
    AvCharSkillBlowLands(AGENT);
    AvCharHealthChange(OTHER, AGENT, -1, 0, 0);
    AvCharSetStateFlags(OTHER, CHAR_DEAD);
    Play(3);
    EXPECT_EQ(s_counted, "");
    EXPECT_GE(s_shown, 3);
}

TEST_F(DeedTest, SkillsAreTold)
{
    const struct
    {
        const char* what;
        void (*tell)();
        const char* posted;
    } cases[] = {
        {"cast", [] { AvCharActivateSkill(AGENT, OTHER, SKILL); }, "SkillStarted "},
        {"done", [] { AvCharSkillBlowLands(AGENT); }, "SkillFinished "},
        {"struck", [] { AvCharAttackSkill(AGENT, OTHER, SKILL); }, "SkillStarted "},
        {"hit", [] { AvCharSkillLands(AGENT); }, "SkillFinished "},
        {"ended", [] { AvCharCastEnd(AGENT); }, "SkillStopped "},
        {"cancelled", [] { AvCharCastCancel(AGENT); }, "SkillStopped "},
        {"unknown", [] { AvCharActivateSkill(AGENT, OTHER, SkillId{SKILL_COUNT}); }, ""},
        {"shaken", [] { AvCharSignal(OTHER); }, "ShakeFrom "},
        {"marked", [] { AvCharSetMark(OTHER, 4); }, "AgentMarked "},
        {"a level", [] { AvCharSetLevel(OTHER, 9); }, "AgentLevelChanged "},
    };
    for (const auto& c : cases)
    {
        c.tell();
        Play(3);
        EXPECT_EQ(Posted(), c.posted) << c.what;
    }
}

// Whoever wants to break off a spell has little time.
TEST_F(DeedTest, WhatIsToldIsSeenInTheSameFrame)
{
    AvCharActivateSkill(AGENT, OTHER, SKILL);
    AvBeginDeeds();
    EXPECT_EQ(Posted(), "SkillStarted ");
}

// Whatever servers send, in an order that makes little sense.
TEST_F(DeedTest, EveryDeedEnds)
{
    const PathPos place = At({300, 0});
    View(AGENT).isOwn = true;     // what it loses is shown
    AvSetCamera(View(AGENT).position - Vec3{0, 300, 100}, View(AGENT).position);
    for (uint32_t value : {0u, 1u, 12u, 50000u})
        for (const AgentId agent : {AGENT, OTHER, AgentId{3000}})
        {
            const SkillId skill{value};
            const auto seconds = static_cast<float>(value % 7) / 4;
            AvCharBlowLands(agent);
            AvCharBlowIsFelt(agent);
            AvCharSkillBlowLands(agent);
            AvCharSkillBlowIsFelt(agent);
            AvCharSkillLands(agent);
            AvCharStopAction(agent);
            AvCharMarkSecondWeapon(agent);
            AvCharMeleeAttack(agent, OTHER, value & 1);
            AvCharAttackSkill(agent, OTHER, skill);
            AvCharSetActivationTime(agent, seconds);
            AvCharActivateSkill(agent, OTHER, skill);
            AvCharCastEnd(agent);
            AvCharCastCancel(agent);
            AvCharPlaySequence(agent, value, value, value);
            AvCharPlaySequence(agent, 0x43394F1D, 0, 7);
            AvCharProfessionGesture(agent, value, value);
            AvCharGestureSequence(agent, value, value);
            AvCharGestureLevel(agent, value, value);
            AvCharEquip(agent, 0, ItemId{value});
            AvCharClearWeaponSlot(agent, 0);
            AvCharLaunchProjectile(agent, place, seconds, EffectId{value}, value);
            AvCharAwaitProjectile(agent, value, value);
            AvCharUseGadget(agent, value);
            AvCharResetComposite(agent);
            AvCharSetAura(agent, value, true);
            AvCharSetAura(agent, value, false);
            AvCharSignal(agent);
            AvCharSetMeterMax(agent, METER_HEALTH, UINT32_MAX);
            AvCharHealthChange(agent, OTHER, 0.5f, value, value);
            AvCharHealthChange(agent, OTHER, -0.5f, value, 0);
            AvCharMeterChange(agent, OTHER, METER_ENERGY, -0.5f, value, 0);
            AvCharMeterChange(agent, OTHER, METER_HEALTH, 0.5f, value, 0);
            AvCharEnergyChange(agent, METER_ENERGY, 1);
            AvCharSetMeter(agent, METER_ENERGY, 0.5f, 1);
            AvCharSetMeterMax(agent, METER_ENERGY, value);
            AvCharSetMeterRate(agent, METER_HEALTH, 1);
            AvCharKnockDown(agent, seconds);
            AvCharAttackResult(agent, AGENT, value);
            AvCharEffect(agent, OTHER, EffectId{value});
            AvCharGroundEffect(place, agent, EffectId{value}, value, value);
            AvCharFloatGain(agent, 3);
            AvCharFloatNumber(agent, 3, value);
            AvCharFloatValue(agent, value, 3);
            AvCharSetLevel(agent, 20);
            AvCharSetAttackTiming(agent, seconds, seconds);
            AvCharSetEventGlow(agent, value);
            AvCharShowBang(agent, value);
            AvCharHideBangs(agent);
            AvCharSetTeamColour(agent, value);
            AvCharSetPose(agent, value);
            AvMannequinDressEntry(value, value, {});
            AvMannequinReleaseEntry(value);
            AvCharSetAllegiance(agent, Allegiance::ENEMY);
            AvCharSetMark(agent, value);
            AvCharSetStateFlags(agent, value & ~CHAR_DEAD);
            AvCharSetStateFlagsLater(agent, value & 1 ? CHAR_DEAD : 0u);
            Play(0.2f);
        }
    static int s_done;
    s_done = 0;
    AvCharRunWhenIdle([] { ++s_done; });
    Play(20);
    EXPECT_EQ(s_done, 1);
    EXPECT_TRUE(View(AGENT).IsIdle());
    EXPECT_TRUE(View(OTHER).IsIdle());
    View(AGENT).Reset();
    EXPECT_TRUE(View(AGENT).FindUnfiredTrigger<AtIdleVariation>());
}

// --- Targets ---

TEST_F(DeedTest, TheTargetComesBack)
{
    AvSelectSetTarget(OTHER);
    EXPECT_EQ(AvSelectGetActive(), OTHER);
    EXPECT_TRUE(View(OTHER).HasFlag(AV_SELECTED));
    AvSelectSetTarget(AgentId{3000});     // out of sight
    EXPECT_EQ(AvSelectGetTarget(), OTHER);
    Posted();
    AvSelectSet(OTHER, {});
    EXPECT_EQ(Posted(), "");

    AvAgentsHidePush();
    EXPECT_EQ(AvSelectGetTarget(), AgentId{});
    AvAgentsHidePop();
    EXPECT_EQ(AvSelectGetTarget(), OTHER);

    AvCharRemove(OTHER);
    EXPECT_EQ(AvSelectGetTarget(), AgentId{});
    AddChar(OTHER, {60, 0});
    EXPECT_EQ(AvSelectGetTarget(), OTHER);
}

TEST_F(DeedTest, OnlyAnotherThanAnEnemyMarksTheSecondary)
{
    constexpr AgentId THIRD{11};
    AddChar(THIRD, {0, 80});
    AvSelectSet(AGENT, THIRD);
    EXPECT_TRUE(View(THIRD).HasFlag(AV_SECONDARY));
    AvSelectSet(OTHER, THIRD);
    EXPECT_FALSE(View(THIRD).HasFlag(AV_SECONDARY));
    AvSelectSet({}, THIRD);
    EXPECT_TRUE(View(THIRD).HasFlag(AV_SELECTED));
}

TEST_F(DeedTest, KeysStepThroughAllEnemies)
{
    const AgentId near{12}, far{13}, beyond{14};
    AddChar(far, {400, 0});
    AddChar(near, {-100, 0});
    AddChar(beyond, {0, 4600});
    AvSetViewAgent(AGENT);
    const std::pair<AgentId (*)(uint32_t), AgentId> steps[] = {
        {AvSelectTargetNearest, OTHER}, {AvSelectTargetNext, near},    {AvSelectTargetNext, far},
        {AvSelectTargetNext, OTHER},    {AvSelectTargetPrevious, far}, {AvSelectTargetPrevious, near},
        {AvSelectTargetPrevious, OTHER}};
    for (const auto& [step, expected] : steps)
        EXPECT_EQ(step(FILTER_LIVING_ENEMIES), expected);
    EXPECT_EQ(AvSelectGetTarget(), OTHER);
    AvCharRemove(near);
    EXPECT_EQ(AvSelectTargetNext(FILTER_LIVING_ENEMIES), far);
    EXPECT_EQ(AvSelectTargetNearest(AV_KIND_ITEM), AgentId{});
}

TEST_F(DeedTest, WhoeverIsAheadIsChosen)
{
    constexpr AgentId BEHIND{12};
    AddChar(BEHIND, {-300, 0});
    AvCharRemove(OTHER);
    AddChar(OTHER, {300, 0});
    const Vec3 player = View(AGENT).position;
    AvManagerSetViewPoint(player);
    AvSetCamera(player - Vec3{100, 0, 0}, player);
    AvSelectSetAutoTarget(true);
    EXPECT_EQ(AvSelectGetSecondary(), OTHER);
    AvSetCamera(player + Vec3{100, 0, 0}, player);
    Play(0.1f);
    EXPECT_EQ(AvSelectGetSecondary(), BEHIND);
    AvSelectSetAutoTarget(false);
    EXPECT_EQ(AvSelectGetSecondary(), AgentId{});
}

// --- Things ---

TEST_F(DeedTest, ThingsFallWhenWhoHeldThemIsDone)
{
    constexpr AgentId ITEM{20}, CHEST{21};
    constexpr uint32_t ITEMS = AV_KIND_ITEM;
    g_avServices.getItem = [](ItemId item) { return std::optional(AvItem{.id = IdNumber(item)}); };
    const auto isSeen = [](AgentId agent) { return AvManagerFindView(agent)->HasFlag(AV_DRAWN); };
    AvSetCamera(View(AGENT).position - Vec3{0, 300, 100}, View(AGENT).position);

    AvGadgetCreate(CHEST, 1);
    AvItemDropFrom(ITEM, CHEST);
    Receive(Standing(ITEM, At({0, 50})));
    AvItemCreate(ITEM, ItemId{1});
    Play(0.1f);
    EXPECT_FALSE(isSeen(ITEM));
    AvGadgetOpen(CHEST, 2);
    Play(0.1f);
    EXPECT_TRUE(isSeen(ITEM));

    // It stays until somebody's hand is there.
    EXPECT_EQ(AvEnumAgents(ITEMS).size(), 1u);
    AvItemPickup(ITEM, AGENT);
    AvItemRemove(ITEM);
    EXPECT_EQ(AvItemGetId(ITEM), ItemId{1});
    EXPECT_EQ(AvEnumAgents(ITEMS).size(), 0u);
    AvSetViewAgent(AGENT);
    Posted();
    AvCharUseGadget(AGENT, 0);
    Play(2);
    EXPECT_EQ(AvItemGetId(ITEM), ItemId{});
    EXPECT_NE(Posted().find("ItemTaken "), std::string::npos);

    // Nor does it stay when nobody comes.
    AvItemCreate(ITEM, ItemId{1});
    AvItemPickup(ITEM, OTHER);
    AvCharRemove(OTHER);
    Play(0.1f);
    EXPECT_EQ(AvItemGetId(ITEM), ItemId{});
}

// Blows are looked for among all that fly; one that nothing carries is shown at once.
TEST_F(DeedTest, AGadgetLaunchesSoManyASecondAndNoMore)
{
    constexpr AgentId BALLISTA{21};
    static bool s_isIdle;
    const auto isAwaited = [&](uint32_t projectile)
    {
        s_isIdle = false;
        AvGadgetAwait(BALLISTA, projectile, 0);
        AvCharRunWhenIdle([] { s_isIdle = true; });
        return !s_isIdle;
    };
    Receive(Standing(BALLISTA, At({0, 50})));
    AvGadgetCreate(BALLISTA, 1);
    uint32_t projectile = 0;
    for (int frame = 0; frame < 10; ++frame)
    {
        for (int i = 0; i < 100; ++i)
            AvGadgetLaunch(BALLISTA, At({60, 0}), 20, EffectId{1}, ++projectile);
        Play(0.01f);
    }
    EXPECT_FALSE(isAwaited(projectile));
    EXPECT_TRUE(isAwaited(1));
}

// Else a rare one would look as if anybody could take it.
TEST_F(DeedTest, WhatIsReservedForOthersHasNoColorOfItsOwn)
{
    constexpr AgentId ITEM{20};
    g_avServices.getItem = [](ItemId item) { return std::optional(AvItem{.id = IdNumber(item)}); };
    g_avServices.getItemName = [](ItemId, bool isColored) { return CodedText(isColored ? u"\x108" : u"\x109"); };
    Receive(Standing(ITEM, At({0, 50})));
    AvItemCreate(ITEM, ItemId{1});
    AvSetViewAgent(AGENT);
    for (const auto& [owner, name] : {std::pair{AGENT, u'\x108'}, {OTHER, u'\x109'}})
    {
        AvItemSetAssignee(ITEM, owner);
        const AvTag tag = AvManagerFindView(ITEM)->GetTagInfo(nullptr);
        EXPECT_EQ(static_cast<const char16_t*>(tag.name)[0], name);
        EXPECT_EQ(tag.color != 0, owner == OTHER);
    }
    g_avServices.getItemName = nullptr;
}

TEST_F(DeedTest, LootTellsWhatItIsAndWhoseItIs)
{
    constexpr AgentId ITEM{20};
    g_avServices.getItem = [](ItemId item) { return std::optional(AvItem{.id = IdNumber(item)}); };
    g_avServices.getItemName = [](ItemId, bool) { return CodedText(TEXT_OK); };
    g_avServices.getItemDescription = [](ItemId) { return CodedText(TEXT_TRAVEL); };
    g_avServices.getName = [](AgentId) { return CodedText(TEXT_CANCEL); };
    Receive(Standing(ITEM, At({0, 50})));
    AvItemCreate(ITEM, ItemId{1});
    AvSetViewAgent(AGENT);
    const CodedText reserved = {TEXT_RESERVED_FOR, Str1(TEXT_CANCEL)};
    for (const auto& [owner, told] :
         {std::pair{AGENT, CodedText(TEXT_TRAVEL)}, {OTHER, TextJoin(TEXT_TRAVEL, TEXT_LINE_BREAK, reserved)}})
    {
        AvItemSetAssignee(ITEM, owner);
        AvTagDetail detail;
        AvManagerFindView(ITEM)->GetTagInfo(&detail);
        EXPECT_EQ(std::u16string(detail.text), std::u16string(told));
    }
}

TEST_F(DeedTest, GhostsEndBySelf)
{
    const Owned<HModel> model(ModelCreate(FileId{1}, {}, 0));
    const AvGhostId timed = AvGhostCreateAtAgent(model.get(), AGENT, {}, 0.5f, GHOST_ON_WATER);
    AvGhostAttach(timed, AGENT);
    const AvGhostId lasting = AvGhostCreate(model.get(), {}, {}, INFINITY, GHOST_ON_WATER);
    AvGhostAttach(lasting, OTHER);
    EXPECT_EQ(AvGhostFindForAgent(AGENT), timed);
    Play(0.75f);
    EXPECT_EQ(AvGhostFindForAgent(AGENT), AvGhostId{});
    EXPECT_EQ(AvGhostFindForAgent(OTHER), lasting);
    AvGhostEnd(lasting);
    EXPECT_EQ(AvGhostFindForAgent(OTHER), AvGhostId{});
    Play(0.1f);
    AvGhostDestroy(lasting);
}

TEST_F(DeedTest, FlagsStandEachForItself)
{
    AvSetCamera(View(AGENT).position - Vec3{0, 300, 100}, View(AGENT).position);
    const auto count = []
    {
        std::vector<HGrModel> models;
        AvCollectModels(models, 0);
        return models.size();
    };
    const size_t none = count();
    AvFlagPlace(2, At({0, 30}));
    AvFlagPlace(3, At({30, 30}));
    EXPECT_EQ(count(), none + 2);
    AvFlagRemove(2);
    AvFlagPlace(3, At({40, 30}));
    EXPECT_EQ(count(), none + 1);
    AvFlagRemove(3);
    EXPECT_EQ(count(), none);
}

// Under a low roof, the eye is close to whom one talks to.
TEST_F(DeedTest, HealthBarsNeverFillTheScreen)
{
    const auto seenSize = [](float distance)     // by the eye, of the marker over a bar
    {
        AvSetCamera({-distance, 0, 0}, {});
        CharHealthBar bar;
        std::vector<HGrModel> models;
        bar.Draw({0, 0, 29}, true, true, models);
        GrModelLoadTransform(models.back(), 0);
        return GrMatrixGetMaxScale(GrTransGetMatrix(GR_TRANS_MODEL)) / distance;
    };
    EXPECT_FLOAT_EQ(seenSize(200), 2 * seenSize(400)) << "they grow as the body does";
    EXPECT_GT(seenSize(100), seenSize(200));
    EXPECT_NEAR(seenSize(50), seenSize(100), 1e-4f);
}

TEST_F(DeedTest, TheMusicKnowsAFight)
{
    constexpr int32_t USUAL = 0, FIGHT = 2;
    SndMusicSetState(USUAL, 0);
    AvSetCamera(View(AGENT).position - Vec3{0, 0, 100}, View(AGENT).position);
    View(AGENT).isPartyMember = true;
    Play(2);
    EXPECT_EQ(SndMusicGetState(), USUAL);     // it only stands there
    View(AGENT).EnterCombatStance();
    Play(1.5f);
    EXPECT_EQ(SndMusicGetState(), FIGHT);
    AvCharBlowLands(AGENT);
    AvCharHealthChange(OTHER, AGENT, -1, 0, 0);
    AvCharSetStateFlagsLater(OTHER, CHAR_DEAD);
    Play(4);
    EXPECT_EQ(SndMusicGetState(), FIGHT);     // not at once
    Play(2.5f);
    EXPECT_EQ(SndMusicGetState(), USUAL);
}

// --- Arcs ---

TEST(AvProj, ArcsClearTheGround)
{
    const std::vector<Vec3> flat = {{0, 0, 0}, {500, 0, 0}, {1000, 0, 0}};
    const std::vector<Vec3> ridge = {{0, 0, 0}, {300, 0, -20}, {500, 0, -400}, {1000, 0, 0}};
    const std::vector<Vec3> wall = {{0, 0, 0}, {10, 0, -3000}, {1000, 0, 0}};
    const struct
    {
        const char* what;
        const std::vector<Vec3>& ground;
        Vec3 to;
        float seconds, fall;     // 0: there is none
    } cases[] = {
        {"over flat ground", flat, {1000, 0, -20}, 1, 720}, {"without any", {}, {1000, 0, -20}, 1, 720},
        {"over a ridge", ridge, {1000, 0, -20}, 1, 1560},   {"too quick to bend", ridge, {1000, 0, -20}, 0.25f, 720},
        {"over a wall", wall, {1000, 0, 0}, 1, 0},          {"too slow", flat, {1000, 0, 0}, 8, 0},
        {"to where it is", flat, {0, 0, -9}, 1, 0}};
    for (const auto& c : cases)
    {
        SCOPED_TRACE(c.what);
        const std::optional<AvArc> arc = AvProjPlan({}, c.to, c.seconds, c.ground);
        ASSERT_EQ(arc.has_value(), c.fall > 0);
        if (!arc)
            continue;
        EXPECT_NEAR(arc->fall, c.fall, 0.5f);
        EXPECT_NEAR(arc->At(c.seconds).x, c.to.x, 0.1f);
        EXPECT_NEAR(arc->At(c.seconds).z, c.to.z, 0.5f);
        for (const Vec3& point : c.ground)
            EXPECT_TRUE(c.seconds <= 0.25f || arc->At(c.seconds * point.x / c.to.x).z <= point.z + 0.5f) << point.x;
    }
}
