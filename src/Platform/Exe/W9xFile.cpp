#include "Platform/Exe/W9xFile.h"

#include "Base/Error/Check.h"

void W9xFileAddRef(W9xFileRec*)
{
    ED_NOT_IMPLEMENTED();
}

void W9xFileDropRef(W9xFileRec*)
{
    ED_NOT_IMPLEMENTED();
}

void W9xFileExecute(W9xFileRec*, W9xFileOp*, ExeLock&, uint32_t)
{
    ED_NOT_IMPLEMENTED();
}

void W9xFileFreeBlock(W9xFileRec*, W9xFileOp*)
{
    ED_NOT_IMPLEMENTED();
}
