#include "Graphics/Device/Dx9/Dx9Int.h"

DdiResult Dx9DrawBatch(Dx9Device&, const DdiDrawBatch&)
{
    ED_NOT_IMPLEMENTED();
    return DdiResult::OK;
}

DdiResult Dx9SetLight(Dx9Device&, const DdiLight&)
{
    ED_NOT_IMPLEMENTED();
    return DdiResult::OK;
}

void Dx9BatchReset(Dx9Device&)
{
}
