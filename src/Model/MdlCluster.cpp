// Not built yet.
#include "Model/MdlInt.h"

ModelClusters ModelClusterLoad(std::span<const char16_t* const> files)
{
    ModelClusters clusters;
    clusters.models.resize(files.size());
    return clusters;
}
