// Files of the game that arrive while it runs: whoever needs some asks here, and is told when everything is there.
//
// Files are named by their ids in the archive; what a file depends on comes with it. Game thread only. Without file
// servers all that the archive holds counts as everything: requests do nothing, and whoever waits is called at once.
#pragma once

#include "Base/rtl/Ids.h"

#include <span>

// --- Requests ---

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
void DnForget(std::span<const FileId> files);     // they are whole, but of no use: next time they are fetched anew
void DnStopWaiting();                             // the player leaves a loading screen: another server may do better
void DnSetSuspended(bool isSuspended);            // while a cinematic plays: nothing that is tracked is fetched
bool DnUpdate();                                  // once a frame; true when a file was completed
bool DnIsSuspended();

// What somebody waits for. Windows want files that may never come, and nobody enters a map later because of these.
enum class DnWait : uint32_t
{
    ARRIVED = 0,       // all that was asked for; what isn't urgent is unpacked when nobody plays
    TRACKED = 1,       // what was asked for with DN_TRACKED can be used
    EVERYTHING = 2     // nothing at all is left to do
};
constexpr size_t DN_WAITS = 3;

// Calls the procedure once: at once, or from DnGetProgressInfo or DnPollProgress.
using DnDoneProc = void (*)();
void DnAddCallback(DnDoneProc proc, DnWait wait);
void DnRemoveCallback(DnDoneProc proc);
bool DnIsBusy();

// Whether there are file servers at all, from which to fetch what was lost.
bool DnIsEnabled();

// Servers have a new version of the game since this client was started: it has to be started anew.
bool DnIsOutdated();

// The log-in says so. A file server that knows of no new version is left, else the next start would go by it again.
void DnLeaveOldServer();

void DnRequestManifest1();
void DnRequestGameManifests();
enum class DnMode : uint32_t     // what the player sees
{
    START = 0,
    PREGAME = 1,
    CREATION = 2,
    LOADING = 3,
    MAP = 4     // it is being loaded, or played on
};
void DnSetMode(DnMode mode);     // decides what is fetched ahead, and what comes first

// --- Progress ---

enum class DnState : uint32_t
{
    CONNECTING = 0,
    ARRIVING = 2,
    UNPACKING = 3,
    LOADING = 4,     // all is there
    FAILED = 5,      // no server; it goes on by itself
    NO_ROOM = 6,     // on the disk; it goes on by itself
    OUTDATED = 7     // DnIsOutdated, and something is missing
};

constexpr uint32_t DN_WHOLE = 4096;
struct DnProgress
{
    DnState state = DnState::LOADING;
    uint32_t percent = 100;
    uint32_t fraction = DN_WHOLE;     // of DN_WHOLE; it only grows
    uint32_t bytes = 0;               // since DnTrackBegin
    uint32_t bytesPerSecond = 0;
    int32_t filesLeft = -1;     // -1: nobody knows yet

    bool operator==(const DnProgress&) const = default;
};
DnProgress DnGetProgressInfo();
uint32_t DnPollProgress();     // the bytes alone

// Progress counts from here. With a hold it stays at its beginning until somebody asks with DN_RELEASE_HOLD.
void DnTrackBegin(bool holds, bool isMarked);
void DnTrackEnd();
bool DnIsTrackMarked();
