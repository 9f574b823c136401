// Not built yet.
#include "Client/Cinematic/CiCli.h"

bool CiCliIsRunning()
{
    return {};
}

void CiCliRequestSkip()
{
}

void CiCliReset()
{
}
