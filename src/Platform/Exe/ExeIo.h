// Files of the operating system, read and written at 64-bit offsets, at once or queued for the workers.
//
// The queued operations of one file run one after another, in the order in which they were queued. But reads and writes
// don't wait for a flush or a marker before them, nor reads for writes to other places. The archive and stream layer
// (ExeFile.h) is the one user: everybody else opens files through it.
#pragma once

#include <cstdint>

class W9xFileRec;     // an open file

// What an open, a delete or an operation answers for its failure.
enum ExeFileError : uint32_t
{
    EXE_FILE_OK = 0,
    EXE_FILE_NOT_FOUND = 2,     // also what is no file on a disk
    EXE_FILE_BAD_PATH = 3,      // also every failure without a code of its own
    EXE_FILE_DENIED = 4,
    EXE_FILE_SHARING = 5,         // someone else has it open
    EXE_FILE_BAD_ARCHIVE = 6,     // an archive that can be neither loaded nor made anew
};

enum class ExeIoKind : uint32_t
{
    FLUSH = 0,
    READ = 1,
    MARKER = 2,     // does nothing but complete
    WRITE = 3,
};

// What the completion of an operation sees of it.
struct ExeIoResult
{
    uintptr_t param;     // as given when it was queued
    uint32_t key;
    // Of a flush: the first failure of any write since the last flush, or its own. Of a read: a real failure; a read
    // past the end of the file is none.
    ExeFileError error;
    uint64_t offset;
    void* buffer;
    uint64_t length;     // of a flush: the new length, or EXE_IO_KEEP_LENGTH
};

// Called on a worker's thread, or on one that waits for the operation, without a lock of the execution layer; it may
// queue further operations.
using ExeIoDoneProc = void (*)(W9xFileRec* file, ExeIoKind kind, const ExeIoResult& result, uintptr_t fileParam);

constexpr uint64_t EXE_IO_KEEP_LENGTH = ~uint64_t{0};

enum ExeIoOpenFlags : uint32_t
{
    EXE_IO_OPEN_WRITE = 1,         // must be writable; made when missing
    EXE_IO_OPEN_EXISTING = 4,      // is never made
    EXE_IO_OPEN_READ_ONLY = 8,     // no attempt to write
    EXE_IO_OPEN_VITAL = 16,        // the process ends when the disk is too full for it
};

enum ExeIoFlags : uint32_t
{
    EXE_IO_NOTIFY = 1,      // call the completion when the queued operation is done
    EXE_IO_NOW = 2,         // on the caller's thread, only while no queued operation of the file can be running
    EXE_IO_AWAITED = 4,     // the caller waits for it next, and mostly carries it out then: no worker is woken
    // Of a write: it may go to the disk together with another one less than a sector behind it, and what lies between them is
    // nobody's.
    EXE_IO_JOINS = 8,
};
constexpr uint32_t EXE_IO_SECTOR = 512;

// Opens by a path in full form. Without WRITE a file that can't be written opens for reading, and the error then says
// why it isn't writable. Size and last-write time (in system file time) are optional.
W9xFileRec* ExeIoOpen(const char16_t* path, ExeIoDoneProc done, ExeFileError* error, uint32_t openFlags,
                      uintptr_t fileParam, uint64_t* size = nullptr, uint64_t* time = nullptr);

// Operations still queued run to their end; the last one closes the file.
void ExeIoRelease(W9xFileRec* file, uint64_t newLength = EXE_IO_KEEP_LENGTH);

// These answer the key of the queued operation, or 0 when it was carried out at once; the error is then that of the
// operation. Bytes past the end of the file read as zeros. The buffer must live until the operation is done.
uint32_t ExeIoRead(W9xFileRec* file, void* buffer, uint64_t offset, uint32_t length, uint32_t flags, uintptr_t param,
                   ExeFileError* error = nullptr);
uint32_t ExeIoWrite(W9xFileRec* file, const void* buffer, uint64_t offset, uint32_t length, uint32_t flags,
                    uintptr_t param, ExeFileError* error = nullptr);

// Sets the length when one is given, then brings all that was written to the disk.
uint32_t ExeIoFlush(W9xFileRec* file, bool notify, uint64_t newLength, uintptr_t param);
uint32_t ExeIoQueueMarker(W9xFileRec* file, bool notify, uintptr_t param);

// Between the two, what this thread queues wakes no worker: that takes longer than all the rest, and so whoever queues under
// a lock leaves it first.
void ExeIoHoldCalls();
void ExeIoMakeCalls();

// True when the operation is done and its completion has returned; false after the time, in milliseconds.
bool ExeIoWait(W9xFileRec* file, uint32_t key, uint32_t timeout);

// Takes a read back that nobody wants any more: it is never carried out, and its completion isn't called. False when it has
// begun already.
bool ExeIoCancelRead(W9xFileRec* file, uint32_t key);

bool ExeIoDelete(const char16_t* path);
