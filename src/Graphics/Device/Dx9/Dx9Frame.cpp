#include "Base/rtl/Color.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Math.h"
#include "Base/rtl/Str.h"
#include "Graphics/Device/Dx9/Dx9Int.h"
#include "Graphics/Image/ImgScale.h"
#include "Platform/Ime/ImeInput.h"
#include "Win/Gdi.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr uint32_t PLAIN_CURSOR_SIDE = 32;       // which images are drawn for
constexpr uint32_t LEAST_CURSOR_ALPHA = 128;     // what is clearer doesn't show
constexpr uint32_t MOST_CURSOR_SIDE = 1024;
constexpr float GAMMA_ONE = 65536;

DdiSize TargetSize(const Dx9Device& device)
{
    if (device.frame.target != GR_ID_NONE)
        return Dx9TextureGetSize(device, device.frame.target);
    return {device.life.backBuffer.Width, device.life.backBuffer.Height};
}

// --- Cursor

struct CursorImage
{
    uint32_t side;
    Array<uint32_t> colors;
    DWORD hotX, hotY;
};

// An image of the size that the system gives to cursors, which is more on dense screens, whatever the texture's is. Small ones
// stand in the upper left corner of a plain one.
CursorImage ReadCursor(const Dx9Frame& frame)
{
    const uint32_t texture = frame.cursorTexture;
    const uint32_t side = std::max(static_cast<uint32_t>(GetSystemMetrics(SM_CXCURSOR)), PLAIN_CURSOR_SIDE);
    CursorImage cursor = {side, {}, static_cast<DWORD>(frame.cursorX), static_cast<DWORD>(frame.cursorY)};
    cursor.colors.Resize(size_t(side) * side, 0);
    const DdiSize size = g_dx9Core.textureGetInfo(texture).size;
    if (!ED_CHECK(size.width && size.height && size.width <= MOST_CURSOR_SIDE && size.height <= MOST_CURSOR_SIDE))
        return cursor;
    const ImgSize whole = {std::max(size.width, PLAIN_CURSOR_SIDE), std::max(size.height, PLAIN_CURSOR_SIDE)};
    Array<uint32_t> image;
    image.Resize(size_t(whole.width) * whole.height, 0);
    g_dx9Core.textureBlt(texture, image.Data(), {IMG_ARGB_8888, whole.width * 4, 0});
    if (whole.width == side && whole.height == side)
    {
        cursor.colors = std::move(image);
        return cursor;
    }
    ImgScaleArgb(cursor.colors.Data(), {side, side}, image.Data(), whole, 0.5f);
    cursor.hotX = cursor.hotX * side / whole.width;
    cursor.hotY = cursor.hotY * side / whole.height;
    return cursor;
}

HCURSOR MakeCursor(const Dx9Frame& frame)
{
    CursorImage image = ReadCursor(frame);
    const uint32_t side = image.side, maskPitch = (side + 15) / 16 * 2;
    Array<uint8_t> mask;     // a bit a pixel, the highest first; set: clear
    mask.Resize(size_t(maskPitch) * side, 0);
    for (uint32_t y = 0; y < side; ++y)
        for (uint32_t x = 0; x < side; ++x)
            if (uint32_t& color = image.colors[size_t(y) * side + x]; color >> 24 < LEAST_CURSOR_ALPHA)
            {
                uint8_t& bits = mask[y * maskPitch + x / 8];
                color = 0;
                bits = static_cast<uint8_t>(bits | 0x80 >> x % 8);
            }
    const auto pixels = static_cast<int>(side);
    ICONINFO info = {FALSE, image.hotX, image.hotY, CreateBitmap(pixels, pixels, 1, 1, mask.Data()),
                     CreateBitmap(pixels, pixels, 1, 32, image.colors.Data())};
    HCURSOR cursor = CreateIconIndirect(&info);
    DeleteObject(info.hbmMask);
    DeleteObject(info.hbmColor);
    return cursor;
}

// --- Reading the frame back

ImgPixelFormat ImageFormatOf(D3DFORMAT format)
{
    switch (format)
    {
    case D3DFMT_R8G8B8:
        return IMG_RGB_888;
    case D3DFMT_A8R8G8B8:
    case D3DFMT_X8R8G8B8:
        return IMG_ARGB_8888;
    case D3DFMT_R5G6B5:
        return IMG_RGB_565;
    case D3DFMT_X1R5G5B5:
    case D3DFMT_A1R5G5B5:
        return IMG_ARGB_1555;
    case D3DFMT_A4R4G4B4:
    case D3DFMT_X4R4G4B4:
        return IMG_ARGB_4444;
    default:
        ED_FAIL("Displays have no such format");
        return IMG_FORMAT_NONE;
    }
}

// The surface of system memory that frames are read into; kept while they stay alike.
IDirect3DSurface9* ReadBackSurface(Dx9Device& device, const DdiSize& size, D3DFORMAT format)
{
    Dx9Frame& frame = device.frame;
    if (frame.readBack && frame.readBackSize.width == size.width && frame.readBackSize.height == size.height &&
        frame.readBackFormat == format)
        return frame.readBack;
    Dx9ReleaseInterface(frame.readBack);
    const HRESULT result = device.d3d->CreateOffscreenPlainSurface(size.width, size.height, format, D3DPOOL_SYSTEMMEM,
                                                                   &frame.readBack, nullptr);
    if (result == D3DERR_INVALIDCALL)
        LogPrint(LOG_FAILURE, "(%u, %u, %u)\n", size.width, size.height, static_cast<uint32_t>(format));
    if (!Dx9Check(result))
        return nullptr;
    frame.readBackSize = size;
    frame.readBackFormat = format;
    return frame.readBack;
}

// A multisampled back buffer's colours in a plain surface, or null: then the back buffer itself must do.
IDirect3DSurface9* Resolve(Dx9Device& device, IDirect3DSurface9* backBuffer, const DdiSize& size, D3DFORMAT format)
{
    IDirect3DSurface9* plain = nullptr;
    const auto create = [&]
    {
        return device.d3d->CreateRenderTarget(size.width, size.height, format, D3DMULTISAMPLE_NONE, 0, FALSE, &plain,
                                              nullptr);
    };
    HRESULT result = create();
    if (FAILED(result))
    {
        device.d3d->EvictManagedResources();
        result = create();
    }
    if (FAILED(result))
    {
        LogPrintW(LOG_FAILURE,
                  u"Unable to create temp resolving surface for anti-aliased back buffer. (%u, %u) %u 0x%08x",
                  size.width, size.height, static_cast<uint32_t>(format), static_cast<uint32_t>(result));
        return nullptr;
    }
    result = device.d3d->StretchRect(backBuffer, nullptr, plain, nullptr, D3DTEXF_POINT);
    if (SUCCEEDED(result))
        return plain;
    LogPrintW(LOG_FAILURE, u"StretchRect to resolve surface failed. (%u, %u) %u 0x%08x", size.width, size.height,
              static_cast<uint32_t>(format), static_cast<uint32_t>(result));
    plain->Release();
    return nullptr;
}

DdiResult ReadBackBuffer(Dx9Device& device, Dx9TextureSurface& answer)
{
    const D3DFORMAT format = device.life.displayMode.Format;
    answer.format = ImageFormatOf(format);
    answer.size = {device.life.backBuffer.Width, device.life.backBuffer.Height};
    IDirect3DSurface9* target = ReadBackSurface(device, answer.size, format);
    IDirect3DSurface9* backBuffer = nullptr;
    if (!target || !Dx9Check(device.d3d->GetBackBuffer(0, 0, D3DBACKBUFFER_TYPE_MONO, &backBuffer)))
        return DdiResult::UNKNOWN_PACKET;

    IDirect3DSurface9* resolved =
        device.life.samples != D3DMULTISAMPLE_NONE ? Resolve(device, backBuffer, answer.size, format) : nullptr;
    const HRESULT result = device.d3d->GetRenderTargetData(resolved ? resolved : backBuffer, target);
    Dx9ReleaseInterface(resolved);
    backBuffer->Release();
    if (SUCCEEDED(result))
    {
        target->AddRef();
        answer.surface = target;
        return DdiResult::OK;
    }
    return result == D3DERR_DEVICELOST     ? DdiResult::BUSY
           : result == D3DERR_NOTAVAILABLE ? DdiResult::FAILED
                                           : DdiResult::UNKNOWN_PACKET;
}

// --- Depth buffers of render targets

// Grown to hold the texture; it never shrinks.
DdiResult GrowExtraDepth(Dx9Device& device, const DdiSize& needed)
{
    Dx9Frame& frame = device.frame;
    const DdiSize old = frame.extraDepthSize;
    if (needed.width <= old.width && needed.height <= old.height)
        return DdiResult::OK;
    const DdiSize size = {std::max(needed.width, old.width), std::max(needed.height, old.height)};
    Dx9ReleaseInterface(frame.extraDepth);
    frame.extraDepthSize = {};
    device.d3d->EvictManagedResources();
    const HRESULT result = device.d3d->CreateDepthStencilSurface(
        size.width, size.height, device.life.depthFormat, D3DMULTISAMPLE_NONE, 0, TRUE, &frame.extraDepth, nullptr);
    if (result == D3DERR_OUTOFVIDEOMEMORY)
        return DdiResult::OUT_OF_VIDEO_MEMORY;
    if (!Dx9Check(result))
        return DdiResult::FAILED;
    frame.extraDepthSize = size;
    return DdiResult::OK;
}

// The depth buffer for a target of that size; null when it goes without.
DdiResult ChooseDepth(Dx9Device& device, const DdiSize& size, bool wantsDepth, IDirect3DSurface9*& depth)
{
    depth = nullptr;
    if (!wantsDepth && !(device.adapter.compat & DX9_DEPTH_FOR_TARGETS))
        return DdiResult::OK;
    const D3DSURFACE_DESC& back = device.life.backBuffer;
    if (size.width <= back.Width && size.height <= back.Height && device.life.samples == D3DMULTISAMPLE_NONE)
    {
        depth = device.frame.depth;
        return DdiResult::OK;
    }
    const DdiResult result = GrowExtraDepth(device, size);
    depth = device.frame.extraDepth;
    return result;
}

DdiResult TargetBackBuffer(Dx9Device& device)
{
    Dx9Check(device.d3d->SetRenderTarget(0, device.frame.backBuffer));
    Dx9Check(device.d3d->SetDepthStencilSurface(device.frame.depth));
    device.frame.target = GR_ID_NONE;
    device.frame.noDepth = false;
    Dx9DeviceApplyViewport(device);
    return DdiResult::OK;
}

DdiResult TargetTexture(Dx9Device& device, uint32_t texture, bool wantsDepth)
{
    Dx9TextureSurface target;
    DdiResult result = Dx9TextureGet(device, texture, Dx9TextureUse::TARGET, target);
    if (!target.surface)
        return result;
    IDirect3DSurface9* depth = nullptr;
    result = ChooseDepth(device, target.size, wantsDepth, depth);
    if (result == DdiResult::OK)
    {
        const HRESULT set = device.d3d->SetRenderTarget(0, target.surface);
        if (set == D3DERR_DRIVERINTERNALERROR)
        {
            Dx9DeviceSetDriverError(device);
            result = DdiResult::DRIVER_ERROR;
        }
        else if (!Dx9Check(set))
            result = DdiResult::FAILED;
    }
    target.surface->Release();
    if (result != DdiResult::OK)
        return result;
    Dx9Check(device.d3d->SetDepthStencilSurface(depth));
    device.frame.target = texture;
    device.frame.noDepth = !depth;
    return DdiResult::OK;
}

// --- Gamma

bool operator==(const D3DGAMMARAMP& a, const D3DGAMMARAMP& b)
{
    return std::memcmp(&a, &b, sizeof a) == 0;
}
}

DdiResult Dx9DeviceClear(Dx9Device& device, const DdiClear& packet)
{
    if (!ED_CHECK(device.IsMade()))
        return DdiResult::NO_DEVICE;
    const DdiResult opened = Dx9DeviceBeginScene(device);
    if (opened != DdiResult::OK)
        return opened;

    const bool alwaysColors = device.frame.target == GR_ID_NONE && (device.adapter.compat & DX9_CLEAR_TARGET);
    DWORD flags = 0;
    if ((packet.flags & DDI_CLEAR_TARGET) || alwaysColors)
        flags |= D3DCLEAR_TARGET;
    if ((packet.flags & (DDI_CLEAR_DEPTH | DDI_CLEAR_STENCIL)) && ED_CHECK(!device.frame.noDepth))
    {
        if (packet.flags & DDI_CLEAR_DEPTH)
            flags |= D3DCLEAR_ZBUFFER;
        if ((packet.flags & DDI_CLEAR_STENCIL) && device.life.hasStencil)
            flags |= D3DCLEAR_STENCIL;
    }
    if (flags)
        Dx9Check(device.d3d->Clear(0, nullptr, flags, packet.color, 1, 0));
    return DdiResult::OK;
}

// --- Clip planes and viewport

DdiResult Dx9DeviceSetClipPlanes(Dx9Device& device, const DdiClipPlanes& packet)
{
    // Outside of a frame they may come before the first settings, which make the device and apply them.
    if (!ED_CHECK(device.IsMade() || !packet.inFrame))
        return DdiResult::NO_DEVICE;
    device.frame.clipPlanes.Clear();
    device.frame.clipPlanes.Append(std::span(packet.Planes(), packet.count));
    if (packet.inFrame && !device.life.lost)
        Dx9DeviceApplyClipPlanes(device, nullptr);
    return DdiResult::OK;
}

DdiResult Dx9DeviceApplyClipPlanes(Dx9Device& device, const GrMatrix4x4* matrix)
{
    if (device.adapter.compat & DX9_CLIP_IN_PROJECTION)
        return DdiResult::OK;
    device.frame.clipTransform = matrix ? std::optional(*matrix) : std::nullopt;
    bool failed = false;
    const Array<GrPlane>& planes = device.frame.clipPlanes;
    for (uint32_t i = 0; i < planes.Count(); ++i)
    {
        const GrPlane& plane = planes[i];
        float moved[4] = {plane.a, plane.b, plane.c, plane.d};
        if (matrix)
            for (size_t k = 0; k < 4; ++k)
                moved[k] = plane.a * matrix->rows[0][k] + plane.b * matrix->rows[1][k] + plane.c * matrix->rows[2][k] +
                           plane.d * matrix->rows[3][k];
        failed |= FAILED(device.d3d->SetClipPlane(i, moved));
    }
    failed |= FAILED(device.d3d->SetRenderState(D3DRS_CLIPPLANEENABLE, (1u << planes.Count()) - 1));
    return failed ? DdiResult::FAILED : DdiResult::OK;
}

DdiResult Dx9DeviceSetClipTransform(Dx9Device& device, const GrMatrix4x4& matrix)
{
    const std::optional<GrMatrix4x4>& held = device.frame.clipTransform;
    if (held && std::memcmp(&*held, &matrix, sizeof matrix) == 0)
        return DdiResult::OK;
    return Dx9DeviceApplyClipPlanes(device, &matrix);
}

DdiResult Dx9DeviceSetViewport(Dx9Device& device, const DdiViewport& packet)
{
    device.frame.x0 = packet.x0;
    device.frame.y0 = packet.y0;
    device.frame.x1 = packet.x1;
    device.frame.y1 = packet.y1;
    if (!packet.inFrame)
        return DdiResult::OK;
    if (!ED_CHECK(device.IsMade()))
        return DdiResult::NO_DEVICE;
    if (!device.life.lost)
        Dx9DeviceApplyViewport(device);
    return DdiResult::OK;
}

DdiResult Dx9DeviceApplyViewport(Dx9Device& device)
{
    const Dx9Frame& frame = device.frame;
    const DdiSize size = TargetSize(device);
    const auto width = static_cast<float>(size.width);
    const auto height = static_cast<float>(size.height);
    D3DVIEWPORT9 viewport = {};
    viewport.X = MathRoundToUint(width * frame.x0);
    viewport.Y = MathRoundToUint(height * (1 - frame.y1));
    viewport.Width = MathRoundToUint(width * frame.x1) - viewport.X;
    viewport.Height = MathRoundToUint(height * (1 - frame.y0)) - viewport.Y;
    viewport.MaxZ = 1;
    return SUCCEEDED(device.d3d->SetViewport(&viewport)) ? DdiResult::OK : DdiResult::FAILED;
}

// --- The back buffer's picture

DdiResult Dx9DeviceCopyBackBuffer(Dx9Device& device, const DdiCopyBackBuffer& packet)
{
    if (!ED_CHECK(device.IsMade()))
        return DdiResult::NO_DEVICE;
    if (device.life.lost)
        return DdiResult::BUSY;
    Dx9DeviceEndScene(device);
    ED_CHECK(device.frame.target == GR_ID_NONE);

    Dx9TextureSurface texture;
    Dx9TextureGet(device, packet.texture, Dx9TextureUse::COPY, texture);
    if (!texture.surface)
        return DdiResult::FAILED;
    IDirect3DSurface9* backBuffer = nullptr;
    DdiResult answer = DdiResult::FAILED;
    if (texture.size.width == device.life.backBuffer.Width && texture.size.height == device.life.backBuffer.Height &&
        Dx9Check(device.d3d->GetBackBuffer(0, 0, D3DBACKBUFFER_TYPE_MONO, &backBuffer)))
    {
        const HRESULT result = device.d3d->StretchRect(backBuffer, nullptr, texture.surface, nullptr, D3DTEXF_NONE);
        answer = result == D3DERR_DEVICELOST ? DdiResult::BUSY : SUCCEEDED(result) ? DdiResult::OK : DdiResult::FAILED;
        if (answer == DdiResult::FAILED)
        {
            LogPrint(LOG_FAILURE, "Failed to copy %u to %u.\n", static_cast<uint32_t>(device.life.displayMode.Format),
                     static_cast<uint32_t>(texture.format));
            Dx9Check(result);
        }
        backBuffer->Release();
    }
    texture.surface->Release();
    return answer;
}

DdiResult Dx9DeviceCapture(Dx9Device& device, const DdiCapture& packet)
{
    if (!ED_CHECK(device.IsMade()))
        return DdiResult::NO_DEVICE;
    if (device.life.lost)
        return DdiResult::BUSY;
    Dx9DeviceEndScene(device);
    Dx9PerfHudDraw(device);     // else only the next frame would have it
    const DdiSize size = TargetSize(device);
    if (!size.width || !size.height)
        return DdiResult::OK;

    Dx9TextureSurface read;
    const DdiResult result = device.frame.target == GR_ID_NONE
                                 ? ReadBackBuffer(device, read)
                                 : Dx9TextureGet(device, device.frame.target, Dx9TextureUse::READ_BACK, read);
    // Whoever asked is told in any case, once.
    D3DLOCKED_RECT locked = {};
    const bool readable = read.surface && SUCCEEDED(read.surface->LockRect(&locked, nullptr, D3DLOCK_READONLY));
    if (!readable)
        locked = {};
    packet.proc(packet, locked.pBits, read.format, size.width, size.height, static_cast<uint32_t>(locked.Pitch));
    if (readable)
        read.surface->UnlockRect();
    Dx9ReleaseInterface(read.surface);
    return result;
}

// --- Render target

void Dx9DeviceHoldBackBuffer(Dx9Device& device)
{
    Dx9Frame& frame = device.frame;
    if (!frame.backBuffer)
        Dx9Check(device.d3d->GetBackBuffer(0, 0, D3DBACKBUFFER_TYPE_MONO, &frame.backBuffer));
    // With a texture as the target, the device would name that one's depth buffer.
    if (!frame.depth && frame.target == GR_ID_NONE)
        Dx9Check(device.d3d->GetDepthStencilSurface(&frame.depth));
}

DdiResult Dx9DeviceSetRenderTarget(Dx9Device& device, const DdiRenderTarget& packet)
{
    if (!ED_CHECK(device.IsMade()))
        return DdiResult::NO_DEVICE;
    if (device.life.lost)
    {
        // Else the reset would bring back a target that the core has left.
        device.frame.target = GR_ID_NONE;
        return DdiResult::BUSY;
    }
    Dx9DeviceHoldBackBuffer(device);
    if (packet.texture == GR_ID_NONE)
        return TargetBackBuffer(device);
    return TargetTexture(device, packet.texture, packet.flags != 0);
}

// --- Cursor

DdiResult Dx9DeviceSetCursor(Dx9Device& device, const DdiCursor& packet)
{
    if (!(device.adapter.caps & DDI_CAP_HARDWARE))
        return DdiResult::FAILED;
    device.frame.cursorTexture = packet.texture;
    device.frame.cursorX = packet.hotSpotX;
    device.frame.cursorY = packet.hotSpotY;
    Dx9DeviceBuildCursor(device);
    return DdiResult::OK;
}

void Dx9DeviceBuildCursor(Dx9Device& device)
{
    Dx9Frame& frame = device.frame;
    SetClassLongPtr(device.window.handle, GCLP_HCURSOR, 0);
    SetCursor(nullptr);
    if (HCURSOR old = std::exchange(frame.cursor, nullptr))
        DestroyCursor(old);
    if (frame.cursorTexture == GR_ID_NONE || !g_dx9Core.textureExists(frame.cursorTexture))
        return;
    frame.cursor = MakeCursor(frame);
    SetCursor(frame.cursor);
    SetClassLongPtr(device.window.handle, GCLP_HCURSOR, reinterpret_cast<intptr_t>(frame.cursor));
}

// --- Adapter and window

DdiResult Dx9DeviceClearCaps(Dx9Device& device, const DdiDisableCaps& packet)
{
    constexpr uint32_t CLEARABLE = DDI_CAP_PIXEL_SHADERS | DDI_CAP_VERTEX_SHADERS_USED | DDI_CAP_VERTEX_SHADERS;
    ED_CHECK(packet.caps & CLEARABLE);
    uint32_t caps = packet.caps;
    if (caps & DDI_CAP_VERTEX_SHADERS)
        caps |= DDI_CAP_VERTEX_SHADERS_USED;
    device.adapter.caps &= ~caps;
    Dx9DeviceReportCaps(device);
    return DdiResult::OK;
}

void Dx9DeviceReportCaps(Dx9Device& device)
{
    const uint32_t caps = device.adapter.caps | (device.life.hasStencil ? DDI_CAP_STENCIL : 0u);
    for (uint32_t bank = 0; bank < GR_BANKS; ++bank)
        g_dx9Core.deviceSetSetting(device.id, bank, GR_SET_CAPS, caps, false);
}

DdiResult Dx9DeviceGetAdapterText(Dx9Device& device, const DdiAdapterText& packet)
{
    *packet.flag = !(device.adapter.compat & DX9_OLD_DRIVER);
    StrCopyW(packet.text, device.adapter.vendor, packet.capacity);
    return DdiResult::OK;
}

DdiResult Dx9DeviceGetWindow(Dx9Device& device, const DdiGetWindow& packet)
{
    if (!Dx9BindGetInterface())
        return DdiResult::NO_RUNTIME;
    *packet.window = device.window.handle;
    return DdiResult::OK;
}

DdiResult Dx9DeviceImeCommand(Dx9Device& device, const DdiInputMethod& packet)
{
    const HWND window = device.window.handle;
    if (!window)
        return DdiResult::OK;
    constexpr uint32_t LIST = 0;     // input methods have several, of which the game shows one
    switch (packet.operation)
    {
    case DdiImeOperation::TURN_OFF:
        ImeDisable(window);
        break;
    case DdiImeOperation::TURN_ON:
        ImeEnable(window);
        break;
    case DdiImeOperation::CLOSE_CANDIDATES:
        ImeCloseCandidates(window, LIST);
        break;
    case DdiImeOperation::SELECT_CANDIDATE:
        ImeSelectCandidate(window, LIST, packet.candidate);
        break;
    case DdiImeOperation::SELECT_PAGE:
        ImeSelectCandidatePage(window, LIST, packet.candidate);
        break;
    case DdiImeOperation::CANCEL:
        ImeCancelComposition(window);
        break;
    case DdiImeOperation::COMPLETE:
        ImeCompleteComposition(window);
        break;
    default:
        ED_FAIL("Input methods have no such operation");
    }
    return DdiResult::OK;
}

// --- Fog, haze, gamma

DdiResult Dx9DeviceSetFog(Dx9Device& device, const DdiFog& packet)
{
    Dx9Frame::Fog& fog = device.frame.fog;
    fog.enabled = packet.end != 0 && packet.end > packet.start;     // an empty span would divide by zero
    if (!fog.enabled)
        return DdiResult::OK;
    const auto [red, green, blue, alpha] = ColorFromArgb(packet.color);
    fog.argb = packet.color;
    fog.color = {red, green, blue, 1};
    fog.start = packet.start;
    fog.end = packet.end;
    fog.scale = 1 / (packet.end - packet.start);
    fog.offset = packet.end * fog.scale;
    return DdiResult::OK;
}

DdiResult Dx9DeviceSetHaze(Dx9Device& device, const DdiHaze& packet)
{
    if (device.adapter.compat & DX9_NO_HAZE)
        return DdiResult::OK;
    Dx9Frame::Haze& haze = device.frame.haze;
    haze = {};
    haze.enabled = packet.a < packet.b;
    if (!haze.enabled)
        return DdiResult::OK;
    haze.start = packet.a;
    haze.scale = 1 / (packet.b - packet.a);
    haze.halfScale = haze.scale / 2;
    haze.offset = packet.b * haze.scale;
    return DdiResult::OK;
}

void Dx9DeviceApplyGamma(Dx9Device& device)
{
    uint32_t setting = 0;
    if (!(device.adapter.caps & DDI_CAP_GAMMA) || !g_dx9Core.deviceGetSetting(device.id, GR_SET_GAMMA, &setting))
        return;
    const double exponent = setting ? GAMMA_ONE / static_cast<double>(setting) : 1;
    D3DGAMMARAMP ramp = {};
    for (size_t i = 0; i < std::size(ramp.red); ++i)
        ramp.red[i] = ramp.green[i] = ramp.blue[i] =
            static_cast<WORD>(std::pow(static_cast<double>(i) / 255, exponent) * 65535);

    // Drivers pass over a ramp that is the same as before, although a reset took its effect.
    D3DGAMMARAMP current = {};
    device.d3d->GetGammaRamp(0, &current);
    if (current == ramp)
        for (WORD* channel : {ramp.red, ramp.green, ramp.blue})
            channel[255] ^= 1;
    device.d3d->SetGammaRamp(0, D3DSGR_NO_CALIBRATION, &ramp);
}
