#include "Frame/FrameFixture.h"

#include "Base/rtl/Log.h"
#include "Support/TestRoot.h"

namespace
{
std::vector<std::u16string> s_log;

class FrFormTest : public FrameFixture
{
protected:
    void SetUp() override
    {
        FrameFixture::SetUp();
        s_log.clear();
        LogAddSink(Note);
        FrSetScreenSize({1000, 1000});
    }
    void TearDown() override
    {
        LogRemoveSink(Note);
        FrameFixture::TearDown();
    }

    void Load(std::u16string text) const
    {
        text.insert(0, 1, u'\xFEFF');
        m_root.Write("forms", {reinterpret_cast<const char*>(text.data()), text.size() * sizeof(char16_t)});
        FrFormLoad(u"C:\\forms");
    }
    static size_t CountLogged(std::u16string_view part)
    {
        return static_cast<size_t>(
            std::ranges::count_if(s_log, [&](const std::u16string& line) { return line.find(part) != line.npos; }));
    }

    // From the upper left corner of its parent.
    static Rect Place(FrameId frame)
    {
        FrLayoutPending();
        const Vec2 corner = FrGetPositionFromTop(frame);
        const FrArea size = FrGetSize(frame);
        return {corner.x, corner.y, size.width, size.height};
    }

    TestRoot m_root;

private:
    static void Note(uint32_t, const char16_t* text) { s_log.push_back(text); }
};
}

TEST_F(FrFormTest, ChildrenKeepTheirDistances)
{
    const struct
    {
        const char16_t* name;
        const char16_t* values;
        Rect place;     // x, y, width, height
    } cases[] = {
        {u"Near", u"10, 20, 80, 24, TL", {10, 20, 80, 24}},      {u"Far", u"10, -20, 80, 24, rb", {110, 80, 80, 24}},
        {u"Wide", u"10, 20, 80, 24, LRTB", {10, 20, 180, 124}},  {u"Middle", u"11, 21, 81, 25", {61, 71, 81, 25}},
        {u"Screen", u"0, 0, 80, 24, TLS", {-100, -200, 80, 24}}, {u"Least", u"0, 0, 5, 5, TL, 30, 40", {0, 0, 30, 40}},
    };
    std::u16string text = u"[Places]\nDEFSIZE = 400, 300\nNobody = 1, 2, 3, 4, TL\n";
    for (const auto& c : cases)
        text += std::u16string(c.name) + u" = " + c.values + u"\n";
    Load(text);
    EXPECT_TRUE(s_log.empty());

    const FrameId window = FrCreate(FR_ROOT, {});
    for (const auto& c : cases)
        FrCreate(window, {.id = static_cast<uint32_t>(&c - cases), .name = c.name});
    EXPECT_TRUE(FrFormApply(window, u"places"));
    EXPECT_EQ(FrMeasure(window), (FrArea{400, 300}));
    FrSetPlacementEx(window, {100, 400, 600, 800}, FR_ANCHOR_LEFT | FR_ANCHOR_BOTTOM);
    for (const auto& c : cases)
        EXPECT_EQ(Place(FrGetChild(window, static_cast<uint32_t>(&c - cases))), c.place) << c.place.x0;
}

TEST_F(FrFormTest, MistakesAreLoggedAndTheRestHolds)
{
    Load(u"[Mistaken]\nFirst = 1, 2, 3, 4, BL\nSecond = 70000, 2, -3, 4, TL\n");
    EXPECT_EQ(CountLogged(u"requires a non-zero 'DefSize' height"), 1u);
    EXPECT_EQ(CountLogged(u"out of range"), 2u);
    Load(u"[MISTAKEN]\nThird = 1, 2, 3, 4, TL\n");
    EXPECT_EQ(CountLogged(u"same value as an existing form"), 1u);
    FrFormLoad(u"C:\\nowhere");
    EXPECT_EQ(CountLogged(u"Failed to load form file C:\\nowhere"), 1u);
    EXPECT_FALSE(FrFormApply(FR_ROOT, u"Unknown"));
}

TEST_F(FrFormTest, FormsInCodeNameTheirChildrenById)
{
    const FrameId window = FrCreate(FR_ROOT, {}), child = FrCreate(window, {.id = 7});
    constexpr FrFormChild CHILDREN[] = {{7, 10, 20, 30, 40, FR_FORM_LEFT | FR_FORM_TOP}};
    FrFormDefine(window, u"InCode", {100, 100}, CHILDREN);
    EXPECT_EQ(Place(child), (Rect{10, 20, 30, 40}));
}
