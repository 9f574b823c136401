// The device's window on a real display.
#include "Device/Dx9Fixture.h"
#include "Platform/Os/OsInput.h"
#include "Platform/Pref/PrApi.h"
#include "Support/OnDisplay.h"
#include "Win/WindowInt.h"

#include <SDL2/SDL.h>
#include <dlfcn.h>

#include <array>
#include <chrono>
#include <functional>
#include <thread>
#include <vector>

namespace
{
constexpr uint32_t COLORS[] = {0xFF0000, 0x00FF00, 0x0000FF, 0xFFFF00};
constexpr LPARAM ALT_ENTER = 13;

// In place of the display's own, which has only one.
std::vector<SDL_Rect> s_screens;
}

extern "C" int SDL_GetDisplayBounds(int display, SDL_Rect* area)
{
    static const auto real =
        reinterpret_cast<decltype(&SDL_GetDisplayBounds)>(dlsym(RTLD_NEXT, "SDL_GetDisplayBounds"));
    if (s_screens.empty())
        return real(display, area);
    *area = s_screens.at(static_cast<size_t>(display));
    return 0;
}

extern "C" int SDL_GetRectDisplayIndex(const SDL_Rect* area)
{
    const SDL_Point middle = {area->x + area->w / 2, area->y + area->h / 2};
    for (size_t i = 0; i < s_screens.size(); ++i)
        if (SDL_PointInRect(&middle, &s_screens[i]))
            return static_cast<int>(i);
    return 0;
}

extern "C" int SDL_GetWindowDisplayIndex(SDL_Window* window)
{
    SDL_Rect area = {};
    SDL_GetWindowPosition(window, &area.x, &area.y);
    SDL_GetWindowSize(window, &area.w, &area.h);
    return SDL_GetRectDisplayIndex(&area);
}

// Without the header, whose names are those of ours.
extern "C" void* XRRGetMonitors(void* display, unsigned long root, int isActive, int* count)
{
    static const auto real = reinterpret_cast<decltype(&XRRGetMonitors)>(dlsym(RTLD_NEXT, "XRRGetMonitors"));
    void* const monitors = real(display, root, isActive, count);
    if (!s_screens.empty() && *count > 0)
        *count = 0;     // all are as they were when they came
    return monitors;
}

TEST(DeviceWindow, SurvivesWhateverItsUserDoes)
{
    EXPECT_TRUE(PassesOnDisplay("DISABLED_DeviceScene.*:DISABLED_SceneOnDisplay.*"));
}

class DISABLED_DeviceScene : public Dx9Test
{
protected:
    static bool PumpUntil(const std::function<bool()>& done)
    {
        const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(100);
        do
        {
            for (MSG message; PeekMessage(&message, 0, 0, 0, PM_REMOVE);)
                DispatchMessage(&message);
            if (done())
                return true;
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        } while (std::chrono::steady_clock::now() < end);
        return false;
    }

    // A game's frame: settings that changed, a picture, and what the user did meanwhile.
    void Frame(uint32_t color)
    {
        if (!core.dirty.empty())
        {
            core.dirty.clear();
            Apply(0x2400);
        }
        EXPECT_EQ(Clear(color), DdiResult::OK);
        EXPECT_EQ(Capture(), DdiResult::OK);
        if (!s_picture.pixels.empty())
        {
            EXPECT_EQ(s_picture.At(0, 0), color);
            EXPECT_EQ(s_picture.At(s_picture.width - 1, s_picture.height - 1), color);
        }
        EXPECT_EQ(Present(), DdiResult::OK);
        PumpUntil([] { return true; });
    }
};

// The splash had the keyboard before, so the system tells only the window. Then the player looks at another program.
TEST_F(DISABLED_DeviceScene, NoKeyOpensADialogOverIt)
{
    const auto opensDialog = []
    {
        STICKYKEYS keys = {sizeof keys, 0};
        EXPECT_TRUE(SystemParametersInfoW(SPI_GETSTICKYKEYS, sizeof keys, &keys, 0));
        return (keys.dwFlags & SKF_HOTKEYACTIVE) != 0;
    };
    ASSERT_TRUE(opensDialog());
    Start();
    const HWND window = Window();
    SendMessage(window, WM_ACTIVATEAPP, FALSE, 0);
    EXPECT_TRUE(opensDialog());
    SendMessage(window, WM_ACTIVATE, 1, 0);
    EXPECT_FALSE(opensDialog());
    SendMessage(window, WM_ACTIVATE, 1, 0);
    SendMessage(window, WM_ACTIVATEAPP, FALSE, 0);
    EXPECT_TRUE(opensDialog());
}

// As when the client starts: the preferences suggest settings before another thread makes the window.
TEST_F(DISABLED_DeviceScene, OpensAfterAnotherThreadAskedWhatTheAdapterCanDo)
{
    PrRecommendedGraphics graphics{};
    std::thread([&] { graphics = PrGetRecommendedGraphics(false); }).join();
    EXPECT_EQ(graphics.terrainQuality, 3u);
    EXPECT_EQ(graphics.textureLod, 0u);
    Start();
    EXPECT_TRUE(WinHostWindow(Window())) << "it is on the display";
}

// One adapter drives them all here.
TEST_F(DISABLED_DeviceScene, FillsEachScreenInItsSize)
{
    s_screens = {{0, 0, 700, 600}, {700, 0, 324, 768}};
    core.banks[0] = {{GR_SET_WIDTH, 700}, {GR_SET_HEIGHT, 600}, {GR_SET_GAMMA, 65536}};
    Start();
    const HWND window = Window();
    for (const auto& [x, width, height] : {std::array{720, 324, 768}, std::array{20, 700, 600}})
    {
        MoveWindow(window, x, 70, 250, 300, TRUE);
        SendMessage(window, WM_SYSCOMMAND, SC_KEYMENU, ALT_ENTER);
        Frame(COLORS[0]);
        EXPECT_EQ(s_picture.width, static_cast<uint32_t>(width));
        EXPECT_EQ(s_picture.height, static_cast<uint32_t>(height));
        SendMessage(window, WM_SYSCOMMAND, SC_KEYMENU, ALT_ENTER);
    }
    s_screens.clear();
}

TEST_F(DISABLED_DeviceScene, SizesFollowTheUser)
{
    Start();
    const HWND window = Window();
    ASSERT_TRUE(PumpUntil([&] { return IsWindowVisible(window); }));
    Frame(COLORS[0]);

    MoveWindow(window, 60, 70, 700, 600, TRUE);
    RECT client = {};
    GetClientRect(window, &client);
    ASSERT_TRUE(PumpUntil([&] { return core.banks[2][GR_SET_WIDTH] == static_cast<uint32_t>(client.right); }));
    Frame(COLORS[1]);
    EXPECT_EQ(s_picture.width, static_cast<uint32_t>(client.right));
    EXPECT_EQ(s_picture.height, static_cast<uint32_t>(client.bottom));

    // Nobody can make it so small that the next start would give it another size.
    ASSERT_EQ(std::system("xdotool getactivewindow windowsize 300 200"), 0);
    EXPECT_TRUE(PumpUntil([&] { return core.banks[2][GR_SET_WIDTH] == 640 && core.banks[2][GR_SET_HEIGHT] == 480; }))
        << core.banks[2][GR_SET_WIDTH] << " x " << core.banks[2][GR_SET_HEIGHT];
    Frame(COLORS[2]);

    SendMessage(window, WM_SYSCOMMAND, SC_KEYMENU, ALT_ENTER);
    EXPECT_EQ(core.bank, static_cast<uint32_t>(GrBank::FULL_SCREEN));
    EXPECT_FALSE(RecordingDevice::s_parameters.Windowed);
    Frame(COLORS[2]);
    SendMessage(window, WM_SYSCOMMAND, SC_KEYMENU, ALT_ENTER);
    EXPECT_EQ(core.bank, static_cast<uint32_t>(GrBank::WINDOWED));
    Frame(COLORS[3]);

    // Maximising waits until the desktop is through with it, and is asked for several times.
    for (int i = 0; i < 2; ++i)
        SendMessage(window, WM_SYSCOMMAND, SC_MAXIMIZE, 0);
    EXPECT_EQ(core.bank, static_cast<uint32_t>(GrBank::WINDOWED));
    EXPECT_TRUE(PumpUntil([&] { return core.bank == static_cast<uint32_t>(GrBank::FULL_SCREEN); }));
    Frame(COLORS[1]);
    SendMessage(window, WM_SYSCOMMAND, SC_KEYMENU, ALT_ENTER);
    Frame(COLORS[3]);

    // So it is done when the desktop has made the window as large as it can, whatever the player did for that.
    SendMessage(window, WM_SIZE, SIZE_MAXIMIZED, MakeLParam(1000, 700));
    EXPECT_TRUE(PumpUntil([&] { return core.bank == static_cast<uint32_t>(GrBank::FULL_SCREEN); }));
    Frame(COLORS[1]);
    SendMessage(window, WM_SYSCOMMAND, SC_KEYMENU, ALT_ENTER);
    Frame(COLORS[3]);
    EXPECT_EQ(core.bank, static_cast<uint32_t>(GrBank::WINDOWED));

    // A screen that refuses what was chosen gets the size of the desktop.
    constexpr int REFUSED_CHOICE = 4, REFUSED_DESKTOP = 2;
    core.banks[0][GR_SET_WIDTH] = 801;
    GfxFailNext(GfxCall::RESET, D3DERR_INVALIDCALL, REFUSED_CHOICE);
    SendMessage(window, WM_SYSCOMMAND, SC_KEYMENU, ALT_ENTER);
    EXPECT_EQ(core.bank, static_cast<uint32_t>(GrBank::FULL_SCREEN));
    EXPECT_EQ(core.banks[0][GR_SET_WIDTH], static_cast<uint32_t>(GetSystemMetrics(SM_CXSCREEN)));
    Frame(COLORS[1]);
    SendMessage(window, WM_SYSCOMMAND, SC_KEYMENU, ALT_ENTER);
    Frame(COLORS[2]);

    // One that refuses that, too, leaves the window as it was.
    GfxFailNext(GfxCall::RESET, D3DERR_INVALIDCALL, REFUSED_CHOICE + REFUSED_DESKTOP);
    SendMessage(window, WM_SYSCOMMAND, SC_KEYMENU, ALT_ENTER);
    EXPECT_EQ(core.bank, static_cast<uint32_t>(GrBank::WINDOWED));
    Frame(COLORS[0]);
}
