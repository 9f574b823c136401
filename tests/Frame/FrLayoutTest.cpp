#include "Frame/FrameFixture.h"

namespace
{
// A child with this id needs that size.
constexpr FrArea NEEDED[] = {{80, 24}, {100, 10}, {30, 40}};

class Child : public CtlInstance
{
public:
    void Measure(FrMeasureMsg& in)
    {
        ++s_measured;
        in.needed = NEEDED[FrGetChildId(Frame())];
    }
    static inline int s_measured = 0;
};
constexpr FrRow<Child> ROWS[] = {FrOn<FrMeasureMsg, &Child::Measure>};
constinit const FrClass CHILD = {.rows = ROWS};

class FrLayout : public FrameFixture
{
protected:
    void SetUp() override
    {
        FrameFixture::SetUp();
        m_parent = FrCreate(FR_ROOT, {});
        FrSetPlacement(m_parent, {0, 0, 400, 300});
        for (uint32_t id = 0; id < std::size(NEEDED); ++id)
            FrCreate(m_parent, {.id = id, .proc = &CHILD});
    }

    FrameId Child(uint32_t id) const { return FrGetChild(m_parent, id); }
    Rect Place(uint32_t id) const
    {
        FrLayoutPending();
        return FrFind(Child(id))->outer;
    }

    FrameId m_parent;
};
}

TEST_F(FrLayout, MarginsGiveEachChildWhatTheOthersLeft)
{
    constexpr struct
    {
        uint32_t child, flags;
        MarginsConstraints constraints;
        Rect place, free;
        int measured;
    } CASES[] = {
        {0, 0x89, {MARGINS_LEAST_WIDTH, 120}, {280, 0, 400, 24}, {0, 0, 280, 300}, 1},
        {0, 0x94, {MARGINS_WIDTH | MARGINS_HEIGHT, 56, 56}, {0, 244, 56, 300}, {56, 0, 400, 300}, 0},
        {1, 0x60, {}, {0, 0, 400, 300}, {0, 0, 400, 300}, 0},
        {1, 0x2, {}, {150, 145, 250, 155}, {0, 0, 400, 300}, 1},
        {1, 0x82, {}, {150, 145, 250, 155}, {0, 0, 400, 300}, 1},
        {1, 0xA1, {}, {0, 0, 400, 10}, {200, 0, 200, 300}, 1},
        {2, 0x118, {MARGINS_MOST_HEIGHT | MARGINS_MOST_WIDTH, 50, 30}, {370, 270, 400, 300}, {0, 0, 400, 270}, 1},
    };
    for (const auto& c : CASES)
    {
        FrRoom room{{400, 300}};
        Margins margins(room);
        Child::s_measured = 0;
        EXPECT_EQ(margins.Place(Child(c.child), c.flags, c.constraints), c.place) << std::hex << c.flags;
        EXPECT_EQ(margins.Free(), c.free) << std::hex << c.flags;
        EXPECT_EQ(Child::s_measured, c.measured) << std::hex << c.flags;
        EXPECT_EQ(Place(c.child), c.place) << std::hex << c.flags;
    }

    FrRoom room{{50, 50}};
    Margins margins(room);
    margins.Inset(MARGINS_LEFT, 80);
    EXPECT_EQ(margins.Free(), (Rect{50, 0, 50, 50}));
}

// What the steps need when they measure is enough for all of them when they place.
TEST_F(FrLayout, MarginsMeasureByTheSameSteps)
{
    const auto arrange = [&](FrRoom room)
    {
        Margins margins(room);
        margins.Inset(MARGINS_LEFT | MARGINS_RIGHT | MARGINS_TOP, 5);
        margins.Place(Child(0), MARGINS_LEFT | MARGINS_TOP | MARGINS_CUT_WIDTH);
        margins.Place(Child(1), MARGINS_FILL_WIDTH | MARGINS_TOP | MARGINS_CUT_HEIGHT);
        margins.Place(Child(2), MARGINS_FILL);
        return room.needed;
    };
    const FrArea needed = arrange({{10000, 10000}, true});
    EXPECT_EQ(needed, (FrArea{5 + 80 + 100 + 5, 5 + 10 + 40}));
    arrange({needed});
    EXPECT_EQ(Place(0), (Rect{5, 26, 85, 50}));
    EXPECT_EQ(Place(1), (Rect{85, 40, 185, 50}));
    EXPECT_EQ(Place(2), (Rect{85, 0, 185, 40}));
}

TEST_F(FrLayout, MarginsPlaceAnewWhenAChildNeedsAnotherSize)
{
    struct Column : CtlInstance
    {
        void Arrange(FrRoom& in)
        {
            Margins margins(in);
            margins.Place(Child(1), MARGINS_LEFT | MARGINS_TOP | MARGINS_CUT_HEIGHT);
            margins.Place(Child(2), MARGINS_LEFT | MARGINS_TOP | MARGINS_CUT_HEIGHT);
        }
    };
    static constexpr FrRow<Column> COLUMN[] = {
        FrOn<FrLayoutMsg, &Column::Arrange>,
        FrOn<FrMeasureMsg, &Column::Arrange>,
    };
    static constinit const FrClass COLUMN_CLASS = {.rows = COLUMN};
    struct Text : CtlInstance
    {
        void Measure(FrMeasureMsg& in) { in.needed = {10, static_cast<float>(FrGetUserValue(Frame()))}; }
    };
    static constexpr FrRow<Text> TEXT[] = {FrOn<FrMeasureMsg, &Text::Measure>};
    static constinit const FrClass TEXT_CLASS = {.rows = TEXT};

    const FrameId column = FrCreate(FR_ROOT, {.proc = &COLUMN_CLASS});
    const FrameId upper = FrCreate(column, {.id = 1, .proc = &TEXT_CLASS});
    const FrameId lower = FrCreate(column, {.id = 2, .proc = &TEXT_CLASS});
    FrSetUserValue(lower, 7);
    FrLayoutPending();
    EXPECT_EQ(FrGetSize(column), (FrArea{10, 7}));

    FrSetUserValue(upper, 20);     // its text has come
    FrUpdateRect(upper);
    FrLayoutPending();
    EXPECT_EQ(FrGetSize(column), (FrArea{10, 27}));
    EXPECT_EQ(FrGetMetrics(lower).position, Vec2{});
    FrDestroy(upper);
    FrLayoutPending();
    EXPECT_EQ(FrGetSize(column), (FrArea{10, 7}));
}

TEST_F(FrLayout, RulesPlaceChildren)
{
    constexpr struct
    {
        uint32_t first, second;     // flags of the rules for two children
        Rect places[2];
    } CASES[] = {
        {FR_LAYOUT_RIGHT, FR_LAYOUT_LEFT_OF, {{320, 138, 400, 162}, {220, 145, 320, 155}}},
        {FR_LAYOUT_LEFT | FR_LAYOUT_TOP, FR_LAYOUT_RIGHT_OF | FR_LAYOUT_TOP, {{0, 276, 80, 300}, {80, 290, 180, 300}}},
        {FR_LAYOUT_LEFT, FR_LAYOUT_BELOW | FR_LAYOUT_SAME_SIZE, {{0, 138, 80, 162}, {0, 128, 80, 138}}},
        {FR_LAYOUT_LEFT, FR_LAYOUT_ABOVE | FR_LAYOUT_FILL_WIDTH, {{0, 138, 80, 162}, {0, 162, 400, 172}}},
        {0, FR_LAYOUT_CENTRED, {{160, 138, 240, 162}, {150, 145, 250, 155}}},
        {FR_LAYOUT_RIGHT, FR_LAYOUT_RIGHT_OF, {{320, 138, 400, 162}, {300, 145, 400, 155}}},     // within the parent
        {FR_LAYOUT_RIGHT, FR_LAYOUT_IN_PARENT | FR_LAYOUT_BOTTOM, {{320, 138, 400, 162}, {150, 0, 250, 10}}},
    };
    for (const auto& c : CASES)
    {
        FrFind(m_parent)->rules.Clear();
        FrLayoutAddRule(m_parent, 0, c.first);
        FrLayoutAddRule(m_parent, 1, c.second);
        EXPECT_EQ(Place(0), c.places[0]) << &c - CASES;
        EXPECT_EQ(Place(1), c.places[1]) << &c - CASES;
    }
}

TEST_F(FrLayout, RulesMeasureTheirParent)
{
    EXPECT_EQ(FrMeasure(m_parent), FrArea{});
    FrLayoutAddRule(m_parent, 0, FR_LAYOUT_LEFT);
    FrLayoutAddRule(m_parent, 1, FR_LAYOUT_RIGHT_OF);
    EXPECT_EQ(FrMeasure(m_parent), (FrArea{180, 24}));
    FrLayoutAddRule(m_parent, 2, FR_LAYOUT_IN_PARENT);
    EXPECT_EQ(FrMeasure(m_parent).width, 30 + 2 * 180 + FrFontGetHeight(0)) << "what is in the middle stays there";

    // Who has no size of its own follows.
    FrSetPosition(m_parent, {});
    FrSetPlacementRecord(m_parent, {FR_ANCHOR_LEFT | FR_ANCHOR_BOTTOM, 0, 0, 0, 0});
    FrLayoutPending();
    EXPECT_EQ(FrGetSize(m_parent), FrMeasure(m_parent));
}
