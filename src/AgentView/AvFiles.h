// The files of the archive that the view of agents shows by itself. Content is made from this list.
#pragma once

#include "Base/rtl/Ids.h"

// --- Effects on characters ---

constexpr FileId FILE_ARROW{8502};      // in the hand, before it is shot
constexpr FileId FILE_BOLT{424916};     // what rods and staffs throw
constexpr FileId FILE_HEALED{9185};
constexpr FileId FILE_ENERGY_CHANGED = FILE_HEALED;
constexpr FileId FILE_HURT{9182};
constexpr FileId FILE_LEVEL{9190};
constexpr FileId FILE_CAST_END{22223};
constexpr FileId FILE_IMPACTS[] = {FileId{9172}, FileId{284021}, FileId{80843}};     // blow, parried, critical
constexpr FileId FILE_PROFESSION_GESTURES[] = {FileId{352171}, FileId{352174}};      // little and much
constexpr FileId FILE_GESTURES[] = {FileId{143808}, FileId{143811}, FileId{151825}, FileId{157995}, FileId{345363}};
constexpr FileId FILE_GESTURE_LEVELS[] = {FileId{344776}, FileId{344787}, FileId{344798}, FileId{344801},
                                          FileId{344804}, FileId{344807}, FileId{344810}, FileId{344813},
                                          FileId{344816}, FileId{344819}, FileId{344822}, FileId{344825}};

// --- What hangs on characters, or lies under them ---

constexpr FileId FILE_STATE_LINK{195371};
constexpr FileId FILE_MAP_TYPE_LINK{14930};     // what players have on some maps
// While a character shows off, by its profession; the first for those without one.
constexpr FileId FILE_GESTURE_AURAS[] = {FileId{144780}, FileId{144781}, FileId{144782}, FileId{144780},
                                         FileId{144779}, FileId{144776}, FileId{175338}, FileId{175337},
                                         FileId{175343}, FileId{275022}, FileId{275021}};
constexpr FileId FILE_GESTURE_WEAPONS[] = {FileId{272495}, FileId{272500}};     // professions 9, 10
constexpr FileId FILE_SPIRITS[][2] = {{FileId{193187}, FileId{193192}},
                                      {FileId{193193}, FileId{193194}}};     // 7 and 8, by sex
// Shown in the hands in place of weapons, as a character's state says.
constexpr FileId FILE_HELD_SPEAR{369360}, FILE_HELD_SWORD{369359}, FILE_HELD_SHIELD{369356}, FILE_HELD_FIST{14392},
    FILE_HELD_ORB{175885}, FILE_HELD_SECOND_AXE{230701};

constexpr FileId FILE_SPLASHES[] = {FILE_ID_NONE, FileId{43043}, FileId{74047},
                                    FILE_ID_NONE};     // by the kind of water
constexpr FileId FILE_RIPPLES[] = {FILE_ID_NONE, FileId{42631}, FileId{74046}, FileId{143790}};

constexpr FileId FILE_HEALTH_BAR{95099};     // rows of 32 pixels: two frames, full, empty
constexpr FileId FILE_TARGET_MARKER{104587};
constexpr FileId FILE_BLOB_SHADOW{9087};
constexpr FileId FILE_FOOTPRINTS{87548}, FILE_LIT_FOOTPRINTS{191423};     // 4 x 2 of them
constexpr FileId FILE_DUST{9167}, FILE_DUST_SNOW{51367}, FILE_DUST_SAND{74041}, FILE_DUST_ASH{153614};     // of steps

// --- Marks on the ground ---

constexpr FileId FILE_ENEMY_RING{430000}, FILE_RING{430001};
constexpr FileId FILE_GROUND_MARKER{424900};     // where the player clicked
constexpr FileId FILE_FLAGS[] = {FileId{424902}, FileId{424904}, FileId{424906}, FileId{424908}};

// --- Items on the ground ---

constexpr FileId FILE_ITEM_CARRIER{84584};     // moves as whatever falls does, and carries it
constexpr FileId FILE_ITEM_GLINT{23098};
