// Which files of the archive a program opens to read. The linker puts this before the real function (CMakeLists.txt), so
// only one source of the program may include it.
#pragma once

#include "Base/rtl/Ids.h"
#include "Platform/Exe/ExeFile.h"

#include <mutex>
#include <set>
#include <utility>

using FileStream = std::pair<FileId, uint8_t>;

namespace
{
std::mutex s_openedLock;
std::set<FileStream> s_opened;
}

// Those since the last call.
inline std::set<FileStream> TakeOpenedFiles()
{
    const std::lock_guard guard(s_openedLock);
    return std::exchange(s_opened, {});
}

bool OpenReal(ExeArchiveFile*, FileId, uint8_t, uint32_t,
              ExeFileStream**) asm("__real__Z11ExeFileOpenP14ExeArchiveFile6FileIdhjPP13ExeFileStream");
bool OpenNoted(ExeArchiveFile* archive, FileId file, uint8_t stream, uint32_t access,
               ExeFileStream** open) asm("__wrap__Z11ExeFileOpenP14ExeArchiveFile6FileIdhjPP13ExeFileStream");
bool OpenNoted(ExeArchiveFile* archive, FileId file, uint8_t stream, uint32_t access, ExeFileStream** open)
{
    const bool isThere = OpenReal(archive, file, stream, access, open);
    if (isThere && (access & ~EXE_FILE_NOW) == EXE_FILE_READ)
    {
        const std::lock_guard guard(s_openedLock);
        s_opened.emplace(file, stream);
    }
    return isThere;
}
