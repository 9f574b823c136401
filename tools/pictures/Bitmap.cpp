#include "Bitmap.h"

#include "Graphics/Image/GrImage.h"

#include <cmath>
#include <iterator>
#include <stdexcept>

Bitmap::Bitmap(const std::string& path)
{
    std::ifstream file(path, std::ios::binary);
    const std::vector<char> bytes{std::istreambuf_iterator<char>(file), {}};
    ImgView image;
    if (!GrImageDecode({reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()}, image) ||
        image.format != IMG_ARGB_8888)
        throw std::runtime_error(path + " is no figure");
    const auto* pixels = reinterpret_cast<const uint32_t*>(image.levels[0]);
    m_width = image.size.width;
    m_pixels.assign(pixels, pixels + size_t{image.size.width} * image.size.height);
    GrImageFree(image.levels);
}

Color Bitmap::PixelAt(int x, int y) const
{
    const auto width = static_cast<int>(m_width), height = static_cast<int>(m_pixels.size()) / width;
    if (x < 0 || y < 0 || x >= width || y >= height)
        return {0, 0, 0, 0};
    const uint32_t argb = m_pixels[static_cast<size_t>(y * width + x)];
    const auto part = [argb](int shift) { return static_cast<float>(argb >> shift & 0xFF) / 255; };
    return {part(16), part(8), part(0), part(24)};
}

Color Bitmap::At(Point at) const
{
    const float left = std::floor(at.x - 0.5f), top = std::floor(at.y - 0.5f);
    const float right = at.x - 0.5f - left, down = at.y - 0.5f - top;
    Color sum = {0, 0, 0, 0};
    for (int i = 0; i < 4; ++i)
    {
        const Color color = PixelAt(static_cast<int>(left) + i % 2, static_cast<int>(top) + i / 2);
        const float share = (i % 2 ? right : 1 - right) * (i / 2 ? down : 1 - down) * color.alpha;
        sum = {sum.red + color.red * share, sum.green + color.green * share, sum.blue + color.blue * share,
               sum.alpha + share};
    }
    const float shown = std::max(sum.alpha, 1e-6f);
    return {sum.red / shown, sum.green / shown, sum.blue / shown, sum.alpha};
}
