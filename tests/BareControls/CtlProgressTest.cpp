#include "Ui/BareControls/CtlProgress.h"

#include "BareControls/ControlsFixture.h"
#include "Frame/SeenFixture.h"

namespace
{
// What the bar writes.
std::u16string s_text;
class Reader : public CtlInstance
{
public:
    void Read(const CtlDrawTextMsg& in) { s_text = in.text; }
};
constexpr FrRow<Reader> READER_ROWS[] = {FrOn<CtlDrawTextMsg, &Reader::Read>};
constinit const FrClass READER = {.rows = READER_ROWS};

class CtlProgressTest : public ControlsTest
{
protected:
    static constexpr Rect PLACE = {0, 0, 200, 40};

    static uint32_t ValueOf(FrameId bar) { return FrSendMessage(bar, CtlProgressGetValueMsg{}).value; }
    static std::u16string TextOf(FrameId bar)
    {
        if (!FrHandlerHas(bar, &READER))
            FrHandlerPush(bar, &READER);
        s_text.clear();
        FrInvalidate(bar);
        Show();
        return s_text;
    }
};
}

TEST_F(CtlProgressTest, NumbersOfAnySizeAreRight)
{
    struct Case
    {
        uint32_t percent, maximum, value;
        const char16_t* asPercent;
    };
    constexpr uint32_t MOST = 0xFFFFFFFF;
    constexpr Case CASES[] = {{50, 7, 3, u"42%"},
                              {50, MOST, MOST / 2, u"49%"},
                              {100, MOST, MOST, u"100%"},
                              {100, 0, 0, u"0%"},
                              {300, MOST, MOST, u"100%"}};
    const FrameId bar = Add(CtlProgressProc, PLACE, CTL_PROGRESS_PERCENT);
    for (const Case& test : CASES)
    {
        FrSendMessage(bar, CtlProgressMaximumMsg{test.maximum});
        FrSendMessage(bar, CtlProgressPercentMsg{test.percent});
        EXPECT_EQ(ValueOf(bar), test.value);
        EXPECT_EQ(TextOf(bar), test.asPercent);
    }
    const FrameId values = Add(CtlProgressProc, PLACE, CTL_PROGRESS_VALUES);
    CtlProgressSet(values, 5, 70);
    EXPECT_EQ(TextOf(values), u"5 / 70");
}

TEST_F(CtlProgressTest, RunsToItsEndAndTellsOnce)
{
    struct Case
    {
        uint32_t value;
        float rate;
        float seconds;
        uint32_t end;
    };
    constexpr Case CASES[] = {
        {0, 2, 50, 100}, {60, -40, 1.5f, 0}, {0, 1000, 0.1f, 100}, {100, 1, 0, 100}, {150, 5, 0, 150}};
    for (const Case& test : CASES)
        for (const float rate : {7.0f, 60.0f, 300.0f})
        {
            SCOPED_TRACE(std::to_string(test.value) + " by " + std::to_string(test.rate) + " at " +
                         std::to_string(rate));
            const FrameId bar = Add(CtlProgressProc, PLACE);
            CtlProgressSet(bar, test.value, 100);
            FrSendMessage(bar, CtlProgressRateMsg{test.rate});
            float seconds = 0;
            for (; TakeHeard().empty() && seconds < 100; seconds += 1 / rate)
                FrBroadcast(FrTickMsg{1 / rate});
            EXPECT_NEAR(seconds, test.seconds, 1 / std::abs(test.rate) + 2 / rate);
            EXPECT_EQ(ValueOf(bar), test.end);
            FrBroadcast(FrTickMsg{1});
            EXPECT_EQ(TakeHeard(), "");
            FrDestroy(bar);
        }
}

TEST_F(CtlProgressTest, StaysWhereItWasStopped)
{
    const FrameId bar = Add(CtlProgressProc, PLACE);
    FrSendMessage(bar, CtlProgressRateMsg{50});
    FrBroadcast(FrTickMsg{1});
    FrSendMessage(bar, CtlProgressRateMsg{0});
    FrSendMessage(bar, CtlProgressMaximumMsg{20});
    FrBroadcast(FrTickMsg{1});
    EXPECT_EQ(ValueOf(bar), 50);
    EXPECT_EQ(TakeHeard(), "") << "it hasn't reached an end";
}

TEST_F(CtlProgressTest, ShowsItsLabelWhenThatIsThere)
{
    const FrameId bar = Add(CtlProgressProc, PLACE);
    FrSendMessage(bar, CtlProgressLabelMsg{Coded(0)});
    EXPECT_EQ(TextOf(bar), u"Bridge");
    Context().language = LANGUAGE_GERMAN;
    FrSendMessage(bar, CtlProgressLabelMsg{Coded(1)});
    FrSendMessage(bar, CtlProgressLabelMsg{Coded(0)});
    Arrive(u"Br\u00FCcke");
    EXPECT_EQ(TextOf(bar), u"Br\u00FCcke");
    FrSendMessage(bar, CtlProgressLabelMsg{});
    EXPECT_EQ(TextOf(bar), u"");

    FrSendMessage(bar, CtlProgressLabelMsg{Coded(0)});
    FrSetPlacement(bar, {0, 0, 200, 5});
    EXPECT_EQ(TextOf(bar), u"") << "too low";
    FrSetPlacement(bar, {0, 0, 40, 200});
    EXPECT_EQ(TextOf(bar), u"") << "upright";
}

// --- How it looks ---

namespace
{
using CtlProgressSeenTest = SeenFixture;
}

// Whether the bar is drawn anew or only moves, lies or stands.
TEST_F(CtlProgressSeenTest, IsFilledToItsPart)
{
    constexpr float LONG = 200, WIDE = 20;
    constexpr struct
    {
        uint32_t value, maximum;
        float filled;
    } CASES[] = {{50, 100, 100},  {75, 100, 150},  {0, 100, 0}, {10, 100, 20},
                 {100, 100, 200}, {900, 100, 200}, {3, 0, 0},   {1, 2, 100}};

    const FrameId lying = FrCreate(FR_ROOT, {.id = 1, .proc = &CtlProgressProc});
    const FrameId upright = FrCreate(FR_ROOT, {.id = 2, .proc = &CtlProgressProc});
    FrSetPlacement(lying, {0, 0, LONG, WIDE});
    FrSetPlacement(upright, {300, 0, 300 + WIDE, LONG});
    for (const auto& test : CASES)
    {
        CtlProgressSet(lying, test.value, test.maximum);
        CtlProgressSet(upright, test.value, test.maximum);
        const std::vector<uint32_t> pixels = Draw();
        const auto count = [&](Vec2 step, Vec2 start)
        {
            uint32_t filled = 0;
            for (float way = 0.5f; way < LONG + WIDE; ++way)
            {
                const auto x = static_cast<size_t>((start.x + step.x * way) / FrGetPixelSize()),
                           y = static_cast<size_t>((start.y + step.y * way) / FrGetPixelSize());
                filled += (pixels[(SCREEN.height - 1 - y) * SCREEN.width + x] & 0xFFFFFF) != 0;
            }
            return static_cast<float>(filled);
        };
        EXPECT_NEAR(count({1, 0}, {0, WIDE / 2}), test.filled, 1) << test.value << " of " << test.maximum;
        EXPECT_NEAR(count({0, 1}, {300 + WIDE / 2, 0}), test.filled, 1) << test.value << " of " << test.maximum;
    }
}
