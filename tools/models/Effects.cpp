#include "Effects.h"

#include "Water.h"

#include "Base/rtl/ByteReader.h"

#include <bit>
#include <cstdio>

namespace
{
constexpr uint32_t EFFECTS_FILE = 206255;
constexpr uint32_t FADED = 1;          // the word of all translucent materials
constexpr uint32_t ALPHA_ONLY = 2;     // the word of materials that draw only where something is
constexpr uint32_t MOST_ACTIVE = 4;

struct Layer
{
    uint32_t effect;
    bool isTint;
    uint32_t argb;
};

std::vector<Layer> ReadLayers(const std::string& path, const Palette& palette)
{
    std::vector<Layer> layers;
    std::ifstream file(path);
    for (std::string line; std::getline(file, line);)
    {
        std::istringstream in(line.substr(0, line.find('#')));
        uint32_t effect;
        std::string kind, color;
        if (!(in >> effect))
            continue;
        in >> kind >> color;
        const size_t star = color.find('*');
        const Color* found = palette.Find(color.substr(0, star));
        if (!found || (kind != "add" && kind != "tint"))
        {
            std::fprintf(stderr, "%s: %s isn't understood\n", path.c_str(), line.c_str());
            return {};
        }
        const float factor = star == std::string::npos ? 1 : std::stof(color.substr(star + 1));
        layers.push_back({effect, kind == "tint", ToArgb(Brighten(*found, factor))});
    }
    return layers;
}

// The ids of each combination as one word, the greatest in the lowest byte.
std::vector<uint32_t> CombineIds(const std::vector<Layer>& layers)
{
    std::vector<uint32_t> ids;
    for (const Layer& layer : layers)
        if (std::ranges::find(ids, layer.effect) == ids.end())
            ids.push_back(layer.effect);
    std::ranges::sort(ids, std::greater());
    std::vector<uint32_t> words = {FADED, ALPHA_ONLY};
    for (uint32_t chosen = 1; chosen < 1u << ids.size(); ++chosen)
    {
        if (std::popcount(chosen) > int{MOST_ACTIVE})
            continue;
        uint32_t word = 0, shift = 0;
        for (size_t i = 0; i < ids.size(); ++i)
            if (chosen >> i & 1)
            {
                word |= ids[i] << shift;
                shift += 8;
            }
        words.push_back(word);
    }
    std::ranges::sort(words);
    return words;
}

// Offsets in the file count from where they stand.
class TableWriter
{
public:
    template <typename Value>
    size_t Put(const Value& value)
    {
        const size_t place = m_bytes.size();
        ByteWriter(m_bytes).Write(value);
        return place;
    }
    void Point(size_t field)
    {
        const auto offset = static_cast<uint32_t>(m_bytes.size() - field);
        std::memcpy(m_bytes.data() + field, &offset, sizeof offset);
    }
    void PutOffset(size_t target) { Put(static_cast<uint32_t>(target - m_bytes.size())); }
    void Set(size_t field, uint32_t value) { std::memcpy(m_bytes.data() + field, &value, sizeof value); }
    std::vector<uint8_t> Finish()
    {
        Put(uint32_t{0});     // the declared size is less than that of the file
        return std::move(m_bytes);
    }

private:
    std::vector<uint8_t> m_bytes;
};

// As files count: see ModelConvertTextureOp and ModelConvertStageFlags.
constexpr uint32_t OPERATION_ADD = 1;
constexpr uint32_t TAKES_PART_COLOR = 0x2 | 0x4;
constexpr uint32_t KIND_COLOR = 0;
constexpr uint32_t TEXTURE_OF_MATERIAL = 2;

// A material, with the same textures as the one whose place it takes. Returns where it stands.
size_t PutSubstitute(TableWriter& table, FileId material)
{
    constexpr size_t KINDS = 2, TEXTURES = 3;
    const size_t record = table.Put(std::array<uint32_t, 8>{IdNumber(material), WATER_SURFACE_TEXTURES});
    table.Point(record + KINDS * sizeof(uint32_t));
    for (uint32_t texture = 0; texture < WATER_SURFACE_TEXTURES; ++texture)
        table.Put(TEXTURE_OF_MATERIAL);
    table.Point(record + TEXTURES * sizeof(uint32_t));
    for (uint32_t texture = 0; texture < WATER_SURFACE_TEXTURES; ++texture)
        table.Put(texture);
    return record;
}
}

bool MakeEffects(const std::string& path, const Palette& palette, const Output& output)
{
    const std::vector<Layer> layers = ReadLayers(path, palette);
    if (layers.empty())
        return false;
    const std::vector<uint32_t> words = CombineIds(layers);

    constexpr size_t HEADER = 76, SIZE = 8, FLAGS = 12, EFFECT_COUNT = 16, WORDS = 20, EFFECTS = 28,
                     MATERIAL_COUNT = 32, MATERIALS = 36, SUBSTITUTES = 40, COLOR_COUNT = 60, COLORS = 64;
    TableWriter table;
    table.Put(std::array<uint32_t, HEADER / sizeof(uint32_t)>{0x54454D41, 1});     // "AMET", version
    table.Set(FLAGS, 1);                                                           // files are named by ids
    table.Set(EFFECT_COUNT, static_cast<uint32_t>(words.size()));
    table.Point(WORDS);
    for (const uint32_t word : words)
        table.Put(word);
    table.Set(MATERIAL_COUNT, 1);
    table.Point(MATERIALS);
    table.Put(IdNumber(WATER_SURFACE));
    const size_t faded = PutSubstitute(table, WATER_SURFACE_FADED), alpha = PutSubstitute(table, WATER_SURFACE_ALPHA),
                 same = PutSubstitute(table, WATER_SURFACE);
    table.Point(SUBSTITUTES);
    for (const uint32_t word : words)
        table.PutOffset(word == FADED ? faded : word == ALPHA_ONLY ? alpha : same);
    table.Set(COLOR_COUNT, static_cast<uint32_t>(layers.size()));
    table.Point(COLORS);
    for (const Layer& layer : layers)
        table.Put(layer.argb);

    table.Point(EFFECTS);
    std::vector<size_t> places;
    for (size_t i = 0; i < words.size(); ++i)
        places.push_back(table.Put(uint32_t{0}));
    for (size_t i = 0; i < words.size(); ++i)
    {
        std::vector<uint32_t> active;
        for (uint32_t word = words[i]; word; word >>= 8)
            for (uint32_t layer = 0; layer < layers.size(); ++layer)
                if (layers[layer].effect == (word & 0xFF))
                    active.push_back(layer);
        const auto isTint = [&](uint32_t layer) { return layers[layer].isTint; };
        table.Point(places[i]);
        const size_t record = table.Put(
            std::array<uint32_t, 7>{std::ranges::any_of(active, isTint), static_cast<uint32_t>(active.size())});
        const auto column = [&](size_t field, const auto& valueOf)
        {
            table.Point(record + field * sizeof(uint32_t));
            for (const uint32_t layer : active)
                table.Put(uint32_t{valueOf(layer)});
        };
        column(2, [](uint32_t) { return OPERATION_ADD; });
        column(3, [](uint32_t) { return KIND_COLOR; });
        column(4, [](uint32_t layer) { return layer; });
        column(5, [&](uint32_t layer) { return isTint(layer) ? TAKES_PART_COLOR : 0; });
        column(6, [](uint32_t) { return 0u; });
    }
    std::vector<uint8_t> bytes = table.Finish();
    const auto size = static_cast<uint32_t>(bytes.size() - 1);
    std::memcpy(bytes.data() + SIZE, &size, sizeof size);
    return output.SaveBytes(std::to_string(EFFECTS_FILE), bytes);
}
