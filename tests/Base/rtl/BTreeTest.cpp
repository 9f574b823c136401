#include "Base/rtl/BTree.h"

#include "Support/CheckRecorder.h"

#include <gtest/gtest.h>

#include <random>
#include <set>
#include <vector>

namespace
{
struct Block
{
    uint32_t size;
    uint32_t offset;
    bool operator<(const Block& other) const { return size < other.size; }
};

struct BySize
{
    int operator()(const Block& key, const Block& block) const
    {
        return (key.size > block.size) - (key.size < block.size);
    }
};
using Blocks = BTree<Block, BySize>;
}

TEST(BTree, HoldsWhatASortedSetHolds)
{
    std::mt19937 random(3);
    Blocks tree;
    std::multiset<Block> model;
    for (uint32_t step = 0; step < 60000; ++step)
    {
        // The range narrows and widens, so the tree grows to several levels and shrinks to nothing again.
        const bool growing = step % 20000 < 9000;
        const Block key = {static_cast<uint32_t>(random() % 2000), step};
        if (random() % 10 < (growing ? 7u : 2u))
        {
            tree.Insert(key);
            model.insert(key);
            continue;
        }
        const auto found = model.find(key);
        ASSERT_EQ(tree.Find(key) != nullptr, found != model.end());
        ASSERT_EQ(tree.Delete(key), found != model.end());
        if (found != model.end())
            model.erase(found);
        if (step % 1000 == 0)
        {
            Blocks::Iterator at(tree);
            for (auto expected = model.rbegin(); expected != model.rend(); ++expected)
                ASSERT_EQ(at.Next()->size, expected->size);
            ASSERT_EQ(at.Next(), nullptr);
        }
    }
    for (const Block& block : model)
        EXPECT_TRUE(tree.Delete(block));
    EXPECT_TRUE(tree.IsEmpty());
}

TEST(BTree, EqualRecordsKeepTheirOrder)
{
    Blocks tree;
    for (uint32_t i = 0; i < 100; ++i)
        tree.Insert({7, i});
    Blocks::Iterator at(tree);
    for (uint32_t i = 100; i-- > 0;)
        EXPECT_EQ(at.Next()->offset, i);
}

TEST(BTree, AVisitorFindsTheBestFit)
{
    Blocks tree;
    for (uint32_t size = 10; size < 4000; size += 10)
        tree.Insert({size, size});
    for (uint32_t need : {1u, 10u, 11u, 1234u, 3990u, 3991u})
    {
        uint32_t best = 0;
        const Block* stopped = tree.Search(
            [&](const Block& block)
            {
                if (block.size < need)
                    return 1;
                if (!best || block.size < best)
                    best = block.size;
                return -1;
            });
        EXPECT_EQ(stopped, nullptr);
        EXPECT_EQ(best, need > 3990 ? 0 : (need + 9) / 10 * 10) << need;
    }
}

// The order within a node is part of the contract: visitors gather what they pass.
TEST(BTree, AVisitorSeesTheFirstRecordAndThenFromTheRight)
{
    Blocks tree;
    for (uint32_t size = 1; size <= 5; ++size)
        tree.Insert({size, 0});
    std::vector<uint32_t> seen;
    const Block* found = tree.Search(
        [&](const Block& block)
        {
            seen.push_back(block.size);
            return BySize()({3, 0}, block);
        });
    EXPECT_EQ(found->size, 3u);
    EXPECT_EQ(seen, (std::vector<uint32_t>{1, 5, 4, 3}));
}

TEST(BTree, DoesNotChangeWhileItIsWalked)
{
    Blocks tree;
    tree.Insert({1, 0});
    CheckRecorder checks;
    {
        Blocks::Iterator at(tree);
        EXPECT_EQ(at.Next()->size, 1u);
        tree.Insert({2, 0});
        EXPECT_FALSE(tree.Delete({1, 0}));
        tree.Clear();
        EXPECT_EQ(checks.Take(), 3u);
    }
    EXPECT_TRUE(tree.Delete({1, 0}));
}

TEST(Ring, OwnersAreSharedUntilItDissolves)
{
    int first, second;
    RingNode a, b, c;
    RingSetOwner(&a, &first);
    RingJoin(&b, &a);
    {
        RingNode gone;
        RingJoin(&gone, &b);
        RingJoin(&c, &gone);
        EXPECT_EQ(c.owner, &first);
    }
    RingSetOwner(&b, &second);
    EXPECT_TRUE(a.owner == &second && b.owner == &second && c.owner == &second);
    RingDissolve(&a);
    for (const RingNode* node : {&a, &b, &c})
        EXPECT_TRUE(node->prev == node && node->next == node && !node->owner);
}
