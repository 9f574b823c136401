// Direct3D 8 as the client sees it, which is version 9 with shaders that are numbers. The system's own interfaces of 8
// have no such relation, so no device is ever one of these here.
#pragma once

#include "Win/Direct3D9.h"

constexpr bool WIN_HAS_DIRECT3D_8 = false;
constexpr UINT D3D_SDK_VERSION_8 = 120;
constexpr auto D3DRS_ZBIAS = static_cast<D3DRENDERSTATETYPE>(47);

#undef D3DVSD_STREAM
#undef D3DVSD_REG
#undef D3DVSD_END
constexpr DWORD D3DVSD_STREAM(DWORD stream)
{
    return 0x20000000 | stream;
}
constexpr DWORD D3DVSD_REG(DWORD number, DWORD type)
{
    return 0x40000000 | type << 16 | number;
}
constexpr DWORD D3DVSD_END = 0xFFFFFFFF;

struct IDirect3DDevice8 : IDirect3DDevice9
{
    using IDirect3DDevice9::CreatePixelShader;
    using IDirect3DDevice9::CreateVertexShader;
    using IDirect3DDevice9::SetPixelShader;
    using IDirect3DDevice9::SetVertexShader;

    virtual HRESULT CreateVertexShader(const DWORD* layout, const DWORD* code, DWORD* shader, DWORD usage) = 0;
    virtual HRESULT SetVertexShader(DWORD shader) = 0;
    virtual HRESULT DeleteVertexShader(DWORD shader) = 0;
    virtual HRESULT CreatePixelShader(const DWORD* code, DWORD* shader) = 0;
    virtual HRESULT SetPixelShader(DWORD shader) = 0;
    virtual HRESULT DeletePixelShader(DWORD shader) = 0;
    virtual HRESULT ValidateDevice(DWORD* passes) = 0;
};
