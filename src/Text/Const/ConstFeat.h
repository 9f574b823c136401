// The feats: deeds that are counted in points.
#pragma once

#include "Text/TextApi.h"

constexpr uint32_t FEAT_COUNT = 13;

struct ConstFeat
{
    uint32_t id;
    MapId map;
    TextId name;
    uint32_t points;
};

const ConstFeat& ConstFeatGet(uint32_t feat);
