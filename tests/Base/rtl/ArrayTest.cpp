#include "Base/rtl/Array.h"

#include "Support/CheckRecorder.h"

#include <gtest/gtest.h>

#include <memory>
#include <random>
#include <string>
#include <vector>

TEST(Array, GrowsByItsRule)
{
    const struct
    {
        size_t wanted, current;
        uint32_t step;
        size_t capacity;
        uint32_t newStep;
    } cases[] = {
        {5, 0, 16, 5, 16},
        {17, 16, 16, 32, 16},
        {33, 16, 16, 33, 16},
        {20, 16, 8, 24, 8},
        {41, 32, 8, 48, 8},
        {130, 128, 8, 144, 16},
        {17, 16, 0, 32, 64},                                // no step: the default one
        {0x100000001, 0x80000000, 64, 0x100000001, 64},     // more than any block: the heap refuses that, not less
    };
    for (const auto& c : cases)
    {
        uint32_t step = c.step;
        EXPECT_EQ(ArrayCalcCapacity(c.wanted, c.current, step), c.capacity) << c.wanted << " from " << c.current;
        EXPECT_EQ(step, c.newStep) << c.wanted << " from " << c.current;
    }
}

// Elements that own memory, under random changes, must stay what a vector holds.
TEST(Array, HoldsWhatAVectorHolds)
{
    std::mt19937 random(1);
    Array<std::string> array(ArrayStep(16));
    std::vector<std::string> model;
    for (int step = 0; step < 20000; ++step)
    {
        const size_t at = model.empty() ? 0 : random() % model.size();
        const std::string text = "element number " + std::to_string(step);
        switch (random() % 10)
        {
        case 0:
            array.Insert(at, text);
            model.insert(model.begin() + static_cast<long>(at), text);
            break;
        case 1:
            if (!model.empty())
            {
                array.Remove(at);
                model.erase(model.begin() + static_cast<long>(at));
            }
            break;
        case 2:
            if (!model.empty())
            {
                EXPECT_EQ(array.Pop(), model.back());
                model.pop_back();
            }
            break;
        case 3:
            if (!model.empty())
            {
                array.Append(array[at]);     // an element of its own, while it may grow
                model.push_back(std::string(model[at]));
            }
            break;
        case 4:
            if (random() % 50 == 0)
            {
                array.Resize(at, text);
                model.resize(at, text);
            }
            break;
        case 5:
            if (random() % 10 == 0)
            {
                Array<std::string> copy = array;
                EXPECT_EQ(copy.Capacity(), copy.Count());
                array = copy;
            }
            break;
        default:
            EXPECT_EQ(array.Append(text), model.size() + 1);
            model.push_back(text);
        }
        ASSERT_EQ(array.Count(), model.size());
    }
    EXPECT_TRUE(std::equal(model.begin(), model.end(), array.begin(), array.end()));
}

TEST(Array, RefusesIndexesPastItsEnd)
{
    CheckRecorder checks;
    Array<int> array = {1, 2, 3};
    EXPECT_EQ(array[3], 0);
    array.Remove(2, 2);
    array.Truncate(4);
    array.Move(1, 0, 3);
    EXPECT_EQ(checks.Take(), 4u);
    EXPECT_EQ(array, (Array<int>{1, 2, 3}));
    array.Clear();
    array.Pop();
    EXPECT_EQ(checks.Take(), 1u);
}

TEST(Array, MovesOverlappingRuns)
{
    Array<int> array = {0, 1, 2, 3, 4, 5};
    array.Move(1, 0, 4);
    EXPECT_EQ(array, (Array<int>{0, 0, 1, 2, 3, 5}));
    array.Move(0, 2, 4);
    EXPECT_EQ(array, (Array<int>{1, 2, 3, 5, 3, 5}));
}

TEST(Array, HoldsWhatCannotBeCopied)
{
    Array<std::unique_ptr<int>> array;
    for (int i = 0; i < 100; ++i)
        array.Append(std::make_unique<int>(i));
    array.RemoveUnordered(0);
    EXPECT_EQ(*array[0], 99);
    EXPECT_EQ(array.Count(), 99u);
}
