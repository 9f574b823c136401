#include "Win/Direct3D/Device.h"
#include "Win/InputInt.h"
#include "Win/WindowInt.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <iterator>

namespace
{
// A full-screen picture is stretched to the screen, so it can have any of these sizes that the screen holds.
constexpr SIZE MODES[] = {{640, 480},   {800, 600},   {1024, 768},  {1280, 720},  {1280, 800},
                          {1280, 1024}, {1366, 768},  {1440, 900},  {1600, 900},  {1600, 1200},
                          {1680, 1050}, {1920, 1080}, {1920, 1200}, {2560, 1440}, {3840, 2160}};

constexpr DWORD FILTERS = D3DPTFILTERCAPS_MINFPOINT | D3DPTFILTERCAPS_MINFLINEAR | D3DPTFILTERCAPS_MIPFPOINT |
                          D3DPTFILTERCAPS_MIPFLINEAR | D3DPTFILTERCAPS_MAGFPOINT | D3DPTFILTERCAPS_MAGFLINEAR;

// What a screen can be set to: true colours, or 16 bits a pixel.
bool ScreenFormat(D3DFORMAT format)
{
    return format == D3DFMT_X8R8G8B8 || format == D3DFMT_R5G6B5;
}

std::unique_ptr<GlContext> OpenContext()
{
    std::string missing;
    std::unique_ptr<GlContext> context = GlContext::Create(missing);
    if (!context)
        std::fprintf(stderr, "Direct3D: %s\n", missing.c_str());
    return context;
}

class Root final : public IDirect3D9, public GfxCounted
{
public:
    Root(std::unique_ptr<GlContext> context, bool isVersion8)
        : m_isVersion8(isVersion8), m_limits(context->Limits()), m_context(std::move(context)),
          m_screen(MeasureScreen()), m_refreshRate(static_cast<UINT>(WinRefreshRate()))
    {
        m_context->Rest();
    }

    HRESULT QueryInterface(const GUID&, void** object) override { return NoInterface(object); }
    ULONG AddRef() override { return AddOutside(); }
    ULONG Release() override { return DropOutside(); }

    UINT GetAdapterCount() override { return 1; }

    HRESULT GetAdapterIdentifier(UINT adapter, DWORD, D3DADAPTER_IDENTIFIER9* identifier) override
    {
        if (const HRESULT fault = Fault(GfxCall::GET_ADAPTER_IDENTIFIER))
            return fault;
        if (adapter != 0 || !identifier)
            return D3DERR_INVALIDCALL;
        // No vendor and no device: drivers of other makes have faults that this one lacks.
        *identifier = {};
        std::strncpy(identifier->Driver, "OpenGL", sizeof identifier->Driver - 1);
        std::strncpy(identifier->DeviceName, "\\\\.\\DISPLAY1", sizeof identifier->DeviceName - 1);
        std::strncpy(identifier->Description, m_limits.renderer.c_str(), sizeof identifier->Description - 1);
        return D3D_OK;
    }

    UINT GetAdapterModeCount(UINT adapter, D3DFORMAT format) override
    {
        return adapter == 0 && ScreenFormat(format) ? static_cast<UINT>(Modes().size()) : 0;
    }

    HRESULT EnumAdapterModes(UINT adapter, D3DFORMAT format, UINT mode, D3DDISPLAYMODE* out) override
    {
        if (const HRESULT fault = Fault(GfxCall::ENUM_ADAPTER_MODES))
            return fault;
        const std::vector<SIZE> modes = Modes();
        if (!out || adapter != 0 || !ScreenFormat(format) || mode >= modes.size())
            return D3DERR_INVALIDCALL;
        *out = {static_cast<UINT>(modes[mode].cx), static_cast<UINT>(modes[mode].cy), m_refreshRate, format};
        return D3D_OK;
    }

    HRESULT GetAdapterDisplayMode(UINT adapter, D3DDISPLAYMODE* mode) override
    {
        if (const HRESULT fault = Fault(GfxCall::GET_DISPLAY_MODE))
            return fault;
        if (adapter != 0 || !mode)
            return D3DERR_INVALIDCALL;
        const SIZE screen = ScreenOfWindow();
        *mode = {static_cast<UINT>(screen.cx), static_cast<UINT>(screen.cy), m_refreshRate, D3DFMT_X8R8G8B8};
        return D3D_OK;
    }

    HRESULT GetDeviceCaps(UINT adapter, D3DDEVTYPE type, D3DCAPS9* caps) override
    {
        if (const HRESULT fault = Fault(GfxCall::GET_DEVICE_CAPS))
            return fault;
        if (adapter != 0 || !caps)
            return D3DERR_INVALIDCALL;
        if (type != D3DDEVTYPE_HAL)
            return D3DERR_NOTAVAILABLE;
        const bool anisotropic = m_limits.anisotropy > 1;
        *caps = {
            .DeviceType = type,
            .AdapterOrdinal = adapter,
            .Caps2 = D3DCAPS2_FULLSCREENGAMMA | D3DCAPS2_CANRENDERWINDOWED,
            .DevCaps = D3DDEVCAPS_HWRASTERIZATION | D3DDEVCAPS_HWTRANSFORMANDLIGHT,
            .TextureCaps = D3DPTEXTURECAPS_CUBEMAP,
            .TextureFilterCaps = FILTERS | (anisotropic ? D3DPTFILTERCAPS_MINFANISOTROPIC : 0),
            .CubeTextureFilterCaps = FILTERS,
            .MaxTextureWidth = static_cast<DWORD>(m_limits.size),
            .MaxTextureHeight = static_cast<DWORD>(m_limits.size),
            .MaxAnisotropy = static_cast<DWORD>(m_limits.anisotropy),
            .MaxTextureBlendStages = GFX_STAGES,
            .MaxSimultaneousTextures = GFX_STAGES,
            .MaxUserClipPlanes = 6,
            .VertexProcessingCaps = 0,
            .VertexShaderVersion = D3DVS_VERSION(2, 0),
            .MaxVertexShaderConst = SHD_MAX_VERTEX_CONSTANTS,
            .PixelShaderVersion = D3DPS_VERSION(2, 0),
        };
        if (m_isVersion8)
        {
            caps->VertexShaderVersion = D3DVS_VERSION(1, 1);
            caps->MaxVertexShaderConst = VERSION_8_CONSTANTS;
            caps->PixelShaderVersion = D3DPS_VERSION(1, 3);
        }
        return D3D_OK;
    }

    HRESULT CheckDeviceFormat(UINT adapter, D3DDEVTYPE type, D3DFORMAT adapterFormat, DWORD usage,
                              D3DRESOURCETYPE resource, D3DFORMAT format) override
    {
        if (const HRESULT fault = Fault(GfxCall::CHECK_FORMAT))
            return fault;
        if (adapter != 0)
            return D3DERR_INVALIDCALL;
        const GfxFormat* known = GfxFindFormat(format);
        if (type != D3DDEVTYPE_HAL || !ScreenFormat(adapterFormat) || !known || (m_isVersion8 && format == D3DFMT_R32F))
            return D3DERR_NOTAVAILABLE;
        const bool target = usage & D3DUSAGE_RENDERTARGET;
        const bool good = resource == D3DRTYPE_SURFACE
                              ? (usage & D3DUSAGE_DEPTHSTENCIL ? known->Depth() : known->surface != 0)
                              : known->texture && (!target || known->target);
        return good ? D3D_OK : D3DERR_NOTAVAILABLE;
    }

    HRESULT CheckDepthStencilMatch(UINT adapter, D3DDEVTYPE type, D3DFORMAT adapterFormat, D3DFORMAT targetFormat,
                                   D3DFORMAT depthFormat) override
    {
        if (const HRESULT fault = Fault(GfxCall::CHECK_FORMAT))
            return fault;
        if (adapter != 0)
            return D3DERR_INVALIDCALL;
        const GfxFormat* target = GfxFindFormat(targetFormat);
        const GfxFormat* depth = GfxFindFormat(depthFormat);
        const bool good = type == D3DDEVTYPE_HAL && ScreenFormat(adapterFormat) && target && target->surface &&
                          !target->Depth() && depth && depth->Depth();
        return good ? D3D_OK : D3DERR_NOTAVAILABLE;
    }

    HRESULT CheckDeviceMultiSampleType(UINT adapter, D3DDEVTYPE type, D3DFORMAT format, BOOL,
                                       D3DMULTISAMPLE_TYPE multisample, DWORD* qualityLevels) override
    {
        if (const HRESULT fault = Fault(GfxCall::CHECK_MULTISAMPLE))
            return fault;
        if (adapter != 0 || multisample > 16)
            return D3DERR_INVALIDCALL;
        const GfxFormat* known = GfxFindFormat(format);
        const DWORD most = static_cast<DWORD>(std::min(m_limits.samples, 4));
        if (type != D3DDEVTYPE_HAL || !known || !known->surface || multisample > most ||
            (multisample == D3DMULTISAMPLE_NONMASKABLE && most < 2))
            return D3DERR_NOTAVAILABLE;
        if (qualityLevels)
            *qualityLevels = multisample == D3DMULTISAMPLE_NONMASKABLE ? most - 1 : 1;
        return D3D_OK;
    }

    // It drives them all, and a full screen is that where the window stands.
    HMONITOR GetAdapterMonitor(UINT) override
    {
        const RECT main = {};
        return MonitorFromRect(&main, MONITOR_DEFAULTTONEAREST);
    }

    HRESULT CreateDevice(UINT adapter, D3DDEVTYPE type, HWND focusWindow, DWORD, D3DPRESENT_PARAMETERS* parameters,
                         IDirect3DDevice9** device) override
    {
        if (device)
            *device = nullptr;
        if (adapter != 0 || !parameters || !device)
            return D3DERR_INVALIDCALL;
        if (const HRESULT fault = Fault(GfxCall::CREATE_DEVICE))
            return fault;
        if (type != D3DDEVTYPE_HAL)
            return D3DERR_NOTAVAILABLE;
        std::unique_ptr<GlContext> context = std::move(m_context);
        if (!context || !context->Wake())
            context = OpenContext();
        if (!context)
            return D3DERR_NOTAVAILABLE;
        HRESULT result = D3D_OK;
        *device = GfxDevice::Create(std::move(context), focusWindow, *parameters, result);
        m_window = focusWindow;
        return result;
    }

private:
    static HRESULT Fault(GfxCall call) { return g_gfxFaultsDue ? GfxTakeFault(call) : D3D_OK; }
    // Who asks about adapters must not keep the video system, which belongs to one thread: another may make the window.
    static SIZE MeasureScreen()
    {
        const bool started = WinVideoStart();
        const SIZE screen = Screen();
        if (started)
            WinVideoStop();
        return screen;
    }
    // That which a full screen would fill.
    SIZE ScreenOfWindow() const
    {
        if (!WinHasDisplay())
            return m_screen;
        const RECT screen = WinScreenOf(m_window);
        return {screen.right - screen.left, screen.bottom - screen.top};
    }
    // Those of the screen where the window stands now, its own the last one.
    std::vector<SIZE> Modes() const
    {
        const SIZE screen = ScreenOfWindow();
        std::vector<SIZE> modes;
        std::ranges::copy_if(MODES, std::back_inserter(modes),
                             [&](const SIZE& mode)
                             { return mode.cx <= screen.cx && mode.cy <= screen.cy && !Same(mode, screen); });
        modes.push_back(screen);
        return modes;
    }
    static SIZE Screen() { return {GetSystemMetrics(SM_CXSCREEN), GetSystemMetrics(SM_CYSCREEN)}; }
    static bool Same(const SIZE& a, const SIZE& b) { return a.cx == b.cx && a.cy == b.cy; }

    static constexpr DWORD VERSION_8_CONSTANTS = 96;

    const bool m_isVersion8;
    const GlLimits m_limits;
    std::unique_ptr<GlContext> m_context;     // for the first device
    HWND m_window = 0;                        // of the last device
    const SIZE m_screen;                      // when it was last seen without a window
    const UINT m_refreshRate;                 // the same for all modes
};

IDirect3D9* CreateRoot(bool isVersion8)
{
    std::unique_ptr<GlContext> context = OpenContext();
    if (!context)
        return nullptr;
    GfxFailFromEnvironment();
    auto* root = new Root(std::move(context), isVersion8);
    root->AddRef();
    return root;
}
}

IDirect3D9* Direct3DCreate9(UINT sdkVersion)
{
    return sdkVersion == D3D_SDK_VERSION ? CreateRoot(false) : nullptr;
}

IDirect3D9* Direct3DCreate8(UINT sdkVersion)
{
    return sdkVersion == D3D_SDK_VERSION_8 ? CreateRoot(true) : nullptr;
}
