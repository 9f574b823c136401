// Not built yet.
#include "AgentView/AvCharInt.h"

void AvShadowStartup()
{
}

void AvShadowUpdatePriorities()
{
}

void AvShadowApplyPending()
{
}

void AvShadowShutdown()
{
}

uint32_t AvShadowGetQuality()
{
    return {};
}

void AvShadowSetQuality(uint32_t)
{
}

bool CharView::UpdateShadow(bool, float)
{
    return false;
}

void CharView::FadeShadow(float)
{
}
