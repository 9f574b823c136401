#include "Win/Direct3D/Objects.h"

#include "Win/Com.h"
#include "Win/Direct3D/Device.h"

#include <algorithm>
#include <cstring>

namespace
{
LONG RoundUp(LONG value, LONG unit)
{
    return (value + unit - 1) / unit * unit;
}

RECT Union(const RECT& a, const RECT& b)
{
    if (a.left >= a.right || a.top >= a.bottom)
        return b;
    return {std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right), std::max(a.bottom, b.bottom)};
}

// OpenGL reports that memory ran out only through its error state, which may hold other things from before.
HRESULT MemoryResult()
{
    HRESULT result = D3D_OK;
    while (const GLenum error = glGetError())
        if (error == GL_OUT_OF_MEMORY)
            result = D3DERR_OUTOFVIDEOMEMORY;
    return result;
}
}

// --- Surfaces

HRESULT GfxSurface::GetDesc(D3DSURFACE_DESC* out)
{
    if (!out)
        return D3DERR_INVALIDCALL;
    *out = desc;
    return D3D_OK;
}

GfxOwnSurface::GfxOwnSurface(GfxDevice& device, const GfxFormat& format, const D3DSURFACE_DESC& desc)
    : GfxSurface(format, desc), m_device(&device)
{
    if (desc.Pool == D3DPOOL_DEFAULT)
        device.CountDefaultObject(1);
}

GfxOwnSurface::~GfxOwnSurface()
{
    if (desc.Pool == D3DPOOL_DEFAULT)
        m_device->CountDefaultObject(-1);
    if (attachment.name)
    {
        m_device->Gl();
        glDeleteRenderbuffers(1, &attachment.name);
    }
}

GfxOwnSurface* GfxOwnSurface::Create(GfxDevice& device, const GfxFormat& format, const D3DSURFACE_DESC& desc,
                                     HRESULT& result)
{
    result = D3D_OK;
    auto* surface = new GfxOwnSurface(device, format, desc);
    if (desc.Pool == D3DPOOL_DEFAULT)
    {
        device.Gl();
        surface->attachment.target = GL_RENDERBUFFER;
        glGenRenderbuffers(1, &surface->attachment.name);
        glBindRenderbuffer(GL_RENDERBUFFER, surface->attachment.name);
        // Three samples are drawn as four.
        const GLsizei samples = desc.MultiSampleType < 2 ? 0 : desc.MultiSampleType == 2 ? 2 : 4;
        glRenderbufferStorageMultisample(GL_RENDERBUFFER, samples, format.surface, static_cast<GLsizei>(desc.Width),
                                         static_cast<GLsizei>(desc.Height));
        result = MemoryResult();
    }
    else
    {
        surface->m_memory = GfxAllocate(size_t{format.Pitch(desc.Width)} * format.Rows(desc.Height));
        if (!surface->m_memory)
            result = E_OUTOFMEMORY;
    }
    surface->AddRef();
    if (result == D3D_OK)
        return surface;
    surface->Release();
    return nullptr;
}

HRESULT GfxOwnSurface::LockRect(D3DLOCKED_RECT* locked, const RECT* rect, DWORD)
{
    if (const HRESULT fault = m_device->Fault(GfxCall::LOCK_TEXTURE))
        return fault;
    const LONG width = static_cast<LONG>(desc.Width), height = static_cast<LONG>(desc.Height);
    if (!locked || !m_memory || m_locked ||
        (rect && (rect->left < 0 || rect->top < 0 || rect->left >= rect->right || rect->top >= rect->bottom ||
                  rect->right > width || rect->bottom > height)))
        return D3DERR_INVALIDCALL;
    m_locked = true;
    const UINT pitch = format.Pitch(desc.Width);
    locked->Pitch = static_cast<INT>(pitch);
    locked->pBits =
        m_memory.get() +
        (rect ? static_cast<size_t>(rect->top) * pitch + static_cast<size_t>(rect->left) * format.bytes : 0);
    return D3D_OK;
}

HRESULT GfxOwnSurface::UnlockRect()
{
    return std::exchange(m_locked, false) ? D3D_OK : D3DERR_INVALIDCALL;
}

GfxLevelSurface::GfxLevelSurface(GfxTexture& texture, UINT face, UINT level)
    : GfxSurface(texture.m_format, {texture.m_format.format, D3DRTYPE_SURFACE, texture.m_usage, texture.m_pool,
                                    D3DMULTISAMPLE_NONE, 0, texture.Width(level), texture.Height(level)}),
      m_texture(texture), m_face(face), m_level(level)
{
    if (texture.m_name)
        attachment = {texture.Cube() ? GL_TEXTURE_CUBE_MAP_POSITIVE_X + face : GL_TEXTURE_2D, texture.m_name,
                      static_cast<GLint>(level)};
}

ULONG GfxLevelSurface::AddRef()
{
    return m_texture.AddOutside();
}

ULONG GfxLevelSurface::Release()
{
    return m_texture.DropOutside();
}

void GfxLevelSurface::Hold()
{
    m_texture.Hold();
}

void GfxLevelSurface::Drop()
{
    m_texture.Drop();
}

HRESULT GfxLevelSurface::LockRect(D3DLOCKED_RECT* locked, const RECT* rect, DWORD flags)
{
    return m_texture.Lock(m_face, m_level, locked, rect, flags);
}

HRESULT GfxLevelSurface::UnlockRect()
{
    return m_texture.Unlock(m_face, m_level);
}

// --- Textures

GfxTexture::GfxTexture(GfxDevice& device, const GfxFormat& format, D3DRESOURCETYPE type, UINT width, UINT height,
                       UINT levels, DWORD usage, D3DPOOL pool)
    : m_device(&device), m_format(format), m_type(type), m_width(width), m_height(height), m_levels(levels),
      m_usage(usage), m_pool(pool),
      m_isUnpacked(format.Blocks() && !(usage & D3DUSAGE_DYNAMIC) && device.Gl().Limits().isSoftware),
      m_pixels((type == D3DRTYPE_CUBETEXTURE ? 6 : 1) * levels)
{
    if (pool == D3DPOOL_DEFAULT)
        device.CountDefaultObject(1);
}

GfxTexture::~GfxTexture()
{
    if (m_pool == D3DPOOL_DEFAULT)
        m_device->CountDefaultObject(-1);
    if (m_name)
    {
        m_device->Gl();
        m_device->ForgetTexture(*this);
        glDeleteTextures(1, &m_name);
    }
}

HRESULT GfxTexture::Allocate()
{
    if (m_pool == D3DPOOL_SYSTEMMEM)
    {
        for (UINT i = 0; i < m_pixels.size(); ++i)
            if (!(m_pixels[i].pixels = GfxAllocate(Size(i % m_levels))))
                return E_OUTOFMEMORY;
        m_dirty.assign(Faces(), Whole(0));
        return D3D_OK;
    }

    m_device->Gl();
    glGenTextures(1, &m_name);
    Bind();
    for (UINT face = 0; face < Faces(); ++face)
        for (UINT level = 0; level < m_levels; ++level)
        {
            const GLenum target = Cube() ? GL_TEXTURE_CUBE_MAP_POSITIVE_X + face : GL_TEXTURE_2D;
            const GLsizei width = static_cast<GLsizei>(Width(level)), height = static_cast<GLsizei>(Height(level));
            if (m_isUnpacked)
                glTexImage2D(target, static_cast<GLint>(level), GL_RGBA8, width, height, 0, GL_BGRA,
                             GL_UNSIGNED_INT_8_8_8_8_REV, nullptr);
            else if (m_format.Blocks())
                glCompressedTexImage2D(target, static_cast<GLint>(level), m_format.internal, width, height, 0,
                                       static_cast<GLsizei>(Size(level)), nullptr);
            else
                glTexImage2D(target, static_cast<GLint>(level), static_cast<GLint>(m_format.internal), width, height, 0,
                             m_format.external, m_format.type, nullptr);
        }
    glTexParameteri(Target(), GL_TEXTURE_MAX_LEVEL, static_cast<GLint>(m_levels) - 1);
    glTexParameteriv(Target(), GL_TEXTURE_SWIZZLE_RGBA, m_format.swizzle);
    return MemoryResult();
}

void GfxTexture::Bind() const
{
    glActiveTexture(GL_TEXTURE0 + GFX_EDIT_UNIT);
    glBindTexture(Target(), m_name);
}

bool GfxTexture::Valid(UINT face, UINT level, const RECT* rect) const
{
    if (face >= Faces() || level >= m_levels)
        return false;
    if (!rect)
        return true;
    const RECT whole = Whole(level);
    const LONG grid = m_format.Blocks() ? 4 : 1;
    const auto edge = [&](LONG value, LONG end) { return value % grid == 0 || value == end; };
    return rect->left >= 0 && rect->top >= 0 && rect->left < rect->right && rect->top < rect->bottom &&
           rect->right <= whole.right && rect->bottom <= whole.bottom && rect->left % grid == 0 &&
           rect->top % grid == 0 && edge(rect->right, whole.right) && edge(rect->bottom, whole.bottom);
}

HRESULT GfxTexture::Lock(UINT face, UINT level, D3DLOCKED_RECT* locked, const RECT* rect, DWORD flags)
{
    if (const HRESULT fault = m_device->Fault(GfxCall::LOCK_TEXTURE))
        return fault;
    const bool lockable = m_pool != D3DPOOL_DEFAULT || (m_usage & D3DUSAGE_DYNAMIC);
    if (!locked || !lockable || !Valid(face, level, rect) || At(face, level).locked)
        return D3DERR_INVALIDCALL;

    Level& at = At(face, level);
    if (!at.pixels)
    {
        at.pixels = GfxAllocate(Size(level));
        if (!at.pixels)
            return E_OUTOFMEMORY;
        if (at.filled && !(flags & D3DLOCK_DISCARD))
            ReadBack(face, level);
    }
    at.locked = true;
    at.flags = flags;
    at.rect = rect ? *rect : Whole(level);
    const LONG grid = m_format.Blocks() ? 4 : 1;
    const UINT pitch = m_format.Pitch(Width(level));
    locked->Pitch = static_cast<INT>(pitch);
    locked->pBits = at.pixels.get() + static_cast<size_t>(at.rect.top / grid) * pitch +
                    static_cast<size_t>(at.rect.left / grid) * m_format.bytes;
    return D3D_OK;
}

HRESULT GfxTexture::Unlock(UINT face, UINT level)
{
    if (face >= Faces() || level >= m_levels || !At(face, level).locked)
        return D3DERR_INVALIDCALL;
    Level& at = At(face, level);
    at.locked = false;
    if (at.flags & D3DLOCK_NO_DIRTY_UPDATE)
    {
        at.deferred = true;
        return D3D_OK;
    }
    if (m_pool == D3DPOOL_SYSTEMMEM)
    {
        if (level == 0 && !(at.flags & D3DLOCK_READONLY))
            m_dirty[face] = Union(m_dirty[face], at.rect);
        return D3D_OK;
    }
    if (!(at.flags & D3DLOCK_READONLY))
    {
        // What was never written reads as 0.
        Upload(face, level, at.filled ? at.rect : Whole(level), at.pixels.get());
        at.filled = true;
    }
    if (!at.deferred && !m_isUnpacked)
        at.pixels = nullptr;
    return D3D_OK;
}

RECT GfxTexture::Scaled(const RECT& rect, UINT level) const
{
    const LONG up = (1 << level) - 1;
    const LONG grid = m_format.Blocks() ? 4 : 1;
    const RECT whole = Whole(level);
    return {(rect.left >> level) / grid * grid, (rect.top >> level) / grid * grid,
            std::min(RoundUp((rect.right + up) >> level, grid), whole.right),
            std::min(RoundUp((rect.bottom + up) >> level, grid), whole.bottom)};
}

HRESULT GfxTexture::MarkDirty(UINT face, const RECT* rect)
{
    const RECT whole = Whole(0);
    const RECT dirty = rect ? *rect : whole;
    if (face >= Faces() || dirty.left < 0 || dirty.top < 0 || dirty.left >= dirty.right || dirty.top >= dirty.bottom ||
        dirty.right > whole.right || dirty.bottom > whole.bottom)
        return D3DERR_INVALIDCALL;
    if (m_pool == D3DPOOL_SYSTEMMEM)
    {
        m_dirty[face] = Union(m_dirty[face], dirty);
        return D3D_OK;
    }
    for (UINT level = 0; level < m_levels; ++level)
    {
        Level& at = At(face, level);
        if (!std::exchange(at.deferred, false))
            continue;
        Upload(face, level, at.filled ? Scaled(dirty, level) : Whole(level), at.pixels.get());
        at.filled = true;
        m_device->NoteUpdate(*this);
    }
    return D3D_OK;
}

void GfxTexture::FreePixels()
{
    if (m_isUnpacked)
        return;
    for (Level& at : m_pixels)
        if (!at.locked && !at.deferred)
            at.pixels = nullptr;
}

HRESULT GfxTexture::UpdateFrom(GfxTexture& source)
{
    if (source.m_pool != D3DPOOL_SYSTEMMEM || m_pool != D3DPOOL_DEFAULT || source.m_type != m_type ||
        &source.m_format != &m_format || source.m_width != m_width || source.m_height != m_height ||
        source.m_levels < m_levels)
        return D3DERR_INVALIDCALL;
    for (UINT face = 0; face < Faces(); ++face)
    {
        const RECT dirty = std::exchange(source.m_dirty[face], RECT{});
        if (dirty.left >= dirty.right)
            continue;
        for (UINT level = 0; level < m_levels; ++level)
        {
            Level& at = At(face, level);
            Upload(face, level, at.filled ? Scaled(dirty, level) : Whole(level), source.At(face, level).pixels.get());
            at.filled = true;
        }
    }
    return D3D_OK;
}

// Sends a rectangle of a whole level's pixels.
void GfxTexture::Upload(UINT face, UINT level, const RECT& rect, const BYTE* pixels)
{
    m_device->Gl();
    Bind();
    const GLenum target = Cube() ? GL_TEXTURE_CUBE_MAP_POSITIVE_X + face : GL_TEXTURE_2D;
    const GLsizei width = rect.right - rect.left, height = rect.bottom - rect.top;
    const UINT pitch = m_format.Pitch(Width(level));
    if (!m_format.Blocks())
    {
        glPixelStorei(GL_UNPACK_ROW_LENGTH, static_cast<GLint>(Width(level)));
        glTexSubImage2D(
            target, static_cast<GLint>(level), rect.left, rect.top, width, height, m_format.external, m_format.type,
            pixels + static_cast<size_t>(rect.top) * pitch + static_cast<size_t>(rect.left) * m_format.bytes);
        glPixelStorei(GL_UNPACK_ROW_LENGTH, 0);
        return;
    }

    const BYTE* from =
        pixels + static_cast<size_t>(rect.top / 4) * pitch + static_cast<size_t>(rect.left / 4) * m_format.bytes;
    if (m_isUnpacked)
    {
        const std::vector<DWORD> colors =
            GfxUnpackBlocks(m_format, from, pitch, static_cast<UINT>(width), static_cast<UINT>(height));
        glTexSubImage2D(target, static_cast<GLint>(level), rect.left, rect.top, width, height, GL_BGRA,
                        GL_UNSIGNED_INT_8_8_8_8_REV, colors.data());
        return;
    }

    // Blocks must follow each other without gaps.
    const UINT rowBytes = m_format.Pitch(static_cast<UINT>(width)), rows = m_format.Rows(static_cast<UINT>(height));
    std::vector<BYTE> packed;
    if (rowBytes != pitch)
    {
        packed.resize(size_t{rowBytes} * rows);
        for (UINT row = 0; row < rows; ++row)
            std::memcpy(&packed[size_t{row} * rowBytes], from + size_t{row} * pitch, rowBytes);
        from = packed.data();
    }
    glCompressedTexSubImage2D(target, static_cast<GLint>(level), rect.left, rect.top, width, height, m_format.internal,
                              static_cast<GLsizei>(rowBytes * rows), from);
}

void GfxTexture::ReadBack(UINT face, UINT level)
{
    m_device->Gl();
    Bind();
    const GLenum target = Cube() ? GL_TEXTURE_CUBE_MAP_POSITIVE_X + face : GL_TEXTURE_2D;
    BYTE* pixels = At(face, level).pixels.get();
    if (m_format.Blocks())
        glGetCompressedTexImage(target, static_cast<GLint>(level), pixels);
    else
        glGetTexImage(target, static_cast<GLint>(level), m_format.external, m_format.type, pixels);
}

HRESULT GfxTexture::Surface(UINT face, UINT level, IDirect3DSurface9** surface)
{
    if (!surface)
        return D3DERR_INVALIDCALL;
    *surface = nullptr;
    if (face >= Faces() || level >= m_levels)
        return D3DERR_INVALIDCALL;
    if (const HRESULT fault = m_device->Fault(GfxCall::GET_SURFACE_LEVEL))
        return fault;
    std::unique_ptr<GfxLevelSurface>& known = At(face, level).surface;
    if (!known)
        known = std::make_unique<GfxLevelSurface>(*this, face, level);
    known->AddRef();
    *surface = known.get();
    return D3D_OK;
}

HRESULT GfxTexture::LevelDesc(UINT level, D3DSURFACE_DESC* desc) const
{
    if (!desc || level >= m_levels)
        return D3DERR_INVALIDCALL;
    *desc = {m_format.format, D3DRTYPE_SURFACE, m_usage, m_pool, D3DMULTISAMPLE_NONE, 0, Width(level), Height(level)};
    return D3D_OK;
}

DWORD GfxTexture::ChangeDetail(DWORD level)
{
    if (m_pool != D3DPOOL_MANAGED)
        return 0;
    const DWORD before = std::exchange(m_detail, std::min(level, m_levels - 1));
    if (before != m_detail)
    {
        m_device->Gl();
        Bind();
        glTexParameteri(Target(), GL_TEXTURE_BASE_LEVEL, static_cast<GLint>(m_detail));
    }
    return before;
}

// --- Buffers

GfxBuffer::GfxBuffer(GfxDevice& device, UINT length, DWORD usage, D3DPOOL pool)
    : m_device(&device), m_length(length), m_usage(usage), m_pool(pool)
{
    if (pool == D3DPOOL_DEFAULT)
        device.CountDefaultObject(1);
}

GfxBuffer::~GfxBuffer()
{
    if (m_pool == D3DPOOL_DEFAULT)
        m_device->CountDefaultObject(-1);
    m_device->Gl();
    m_device->ForgetBuffer(m_name);
    glDeleteBuffers(1, &m_name);
}

HRESULT GfxBuffer::Allocate()
{
    m_device->Gl();
    glGenBuffers(1, &m_name);
    glBindBuffer(GL_COPY_WRITE_BUFFER, m_name);
    glBufferData(GL_COPY_WRITE_BUFFER, static_cast<GLsizeiptr>(m_length), nullptr,
                 m_usage & D3DUSAGE_DYNAMIC ? GL_STREAM_DRAW : GL_STATIC_DRAW);
    return MemoryResult();
}

HRESULT GfxBuffer::Map(UINT offset, UINT size, void** data, DWORD flags)
{
    if (data)
        *data = nullptr;
    if (const HRESULT fault = m_device->Fault(GfxCall::LOCK_BUFFER))
        return fault;
    if (size == 0 && offset == 0)
        size = m_length;
    if (!data || m_mapped || size == 0 || offset > m_length || size > m_length - offset)
        return D3DERR_INVALIDCALL;

    GLbitfield access = m_usage & D3DUSAGE_WRITEONLY ? GL_MAP_WRITE_BIT : GL_MAP_READ_BIT | GL_MAP_WRITE_BIT;
    if (flags & D3DLOCK_READONLY)
        access = GL_MAP_READ_BIT;
    else if (flags & D3DLOCK_DISCARD)
        access = GL_MAP_WRITE_BIT | GL_MAP_INVALIDATE_BUFFER_BIT;
    else if (flags & D3DLOCK_NOOVERWRITE)
        access = GL_MAP_WRITE_BIT | GL_MAP_UNSYNCHRONIZED_BIT;
    m_device->Gl();
    glBindBuffer(GL_COPY_WRITE_BUFFER, m_name);
    *data =
        glMapBufferRange(GL_COPY_WRITE_BUFFER, static_cast<GLintptr>(offset), static_cast<GLsizeiptr>(size), access);
    m_mapped = *data != nullptr;
    return m_mapped ? D3D_OK : D3DERR_DRIVERINTERNALERROR;
}

HRESULT GfxBuffer::Unmap()
{
    if (!std::exchange(m_mapped, false))
        return D3DERR_INVALIDCALL;
    m_device->Gl();
    glBindBuffer(GL_COPY_WRITE_BUFFER, m_name);
    // False when the graphics memory was lost meanwhile, as on a change of the screen's mode.
    return glUnmapBuffer(GL_COPY_WRITE_BUFFER) ? D3D_OK : D3DERR_DRIVERINTERNALERROR;
}
