// Pictures that another program has drawn: the figures of tools/models.
#pragma once

#include "Color.h"
#include "Outline.h"

class Bitmap
{
public:
    explicit Bitmap(const std::string& path);     // throws std::runtime_error

    float Width() const { return static_cast<float>(m_width); }
    float Height() const { return static_cast<float>(m_pixels.size() / m_width); }
    Color At(Point at) const;     // in pixels, between which it mixes; outside there is nothing

private:
    Color PixelAt(int x, int y) const;

    uint32_t m_width = 1;
    std::vector<uint32_t> m_pixels;
};
