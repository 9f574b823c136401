// The table of all preferences: what kind each is, who keeps it, and how its value is bounded.
//
// PrRows.inc is the table itself.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <type_traits>

// Who keeps a preference.
enum class PrGroup : uint32_t
{
    ACCOUNT,       // the authentication server
    CHARACTER,     // the game server
    LOCAL,         // this computer, in the data archive
};
constexpr uint32_t PR_GROUP_COUNT = 3;

constexpr uint32_t PR_KEY_COUNT = 117;         // entries of the key remap table
constexpr uint32_t PR_STRING_LENGTH = 256;     // characters, the terminator included

// The names of all preferences, such as PR_FLAG_WINDOWED. Each kind has a type of its own, so the name of a number can't be
// used for a flag.
enum PrFlag : uint32_t
{
#define PR_FLAG(name, ...) PR_FLAG_##name,
#include "Platform/Pref/PrRows.inc"
    PR_FLAG_COUNT,
    PR_FLAG_NONE = PR_FLAG_COUNT,
};

enum PrEnum : uint32_t
{
#define PR_ENUM(name, ...) PR_ENUM_##name,
#include "Platform/Pref/PrRows.inc"
    PR_ENUM_COUNT,
};

enum PrString : uint32_t
{
#define PR_STRING(name, ...) PR_STRING_##name,
#include "Platform/Pref/PrRows.inc"
    PR_STRING_COUNT,
};

enum PrNumber : uint32_t
{
#define PR_NUMBER(name, ...) PR_NUMBER_##name,
#include "Platform/Pref/PrRows.inc"
    PR_NUMBER_COUNT,
};

// Windows whose place is kept.
enum PrWindow : uint32_t
{
#define PR_WINDOW(name, ...) PR_WINDOW_##name,
#include "Platform/Pref/PrRows.inc"
    PR_WINDOW_COUNT,
    PR_WINDOW_NONE = PR_WINDOW_COUNT,
};

// For loops over all rows of a kind.
template <typename Row>
requires std::is_same_v<Row, PrFlag> || std::is_same_v<Row, PrEnum> || std::is_same_v<Row, PrString> ||
    std::is_same_v<Row, PrNumber> || std::is_same_v<Row, PrWindow>
constexpr Row& operator++(Row& row)
{
    return row = static_cast<Row>(row + 1);
}

// The rows. A name is the key in the local profile; rows that other groups keep may have none.
enum class PrFlagDefault : uint8_t
{
    NONE,
    OFF,
    ON,
};

struct PrFlagDef
{
    const char16_t* name;
    uint32_t id;
    PrGroup group;
    PrFlagDefault byDefault;
};

struct PrEnumDef
{
    const char16_t* name;
    std::span<const int32_t> choices;
    uint32_t id;
    PrGroup group;
    int32_t byDefault;     // a value, not an index
};

struct PrStringDef
{
    const char16_t* name;
    bool caseSensitive;     // whether a change of letter case is a change
    // Answers the text to store, which may stand in the work buffer.
    const char16_t* (*filter)(const char16_t* text, uint32_t size, char16_t* work);
    uint32_t id;
    PrGroup group;
};

// Some numbers are stored under another code than the one that callers use.
struct PrValuePair
{
    int32_t client;
    int32_t stored;
};

struct PrNumberDef
{
    const char16_t* name;
    bool reportsRange;     // a setter's value out of range is a caller's mistake
    uint32_t id;
    PrGroup group;
    uint32_t (*clamp)(PrNumber row, uint32_t value);
    uint32_t least;     // the range of PrClampNumber
    uint32_t most;
    uint32_t byDefault;
    std::span<const PrValuePair> (*valueList)(PrNumber row);
};

struct PrPlacementDef
{
    uint32_t id;
    PrGroup group;
    bool visibleByDefault;
};

// Null for a row past the table.
const PrFlagDef* PrConstGetFlag(PrFlag row);
const PrEnumDef* PrConstGetEnum(PrEnum row);
const PrStringDef* PrConstGetString(PrString row);
const PrNumberDef* PrConstGetNumber(PrNumber row);
const PrPlacementDef* PrConstGetPlacement(PrWindow row);

// The row that carries a storage id; the table's row count when none does.
PrFlag PrConstFindFlagById(uint32_t id);
PrNumber PrConstFindNumberById(uint32_t id);
PrWindow PrConstFindPlacementById(uint32_t id);

// The first row of a group at or after the given one; the table's row count at the end.
PrFlag PrNextFlagOfGroup(PrGroup group, PrFlag from);
PrEnum PrNextEnumOfGroup(PrGroup group, PrEnum from);
PrString PrNextStringOfGroup(PrGroup group, PrString from);
PrNumber PrNextNumberOfGroup(PrGroup group, PrNumber from);
PrWindow PrNextPlacementOfGroup(PrGroup group, PrWindow from);

// The value to store for a number row. Above its range a value becomes the lower bound, not the upper one.
uint32_t PrClampNumber(PrNumber row, uint32_t value);
uint32_t PrClampLanguage(PrNumber row, uint32_t value);
uint32_t PrClampAudioLanguage(PrNumber row, uint32_t value);

// The codings of a number row; empty for a row with only one.
std::span<const PrValuePair> UiPrefValueList(PrNumber row);
uint32_t PrClientToStored(PrNumber row, uint32_t client);
uint32_t PrStoredToClient(PrNumber row, uint32_t stored);     // the first pair's value for an unknown code

// The index of the first choice with that value; 0 when there is none.
uint32_t PrFindChoice(const PrEnumDef& choice, int32_t value);
