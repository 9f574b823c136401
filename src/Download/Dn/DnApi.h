// Files of the game that arrive while it runs: whoever needs some asks here, and is told when everything is there.
//
// Files are named by their ids in the archive; what a file depends on comes with it. Game thread only.
#pragma once

#include "Base/rtl/Ids.h"

#include <span>

enum DnRequestFlags : uint32_t
{
    DN_TRACKED = 0x1,          // may be given up by DnReleaseRequests
    DN_RELEASE_HOLD = 0x2,     // of DnTrackBegin, once it is asked for
    DN_ALONE = 0x4,            // without what it depends on
    DN_LOW = 0x8,              // when nothing else is wanted; only for what is tracked
    DN_HIGH = 0x10,
    DN_EVERYTHING = 0x20,     // instead of these files all that there are
    DN_SHOWS_PROGRESS = 0x10000
};
void DnRequestFiles(std::span<const FileId> files, uint32_t flags);
void DnReleaseRequests();
void DnSetSuspended(bool isSuspended);     // while a cinematic plays
void DnUpdate();                           // once a frame

// Calls the procedure once when all files that were asked for are there: at once, or later. The last: also what is low.
using DnDoneProc = void (*)();
void DnAddCallback(DnDoneProc proc, bool isLast = false);
void DnRemoveCallback(DnDoneProc proc);
bool DnIsBusy();

void DnRequestManifest1();
void DnRequestGameManifests();
enum class DnMode : uint32_t     // what the player sees
{
    OFF = 0,
    PREGAME = 1,
    CREATION = 2,
    LOADING = 3,
    MAP = 4     // it is being loaded
};
void DnSetMode(DnMode mode);     // whether requests of one frame become one

// --- Progress ---

struct DnProgress
{
    uint32_t state = 0;
    uint32_t itemsDone = 0, items = 0;
    uint64_t bytesDone = 0, bytes = 0;
};
DnProgress DnGetProgressInfo();
void DnTrackBegin(bool holds, bool isMarked);
void DnTrackEnd();
bool DnIsTrackMarked();
