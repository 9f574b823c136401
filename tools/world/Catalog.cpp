#include "Catalog.h"

#include "../Support/Noise.h"

#include <cstdio>
#include <fstream>
#include <optional>
#include <sstream>

namespace
{
std::optional<Vec3> ReadPoint(const std::string& word)
{
    Vec3 point;
    char end;
    if (std::sscanf(word.c_str(), "%f,%f,%f%c", &point.x, &point.y, &point.z, &end) == 3)
        return point;
    return std::nullopt;
}

Solid Ball(const Vec3& centre, float radius)
{
    return {centre, {radius, radius, radius}};
}

// Balls from one ring to the next, close enough to leave no light between them.
void AddTube(const std::vector<std::string>& words, std::vector<Solid>& solids)
{
    std::optional<Solid> last;
    for (size_t i = 1; i < words.size(); ++i)
        if (const auto centre = ReadPoint(words[i - 1]))
        {
            const Solid ring = Ball(*centre, std::strtof(words[i].c_str(), nullptr));
            if (last)
            {
                const Vec3 way = ring.centre - last->centre;
                const float length = std::sqrt(Vec3LengthSquared(way));
                const float step = std::max(0.5f * std::min(ring.half.x, last->half.x), 4.0f);
                const auto steps = static_cast<uint32_t>(std::ceil(length / step));
                for (uint32_t at = 1; at < steps; ++at)
                {
                    const float part = static_cast<float>(at) / static_cast<float>(steps);
                    solids.push_back(Ball(last->centre + way * part, std::lerp(last->half.x, ring.half.x, part)));
                }
            }
            solids.push_back(ring);
            last = ring;
        }
}

void ReadLine(const std::string& line, std::vector<ModelEntry>& models)
{
    std::istringstream in(line);
    std::vector<std::string> words;
    for (std::string word; in >> word;)
        words.push_back(word);
    if (words.size() < 5)
        return;
    if (words[0] == "model")
        models.push_back({words[1],
                          FileId{static_cast<uint32_t>(std::strtoul(words[2].c_str(), nullptr, 10))},
                          std::strtof(words[4].c_str(), nullptr),
                          {}});
    if (models.empty())
        return;
    std::vector<Solid>& solids = models.back().solids;
    if (words[0] == "tube" || words[0] == "skirt")
        AddTube(words, solids);
    else if (words[0] == "ball" || words[0] == "box")
        if (const auto centre = ReadPoint(words[3]), half = ReadPoint(words[4]); centre && half)
            solids.push_back({*centre, *half, words[0] == "box"});
}
}

bool Catalog::Load(const std::filesystem::path& folder)
{
    std::error_code error;
    for (const auto& entry : std::filesystem::directory_iterator(folder, error))
    {
        std::ifstream file(entry.path());
        for (std::string line; std::getline(file, line);)
            ReadLine(line, m_models);
    }
    return !m_models.empty();
}

const ModelEntry* Catalog::Find(const std::string& name) const
{
    const auto found = std::ranges::find(m_models, name, &ModelEntry::name);
    return found == m_models.end() ? nullptr : &*found;
}

const ModelEntry* Catalog::Find(FileId file) const
{
    const auto found = std::ranges::find(m_models, file, &ModelEntry::file);
    return found == m_models.end() ? nullptr : &*found;
}
