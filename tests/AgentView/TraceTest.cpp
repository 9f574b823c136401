// What characters leave on the ground: their shadows, and where they have stepped.
#include "AgentView/AvRun.h"
#include "Graphics/Core/GrFvf.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTrans.h"

#include <set>

namespace
{
class ShadowTest : public AvRun
{
protected:
    ShadowTest()
    {
        m_device.layer.Callbacks()->deviceSetSetting(GrDeviceGetDefaultId(), static_cast<uint32_t>(GrBank::WINDOWED),
                                                     GR_SET_CAPS, DDI_CAP_TARGETS | DDI_CAP_ANY_SIZE, false);
        AvShadowSetQuality(0);
        AvShadowSetQuality(3);
        const Rect map = MapGetRect();
        m_middle = {(map.x0 + map.x1) / 2, (map.y0 + map.y1) / 2};
        AvSetCamera({m_middle.x, m_middle.y, 0}, {m_middle.x, m_middle.y + 1, 0});
    }
    ~ShadowTest() override { AvShadowSetQuality(3); }

    CharView& Add(uint32_t id, float distance)
    {
        Receive(Standing(AgentId{id}, {m_middle.x, m_middle.y + distance}));
        AvCharCreate(AgentId{id}, DefinitionId{1});
        return *AvManagerFindCharView(AgentId{id});
    }

    // Into how many textures the frame draws. One of them serves all silhouettes.
    size_t DrawnTextures(float secondsBefore = 0.5f)
    {
        if (secondsBefore > 0)
            Play(secondsBefore);
        m_device.layer.Take();
        Play(0.01f);
        std::set<uint32_t> textures;
        for (const DdiRecorder::Packet& packet : m_device.layer.Take(DdiOp::RENDER_TARGET))
            if (const uint32_t texture = packet.As<DdiRenderTarget>()->texture; texture != GR_ID_NONE)
                textures.insert(texture);
        return textures.size();
    }

private:
    Vec2 m_middle;
};
}

TEST_F(ShadowTest, ThoseWhoAreNearHaveSilhouettes)
{
    for (uint32_t i = 0; i < 12; ++i)
        Add(1 + i, 30.0f + 40 * static_cast<float>(i));
    EXPECT_EQ(DrawnTextures(), 1u + 9);
    AvPrefsSetShadowQuality(AV_PREF_SHADOWS, 2);
    EXPECT_EQ(DrawnTextures(0), 1u + 1) << "at once, as in pictures of the screen";
    AvPrefsSetShadowQuality(AV_PREF_SHADOWS, 1);
    EXPECT_EQ(DrawnTextures(), 0u);
    AvPrefsSetShadowQuality(AV_PREF_SHADOWS, 3);
    for (uint32_t i = 0; i < 8; ++i)
        AvCharRemove(AgentId{1 + i});
    EXPECT_EQ(DrawnTextures(), 1u + 4);
}

TEST_F(ShadowTest, NobodyCastsOneFromFarAway)
{
    Add(1, 1400);
    Add(2, 1600);
    EXPECT_EQ(DrawnTextures(), 1u + 1);
}

namespace
{
class FootprintTest : public AvRun
{
protected:
    // Whether a print is there, seen from above. It must lie on the ground.
    bool IsPrinted(const Vec2& place)
    {
        for (const std::array<Vec3, 3>& corners : DrawnNear(place))
        {
            const auto side = [&](const Vec3& from, const Vec3& to) {
                return Vec2Cross({to.x - from.x, to.y - from.y}, place - Vec2{from.x, from.y});
            };
            const float a = side(corners[0], corners[1]), b = side(corners[1], corners[2]),
                        c = side(corners[2], corners[0]);
            if ((a < 0 || b < 0 || c < 0) && (a > 0 || b > 0 || c > 0))
                continue;
            EXPECT_NEAR(corners[0].z, MapQueryTerrainAltitude(place) - 1, 0.01f);
            return true;
        }
        return false;
    }

    std::vector<std::array<Vec3, 3>> DrawnNear(const Vec2& place)
    {
        std::vector<HGrModel> models;
        AvSetCamera({place.x, place.y, -100}, {place.x, place.y + 1, 0});
        AvFootprintCollect(models, 0);
        GrTransLoadIdentity(GR_TRANS_PROJECTION);
        GrTransLoadIdentity(GR_TRANS_VIEW);
        GrTransOrtho(GR_TRANS_PROJECTION, RectAround({}, 5000), 5000);
        GrTransLookAt(GR_TRANS_VIEW, {place.x, place.y, -2000}, {place.x, place.y, 0}, {0, 1, 0});
        m_device.layer.Take();
        GrModelBindCurrentViewMany(models);
        GrDeviceRenderModels(nullptr, models);
        GrDeviceFlush(nullptr);

        std::vector<std::array<Vec3, 3>> triangles;
        const DdiCallbacks& core = *m_device.layer.Callbacks();
        for (const DdiRecorder::Packet& packet : m_device.layer.Take(DdiOp::DRAW_DYNASET))
        {
            const uint32_t geometry = packet.Draw().geometry;
            DdiDynamicOutput output{.vertexCount = core.dynamicGetVertexCount(geometry),
                                    .format = core.dynamicGetVertexFormat(geometry),
                                    .indexCount = core.dynamicGetIndexCount(geometry)};
            const size_t size = GrFvfGetSize(output.format);
            std::vector<uint8_t> vertices(output.vertexCount * size);
            std::vector<uint16_t> indices(output.indexCount);
            output.vertices = vertices.data();
            output.indices = indices.data();
            core.dynamicOutputVertices(geometry, packet.Draw().view, output);
            for (size_t i = 0; i < indices.size(); ++i)
            {
                if (i % 3 == 0)
                    triangles.emplace_back();
                std::memcpy(&triangles.back()[i % 3], &vertices[indices[i] * size], sizeof(Vec3));
            }
        }
        return triangles;
    }
    static void Step(const Vec2& place, float scale = 1)
    {
        AvFootprintAdd({place.x, place.y}, {place.x, place.y, 0}, {0, 1}, scale, 0);
    }
};
}

TEST_F(FootprintTest, LieWhereTheFootWas)
{
    const Rect map = MapGetRect();
    // In the middle of a cell, over its diagonal, and over the corner of four; large feet reach over several.
    const Vec2 first = {std::floor((map.x0 + map.x1) / 2 / 96) * 96, std::floor((map.y0 + map.y1) / 2 / 96) * 96};
    for (const Vec2& place : {first + Vec2{70, 20}, first + Vec2{248, 248}, first + Vec2{192, 96}})
    {
        Step(place);
        for (const Vec2& part : {Vec2{0, 0.5f}, Vec2{3, 6.5f}, Vec2{-3, 6.5f}, Vec2{3, -6.5f}, Vec2{-3, -6.5f}})
            EXPECT_TRUE(IsPrinted(place + part)) << place.x << ", " << place.y << " at " << part.x << ", " << part.y;
        EXPECT_FALSE(IsPrinted(place + Vec2{5, 0}));
        EXPECT_FALSE(IsPrinted(place + Vec2{0, 8}));
    }
    Step(first + Vec2{500, 500}, 20);
    for (const Vec2& part : {Vec2{0, 1}, Vec2{65, 135}, Vec2{-65, -135}, Vec2{65, -20}})
        EXPECT_TRUE(IsPrinted(first + Vec2{500, 500} + part)) << part.x << ", " << part.y;
}

TEST_F(FootprintTest, WhoeverDancesLeavesNoBlackSpots)
{
    const Rect map = MapGetRect();
    const Vec2 start = {(map.x0 + map.x1) / 2 + 30, (map.y0 + map.y1) / 2 + 30};
    const auto dance = [&]
    {
        Step(start);
        Step(start + Vec2{10, 0});
    };
    dance();
    const size_t once = DrawnNear(start).size();
    EXPECT_GT(once, 0u);
    for (int i = 0; i < 10; ++i)
        dance();
    EXPECT_EQ(DrawnNear(start).size(), once);
}

TEST_F(FootprintTest, OldOnesMakeRoom)
{
    const Rect map = MapGetRect();
    const Vec2 start = {(map.x0 + map.x1) / 2 + 30, (map.y0 + map.y1) / 2 + 30};
    Step(start);
    Step(start + Vec2{1, 1});     // too near to the last one of anybody
    EXPECT_FALSE(IsPrinted(start + Vec2{4, 0}));
    for (int i = 1; i < 300; ++i)
        Step(start + Vec2{9 * static_cast<float>(i % 60), 16 * static_cast<float>(i / 60)});
    EXPECT_FALSE(IsPrinted(start));
    EXPECT_TRUE(IsPrinted(start + Vec2{9 * 59, 16 * 4}));
    Step({map.x0 + 3, map.y0 + 3});     // not over the edge
    EXPECT_FALSE(IsPrinted({map.x0 + 3, map.y0 + 3}));
}
