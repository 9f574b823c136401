#include "Base/rtl/Partition.h"
#include "Base/rtl/BitArray2d.h"
#include "Base/rtl/GridWalk.h"
#include "Support/CheckRecorder.h"

#include <gtest/gtest.h>

#include <cmath>
#include <memory>
#include <random>
#include <set>

namespace
{
struct Tree
{
    int number = 0;
    PartitionEntry place;
};
using Forest = Partition<Tree, &Tree::place>;

std::vector<int> TreesIn(Forest& forest, const PartitionRange& cell)
{
    std::vector<int> numbers;
    for (const PartitionCell* found : forest.QueryCells(cell))
        for (const PartitionTag& tag : found->tags)
            numbers.push_back(Forest::ObjectOf(tag).number);
    return numbers;
}
}

TEST(Partition, KeepsObjectsInTheCellsTheyCover)
{
    Forest forest;
    forest.Init({0, 0, 3072, 3072}, 2);
    EXPECT_EQ(forest.Columns(), 16u);

    Tree first{1}, second{2};
    forest.Update(first, {10, 3000, 20, 3010});       // the top left cell
    forest.Update(second, {10, 3000, 200, 3010});     // and the one to its right
    EXPECT_EQ(TreesIn(forest, {0, 0, 1, 1}), (std::vector{1, 2}));
    EXPECT_EQ(TreesIn(forest, {1, 0, 2, 1}), (std::vector{2}));

    // What moves on keeps its place in the cells it does not leave.
    forest.Update(first, {200, 3000, 210, 3010});
    EXPECT_EQ(TreesIn(forest, {1, 0, 2, 1}), (std::vector{2, 1}));
    EXPECT_EQ(TreesIn(forest, {0, 0, 1, 1}), (std::vector{2}));

    std::vector<int> each;
    forest.QueryObjects({0, 0, 16, 16}, [&](const Tree& tree) { each.push_back(tree.number); });
    EXPECT_EQ(each, (std::vector{2, 1}));

    first.place.markers[0] = 7;
    forest.Update(first, {-50, 0, -10, 3000});
    EXPECT_FALSE(first.place.IsLinked());
    EXPECT_EQ(first.place.markers[0], -1);
    EXPECT_EQ(first.place.Range(), PartitionRange());

    const auto before = forest.QueryCells({0, 0, 2, 1});
    EXPECT_EQ(forest.QueryCells({20, 20, 30, 30}).data(), before.data());

    forest.Init({0, 0, 1000, 1000}, 4);
    EXPECT_FALSE(second.place.IsLinked());
}

// 255 columns and a bit: a range that reached past the grid would also pass the largest column number.
TEST(Partition, StaysInTheGridWhenTheWorldIsNotAWholeNumberOfCells)
{
    Forest forest;
    forest.Init({0, 0, 255.4f * 192, 192.4f}, 2);
    ASSERT_EQ(forest.Columns(), 255u);
    Tree tree{1};
    forest.Update(tree, {0, 0, 1e6f, 1e6f});
    EXPECT_EQ(tree.place.Range(), PartitionRange(0, 0, 255, 1));
    forest.Update(tree, {255.2f * 192, 0, 1e6f, 1e6f});
    EXPECT_FALSE(tree.place.IsLinked());
    forest.Update(tree, {NAN, 0, 1e6f, 1e6f});
    EXPECT_FALSE(tree.place.IsLinked());
}

// Each may cover the whole world: their links would outgrow any memory.
TEST(Partition, ObjectsHaveSoManyCellsTogether)
{
    Forest forest;
    const Rect world = {0, 0, 255 * 192, 255 * 192};
    forest.Init(world, 2);
    std::vector<std::unique_ptr<Tree>> trees;
    for (int i = 0; i < 40; ++i)
        forest.Update(*trees.emplace_back(std::make_unique<Tree>(i)), world);
    EXPECT_EQ(TreesIn(forest, {0, 0, 1, 1}).size(), 32u);
    forest.Remove(*trees.front());
    forest.Update(*trees.back(), world);
    EXPECT_TRUE(trees.back()->place.IsLinked()) << "there is room again";
    forest.RemoveAll();
}

TEST(Partition, AgreesWithAPlainSearch)
{
    std::mt19937 random(1);
    const auto place = [&] { return static_cast<float>(random() % 5000) - 1000; };
    Forest forest;
    forest.Init({-500, -500, 2572, 2572}, 2);
    std::vector<std::unique_ptr<Tree>> trees;
    for (int i = 0; i < 100; ++i)
        trees.push_back(std::make_unique<Tree>(i));
    for (int round = 0; round < 300; ++round)
    {
        for (int i = 0; i < 20; ++i)
            forest.UpdateCircle(*trees[random() % trees.size()], {place(), place()},
                                static_cast<float>(random() % 600));
        const PartitionRange range = forest.RectToCells({place(), place(), place() + 700, place() + 700});
        std::set<int> expected, found;
        for (const auto& tree : trees)
        {
            const PartitionRange& own = tree->place.Range();
            if (own.x0 < range.x1 && range.x0 < own.x1 && own.y0 < range.y1 && range.y0 < own.y1)
                expected.insert(tree->number);
        }
        forest.QueryObjects(range, [&](const Tree& tree) { EXPECT_TRUE(found.insert(tree.number).second); });
        ASSERT_EQ(found, expected);
    }
    forest.RemoveAll();
}

TEST(Partition, RefusesGridsItCannotHold)
{
    CheckRecorder checks;
    Forest forest;
    Tree tree;
    forest.Update(tree, {0, 0, 1, 1});     // before Init
    forest.Init({0, 0, 1000, 1000}, 3);
    forest.Init({0, 0, 256 * 192, 192}, 2);
    EXPECT_EQ(checks.Take(), 3u);
    EXPECT_FALSE(tree.place.IsLinked());
}

TEST(Partition, FindsTheWindowOfTheAgentView)
{
    EXPECT_EQ(PartitionCellWindow({35, 20, 37, 25}, 2, 1, 0), PartitionRange(131, 132, 133, 137));
    EXPECT_EQ(PartitionCellWindow({35, 20, 37, 25}, 30, 28, 4), PartitionRange(13, 0, 15, 5));
}

TEST(BitArray2d, GrowsBothWays)
{
    BitArray2d bits;
    bits.AddColumns(2);
    bits.GetLayer(0)[2] = 5;
    bits.AddLayers(2);
    bits.AddColumns(9);
    bits.AddColumns(3);
    EXPECT_EQ(bits.GetLayer(2).size(), 10u);
    EXPECT_EQ(bits.GetLayer(0)[2], 5u);
    EXPECT_EQ(bits.GetLayer(0)[9], 0u);
    CheckRecorder checks;
    EXPECT_TRUE(bits.GetLayer(3).empty());
    EXPECT_EQ(checks.Take(), 1u);
}

TEST(GridWalk, VisitsTheCellsAlongTheWay)
{
    using Cells = std::vector<std::pair<int, int>>;
    const auto walkCells = [](GridWalk& walk, bool on)
    {
        Cells cells;
        for (; on && cells.size() < 50; on = walk.Step())
            cells.emplace_back(walk.Column(), walk.Row());
        return cells;
    };
    const struct
    {
        const char* name;
        Vec2 from, to;
        Cells cells;
    } cases[] = {
        {"stands still", {15, 35}, {15, 35}, {{1, 0}}},
        {"to the right", {5, 35}, {25, 35}, {{0, 0}, {1, 0}, {2, 0}}},
        {"down", {5, 35}, {5, 12}, {{0, 0}, {0, 1}, {0, 2}}},
        {"through a corner", {5, 25}, {15, 35}, {{0, 1}, {0, 0}, {1, 0}}},
        {"from outside", {-10, 5}, {15, 5}, {{0, 3}, {1, 3}}},
        {"out of the grid", {35, 5}, {99, 5}, {{3, 3}}},
        {"past the grid", {-10, 5}, {5, -50}, {}},
        {"short of the grid", {-10, 5}, {-5, 5}, {}},
    };
    for (const auto& c : cases)
    {
        GridWalk walk({0, 0, 40, 40}, 4, 4);
        EXPECT_EQ(walkCells(walk, walk.Begin(c.from, c.to)), c.cells) << c.name;
    }

    GridWalk ray({0, 0, 40, 40}, 4, 4);
    EXPECT_EQ(walkCells(ray, ray.BeginRay({5, 35}, {1, 0}, {0, 25, 28, 40})), (Cells{{0, 0}, {1, 0}, {2, 0}}));
    EXPECT_EQ(walkCells(ray, ray.BeginRay({5, 35}, {1, 0}, {0, 0, 28, 15})), Cells());
}
