#include "Graphics/Core/GrFvf.h"

#include "Support/CheckRecorder.h"

#include <gtest/gtest.h>

#include <cstring>
#include <map>
#include <random>

namespace
{
constexpr GrFvf ATTRIBUTES[] = {0x1,   0x2,   0x4,   0x8,    0x10,   0x20,   0x40,  0x100,
                                0x200, 0x400, 0x800, 0x1000, 0x2000, 0x4000, 0x8000};

// A vertex taken apart: the words of each attribute that it has.
using Vertex = std::map<GrFvf, std::vector<uint32_t>>;

size_t WordsOf(GrFvf attribute)
{
    return attribute >= 0x100 ? 2 : attribute == 0x2 || attribute == 0x8 ? 1 : 3;
}

Vertex Split(const uint32_t* words, GrFvf format)
{
    Vertex vertex;
    for (const GrFvf attribute : ATTRIBUTES)
        if (format & attribute)
        {
            vertex[attribute].assign(words, words + WordsOf(attribute));
            words += WordsOf(attribute);
        }
    return vertex;
}

std::vector<uint32_t> Transformed(const std::vector<uint32_t>& words, const GrMatrix& m, float w)
{
    float v[4];
    std::memcpy(v, words.data(), 12);
    v[3] = w;
    std::vector<uint32_t> out(3);
    for (size_t row = 0; row < 3; ++row)
    {
        float sum = m.rows[row][0] * v[0] + m.rows[row][1] * v[1] + m.rows[row][2] * v[2];
        if (w != 0)
            sum += m.rows[row][3];
        std::memcpy(&out[row], &sum, 4);
    }
    return out;
}

uint32_t Packed(const std::vector<uint32_t>& words)
{
    float v[3];
    std::memcpy(v, words.data(), 12);
    return GrFvfPackVector({v[0], v[1], v[2]});
}

// What a conversion must give, attribute by attribute.
Vertex Expected(Vertex vertex, GrFvf to, const GrMatrix* matrices, bool transform)
{
    if (vertex.count(0x2) && !(to & 0x2))
        transform = true;
    if (transform)
    {
        const GrMatrix& m = matrices[vertex.count(0x2) ? vertex[0x2][0] & 0xFF : 0];
        for (const GrFvf attribute : {0x1, 0x4, 0x10, 0x20})
            if (vertex.count(attribute))
                vertex[attribute] = Transformed(vertex[attribute], m, attribute == 0x1 ? 1 : 0);
    }
    if (!vertex.count(0x40) && vertex.count(0x4) && vertex.count(0x10) && vertex.count(0x20))
        vertex[0x40] = {Packed(vertex[0x4]), Packed(vertex[0x10]), Packed(vertex[0x20])};

    Vertex expected;
    for (const GrFvf attribute : ATTRIBUTES)
        if (to & attribute)
            expected[attribute] =
                vertex.count(attribute) ? vertex[attribute] : std::vector<uint32_t>(WordsOf(attribute), 0);
    return expected;
}
}

TEST(GrFvf, ConvertsAnyFormatIntoAnyOther)
{
    std::mt19937 random(3);
    std::uniform_real_distribution<float> unit(-0.5f, 0.5f);
    GrMatrix matrices[256];
    for (GrMatrix& m : matrices)
    {
        for (auto& row : m.rows)
            for (float& value : row)
                value = unit(random);
        m.flags = 0;
    }

    // The pairs that have a routine of their own, and as many others.
    struct Case
    {
        GrFvf from, to;
        bool transform;
    };
    std::vector<Case> cases = {{0x105, 0x105, true}, {0x305, 0x305, true}, {0x705, 0x705, true}, {0xF05, 0xF05, true},
                               {0x105, 0x705, true}, {0x305, 0x705, true}, {0x305, 0x105, true}};
    for (const GrFvf sets : {0x0, 0x100, 0x300, 0x700, 0xF00})
        for (const GrFvf otherSets : {0x0, 0x100, 0x300, 0x700, 0xF00})
            for (const auto& [from, to] :
                 {std::pair{5, 1}, {1, 5}, {7, 5}, {3, 1}, {5, 5}, {0x35, 0x41}, {0x37, 0x41}, {0x37, 0x43}})
                cases.push_back({GrFvf(from) | sets, GrFvf(to) | otherSets, false});
    for (int i = 0; i < 500; ++i)
    {
        const GrFvf from = random() & 0xFFFF, to = random() & 0xFFFF;
        cases.push_back({from, to, !(to & 0x2) && random() % 2});
    }

    constexpr uint32_t COUNT = 5, FIRST = 2;
    for (const Case& c : cases)
    {
        SCOPED_TRACE(testing::Message() << std::hex << c.from << " to " << c.to << " transform " << c.transform);
        const size_t fromWords = GrFvfGetSize(c.from) / 4, toWords = GrFvfGetSize(c.to) / 4;
        std::vector<uint32_t> from(fromWords * COUNT), to(toWords * (FIRST + COUNT) + 1, 0xCCCCCCCC);
        for (uint32_t& word : from)
        {
            const float value = unit(random);
            std::memcpy(&word, &value, 4);
        }
        ConvertFvf(to.data(), FIRST, c.to, from.data(), c.from, COUNT, matrices, c.transform);
        for (uint32_t i = 0; i < COUNT; ++i)
            ASSERT_EQ(Split(to.data() + (FIRST + i) * toWords, c.to),
                      Expected(Split(from.data() + i * fromWords, c.from), c.to, matrices, c.transform));
        EXPECT_EQ(to.back(), 0xCCCCCCCC);
        EXPECT_TRUE(std::all_of(to.begin(), to.begin() + static_cast<ptrdiff_t>(FIRST * toWords),
                                [](uint32_t word) { return word == 0xCCCCCCCC; }));
    }

    // A transformed vertex has no index any more.
    CheckRecorder checks;
    uint32_t vertex[4] = {};
    ConvertFvf(vertex, 0, 0x3, vertex, 0x1, 1, matrices, true);
    EXPECT_EQ(checks.Take(), 1);
}

TEST(GrFvf, PacksUnitVectors)
{
    EXPECT_EQ(GrFvfPackVector({0, 0, 1}), 0x008080FF);
    EXPECT_EQ(GrFvfPackVector({1, 0, 0}), 0x00FF8080);
    EXPECT_EQ(GrFvfPackVector({-1, -1, -1}), 0);
}

TEST(GrFvf, MakesFormats)
{
    const GrFvfLayout skinned = GrFvfMake(true, 2, 3);
    EXPECT_EQ(skinned.format, 0x307);
    EXPECT_EQ(skinned.size, 44);
    EXPECT_EQ(GrFvfMake(false, 0, 1).size, 12);
}

TEST(GrFvf, MovesTextureCoordinates)
{
    struct
    {
        float position[3];
        float uv[2][2];
    } vertices[2] = {{{}, {{1, 2}, {3, 4}}}, {{}, {{5, 6}, {7, 8}}}};
    const GrMatrix turned = {{{0, -1, 0, 10}, {1, 0, 0, 20}, {0, 0, 1, 0}}, GR_MATRIX_ROTATED};
    GrFvfTransformTexCoords(vertices, 1, 0x301, 1, 1, turned);
    EXPECT_EQ(vertices[1].uv[1][0], 2);
    EXPECT_EQ(vertices[1].uv[1][1], 27);
    EXPECT_EQ(vertices[1].uv[0][0], 5);
    const GrMatrix scaled = {{{2, 9, 9, 1}, {9, 3, 9, 1}, {0, 0, 1, 0}}, GR_MATRIX_SCALED};
    GrFvfTransformTexCoords(vertices, 0, 0x301, 0, 1, scaled);
    EXPECT_EQ(vertices[0].uv[0][0], 3);
    EXPECT_EQ(vertices[0].uv[0][1], 7);

    CheckRecorder checks;
    GrFvfTransformTexCoords(vertices, 0, 0x301, 2, 2, scaled);
    EXPECT_EQ(checks.Take(), 1);
}
