// The messages of the authentication server: those it sends as records with named fields, those it gets by name.
//
// A request is the id of the GcRequest that asked, and comes first in its message and in every reply to it.
#pragma once

#include "Net/Client/GcAccount.h"
#include "Net/Msg/MsgChannel.h"
#include "Platform/Exe/ExeAddr.h"

// --- From the server ---

#define AUTH_IN(NAME, ID_NUMBER, TOKENS, ...)                                                                          \
    struct NAME                                                                                                        \
    {                                                                                                                  \
        static constexpr uint32_t ID = ID_NUMBER;                                                                      \
        static constexpr MsgFormat FORMAT = MSG_FORMAT<ID, TOKENS>;                                                    \
        uint32_t messageId = ID;                                                                                       \
        __VA_ARGS__                                                                                                    \
    };                                                                                                                 \
    static_assert(sizeof(NAME) == MsgRecordSize(NAME::FORMAT) && alignof(NAME) == 4)

// The record as this message, or null when it is another one.
template <typename Message>
const Message* AuthAs(const uint32_t* record)
{
    return record[0] == Message::ID ? reinterpret_cast<const Message*>(record) : nullptr;
}

struct AuthDistrictCount
{
    uint32_t district;
    uint32_t count;
};

// clang-format off

AUTH_IN(AuthKeepAlive,      0x0000, "i4", uint32_t value;);
AUTH_IN(AuthHello,          0x0001, "i4, i4, i4, i4", uint32_t serverValue, region, usesPortal, wantsPortal;);
AUTH_IN(AuthValue,          0x0002, "i4, i4", uint32_t request, value;);
AUTH_IN(AuthDone,           0x0003, "i4, i4", uint32_t request, result;);
AUTH_IN(AuthText,           0x0004, "i4, s2048", uint32_t request; char16_t text[2048];);
AUTH_IN(AuthPersonalData,   0x0005, "i4, s28, s28, s32, s32, s12, s28, s28",
        uint32_t request; char16_t text1[28], text2[28], text3[32], text4[32], text5[12], text6[28], text7[28];);
AUTH_IN(AuthCharacter,      0x0007, "i4, b16, i4, s20, a64x1",
        uint32_t request; GcBlock block; uint32_t value; char16_t name[20]; uint32_t size; uint8_t data[64];);
AUTH_IN(AuthAddress,        0x0008, "i4, i4, b24, i4", uint32_t request, value; ExeAddress address; uint32_t result;);
AUTH_IN(AuthTransfer,       0x0009, "i4, i4, i4, b24, i4",
        uint32_t request, token, map; ExeAddress address; uint32_t connectValue;);
AUTH_IN(AuthFriend,         0x000A, "i4, i4, s20", uint32_t request, value; char16_t name[20];);
AUTH_IN(AuthNamesNotice,    0x000B, "i4, s20, s20", uint32_t value; char16_t name[20], secondName[20];);
AUTH_IN(AuthTextNotice,     0x000C, "i4, s20, s256", uint32_t value; char16_t name[20]; char16_t text[256];);
AUTH_IN(AuthTextsNotice,    0x000D, "i4, i4, s256, s256", uint32_t value1, value2; char16_t text1[256], text2[256];);
AUTH_IN(AuthEntry,          0x0010, "i4, i4, b16, s20, s20, s256",
        uint32_t value, date; GcBlock id; char16_t name[20], secondName[20], text[256];);
AUTH_IN(AuthLogin,          0x0011, "i4, i4, i4, b8, b8, b16, b16, i4, a200x1, i1, i4",
        uint32_t request, region, unused; uint32_t contentMask[2], accessMask[2]; GcBlock accountBlock, characterBlock;
        uint32_t accountKind; uint32_t featureBytes; uint8_t features[200]; uint32_t eventValue, counter;);
AUTH_IN(AuthNewEntry,       0x0012, "i4, i4, b16, s20, s20, s256",
        uint32_t value, date; GcBlock id; char16_t name[20], secondName[20], text[256];);
AUTH_IN(AuthEntriesEnd,     0x0013, "i4", uint32_t value;);
AUTH_IN(AuthNameKind,       0x0014, "i4, i4", uint32_t request, nameKind;);
AUTH_IN(AuthSettings,       0x0016, "i4, a1024x1", uint32_t request; uint32_t size; uint8_t data[1024];);
AUTH_IN(AuthDataFile,       0x0017, "a4096x1", uint32_t size; uint8_t data[4096];);
AUTH_IN(AuthMasks,          0x0018, "i4, b8, b8, a200x1",
        uint32_t value; uint32_t contentMask[2], accessMask[2]; uint32_t featureBytes; uint8_t features[200];);
AUTH_IN(AuthDistrictCounts, 0x001A, "i4, g11{i1, i1}", uint32_t request; uint32_t count; AuthDistrictCount counts[11];);
AUTH_IN(AuthLoginAddress,   0x001B, "i4, i4, i4, i4", uint32_t request, value1, value2, result;);
AUTH_IN(AuthStoreValue,     0x001C, "i4, i4", uint32_t request, value;);
AUTH_IN(AuthStoreListEnd,   0x001D, "i4, i4, i4", uint32_t request, value1, value2;);
AUTH_IN(AuthStoreValues,    0x001E, "i4, i4, i4, i4, i4, i4, i4, i4, i4", uint32_t request; uint32_t values[8];);
AUTH_IN(AuthStoreItems,     0x001F, "i4, a16x4, a16x4",
        uint32_t request; uint32_t count1; uint32_t items1[16]; uint32_t count2; uint32_t items2[16];);
AUTH_IN(AuthStatusNotice,   0x0020, "i4, i2, i1, i1, s20", uint32_t values[4]; char16_t name[20];);
AUTH_IN(AuthStatusNotice2,  0x0021, "i4, i2, i1, i1, s20", uint32_t values[4]; char16_t name[20];);
AUTH_IN(AuthMatrix,         0x0022, "i4, b12", uint32_t request; uint32_t cells[3];);
AUTH_IN(AuthStoreEntry,     0x0023, "i4, i4, b16, b16, b16, s16",
        uint32_t request, value; GcBlock blocks[3]; char16_t text[16];);
AUTH_IN(AuthStorePair,      0x0024, "i4, i4, i4, s4, s20, s16",
        uint32_t request, value1, value2; char16_t text1[4], text2[20], text3[16];);
AUTH_IN(AuthQuery,          0x0026, "i4, i4", uint32_t request, value;);

// clang-format on

// Of the messages that carry both masks.
template <typename Message>
GcMasks AuthMasksOf(const Message& in)
{
    return {in.contentMask[0] | uint64_t(in.contentMask[1]) << 32, in.accessMask[0] | uint64_t(in.accessMask[1]) << 32};
}

// --- To the server, with the arguments of GcAuthSend ---

enum class AuthOut : uint32_t
{
    KEEP_ALIVE = 0x0000,            // time
    NAMES = 0x0001,                 // user, computer
    BUILD = 0x0002,                 // build, machine id
    CREATE_ACCOUNT = 0x0003,        // request, account, credential digest, page text
    LOGIN = 0x0004,                 // request, client value, challenge digest, account, character, second name
    CHANGE_ACCOUNT = 0x0005,        // request, client value, challenge digest, new credential digest, new account or ""
    UNUSED_06 = 0x0006,             //
    CHARACTER_FLAG = 0x0007,        // request, character
    UNUSED_08 = 0x0008,             //
    CHARACTER_DATA = 0x0009,        // request, character, size, data
    SELECT_CHARACTER = 0x000A,      // request, character
    DISTRICT_COUNTS = 0x000B,       // request, three values
    FRIEND = 0x000C,                // request, value, name
    LOGOUT = 0x000D,                // 0
    PLAYER_STATUS = 0x000E,         // 0 to 3
    SYSTEM_INFO = 0x000F,           // size and address of an OsSystemInfoRecord, machine id
    UNUSED_10 = 0x0010,             //
    CHAT_TEXT = 0x0011,             // text
    LOGIN_TYPED = 0x0012,           // as LOGIN, with the password as typed behind the account
    SYSTEM_VERSION = 0x0013,        // version, stored value
    LANGUAGE = 0x0016,              // language
    SECONDARY_AUTH = 0x0017,        // request
    EDIT_TEXT = 0x0018,             // request, text
    CHANGE_PASSWORD = 0x0019,       // request, client value, challenge digest, new credential digest
    FRIEND_NAMES = 0x001A,          // request, value, two names
    STORE_VALUE = 0x001D,           // request, value
    STORE_PAYMENT = 0x001F,         // request, five values, sixteen texts
    SETTINGS_PART = 0x0020,         // request, size, data
    SETTINGS = 0x0021,              // request, size of all parts
    PERSONAL_DATA = 0x0022,         // request
    DATA_FILE_CRC = 0x0023,         // crc
    STORE_TEXTS = 0x0024,           // request, two texts
    TRANSFER_BLOCK = 0x0025,        // request, four values, block
    LOGIN_SETTING = 0x0026,         // byte
    STORE_LIST = 0x0027,            // request
    SET_PERSONAL_DATA = 0x0028,     // request, seven texts
    TRANSFER = 0x0029,              // request, five values
    RENAME_CHARACTER = 0x002A,      // request, old name, new name
    STORE_ITEMS = 0x002B,           // request, twice a count and its words
    UNUSED_2C = 0x002C,             //
    STORE_PLAIN = 0x002D,           // request
    UNUSED_2E = 0x002E,             //
    STORE_LIST_2 = 0x0030,          // request
    UNUSED_31 = 0x0031,             //
    LOGIN_TEXT = 0x0032,            // request, text
    STORE_CODE = 0x0033,            // request, three values, text
    STORE_PAIR = 0x0034,            // request, two values
    CHARACTER_SELECT = 0x0035,      // request
    STORE_PURCHASE = 0x0036,     // request, five values, encrypted block, fourteen texts, twice a count and its words
    RENAME_CHARACTER_2 = 0x0037,     // as RENAME_CHARACTER
    LOGIN_TOKEN = 0x0038,            // request, user id, token, character, second name
};
