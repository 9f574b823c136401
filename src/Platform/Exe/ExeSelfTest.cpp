#include "Platform/Exe/ExeSelfTest.h"

#include "Base/Error/Check.h"

bool ExeSelfTestRunFor(uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return true;
}

void ExeSelfTestRelease()
{
}
