// How often each coverage occurs in a font: its thresholds are chosen by that.
#pragma once

#include "Graphics/Image/Font/FntRle.h"

struct FntHistogram
{
    uint32_t counts[256] = {};
};

// Counts the pixels of all streams; false when they are damaged. What was read until then is counted.
bool FntHistBuild(FntHistogram& histogram, FntBytes streams);

// The coverage that occurs most often from one to another, both included; of several the lowest.
uint8_t FntHistFindPeak(const FntHistogram& histogram, uint32_t from, uint32_t to);

// The coverage below which a part of the pixels lies, among those from one to another, both included.
uint8_t FntHistPercentile(const FntHistogram& histogram, uint32_t from, uint32_t to, uint32_t percent);
