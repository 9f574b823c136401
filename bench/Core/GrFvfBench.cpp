#include "Support/Figure.h"

#include "Graphics/Core/GrFvf.h"

#include <cstring>
#include <random>

namespace
{
// As much as a map has: it comes from memory and goes there, not from a cache that just held it.
constexpr uint32_t VERTICES = 1000000;

// Fast paths are measured against copying as many bytes as they write.
void CompareWithCopy(const char* name, GrFvf from, GrFvf to, bool transform)
{
    std::vector<float> source(VERTICES * GrFvfGetSize(from) / 4, 0.5f), result(VERTICES * GrFvfGetSize(to) / 4);
    auto* words = reinterpret_cast<uint32_t*>(source.data());
    for (uint32_t i = 0; from & GR_FVF_MATRIX_INDEX && i < VERTICES; ++i)
        words[i * GrFvfGetSize(from) / 4 + 3] = i / (VERTICES / 20);     // range by range, as geosets store them
    GrMatrix matrices[20] = {};
    for (GrMatrix& m : matrices)
        m = {{{1, 0.1f, 0, 5}, {0, 1, 0.1f, 6}, {0.1f, 0, 1, 7}}, GR_MATRIX_ROTATED};
    const std::vector<float> copied(result.size());
    std::vector<float> copy(result.size());
    CompareSpeed(
        name, 0.5, [&] { ConvertFvf(result.data(), 0, to, source.data(), from, VERTICES, matrices, transform); },
        [&]
        {
            std::memcpy(copy.data(), copied.data(), copy.size() * sizeof(float));
            Keep(copy.data());
        });
}
}

BENCH(ConvertVertices)
{
    CompareWithCopy("drop a normal, against memcpy", 0x105, 0x101, false);
    CompareWithCopy("add a texture set, against memcpy", 0x305, 0x705, false);
    CompareWithCopy("pack tangent frames, against memcpy", 0x335, 0x341, false);
    CompareWithCopy("skin positions and normals, against memcpy", 0x107, 0x105, true);
    CompareWithCopy("skin and pack tangent frames, against memcpy", 0xF37, 0xF41, true);
}
