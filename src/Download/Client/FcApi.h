// The file client: brings the archive up to date with what the file servers have.
//
// Files are asked for by the ids under which the game opens them. When all files of a request, and all that they depend on,
// are there, its context gets EvtSignal with each of these ids. Any thread may ask; requests end with the module context
// that made them.
#pragma once

#include "Base/rtl/File.h"

#include <span>

// The version of this program, as file servers know it.
extern const FileId DN_PROGRAM_VERSION;

// With the main context's start, and after its end. Null stands for the default archive.
void FcStart(HArchive archive, bool useFullNames);
void FcStop();

enum FcRequestFlags : uint32_t
{
    FC_PRIORITY = 0x3,        // 0, 1 or 2, which is the most urgent
    FC_POST_EVENT = 0x10,     // also an application event with key and code 0; its data is the request's key
    FC_ALONE = 0x20,          // without what the files depend on
    FC_EVERYTHING = 0x40      // all files that there are, in place of those given
};
uint32_t FcRequestFiles(std::span<const FileId> files, uint32_t flags);
void FcReleaseRequest(uint32_t key);

// Deletes files that turned out to be of no use although they are the current ones, so that they are fetched anew when they
// are wanted next. So is the table of files, from the next start on, unless it was signed: it may be to blame. A signed one that
// doesn't know them may be old, and the server that has announced it is left. What no server sends stays.
void FcForget(std::span<const FileId> files);

// The same with all that servers have sent, whether it seems to be of use or not. Only while nothing is requested.
void FcForgetAll();

// Takes the table that the next server has, even if it's older. Only before anything is requested.
void FcForgetTable();

enum class FcState : uint32_t
{
    LOOKING_UP = 0,     // knows no server yet
    CONNECTING = 1,
    CONNECTED = 2,
    DONE = 3,
    NO_SERVER = 4     // none is left to look up; the client tries again later
};
// DONE for a request that has ended; key 0 stands for all of them.
FcState FcGetRequestStatus(uint32_t key);

// The version of the program that the servers have; none until it is known. A newer one than this has to stand in the signed
// table.
struct FcProgram
{
    FcState state = FcState::LOOKING_UP;     // DONE when it is known
    FileId version = FILE_ID_NONE;
};
FcProgram FcGetServerStatus();
// Servers have a newer table of files than the one that this client goes by. What has changed comes no more: it has to be
// started anew.
bool FcIsOutdated();
uint32_t FcRequestExecutable();     // once it is known; it arrives as FC_FILE_PROGRAM
constexpr FileId FC_FILE_PROGRAM{4102};

// What the last server has sent is genuine, but of no use here: another one comes first from now on, and in the
// next run. False when there is none.
bool FcLeaveServer();

// The player doesn't wait any longer: whatever was on its way has come too late.
void FcStopWaiting();

// Everything is there when as many items are done as were created.
struct FcProgress
{
    uint32_t fileBytesDone = 0, fileBytes = 0;     // of the file that arrives now, as it travels
    uint32_t itemsDone = 0;
    uint32_t itemsDoneBefore = 0;     // among them, those that needed no download
    uint32_t itemsDestroyed = 0;
    uint32_t itemsCreated = 0;
    uint32_t bytes = 0;         // received in this run
    bool isGrowing = true;      // more items may still come of what was asked for
    uint32_t lostLines = 0;     // to servers that were chosen
};
FcState FcGetProgress(FcProgress& progress);

// What is missing on the disk before the next file can be stored. Nothing new is asked for meanwhile; it goes on by
// itself once there is room.
struct FcRoom
{
    uint64_t neededBytes = 0;     // 0: there is enough
    uint64_t freeBytes = 0;
};
FcRoom FcGetLackingRoom();

struct FcMode
{
    uint32_t threshold = 1;       // priority, 0 to 3, from which on files are unpacked as they arrive
    bool isThrottled = false;     // expands no maps, and takes its time
    uint32_t window = 0;          // 1: little is under way at a time, so that other connections stay quick
};
void FcSetMode(const FcMode& mode);
uint16_t FcGetPort();     // where the servers listen

// Finishes on the game thread what only it may; once a frame. True when a file was completed.
bool FcArchiveProcess();
