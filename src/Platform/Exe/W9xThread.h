// The worker pool and the file operations that are queued for it.
#pragma once

#include "Base/rtl/Types.h"

class W9xFileRec;
struct W9xFileOp;

void W9xRun();     // until W9xStop, which may come first
void W9xStop();
void W9xSleep(uint32_t ms);

void W9xWorkersStart();
void W9xWorkersWake();
void W9xWorkersStop(uint32_t timeoutMs);     // after all that is queued was done

// Takes a reference on the file and the operation itself, and answers its key, which is never 0. Who waits for an operation
// next, without a limit, carries it out himself unless others stand in its way.
uint32_t W9xFileQueue(W9xFileRec* file, W9xFileOp* operation, bool isAwaited);

// Takes a read out of the queue, with what W9xFileQueue took; false when it isn't there any more.
bool W9xFileUnqueueRead(uint32_t key);

// True when the operation is done and its completion has returned; false after the time. 0 only asks.
bool W9xFileWait(W9xFileRec* file, uint32_t key, uint32_t timeoutMs);
