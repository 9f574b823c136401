// Not built yet.
#include "Ui/Controls/UiAccountFeatureHelpers.h"

uint32_t UiAccountFeatureKind(uint32_t)
{
    return 0;
}

TextId UiAccountFeatureTextId(uint32_t)
{
    return {};
}

uint32_t UiAccountFeatureCount(uint32_t)
{
    return 0;
}
