#include "Download/Dn/DnApi.h"

#include "Base/Error/Check.h"
#include "Base/rtl/Path.h"
#include "Base/rtl/Setting.h"
#include "Download/Alert/Alert.h"
#include "Download/Client/FcApi.h"
#include "Download/Dn/DnArchive.h"
#include "Download/Dn/DnInt.h"
#include "Download/Dn/DnSplash.h"
#include "Download/Dn/DnTrack.h"
#include "Net/Msg/FgtEncrypt.h"
#include "Net/Msg/MsgKey.h"
#include "Platform/Install/InInstall.h"
#include "Platform/Main/MainInst.h"
#include "Platform/Main/Param.h"
#include "Platform/Os/OsPatch.h"
#include "Platform/Os/OsSingleInstance.h"
#include "Platform/Os/OsStr.h"
#include "Text/Const/ConstManifest.h"
#include "Text/Const/ConstTxtEmb.h"
#include "Win/File.h"

#include <algorithm>
#include <array>
#include <functional>
#include <utility>
#include <vector>

namespace
{
constexpr uint32_t IS_TRACKED = DN_TRACKED | DN_SHOWS_PROGRESS;
constexpr uint32_t NO_KEY = 0;     // while it is suspended

struct Request
{
    std::vector<FileId> files;
    uint32_t flags;
    uint32_t key;
};

[[maybe_unused]] const bool s_isKnownBelow = []
{
    g_mainServices.enableDownloader = DnInitialize;
    g_mainServices.checkContent = DnCheckInstance;
    g_mainServices.startDownloader = DnStart;
    g_mainServices.closeSplash = DnCloseSplash;
    g_mainServices.stopDownloader = DnShutdown;
    g_mainServices.getServerPort = FcGetPort;
    g_mainServices.askInstall = DnInstallLocationDialog;
    return true;
}();

struct State
{
    bool isEnabled = false;
    bool isSuspended = false;
    bool isBusy = false;     // something was requested since all was there

    bool joins = false;     // requests of one frame with the same flags become one:
    std::vector<FileId> joined;
    uint32_t joinedFlags = 0;

    std::vector<Request> tracked;

    // In the order of their addresses, the last of which is called first.
    std::array<std::vector<DnDoneProc>, DN_WAITS> waiting;     // by DnWait
    std::vector<DnDoneProc> called;     // in turn, just now
};
State s_state;

// Whether there is anything to see without a server.
bool PlaysAlone()
{
    return ParamGetInt(ParamSlot::STARTMAP) != 0 || ParamGetString(ParamSlot::PLAYBACK)[0];
}

// False when the settings beside the program lead to no server, or the program can't name what is beside it; the player was
// told. They are missing when somebody starts it from within an archive, of which the system unpacks nothing else.
bool CheckSettings()
{
    constexpr uint32_t MISSING_TEXT = 62, UNUSABLE_TEXT = 63, TOO_DEEP_TEXT = 67, UNKNOWN_TEXT = 68;
    char16_t archive[PATH_SIZE], settings[PATH_SIZE];
    if (!MainGetArchivePath(archive))
    {
        char16_t start[2];     // of a path that is too long
        const bool isKnown = GetModuleFileNameW(nullptr, start, std::size(start)) != 0;
        DnErrorShow(ConstTxtEmbGet(isKnown ? TOO_DEEP_TEXT : UNKNOWN_TEXT));
        return false;
    }
    if (PlaysAlone())
        return true;
    PathSetExt(settings, archive, u"ini", PATH_SIZE);
    const bool isThere = PathIsFile(settings);
    if (isThere && MsgKeyParams().version && FgtHasKey() && SettingAreKeysWhole())
        return true;
    DnErrorShow(ConstTxtEmbGet(isThere ? UNUSABLE_TEXT : MISSING_TEXT));
    return false;
}

bool IsReinstalling()
{
    char16_t installed[PATH_SIZE];
    InGetInstallPath(PATH_SIZE, installed);
    return installed[0] && !MainIsInstalledCopy();
}

uint32_t Fetch(std::span<const FileId> files, uint32_t flags)
{
    s_state.isBusy = true;
    const uint32_t priority = flags & DN_HIGH ? 2 : flags & DN_LOW ? 0 : 1;
    return FcRequestFiles(files,
                          priority | (flags & DN_ALONE ? FC_ALONE : 0u) | (flags & DN_EVERYTHING ? FC_EVERYTHING : 0u));
}

void Issue(std::vector<FileId> files, uint32_t flags)
{
    const bool isTracked = flags & IS_TRACKED;
    const uint32_t key = isTracked && s_state.isSuspended ? NO_KEY : Fetch(files, flags);
    if (isTracked)
        s_state.tracked.push_back({std::move(files), flags, key});
}

void IssueJoined()
{
    if (s_state.joined.empty())
        return;
    Issue(std::exchange(s_state.joined, {}), s_state.joinedFlags);
    if (s_state.joinedFlags & DN_RELEASE_HOLD)
        DnTrackReleaseHold();
}

bool IsUnderWay(const Request& request)
{
    return request.key != NO_KEY && FcGetRequestStatus(request.key) != FcState::DONE;
}

void DropDone()
{
    std::erase_if(s_state.tracked, [](const Request& request) { return !IsUnderWay(request); });
}

// Gives up those with any of the flags.
void Release(uint32_t flags)
{
    std::erase_if(s_state.tracked,
                  [=](const Request& request)
                  {
                      if (!(request.flags & flags))
                          return false;
                      if (IsUnderWay(request))
                          FcReleaseRequest(request.key);
                      return true;
                  });
}

void RequestManifest(ManifestList list, uint32_t flags)
{
    DnRequestFiles(ConstManifestGet(list), flags);
}

// Each may ask for files, and wait for those: then it is called again later.
void CallAll(DnWait wait)
{
    std::vector<DnDoneProc>& procs = s_state.waiting[static_cast<size_t>(wait)];
    std::vector<DnDoneProc>& called = s_state.called;
    called.insert(called.end(), procs.begin(), procs.end());
    procs.clear();
    while (!called.empty())
    {
        const DnDoneProc proc = called.back();
        called.pop_back();
        proc();
    }
}

struct Progress
{
    FcProgress counts;
    FcState state;
};

// What the files have come to, before those who wait are called.
Progress Look()
{
    IssueJoined();
    FcArchiveProcess();
    DnTrackSave();
    Progress progress;
    progress.state = FcGetProgress(progress.counts);
    return progress;
}

void TellWhoWaits(const Progress& progress)
{
    const bool hasArrived = !progress.counts.isGrowing && progress.counts.itemsDone == progress.counts.itemsCreated;
    if (hasArrived)
    {
        s_state.isBusy = false;
        CallAll(DnWait::ARRIVED);
    }
    if (!s_state.isSuspended)
        DropDone();
    if (std::ranges::none_of(s_state.tracked,
                             [](const Request& request) { return request.flags & DN_TRACKED && IsUnderWay(request); }))
        CallAll(DnWait::TRACKED);
    if (hasArrived && progress.state == FcState::DONE && !s_state.isBusy)
        CallAll(DnWait::EVERYTHING);
}
}     // namespace

// ------------------------------------------------------------------------------------------------ start and end

void DnInitialize(bool isEnabled)
{
    s_state = {.isEnabled = isEnabled && SettingGet(u"Servers", u"Domain")[0]};
}

bool DnIsEnabled()
{
    return s_state.isEnabled;
}

// Where the start stops the archive is counted as opened all the same: DnShutdown closes it.
bool DnCheckInstance()
{
    constexpr uint32_t REINSTALL_TEXT = 65;
    char title[64];
    OsStrToAnsi(title, AppGetProductName(), sizeof title);
    const bool isReinstalling = IsReinstalling();     // another start may install the game while this one waits for it
    if (!OsPatchInstallImage() || !CheckSettings())
        return DnArchiveOpen(false), false;
    const OsInstance instance = OsSingleInstanceCheck(title);
    if (instance == OsInstance::ONLY)
        return DnArchiveOpen(true, s_state.isEnabled && !MainIsInstalledCopy());
    if (instance == OsInstance::UNREACHABLE)
        DnArchiveTellRunning();
    else if (isReinstalling)
        DnErrorShow(ConstTxtEmbGet(REINSTALL_TEXT));
    return DnArchiveOpen(false), false;
}

bool DnStart(const MainDownloadOptions& options)
{
    if (!s_state.isEnabled)
        return true;
    FcStart(DnArchiveGet(), options.useFullNames);
    DnSetMode(DnMode::START);
    return DnSplashRun(options);
}

void DnShutdown()
{
    DnCloseSplash();
    FcStop();
    DnArchiveClose();
    s_state = {};
}

// ------------------------------------------------------------------------------------------------ requests

void DnRequestFiles(std::span<const FileId> files, uint32_t flags)
{
    if (!ED_CHECK(!(flags & DN_LOW) || (flags & IS_TRACKED && !DnTrackIsMarked())))
        return;
    if (s_state.isEnabled && !files.empty())
    {
        if (!s_state.joins || flags != s_state.joinedFlags)
            IssueJoined();
        if (s_state.joins)
        {
            s_state.joined.insert(s_state.joined.end(), files.begin(), files.end());
            s_state.joinedFlags = flags;
            return;
        }
        Issue({files.begin(), files.end()}, flags);
    }
    if (flags & DN_RELEASE_HOLD)
        DnTrackReleaseHold();
}

void DnReleaseRequests()
{
    IssueJoined();
    Release(IS_TRACKED);
}

void DnForget(std::span<const FileId> files)
{
    if (s_state.isEnabled)
        FcForget(files);
}

void DnStopWaiting()
{
    if (!s_state.isBusy)
        return;
    FcForget({});     // the table may name files that no server has
    FcStopWaiting();
}

void DnSetSuspended(bool isSuspended)
{
    if (std::exchange(s_state.isSuspended, isSuspended) == isSuspended)
        return;
    if (!isSuspended)
    {
        for (Request& request : s_state.tracked)
            request.key = Fetch(request.files, request.flags);
        return;
    }
    DropDone();
    for (Request& request : s_state.tracked)
        FcReleaseRequest(std::exchange(request.key, NO_KEY));
}

bool DnIsSuspended()
{
    return s_state.isSuspended;
}

bool DnUpdate()
{
    IssueJoined();
    return s_state.isEnabled && FcArchiveProcess();
}

void DnAddCallback(DnDoneProc proc, DnWait wait)
{
    IssueJoined();
    if (!s_state.isBusy)
        return proc();
    std::vector<DnDoneProc>& procs = s_state.waiting[static_cast<size_t>(wait)];
    const auto place = std::ranges::lower_bound(procs, proc, std::less<>());
    if (place == procs.end() || *place != proc)
        procs.insert(place, proc);
}

void DnRemoveCallback(DnDoneProc proc)
{
    IssueJoined();
    for (std::vector<DnDoneProc>& procs : s_state.waiting)
        std::erase(procs, proc);
    std::erase(s_state.called, proc);
}

bool DnIsBusy()
{
    return s_state.isBusy || !s_state.joined.empty();
}

bool DnIsOutdated()
{
    return s_state.isEnabled && FcIsOutdated();
}

void DnLeaveOldServer()
{
    if (!DnIsOutdated())
        FcLeaveServer();
}

void DnRequestManifest1()
{
    Release(DN_SHOWS_PROGRESS);
    RequestManifest(MANIFEST_GAME, 0);
}

void DnRequestGameManifests()
{
    Release(DN_SHOWS_PROGRESS);
    RequestManifest(MANIFEST_GAME, DN_SHOWS_PROGRESS);
    RequestManifest(MANIFEST_LATER, DN_SHOWS_PROGRESS | DN_LOW);
}

void DnSetMode(DnMode mode)
{
    if (!s_state.isEnabled)
        return;
    // Maps are expanded while the loading screen shows. In play little is under way at a time, so that the game server is
    // heard at once.
    constexpr FcMode MODES[] = {
        {.threshold = 1},
        {.threshold = 0, .isThrottled = true},
        {.threshold = 0, .isThrottled = true},
        {.threshold = 1},
        {.threshold = 1, .isThrottled = true, .window = 1},
    };
    IssueJoined();
    s_state.joins = mode != DnMode::START;
    FcSetMode(MODES[static_cast<size_t>(mode)]);
    if (mode == DnMode::PREGAME)
        DnRequestGameManifests();
    if (mode == DnMode::CREATION)
        DnRequestManifest1();
}

// ------------------------------------------------------------------------------------------------ progress

DnProgress DnGetProgressInfo()
{
    if (!s_state.isEnabled)
        return DnTrackProgress(FcState::DONE, {});
    const Progress progress = Look();
    const DnProgress result = DnTrackProgress(progress.state, progress.counts);
    TellWhoWaits(progress);
    return result;
}

uint32_t DnPollProgress()
{
    if (!s_state.isEnabled)
        return 0;
    const Progress progress = Look();
    const uint32_t bytes = DnTrackBytesSinceStart(progress.state, progress.counts);
    TellWhoWaits(progress);
    return bytes;
}

void DnTrackBegin(bool holds, bool isMarked)
{
    IssueJoined();
    DnTrackStart(holds, isMarked);
}

void DnTrackEnd()
{
    IssueJoined();
    DnTrackStop();
}

bool DnIsTrackMarked()
{
    return DnTrackIsMarked();
}
