#include "Platform/Os/OsCmd.h"

#include "Win/Kernel.h"

const char16_t* OsCmdGetLine()
{
    return GetCommandLineW();
}
