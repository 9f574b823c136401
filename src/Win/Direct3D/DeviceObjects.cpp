#include "Win/Direct3D/Device.h"

#include <algorithm>
#include <bit>

namespace
{
// Clears an out-parameter; false when there is none, or when a shared handle is asked for.
template <typename T>
bool Ready(T** out, const HANDLE* shared = nullptr)
{
    if (out)
        *out = nullptr;
    return out && !shared;
}

// Hands a new object out with its first reference, once its memory is there.
template <typename Object, typename Interface>
HRESULT HandOut(Object* object, Interface** out)
{
    object->AddRef();
    const HRESULT result = object->Allocate();
    if (result == D3D_OK)
        *out = object;
    else
        object->Release();
    return result;
}

GLsizei Samples(D3DMULTISAMPLE_TYPE type)
{
    return type < D3DMULTISAMPLE_2_SAMPLES ? 0 : static_cast<GLsizei>(type);
}

std::vector<D3DVERTEXELEMENT9> ElementsOf(DWORD fvf)
{
    std::vector<D3DVERTEXELEMENT9> elements;
    WORD offset = 0;
    const auto add = [&](D3DDECLTYPE type, WORD size, D3DDECLUSAGE usage, UINT index = 0)
    {
        elements.push_back({0, offset, type, D3DDECLMETHOD_DEFAULT, usage, static_cast<BYTE>(index)});
        offset = static_cast<WORD>(offset + size);
    };
    const DWORD position = fvf & D3DFVF_POSITION_MASK;
    if (position == D3DFVF_XYZRHW)
        add(D3DDECLTYPE_FLOAT4, 16, D3DDECLUSAGE_POSITIONT);
    else
        add(D3DDECLTYPE_FLOAT3, 12, D3DDECLUSAGE_POSITION);
    if (position == D3DFVF_XYZB1)
        add(fvf & D3DFVF_LASTBETA_UBYTE4     ? D3DDECLTYPE_UBYTE4
            : fvf & D3DFVF_LASTBETA_D3DCOLOR ? D3DDECLTYPE_D3DCOLOR
                                             : D3DDECLTYPE_FLOAT1,
            4,
            fvf & (D3DFVF_LASTBETA_UBYTE4 | D3DFVF_LASTBETA_D3DCOLOR) ? D3DDECLUSAGE_BLENDINDICES
                                                                      : D3DDECLUSAGE_BLENDWEIGHT);
    if (fvf & D3DFVF_NORMAL)
        add(D3DDECLTYPE_FLOAT3, 12, D3DDECLUSAGE_NORMAL);
    if (fvf & D3DFVF_DIFFUSE)
        add(D3DDECLTYPE_D3DCOLOR, 4, D3DDECLUSAGE_COLOR);
    if (fvf & D3DFVF_SPECULAR)
        add(D3DDECLTYPE_D3DCOLOR, 4, D3DDECLUSAGE_COLOR, 1);
    for (UINT i = 0; i < (fvf & D3DFVF_TEXCOUNT_MASK) >> D3DFVF_TEXCOUNT_SHIFT; ++i)
        add(D3DDECLTYPE_FLOAT2, 8, D3DDECLUSAGE_TEXCOORD, i);
    return elements;
}

// What the client can ask for: depth buffers are surfaces only, and targets live in the default pool.
bool GoodTexture(const GfxFormat* format, DWORD usage, D3DPOOL pool)
{
    const bool target = usage & D3DUSAGE_RENDERTARGET;
    return format && format->texture && pool <= D3DPOOL_SYSTEMMEM && !(usage & D3DUSAGE_DEPTHSTENCIL) &&
           (!target || (format->target && pool == D3DPOOL_DEFAULT));
}

constexpr DWORD KNOWN_FVF = D3DFVF_POSITION_MASK | D3DFVF_NORMAL | D3DFVF_DIFFUSE | D3DFVF_SPECULAR |
                            D3DFVF_TEXCOUNT_MASK | D3DFVF_LASTBETA_UBYTE4 | D3DFVF_LASTBETA_D3DCOLOR;
}

// --- Targets

HRESULT GfxDevice::GetBackBuffer(UINT swapChain, UINT backBuffer, D3DBACKBUFFER_TYPE, IDirect3DSurface9** surface)
{
    if (!Ready(surface) || swapChain != 0 || backBuffer != 0 || !m_backBuffer)
        return D3DERR_INVALIDCALL;
    if (const HRESULT fault = Fault(GfxCall::GET_BACK_BUFFER))
        return fault;
    *surface = m_backBuffer.Get();
    (*surface)->AddRef();
    return D3D_OK;
}

HRESULT GfxDevice::GetDepthStencilSurface(IDirect3DSurface9** surface)
{
    if (!Ready(surface))
        return D3DERR_INVALIDCALL;
    if (const HRESULT fault = Fault(GfxCall::GET_DEPTH_STENCIL_SURFACE))
        return fault;
    if (!m_depth)
        return D3DERR_NOTFOUND;
    *surface = m_depth.Get();
    (*surface)->AddRef();
    return D3D_OK;
}

HRESULT GfxDevice::SetRenderTarget(DWORD index, IDirect3DSurface9* surface)
{
    if (const HRESULT fault = Fault(GfxCall::SET_RENDER_TARGET))
        return fault;
    auto* target = static_cast<GfxSurface*>(surface);
    if (index != 0 || !target || !(target->desc.Usage & D3DUSAGE_RENDERTARGET))
        return D3DERR_INVALIDCALL;
    m_target = target;
    m_targetChanged = true;
    const D3DVIEWPORT9 whole = {0, 0, target->desc.Width, target->desc.Height, 0, 1};
    return SetViewport(&whole);
}

HRESULT GfxDevice::SetDepthStencilSurface(IDirect3DSurface9* surface)
{
    if (const HRESULT fault = Fault(GfxCall::SET_DEPTH_STENCIL_SURFACE))
        return fault;
    auto* depth = static_cast<GfxSurface*>(surface);
    if (depth && !(depth->desc.Usage & D3DUSAGE_DEPTHSTENCIL))
        return D3DERR_INVALIDCALL;
    m_depth = depth;
    m_targetChanged = true;
    m_dirty |= DIRTY_DEPTH | DIRTY_STENCIL | DIRTY_RASTER;     // the depth bias is in units of the buffer's precision
    return D3D_OK;
}

// Makes the drawing framebuffer the one that is drawn into, with the target and the depth buffer of now.
bool GfxDevice::ApplyTarget()
{
    if (!m_targetChanged)
        return true;
    if (!m_target)
        return false;
    glBindFramebuffer(GL_FRAMEBUFFER, m_drawFramebuffer);
    const GfxAttachment& color = m_target->attachment;
    if (color.target == GL_RENDERBUFFER)
        glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_RENDERBUFFER, color.name);
    else
        glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, color.target, color.name, color.level);
    const GLuint depth = m_depth ? m_depth->attachment.name : 0;
    const bool stencil = m_depth && m_depth->format.external == GL_DEPTH_STENCIL;
    glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_RENDERBUFFER, depth);
    glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_STENCIL_ATTACHMENT, GL_RENDERBUFFER, stencil ? depth : 0);
    m_targetChanged = glCheckFramebufferStatus(GL_FRAMEBUFFER) != GL_FRAMEBUFFER_COMPLETE;
    return !m_targetChanged;
}

void GfxDevice::BindForCopy(GLenum kind, const GfxSurface* surface)
{
    glBindFramebuffer(kind, m_copyFramebuffers[kind == GL_DRAW_FRAMEBUFFER]);
    const GfxAttachment& color = surface->attachment;
    if (color.target == GL_RENDERBUFFER)
        glFramebufferRenderbuffer(kind, GL_COLOR_ATTACHMENT0, GL_RENDERBUFFER, color.name);
    else
        glFramebufferTexture2D(kind, GL_COLOR_ATTACHMENT0, color.target, color.name, color.level);
    m_targetChanged = true;
}

HRESULT GfxDevice::SetViewport(const D3DVIEWPORT9* viewport)
{
    if (const HRESULT fault = Fault(GfxCall::SET_VIEWPORT))
        return fault;
    if (!viewport || !m_target || viewport->Width == 0 || viewport->Height == 0 || viewport->X > m_target->desc.Width ||
        viewport->Width > m_target->desc.Width - viewport->X || viewport->Y > m_target->desc.Height ||
        viewport->Height > m_target->desc.Height - viewport->Y)
        return D3DERR_INVALIDCALL;
    m_viewport = *viewport;
    m_dirty |= DIRTY_VIEWPORT;
    return D3D_OK;
}

HRESULT GfxDevice::SetClipPlane(DWORD index, const float* plane)
{
    if (const HRESULT fault = Fault(GfxCall::SET_STATE))
        return fault;
    if (index >= 6 || !plane)
        return D3DERR_INVALIDCALL;
    m_deviceConstants.Set(GFX_CLIP_PLANES + index, plane[0], plane[1], plane[2], plane[3]);
    return D3D_OK;
}

// --- Surfaces

bool GfxDevice::Fits(UINT width, UINT height) const
{
    const UINT largest = static_cast<UINT>(m_gl->Limits().size);
    return width > 0 && height > 0 && width <= largest && height <= largest;
}

HRESULT GfxDevice::CreateRenderTarget(UINT width, UINT height, D3DFORMAT format, D3DMULTISAMPLE_TYPE multisample, DWORD,
                                      BOOL lockable, IDirect3DSurface9** surface, HANDLE* shared)
{
    const GfxFormat* known = GfxFindFormat(format);
    if (!Ready(surface, shared) || !Fits(width, height) || lockable || Samples(multisample) > m_gl->Limits().samples ||
        !known || !known->surface || known->Depth())
        return D3DERR_INVALIDCALL;
    if (const HRESULT fault = Fault(GfxCall::CREATE_RENDER_TARGET))
        return fault;
    HRESULT result;
    *surface = GfxOwnSurface::Create(
        *this, *known,
        {format, D3DRTYPE_SURFACE, D3DUSAGE_RENDERTARGET, D3DPOOL_DEFAULT, multisample, 0, width, height}, result);
    return result;
}

HRESULT GfxDevice::CreateDepthStencilSurface(UINT width, UINT height, D3DFORMAT format, D3DMULTISAMPLE_TYPE multisample,
                                             DWORD, BOOL, IDirect3DSurface9** surface, HANDLE* shared)
{
    const GfxFormat* known = GfxFindFormat(format);
    if (!Ready(surface, shared) || !Fits(width, height) || Samples(multisample) > m_gl->Limits().samples || !known ||
        !known->Depth())
        return D3DERR_INVALIDCALL;
    if (const HRESULT fault = Fault(GfxCall::CREATE_DEPTH_STENCIL_SURFACE))
        return fault;
    HRESULT result;
    *surface = GfxOwnSurface::Create(
        *this, *known,
        {format, D3DRTYPE_SURFACE, D3DUSAGE_DEPTHSTENCIL, D3DPOOL_DEFAULT, multisample, 0, width, height}, result);
    return result;
}

HRESULT GfxDevice::CreateOffscreenPlainSurface(UINT width, UINT height, D3DFORMAT format, D3DPOOL pool,
                                               IDirect3DSurface9** surface, HANDLE* shared)
{
    const GfxFormat* known = GfxFindFormat(format);
    if (!Ready(surface, shared) || !Fits(width, height) || pool != D3DPOOL_SYSTEMMEM || !known || known->Depth())
        return D3DERR_INVALIDCALL;
    if (const HRESULT fault = Fault(GfxCall::CREATE_OFFSCREEN_PLAIN_SURFACE))
        return fault;
    HRESULT result;
    *surface = GfxOwnSurface::Create(
        *this, *known, {format, D3DRTYPE_SURFACE, 0, pool, D3DMULTISAMPLE_NONE, 0, width, height}, result);
    return result;
}

HRESULT GfxDevice::GetRenderTargetData(IDirect3DSurface9* target, IDirect3DSurface9* systemMemory)
{
    if (const HRESULT fault = Fault(GfxCall::GET_RENDER_TARGET_DATA))
        return fault;
    if (m_lost)
        return D3DERR_DEVICELOST;
    auto* from = static_cast<GfxSurface*>(target);
    auto* to = static_cast<GfxSurface*>(systemMemory);
    if (!from || !to || !(from->desc.Usage & D3DUSAGE_RENDERTARGET) || to->desc.Pool != D3DPOOL_SYSTEMMEM ||
        from->desc.MultiSampleType != D3DMULTISAMPLE_NONE || from->desc.Width != to->desc.Width ||
        from->desc.Height != to->desc.Height || &from->format != &to->format)
        return D3DERR_INVALIDCALL;
    D3DLOCKED_RECT locked;
    if (const HRESULT result = to->LockRect(&locked, nullptr, 0))
        return result;
    m_gl->Use();
    BindForCopy(GL_READ_FRAMEBUFFER, from);
    glReadPixels(0, 0, static_cast<GLsizei>(from->desc.Width), static_cast<GLsizei>(from->desc.Height),
                 from->format.external, from->format.type, locked.pBits);
    return to->UnlockRect();
}

HRESULT GfxDevice::StretchRect(IDirect3DSurface9* source, const RECT* sourceRect, IDirect3DSurface9* destination,
                               const RECT* destinationRect, D3DTEXTUREFILTERTYPE filter)
{
    if (const HRESULT fault = Fault(GfxCall::STRETCH_RECT))
        return fault;
    auto* from = static_cast<GfxSurface*>(source);
    auto* to = static_cast<GfxSurface*>(destination);
    if (!from || !to || from == to || !(from->desc.Usage & to->desc.Usage & D3DUSAGE_RENDERTARGET))
        return D3DERR_INVALIDCALL;
    const auto whole = [](const GfxSurface* surface) {
        return RECT{0, 0, static_cast<LONG>(surface->desc.Width), static_cast<LONG>(surface->desc.Height)};
    };
    const auto inside = [](const RECT& rect, const RECT& limits)
    {
        return rect.left >= 0 && rect.top >= 0 && rect.left < rect.right && rect.top < rect.bottom &&
               rect.right <= limits.right && rect.bottom <= limits.bottom;
    };
    const RECT a = sourceRect ? *sourceRect : whole(from), b = destinationRect ? *destinationRect : whole(to);
    if (!inside(a, whole(from)) || !inside(b, whole(to)))
        return D3DERR_INVALIDCALL;

    const bool sameSize = a.right - a.left == b.right - b.left && a.bottom - a.top == b.bottom - b.top;
    const bool sameSamples = from->desc.MultiSampleType == to->desc.MultiSampleType;
    if (to->desc.MultiSampleType != D3DMULTISAMPLE_NONE && (!sameSize || !sameSamples || &from->format != &to->format))
        return D3DERR_INVALIDCALL;

    // Samples can only be resolved at their own size and in their own format: then another copy does the rest.
    const bool resolves = !sameSamples;
    if (resolves && (!sameSize || &from->format != &to->format))
    {
        IDirect3DSurface9* between = nullptr;
        HRESULT result = CreateRenderTarget(from->desc.Width, from->desc.Height, from->desc.Format, D3DMULTISAMPLE_NONE,
                                            0, FALSE, &between, nullptr);
        if (result != D3D_OK)
            return result;
        result = StretchRect(source, nullptr, between, nullptr, D3DTEXF_NONE);
        if (result == D3D_OK)
            result = StretchRect(between, sourceRect, destination, destinationRect, filter);
        between->Release();
        return result;
    }

    m_gl->Use();
    BindForCopy(GL_READ_FRAMEBUFFER, from);
    BindForCopy(GL_DRAW_FRAMEBUFFER, to);
    glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
    m_held.colorMask = 0xF;
    m_dirty |= DIRTY_BLEND;
    glBlitFramebuffer(a.left, a.top, a.right, a.bottom, b.left, b.top, b.right, b.bottom, GL_COLOR_BUFFER_BIT,
                      filter == D3DTEXF_LINEAR && !sameSize ? GL_LINEAR : GL_NEAREST);
    return D3D_OK;
}

// --- Textures and buffers

HRESULT GfxDevice::CreateTexture(UINT width, UINT height, UINT levels, DWORD usage, D3DFORMAT format, D3DPOOL pool,
                                 IDirect3DTexture9** texture, HANDLE* shared)
{
    const GfxFormat* known = GfxFindFormat(format);
    const UINT all = static_cast<UINT>(std::bit_width(std::max(width, height)));
    if (!Ready(texture, shared) || !Fits(width, height) || levels > all || !GoodTexture(known, usage, pool))
        return D3DERR_INVALIDCALL;
    if (const HRESULT fault = Fault(GfxCall::CREATE_TEXTURE))
        return fault;
    return HandOut(new GfxTexture2D(*this, *known, D3DRTYPE_TEXTURE, width, height, levels ? levels : all, usage, pool),
                   texture);
}

HRESULT GfxDevice::CreateCubeTexture(UINT edge, UINT levels, DWORD usage, D3DFORMAT format, D3DPOOL pool,
                                     IDirect3DCubeTexture9** texture, HANDLE* shared)
{
    const GfxFormat* known = GfxFindFormat(format);
    const UINT all = static_cast<UINT>(std::bit_width(edge));
    if (!Ready(texture, shared) || !Fits(edge, edge) || levels > all || !GoodTexture(known, usage, pool))
        return D3DERR_INVALIDCALL;
    if (const HRESULT fault = Fault(GfxCall::CREATE_CUBE_TEXTURE))
        return fault;
    return HandOut(
        new GfxTextureCube(*this, *known, D3DRTYPE_CUBETEXTURE, edge, edge, levels ? levels : all, usage, pool),
        texture);
}

HRESULT GfxDevice::UpdateTexture(IDirect3DBaseTexture9* source, IDirect3DBaseTexture9* destination)
{
    if (const HRESULT fault = Fault(GfxCall::UPDATE_TEXTURE))
        return fault;
    GfxTexture* from = GfxTextureOf(source);
    GfxTexture* to = GfxTextureOf(destination);
    return from && to ? to->UpdateFrom(*from) : D3DERR_INVALIDCALL;
}

HRESULT GfxDevice::CreateVertexBuffer(UINT length, DWORD usage, DWORD, D3DPOOL pool, IDirect3DVertexBuffer9** buffer,
                                      HANDLE* shared)
{
    if (!Ready(buffer, shared) || length == 0 || pool > D3DPOOL_SYSTEMMEM)
        return D3DERR_INVALIDCALL;
    if (const HRESULT fault = Fault(GfxCall::CREATE_VERTEX_BUFFER))
        return fault;
    return HandOut(new GfxVertexBuffer(*this, length, usage, pool), buffer);
}

HRESULT GfxDevice::CreateIndexBuffer(UINT length, DWORD usage, D3DFORMAT format, D3DPOOL pool,
                                     IDirect3DIndexBuffer9** buffer, HANDLE* shared)
{
    if (!Ready(buffer, shared) || length == 0 || pool > D3DPOOL_SYSTEMMEM || format != D3DFMT_INDEX16)
        return D3DERR_INVALIDCALL;
    if (const HRESULT fault = Fault(GfxCall::CREATE_INDEX_BUFFER))
        return fault;
    return HandOut(new GfxIndexBuffer(*this, length, usage, pool), buffer);
}

// --- Shaders and vertices

HRESULT GfxDevice::CreateVertexShader(const DWORD* code, IDirect3DVertexShader9** shader)
{
    if (!Ready(shader) || !code)
        return D3DERR_INVALIDCALL;
    if (const HRESULT fault = Fault(GfxCall::CREATE_VERTEX_SHADER))
        return fault;
    const std::span<const DWORD> tokens(code, ShdTokenCount(code));
    GfxVertexCode* known = m_programs->Vertex(tokens);
    if (!known || (g_gfxLimited && !ShdParse(tokens, true)))
        return D3DERR_INVALIDCALL;
    *shader = new GfxVertexShader(*this, *known);
    (*shader)->AddRef();
    return D3D_OK;
}

HRESULT GfxDevice::CreatePixelShader(const DWORD* code, IDirect3DPixelShader9** shader)
{
    if (!Ready(shader) || !code)
        return D3DERR_INVALIDCALL;
    if (const HRESULT fault = Fault(GfxCall::CREATE_PIXEL_SHADER))
        return fault;
    GfxPixelCode* known = m_programs->Pixel({code, ShdTokenCount(code)});
    if (!known)
        return D3DERR_INVALIDCALL;
    *shader = new GfxPixelShader(*this, *known);
    (*shader)->AddRef();
    return D3D_OK;
}

HRESULT GfxDevice::CreateVertexDeclaration(const D3DVERTEXELEMENT9* elements, IDirect3DVertexDeclaration9** declaration)
{
    if (!Ready(declaration) || !elements)
        return D3DERR_INVALIDCALL;
    if (const HRESULT fault = Fault(GfxCall::CREATE_VERTEX_DECLARATION))
        return fault;
    std::vector<D3DVERTEXELEMENT9> list;
    for (const D3DVERTEXELEMENT9* at = elements; at->Stream != D3DDECL_END.Stream; ++at)
    {
        if (at->Stream != 0 || at->Type > D3DDECLTYPE_UBYTE4 || at->Offset % 4 != 0 || list.size() >= 64)
            return D3DERR_INVALIDCALL;
        list.push_back(*at);
    }
    if (list.empty())
        return D3DERR_INVALIDCALL;
    *declaration = new GfxVertexDeclaration(std::move(list));
    (*declaration)->AddRef();
    return D3D_OK;
}

HRESULT GfxDevice::SetFVF(DWORD fvf)
{
    const DWORD position = fvf & D3DFVF_POSITION_MASK;
    if ((fvf & ~KNOWN_FVF) || (position != D3DFVF_XYZ && position != D3DFVF_XYZRHW && position != D3DFVF_XYZB1) ||
        (fvf & D3DFVF_TEXCOUNT_MASK) > 8 << D3DFVF_TEXCOUNT_SHIFT)
        return D3DERR_INVALIDCALL;
    GfxRef<GfxVertexDeclaration>& known = m_fvfs[fvf];
    if (!known)
        known = new GfxVertexDeclaration(ElementsOf(fvf));
    return SetVertexDeclaration(known.Get());
}
