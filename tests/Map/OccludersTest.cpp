#include "Engine/Occluders/Occluders.h"
#include "../../tools/Support/MapWriter.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

namespace
{
MapBytes Chunk(const std::vector<std::vector<Vec3>>& occluders)
{
    MapBytes bytes;
    ByteWriter out(bytes);
    out.Write(OCCLUDERS_HEADER);
    MsChunkBegin(MsMode::STRIPPED, 0, 0, out);
    out.U16(static_cast<uint16_t>(occluders.size()));
    for (const std::vector<Vec3>& points : occluders)
    {
        out.Write(OccluderStored{static_cast<uint8_t>(points.size())});
        out.WriteList(points);
    }
    MsChunkBegin(MsMode::STRIPPED, MS_CHUNK_END, 0, out);
    return bytes;
}

std::vector<Vec3> QuadAt(const Vec3& place)
{
    return {place + Vec3{-1, 0, -1}, place + Vec3{1, 0, -1}, place + Vec3{1, 0, 1}, place + Vec3{-1, 0, 1}};
}
}

TEST(Occluders, AllNearOnesAreCollected)
{
    std::mt19937 random(1);
    std::uniform_real_distribution<float> along(-60000, 60000);
    std::vector<std::vector<Vec3>> quads;
    for (int i = 0; i < 500; ++i)
        quads.push_back(QuadAt({along(random), along(random), 0}));
    const OwnedOccluders set = OccludersImport(Chunk(quads));
    ASSERT_TRUE(set);
    for (int i = 0; i < 50; ++i)
    {
        const Vec3 eye = {along(random), along(random), -500};
        const auto near = std::ranges::count_if(quads,
                                                [&](const std::vector<Vec3>& quad) {
                                                    return Vec3LengthSquared(quad[0] + Vec3{1, 0, 1} - eye) <= 4e8f;
                                                });
        EXPECT_NEAR(static_cast<double>(OccludersCollect(*set, eye).size()), static_cast<double>(near), 1);
    }
}

// Each would be compared with all before it, which takes minutes.
TEST(Occluders, ManyMayStandInARow)
{
    std::vector<std::vector<Vec3>> row;
    for (int i = 0; i < 65535; ++i)
        row.push_back(QuadAt({static_cast<float>(i) / 4, 0, 0}));
    const OwnedOccluders set = OccludersImport(Chunk(row));
    ASSERT_TRUE(set);
    EXPECT_EQ(OccludersCollect(*set, {}).size(), 65535u);
}

TEST(Occluders, OnlyQuadsHideSomething)
{
    const OwnedOccluders set = OccludersImport(Chunk({{}, {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, QuadAt({5, 0, 0})}));
    ASSERT_TRUE(set);
    ASSERT_EQ(OccludersCollect(*set, {}).size(), 1u);
    EXPECT_EQ(OccludersCollect(*set, {20005, 0, 0}).size(), 1u);
    EXPECT_EQ(OccludersCollect(*set, {20006, 0, 0}).size(), 0u);
}

TEST(Occluders, DamagedChunksAreRefused)
{
    const MapBytes bytes = Chunk({QuadAt({5, 0, 0})});
    for (size_t length = 0; length < bytes.size(); ++length)
        EXPECT_FALSE(OccludersImport(std::span(bytes).first(length)));
    EXPECT_FALSE(OccludersImport(Chunk({QuadAt({NAN, 0, 0})})));
}
