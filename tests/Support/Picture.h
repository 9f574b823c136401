// A picture from a PPM file, as tests look at it.
#pragma once

#include <gtest/gtest.h>

#include <cstdint>
#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

struct Color
{
    int r = 0, g = 0, b = 0;
};

class Picture
{
public:
    explicit Picture(const std::filesystem::path& file)
    {
        std::ifstream in(file, std::ios::binary);
        std::string magic;
        int most = 0;
        in >> magic >> m_width >> m_height >> most;
        in.get();
        m_bytes.resize(size_t(m_width) * size_t(m_height) * 3);
        in.read(reinterpret_cast<char*>(m_bytes.data()), static_cast<std::streamsize>(m_bytes.size()));
        EXPECT_TRUE(in) << file;
    }

    Color At(int x, int y) const
    {
        const uint8_t* p = &m_bytes[size_t(y * m_width + x) * 3];
        return {p[0], p[1], p[2]};
    }

    template <typename Test>
    int Count(Test&& test) const
    {
        int count = 0;
        for (int y = 0; y < m_height; ++y)
            for (int x = 0; x < m_width; ++x)
                count += test(At(x, y));
        return count;
    }

private:
    int m_width = 0, m_height = 0;
    std::vector<uint8_t> m_bytes;
};
