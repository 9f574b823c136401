// Writes material data for tests.
#pragma once

#include <array>
#include <cstdint>
#include <cstring>
#include <string>
#include <vector>

class TestMaterialData
{
public:
    TestMaterialData() { Text("AMAT").Word(4); }

    TestMaterialData& Word(uint32_t value)
    {
        for (int i = 0; i < 4; ++i)
            bytes.push_back(static_cast<uint8_t>(value >> 8 * i));
        return *this;
    }
    TestMaterialData& Text(const char* text)
    {
        bytes.insert(bytes.end(), text, text + std::strlen(text));
        return *this;
    }

    struct Header
    {
        uint8_t texArrays = 1, textures = 1, transforms = 0, sortOrder = 0;
        uint16_t flags = 0, cubes = 0;
    };
    TestMaterialData& AddHeader(const Header& header)
    {
        Text("GRMT").Word(24);
        bytes.insert(bytes.end(), {header.texArrays, header.textures, header.transforms, header.sortOrder});
        Word(header.flags | uint32_t{header.cubes} << 16);
        return Word(1).Word(3).Word(7).Word(15);
    }

    // As the file has them: operation, texture-coordinate set, transform, flags, texture.
    using Layer = std::array<int32_t, 5>;
    TestMaterialData& AddLayers(const std::vector<Layer>& layers)
    {
        const auto count = static_cast<uint32_t>(layers.size());
        Text("GRSN").Word(24 + 20 * count).Word(count);
        for (uint32_t field = 0; field < 5; ++field)
            Word(20 - 4 * field + field * 4 * count);
        for (uint32_t field = 0; field < 5; ++field)
            for (const Layer& layer : layers)
                Word(static_cast<uint32_t>(layer[field]));
        return *this;
    }

    std::string String() const { return {bytes.begin(), bytes.end()}; }

    std::vector<uint8_t> bytes;
};
