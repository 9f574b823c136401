#include "Fuzz/Fuzz.h"

#include "../../tools/Support/PathWriter.h"
#include "Engine/Path/PathApi.h"

// Whatever stands on a map: its path maps are built, and read, or there is a message. After three bytes come as many seeds,
// connections and obstacles, then the heights of a small piece of ground, and lines.
void FuzzOne(std::span<const uint8_t> input)
{
    constexpr uint32_t side = 12;
    constexpr Rect map = {-576, -576, 576, 576};
    ByteReader in(input);
    const uint8_t options = in.U8();
    const uint8_t counts = in.U8();
    std::vector<Vec2> seeds = in.ReadList<Vec2>(counts & 3u);
    seeds.push_back({0, 0});
    const std::vector<Vec2> connections = in.ReadList<Vec2>(counts >> 2 & 7u);
    const std::vector<PathCircle> obstacles = in.ReadList<PathCircle>(counts >> 5);
    std::vector<float> heights;
    for (uint32_t i = 0; i < side * side; ++i)
        heights.push_back(options & 1 ? 0 : static_cast<float>(static_cast<int8_t>(in.U8())) * 4);
    std::vector<PathSourceVertex> vertices = in.ReadList<PathSourceVertex>(in.Left() / sizeof(PathSourceVertex));
    if (options & 2)
        for (PathSourceVertex& vertex : vertices)
        {
            // Places that often coincide.
            const auto snap = [](float value)
            { return std::abs(value) < 1e6f ? static_cast<float>(static_cast<int32_t>(value) % 12 * 48) : 0; };
            vertex.position = {snap(vertex.position.x), snap(vertex.position.y), 0};
            vertex.plane &= 3;
            vertex.otherPlane &= 3;
            vertex.portal &= 7;
        }

    MsProgress progress;
    std::vector<uint8_t> full;
    ByteWriter out(full);
    const PathBuildInput land = {.version = options >> 2 & 3u,
                                 .flags = options >> 4 & 1u,
                                 .rect = map,
                                 .columns = side,
                                 .rows = side,
                                 .heights = heights,
                                 .vertices = vertices,
                                 .connections = connections,
                                 .obstacles = obstacles};
    if (PathBloat(land, WriteCompactPaths(seeds), progress, out) && !PathImport({}, full, progress))
        ED_FAIL("What was built can't be read");
}
