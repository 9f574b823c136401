// Direct3D 8, where it differs from 9: shaders are numbers, a vertex shader brings the layout of its vertices along, and
// adapters can do less. Everything else is declared once, in Direct3D9.h.
#pragma once

#include "Win/Direct3D9.h"

constexpr bool WIN_HAS_DIRECT3D_8 = true;
constexpr UINT D3D_SDK_VERSION_8 = 120;

// Draws are moved towards the eye, by 0 to 16 steps that are just enough to lie over what has the same depth.
constexpr auto D3DRS_ZBIAS = static_cast<D3DRENDERSTATETYPE>(47);

// The layout of vertices: the stream, what each register of the shader reads from it, in their order there, and the end.
constexpr DWORD D3DVSD_STREAM(DWORD stream)
{
    return 0x20000000 | stream;
}
constexpr DWORD D3DVSD_REG(DWORD number, D3DDECLTYPE type)
{
    return 0x40000000 | DWORD{type} << 16 | number;
}
constexpr DWORD D3DVSD_END = 0xFFFFFFFF;

struct IDirect3DDevice8 : IDirect3DDevice9
{
    using IDirect3DDevice9::CreatePixelShader;
    using IDirect3DDevice9::CreateVertexShader;
    using IDirect3DDevice9::SetPixelShader;
    using IDirect3DDevice9::SetVertexShader;

    // Shaders are odd numbers; an even one given to SetVertexShader is a vertex format, and 0 for pixels is none.
    virtual HRESULT CreateVertexShader(const DWORD* layout, const DWORD* code, DWORD* shader, DWORD usage) = 0;
    virtual HRESULT SetVertexShader(DWORD shader) = 0;
    virtual HRESULT DeleteVertexShader(DWORD shader) = 0;
    virtual HRESULT CreatePixelShader(const DWORD* code, DWORD* shader) = 0;
    virtual HRESULT SetPixelShader(DWORD shader) = 0;
    virtual HRESULT DeletePixelShader(DWORD shader) = 0;

    HRESULT SetVertexShaderConstant(DWORD first, const float* values, DWORD count)
    {
        return SetVertexShaderConstantF(first, values, count);
    }
    HRESULT SetPixelShaderConstant(DWORD first, const float* values, DWORD count)
    {
        return SetPixelShaderConstantF(first, values, count);
    }

    // In how many passes the texture stages can be drawn as they are set.
    virtual HRESULT ValidateDevice(DWORD* passes) = 0;

protected:
    ~IDirect3DDevice8() = default;
};

// Its devices are IDirect3DDevice8. Null for another version than D3D_SDK_VERSION_8, or where 9 is missing too.
IDirect3D9* Direct3DCreate8(UINT sdkVersion);
