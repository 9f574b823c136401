// The layer's entry and the life of a device.
#include "Device/Dx9Fixture.h"
#include "Platform/Os/OsInput.h"

#include <chrono>
#include <thread>

namespace
{
constexpr uint32_t RED = 0xFF0000, GREEN = 0x00FF00, BLUE = 0x0000FF;

struct UnknownPacket : DdiPacketOf<static_cast<DdiOp>(19)>
{
};
}

class DeviceTest : public Dx9Test
{
protected:
    // What is shown after a frame of that colour.
    static uint32_t Frame(uint32_t color)
    {
        EXPECT_EQ(Clear(color), DdiResult::OK);
        EXPECT_EQ(Capture(), DdiResult::OK);
        const uint32_t shown = s_picture.pixels.empty() ? ~0u : s_picture.At(3, 3);
        EXPECT_EQ(Present(), DdiResult::OK);
        return shown;
    }
};

TEST_F(DeviceTest, AnswersForWhatIsNotThere)
{
    // A machine without the runtime.
    WinHideLibrary("d3d9.dll", true);
    created = true;
    EXPECT_EQ(Create(), DdiResult::NO_RUNTIME);
    EXPECT_EQ(Send(DdiDestroyDevice()), DdiResult::OK);
    created = false;
    WinHideLibrary("d3d9.dll", false);

    uint32_t caps = 0;
    DdiEnumerate enumerate = {};
    enumerate.caps = &caps;
    EXPECT_EQ(Send(enumerate), DdiResult::OK);
    EXPECT_TRUE(caps & DDI_CAP_VERTEX_SHADERS);
    enumerate.adapter = 5;
    EXPECT_EQ(Send(enumerate, std::initializer_list<uint32_t>{}, 5), DdiResult::NO_DEVICE);

    // No device holds the layer, so another thread may have it.
    std::thread([&] { EXPECT_EQ(Send(enumerate), DdiResult::NO_DEVICE); }).join();

    uint32_t width = 0, height = 0, bits = 0, rate = 0;
    DdiDisplayMode mode = {};
    mode.width = &width;
    mode.height = &height;
    mode.colorBits = &bits;
    mode.refreshRate = &rate;
    EXPECT_EQ(Send(mode), DdiResult::OK);
    EXPECT_EQ(bits, 24u);
    EXPECT_GE(width, 640u);
    mode.mode = 10000;
    EXPECT_EQ(Send(mode), DdiResult::NO_SUCH_MODE);
}

TEST_F(DeviceTest, GoesOnBehindPacketsThatItRefuses)
{
    Start();
    struct
    {
        UnknownPacket unknown;
        DdiTextureSet outside;
        DdiClear clear;
    } buffer = {};
    buffer.unknown.size = sizeof buffer.unknown;
    buffer.unknown.op = UnknownPacket::OPCODE;
    buffer.outside.size = sizeof buffer.outside;
    buffer.outside.op = DdiTextureSet::OPCODE;
    buffer.clear.size = sizeof buffer.clear;
    buffer.clear.op = DdiClear::OPCODE;
    buffer.clear.flags = DDI_CLEAR_TARGET;
    EXPECT_EQ(Dx9DdiExecute(0, sizeof buffer.unknown, &buffer), DdiResult::UNKNOWN_PACKET);

    CheckRecorder checks;
    EXPECT_EQ(Dx9DdiExecute(0, sizeof buffer, &buffer), DdiResult::OK);
    EXPECT_EQ(checks.Last(), "Encountered draw command outside of draw batch");
    EXPECT_EQ(checks.Take(), 1u);
    EXPECT_EQ(RecordingDevice::Count("Clear"), 1u);

    // A size that can't be right would be the end of all order.
    for (const uint32_t size : {0u, 4u, 1000u})
    {
        buffer.unknown.size = size;
        EXPECT_EQ(Dx9DdiExecute(0, sizeof buffer, &buffer), DdiResult::FAILED) << size;
        EXPECT_EQ(checks.Take(), 1u);
    }
    EXPECT_EQ(RecordingDevice::Count("Clear"), 1u);

    // Nor may a batch reach beyond the buffer.
    DdiDrawBatch batch = {};
    batch.size = DdiPacketSize(sizeof batch);
    batch.op = DdiDrawBatch::OPCODE;
    batch.totalSize = 1000;
    EXPECT_EQ(Dx9DdiExecute(0, batch.size, &batch), DdiResult::FAILED);
    EXPECT_EQ(checks.Take(), 1u);
}

// Also when the screen is gone on which it stood.
TEST_F(DeviceTest, StandsWhereItsUserCanTakeHoldOfIt)
{
    Start();
    core.banks[2][GR_SET_WIDTH] = 300;
    const LONG right = GetSystemMetrics(SM_CXSCREEN), bottom = GetSystemMetrics(SM_CYSCREEN);
    const auto place = [this](LONG x, LONG y)
    {
        core.banks[2][GR_SET_WINDOW_X] = static_cast<uint32_t>(x);
        core.banks[2][GR_SET_WINDOW_Y] = static_cast<uint32_t>(y);
        EXPECT_EQ(Apply(0x2400), DdiResult::OK);
        return POINT{static_cast<LONG>(core.banks[2][GR_SET_WINDOW_X]),
                     static_cast<LONG>(core.banks[2][GR_SET_WINDOW_Y])};
    };
    for (const POINT& far : {POINT{right + 50, 90}, {90, bottom + 50}, {-5000, 90}, {INT32_MAX, INT32_MAX}})
    {
        const POINT at = place(far.x, far.y);
        EXPECT_TRUE(at.x >= 0 && at.x + 300 <= right && at.y >= 0 && at.y + 48 <= bottom) << at.x << ", " << at.y;
    }
    for (const POINT& near : {POINT{90, 90}, {-50, 90}, {right - 150, 90}})     // partly outside is near enough
        EXPECT_EQ(place(near.x, near.y).x, near.x);
}

TEST_F(DeviceTest, ShowsFramesInTheSizeAskedFor)
{
    Start();
    EXPECT_EQ(Frame(RED), RED);
    EXPECT_EQ(s_picture.width, 64u);
    EXPECT_EQ(s_picture.height, 48u);
    EXPECT_TRUE(core.banks[2][GR_SET_CAPS] & DDI_CAP_STENCIL);
    EXPECT_EQ(RecordingDevice::s_states[D3DRS_STENCILENABLE], 1u);
    EXPECT_GT(core.banks[0][GR_SET_VIDEO_MEMORY], 32u << 20);

    core.banks[2][GR_SET_WIDTH] = 80;
    EXPECT_EQ(Apply(0x2000), DdiResult::OK);
    EXPECT_EQ(core.resets, 1u);
    EXPECT_EQ(Frame(GREEN), GREEN);
    EXPECT_EQ(s_picture.width, 80u);

    // No window is larger than the desktop leaves room for.
    core.banks[2][GR_SET_WIDTH] = core.banks[2][GR_SET_HEIGHT] = 5000;
    EXPECT_EQ(Apply(0x2000), DdiResult::OK);
    EXPECT_LT(core.banks[2][GR_SET_WIDTH], 5000u);
    EXPECT_EQ(Frame(BLUE), BLUE);
    EXPECT_EQ(s_picture.width, core.banks[2][GR_SET_WIDTH]);
}

// The game sets up a frame before its first settings make the device.
TEST_F(DeviceTest, TakesWhatComesBeforeTheFirstSettings)
{
    created = true;
    EXPECT_EQ(Create(), DdiResult::OK);
    DdiViewport viewport = {};
    viewport.x1 = 0.5f;
    viewport.y1 = 1;
    DdiClipPlanes planes = {};
    planes.count = 1;
    EXPECT_EQ(Send(viewport), DdiResult::OK);
    EXPECT_EQ(Send(planes, {GrPlane{0, 0, 1, 0}}), DdiResult::OK);
    {
        CheckRecorder checks;
        viewport.inFrame = planes.inFrame = 1;
        EXPECT_EQ(Send(viewport), DdiResult::NO_DEVICE);
        EXPECT_EQ(Send(planes, {GrPlane{0, 0, 1, 0}}), DdiResult::NO_DEVICE);
        EXPECT_EQ(checks.Take(), 2u);
    }
    EXPECT_EQ(Apply(ALL_SETTINGS), DdiResult::OK);
    Clear(GREEN);
    Capture();
    EXPECT_EQ(s_picture.At(31, 0), GREEN);
    EXPECT_NE(s_picture.At(32, 0), GREEN);
}

TEST_F(DeviceTest, FullScreenTakesTheColorsAskedFor)
{
    core.bank = static_cast<uint32_t>(GrBank::FULL_SCREEN);
    core.banks[0] = {{GR_SET_WIDTH, 640}, {GR_SET_HEIGHT, 480}, {GR_SET_COLOR_BITS, 16}, {GR_SET_GAMMA, 65536}};
    Start();
    EXPECT_EQ(core.banks[0][GR_SET_COLOR_BITS], 16u);
    EXPECT_EQ(RecordingDevice::s_parameters.BackBufferFormat, D3DFMT_R5G6B5);
    EXPECT_FALSE(RecordingDevice::s_parameters.Windowed);
    EXPECT_EQ(RecordingDevice::s_states[D3DRS_DITHERENABLE], 1u);

    core.banks[0][GR_SET_COLOR_BITS] = 24;
    EXPECT_EQ(Apply(0x1), DdiResult::OK);
    EXPECT_EQ(core.banks[0][GR_SET_COLOR_BITS], 32u);
    EXPECT_EQ(RecordingDevice::s_states[D3DRS_DITHERENABLE], 0u);
    EXPECT_EQ(Frame(RED), RED);
}

TEST_F(DeviceTest, TakesPicturesWithoutShowingThem)
{
    Start();
    EXPECT_TRUE(IsWindowVisible(Window()));
    core.bank = static_cast<uint32_t>(GrBank::IMAGE);
    core.banks[1][GR_SET_WIDTH] = 200;
    core.banks[1][GR_SET_HEIGHT] = 100;
    EXPECT_EQ(Apply(ALL_SETTINGS), DdiResult::OK);
    EXPECT_FALSE(IsWindowVisible(Window()));
    EXPECT_EQ(Frame(GREEN), GREEN);
    EXPECT_EQ(s_picture.width, 200u);
    EXPECT_EQ(s_picture.height, 100u);

    core.bank = static_cast<uint32_t>(GrBank::WINDOWED);
    EXPECT_EQ(Apply(ALL_SETTINGS), DdiResult::OK);
    EXPECT_TRUE(IsWindowVisible(Window()));
    EXPECT_EQ(Frame(RED), RED);
    EXPECT_EQ(s_picture.width, 64u);
}

TEST_F(DeviceTest, ComesBackAfterEveryLoss)
{
    Start();
    AddTexture(7, 32, 32, 1, 0x10000);
    EXPECT_EQ(SetTarget(7), DdiResult::OK);
    EXPECT_EQ(SetTarget(GR_ID_NONE), DdiResult::OK);
    for (uint32_t i = 0; i < 300; ++i)
    {
        if (i % 3 == 0)
            GfxFailNext(GfxCall::PRESENT, D3DERR_DEVICELOST);
        EXPECT_EQ(Clear(RED), DdiResult::OK);
        EXPECT_EQ(Present(), DdiResult::OK);
        if (i % 3 == 0)
        {
            // Nothing is done for a lost device, and nothing fails by it.
            RecordingDevice::s_calls.clear();
            EXPECT_EQ(Capture(), DdiResult::OK);
            EXPECT_EQ(s_picture.calls, 0u);
            EXPECT_EQ(SetTarget(7), DdiResult::OK);
            EXPECT_TRUE(RecordingDevice::s_calls.empty());
        }
        // Now and then it takes more than one attempt, with each kind of depth buffer.
        if (i % 6 == 0)
        {
            GfxFailNext(GfxCall::RESET, D3DERR_DEVICELOST, 2);
            Clear(GREEN);
            EXPECT_EQ(core.resets, i / 3);
        }
        ASSERT_EQ(Frame(BLUE), BLUE);
        ASSERT_EQ(core.resets, i / 3 + 1);
    }
}

// Another screen may have taken the place of the one that was lost, and refuse its size.
TEST_F(DeviceTest, FullScreenTakesTheSizeOfANewScreen)
{
    constexpr int EACH_DEPTH = 2;     // one attempt with each kind of depth buffer
    core.bank = static_cast<uint32_t>(GrBank::FULL_SCREEN);
    core.banks[0] = {{GR_SET_WIDTH, 640}, {GR_SET_HEIGHT, 480}, {GR_SET_GAMMA, 65536}};
    Start();
    // When it came, when it was tried once more, and at any refresh rate.
    GfxFailNext(GfxCall::PRESENT, D3DERR_DEVICELOST);
    Present();
    GfxFailNext(GfxCall::RESET, D3DERR_INVALIDCALL, 3 * EACH_DEPTH);
    EXPECT_EQ(Frame(RED), RED);
    EXPECT_EQ(core.bank, static_cast<uint32_t>(GrBank::FULL_SCREEN));
    EXPECT_EQ(s_picture.width, static_cast<uint32_t>(GetSystemMetrics(SM_CXSCREEN)));

    // One that refuses everything shows the window.
    GfxFailNext(GfxCall::PRESENT, D3DERR_DEVICELOST);
    Present();
    GfxFailNext(GfxCall::RESET, D3DERR_INVALIDCALL, 4 * EACH_DEPTH);
    EXPECT_EQ(Frame(GREEN), GREEN);
    EXPECT_EQ(core.bank, static_cast<uint32_t>(GrBank::WINDOWED));

    // While others have the screen, it is waited for.
    core.bank = static_cast<uint32_t>(GrBank::FULL_SCREEN);
    EXPECT_EQ(Apply(DDI_DIRTY_DEVICE), DdiResult::OK);
    GfxFailNext(GfxCall::PRESENT, D3DERR_DEVICELOST);
    Present();
    GfxFailNext(GfxCall::RESET, D3DERR_DEVICELOST, EACH_DEPTH);
    GfxFailNext(GfxCall::TEST_COOPERATIVE_LEVEL, D3DERR_DEVICELOST, EACH_DEPTH + 1);
    Clear(RED);
    EXPECT_EQ(core.bank, static_cast<uint32_t>(GrBank::FULL_SCREEN));
    EXPECT_EQ(Frame(BLUE), BLUE);
}

// A minimised window has no size that a device could have, so a lost one waits for it.
TEST_F(DeviceTest, LossWhileMinimised)
{
    Start();
    ShowWindow(Window(), SW_MINIMIZE);
    GfxFailNext(GfxCall::PRESENT, D3DERR_DEVICELOST);
    Present();
    RecordingDevice::s_calls.clear();
    for (int frame = 0; frame < 3; ++frame)
    {
        EXPECT_EQ(Clear(RED), DdiResult::OK);
        EXPECT_EQ(Apply(ALL_SETTINGS), DdiResult::OK);
        EXPECT_EQ(Send(DdiReset()), DdiResult::OK);
        EXPECT_EQ(Capture(), DdiResult::OK);
        EXPECT_EQ(Present(), DdiResult::OK);
    }
    EXPECT_EQ(RecordingDevice::s_calls, std::vector<std::string>(3, "Present"));
    EXPECT_EQ(s_picture.calls, 0u);

    ShowWindow(Window(), SW_RESTORE);
    EXPECT_EQ(Frame(GREEN), GREEN);
    EXPECT_EQ(core.resets, 1u);
}

// The window comes back with the size from before, and then takes the new one.
TEST_F(DeviceTest, WhatIsChangedWhileMinimisedShowsAfterwards)
{
    Start();
    ShowWindow(Window(), SW_MINIMIZE);
    core.banks[2][GR_SET_WIDTH] = 80;
    EXPECT_EQ(Apply(DDI_DIRTY_SIZE), DdiResult::OK);
    Present();
    ShowWindow(Window(), SW_RESTORE);
    EXPECT_EQ(Frame(GREEN), GREEN);
    EXPECT_EQ(s_picture.width, 80u);
    EXPECT_EQ(core.banks[2][GR_SET_WIDTH], 80u);
}

TEST_F(DeviceTest, ResetKeepsWhatTheFrameHad)
{
    Start();
    DdiViewport viewport = {};
    viewport.x1 = viewport.y1 = 0.5f;     // the lower left quarter
    viewport.inFrame = 1;
    EXPECT_EQ(Send(viewport), DdiResult::OK);
    AddTexture(1, 32, 32);
    DdiCursor cursor = {};
    cursor.texture = 1;
    EXPECT_EQ(Send(cursor), DdiResult::OK);
    Clear(RED);
    Present();
    EXPECT_EQ(Send(DdiReset()), DdiResult::OK);
    EXPECT_EQ(core.resets, 1u);
    EXPECT_NE(GetClassLongPtr(Window(), GCLP_HCURSOR), 0);
    EXPECT_EQ(Apply(0x800), DdiResult::OK);     // vertical sync: another reset

    EXPECT_EQ(Clear(GREEN), DdiResult::OK);
    EXPECT_EQ(Capture(), DdiResult::OK);
    EXPECT_EQ(s_picture.At(0, 47), GREEN);
    EXPECT_EQ(s_picture.At(31, 24), GREEN);
    EXPECT_NE(s_picture.At(32, 24), GREEN);
    EXPECT_NE(s_picture.At(31, 23), GREEN);
}

TEST_F(DeviceTest, EveryFrameWaitsForItsTime)
{
    Start();
    core.banks[2][GR_SET_FRAME_RATE] = 50;
    EXPECT_EQ(Apply(DDI_DIRTY_FRAME_RATE), DdiResult::OK);
    Present();
    const auto start = std::chrono::steady_clock::now();
    for (int i = 0; i < 10; ++i)
        Present();
    const auto took = std::chrono::steady_clock::now() - start;
    EXPECT_GE(took, std::chrono::milliseconds(9 * 20));
}

TEST_F(DeviceTest, DriverErrorsReachTheGame)
{
    Start();
    AddTexture(7, 32, 32, 1, 0x10000);
    GfxFailNext(GfxCall::SET_RENDER_TARGET, D3DERR_DRIVERINTERNALERROR);
    EXPECT_EQ(SetTarget(7), DdiResult::OK);
    for (OsInputRecord record; OsInputGetRecord(&record);)
        ;
    Present();
    bool told = false;
    for (OsInputRecord record; OsInputGetRecord(&record);)
        told |= record.kind == OsInputKind::DRIVER_ERROR;
    EXPECT_TRUE(told);
}

TEST_F(DeviceTest, ABrokenDriverGetsANewDevice)
{
    constexpr int EACH_DEPTH = 2;
    Start();
    AddTexture(7, 32, 32, 1, 0x10000);
    EXPECT_EQ(Frame(RED), RED);
    const auto isToldOfError = []
    {
        bool isTold = false;
        for (OsInputRecord record; OsInputGetRecord(&record);)
            isTold |= record.kind == OsInputKind::DRIVER_ERROR;
        return isTold;
    };
    for (const bool canMakeAnother : {true, false})
    {
        GfxFailNext(GfxCall::PRESENT, D3DERR_DRIVERINTERNALERROR);
        Present();
        GfxFailNext(GfxCall::TEST_COOPERATIVE_LEVEL, D3DERR_DRIVERINTERNALERROR, EACH_DEPTH);
        GfxFailNext(GfxCall::RESET, D3DERR_DRIVERINTERNALERROR, EACH_DEPTH);
        EXPECT_EQ(Clear(GREEN), DdiResult::OK);
        EXPECT_EQ(Present(), DdiResult::OK);
        RecordingDevice::s_calls.clear();
        if (!canMakeAnother)
            GfxFailNext(GfxCall::CREATE_DEVICE, D3DERR_DRIVERINTERNALERROR, 1000);
        EXPECT_EQ(Frame(BLUE), canMakeAnother ? BLUE : ~0u);
        EXPECT_EQ(SetTarget(7), DdiResult::OK);
        EXPECT_EQ(SetTarget(GR_ID_NONE), DdiResult::OK);
        EXPECT_GT(RecordingDevice::Count("CreateDevice"), 0u);
        EXPECT_EQ(isToldOfError(), !canMakeAnother);
    }
    GfxFailNothing();
    EXPECT_EQ(Frame(GREEN), GREEN);
}

// The main screen becomes another one while there is a window, as in a dock. Only a size that was chosen stays.
TEST_F(DeviceTest, FillsAScreenThatCameMeanwhile)
{
    constexpr LPARAM ALT_ENTER = 13;
    const auto fill = [&](UINT width, UINT height)
    {
        RecordingRoot::s_firstMode = {width, height, 60, D3DFMT_X8R8G8B8};
        SendMessage(Window(), WM_DISPLAYCHANGE, 32, MakeLParam(static_cast<int>(width), static_cast<int>(height)));
        SendMessage(Window(), WM_SYSCOMMAND, SC_KEYMENU, ALT_ENTER);
        EXPECT_EQ(Frame(RED), RED);
        SendMessage(Window(), WM_SYSCOMMAND, SC_KEYMENU, ALT_ENTER);
        return s_picture.width;
    };
    RecordingRoot::s_firstMode = {800, 600, 60, D3DFMT_X8R8G8B8};
    core.banks[0] = {{GR_SET_WIDTH, 800}, {GR_SET_HEIGHT, 600}, {GR_SET_GAMMA, 65536}};
    Start();
    EXPECT_EQ(fill(1024, 768), 1024u);
    EXPECT_EQ(fill(800, 600), 800u);
    core.banks[0][GR_SET_WIDTH] = 640;
    core.banks[0][GR_SET_HEIGHT] = 480;
    EXPECT_EQ(fill(1024, 768), 640u);
}

TEST_F(DeviceTest, FillsTheScreenWhereItsWindowIs)
{
    constexpr LPARAM ALT_ENTER = 13;
    constexpr int EACH_WAY = 6, EACH_DEPTH = 2;     // attempts to make a device, and to reset one
    const RECT place = {0, 0, 1, 1};
    const HMONITOR here = MonitorFromRect(&place, MONITOR_DEFAULTTONEAREST), elsewhere = nullptr;
    const auto width = static_cast<uint32_t>(GetSystemMetrics(SM_CXSCREEN));
    RecordingRoot::s_screens = {elsewhere, here};
    RecordingRoot::s_firstMode = {640, 480, 60, D3DFMT_X8R8G8B8};
    core.banks[0] = {{GR_SET_WIDTH, 640}, {GR_SET_HEIGHT, 480}, {GR_SET_REFRESH_RATE, 60}, {GR_SET_GAMMA, 65536}};
    Start();
    EXPECT_EQ(Frame(RED), RED);
    EXPECT_EQ(RecordingRoot::s_adapter, 0u);

    // It refuses the rate of the first one.
    GfxFailNext(GfxCall::CREATE_DEVICE, D3DERR_INVALIDCALL, EACH_WAY);
    SendMessage(Window(), WM_SYSCOMMAND, SC_KEYMENU, ALT_ENTER);
    EXPECT_EQ(Frame(BLUE), BLUE);
    EXPECT_EQ(RecordingRoot::s_adapter, 1u);
    EXPECT_EQ(s_picture.width, width);
    EXPECT_EQ(core.resets, 1u) << "what was drawn before is gone";

    SendMessage(Window(), WM_SYSCOMMAND, SC_KEYMENU, ALT_ENTER);
    EXPECT_EQ(Frame(GREEN), GREEN);
    RecordingRoot::s_screens = {here, elsewhere};
    SendMessage(Window(), WM_SYSCOMMAND, SC_KEYMENU, ALT_ENTER);
    EXPECT_EQ(Frame(RED), RED);
    EXPECT_EQ(RecordingRoot::s_adapter, 0u);
    EXPECT_EQ(s_picture.width, 640u);
    SendMessage(Window(), WM_SYSCOMMAND, SC_KEYMENU, ALT_ENTER);

    // A window whose screen is switched off goes on by the first one.
    RecordingRoot::s_screens = {elsewhere, here};
    for (int i = 0; i < 2; ++i)
        SendMessage(Window(), WM_SYSCOMMAND, SC_KEYMENU, ALT_ENTER);
    EXPECT_EQ(RecordingRoot::s_adapter, 1u);
    GfxFailNext(GfxCall::PRESENT, D3DERR_DEVICELOST);
    Present();
    GfxFailNext(GfxCall::RESET, D3DERR_INVALIDCALL, EACH_DEPTH);
    Clear(RED);
    EXPECT_EQ(Frame(BLUE), BLUE);
    EXPECT_EQ(RecordingRoot::s_adapter, 0u);
}

// --- Targets

TEST_F(DeviceTest, DrawsToTexturesOfAnySize)
{
    Start();
    AddTexture(7, 32, 16, 1, 0x10000);
    AddTexture(8, 256, 128, 1, 0x10000);     // needs a depth buffer of its own
    AddTexture(9, 64, 48, 1, 0);
    for (const uint32_t id : {7u, 8u})
    {
        EXPECT_EQ(SetTarget(id), DdiResult::OK);
        EXPECT_EQ(Clear(id == 7 ? GREEN : BLUE), DdiResult::OK);
        EXPECT_EQ(Capture(), DdiResult::OK);
        EXPECT_EQ(s_picture.width, core.textures[id].info.size.width);
        EXPECT_EQ(s_picture.At(0, 0), id == 7 ? GREEN : BLUE);
    }

    // What can't be done leaves the old target in its place.
    EXPECT_EQ(SetTarget(9), DdiResult::FAILED);
    AddTexture(10, 512, 512, 1, 0x10000);
    GfxFailNext(GfxCall::CREATE_DEPTH_STENCIL_SURFACE, D3DERR_OUTOFVIDEOMEMORY);
    EXPECT_EQ(SetTarget(10), DdiResult::OUT_OF_VIDEO_MEMORY);
    EXPECT_EQ(Capture(), DdiResult::OK);
    EXPECT_EQ(s_picture.width, 256u);
    EXPECT_EQ(SetTarget(10), DdiResult::OK);

    // A picture that can't be read is told as such, once.
    GfxFailNext(GfxCall::GET_RENDER_TARGET_DATA, D3DERR_INVALIDCALL);
    EXPECT_EQ(Capture(), DdiResult::FAILED);
    EXPECT_EQ(s_picture.calls, 1u);
    EXPECT_TRUE(s_picture.pixels.empty());

    EXPECT_EQ(SetTarget(GR_ID_NONE), DdiResult::OK);
    EXPECT_EQ(Frame(RED), RED);
    EXPECT_EQ(s_picture.width, 64u);
}

TEST_F(DeviceTest, LossWhileDrawingToATexture)
{
    Start();
    AddTexture(7, 32, 16, 1, 0x10000);
    EXPECT_EQ(SetTarget(7), DdiResult::OK);
    GfxFailNext(GfxCall::PRESENT, D3DERR_DEVICELOST);
    Present();
    EXPECT_EQ(Clear(GREEN), DdiResult::OK);
    EXPECT_EQ(Capture(), DdiResult::OK);
    EXPECT_EQ(s_picture.width, 32u);
    EXPECT_EQ(s_picture.At(5, 5), GREEN);

    // One that is left during the loss stays left.
    GfxFailNext(GfxCall::PRESENT, D3DERR_DEVICELOST);
    Present();
    EXPECT_EQ(SetTarget(GR_ID_NONE), DdiResult::OK);
    EXPECT_EQ(Frame(BLUE), BLUE);
    EXPECT_EQ(s_picture.width, 64u);
}

TEST_F(DeviceTest, CopiesTheBackBuffer)
{
    Start();
    AddTexture(7, 64, 48, 1, 0x10000);
    AddTexture(8, 32, 32, 1, 0x10000);
    Clear(GREEN);
    DdiCopyBackBuffer copy = {};
    copy.texture = 8;
    EXPECT_EQ(Send(copy), DdiResult::FAILED);
    copy.texture = 7;
    EXPECT_EQ(Send(copy), DdiResult::OK);
    EXPECT_EQ(SetTarget(7), DdiResult::OK);
    EXPECT_EQ(Capture(), DdiResult::OK);
    EXPECT_EQ(s_picture.At(40, 40), GREEN);
    EXPECT_EQ(SetTarget(GR_ID_NONE), DdiResult::OK);
}

TEST_F(DeviceTest, CapturesAMultisampledFrame)
{
    core.banks[2][GR_SET_MULTISAMPLE] = 3;
    Start();
    EXPECT_EQ(RecordingDevice::s_parameters.MultiSampleType, D3DMULTISAMPLE_4_SAMPLES);
    EXPECT_EQ(Frame(GREEN), GREEN);
    GfxFailNext(GfxCall::CREATE_RENDER_TARGET, D3DERR_OUTOFVIDEOMEMORY, 2);
    Clear(RED);
    Capture();
    EXPECT_EQ(s_picture.calls, 1u);
}

TEST_F(DeviceTest, FogNeedsASpan)
{
    Dx9Device device;
    const struct
    {
        float start, end;
        bool enabled;
    } cases[] = {{10, 20, true}, {10, 10, false}, {10, 5, false}, {-5, 0, false}};
    for (const auto& c : cases)
    {
        DdiFog fog = {};
        fog.color = 0x80FF0000;
        fog.start = c.start;
        fog.end = c.end;
        Dx9DeviceSetFog(device, fog);
        EXPECT_EQ(device.frame.fog.enabled, c.enabled) << c.start << ' ' << c.end;
    }
    EXPECT_EQ(device.frame.fog.color.x, 1);
    EXPECT_EQ(device.frame.fog.offset, 2);
}

TEST_F(DeviceTest, CursorsOfAnySize)
{
    Start();
    for (const uint32_t side : {16u, 32u, 64u})
    {
        AddTexture(side, side, side);
        DdiCursor cursor = {};
        cursor.texture = side;
        EXPECT_EQ(Send(cursor), DdiResult::OK);
        EXPECT_NE(GetClassLongPtr(Window(), GCLP_HCURSOR), 0) << side;
    }
    DdiCursor none = {};
    none.texture = GR_ID_NONE;
    EXPECT_EQ(Send(none), DdiResult::OK);
    EXPECT_EQ(GetClassLongPtr(Window(), GCLP_HCURSOR), 0);
}
