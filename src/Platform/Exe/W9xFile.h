// The Windows back end of ExeIo.h, and what the worker pool needs to run its queued operations.
//
// A file record lives until its opener and every queued operation have dropped their references. The file itself is
// closed as soon as none of them needs it.
#pragma once

#include "Base/rtl/Types.h"
#include "Platform/Exe/ExeIo.h"
#include "Win/Types.h"

#include <span>

struct W9xFileOp;     // a queued operation

void W9xFileAddRef(W9xFileRec* file);
void W9xFileDropRef(W9xFileRec* file);

// For the thread that has just taken an operation. Still under the worker lock, what changes the file enters its lock; then
// the operation runs, and its completion is called. A flush leaves the file's lock before it waits for the disk.
void W9xFileEnter(W9xFileRec* file, const W9xFileOp& op);
void W9xFileExecute(W9xFileRec* file, W9xFileOp* op, uint32_t key, std::span<W9xFileOp* const> joined);
void W9xFileFreeBlock(W9xFileOp* op);

// Whether an operation may run although one of the same file that was queued before it isn't done: reads and writes needn't
// wait for a flush, which only brings to the disk what was written before it, unless it changes the length; nor for a
// marker; nor reads for what leaves alone what they read.
bool W9xFileMayPass(const W9xFileOp& later, const W9xFileOp& earlier);

// Takes what a read wants from a write that still waits, if that has all of it. The read then passes everything.
void W9xFileReadFrom(W9xFileOp& read, const W9xFileOp& earlier);

// Whether a write may go to the disk together with the one before it, and those that the first one has joined already. They
// are handed to its execution, and have nothing left to do when their own turn comes.
bool W9xFileMayJoin(const W9xFileOp& later, const W9xFileOp& earlier, const W9xFileOp& first);

bool W9xFileIsMarker(const W9xFileOp& op);
bool W9xFileIsRead(const W9xFileOp& op);

// The driver's slots; ExeIo.h tells what they do.
W9xFileRec* W9xFileOpen(const char16_t* path, ExeIoDoneProc done, ExeFileError* error, uint32_t openFlags,
                        uintptr_t fileParam, uint64_t* size, uint64_t* time);

// One system call with exactly these values.
struct W9xFileCreateArgs
{
    ExeFileError* error;     // what the call said, also when it succeeded: DENIED for a file that was there before
    DWORD access;
    DWORD disposition;
    DWORD shareMode;
    DWORD attributes;
    uintptr_t fileParam;
    uint64_t* size;     // these may be null, and are written only when a record is returned
    uint64_t* time;
};
W9xFileRec* W9xFileCreate(const char16_t* path, ExeIoDoneProc done, const W9xFileCreateArgs& args);

void W9xFileRelease(W9xFileRec* file, uint64_t newLength);
void W9xFileSetTimeSlot(W9xFileRec* file, uint64_t time);     // of its last write, at once
void* W9xFileAlloc(size_t size);
void W9xFileFree(void* block);
uint32_t W9xFileRead(W9xFileRec* file, void* buffer, uint64_t offset, uint32_t length, uint32_t flags, uintptr_t param,
                     ExeFileError* error);
bool W9xFileCancelRead(W9xFileRec* file, uint32_t key);
uint32_t W9xFileWrite(W9xFileRec* file, const void* buffer, uint64_t offset, uint32_t length, uint32_t flags,
                      uintptr_t param, ExeFileError* error);
uint32_t W9xFileQueueFlush(W9xFileRec* file, bool notify, uint64_t newLength, uintptr_t param);
uint32_t W9xFileQueueMarker(W9xFileRec* file, bool notify, uintptr_t param);

// What a failed system call means for a file.
ExeFileError ExeMapWin32Error(DWORD error);
