// The title tracks that characters climb.
#pragma once

#include "Base/rtl/Ids.h"
#include "Text/TextApi.h"

constexpr uint32_t TITLE_COUNT = 48;
constexpr TitleId TITLE_NONE{TITLE_COUNT};

struct ConstTitle
{
    TitleId id;
    TextId name;
};

const ConstTitle& ConstTitleGet(TitleId title);
