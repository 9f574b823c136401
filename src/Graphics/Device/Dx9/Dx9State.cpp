#include "Graphics/Device/Dx9/Dx9Int.h"

void Dx9ShaderStateReset(Dx9Device&)
{
}

void Dx9ShaderStateRelease(Dx9Device&)
{
}

DdiResult Dx9MaterialPrepare(Dx9Device&, uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return DdiResult::FAILED;
}

void Dx9MaterialProgramDestroy(Dx9Device&, uint32_t)
{
}
