#include "Graphics/Image/Font/FntBand.h"

#include "Base/Error/Check.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace
{
constexpr uint32_t LEAST_SIDE = 4;
constexpr uint32_t NEW_COLUMNS = FNT_TEXTURE_SIDE - 1;     // that each further band adds
constexpr uint32_t STEEPEST_SIDES = 3;                     // a texture is at most 2^3 times as wide as high

uint32_t TextureSide(uint32_t side)
{
    return std::max(std::bit_ceil(side), LEAST_SIDE);
}

uint32_t Log2(uint32_t powerOfTwo)
{
    return static_cast<uint32_t>(std::bit_width(powerOfTwo) - 1);
}

uint32_t FullLevelCount(ImgSize size)
{
    return std::max(Log2(size.width), Log2(size.height)) + 1;
}

// A place on the line from a distance on screen. However far away that is, the place lies on the line.
uint32_t Place(float distance, float placesPerUnit, uint32_t limit, float (*round)(float))
{
    const float place = round(distance * placesPerUnit);
    return place > 0 ? static_cast<uint32_t>(std::min(place, static_cast<float>(limit))) : 0;
}
float Floor(float x)
{
    return std::floor(x);
}
float Ceil(float x)
{
    return std::ceil(x);
}

ImgRect FindWindow(float displayHeight, const Vec2& origin, const Rect& clip, ImgSize text)
{
    const float height = static_cast<float>(text.height);
    const float displayWidth = static_cast<float>(text.width) * displayHeight / height;
    if (!text.width || !text.height || !(displayWidth > 0) || !(displayHeight > 0))
        return {};
    const float columnsPerUnit = static_cast<float>(text.width) / displayWidth, rowsPerUnit = height / displayHeight;
    ImgRect window = {0, 0, text.width, text.height};
    if (clip.x0 > origin.x)
        window.x0 = Place(clip.x0 - origin.x, columnsPerUnit, text.width, Floor);
    if (origin.x + displayWidth > clip.x1)
        window.x1 = Place(clip.x1 - origin.x, columnsPerUnit, text.width, Ceil);
    if (clip.y0 > origin.y)
        window.y1 = text.height - Place(clip.y0 - origin.y, rowsPerUnit, text.height, Floor);
    if (origin.y + displayHeight > clip.y1)
        window.y0 = Place(origin.y + displayHeight - clip.y1, rowsPerUnit, text.height, Floor);
    return window.x0 < window.x1 && window.y0 < window.y1 ? window : ImgRect{};
}
}

void FntBandInit(FntBand& band, float displayHeight, const Vec2& origin, const Rect& clip, ImgSize text)
{
    band.window = FindWindow(displayHeight, origin, clip, text);
    FntBandAlloc(band, true);
}

void FntBandAlloc(FntBand& band, bool hasLevels)
{
    const ImgSize needed = FntBandGetSize(band);
    uint32_t levelCount = 1;
    if (hasLevels)
    {
        band.buffer = {TextureSide(std::min(needed.width, FNT_TEXTURE_SIDE)),
                       TextureSide(std::min(needed.height, FNT_TEXTURE_SIDE))};
        levelCount = FullLevelCount(band.buffer);
    }
    else
        band.buffer = {std::max(needed.width, LEAST_SIDE), std::max(needed.height, LEAST_SIDE)};

    size_t bytes = 0;
    for (uint32_t level = 0; level < levelCount; ++level)
        bytes += ImgCalcLevelBytes(IMG_A_8, band.buffer, level);
    band.storage.Resize(bytes);
    band.levels.Resize(levelCount);
    uint8_t* start = band.storage.Data();
    for (uint32_t level = 0; level < levelCount; ++level)
    {
        band.levels[level] = start;
        start += ImgCalcLevelBytes(IMG_A_8, band.buffer, level);
    }
}

ImgSize FntBandGetSize(const FntBand& band)
{
    return {band.window.x1 - band.window.x0 + 2, band.window.y1 - band.window.y0 + 1};
}

uint8_t* FntBandClear(FntBand& band, ImgSize size)
{
    if (!ED_CHECK(size.width <= band.buffer.width && size.height <= band.buffer.height) ||
        !ED_CHECK(!band.storage.IsEmpty()))
        return nullptr;
    MemZero(band.storage.Data(), size_t{size.width} * size.height);
    return band.storage.Data();
}

bool FntBandGetRect(const FntBand& band, uint32_t index, FntBandRect& rect)
{
    const auto x0 = static_cast<int64_t>(band.window.x0), x1 = static_cast<int64_t>(band.window.x1);
    const int64_t start = x0 + int64_t{index} * (band.buffer.width - 1) - 1;
    const int64_t end = std::min(start + band.buffer.width, x1 + 1);
    if (start >= x1 || x0 == x1)
        return false;
    rect.buffer = band.buffer;
    if (start + band.buffer.width > end)
        rect.buffer.width = std::min(TextureSide(static_cast<uint32_t>(end - start)), band.buffer.width);
    rect.window = {static_cast<int32_t>(start), static_cast<int32_t>(band.window.y0), static_cast<int32_t>(end),
                   static_cast<int32_t>(std::min(band.window.y1, band.window.y0 + band.buffer.height))};
    return true;
}

FntBandSlot FntBandGetSlot(const FntBand& band, uint32_t index)
{
    const uint32_t perTexture = std::max(FNT_TEXTURE_SIDE / band.buffer.height, 1u);
    return {index / perTexture, {0, index % perTexture * band.buffer.height}};
}

FntBandTextures FntBandLayout(const FntBand& band)
{
    const uint32_t height = band.buffer.height, width = FntBandGetSize(band).width;
    if (!ED_CHECK(FNT_TEXTURE_SIDE % height == 0))
        return {};
    const uint32_t perTexture = FNT_TEXTURE_SIDE / height;
    const uint32_t bandCount = (width + NEW_COLUMNS - 2) / NEW_COLUMNS;
    const uint32_t inLast = (perTexture + bandCount - 1) % perTexture + 1;
    const uint32_t lastWidth = width > FNT_TEXTURE_SIDE ? width - NEW_COLUMNS * (bandCount - 1) : width;

    FntBandTextures textures;
    textures.count = (perTexture + bandCount - 1) / perTexture;
    textures.lastSize = inLast == 1 ? ImgSize{std::max(TextureSide(lastWidth), height), height}
                                    : ImgSize{FNT_TEXTURE_SIDE, TextureSide(inLast * height)};
    while (textures.lastSize.width >> STEEPEST_SIDES > textures.lastSize.height)
        textures.lastSize.height *= 2;

    const auto levelCount = static_cast<uint32_t>(band.levels.Count());
    textures.fullSize = textures.count > 1 ? ImgSize{FNT_TEXTURE_SIDE, FNT_TEXTURE_SIDE} : textures.lastSize;
    textures.lastLevelCount = std::min(FullLevelCount(textures.lastSize), levelCount);
    textures.levelCount = textures.count > 1 ? levelCount : textures.lastLevelCount;
    return textures;
}
