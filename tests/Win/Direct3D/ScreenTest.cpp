// Pictures that reach a real display.
#include "Support/OnDisplay.h"
#include "Win/Direct3D/Direct3DFixture.h"
#include "Win/Window.h"

#include <X11/Xlib.h>
#include <X11/Xutil.h>
#include <X11/extensions/Xrandr.h>

#include <chrono>
#include <thread>

namespace
{
constexpr DWORD RED = 0xFFFF0000, GREEN = 0xFF00FF00, BLUE = 0xFF0000FF;
constexpr int WIDTH = 200, HEIGHT = 100;

HWND OpenWindow()
{
    const WNDCLASSW windowClass = {.lpfnWndProc = DefWindowProcW, .lpszClassName = u"Picture"};
    RegisterClassW(&windowClass);
    return CreateWindowExW(0, u"Picture", u"Picture", WS_POPUP | WS_VISIBLE, 50, 60, WIDTH, HEIGHT, 0, nullptr, nullptr,
                           nullptr);
}

// What the display shows there, once it shows the colour that is expected or time is up.
DWORD OnScreen(int x, int y, DWORD expected)
{
    static Display* display = XOpenDisplay(nullptr);
    DWORD color = 0;
    for (int i = 0; i < 3000 && color != expected; ++i)
    {
        for (MSG message; PeekMessage(&message, 0, 0, 0, PM_REMOVE);)
            DispatchMessage(&message);
        XImage* image = XGetImage(display, DefaultRootWindow(display), x, y, 1, 1, AllPlanes, ZPixmap);
        color = 0xFF000000 | static_cast<DWORD>(XGetPixel(image, 0, 0));
        XDestroyImage(image);
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    return color;
}

// As the user does it with the desktop's settings.
void SetScreenSize(unsigned width, unsigned height)
{
    Display* const display = XOpenDisplay(nullptr);
    const Window root = DefaultRootWindow(display);
    XRRScreenResources* const screens = XRRGetScreenResources(display, root);
    char name[] = "other";
    XRRModeInfo mode = {};
    mode.width = mode.hTotal = width;
    mode.height = mode.vTotal = height;
    mode.dotClock = 60ul * width * height;
    mode.name = name;
    mode.nameLength = std::size(name) - 1;
    const RRMode id = XRRCreateMode(display, root, &mode);
    XRRAddOutputMode(display, screens->outputs[0], id);
    EXPECT_EQ(
        XRRSetCrtcConfig(display, screens, screens->crtcs[0], CurrentTime, 0, 0, id, RR_Rotate_0, screens->outputs, 1),
        Success);
    XRRFreeScreenResources(screens);
    XCloseDisplay(display);
}

// Red in the upper left quarter, green elsewhere.
void DrawPicture(IDirect3DDevice9* device, UINT width, UINT height)
{
    device->BeginScene();
    device->Clear(0, nullptr, D3DCLEAR_TARGET, GREEN, 1, 0);
    const D3DRECT quarter = {0, 0, static_cast<LONG>(width / 2), static_cast<LONG>(height / 2)};
    device->Clear(1, &quarter, D3DCLEAR_TARGET, RED, 1, 0);
    device->EndScene();
}
}

TEST_ON_DISPLAY(Direct3DScreen, ShowsPicturesInWindowsAndFullScreen)
{
    Held<IDirect3D9> root;
    std::thread([&] { *root.Out() = Direct3DCreate9(D3D_SDK_VERSION); })
        .join();     // who asks first needn't be who draws
    ASSERT_TRUE(root);
    const HWND window = OpenWindow();
    D3DPRESENT_PARAMETERS parameters = {.BackBufferFormat = D3DFMT_X8R8G8B8,
                                        .MultiSampleType = D3DMULTISAMPLE_4_SAMPLES,
                                        .SwapEffect = D3DSWAPEFFECT_DISCARD,
                                        .hDeviceWindow = window,
                                        .Windowed = TRUE,
                                        .EnableAutoDepthStencil = TRUE,
                                        .AutoDepthStencilFormat = D3DFMT_D24S8,
                                        .PresentationInterval = D3DPRESENT_INTERVAL_IMMEDIATE};
    Held<IDirect3DDevice9> device;
    ASSERT_EQ(
        root->CreateDevice(0, D3DDEVTYPE_HAL, window, D3DCREATE_HARDWARE_VERTEXPROCESSING, &parameters, device.Out()),
        D3D_OK);
    EXPECT_EQ(parameters.BackBufferWidth, static_cast<UINT>(WIDTH));
    EXPECT_EQ(parameters.BackBufferHeight, static_cast<UINT>(HEIGHT));

    POINT corner = {0, 0};
    ClientToScreen(window, &corner);
    const auto shows = [&](int x, int y, DWORD color)
    {
        EXPECT_EQ(device->Present(nullptr, nullptr, 0, nullptr), D3D_OK);
        EXPECT_EQ(OnScreen(x, y, color), color) << x << ", " << y;
    };
    DrawPicture(device, WIDTH, HEIGHT);
    shows(corner.x + 5, corner.y + 5, RED);
    shows(corner.x + WIDTH - 5, corner.y + 5, GREEN);
    shows(corner.x + 5, corner.y + HEIGHT - 5, GREEN);

    // Full-screen: a small picture fills the display, and the ramp drops red and adds blue.
    parameters.MultiSampleType = D3DMULTISAMPLE_NONE;
    parameters.BackBufferWidth = 640;
    parameters.BackBufferHeight = 480;
    parameters.Windowed = FALSE;
    ASSERT_EQ(device->Reset(&parameters), D3D_OK);
    DrawPicture(device, 640, 480);
    shows(500, 370, RED);
    shows(520, 370, GREEN);
    D3DGAMMARAMP ramp;
    device->GetGammaRamp(0, &ramp);
    std::fill_n(ramp.red, 256, WORD{0});
    std::fill_n(ramp.blue, 256, WORD{0xFFFF});
    device->SetGammaRamp(0, D3DSGR_NO_CALIBRATION, &ramp);
    shows(500, 370, BLUE);
    shows(500, 390, GREEN | BLUE);

    // A window that has gone shows nothing, and harms nothing.
    DestroyWindow(window);
    DrawPicture(device, 640, 480);
    EXPECT_EQ(device->Present(nullptr, nullptr, 0, nullptr), D3D_OK);
}

TEST_ON_DISPLAY(Direct3DScreen, OffersWhatTheScreenHoldsNow)
{
    Held<IDirect3D9> root;
    *root.Out() = Direct3DCreate9(D3D_SDK_VERSION);
    ASSERT_TRUE(root);
    const HWND window = OpenWindow();
    D3DPRESENT_PARAMETERS parameters = {.BackBufferFormat = D3DFMT_X8R8G8B8,
                                        .SwapEffect = D3DSWAPEFFECT_DISCARD,
                                        .hDeviceWindow = window,
                                        .Windowed = TRUE};
    Held<IDirect3DDevice9> device;
    ASSERT_EQ(
        root->CreateDevice(0, D3DDEVTYPE_HAL, window, D3DCREATE_HARDWARE_VERTEXPROCESSING, &parameters, device.Out()),
        D3D_OK);
    const auto largest = [&]
    {
        D3DDISPLAYMODE mode = {};
        root->EnumAdapterModes(0, D3DFMT_X8R8G8B8, root->GetAdapterModeCount(0, D3DFMT_X8R8G8B8) - 1, &mode);
        return std::pair(mode.Width, mode.Height);
    };
    EXPECT_EQ(largest(), std::pair(1024u, 768u));
    SetScreenSize(900, 700);
    EXPECT_EQ(largest(), std::pair(900u, 700u));
    DestroyWindow(window);
}
