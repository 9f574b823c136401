// The application events by which the network layer tells what came of a request or from a server, and its results.
#pragma once

#include "Platform/Evt/EvtApi.h"

#include <array>
#include <span>
#include <type_traits>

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
    AWAY_NOTICE = 47,
    ENTRY_NOTICE = 48,
    TOLD = 49,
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

    PORTAL_CALL = 0x10000,     // between the portal's library and the game thread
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

// What an event carries has a type of its own, with its code in EVENT. Those of completed requests are in GcReply.h, and
// the other ones here. Events are recorded, so these types never change.

// Whether so many texts stand in the data, each with its terminator.
bool GcHasTexts(std::span<const uint8_t> data, uint32_t count);

// The bytes as what they are; null when there are more or less. A type with TEXTS ends with so many, which go on behind it.
template <typename T>
const T* GcDataAs(std::span<const uint8_t> data)
{
    static_assert(std::is_trivially_copyable_v<T> && alignof(T) <= alignof(EvtApp));
    constexpr size_t SIZE = std::is_empty_v<T> ? 0 : sizeof(T);
    bool fits = data.size() == SIZE;
    if constexpr (requires { T::TEXTS; })
        fits = data.size() >= SIZE && GcHasTexts(data.subspan(SIZE - sizeof(T::text)), T::TEXTS);
    return fits ? reinterpret_cast<const T*>(data.data()) : nullptr;
}

// What an application event carries, for as long as it is handled; null when it is another event:
//
//     if (const auto* reply = GcEventAs<GcLoginReply>(event))
//         ShowResult(reply->result);
template <typename Reply>
const Reply* GcEventAs(const void* event)
{
    const auto* head = static_cast<const EvtApp*>(event);
    if (head->code != static_cast<uint32_t>(Reply::EVENT))
        return nullptr;
    return GcDataAs<Reply>({reinterpret_cast<const uint8_t*>(head + 1), head->size});
}

// Queues an event for the windows. On the game thread.
void GcPostData(GcEvent event, std::span<const uint8_t> data);

template <typename Reply>
void GcPost(const Reply& reply)
{
    GcPostData(Reply::EVENT, {reinterpret_cast<const uint8_t*>(&reply), std::is_empty_v<Reply> ? 0 : sizeof(reply)});
}

// What carries the same as another one.
template <GcEvent CODE, typename Data>
struct GcLike : Data
{
    static constexpr GcEvent EVENT = CODE;
};

struct GcNothing
{
};
using GcMasksNotice = GcLike<GcEvent::MASKS, GcNothing>;
using GcDataFileNotice = GcLike<GcEvent::DATA_FILE, GcNothing>;
using GcLatencyNotice = GcLike<GcEvent::LATENCY, GcNothing>;

struct GcHello
{
    static constexpr GcEvent EVENT = GcEvent::HELLO;
    uint32_t region;
};

struct GcNameKindNotice
{
    static constexpr GcEvent EVENT = GcEvent::NAME_KIND;
    uint32_t nameKind;
};

struct GcGameClosed
{
    static constexpr GcEvent EVENT = GcEvent::GAME_CLOSED;
    uint32_t status;     // why, as GcGameStatus
};

struct GcStatusNotice
{
    static constexpr GcEvent EVENT = GcEvent::STATUS_NOTICE;
    char16_t name[20];
    uint32_t location;
    std::array<uint32_t, 3> values;
};
static_assert(sizeof(GcStatusNotice) == 56);

using GcStatusNotice2 = GcLike<GcEvent::STATUS_NOTICE_2, GcStatusNotice>;

struct GcLoggedIn
{
    static constexpr GcEvent EVENT = GcEvent::LOGGED_IN;
    uint32_t isLoggedIn;
};

struct GcNamesNotice
{
    static constexpr GcEvent EVENT = GcEvent::NAMES_NOTICE;
    uint32_t value;
    char16_t name[20];
    char16_t secondName[20];
};
static_assert(sizeof(GcNamesNotice) == 84);

struct GcTextNotice
{
    static constexpr GcEvent EVENT = GcEvent::TEXT_NOTICE;
    static constexpr uint32_t TEXTS = 1;
    uint32_t value;
    char16_t name[20];
    char16_t text[2];
};

struct GcTextsNotice
{
    static constexpr GcEvent EVENT = GcEvent::TEXTS_NOTICE;
    static constexpr uint32_t TEXTS = 2;
    uint32_t value1;
    uint32_t value2;
    uint32_t isFromGame;     // server; else from the log-in server
    char16_t text[2];        // the first; GcGetSecondText has the other one
};
const char16_t* GcGetSecondText(const GcTextsNotice& notice);

// Texts take no more room than they need.
void GcPostText(uint32_t value, const char16_t* name, const char16_t* text);
void GcPostTexts(uint32_t value1, uint32_t value2, const char16_t* text1, const char16_t* text2,
                 bool isFromGame = false);

struct GcAwayNotice
{
    static constexpr GcEvent EVENT = GcEvent::AWAY_NOTICE;
    uint32_t isAway;
};

// What came of a message that waits for somebody.
struct GcTold
{
    static constexpr GcEvent EVENT = GcEvent::TOLD;
    uint32_t result;
    std::array<uint32_t, 10> unused;
    char16_t name[20];
};
static_assert(sizeof(GcTold) == 84);

struct GcEntryNotice
{
    static constexpr GcEvent EVENT = GcEvent::ENTRY_NOTICE;
    std::array<uint8_t, 16> id;     // for GcGetListEntry
};

struct GcEntriesComplete
{
    static constexpr GcEvent EVENT = GcEvent::ENTRIES_COMPLETE;
    uint32_t count;
};

struct GcPortalNotice
{
    static constexpr GcEvent EVENT = GcEvent::PORTAL_NOTICE;
    uint32_t value;
};
