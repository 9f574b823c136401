// Not built yet.
#include "Engine/Controls/CtlEditText.h"

char16_t CtlEditFilterChar(char16_t, char16_t, char16_t, uint32_t)
{
    return {};
}
