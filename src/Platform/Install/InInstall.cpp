#include "Platform/Install/InInstall.h"

#include "Base/Error/Check.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Path.h"
#include "Base/rtl/Str.h"
#include "Platform/Install/InSteps.h"
#include "Platform/Main/MainCli.h"
#include "Platform/Os/OsPatch.h"
#include "Platform/Os/OsPath.h"
#include "Platform/Os/OsReg.h"
#include "Platform/Os/OsStr.h"
#include "Win/System.h"
#include "Win/Window.h"

#include <algorithm>
#include <array>
#include <utility>

namespace
{
constexpr uint32_t DISPLAY_NAME = 0;     // of the texts
constexpr uint32_t UNINSTALLED = 14;
constexpr DWORD VISTA = 6;     // from here on a program's folder isn't for the user's files

struct State
{
    std::array<const char*, IN_STRING_COUNT> texts = {};
    char16_t displayName[PATH_SIZE] = u"";
    char16_t productKey[PATH_SIZE] = u"";     // empty until InInitialize
    GUID gameId = {};
};
constinit State s_state;

// The user's own values come before the machine's.
const std::pair<InWhere, HKEY> ROOTS[] = {{InWhere::USER, HKEY_CURRENT_USER}, {InWhere::MACHINE, HKEY_LOCAL_MACHINE}};

void ReadTextOf(HKEY root, const char16_t* name, uint32_t size, char16_t* text)
{
    const HKEY key = OsRegOpenKey(root, s_state.productKey, KEY_READ);
    OsRegGetString(key, name, size, text);
    OsRegCloseKey(key);
}

// Where a text of the product's key was found.
InWhere ReadText(const char16_t* name, uint32_t size, char16_t* text)
{
    text[0] = 0;
    if (!ED_CHECK(s_state.productKey[0]))
        return InWhere::NOWHERE;
    for (const auto& [where, root] : ROOTS)
    {
        ReadTextOf(root, name, size, text);
        if (text[0])
            return where;
    }
    return InWhere::NOWHERE;
}

// The product's key where the install is registered; null when nothing is installed.
HKEY OpenInstalledKey()
{
    char16_t path[PATH_SIZE];
    const InWhere installed = InReadInstallPath(PATH_SIZE, path);
    for (const auto& [where, root] : ROOTS)
        if (where == installed)
            return OsRegCreateKey(root, s_state.productKey, KEY_ALL_ACCESS);
    return nullptr;
}

// The last step: when the installed program doesn't start, nothing stays installed.
class StartStep : public InStep
{
public:
    StartStep(std::u16string program, bool imageSwitch) : InStep(0, std::move(program)), m_imageSwitch(imageSwitch) {}
    bool Apply() override { return OsPatchRun(name.c_str(), m_imageSwitch); }
    bool Undo() override { return true; }

private:
    const bool m_imageSwitch;
};

// False while the game runs: it keeps its archive open. What else can't be deleted is told when all is done.
bool RemoveArchive(const char16_t* program)
{
    char16_t archive[PATH_SIZE];
    PathSetExt(archive, program, u".dat", PATH_SIZE);
    return PathDeleteFile(archive) || GetLastError() != ERROR_SHARING_VIOLATION;
}

// Where the user's program is registered: in both places when it was for all, and he has installed it again for himself.
InWhere FindRegistered(uint32_t size, char16_t* program)
{
    const InWhere where = InReadInstallPath(size, program);
    char16_t ofAll[PATH_SIZE];
    ReadTextOf(HKEY_LOCAL_MACHINE, u"Path", PATH_SIZE, ofAll);
    const bool isForAll = PathGetFull(ofAll, ofAll, PATH_SIZE) && StrCompareIW(ofAll, program) == 0;
    return where == InWhere::USER && isForAll ? InWhere::BOTH : where;
}

// What is registered for all users of the machine is an administrator's to remove.
bool MayRemove(InWhere where)
{
    if (where == InWhere::USER)
        return true;
    const HKEY key = OsRegOpenKey(HKEY_LOCAL_MACHINE, s_state.productKey, KEY_ALL_ACCESS);
    OsRegCloseKey(key);
    return key;
}

void TellRunning()
{
    constexpr uint32_t RUNNING = 61;     // of the embedded texts
    char16_t text[PATH_SIZE];
    OsStrFromShown(text, MainGetEmbeddedText(RUNNING), PATH_SIZE);
    MessageBoxW(0, text, s_state.displayName, MB_OK | MB_ICONWARNING);
}
}     // namespace

void InInitialize(std::span<const char* const, IN_STRING_COUNT> texts, const GUID& gameId)
{
    if (!ED_CHECK(!s_state.productKey[0]))
        return;
    std::ranges::copy(texts, s_state.texts.begin());
    OsStrFromShown(s_state.displayName, s_state.texts[DISPLAY_NAME], PATH_SIZE);
    s_state.gameId = gameId;
    InGetProductKey(PATH_SIZE, s_state.productKey);
}

const char* InStringGet(uint32_t index)
{
    return ED_CHECK(index < IN_STRING_COUNT && s_state.texts[index]) ? s_state.texts[index] : "";
}

char16_t* InStringGetW(uint32_t index, uint32_t size, char16_t* text)
{
    OsStrFromShown(text, InStringGet(index), size);
    return text;
}

const char16_t* InGetDisplayName()
{
    return s_state.displayName;
}

char16_t* InGetProductKey(uint32_t size, char16_t* path)
{
    PathJoin(path, u"Software\\Dramhold", AppGetProductName(), size);
    return path;
}

void InGetInstallPath(uint32_t size, char16_t* path)
{
    InReadInstallPath(size, path);
}

InWhere InReadInstallPath(uint32_t size, char16_t* path)
{
    const InWhere where = ReadText(u"Path", size, path);
    if (where == InWhere::NOWHERE || PathGetFull(path, path, size))
        return where;
    path[0] = 0;
    return InWhere::NOWHERE;
}

void InGetUserDir(char16_t* path, uint32_t size)
{
    if ((GetVersion() & 0xFF) < VISTA)
        return PathGetExeFolder(path, size);
    char16_t personal[PATH_SIZE];
    GetPersonalDir(personal, PATH_SIZE);
    path[0] = 0;
    if (personal[0])
        PathJoin(path, personal, s_state.displayName, size);
}

int32_t InGetTerritory()
{
    if (!ED_CHECK(s_state.productKey[0]))
        return -1;
    for (const auto& [where, root] : ROOTS)
    {
        uint32_t territory;
        const HKEY key = OsRegOpenKey(root, s_state.productKey, KEY_READ);
        const bool found = OsRegGetNumber(key, u"Territory", &territory);
        OsRegCloseKey(key);
        if (found)
            return static_cast<int32_t>(territory);
    }
    return -1;
}

void InSetTerritory(int32_t territory)
{
    if (const HKEY key = OpenInstalledKey())
    {
        OsRegSetNumber(key, u"Territory", static_cast<uint32_t>(territory));
        OsRegCloseKey(key);
    }
}

void InGetCd(char16_t* path, uint32_t size)
{
    ReadText(u"CD", size, path);
}

void InSetChapter(uint32_t chapter)
{
    if (const HKEY key = OpenInstalledKey())
    {
        char16_t name[32];
        StrPrintfW(name, std::size(name), u"Chapter %u", chapter);
        OsRegSetString(key, name, u"1");
        OsRegCloseKey(key);
    }
}

// A program that runs isn't written over: the new one waits beside it, and takes its place when it starts.
bool InInstall(const CptSignedFile& image, const char16_t* target, bool imageSwitch)
{
    char16_t program[PATH_SIZE], running[PATH_SIZE], written[PATH_SIZE];
    if (!ED_CHECK(s_state.productKey[0]) || !PathGetFull(program, target, PATH_SIZE))
        return false;
    GetModuleName(nullptr, running, PATH_SIZE);
    PathSetExt(written, program, StrCompareIW(running, program) == 0 ? u".tmp" : PathGetExtension(program), PATH_SIZE);

    OsPatchLock();
    InSteps steps = InMakeSteps({program, written, &image, s_state.productKey, s_state.gameId});
    steps.push_back(std::make_unique<StartStep>(written, imageSwitch));
    if (InApplySteps(steps))
        return true;
    OsPatchUnlock();
    return false;
}

void InUninstall()
{
    char16_t program[PATH_SIZE];
    const InWhere where = FindRegistered(PATH_SIZE, program);
    std::u16string left;
    if (where == InWhere::NOWHERE)
    {
        GetModuleName(nullptr, program, PATH_SIZE);
        left = InExplainLeft(program, ERROR_UNKNOWN_PRODUCT);
    }
    else if (!MayRemove(where))     // everybody may delete the archive, but not the rest
        left = InExplainLeft(program, ERROR_ACCESS_DENIED);
    else if (!RemoveArchive(program))
        return TellRunning();
    else
    {
        left = InRemoveSteps(InMakeSteps({program, program, nullptr, s_state.productKey, s_state.gameId}), where);
        InDeleteProductKey(where);
    }
    char16_t done[PATH_SIZE];
    InStringGetW(UNINSTALLED, PATH_SIZE, done);
    MessageBoxW(0, left.empty() ? done : left.c_str(), s_state.displayName,
                MB_OK | (left.empty() ? MB_ICONINFORMATION : MB_ICONWARNING));
}

void InDeleteProductKey(InWhere where)
{
    for (const auto& [place, root] : ROOTS)
        if (place == InWhere::USER || where != InWhere::USER)
            OsRegDeleteKey(root, s_state.productKey);
}

// The list of games holds what a user may run. Where there is none, everything is allowed.
bool InVerifyAccess()
{
    const Com<IGameExplorer> games = (GetVersion() & 0xFF) < VISTA ? nullptr : InOpenGames();
    if (!games)
        return true;
    char16_t running[PATH_SIZE];
    GetModuleName(nullptr, running, PATH_SIZE);
    BOOL hasAccess = TRUE;
    const BSTR program = SysAllocString(running);
    const HRESULT result = games->VerifyAccess(program, &hasAccess);
    SysFreeString(program);
    if (FAILED(result) || !hasAccess)
        LogPrint(LOG_FAILURE, "VerifyAccess failed or denied access with 0x%08x - %u", static_cast<uint32_t>(result),
                 static_cast<uint32_t>(hasAccess));
    return hasAccess;
}
