#include "Net/Client/GcPortal.h"

#include "Base/Crypt/CptSign.h"
#include "Base/rtl/Array.h"
#include "Base/rtl/File.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Mem.h"
#include "Base/rtl/Path.h"
#include "Base/rtl/Str.h"
#include "Net/Client/GcApi.h"
#include "Net/Client/GcAuthCmd.h"
#include "Net/Client/GcEvent.h"
#include "Net/Client/GcPortalLibrary.h"
#include "Platform/Exe/ExeLock.h"
#include "Platform/Os/OsFile.h"
#include "Platform/Os/OsPath.h"
#include "Text/Rules/RandomPool.h"
#include "Win/File.h"
#include "Win/Library.h"
#include "Win/System.h"

#include <deque>
#include <mutex>

namespace
{
constexpr DWORD OLDEST_WINDOWS = 5;
constexpr uint32_t DEFAULT_PORT = 6600;
constexpr char16_t GAME[] = u"ky1";
constexpr char16_t COPY_PREFIX[] = u"KyA";
constexpr uint32_t HANDLER_PRIORITY = 1;     // before the windows

enum PortalFailure : uint32_t
{
    PORTAL_BAD_PASSWORD = 42,
    GC_PORTAL_BAD_PASSWORD = 242,
    GC_PORTAL_UNKNOWN_NOTICE = 243,
    GC_PORTAL_NO_ACCOUNT = 244,
    GC_PORTAL_SEVERAL_ACCOUNTS = 245
};

constexpr const char16_t* LANGUAGES[] = {u"en",      u"ko",      u"fr", u"de", u"it", u"es",
                                         u"zh-Hant", u"zh-Hans", u"ja", u"pl", u"ru"};

constexpr struct
{
    uint32_t code;
    const char* name;
} UNKNOWN_NOTICES[] = {
    {5, "PORTAL_NOTIFY_MIGRATE_ACCOUNT"},
    {7, "PORTAL_NOTIFY_AUTH_ASSOCIATE_DEVICE"},
    {8, "PORTAL_NOTIFY_AUTH_DISASSOCIATE_DEVICE"},
    {9, "PORTAL_NOTIFY_AUTH_PORTAL_ID"},
    {10, "PORTAL_NOTIFY_REGISTER_PHONE"},
    {11, "PORTAL_NOTIFY_AUTHZ_REQUEST"},
    {12, "PORTAL_NOTIFY_GRANT_AUTHZ"},
    {13, "PORTAL_NOTIFY_DENY_AUTHZ"},
    {14, "PORTAL_NOTIFY_WHITELIST_IP"},
    {15, "PORTAL_NOTIFY_PRESENCE_WHISPER"},
    {16, "PORTAL_NOTIFY_PRESENCE_CHANNEL_TALK"},
};

// What the game thread hears of a notice. This much may stand in a recording.
struct GcPortalCall
{
    static constexpr GcEvent EVENT = GcEvent::PORTAL_CALL;
    uint32_t code;
    uint32_t value;     // the error, or how many accounts there are
};

// And this may not.
struct Secrets
{
    std::array<uint8_t, 16> token = {};
    char16_t gameAccount[GC_ACCOUNT_NAME_SIZE] = {};

    ~Secrets() { MemWipe(this, sizeof *this); }
};

struct State
{
    // The game thread's
    HMODULE library = nullptr;
    char16_t copy[PATH_SIZE] = {};     // of the library, as a file
    PortalFunctions functions = {};
    bool isLoggingIn = false;
    std::vector<std::u16string> accounts;     // as the library told them last
    std::vector<const char16_t*> accountNames;

    // Guarded by the lock
    EvtContext* context = nullptr;     // null while nobody listens
    std::deque<Secrets> secrets;       // of the notices that the game thread hasn't handled yet
};
constinit ExeLock s_lock(LockRank::NETWORK);
State s_state;

// A replay has no library: what it told is in the recording.
template <typename... Parameters, typename... Args>
void Call(void (*function)(Parameters...), Args... args)
{
    if (function)
        function(args...);
}

// Of the names that the library tells, those that are there.
std::vector<std::u16string> NamesOf(const PortalAccounts& accounts)
{
    std::vector<std::u16string> names;
    for (uint32_t i = 0; accounts.names && i < accounts.count; ++i)
        if (accounts.names[i])
            names.emplace_back(accounts.names[i]);
    return names;
}

// ------------------------------------------------------------------------------------------------ loading

// A crash leaves the copy of the library behind.
void DeleteOldCopies(const char16_t* folder)
{
    char16_t pattern[PATH_SIZE];
    StrPrintfW(pattern, PATH_SIZE, u"%s\\%s*.dll", folder, COPY_PREFIX);
    Array<PathFoundFile> found;
    PathFindFiles(found, pattern, PATH_FIND_FILES);
    for (const PathFoundFile& file : found)
        PathDeleteFile(file.path);
}

// So that nobody else can change it before it is loaded.
bool WriteCopy(const char16_t* folder, std::span<const uint8_t> bytes)
{
    HANDLE file;
    do
    {
        char16_t name[32];
        StrPrintfW(name, std::size(name), u"%s%08X.dll", COPY_PREFIX, RandomPoolGet32());
        PathJoin(s_state.copy, folder, name, PATH_SIZE);
        file = OsFileCreatePrivate(s_state.copy);
    } while (file == INVALID_HANDLE_VALUE && GetLastError() == ERROR_FILE_EXISTS);
    if (file == INVALID_HANDLE_VALUE)
        return false;
    DWORD written = 0;
    const bool isWhole =
        WriteFile(file, bytes.data(), static_cast<DWORD>(bytes.size()), &written, nullptr) && written == bytes.size();
    CloseHandle(file);
    return isWhole;
}

template <typename Function>
bool Find(const char* name, Function*& function)
{
    function = reinterpret_cast<Function*>(GetProcAddress(s_state.library, name));
    if (!function)
        LogPrint(LOG_FAILURE, "Portal function %s not found in DLL", name);
    return function;
}

bool FindAll(PortalFunctions& found)
{
    return Find("PortalInitialize", found.initialize) &&
           Find("PortalInitializeWithParams", found.initializeWithParams) &&
           Find("PortalStartCleanup", found.startCleanup) && Find("PortalDestroy", found.destroy) &&
           Find("PortalRegisterNotify", found.registerNotify) && Find("PortalLogin", found.login) &&
           Find("PortalLoginSecondaryAuth", found.loginSecondaryAuth) && Find("PortalGetUserId", found.getUserId) &&
           Find("PortalListGameAccounts", found.listGameAccounts) &&
           Find("PortalRequestGameToken", found.requestGameToken) && Find("PortalCancelLogin", found.cancelLogin) &&
           Find("PortalGetGameAccountList", found.getGameAccountList);
}

void Unload()
{
    if (s_state.library)
        FreeLibrary(s_state.library);
    if (s_state.copy[0])
        PathDeleteFile(s_state.copy);
    s_state.library = nullptr;
    s_state.copy[0] = 0;
    s_state.functions = {};
}

bool Load(const CptSignedFile& library, const char16_t* folder)
{
    if (WriteCopy(folder, library.Bytes()))
        s_state.library = LoadLibraryW(s_state.copy);
    if (!s_state.library)
        LogPrint(LOG_FAILURE, "Failed to load Portal .dll '%S' err=%u", s_state.copy, GetLastError());
    if (s_state.library && FindAll(s_state.functions))
        return true;
    Unload();
    return false;
}

std::optional<CptSignedFile> ReadLibrary()
{
    FileId smallest, version;     // the largest id of a file is that of its version
    const FileContent content(PORTAL_LIBRARY_FILE);
    if (!content || !FileArchiveGetLinkRange(nullptr, PORTAL_LIBRARY_FILE, &smallest, &version))
        return {};
    return CptSignedFile::Check(PORTAL_LIBRARY_FILE, version, content.Bytes());
}

void Initialize(const char16_t* address)
{
    if (!address || !address[0])
        return s_state.functions.initialize();
    LogPrint(LOG_INFO, "Using Portal DLL %S with %u, %u, %S", s_state.copy, 1u, 0u, address);
    ExeAddress server;
    ExeAddrParse(&server, address, DEFAULT_PORT);
    const PortalParameters parameters = {sizeof parameters, AppGetBuild()};
    s_state.functions.initializeWithParams(1, 0, &server, &parameters);
}

// ------------------------------------------------------------------------------------------------ a log-in

void EndLogin(uint32_t result)
{
    s_state.isLoggingIn = false;
    GcPostPortalFailure(result);
}

void OnLoggedIn(uint32_t error)
{
    if (error)
        return EndLogin(error == PORTAL_BAD_PASSWORD ? uint32_t{GC_PORTAL_BAD_PASSWORD} : error);
    Call(s_state.functions.listGameAccounts, GAME);
}

void OnToken(uint32_t error, const Secrets& secrets)
{
    if (error)
    {
        EndLogin(error);
        LogPrint(LOG_INFO, "Portal login failure");
        return;
    }
    const GcBlock* userId = s_state.functions.getUserId ? s_state.functions.getUserId() : nullptr;
    s_state.isLoggingIn = false;
    GcLoginWithToken(userId ? *userId : GcBlock{}, secrets.token);
    LogPrint(LOG_INFO, "Portal login success");
    GcProcessRequests();
}

void RequestToken(const char16_t* gameAccount)
{
    s_state.isLoggingIn = true;
    Call(s_state.functions.requestGameToken, GAME, gameAccount);
}

void OnGameAccounts(uint32_t count, const Secrets& secrets)
{
    if (count == 1)
        return GcSetPortalAccount(secrets.gameAccount);
    if (count == 0)
        LogPrint(LOG_FAILURE, "No Ky1 account associated with this portal account");
    else
        LogPrint(LOG_FAILURE, "Too many Ky1 accounts associated with this portal account (n=%u)", count);
    EndLogin(count == 0 ? GC_PORTAL_NO_ACCOUNT : GC_PORTAL_SEVERAL_ACCOUNTS);
}

void OnUnknownNotice(uint32_t code)
{
    const char* name = "PORTAL_NOTIFY_UNKNOWN_CODE";
    for (const auto& known : UNKNOWN_NOTICES)
        if (known.code == code)
            name = known.name;
    LogPrint(LOG_FAILURE, "Unknown PortalNotify code = %s", name);
    if (s_state.isLoggingIn)
        EndLogin(GC_PORTAL_UNKNOWN_NOTICE);
}

Secrets TakeSecrets()
{
    const std::lock_guard guard(s_lock);
    Secrets secrets;
    if (!s_state.secrets.empty())
    {
        secrets = s_state.secrets.front();
        s_state.secrets.pop_front();
    }
    return secrets;
}

void OnEvent(const EvtInfo& info, const void* payload)
{
    const auto* call = GcEventAs<GcPortalCall>(payload);
    if (!call)
        return;
    *info.consumed = true;
    const Secrets secrets = TakeSecrets();
    const bool isWaiting = s_state.isLoggingIn;     // else the player has given up since
    switch (static_cast<PortalNotice>(call->code))
    {
    case PortalNotice::LOGGED_IN:
        return isWaiting ? OnLoggedIn(call->value) : void();
    case PortalNotice::VALUE:
        return GcPost(GcPortalNotice{call->value});
    case PortalNotice::TOKEN:
        return isWaiting ? OnToken(call->value, secrets) : void();
    case PortalNotice::GAME_ACCOUNTS:
        return isWaiting ? OnGameAccounts(call->value, secrets) : void();
    case PortalNotice::NOTHING:
        return;
    }
    OnUnknownNotice(call->code);
}

// ------------------------------------------------------------------------------------------------ what GcApi.h offers

void Login(const char16_t* account, const char16_t* password)
{
    const uint32_t language = GcAuthGetLanguage();
    s_state.isLoggingIn = true;
    Call(s_state.functions.registerNotify, GcPortalNotify, uintptr_t{0});
    Call(s_state.functions.login, account, password, language < std::size(LANGUAGES) ? LANGUAGES[language] : nullptr);
}

void CancelLogin()
{
    Call(s_state.functions.cancelLogin, 1u);
    if (s_state.isLoggingIn)
        EndLogin(GC_CANCELLED);
}

std::span<const char16_t* const> GetGameAccounts()
{
    PortalAccounts accounts = {};
    Call(s_state.functions.getGameAccountList, &accounts);
    s_state.accounts = NamesOf(accounts);
    s_state.accountNames.clear();
    for (const std::u16string& name : s_state.accounts)
        s_state.accountNames.push_back(name.c_str());
    return s_state.accountNames;
}

[[maybe_unused]] const bool s_isKnown = []
{
    g_gcPortalServices.start = PortalStart;
    g_gcPortalServices.stop = PortalStop;
    g_gcPortalServices.unload = PortalUnload;
    return true;
}();

void Offer(bool isThere)
{
    g_gcPortalServices.login = isThere ? Login : nullptr;
    g_gcPortalServices.requestToken = isThere ? RequestToken : nullptr;
    g_gcPortalServices.cancelLogin = isThere ? CancelLogin : nullptr;
    g_gcPortalServices.getGameAccounts = isThere ? GetGameAccounts : nullptr;
}
}

bool PortalStart(const char16_t* address)
{
    const DWORD version = GetVersion() & 0xFF;
    if (version < OLDEST_WINDOWS)
    {
        LogPrint(LOG_FAILURE, "Portal not supported on this version of Windows (%u)", version);
        return false;
    }
    char16_t folder[PATH_SIZE];
    PathGetTemp(folder, PATH_SIZE);
    DeleteOldCopies(folder);
    const std::optional<CptSignedFile> library = ReadLibrary();
    if (!library || (!EvtIsPlayback() && !Load(*library, folder)))
        return false;
    {
        const std::lock_guard guard(s_lock);
        s_state.context = EvtGetContext();
    }
    EvtRegisterHandler(EvtType::APPLICATION, OnEvent, HANDLER_PRIORITY);
    Offer(true);
    if (s_state.library)
        Initialize(address);
    return true;
}

void PortalStop()
{
    if (!g_gcPortalServices.login)
        return;
    Call(s_state.functions.startCleanup);
    Offer(false);
    EvtUnregisterHandler(EvtType::APPLICATION, OnEvent);
    const std::lock_guard guard(s_lock);
    s_state.context = nullptr;
    s_state.secrets.clear();
    s_state.isLoggingIn = false;
}

void PortalUnload()
{
    Call(s_state.functions.destroy);
    Unload();
}

void GcPortalNotify(uint32_t code, const void* record)
{
    GcPortalCall call = {code, 0};
    Secrets secrets;
    switch (static_cast<PortalNotice>(code))
    {
    case PortalNotice::LOGGED_IN:
    case PortalNotice::VALUE:
        if (const auto* result = static_cast<const PortalResult*>(record))
            call.value = result->value;
        break;
    case PortalNotice::TOKEN:
        if (const auto* result = static_cast<const PortalToken*>(record))
        {
            call.value = result->error;
            secrets.token = result->token;
        }
        break;
    case PortalNotice::GAME_ACCOUNTS:
        if (const auto* accounts = static_cast<const PortalAccounts*>(record))
        {
            const std::vector<std::u16string> names = NamesOf(*accounts);
            call.value = static_cast<uint32_t>(names.size());
            if (names.size() == 1)
                StrCopyW(secrets.gameAccount, names[0].c_str(), GC_ACCOUNT_NAME_SIZE);
        }
        break;
    default:
        record = &call;     // none is needed
    }
    if (!record)
    {
        LogPrint(LOG_FAILURE, "The portal told nothing with notice %u", code);
        return;
    }
    // Both queues keep the same order.
    const std::lock_guard guard(s_lock);
    if (s_state.context && EvtPost(s_state.context, 0, static_cast<uint32_t>(GcPortalCall::EVENT), &call, sizeof call))
        s_state.secrets.push_back(secrets);
}
