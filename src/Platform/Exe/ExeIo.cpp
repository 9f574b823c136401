#include "Platform/Exe/ExeIo.h"

#include "Base/Error/Check.h"
#include "Base/rtl/Str.h"
#include "Platform/Exe/ExeDriver.h"
#include "Platform/Exe/ExeThread.h"
#include "Platform/Exe/W9xWork.h"
#include "Platform/Os/OsAnsi.h"
#include "Platform/Os/OsPath.h"

W9xFileRec* ExeIoOpen(const char16_t* path, ExeIoDoneProc done, ExeFileError* error, uint32_t openFlags,
                      uintptr_t fileParam, uint64_t* size, uint64_t* time)
{
    if (!ED_CHECK(path) || !ED_CHECK(done) || !ED_CHECK(error))
        return nullptr;
    char16_t fullPath[PATH_SIZE];
    *error = EXE_FILE_BAD_PATH;
    if (!ED_CHECK(PathGetFull(fullPath, path, PATH_SIZE)) || !ED_CHECK(StrCompareIW(fullPath, path) == 0))
        return nullptr;
    ExeEnsureStarted();
    return g_exeDriver.openFile(path, done, error, openFlags, fileParam, size, time);
}

void ExeIoRelease(W9xFileRec* file, uint64_t newLength)
{
    if (ED_CHECK(file))
        g_exeDriver.releaseFile(file, newLength);
}

uint32_t ExeIoRead(W9xFileRec* file, void* buffer, uint64_t offset, uint32_t length, uint32_t flags, uintptr_t param,
                   ExeFileError* error)
{
    if (!ED_CHECK(file) || !ED_CHECK(buffer) || !ED_CHECK(length != 0))
        return 0;
    return g_exeDriver.readFile(file, buffer, offset, length, flags, param, error);
}

uint32_t ExeIoWrite(W9xFileRec* file, const void* buffer, uint64_t offset, uint32_t length, uint32_t flags,
                    uintptr_t param, ExeFileError* error)
{
    if (!ED_CHECK(file) || !ED_CHECK(buffer) || !ED_CHECK(length != 0))
        return 0;
    return g_exeDriver.writeFile(file, buffer, offset, length, flags, param, error);
}

uint32_t ExeIoFlush(W9xFileRec* file, bool notify, uint64_t newLength, uintptr_t param)
{
    return ED_CHECK(file) ? g_exeDriver.queueFlush(file, notify, newLength, param) : 0;
}

uint32_t ExeIoQueueMarker(W9xFileRec* file, bool notify, uintptr_t param)
{
    return ED_CHECK(file) ? g_exeDriver.queueMarker(file, notify, param) : 0;
}

void ExeIoHoldCalls()
{
    W9xWorkHoldCalls(true);
}

void ExeIoMakeCalls()
{
    W9xWorkHoldCalls(false);
}

bool ExeIoWait(W9xFileRec* file, uint32_t key, uint32_t timeout)
{
    return !ED_CHECK(file) || g_exeDriver.waitForFile(file, key, timeout);
}

bool ExeIoCancelRead(W9xFileRec* file, uint32_t key)
{
    return ED_CHECK(file) && g_exeDriver.cancelRead(file, key);
}

bool ExeIoDelete(const char16_t* path)
{
    return ED_CHECK(path) && OsAnsiDeleteFile(path);
}
