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
constexpr auto NONE = PrFlagDefault::NONE;
constexpr auto OFF = PrFlagDefault::OFF;
constexpr auto ON = PrFlagDefault::ON;

constexpr PrFlagDef FLAGS[] = {
    {nullptr, 72, PrGroup::ACCOUNT, OFF},
    {nullptr, 73, PrGroup::ACCOUNT, OFF},
    {nullptr, 17, PrGroup::ACCOUNT, OFF},
    {nullptr, 16, PrGroup::ACCOUNT, OFF},
    {nullptr, 31, PrGroup::ACCOUNT, OFF},
    {nullptr, 35, PrGroup::ACCOUNT, OFF},
    {nullptr, 18, PrGroup::ACCOUNT, OFF},
    {nullptr, 19, PrGroup::ACCOUNT, OFF},
    {nullptr, 20, PrGroup::ACCOUNT, OFF},
    {nullptr, 21, PrGroup::ACCOUNT, OFF},
    {nullptr, 22, PrGroup::ACCOUNT, OFF},
    {nullptr, 36, PrGroup::CHARACTER, ON},
    {nullptr, 58, PrGroup::CHARACTER, ON},
    {nullptr, 10, PrGroup::CHARACTER, ON},
    {nullptr, 11, PrGroup::CHARACTER, ON},
    {nullptr, 12, PrGroup::CHARACTER, ON},
    {nullptr, 13, PrGroup::CHARACTER, ON},
    {nullptr, 48, PrGroup::ACCOUNT, NONE},
    {nullptr, 76, PrGroup::ACCOUNT, ON},
    {u"LanguageAudioMatchText", 49, PrGroup::LOCAL, ON},
    {u"AutoHideUi", 40, PrGroup::LOCAL, NONE},
    {nullptr, 9, PrGroup::ACCOUNT, ON},
    {nullptr, 5, PrGroup::ACCOUNT, OFF},
    {nullptr, 3, PrGroup::ACCOUNT, ON},
    {nullptr, 47, PrGroup::ACCOUNT, ON},
    {nullptr, 38, PrGroup::ACCOUNT, NONE},
    {nullptr, 37, PrGroup::ACCOUNT, NONE},
    {nullptr, 63, PrGroup::ACCOUNT, NONE},
    {nullptr, 64, PrGroup::ACCOUNT, NONE},
    {nullptr, 65, PrGroup::ACCOUNT, NONE},
    {nullptr, 66, PrGroup::ACCOUNT, NONE},
    {nullptr, 67, PrGroup::ACCOUNT, NONE},
    {nullptr, 68, PrGroup::ACCOUNT, NONE},
    {nullptr, 69, PrGroup::ACCOUNT, NONE},
    {nullptr, 70, PrGroup::ACCOUNT, NONE},
    {nullptr, 71, PrGroup::ACCOUNT, NONE},
    {nullptr, 30, PrGroup::ACCOUNT, OFF},
    {nullptr, 79, PrGroup::ACCOUNT, OFF},
    {nullptr, 53, PrGroup::ACCOUNT, OFF},
    {nullptr, 54, PrGroup::ACCOUNT, OFF},
    {nullptr, 55, PrGroup::ACCOUNT, OFF},
    {nullptr, 56, PrGroup::ACCOUNT, OFF},
    {nullptr, 57, PrGroup::ACCOUNT, OFF},
    {nullptr, 52, PrGroup::ACCOUNT, OFF},
    {u"PostProcess", 1, PrGroup::LOCAL, NONE},
    {u"EmailAddress", 15, PrGroup::LOCAL, ON},
    {u"Windowed", 2, PrGroup::LOCAL, NONE},
    {nullptr, 4, PrGroup::ACCOUNT, ON},
    {nullptr, 6, PrGroup::CHARACTER, ON},
    {nullptr, 7, PrGroup::CHARACTER, OFF},
    {nullptr, 77, PrGroup::ACCOUNT, ON},
    {nullptr, 43, PrGroup::ACCOUNT, OFF},
    {nullptr, 42, PrGroup::ACCOUNT, OFF},
    {nullptr, 50, PrGroup::ACCOUNT, OFF},
    {u"SoundEax", 34, PrGroup::LOCAL, OFF},
    {u"SoundGlobalFocus", 39, PrGroup::LOCAL, OFF},
    {u"SoundHardware3d", 33, PrGroup::LOCAL, OFF},
    {nullptr, 60, PrGroup::ACCOUNT, ON},
    {nullptr, 75, PrGroup::ACCOUNT, ON},
    {nullptr, 14, PrGroup::ACCOUNT, ON},
    {nullptr, 78, PrGroup::ACCOUNT, OFF},
    {nullptr, 25, PrGroup::ACCOUNT, ON},
    {nullptr, 26, PrGroup::ACCOUNT, ON},
    {nullptr, 27, PrGroup::ACCOUNT, ON},
    {nullptr, 28, PrGroup::ACCOUNT, ON},
    {u"VerticalSync", 29, PrGroup::LOCAL, ON},
    {nullptr, 8, PrGroup::ACCOUNT, OFF},
    {u"WarnOnUrlLaunchGeneric", 61, PrGroup::LOCAL, ON},
    {u"WarnOnUrlLaunchWiki", 62, PrGroup::LOCAL, ON},
    {nullptr, 41, PrGroup::ACCOUNT, NONE},
    {nullptr, 74, PrGroup::ACCOUNT, ON},
    {u"MarketplaceDelistWarning", 80, PrGroup::LOCAL, ON},
    {u"MarketplaceOverdraftWarning", 81, PrGroup::LOCAL, ON},
    {u"SealedC0", 82, PrGroup::LOCAL, ON},
    {u"SealedC1", 83, PrGroup::LOCAL, ON},
    {u"SealedC2", 84, PrGroup::LOCAL, ON},
    {u"SealedC3", 85, PrGroup::LOCAL, ON},
    {u"SealedC4", 86, PrGroup::LOCAL, ON},
    {u"SoundOptimizeStereo", 87, PrGroup::LOCAL, OFF},
    {nullptr, 88, PrGroup::ACCOUNT, ON},
    {u"PortalAuth", 89, PrGroup::LOCAL, NONE},
    {u"DisablePortal", 90, PrGroup::LOCAL, NONE},
    {u"PlayerResolution", 91, PrGroup::LOCAL, OFF},
};

constexpr int32_t THREE_CHOICES[] = {0, 1, 2};
constexpr int32_t FOUR_CHOICES[] = {0, 1, 2, 3};
constexpr int32_t FIVE_CHOICES[] = {0, 1, 2, 3, 4};
constexpr int32_t UI_SCALES[] = {-1, 0, 1, 2};

// What suits the graphics device takes the place of some defaults.
constexpr PrEnumDef ENUMS[] = {
    {u"CharSortOrder", THREE_CHOICES, 7, PrGroup::LOCAL, 0}, {u"MultiSample", FOUR_CHOICES, 3, PrGroup::LOCAL, 0},
    {u"Reflections", FOUR_CHOICES, 0, PrGroup::LOCAL, 0},    {u"ShaderQuality", FOUR_CHOICES, 6, PrGroup::LOCAL, 3},
    {u"ShadowQuality", FOUR_CHOICES, 2, PrGroup::LOCAL, 0},  {u"TerrainQuality", FIVE_CHOICES, 1, PrGroup::LOCAL, 0},
    {u"UiScale", UI_SCALES, 5, PrGroup::LOCAL, 0},
};

constexpr PrStringDef STRINGS[] = {
    {u"Email", false, nullptr, 0, PrGroup::LOCAL},
    {u"SlotOrder", true, nullptr, 1, PrGroup::ACCOUNT},
    {u"SecurityCharacterName", true, nullptr, 2, PrGroup::LOCAL},
};

// The names of the districts' pairs occur twice: the language, then the region.
constexpr PrNumberDef NUMBERS[] = {
    {u"AutoTournPartySort", false, 27, PrGroup::ACCOUNT, nullptr, 0, ANY, 1, UiPrefValueList},
    {u"ChatState", false, 16, PrGroup::LOCAL, nullptr, 0, ANY, 0, nullptr},
    {u"ChatTab", false, 14, PrGroup::LOCAL, nullptr, 0, ANY, 0, nullptr},
    {u"DistrictLastVisitedLanguage", false, 29, PrGroup::ACCOUNT, nullptr, 0, ANY, 18, nullptr},
    {u"DistrictLastVisitedLanguage", false, 30, PrGroup::ACCOUNT, nullptr, 0, ANY, 7, nullptr},
    {u"DistrictLastVisitedNonInternationalLanguage", false, 31, PrGroup::ACCOUNT, nullptr, 0, ANY, 18, nullptr},
    {u"DistrictLastVisitedNonInternationalLanguage", false, 32, PrGroup::ACCOUNT, nullptr, 0, ANY, 7, nullptr},
    {u"FloaterScale", true, 21, PrGroup::LOCAL, PrClampNumber, 0, 100, 50, nullptr},
    {u"FullscreenGamma", false, 15, PrGroup::LOCAL, PrClampNumber, 0, 229376, 0, nullptr},
    {u"InventoryBag", true, 12, PrGroup::LOCAL, PrClampNumber, 0, 5, 1, nullptr},
    {u"Language", true, 0, PrGroup::LOCAL, PrClampLanguage, 0, ANY, 0, nullptr},
    {u"LanguageAudio", true, 20, PrGroup::LOCAL, PrClampAudioLanguage, 0, ANY, 0, nullptr},
    {u"LastDevice", true, 13, PrGroup::LOCAL, PrClampNumber, 0, 65535, 0, nullptr},
    {u"Refresh", false, 1, PrGroup::LOCAL, nullptr, 0, ANY, 0, nullptr},
    {u"ScreenSizeX", false, 2, PrGroup::LOCAL, PrClampNumber, 640, ANY, 1024, nullptr},
    {u"ScreenSizeY", false, 3, PrGroup::LOCAL, PrClampNumber, 480, ANY, 768, nullptr},
    {u"SkillListFilterRarity", false, 24, PrGroup::ACCOUNT, nullptr, 0, ANY, 2, UiPrefValueList},
    {u"SkillListSortMethod", false, 25, PrGroup::ACCOUNT, nullptr, 0, ANY, 0, UiPrefValueList},
    {u"SkillListViewMode", false, 26, PrGroup::ACCOUNT, nullptr, 0, ANY, 2, UiPrefValueList},
    {u"SoundQuality", true, 17, PrGroup::LOCAL, PrClampNumber, 0, 4, 2, nullptr},
    {u"StorageBagPage", false, 23, PrGroup::LOCAL, PrClampNumber, 0, 7, 0, nullptr},
    {u"Territory", false, 22, PrGroup::LOCAL, PrClampNumber, 0, 6, 0, nullptr},
    {u"TextureLod", false, 4, PrGroup::LOCAL, PrClampNumber, 0, 2, 0, nullptr},
    {u"TexFilterMode", false, 28, PrGroup::LOCAL, nullptr, 0, ANY, 0, nullptr},
    {u"VolBackground", true, 9, PrGroup::LOCAL, PrClampNumber, 0, 100, 75, nullptr},
    {u"VolDialog", true, 18, PrGroup::LOCAL, PrClampNumber, 0, 100, 75, nullptr},
    {u"VolEffect", true, 10, PrGroup::LOCAL, PrClampNumber, 0, 100, 75, nullptr},
    {u"VolMusic", true, 11, PrGroup::LOCAL, PrClampNumber, 0, 100, 75, nullptr},
    {u"VolUi", true, 19, PrGroup::LOCAL, PrClampNumber, 0, 100, 75, nullptr},
    {u"Vote", false, 33, PrGroup::ACCOUNT, nullptr, 0, ANY, 0, nullptr},
    {u"WindowPosX", false, 5, PrGroup::LOCAL, PrClampNumber, 0, 2147483647, 0, nullptr},
    {u"WindowPosY", false, 6, PrGroup::LOCAL, PrClampNumber, 0, 2147483647, 0, nullptr},
    {u"WindowSizeX", false, 7, PrGroup::LOCAL, PrClampNumber, 20, ANY, 1024, nullptr},
    {u"WindowSizeY", false, 8, PrGroup::LOCAL, PrClampNumber, 20, ANY, 768, nullptr},
    {u"SealedSeed", false, 34, PrGroup::LOCAL, nullptr, 0, ANY, 0, nullptr},
    {u"SealedCount", false, 35, PrGroup::LOCAL, nullptr, 0, ANY, 0, nullptr},
};

constexpr uint8_t PLACEMENT_IDS[] = {
    49, 50, 55, 44, 3,  58, 0,  77, 78, 7,  82, 5,  48, 56, 76, 54, 53, 57, 59, 10, 6,   60,  4,   45, 61, 29,
    62, 11, 13, 12, 8,  63, 9,  1,  14, 15, 28, 18, 19, 20, 90, 21, 22, 23, 47, 24, 25,  80,  26,  27, 68, 69,
    70, 31, 17, 39, 81, 32, 33, 93, 89, 34, 42, 35, 46, 36, 91, 51, 65, 66, 85, 30, 16,  84,  86,  87, 88, 79,
    37, 64, 38, 92, 52, 83, 71, 72, 73, 74, 75, 40, 67, 43, 94, 95, 96, 97, 98, 99, 100, 101, 102,
};
constexpr uint32_t VISIBLE_PLACEMENTS = 50;     // the first ones
constexpr uint32_t LOCAL_PLACEMENT = 69;

constexpr auto PLACEMENTS = []
{
    std::array<PrPlacementDef, std::size(PLACEMENT_IDS)> rows{};
    for (uint32_t row = 0; row < rows.size(); ++row)
        rows[row] = {PLACEMENT_IDS[row], row == LOCAL_PLACEMENT ? PrGroup::LOCAL : PrGroup::ACCOUNT,
                     row < VISIBLE_PLACEMENTS};
    return rows;
}();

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

static_assert(std::size(FLAGS) == PR_FLAG_COUNT && std::size(ENUMS) == PR_ENUM_COUNT &&
              std::size(STRINGS) == PR_STRING_COUNT && std::size(NUMBERS) == PR_NUMBER_COUNT &&
              std::size(PLACEMENTS) == PR_PLACEMENT_COUNT);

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

template <typename Rows>
uint32_t FindById(const Rows& rows, uint32_t id)
{
    const auto found = std::find_if(std::begin(rows), std::end(rows), [=](const auto& row) { return row.id == id; });
    return static_cast<uint32_t>(found - std::begin(rows));
}

template <typename Rows>
uint32_t NextOfGroup(const Rows& rows, PrGroup group, uint32_t from)
{
    while (from < std::size(rows) && rows[from].group != group)
        ++from;
    return from;
}
}

const PrFlagDef* PrConstGetFlag(uint32_t row)
{
    return Row(FLAGS, row);
}

const PrEnumDef* PrConstGetEnum(uint32_t row)
{
    return Row(ENUMS, row);
}

const PrStringDef* PrConstGetString(uint32_t row)
{
    return Row(STRINGS, row);
}

const PrNumberDef* PrConstGetNumber(uint32_t row)
{
    return Row(NUMBERS, row);
}

const PrPlacementDef* PrConstGetPlacement(uint32_t row)
{
    return Row(PLACEMENTS, row);
}

uint32_t PrConstFindFlagById(uint32_t id)
{
    return FindById(FLAGS, id);
}

uint32_t PrConstFindNumberById(uint32_t id)
{
    return FindById(NUMBERS, id);
}

uint32_t PrConstFindPlacementById(uint32_t id)
{
    return FindById(PLACEMENTS, id);
}

uint32_t PrNextFlagOfGroup(PrGroup group, uint32_t from)
{
    return NextOfGroup(FLAGS, group, from);
}

uint32_t PrNextEnumOfGroup(PrGroup group, uint32_t from)
{
    return NextOfGroup(ENUMS, group, from);
}

uint32_t PrNextStringOfGroup(PrGroup group, uint32_t from)
{
    return NextOfGroup(STRINGS, group, from);
}

uint32_t PrNextNumberOfGroup(PrGroup group, uint32_t from)
{
    return NextOfGroup(NUMBERS, group, from);
}

uint32_t PrNextPlacementOfGroup(PrGroup group, uint32_t from)
{
    return NextOfGroup(PLACEMENTS, group, from);
}

uint32_t PrClampNumber(uint32_t row, uint32_t value)
{
    const PrNumberDef* number = PrConstGetNumber(row);
    return !number || (value >= number->least && value <= number->most) ? value : number->least;
}

uint32_t PrClampLanguage(uint32_t, uint32_t value)
{
    if (value > LAST_LANGUAGE && value != EXTRA_LANGUAGE)
        value = OsGetUserLanguage();
    return !g_prServices.isTextLanguage || g_prServices.isTextLanguage(value) ? value : 0;
}

uint32_t PrClampAudioLanguage(uint32_t, uint32_t value)
{
    if (!g_prServices.isAudioLanguage || g_prServices.isAudioLanguage(value))
        return value;
    return g_prServices.validateAudioLanguage ? g_prServices.validateAudioLanguage(OsGetUserLanguage()) : 0;
}

std::span<const PrValuePair> UiPrefValueList(uint32_t row)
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

uint32_t PrClientToStored(uint32_t row, uint32_t client)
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

uint32_t PrStoredToClient(uint32_t row, uint32_t stored)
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
