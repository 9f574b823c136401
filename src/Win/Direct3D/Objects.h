// Textures, surfaces and buffers.
//
// References from outside, which the client holds, and from inside, such as bindings, are counted apart: a Reset is
// refused while the client holds something of the default pool. Every object keeps its device alive.
#pragma once

#include "Win/Direct3D/Formats.h"
#include "Win/Direct3D9.h"

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <utility>
#include <vector>

class GfxDevice;

class GfxCounted
{
public:
    void Hold() { ++m_inside; }
    void Drop()
    {
        --m_inside;
        DeleteUnused();
    }
    ULONG Outside() const { return m_outside; }

protected:
    GfxCounted() = default;
    virtual ~GfxCounted() = default;
    GfxCounted(const GfxCounted&) = delete;
    GfxCounted& operator=(const GfxCounted&) = delete;

    static HRESULT NoInterface(void** object)     // but the one that it is known by
    {
        *object = nullptr;
        return E_NOINTERFACE;
    }
    ULONG AddOutside() { return ++m_outside; }
    ULONG DropOutside()
    {
        if (m_outside == 0)
            return 0;
        const ULONG left = --m_outside;
        DeleteUnused();
        return left;
    }

private:
    void DeleteUnused()
    {
        if (m_outside == 0 && m_inside == 0)
            delete this;
    }

    ULONG m_outside = 0;
    ULONG m_inside = 0;
};

// A reference from inside.
template <typename T>
class GfxRef
{
public:
    GfxRef() = default;
    GfxRef(T* object) : m_object(object)
    {
        if (object)
            object->Hold();
    }
    GfxRef(const GfxRef& other) : GfxRef(other.m_object) {}
    GfxRef(GfxRef&& other) noexcept : m_object(std::exchange(other.m_object, nullptr)) {}
    GfxRef& operator=(GfxRef other) noexcept
    {
        std::swap(m_object, other.m_object);
        return *this;
    }
    ~GfxRef()
    {
        if (m_object)
            m_object->Drop();
    }

    T* Get() const { return m_object; }
    T* operator->() const { return m_object; }
    explicit operator bool() const { return m_object != nullptr; }

private:
    T* m_object = nullptr;
};

struct GfxFree
{
    void operator()(void* memory) const { std::free(memory); }
};
using GfxMemory = std::unique_ptr<BYTE[], GfxFree>;

// Answers memory that reads as 0; null when there isn't that much.
inline GfxMemory GfxAllocate(size_t size)
{
    return GfxMemory(static_cast<BYTE*>(std::calloc(size ? size : 1, 1)));
}

// What OpenGL can draw into or read from: a renderbuffer, or a level of a texture.
struct GfxAttachment
{
    GLenum target = 0;     // GL_RENDERBUFFER, GL_TEXTURE_2D or a side of a cube; 0: memory only
    GLuint name = 0;
    GLint level = 0;
};

class GfxSurface : public IDirect3DSurface9
{
public:
    GfxSurface(const GfxFormat& format, const D3DSURFACE_DESC& desc) : format(format), desc(desc) {}
    virtual ~GfxSurface() = default;

    virtual void Hold() = 0;
    virtual void Drop() = 0;

    HRESULT GetDesc(D3DSURFACE_DESC* out) override;

    const GfxFormat& format;
    const D3DSURFACE_DESC desc;
    GfxAttachment attachment;
};

// A surface of its own: a render target, a depth buffer, or an image in memory.
class GfxOwnSurface final : public GfxCounted, public GfxSurface
{
public:
    // Null without the memory for it; then the result says which memory.
    static GfxOwnSurface* Create(GfxDevice& device, const GfxFormat& format, const D3DSURFACE_DESC& desc,
                                 HRESULT& result);

    HRESULT QueryInterface(const GUID&, void** object) override { return NoInterface(object); }
    ULONG AddRef() override { return AddOutside(); }
    ULONG Release() override { return DropOutside(); }
    void Hold() override { GfxCounted::Hold(); }
    void Drop() override { GfxCounted::Drop(); }
    HRESULT LockRect(D3DLOCKED_RECT* locked, const RECT* rect, DWORD flags) override;
    HRESULT UnlockRect() override;

    BYTE* Memory() const { return m_memory.get(); }

private:
    GfxOwnSurface(GfxDevice& device, const GfxFormat& format, const D3DSURFACE_DESC& desc);
    ~GfxOwnSurface() override;

    GfxRef<GfxDevice> m_device;
    GfxMemory m_memory;
    bool m_locked = false;
};

class GfxTexture;

// A level of a texture: as long-lived as the texture, and counted with it.
class GfxLevelSurface final : public GfxSurface
{
public:
    GfxLevelSurface(GfxTexture& texture, UINT face, UINT level);

    HRESULT QueryInterface(const GUID&, void** object) override
    {
        *object = nullptr;
        return E_NOINTERFACE;
    }
    ULONG AddRef() override;
    ULONG Release() override;
    void Hold() override;
    void Drop() override;
    HRESULT LockRect(D3DLOCKED_RECT* locked, const RECT* rect, DWORD flags) override;
    HRESULT UnlockRect() override;

private:
    GfxTexture& m_texture;
    UINT m_face;
    UINT m_level;
};

// Two-dimensional and cube textures. Their pixels live in OpenGL alone, whatever their pool; memory is handed out for
// the time of a lock. Textures that are updated by rectangles keep theirs for a while, for the next rectangle.
// Only the system-memory pool has its pixels in memory, and nothing in OpenGL.
// Where the processor draws, it would unpack compressed pixels each time it reads one: there OpenGL gets them unpacked,
// and those that may be locked again stay in memory as they were.
class GfxTexture : public GfxCounted
{
public:
    GfxTexture(GfxDevice& device, const GfxFormat& format, D3DRESOURCETYPE type, UINT width, UINT height, UINT levels,
               DWORD usage, D3DPOOL pool);
    ~GfxTexture() override;

    HRESULT Allocate();
    HRESULT Lock(UINT face, UINT level, D3DLOCKED_RECT* locked, const RECT* rect, DWORD flags);
    HRESULT Unlock(UINT face, UINT level);
    HRESULT MarkDirty(UINT face, const RECT* rect);
    void FreePixels();                          // those that wait in memory for another update
    HRESULT UpdateFrom(GfxTexture& source);     // what changed in a texture in system memory since the last time
    HRESULT Surface(UINT face, UINT level, IDirect3DSurface9** surface);
    HRESULT LevelDesc(UINT level, D3DSURFACE_DESC* desc) const;

    GfxDevice& Device() const { return *m_device.Get(); }
    const GfxFormat& Format() const { return m_format; }
    bool Cube() const { return m_type == D3DRTYPE_CUBETEXTURE; }
    GLenum Target() const { return Cube() ? GL_TEXTURE_CUBE_MAP : GL_TEXTURE_2D; }
    GLuint Name() const { return m_name; }
    D3DPOOL Pool() const { return m_pool; }
    DWORD Levels() const { return m_levels; }

protected:
    DWORD ChangePriority(DWORD priority) { return std::exchange(m_priority, priority); }
    DWORD ChangeDetail(DWORD level);
    DWORD Detail() const { return m_detail; }

private:
    struct Level
    {
        GfxMemory pixels;
        RECT rect{};     // that is locked
        DWORD flags = 0;
        bool locked = false;
        bool deferred = false;     // written, and to be uploaded by MarkDirty
        bool filled = false;       // OpenGL's pixels are defined
        std::unique_ptr<GfxLevelSurface> surface;
    };

    UINT Faces() const { return Cube() ? 6 : 1; }
    Level& At(UINT face, UINT level) { return m_pixels[face * m_levels + level]; }
    UINT Width(UINT level) const { return std::max(m_width >> level, 1u); }
    UINT Height(UINT level) const { return std::max(m_height >> level, 1u); }
    size_t Size(UINT level) const { return size_t{m_format.Pitch(Width(level))} * m_format.Rows(Height(level)); }
    RECT Whole(UINT level) const { return {0, 0, static_cast<LONG>(Width(level)), static_cast<LONG>(Height(level))}; }
    RECT Scaled(const RECT& rect, UINT level) const;
    bool Valid(UINT face, UINT level, const RECT* rect) const;
    void Bind() const;
    void Upload(UINT face, UINT level, const RECT& rect, const BYTE* pixels);
    void ReadBack(UINT face, UINT level);

    GfxRef<GfxDevice> m_device;
    const GfxFormat& m_format;
    const D3DRESOURCETYPE m_type;
    const UINT m_width, m_height, m_levels;
    const DWORD m_usage;
    const D3DPOOL m_pool;
    const bool m_isUnpacked;
    GLuint m_name = 0;
    DWORD m_priority = 0;
    DWORD m_detail = 0;
    std::vector<Level> m_pixels;
    std::vector<RECT> m_dirty;     // of each face, in the system-memory pool

    friend class GfxLevelSurface;
};

// What the interfaces of both kinds have in common.
template <typename Interface>
class GfxTextureAs : public Interface, public GfxTexture
{
public:
    using GfxTexture::GfxTexture;

    HRESULT QueryInterface(const GUID&, void** object) override { return NoInterface(object); }
    ULONG AddRef() override { return AddOutside(); }
    ULONG Release() override { return DropOutside(); }
    D3DRESOURCETYPE GetType() override { return Cube() ? D3DRTYPE_CUBETEXTURE : D3DRTYPE_TEXTURE; }
    DWORD GetLevelCount() override { return Levels(); }
    DWORD SetPriority(DWORD priority) override { return ChangePriority(priority); }
    void PreLoad() override {}
    DWORD SetLOD(DWORD level) override { return ChangeDetail(level); }
    DWORD GetLOD() override { return Detail(); }
    HRESULT GetLevelDesc(UINT level, D3DSURFACE_DESC* desc) override { return LevelDesc(level, desc); }
};

class GfxTexture2D final : public GfxTextureAs<IDirect3DTexture9>
{
public:
    using GfxTextureAs::GfxTextureAs;

    HRESULT GetSurfaceLevel(UINT level, IDirect3DSurface9** surface) override { return Surface(0, level, surface); }
    HRESULT LockRect(UINT level, D3DLOCKED_RECT* locked, const RECT* rect, DWORD flags) override
    {
        return Lock(0, level, locked, rect, flags);
    }
    HRESULT UnlockRect(UINT level) override { return Unlock(0, level); }
    HRESULT AddDirtyRect(const RECT* rect) override { return MarkDirty(0, rect); }
};

class GfxTextureCube final : public GfxTextureAs<IDirect3DCubeTexture9>
{
public:
    using GfxTextureAs::GfxTextureAs;

    HRESULT GetCubeMapSurface(D3DCUBEMAP_FACES face, UINT level, IDirect3DSurface9** surface) override
    {
        return Surface(face, level, surface);
    }
    HRESULT LockRect(D3DCUBEMAP_FACES face, UINT level, D3DLOCKED_RECT* locked, const RECT* rect, DWORD flags) override
    {
        return Lock(face, level, locked, rect, flags);
    }
    HRESULT UnlockRect(D3DCUBEMAP_FACES face, UINT level) override { return Unlock(face, level); }
    HRESULT AddDirtyRect(D3DCUBEMAP_FACES face, const RECT* rect) override { return MarkDirty(face, rect); }
};

// The texture behind an interface; null for null.
inline GfxTexture* GfxTextureOf(IDirect3DBaseTexture9* texture)
{
    if (!texture)
        return nullptr;
    if (texture->GetType() == D3DRTYPE_CUBETEXTURE)
        return static_cast<GfxTextureCube*>(texture);
    return static_cast<GfxTexture2D*>(texture);
}

// Vertex and index buffers: OpenGL's own memory, mapped for the time of a lock.
class GfxBuffer : public GfxCounted
{
public:
    GfxBuffer(GfxDevice& device, UINT length, DWORD usage, D3DPOOL pool);
    ~GfxBuffer() override;

    HRESULT Allocate();
    HRESULT Map(UINT offset, UINT size, void** data, DWORD flags);
    HRESULT Unmap();

    GLuint Name() const { return m_name; }
    UINT Length() const { return m_length; }
    bool Mapped() const { return m_mapped; }

private:
    GfxRef<GfxDevice> m_device;
    const UINT m_length;
    const DWORD m_usage;
    const D3DPOOL m_pool;
    GLuint m_name = 0;
    bool m_mapped = false;
};

template <typename Interface>
class GfxBufferOf final : public Interface, public GfxBuffer
{
public:
    using GfxBuffer::GfxBuffer;

    HRESULT QueryInterface(const GUID&, void** object) override { return NoInterface(object); }
    ULONG AddRef() override { return AddOutside(); }
    ULONG Release() override { return DropOutside(); }
    void PreLoad() override {}
    HRESULT Lock(UINT offset, UINT size, void** data, DWORD flags) override { return Map(offset, size, data, flags); }
    HRESULT Unlock() override { return Unmap(); }
};

using GfxVertexBuffer = GfxBufferOf<IDirect3DVertexBuffer9>;
using GfxIndexBuffer = GfxBufferOf<IDirect3DIndexBuffer9>;
