#include "Graphics/Core/GrTex.h"

#include "Base/rtl/Prop.h"
#include "Base/rtl/Time.h"
#include "Graphics/Core/GrTexData.h"
#include "Graphics/Image/ImgDxt.h"

namespace
{
constexpr char TYPE_NAME[] = "HGrTexture";
constexpr ImgRect WHOLE = {0, 0, ~0u, ~0u};

constinit uint32_t s_clones = 0;

constexpr GrTextureCache::Messages MESSAGES = {
    u"Texture '%s' file not found",
    u"Texture '%s' format unrecognized",
    u"Texture '%s' dimensions too small",
    u"Texture '%s' dimensions not a power of two",
    u"Texture '%s' has no room beside the others",
};

// Loaders of textures in static objects may outlive any other end.
GrTextureCache& Cache()
{
    static auto& cache = *new GrTextureCache(MESSAGES);
    return cache;
}

HGrTexture MakeHandle(const GrRef<CIGrTexture>& texture)
{
    return HandleCreate(texture.Get(), TYPE_NAME, GR_KEY_TEXTURE);
}

CIGrTexture2dData* FlatData(CIGrTextureData* data)
{
    return data && ED_CHECK(data->GetKind() == GrTextureKind::FLAT) ? static_cast<CIGrTexture2dData*>(data) : nullptr;
}

CIGrTexture2dData* FlatFromHandle(HGrTexture texture)
{
    CIGrTexture* object = GrTextureFromHandle(texture);
    return object ? FlatData(&object->Data()) : nullptr;
}

CIGrTextureData* DataFromId(uint32_t texture)
{
    return GrIdGetAs<CIGrTextureData>(GR_ID_TEXTURE, texture);
}

GrRef<CIGrTexture> CreateWithoutPixels(ImgPixelFormat format, ImgSize size, uint32_t levelCount, uint32_t flags)
{
    auto* data = new CIGrTexture2dData(flags);
    const GrRef texture(new CIGrTexture(*data, false));
    data->SetData({nullptr, nullptr, format, size, 0}, levelCount, false);
    return texture;
}

void Change(HGrTexture texture, const GrTextureChange& change, CIGrTexture2dData* source = nullptr)
{
    CIGrTexture2dData* data = FlatFromHandle(texture);
    if (!data || !ED_CHECK(data->GetFlags() & GR_TEX_MODIFIABLE) ||
        !ED_CHECK(!(data->GetFlags() & GR_TEX_RENDER_TARGET)))
        return;
    const GrRef<CIGrTexture2dData> hold(source);     // the texture may be the last one that shows it
    CIGrTexture& object = *GrTextureFromHandle(texture);
    if (!object.MakePrivate())
        return;
    data = FlatData(&object.Data());
    if (ED_CHECK(data != source))
        data->Change(change, source);
}
}

// ---- Objects -------------------------------------------------------------------------------------------------------

CIGrTexture::CIGrTexture(CIGrTextureData& data, bool exclusive) : m_data(&data)
{
    data.AttachTexture(*this, exclusive);
}

CIGrTexture::~CIGrTexture()
{
    if (m_onRelease)
        m_onRelease(*this, m_context);
    m_data->DetachTexture(*this);
}

void CIGrTexture::SetReleaseCallback(GrTextureReleaseProc proc, void* context)
{
    m_onRelease = proc;
    m_context = context;
}

bool CIGrTexture::MakePrivate()
{
    if (m_data->PrepareModify())
        return true;
    CIGrTextureData* clone = m_data->Clone(m_data->GetFlags());
    if (!clone)
        return false;
    CIGrTextureData* shared = std::exchange(m_data, clone);
    clone->AttachTexture(*this, false);
    shared->DetachTexture(*this);
    ++s_clones;
    return true;
}

uint32_t GrTextureGetCloneCount()
{
    return s_clones;
}

uint32_t GrTextureGetId(CIGrTexture& texture)
{
    return texture.Data().Id();
}

GrTextureKind GrTextureGetKind(CIGrTexture& texture)
{
    return texture.Data().GetKind();
}

bool GrTextureIsIdle(CIGrTexture& texture)
{
    return texture.Data().IsIdle();
}

void GrTextureFinishPending(CIGrTexture& texture)
{
    texture.Data().FinishPending();
}

CIGrTexture* GrTextureFromHandle(HGrTexture texture)
{
    CIGrTexture* object = HandleGetObject(texture, GR_KEY_TEXTURE);
    ED_CHECK(object);
    return object;
}

uint32_t GrTextureGetId(HGrTexture texture)
{
    CIGrTexture* object = GrTextureFromHandle(texture);
    return object ? GrTextureGetId(*object) : GR_ID_NONE;
}

uint32_t GrTextureGetPixels(HGrTexture texture)
{
    return GrTextureGetId(texture);
}

void GrTextureFinishPending(HGrTexture texture)
{
    if (CIGrTexture* object = GrTextureFromHandle(texture))
        GrTextureFinishPending(*object);
}

// ---- Creation ------------------------------------------------------------------------------------------------------

GrRef<CIGrTexture> IGrTextureCreate(const ImgView& image, uint32_t flags)
{
    if (!ED_CHECK(PropIsInteractive()) || !ED_CHECK(image.levels) ||
        !GrTextureCheckImage(image.format, image.size, image.levelCount))
        return {};
    auto* data = new CIGrTexture2dData(flags);
    const GrRef texture(new CIGrTexture(*data, !(flags & GR_TEX_MODIFIABLE)));
    data->SetData(image, image.levelCount, flags & GR_TEX_TAKE_PIXELS);
    return texture;
}

HGrTexture GrTextureCreate(const ImgView& image, uint32_t flags)
{
    const GrRef<CIGrTexture> texture = IGrTextureCreate(image, flags);
    return texture ? MakeHandle(texture) : nullptr;
}

HGrTexture GrTextureCreateEmpty(ImgPixelFormat format, ImgSize size, uint32_t levelCount, uint32_t flags)
{
    if (!ED_CHECK(PropIsInteractive()) || !GrTextureCheckImage(format, size, 1) ||
        !ED_CHECK(!levelCount || flags & GR_TEX_KEEP_LEVEL_COUNT))
        return nullptr;
    return MakeHandle(CreateWithoutPixels(format, size, levelCount, flags | GR_TEX_MODIFIABLE));
}

HGrTexture GrTextureCreateRenderTarget(ImgSize size, bool withAlpha)
{
    return GrTextureCreateRenderTargetEx(size, withAlpha ? IMG_ARGB_8888 : IMG_XRGB_8888, false);
}

HGrTexture GrTextureCreateRenderTargetEx(ImgSize size, ImgPixelFormat format, bool priority)
{
    constexpr uint32_t FLAGS = GR_TEX_RENDER_TARGET | GR_TEX_KEEP_LEVEL_COUNT | GR_TEX_FULL_DETAIL;
    if (!ED_CHECK(PropIsInteractive()) || !ED_CHECK(format < IMG_FORMAT_COUNT) || !ED_CHECK(size.width && size.height))
        return nullptr;
    return MakeHandle(CreateWithoutPixels(format, size, 1, priority ? FLAGS | GR_TEX_PRIORITY : FLAGS));
}

void GrTextureSetRenderTargetSize(HGrTexture texture, ImgSize size, ImgPixelFormat format)
{
    CIGrTexture2dData* data = FlatFromHandle(texture);
    if (data && ED_CHECK(data->GetFlags() & GR_TEX_RENDER_TARGET) && ED_CHECK(size.width && size.height) &&
        ED_CHECK(format < IMG_FORMAT_COUNT))
        data->SetRenderTargetSize(size, format);
}

void GrTextureSetPainter(HGrTexture texture, GrTexturePaint paint)
{
    if (CIGrTexture2dData* data = FlatFromHandle(texture); data && ED_CHECK(!(data->GetFlags() & GR_TEX_MODIFIABLE)))
        data->SetPainter(std::move(paint));
}

HGrTexture GrTextureLoad(const FileRef& file, uint32_t flags)
{
    if (!ED_CHECK(PropIsInteractive()) || !ED_CHECK(!(flags & GR_TEX_TAKE_PIXELS)))
        return nullptr;
    const bool hasMips = !(flags & GR_TEX_ONE_LEVEL);
    if (const CIGrTextureLoader* loader = Cache().Find(file, hasMips))
    {
        loader->Data().ApplyFlags(flags);
        return MakeHandle(GrTextureForLoad(loader->Data(), flags));
    }

    auto* data = new CIGrTexture2dData(flags);
    auto loader = std::make_unique<CIGrTextureLoader>(Cache(), file, hasMips, *data);
    const HGrTexture texture = MakeHandle(GrTextureForLoad(*data, flags));
    // Without a file there is no loader, so that the next one who asks tries again.
    if (loader->Load(false))
        data->SetLoader(std::move(loader));
    return texture;
}

HGrTexture GrTextureDuplicate(HGrTexture texture)
{
    CIGrTexture* object = GrTextureFromHandle(texture);
    if (!object || !ED_CHECK(PropIsInteractive()))
        return nullptr;
    if (object->Data().GetFlags() & GR_TEX_MODIFIABLE)
        return MakeHandle(GrRef(new CIGrTexture(object->Data(), false)));
    return MakeHandle(GrRef(object));
}

// ---- Changes -------------------------------------------------------------------------------------------------------

void GrTextureBlt(HGrTexture to, ImgPoint at, HGrTexture from, uint32_t mode)
{
    GrTextureBltRect(to, at, from, WHOLE, 0, mode);
}

void GrTextureBltRect(HGrTexture to, ImgPoint at, HGrTexture from, const ImgRect& rect, uint32_t fromLevel,
                      uint32_t mode)
{
    CIGrTexture2dData* source = FlatFromHandle(from);
    if (source && ED_CHECK(!(source->GetFlags() & GR_TEX_RENDER_TARGET)))
        Change(to, GrBltChange{at, rect, fromLevel, mode}, source);
}

void GrTextureAdjustColors(HGrTexture texture, const GrColorChange& change)
{
    Change(texture, change);
}

void GrTextureRemoveLevel(HGrTexture texture, bool notify)
{
    Change(texture, GrRemoveLevelChange{notify});
}

void GrTextureApplyUnpack(HGrTexture texture, ImgUnpackHalf half)
{
    Change(texture, half);
}

uint32_t GrTextureSampleAlpha(HGrTexture texture, float u, float v, uint32_t level)
{
    constexpr uint32_t OPAQUE = 255;
    CIGrTexture2dData* data = FlatFromHandle(texture);
    if (!data)
        return OPAQUE;
    data->GetLevels();     // a reloadable texture has its file opened again
    if (!data->IsIdle())
        data->FinishPending();
    const GrTextureLevel from = data->GetLevel(std::min(level, std::max(data->LevelCount(), 1u) - 1));
    // Its file may be missing still, or hold another format.
    return from.pixels && from.format == IMG_DXT5 ? ImgSampleAlpha(from.pixels, from.format, from.size, u, v) : OPAQUE;
}

// ---- Upkeep --------------------------------------------------------------------------------------------------------

void GrTextureFrameUpdate()
{
    Cache().Poll();
    GrTextureRunAllPending();
    CIGrTexture2dData::ReleaseUnread(TimeGetMs());
}

// ---- What device layers ask ----------------------------------------------------------------------------------------

namespace
{
// The formats that a texture may be uploaded as, the best first.
class DeviceFormats
{
public:
    explicit DeviceFormats(ImgPixelFormat format)
    {
        const uint32_t flags = ImgFmtGetFlags(format);
        Add(format);
        if (flags & IMG_FMT_SIGNED_PAIR)
            return;
        if (flags & IMG_FMT_LUMINANCE)
            Add(IMG_AL_88);
        switch (format)
        {
        case IMG_RGB_888:
            Add(IMG_ARGB_8888);
            break;
        case IMG_RGB_555:
            Add(IMG_ARGB_1555);
            break;
        case IMG_DXTA:
            Add(IMG_DXT5);
            break;
        case IMG_DXT1:
            Add(IMG_DXT3);
            break;
        default:
            break;
        }

        const bool hasAlpha = flags & IMG_FMT_ALPHA;
        AddIf(!hasAlpha && format != IMG_RGB_565, IMG_RGB_565);
        AddIf(!hasAlpha && format != IMG_RGB_555, IMG_RGB_555);
        AddIf(!(flags & IMG_FMT_ALPHA_GRADED) && format != IMG_RGB_555 && format != IMG_ARGB_1555, IMG_ARGB_1555);
        AddIf(format != IMG_ARGB_4444, IMG_ARGB_4444);
        if (format == IMG_RGB_888)
            return;
        AddIf(!hasAlpha, IMG_RGB_888);
        AddIf(!hasAlpha && format != IMG_XRGB_8888, IMG_XRGB_8888);
        AddIf(format != IMG_ARGB_8888, IMG_ARGB_8888);
    }

    ImgPixelFormat operator[](uint32_t n) const { return n < m_count ? m_formats[n] : IMG_FORMAT_NONE; }

private:
    void Add(ImgPixelFormat format) { m_formats[m_count++] = format; }
    void AddIf(bool condition, ImgPixelFormat format)
    {
        if (condition)
            Add(format);
    }

    ImgPixelFormat m_formats[10];
    uint32_t m_count = 0;
};
}

void DdiTextureReleaseSource(uint32_t texture)
{
    if (CIGrTextureData* data = DataFromId(texture))
        data->ReleaseSource();
}

void DdiTextureBlt(uint32_t texture, void* pixels, const DdiLevelTarget& target)
{
    if (CIGrTexture2dData* data = FlatData(DataFromId(texture)))
        GrTextureCopyLevel(pixels, target, data->GetLevel(target.level));
}

void DdiTextureBltRect(uint32_t texture, void* const* levels, ImgPixelFormat format, DdiPoint position,
                       const DdiSize& size, const uint32_t* pitches, const DdiRect& source, uint32_t levelCount)
{
    if (!DdiTextureExists(texture))
        return;
    CIGrTexture2dData* data = FlatData(DataFromId(texture));
    if (!data || !ED_CHECK(levelCount <= IMG_BLT_LEVEL_LIMIT) || !ED_CHECK(source.x0 >= 0 && source.y0 >= 0) ||
        !ED_CHECK(position.x >= 0 && position.y >= 0))
        return;
    const ImgView from = data->GetLevels();
    // The texture may have become smaller since the rectangle was told.
    const ImgRect rect = {static_cast<uint32_t>(source.x0), static_cast<uint32_t>(source.y0),
                          std::min(static_cast<uint32_t>(source.x1), from.size.width),
                          std::min(static_cast<uint32_t>(source.y1), from.size.height)};
    if (!from.levels || rect.x0 >= rect.x1 || rect.y0 >= rect.y1)
        return;

    uint8_t* to[IMG_BLT_LEVEL_LIMIT];
    std::transform(levels, levels + levelCount, to, [](void* level) { return static_cast<uint8_t*>(level); });
    ImgBltRegion({to, nullptr, format, {size.width, size.height}, levelCount, pitches},
                 {static_cast<uint32_t>(position.x), static_cast<uint32_t>(position.y)}, from, rect);
}

DdiTextureInfo DdiTextureGetInfo(uint32_t texture)
{
    CIGrTextureData* data = DataFromId(texture);
    return data ? data->GetInfo() : DdiTextureInfo{};
}

bool DdiTextureGetDeviceFormat(uint32_t texture, uint32_t n, ImgPixelFormat* format, uint32_t* bitsPerPixel)
{
    CIGrTextureData* data = DataFromId(texture);
    if (!ED_CHECK(format && bitsPerPixel))
        return false;
    const ImgPixelFormat own = data ? data->GetFormat() : IMG_FORMAT_NONE;
    *format = own < IMG_FORMAT_COUNT ? DeviceFormats(own)[n] : IMG_FORMAT_NONE;
    *bitsPerPixel = *format < IMG_FORMAT_COUNT ? ImgFmtGetBitsPerPixel(*format) : 0;
    return *format != IMG_FORMAT_NONE;
}

GrTextureKind DdiTextureGetKind(uint32_t texture)
{
    const CIGrTextureData* data = DataFromId(texture);
    return data ? data->GetKind() : GrTextureKind::FLAT;
}

bool DdiTextureExists(uint32_t texture)
{
    return GrIdExists(GR_ID_TEXTURE, texture);
}
