#include "Frame/FrameFixture.h"
#include "Graphics/Core/GrTrans.h"

#include <cmath>
#include <functional>
#include <numbers>
#include <random>
#include <vector>

namespace
{
constexpr ImgSize WINDOW_SIZE = {1024, 768};     // one unit for each pixel

class FrRectTest : public FrameFixture
{
protected:
    void SetUp() override
    {
        FrameFixture::SetUp();
        Resize(WINDOW_SIZE);
    }

    static void Resize(ImgSize window)
    {
        FrSetScreenSize(window);
        FrRectResetAll();
        FrLayoutPending();
    }

    static FrameId Create(const Rect& rect, FrameId parent = FR_ROOT, FrNew made = {})
    {
        const FrameId frame = FrCreate(parent, made);
        FrSetPlacement(frame, rect);
        return frame;
    }

    // On the screen.
    static Rect Outer(FrameId frame)
    {
        FrLayoutPending();
        return FrFind(frame)->outer;
    }
};

// Notes its layout messages, has margins, and needs the size that it was made with.
class Box : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in) { m_needed = in.Get<FrArea>(); }
    void Margins(FrMarginsMsg& in) { static_cast<Rect&>(in) = {1, 2, 3, 4}; }
    void Measure(FrMeasureMsg& in) { in.needed = m_needed; }
    void Layout(const FrLayoutMsg& in) { Note("layout", in); }
    void Placed(const FrPlacedMsg& in) { Note("placed", FrAreaOf(in.rect)); }

private:
    static void Note(const char* what, FrArea area)
    {
        FrameFixture::Note(what + std::to_string(int(area.width)) + "x" + std::to_string(int(area.height)));
    }

    FrArea m_needed;
};
constexpr FrRow<Box> BOX_ROWS[] = {
    FrOn<FrCreateMsg, &Box::Create>, FrOn<FrMarginsMsg, &Box::Margins>, FrOn<FrMeasureMsg, &Box::Measure>,
    FrOn<FrLayoutMsg, &Box::Layout>, FrOn<FrPlacedMsg, &Box::Placed>,
};
constinit const FrClass BOX = {.rows = BOX_ROWS};
}

TEST(FrScreen, UnitsFollowTheWindow)
{
    constexpr struct
    {
        ImgSize window;
        FrArea screen;
        float pixel;
    } CASES[] = {
        {{640, 480}, {792, 594}, 1},     // what was designed for more pixels fits all the same
        {{1024, 768}, {1024, 768}, 1},   {{1024, 600}, {1137.78f, 666.67f}, 1.1111f},
        {{1920, 1080}, {1920, 1080}, 1}, {{0, 300}, {0, 300}, 1},
    };
    for (const auto& c : CASES)
    {
        FrSetScreenSize(c.window);
        EXPECT_NEAR(FrGetScreenSize().width, c.screen.width, 0.01);
        EXPECT_NEAR(FrGetScreenSize().height, c.screen.height, 0.01);
        EXPECT_NEAR(FrGetPixelSize(), c.pixel, 0.0001);
    }

    FrSetScreenSize({1024, 600});
    const float pixel = FrGetPixelSize();
    EXPECT_FLOAT_EQ(FrSnapToPixel(5.009f * pixel), 5 * pixel);
    EXPECT_FLOAT_EQ(FrSnapToPixel(5.02f * pixel), 6 * pixel);
    EXPECT_FLOAT_EQ(FrSnapPointToPixel({5.4f * pixel, -5.6f * pixel}).y, -6 * pixel);
}

TEST(FrPlacement, AnchorsKeepTheirDistance)
{
    constexpr FrArea PARENT = {300, 200}, GROWN = {500, 220};
    constexpr Rect RECT = {10, 20, 110, 50};
    constexpr struct
    {
        uint32_t anchors;
        Rect grown;
    } CASES[] = {
        {FR_ANCHOR_LEFT | FR_ANCHOR_BOTTOM, RECT},
        {FR_ANCHOR_RIGHT | FR_ANCHOR_TOP, {210, 40, 310, 70}},
        {FR_ANCHOR_LEFT | FR_ANCHOR_RIGHT | FR_ANCHOR_BOTTOM | FR_ANCHOR_TOP, {10, 20, 310, 70}},
        {0, {110, 30, 210, 60}},
    };
    for (const auto& c : CASES)
    {
        const FrPlacementRecord placement = FrPlacementFromRect(RECT, c.anchors, PARENT);
        EXPECT_EQ(FrRectFromPlacement(placement, PARENT), RECT) << c.anchors;
        EXPECT_EQ(FrRectFromPlacement(placement, GROWN), c.grown) << c.anchors;
        EXPECT_TRUE(RectIsValid(FrRectFromPlacement(placement, {}))) << c.anchors;
    }
}

TEST_F(FrRectTest, SizesKeepTheAnchors)
{
    constexpr Rect RECT = {100, 100, 200, 200};
    constexpr struct
    {
        uint32_t anchors;
        Rect sized;     // to 50 x -5
    } CASES[] = {
        {FR_ANCHOR_LEFT | FR_ANCHOR_BOTTOM, {100, 100, 150, 101}},
        {FR_ANCHOR_RIGHT | FR_ANCHOR_TOP, {150, 199, 200, 200}},
        {0, {125, 149.5f, 175, 150.5f}},
        {FR_ANCHOR_LEFT | FR_ANCHOR_RIGHT | FR_ANCHOR_BOTTOM | FR_ANCHOR_TOP, RECT},
    };
    for (const auto& c : CASES)
    {
        const FrameId frame = FrCreate(FR_ROOT, {});
        FrSetPlacementEx(frame, RECT, c.anchors);
        FrSetSize(frame, {50, -5});
        EXPECT_EQ(Outer(frame), c.sized) << c.anchors;
    }

    const FrameId frame = Create(RECT);
    FrSetPosition(frame, {5, 6});
    EXPECT_EQ(Outer(frame), (Rect{5, 6, 105, 106}));
    FrSetPositionFromTop(frame, {5, 6});
    EXPECT_EQ(Outer(frame), (Rect{5, 662, 105, 762}));
    EXPECT_EQ(FrGetPositionFromTop(frame), (Vec2{5, 6}));
}

TEST_F(FrRectTest, FramesWithoutSizeAreMeasured)
{
    const FrameId frame = FrCreate(FR_ROOT, {.proc = &BOX, .parameter = FrArea{50, 20}});
    FrSetPosition(frame, {10, 10});
    EXPECT_EQ(Outer(frame), (Rect{10, 10, 64, 36})) << "with its margins";
    EXPECT_EQ(FrFind(frame)->client, (Rect{11, 12, 61, 32}));
    EXPECT_EQ(TakeTrace(), "layout50x20 placed54x26");
    FrSetPosition(frame, {10.05f, 10});
    FrRectQueue(*FrFind(frame));
    FrLayoutPending();
    EXPECT_EQ(TakeTrace(), "") << "nothing to speak of has changed";

    // Up and down differ: what finds its own height hangs down.
    FrSetPlacementRecord(frame, {FR_ANCHOR_RIGHT | FR_ANCHOR_TOP, 24, 68, 24, 68});
    EXPECT_EQ(Outer(frame), (Rect{1000, 674, 1054, 700}));

    FrSetMinSize(frame, {80, 0});
    EXPECT_EQ(FrAreaOf(Outer(frame)), (FrArea{80, 26}));
    EXPECT_EQ(FrMeasure(FrCreate(FR_ROOT, {})), FrArea{});
}

TEST_F(FrRectTest, WindowsStayOnTheScreen)
{
    const FrNew window = {.style = FR_STYLE_WINDOW}, modal = {.style = FR_STYLE_WINDOW | FR_STYLE_MODAL};
    const FrameId panel = Create({1000, 700, 1010, 710});
    EXPECT_EQ(Outer(Create({0, 0, 100, 100}, panel, window)), (Rect{924, 668, 1024, 768}));
    EXPECT_EQ(Outer(Create({-1100, -750, 2000, -700}, panel, window)), (Rect{0, 0, 1024, 50}));
    EXPECT_EQ(Outer(Create({7, 7, 107, 57}, panel, modal)), (Rect{462, 359, 562, 409}));
    EXPECT_EQ(Outer(Create({-5, -5, 5, 5}, panel)), (Rect{995, 695, 1005, 705}));
}

TEST_F(FrRectTest, ScrolledContentIsSeenWithinItsFrame)
{
    const FrameId list = Create({100, 100, 200, 200}), item = Create({0, 0, 100, 20}, list);
    const FrameId button = Create({0, 0, 10, 10}, item),
                  popup = Create({0, 0, 50, 50}, item, {.style = FR_STYLE_WINDOW});
    EXPECT_EQ(Outer(item), (Rect{100, 100, 200, 120}));
    EXPECT_EQ(FrGetVisibleRect(list), (Rect{0, 0, 1024, 768}));

    FrSetChildOffset(list, {10.4f, -3.6f});
    EXPECT_EQ(Outer(item), (Rect{110, 96, 210, 116}));
    EXPECT_EQ(FrGetVisibleRect(item), (Rect{100, 100, 200, 200}));
    FrSetChildOffset(list, {0, -40000});
    EXPECT_EQ(Outer(item).y0, -39900);
    EXPECT_FALSE(FrIsVisible(button));
    EXPECT_FALSE(FrIsVisible(popup));
    FrSetChildOffset(list, {0, 20});
    EXPECT_EQ(Outer(button), (Rect{100, 120, 110, 130}));
    EXPECT_TRUE(FrIsVisible(button));

    // A window reaches beyond its parent, and so does what it scrolls.
    FrSetPlacement(popup, {0, 0, 50, 300});
    FrSetChildOffset(popup, {});
    const FrameId row = Create({0, 250, 50, 270}, popup);
    EXPECT_EQ(Outer(row), (Rect{100, 370, 150, 390}));
    EXPECT_TRUE(FrIsVisible(row));
    EXPECT_EQ(FrGetVisibleRect(row), (Rect{100, 120, 150, 420}));
}

TEST_F(FrRectTest, ChildrenOfFramesWithoutSizeHaveTheirPlace)
{
    const FrameId empty = Create({}, FR_ROOT, {.style = FR_STYLE_VIEWPORT});
    const FrameId hidden = Create({0, 0, 10, 10}, empty),
                  window = Create({0, 0, 10, 10}, empty, {.style = FR_STYLE_WINDOW});
    FrSetPlacement(empty, {});     // so its turn comes after theirs
    EXPECT_EQ(Outer(window), (Rect{0, 0, 10, 10}));
    EXPECT_FALSE(FrIsVisible(hidden));

    // Beside the screen it hides nobody either.
    const FrameId corner = Create({-1, -1, -1, -1});
    const FrameId inside = Create({0, 0, 10, 10}, corner), outside = Create({-20, 0, -10, 10}, corner),
                  dialog = Create({}, corner, {.style = FR_STYLE_WINDOW | FR_STYLE_MODAL});
    EXPECT_EQ(Outer(inside), (Rect{-1, -1, 9, 9}));
    EXPECT_TRUE(FrIsVisible(inside));
    EXPECT_FALSE(FrIsVisible(outside));
    EXPECT_TRUE(FrIsVisible(dialog));
}

TEST_F(FrRectTest, ALayoutThatAsksForItselfWaitsForTheNextFrame)
{
    struct Restless : CtlInstance
    {
        void Layout()
        {
            FrameFixture::Note("x");
            FrInvalidateRect(Frame());
        }
    };
    static constexpr FrRow<Restless> ROWS[] = {FrOn<FrLayoutMsg, &Restless::Layout>};
    static constinit const FrClass RESTLESS = {.rows = ROWS};
    const FrameId frame = Create({0, 0, 10, 10}, FR_ROOT, {.proc = &RESTLESS});
    FrLayoutPending();
    const size_t first = TakeTrace().size();
    EXPECT_EQ(Outer(Create({0, 0, 5, 5}, frame)), (Rect{0, 0, 5, 5}));
    EXPECT_EQ(TakeTrace().size(), first) << "as often as before";
    EXPECT_GT(first, 1);
}

TEST_F(FrRectTest, ParentsHearWhatTheirChildrenNeed)
{
    struct Parent : CtlInstance
    {
        void Layout() { FrameFixture::Note("layout"); }
        void Hear(const FrNotifyMsg& in)
        {
            if (in.As<FrResizedNote>())
                FrameFixture::Note("resized" + std::to_string(in.child));
        }
    };
    static constexpr FrRow<Parent> ROWS[] = {FrOn<FrLayoutMsg, &Parent::Layout>, FrOn<FrNotifyMsg, &Parent::Hear>};
    static constinit const FrClass PARENT = {.rows = ROWS};
    const FrameId top = Create({0, 0, 100, 100}, FR_ROOT, {.proc = &PARENT});
    const FrameId parent = Create({0, 0, 50, 50}, top, {.id = 1, .proc = &PARENT});
    FrLayoutPending();
    TakeTrace();

    const FrameId child = FrCreate(parent, {.id = 2, .style = FR_STYLE_ARRANGED});
    FrLayoutPending();
    EXPECT_EQ(TakeTrace(), "resized1 layout");
    FrUpdateRect(child);
    FrLayoutPending();
    EXPECT_EQ(TakeTrace(), "resized1 resized2 layout");
    FrDestroy(child);
    FrLayoutPending();
    EXPECT_EQ(TakeTrace(), "resized1 layout");
}

TEST_F(FrRectTest, ClassesTellWhatIsHit)
{
    struct Round : CtlInstance
    {
        void Margins(FrMarginsMsg& in) { in.y1 = 10; }
        void HitEdge(FrEdgeHitMsg& in)
        {
            if (in.y >= in.height - 10)
                in.zone = FrZone::CAPTION;
        }
        void Hit(FrHitMsg& in)
        {
            const float x = in.x - in.width / 2, y = in.y - in.height / 2;
            if (x * x + y * y > in.width * in.width / 4)
                in.zone = FrZone::NONE;
        }
    };
    static constexpr FrRow<Round> ROWS[] = {
        FrOn<FrMarginsMsg, &Round::Margins>,
        FrOn<FrEdgeHitMsg, &Round::HitEdge>,
        FrOn<FrHitMsg, &Round::Hit>,
    };
    static constinit const FrClass ROUND = {.rows = ROWS};
    const FrameId view = Create({100, 100, 200, 300}, FR_ROOT, {.style = FR_STYLE_VIEWPORT});
    const FrameId frame = Create({50, 0, 150, 110}, view, {.proc = &ROUND});
    FrLayoutPending();
    const auto hit = [&](Vec2 point) { return FrRectHitTest(*FrFind(frame), point); };
    EXPECT_EQ(hit({190, 150}), FrZone::CLIENT);
    EXPECT_EQ(hit({152, 102}), FrZone::NONE);
    EXPECT_EQ(hit({199, 205}), FrZone::CAPTION);
    EXPECT_EQ(hit({200, 150}), FrZone::NONE) << "beyond what its parent shows";
}

TEST_F(FrRectTest, PointsLeadFromFrameToFrame)
{
    const FrameId a = Create({100, 100, 200, 300}), b = Create({10, 20, 110, 70}, a);
    FrLayoutPending();
    EXPECT_EQ(FrMapPoint(b, {1, 2}), (Vec2{111, 122}));
    EXPECT_EQ(FrMapPoint(b, {1, 2}, a), (Vec2{11, 22}));
    EXPECT_EQ(FrPointFromNormalized(b, {-1, 1}), (Vec2{0, 50}));
    EXPECT_EQ(FrPointToNormalized(*FrFind(b), {50, 0}), (Vec2{0, -1}));

    // The diagonal of 100 x 200 spans a right angle.
    FrSetChildOffset(a, {});
    FrLayoutPending();
    FrSetViewProjection(a, std::numbers::pi_v<float> / 2, 1000);
    const Vec2 slopes = GrTransGetProjectionSlopes();
    EXPECT_NEAR(std::hypot(slopes.x, slopes.y), 1, 0.001);
    EXPECT_NEAR(slopes.y / slopes.x, 2, 0.001);
}

// --- Whatever happened before, the places are those of a fresh layout ---

namespace
{
std::mt19937 s_random;
float RandomLength(uint32_t most)
{
    return static_cast<float>(s_random() % most);
}

bool IsNear(const Rect& a, const Rect& b)
{
    const Rect d = a - b;
    return std::max({std::abs(d.x0), std::abs(d.y0), std::abs(d.x1), std::abs(d.y1)}) < 0.5f;
}

// Places its children from the top down, as high as they need to be.
class Column : public CtlInstance
{
public:
    void Arrange(FrRoom& in)
    {
        Margins room(in);
        room.Inset(MARGINS_LEFT | MARGINS_TOP, 3);
        for (uint32_t child = 0; child < 3; ++child)
            room.Place(Child(child), MARGINS_TOP | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT);
    }
};
constexpr FrRow<Column> COLUMN_ROWS[] = {
    FrOn<FrLayoutMsg, &Column::Arrange>,
    FrOn<FrMeasureMsg, &Column::Arrange>,
};
constinit const FrClass COLUMN = {.rows = COLUMN_ROWS};
}

TEST_F(FrRectTest, PlacesDoNotDependOnWhatWasBefore)
{
    constexpr const FrClass* CLASSES[] = {nullptr, &BOX, &COLUMN};
    constexpr uint32_t STYLES[] = {0, 0, FR_STYLE_WINDOW, FR_STYLE_VIEWPORT, FR_STYLE_FILL};
    const auto random = [](uint32_t count) { return static_cast<uint32_t>(s_random() % count); };
    const auto area = [](uint32_t most) { return FrArea{RandomLength(most), RandomLength(most)}; };
    const auto point = [] { return Vec2{RandomLength(300), RandomLength(300)}; };

    std::vector<FrameId> frames;
    const std::function<void(FrameId)> DEEDS[] = {
        [&](FrameId parent)
        {
            frames.push_back(FrCreate(parent, {.id = random(4),
                                               .proc = CLASSES[random(3)],
                                               .style = FR_STYLE_ARRANGED | STYLES[random(5)],
                                               .parameter = area(80)}));
        },
        [&](FrameId frame)
        {
            const Vec2 corner = point(), size = Vec2{RandomLength(3), RandomLength(3)} * 60;
            FrSetPlacementEx(frame, RectFromPosSize(corner, size), random(16) * 2);
        },
        [&](FrameId frame) { FrSetPosition(frame, point()); },
        [&](FrameId frame) { FrSetPositionFromTop(frame, point()); },
        [&](FrameId frame) { FrSetSize(frame, area(300)); },
        [&](FrameId frame) { FrSetMinSize(frame, area(50)); },
        [&](FrameId frame) {
            FrSetChildOffset(frame, point() - Vec2{150, 150});
        },
        [&](FrameId frame) { FrLayoutAddRule(frame, random(4), random(0x800000) & 0x7F0FEF, random(4)); },
        [&](FrameId) {
            Resize({800 + random(8) * 100, 600 + random(5) * 100});
        },
        [&](FrameId frame)
        {
            if (frame != FR_ROOT && frames.size() > 20)
                FrDestroy(frame);
        },
    };
    for (int round = 0; round < 500 && !HasFailure(); ++round)
    {
        for (int i = 0; i < 3; ++i)
        {
            const FrameId frame = frames.empty() || random(8) == 0 ? FR_ROOT : frames[random(uint32_t(frames.size()))];
            DEEDS[random(std::size(DEEDS))](frame);
            FrUpdateRect(frame);
            std::erase_if(frames, [](FrameId id) { return !FrIsValid(id); });
        }
        FrLayoutPending();
        std::vector<std::array<Rect, 3>> places;
        for (const FrameId frame : frames)
            places.push_back({FrFind(frame)->outer, FrFind(frame)->client, FrFind(frame)->seen});

        FrRectResetAll();
        FrLayoutPending();
        for (size_t i = 0; i < frames.size(); ++i)
        {
            const FrFrame& fresh = *FrFind(frames[i]);
            const Rect* rects[] = {&fresh.outer, &fresh.client, &fresh.seen};
            for (size_t kind = 0; kind < 3; ++kind)
                EXPECT_TRUE(IsNear(places[i][kind], *rects[kind]))
                    << "round " << round << ", frame " << i << ", rectangle " << kind;
        }
        TakeTrace();
    }
    EXPECT_GT(frames.size(), 20);
}
