#include "Platform/Exe/W9xWork.h"

#include "Base/Error/Check.h"
#include "Platform/Exe/W9xThread.h"

#include <utility>

namespace
{
constinit HANDLE s_work = nullptr;
}

void W9xWorkOpen()
{
    s_work = CreateEventW(nullptr, FALSE, FALSE, nullptr);
    ED_CHECK(s_work);
}

HANDLE W9xWorkGetEvent()
{
    return s_work;
}

bool W9xWorkRunNext()
{
    return false;
}

void W9xWorkClose()
{
}

void W9xWorkFree()
{
    CloseHandle(std::exchange(s_work, nullptr));
}

uint32_t W9xFileQueue(W9xFileRec*, W9xFileOp*)
{
    ED_NOT_IMPLEMENTED();
    return 0;
}

bool W9xFileWait(W9xFileRec*, uint32_t, uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return true;
}
