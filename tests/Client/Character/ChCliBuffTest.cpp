#include "Client/Character/ChCliInt.h"
#include "Client/ClientRun.h"
#include "Support/CheckRecorder.h"

namespace
{
constexpr AgentId TARGET{60}, SOURCE{61};
constexpr BuffId BUFF{9};

class ChCliBuff : public ClientRun
{
protected:
    void AddTimed(BuffId buff, float seconds)
    {
        Receive(In::BuffTargetAddTimed{
            .target = TARGET, .skill = SkillId(5), .level = 3, .buff = buff, .seconds = seconds});
    }
};

class ChCliVitals : public ClientRun
{
protected:
    using enum AgentEventKind;

    float Energy(uint32_t pool = 0) const { return CharPoolPeek(vitals.energy[pool], AgGetServerTime()); }
    float Health() const { return CharPoolPeek(vitals.health, AgGetServerTime()); }
    void SetEnergy(float fraction, float other)
    {
        VitalsApplyShare(vitals, ENERGY_FRACTION, fraction);
        VitalsSetForeseenEnergy(vitals, other, 0);
    }

    CharVitals vitals;
};

class ChCliScore : public ClientRun
{
protected:
    void Stage(std::initializer_list<uint32_t> values)
    {
        In::ScoreValues in{};
        for (const uint32_t value : values)
            in.values.items[in.values.count++] = value;
        Receive(in);
    }
};
}

TEST_F(ChCliBuff, LieOnWhomTheyWereCastOn)
{
    Receive(In::BuffSourceAdd{.target = TARGET, .source = SOURCE, .skill = SkillId(7), .buff = BUFF});
    Receive(In::BuffTargetAdd{.target = TARGET, .source = SOURCE, .skill = SkillId(7), .buff = BUFF});
    AddTimed(BuffId(4), 10);
    EXPECT_EQ(Events(), "BuffSourceAdded BuffAdded BuffAdded");
    ASSERT_EQ(CharCliBuffEnumSource(SOURCE).size(), 1u);
    EXPECT_EQ(CharCliBuffEnumSource(SOURCE)[0].target, TARGET);
    ASSERT_EQ(CharCliBuffEnumTarget(TARGET).size(), 2u);
    EXPECT_EQ(CharCliBuffEnumTarget(TARGET)[0].buff, BuffId(4)) << "in the order of their ids";
    EXPECT_EQ(CharCliBuffEnumTarget(TARGET)[1].source, SOURCE);

    AddTimed(BUFF, 10);
    EXPECT_EQ(CharCliBuffEnumTarget(TARGET)[1].source, SOURCE) << "the first one stays";
    EXPECT_EQ(Events(), "");

    Receive(In::BuffSourceRemove{.source = SOURCE, .buff = BUFF});
    Receive(In::BuffTargetRemove{.target = TARGET, .buff = BUFF});
    Receive(In::BuffTargetRemove{.target = TARGET, .buff = BUFF});
    EXPECT_EQ(Events(), "BuffSourceRemoved BuffRemoved");
    Receive(In::AgentDataRemove{.agent = TARGET});
    EXPECT_TRUE(CharCliBuffEnumTarget(TARGET).empty());

    for (uint32_t buff = 1; buff < 2 * BUFFS_MOST; ++buff)
        AddTimed(BuffId(buff), 10);
    EXPECT_EQ(CharCliBuffEnumTarget(TARGET).size(), BUFFS_MOST) << "no server fills the memory with them";
}

// A place may be open for days, and foes come back as other agents.
TEST_F(ChCliBuff, LieOnTheTenThousandthToo)
{
    Receive(In::PlayerJoin{.player = PlayerId{1}, .agent = TARGET});
    for (uint32_t i = 1; i <= 10000; ++i)
    {
        const AgentId foe{i};
        Receive(In::BuffTargetAddTimed{.target = foe, .skill = SkillId(5), .buff = BUFF, .seconds = 1});
        ASSERT_EQ(CharCliBuffEnumTarget(foe).size(), 1u) << i;
        if (foe != TARGET)
            Receive(In::BuffTargetRemove{.target = foe, .buff = BUFF});
    }
    EXPECT_EQ(CharCliBuffEnumTarget(TARGET).size(), 1u);
}

TEST_F(ChCliBuff, CanLastLonger)
{
    AddTimed(BUFF, 10);
    TimeAdvance(4000);
    Events();
    Receive(In::BuffTargetExtend{.target = TARGET, .level = 8, .buff = BUFF, .seconds = 20});
    const BuffTarget& buff = CharCliBuffEnumTarget(TARGET)[0];
    EXPECT_EQ(buff.start, TimeGetMs());
    EXPECT_EQ(buff.seconds, 20);
    EXPECT_EQ(buff.level, 3u) << "the level is only told";
    EXPECT_EQ(Events<BuffChanged>()[0].level, 8u);

    // Neither what somebody keeps up, nor by what is no time.
    Receive(In::BuffTargetAdd{.target = TARGET, .source = SOURCE, .skill = SkillId(7), .buff = BuffId(10)});
    Events();
    Receive(In::BuffTargetExtend{.target = TARGET, .buff = BuffId(10), .seconds = 5});
    Receive(In::BuffTargetExtend{.target = TARGET, .buff = BUFF, .seconds = NAN});
    Receive(In::BuffTargetExtend{.target = SOURCE, .buff = BUFF, .seconds = 5});
    AddTimed(BuffId(11), INFINITY);
    Receive(In::BuffTargetAdd{.target = TARGET, .skill = SkillId(SKILL_COUNT), .buff = BuffId(12)});
    Receive(In::BuffSourceAdd{.source = AgentId(0xFFFFFFFF), .buff = BUFF});
    EXPECT_EQ(Events(), "");
}

TEST_F(ChCliVitals, StartFullAndGrowWithTheirMaximum)
{
    EXPECT_EQ(Energy(), 1);
    VitalsApplyNumber(vitals, MOST_ENERGY, 100);
    SetEnergy(0.5f, 0.25f);
    VitalsApplyNumber(vitals, MOST_ENERGY, 120);
    EXPECT_EQ(Energy(), 70);
    EXPECT_EQ(Energy(1), 45);
    VitalsApplyNumber(vitals, MOST_HEALTH, 30);
    VitalsApplyShare(vitals, HEALTH_RATE, 0.1f);
    VitalsApplyShare(vitals, HEALTH_FRACTION, 0.5f);
    m_serverClock.Advance(2000);
    EXPECT_FLOAT_EQ(Health(), 15 + 2 * 3);
    VitalsApplyShare(vitals, WOUND, -0.5f);
    EXPECT_FLOAT_EQ(Health(), 6);
    VitalsApplyNumber(vitals, FULL_HEALTH, 0);
    EXPECT_EQ(Health(), 30);
}

TEST_F(ChCliVitals, ChangesOfEnergyStartFromTheLowerPool)
{
    VitalsApplyNumber(vitals, MOST_ENERGY, 100);
    SetEnergy(0.8f, 0.6f);
    VitalsApplyShare(vitals, ENERGY_CHANGE, 0.1f);
    EXPECT_FLOAT_EQ(Energy(), 70);
}

TEST_F(ChCliVitals, TheDeadHaveNone)
{
    VitalsApplyNumber(vitals, MOST_ENERGY, 100);
    VitalsApplyShare(vitals, ENERGY_RATE, 0.1f);
    VitalsSetFlags(vitals, CHAR_DEAD);
    m_serverClock.Advance(5000);
    EXPECT_EQ(Energy(), 0);
    EXPECT_EQ(Health(), 0);
    VitalsApplyNumber(vitals, MOST_ENERGY, 150);
    EXPECT_EQ(Energy(), 0);

    // Servers may say anything.
    VitalsApplyNumber(vitals, MOST_ENERGY, 0);
    const CharVitals& known = s_client->agents.Get(TARGET)->vitals;
    for (const AgentEventKind kind :
         {WOUND, ENERGY_FRACTION, HEALTH_FRACTION, ENERGY_RATE, HEALTH_RATE, ENERGY_CHANGE, ENERGY_FORESEEN})
        for (const float value : {NAN, INFINITY, -INFINITY})
            Receive(In::AgentValue{.eventKind = kind, .agent = TARGET, .value = value});
    for (const CharPool& pool : {known.health, known.energy[0]})
    {
        EXPECT_EQ(pool.current, 1);
        EXPECT_EQ(pool.rate, 0);
    }
    VitalsApplyShare(vitals, ENERGY_FRACTION, 2);
    VitalsSetForeseenEnergy(vitals, NAN, 1);
    EXPECT_EQ(Energy(), 0);
    EXPECT_EQ(vitals.energy[0].maximum, 150);
}

TEST_F(ChCliScore, ComesInColumns)
{
    Stage({1, 2, 3, 4, 5, 6});
    Stage({11, 12, 13, 14, 15, 16});
    Receive(In::ScoreLoad{.rows = 2, .columnMask = 0b1010});
    EXPECT_EQ(CharCliScoreEnumColumns(), (std::vector<uint32_t>{1, 3}));
    EXPECT_EQ(CharCliScoreGetColumnPart(1, 1), (std::vector<uint32_t>{2, 5}));
    EXPECT_EQ(CharCliScoreGetColumnPart(3, 2), (std::vector<uint32_t>{13, 16}));

    Stage({7, 8, 9});
    Receive(In::ScoreAddRow{.row = 2, .columnMask = 0b0010});
    EXPECT_EQ(CharCliScoreGetColumnPart(1, 0), (std::vector<uint32_t>{1, 4, 7}));
    EXPECT_EQ(CharCliScoreGetColumnPart(3, 0).size(), 2u) << "it wasn't named";
    EXPECT_EQ(Events(), "ScoresReplaced ScoreRowAdded");

    // The number of rows is compared with the values before anything is made of it.
    Stage({1, 2, 3});
    Receive(In::ScoreLoad{.rows = 0xFFFFFFFF, .columnMask = 1});
    Receive(In::ScoreLoad{.rows = 0xFFFFFFFF});
    Receive(In::ScoreAddRow{.row = 9, .columnMask = 0});
    Stage({1, 2, 3, 4});
    Receive(In::ScoreAddRow{.row = 3, .columnMask = 1});
    EXPECT_EQ(Events(), "");
    EXPECT_EQ(CharCliScoreGetColumnPart(1, 0).size(), 3u);
    Stage({1, 2, 3});
    Receive(In::ScoreAddRow{.row = 3, .columnMask = 1});
    EXPECT_EQ(CharCliScoreGetColumnPart(0, 0), (std::vector<uint32_t>{0, 0, 0, 1}))
        << "what was collected wrongly is gone";

    CheckRecorder checks;
    EXPECT_TRUE(CharCliScoreGetColumnPart(32, 0).empty());
    EXPECT_EQ(checks.Take(), 1u);
}
