#include "Win/Direct3D/Faults.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <cstdlib>
#include <string_view>
#include <utility>

bool g_gfxFaultsDue = false;
bool g_gfxLimited = false;

namespace
{
struct Fault
{
    HRESULT result;
    int count;
    int skip;
    int between = 0;     // calls until it happens once more; 0: never
};

constinit std::array<Fault, static_cast<size_t>(GfxCall::COUNT)> s_faults{};

constexpr std::string_view NAMES[] = {
    "GetAdapterIdentifier",
    "GetDeviceCaps",
    "CheckFormat",
    "CheckMultisample",
    "EnumAdapterModes",
    "CreateDevice",
    "TestCooperativeLevel",
    "Reset",
    "GetDisplayMode",
    "BeginScene",
    "EndScene",
    "Clear",
    "Present",
    "GetBackBuffer",
    "GetDepthStencilSurface",
    "SetRenderTarget",
    "SetDepthStencilSurface",
    "CreateRenderTarget",
    "CreateDepthStencilSurface",
    "CreateOffscreenPlainSurface",
    "GetRenderTargetData",
    "StretchRect",
    "SetViewport",
    "CreateTexture",
    "CreateCubeTexture",
    "GetSurfaceLevel",
    "LockTexture",
    "UpdateTexture",
    "CreateVertexBuffer",
    "CreateIndexBuffer",
    "LockBuffer",
    "CreateVertexDeclaration",
    "CreateVertexShader",
    "CreatePixelShader",
    "SetState",
    "SetTexture",
    "SetShader",
    "SetVertices",
    "Draw",
    "ValidateDevice",
};
static_assert(std::size(NAMES) == static_cast<size_t>(GfxCall::COUNT));
}

void GfxFailNext(GfxCall call, HRESULT result, int count, int skip)
{
    s_faults[static_cast<size_t>(call)] = {result, count, skip};
    g_gfxFaultsDue = true;
}

void GfxFailNothing()
{
    s_faults = {};
    g_gfxFaultsDue = false;
}

void GfxLimitVertexShaders(bool limited)
{
    g_gfxLimited = limited;
}

void GfxFailFromEnvironment()
{
    static bool s_read = false;
    const char* text = std::exchange(s_read, true) ? nullptr : std::getenv("KY_D3D_FAIL");
    if (!text)
        return;
    char name[64] = "";
    unsigned result = 0;
    int count = 1, skip = 0, between = 0;
    const int parts = std::sscanf(text, "%63[^:]:%x:%d:%d:%d", name, &result, &count, &skip, &between);
    const auto call = std::ranges::find(NAMES, name);
    if (parts >= 2 && call != std::end(NAMES))
    {
        GfxFailNext(static_cast<GfxCall>(call - NAMES), static_cast<HRESULT>(result), count, skip);
        s_faults[static_cast<size_t>(call - NAMES)].between = between;
    }
    else
        std::fprintf(stderr, "KY_D3D_FAIL isn't CALL:RESULT[:COUNT[:SKIP[:BETWEEN]]]: %s\n", text);
}

HRESULT GfxTakeFault(GfxCall call)
{
    Fault& fault = s_faults[static_cast<size_t>(call)];
    if (fault.count == 0)
        return D3D_OK;
    if (fault.skip > 0)
    {
        --fault.skip;
        return D3D_OK;
    }
    const HRESULT result = fault.result;
    if (--fault.count == 0 && fault.between)
        fault = {result, 1, fault.between, fault.between};
    return result;
}
