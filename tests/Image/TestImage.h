// Images for tests: they own their memory and can be drawn.
#pragma once

#include "Base/rtl/Mem.h"
#include "Graphics/Image/ImgBlt.h"
#include "Graphics/Image/ImgChannel.h"
#include "Graphics/Image/ImgMem.h"

#include <cstring>
#include <vector>

class TestImage
{
public:
    TestImage(ImgPixelFormat format, ImgSize size, uint32_t levelCount = 1)
    {
        uint32_t* palette = nullptr;
        view.levels = ImgMemAlloc(format, size, levelCount, &palette);
        view.palette = palette;
        view.format = format;
        view.size = size;
        view.levelCount = levelCount;
        if (palette)
            for (uint32_t i = 0; i < 256; ++i)
                palette[i] = (i == 7 ? 0 : 0xFF000000) | (i & 0xE0) << 16 | (i & 0x1C) << 11 | (i & 3) << 6;
        for (uint32_t level = 0; level < levelCount; ++level)
            std::memset(view.levels[level], 0, Bytes(level));
    }
    ~TestImage() { MemFree(view.levels); }
    TestImage(const TestImage&) = delete;
    TestImage& operator=(const TestImage&) = delete;

    size_t Bytes(uint32_t level = 0) const { return ImgCalcLevelBytes(view.format, view.size, level); }
    std::vector<uint8_t> Level(uint32_t level = 0) const
    {
        return {view.levels[level], view.levels[level] + Bytes(level)};
    }
    uint32_t* Argb(uint32_t level = 0) const { return reinterpret_cast<uint32_t*>(view.levels[level]); }

    // Colours that change slowly, so that blocks can hold them, and alphas of all kinds.
    void Draw(uint32_t seed)
    {
        for (uint32_t level = 0; level < view.levelCount; ++level)
        {
            const ImgSize size = ImgLevelSize(view.size, level);
            if (view.format == IMG_R_32F)
            {
                for (size_t i = 0; i < Bytes(level) / 4; ++i)
                    reinterpret_cast<float*>(view.levels[level])[i] = static_cast<float>((i * 7 + seed) % 101) / 100;
                continue;
            }
            TestImage argb(IMG_ARGB_8888, size);
            for (uint32_t y = 0; y < size.height; ++y)
                for (uint32_t x = 0; x < size.width; ++x)
                {
                    const uint32_t part = (x / 4 + y / 4 + seed) % 5;
                    const uint32_t alpha = part == 0 ? 0 : part < 3 ? 255 : (x * 17 + seed * 31) % 256;
                    argb.Argb()[y * size.width + x] =
                        ImgArgb(alpha, (x * 3 + seed * 40) % 256, (y * 5 + seed * 70) % 256, (x + y + seed * 90) % 256);
                }
            ImgBltLevels(ImgViewOfLevel(view, level), argb.view);
        }
    }

    ImgView view;
};

// The largest level's pixels.
inline std::vector<uint32_t> ToArgb(const ImgView& image)
{
    TestImage argb(IMG_ARGB_8888, image.size);
    ImgBltLevels(argb.view, image);
    return {argb.Argb(), argb.Argb() + size_t{image.size.width} * image.size.height};
}
