#include "Client/Character/ChCliInt.h"
#include "Client/ClientFiles.h"
#include "Support/CheckRecorder.h"
#include "Text/Const/ConstSealedDeck.h"

namespace
{
constexpr AgentId HERO{60};

class ChCliSkill : public ClientFiles
{
protected:
    void Load(std::initializer_list<uint32_t> skills, std::initializer_list<uint32_t> copies, bool isNew)
    {
        In::SkillBarLoad in{.agent = HERO, .isNew = isNew};
        for (const uint32_t skill : skills)
            in.skills.items[in.skills.count++] = SkillId(skill);
        for (const uint32_t copy : copies)
            in.copies.items[in.copies.count++] = copy;
        Receive(in);
    }
    static std::string Bar()
    {
        std::string bar;
        for (uint32_t slot = 0; slot < SKILL_BAR_SLOTS; ++slot)
        {
            const auto [skill, copy] = CharCliSkillBarGetSlot(HERO, slot);
            if (skill != SkillId{})
                bar += std::to_string(slot) + ":" + std::to_string(IdNumber(skill)) + "." + std::to_string(copy) + " ";
        }
        return bar;
    }
    static std::string Known()
    {
        std::string known;
        for (const auto [skill, count] : CharCliKnownSkillEnum())
            known += std::to_string(IdNumber(skill)) + "x" + std::to_string(count) + " ";
        return known;
    }
};

// The first skill that takes at least so much adrenaline.
SkillId Charged(uint32_t least)
{
    SkillId skill{1};
    while (ConstSkillGet(skill).charge < least)
        skill = SkillId{IdNumber(skill) + 1};
    return skill;
}
}

TEST_F(ChCliSkill, BarsAreLoadedAndReloaded)
{
    Load({5, 7}, {}, false);
    EXPECT_EQ(Events(), "") << "nobody has this bar";
    Load({5, 7, 5}, {0, 0, 1, 9, 9}, true);
    EXPECT_EQ(Events(), "SkillBarChanged");
    EXPECT_EQ(Bar(), "0:5.0 1:7.0 2:5.1 ");

    Receive(In::SkillRechargeStart{.agent = HERO, .skill = SkillId(5), .copy = 1, .seconds = 10});
    Receive(In::SkillActiveSet{.agent = HERO, .skill = SkillId(7)});
    TimeAdvance(4000);
    Load({5, 9}, {1, 0}, false);
    EXPECT_EQ(Bar(), "0:5.1 1:9.0 ");
    EXPECT_EQ(CharCliSkillBarGetRecharge(HERO, 0), 6000u) << "it moved with its skill";
    EXPECT_FALSE(CharCliSkillBarIsActiveSlot(HERO, 1));
    Load({5, 9}, {1, 0}, true);
    EXPECT_EQ(CharCliSkillBarGetRecharge(HERO, 0), 0u) << "a new bar starts anew";

    Receive(In::SkillBarSetSlot{.agent = HERO, .slot = 7, .skill = SkillId(11)});
    Receive(In::AgentDataRemove{.agent = HERO});
    EXPECT_EQ(Bar(), "");
}

TEST_F(ChCliSkill, RechargesAreOverWhenTheServerSaysSo)
{
    Load({5}, {0}, true);
    const auto remaining = [] { return CharCliSkillBarGetRecharge(HERO, 0); };
    Receive(In::SkillRechargeStart{.agent = HERO, .skill = SkillId(5), .seconds = 2});
    EXPECT_EQ(remaining(), 2000u);
    TimeAdvance(5000);
    EXPECT_EQ(remaining(), 1u);
    Receive(In::SkillRechargeClear{.agent = HERO, .skill = SkillId(5)});
    EXPECT_EQ(remaining(), 0u);
    Receive(In::SkillRechargeDisable{.agent = HERO, .skill = SkillId(5)});
    EXPECT_EQ(remaining(), SKILL_RECHARGES_FOREVER);
    Receive(In::SkillRechargeSet{.agent = HERO, .skill = SkillId(5), .totalSeconds = 9, .remainingSeconds = 1.5f});
    EXPECT_EQ(remaining(), 1500u);

    const auto events = Events<SkillRecharges>();
    ASSERT_EQ(events.size(), 3u);
    EXPECT_EQ(events[0].total, 2);
    EXPECT_EQ(events[1].remaining, INFINITY);
    EXPECT_EQ(events[2].remaining, 1.5f);
    EXPECT_EQ(events[2].total, 9);

    // However long it takes, it is a time; what is no number changes nothing.
    for (const float seconds : {NAN, INFINITY})
        Receive(In::SkillRechargeSet{.agent = HERO, .skill = SkillId(5), .remainingSeconds = seconds});
    EXPECT_EQ(remaining(), 1500u);
    Receive(In::SkillRechargeSet{.agent = HERO, .skill = SkillId(5), .remainingSeconds = 1e30f});
    EXPECT_EQ(remaining(), 86400000u);
    Receive(In::SkillRechargeStart{.agent = HERO, .skill = SkillId(5), .seconds = 0xFFFFFFFF});
    EXPECT_EQ(remaining(), 86400000u);
    Receive(In::SkillRechargeSet{.agent = HERO, .skill = SkillId(5), .remainingSeconds = -3});
    EXPECT_EQ(remaining(), 1u);
}

// The clock of the client wraps: a skill that is ready at 0 isn't taken for one that is ready now.
TEST_F(ChCliSkill, RechargesEndAtNoSpecialTime)
{
    Load({5}, {0}, true);
    for (const TimeMs end : {0u, 0xFFFFFFFFu})
    {
        TimeAdvance(end - 3000 - TimeGetMs());
        Receive(In::SkillRechargeStart{.agent = HERO, .skill = SkillId(5), .seconds = 3});
        const TimeMs remaining = CharCliSkillBarGetRecharge(HERO, 0);
        EXPECT_GE(remaining, 3000u);
        EXPECT_LE(remaining, 3002u);
    }
}

TEST_F(ChCliSkill, UsesArePendingUntilTheLastIsAnswered)
{
    Load({5, 7}, {0, 0}, true);
    Events();
    const auto add = [&] { Receive(In::SkillPendingAdd{.agent = HERO, .skill = SkillId(7)}); };
    const auto remove = [&] { Receive(In::SkillPendingRemove{.agent = HERO, .skill = SkillId(7)}); };
    add();
    add();
    remove();
    EXPECT_EQ(Events(), "SkillPendingChanged");
    EXPECT_TRUE(CharCliSkillBarIsSlotPending(HERO, 1));
    Load({9, 7}, {0, 0}, false);
    EXPECT_TRUE(CharCliSkillBarIsSlotPending(HERO, 1)) << "pending uses outlive a reloaded bar";
    remove();
    remove();
    EXPECT_EQ(Events(), "SkillBarChanged SkillPendingChanged");
    EXPECT_FALSE(CharCliSkillBarIsSlotPending(HERO, 1));

    // The own character's uses were noted when it asked for them.
    Enter(1);
    Receive(In::PlayerJoin{.player = PlayerId(1), .agent = HERO});
    add();
    EXPECT_FALSE(CharCliSkillBarIsSlotPending(HERO, 1));
    SkillPendingAdd(HERO, {SkillId(7), 0});
    EXPECT_TRUE(CharCliSkillBarIsSlotPending(HERO, 1));
}

TEST_F(ChCliSkill, NoServerFillsTheMemoryWithPendingUses)
{
    Load({5}, {0}, true);
    const auto add = [](uint32_t copy)
    { return In::SkillPendingAdd{.agent = HERO, .skill = SkillId(5), .copy = copy}; };
    for (uint32_t copy = 0; copy < 200; ++copy)
        Receive(add(copy));
    const size_t kept = s_client->skills.bars.Find(HERO)->pending.Count();
    EXPECT_GE(kept, SKILL_BAR_SLOTS);
    EXPECT_LT(kept, 100u);
    Receive(add(0));
    EXPECT_EQ(s_client->skills.bars.Find(HERO)->pending.Find(uint64_t{5} << 32)->count, 2u)
        << "what is known still counts";
}

TEST_F(ChCliSkill, ActiveAndToggledSlotsAreTold)
{
    Load({5, 7}, {0, 0}, true);
    Events();
    for (const uint32_t skill : {5u, 5u, 7u, 9u})
        Receive(In::SkillActiveSet{.agent = HERO, .skill = SkillId(skill)});
    Receive(In::SkillActiveClear{.agent = HERO});
    Receive(In::SkillActiveClear{.agent = HERO});
    std::string active;
    for (const SkillActiveChanged& event : Events<SkillActiveChanged>())
        active += (event.isActive ? "+" : "-") + std::to_string(IdNumber(event.skill));
    EXPECT_EQ(active, "+5-5+7-7");

    Receive(In::SkillSlotToggle{.agent = HERO, .slot = 1, .isOn = 1});
    Receive(In::SkillSlotToggleAll{.agent = HERO, .bits = 0x81});
    std::string toggled;
    for (const SkillSlotToggled& event : Events<SkillSlotToggled>())
        toggled += (event.isOn ? "+" : "-") + std::to_string(event.slot);
    EXPECT_EQ(toggled, "+1+0-1+7");
    EXPECT_TRUE(CharCliSkillBarIsSlotToggled(HERO, 7));
}

TEST_F(ChCliSkill, AdrenalineIsGainedAndSpent)
{
    const SkillId first = Charged(60), second = Charged(ConstSkillGet(first).charge + 1u);
    const uint32_t most = ConstSkillGet(first).charge;
    Load({IdNumber(first), IdNumber(second), IdNumber(first)}, {0, 0, 1}, true);
    Events();
    const auto adrenaline = [](uint32_t slot) { return CharCliSkillBarGetAdrenaline(HERO, slot); };
    Receive(In::AdrenalineGain{.agent = HERO, .amount = 26});
    EXPECT_EQ(Events(), "AdrenalineGained AdrenalineChanged");
    EXPECT_EQ(adrenaline(1), 26u);
    Receive(In::AdrenalineGain{.agent = HERO, .amount = 0xFFFFFFFF});
    EXPECT_EQ(adrenaline(0), most);

    Receive(In::AdrenalineSet{.agent = HERO, .skill = second, .value = 26});
    Receive(In::AdrenalineSpend{.agent = HERO, .skill = first, .copy = 1});
    EXPECT_EQ(adrenaline(0), most - 25);
    EXPECT_EQ(adrenaline(1), 1u);
    EXPECT_EQ(adrenaline(2), 0u);
    Receive(In::AdrenalineSpend{.agent = HERO, .skill = first, .copy = 1});
    EXPECT_EQ(adrenaline(1), 0u);

    // A skill that recharges gains none and loses what it has.
    Receive(In::SkillRechargeStart{.agent = HERO, .skill = first, .seconds = 5});
    Receive(In::AdrenalineGain{.agent = HERO, .amount = 3});
    EXPECT_EQ(adrenaline(0), 0u);
    EXPECT_EQ(adrenaline(2), 3u);
}

TEST_F(ChCliSkill, KnownSkillsAreCounted)
{
    In::KnownSkillLoad all{.bits = {128, {}}};
    std::ranges::fill(all.bits.items, ~0u);
    Receive(all);
    EXPECT_EQ(CharCliKnownSkillEnum().size(), SKILL_COUNT - 1) << "there are no more skills than those";
    EXPECT_EQ(CharCliKnownSkillGetCount(SkillId(4000)), 0u);

    Receive(In::KnownSkillLoad{.bits = {2, {0x21, 1}}});
    EXPECT_EQ(Known(), "5x1 32x1 ");
    Receive(In::KnownSkillAdd{.skill = SkillId(7), .count = 3});
    Receive(In::KnownSkillSetCount{.skill = SkillId(5), .count = 2});
    Receive(In::KnownSkillSetCount{.skill = SkillId(32)});
    EXPECT_EQ(Known(), "5x2 7x3 ");
    EXPECT_EQ(Events<SkillLearnt>().back().copy, 2u);

    Receive(In::KnownSkillRemove{.skill = SkillId(7)});
    std::string copies;
    for (const SkillForgotten& event : Events<SkillForgotten>())
        copies += std::to_string(event.copy);
    EXPECT_EQ(copies, "210");
    Receive(In::SkillTest{.agent = HERO, .skill = SkillId(7)});
    Receive(In::SkillTest{.agent = HERO, .skill = SkillId(5)});
    const auto tests = Events<SkillTested>();
    EXPECT_FALSE(tests[0].isKnown);
    EXPECT_TRUE(tests[1].isKnown);
}

TEST_F(ChCliSkill, ASkillGivesWayToAnother)
{
    Enter(0);
    Receive(In::PlayerJoin{.player = PlayerId(1), .agent = HERO});
    Receive(In::KnownSkillAdd{.skill = SkillId(5), .count = 3});
    Load({5, 5, 7, 5}, {0, 1, 0, 2}, true);
    Events();
    const auto replace = [&](uint32_t newSkill, uint32_t copy)
    { Receive(In::KnownSkillReplace{.newSkill = SkillId(newSkill), .oldSkill = SkillId(5), .copy = copy}); };
    replace(9, 1);
    EXPECT_EQ(Events(), "SkillLearnt SkillForgotten SkillBarChanged SkillReplaced");
    EXPECT_EQ(Bar(), "0:5.0 1:9.0 2:7.0 3:5.1 ");
    EXPECT_EQ(Known(), "5x2 9x1 ");

    replace(5, 0);      // itself
    replace(11, 2);     // a copy that nobody has
    EXPECT_EQ(Events(), "");
    replace(11, 0);
    replace(12, 0);
    EXPECT_EQ(Known(), "9x1 11x1 12x1 ");
}

TEST_F(ChCliSkill, ThePlayerEditsBars)
{
    Load({5, 7}, {0, 0}, true);
    Enter(1);
    CharCliSkillBarEditSlot(HERO, 2, SkillId(9), 0);
    EXPECT_FALSE(IsAnythingSent()) << "not where one fights";

    Enter(0);
    Receive(In::SkillSlotToggleAll{.agent = HERO, .bits = 0x05});
    CharCliSkillBarEditSlot(HERO, 2, SkillId(9), 0);
    EXPECT_EQ(Sent<Out::SkillBarSetSlot>().slot, 2u);
    EXPECT_FALSE(CharCliSkillBarIsSlotToggled(HERO, 2));

    // What a slot holds takes its toggle along.
    CharCliSkillBarEditSwap(HERO, 0, 4);
    const auto move = Sent<Out::SkillBarMove>();
    EXPECT_EQ(move.skill, SkillId(5));
    EXPECT_EQ(move.slot, 4u);
    EXPECT_TRUE(CharCliSkillBarIsSlotToggled(HERO, 4));
    EXPECT_FALSE(CharCliSkillBarIsSlotToggled(HERO, 0));
    CharCliSkillBarEditSwap(HERO, 0, 1);
    EXPECT_EQ(Sent<Out::SkillBarMove>().slot, 0u);
    CharCliSkillBarEditSwap(HERO, 0, 2);
    EXPECT_EQ(Sent<Out::SkillBarSwap>().otherSkill, SkillId(9));
    CharCliSkillBarEditSwap(HERO, 5, 6);
    EXPECT_FALSE(IsAnythingSent());
    EXPECT_EQ(Bar(), "0:9.0 2:7.0 4:5.0 ");

    CharCliSkillBarEditAll(HERO, std::array{SkillId(5), SkillId(7), SkillId(5), SkillId(5)});
    EXPECT_EQ(Sent<Out::SkillBarSetAll>().skills.count, 4u);
    EXPECT_EQ(Bar(), "0:5.0 1:7.0 2:5.1 3:5.2 ");

    CheckRecorder checks;
    CharCliSkillBarEditSlot(HERO, 8, SkillId(9), 0);
    CharCliSkillBarEditAll(HERO, std::vector<SkillId>(9));
    EXPECT_EQ(checks.Take(), 2u);
    EXPECT_FALSE(IsAnythingSent());
}

TEST_F(ChCliSkill, HeroesAreToldWhereOneFights)
{
    Load({5, 7}, {0, 3}, true);
    Enter(0);
    CharCliSkillBarUse(HERO, 1, AgentId(70));
    EXPECT_FALSE(IsAnythingSent());
    Enter(1);
    CharCliSkillBarUse(HERO, 1, AgentId(70));
    const auto use = Sent<Out::HeroUseSkill>();
    EXPECT_EQ(use.skill, SkillId(7));
    EXPECT_EQ(use.copy, 3u);
    EXPECT_EQ(use.target, AgentId(70));
    CharCliSkillBarSlotCommand(HERO, 0);
    EXPECT_EQ(Sent<Out::HeroSkillCommand>().skill, SkillId(5));
}

TEST_F(ChCliSkill, ASealedDeckIsKeptInFull)
{
    PrSetNumber(PR_NUMBER_SEALED_COUNT, 8);     // of the last one
    PrSetFlag(PR_FLAG_SEALED_3, false);
    Receive(In::SealedDeck{.agent = HERO, .seed = 77});
    EXPECT_TRUE(Events().ends_with("SealedDeckSet SkillBarChanged"));
    EXPECT_EQ(PrGetNumber(PR_NUMBER_SEALED_SEED), 77u);
    EXPECT_EQ(PrGetNumber(PR_NUMBER_SEALED_COUNT), SEALED_DECK_FULL_SIZE);
    EXPECT_TRUE(PrGetFlag(PR_FLAG_SEALED_3));
}

TEST_F(ChCliSkill, WhatDoesntFitChangesNothing)
{
    Load({5, 7}, {0, 0}, true);
    Events();
    const SkillId none{SKILL_COUNT};
    Load({5, SKILL_COUNT}, {0, 0}, false);
    Receive(In::SkillBarLoad{.agent = AgentId(0xFFFFFFFF), .isNew = 1});
    Receive(In::SkillBarSetSlot{.agent = HERO, .slot = 8, .skill = SkillId(9)});
    Receive(In::SkillBarSetSlot{.agent = HERO, .slot = 0, .skill = none});
    Receive(In::SkillSlotToggle{.agent = HERO, .slot = 200, .isOn = 1});
    Receive(In::AdrenalineSet{.agent = HERO, .value = 5});
    Receive(In::AdrenalineSpend{.agent = HERO, .skill = none});
    Receive(In::KnownSkillAdd{.skill = none, .count = 1});
    Receive(In::KnownSkillAdd{.skill = SkillId(5)});
    Receive(In::KnownSkillAdd{.skill = SkillId(5), .count = 0xFFFFFFFF});
    Receive(In::KnownSkillSetCount{.skill = SkillId(5), .count = 0xFFFFFFFF});
    Receive(In::KnownSkillRemove{.skill = none});
    Receive(In::KnownSkillReplace{.newSkill = none, .oldSkill = SkillId(5)});
    EXPECT_EQ(Events(), "");
    EXPECT_EQ(Bar(), "0:5.0 1:7.0 ");
    EXPECT_EQ(Known(), "");
}
