// The network layer as the rest of the client uses it.
//
// A request answers at once; what came of it arrives later as an application event, with a payload of GcReply.h that
// begins with the result. Requests wait in one queue and are worked in order. Game thread only.
#pragma once

#include "Messages/AuthParts.h"
#include "Net/Client/GcReply.h"
#include "Net/Client/GcRequest.h"

// --- Start and end ---

void GcStartup(uint16_t port);
void GcShutdown();

// --- The account ---

// The page text is what the account page asked for besides; at most 25 characters.
void GcRequestCreateAccount(const char16_t* account, const char16_t* password, const char16_t* pageText);

// Without an account, a password and a second name the last log-in is repeated. Without a character it is the current
// one. The portal is used only where there is one.
void GcRequestLogin(const char16_t* account, const char16_t* password, const char16_t* character,
                    const char16_t* secondName, bool usePortal);
void GcRequestRelogin();     // as the last time, but not through the portal
void GcEnsureLogin();        // as the last time, when the connection was lost since

// What ended the game's connection may have ended that of the log-in, which shows it much later: closes it, and cancels
// whatever waits for it. A connect to a game server goes on.
void GcDropLogin();

void GcRequestChangeAccountName(const char16_t* newName, const char16_t* password);
void GcRequestSecondaryAuth();
void GcRequestEditText(const char16_t* text);
void GcRequestChangePassword(const char16_t* oldPassword, const char16_t* newPassword);
void GcRequestPersonalData();
void GcRequestSetPersonalData(const GcPersonalData& data);     // its result is not read
void GcRequestLoginText(const char16_t* text);

// False when the server's own settings are not known yet. The same bytes are sent once.
bool GcStoreAccountSettings(uint32_t size, const void* data);
void GcGetAccountSettings(Array<uint8_t>* settings);

// Sends what is to be stored, cancels all else, logs out and forgets the characters.
void GcClearAccount();

void GcGetAccountName(char16_t* buffer, size_t size);
uint32_t GcGetAccountRegion();     // ~0 while none is known
uint32_t GcGetAccountKind();

// As the server sent them, or as the account's kind changes them.
uint64_t GcGetAccountContentFlags(bool fixed);
uint64_t GcGetAccountAccessFlags(bool fixed);
uint32_t GcGetAccountFeatureCount(uint32_t feature);

uint32_t GcGetAccountCounter();     // of paid renames
void GcIncAccountCounter();

bool GcGetListEntry(const GcBlock& id, GcListEntry* entry);

// --- Characters ---

// False, and zeros, past the end.
bool GcGetCharacter(uint32_t index, GcCharacterSummary* character);
GcCharacterSummary GcGetCharacterByName(const char16_t* name);     // null: the current one; zeros when unknown

void GcRequestSelectCharacter(const char16_t* name);
void GcRequestCharacterFlag(const char16_t* name);     // deletes it
void GcRequestCharacterSelectQuery();
void GcRequestStoreCharacterData(const char16_t* name, const GcBlock& block, std::span<const uint8_t> data);
void GcRequestRenameCharacter(const char16_t* oldName, const char16_t* newName);
void GcRequestRenameCharacterAlt(const char16_t* oldName, const char16_t* newName);     // paid for

// --- To the game ---

constexpr uint32_t GC_REGION_CURRENT = static_cast<uint32_t>(-3);

uint32_t GcGetDistrictRegion();
void GcSetDistrictRegion(uint32_t region);     // GC_REGION_CURRENT changes nothing

void GcRequestDistrictCounts(uint32_t instanceType, MapId map, uint32_t region);

struct GcTransfer
{
    uint32_t kind;
    MapId map;
    uint32_t value;
    uint32_t region = GC_REGION_CURRENT;
    GcBlock target = {};     // when not all zero, it is sent and not the target value
    uint32_t targetValue = 0;
};

// Asks for a game server, for a character that is the current one from then on.
void GcRequestTransferTo(const GcTransfer& transfer, const char16_t* character, const GcBlock& characterBlock);
void GcRequestTransfer();     // to where the server wants the player

// With what the transfer answered.
void GcRequestGameConnect(uint32_t token, MapId map, const ExeAddress& address, uint32_t connectValue,
                          uint32_t guildValue, uint32_t flag);

// The latest answer time of the game server and the mean of the last ones, in milliseconds.
void GcGetLatency(uint32_t* latest, uint32_t* average);

// --- Friends ---

void GcRequestFriendByName(const char16_t* name, uint32_t value);
void GcRequestFriendByNames(const char16_t* character, const char16_t* name, uint32_t value);

// --- Sent at once. The result is GC_SUCCESS, or why there is no connection. ---

uint32_t GcSendLoginSetting(uint32_t value);     // the agreement's version
uint32_t GcSetPlayerStatus(uint32_t status);
uint32_t GcSendChatText(const char16_t* text);

uint32_t GcGetAuthStatus();

// --- The store ---

struct GcPurchase
{
    std::array<uint32_t, 5> values;
    MsgPurchaseTexts texts;
};

void GcStoreRequestValue(uint32_t value);
void GcStoreRequestList();
void GcStoreRequestList2();
void GcStoreRequestTexts(const char16_t* text1, const char16_t* text2);
void GcStoreSetPaymentAccount(const MsgPaymentAccount& account);

// The two secrets are sent encrypted.
void GcStorePurchase(const GcPurchase& purchase, const char16_t* secret1, const char16_t* secret2,
                     std::span<const uint32_t> items, std::span<const uint32_t> counts);
void GcStoreRequestCode(uint32_t value1, uint32_t value2, uint32_t value3, const char16_t* code);
void GcStoreRequestItems(std::span<const uint32_t> items, std::span<const uint32_t> counts);
void GcStoreRequestPair(uint32_t value1, uint32_t value2);
void GcStoreRequestPlain();

// --- The portal, where accounts of the publisher log in ---

// A plug-in that is loaded fills in its procedures; without one all log-ins are direct.
struct GcPortalServices
{
    bool (*start)(const char16_t* address);     // false: there is no portal in this run
    void (*stop)();
    void (*unload)();
    void (*login)(const char16_t* account, const char16_t* password);
    void (*requestToken)(const char16_t* gameAccount);
    void (*cancelLogin)();
    std::span<const char16_t* const> (*getGameAccounts)();     // their names
};
extern GcPortalServices g_gcPortalServices;

// The portal let the player in: logs the chosen game account in.
void GcLoginWithToken(const GcBlock& userId, const GcBlock& token);

// Ends a log-in through the portal.
void GcPostPortalFailure(uint32_t result);

std::span<const char16_t* const> GcPortalGetGameAccountList();
void GcSetPortalAccount(const char16_t* gameAccount);

// --- Ending requests ---

enum class GcKind : uint32_t
{
    CREATE_ACCOUNT = 0,
    LOGIN = 1,
    CHANGE_ACCOUNT_NAME = 2,
    SECONDARY_AUTH = 3,
    EDIT_TEXT = 4,
    CHANGE_PASSWORD = 5,
    STORE_SETTINGS = 7,
    SET_PERSONAL_DATA = 9,
    PERSONAL_DATA = 10,
    CHARACTER_FLAG = 12,
    DISTRICT_COUNTS = 14,
    TRANSFER = 15,
    GAME_CONNECT = 16,
    SELECT_CHARACTER = 17,
    STORE_CHARACTER_DATA = 18,
    RENAME_CHARACTER = 19,
    FRIEND = 22,
    STORE_VALUE = 28,
    STORE_LIST = 29,
    STORE_PAYMENT = 30,
    STORE_TEXTS = 31,
    STORE_PURCHASE = 32,
    STORE_CODE = 33,
    STORE_PAIR = 34,
    STORE_ITEMS = 35,
    STORE_PLAIN = 36,
    CHARACTER_SELECT_QUERY = 37,
    LOGIN_TEXT = 38,
};

// They end with GC_CANCELLED.
void GcCancelRequests(GcKind kind);
