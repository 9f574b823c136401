// What the parts of the file client share: requests (FcApi) decide which files are wanted, connections (FcSrv) bring
// them, jobs (FcArchive) unpack and store them.
//
// One lock guards the bookkeeping of all three. Each function here takes it, whether its caller holds it or not. Under it
// nobody reads, writes, unpacks or expands content; only FcArchiveStop does, when no other thread is at work any more.
#pragma once

#include "Download/Client/FcApi.h"
#include "Download/Client/FcProtocol.h"
#include "Platform/Exe/ExeLock.h"

#include <memory>
#include <vector>

struct PropContext;

extern ExeLock g_fcLock;
using FcGuard = std::unique_lock<ExeLock>;

// The game opens a file by its base id, and servers know each of its versions by an id of its own. Both are ids of the
// archive, which stores the current version under both.
struct FcFile
{
    FileId version = FILE_ID_NONE;
    FileId base = FILE_ID_NONE;

    bool operator==(const FcFile&) const = default;
};

constexpr FileId FC_FILE_PORT{1};                // the port that worked, and what servers have cost
constexpr FileId FC_FILE_SECOND_TABLE{4096};     // of the same form as the next
constexpr FileId FC_FILE_DEPENDENCIES{4097};     // the table of all files
constexpr bool FcIsTable(FileId base)
{
    return base == FC_FILE_DEPENDENCIES || base == FC_FILE_SECOND_TABLE;
}
constexpr uint32_t FC_MAX_FILE_SIZE = 0x3F00000;     // packed or not

// A server's table may name a million files, all of which the first one that is wanted needs: in a tenth of the buckets, looking
// them up would stop the game for many seconds.
constexpr size_t FC_HASH_BUCKETS = 1 << 20;

// Ids below are the client's own, whatever a server says; those above name older copies, and files that are being made.
constexpr uint32_t FC_FIRST_SERVED_ID = 4096;
constexpr uint32_t FC_END_OF_SERVED_IDS = 0x40000000;

// Whether a server may name these ids. A version's id is never below its base.
constexpr bool FcIsServed(const FcFile& file)
{
    return IdNumber(file.base) >= FC_FIRST_SERVED_ID && file.version >= file.base &&
           IdNumber(file.version) < FC_END_OF_SERVED_IDS;
}

// --- Connections (FcSrv) ---

void FcSrvStart(bool useFullNames);
void FcSrvStop();
FcState FcSrvGetState();        // never DONE
size_t FcSrvCountServers();     // that are known

constexpr size_t FC_MAX_WANTED = 16;

// False when no server is selected, and nothing was sent.
bool FcSrvSendRequest(std::span<const FcWanted> files);
bool FcSrvSendCancel();
void FcSrvSetBusy(bool isBusy);                              // whether files are on their way
void FcSrvOnFileJudged(bool isGenuine);                      // that the selected server has sent
void FcSrvOnRivalJudged(FileId version, bool isGenuine);     // that another one has sent
void FcSrvDropServer();                                      // for another one; FcOnServer is called meanwhile
void FcSrvSetWindow(uint32_t set);
uint16_t FcSrvGetPort();

struct FcTransfer
{
    uint32_t fileBytesDone = 0, fileBytes = 0;
    uint32_t bytes = 0;     // in this run
};
FcTransfer FcSrvGetTransfer();

// --- What connections tell requests (FcApi) ---

struct FcServerInfo
{
    FileId program = FILE_ID_NONE;
    FileId dependencies = FILE_ID_NONE;
    uint32_t value = 0;     // kept, but of no meaning
};
void FcOnServer(const FcServerInfo& info);     // has been selected; without a program: the selected one is lost

// What another server with this table of files may be asked for, to show that it's better: the first wanted file that the selected
// server owes, and no other one has brought a genuine copy of. Where that one has another table, it's the table itself. None: it
// needn't show anything.
FcWanted FcGetAwaited(FileId table);

// The server that is selected next sends this file already. False when nobody wants it.
bool FcGoOnWith(const FcWanted& file);

// With a program key, a server is of no use that has an older table of files than this client, or another program than that
// table names. Announcements aren't signed, so one that has a newer table must show it.
bool FcIsOfUse(const FcServerInfo& info);

// False when nobody has asked for it: its server is to be dropped.
bool FcOnFileReceived(FcReceived&& file);

// What FcGetAwaited has told, from a server with this table. FcSrvOnRivalJudged tells what it's worth, unless this is false: then it
// was too late.
bool FcOnRivalFile(FcReceived&& file, FileId table);
bool FcIsBeingJudged(FileId version);     // until that is told

// What was asked for after this file won't be sent.
void FcOnCancelReply(FileId last);

// --- Stored files (FcArchive) ---

void FcArchiveStart(HArchive archive, PropContext* context);     // the context is that of its work on other threads
void FcArchiveStop();     // after the main context has ended; what has arrived and is genuine waits for the next start

struct FcPresence
{
    bool isPresent = false;              // in its newest version. Else:
    bool isPending = false;              // it has arrived, but isn't unpacked yet
    FileId reference = FILE_ID_NONE;     // the older version that is there
};
// A file that isn't present is expected from now on, and makes room for itself among the older versions.
FcPresence FcArchiveCheck(const FcFile& file, uint32_t priority);

// Takes a file that is expected. The reference is the one that was named when it was asked for.
void FcArchiveReceive(FcReceived&& file, FileId reference);
void FcArchiveForget(FileId version);     // nobody wants it any more; what has arrived of it stays
bool FcArchiveHasRoom();                  // on the disk, and for files that wait to be unpacked
void FcArchiveSetMode(uint32_t threshold, bool isThrottled);
void FcArchiveLowerPriority(FileId version, uint32_t priority);

// --- What stored files ask of requests (FcApi) ---

void FcOnFileGenuine(FileId version);     // it was unpacked, and is the publisher's
void FcOnFileStored(FileId version);
void FcRefetchFile(const FcFile& file);     // it was damaged: whole this time, then from another server
void FcPump();                              // expands, sends and completes what it can

// The table that requests go by, which is stored like any other file. One that comes later is for the next run.
class FcDepTable;
enum class FcDepError : uint32_t;
void FcApplyDependencyTable(std::unique_ptr<FcDepTable> table, FileId version);
// Deletes a table or program that is of no use, and fetches it from another server.
void FcReportCorruptFile(const FcFile& file, FcDepError error);
FcDepTable* FcGetTable();     // null until it is there; the caller holds the lock
