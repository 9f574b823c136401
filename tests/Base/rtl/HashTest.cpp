#include "Base/rtl/Hash.h"

#include "Support/CheckRecorder.h"

#include <gtest/gtest.h>

#include <deque>
#include <map>
#include <memory>
#include <random>
#include <set>
#include <vector>

namespace
{
struct Node
{
    explicit Node(uint32_t id) : id(id) {}
    uint32_t id;
    HashLink link;
};
using Nodes = Hash<Node, &Node::link, &Node::id>;
}

// Against a map, with equal keys, while the table grows to its most buckets and beyond.
TEST(Hash, FindsTheFirstOfEachKeyAndWalksInOrderOfInsertion)
{
    std::mt19937 random(2);
    Nodes table;
    std::map<uint32_t, std::unique_ptr<Node>> inOrder;
    std::multimap<uint32_t, Node*> byKey;
    uint32_t next = 0;
    for (int step = 0; step < 20000; ++step)
    {
        const uint32_t key = random() % 3000;
        if (random() % 3)
        {
            auto node = std::make_unique<Node>(key);
            table.Insert(*node);
            byKey.emplace(key, node.get());
            inOrder.emplace(next++, std::move(node));
        }
        else if (Node* found = table.Find(key))
        {
            ASSERT_EQ(found, byKey.lower_bound(key)->second);
            byKey.erase(byKey.lower_bound(key));
            std::erase_if(inOrder, [=](const auto& entry) { return entry.second.get() == found; });
        }
        else
            ASSERT_EQ(byKey.count(key), 0u);
    }
    EXPECT_EQ(table.BucketCount(), Nodes::DEFAULT_MOST_BUCKETS);
    auto expected = inOrder.begin();
    for (Node& node : table)
        ASSERT_EQ(&node, (expected++)->second.get());
    EXPECT_EQ(expected, inOrder.end());
}

TEST(Hash, DoublesWhenAChainWouldPassFour)
{
    Nodes table(5, 16);
    std::deque<Node> nodes;
    for (uint32_t i = 0; i < 4; ++i)
        table.InsertHashed(nodes.emplace_back(i), 3);
    EXPECT_EQ(table.BucketCount(), 8u);
    for (uint32_t i = 4; i < 9; ++i)
        table.InsertHashed(nodes.emplace_back(i), 3);
    EXPECT_EQ(table.BucketCount(), 16u);

    CheckRecorder checks;
    table.SetBucketCount(1);
    table.SetBucketCount(12);
    EXPECT_EQ(checks.Take(), 2u);
}

// If each walked along the others, this would take hours.
TEST(Hash, AMillionMayHaveOneKey)
{
    Nodes table;
    std::deque<Node> nodes;
    for (uint32_t i = 0; i < 1'000'000; ++i)
        table.Insert(nodes.emplace_back(7));
    for (; nodes.size() > 1; nodes.pop_back())
        ASSERT_EQ(table.Find(7), &nodes.front());
    EXPECT_EQ(table.Count(), 1u);
}

// A file server had a million files in a thousand buckets, and nothing else was done for half a minute.
TEST(Hash, NobodyCanChooseKeysOfOneBucket)
{
    constexpr uint64_t INVERSE = 0xF1DE83E19937733D;     // of the factor
    std::set<uint32_t> hashes;
    for (uint64_t i = 1; i <= 1000; ++i)
    {
        // All of these would have the hash 0 if the program lay at the start of the memory.
        const uint64_t half = i * INVERSE;
        hashes.insert(HashByValue::Hash((half ^ half >> 32) * INVERSE));
    }
    EXPECT_GT(hashes.size(), 900u);
}

// Where all were as far from each other, a thousand shared twenty buckets in some runs of the program.
TEST(Hash, NumbersThatFollowEachOtherLieAnywhere)
{
    std::set<uint32_t> distances;
    for (uint32_t i = 1; i <= 1000; ++i)
        distances.insert(HashByValue::Hash(i + 1) - HashByValue::Hash(i));
    EXPECT_GT(distances.size(), 900u);
}

TEST(Hash, FindsTextsWhateverTheirCase)
{
    struct Setting
    {
        char16_t name[16];
        HashLink link;
    };
    Hash<Setting, &Setting::link, &Setting::name, HashByTextIW> table;
    Setting language = {u"Language"}, volume = {u"volume"};
    table.Insert(language);
    table.Insert(volume);
    EXPECT_EQ(table.Find(u"LANGUAGE"), &language);
    EXPECT_EQ(table.Find(u"Volume"), &volume);
    EXPECT_EQ(table.Find(u"Volum"), nullptr);
}

TEST(Hash, ObjectsComeAndGoWhileItIsWalked)
{
    std::map<uint32_t, std::unique_ptr<Node>> nodes;
    Nodes table;
    const auto add = [&](uint32_t id)
    {
        nodes[id] = std::make_unique<Node>(id);
        table.Insert(*nodes[id]);
    };
    for (uint32_t id = 0; id < 100; ++id)
        add(id);

    // Each visit ends the object at hand and the one behind it, and for a while brings two new ones.
    std::vector<uint32_t> seen;
    for (Node& node : table)
    {
        const uint32_t id = node.id;
        seen.push_back(id);
        nodes.erase(id);
        nodes.erase(id + 1);
        if (id < 100)
            add(1000 + id), add(1001 + id);
    }
    ASSERT_EQ(seen.size(), 100u);
    for (uint32_t i = 0; i < 50; ++i)
        EXPECT_TRUE(seen[i] == 2 * i && seen[50 + i] == 1000 + 2 * i);
    EXPECT_TRUE(table.IsEmpty());
    EXPECT_EQ(table.First(), nullptr);
}
