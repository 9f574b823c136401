// A library as the portal has it, for tests: its accounts are named after what happens to them. It answers on a thread of
// its own.
#include "Net/Client/GcPortalLibrary.h"

#include <cstdlib>
#include <string>
#include <thread>
#include <vector>

#define EXPORT extern "C" __attribute__((visibility("default")))

namespace
{
const char16_t* const ACCOUNTS[] = {u"First Account", u"Second Account"};
constexpr std::array<uint8_t, 16> USER = {'u', 's', 'e', 'r'};
constexpr std::array<uint8_t, 16> TOKEN = {'t', 'h', 'e', ' ', 's', 'e', 'c', 'r',
                                           'e', 't', ' ', 't', 'o', 'k', 'e', 'n'};
constexpr uint32_t WRONG_PASSWORD = 42;

PortalNotifyProc s_notify;
std::u16string s_account;
std::vector<std::thread> s_threads;

template <typename Record>
void Tell(PortalNotice code, const Record& record)
{
    s_threads.emplace_back([code, record] { s_notify(static_cast<uint32_t>(code), &record); });
}

void EndThreads()
{
    for (std::thread& thread : s_threads)
        thread.join();
    s_threads.clear();
}

// So that tests see who was loaded, and what was said to it.
void Note(const char* what)
{
    setenv("KY_TEST_PORTAL", what, 1);
}

[[maybe_unused]] const bool s_isLoaded = (Note("loaded"), true);
}

EXPORT void PortalInitialize()
{
    Note("initialized");
}

EXPORT void PortalInitializeWithParams(uint32_t, uint32_t, const ExeAddress* server, const PortalParameters*)
{
    Note(("initialized for port " + std::to_string(__builtin_bswap16(server->port))).c_str());
}

EXPORT void PortalStartCleanup()
{
}

EXPORT void PortalDestroy()
{
    EndThreads();
    Note("destroyed");
}

EXPORT void PortalRegisterNotify(PortalNotifyProc notify, uintptr_t)
{
    s_notify = notify;
}

EXPORT void PortalLogin(const char16_t* account, const char16_t* password, const char16_t*)
{
    s_account = account;
    if (s_account == u"strange")
        Tell(PortalNotice{15}, 0);
    else if (s_account != u"silent")
        Tell(PortalNotice::LOGGED_IN, PortalResult{std::u16string(password) == u"right" ? 0 : WRONG_PASSWORD});
}

EXPORT void PortalLoginSecondaryAuth()
{
}

EXPORT const std::array<uint8_t, 16>* PortalGetUserId()
{
    return &USER;
}

EXPORT void PortalGetGameAccountList(PortalAccounts* accounts)
{
    static const char16_t* const nobody = nullptr;
    *accounts = {s_account == u"none"  ? 0u
                 : s_account == u"two" ? 2u
                                       : 1u,
                 s_account == u"nameless"   ? &nobody
                 : s_account == u"listless" ? nullptr
                                            : ACCOUNTS};
}

EXPORT void PortalListGameAccounts(const char16_t* kind)
{
    PortalAccounts accounts = {};
    if (std::u16string(kind) == u"ky1")
        PortalGetGameAccountList(&accounts);
    Tell(PortalNotice::VALUE, PortalResult{7});
    EndThreads();
    Tell(PortalNotice::GAME_ACCOUNTS, accounts);
}

EXPORT void PortalRequestGameToken(const char16_t*, const char16_t* gameAccount)
{
    const bool isKnown = std::u16string(gameAccount) == ACCOUNTS[0];
    Tell(PortalNotice::TOKEN, PortalToken{isKnown ? 0u : 5u, TOKEN});
}

EXPORT void PortalCancelLogin(uint32_t)
{
    Note("cancelled");
}
