#include "Device/Dx9Fixture.h"

#include <cmath>

namespace
{
constexpr uint32_t RED = 0xFFFF0000, BLUE = 0xFF0000FF;
constexpr uint32_t FIRST = 3, SECOND = 8;     // ids of graphs

struct FakeGraph
{
    const char16_t* title = u"Frame Time";
    std::vector<const char16_t*> series = {u"One", u"Two"};
    std::vector<uint32_t> colors = {RED, BLUE};
    std::vector<float> values = {0, 0};
    float low = 0, high = 100;
    std::vector<const char16_t*> labels = {u"First", u"Second"};
    uint32_t toggles = 0xFFFFFFFF;
};
std::map<uint32_t, FakeGraph> s_graphs;

DdiPerfGraphData GetData(uint32_t id)
{
    const auto found = s_graphs.find(id);
    if (found == s_graphs.end())
        return {};
    const FakeGraph& graph = found->second;
    return {graph.title,         static_cast<uint32_t>(graph.series.size()),
            graph.series.data(), graph.colors.data(),
            graph.values.data(), graph.low,
            graph.high,          static_cast<uint32_t>(graph.labels.size()),
            graph.labels.data(), graph.toggles};
}

Dx9HudGraph Told(float low, float high)
{
    return {.title = u"T",
            .seriesNames = {u"A"},
            .labels = {u"L"},
            .colors = {RED},
            .low = low,
            .high = high,
            .toggles = 1};
}

class PerfHud : public Dx9Test
{
protected:
    void Open()
    {
        s_graphs = {{FIRST, {}}, {SECOND, {}}};
        SetBoth(GR_SET_WIDTH, 640);
        SetBoth(GR_SET_HEIGHT, 480);
        Start();
        g_dx9Core.perfGraphGetData = GetData;
        g_dx9Core.perfGraphSetToggles = [](uint32_t id, uint32_t toggles) { s_graphs.at(id).toggles = toggles; };
        Show(1);
    }
    static void Show(uint32_t mode)
    {
        DdiOverlayMode packet = {};
        packet.mode = mode;
        EXPECT_EQ(Send(packet), DdiResult::OK);
    }
    static void Add(uint32_t graph, std::vector<float> values)
    {
        s_graphs.at(graph).values = std::move(values);
        DdiPerfGraph packet = {};
        packet.graph = graph;
        EXPECT_EQ(Send(packet), DdiResult::OK);
    }
    static void Close(uint32_t graph)
    {
        s_graphs.erase(graph);
        DdiReleaseResource packet = {};
        packet.type = GR_ID_PERF_GRAPH;
        packet.id = graph;
        EXPECT_EQ(Send(packet), DdiResult::OK);
    }
    // The rows of the column that have this colour.
    std::vector<uint32_t> Rows(uint32_t x, uint32_t color)
    {
        Clear(0);
        Present();
        Capture();
        std::vector<uint32_t> rows;
        for (uint32_t y = 0; y < s_picture.height; ++y)
            if (s_picture.At(x, y) == (color & 0xFFFFFF))
                rows.push_back(y);
        return rows;
    }
    static void Type(UINT message, char16_t character) { SendMessage(Window(), message, character, 0); }
};
}

TEST(PerfHudLayout, FitsTheWindow)
{
    const Dx9HudLayout layout = Dx9PerfHudLayOut(Told(0, 100), {800, 600});
    EXPECT_EQ(layout.sampleCount, 304u);
    EXPECT_EQ(std::vector({layout.left, layout.top, layout.right, layout.bottom}),
              std::vector({4.f, 120.f, 612.f, 480.f}));
    EXPECT_EQ(layout.scaleTexts.front(), u"10");
    EXPECT_EQ(layout.scaleTexts.back(), u"100");
    EXPECT_EQ(layout.scale.size(), 60u);
    EXPECT_GT(layout.scale.front().y, layout.scale.back().y) << "the largest value is at the top";
    EXPECT_EQ(Dx9PerfHudLayOut(Told(0, 1), {800, 600}).scaleTexts.front(), u"0.10");

    for (const uint32_t width : {0u, 1u, 192u, 195u})
        EXPECT_EQ(Dx9PerfHudLayOut(Told(0, 100), {width, 600}).sampleCount, 0u);
}

TEST(PerfHudLayout, ShowsOneLineOfATexture)
{
    std::vector<Dx9HudTextVertex> quad;
    Dx9PerfHudAddTextQuad(quad, 10, 20, 2, 64, RED);
    ASSERT_EQ(quad.size(), 6u);
    EXPECT_EQ(std::vector({quad[0].x, quad[0].y, quad[0].v}), std::vector({9.5f, 19.5f, 0.5f}));
    EXPECT_EQ(std::vector({quad[4].x, quad[4].y, quad[4].v}), std::vector({137.5f, 35.5f, 0.75f}));
}

TEST_F(PerfHud, SweepsOverTheFrame)
{
    Open();
    EXPECT_TRUE(Rows(4, RED).empty()) << "no graph is known yet";
    Add(FIRST, {0, 0});
    Rows(4, RED);     // laid out from now on: 96 to 384 high, from the left edge
    // Two samples of each height, so that the line is level at the first.
    Add(FIRST, {50, -7});
    Add(FIRST, {50, -7});
    EXPECT_EQ(Rows(5, RED), std::vector<uint32_t>{240});
    EXPECT_EQ(Rows(5, BLUE), std::vector<uint32_t>{384}) << "below the scale";
    Add(FIRST, {1000, std::nanf("")});
    Add(FIRST, {1000, std::nanf("")});
    EXPECT_EQ(Rows(9, RED), std::vector<uint32_t>{96});
    EXPECT_EQ(Rows(9, BLUE), std::vector<uint32_t>{384});
    EXPECT_EQ(Rows(5, RED), std::vector<uint32_t>{240}) << "older samples stay";

    Show(0);
    EXPECT_TRUE(Rows(5, RED).empty());
    Show(1);
    Close(FIRST);
    EXPECT_TRUE(Rows(5, RED).empty());
    Add(SECOND, {0, 0});
    EXPECT_FALSE(Rows(5, RED).empty() && Rows(5, BLUE).empty()) << "the next graph takes its place";
}

TEST_F(PerfHud, IsInPicturesOfTheScreen)
{
    Open();
    Add(FIRST, {0, 0});
    Rows(4, RED);
    Add(FIRST, {50, 0});
    Add(FIRST, {50, 0});
    Clear(0);
    Capture();
    EXPECT_EQ(s_picture.At(5, 240), RED & 0xFFFFFF);
}

TEST_F(PerfHud, HasALevelLineForAScaleWithoutRange)
{
    Open();
    s_graphs[FIRST].low = s_graphs[FIRST].high = 5;
    Add(FIRST, {5, 5});
    Rows(4, RED);
    Add(FIRST, {5, 7});
    Add(FIRST, {5, 7});
    EXPECT_EQ(Rows(5, BLUE), std::vector<uint32_t>{384});
}

TEST_F(PerfHud, IsSteeredByKeys)
{
    Open();
    Type(WM_CHAR, '\t');     // there is no graph yet
    Add(FIRST, {0, 0});
    Add(SECOND, {0, 0});
    Rows(4, RED);     // chooses the first
    Type(WM_SYSCHAR, 'c');
    Type(WM_SYSCHAR, 'z');
    Type(WM_SYSCHAR, 0x163);     // another letter, with the low byte of c
    EXPECT_EQ(s_graphs[FIRST].toggles, ~(1u << 12));
    Type(WM_CHAR, '\t');
    Type(WM_SYSCHAR, '1');
    EXPECT_EQ(s_graphs[SECOND].toggles, ~2u);
    Type(WM_CHAR, '\t');
    Type(WM_SYSCHAR, 'c');
    EXPECT_EQ(s_graphs[FIRST].toggles, ~0u);
}
