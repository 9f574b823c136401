#include "Download/Dn/DnSplash.h"

#include "Base/Crypt/CptSign.h"
#include "Base/rtl/File.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Path.h"
#include "Download/Alert/Alert.h"
#include "Download/Dn/DnArchive.h"
#include "Download/Dn/DnTrack.h"
#include "Download/Dn/DnWindow.h"
#include "Platform/Evt/EvtApi.h"
#include "Platform/Exe/ExeThread.h"
#include "Platform/Exe/ExeTime.h"
#include "Platform/Install/InFolder.h"
#include "Platform/Install/InInstall.h"
#include "Platform/Os/OsPatch.h"
#include "Platform/Os/OsPath.h"
#include "Text/Const/ConstManifest.h"
#include "Win/Window.h"

#include <algorithm>
#include <memory>
#include <optional>
#include <utility>

namespace
{
enum EmbeddedText : uint32_t
{
    LOCATION_TEXT = 0,
    QUESTION_TEXT = 1,
    PATCH_HEADING_TEXT = 2,
    RUN_TEXT = 3,
    REINSTALL_TEXT = 4,
    UNINSTALL_TEXT = 5,
    PATCH_TEXT = 6,
    NO_CONNECTION_TEXT = 8,
    NOT_INSTALLED_TEXT = 9,
    CHANGE_TEXT = 12,
    OK_TEXT = 13,
    CONNECTING_TEXT = 14,
    CONNECTING_DOTS_TEXT = 15,
    DOWNLOADING_TEXT = 16,
    MEGABYTES_TEXT = 17,
    KILOBYTES_TEXT = 18,
    UNPACKING_TEXT = 19,
    LOADING_TEXT = 20,
    FAILED_TEXT = 21,
    FILE_LEFT_TEXT = 22,
    FILES_LEFT_TEXT = 23,
    CHOOSE_FOLDER_TEXT = 30,
    NO_ROOM_TEXT = 40,
    NO_RIGHTS_TEXT = 70
};

DlgControl OkButton(uint32_t id)
{
    return DlgButton(id, DN_BUTTON, DLG_FACE, ConstTxtEmbGet(OK_TEXT));
}

// A window of the start. It goes through its pages by itself, as it hears of the servers.
class Splash : public DnWindow
{
public:
    // False once the start shall end.
    bool Update()
    {
        if (!m_isFailed)
            Follow();
        return Pump() && !isDone;
    }

    void Fail(EmbeddedText text)
    {
        m_isFailed = true;
        ShowPage({DnPageText(ConstTxtEmbGet(text)), OkButton(CLOSE)});
    }

    // Above the progress, on pages that have room for it. No server answers, but one may yet.
    void ShowTrouble(bool on)
    {
        if (std::exchange(m_hasTrouble, on) != on && DlgFindById(*this, TROUBLE))
            DlgSetControlText(*this, TROUBLE, TroubleText());
    }

    void OnCommand(uint32_t id) override { isDone |= id == CLOSE; }

    virtual bool IsReady() const = 0;     // to hand over to another program

protected:
    static constexpr uint32_t CLOSE = 6;

    DlgControl Trouble() const { return DnPageText(TroubleText(), TROUBLE); }

    virtual void Follow() = 0;

private:
    static constexpr uint32_t TROUBLE = 7;
    const char* TroubleText() const { return m_hasTrouble ? ConstTxtEmbGet(NO_CONNECTION_TEXT) : ""; }

    bool m_isFailed = false;
    bool m_hasTrouble = false;
};

// ------------------------------------------------------------------------------------------------ a first installation

// How full the bar is while nobody knows how long it takes: quick at first, then ever more slowly.
uint32_t ConnectingShare(TimeMs elapsed)
{
    constexpr int64_t FIRST_MS = 4000;
    int64_t left = elapsed, whole = FIRST_MS;
    uint32_t share = 0;
    for (; share < DLG_BAR_FULL && left * DLG_BAR_FULL / whole > 0; ++share)
    {
        left -= whole / DLG_BAR_FULL;
        whole += whole / 1024;
    }
    return share;
}

class InstallSplash : public Splash
{
public:
    // Nobody is asked for a folder where the game is installed already.
    explicit InstallSplash(char16_t (&folder)[PATH_SIZE]) : m_folder(folder), m_created(ExeTimeGetMs())
    {
        char16_t installed[PATH_SIZE];
        InGetInstallPath(PATH_SIZE, installed);
        m_isFolderKnown = installed[0];
        ShowPage({Trouble(), DnStatusText(0, DN_STATUS, ConstTxtEmbGet(CONNECTING_DOTS_TEXT)),
                  DlgBar(BAR, DN_BAR, DN_BAR_COLOR)});
    }

    bool IsReady() const override { return m_state == State::DOWNLOADING; }

    void OnCommand(uint32_t id) override
    {
        if (id == CHANGE && InBrowseFolder(PATH_SIZE, m_folder))
            AskFolder();
        if (id == ACCEPT)
            m_state = State::FOLDER_CHOSEN;
        Splash::OnCommand(id);
    }

private:
    static constexpr uint32_t SHINE = 1, CHANGE = 2, ACCEPT = 3, BAR = 5;

    enum class State
    {
        CONNECTING,
        ASKING,            // for the folder
        FOLDER_CHOSEN,     // which may not do
        DOWNLOADING
    };

    void Follow() override
    {
        if (m_state == State::CONNECTING && ShowConnecting())
        {
            if (m_isFolderKnown)
                m_state = State::FOLDER_CHOSEN;
            else
                AskFolder();
        }
        if (m_state == State::FOLDER_CHOSEN)
        {
            ShowDownloading();
            if (InCheckFolder(OsWindowGetCurrent(), PATH_SIZE, m_folder))
                m_state = State::DOWNLOADING;
            else
                AskFolder();
        }
        if (m_state == State::DOWNLOADING)
        {
            FcProgress progress;
            const FcState servers = FcGetProgress(progress);
            DlgSetControlValue(*this, BAR, DnTrackProgress(servers, progress).fraction);
        }
    }

    // True when it is over: a light runs over the banner once a server is there.
    bool ShowConnecting()
    {
        constexpr TimeMs LEAST_MS = 750, SHINE_MS = 500;
        constexpr uint32_t SHINE_PEAK = 0xFFFFFFFF, SHINE_LOWER = 0xFF000000, SHINE_UPPER = 0xFFC8C8C8;
        const TimeMs now = ExeTimeGetMs();
        const FcState servers = FcGetServerStatus().state;
        const bool isFound = servers == FcState::CONNECTED || servers == FcState::DONE;
        if (!isFound || now - m_created < LEAST_MS)
        {
            DlgSetControlValue(*this, BAR, ConnectingShare(now - m_created));
            return false;
        }
        if (!std::exchange(m_shines, true))
        {
            m_found = now;
            DlgAddControls(*this, {DlgShine(SHINE, DnImageCenter(DnImageGetBanner(), DN_BANNER), SHINE_PEAK,
                                            SHINE_LOWER, SHINE_UPPER)});
            DlgSetControlValue(*this, BAR, DLG_BAR_FULL);
        }
        DlgSetControlValue(*this, SHINE, (now - m_found) / 2);
        return now - m_found >= SHINE_MS;
    }

    void AskFolder()
    {
        m_state = State::ASKING;
        constexpr OsRect CHANGE_BUTTON = {DN_BUTTON.left - 100, DN_BUTTON.top, DN_BUTTON.left - 12, DN_BUTTON.bottom};
        ShowPage({DnPageText(ConstTxtEmbGet(CHOOSE_FOLDER_TEXT)),
                  DnStatusText(0, DN_STATUS, DnShownPath(m_folder).c_str()), OkButton(ACCEPT),
                  DlgButton(CHANGE, CHANGE_BUTTON, DLG_FACE, ConstTxtEmbGet(CHANGE_TEXT))});
    }

    void ShowDownloading()
    {
        ShowPage({Trouble(), DnStatusText(0, DN_STATUS, ConstTxtEmbGet(DOWNLOADING_TEXT)),
                  DlgBar(BAR, DN_BAR, DN_BAR_COLOR)});
    }

    char16_t (&m_folder)[PATH_SIZE];
    bool m_isFolderKnown = false;
    State m_state = State::CONNECTING;
    const TimeMs m_created;
    TimeMs m_found = 0;
    bool m_shines = false;
};

// ------------------------------------------------------------------------------------------------ every other start

std::string Describe(const DnProgress& progress)
{
    constexpr uint32_t KILO = 1024;
    const uint32_t kilobytes = progress.bytes / KILO, rate = (progress.bytesPerSecond + KILO / 2) / KILO;
    switch (progress.state)
    {
    case DnState::ARRIVING:
        return kilobytes < 1000 ? DnFormat(KILOBYTES_TEXT, kilobytes, rate)
                                : DnFormat(MEGABYTES_TEXT, kilobytes / 1000, kilobytes / 100 % 10, rate);
    case DnState::UNPACKING:
        return ConstTxtEmbGet(UNPACKING_TEXT);
    case DnState::LOADING:
        return ConstTxtEmbGet(LOADING_TEXT);
    case DnState::FAILED:
    case DnState::NO_ROOM:
        return ConstTxtEmbGet(FAILED_TEXT);
    default:
        return ConstTxtEmbGet(CONNECTING_TEXT);
    }
}

class UpdateSplash : public Splash
{
public:
    UpdateSplash()
    {
        ShowPage({Trouble(), DnStatusText(STATUS, DN_STATUS, ConstTxtEmbGet(CONNECTING_TEXT)),
                  DlgPercentBar(BAR, DN_BAR, DN_BAR_COLOR, DN_TEXT_COLOR),
                  DlgText(FILES_LEFT, DN_BELOW_BAR, DN_HINT_COLOR, DLG_TEXT_MIDDLE, "")});
    }

    bool IsReady() const override { return true; }

private:
    static constexpr uint32_t BAR = 2, STATUS = 3, FILES_LEFT = 4;

    void Follow() override
    {
        constexpr TimeMs REFRESH_MS = 200;
        FcProgress counts;
        const FcState servers = FcGetProgress(counts);
        const DnProgress progress = DnTrackProgress(servers, counts);
        const TimeMs now = ExeTimeGetMs();
        // What has arrived grows also where the percents stand still.
        const bool isNewEnd = progress.percent == 100 && (m_percent != 100 || progress.state != m_shown);
        if (now - m_changed < REFRESH_MS && !isNewEnd)
            return;
        m_percent = progress.percent;
        m_shown = progress.state;
        m_changed = now;
        DlgSetControlValue(*this, BAR, progress.percent);
        DlgSetControlText(*this, STATUS, Describe(progress).c_str());
        const int32_t left = progress.filesLeft;
        DlgSetControlText(*this, FILES_LEFT,
                          left < 0 ? "" : DnFormat(left == 1 ? FILE_LEFT_TEXT : FILES_LEFT_TEXT, left).c_str());
    }

    uint32_t m_percent = 0;
    DnState m_shown = DnState::CONNECTING;
    TimeMs m_changed = 0;
};

// ------------------------------------------------------------------------------------------------ where it is installed

class LocationDialog : public DnWindow
{
public:
    LocationDialog(const char16_t* installedPath, bool isUninstall, bool patches)
    {
        constexpr int LINE = 18;
        const auto line = [](int top) { return OsRect{DN_PAGE.left, top, DN_PAGE.right, top + LINE}; };
        const auto choice = [&](uint32_t id, int number, EmbeddedText text)
        {
            return DlgChoice(id, line(288 + number * 22), DN_TEXT_COLOR, DN_CHOSEN_COLOR, DLG_TEXT_MIDDLE,
                             ConstTxtEmbGet(text));
        };
        const EmbeddedText heading = patches && !isUninstall ? PATCH_HEADING_TEXT : QUESTION_TEXT;
        ShowPage(
            {DnStatusText(0, line(176), ConstTxtEmbGet(LOCATION_TEXT)),
             DlgText(0, line(196), DN_TEXT_COLOR, DLG_TEXT_MIDDLE | DLG_TEXT_BOLD, DnShownPath(installedPath).c_str()),
             DnStatusText(0, line(240), ConstTxtEmbGet(heading))});
        if (!isUninstall)
            DlgAddControls(*this, {choice(RUN, 0, patches ? PATCH_TEXT : RUN_TEXT)});
        DlgAddControls(*this, {choice(UNINSTALL, 1, UNINSTALL_TEXT), choice(REINSTALL, 2, REINSTALL_TEXT)});
    }

    void OnCommand(uint32_t id) override
    {
        answer = id == RUN         ? MainInstallAnswer::RUN_INSTALLED
                 : id == REINSTALL ? MainInstallAnswer::RUN_THIS
                                   : MainInstallAnswer::UNINSTALL;
        isDone = true;
    }

    MainInstallAnswer answer = MainInstallAnswer::STOP;

private:
    static constexpr uint32_t RUN = 1, REINSTALL = 2, UNINSTALL = 3;
};

// ------------------------------------------------------------------------------------------------ the start

// The first request of every run, and so of its replay.
uint32_t RequestStartFiles(const MainDownloadOptions& options)
{
    constexpr uint32_t MOST_URGENT = 2;
    return FcRequestFiles(ConstManifestGet(MANIFEST_START), MOST_URGENT | (options.fetchesAll ? FC_EVERYTHING : 0u));
}

struct State
{
    std::unique_ptr<Splash> window;     // null where nobody would see it
};
State s_state;

class Start
{
public:
    explicit Start(const MainDownloadOptions& options) : m_options(options)
    {
        InGetDefaultFolder(PATH_SIZE, m_folder);
        if (WinIsUnattended())
            return;
        if (options.isOtherCopy)
            s_state.window = std::make_unique<InstallSplash>(m_folder);
        else
            s_state.window = std::make_unique<UpdateSplash>();
    }

    bool Run()
    {
        constexpr uint32_t ROUND_MS = 10;
        DnTrackStart(false, false);
        if (m_options.fetchesAnew)
            FcForgetTable();
        while (m_phase != Phase::ENDED)
        {
            FcArchiveProcess();
            DnTrackSave();
            if (GetSystemMetrics(SM_SHUTTINGDOWN))
                End(false);
            else
                Step();
            ExeSleep(ROUND_MS);
        }
        DnTrackStop();
        if (!m_goesOn)
            DnCloseSplash();
        else if (s_state.window)
            s_state.window->Update();     // it stays as it is now until the game has its own
        return m_goesOn;
    }

private:
    enum class Phase
    {
        SERVER,      // is looked for
        PROGRAM,     // arrives
        HAND_OVER,
        CONTENT,     // arrives, as far as the start needs it
        FAILED,      // until the player has read why
        ENDED
    };

    void End(bool goesOn)
    {
        m_phase = Phase::ENDED;
        m_goesOn = goesOn;
    }

    void Fail(EmbeddedText text)
    {
        m_phase = Phase::FAILED;
        if (s_state.window)
            s_state.window->Fail(text);
        else if (DlgPrintUnattended(ConstTxtEmbGet(text)))
            End(false);
    }

    void Step()
    {
        if (m_phase != Phase::FAILED && LacksRoom())
            return;
        FcState servers = FcState::CONNECTED;
        switch (m_phase)
        {
        case Phase::SERVER:
            servers = FcGetServerStatus().state;
            if (servers == FcState::DONE)
                OnServer();
            break;
        case Phase::PROGRAM:
        case Phase::CONTENT:
            servers = FcGetRequestStatus(m_request);
            if (FcIsOutdated())
                BeginAnew();
            else if (FindNewerProgram() != m_program)     // which the server didn't announce, but its table names
                OnServer();
            else if (m_phase == Phase::PROGRAM && servers == FcState::DONE)
                m_phase = Phase::HAND_OVER;
            else if (servers == FcState::DONE)
                return End(!m_options.fetchesAll);
            break;
        case Phase::HAND_OVER:
            if (!s_state.window || s_state.window->IsReady())
                HandOver();
            break;
        default:
            break;
        }
        if (m_phase == Phase::ENDED)
            return;
        if (m_phase != Phase::FAILED && (servers == FcState::NO_SERVER || IsForsaken(servers)))
            return Fail(NO_CONNECTION_TEXT);
        if (s_state.window && !s_state.window->Update())
            End(false);
    }

    // Servers that don't answer are tried for as long as a player, who is told of it, cares to wait; where there is none, a
    // minute is enough.
    bool IsForsaken(FcState servers)
    {
        constexpr uint32_t TROUBLE_MS = 15000, PATIENCE_MS = 60000;
        const TimeMs now = ExeTimeGetMs();
        if (servers >= FcState::CONNECTED)
            m_lastConnected = now;
        const uint32_t silence = now - m_lastConnected;
        const bool breaks = BreaksInEveryFile();
        if (breaks && m_phase == Phase::CONTENT && !std::exchange(m_hasDoubted, true))
            DoubtTable();
        if (!s_state.window)
            return silence >= PATIENCE_MS;
        s_state.window->ShowTrouble(breaks || silence >= TROUBLE_MS);
        return false;
    }

    // Some server may have sent one that names files which no other has: whoever is asked for them ends the line.
    void DoubtTable()
    {
        FcForget({});
        BeginAnew();
        m_lostBefore -= MOST_LOST;     // the trouble isn't over until a file comes
    }

    // Each file begins anew then, so a large one may never come over a line that others do come over.
    bool BreaksInEveryFile()
    {
        FcProgress progress;
        FcGetProgress(progress);
        if (progress.itemsDone > m_filesDone)
        {
            m_filesDone = progress.itemsDone;
            m_lostBefore = progress.lostLines;
        }
        return progress.lostLines - m_lostBefore >= MOST_LOST;
    }

    bool LacksRoom()
    {
        constexpr uint64_t MEGABYTE = 1 << 20;
        const FcRoom room = FcGetLackingRoom();
        if (room.neededBytes == 0)
            return false;
        DnCloseSplash();
        // Who only made room for the next file would see this again and again.
        const uint64_t needed = room.neededBytes + EstimateRest();
        const std::string text = DnFormat(NO_ROOM_TEXT, static_cast<uint32_t>((needed + MEGABYTE - 1) / MEGABYTE),
                                          static_cast<uint32_t>(room.freeBytes / MEGABYTE));
        DnErrorShow(text.substr(0, text.find("\n\n")).c_str());     // the rest speaks of another folder
        End(false);
        return true;
    }

    // All that is fetched before somebody plays, whatever arrives first. How large files are is known only once they have
    // come; among those of the start are large ones, such as texts and fonts.
    uint64_t EstimateRest() const
    {
        constexpr uint64_t SIZE_AT_START = 160 << 10, USUAL_SIZE = 16 << 10;
        RequestStartFiles(m_options);
        const uint64_t first = CountWanted();
        for (const ManifestList list : {MANIFEST_GAME, MANIFEST_LATER})
            FcRequestFiles(ConstManifestGet(list), 0);
        const uint64_t all = std::max(CountWanted(), first);
        return first * SIZE_AT_START + (all - first) * USUAL_SIZE;
    }
    // Once it is known what the files need that were asked for. Without the table of all files it never is.
    static uint64_t CountWanted()
    {
        constexpr TimeMs MOST_MS = 1000;
        FcProgress progress;
        const TimeMs start = ExeTimeGetMs();
        while (FcGetProgress(progress), progress.isGrowing && ExeTimeGetMs() - start < MOST_MS)
        {
            FcArchiveProcess();
            ExeSleep(1);
        }
        return progress.itemsCreated - progress.itemsDone;
    }

    // An older one was signed as well, but has faults that were mended since: any server could bring them back.
    static FileId FindNewerProgram()
    {
        const FileId program = FcGetServerStatus().version;
        return program > DN_PROGRAM_VERSION && CptHasProgramKey() ? program : FILE_ID_NONE;
    }

    void OnServer()
    {
        m_program = FindNewerProgram();
        if (m_program != FILE_ID_NONE)
        {
            m_request = FcRequestExecutable();
            m_phase = Phase::PROGRAM;
            return;
        }
        if (const FileId program = FcGetServerStatus().version; program > DN_PROGRAM_VERSION)
            LogPrint(LOG_FAILURE, "There is a newer version of the program (%u), but no key to check it by",
                     IdNumber(program));
        if (m_options.isOtherCopy)
            m_phase = Phase::HAND_OVER;
        else
            FetchContent();
    }

    // A new version was published meanwhile: some of what is still missing comes no more.
    void BeginAnew()
    {
        FcStop();
        FcStart(DnArchiveGet(), m_options.useFullNames);
        DnSetMode(DnMode::START);
        DnTrackStart(false, false);
        m_program = FILE_ID_NONE;
        m_filesDone = m_lostBefore = 0;
        m_phase = Phase::SERVER;
    }

    void FetchContent()
    {
        if (m_options.mustUpdate && !std::exchange(m_hasCopied, true))
        {
            DnCloseSplash();
            if (m_options.fetchesAnew && !DnArchiveHasDisc())
                FcForgetAll();
            if (!DnArchiveCopyFromDisc())
                return End(false);
            if (!WinIsUnattended())
                s_state.window = std::make_unique<UpdateSplash>();
        }
        m_request = RequestStartFiles(m_options);
        m_phase = Phase::CONTENT;
    }

    // To the program that arrived, or to this one when it is to be installed.
    void HandOver()
    {
        const std::optional<CptSignedFile> image = ReadImage();
        bool isDone = false;
        // Servers may know this program by another version than its own: it would start itself again and again.
        if (image && !m_options.isOtherCopy && image->IsRunningProgram())
        {
            LogPrint(LOG_FAILURE, "This program is version %u, but file servers call it %u",
                     IdNumber(DN_PROGRAM_VERSION), IdNumber(m_program));
            return FetchContent();
        }
        if (image && !m_options.isOtherCopy && !MayReplaceProgram())
            return Fail(NO_RIGHTS_TEXT);     // whoever may replace it finds the new one in the archive
        if (image && m_options.isOtherCopy)
        {
            if (!s_state.window && !InCheckFolder(0, PATH_SIZE, m_folder))
                return Fail(NOT_INSTALLED_TEXT);
            char16_t target[PATH_SIZE];
            PathJoin(target, m_folder, AppGetShortName(), PATH_SIZE);
            PathSetExt(target, target, u".exe", PATH_SIZE);
            isDone = InInstall(*image, target, false);
        }
        else if (image)
            isDone = OsPatchApply(&*image, u"", false);
        if (isDone)
            return End(false);
        if (m_program == FILE_ID_NONE)
            return Fail(NOT_INSTALLED_TEXT);
        // It is fetched anew: what is signed and doesn't start may be for another system, and another server may have the
        // right one.
        for (const FileId file : {m_program, FC_FILE_PROGRAM})
            FileArchiveDelete(nullptr, file);
        const bool hasOther = FcLeaveServer();     // the next start begins with it
        if (std::exchange(m_hasAskedOther, true) || !hasOther)
            return Fail(NOT_INSTALLED_TEXT);
        m_request = FcRequestExecutable();
        m_phase = Phase::PROGRAM;
    }

    static bool MayReplaceProgram()
    {
        char16_t folder[PATH_SIZE];
        PathGetExeFolder(folder, PATH_SIZE);
        return InTryToWrite(folder) != ERROR_ACCESS_DENIED;
    }

    std::optional<CptSignedFile> ReadImage() const
    {
        if (m_program == FILE_ID_NONE)
            return CptSignedFile::OfRunningProgram();
        const FileContent content(m_program);
        return CptSignedFile::Check(FC_FILE_PROGRAM, m_program, content.Bytes());
    }

    static constexpr uint32_t MOST_LOST = 3;     // lines in a row, without a file

    const MainDownloadOptions& m_options;
    char16_t m_folder[PATH_SIZE] = u"";     // where it gets installed
    Phase m_phase = Phase::SERVER;
    uint32_t m_request = 0;
    FileId m_program = FILE_ID_NONE;     // a newer version, which takes over
    bool m_hasAskedOther = false;        // server for one that starts
    TimeMs m_lastConnected = ExeTimeGetMs();
    uint32_t m_filesDone = 0, m_lostBefore = 0;     // files, and the lines that were lost before the last one
    bool m_hasDoubted = false;                      // the table of files
    bool m_hasCopied = false;                       // from the discs
    bool m_goesOn = false;
};
}     // namespace

bool DnSplashRun(const MainDownloadOptions& options)
{
    if (EvtIsPlayback())
    {
        RequestStartFiles(options);
        return true;
    }
    return Start(options).Run();
}

void DnCloseSplash()
{
    // The game's window may not have heard yet that the keyboard is its own now. If the splash took the keyboard along, some
    // desktops would look for somebody else to have it, and a full screen that loses it is minimised.
    if (s_state.window)
        s_state.window->Pump();
    s_state.window.reset();
}

MainInstallAnswer DnInstallLocationDialog(const char16_t* installedPath, bool isUninstall, uintptr_t patches)
{
    if (DlgPrintUnattended(ConstTxtEmbGet(LOCATION_TEXT)))
        return isUninstall ? MainInstallAnswer::STOP : MainInstallAnswer::RUN_INSTALLED;
    LocationDialog dialog(installedPath, isUninstall, patches != 0);
    DlgRun(dialog);
    return dialog.answer;
}
