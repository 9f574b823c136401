#include "Model/MdlInt.h"

ModelVertexLayout ModelBuildVertexFormat(bool, bool, bool, bool, uint32_t, uint32_t)
{
    return {};
}

GrFvf ModelVertexFormatToGraphics(uint32_t)
{
    return 0;
}

uint32_t ModelVertexAttrOffset(GrFvf, GrFvf)
{
    return 0;
}

bool ModelInterleaveVertices(std::span<uint8_t>, GrFvf, uint32_t, const ModelVertexSources&)
{
    return false;
}

bool ModelTexCoordsEqual(GrFvf, const uint8_t*, const uint8_t*)
{
    return false;
}
