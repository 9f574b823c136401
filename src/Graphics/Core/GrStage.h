// Turns the layers of a material into passes of stage records that fit what a device can do at once.
//
// A device layer asks for pass after pass and says how many records each may have; with fewer, the layers spread over
// more passes. Nothing is kept between two requests, so each builds the earlier passes again.
#pragma once

#include "Graphics/Core/GrMat.h"
#include "Graphics/Core/GrMatStage.h"

#include <array>

constexpr uint32_t GR_STAGE_MOST_LAYERS = 32;

struct GrStageLayer
{
    uint32_t operation;     // below GR_LAYER_OPS
    uint32_t flags;         // GrLayerFlags
};

struct GrStagePass
{
    bool isBuilt = false;     // false: there is no such pass, or it can't fit
    bool isLast = false;
};

// Builds one pass. The count of this pass says how many records fit, and then how many there are; those of earlier
// passes are what the builder told for them. A record's texture is the layer that it samples.
GrStagePass GrStageBuildPass(std::span<const GrStageLayer> layers, uint32_t pass, uint32_t* counts,
                             GrMatStage* records);

// Whether the flags of a material's layers go together; a failed check, if not.
bool GrStageCheckLayerFlags(std::span<const GrStageLayer> layers);

// A layer has one of these alpha parts just when it has one of these inputs.
constexpr uint32_t GR_LAYER_ALPHA_PARTS = GR_LAYER_INPUT_ADDED | GR_LAYER_INPUT_MULTIPLIED | GR_LAYER_INPUT_DOUBLED;
constexpr uint32_t GR_LAYER_INPUTS =
    GR_LAYER_PART_COLOR | GR_LAYER_PART_ALPHA | GR_LAYER_LIGHT_COLOR | GR_LAYER_LIGHT_ALPHA;
