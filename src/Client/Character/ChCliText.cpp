// Not built yet.
#include "Client/Character/ChCli.h"

const CharCliNamedValues* CharCliGetNamedValues()
{
    return {};
}
