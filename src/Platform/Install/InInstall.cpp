#include "Platform/Install/InInstall.h"

#include "Base/Error/Check.h"
#include "Base/rtl/Path.h"
#include "Platform/Os/OsPath.h"
#include "Platform/Os/OsReg.h"
#include "Platform/Os/OsStr.h"
#include "Win/System.h"

#include <algorithm>
#include <array>
#include <utility>

namespace
{
constexpr uint32_t DISPLAY_NAME = 0;     // of the texts
constexpr DWORD VISTA = 6;               // from here on a program's folder isn't for the user's files

struct State
{
    std::array<const char*, IN_STRING_COUNT> texts = {};
    char16_t displayName[PATH_SIZE] = u"";
    char16_t productKey[PATH_SIZE] = u"";     // empty until InInitialize
    GUID gameId = {};
};
constinit State s_state;

// The user's own values come before the machine's.
constexpr std::pair<InWhere, const HKEY*> ROOTS[] = {{InWhere::USER, &HKEY_CURRENT_USER},
                                                     {InWhere::MACHINE, &HKEY_LOCAL_MACHINE}};

// Where a text of the product's key was found.
InWhere ReadText(const char16_t* name, uint32_t size, char16_t* text)
{
    text[0] = 0;
    if (!ED_CHECK(s_state.productKey[0]))
        return InWhere::NOWHERE;
    for (const auto& [where, root] : ROOTS)
    {
        const HKEY key = OsRegOpenKey(*root, s_state.productKey, KEY_READ);
        OsRegGetString(key, name, size, text);
        OsRegCloseKey(key);
        if (text[0])
            return where;
    }
    return InWhere::NOWHERE;
}
}     // namespace

void InInitialize(std::span<const char* const, IN_STRING_COUNT> texts, const GUID& gameId)
{
    if (!ED_CHECK(!s_state.productKey[0]))
        return;
    std::ranges::copy(texts, s_state.texts.begin());
    OsStrToWide(s_state.displayName, s_state.texts[DISPLAY_NAME], PATH_SIZE);
    s_state.gameId = gameId;
    PathJoin(s_state.productKey, u"Software\\Dramhold", AppGetProductName(), PATH_SIZE);
}

const char* InStringGet(uint32_t index)
{
    return ED_CHECK(index < IN_STRING_COUNT && s_state.texts[index]) ? s_state.texts[index] : "";
}

char16_t* InStringGetW(uint32_t index, uint32_t size, char16_t* text)
{
    OsStrToWide(text, InStringGet(index), size);
    return text;
}

const char16_t* InGetDisplayName()
{
    return s_state.displayName;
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
        const HKEY key = OsRegOpenKey(*root, s_state.productKey, KEY_READ);
        const bool found = OsRegGetNumber(key, u"Territory", &territory);
        OsRegCloseKey(key);
        if (found)
            return static_cast<int32_t>(territory);
    }
    return -1;
}

void InSetTerritory(int32_t territory)
{
    char16_t path[PATH_SIZE];
    const InWhere installed = InReadInstallPath(PATH_SIZE, path);
    for (const auto& [where, root] : ROOTS)
    {
        if (where != installed)
            continue;
        const HKEY key = OsRegCreateKey(*root, s_state.productKey, KEY_ALL_ACCESS);
        OsRegSetNumber(key, u"Territory", static_cast<uint32_t>(territory));
        OsRegCloseKey(key);
    }
}

void InGetCd(char16_t* path, uint32_t size)
{
    ReadText(u"CD", size, path);
}

void InSetChapter(uint32_t)
{
}

bool InInstall(const CptSignedFile&, const char16_t*, bool)
{
    return false;
}

// The list of games holds what a user may run. This system has no such object, and then everything is allowed.
bool InVerifyAccess()
{
    constexpr GUID GAME_EXPLORER = {0x9A5EA990, 0x3034, 0x4D6F, {0x91, 0x28, 0x01, 0xF3, 0xC6, 0x10, 0x22, 0xBC}};
    constexpr GUID INTERFACE = {0xE7B2FB72, 0xD728, 0x49B3, {0xA5, 0xF2, 0x18, 0xEB, 0xF5, 0xF1, 0x34, 0x9E}};
    if ((GetVersion() & 0xFF) < VISTA)
        return true;
    void* games = nullptr;
    const HRESULT result = CoCreateInstance(GAME_EXPLORER, nullptr, CLSCTX_INPROC_SERVER, INTERFACE, &games);
    return ED_CHECK(result == REGDB_E_CLASSNOTREG);
}
