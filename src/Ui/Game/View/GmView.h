// What the player looks at while playing: the world, and over it the windows of the game.
//
// There is one view at a time, made anew for each map. Without one, calls do nothing and answer none.
#pragma once

#include "Ui/Frame/Frame.h"

struct GmViewParam
{
    bool opensWithScene = false;     // the map begins with a cinematic
};
extern const FrClass GmViewProc;

// The windows that the player opens and closes, in the order of their children.
enum class GmWindow : uint32_t
{
    AGENT_COMMANDER,     // and those of six more heroes
    ANNOUNCEMENT = AGENT_COMMANDER + 7,
    ATTRIBUTES,
    AUTO_TOURNAMENT,
    DECK_BUILDER,
    DYE,
    FEAT_BOARD,
    FRIENDS,
    GUILD,
    HAIR_STYLE,
    HELP_GUIDE,
    INVENTORY,
    INVENTORY_ACCOUNT,
    INVENTORY_AGGREGATE,
    INVENTORY_AUXILIARY,
    EQUIPMENT_SETS,
    ITEM_UPGRADE,
    MAP,
    MERCENARY_ROSTER,
    NPC_INTERACT,
    OBSERVE_SELECT,
    PARTY_BATTLE,
    PARTY_MINIONS,
    PARTY_SEARCH,
    PET_COMMANDER,
    PET_COMMANDER_HERO,     // and those of six more heroes
    PVP_ITEM_CREATE = PET_COMMANDER_HERO + 7,
    QUEST,
    SALVAGE,
    SCORE_CHART,
    SELECT_MISSION,
    SKILL_CAPTURE,
    SKILL_PLACE,
    SKILL_TOME,
    TEMPLATE_CODE_EQUIPMENT,
    TEMPLATE_CODE_SKILLS,
    TEMPLATE_LOAD_EQUIPMENT,
    TEMPLATE_LOAD_SKILLS,
    TEMPLATE_MANAGE,
    TEMPLATE_SAVE_EQUIPMENT,
    TEMPLATE_SAVE_SKILLS,
    TRADE,
    VENDOR,
    MERCHANT,
    VOTE,
    COUNT
};
static_assert(uint32_t(GmWindow::COUNT) == 57);

// The other children of the view. Tags have numbers above these.
enum class GmChild : uint32_t
{
    ANIMATION_MONITOR = 0,
    CINEMATIC_EFFECTS = 1,
    CREDITS = 2,
    CREDITS_BY_REQUEST = 3,
    ERROR_TEXT = 4,
    PARTY_ERROR = 6,
    PERFORMANCE = 7,
    QUEST_COMPLETE = 8,
    SCREEN_FLASH = 9,
    BOOK = 10,
    BUNDLE = 11,
    CHAT = 12,
    COMPASS = 13,
    DAMAGE_MONITOR = 14,
    DEV_SOUND = 15,
    DEV_TEXT = 16,
    FIRST_WINDOW = 17,     // GmWindow
    EFFECTS = 74,
    DISTRICT = 75,
    DOWNLOAD_STATUS = 76,
    LEVEL_PROGRESS = 78,
    CONFIRM_DROP = 79,
    CONFIRM_EQUIP = 80,
    CONFIRM_MOVE = 81,
    CONFIRM_SPLIT = 82,
    MISSION_PROGRESS = 83,
    MISSION_STATUS = 84,
    OBSERVE_AUTO = 85,
    OBSERVER_NOTICE = 86,
    OBSERVED_PARTIES = 87,
    PARTY = 88,
    REDIRECT = 89,
    CONFIRM_TRADE_DROP = 90,
    SPEECH = 91,
    SPEECH_2 = 92,
    BLURB = 93,
    HINT = 94,
    NOTICE = 95,
    UNLOCK = 96,
    CONFIRM_SALVAGE = 97,
    CONFIRM_SALVAGE_2 = 98,
    SCORE_SUMMARY = 99,
    SKILL_BAR = 100,
    SKILL_MONITOR = 101,
    SKILL_UPKEEP = 102,
    SKILL_WARMUP = 103,
    SPLIT_GOLD = 104,
    SPLIT_DROP = 105,
    SPLIT_MOVE = 106,
    ENERGY = 107,
    HEALTH = 108,
    START_MENU = 109,
    TARGET = 110,
    TRADE_BUTTON = 111,
    WEAPON_BAR = 112,
    FIRST_START_BUTTON = 113,
    WORLD_MAP = 132,
    OBSERVED_PARTY = 133,     // several may have it
    BANNER = 134,
    LINE_UP = 135,
    PROMOTION = 268
};

constexpr uint32_t GmChildId(GmWindow window)
{
    return uint32_t(GmChild::FIRST_WINDOW) + uint32_t(window);
}

// --- The player's windows ---

bool GmWindowExists(GmWindow window);     // whether there is one of the kind at all

// With a parameter, one that is open is made anew; else it only comes to the front.
FrameId GmWindowOpen(GmWindow window);
FrameId GmWindowOpen(GmWindow window, const FrParam& parameter);
void GmWindowToggle(GmWindow window);
void GmWindowClose(GmWindow window);
void GmWindowClosePersons();               // what people of the game have opened
void GmWindowCloseAll();                   // but a trade; those that object stay
FrameId GmWindowFind(GmWindow window);     // none while it is closed

// --- The view and its other children ---

FrameId GmViewGetFrame();
FrameId GmViewFind(GmChild child);
FrArea GmViewGetSize();     // empty before the first layout

// A child is seen while no reason hides it.
enum class GmHiddenBy : uint32_t
{
    GAME,          // the window itself or its owner
    SCENE,         // all of the interface
    WORLD_MAP,     // that covers the screen
    PLACEMENT      // the player wants it closed
};
void GmViewShow(GmChild child, bool isShown, GmHiddenBy reason = GmHiddenBy::GAME);
bool GmViewIsHidden(GmChild child, GmHiddenBy reason);
