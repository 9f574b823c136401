// The table of all preferences: what kind each is, who keeps it, and how its value is bounded.
//
// Callers name a preference by its row; stored records name it by its id, so rows may be added without harm to what is
// stored. Rows and ids never change their meaning.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

// Who keeps a preference.
enum class PrGroup : uint32_t
{
    ACCOUNT,       // the authentication server
    CHARACTER,     // the game server
    LOCAL,         // this computer, in the data archive
};
constexpr uint32_t PR_GROUP_COUNT = 3;

constexpr uint32_t PR_FLAG_COUNT = 83;
constexpr uint32_t PR_ENUM_COUNT = 7;
constexpr uint32_t PR_STRING_COUNT = 3;
constexpr uint32_t PR_NUMBER_COUNT = 36;
constexpr uint32_t PR_PLACEMENT_COUNT = 101;
constexpr uint32_t PR_KEY_COUNT = 117;         // entries of the key remap table
constexpr uint32_t PR_STRING_LENGTH = 256;     // characters, the terminator included

// Rows of the flag table. Those that no module reads by name are numbers only.
enum PrFlag : uint32_t
{
    PR_FLAG_CHAT_FILTER_FULL = 2,     // with the next one: PrGetChatFilterLevel
    PR_FLAG_CHAT_FILTER_OFF = 3,
    PR_FLAG_HIDE_CHANNEL_0 = 4,
    PR_FLAG_HIDE_CHANNEL_6 = 6,
    PR_FLAG_HIDE_CHANNEL_9 = 7,
    PR_FLAG_HIDE_CHANNEL_3 = 8,
    PR_FLAG_HIDE_CHANNELS_1_AND_11 = 9,
    PR_FLAG_HIDE_CHANNEL_12 = 10,
    PR_FLAG_DECK_ATTRIBUTES_OPEN = 11,
    PR_FLAG_DECK_LIST_MODE = 12,
    PR_FLAG_WEAPON_SET_1 = 13,     // to 16: the four check boxes of the equipment sets
    PR_FLAG_WEAPON_SET_2 = 14,
    PR_FLAG_WEAPON_SET_3 = 15,
    PR_FLAG_WEAPON_SET_4 = 16,
    PR_FLAG_FLOATER_SKILL_TEXT = 17,
    PR_FLAG_KOREAN_RATINGS = 18,
    PR_FLAG_AUDIO_MATCHES_TEXT = 19,
    PR_FLAG_AUTO_HIDE_UI = 20,
    PR_FLAG_MOUSE_ACTION = 21,
    PR_FLAG_MOUSE_INVERT = 22,
    PR_FLAG_MOUSE_WALK = 23,
    PR_FLAG_DIRECTOR_CAMERA = 24,
    PR_FLAG_PARTY_WINDOW = 36,
    PR_FLAG_OFFER_CONCISE_TEXT = 37,
    PR_FLAG_PARTY_SEARCH = 43,
    PR_FLAG_POST_PROCESS = 44,
    PR_FLAG_REMEMBER_EMAIL = 45,
    PR_FLAG_WINDOWED = 46,
    PR_FLAG_CHAT_HINT = 47,
    PR_FLAG_INVENTORY_HINT = 48,
    PR_FLAG_LEVEL_UP_NOTICE = 49,
    PR_FLAG_CONCISE_SKILL_TEXT = 50,
    PR_FLAG_NO_EFFECT_TIPS = 51,
    PR_FLAG_NO_SKILL_BAR_TIPS = 52,
    PR_FLAG_SKILL_LIST_FILTER = 53,
    PR_FLAG_SOUND_EAX = 54,
    PR_FLAG_SOUND_GLOBAL_FOCUS = 55,
    PR_FLAG_SOUND_HARDWARE_3D = 56,
    PR_FLAG_AUTO_TARGET_COMBAT = 57,
    PR_FLAG_AUTO_TARGET_OTHER = 58,
    PR_FLAG_TARGET_HIGHLIGHT = 59,
    PR_FLAG_NAME_TAGS_STAY = 60,
    PR_FLAG_VERTICAL_SYNC = 65,
    PR_FLAG_DOUBLE_TAP = 66,
    PR_FLAG_WARN_ON_URL = 67,
    PR_FLAG_WARN_ON_WIKI = 68,
    PR_FLAG_ESCAPE_KEEPS_WINDOWS = 69,
    PR_FLAG_WORLD_MAP = 70,
    PR_FLAG_MARKET_DELIST_WARNING = 71,
    PR_FLAG_MARKET_OVERDRAFT_WARNING = 72,
    PR_FLAG_SEALED_0 = 73,     // to 77
    PR_FLAG_SOUND_OPTIMIZE_STEREO = 78,
    PR_FLAG_PORTAL_AUTH = 80,
    PR_FLAG_DISABLE_PORTAL = 81,
    PR_FLAG_FULL_CHARACTER_DETAIL = 82,
    PR_FLAG_NONE = PR_FLAG_COUNT,
};

enum PrEnum : uint32_t
{
    PR_ENUM_CHAR_SORT_ORDER,
    PR_ENUM_MULTI_SAMPLE,
    PR_ENUM_REFLECTIONS,
    PR_ENUM_SHADER_QUALITY,
    PR_ENUM_SHADOW_QUALITY,
    PR_ENUM_TERRAIN_QUALITY,
    PR_ENUM_UI_SCALE,
};

enum PrString : uint32_t
{
    PR_STRING_EMAIL,
    PR_STRING_SLOT_ORDER,
    PR_STRING_SECURITY_CHARACTER,
};

enum PrNumber : uint32_t
{
    PR_NUMBER_TOURNAMENT_SORT,
    PR_NUMBER_CHAT_STATE,
    PR_NUMBER_CHAT_TAB,
    PR_NUMBER_DISTRICT_LANGUAGE,
    PR_NUMBER_DISTRICT_REGION,
    PR_NUMBER_HOME_DISTRICT_LANGUAGE,
    PR_NUMBER_HOME_DISTRICT_REGION,
    PR_NUMBER_FLOATER_SCALE,
    PR_NUMBER_FULLSCREEN_GAMMA,
    PR_NUMBER_INVENTORY_BAG,
    PR_NUMBER_LANGUAGE,
    PR_NUMBER_LANGUAGE_AUDIO,
    PR_NUMBER_LAST_DEVICE,
    PR_NUMBER_REFRESH,
    PR_NUMBER_SCREEN_SIZE_X,
    PR_NUMBER_SCREEN_SIZE_Y,
    PR_NUMBER_SKILL_LIST_RARITY,
    PR_NUMBER_SKILL_LIST_SORT,
    PR_NUMBER_SKILL_LIST_VIEW,
    PR_NUMBER_SOUND_QUALITY,
    PR_NUMBER_STORAGE_PAGE,
    PR_NUMBER_TERRITORY,
    PR_NUMBER_TEXTURE_LOD,
    PR_NUMBER_TEXTURE_FILTER,
    PR_NUMBER_VOLUME_BACKGROUND,
    PR_NUMBER_VOLUME_DIALOG,
    PR_NUMBER_VOLUME_EFFECT,
    PR_NUMBER_VOLUME_MUSIC,
    PR_NUMBER_VOLUME_UI,
    PR_NUMBER_VOTE,
    PR_NUMBER_WINDOW_X,
    PR_NUMBER_WINDOW_Y,
    PR_NUMBER_WINDOW_WIDTH,
    PR_NUMBER_WINDOW_HEIGHT,
    PR_NUMBER_SEALED_SEED,
    PR_NUMBER_SEALED_COUNT,
};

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
    uint32_t (*clamp)(uint32_t row, uint32_t value);
    uint32_t least;     // the range of PrClampNumber
    uint32_t most;
    uint32_t byDefault;
    std::span<const PrValuePair> (*valueList)(uint32_t row);
};

struct PrPlacementDef
{
    uint32_t id;
    PrGroup group;
    bool visibleByDefault;
};

// Null for a row past the table.
const PrFlagDef* PrConstGetFlag(uint32_t row);
const PrEnumDef* PrConstGetEnum(uint32_t row);
const PrStringDef* PrConstGetString(uint32_t row);
const PrNumberDef* PrConstGetNumber(uint32_t row);
const PrPlacementDef* PrConstGetPlacement(uint32_t row);

// The row that carries a storage id; the table's row count when none does.
uint32_t PrConstFindFlagById(uint32_t id);
uint32_t PrConstFindNumberById(uint32_t id);
uint32_t PrConstFindPlacementById(uint32_t id);

// The first row of a group at or after the given one; the table's row count at the end.
uint32_t PrNextFlagOfGroup(PrGroup group, uint32_t from);
uint32_t PrNextEnumOfGroup(PrGroup group, uint32_t from);
uint32_t PrNextStringOfGroup(PrGroup group, uint32_t from);
uint32_t PrNextNumberOfGroup(PrGroup group, uint32_t from);
uint32_t PrNextPlacementOfGroup(PrGroup group, uint32_t from);

// The value to store for a number row. Above its range a value becomes the lower bound, not the upper one.
uint32_t PrClampNumber(uint32_t row, uint32_t value);
uint32_t PrClampLanguage(uint32_t row, uint32_t value);
uint32_t PrClampAudioLanguage(uint32_t row, uint32_t value);

// The codings of a number row; empty for a row with only one.
std::span<const PrValuePair> UiPrefValueList(uint32_t row);
uint32_t PrClientToStored(uint32_t row, uint32_t client);
uint32_t PrStoredToClient(uint32_t row, uint32_t stored);     // the first pair's value for an unknown code

// The index of the first choice with that value; 0 when there is none.
uint32_t PrFindChoice(const PrEnumDef& choice, int32_t value);
