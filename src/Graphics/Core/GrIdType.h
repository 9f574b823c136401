// The kinds of graphics objects that device layers know by id.
#pragma once

#include "Base/rtl/Types.h"

enum GrIdType : uint32_t
{
    GR_ID_TEXTURE_SET = 0,     // interned list of a material's textures
    GR_ID_DEVICE = 1,
    GR_ID_DYNAMIC_GEOSET = 2,     // dynaset, cloth, cloud, lightning, streak
    GR_ID_VIEW = 3,
    GR_ID_GEOSET = 4,       // index list and range tables
    GR_ID_VERTICES = 5,     // vertex record that geosets share
    GR_ID_MODEL = 6,
    GR_ID_PERF_GRAPH = 7,
    GR_ID_MATERIAL = 8,     // material description
    GR_ID_PIXEL_PROGRAM = 9,
    GR_ID_VERTEX_PROGRAM = 10,
    GR_ID_TEXTURE = 11,     // 2-D and cube
    GR_ID_TYPES = 12,       // also marks an object whose id was released
};

constexpr uint32_t GR_ID_NONE = 0xFFFFFFFF;
