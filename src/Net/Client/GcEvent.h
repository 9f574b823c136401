// The application events by which the network layer tells what came of a request or from a server, and its results.
#pragma once

#include "Base/rtl/Types.h"

#include <span>

enum class GcEvent : uint32_t
{
    // between the connections and the game thread
    CONNECT_FAILED = 4,
    CONNECTED = 5,
    CLOSED = 6,
    DESTROYED = 7,
    DATA = 8,
    ADDRESSES = 9,     // with the key of the connection that fails for want of any

    HELLO = 10,
    CREATE_ACCOUNT = 13,
    LOGIN = 14,
    NAME_KIND = 15,
    CHANGE_ACCOUNT_NAME = 16,
    SECONDARY_AUTH = 17,
    EDIT_TEXT = 18,
    CHANGE_PASSWORD = 19,
    SETTINGS_STORED = 21,
    SET_PERSONAL_DATA = 23,
    PERSONAL_DATA = 24,
    MASKS = 26,
    DISTRICT_COUNTS = 27,
    TRANSFER = 29,
    GAME_CONNECT = 30,
    GAME_CLOSED = 31,
    CHARACTER_FLAG = 33,
    SELECT_CHARACTER = 35,
    STORE_CHARACTER_DATA = 36,
    RENAME_CHARACTER = 37,
    FRIEND = 38,
    STATUS_NOTICE = 40,
    STATUS_NOTICE_2 = 41,
    LOGGED_IN = 43,
    NAMES_NOTICE = 44,
    TEXT_NOTICE = 45,
    TEXTS_NOTICE = 46,
    ENTRY_NOTICE = 48,
    ENTRIES_COMPLETE = 50,
    DATA_FILE = 51,
    STORE_VALUE = 55,
    STORE_LIST = 56,
    STORE_PURCHASE = 59,
    STORE_ITEMS = 60,
    STORE_PLAIN = 62,
    LATENCY = 162,
    STORE_PAIR = 190,
    LOGIN_TEXT = 191,
    CHARACTER_SELECT_QUERY = 193,
    STORE_CODE = 201,
    RENAME_CHARACTER_2 = 203,
    PORTAL_NOTICE = 205,
};

// What a request came to. Other values are the server's own codes.
constexpr uint32_t GC_PENDING = ~0u;     // nothing is known yet
constexpr uint32_t GC_SUCCESS = 0;
constexpr uint32_t GC_CANCELLED = 1;
constexpr uint32_t GC_CONNECTION_LOST = 7;
constexpr uint32_t GC_STORE_FAILED = 10;     // a list is too long, or secrets can't be encrypted
constexpr uint32_t GC_CONNECTION_ENDS = 14;
constexpr uint32_t GC_NO_ADDRESS = 26;
constexpr uint32_t GC_UNREACHABLE = 58;

// What some events carry; their sizes are fixed, since events are recorded.

struct GcStatusNotice     // STATUS_NOTICE, STATUS_NOTICE_2
{
    char16_t name[20];
    uint32_t values[4];
};
static_assert(sizeof(GcStatusNotice) == 56);

struct GcNamesNotice     // NAMES_NOTICE
{
    uint32_t value;
    char16_t name[20];
    char16_t secondName[20];
};
static_assert(sizeof(GcNamesNotice) == 84);

struct GcTextNotice     // TEXT_NOTICE: the text ends with its zero
{
    uint32_t value;
    char16_t name[20];
    char16_t text[256];
};

struct GcTextsNotice     // TEXTS_NOTICE
{
    uint32_t value1;
    uint32_t value2;
    char16_t text1[512];
    char16_t text2[512];
};
static_assert(sizeof(GcTextsNotice) == 2056);

// Queues an event for the windows. On the game thread.
void GcPost(GcEvent event, std::span<const uint8_t> payload = {});

template <typename Payload>
void GcPost(GcEvent event, const Payload& payload)
{
    GcPost(event, std::span(reinterpret_cast<const uint8_t*>(&payload), sizeof(payload)));
}
