// Models that are drawn together picture after picture, as those of the interface are. What one picture finds out about
// them serves the next ones, until one of them changes. Their geosets must keep the indices that they have.
#pragma once

#include "Graphics/Core/GrHandle.h"

#include <span>

using HGrModelList = HandleTo<class GrModelList>*;

HGrModelList GrModelListCreate();

// They take the place of those that the list had. The list keeps them alive.
void GrModelListSet(HGrModelList list, std::span<const HGrModel> models);

// Does what GrDeviceRenderModels does with the same models.
void GrModelListRender(HGrDevice device, HGrModelList list);

// Of the visible parts of any models. Vertices count as if triangles used them: rays look at each.
uint32_t GrModelsCountTriangles(std::span<const HGrModel> models);
