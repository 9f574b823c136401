// What the descriptions of clouds and lightning are made of.
#pragma once

#include "Base/rtl/Types.h"

// Any number between the two; the lesser one comes first.
struct GrRange
{
    float min = 0;
    float max = 0;
};

// A value at a time, in seconds. Times rise from key to key; between two keys the value changes evenly.
template <typename Value>
struct GrKey
{
    float time;
    Value value;
};
using GrColorKey = GrKey<uint32_t>;     // ARGB
using GrSizeKey = GrKey<float>;
