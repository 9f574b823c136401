#include "Base/rtl/Log.h"
#include "Graphics/Image/ImgUnpack.h"
#include "Model/CpsInt.h"
#include "Text/Const/ConstColor.h"
#include "Text/Const/ConstGuild.h"

#include <algorithm>
#include <bit>

namespace
{
constexpr uint32_t BLEND_COLOR = IMG_BLT_BLEND | IMG_BLT_KEEP_ALPHA;
constexpr uint32_t BLEND_ALPHA = IMG_BLT_BLEND | IMG_BLT_KEEP_COLOR;

// How borders of emblems are coloured, from the first one on; 0 is no border. The first two are stored the other way round.
constexpr ColorAdjust BORDERS[] = {
    {0.15f, 0.6f, 0.0f, 0.0f, 1.0f},  {0.15f, 1.0f, 0.8f, 0.65f, 1.0f}, {0.15f, 1.0f, 0.6f, 0.9f, 0.4f},
    {0.15f, 0.9f, 0.0f, 0.9f, 0.35f}, {0.15f, 1.0f, 3.8f, 0.8f, 0.5f},  {0.15f, 0.8f, 2.2f, 0.6f, 0.7f},
    {0.15f, 0.5f, 5.0f, 1.0f, 0.2f},  {0.15f, 1.0f, 0.5f, 0.8f, 0.7f},  {0.15f, 0.0f, 0.0f, 0.0f, 0.0f},
    {0.3f, 0.8f, 0.0f, 0.0f, 1.0f},   {0.15f, 1.0f, 5.8f, 0.7f, 0.6f},  {0.3f, 1.0f, 0.0f, 0.0f, 1.0f},
    {0.9f, 1.0f, 2.8f, 0.9f, 1.0f}};

constexpr float TEAM_PATTERN_SHADE = 0.25f;     // by which a pattern in a team's colour is darker

uint32_t DivisorOf(CompositeResolution resolution)
{
    return resolution == CompositeResolution::HALF ? 2 : 1;
}

CompositeRect Divided(const CompositeRect& rect, uint32_t divisor)
{
    return {rect.left / divisor, rect.top / divisor, rect.right / divisor, rect.bottom / divisor};
}

// The rectangles of a component in its target, and where each comes from.
class Regions
{
public:
    explicit Regions(const CompositeBlit& blit)
        : m_rects(ConstCompositeGetRects(blit.profession, blit.sex, blit.target, blit.component)),
          m_divisor(DivisorOf(blit.resolution)),
          m_bounds(Divided(CompositeGetComponentBounds(m_rects, blit.target), m_divisor))
    {
    }
    ImgSize Size() const
    {
        if (m_rects.empty())
            return {};
        return {m_bounds.right - m_bounds.left, m_bounds.bottom - m_bounds.top};
    }
    void Blt(HGrTexture to, std::initializer_list<std::pair<HGrTexture, uint32_t>> sources) const
    {
        for (const CompositeRect& whole : m_rects)
        {
            const CompositeRect rect = Divided(whole, m_divisor);
            const ImgRect from = {rect.left - m_bounds.left, rect.top - m_bounds.top, rect.right - m_bounds.left,
                                  rect.bottom - m_bounds.top};
            for (const auto& [texture, mode] : sources)
                GrTextureBltRect(to, {rect.left, rect.top}, texture, from, 0, mode);
        }
    }

private:
    std::span<const CompositeRect> m_rects;
    uint32_t m_divisor;
    CompositeRect m_bounds;
};

bool IsValid(const CompositeBlit& blit)
{
    return ED_CHECK(blit.target < COMPOSITE_TEXTURES) && ED_CHECK(blit.component < COMPOSITE_COMPONENTS) &&
           ED_CHECK(blit.profession < PROFESSION_UNKNOWN) && ED_CHECK(blit.resolution <= CompositeResolution::HALF);
}

// What an emblem is made of: one picture after the other, each in its colour.
class EmblemPainter
{
public:
    EmblemPainter(HGrTexture texture, CompositeResolution resolution)
        : m_texture(texture), m_divisor(DivisorOf(resolution)),
          m_cacheFlags(resolution == CompositeResolution::HALF ? COMPOSITE_CACHE_HALF | COMPOSITE_CACHE_FROM_FULL : 0u)
    {
    }

    void PaintBase(FileId file, const ColorAdjust& color)
    {
        m_base = Get(file);
        GrTextureBlt(m_texture, {0, 0}, m_base.get());
        CompositeAdjustColors(m_texture, color);
    }
    // The base in another colour, where the pattern is.
    void PaintPattern(FileId file, const ColorAdjust& color)
    {
        if (file == FILE_ID_NONE)
            return;
        const Owned<HGrTexture> picture(GrTextureDuplicate(m_base.get()));
        GrTextureBlt(picture.get(), {0, 0}, Get(file).get(), IMG_BLT_KEEP_COLOR);
        CompositeAdjustColors(picture.get(), color);
        GrTextureBlt(m_texture, {0, 0}, picture.get(), BLEND_COLOR);
    }
    // Two alphas share the channel: the shape of the cloth, and that of the picture.
    void PaintPicture(FileId file, uint32_t x, const ColorAdjust& color)
    {
        if (file == FILE_ID_NONE)
            return;
        const Owned<HGrTexture> picture(GrTextureDuplicate(Get(file).get()));
        const ImgPoint at = {x / m_divisor, 0};
        GrTextureBlt(m_texture, at, picture.get(), BLEND_ALPHA);
        CompositeAdjustColors(picture.get(), color);
        GrTextureApplyUnpack(picture.get(), IMG_UNPACK_LOWER);
        GrTextureBlt(m_texture, at, picture.get(), BLEND_COLOR);
    }

private:
    Owned<HGrTexture> Get(FileId file) const { return CompositeTextureCacheGet(file, m_cacheFlags).texture; }

    HGrTexture m_texture;
    uint32_t m_divisor;
    uint32_t m_cacheFlags;
    Owned<HGrTexture> m_base;
};
}

HGrTexture CompositeCreateTarget(uint32_t target, CompositeResolution resolution, uint32_t textureFlags)
{
    if (!ED_CHECK(target < COMPOSITE_TEXTURES) || !ED_CHECK(resolution <= CompositeResolution::HALF))
        return nullptr;
    const CompositeTextureSize size = ConstCompositeGetTextureSize(target);
    const uint32_t divisor = DivisorOf(resolution);
    const uint32_t detail = resolution == CompositeResolution::HALF ? uint32_t{GR_TEX_MORE_DETAIL} : 0;
    return GrTextureCreateEmpty(ImgPixelFormat(ConstCompositeGetTextureFormat(target)),
                                {size.width / divisor, size.height / divisor}, 0, textureFlags | detail);
}

CompositeRect CompositeGetComponentBounds(std::span<const CompositeRect> rects, uint32_t target)
{
    const CompositeTextureSize size = ConstCompositeGetTextureSize(target);
    CompositeRect bounds = {size.width, size.height, 0, 0};
    for (const CompositeRect& rect : rects)
        bounds = {std::min(bounds.left, rect.left), std::min(bounds.top, rect.top), std::max(bounds.right, rect.right),
                  std::max(bounds.bottom, rect.bottom)};
    return bounds;
}

void CompositeBlitComponent(HModel model, HGrTexture component, const CompositeBlit& blit)
{
    if (!IsValid(blit))
        return;
    if (const ModelSlotTexture target = ModelGetTexture(model, blit.target); target.texture)
        Regions(blit).Blt(target.texture.get(), {{component, blit.mode}});
}

void Composite::ITextureBlit(HModel model, HGrTexture component, const CompositeBlit& blit, const ColorAdjust& color,
                             HGrTexture mask)
{
    if (!IsValid(blit))
        return;
    const ModelSlotTexture target = ModelGetTexture(model, blit.target);
    if (!target.texture)
    {
        LogPrint(LOG_FAILURE, "Composite::ITextureBlit(): ModelGetTexture() with blit id %u failed", blit.target);
        return;
    }
    const Regions regions(blit);
    const ImgSize size = regions.Size();
    if (size.width == 0 || size.height == 0)
        return;
    if (!mask)
    {
        const Owned<HGrTexture> colored(GrTextureDuplicate(component));
        CompositeAdjustColors(colored.get(), color);
        regions.Blt(target.texture.get(), {{colored.get(), blit.mode}});
        return;
    }
    const uint32_t height = std::bit_ceil(size.height), width = std::max(std::bit_ceil(size.width), height);
    const Owned<HGrTexture> colored(GrTextureCreateEmpty(IMG_DXT5, {width, height}, 0, GR_TEX_MODIFIABLE));
    GrTextureBlt(colored.get(), {0, 0}, component);
    GrTextureBlt(colored.get(), {0, 0}, mask, IMG_BLT_KEEP_COLOR);
    CompositeAdjustColors(colored.get(), color);
    regions.Blt(target.texture.get(), {{component, blit.mode}, {colored.get(), BLEND_COLOR}});
}

void CompositeAdjustColors(HGrTexture texture, const ColorAdjust& color)
{
    GrTextureAdjustColors(texture, {color.brightness, color.contrast, color.hue, color.saturation, color.value});
}

void CompositeBlitEmblem(HGrTexture texture, CompositeResolution resolution, uint32_t teamColor,
                         const EmblemDesign* design)
{
    if (!ED_CHECK(teamColor || design) || !ED_CHECK(texture))
        return;
    const CapeShape& shape = ConstGuildGetCapeShape(design ? design->shape : 0);
    EmblemPainter painter(texture, resolution);
    painter.PaintBase(shape.file,
                      teamColor ? ConstColorGetTeamAdjust(teamColor) : ConstColorDecodeCape(design->background & 0xFF));
    if (!design)
        return;
    ColorAdjust patternColor = ConstColorDecodeCape(design->patternColor & 0xFF);
    if (teamColor)
    {
        patternColor = ConstColorGetTeamAdjust(teamColor);
        patternColor.brightness -= TEAM_PATTERN_SHADE;
    }
    painter.PaintPattern(ConstGuildGetCapeTrim(design->pattern), patternColor);
    if (design->border && design->border <= std::size(BORDERS))
        painter.PaintPicture(shape.file2, 0, BORDERS[design->border - 1]);

    constexpr uint32_t HALF_DESIGN = 64;
    const uint32_t width = ConstCompositeGetTextureSize(COMPOSITE_TARGET_EMBLEM).width;
    painter.PaintPicture(ConstGuildGetEmblem(design->design), width / 6 * 4 - HALF_DESIGN,
                         ConstColorDecodeCape(design->designColor & 0xFF));
}
