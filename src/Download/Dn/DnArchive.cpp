#include "Download/Dn/DnArchive.h"

#include "Base/Error/Check.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/OwnFile.h"
#include "Base/rtl/Path.h"
#include "Base/rtl/Profile.h"
#include "Download/Alert/Alert.h"
#include "Download/Dn/DnApi.h"
#include "Download/Dn/DnSplash.h"
#include "Download/Dn/DnWindow.h"
#include "Platform/Exe/ExeFile.h"
#include "Platform/Exe/ExeThread.h"
#include "Platform/Exe/ExeTime.h"
#include "Platform/Install/InInstall.h"
#include "Platform/Main/MainInst.h"
#include "Platform/Os/OsFile.h"
#include "Platform/Os/OsPath.h"
#include "Win/Window.h"

#include <memory>
#include <optional>

namespace
{
struct State
{
    HArchive archive = nullptr;
    uint32_t opens = 0;
    std::u16string passing;     // its path, when it goes at its end
    std::unique_ptr<DnWindow> repair;
};
State s_state;

constexpr uint32_t REPAIR_BAR = 1;

void ShowRepair(uint32_t done, uint32_t total)
{
    constexpr uint32_t REPAIRING_TEXT = 7;
    if (WinIsUnattended())
        return;
    if (!s_state.repair)
    {
        s_state.repair = std::make_unique<DnWindow>();
        s_state.repair->ShowPage(
            {DnStatusText(0, DN_STATUS, ConstTxtEmbGet(REPAIRING_TEXT)), DlgBar(REPAIR_BAR, DN_BAR, DN_BAR_COLOR)});
    }
    const uint64_t share = total ? uint64_t{done} * DLG_BAR_FULL / total : DLG_BAR_FULL;
    DlgSetControlValue(*s_state.repair, REPAIR_BAR, static_cast<uint32_t>(share));
    s_state.repair->Pump();
}

HArchive Open(const char16_t* path, FileError& error)
{
    const HArchive archive = FileOpenArchive(path, FILE_ACCESS_READ | FILE_ACCESS_WRITE, &error, ShowRepair);
    s_state.repair.reset();     // however the repair has ended
    return archive;
}

bool IsTaken(FileError error)
{
    return error == FILE_ERROR_SHARING || error == FILE_ERROR_DENIED;
}

// Another process may still be closing it.
HArchive OpenPatiently(const char16_t* path, FileError& error)
{
    constexpr int ATTEMPTS = 10;
    constexpr uint32_t PAUSE_MS = 500;
    for (int attempt = 0; attempt < ATTEMPTS; ++attempt)
    {
        if (const HArchive archive = Open(path, error))
            return archive;
        if (!IsTaken(error))
            break;
        ExeSleep(PAUSE_MS);
    }
    LogPrint(LOG_FAILURE, "The archive '%S' doesn't open (%u)", path, error);
    return nullptr;
}

// Among temporary files, in place of the path. What a killed installation left is used again, but never what another one has
// open, or belongs to somebody else.
HArchive OpenPassing(char16_t (&path)[PATH_SIZE])
{
    constexpr uint32_t MOST_AT_ONCE = 100;
    char16_t folder[PATH_SIZE], name[PATH_SIZE];
    PathGetTemp(folder, PATH_SIZE);
    FileError error = FILE_ERROR_SHARING;
    for (uint32_t number = 0; number < MOST_AT_ONCE && IsTaken(error); ++number)
    {
        StrPrintfW(name, PATH_SIZE, u"%s%u.part", AppGetShortName(), number);
        PathJoin(path, folder, name, PATH_SIZE);
        if (const HArchive archive = Open(path, error))
        {
            s_state.passing = path;
            return archive;
        }
    }
    return nullptr;
}

// What was written last may still be on its way to the disk.
void DeletePassing()
{
    constexpr int ATTEMPTS = 100;
    constexpr uint32_t PAUSE_MS = 50;
    FileError error = FILE_ERROR_NONE;
    for (int attempt = 0; attempt < ATTEMPTS && !FileDelete(s_state.passing.c_str(), &error) && IsTaken(error);
         ++attempt)
        ExeSleep(PAUSE_MS);
}

// ------------------------------------------------------------------------------------------------ discs

struct Disc
{
    uint32_t number, count, chapter;
    uint64_t bytes, allBytes;
};

class DiscCopy
{
public:
    explicit DiscCopy(const char16_t* folder) : m_folder(folder)
    {
        if (WinIsUnattended())
            return;
        m_window = std::make_unique<Window>();
        ShowProgress();
    }

    bool Run()
    {
        for (uint32_t number = 1; !m_isCancelled; ++number)
        {
            const std::optional<Disc> disc = WaitForDisc(number);
            if (!disc || !CopyDisc(*disc))
                return false;
            if (number >= m_set->count)
            {
                InSetChapter(m_set->chapter);
                return true;
            }
            m_copied += disc->bytes;
        }
        return false;
    }

private:
    static constexpr uint32_t CONTINUE = 1, BAR = 2;

    struct Window : DnWindow
    {
        void OnCommand(uint32_t id) override { isDone |= id == CONTINUE; }
        void OnDeviceArrival() override { isDone = true; }
    };

    void ShowProgress()
    {
        constexpr uint32_t INSTALLING_TEXT = 24, SCANNER_TEXT = 26;
        m_window->ShowPage({DnStatusText(0, DN_STATUS, ConstTxtEmbGet(INSTALLING_TEXT)),
                            DlgPercentBar(BAR, DN_BAR, DN_BAR_COLOR, DN_TEXT_COLOR),
                            DlgText(0, DN_BELOW_BAR, DN_HINT_COLOR, DLG_TEXT_MIDDLE, ConstTxtEmbGet(SCANNER_TEXT))});
        DlgSetControlValue(*m_window, BAR, m_percent);
    }

    // False when the player would rather not.
    bool AskForDisc(uint32_t number)
    {
        constexpr uint32_t INSERT_TEXT = 25, OK_TEXT = 13;
        const std::string text = DnFormat(INSERT_TEXT, number);
        if (DlgPrintUnattended(text.c_str()))
            return false;
        m_window->ShowPage(
            {DnPageText(text.c_str()), DlgButton(CONTINUE, DN_BUTTON, DLG_FACE, ConstTxtEmbGet(OK_TEXT))});
        m_window->isDone = false;
        if (!DlgRun(*m_window))
            return false;
        ShowProgress();
        return true;
    }

    std::optional<Disc> ReadDescription() const
    {
        char16_t path[PATH_SIZE];
        PathJoin(path, m_folder, u"..\\CDROM.ini", PATH_SIZE);
        FileContent description = FileReadOwn(path);
        if (!description)
            return std::nullopt;
        const Owned<HProfile> profile(ProfileCreate());
        ProfileParse(profile.get(), description.Text());
        const auto value = [&](const char16_t* key, uint32_t index, uint32_t fallback)
        { return ProfileGetUnsigned(profile.get(), u"CDROM", key, fallback, index); };
        return Disc{value(u"Disc", 0, 1), value(u"Disc", 1, 1), value(u"Chapter", 0, 0), value(u"Bytes", 0, 1),
                    value(u"Bytes", 1, 1)};
    }

    Owned<HArchive> OpenDisc(uint32_t number) const
    {
        char16_t name[PATH_SIZE], path[PATH_SIZE];
        if (number == 1)
            StrPrintfW(name, PATH_SIZE, u"%s.dat", AppGetShortName());
        else
            StrPrintfW(name, PATH_SIZE, u"%s%u.dat", AppGetShortName(), number);
        PathJoin(path, m_folder, name, PATH_SIZE);
        return Owned<HArchive>(FileOpenArchive(path, FILE_ACCESS_READ));
    }

    // The first disc tells what belongs to its set.
    std::optional<Disc> WaitForDisc(uint32_t number)
    {
        for (;;)
        {
            const std::optional<Disc> disc = ReadDescription();
            if (disc && disc->number == number && (!m_set || disc->chapter == m_set->chapter))
            {
                m_archive = OpenDisc(number);
                if (m_archive)
                {
                    m_set = m_set ? m_set : disc;
                    return disc;
                }
            }
            if (!AskForDisc(number))
                return std::nullopt;
        }
    }

    bool CopyDisc(const Disc& disc)
    {
        m_disc = disc.bytes;
        std::vector<StreamListRecord> list;
        ExeFileListArchive(FileGetBackend(m_archive.get()), list);
        const auto report = [](void* copy, uint64_t done, uint64_t all)
        { return static_cast<DiscCopy*>(copy)->OnProgress(done, all); };
        ExeFileImportArchive(FileGetBackend(m_archive.get()), FileGetBackend(s_state.archive), list, report, this,
                             &m_isCancelled);
        m_archive.reset();
        return !m_isCancelled;
    }

    bool OnProgress(uint64_t done, uint64_t all)
    {
        constexpr TimeMs UPDATE_MS = 500;
        const TimeMs now = ExeTimeGetMs();
        if (!m_window)
            return !GetSystemMetrics(SM_SHUTTINGDOWN);
        if (now - m_updated >= UPDATE_MS)
        {
            m_updated = now;
            const double part = all ? static_cast<double>(done) / static_cast<double>(all) : 1;
            const double bytes = part * static_cast<double>(m_disc) + static_cast<double>(m_copied);
            m_percent = static_cast<uint32_t>(
                std::min(bytes * 100 / static_cast<double>(std::max<uint64_t>(m_set->allBytes, 1)), 100.0));
            DlgSetControlValue(*m_window, BAR, m_percent);
        }
        return m_window->Pump();
    }

    const char16_t* const m_folder;
    std::unique_ptr<Window> m_window;     // null where nobody would see it
    std::optional<Disc> m_set;            // as the first disc describes it
    Owned<HArchive> m_archive;
    uint64_t m_copied = 0;     // from earlier discs
    uint64_t m_disc = 0;
    uint32_t m_percent = 0;
    TimeMs m_updated = 0;
    bool m_isCancelled = false;
};
}     // namespace

bool DnArchiveOpen(bool really, bool isForInstall)
{
    ++s_state.opens;
    if (s_state.archive || !really)
        return true;
    char16_t path[PATH_SIZE] = u"";
    FileError error = FILE_ERROR_NONE;
    if (MainGetArchivePath(path))
    {
        const bool isPassing = isForInstall && !PathIsFile(path);
        s_state.archive = isPassing ? OpenPassing(path) : OpenPatiently(path, error);
    }
    if (!s_state.archive)
    {
        // Clients find each other only on one display, or in one session.
        if (error == FILE_ERROR_SHARING)
            DnArchiveTellRunning();
        else
            DnArchiveTellFailure(path);
        return false;
    }
    if (s_state.passing.empty())
        OsFileGrantEveryone(path);
    FileSetDefaultArchive(s_state.archive);
    return true;
}

void DnArchiveTellFailure(const char16_t* path)
{
    constexpr uint32_t NO_ARCHIVE_TEXT = 10;
    DnErrorShow(DnFormat(NO_ARCHIVE_TEXT, DnShownPath(path).c_str()).c_str());
}

void DnArchiveTellRunning()
{
    constexpr uint32_t RUNNING_TEXT = 11;
    DnErrorShow(ConstTxtEmbGet(RUNNING_TEXT));
}

void DnArchiveTellLack()
{
    DnCloseSplash();
    DnErrorShow(DnArchiveLackText());
}

const char* DnArchiveLackText()
{
    constexpr uint32_t FETCHED_TEXT = 64, COPIED_TEXT = 66;
    return ConstTxtEmbGet(DnIsEnabled() ? FETCHED_TEXT : COPIED_TEXT);
}

void DnArchiveClose()
{
    if (!ED_CHECK(s_state.opens > 0) || --s_state.opens > 0 || !s_state.archive)
        return;
    DnArchiveSetWriteThrough(true);
    HandleClose(std::exchange(s_state.archive, nullptr));
    if (!s_state.passing.empty())
        DeletePassing();
    s_state = {};
}

HArchive DnArchiveGet()
{
    return s_state.archive;
}

void DnArchiveSetWriteThrough(bool on)
{
    FileArchiveSetWriteThrough(nullptr, on);
}

bool DnArchiveHasDisc()
{
    char16_t folder[PATH_SIZE];
    InGetCd(folder, PATH_SIZE);
    return folder[0];
}

bool DnArchiveCopyFromDisc()
{
    char16_t folder[PATH_SIZE];
    InGetCd(folder, PATH_SIZE);
    return !folder[0] || DiscCopy(folder).Run();
}
