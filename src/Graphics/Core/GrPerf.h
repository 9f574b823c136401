// What a frame costs: counters with the history of the last second, and the graphs that the overlay draws.
#pragma once

#include "Graphics/Core/GrHandle.h"

#include <span>

enum GrPerfCounter : uint32_t
{
    GR_PERF_RENDER_CALLS = 0,
    GR_PERF_TRANSFORMS = 1,     // bones and texture transforms of the queued models
    GR_PERF_DRAWS = 2,          // that reached the device
    GR_PERF_FONT_CACHE = 3,
    GR_PERF_FRAMES = 4,
    GR_PERF_PART_LIGHTS = 5,               // the most lights of one part, summed over the frames
    GR_PERF_FIRST_TEXTURE_CHANGES = 6,     // in first passes
    GR_PERF_TEXTURE_CHANGES = 7,
    GR_PERF_MODELS = 8,
    GR_PERF_CULLS = 9,
    GR_PERF_PARTS = 10,     // of the queued models
    GR_PERF_PARTS_QUEUED = 11,
    GR_PERF_TRIANGLES = 12,
    GR_PERF_VERTICES = 13,
    GR_PERF_STATIC_UPLOADS = 14,
    GR_PERF_DYNAMIC_UPLOADS = 15,
    GR_PERF_TEXTURE_BYTES = 16,     // of those that were used
    GR_PERF_VIDEO_BYTES = 17,       // of those textures, the screen and its buffers
    GR_PERF_COUNTERS = 18
};

enum class GrPerfForm : uint32_t
{
    PER_FRAME = 0,      // average over the last second
    THIS_FRAME = 1,     // so far
    LAST_FRAME = 2,
    PER_SECOND = 3,
    TOTAL = 4     // since the start, up to the last frame
};

// For the device layers; answers the new value.
uint32_t GrPerfAddCounter(uint32_t counter, uint32_t amount);

uint32_t GrPerfGetCounter(uint32_t counter, GrPerfForm form);

constexpr uint32_t GR_PERF_GRAPH_LABELS = 32;

struct GrPerfGraphSetup
{
    const char16_t* title = nullptr;
    std::span<const char16_t* const> seriesNames;
    std::span<const uint32_t> colors;     // one a series
    float rangeLow = 0;
    float rangeHigh = 0;
    std::span<const char16_t* const> labels;     // at most GR_PERF_GRAPH_LABELS
};

// Null when the set-up is not whole.
HGrPerfGraph GrPerfGraphCreate(const GrPerfGraphSetup& setup);

// Gives the graph new values, one a series, and has the overlay of the default device draw it.
void GrPerfGraphShow(HGrPerfGraph graph, std::span<const float> values);
