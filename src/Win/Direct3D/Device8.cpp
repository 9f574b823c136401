// What only Direct3D 8 has, on the objects of 9.
#include "Win/Direct3D/Device.h"

#include <optional>

namespace
{
constexpr DWORD NUMBERS = 0xFFFF;     // of a register in a layout
constexpr DWORD TEXCOORDS = 7;        // the register of the first ones
constexpr DWORD REGISTERS = 15;

// What each register of a vertex shader is for. They have no names of their own there, but 9 finds them by these.
D3DVERTEXELEMENT9 ElementOf(DWORD number, D3DDECLTYPE type, WORD offset)
{
    constexpr struct
    {
        D3DDECLUSAGE usage;
        BYTE index;
    } USES[TEXCOORDS] = {{D3DDECLUSAGE_POSITION, 0}, {D3DDECLUSAGE_BLENDWEIGHT, 0}, {D3DDECLUSAGE_BLENDINDICES, 0},
                         {D3DDECLUSAGE_NORMAL, 0},   {D3DDECLUSAGE_PSIZE, 0},       {D3DDECLUSAGE_COLOR, 0},
                         {D3DDECLUSAGE_COLOR, 1}};
    if (number >= TEXCOORDS)
        return {0, offset, type, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_TEXCOORD, static_cast<BYTE>(number - TEXCOORDS)};
    return {0, offset, type, D3DDECLMETHOD_DEFAULT, USES[number].usage, USES[number].index};
}

struct Layout
{
    std::vector<D3DVERTEXELEMENT9> elements;
    std::vector<DWORD> declarations;     // for the shader's code
};

// Nothing when it isn't one stream of known registers.
std::optional<Layout> ReadLayout(const DWORD* tokens)
{
    constexpr WORD SIZES[] = {4, 8, 12, 16, 4, 4};
    if (*tokens++ != D3DVSD_STREAM(0))
        return {};
    Layout layout;
    WORD offset = 0;
    DWORD seen = 0;
    for (; *tokens != D3DVSD_END; ++tokens)
    {
        const DWORD number = *tokens & NUMBERS;
        const auto type = static_cast<D3DDECLTYPE>(*tokens >> 16 & 0xF);
        if (number >= REGISTERS || type >= std::size(SIZES) || *tokens != D3DVSD_REG(number, type) ||
            seen >> number & 1)
            return {};
        seen |= 1u << number;
        const D3DVERTEXELEMENT9 element = ElementOf(number, type, offset);
        layout.elements.push_back(element);
        layout.declarations.insert(layout.declarations.end(), {SHD_DCL, ShdUsage(element.Usage, element.UsageIndex),
                                                               ShdDestination(SHD_REG_INPUT, number)});
        offset = static_cast<WORD>(offset + SIZES[type]);
    }
    if (layout.elements.empty())
        return {};
    return layout;
}
}

HRESULT GfxDevice::CreateVertexShader(const DWORD* layout, const DWORD* code, DWORD* shader, DWORD)
{
    const std::optional<Layout> known = layout ? ReadLayout(layout) : std::nullopt;
    if (!known || !shader || (code && *code != D3DVS_VERSION(1, 1)))
        return D3DERR_INVALIDCALL;
    NumberedVertexShader made;
    if (code)
    {
        std::vector<DWORD> declared(code, code + ShdTokenCount(code));
        declared.insert(declared.begin() + 1, known->declarations.begin(), known->declarations.end());
        IDirect3DVertexShader9* created = nullptr;
        if (const HRESULT result = CreateVertexShader(declared.data(), &created))
            return result;
        made.shader = static_cast<GfxVertexShader*>(created);
        created->Release();
    }
    made.layout = new GfxVertexDeclaration(known->elements);
    *shader = m_nextNumber;
    m_nextNumber += 2;
    m_numberedVertexShaders[*shader] = std::move(made);
    return D3D_OK;
}

HRESULT GfxDevice::SetVertexShader(DWORD shader)
{
    if (shader % 2 == 0)
    {
        const HRESULT result = SetVertexShader(nullptr);
        return result ? result : SetFVF(shader);
    }
    const auto found = m_numberedVertexShaders.find(shader);
    if (found == m_numberedVertexShaders.end())
        return D3DERR_INVALIDCALL;
    const HRESULT result = SetVertexShader(found->second.shader.Get());
    return result ? result : SetVertexDeclaration(found->second.layout.Get());
}

HRESULT GfxDevice::DeleteVertexShader(DWORD shader)
{
    return m_numberedVertexShaders.erase(shader) ? D3D_OK : D3DERR_INVALIDCALL;
}

HRESULT GfxDevice::CreatePixelShader(const DWORD* code, DWORD* shader)
{
    if (!code || !shader || *code < D3DPS_VERSION(1, 0) || *code > D3DPS_VERSION(1, 3))
        return D3DERR_INVALIDCALL;
    IDirect3DPixelShader9* created = nullptr;
    if (const HRESULT result = CreatePixelShader(code, &created))
        return result;
    *shader = m_nextNumber;
    m_nextNumber += 2;
    m_numberedPixelShaders[*shader] = static_cast<GfxPixelShader*>(created);
    created->Release();
    return D3D_OK;
}

HRESULT GfxDevice::SetPixelShader(DWORD shader)
{
    if (shader == 0)
        return SetPixelShader(nullptr);
    const auto found = m_numberedPixelShaders.find(shader);
    return found == m_numberedPixelShaders.end() ? D3DERR_INVALIDCALL : SetPixelShader(found->second.Get());
}

HRESULT GfxDevice::DeletePixelShader(DWORD shader)
{
    return m_numberedPixelShaders.erase(shader) ? D3D_OK : D3DERR_INVALIDCALL;
}

// Stages become one program here, whatever they do.
HRESULT GfxDevice::ValidateDevice(DWORD* passes)
{
    if (!passes)
        return D3DERR_INVALIDCALL;
    *passes = 1;
    return Fault(GfxCall::VALIDATE_DEVICE);
}
