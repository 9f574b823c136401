// Colours of the project's own content, by the names that data/palette.txt gives them.
#pragma once

#include <algorithm>
#include <cstdint>
#include <fstream>
#include <map>
#include <sstream>
#include <string>

struct Color
{
    float red = 0, green = 0, blue = 0, alpha = 1;     // 0 to 1, not multiplied by alpha
};

inline Color Mix(const Color& a, const Color& b, float share)
{
    const auto mix = [share](float from, float to) { return from + (to - from) * share; };
    return {mix(a.red, b.red), mix(a.green, b.green), mix(a.blue, b.blue), mix(a.alpha, b.alpha)};
}

// What would be more than full light becomes paler, and keeps its hue.
inline Color Brighten(const Color& color, float factor)
{
    const float most = std::max({color.red, color.green, color.blue}) * factor, over = std::max(most, 1.0f);
    const float pale = std::min((over - 1) * 0.6f, 1.0f);
    const auto scale = [=](float part)
    {
        const float lit = std::max(part * factor / over, 0.0f);
        return lit + (1 - lit) * pale;
    };
    return {scale(color.red), scale(color.green), scale(color.blue), color.alpha};
}

inline uint32_t ToArgb(const Color& color)
{
    const auto byte = [](float part) { return static_cast<uint32_t>(std::clamp(part, 0.0f, 1.0f) * 255 + 0.5f); };
    return byte(color.alpha) << 24 | byte(color.red) << 16 | byte(color.green) << 8 | byte(color.blue);
}

class Palette
{
public:
    // A line holds a name and RRGGBB. False when the file can't be read, or a line not understood.
    bool Load(const std::string& path)
    {
        std::ifstream file(path);
        for (std::string line; std::getline(file, line);)
        {
            std::istringstream words(line);
            std::string name;
            uint32_t rgb;
            if (!(words >> name) || name[0] == '#')
                continue;
            if (!(words >> std::hex >> rgb))
                return false;
            const auto part = [rgb](int shift) { return static_cast<float>(rgb >> shift & 0xFF) / 255; };
            m_colors[name] = {part(16), part(8), part(0)};
        }
        return !m_colors.empty();
    }

    const Color* Find(const std::string& name) const
    {
        const auto found = m_colors.find(name);
        return found == m_colors.end() ? nullptr : &found->second;
    }

private:
    std::map<std::string, Color> m_colors;
};
