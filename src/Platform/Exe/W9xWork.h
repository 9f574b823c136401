// The queue of file operations, as the worker threads see it.
#pragma once

#include "Win/Types.h"

void W9xWorkOpen();               // before the workers start
HANDLE W9xWorkGetEvent();         // set when there is something to run
HANDLE W9xWorkGetReadEvent();     // when there may be a read

// Runs the operation that waited longest; false when there is none.
bool W9xWorkRunNext();

// Runs a read that needn't wait for what was queued before it; false when there is none.
bool W9xWorkRunNextRead();

// Whether what this thread queues wakes workers only when it no longer holds their calls back.
void W9xWorkHoldCalls(bool holds);

void W9xWorkClose();     // waits until everything that was queued is done; nothing can be queued afterwards
void W9xWorkFree();      // after the workers' end
