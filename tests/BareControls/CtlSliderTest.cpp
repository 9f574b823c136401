#include "Ui/BareControls/CtlSlider.h"

#include "BareControls/ControlsFixture.h"

namespace
{
constexpr float THUMB = 8, HEIGHT = 40;     // of the thumb along the slider; and of the slider

class CtlSliderTest : public ControlsTest
{
protected:
    CtlSliderTest()
    {
        ControlsWindow::s_onNote = [this](const FrNotifyMsg& in)
        {
            if (const auto* changed = in.As<CtlChanged>())
                m_heard += std::to_string(changed->value) + " ";
            else if (const auto* released = in.As<CtlSliderReleased>())
                m_heard += "end" + std::to_string(released->value) + " ";
        };
    }

    // As long as a thumb and a unit for each number.
    FrameId AddSlider(CtlSliderRange range, float length, uint32_t style = 0)
    {
        const bool isUpright = style & CTL_SLIDER_UPRIGHT;
        length += isUpright ? 2 * THUMB : THUMB;
        return Add(CtlSliderProc, isUpright ? Rect{0, 0, HEIGHT, length} : Rect{0, 0, length, HEIGHT}, style, range);
    }
    std::string Take() { return std::exchange(m_heard, {}); }

    std::string m_heard;
};
}

TEST_F(CtlSliderTest, KeysMoveItByOne)
{
    struct Case
    {
        uint32_t style;
        const char* heard;     // of right, left, down, up
    };
    constexpr Case CASES[] = {{0, "6 5 6 5 "}, {CTL_SLIDER_UPRIGHT, "6 5 4 5 "}};
    for (const Case& test : CASES)
    {
        const FrameId slider = AddSlider({0, 10}, 100, test.style);
        CtlSliderSetValue(slider, 5);
        EXPECT_EQ(Take(), "");
        for (const uint32_t key : {KEY_RIGHT, KEY_LEFT, KEY_DOWN, KEY_UP})
            FrSendMessage(slider, FrKeyDownMsg{{key}});
        EXPECT_EQ(Take(), test.heard);
        CtlSliderSetValue(slider, 10);
        FrSendMessage(slider, FrKeyDownMsg{{KEY_RIGHT}});
        EXPECT_EQ(Take(), "");
        FrDestroy(slider);
    }
}

TEST_F(CtlSliderTest, TheThumbIsDraggedByWhereItWasTaken)
{
    const FrameId slider = AddSlider({-50, 50}, 100);
    Move(7, HEIGHT / 2);
    Down();
    Move(17.4f, HEIGHT / 2);
    Move(17.6f, HEIGHT / 2);
    EXPECT_EQ(Take(), "-40 -39 ");
    Move(900, 500);
    Move(-900, 0);
    Move(56.6f, HEIGHT / 2);
    Up();
    EXPECT_EQ(Take(), "50 -50 0 end0 ");
    EXPECT_EQ(CtlSliderGetValue(slider), 0);

    FrDestroy(slider);
    AddSlider({0, 100}, 100, CTL_SLIDER_UPRIGHT);
    Move(HEIGHT / 2, 10);
    Down();
    Move(HEIGHT / 2, 40);
    EXPECT_EQ(Take(), "30 ");
}

// At any frame rate: a whole way takes a second.
TEST_F(CtlSliderTest, APressBesideTheThumbDrawsItThere)
{
    for (const float rate : {20.0f, 100.0f, 500.0f})
    {
        const FrameId slider = AddSlider({0, 100}, 100);
        Move(84, HEIGHT / 2);
        Down();
        EXPECT_EQ(Take(), "1 ");
        FrTimerAdvance(0.2f);
        EXPECT_EQ(Take(), "");
        FrTimerAdvance(0.06f);
        EXPECT_EQ(Take(), "2 ");
        for (float seconds = 0; seconds < 0.499f; seconds += 1 / rate)
            FrTimerAdvance(1 / rate);
        EXPECT_NEAR(CtlSliderGetValue(slider), 52, 3) << rate;
        Move(64, HEIGHT / 2);
        for (float seconds = 0; seconds < 0.499f; seconds += 1 / rate)
            FrTimerAdvance(1 / rate);
        EXPECT_EQ(CtlSliderGetValue(slider), 60) << "it goes where the mouse is by now";
        Up();
        Take();
        FrDestroy(slider);
    }
}

TEST_F(CtlSliderTest, ManagesWithoutRoomOrRange)
{
    for (const CtlSliderRange range : {CtlSliderRange{5, 5}, CtlSliderRange{0, 10}})
    {
        const FrameId slider = Add(CtlSliderProc, {0, 0, THUMB / 2, HEIGHT}, 0, range);
        Click(2, HEIGHT / 2);
        Click(3, 2);
        FrTimerAdvance(1);
        FrSendMessage(slider, FrKeyDownMsg{{KEY_LEFT}});
        EXPECT_EQ(CtlSliderGetValue(slider), range.minimum);
        FrDestroy(slider);
    }
    const FrameId slider = AddSlider({}, 100);
    FrSendMessage(slider, CtlSliderRangeMsg{{10, 20}});
    EXPECT_EQ(CtlSliderGetValue(slider), 10);
}
