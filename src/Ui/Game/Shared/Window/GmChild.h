// The windows around the world, as the view knows them: each is one of its children.
//
// There is one view at a time (View/GmView.h). Without one, calls do nothing and answer none.
#pragma once

#include "Ui/Frame/Frame.h"

// The windows that the player opens and closes.
enum class GmWindow : uint32_t
{
#define GM_WINDOW(name, ...) name,
#include "Ui/Game/Shared/Window/GmWindowRows.inc"
    COUNT
};

// The other children of the view.
enum class GmChild : uint32_t
{
    ANIMATION_MONITOR,
    CINEMATIC_EFFECTS,
    CREDITS,
    CREDITS_BY_REQUEST,
    ERROR_TEXT,
    PARTY_ERROR,
    PERFORMANCE,
    QUEST_COMPLETE,
    SCREEN_FLASH,
    BANNER,
    LINE_UP,
    BOOK,     // from here on, all are hidden while a scene plays
    WORLD_MAP,
    BUNDLE,     // from here on, all are hidden while the world map covers the screen
    CHAT,
    COMPASS,
    DAMAGE_MONITOR,
    DEV_SOUND,
    DEV_TEXT,
    EFFECTS,
    DISTRICT,
    DOWNLOAD_STATUS,
    LEVEL_PROGRESS,
    CONFIRM_DROP,
    CONFIRM_EQUIP,
    CONFIRM_MOVE,
    CONFIRM_SPLIT,
    MISSION_PROGRESS,
    MISSION_STATUS,
    OBSERVE_AUTO,
    OBSERVER_NOTICE,
    PARTY,
    REDIRECT,
    CONFIRM_TRADE_DROP,
    SPEECH,
    SPEECH_2,
    BLURB,
    HINT,
    NOTICE,
    UNLOCK,
    CONFIRM_SALVAGE,
    CONFIRM_SALVAGE_2,
    SCORE_SUMMARY,
    SKILL_BAR,
    SKILL_MONITOR,
    SKILL_UPKEEP,
    SKILL_WARMUP,
    SPLIT_GOLD,
    SPLIT_DROP,
    SPLIT_MOVE,
    ENERGY,
    HEALTH,
    START_MENU,
    TARGET,
    TRADE_BUTTON,
    WEAPON_BAR,
    FIRST_WINDOW,                                                     // GmWindow
    FIRST_START_BUTTON = FIRST_WINDOW + uint32_t(GmWindow::COUNT)     // entries of the start menu
};

enum GmStartEntry : uint32_t
{
#define GM_START(name, ...) GM_START_##name,
#include "Ui/Game/Shared/Window/GmStartRows.inc"
    GM_START_ENTRIES
};

constexpr uint32_t GmChildId(GmWindow window)
{
    return uint32_t(GmChild::FIRST_WINDOW) + uint32_t(window);
}

FrameId GmViewGetFrame();
void GmViewSetFrame(FrameId view);     // a new one, in which nothing is hidden
FrameId GmViewFind(GmChild child);

// A child is seen while no reason hides it.
enum class GmHiddenBy : uint32_t
{
    GAME,          // the window itself or its owner
    SCENE,         // all of the interface
    WORLD_MAP,     // that covers the screen
    PLACEMENT      // the player wants it closed
};
void GmViewShow(GmChild child, bool isShown, GmHiddenBy reason = GmHiddenBy::GAME);
void GmViewShowFrom(GmChild first, bool isShown, GmHiddenBy reason);     // that one and all behind it
bool GmViewIsHidden(GmChild child, GmHiddenBy reason);
bool GmViewIsHidden(GmChild child);     // for whatever reason
