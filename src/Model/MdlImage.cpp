// Not built yet.
#include "Model/MdlImage.h"

ModelUiImages ModelLoadUiImages(const char16_t*, uint32_t, uint32_t)
{
    return {};
}
