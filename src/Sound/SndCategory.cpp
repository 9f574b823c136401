// Not built yet.
#include "Sound/SndInt.h"

void SndLoadCategoryFile(const FileRef&)
{
}

SndCategoryRecord* SndCategoryFind(uint32_t)
{
    static constinit SndCategoryRecord s_default = {};
    return &s_default;
}

SndCategoryRecord* SndCategoryGet(uint32_t id)
{
    return SndCategoryFind(id);
}

void SndCategoryUpdateLimits()
{
}

void SndCategoryFreeAll()
{
}
