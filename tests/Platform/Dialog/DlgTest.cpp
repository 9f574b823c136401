#include "Platform/Dialog/DlgControls.h"

#include "Platform/Exe/ExeThread.h"
#include "Support/CheckRecorder.h"
#include "Support/ChildProcess.h"
#include "Support/OnDisplay.h"
#include "Support/TestRoot.h"
#include "Win/Session.h"
#include "Win/Window.h"

#include <gtest/gtest.h>

#include <sched.h>
#include <sys/mount.h>

namespace
{
constexpr uint32_t RED = 0xFFFF0000, GREEN = 0xFF00FF00, BLUE = 0xFF0000FF;

struct TestDialog : Dlg
{
    explicit TestDialog(std::initializer_list<DlgControl> all = {}) : Dlg(u"Test", 64, 64, true)
    {
        DlgAddControls(*this, all);
    }
    void OnCommand(uint32_t id) override
    {
        commands.push_back(id);
        if (clears)
            DlgClearControls(*this);
    }
    void OnDeviceArrival() override { ++arrivals; }
    void OnPaint(uint8_t* pixels, int width) override
    {
        Dlg::OnPaint(pixels, width);
        for (size_t i = 0; i < picture.size(); ++i)
            picture[i] =
                0xFF000000u | static_cast<uint32_t>(pixels[i * 3 + 2] << 16 | pixels[i * 3 + 1] << 8) | pixels[i * 3];
    }

    void Input(OsInputKind kind, uint32_t first = 0, int x = 0, int y = 0) { OnInput({kind, x, y, first, 0, nullptr}); }
    void Key(uint32_t key)
    {
        Input(OsInputKind::KEY_DOWN, key);
        Input(OsInputKind::KEY_UP, key);
    }
    uint32_t With(uint32_t flag)     // the id of the control that has it
    {
        const DlgControl* control = DlgFindByFlags(*this, flag, flag);
        return control ? control->id : 0;
    }
    uint32_t At(int x, int y)
    {
        OsWindowRepaint(this);
        return picture[static_cast<size_t>(y * 64 + x)];
    }

    std::vector<uint32_t> commands;
    int arrivals = 0;
    bool clears = false;
    std::vector<uint32_t> picture = std::vector<uint32_t>(64 * 64);
};

DlgControl Button(uint32_t id, int top, uint32_t flags = 0)
{
    return DlgButton(id, {0, top, 40, top + 10}, DLG_FACE, "", flags);
}
}     // namespace

TEST(Dlg, IsAnsweredByKeys)
{
    // A text first: it takes no focus. The last one is clickable only.
    TestDialog dialog(
        {DlgText(9, {0, 0, 64, 10}, RED, 0, ""), Button(1, 10), Button(2, 20, DLG_FALLBACK), Button(3, 30)});
    const struct
    {
        uint32_t key, focus;
    } steps[] = {{KEY_TAB, 2}, {KEY_DOWN, 3}, {KEY_RIGHT, 1}, {KEY_UP, 3}, {KEY_LEFT, 2}, {KEY_LEFT, 1}};
    EXPECT_EQ(dialog.With(DLG_FOCUSED), 1u);
    for (const auto& step : steps)
    {
        dialog.Key(step.key);
        EXPECT_EQ(dialog.With(DLG_FOCUSED), step.focus);
        EXPECT_EQ(dialog.With(DLG_IS_DEFAULT), step.focus);
    }
    dialog.Key(KEY_ENTER);
    dialog.Key(KEY_TAB);
    dialog.Key(KEY_SPACE);
    EXPECT_EQ(dialog.commands, (std::vector<uint32_t>{1, 2}));

    // While one is pressed the focus stays; a key that was pressed elsewhere tells nothing.
    dialog.Input(OsInputKind::KEY_DOWN, KEY_SPACE);
    dialog.Key(KEY_TAB);
    EXPECT_EQ(dialog.With(DLG_FOCUSED), 2u);
    dialog.Input(OsInputKind::KEY_UP, KEY_SPACE);
    dialog.Input(OsInputKind::KEY_UP, KEY_ENTER);
    EXPECT_EQ(dialog.commands.size(), 3u);
}

TEST(Dlg, GivesEnterToTheFallbackWhenTheFocusCantTakeIt)
{
    DlgControl field = DlgFill({0, 0, 10, 10}, RED);
    field.id = 5;
    field.flags = DLG_TAB_STOP;
    TestDialog dialog({field, Button(1, 10), Button(2, 20, DLG_FALLBACK)});
    EXPECT_EQ(dialog.With(DLG_FOCUSED), 5u);
    dialog.Key(KEY_SPACE);
    EXPECT_TRUE(dialog.commands.empty());
    dialog.Key(KEY_ENTER);
    EXPECT_EQ(dialog.commands, std::vector<uint32_t>{2});
}

TEST(Dlg, IsAnsweredByMouse)
{
    TestDialog dialog({DlgFill({0, 0, 64, 64}, RED), Button(1, 10), Button(2, 20, DLG_HOVERS)});
    const auto click = [&](int from, int to)
    {
        dialog.Input(OsInputKind::MOUSE_DOWN, 0, 5, from);
        dialog.Input(OsInputKind::MOUSE_UP, 0, 5, to);
    };
    click(12, 12);
    click(12, 22);     // released elsewhere
    click(50, 12);     // pressed elsewhere
    EXPECT_EQ(dialog.commands, std::vector<uint32_t>{1});
    EXPECT_EQ(dialog.With(DLG_PRESSED), 0u);

    // The focus follows a pointer that rests, but only where controls notice it.
    dialog.Input(OsInputKind::MOUSE_MOVE, 0, 5, 22);
    EXPECT_EQ(dialog.With(DLG_HOVERED), 2u);
    EXPECT_EQ(dialog.With(DLG_FOCUSED), 1u);
    while (dialog.With(DLG_FOCUSED) != 2)
        OsWindowPumpMessage(true);
    dialog.Input(OsInputKind::MOUSE_MOVE, 0, 5, 12);
    dialog.Input(OsInputKind::TIMER);
    EXPECT_EQ(dialog.With(DLG_HOVERED), 0u);
    EXPECT_EQ(dialog.With(DLG_FOCUSED), 2u);

    dialog.Input(OsInputKind::DEVICE_CHANGE, 0);
    dialog.Input(OsInputKind::DEVICE_CHANGE, 1);
    EXPECT_EQ(dialog.arrivals, 1);
    dialog.clears = true;     // a command may replace what stands there
    click(12, 12);
    EXPECT_TRUE(dialog.controls.empty());
}

TEST(Dlg, EndsWhenItsWindowIsClosed)
{
    TestDialog other;     // which stays open
    TestDialog closed;
    PostMessage(OsWindowGetCurrent(), WM_CLOSE, 0, 0);
    EXPECT_FALSE(DlgRun(closed));
    other.isDone = true;
    EXPECT_TRUE(DlgRun(other));
    OsWindowClose(&other);
    EXPECT_FALSE(OsWindowPumpMessage(true));
}

// One that lies behind the question can't be answered instead, or whoever did it would wait for ever.
TEST(Dlg, WaitsForTheQuestionThatItAsked)
{
    struct Asking : TestDialog
    {
        using TestDialog::TestDialog;
        void Click(int y) const
        {
            PostMessage(window, WM_LBUTTONDOWN, 0, y << 16 | 5);
            PostMessage(window, WM_LBUTTONUP, 0, y << 16 | 5);
        }
        void OnCommand(uint32_t id) override
        {
            TestDialog::OnCommand(id);
            if (id != 1)
                return;
            TestDialog question({Button(3, 10)});
            Click(22);
            PostMessage(window, WM_CLOSE, 0, 0);
            PostMessage(OsWindowGetCurrent(), WM_CLOSE, 0, 0);
            DlgRun(question);
            isDone = true;
        }
        const HWND window = OsWindowGetCurrent();
    } dialog({Button(1, 10), Button(2, 20)});
    dialog.Click(12);
    EXPECT_TRUE(DlgRun(dialog));
    EXPECT_TRUE(OsWindowIsOpen(&dialog));
    EXPECT_EQ(dialog.commands, std::vector<uint32_t>{1});
}

TEST(Dlg, RefusesToChangeWhatIsNotThere)
{
    TestDialog dialog({Button(1, 0)});
    CheckRecorder checks;
    DlgSetControlText(dialog, 7, "");
    DlgSetControlValue(dialog, 7, 1);
    EXPECT_EQ(DlgFindByFlags(dialog, 1, 3), nullptr);
    EXPECT_EQ(checks.Take(), 3u);
}

TEST(DlgControls, DrawWhatTheyShall)
{
    // A block whose colours are equal: white, and clear for index 3. Its bytes are stored as they are.
    static constexpr uint8_t WHITE_BLOCK[] = {0xFF, 0xFF, 0xFF, 0xFF, 0x00, 0x00, 0x00, 0xC0};
    static constexpr uint8_t FOUR_COLORS[] = {0x00, 0xF8, 0x1F, 0x00, 0xE4, 0xE4, 0xE4, 0xE4};     // red to blue
    const DlgImage white = {4, 4, WHITE_BLOCK}, colors = {4, 4, FOUR_COLORS};
    const auto withValue = [](DlgControl control, uint32_t value)
    {
        control.value = value;
        return control;
    };
    const struct
    {
        const char* what;
        std::vector<DlgControl> controls;     // on blue
        int x, y;
        uint32_t color;
    } cases[] = {
        {"half of a fill", {DlgFill({0, 0, 8, 8}, 0x80FF0000)}, 7, 7, 0xFF80007F},
        {"beyond a fill", {DlgFill({0, 0, 8, 8}, RED)}, 8, 7, BLUE},
        {"past the bitmap", {DlgFill({-9, -9, 99, 99}, RED)}, 63, 63, RED},
        {"a frame", {DlgFrame({0, 0, 9, 9}, RED)}, 7, 4, RED},
        {"in a frame", {DlgFrame({0, 0, 9, 9}, RED)}, 6, 4, BLUE},
        {"a pattern", {DlgPattern({1, 0, 9, 9}, {RED, GREEN, RED})}, 5, 4, GREEN},
        {"an empty bar", {withValue(DlgBar(1, {0, 0, 10, 9}, RED), 0)}, 0, 4, BLUE},
        {"half of a bar", {withValue(DlgBar(1, {0, 0, 10, 9}, RED), 2048)}, 4, 4, RED},
        {"more than half of a bar", {withValue(DlgBar(1, {0, 0, 10, 9}, RED), 2048)}, 5, 4, BLUE},
        {"a bar that is too full", {withValue(DlgBar(1, {0, 0, 10, 9}, RED), 9999)}, 9, 4, RED},
        {"percents", {withValue(DlgPercentBar(1, {0, 0, 64, 9}, RED, RED), 100)}, 61, 3, RED},
        {"no percents", {withValue(DlgPercentBar(1, {0, 0, 64, 9}, RED, RED), 0)}, 3, 3, BLUE},
        {"two blocks of a picture", {DlgPicture({0, 0, 11, 4}, white)}, 7, 0, DLG_WHITE},
        {"no third one", {DlgPicture({0, 0, 11, 4}, white)}, 8, 0, BLUE},
        {"where a picture is clear", {DlgPicture({0, 0, 8, 4}, white)}, 7, 3, BLUE},
        {"a mixed colour", {DlgPicture({0, 0, 4, 4}, colors)}, 2, 0, 0xFFAA0055},
        {"a shade", {DlgFill({0, 0, 4, 4}, 0xFF808080), DlgShade({0, 0, 4, 4}, colors)}, 3, 2, 0xFF2B0055},
        {"the brightest of a shine",
         {withValue(DlgShine(1, {0, 0, 64, 64}, 0xFF4040FF, 0, BLUE), 74)},
         5,
         5,
         0xFF4040FF},
        {"beside a shine", {withValue(DlgShine(1, {0, 0, 64, 64}, 0xFF4040FF, 0, BLUE), 10)}, 5, 5, BLUE},
        {"too bright to shine", {withValue(DlgShine(1, {0, 0, 64, 64}, RED, 0, 0xFF0000FE), 74)}, 5, 5, BLUE},
    };
    for (const auto& each : cases)
    {
        TestDialog dialog({DlgFill({0, 0, 64, 64}, BLUE)});
        dialog.controls.insert(dialog.controls.end(), each.controls.begin(), each.controls.end());
        EXPECT_EQ(dialog.At(each.x, each.y), each.color) << each.what;
    }
}

TEST(DlgControls, ButtonsShowTheirState)
{
    constexpr uint32_t FACE = 0xFF808080, LIGHT = 0xFFC0C0C0, DARK = 0xFF404040, DARKEST = 0xFF202020;
    TestDialog dialog({DlgButton(1, {0, 0, 40, 20}, FACE, "")});
    DlgControl& button = dialog.controls[0];
    const struct
    {
        uint32_t flags;
        std::vector<uint32_t> left, right;     // the first and the last pixels of row 10
    } cases[] = {
        {0, {LIGHT, FACE, FACE}, {FACE, DARK, DARKEST}},
        {DLG_PRESSED, {DARK, DARK, FACE}, {FACE, DARK, DARKEST}},
        {DLG_IS_DEFAULT, {DLG_BLACK, LIGHT, FACE}, {DARK, DARKEST, DLG_BLACK}},
        {DLG_IS_DEFAULT | DLG_PRESSED, {DLG_BLACK, DARK, FACE}, {FACE, DARK, DLG_BLACK}},
    };
    for (const auto& each : cases)
    {
        button.flags = each.flags;
        dialog.At(0, 0);
        const auto row = dialog.picture.begin() + 10 * 64;
        EXPECT_EQ(std::vector(row, row + 3), each.left) << each.flags;
        EXPECT_EQ(std::vector(row + 37, row + 40), each.right) << each.flags;
    }
}

// What has no room is left out: it would lie on the button below.
TEST(DlgControls, LongTextsEndWhereTheirRoomEnds)
{
    TestDialog dialog({DlgText(0, {0, 0, 64, 35}, RED, DLG_TEXT_WRAP, "MMM MMM MMM MMM MMM MMM MMM MMM MMM")});
    const uint32_t background = dialog.At(63, 63);
    const auto isDrawn = [&](int top, int bottom)
    {
        return std::any_of(dialog.picture.begin() + top * 64, dialog.picture.begin() + bottom * 64,
                           [=](uint32_t color) { return color != background; });
    };
    EXPECT_TRUE(isDrawn(16, 30));
    EXPECT_FALSE(isDrawn(38, 64));
}

TEST_ON_DISPLAY(Dlg, IsClosedByAKeyOnTheDisplay)
{
    struct Shown : TestDialog
    {
        using TestDialog::TestDialog;
        void OnCommand(uint32_t id) override { isDone = id == 2; }
    };
    Shown dialog({Button(1, 10), Button(2, 20)});
    ASSERT_EQ(std::system("(xdotool search --sync --onlyvisible --name Test windowfocus --sync key Tab Return) &"), 0);
    EXPECT_TRUE(DlgRun(dialog));
}

TEST_ON_DISPLAY(Dlg, HearsOfDiscs)
{
    // Nobody else sees what this process mounts.
    if (unshare(CLONE_NEWNS) != 0 || mount("none", "/", nullptr, MS_REC | MS_PRIVATE, nullptr) != 0)
        GTEST_SKIP() << "nothing can be mounted here";
    TestRoot root;
    TestDialog dialog;
    const auto hears = [&](int arrivals, int most)
    {
        for (int turn = 0; turn < most && dialog.arrivals < arrivals; ++turn)
        {
            OsWindowPumpMessage(false);
            ExeSleep(1);
        }
        return dialog.arrivals == arrivals;
    };
    hears(1, 1000);     // what came with the window, if anything did
    ASSERT_EQ(mount("none", (root / "").c_str(), "tmpfs", 0, nullptr), 0);
    EXPECT_TRUE(hears(dialog.arrivals + 1, 60'000));
    ASSERT_EQ(umount((root / "").c_str()), 0);
}

// Also those that open while the program ends.
TEST(Dlg, IsClosedWhenTheSessionEnds)
{
    ChildProcess program(
        []
        {
            WinCallAtSessionEnd([] {});
            TestDialog first;
            std::thread(
                []
                {
                    std::this_thread::sleep_for(std::chrono::milliseconds(50));
                    kill(getpid(), SIGTERM);
                })
                .detach();
            EXPECT_FALSE(DlgRun(first));
            TestDialog second;
            EXPECT_FALSE(DlgRun(second));
            return 0;
        });
    EXPECT_EQ(program.Wait(), 0);
}
