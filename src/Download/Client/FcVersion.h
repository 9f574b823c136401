// The versions of a file that the archive holds: the current one under its base and its version id, older ones under ids
// with a mark, as references for what comes next.
#pragma once

#include "Download/Client/FcInt.h"

class ExeArchiveFile;

// An older copy stands under the ids that it had, each with this mark.
constexpr FileId FcBackupId(FileId file)
{
    return FileId{IdNumber(file) | 0x80000000};
}

// A file stands here while it is being made. Then it gets its ids at once.
constexpr FileId FcMakingId(FileId version)
{
    return FileId{IdNumber(version) | FC_END_OF_SERVED_IDS};
}

constexpr uint8_t FC_STREAM_ARRIVED = 255;     // of a version, until it is made

bool FcIsCurrent(ExeArchiveFile* archive, const FcFile& file);
FileId FcFindCurrent(ExeArchiveFile* archive, FileId base);     // the current version, or none

// Puts the older version away, deletes what is in the way, and answers which version is there as a reference, or none.
FileId FcFindReference(ExeArchiveFile* archive, const FcFile& file);

// Gives the finished file its ids, and deletes the older copies. That of a table stays until FcPurgeRemoved.
bool FcPlace(ExeArchiveFile* archive, const FcFile& file);

// Makes the current version an older one.
void FcPutAway(ExeArchiveFile* archive, FileId base);

// Makes it the current one again if there is no other.
void FcTakeBack(ExeArchiveFile* archive, FileId base);

// Deletes what an id names, under all its ids.
void FcDropContent(ExeArchiveFile* archive, FileId file);

void FcDropServed(ExeArchiveFile* archive);         // all that servers have sent
void FcDropUnfinished(ExeArchiveFile* archive);     // of a run that was killed

// Puts away what is stored in another version than the table names, and deletes what has arrived of such versions.
void FcPurgeStale(ExeArchiveFile* archive, const FcDepTable& table);

// Deletes the older version of this table, and with it the files that it named and the current one doesn't.
void FcPurgeRemoved(HArchive archive, FileId base, const FcDepTable& current);
