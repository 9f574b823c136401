#include "Base/Error/EdError.h"
#include "Base/rtl/Str.h"
#include "Graphics/Core/GrPerf.h"
#include "Graphics/Device/Dx9/Dx9Int.h"
#include "Platform/Exe/ExeTime.h"
#include "Platform/Ime/ImeInput.h"
#include "Platform/Os/OsInput.h"
#include "Platform/Os/OsStr.h"
#include "Win/Kernel.h"
#include "Win/System.h"

#include <algorithm>

namespace
{
// Which settings have which effect. DDI_DIRTY_DEVICE is in those that a new device needs anew.
constexpr uint32_t DIRTY_MAKES_DEVICE = DDI_DIRTY_DEVICE | DDI_DIRTY_SIZE | DDI_DIRTY_COLOR_BITS | DDI_DIRTY_FORMAT |
                                        DDI_DIRTY_LOCKABLE | DDI_DIRTY_MULTISAMPLE | DDI_DIRTY_SPARE |
                                        DDI_DIRTY_REFRESH;
constexpr uint32_t DIRTY_CLIP_PLANES = DDI_DIRTY_DEVICE | DDI_DIRTY_SIZE | DDI_DIRTY_CLIP_PLANES;
constexpr uint32_t DIRTY_CURSOR = DDI_DIRTY_DEVICE | DDI_DIRTY_SIZE;
constexpr uint32_t DIRTY_GAMMA = DDI_DIRTY_DEVICE | DDI_DIRTY_SIZE | DDI_DIRTY_GAMMA;
constexpr uint32_t DIRTY_VIEWPORT = DDI_DIRTY_DEVICE | DDI_DIRTY_SIZE | DDI_DIRTY_VIEWPORT;
constexpr uint32_t DIRTY_STAGE_OPTION = DDI_DIRTY_MATERIAL_MODE | DDI_DIRTY_STAGE_OPTION;

constexpr uint32_t MAIN_ADAPTER = 0;     // its screen is always there
constexpr uint32_t CONSTANTS_PER_BONE = 3;
constexpr uint32_t LAST_SYSTEM_WITH_LOCKABLE = 5;     // major version

// --- Making the device

void AddReportSection(const Dx9Adapter& adapter)
{
    static bool added = false;
    D3DADAPTER_IDENTIFIER9 identifier = {};
    if (std::exchange(added, true) ||
        !Dx9Check(Dx9BindGetInterface()->GetAdapterIdentifier(adapter.ordinal, 0, &identifier)))
        return;
    const auto part = [&](int shift)
    { return static_cast<uint32_t>(identifier.DriverVersion.QuadPart >> shift & 0xFFFF); };
    char text[1024];
    StrPrintfA(text, sizeof text,
               "VendorId    = 0x%04x\r\nDeviceId    = 0x%04x\r\nVersion     = %u.%u.%04u.%04u\r\n"
               "Description = %s\r\nCompat      = 0x%08x\r\nVidMem      = %u MB\r\n",
               identifier.VendorId, identifier.DeviceId, part(48), part(32), part(16), part(0),
               static_cast<const char*>(identifier.Description), adapter.compat,
               static_cast<uint32_t>((uint64_t(adapter.videoMemory) + 0x80000) >> 20));
    EdReportAddSection("DirectX Device Info", text);
}

void ReportAdapter(const Dx9Device& device)
{
    const std::pair<GrSetting, uint32_t> values[] = {
        {GR_SET_VIDEO_MEMORY, device.adapter.videoMemory}, {GR_SET_ADAPTER_19, device.adapter.value19},
        {GR_SET_ADAPTER_20, device.adapter.value20},       {GR_SET_ADAPTER_16, device.adapter.deviceId},
        {GR_SET_ADAPTER_17, device.adapter.vendorId},
    };
    for (uint32_t bank = 0; bank < GR_BANKS; ++bank)
        for (const auto& [kind, value] : values)
            g_dx9Core.deviceSetSetting(device.id, bank, kind, value, false);
}

bool CreateD3D(Dx9Device& device, DWORD behaviour, D3DPRESENT_PARAMETERS parameters)
{
    IDirect3D9* root = Dx9BindGetInterface();
    if (!ED_CHECK(root))
        return false;
    if (FAILED(root->CreateDevice(device.adapter.ordinal, device.adapter.type, device.window.handle, behaviour,
                                  &parameters, &device.d3d)))
    {
        device.d3d = nullptr;
        return false;
    }
    device.life.ordinal = device.adapter.ordinal;
    device.life.softwareVertices = (behaviour & D3DCREATE_SOFTWARE_VERTEXPROCESSING) != 0;
    ReportAdapter(device);
    AddReportSection(device.adapter);
    return true;
}

// The fastest way of working that the adapter accepts.
bool CreateAnyD3D(Dx9Device& device, const D3DPRESENT_PARAMETERS& parameters)
{
    const bool software =
        (device.adapter.compat & DX9_SOFTWARE_VERTICES) || !(device.adapter.caps & DDI_CAP_VERTEX_SHADERS);
    const DWORD behaviour = software ? D3DCREATE_SOFTWARE_VERTEXPROCESSING : D3DCREATE_HARDWARE_VERTEXPROCESSING;
    if (device.adapter.type == D3DDEVTYPE_HAL &&
        (CreateD3D(device, behaviour | D3DCREATE_PUREDEVICE, parameters) || CreateD3D(device, behaviour, parameters)))
        return true;
    return CreateD3D(device, D3DCREATE_SOFTWARE_VERTEXPROCESSING, parameters);
}

// Each refusal is answered with a smaller depth buffer.
bool CreateOrResetD3D(Dx9Device& device, D3DPRESENT_PARAMETERS parameters)
{
    const bool smallDepth = !parameters.Windowed ? false : (device.adapter.compat & DX9_WINDOW_DEPTH_16) != 0;
    bool isBroken = false;
    for (const D3DFORMAT depth : {D3DFMT_D24S8, D3DFMT_D16})
    {
        if (depth == D3DFMT_D24S8 && smallDepth)
            continue;
        parameters.AutoDepthStencilFormat = depth;
        bool done;
        if (device.d3d)
        {
            isBroken = device.d3d->TestCooperativeLevel() == D3DERR_DRIVERINTERNALERROR;
            D3DPRESENT_PARAMETERS copy = parameters;
            done = SUCCEEDED(device.d3d->Reset(&copy));
        }
        else
            done = CreateAnyD3D(device, parameters);
        if (done)
        {
            device.life.lost = false;
            device.life.depthFormat = depth;
            device.life.hasStencil = depth == D3DFMT_D24S8;
            return true;
        }
    }
    device.life.lost = true;
    device.life.isBroken = isBroken;
    return false;
}

// The colours that the device works in; a full-screen one chooses, a window takes the desktop's.
D3DFORMAT ChooseFormat(Dx9Device& device)
{
    const D3DFORMAT desktop = device.window.desktop.Format;
    if (device.window.bank != GrBank::FULL_SCREEN)
        return desktop;
    const bool deep = Dx9GetSetting(device, GR_SET_COLOR_BITS, Dx9FormatIs32Bit(desktop) ? 32 : 16) > 16;
    g_dx9Core.deviceSetSetting(device.id, static_cast<uint32_t>(GrBank::FULL_SCREEN), GR_SET_COLOR_BITS, deep ? 32 : 16,
                               false);
    return deep ? D3DFMT_X8R8G8B8 : D3DFMT_R5G6B5;
}

void ChooseSamples(const Dx9Device& device, D3DPRESENT_PARAMETERS& parameters)
{
    constexpr D3DMULTISAMPLE_TYPE SAMPLES[] = {D3DMULTISAMPLE_NONE, D3DMULTISAMPLE_2_SAMPLES, D3DMULTISAMPLE_3_SAMPLES,
                                               D3DMULTISAMPLE_4_SAMPLES};
    const uint32_t level = std::min<uint32_t>(Dx9GetSetting(device, GR_SET_MULTISAMPLE), std::size(SAMPLES) - 1);
    if ((device.adapter.compat & DX9_NO_MULTISAMPLE) || level == 0)
        return;
    const uint32_t* qualities = device.adapter.sampleQuality;
    parameters.MultiSampleType = qualities ? D3DMULTISAMPLE_NONMASKABLE : SAMPLES[level];
    parameters.MultiSampleQuality = qualities ? qualities[level] : 0;
}

DWORD ChooseInterval(const Dx9Device& device)
{
    uint32_t sync = 0;
    if (!g_dx9Core.deviceGetSetting(device.id, GR_SET_VERTICAL_SYNC, &sync))
        return D3DPRESENT_INTERVAL_DEFAULT;
    return sync ? D3DPRESENT_INTERVAL_ONE : D3DPRESENT_INTERVAL_IMMEDIATE;
}

D3DPRESENT_PARAMETERS ChooseParameters(Dx9Device& device)
{
    const RECT& client = device.window.client;
    const bool full = device.window.bank == GrBank::FULL_SCREEN;
    D3DPRESENT_PARAMETERS parameters = {};
    parameters.BackBufferFormat = ChooseFormat(device);
    parameters.BackBufferWidth = static_cast<UINT>(std::max(client.right - client.left, 1));
    parameters.BackBufferHeight = static_cast<UINT>(std::max(client.bottom - client.top, 1));
    parameters.SwapEffect = D3DSWAPEFFECT_DISCARD;
    parameters.hDeviceWindow = device.window.handle;
    parameters.Windowed = !full;
    parameters.EnableAutoDepthStencil = TRUE;
    parameters.FullScreen_RefreshRateInHz = full ? Dx9GetSetting(device, GR_SET_REFRESH_RATE) : 0;
    parameters.PresentationInterval = ChooseInterval(device);
    ChooseSamples(device, parameters);
    const uint32_t system = GetVersion() & 0xFF;
    if (system <= LAST_SYSTEM_WITH_LOCKABLE && Dx9GetSetting(device, GR_SET_LOCKABLE))
        parameters.Flags = D3DPRESENTFLAG_LOCKABLE_BACKBUFFER;
    return parameters;
}

// States that no material changes, as a new or reset device needs them.
void SetLastingStates(Dx9Device& device, D3DFORMAT format)
{
    const std::pair<D3DRENDERSTATETYPE, DWORD> states[] = {
        {D3DRS_NORMALIZENORMALS, (device.adapter.caps & DDI_CAP_TRANSFORM) != 0},
        {D3DRS_DITHERENABLE, !Dx9FormatIs32Bit(format)},
        {D3DRS_LOCALVIEWER, 0},
        {D3DRS_STENCILENABLE, device.life.hasStencil},
        {D3DRS_STENCILREF, 0},
        {D3DRS_STENCILMASK, 0xFFFFFFFF},
        {D3DRS_STENCILWRITEMASK, 0xFFFFFFFF},
    };
    for (const auto& [state, value] : states)
        Dx9Check(device.d3d->SetRenderState(state, value));
    constexpr D3DCOLORVALUE WHITE = {1, 1, 1, 1};
    const D3DMATERIAL9 material = {WHITE, WHITE, {}, {}, 0};
    Dx9Check(device.d3d->SetMaterial(&material));
}

// --- What lives on the device

void ReleaseSurfaces(Dx9Device& device)
{
    Dx9ReleaseInterface(device.frame.backBuffer);
    Dx9ReleaseInterface(device.frame.depth);
    Dx9ReleaseInterface(device.frame.readBack);
    device.frame.readBackSize = {};
    Dx9ReleaseInterface(device.frame.extraDepth);
    device.frame.extraDepthSize = {};
    Dx8ProbeRelease(device);
}

// All: also what would survive a reset.
void ReleaseResources(Dx9Device& device, bool all)
{
    if (HCURSOR cursor = std::exchange(device.frame.cursor, nullptr))
    {
        SetCursor(nullptr);
        DestroyCursor(cursor);
    }
    if (all)
        Dx9ShaderStateRelease(device);
    Dx9FvfReleaseDeclarations(device);
    Dx9BufferReleaseAll(device);
    Dx9TextureReleaseAll(device, all);
    ReleaseSurfaces(device);
}

void RestoreResources(Dx9Device& device)
{
    Dx9BatchReset(device);
    Dx9ShaderStateReset(device);
    Dx9TextureRestore(device);
}

// A reset makes the back buffer the target. When that can't be changed it stays so.
void RebindTarget(Dx9Device& device)
{
    DdiRenderTarget packet = {};
    packet.texture = std::exchange(device.frame.target, GR_ID_NONE);
    packet.flags = !std::exchange(device.frame.noDepth, false);
    if (packet.texture != GR_ID_NONE)
        Dx9DeviceSetRenderTarget(device, packet);
}

// What the window and the device's states showed before a reset.
void ReapplyFrame(Dx9Device& device, uint32_t dirty)
{
    if (dirty & DIRTY_CLIP_PLANES)
        Dx9DeviceApplyClipPlanes(device, nullptr);
    if (dirty & DIRTY_CURSOR)
        Dx9DeviceBuildCursor(device);
    if (dirty & DIRTY_GAMMA)
        Dx9DeviceApplyGamma(device);
    if (dirty & DIRTY_VIEWPORT)
        Dx9DeviceApplyViewport(device);
}

// A device is made anew when its driver has failed, and for a full screen that isn't that of its adapter.
bool CreateOrReset(Dx9Device& device)
{
    const bool wasMade = device.IsMade(), wasBroken = std::exchange(device.life.isBroken, false);
    const bool isRenewed = device.d3d && (wasBroken || device.life.ordinal != device.adapter.ordinal);
    ReleaseResources(device, isRenewed);
    if (isRenewed)
    {
        if (device.hud)
            device.hud->graphs.clear();
        Dx9ReleaseInterface(device.d3d);
    }
    const D3DPRESENT_PARAMETERS parameters = ChooseParameters(device);
    ImeSetSystemUi(!parameters.Windowed);
    const bool isNew = !device.d3d;
    if (!CreateOrResetD3D(device, parameters))
    {
        if (parameters.Windowed)     // the screen that it filled before may be gone
            device.adapter.ordinal = MAIN_ADAPTER;
        if (wasBroken)
            OsInputWndProc(device.window.handle, OS_INPUT_DRIVER_ERROR, 0, 0);
        return false;
    }

    if (!parameters.Windowed)
        Dx9Check(device.d3d->SetDialogBoxMode((parameters.Flags & D3DPRESENTFLAG_LOCKABLE_BACKBUFFER) != 0));
    Dx9Check(device.d3d->GetDisplayMode(0, &device.life.displayMode));
    device.life.videoMemory = device.adapter.videoMemory;
    device.life.samples = parameters.MultiSampleType;
    device.life.sampleQuality = parameters.MultiSampleQuality;
    SetLastingStates(device, parameters.BackBufferFormat);
    Dx8ProbeCreate(device);
    if (isNew)
        Dx9BufferPrepare(device);
    RestoreResources(device);
    RebindTarget(device);
    Dx9DeviceApplyGamma(device);
    Dx9DeviceReportCaps(device);
    if (wasMade)
    {
        OsInputWndProc(device.window.handle, OS_INPUT_DEVICE_RESET, 0, 0);
        g_dx9Core.deviceNotifyReset(device.id);
    }
    return true;
}

// --- Settings

void ReadBackBufferSize(Dx9Device& device)
{
    device.life.backBuffer = {};
    IDirect3DSurface9* surface = nullptr;
    if (!device.d3d || device.life.lost ||
        !Dx9Check(device.d3d->GetBackBuffer(0, 0, D3DBACKBUFFER_TYPE_MONO, &surface)))
        return;
    Dx9Check(surface->GetDesc(&device.life.backBuffer));
    surface->Release();
    const auto bank = static_cast<uint32_t>(device.window.bank);
    g_dx9Core.deviceSetSetting(device.id, bank, GR_SET_WIDTH, device.life.backBuffer.Width, false);
    g_dx9Core.deviceSetSetting(device.id, bank, GR_SET_HEIGHT, device.life.backBuffer.Height, false);
}

void TakeCoreBank(Dx9Device& device)
{
    uint32_t chosen = static_cast<uint32_t>(device.window.bank);
    g_dx9Core.deviceGetBank(device.id, &chosen);
    auto bank = static_cast<GrBank>(chosen);
    if (bank == GrBank::WINDOWED && (device.adapter.compat & DX9_FULL_SCREEN_ONLY))
        bank = GrBank::FULL_SCREEN;
    if (bank == GrBank::FULL_SCREEN && device.window.bank == GrBank::WINDOWED)
        Dx9DeviceChooseScreen(device);
    Dx9DeviceSetBank(device, bank);
    g_dx9Core.deviceSelectBank(device.id, static_cast<uint32_t>(bank), false);
}

void SetTitle(Dx9Device& device)
{
    const char* title = g_dx9Core.deviceGetWindowTitle(device.id);
    char16_t text[256];
    OsStrToWide(text, title ? title : "", std::size(text));
    SetWindowTextW(device.window.handle, text);
}

bool MakeDevice(Dx9Device& device)
{
    Dx9DeviceSetWindowStyle(device);
    Dx9DevicePlaceWindow(device);
    const bool made = CreateOrReset(device);
    ReadBackBufferSize(device);
    if (!made)
        return false;
    Dx9DeviceMoveWindow(device);
    ShowWindow(device.window.handle, device.window.bank == GrBank::IMAGE ? SW_HIDE : SW_SHOW);
    return true;
}

void RenewShaderState(Dx9Device& device)
{
    Dx9ShaderStateRelease(device);
    if (device.d3d && !device.life.lost)
        Dx9ShaderStateReset(device);
}

bool ApplySettings(Dx9Device& device, uint32_t dirty)
{
    if (device.window.isHeld)
    {
        constexpr uint32_t MOVES_WINDOW = DIRTY_MAKES_DEVICE | DDI_DIRTY_PLACE;
        device.window.heldDirty |= dirty & MOVES_WINDOW;
        dirty &= ~MOVES_WINDOW;
    }
    // Only what follows these needs it, and most frames set nothing but their fog.
    if (device.window.bank == GrBank::WINDOWED && (dirty & (DIRTY_MAKES_DEVICE | DDI_DIRTY_PLACE)))
        Dx9DeviceReadDesktopMode(device);
    TakeCoreBank(device);
    if (dirty & DDI_DIRTY_TITLE)
        SetTitle(device);
    if (dirty & DDI_DIRTY_FRAME_RATE)
    {
        const uint32_t limit = Dx9GetSetting(device, GR_SET_FRAME_RATE);
        device.life.framePeriod = limit ? 1000 / limit : 0;
    }
    if (dirty & DDI_DIRTY_QUALITY)
    {
        device.life.shaderQuality = Dx9GetSetting(device, GR_SET_SHADER_QUALITY, GR_DEFAULT_SHADER_QUALITY);
        RenewShaderState(device);
    }

    // A minimised window has no size that a device could have.
    const bool makesDevice = dirty & DIRTY_MAKES_DEVICE, isMinimized = IsIconic(device.window.handle);
    if (makesDevice)
        device.life.isOutdated = isMinimized;
    if (makesDevice && !isMinimized)
    {
        if (!MakeDevice(device))
            return false;
        dirty |= DDI_DIRTY_DEVICE;     // a reset forgets what the frame had
    }
    else if (dirty & DDI_DIRTY_PLACE)
    {
        Dx9DevicePlaceWindow(device);
        Dx9DeviceMoveWindow(device);
    }
    if (device.d3d && !device.life.lost)
        ReapplyFrame(device, dirty);
    if (dirty & DIRTY_STAGE_OPTION)
    {
        device.life.stageOption =
            Dx9GetSetting(device, GR_SET_STAGE_OPTION) != 0 && (device.adapter.caps & DDI_CAP_TRILINEAR);
        RenewShaderState(device);
    }
    if (dirty & DDI_DIRTY_TEXTURES)
        Dx9TextureSetLevelReduction(device, Dx9GetSetting(device, GR_SET_TEXTURE_OPTION));
    return true;
}

// --- Frames

constexpr uint64_t PER_MS = 10'000;     // units of file times

// Sleeps until the next frame is due. Frames follow each other by the period, not by what sleeping makes of it.
void LimitFrameRate(Dx9Life& life)
{
    if (!life.framePeriod)
        return;
    const uint64_t period = life.framePeriod * PER_MS;
    const uint64_t now = ExeTimeGetFileTime();
    const uint64_t sinceLast = now - life.lastPresent;     // huge when the clock was set back
    if (sinceLast >= period)
    {
        life.lastPresent = now;
        return;
    }
    Sleep(static_cast<DWORD>((period - sinceLast + PER_MS - 1) / PER_MS));
    life.lastPresent += period;
}

uint64_t SurfaceBytes(const Dx9Device& device)
{
    const D3DDISPLAYMODE& mode = device.life.displayMode;
    uint64_t bytes = uint64_t(mode.Width) * mode.Height * (Dx9FormatIs32Bit(mode.Format) ? 4 : 2);
    for (IDirect3DSurface9* surface : {device.frame.backBuffer, device.frame.depth, device.frame.extraDepth})
    {
        D3DSURFACE_DESC desc = {};
        if (surface && SUCCEEDED(surface->GetDesc(&desc)))
            bytes += Dx9SurfaceBytes(desc);
    }
    return bytes;
}
}

uint32_t Dx9GetSetting(const Dx9Device& device, GrSetting kind, uint32_t otherwise)
{
    uint32_t value = otherwise;
    g_dx9Core.deviceGetSetting(device.id, kind, &value);
    return value;
}

void Dx9DeviceValidate(const Dx9Device& device)
{
    if (!ED_VALIDATES)
        return;
    const Dx9Life& life = device.life;
    const Dx9Frame& frame = device.frame;
    const bool holdsSurfaces = frame.backBuffer || frame.depth || frame.readBack || frame.extraDepth;
    const bool isSound = (!life.inScene || (device.d3d && !life.lost)) && (device.d3d || !holdsSurfaces) &&
                         life.hasStencil == (life.depthFormat == D3DFMT_D24S8) && life.frame != 0;
    if (!isSound)
        ED_FAIL("The device's life is out of order");
}

void Dx9DeviceSetDriverError(Dx9Device& device)
{
    device.life.driverError = true;
}

DdiResult Dx9DeviceCreate(Dx9Device& device, const DdiCreateDevice& packet)
{
    if (!Dx9BindAcquire())
        return DdiResult::NO_RUNTIME;
    if (!Dx9EnumCopyAdapter(packet.adapter, device.adapter) || !Dx9DeviceCreateWindow(device))
        return DdiResult::NO_DEVICE;
    Dx9DeviceSetBank(device, GrBank::WINDOWED);
    if (device.adapter.caps & DDI_CAP_VERTEX_SHADERS)
        device.life.boneMatrices = (device.adapter.vertexConstants - DX9_BONE_REGISTER) / CONSTANTS_PER_BONE;
    return DdiResult::OK;
}

DdiResult Dx9DeviceDestroy(Dx9Device& device)
{
    ED_CHECK(!g_dx9ApplyingSettings);
    g_dx9ApplyingSettings = true;
    if (device.d3d)
        Dx9DeviceEndScene(device);
    ReleaseResources(device, true);
    device.hud.reset();
    Dx9ReleaseInterface(device.d3d);
    Dx9DeviceDestroyWindow(device);
    g_dx9ApplyingSettings = false;
    Dx9BindRelease();
    return DdiResult::OK;
}

DdiResult Dx9DeviceDestroyWindow(Dx9Device& device)
{
    if (device.window.handle)
        DestroyWindow(device.window.handle);
    ED_CHECK(!device.window.handle && device.window.bank == GrBank::IMAGE);
    return DdiResult::OK;
}

DdiResult Dx9DeviceSettings(Dx9Device& device, const DdiSettings& packet)
{
    if (!ED_CHECK(Dx9BindGetInterface()))
        return DdiResult::NO_RUNTIME;
    if (!device.window.handle)
        return DdiResult::OK;
    return Dx9DeviceApplySettings(device, packet.dirty) ? DdiResult::OK : DdiResult::SETTINGS_REFUSED;
}

bool Dx9DeviceApplySettings(Dx9Device& device, uint32_t dirty)
{
    if (!device.window.handle || !ED_CHECK(!g_dx9ApplyingSettings))
        return false;
    Dx9DeviceEndScene(device);
    g_dx9ApplyingSettings = true;
    const bool applied = ApplySettings(device, dirty);
    g_dx9ApplyingSettings = false;
    Dx9DeviceValidate(device);
    return applied;
}

// A lost device is refused while others have the screen. When nobody has it, the screen is another one than before.
static bool IsRefusedByScreen(const Dx9Device& device)
{
    return device.window.bank == GrBank::FULL_SCREEN && device.life.lost && device.d3d &&
           device.d3d->TestCooperativeLevel() == D3DERR_DEVICENOTRESET;
}

DdiResult Dx9DeviceBeginScene(Dx9Device& device)
{
    if (device.life.inScene)
        return DdiResult::OK;
    if ((device.life.lost || (device.life.isOutdated && !device.window.isMinimized)) &&
        !Dx9DeviceApplySettings(device, DDI_DIRTY_DEVICE) && IsRefusedByScreen(device))
        Dx9DeviceTakeNewScreen(device);
    // It stays lost while the window is minimised, too.
    if (device.life.lost || !device.d3d || FAILED(device.d3d->BeginScene()))
        return DdiResult::BUSY;
    device.life.inScene = true;
    Dx8ProbeDraw(device);
    Dx9DeviceValidate(device);
    return DdiResult::OK;
}

void Dx9DeviceEndScene(Dx9Device& device)
{
    if (std::exchange(device.life.inScene, false))
        device.d3d->EndScene();
}

DdiResult Dx9DeviceReset(Dx9Device& device)
{
    if (!ED_CHECK(device.IsMade()))
        return DdiResult::NO_DEVICE;
    Dx9DeviceEndScene(device);
    const HWND window = device.window.handle;
    if (device.life.lost || (device.adapter.compat & DX9_NO_RESET_AT_END) || !window || IsIconic(window))
        return DdiResult::OK;
    g_dx9ApplyingSettings = true;
    if (CreateOrReset(device))
        ReapplyFrame(device, DDI_DIRTY_DEVICE);
    g_dx9ApplyingSettings = false;
    Dx9DeviceValidate(device);
    return DdiResult::OK;
}

DdiResult Dx9DevicePresent(Dx9Device& device, const DdiPresent& packet)
{
    if (!ED_CHECK(device.IsMade()))
        return DdiResult::NO_DEVICE;
    if (!device.window.handle)
        return DdiResult::OK;
    const uint64_t now = ExeTimeGetFileTime();
    Dx8ProbeNoteFrame(device, (now - std::exchange(device.probe.lastPresent, now)) / PER_MS);
    const bool hadScene = device.life.inScene;
    Dx9DeviceEndScene(device);
    if (hadScene)
        Dx8ProbeRead(device);

    const uint64_t surfaceBytes = SurfaceBytes(device);
    g_dx9Core.perfAddCounter(GR_PERF_TEXTURE_BYTES, device.life.frameBytes);
    g_dx9Core.perfAddCounter(GR_PERF_VIDEO_BYTES, static_cast<uint32_t>(device.life.frameBytes + surfaceBytes));
    Dx9ReleaseInterface(device.frame.backBuffer);
    // While a texture is the target, the device can't name its own depth buffer again.
    if (device.frame.target == GR_ID_NONE)
        Dx9ReleaseInterface(device.frame.depth);
    Dx9PerfHudDraw(device);

    if (!packet.wasReset && device.d3d)     // else the frame was drawn by halves
    {
        // Whatever a driver says that was changed or has failed: the next scene tries to bring the device back.
        if (FAILED(device.d3d->Present(nullptr, nullptr, 0, nullptr)))
            device.life.lost = true;
        LimitFrameRate(device.life);
    }
    Dx9BufferBeginFrame(device);
    Dx9TextureManageMemory(device, surfaceBytes);
    if (++device.life.frame == 0)
        device.life.frame = 1;
    device.life.frameBytes = 0;
    Dx9DeviceValidate(device);

    OsInputCompact(device.window.handle);
    if (std::exchange(device.life.driverError, false))
        OsInputWndProc(device.window.handle, OS_INPUT_DRIVER_ERROR, 0, 0);
    return DdiResult::OK;
}
