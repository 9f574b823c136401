// Character data, pools, summaries, and the timers of characters and items.

#include "Support/CheckRecorder.h"
#include "Text/Rules/CharData.h"
#include "Text/Rules/CharPool.h"
#include "Text/Rules/CharSummary.h"
#include "Text/Rules/ItemTimer.h"

#include <gtest/gtest.h>

#include <cstring>
#include <string>
#include <vector>

TEST(CharData, LevelsFollowFromExperience)
{
    const struct
    {
        uint32_t level, xp;
    } cases[] = {{0, 0}, {1, 2000}, {20, 154000}, {21, 168000}, {22, 182600}, {23, 197600}, {286340, 4294952600}};
    for (const auto& c : cases)
    {
        EXPECT_EQ(CharDataGetLevelXp(c.level), c.xp);
        EXPECT_EQ(CharDataGetLevel(c.xp), c.level);
        if (c.level)
        {
            EXPECT_EQ(CharDataGetLevel(c.xp - 1), c.level - 1);
        }
    }
    EXPECT_EQ(CharDataGetLevel(~0u), 286340u);
    EXPECT_EQ(CharDataGetLevelBounds(182599), (CharLevelBounds{168000, 182600}));
}

TEST(CharData, FieldsAndCostsStayInTheirTables)
{
    const uint32_t word =
        CharDataMakeField(APPEARANCE_PROFESSION, 9) | CharDataMakeField(APPEARANCE_HAIR_STYLE, 64 + 33);
    EXPECT_EQ(word, 9u << 20 | 33u << 24);
    EXPECT_EQ(CharDataGetField(APPEARANCE_HAIR_STYLE, word), 33u);
    EXPECT_EQ(CharDataGetRankCost(12), 20u);
    EXPECT_EQ(CharDataGetNextRankCost(7), 9);
    EXPECT_EQ(CharDataGetNextRankCost(12), -1);
    EXPECT_EQ(CharDataGetThreshold(20), CharDataGetThreshold(~0u));

    CheckRecorder checks;
    EXPECT_EQ(CharDataGetField(8, ~0u), 0u);
    EXPECT_EQ(CharDataGetRankCost(13), 0u);
    EXPECT_EQ(CharDataGetNextRankCost(13), -1);
    EXPECT_EQ(checks.Take(), 3u);
}

TEST(CharPool, MovesTowardsItsEnds)
{
    const auto after = [](float current, float rate, TimeMs time) {
        return CharPoolPeek({current, 100, rate, 0xFFFFFF00}, 0xFFFFFF00 + time);
    };
    EXPECT_FLOAT_EQ(after(50, 2, 10000), 70);
    EXPECT_FLOAT_EQ(after(50, 2, 40000), 100);
    EXPECT_FLOAT_EQ(after(10, -5, 3000), 0);
    EXPECT_FLOAT_EQ(after(-3, -5, 3000), -3);
}

TEST(CharPool, FollowsItsMaximum)
{
    const struct
    {
        float current;
        uint32_t maximum;
        bool adjust;
        float expected;
    } cases[] = {{80, 150, true, 130}, {80, 50, true, 30}, {10, 50, true, -40}, {80, 50, false, 80}};
    for (const auto& c : cases)
    {
        CharPool pool = {c.current, 100, 0, 5};
        EXPECT_FALSE(CharPoolSetMax(pool, 9, 100, c.adjust));
        EXPECT_EQ(pool.updated, 5u);
        EXPECT_TRUE(CharPoolSetMax(pool, 9, c.maximum, c.adjust));
        EXPECT_FLOAT_EQ(pool.current, c.expected);
    }
}

namespace
{
struct Alarm : AgTimerNode
{
    void Fire() override { ++fired; }
    int fired = 0;
};

class Timers : public testing::Test
{
protected:
    Timers() { AgTimerUseSet(&m_set); }
    ~Timers() override { AgTimerUseSet(nullptr); }
    AgTimerSet m_set;
};

// Tells what happened: "+key=value" for expired entries, "-key=value" for cancelled ones.
struct Recorder : ItemTimer
{
    explicit Recorder(std::string& told) : told(told) {}
    void OnExpire(uint32_t key, uint32_t value) override { Tell('+', key, value); }
    void OnCancel(uint32_t key, uint32_t value) override { Tell('-', key, value); }
    void Tell(char sign, uint32_t key, uint32_t value)
    {
        told += sign + std::to_string(key) + "=" + std::to_string(value) + " ";
    }
    std::string& told;
};
}

TEST_F(Timers, TheEarliestSelectedTimeCounts)
{
    Alarm alarm;
    const TimeMs times[] = {100, 0xFFFFFFF0};
    CharTimerScheduleEarliest(alarm, 0b11, times);
    EXPECT_EQ(alarm.Due(), 0xFFFFFFF0);
    CharTimerScheduleEarliest(alarm, 0b01, times);
    m_set.Advance(99);
    EXPECT_EQ(alarm.fired, 0);
    m_set.Advance(100);
    EXPECT_EQ(alarm.fired, 1);

    CharTimerScheduleEarliest(alarm, 0b11, times);
    CharTimerScheduleEarliest(alarm, 0b100, times);     // selects none of them
    EXPECT_FALSE(alarm.IsQueued());
}

// Each that fires sets itself again for the same instant: the clock must get on all the same.
TEST_F(Timers, ACrowdWaitsForTheNextInstant)
{
    struct Restless : Alarm
    {
        void Fire() override
        {
            ++fired;
            AgTimerSetDue(*this, AgGetServerTime());
        }
    } restless;
    AgTimerSetDue(restless, 0);
    m_set.Advance(3);
    EXPECT_EQ(m_set.Now(), 3u);
    EXPECT_LT(restless.fired, 20000);
}

TEST_F(Timers, KeepTheirDistanceWhenTheClockIsSetAnew)
{
    Alarm alarm;
    std::string told;
    auto* timer = new Recorder(told);
    m_set.Advance(1000);
    AgTimerSetDue(alarm, 1200);
    ItemTimerAdd(*timer, 1, 100, 10);
    ItemTimerAdd(*timer, 2, 300, 20);
    m_set.SetClock(5000);
    EXPECT_EQ(alarm.Due(), 5200u);
    m_set.Advance(5299);
    EXPECT_EQ(told, "+1=10 ");
    EXPECT_EQ(alarm.fired, 1);
    m_set.Advance(5300);
    EXPECT_EQ(told, "+1=10 +2=20 ");
    ItemTimerDestroy(timer);
}

TEST_F(Timers, ItemEntriesFireInOrderAcrossTheWrapOfTheClock)
{
    std::string told;
    m_set.Advance(0xFFFFFF00);
    auto* timer = new Recorder(told);
    ItemTimerAdd(*timer, 1, 0x200, 10);
    ItemTimerAdd(*timer, 2, 0x80, 20);
    ItemTimerAdd(*timer, 3, 0x80, 30);
    ItemTimerAdd(*timer, 4, 0, 40);
    ItemTimerAdd(*timer, 5, 0x20, 50);
    ItemTimerCancel(*timer, 5);
    ItemTimerCancel(*timer, 99);
    EXPECT_EQ(timer->Due(), 0xFFFFFF80);
    m_set.Advance(0xFFFFFF80);
    EXPECT_EQ(told, "+4=40 -5=50 +3=30 +2=20 ");
    EXPECT_EQ(timer->Due(), 0x100u);
    m_set.Advance(0x100);
    EXPECT_FALSE(timer->IsQueued());

    told.clear();
    ItemTimerAdd(*timer, 7, 20, 1);
    ItemTimerAdd(*timer, 6, 10, 1);
    ItemTimerDestroy(timer);
    EXPECT_EQ(told, "-6=1 -7=1 ");
    m_set.Advance(0x1000);
}

namespace
{
CharSummary ExampleSummary()
{
    return {.character = CharDataMakeField(APPEARANCE_PROFESSION, 8),
            .map = 0x1234,
            .missionWord = 0x56789ABC,
            .guildKey = {1, 2, 3, 4},
            .chapter = 15,
            .level = 21,
            .secondProfession = 9,
            .isPvp = true,
            .showsAll = true,
            .itemCount = 5,
            .items = {{1, 2, 3}, {4, 5, 6}, {7, 8, 9}, {10, 11, 12}, {65535, 65534, 255}}};
}

// As the first layout had it: 33 bytes, then 4 for each item.
std::vector<uint8_t> OldRecord(uint8_t items)
{
    std::vector<uint8_t> record(33 + 4 * items);
    record[0] = 3;
    record[2] = 0x77;
    const uint32_t words[] = {5, CharDataMakeField(APPEARANCE_PROFESSION, 8), 99, 11, 12, 13, 14};
    std::memcpy(&record[4], words, sizeof(words));
    record[32] = items;
    for (uint8_t i = 0; i < items * 4; ++i)
        record[33 + i] = i + 1;
    return record;
}
}

TEST(CharSummary, ReadsWhatItWroteAndNothingShorter)
{
    const CharSummary written = ExampleSummary();
    Array<uint8_t> record;
    CharSummaryWrite(written, record);
    ASSERT_EQ(record.Count(), 62u);
    CharSummary read;
    EXPECT_TRUE(CharSummaryRead(record, read));
    EXPECT_EQ(read, written);
    for (size_t size = 0; size < record.Count(); ++size)
        EXPECT_FALSE(CharSummaryRead(std::span<const uint8_t>(record).first(size), read)) << size;
    for (const uint8_t version : {0, 2, 7})
    {
        record[0] = version;
        EXPECT_FALSE(CharSummaryRead(record, read)) << version;
    }
}

TEST(CharSummary, BringsOldRecordsUpToDate)
{
    for (const uint8_t items : {0, 2})
    {
        CharSummary read;
        bool wasOlder = false;
        ASSERT_TRUE(CharSummaryRead(OldRecord(items), read, &wasOlder));
        EXPECT_TRUE(wasOlder);
        CharSummary expected = {.character = CharDataMakeField(APPEARANCE_PROFESSION, 8),
                                .map = 0x77,
                                .missionWord = 5,
                                .guildKey = {11, 12, 13, 14},
                                .chapter = 2,
                                .showsAll = true,
                                .itemCount = items};
        if (items)
        {
            expected.items[0] = {0x0201, 0x0403, 0};
            expected.items[1] = {0x0605, 0x0807, 0};
        }
        EXPECT_EQ(read, expected);
    }
}
