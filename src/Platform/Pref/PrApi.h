// Preferences: everything that the client remembers between runs, by kind and name (PrRows.inc).
//
// Game thread only. A change is saved by itself a moment later, and at the latest when the client quits. Events tell of it
// (Events/PrefEvents.h).
#pragma once

#include "Platform/Pref/PrConst.h"

#include <cstdint>
#include <span>

struct MainStartRecord;

enum PrPlacementFlags : uint32_t
{
    PR_PLACEMENT_VISIBLE = 1,
    PR_PLACEMENT_DEFAULT = 2,     // nobody has moved the window yet
    PR_PLACEMENT_LEFT = 4,        // the edges that the window keeps its distance to
    PR_PLACEMENT_TOP = 8,
    PR_PLACEMENT_RIGHT = 0x10,
    PR_PLACEMENT_BOTTOM = 0x20,
};

// A window's place as it is stored.
struct PrWindowPlacement
{
    uint32_t flags;
    float left;
    float top;
    float right;
    float bottom;
};
static_assert(sizeof(PrWindowPlacement) == 20);

// A window's place as the frame system keeps it.
enum FrAnchorFlags : uint32_t
{
    FR_ANCHOR_DEFAULT = 1,
    FR_ANCHOR_LEFT = 2,
    FR_ANCHOR_BOTTOM = 4,
    FR_ANCHOR_RIGHT = 8,
    FR_ANCHOR_TOP = 0x10,
};

struct FrPlacementRecord
{
    uint32_t anchors;
    float left;
    float bottom;
    float right;
    float top;
};

// What the preferences need of the layers above. Each of these registers its own procedures before PrInitialize;
// what is null is left out.
struct PrServices
{
    // the frame system
    void (*setKeyMap)(uint32_t count, const uint32_t* keys);
    // texts and constants
    bool (*isTextLanguage)(uint32_t language);
    bool (*isAudioLanguage)(uint32_t language);
    uint32_t (*validateAudioLanguage)(uint32_t language);
    uint32_t (*districtLanguage)(uint32_t region, uint32_t language);
    const uint32_t* (*defaultKeyMap)();     // PR_KEY_COUNT entries below 256
    uint32_t actionEnd;                     // behind the last action that keys can be bound to
    // the connections to the servers; what stores a record tells whether it is on its way
    int32_t (*accountRegion)();
    bool (*storeAccountSettings)(uint32_t size, const void* data);
    bool (*sendCharacterPrefs)(uint32_t size, const void* data);
    // the graphics device: settings of the active one, and what the default interface can do
    uint32_t (*deviceSetting)(uint32_t kind);
    void (*queryDevice)(uint32_t* capabilities, uint32_t* videoMemory);
};
extern PrServices g_prServices;

void PrInitialize();

// An account has logged in, and its stored record comes next: what the servers keep goes back to its defaults, unsaved
// changes of the last account included.
void PrResetOnLogin();

// Another character comes next, existing or new, and begins with the defaults instead of what the last one had.
void PrResetCharacter();

// Records as the servers hand them back.
void PrLoadAccountRecord(uint32_t size, const void* data);
void PrLoadCharacterRecord(uint32_t size, const void* data);

// Whoever was told the account's settings may have lost them: they are saved like a change.
void PrSaveAccountAgain();

// Saves at once whatever has changed; the quit handler calls it while the connections still live.
void PrSaveChanges();

// 0 or null before PrInitialize.
uint32_t PrGetFlag(PrFlag row);
uint32_t PrGetNumber(PrNumber row);
int32_t PrGetEnum(PrEnum row);
const char16_t* PrGetString(PrString row);     // valid until it changes
void PrGetWindowPlacement(PrWindow row, PrWindowPlacement* placement);
bool PrIsWindowVisible(PrWindow row);
bool PrIsWindowPlacementDefault(PrWindow row);
const uint32_t* PrGetKeyMap();     // PR_KEY_COUNT entries

void PrSetFlag(PrFlag row, uint32_t value);
void PrSetNumber(PrNumber row, uint32_t value);
void PrSetEnum(PrEnum row, int32_t value);     // the value, not its index
void PrSetString(PrString row, const char16_t* text);
void PrSetWindowPlacement(PrWindow row, const PrWindowPlacement& placement);
void PrSetWindowVisible(PrWindow row, bool visible);
void PrResetWindowPlacement(PrWindow row);
void PrSetKeyMap(uint32_t count, const uint32_t* keys);

// Placements are equal when their flags and their rounded edges are.
bool PrWindowPlacementEqual(const PrWindowPlacement& a, const PrWindowPlacement& b);
void PrWindowPlacementToFrame(const PrWindowPlacement& placement, FrPlacementRecord* frame);
// Keeps the visible bit that is stored for the row.
void PrWindowPlacementFromFrame(PrWindow row, const FrPlacementRecord& frame, PrWindowPlacement* placement);

// The edges that a window of that place should keep its distance to, as FrAnchorFlags.
struct PrPoint
{
    float x;
    float y;
};
uint32_t PrChooseAnchors(PrPoint position, PrPoint size, PrPoint parentSize);

// 0 no filter to 3 the strictest, which some regions prescribe; 0 to 2 can be set.
uint32_t PrGetChatFilterLevel();
void PrSetChatFilterLevel(uint32_t level);

// What suits the graphics device: the active one, or what the default interface reports.
struct PrRecommendedGraphics
{
    uint32_t extra;     // shown by the options, stored nowhere
    uint32_t postProcess;
    uint32_t reflections;
    uint32_t shadowQuality;
    uint32_t terrainQuality;
    uint32_t textureLod;
};
PrRecommendedGraphics PrGetRecommendedGraphics(bool useActiveDevice);

// Whether a stored district can be restored.
bool UiIsDistrictRegionValid(int32_t region);
bool UiIsDistrictLanguageValid(uint32_t language, uint32_t region);

// The user interface's own copy of the start record.
MainStartRecord* UiGetStartRecord();
