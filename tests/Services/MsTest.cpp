#include "Engine/Services/MsChunk.h"
#include "Engine/Services/MsGrid.h"
#include "Engine/Services/MsNames.h"
#include "Engine/Services/MsProgress.h"
#include "Engine/Services/MsWindow.h"

#include <gtest/gtest.h>

#include <map>
#include <numeric>

namespace
{
using Bytes = std::vector<uint8_t>;
}

TEST(MsChunk, ReadsWhatWasWritten)
{
    for (const MsMode mode : {MsMode::RAW, MsMode::STRIPPED, MsMode::BLOATED})
    {
        const bool isCompact = mode == MsMode::STRIPPED;
        Bytes bytes;
        ByteWriter out(bytes);
        const size_t length = MsChunkBegin(mode, 7, 0, out);
        out.U32(5);
        if (!isCompact)
            MsChunkEnd(mode, length, out);
        MsChunkBegin(mode, MS_CHUNK_END, 0, out);
        EXPECT_EQ(bytes.size(), isCompact ? 6u : 14u);

        ByteReader in(bytes);
        uint32_t size = 0;
        ASSERT_TRUE(MsChunkExpect(mode, in, 7, isCompact ? nullptr : &size));
        EXPECT_EQ(size, isCompact ? 0u : 4u);
        EXPECT_EQ(in.U32(), 5u);
        EXPECT_TRUE(MsChunkIsNext(in, MS_CHUNK_END));
        uint8_t id = 0;
        EXPECT_TRUE(MsChunkReadHeader(mode, in, id));
        EXPECT_EQ(id, MS_CHUNK_END);
        EXPECT_TRUE(in.AtEnd());
        EXPECT_FALSE(MsChunkReadHeader(mode, in, id));
    }
}

// A length near the top of 32 bits once led back to the start.
TEST(MsChunk, BodiesEndWithTheStream)
{
    const Bytes tooLong = {3, 2, 0, 0, 0, 1};
    uint32_t length = 0;
    ByteReader in(tooLong);
    EXPECT_FALSE(MsChunkExpect(MsMode::BLOATED, in, 3, &length));
    EXPECT_EQ(length, 2u);
    ByteReader other(tooLong);
    EXPECT_FALSE(MsChunkExpect(MsMode::BLOATED, other, 4));

    const Bytes wrapping = {3, 0xFB, 0xFF, 0xFF, 0xFF, 1, 2};
    ByteReader skipping(wrapping);
    EXPECT_FALSE(MsChunkSkip(MsMode::BLOATED, skipping));
    const Bytes sound = {3, 2, 0, 0, 0, 1, 2};
    ByteReader skipped(sound);
    EXPECT_TRUE(MsChunkSkip(MsMode::BLOATED, skipped));
    EXPECT_TRUE(skipped.AtEnd());
}

TEST(MsNames, AreSharedWhateverTheirCase)
{
    MsNames names;
    names.Add(u"Water/Wave.dds");
    names.Add(u"water/WAVE.DDS");
    names.Add(u"\u0101\u0102");     // encoded ids have no case
    names.Add(u"\u0100\u0102");
    EXPECT_EQ(names.At(0), names.At(1));
    EXPECT_NE(names.At(2), names.At(3));
    EXPECT_EQ(names.At(4), nullptr);
    EXPECT_EQ(names.At(MS_NO_NAME), nullptr);
}

TEST(MsProgress, StepsFillTheStepAroundThem)
{
    std::vector<float> told;
    MsProgress progress([&](float done) { told.push_back(done); });
    progress.Push(0.5f);
    progress.Push(0.5f);
    progress.MoveTo(0.5f);
    progress.Pop();
    progress.Push(0.5f);
    progress.Pop();
    progress.Pop();
    progress.Push(0.5f);
    progress.Pop();
    EXPECT_EQ(told, (std::vector<float>{0.125f, 0.25f, 0.5f, 0.5f, 1}));
}

TEST(MsGrid, KeepsTilesAsRowsAndRepeatsItsEdges)
{
    std::vector<uint16_t> stored(64 * 32);
    std::iota(stored.begin(), stored.end(), uint16_t{});
    const std::span<const uint8_t> bytes(reinterpret_cast<const uint8_t*>(stored.data()), stored.size() * 2);
    MsGrid<uint16_t> grid(64, 32);
    ByteReader in(bytes);
    grid.ReadTiles(in);
    ASSERT_TRUE(in.AtEnd());
    EXPECT_EQ(grid.At(31, 0), 31);
    EXPECT_EQ(grid.At(32, 0), 1024);     // the second tile
    EXPECT_EQ(grid.At(0, 1), 32);
    EXPECT_EQ(grid.At(64, 0), grid.At(63, 0));
    EXPECT_EQ(grid.At(64, 32), grid.At(63, 31));

    const MsGridView<uint16_t> corner = grid.View({62, 31, 100, 100});
    EXPECT_EQ(corner.Columns(), 3u);
    EXPECT_EQ(corner.Rows(), 2u);
    EXPECT_EQ(corner.At(0, 0), grid.At(62, 31));

    Bytes written;
    ByteWriter out(written);
    grid.WriteTiles(out);
    EXPECT_TRUE(std::ranges::equal(written, bytes));

    ByteReader cut(bytes.first(bytes.size() - 1));
    grid.ReadTiles(cut);
    EXPECT_TRUE(cut.HasFailed());
}

TEST(MsWindow, KeepsTheCellsThatStay)
{
    MsWindow<int> window(3, 3);
    std::map<std::pair<int, int>, int> inside;
    int next = 0;
    const PartitionRange ways[] = {{-2, -2, 1, 1}, {-1, -2, 2, 1}, {-1, -3, 1, -1}, {50, 50, 53, 53}, {}, {5, 5, 7, 8}};
    for (const PartitionRange& range : ways)
    {
        window.MoveTo(
            range,
            [&](int& cell, int x, int y)
            {
                EXPECT_EQ(cell, (inside[{x, y}])) << x << ", " << y;
                inside.erase({x, y});
            },
            [&](int& cell, int x, int y) {
                cell = inside[{x, y}] = ++next;
            });
        EXPECT_EQ(inside.size(), size_t(range.x1 - range.x0) * size_t(range.y1 - range.y0));
        for (const auto& [place, value] : inside)
            EXPECT_EQ(*window.Find(place.first, place.second), value);
        EXPECT_EQ(window.Find(range.x1, range.y0), nullptr);
    }
    EXPECT_EQ(next, 9 + 3 + 2 + 9 + 6);
}
