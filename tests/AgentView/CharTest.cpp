#include "AgentView/AvProj.h"
#include "AgentView/AvRun.h"
#include "Model/CompositeFiles.h"
#include "Sound/DeviceRecorder.h"
#include "Sound/SoundFile.h"
#include "Sound/SoundSystem.h"
#include "Text/Const/ConstEffect.h"
#include "Text/TextNames.h"

#include <cmath>

namespace
{
constexpr FileId MODEL{420000}, CREATURE{420001};
constexpr uint32_t IDLE = 0x33E46F23, WALK = 0x365BE353, ATTACK = 0x337C96C1, FALL = 0x3001EFF5, RISE = 0x33D7112B,
                   DYING = 0x30213BC4, TRANSFORM = 0x30022D0D;
constexpr uint8_t EVENT_HIT = 1;

struct Sequence
{
    uint32_t base;
    float seconds;
};
constexpr Sequence SEQUENCES[] = {{IDLE, 2}, {WALK, 1}, {ATTACK, 1}, {FALL, 0.8f}, {RISE, 0.6f}, {DYING, 1}};
constexpr uint32_t SHOWS_OFF = 0x43394F1D, SHOWS_NOTHING = 0x31939CBB;           // whatever one holds
constexpr uint32_t STEPS[] = {SndNameCode("stpbcl"), SndNameCode("stpbcr")};     // on earth, in usual armour

CharDefinition s_definition;

class CharTest : public AvRun
{
protected:
    CharTest()
    {
        SaveModel(MODEL, SEQUENCES);
        s_definition = {.modelFile = MODEL, .level = 3};
        g_modelServices.getDefinition = [](uint32_t) { return ModelCharacter{.modelFile = MODEL}; };
        g_avServices.getDefinition = [](DefinitionId) -> const CharDefinition* { return &s_definition; };
        g_avServices.isInTown = [] { return false; };
        const Rect map = MapGetRect();
        m_middle = {(map.x0 + map.x1) / 2, (map.y0 + map.y1) / 2};
    }
    ~CharTest() override { g_modelServices = {}; }

    CharView& Add(AgentId agent = AGENT, const Vec2& place = {})
    {
        Receive(Standing(agent, {m_middle.x + place.x, m_middle.y + place.y}));
        AvCharCreate(agent, DefinitionId{1});
        return *AvManagerFindCharView(agent);
    }

    static void SaveModel(FileId model, std::span<const Sequence> own)
    {
        std::vector<MdlFileSequence> sequences;
        for (const Sequence& each : own)
            sequences.push_back(
                {0, AvSeqGetId(each.base, 1), 0, static_cast<MdlTime>(each.seconds * MDL_SECOND), 0, 0, 0, 0});
        for (const uint32_t id : {SHOWS_OFF, SHOWS_NOTHING, STEPS[0], STEPS[1], AvSeqGetId(WALK, STANCE_STAFF)})
            sequences.push_back({0, id, 0, MDL_SECOND, 0, 0, 0, 0});
        std::ranges::sort(sequences, {}, [](const MdlFileSequence& each) { return uint32_t{each.id}; });
        SkeletonFile skeleton;
        for (MdlFileSequence& sequence : sequences)
        {
            if (sequence.id == AvSeqGetId(ATTACK, 1))
            {
                skeleton.Add(MDL_SECTION_EVENTS, BytesOf(MdlTime{MDL_SECOND / 5}, EVENT_HIT));
                sequence.endEvent = 1;
            }
            skeleton.Add(MDL_SECTION_SEQUENCES, BytesOf(sequence));
        }
        const auto indexOf = [&](uint32_t id)
        {
            const auto found = std::ranges::find_if(sequences, [id](const auto& each) { return each.id == id; });
            return static_cast<uint32_t>(found - sequences.begin() + 1);     // behind the one that each skeleton has
        };
        skeleton.Add(MDL_SECTION_SOUNDS, BytesOf(indexOf(STEPS[0]), indexOf(STEPS[1])));
        skeleton.Add(MDL_SECTION_SOUNDS, BytesOf(MdlFileSound{0, 0, 0, {}}, MdlFileSound{0, 1, 0, {}}));
        ChunkedFile file(skeleton);
        file.Add(MDL_SOUNDS, NamesChunk({u"C:\\left", u"C:\\right"}));
        for (const uint8_t stream : {MDL_STREAM_BLOATED_MODEL, MDL_STREAM_COMPACT})
        {
            const std::string bytes = stream ? file.Save() : "compact";
            const Owned<HFile> entry(FileOpenArchiveEntry(nullptr, model, stream, FILE_ACCESS_WRITE));
            EXPECT_TRUE(FileWrite(entry.get(), bytes.data(), bytes.size()));
        }
    }

private:
    Vec2 m_middle;
};
}

TEST_F(CharTest, MovesAsFastAsItsAgent)
{
    CharView& view = Add();
    Play(0.1f);
    EXPECT_EQ(view.animKind, ANIM_IDLE);
    EXPECT_EQ(view.sequence.id, AvSeqGetId(IDLE, 1));
    const struct
    {
        const char* what;
        float speed;
        bool fights;
        uint32_t kind;
    } cases[] = {{"walks", 100, false, 17}, {"runs", 288, false, 24}, {"runs to a fight", 288, true, 21}};
    for (const auto& c : cases)
    {
        Receive(In::AgentSpeed{.agent = AGENT, .speed = c.speed});
        Receive(In::AgentMove{.agent = AGENT, .goal = PathPos{view.position.x + 5000, view.position.y}});
        if (c.fights)
            view.EnterCombatStance();
        Play(0.5f);
        EXPECT_EQ(view.animKind, c.kind) << c.what;
    }
    Receive(In::AgentStop{.agent = AGENT});
    Play(0.5f);
    EXPECT_TRUE(view.animKind == ANIM_READY || view.animKind == ANIM_READY_VARIATION);
}

TEST_F(CharTest, WhoeverRunsOffTakesSteps)
{
    constexpr SkillId SPELL{907}, FOCUS{315};     // one uses the second on the way
    const struct
    {
        const char* what;
        void (*begin)(CharView& view);
        float seconds;
        bool takesSteps;
    } cases[] = {
        {"picks something up", [](CharView&) { AvCharUseGadget(AGENT, 0); }, 0.1f, true},
        {"has risen", [](CharView& view) { view.PlayKind(ANIM_RISE); }, 0.1f, true},
        {"is about to strike", [](CharView&) { AvCharMeleeAttack(AGENT, {}, false); }, 0.4f, false},
        {"has struck", [](CharView&) { AvCharMeleeAttack(AGENT, {}, false); }, 0.6f, true},
        {"casts", [](CharView&) { AvCharActivateSkill(AGENT, {}, SPELL); }, 0.4f, false},
        {"does something on the way", [](CharView&) { AvCharActivateSkill(AGENT, {}, FOCUS); }, 0.4f, true},
    };
    for (const auto& c : cases)
    {
        CharView& view = Add();
        Play(0.1f);
        c.begin(view);
        Receive(In::AgentSpeed{.agent = AGENT, .speed = 288});
        Receive(In::AgentMove{.agent = AGENT, .goal = PathPos{view.position.x + 5000, view.position.y}});
        Play(c.seconds);
        EXPECT_EQ((view.animFlags & ANIM_MOVES) != 0, c.takesSteps) << c.what;
        EXPECT_FALSE(view.isWaiting) << c.what;
    }
}

// The server hasn't said yet what that breaks off.
TEST_F(CharTest, ThePlayerRunsOffAtOnce)
{
    for (void (*const begin)() :
         {+[] { AvCharMeleeAttack(AGENT, {}, false); }, +[] { AvCharActivateSkill(AGENT, {}, SkillId{907}); }})
    {
        CharView& view = Add();
        begin();
        Play(0.1f);
        EXPECT_FALSE(view.animFlags & ANIM_MOVES);
        Receive(In::AgentSpeed{.agent = AGENT, .speed = 288});
        Receive(In::AgentMove{.agent = AGENT, .goal = PathPos{view.position.x + 5000, view.position.y}});
        AvCharRunOff(AGENT);
        Play(0.2f);
        EXPECT_TRUE(view.animFlags & ANIM_MOVES);
    }
}

TEST_F(CharTest, TwoStepsOfALongFrameAreHeardAsOne)
{
    for (const char* foot : {"left", "right"})
        m_root.Write(foot, SilentFile(100));
    DeviceRecorder speaker;
    SoundSystem system(MainSoundDevice::MUTE);
    SndSetDevice(&speaker);
    CharView& view = Add();
    Play(0.1f);
    const struct
    {
        float frame;
        size_t heard;
    } cases[] = {{0.15f, 2}, {0.35f, 1}};
    for (const auto& c : cases)
    {
        view.ScheduleTrigger(0.1f, AtStep{{}, 0});
        view.ScheduleTrigger(0.3f, AtStep{{}, 1});
        for (float passed = 0; passed < 0.3f; passed += c.frame)
            AvUpdate(c.frame);
        ASSERT_TRUE(system.Until([] { return !SndCacheIsLoading(); }));
        EXPECT_EQ(speaker.Playing().size(), c.heard) << c.frame;
        SndStopAll();
        system.Step();
    }
}

TEST_F(CharTest, BlowsLandInTheMiddleOfTheirInterval)
{
    CharView& view = Add();
    Play(0.1f);
    const auto strike = [&](float interval)
    { return view.PlayTimedAttack({.kind = ANIM_ATTACK, .sequence = view.Lookup(ANIM_ATTACK), .interval = interval}); };
    // The blow itself comes after a fifth of a second: it begins later.
    EXPECT_FLOAT_EQ(strike(1).hit, 0.5f);
    EXPECT_EQ(view.animKind, ANIM_ATTACK_HOLD);
    ASSERT_TRUE(view.FindTrigger<AtHeldAttack>());
    EXPECT_NEAR(view.FindTrigger<AtHeldAttack>()->Left(), 0.3f, 1e-5f);
    Play(0.32f);
    EXPECT_EQ(view.animKind, ANIM_ATTACK);
    view.CancelAllTriggers();
    // It is made faster.
    const CharView::BlowTimes fast = strike(0.2f);
    EXPECT_FLOAT_EQ(fast.hit, 0.1f);
    EXPECT_EQ(view.animKind, ANIM_ATTACK);
    EXPECT_NEAR(view.animScale, 2, 1e-3f);
}

TEST_F(CharTest, WhoFallsGetsUpInTime)
{
    CharView& view = Add();
    Play(0.1f);
    view.Knockdown(1);
    EXPECT_EQ(view.animKind, ANIM_FALL);
    EXPECT_NEAR(view.animScale, 1.4f, 1e-3f);
    EXPECT_TRUE(view.isWaiting);
    EXPECT_NEAR(view.FindTrigger<AtGetUp>()->Left(), 1 - 0.6f / 1.4f, 1e-4f);
    Play(0.65f);
    EXPECT_EQ(view.animKind, ANIM_GET_UP);
    Play(0.6f);
    EXPECT_EQ(view.animKind, ANIM_IDLE);
    EXPECT_FALSE(view.isWaiting);
}

TEST_F(CharTest, TheDeadLieUntilTheyRise)
{
    constexpr ItemId CLUB{2};
    g_avServices.getEquipment = [](AgentId, uint32_t slot) { return slot == 0 ? CLUB : ItemId{}; };
    CharView& view = Add();
    view.EquipItem(0, CLUB);
    Play(0.1f);
    Posted();
    AvCharSetStateFlagsLater(AGENT, CHAR_DEAD);
    Play(0.1f);
    EXPECT_TRUE(view.isDead && view.HasFlag(AV_LIES));
    EXPECT_EQ(view.mainWeapon, ItemId{}) << "its hands are empty";
    EXPECT_EQ(view.animKind, ANIM_DYING);
    EXPECT_FALSE(view.AttachLink(LINK_AURA, 1, MODEL, 1, 0));
    Play(1.2f);
    AvCharSetStateFlagsLater(AGENT, 0);
    Play(0.1f);
    EXPECT_FALSE(view.isDead || view.HasFlag(AV_LIES));
    EXPECT_EQ(view.animKind, ANIM_RISE);
    EXPECT_EQ(view.mainWeapon, CLUB);
    EXPECT_TRUE(view.FindUnfiredTrigger<AtIdleVariation>());
    EXPECT_NE(Posted().find("AgentStateChanged"), std::string::npos);

    // Whoever has been dead for a while doesn't fall again.
    AvCharSetStateFlags(AGENT, CHAR_DEAD);
    Play(0.1f);
    EXPECT_EQ(view.animKind, ANIM_DEAD);
}

// Their models say how large they are.
TEST_F(CharTest, AurasLieAroundBodiesOfAnySize)
{
    constexpr uint32_t AURA = 1;
    SaveModel(ConstAuraGet(AURA).file, {});
    CharView& view = Add();
    Play(0.1f);
    for (const float size : {2.0f, 1e7f})
    {
        view.SetScale(size, false);
        AvCharSetAura(AGENT, AURA, true);
        Play(0.1f);
        view.RemoveLink(LINK_AURA, AURA);
    }
}

// What they are still told to do, and what comes of what they did, must not wait for them.
TEST_F(CharTest, TheFallenHoldUpNobody)
{
    CharView& archer = Add();
    Add(OTHER, {60, 0});
    AvCharSetMeterMax(OTHER, METER_HEALTH, 100);
    Play(0.1f);
    AvCharSetStateFlagsLater(AGENT, CHAR_DEAD);
    Play(0.1f);
    AvCharAwaitProjectile(AGENT, 1, 0);
    AvCharHealthChange(OTHER, AGENT, -0.25f, 0, 0);
    AvCharProfessionGesture(AGENT, 1, 1);
    Play(0.1f);
    EXPECT_FLOAT_EQ(AvCharGetHealth(OTHER).fraction, 0.75f);
    EXPECT_EQ(archer.animKind, ANIM_DYING);
    Posted();
    Play(1.5f);
    AvCharPlaySequence(AGENT, AvSeqGetId(WALK, 1), 0, 0);
    Play(0.1f);
    EXPECT_TRUE(archer.IsIdle());
    EXPECT_EQ(archer.animKind, ANIM_DYING);
}

// What they did in the old one, the new one may have at another place, or not at all.
TEST_F(CharTest, TheDeadLieInAnotherFormAsWell)
{
    constexpr Sequence FEWER[] = {{IDLE, 2}, {TRANSFORM, 1}};
    SaveModel(CREATURE, FEWER);
    CharView& view = Add();
    Play(0.1f);
    AvCharSetStateFlagsLater(AGENT, CHAR_DEAD);
    Play(0.1f);
    EXPECT_EQ(view.animKind, ANIM_DYING);
    g_modelServices.getDefinition = [](uint32_t) { return ModelCharacter{.modelFile = CREATURE}; };
    AvCharTransform(AGENT, DefinitionId{2});
    EXPECT_EQ(view.animKind, ANIM_DEAD);
    Play(0.1f);
}

TEST_F(CharTest, WhatItDoesGoesOnInAnotherBody)
{
    constexpr Sequence FEWER[] = {{IDLE, 2}};
    SaveModel(CREATURE, FEWER);
    const struct
    {
        const char* what;
        void (*begin)(CharView& view);
    } cases[] = {
        {"is about to strike", [](CharView&) { AvCharMeleeAttack(AGENT, {}, false); }},
        {"casts", [](CharView&) { AvCharActivateSkill(AGENT, {}, SkillId{907}); }},
        {"rises", [](CharView& view) { view.PlayKind(ANIM_RISE); }},
    };
    for (const auto& c : cases)
    {
        SCOPED_TRACE(c.what);
        g_modelServices.getDefinition = [](uint32_t) { return ModelCharacter{.modelFile = MODEL}; };
        CharView& view = Add();
        Play(0.1f);
        c.begin(view);
        Play(0.05f);
        g_modelServices.getDefinition = [](uint32_t) { return ModelCharacter{.modelFile = CREATURE}; };
        view.RebuildDressed();
        Play(3);
    }
}

TEST_F(CharTest, ManyArrowsAtOnceAreNotAllLaunched)
{
    CharView& archer = Add();
    Play(0.1f);
    constexpr uint32_t MANY = 1000;
    for (uint32_t projectile = 1; projectile <= MANY; ++projectile)
        AvCharLaunchProjectile(AGENT, {60, 0}, 20, EffectId{1}, projectile);
    Play(3);
    EXPECT_TRUE(archer.FindArrival(1));
    EXPECT_FALSE(archer.FindArrival(MANY));
}

// Else what they hit would never show its wounds.
TEST_F(CharTest, NoFlightIsEndless)
{
    CharView& archer = Add();
    Play(2);
    AvCharLaunchProjectile(AGENT, {60, 0}, 1e9f, EffectId{1}, 1);
    Play(3);
    ASSERT_TRUE(archer.FindArrival(1));
    EXPECT_LE(archer.FindArrival(1)->Left(), PROJ_LONGEST_FLIGHT);
}

TEST_F(CharTest, RecordsOutliveThoseWhoAreSeen)
{
    Add();
    EXPECT_EQ(AvCharGetLevel(AGENT), 3u);     // as all of its kind
    AvCharSetLevelNow(AGENT, 12);
    AvCharRemove(AGENT);
    EXPECT_EQ(AvCharGetLevel(AGENT), LEVEL_UNKNOWN);

    AvCharSetLevelNow(AGENT, 7);
    EXPECT_EQ(Add().data.level, 7);
    g_avServices.isMinion = [](AgentId) { return true; };
    AvCharUpdatePartyMember(AGENT);
    AvCharRemove(AGENT);
    EXPECT_EQ(AvCharGetLevel(AGENT), 7u);     // the party knows it still
}

TEST_F(CharTest, WeaponsMakeTheStance)
{
    // Items are as large as their types here.
    g_avServices.getItem = [](ItemId item) -> std::optional<AvItem> {
        return IdNumber(item) < 100 ? std::optional(AvItem{.type = static_cast<uint8_t>(IdNumber(item))})
                                    : std::nullopt;
    };
    CharView& view = Add();
    const struct
    {
        uint32_t main, off, stance, soundClass;
    } cases[] = {{0, 0, 0, 0},   {2, 0, 2, 2},    {2, 24, 1, 2}, {5, 0, 4, 1}, {6, 0, 6, 0},
                 {22, 24, 7, 3}, {36, 24, 11, 6}, {42, 0, 5, 0}, {99, 0, 0, 0}};
    for (const auto& c : cases)
    {
        view.SetWeapons(ItemId{c.main}, ItemId{c.off});
        EXPECT_EQ(view.stance, c.stance) << c.main << " and " << c.off;
        EXPECT_EQ(view.weaponClass, c.soundClass) << c.main;
    }
    view.EquipItem(0, ItemId{5});
    view.EquipItem(0, ItemId{0x10000 + 27});     // that nobody has reported
    EXPECT_EQ(view.mainWeapon, ItemId{5});
}

TEST_F(CharTest, WhoeverChangesWeaponsOnTheWayWalksAsTheNewOnesWant)
{
    g_avServices.getItem = [](ItemId) { return std::optional(AvItem{.type = ITEM_TYPE_ROD}); };
    CharView& view = Add();
    Receive(In::AgentSpeed{.agent = AGENT, .speed = 100});
    Receive(In::AgentMove{.agent = AGENT, .goal = PathPos{view.position.x + 5000, view.position.y}});
    Play(0.5f);
    EXPECT_EQ(view.sequence.id, AvSeqGetId(WALK, STANCE_SHIELD));
    view.SetWeapons(ItemId{1}, {});
    EXPECT_EQ(view.sequence.id, AvSeqGetId(WALK, STANCE_STAFF));
}

TEST_F(CharTest, WindowsHearOfThePlayersNewLookOnceItIsOn)
{
    Add().isOwn = true;
    Posted();
    AvCharRebuildModel(AGENT);
    EXPECT_EQ(Posted(), "");
    Play(0.02f);
    EXPECT_EQ(Posted(), "AgentShown ");
}

TEST_F(CharTest, FiltersChoose)
{
    CharView& view = Add();
    view.allegiance = Allegiance::ENEMY;
    EXPECT_TRUE(view.MatchesFilter(FILTER_ENEMIES));
    EXPECT_FALSE(view.MatchesFilter(FILTER_FRIENDS));
    EXPECT_FALSE(view.MatchesFilter(FILTER_PLAYERS));
    view.isDead = true;
    EXPECT_FALSE(view.MatchesFilter(FILTER_ENEMIES));     // its kind can't be chosen then
    s_definition.flags = CHAR_SELECTABLE_DEAD;
    EXPECT_TRUE(view.MatchesFilter(FILTER_ENEMIES));
    EXPECT_FALSE(view.MatchesFilter(FILTER_LIVING_ENEMIES));
    s_definition.flags = CHAR_NEVER_SELECTABLE;
    EXPECT_FALSE(view.MatchesFilter(FILTER_ENEMIES | FILTER_PLAYERS));
    view.allegiance = static_cast<Allegiance>(200);     // servers name any
    EXPECT_FALSE(view.MatchesFilter(FILTER_ENEMIES));
}

TEST_F(CharTest, ScenesLeaveNobodyInAPose)
{
    s_definition.flags = CHAR_NEVER_SELECTABLE;
    const CharView& view = Add();
    AvCinematicBegin();
    AvCharPlayScriptSequence(AGENT, AvSeqGetId(WALK, 1), true, 0);
    Play(0.1f);
    EXPECT_EQ(view.animKind, ANIM_SCRIPT_LOOP);
    AvCinematicEnd();
    Play(0.1f);
    EXPECT_EQ(view.animKind, ANIM_IDLE);
}

TEST_F(CharTest, ScenesThatAreCutOffGiveBackTheShadows)
{
    const uint32_t quality = AvShadowGetQuality();
    AvCinematicBegin();
    ASSERT_NE(AvShadowGetQuality(), quality);
    AvShutdown();     // as whoever leaves the map
    EXPECT_EQ(AvShadowGetQuality(), quality);
    AvStartup();
}

TEST_F(CharTest, PlayersDanceToMusic)
{
    constexpr AnimSequence DANCE{0x64616E63, 0, true}, OTHER_GESTURE{0x12345678, 0, true};
    Receive(Standing(OTHER, {1000, 1000}));
    AvCharCreatePlayer(OTHER, DefinitionId{1}, PlayerId{4});
    CharView& player = *AvManagerFindCharView(OTHER);
    player.PlayKind(ANIM_NAMED, OTHER_GESTURE);
    EXPECT_FALSE(player.gestureMusic);
    player.PlayKind(ANIM_NAMED_LOOP, DANCE);
    const HSound music = player.gestureMusic.get();
    EXPECT_TRUE(music);
    player.PlayKind(ANIM_NAMED_LOOP, DANCE);
    EXPECT_EQ(player.gestureMusic.get(), music) << "it doesn't begin anew with each round";
    player.PlayKind(ANIM_IDLE);
    EXPECT_FALSE(player.gestureMusic);

    CharView& creature = Add();
    creature.PlayKind(ANIM_NAMED_LOOP, DANCE);
    EXPECT_FALSE(creature.gestureMusic);
}

TEST_F(CharTest, ThoseWhoDanceTogetherHaveOneMusic)
{
    const auto dance = [](CharView& view) { view.PlayKind(ANIM_NAMED_LOOP, {0x64616E63, 0, true}); };
    const auto add = [&](AgentId agent, float x) -> CharView&
    {
        Receive(Standing(agent, {x, 1000}));
        AvCharCreatePlayer(agent, DefinitionId{1}, PlayerId{IdNumber(agent)});
        return *AvManagerFindCharView(agent);
    };
    CharView &first = add(AGENT, 1000), &second = add(OTHER, 1100), &far = add(AgentId{77}, 4000);
    for (CharView* dancer : {&first, &second, &far})
        dance(*dancer);
    EXPECT_TRUE(first.gestureMusic && far.gestureMusic);
    EXPECT_FALSE(second.gestureMusic);
    first.PlayKind(ANIM_IDLE);
    dance(second);     // the next round
    EXPECT_TRUE(second.gestureMusic);
}

TEST_F(CharTest, ProfessionsShowOffInTheirOwnWay)
{
    constexpr uint32_t WITH_ALL = 0x7, ONLY_SPIRITS = 0x2;
    const struct
    {
        uint32_t profession, flags, sequence;
        bool hasLights;
    } cases[] = {{1, WITH_ALL, SHOWS_NOTHING, true},
                 {7, WITH_ALL, SHOWS_OFF, false},
                 {9, WITH_ALL, SHOWS_OFF, true},
                 {9, ONLY_SPIRITS, SHOWS_NOTHING, false}};
    for (const auto& c : cases)
    {
        s_definition.profession = ProfessionId{c.profession};
        const CharView& view = Add();
        AvCharPlaySequence(AGENT, SHOWS_OFF, 0, c.flags);
        Play(0.1f);
        EXPECT_EQ(view.sequence.id, c.sequence) << c.profession;
        EXPECT_EQ(view.hasGestureLinks, c.hasLights) << c.profession;
        Play(1.5f);
        EXPECT_FALSE(view.hasGestureLinks) << c.profession;
    }
}

// Sooner than trees do, and also when they hide no more than a shoulder.
TEST_F(CharTest, CompanionsFadeWhileTheyHideThePlayer)
{
    const AgentId companion{2}, foe{3}, beside{4}, aside{5}, foeAtEye{6};
    const Vec3 player = Add().position, eye = player + Vec3{0, -300, -60};
    const CharView* others[] = {&Add(companion, {0, -40}), &Add(foe, {0, -60}), &Add(beside, {80, -40}),
                                &Add(aside, {45, -40}), &Add(foeAtEye, {20, 260})};
    for (const AgentId one : {foe, foeAtEye})
        AvCharSetAllegiance(one, Allegiance::ENEMY);
    AvSetViewAgent(AGENT);
    const auto opacities = [&](const Vec3& from)
    {
        AvSetCamera(from, player - Vec3{0, 0, 40});
        Play(1.2f);
        std::vector<int> found;
        for (const CharView* other : others)
            found.push_back(other->Opacity());
        return found;
    };
    EXPECT_EQ(opacities(eye), (std::vector<int>{51, 255, 255, 51, 255}));
    EXPECT_EQ(opacities(player + Vec3{0, 300, -60}), (std::vector<int>{255, 255, 255, 255, 51}))
        << "one would see into whom the near plane cuts open";
}

TEST_F(CharTest, NamesTellWhoItIs)
{
    constexpr uint32_t RED = 0xFFFF0000, GREEN = 0xFF00FF00, GREY = 0xFFA0A0A0;
    static bool s_isInTown;
    g_avServices.isInTown = [] { return s_isInTown; };
    g_avServices.getName = [](AgentId) { return CodedText(u"\x108\x107ylva\x1"); };
    g_avServices.getGuildTag = [](GuildId) { return u"ABC"; };
    g_avServices.getPlayerGroupValue = [](PlayerId) { return 2u; };
    s_isInTown = false;
    CharView& wolf = Add();
    Receive(Standing(OTHER, {wolf.position.x + 50, wolf.position.y}));
    AvCharCreatePlayer(OTHER, DefinitionId{1}, PlayerId{4});
    CharView& player = *AvManagerFindCharView(OTHER);
    player.data.guild = GuildId{5};
    const struct
    {
        const char* what;
        CharView& view;
        bool isInTown, isDead;
        Allegiance allegiance;
        uint32_t color;
        CodedText name;
    } cases[] = {
        {"an enemy", wolf, false, false, Allegiance::ENEMY, RED, wolf.Name()},
        {"a dead one", wolf, false, true, Allegiance::ENEMY, GREY, {TEXT_CORPSE_OF, Str1(wolf.Name())}},
        {"a player",
         player,
         false,
         false,
         Allegiance::FRIEND,
         GREEN,
         {TEXT_NAME_WITH_TITLE, Str1(wolf.Name()), Lit2(u"ABC")}},
        {"one of the own group in town",
         player,
         true,
         false,
         Allegiance::FRIEND,
         0xFF6060FF,
         {TEXT_NAME_WITH_TITLE, Str1(wolf.Name()), Lit2(u"ABC")}},
    };
    for (const auto& c : cases)
    {
        s_isInTown = c.isInTown;
        c.view.isDead = c.isDead;
        c.view.allegiance = c.allegiance;
        EXPECT_EQ(c.view.GetNameColour(false), c.color) << c.what;
        EXPECT_EQ(std::u16string(c.view.GetNameText()), std::u16string(c.name)) << c.what;
    }
}

// Nobody points at a name just to see whether it still holds.
TEST_F(CharTest, NamesFollowWhatSomebodyBecomes)
{
    constexpr PlayerId PLAYER{4};
    static std::u16string s_name;
    static uint32_t s_color;
    g_avServices.getName = [](AgentId) { return CodedText(TEXT_CANCEL); };
    g_avServices.getGuildTag = [](GuildId guild) { return guild == GuildId{5} ? u"ABC" : u"XYZ"; };
    CharView& wolf = Add();
    Receive(Standing(OTHER, {wolf.position.x + 50, wolf.position.y}));
    AvCharCreatePlayer(OTHER, DefinitionId{1}, PLAYER);
    CharView& player = *AvManagerFindCharView(OTHER);
    g_avServices.isInTown = [] { return true; };
    AvManagerSetTagFilter(FILTER_PLAYERS | FILTER_FRIENDS | FILTER_ENEMIES);
    GameSetPostProc(
        [](const FrType& type, void* event)
        {
            if (&type != &FR_TYPE<TagChanged>)
                return;
            const TagNews& news = *static_cast<const TagChanged*>(event);
            s_name = news.name;
            s_color = news.color;
        });
    const struct
    {
        const char* what;
        CharView& view;
        void (*change)();
    } cases[] = {
        {"an enemy", wolf, [] { AvCharSetAllegiance(AGENT, Allegiance::ENEMY); }},
        {"a friend", wolf, [] { AvCharSetAllegiance(AGENT, Allegiance::FRIEND); }},
        {"of a guild", player, [] { AvCharSetGuild(OTHER, GuildId{5}); }},
        {"of another guild", player, [] { AvCharSetGuild(OTHER, GuildId{6}); }},
    };
    for (const auto& c : cases)
    {
        const std::u16string name(c.view.GetNameText());
        const uint32_t color = c.view.GetNameColour(true);
        s_name.clear();
        c.change();
        Play(0.1f);
        EXPECT_EQ(s_name, std::u16string(c.view.GetNameText())) << c.what;
        EXPECT_EQ(s_color, c.view.GetNameColour(true)) << c.what;
        EXPECT_TRUE(s_name != name || s_color != color) << c.what;
    }
}

// Until then a white prism would stand there.
TEST_F(CharTest, WhoeverComesWithACrowdIsSeenWhenDressed)
{
    struct Files : CompositeFiles
    {
        using CompositeFiles::WritePeople;
    };
    Files::WritePeople();
    constexpr uint32_t PEOPLE = 200, FIRST = 100;
    g_avServices.getAppearance = [](AgentId)
    {
        static const CharAppearance s_knight = {.appearance = CharDataMakeField(APPEARANCE_PROFESSION, KNIGHT)};
        return &s_knight;
    };
    for (uint32_t i = 0; i < PEOPLE; ++i)
        Add(AgentId{FIRST + i});
    const Vec3 place = AvManagerFindView(AgentId{FIRST})->position;
    AvSetCamera(place - Vec3{0, 1000, 0}, place);
    std::vector<HGrModel> models;
    EXPECT_LT(AvCollectModels(models, 0.01f).count, PEOPLE / 2);
    Play(0.1f);
    EXPECT_EQ(AvCollectModels(models, 0.01f).count, PEOPLE);
    CompositeDataFree();
}

// As when the player chooses how much detail people in towns have.
TEST_F(CharTest, WhoeverIsMadeAnewKeepsTheSignOverTheHead)
{
    constexpr FileId SIGN{424928};
    CharView& view = Add();
    view.ShowBang(0);
    view.RebuildDressed();
    EXPECT_FALSE(view.AttachLink(LINK_BANG, 0, SIGN, 1, LINK_ONCE | LINK_UNLOADED)) << "there was none";
    view.HideBangs();
    view.RebuildDressed();
    EXPECT_TRUE(view.AttachLink(LINK_BANG, 0, SIGN, 1, LINK_ONCE | LINK_UNLOADED)) << "there still was one";
}
