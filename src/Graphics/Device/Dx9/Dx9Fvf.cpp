#include "Graphics/Core/GrFvf.h"
#include "Graphics/Device/Dx9/Dx9Int.h"

namespace
{
struct FormatRow
{
    GrFvf core;
    uint32_t device;
};
constexpr FormatRow FORMATS[] = {
    {GR_FVF_POSITION | GR_FVF_MATRIX_INDEX, D3DFVF_XYZB1 | D3DFVF_LASTBETA_D3DCOLOR},
    {GR_FVF_POSITION, D3DFVF_XYZ},
    {GR_FVF_NORMAL, D3DFVF_NORMAL},
    {GR_FVF_TANGENT, DX9_FVF_TANGENT},
    {GR_FVF_BINORMAL, DX9_FVF_BINORMAL},
    {GR_FVF_COLOR, D3DFVF_DIFFUSE},
    {GR_FVF_PACKED_FRAME, DX9_FVF_PACKED_FRAME},
};
constexpr GrFvf FRAME = GR_FVF_NORMAL | GR_FVF_TANGENT | GR_FVF_BINORMAL;
constexpr uint32_t DEVICE_FRAME = D3DFVF_NORMAL | DX9_FVF_TANGENT | DX9_FVF_BINORMAL;

// Collects the elements of a declaration; each follows the one before.
class Elements
{
public:
    void Add(D3DDECLTYPE type, D3DDECLUSAGE usage, BYTE index = 0)
    {
        m_elements[m_count++] = {0, m_offset, type, D3DDECLMETHOD_DEFAULT, usage, index};
        m_offset = static_cast<WORD>(m_offset + (type == D3DDECLTYPE_FLOAT3 ? 12 : type == D3DDECLTYPE_FLOAT2 ? 8 : 4));
    }
    const D3DVERTEXELEMENT9* End()
    {
        m_elements[m_count] = D3DDECL_END;
        return m_elements;
    }

private:
    D3DVERTEXELEMENT9 m_elements[20];     // eight texture coordinates, nine others at most, and the end
    size_t m_count = 0;
    WORD m_offset = 0;
};

IDirect3DVertexDeclaration9* Declare(Dx9Device& device, uint32_t format)
{
    Elements elements;
    elements.Add(D3DDECLTYPE_FLOAT3, D3DDECLUSAGE_POSITION);
    if ((format & D3DFVF_POSITION_MASK) == D3DFVF_XYZB1)
        elements.Add(D3DDECLTYPE_D3DCOLOR, D3DDECLUSAGE_BLENDINDICES);     // as in formats without a declaration
    if (format & D3DFVF_NORMAL)
        elements.Add(D3DDECLTYPE_FLOAT3, D3DDECLUSAGE_NORMAL);
    if (format & D3DFVF_DIFFUSE)
        elements.Add(D3DDECLTYPE_D3DCOLOR, D3DDECLUSAGE_COLOR);
    if (format & DX9_FVF_TANGENT)
        elements.Add(D3DDECLTYPE_FLOAT3, D3DDECLUSAGE_TANGENT);
    if (format & DX9_FVF_BINORMAL)
        elements.Add(D3DDECLTYPE_FLOAT3, D3DDECLUSAGE_BINORMAL);
    if (format & DX9_FVF_PACKED_FRAME)
        for (const D3DDECLUSAGE usage : {D3DDECLUSAGE_NORMAL, D3DDECLUSAGE_TANGENT, D3DDECLUSAGE_BINORMAL})
            elements.Add(D3DDECLTYPE_D3DCOLOR, usage);
    const uint32_t sets = (format & D3DFVF_TEXCOUNT_MASK) >> D3DFVF_TEXCOUNT_SHIFT;
    for (uint32_t set = 0; set < sets; ++set)
        elements.Add(D3DDECLTYPE_FLOAT2, D3DDECLUSAGE_TEXCOORD, static_cast<BYTE>(set));

    IDirect3DVertexDeclaration9* declaration = nullptr;
    return SUCCEEDED(device.d3d->CreateVertexDeclaration(elements.End(), &declaration)) ? declaration : nullptr;
}
}

uint32_t Dx9FvfFromCore(GrFvf format)
{
    ED_CHECK(!(format & GR_FVF_PACKED_FRAME) || !(format & FRAME));
    uint32_t result = GrFvfGetTexCoordSets(format) << D3DFVF_TEXCOUNT_SHIFT;
    format &= (1u << GR_FVF_TEXCOORD_SHIFT) - 1;
    for (const FormatRow& row : FORMATS)
        if ((format & row.core) == row.core)
        {
            result |= row.device;
            format &= ~row.core;
        }
    ED_CHECK(format == 0);
    return result;
}

void Dx9FvfSetVertexFormat(Dx9Device& device, uint32_t format)
{
    if (!(format & DX9_FVF_DECLARED))
    {
        Dx9Check(device.d3d->SetFVF(format));
        return;
    }
    if (!ED_CHECK(!(format & DX9_FVF_PACKED_FRAME) || !(format & DEVICE_FRAME)))
        return;
    Dx9Declaration* known = device.declarations.cache.Find(format);
    if (!known)
    {
        IDirect3DVertexDeclaration9* declaration = Declare(device, format);
        if (!declaration)
            return;
        known = new Dx9Declaration{format, declaration, {}};
        device.declarations.cache.Insert(*known);
    }
    Dx9Check(device.d3d->SetVertexDeclaration(known->declaration));
}

void Dx9FvfReleaseDeclarations(Dx9Device& device)
{
    for (Dx9Declaration& known : device.declarations.cache)
    {
        known.declaration->Release();
        delete &known;
    }
}
