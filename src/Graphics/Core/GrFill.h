// How much of the screen parts of models cover. Files choose how large triangles are: a few thousand that each cover all of it
// take as long to draw as millions of small ones.
#pragma once

#include "Graphics/Core/GrCombiner.h"

class GrView;

// About how often the part covers the whole screen, of which its bound's nearest point lies at that depth. The model was
// combined.
float GrFillMeasure(GrModelPart& part, std::span<const GrMatrix> matrices, uint32_t triangles, const GrView* view,
                    float nearest);
