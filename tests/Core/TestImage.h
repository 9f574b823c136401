// Images for tests, which free themselves.
#pragma once

#include "Graphics/Core/GrTexInt.h"
#include "Graphics/Image/GrImage.h"

#include <functional>
#include <vector>

class TestImage
{
public:
    using Color = std::function<uint32_t(uint32_t x, uint32_t y)>;

    // ARGB 8888, level after level from the same rule.
    TestImage(ImgSize size, const Color& color, uint32_t levelCount = 1)
    {
        view = {GrImageAlloc(IMG_ARGB_8888, size, levelCount), nullptr, IMG_ARGB_8888, size, levelCount};
        for (uint32_t level = 0; level < levelCount; ++level)
        {
            const ImgSize part = ImgLevelSize(size, level);
            auto* pixels = reinterpret_cast<uint32_t*>(view.levels[level]);
            for (uint32_t y = 0; y < part.height; ++y)
                for (uint32_t x = 0; x < part.width; ++x)
                    *pixels++ = color(x, y);
        }
    }
    TestImage(ImgSize size, uint32_t argb, uint32_t levelCount = 1)
        : TestImage(
              size, [=](uint32_t, uint32_t) { return argb; }, levelCount)
    {
    }
    ~TestImage() { GrImageFree(view.levels); }
    TestImage(const TestImage&) = delete;
    TestImage& operator=(const TestImage&) = delete;

    ImgView view;
};

// What a device gets for a level, as ARGB 8888.
inline std::vector<uint32_t> DevicePixels(HGrTexture texture, uint32_t level = 0)
{
    const uint32_t id = GrTextureGetId(texture);
    const DdiTextureInfo info = DdiTextureGetInfo(id);
    const ImgSize size = ImgLevelSize({info.size.width, info.size.height}, level);
    std::vector<uint32_t> pixels(size.width * size.height);
    DdiTextureBlt(id, pixels.data(), {IMG_ARGB_8888, size.width * 4, level});
    return pixels;
}
