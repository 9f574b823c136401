#include "Base/rtl/IdTable.h"
#include "Base/rtl/Ids.h"
#include "Base/rtl/SortedArray.h"

#include <gtest/gtest.h>

#include <array>
#include <map>
#include <memory>
#include <string>

namespace
{
struct Named
{
    AgentId agent{};
    std::u16string name;
    std::unique_ptr<int> owned;
};
}

TEST(SortedArray, HoldsWhatAMapWouldHold)
{
    SortedArray<Named, &Named::agent> records;
    std::map<AgentId, std::u16string> expected;
    uint32_t random = 1;
    for (int i = 0; i < 2000; ++i)
    {
        random = random * 1664525 + 1013904223;
        const AgentId agent{random >> 16 & 63};
        if (random & 0x400000)
        {
            Named& record = records.Put(agent);
            EXPECT_EQ(record.name, expected[agent]) << "a new one is empty, an old one as it was";
            record.name = expected[agent] = std::u16string(random % 30, u'x');
        }
        else
            EXPECT_EQ(records.Remove(agent), expected.erase(agent) == 1);

        ASSERT_EQ(records.Count(), expected.size());
        auto next = expected.begin();
        for (const Named& record : records)
        {
            ASSERT_EQ(record.agent, next->first);
            ASSERT_EQ(record.name, next++->second);
        }
        EXPECT_EQ(records.Has(agent), expected.contains(agent));
    }
}

TEST(SortedArray, HoldsKeysAlone)
{
    SortedArray<AgentId> agents;
    for (const uint32_t agent : {7u, 0xFFFFFFFFu, 3u, 7u})
        agents.Put(AgentId(agent));
    EXPECT_TRUE(std::ranges::equal(agents, std::array{AgentId(3), AgentId(7), AgentId(0xFFFFFFFF)}));
}

TEST(IdTable, GrowsToItsLimit)
{
    IdTable<Named, AgentId> table(100);
    EXPECT_EQ(table.Find(AgentId(0)), nullptr);
    table.Get(AgentId(7))->name = u"Ana";
    EXPECT_EQ(table.Count(), 8u);
    EXPECT_EQ(table.Find(AgentId(6))->name, u"");
    EXPECT_NE(table.Get(AgentId(99)), nullptr);
    EXPECT_EQ(table.Find(AgentId(7))->name, u"Ana");
    for (const uint32_t id : {100u, 0xFFFFFFFFu})
    {
        EXPECT_EQ(table.Get(AgentId(id)), nullptr);
        EXPECT_EQ(table.Find(AgentId(id)), nullptr);
    }
    EXPECT_EQ(table.Count(), 100u);
}
