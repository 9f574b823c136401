// Not built yet.
#include "Client/Mission/MsCli.h"

std::optional<MsCliClock> MsCliClockGet()
{
    return {};
}

std::optional<TimeMs> MsCliClockGetRemaining()
{
    return {};
}

std::optional<MsCliProgress> MsCliProgressGet(uint32_t)
{
    return {};
}

void MsCliProgressUpdate(float)
{
}
