// What the events of completed requests carry: the result first, then what was asked for and what the server answered.
// Events are recorded, so these types never change, and no password or digest is in them.
#pragma once

#include "Base/rtl/Ids.h"
#include "Net/Client/GcAccount.h"
#include "Platform/Exe/ExeAddr.h"

// What many are.
struct GcPlainReply
{
    uint32_t result;
};

using GcSecondaryAuthReply = GcLike<GcEvent::SECONDARY_AUTH, GcPlainReply>;
using GcSettingsStoredReply = GcLike<GcEvent::SETTINGS_STORED, GcPlainReply>;
using GcSetPersonalDataReply = GcLike<GcEvent::SET_PERSONAL_DATA, GcPlainReply>;
using GcLoginTextReply = GcLike<GcEvent::LOGIN_TEXT, GcPlainReply>;
using GcStorePlainReply = GcLike<GcEvent::STORE_PLAIN, GcPlainReply>;

// STORE_VALUE has two, which their sizes tell apart: this is the answer to GcStoreRequestValue.
using GcStoreValueReply = GcLike<GcEvent::STORE_VALUE, GcPlainReply>;

// And this the one to what stores texts or payment data.
struct GcStoreTextsReply
{
    static constexpr GcEvent EVENT = GcEvent::STORE_VALUE;
    uint32_t result;
    uint32_t value;
};
static_assert(sizeof(GcStoreValueReply) == 4 && sizeof(GcStoreTextsReply) == 8);

struct GcCreateAccountReply
{
    static constexpr GcEvent EVENT = GcEvent::CREATE_ACCOUNT;
    uint32_t result;
    uint8_t unused[20];
    char16_t account[GC_ACCOUNT_NAME_SIZE];
    ExeAddress address;     // where the server wants the player to go
    uint32_t value;
    uint32_t unused2;
};
static_assert(sizeof(GcCreateAccountReply) == 184 && offsetof(GcCreateAccountReply, account) == 24 &&
              offsetof(GcCreateAccountReply, address) == 152);

using GcMatrixCells = std::array<uint32_t, 3>;

struct GcLoginReply
{
    static constexpr GcEvent EVENT = GcEvent::LOGIN;
    uint32_t result;
    char16_t account[GC_ACCOUNT_NAME_SIZE];
    char16_t character[GC_CHARACTER_NAME_SIZE];
    char16_t secondName[GC_CHARACTER_NAME_SIZE];
    ExeAddress address;
    uint32_t region;
    uint32_t wasPortal;     // the log-in went through the portal
    uint8_t unused[20];
    GcBlock accountBlock;
    GcBlock characterBlock;
    uint32_t accountKind;
    uint32_t agreementVersion;     // that the player has accepted
    uint32_t counter;
    uint32_t wantsStatus;     // no character was named: the player is to be shown as present
    uint32_t banMinutes;
    uint32_t banReason;
    GcMatrixCells matrixCells;     // of the player's matrix card, whose contents the server asks for
    uint32_t asksMatrix;
};
static_assert(sizeof(GcLoginReply) == 336 && offsetof(GcLoginReply, address) == 212 &&
              offsetof(GcLoginReply, region) == 236 && offsetof(GcLoginReply, wasPortal) == 240 &&
              offsetof(GcLoginReply, banMinutes) == 312 && offsetof(GcLoginReply, banReason) == 316);

struct GcChangeAccountReply
{
    static constexpr GcEvent EVENT = GcEvent::CHANGE_ACCOUNT_NAME;
    uint32_t result;
    char16_t oldName[GC_ACCOUNT_NAME_SIZE];
    char16_t newName[GC_ACCOUNT_NAME_SIZE];
};
static_assert(sizeof(GcChangeAccountReply) == 260 && offsetof(GcChangeAccountReply, newName) == 132);

struct GcEditTextReply
{
    static constexpr GcEvent EVENT = GcEvent::EDIT_TEXT;
    uint32_t result;
    char16_t text[64];     // that was sent
};
static_assert(sizeof(GcEditTextReply) == 132);

struct GcChangePasswordReply
{
    static constexpr GcEvent EVENT = GcEvent::CHANGE_PASSWORD;
    uint32_t result;
    char16_t account[GC_ACCOUNT_NAME_SIZE];
};
static_assert(sizeof(GcChangePasswordReply) == 132);

struct GcPersonalData
{
    static constexpr GcEvent EVENT = GcEvent::PERSONAL_DATA;
    uint32_t result;
    char16_t firstName[28];
    char16_t lastName[28];
    char16_t line1[32];
    char16_t line2[32];
    char16_t postalCode[12];
    char16_t city[28];
    char16_t country[28];
};
static_assert(sizeof(GcPersonalData) == 380);

constexpr size_t GC_DISTRICTS = 11;

struct GcDistrictCountsReply
{
    static constexpr GcEvent EVENT = GcEvent::DISTRICT_COUNTS;
    uint32_t result;
    uint32_t instanceType;
    MapId map;
    uint32_t region;
    uint32_t counts[GC_DISTRICTS];
    uint32_t sum;
};
static_assert(sizeof(GcDistrictCountsReply) == 64);

struct GcTransferReply
{
    static constexpr GcEvent EVENT = GcEvent::TRANSFER;
    uint32_t result;
    uint32_t token;
    MapId map;
    uint32_t value;     // that was asked for
    uint32_t region;
    uint32_t unused[9];
    ExeAddress address;     // of the game server
    uint32_t connectValue;
};
static_assert(sizeof(GcTransferReply) == 84 && offsetof(GcTransferReply, value) == 12 &&
              offsetof(GcTransferReply, address) == 56 && offsetof(GcTransferReply, connectValue) == 80);

struct GcGameConnectReply
{
    static constexpr GcEvent EVENT = GcEvent::GAME_CONNECT;
    uint32_t result;
    uint32_t token;
    MapId map;
    ExeAddress address;
    uint32_t connectValue;
    uint32_t guildValue;
    uint32_t flag;
};
static_assert(sizeof(GcGameConnectReply) == 48 && offsetof(GcGameConnectReply, address) == 12);

struct GcCharacterReply
{
    static constexpr GcEvent EVENT = GcEvent::CHARACTER_FLAG;
    uint32_t result;
    char16_t name[GC_CHARACTER_NAME_SIZE];
};
static_assert(sizeof(GcCharacterReply) == 44);

struct GcSelectCharacterReply
{
    static constexpr GcEvent EVENT = GcEvent::SELECT_CHARACTER;
    uint32_t result;
    char16_t name[GC_CHARACTER_NAME_SIZE];
    GcBlock block;
    ExeAddress address;
    uint32_t value;
};
static_assert(sizeof(GcSelectCharacterReply) == 88 && offsetof(GcSelectCharacterReply, address) == 60);

struct GcCharacterDataReply
{
    static constexpr GcEvent EVENT = GcEvent::STORE_CHARACTER_DATA;
    uint32_t result;
    char16_t name[GC_CHARACTER_NAME_SIZE];
    uint32_t size;
    uint8_t data[64];
};
static_assert(sizeof(GcCharacterDataReply) == 112);

struct GcRenameReply
{
    static constexpr GcEvent EVENT = GcEvent::RENAME_CHARACTER;
    uint32_t result;
    char16_t newName[GC_CHARACTER_NAME_SIZE];
    char16_t oldName[GC_CHARACTER_NAME_SIZE];
};
static_assert(sizeof(GcRenameReply) == 84 && offsetof(GcRenameReply, oldName) == 44);

// To GcRequestRenameCharacterAlt.
using GcRenameReply2 = GcLike<GcEvent::RENAME_CHARACTER_2, GcRenameReply>;

struct GcFriendReply
{
    static constexpr GcEvent EVENT = GcEvent::FRIEND;
    uint32_t result;
    uint32_t listKind;
    char16_t character[GC_CHARACTER_NAME_SIZE];     // empty when the server tells of a change
    char16_t name[GC_CHARACTER_NAME_SIZE];
};
static_assert(sizeof(GcFriendReply) == 88);

struct GcSelectQueryReply
{
    static constexpr GcEvent EVENT = GcEvent::CHARACTER_SELECT_QUERY;
    uint32_t result;
    uint32_t value;
};
static_assert(sizeof(GcSelectQueryReply) == 8);

struct GcStoreEntry
{
    uint32_t value;
    GcBlock blocks[3];
    char16_t text[16];
};
static_assert(sizeof(GcStoreEntry) == 84);

struct GcStoreListReply
{
    static constexpr GcEvent EVENT = GcEvent::STORE_LIST;
    uint32_t result;
    uint32_t count;
    std::array<uint32_t, 2> values;
    GcStoreEntry entries[128];
};
static_assert(sizeof(GcStoreListReply) == 10768);

struct GcPurchaseReply
{
    static constexpr GcEvent EVENT = GcEvent::STORE_PURCHASE;
    uint32_t result;
    std::array<uint32_t, 8> values;
};
static_assert(sizeof(GcPurchaseReply) == 36);

using GcStoreCodeReply = GcLike<GcEvent::STORE_CODE, GcPurchaseReply>;

struct GcStoreItemsReply
{
    static constexpr GcEvent EVENT = GcEvent::STORE_ITEMS;
    uint32_t result;
    std::array<uint32_t, 8> values;
    uint32_t count;
    uint32_t items[2][16];
};
static_assert(sizeof(GcStoreItemsReply) == 168);

struct GcStorePairReply
{
    static constexpr GcEvent EVENT = GcEvent::STORE_PAIR;
    uint32_t result;
    std::array<uint32_t, 2> values;
    char16_t text1[4];
    char16_t text2[20];
    char16_t text3[16];
};
static_assert(sizeof(GcStorePairReply) == 92);
