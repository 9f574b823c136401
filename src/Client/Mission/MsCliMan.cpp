// Not built yet.
#include "Client/Mission/MsCliInt.h"

void MsFilesReset()
{
}

void MsFilesEndPhase()
{
}

void MsFilesSendReport()
{
}
