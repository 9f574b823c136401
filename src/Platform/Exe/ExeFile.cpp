#include "Platform/Exe/ExeFile.h"

#include "Base/Error/Check.h"

ExeArchiveFile* ExeFileOpenArchive(const char16_t*, uint32_t, ExeFileError*, ExeArchiveProgressProc)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

void ExeFileCloseArchive(ExeArchiveFile*)
{
    ED_NOT_IMPLEMENTED();
}

bool ExeFileStreamExists(ExeArchiveFile*, FileId, uint8_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

bool ExeFileOpen(ExeArchiveFile*, FileId, uint8_t, uint32_t, bool*)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

void ExeFileClose(ExeArchiveFile*, FileId, uint8_t, bool*)
{
    ED_NOT_IMPLEMENTED();
}

bool ExeFileIsReadComplete(ExeArchiveFile*, FileId, uint8_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

const uint8_t* ExeFileGetData(ExeArchiveFile*, FileId, uint8_t, uint32_t*)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

void ExeFileReleaseData(const void*)
{
    ED_NOT_IMPLEMENTED();
}

void ExeFileWrite(ExeArchiveFile*, FileId, uint8_t, const void*, uint32_t, ExeFileStore, bool*)
{
    ED_NOT_IMPLEMENTED();
}

bool ExeFileDelete(ExeArchiveFile*, FileId)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

bool ExeFileLink(ExeArchiveFile*, FileId, FileId)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

bool ExeFileGetLinkRange(ExeArchiveFile*, FileId, FileId*, FileId*)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

void ExeFileSetWriteThrough(ExeArchiveFile*, bool)
{
    ED_NOT_IMPLEMENTED();
}

void ExeFileListArchive(ExeArchiveFile*, std::vector<StreamListRecord>&)
{
    ED_NOT_IMPLEMENTED();
}

void ExeFileImportArchive(ExeArchiveFile*, ExeArchiveFile*, std::vector<StreamListRecord>&, ExeFileImportProc, void*,
                          bool*)
{
    ED_NOT_IMPLEMENTED();
}

ExeOsFile* ExeFileOpenPath(const char16_t*, uint32_t, ExeFileError*)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

bool ExeFileIsPathReadComplete(ExeOsFile*)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

const uint8_t* ExeFileGetPathData(ExeOsFile*, uint32_t*)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

void ExeFileWritePath(ExeOsFile*, const void*, uint32_t, bool)
{
    ED_NOT_IMPLEMENTED();
}

bool ExeFileDeletePath(const char16_t*, ExeFileError*)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

void ExeFileClosePath(ExeOsFile*)
{
    ED_NOT_IMPLEMENTED();
}

const char16_t* ExeFileToWideText(const uint8_t*, uint32_t, uint32_t*)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

void ExeFileSetIoLimit(uint64_t)
{
    ED_NOT_IMPLEMENTED();
}
