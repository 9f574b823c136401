// What the portal's library exports, and the records that it gives. It is built apart from the client, so names, order and
// layouts are fixed. Texts are UTF-16 and end with a zero.
#pragma once

#include "Platform/Exe/ExeAddr.h"

#include <array>
#include <cstdint>

// What the library tells; the record is the one named, or null.
enum class PortalNotice : uint32_t
{
    LOGGED_IN = 0,         // PortalResult
    VALUE = 1,             // PortalResult
    TOKEN = 2,             // PortalToken
    GAME_ACCOUNTS = 4,     // PortalAccounts
    NOTHING = 6,
};

struct PortalResult
{
    uint32_t value;     // 0 or an error
};

struct PortalToken
{
    uint32_t error;
    std::array<uint8_t, 16> token;
};

struct PortalAccounts
{
    uint32_t count;
    const char16_t* const* names;
};

// On any thread of the library's. The record lasts until it returns.
using PortalNotifyProc = void (*)(uint32_t code, const void* record);

struct PortalParameters
{
    uint32_t size;
    uint32_t clientBuild;
};

struct PortalFunctions
{
    void (*initialize)();
    void (*initializeWithParams)(uint32_t, uint32_t, const ExeAddress* server, const PortalParameters* parameters);
    void (*startCleanup)();     // no notice comes once destroy has returned
    void (*destroy)();
    void (*registerNotify)(PortalNotifyProc notify, uintptr_t);
    void (*login)(const char16_t* account, const char16_t* password, const char16_t* language);
    void (*loginSecondaryAuth)();
    const std::array<uint8_t, 16>* (*getUserId)();
    void (*listGameAccounts)(const char16_t* kind);
    void (*requestGameToken)(const char16_t* kind, const char16_t* gameAccount);
    void (*cancelLogin)(uint32_t);
    void (*getGameAccountList)(PortalAccounts* accounts);     // the names last until the next call
};
