// The back end of the execution layer: the calls through which it reaches the operating system.
//
// The front ends (ExeThread.h, ExeIo.h, ExeSocket.h) check what they are given and go through this table; nobody else
// does. Another system would bring a table of its own.
#pragma once

#include "Platform/Exe/W9xFile.h"
#include "Platform/Exe/W9xSocket.h"
#include "Platform/Exe/W9xThread.h"

struct ExeDriver
{
    void (*stop)();
    void (*run)();
    void (*startWorkers)();
    void (*stopWorkers)(uint32_t timeoutMs);
    void (*sleep)(uint32_t ms);

    decltype(&W9xFileAlloc) allocBlock;
    decltype(&W9xFileFree) freeBlock;
    decltype(&W9xFileOpen) openFile;
    decltype(&W9xFileCreate) createFile;
    decltype(&W9xFileRelease) releaseFile;
    decltype(&W9xFileRead) readFile;
    decltype(&W9xFileWrite) writeFile;
    decltype(&W9xFileQueueFlush) queueFlush;
    decltype(&W9xFileWait) waitForFile;
    decltype(&W9xFileCancelRead) cancelRead;
    decltype(&W9xFileQueueMarker) queueMarker;
    decltype(&W9xFileSetTimeSlot) setFileTime;

    decltype(&W9xSocketConnect) connectSocket;
    decltype(&W9xSocketCancelConnect) cancelConnect;
    decltype(&W9xSocketSend) sendSocket;
    decltype(&W9xSocketShutdown) shutdownSocket;
    decltype(&W9xSocketDestroy) destroySocket;
    decltype(&W9xSocketSetOption) setSocketOption;
};
extern const ExeDriver g_exeDriver;
