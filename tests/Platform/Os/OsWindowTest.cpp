#include "Platform/Os/OsWindow.h"

#include "Support/CheckRecorder.h"
#include "Support/OnDisplay.h"
#include "Win/Window.h"
#include "Win/WindowInt.h"

#include <gtest/gtest.h>

#include <functional>
#include <string>
#include <vector>

namespace
{
class TestWindow : public OsWindow
{
public:
    explicit TestWindow(int width = 301, int height = 100) { OsWindowCreate(this, u"Test", width, height, true); }
    ~TestWindow() override { OsWindowDestroy(this); }
    void OnIdle() override { ++idle; }
    void OnInput(const OsInputRecord& record) override
    {
        input.push_back(record.kind);
        if (hear)
            hear(record);
    }
    void OnPaint(uint8_t* painted, int paintedWidth) override
    {
        pixels = painted;
        width = paintedWidth;
        if (draw)
            draw();
    }
    // The blue parts of a row's pixels that aren't background.
    int Marks(int y, int left, int right) const
    {
        int marks = 0;
        for (int x = left; x < right; ++x)
            marks += pixels[(y * width + x) * 3] != pixels[0];
        return marks;
    }

    int idle = 0;
    std::vector<OsInputKind> input;
    std::function<void(const OsInputRecord&)> hear;
    std::function<void()> draw;
    uint8_t* pixels = nullptr;
    int width = 0;
};
}     // namespace

TEST(OsWindow, ReusesRecordsAndRoundsItsSize)
{
    TestWindow first;
    const uint32_t index = first.index;
    TestWindow second;
    EXPECT_EQ(OsWindowGetCurrent() != 0, true);
    OsWindowDestroy(&first);
    OsWindowCreate(&first, u"Again", 301, 50, false);
    EXPECT_EQ(first.index, index);
    OsWindowRepaint(&first);
    EXPECT_EQ(first.width, 304);
    EXPECT_NE(second.index, first.index);
}

TEST(OsWindow, GivesItsOwnerInputAndIdleTime)
{
    TestWindow window;
    while (window.idle == 0)
        ASSERT_TRUE(OsWindowPumpMessage(false));
    window.input.clear();
    OsWindowStartTimer(&window, 10);
    while (window.input.empty())
        OsWindowPumpMessage(true);
    EXPECT_EQ(window.input[0], OsInputKind::TIMER);
    OsWindowStopTimer(&window);
    OsWindowClose(&window);
    EXPECT_FALSE(OsWindowGetCurrent());
}

// A busy program hears of a key when all that was held with it is long released.
TEST(OsWindow, KnowsWhatWasHeldWhenAKeyWentDown)
{
    constexpr int ALT = 0x38, CTRL = 0x1D, SHIFT = 0x2A, RIGHT_ALT = 0x138, RIGHT_CTRL = 0x11D, RIGHT_SHIFT = 0x36,
                  W = 0x11;
    const struct
    {
        std::vector<int> held;
        const char* expected;
    } cases[] = {{{}, ""},
                 {{ALT}, "Alt "},
                 {{CTRL}, "Ctrl "},
                 {{RIGHT_CTRL}, "Ctrl "},
                 {{SHIFT}, "Shift "},
                 {{RIGHT_SHIFT}, "Shift "},
                 {{ALT, SHIFT}, "Alt Shift "},
                 {{RIGHT_ALT}, ""},     // writes, as it does where it is reported with Ctrl
                 {{CTRL, RIGHT_ALT}, ""}};
    TestWindow window;
    std::string seen;
    window.hear = [&](const OsInputRecord& record)
    {
        if (record.kind == OsInputKind::KEY_DOWN && record.first == 'W')
            seen = std::string(OsInputIsCommand(KEY_ALT) ? "Alt " : "") + (OsInputIsCommand(KEY_CTRL) ? "Ctrl " : "") +
                   (OsInputIsShiftDown(KEY_SHIFT) ? "Shift " : "");
    };
    for (const auto& c : cases)
    {
        seen = "no key";
        std::vector<int> keys = c.held;
        keys.push_back(W);
        for (const int key : keys)
            WinInject::Key(OsWindowGetCurrent(), key, true);
        for (const int key : keys)
            WinInject::Key(OsWindowGetCurrent(), key, false);
        for (window.idle = 0; window.idle == 0;)
            OsWindowPumpMessage(false);
        EXPECT_EQ(seen, c.expected) << "case " << &c - cases;
    }
}

TEST(OsWindow, DrawsLinesWhereTheyBelong)
{
    TestWindow window(300, 100);
    const uint32_t font = OsWindowAddFont(&window, 16, false, false);
    const OsRect rect = {100, 20, 200, 60};
    const char* next = nullptr;
    const auto paint = [&](uint32_t flags, const char* text)
    {
        window.draw = [&] { OsWindowDrawText(&window, {font, 0, 0, 0, rect, flags, text, &next}); };
        OsWindowRepaint(&window);
    };
    const auto marks = [&](int left, int right, int top, int bottom)
    {
        int count = 0;
        for (int y = top; y < bottom; ++y)
            count += window.Marks(y, left, right);
        return count;
    };
    const char* twoLines = "Hi\nthere";
    paint(0, twoLines);
    EXPECT_GT(marks(100, 130, 20, 40), 0);
    EXPECT_EQ(marks(130, 300, 0, 100), 0);
    EXPECT_EQ(next, twoLines + 3);
    paint(OS_TEXT_RIGHT | OS_TEXT_BOTTOM, "Hi");
    EXPECT_GT(marks(170, 200, 44, 60), 0);
    EXPECT_EQ(marks(0, 170, 0, 100), 0);

    // A line that is too long is clipped, or goes on after the last blank that fits.
    const char* longLine = "Wonderful words without any end in sight";
    paint(0, longLine);
    EXPECT_GT(marks(190, 200, 20, 40), 0);
    EXPECT_EQ(marks(200, 300, 0, 100), 0);
    paint(OS_TEXT_WRAP, longLine);
    EXPECT_EQ(next, longLine + std::string("Wonderful ").size());
    paint(OS_TEXT_WRAP, "Incomprehensibilities");
    EXPECT_GT(*next, ' ');                                    // a word longer than the line breaks inside
    EXPECT_EQ(OsWindowTextWidth(&window, font, "Hi"), 0);     // not painting
}

TEST(OsWindow, IsNotDestroyedWhileItPaints)
{
    TestWindow window;
    CheckRecorder checks;
    window.draw = [&] { OsWindowDestroy(&window); };
    OsWindowRepaint(&window);
    EXPECT_EQ(checks.Take(), 1u);
    EXPECT_TRUE(OsWindowGetCurrent());
}

TEST_ON_DISPLAY(OsWindow, ShowsOnTheDisplayWhatItsOwnerPainted)
{
    constexpr uint8_t RED[] = {0, 0, 255};
    TestWindow window(200, 100);
    window.draw = [&]
    {
        for (int x = 0; x < 200 * 100; ++x)
            std::copy_n(RED, 3, window.pixels + x * 3);
    };
    const auto isSeen = []
    {
        const char* pixel = "import -window root -crop 1x1+512+384 txt:- | grep -qi 'FF0000'";
        return std::system(pixel) == 0;
    };
    bool seen = false;
    for (int turn = 0; turn < 100 && !seen; ++turn)
    {
        for (int i = 0; i < 20; ++i)
            OsWindowPumpMessage(false);
        seen = isSeen();
    }
    EXPECT_TRUE(seen);
}
