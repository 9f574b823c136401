#include "Platform/Install/InSteps.h"

#include "Base/rtl/Array.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Path.h"
#include "Base/rtl/Str.h"
#include "Platform/Main/MainCli.h"
#include "Platform/Os/OsAnsi.h"
#include "Platform/Os/OsPatch.h"
#include "Platform/Os/OsPath.h"
#include "Platform/Os/OsReg.h"
#include "Platform/Os/OsStr.h"
#include "Win/File.h"
#include "Win/System.h"

#include <ranges>

namespace
{
constexpr uint32_t PATIENCE_MS = 2000;     // with whoever has a file open

std::u16string Join(const std::u16string& folder, const std::u16string& name)
{
    return folder + (folder.ends_with(u'\\') ? u"" : u"\\") + name;
}

constexpr size_t ROOT_SIZE = 3;     // "C:\\"

std::u16string FolderOf(const std::u16string& path)
{
    return path.substr(0, std::max(path.rfind(u'\\'), ROOT_SIZE));
}

std::u16string WithExtension(const std::u16string& path, const char16_t* extension)
{
    char16_t changed[PATH_SIZE];
    PathSetExt(changed, path.c_str(), extension, PATH_SIZE);
    return changed;
}

// ------------------------------------------------------------------------------------------------ files

// A step that makes one file. What stood there before comes back when it is undone.
class OneFileStep : public InStep
{
public:
    bool Apply() override
    {
        m_before.reset();
        if (PathIsFile(name.c_str()))
        {
            m_before = OsPatchReadFile(name.c_str());
            if (!m_before)
                return false;
        }
        if (Make())
            return true;
        Undo();
        return false;
    }

    bool Undo() override
    {
        if (m_before)
            return OsPatchWriteFile(name.c_str(), *m_before, PATIENCE_MS);
        const bool isRunning = IsRunning();     // asked first: why a file can't be deleted is told afterwards
        return !PathIsFile(name.c_str()) || PathDeleteFile(name.c_str()) || (isRunning && WinDeleteLater(name.c_str()));
    }

protected:
    using InStep::InStep;
    virtual bool Make() = 0;

private:
    bool IsRunning() const
    {
        char16_t running[PATH_SIZE];
        GetModuleName(nullptr, running, PATH_SIZE);
        return StrCompareIW(running, name.c_str()) == 0;
    }

    std::optional<std::vector<uint8_t>> m_before;
};

class FileStep : public OneFileStep
{
public:
    FileStep(uint32_t stepFlags, std::u16string path, std::span<const uint8_t> bytes)
        : OneFileStep(stepFlags, std::move(path)), m_bytes(bytes.begin(), bytes.end())
    {
    }

private:
    bool Make() override { return OsPatchWriteFile(name.c_str(), m_bytes, PATIENCE_MS); }

    const std::vector<uint8_t> m_bytes;
};

// When the game is uninstalled. None goes while something is in it.
enum class FolderGoes
{
    WITH_THOSE_ABOVE,
    ALONE,     // those above it are the system's
    NEVER
};

class FolderStep : public InStep
{
public:
    FolderStep(uint32_t stepFlags, std::u16string path, FolderGoes goes)
        : InStep(stepFlags, std::move(path)), m_goes(goes)
    {
    }

    bool Apply() override
    {
        m_isApplied = true;
        for (std::u16string folder = name; folder.size() > ROOT_SIZE && !Exists(folder); folder = FolderOf(folder))
            m_firstMade = folder;
        const uint32_t error = PathCreateDirectory(name.c_str(), PATH_FOLDER_CHAIN | PATH_FOLDER_SYSTEM_ERRORS);
        if (error != 0)
            Undo();
        SetLastError(error);
        return error == 0;
    }

    bool Undo() override
    {
        if (!m_isApplied)
        {
            if (m_goes != FolderGoes::NEVER)
                PathRemoveDirectory(name.c_str(), m_goes == FolderGoes::ALONE ? 0u : uint32_t{PATH_FOLDER_CHAIN});
            return true;
        }
        for (std::u16string folder = name; folder.size() >= m_firstMade.size() && !m_firstMade.empty();
             folder = FolderOf(folder))
            RemoveDirectoryW(folder.c_str());
        return true;
    }

private:
    static bool Exists(const std::u16string& path)
    {
        return GetFileAttributesW(path.c_str()) != INVALID_FILE_ATTRIBUTES;
    }

    const FolderGoes m_goes;
    bool m_isApplied = false;
    std::u16string m_firstMade;     // the uppermost folder that wasn't there; empty when all were
};

// Takes files along that the program has made.
class SweepStep : public InStep
{
public:
    using InStep::InStep;
    bool Apply() override { return true; }
    bool Undo() override
    {
        Array<PathFoundFile> found;
        PathFindFiles(found, name.c_str(), PATH_FIND_FILES);
        bool areGone = true;
        for (const PathFoundFile& file : found)
            areGone &= PathDeleteFile(file.path);
        return areGone;
    }
};

// ------------------------------------------------------------------------------------------------ shortcuts

// The line of the start dialog, without the sign before it.
std::u16string GetUninstallLabel()
{
    constexpr uint32_t UNINSTALL_LINE = 5;     // of the embedded texts
    char16_t label[64];
    OsStrFromShown(label, MainGetEmbeddedText(UNINSTALL_LINE), std::size(label));
    const std::u16string_view text = label;
    const size_t start = text.find_first_not_of(u"> ");
    return start == text.npos ? u"Uninstall" : std::u16string(text.substr(start));
}

class ShortcutStep : public OneFileStep
{
public:
    ShortcutStep(uint32_t stepFlags, const std::u16string& folder, const std::u16string& label, std::u16string program)
        : OneFileStep(stepFlags, Join(folder, label + WIN_SHORTCUT_EXTENSION)), m_program(std::move(program))
    {
    }

private:
    bool Make() override
    {
        return WinSaveShortcut(name.c_str(), m_program.c_str(), {GetUninstallLabel(), u"-uninstall"});
    }

    const std::u16string m_program;
};

class WebShortcutStep : public OneFileStep
{
public:
    WebShortcutStep(uint32_t stepFlags, const std::u16string& folder, const std::u16string& label,
                    std::u16string address)
        : OneFileStep(stepFlags, Join(folder, label + WIN_WEB_SHORTCUT_EXTENSION)), m_address(std::move(address))
    {
    }

private:
    bool Make() override { return WinSaveWebShortcut(name.c_str(), m_address.c_str()); }

    const std::u16string m_address;
};

class GameStep : public InStep
{
public:
    GameStep(uint32_t stepFlags, std::u16string program, const GUID& id)
        : InStep(stepFlags, std::move(program)), m_id(id)
    {
    }

    bool Apply() override
    {
        const Com<IGameExplorer> games = InOpenGames();
        const GAME_INSTALL_SCOPE scope = flags & IN_STEP_MACHINE ? GIS_ALL_USERS : GIS_CURRENT_USER;
        const BSTR program = SysAllocString(name.c_str()), folder = SysAllocString(FolderOf(name).c_str());
        const HRESULT result = games ? games->AddGame(program, folder, scope, &m_id) : E_FAIL;
        SysFreeString(program);
        SysFreeString(folder);
        if (FAILED(result))
            LogPrint(LOG_FAILURE, "AddGame failed with 0x%08x", static_cast<uint32_t>(result));
        return SUCCEEDED(result);
    }

    bool Undo() override
    {
        if (const Com<IGameExplorer> games = InOpenGames())
            games->RemoveGame(m_id);
        return true;
    }

private:
    GUID m_id;
};

// ------------------------------------------------------------------------------------------------ registry

HKEY RootOf(uint32_t flags)
{
    return flags & IN_STEP_MACHINE ? HKEY_LOCAL_MACHINE : HKEY_CURRENT_USER;
}

// A text of the registry, or a key alone when the value has no name.
class RegistryStep : public InStep
{
public:
    RegistryStep(uint32_t stepFlags, const std::u16string& key, std::u16string value, std::u16string text)
        : InStep(stepFlags, key), m_value(std::move(value)), m_text(std::move(text))
    {
    }

    bool Apply() override
    {
        if (const HKEY old = OsRegOpenKey(RootOf(flags), name.c_str(), KEY_READ))
        {
            m_hadKey = true;
            m_before = Read(old);
            OsRegCloseKey(old);
        }
        const HKEY key = OsRegCreateKey(RootOf(flags), name.c_str(), KEY_ALL_ACCESS);
        if (!key)
            return false;
        if (!m_value.empty())
            OsRegSetString(key, m_value.c_str(), m_text.c_str());
        const bool isThere = m_value.empty() || Read(key) == m_text;
        OsRegCloseKey(key);
        if (!isThere)
            Undo();
        return isThere;
    }

    bool Undo() override
    {
        const HKEY key = OsRegOpenKey(RootOf(flags), name.c_str(), KEY_ALL_ACCESS);
        if (key && !m_value.empty() && m_before.empty())
            OsRegDeleteValue(key, m_value.c_str());
        else if (key && !m_value.empty())
            OsRegSetString(key, m_value.c_str(), m_before.c_str());
        OsRegCloseKey(key);
        if (key && !m_hadKey)
            OsRegDeleteKey(RootOf(flags), name.c_str());     // stays while others have keys below it
        return true;
    }

private:
    std::u16string Read(HKEY key) const
    {
        char16_t text[2 * PATH_SIZE];
        OsRegGetString(key, m_value.c_str(), std::size(text), text);
        return text;
    }

    const std::u16string m_value, m_text;
    bool m_hadKey = false;
    std::u16string m_before;
};

// ------------------------------------------------------------------------------------------------ what there is to do

constexpr uint32_t BOTH[] = {IN_STEP_MACHINE, IN_STEP_USER};

constexpr struct
{
    int folder;
    uint32_t flags;
    bool isMenu;     // which has the links to the web, too
} SHORTCUT_FOLDERS[] = {
    {CSIDL_COMMON_PROGRAMS, IN_STEP_OPTIONAL | IN_STEP_MACHINE, true},
    {CSIDL_PROGRAMS, IN_STEP_OPTIONAL | IN_STEP_USER, true},
    {CSIDL_COMMON_DESKTOPDIRECTORY, IN_STEP_OPTIONAL | IN_STEP_MACHINE, false},
    {CSIDL_DESKTOPDIRECTORY, IN_STEP_OPTIONAL | IN_STEP_USER, false},
};

constexpr struct
{
    int folder;
    uint32_t flags;
} TASK_FOLDERS[] = {
    {CSIDL_COMMON_APPDATA, IN_STEP_OPTIONAL | IN_STEP_MACHINE},
    {CSIDL_LOCAL_APPDATA, IN_STEP_OPTIONAL | IN_STEP_USER},
};

enum InstallerText : uint32_t
{
    SITE_NAME = 9,
    SUPPORT_NAME = 10,
    SITE_ADDRESS = 11,
    SUPPORT_ADDRESS = 12
};
constexpr InstallerText WEB_LINKS[][2] = {{SITE_NAME, SITE_ADDRESS}, {SUPPORT_NAME, SUPPORT_ADDRESS}};

std::u16string GetText(InstallerText index)
{
    char16_t text[PATH_SIZE];
    return InStringGetW(index, PATH_SIZE, text);
}

// Empty when this system has no such folder.
std::u16string GetFolder(int folder)
{
    char16_t path[PATH_SIZE];
    return SUCCEEDED(SHGetFolderPathW(0, folder, nullptr, 0, path)) ? path : u"";
}

// Others can't open what lies there.
bool IsAmongOwnFiles(const std::u16string& path)
{
    const std::u16string own = GetFolder(CSIDL_PROFILE) + u'\\';
    return StrCompareIW(path.c_str(), own.c_str(), own.size()) == 0;
}

std::u16string FormatGuid(const GUID& id)
{
    char16_t text[40];
    const uint8_t* const rest = id.Data4;
    StrPrintfW(text, std::size(text), u"{%08X-%04X-%04X-%02X%02X-%02X%02X%02X%02X%02X%02X}", id.Data1, id.Data2,
               id.Data3, rest[0], rest[1], rest[2], rest[3], rest[4], rest[5], rest[6], rest[7]);
    return text;
}

class StepMaker
{
public:
    explicit StepMaker(const InPlan& plan)
        : m_plan(plan), m_program(plan.program), m_folder(FolderOf(m_program)),
          m_isOnlyForUser(plan.image && IsAmongOwnFiles(m_program))
    {
    }

    InSteps Make()
    {
        AddFiles();
        AddRegistration();
        // Where the system has a list of games, it shows the entries; Windows 10 still has one, but nobody sees it there.
        // Uninstalling looks in both places.
        constexpr DWORD WINDOWS_10 = 10;
        const bool hasGames = InOpenGames() != nullptr;
        const bool showsGames = hasGames && (GetVersion() & 0xFF) < WINDOWS_10;
        if (showsGames || (hasGames && !m_plan.image))
            AddGameTasks();
        AddUpgradeHints();
        if (!showsGames || !m_plan.image)
            AddShortcuts();
        AddUninstallEntry();
        if (!m_plan.image)
            AddSweeps();
        return std::move(m_steps);
    }

private:
    template <typename Step, typename... Args>
    void Add(uint32_t flags, Args&&... args)
    {
        if (!m_isOnlyForUser || !(flags & IN_STEP_MACHINE))
            m_steps.push_back(std::make_unique<Step>(flags, std::forward<Args>(args)...));
    }

    void AddValue(const std::u16string& key, const char16_t* value, const std::u16string& text)
    {
        for (const uint32_t flags : BOTH)
            Add<RegistryStep>(flags, key, value, text);
    }

    void AddFiles()
    {
        Add<FolderStep>(0, m_folder, FolderGoes::WITH_THOSE_ABOVE);
        Add<FileStep>(0, m_plan.written, m_plan.image ? m_plan.image->Bytes() : std::span<const uint8_t>());

        // The settings of the installing program go along. Those that lie there already are written as well: others may have had the
        // right to change them.
        const std::u16string settings = WithExtension(m_program, u".ini");
        const std::u16string source = GetRunningFolder() + AppGetShortName() + u".ini";
        if (!m_plan.image)
            Add<FileStep>(0, settings, std::span<const uint8_t>());
        else if (const auto bytes = OsPatchReadFile(source.c_str()))
            Add<FileStep>(StrCompareIW(settings.c_str(), source.c_str()) == 0 ? IN_STEP_OPTIONAL : 0u, settings,
                          *bytes);
    }

    void AddRegistration()
    {
        char16_t running[PATH_SIZE];
        GetModuleName(nullptr, running, PATH_SIZE);
        AddValue(u"Software\\Dramhold", u"", u"");
        AddValue(m_plan.productKey, u"Path", m_program);
        AddValue(m_plan.productKey, u"Src", running);
        if (PathIsFile((GetRunningFolder() + u"..\\CDROM.ini").c_str()))
            AddValue(m_plan.productKey, u"CD", GetRunningFolder());
    }

    void AddGameTasks()
    {
        for (const auto& row : TASK_FOLDERS)
        {
            const std::u16string folder = GetFolder(row.folder);
            if (folder.empty())
                continue;
            const std::u16string base = folder + u"\\Microsoft\\Windows\\GameExplorer\\" + FormatGuid(m_plan.gameId);
            Add<GameStep>(row.flags, m_program, m_plan.gameId);
            Add<FolderStep>(row.flags, base + u"\\PlayTasks\\0", FolderGoes::WITH_THOSE_ABOVE);
            Add<ShortcutStep>(row.flags, base + u"\\PlayTasks\\0", u"Play", m_program);
            std::u16string support = base + u"\\SupportTasks\\0";
            for (const auto& [label, address] : WEB_LINKS)
            {
                Add<FolderStep>(row.flags, support, FolderGoes::WITH_THOSE_ABOVE);
                Add<WebShortcutStep>(row.flags, support, GetText(label), GetText(address));
                ++support.back();
            }
        }
    }

    // Systems without a list of games look here when they become ones that have it.
    void AddUpgradeHints()
    {
        constexpr DWORD VISTA = 6;
        if ((GetVersion() & 0xFF) >= VISTA)
            return;
        const std::u16string key =
            u"Software\\Microsoft\\Windows\\CurrentVersion\\GameUX\\GamesToFindOnWindowsUpgrade\\" +
            FormatGuid(m_plan.gameId);
        for (const auto& [value, text] :
             {std::pair(u"GDFBinaryPath", m_program), std::pair(u"GameInstallPath", m_folder)})
        {
            Add<RegistryStep>(IN_STEP_MACHINE, key, value, text);
            Add<RegistryStep>(IN_STEP_USER, u"Software\\Classes\\" + key, value, text);
        }
    }

    void AddShortcuts()
    {
        for (const auto& row : SHORTCUT_FOLDERS)
        {
            std::u16string folder = GetFolder(row.folder);
            if (folder.empty())
                continue;
            const bool isOwn = row.isMenu && WIN_MENU_HAS_FOLDERS;
            if (isOwn && !m_plan.image)     // earlier versions had them in the menu itself
                AddLinks(row.flags, folder, row.isMenu);
            if (isOwn)
                folder = Join(folder, InGetDisplayName());
            Add<FolderStep>(row.flags, folder, isOwn ? FolderGoes::ALONE : FolderGoes::NEVER);
            AddLinks(row.flags, folder, row.isMenu);
        }
    }

    void AddLinks(uint32_t flags, const std::u16string& folder, bool isMenu)
    {
        Add<ShortcutStep>(flags, folder, InGetDisplayName(), m_program);
        if (isMenu)
            for (const auto& [label, address] : WEB_LINKS)
                Add<WebShortcutStep>(flags, folder, GetText(label), GetText(address));
    }

    void AddUninstallEntry()
    {
        const std::u16string key =
            std::u16string(u"Software\\Microsoft\\Windows\\CurrentVersion\\Uninstall\\") + AppGetProductName();
        AddValue(key, u"", u"");
        AddValue(key, u"DisplayName", InGetDisplayName());
        AddValue(key, u"UninstallString", u'"' + m_program + u"\" -uninstall");
    }

    void AddSweeps()
    {
        Add<SweepStep>(0, WithExtension(m_program, u".dat"));
        Add<SweepStep>(0, WithExtension(m_program, u".tmp"));
        Add<SweepStep>(0, WithExtension(m_program, u".new"));
        // The player may keep other things in the same folder.
        for (const char16_t* log : {u"Dramhold.log", u"NetworkDiag.log"})
            Add<SweepStep>(0, Join(m_folder, log));
    }

    static std::u16string GetRunningFolder()     // with its separator
    {
        char16_t folder[PATH_SIZE];
        PathGetExeFolder(folder, PATH_SIZE);
        return folder;
    }

    const InPlan& m_plan;
    const std::u16string m_program, m_folder;
    const bool m_isOnlyForUser;
    InSteps m_steps;
};
}

Com<IGameExplorer> InOpenGames()
{
    void* object = nullptr;
    CoInitialize(nullptr);
    CoCreateInstance(CLSID_GameExplorer, nullptr, CLSCTX_INPROC_SERVER, INTERFACE_ID<IGameExplorer>, &object);
    return Com<IGameExplorer>(static_cast<IGameExplorer*>(object));
}

InSteps InMakeSteps(const InPlan& plan)
{
    return StepMaker(plan).Make();
}

std::unique_ptr<InStep> InMakeFolderStep(const char16_t* path)
{
    return std::make_unique<FolderStep>(0, path, FolderGoes::WITH_THOSE_ABOVE);
}

bool InApplySteps(const InSteps& steps)
{
    constexpr uint32_t ROOTS = IN_STEP_MACHINE | IN_STEP_USER;
    uint32_t chosen = 0;
    std::vector<InStep*> done;
    for (const std::unique_ptr<InStep>& step : steps)
    {
        const uint32_t root = step->flags & ROOTS;
        if (root && chosen && root != chosen)
            continue;
        if (step->Apply())
        {
            chosen |= root;
            done.push_back(step.get());
        }
        else if (root && !chosen)
            chosen = root ^ ROOTS;
        else if (!(step->flags & IN_STEP_OPTIONAL))
        {
            LogPrint(LOG_FAILURE, "Installing stopped at '%S'", step->name.c_str());
            for (InStep* const made : done | std::views::reverse)
                made->Undo();
            return false;
        }
    }
    return true;
}

std::u16string InRemoveSteps(const InSteps& steps, InWhere where)
{
    const uint32_t other = static_cast<uint32_t>(InWhere::BOTH) & ~static_cast<uint32_t>(where);
    std::u16string left;
    for (const std::unique_ptr<InStep>& step : steps | std::views::reverse)
    {
        if (!(step->flags & other) && !step->Undo())
            left += InExplainLeft(step->name, GetLastError());
    }
    return left;
}

std::u16string InExplainLeft(const std::u16string& name, uint32_t error)
{
    char16_t reason[256];
    OsAnsiFormatSystemMessage(error, std::size(reason), reason);
    return name + u": " + reason + u'\n';
}
