#include "Download/Client/FcVersion.h"

#include "Download/Client/FcDep.h"
#include "Platform/Exe/ExeFile.h"

#include <algorithm>

namespace
{
constexpr uint32_t LAST_KEPT_ID = 8191;     // whatever version stands there

struct IdRange
{
    FileId smallest = FILE_ID_NONE;
    FileId largest = FILE_ID_NONE;

    explicit operator bool() const { return smallest != FILE_ID_NONE; }
    bool operator==(const IdRange&) const = default;
};

IdRange FindIds(ExeArchiveFile* archive, FileId file)
{
    IdRange ids;
    ExeFileGetLinkRange(archive, file, &ids.smallest, &ids.largest);
    return ids;
}

constexpr bool IsBackup(FileId file)
{
    return file == FcBackupId(file);
}

constexpr FileId WithoutMark(FileId file)
{
    return FileId{IdNumber(file) & 0x7FFFFFFF};
}

// The content goes on under the backup's id, in the place of an older one.
void Demote(ExeArchiveFile* archive, FileId file)
{
    if (ExeFileLink(archive, FcBackupId(file), file))
        ExeFileDelete(archive, file);
}

// Removes an id that can't belong to an older version, or puts it away. False when there is nothing to do.
bool Tidy(ExeArchiveFile* archive, FileId id, const FcFile& wanted)
{
    if (WithoutMark(id) < wanted.base)
        return ExeFileDelete(archive, id);
    // A newer version: the base's id must not lead to it any more. Of tables the last one is kept, whatever its number, since
    // it knows which files are to go.
    if (WithoutMark(id) > wanted.version && !FcIsTable(wanted.base))
    {
        FcDropContent(archive, id);
        return true;
    }
    if (IsBackup(id) || id == wanted.version)
        return false;
    Demote(archive, id);
    return true;
}
}

bool FcIsCurrent(ExeArchiveFile* archive, const FcFile& file)
{
    return FindIds(archive, file.version) == IdRange{file.base, file.version} &&
           ExeFileStreamExists(archive, file.version, 0);
}

FileId FcFindCurrent(ExeArchiveFile* archive, FileId base)
{
    return FindIds(archive, base).largest;
}

FileId FcFindReference(ExeArchiveFile* archive, const FcFile& file)
{
    for (;;)
    {
        IdRange ids = FindIds(archive, file.base);
        if (!ids)
            ids = FindIds(archive, FcBackupId(file.base));
        if (!ids)
            return FILE_ID_NONE;
        if (Tidy(archive, ids.smallest, file) || Tidy(archive, ids.largest, file))
            continue;
        if (!IsBackup(ids.smallest))     // what has arrived of the wanted version itself
            return FILE_ID_NONE;
        if (WithoutMark(ids.largest) >= file.version)     // no older one, whatever its other id is
            return FILE_ID_NONE;
        if (ExeFileStreamExists(archive, ids.smallest, 0))
        {
            for (const FileId id : {WithoutMark(ids.largest), WithoutMark(ids.smallest)})
                if (id < file.version)
                    return id;
            return FILE_ID_NONE;
        }
        ExeFileDelete(archive, ids.smallest);
    }
}

bool FcPlace(ExeArchiveFile* archive, const FcFile& file)
{
    const FileId made = FcMakingId(file.version);
    const ExeFileOneCommit together(archive);
    if (!FcIsTable(file.base))     // which tells what has to go
        FcDropContent(archive, FcBackupId(file.base));
    if (!ExeFileLink(archive, file.version, made) || !ExeFileLink(archive, file.base, made))
        return false;
    return ExeFileDelete(archive, made);
}

void FcPutAway(ExeArchiveFile* archive, FileId base)
{
    const IdRange ids = FindIds(archive, base);
    if (!ids)
        return;
    const ExeFileOneCommit together(archive);
    Demote(archive, ids.smallest);
    if (ids.largest != ids.smallest && !IsBackup(ids.largest))
        Demote(archive, ids.largest);
}

void FcTakeBack(ExeArchiveFile* archive, FileId base)
{
    if (FindIds(archive, base))
        return;
    const ExeFileOneCommit together(archive);
    while (const IdRange ids = FindIds(archive, FcBackupId(base)))
    {
        ExeFileLink(archive, WithoutMark(ids.largest), ids.largest);
        ExeFileDelete(archive, ids.largest);
    }
}

void FcDropContent(ExeArchiveFile* archive, FileId file)
{
    const ExeFileOneCommit together(archive);
    while (const IdRange ids = FindIds(archive, file))
        ExeFileDelete(archive, ids.smallest != file ? ids.smallest : ids.largest);
}

void FcDropServed(ExeArchiveFile* archive)
{
    std::vector<StreamListRecord> streams;
    ExeFileListArchive(archive, streams);
    const ExeFileOneCommit together(archive);
    for (const StreamListRecord& stream : streams)
        if (IdNumber(stream.smallestId) >= FC_FIRST_SERVED_ID)
            FcDropContent(archive, stream.smallestId);
}

void FcDropUnfinished(ExeArchiveFile* archive)
{
    std::vector<StreamListRecord> streams;
    ExeFileListArchive(archive, streams);
    const ExeFileOneCommit together(archive);
    for (const StreamListRecord& stream : streams)
        for (const FileId id : {stream.smallestId, stream.largestId})
            if (!IsBackup(id) && IdNumber(id) >= FC_END_OF_SERVED_IDS)
                ExeFileDelete(archive, id);
}

void FcPurgeStale(ExeArchiveFile* archive, const FcDepTable& table)
{
    std::vector<StreamListRecord> streams;
    ExeFileListArchive(archive, streams);
    std::vector<FileId> versions;
    for (const FcFile& file : table.Files())
        versions.push_back(file.version);
    std::ranges::sort(versions);
    const ExeFileOneCommit together(archive);
    for (const StreamListRecord& stream : streams)
    {
        if (IsBackup(stream.smallestId) || IdNumber(stream.smallestId) <= LAST_KEPT_ID)
            continue;
        const std::optional<FcFile> file = table.Find(stream.smallestId);
        if (!file && stream.stream == FC_STREAM_ARRIVED && !std::ranges::binary_search(versions, stream.smallestId))
            FcDropContent(archive, stream.smallestId);
        // A file of several streams is listed as often, and put away once.
        if (!file || file->version == stream.largestId)
            continue;
        FcPutAway(archive, stream.smallestId);
    }
}

void FcPurgeRemoved(HArchive archive, FileId base, const FcDepTable& current)
{
    const FileId putAway = FcBackupId(base);
    const FileContent old{Owned<HFile>(FileOpenArchiveEntry(archive, putAway, 0, FILE_ACCESS_READ))};
    FcDepError error;
    const std::unique_ptr<FcDepTable> older = old ? FcDepTable::Load(old.Bytes(), error) : nullptr;
    ExeArchiveFile* const backend = FileGetBackend(archive);
    const ExeFileOneCommit together(backend);
    if (older)
        for (const FcFile& file : older->Files())
            if (!current.Find(file.base))
                for (const FileId id : {file.base, file.version, FcBackupId(file.base), FcBackupId(file.version)})
                    ExeFileDelete(backend, id);
    FcDropContent(backend, putAway);
}
