// The title tracks that characters climb.
#pragma once

#include "Text/TextApi.h"

constexpr uint32_t TITLE_COUNT = 48;
constexpr uint32_t TITLE_NONE = TITLE_COUNT;

struct ConstTitle
{
    uint32_t id;
    TextId name;
};

const ConstTitle& ConstTitleGet(uint32_t title);
