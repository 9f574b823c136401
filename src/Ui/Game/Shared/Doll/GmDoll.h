// A character in a window: it stands before a camera that turns round it, comes closer, or looks at what matters.
//
// Whoever shows an agent of the game takes GmAgentDollProc, which dresses this one. The doll can also be pushed on frames of
// other classes. What it shows is built once, before it is drawn.
#pragma once

#include "Model/CpsApi.h"
#include "Ui/Frame/Frame.h"

#include <numbers>
#include <optional>

extern const FrClass GmDollProc;

enum GmDollStyle : uint32_t
{
    GM_DOLL_BACKDROP = 0x400,
    GM_DOLL_HALF_DETAIL = 0x800,     // for small ones
    GM_DOLL_ONE_HEIGHT = 0x1000,     // everybody is as tall
    GM_DOLL_CREATION = 0x4000,       // moves as on the screens before the game
    GM_DOLL_BARE = 0x8000            // wears nothing
};

// What the camera looks at.
enum class GmDollPreset : uint32_t
{
    CHEST_NEAR,
    CHEST_FRONT,     // turns there, too
    UPPER_BODY,
    HEAD,
    HEAD_NEAR,
    HAIR,     // from above
    WHOLE,
    MAIN_HAND,
    OFF_HAND,
    CHEST,
    LEGS,
    HELMET,
    FEET,
    GLOVES,
    NONE
};

constexpr uint32_t GM_DOLL_HIDE_ALL = 0xFFFFFFFF;

enum GmDollHide : uint32_t     // what the player doesn't want to be seen
{
    GM_DOLL_HIDE_EMBLEM = 0x1,
    GM_DOLL_HIDE_HELMET = 0x2,
    GM_DOLL_HIDE_COSTUME = 0x4,
    GM_DOLL_HIDE_COSTUME_HEAD = 0x8
};

constexpr float GM_DOLL_FRONT = std::numbers::pi_v<float> / 2;

struct GmDollMouse
{
    bool turns = true;                          // a held button turns the character
    bool hasCursor = false;                     // that tells so
    GmDollPreset zoom = GmDollPreset::NONE;     // what the wheel comes closer to
};

// Backdrops of portraits: slate, and brass for the chosen one.
constexpr uint32_t GM_PORTRAIT_COLOR = 0xFF323B46, GM_PORTRAIT_CHOSEN_COLOR = 0xFFB58F4E;

FR_MESSAGE(64, GmDollHoldMsg, float seconds;);                      // before it begins to move
FR_MESSAGE(65, GmDollAppearanceMsg, uint32_t appearance;);          // a character's data word; 0: the usual one
FR_MESSAGE(66, GmDollColorMsg, uint32_t color; bool isAtOnce;);     // of the backdrop
FR_MESSAGE(67, GmDollHiddenPartsMsg, uint32_t parts;);              // a bit for each component
FR_MESSAGE(68, GmDollCompositeMsg, HComposite composite;
           HModel model;);     // in place of the appearance; null: no longer
FR_MESSAGE(69, GmDollFarCompositeMsg, HComposite composite; HModel model;);     // seen from afar ever after
FR_MESSAGE(70, GmDollItemMsg, ItemId item; uint32_t slot; uint32_t dye;);
FR_MESSAGE_LIKE(71, GmDollMouseMsg, GmDollMouse);
FR_MESSAGE(73, GmDollEmblemMsg, std::optional<EmblemDesign> design;);
FR_MESSAGE(74, GmDollEmblemColorMsg, uint32_t teamColor;);
FR_MESSAGE(75, GmDollHideMsg, uint32_t clear, set;);     // GmDollHide
FR_MESSAGE(76, GmDollFocusMsg, GmDollPreset preset; bool isAtOnce;
           std::optional<float> side = {};);     // from which one looks, in radians; else as it was
FR_MESSAGE(77, GmDollComponentMsg, uint32_t composite, dyeSet, color;);

// To the parent.
FR_MESSAGE_LIKE(6, GmDollPressed, FrMouse);
FR_MESSAGE(7, GmDollHovered, bool isOver;);
