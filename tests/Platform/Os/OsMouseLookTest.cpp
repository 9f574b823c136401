// The locked cursor on a real display, whose pointer has edges and is moved from outside.
#include "Platform/Os/OsInput.h"
#include "Support/OnDisplay.h"
#include "Win/Window.h"

#include <chrono>
#include <thread>

// The window is small and in a corner, so the middle of the screen lies outside it.
TEST_ON_DISPLAY(OsMouseLook, TellsAllMovementAndPutsTheCursorBack)
{
    const WNDCLASSW windowClass = {.lpfnWndProc = [](HWND window, UINT message, WPARAM first, LPARAM second) -> LRESULT
                                   {
                                       OsInputWndProc(window, message, first, second);
                                       return DefWindowProcW(window, message, first, second);
                                   },
                                   .hCursor = LoadCursorW(nullptr, IDC_ARROW),
                                   .lpszClassName = u"Look"};
    RegisterClassW(&windowClass);
    const HWND window = CreateWindowExW(0, u"Look", u"Look", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 20, 30, 300, 200, 0,
                                        nullptr, nullptr, nullptr);
    POINT moved = {};
    bool focused = false, pressed = false;
    const auto pumpUntil = [&](const auto& done)
    {
        for (int turn = 0; turn < 5000 && !done(); ++turn)
        {
            bool quit;
            while (OsInputPumpMessage(&quit))
                ;
            for (OsInputRecord record; OsInputGetRecord(&record);)
            {
                focused = focused || record.kind == OsInputKind::FOCUS_GAINED;
                pressed = pressed || record.kind == OsInputKind::MOUSE_DOWN;
                if (record.kind == OsInputKind::MOUSE_MOVE)
                    moved = {moved.x + record.x, moved.y + record.y};
            }
            std::this_thread::sleep_for(std::chrono::milliseconds(2));
        }
        return done();
    };
    ASSERT_TRUE(pumpUntil([&] { return focused; }));
    ASSERT_EQ(std::system("xdotool mousemove 150 120 mousedown 3"), 0);
    ASSERT_TRUE(pumpUntil([&] { return pressed; }));

    ASSERT_TRUE(OsInputLockCursor());
    moved = {};
    std::thread mouse([] { std::system("for i in `seq 40`; do xdotool mousemove_relative -- -50 20; done"); });
    EXPECT_TRUE(pumpUntil([&] { return moved.x <= -2000; }));
    mouse.join();
    EXPECT_EQ(moved.x, -2000);
    EXPECT_EQ(moved.y, 800);
    OsInputUnlockCursor();
    int turns = 0;
    pumpUntil([&] { return ++turns > 50; });
    POINT place;
    GetCursorPos(&place);
    EXPECT_EQ(place.x, 150);
    EXPECT_EQ(place.y, 120);
    DestroyWindow(window);
}
