#include "Model/MdlInt.h"

MdlFileRecords ModelFileLoad(const char16_t* name, uint32_t parts)
{
    MdlFileRecords records;
    if (parts & MDL_LOAD_GEOMETRY)
        records.geometry = MdlGeometryRef(new MdlGeometry(name));
    if (parts & MDL_LOAD_SKELETON)
        records.skeleton = MdlSkeletonRef(new MdlSkeleton(name));
    return records;
}

bool ModelFileCacheFind(MdlKind, const char16_t*)
{
    return false;
}

HFile ModelFileRebloat(const char16_t*, bool)
{
    return nullptr;
}
