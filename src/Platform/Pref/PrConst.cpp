#include "Platform/Pref/PrConst.h"

#include "Base/Error/Check.h"
#include "Platform/Os/OsUrl.h"
#include "Platform/Pref/PrApi.h"

#include <algorithm>
#include <array>
#include <iterator>

namespace
{
constexpr uint32_t ANY = 0xFFFFFFFF;     // as an upper bound

constexpr PrFlagDef FLAGS[] = {
#define PR_FLAG(name, key, id, group, byDefault) {key, id, PrGroup::group, PrFlagDefault::byDefault},
#include "Platform/Pref/PrRows.inc"
};

constexpr int32_t THREE_CHOICES[] = {0, 1, 2};
constexpr int32_t FOUR_CHOICES[] = {0, 1, 2, 3};
constexpr int32_t FIVE_CHOICES[] = {0, 1, 2, 3, 4};
constexpr int32_t UI_SCALES[] = {-1, 0, 1, 2};

constexpr PrEnumDef ENUMS[] = {
#define PR_ENUM(name, key, choices, id, byDefault) {key, choices, id, PrGroup::LOCAL, byDefault},
#include "Platform/Pref/PrRows.inc"
};

constexpr PrStringDef STRINGS[] = {
#define PR_STRING(name, key, caseSensitive, id, group) {key, caseSensitive, nullptr, id, PrGroup::group},
#include "Platform/Pref/PrRows.inc"
};

constexpr PrNumberDef NUMBERS[] = {
#define PR_NUMBER(name, key, reportsRange, id, group, clamp, least, most, byDefault, valueList)                        \
    {key, reportsRange, id, PrGroup::group, clamp, least, most, byDefault, valueList},
#include "Platform/Pref/PrRows.inc"
};

constexpr PrPlacementDef PLACEMENTS[] = {
#define PR_WINDOW(name, id, group, visibleByDefault) {id, PrGroup::group, visibleByDefault},
#include "Platform/Pref/PrRows.inc"
};

// Stored records know a row by its id alone.
template <typename Rows>
consteval bool HasUniqueIds(const Rows& rows)
{
    for (auto row = std::begin(rows); row != std::end(rows); ++row)
        if (std::any_of(std::begin(rows), row, [row](const auto& other) { return other.id == row->id; }))
            return false;
    return true;
}
static_assert(HasUniqueIds(FLAGS) && HasUniqueIds(ENUMS) && HasUniqueIds(STRINGS) && HasUniqueIds(NUMBERS) &&
              HasUniqueIds(PLACEMENTS));

constexpr PrValuePair TOURNAMENT_SORTS[] = {{1, 0}, {0, 1}};
constexpr PrValuePair SKILL_RARITIES[] = {{2, 2}, {0, 0}, {1, 1}};
constexpr PrValuePair SKILL_SORTS[] = {{0, 0}, {1, 1}, {2, 2}, {3, 7}, {4, 3}, {5, 4}, {6, 5}, {7, 6}};
constexpr PrValuePair SKILL_VIEWS[] = {{2, 2}, {0, 0}, {1, 1}};

constexpr uint32_t LAST_LANGUAGE = 10;
constexpr uint32_t EXTRA_LANGUAGE = 17;     // the only one above them

template <typename Rows>
auto* Row(const Rows& rows, uint32_t row)
{
    return ED_CHECK(row < std::size(rows)) ? &rows[row] : nullptr;
}

template <typename Row, typename Rows>
Row FindById(const Rows& rows, uint32_t id)
{
    const auto found = std::find_if(std::begin(rows), std::end(rows), [=](const auto& row) { return row.id == id; });
    return static_cast<Row>(found - std::begin(rows));
}

template <typename Row, typename Rows>
Row NextOfGroup(const Rows& rows, PrGroup group, Row from)
{
    while (from < std::size(rows) && rows[from].group != group)
        ++from;
    return from;
}
}

const PrFlagDef* PrConstGetFlag(PrFlag row)
{
    return Row(FLAGS, row);
}

const PrEnumDef* PrConstGetEnum(PrEnum row)
{
    return Row(ENUMS, row);
}

const PrStringDef* PrConstGetString(PrString row)
{
    return Row(STRINGS, row);
}

const PrNumberDef* PrConstGetNumber(PrNumber row)
{
    return Row(NUMBERS, row);
}

const PrPlacementDef* PrConstGetPlacement(PrWindow row)
{
    return Row(PLACEMENTS, row);
}

PrFlag PrConstFindFlagById(uint32_t id)
{
    return FindById<PrFlag>(FLAGS, id);
}

PrNumber PrConstFindNumberById(uint32_t id)
{
    return FindById<PrNumber>(NUMBERS, id);
}

PrWindow PrConstFindPlacementById(uint32_t id)
{
    return FindById<PrWindow>(PLACEMENTS, id);
}

PrFlag PrNextFlagOfGroup(PrGroup group, PrFlag from)
{
    return NextOfGroup(FLAGS, group, from);
}

PrEnum PrNextEnumOfGroup(PrGroup group, PrEnum from)
{
    return NextOfGroup(ENUMS, group, from);
}

PrString PrNextStringOfGroup(PrGroup group, PrString from)
{
    return NextOfGroup(STRINGS, group, from);
}

PrNumber PrNextNumberOfGroup(PrGroup group, PrNumber from)
{
    return NextOfGroup(NUMBERS, group, from);
}

PrWindow PrNextPlacementOfGroup(PrGroup group, PrWindow from)
{
    return NextOfGroup(PLACEMENTS, group, from);
}

uint32_t PrClampNumber(PrNumber row, uint32_t value)
{
    const PrNumberDef* number = PrConstGetNumber(row);
    return !number || (value >= number->least && value <= number->most) ? value : number->least;
}

uint32_t PrClampLanguage(PrNumber, uint32_t value)
{
    if (value > LAST_LANGUAGE && value != EXTRA_LANGUAGE)
        value = OsGetUserLanguage();
    return !g_prServices.isTextLanguage || g_prServices.isTextLanguage(value) ? value : 0;
}

uint32_t PrClampAudioLanguage(PrNumber, uint32_t value)
{
    if (!g_prServices.isAudioLanguage || g_prServices.isAudioLanguage(value))
        return value;
    return g_prServices.validateAudioLanguage ? g_prServices.validateAudioLanguage(OsGetUserLanguage()) : 0;
}

std::span<const PrValuePair> UiPrefValueList(PrNumber row)
{
    switch (row)
    {
    case PR_NUMBER_TOURNAMENT_SORT:
        return TOURNAMENT_SORTS;
    case PR_NUMBER_SKILL_LIST_RARITY:
        return SKILL_RARITIES;
    case PR_NUMBER_SKILL_LIST_SORT:
        return SKILL_SORTS;
    case PR_NUMBER_SKILL_LIST_VIEW:
        return SKILL_VIEWS;
    default:
        return {};
    }
}

uint32_t PrClientToStored(PrNumber row, uint32_t client)
{
    const PrNumberDef* number = PrConstGetNumber(row);
    if (!number || !number->valueList)
        return client;
    for (const PrValuePair& pair : number->valueList(row))
        if (static_cast<uint32_t>(pair.client) == client)
            return static_cast<uint32_t>(pair.stored);
    ED_FAIL("A preference has no such value");
    return 0;
}

uint32_t PrStoredToClient(PrNumber row, uint32_t stored)
{
    const PrNumberDef* number = PrConstGetNumber(row);
    if (!number || !number->valueList)
        return stored;
    const std::span<const PrValuePair> pairs = number->valueList(row);
    if (!ED_CHECK(!pairs.empty()))
        return 0;
    const auto pair = std::find_if(pairs.begin(), pairs.end(),
                                   [=](const PrValuePair& p) { return static_cast<uint32_t>(p.stored) == stored; });
    return static_cast<uint32_t>(pair != pairs.end() ? pair->client : pairs.front().client);
}

uint32_t PrFindChoice(const PrEnumDef& choice, int32_t value)
{
    const auto found = std::find(choice.choices.begin(), choice.choices.end(), value);
    return found != choice.choices.end() ? static_cast<uint32_t>(found - choice.choices.begin()) : 0;
}
