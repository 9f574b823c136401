// Containers that hand out memory, slots and ids.
#include "Base/rtl/BitSet.h"
#include "Base/rtl/BlockPool.h"
#include "Base/rtl/Fifo.h"
#include "Base/rtl/IdCache.h"
#include "Base/rtl/IdMgr.h"
#include "Base/rtl/Space.h"
#include "Base/rtl/TagList.h"

#include "Support/CheckRecorder.h"

#include <gtest/gtest.h>

#include <deque>
#include <random>
#include <set>
#include <string>

TEST(BlockPool, GivesEveryObjectItsOwnPlace)
{
    struct Item
    {
        uint64_t id;
        std::array<char, 20> text;
    };
    std::mt19937 random(5);
    BlockPool<Item> pool;
    std::vector<Item*> items;
    for (uint64_t id = 0; id < 20000; ++id)
    {
        if (random() % 3)
            items.push_back(pool.New(id, std::array<char, 20>{"text"}));
        else if (!items.empty())
        {
            std::swap(items[random() % items.size()], items.back());
            pool.Delete(items.back());
            items.pop_back();
        }
    }
    std::set<uint64_t> ids;
    for (const Item* item : items)
    {
        EXPECT_EQ(reinterpret_cast<uintptr_t>(item) % alignof(Item), 0u);
        EXPECT_STREQ(item->text.data(), "text");
        ids.insert(item->id);
    }
    EXPECT_EQ(ids.size(), items.size());

    Item* last = items.back();
    pool.Delete(last);
    EXPECT_EQ(pool.New(), last) << "the block freed last is taken first";
    EXPECT_STREQ(TypeName<std::string_view::const_pointer*>(), "const char**");
}

TEST(Fifo, KeepsItsOrderWhileItGrowsAndWraps)
{
    std::mt19937 random(6);
    Fifo<uint32_t> fifo;
    std::deque<uint32_t> model;
    for (uint32_t step = 0; step < 50000; ++step)
    {
        if (random() % 100 < (step / 5000 % 2 ? 40 : 60))
        {
            fifo.Push(step);
            model.push_back(step);
        }
        else if (!model.empty())
        {
            ASSERT_EQ(fifo.Pop(), model.front());
            model.pop_front();
        }
        ASSERT_EQ(fifo.Count(), model.size());
        if (!model.empty())
        {
            const size_t at = random() % model.size();
            ASSERT_EQ(fifo[at], model[at]);
        }
    }
    CheckRecorder checks;
    fifo.Clear();
    EXPECT_EQ(fifo.Pop(), 0u);
    EXPECT_EQ(checks.Take(), 1u);
}

TEST(IdMgr, ReusesTheIdFreedLast)
{
    int a, b, c;
    IdMgr<int> ids(1);
    EXPECT_EQ(ids.Allocate(&a), 1u);
    EXPECT_EQ(ids.Allocate(&b), 2u);
    ids.Free(1);
    ids.Free(2);
    EXPECT_EQ(ids.Allocate(&c), 2u);
    EXPECT_EQ(ids.Get(2), &c);
    EXPECT_EQ(ids.Get(1), nullptr);
    EXPECT_EQ(ids.Get(0), nullptr);

    ids.Park(2);
    EXPECT_EQ(ids.Allocate(&a), 1u);
    EXPECT_EQ(ids.Allocate(&b), 3u) << "a parked id must wait";
    ids.ReuseParked();
    EXPECT_EQ(ids.Allocate(&c), 2u);

    CheckRecorder checks;
    ids.Free(4);
    ids.Free(0);
    ids.Allocate(nullptr);
    EXPECT_EQ(checks.Take(), 3u);
}

TEST(TagList, OwnsItsObjects)
{
    TagList<std::string> list;
    auto* first = list.Append(new std::string("a long text that needs memory of its own"));
    auto* second = list.Append(new std::string("b"));
    list.Append(new std::string("c"));
    delete list.Remove(second);
    EXPECT_EQ(first->next, list.Last());
    EXPECT_EQ(*list.Last()->value, "c");
    EXPECT_EQ(list.Last()->prev, first);
}

TEST(BitSet, EndsInTheLastWordThatHoldsABit)
{
    BitSet bits;
    bits.SetBits(60, 8, 0xA5);
    EXPECT_EQ(bits.Words(), (Array<uint32_t>{0, 0x50000000, 0xA}));
    EXPECT_EQ(bits.FindSet(), 60);
    EXPECT_EQ(bits.FindSet(1, 0x80000000), 65);
    EXPECT_EQ(bits.FindClear(1, 0xF0000000), 61);
    EXPECT_TRUE(bits.Test(62) && !bits.Test(61) && !bits.Test(1000));

    BitSet other;
    other.FromBytes("\xFF\xFF\xFF\xFF\x01\0\0\0\0\0", 10);
    EXPECT_EQ(other.Words(), (Array<uint32_t>{0xFFFFFFFF, 1}));
    EXPECT_EQ(other.FindClear(), 33);
    other.Or(bits);
    EXPECT_EQ(other.Words(), (Array<uint32_t>{0xFFFFFFFF, 0x50000001, 0xA}));

    bits.SetBits(60, 8, 0);
    EXPECT_EQ(bits.Words().Count(), 0u);
    EXPECT_EQ(bits.FindSet(), BitSet::NONE);

    CheckRecorder checks;
    bits.SetBits(0, 4, 16);
    EXPECT_EQ(checks.Take(), 1u);
}

TEST(Space, KeepsBuffersUpToItsLimit)
{
    SpaceShutdown();
    void* buffer = SpaceAlloc(100);
    SpaceFree(buffer);
    EXPECT_EQ(SpaceAlloc(50), buffer);
    SpaceFree(buffer);

    auto* grown = static_cast<uint8_t*>(SpaceAlloc(0x10000, true));
    EXPECT_EQ(std::count(grown, grown + 0x10000, 0), 0x10000);
    void* large = SpaceAlloc(0x10001);
    SpaceFree(large);
    SpaceFree(grown);
    EXPECT_EQ(SpaceAlloc(1), grown);

    CheckRecorder checks;
    SpaceAlloc(0);
    SpaceFree(&checks);
    SpaceFree(large);
    SpaceShutdown();     // one buffer is still in use
    EXPECT_EQ(checks.Take(), 4u);
    SpaceFree(grown);
    SpaceFree(grown);
    EXPECT_EQ(checks.Take(), 1u) << "given back twice";
    SpaceShutdown();
}

TEST(Space, ListsOutgrowTheirRoomAndGiveItBack)
{
    SpaceShutdown();
    constexpr uint32_t COUNT = 0x10000;     // more than is kept
    {
        SpaceVector<uint32_t> lists[2];
        for (uint32_t i = 0; i < COUNT; ++i)
            for (auto& list : lists)
                list.push_back(i);
        for (const auto& list : lists)
            for (uint32_t i = 0; i < COUNT; ++i)
                ASSERT_EQ(list[i], i);
    }
    CheckRecorder checks;
    SpaceShutdown();
    EXPECT_EQ(checks.Take(), 0u);
}

TEST(IdCache, GrowsBeforeItIsTwoThirdsFull)
{
    IdCache cache;
    EXPECT_FALSE(cache.Contains(8));
    cache.Init(3);
    EXPECT_EQ(cache.SlotCount(), 8u);
    for (uint32_t id : {8, 16, 24, 7, 15})     // all but two want the same slot
        cache.InsertMany({&id, 1});
    const uint32_t more[] = {8, 32};
    cache.InsertMany(more);
    EXPECT_EQ(cache.SlotCount(), 16u);
    EXPECT_EQ(cache.Count(), 6u);
    for (uint32_t id : {8, 16, 24, 7, 15, 32})
        EXPECT_TRUE(cache.Contains(id)) << id;
    EXPECT_FALSE(cache.Contains(40));
    EXPECT_FALSE(cache.Contains(0));
    cache.Clear();
    EXPECT_FALSE(cache.Contains(8));
}
