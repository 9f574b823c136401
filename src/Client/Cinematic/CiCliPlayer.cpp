// Not built yet.
#include "Client/Cinematic/CiCli.h"

CiCliCamera CiCliGetCamera(float)
{
    return {};
}
