#include "Platform/Exe/ExeArchive.h"

#include "Base/Error/Check.h"

ExeArchive* ExeArchiveOpen(bool, const ExeArchiveIo&, uint64_t, ExeArchiveProgressProc)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

uint64_t ExeArchiveClose(ExeArchive*)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

uint32_t ExeArchiveFindStream(const ExeArchive*, FileId, uint8_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

ExeArchiveStreamInfo ExeArchiveGetStreamInfo(const ExeArchive*, FileId, uint8_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

void ExeArchiveReadEntry(ExeArchive*, uint32_t, void*, uint32_t*)
{
    ED_NOT_IMPLEMENTED();
}

uint32_t ExeArchiveWriteStream(ExeArchive*, FileId, uint8_t, std::span<const uint8_t>, uint16_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

bool ExeArchiveDeleteFile(ExeArchive*, FileId)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

bool ExeArchiveLinkFile(ExeArchive*, FileId, FileId)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

ExeArchiveLinkRange ExeArchiveGetLinkRange(const ExeArchive*, FileId)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

void ExeArchiveListStreams(const ExeArchive*, std::vector<StreamListRecord>&)
{
    ED_NOT_IMPLEMENTED();
}

void ExeArchiveSetWriteThrough(ExeArchive*, bool)
{
    ED_NOT_IMPLEMENTED();
}

void ExeArchiveRequestRepair(ExeArchive*)
{
    ED_NOT_IMPLEMENTED();
}

void ExeArchiveIoDone(ExeArchive*, ExeArchiveRequest, bool)
{
    ED_NOT_IMPLEMENTED();
}

bool ExeArchiveHasFailed(const ExeArchive*)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

ExeArchiveTrailer ExeArchiveReadTrailer(std::span<const uint8_t>)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

void ExeArchiveWriteTrailer(uint8_t*, uint32_t)
{
    ED_NOT_IMPLEMENTED();
}
