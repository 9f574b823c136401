#include "Graphics/Device/Dx8/Dx8Probe.h"

#include "Graphics/Device/Dx9/Dx9Int.h"

namespace
{
constexpr UINT SIDE = 4;

// An image that nobody sees needs no such help.
bool IsUsed(const Dx9Device& device)
{
    return device.probe.isOn && device.probe.target && device.window.bank != GrBank::IMAGE && !device.life.lost;
}
}

void Dx8ProbeCreate(Dx9Device& device)
{
    if (device.version->number != 8 || device.adapter.compat & DX9_NO_PROBE || !(device.adapter.caps & DDI_CAP_TARGETS))
        return;
    const D3DFORMAT format = device.adapter.compat & DX9_NO_16_BIT_TARGETS ? D3DFMT_X8R8G8B8 : D3DFMT_R5G6B5;
    Dx8Probe& probe = device.probe;
    if (FAILED(device.d3d->CreateRenderTarget(SIDE, SIDE, format, D3DMULTISAMPLE_NONE, 0, FALSE, &probe.target,
                                              nullptr)) ||
        FAILED(device.d3d->CreateOffscreenPlainSurface(SIDE, SIDE, format, D3DPOOL_SYSTEMMEM, &probe.copy, nullptr)))
        Dx8ProbeRelease(device);
}

void Dx8ProbeRelease(Dx9Device& device)
{
    Dx9ReleaseInterface(device.probe.target);
    Dx9ReleaseInterface(device.probe.copy);
}

void Dx8ProbeNoteFrame(Dx9Device& device, uint64_t milliseconds)
{
    constexpr uint64_t SLOW = 40, FAST = 28;     // between them it stays as it is
    if (milliseconds > SLOW)
        device.probe.isOn = true;
    else if (milliseconds < FAST)
        device.probe.isOn = false;
}

void Dx8ProbeDraw(Dx9Device& device)
{
    constexpr D3DCOLOR GREEN = 0xFF00FF00;
    if (!IsUsed(device))
        return;
    DdiRenderTarget current = {};
    current.texture = device.frame.target;
    current.flags = !device.frame.noDepth;
    Dx9DeviceHoldBackBuffer(device);
    Dx9Check(device.d3d->SetRenderTarget(0, device.probe.target));
    Dx9Check(device.d3d->SetDepthStencilSurface(nullptr));
    Dx9Check(device.d3d->Clear(0, nullptr, D3DCLEAR_TARGET, GREEN, 1, 0));
    Dx9DeviceSetRenderTarget(device, current);
    Dx9DeviceApplyViewport(device);
}

void Dx8ProbeRead(Dx9Device& device)
{
    if (IsUsed(device))
        Dx9Check(device.d3d->GetRenderTargetData(device.probe.target, device.probe.copy));
}
