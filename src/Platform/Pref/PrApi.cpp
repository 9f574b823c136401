#include "Platform/Pref/PrApi.h"

#include "Base/Error/Check.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Math.h"
#include "Base/rtl/Str.h"
#include "Base/rtl/Time.h"
#include "Events/GameShow.h"
#include "Events/PrefEvents.h"
#include "Messages/AccountRegion.h"
#include "Platform/Evt/EvtApi.h"
#include "Platform/Main/MainCli.h"
#include "Platform/Os/OsUrl.h"
#include "Platform/Pref/PrInt.h"

#include <algorithm>
#include <cmath>

constinit PrServices g_prServices{};

namespace
{
// How long after a change its group is saved, in milliseconds.
enum PrSaveDelay : uint32_t
{
    SAVE_SOON = 3000,
    SAVE_LATER = 120000,     // windows are moved often
};

constexpr uint32_t NOT_PENDING = ~0u;

struct GroupState
{
    bool dirty = false;
    TimeMs firstChange = 0;     // since the last save
    uint32_t pending = NOT_PENDING;
};

struct Preferences
{
    bool loaded = false;
    uint32_t flags[PR_FLAG_COUNT];
    uint32_t numbers[PR_NUMBER_COUNT];
    uint32_t storedCodes[PR_NUMBER_COUNT];     // of the numbers, as records hold them
    uint32_t choices[PR_ENUM_COUNT];           // indexes
    char16_t strings[PR_STRING_COUNT][PR_STRING_LENGTH];
    PrWindowPlacement placements[PR_WINDOW_COUNT];
    uint32_t keys[PR_KEY_COUNT];
    GroupState groups[PR_GROUP_COUNT];
};

constinit Preferences s_pr{};

bool IsRow(uint32_t row, uint32_t count)
{
    return ED_CHECK(s_pr.loaded) && ED_CHECK(row < count);
}

// ------------------------------------------------------------------------------------------------ saving

GroupState& StateOf(PrGroup group)
{
    return s_pr.groups[static_cast<uint32_t>(group)];
}

void PrMarkDirty(PrGroup group, PrSaveDelay delay);

// What nobody takes now, such as what a new character has before it is in the world, is saved later.
void SaveGroup(PrGroup group)
{
    if (!StateOf(group).dirty)
        return;
    bool isSaved = true;
    if (group == PrGroup::LOCAL)
        PrSaveLocalProfile();
    else
        isSaved = PrDataSave(group);
    StateOf(group) = {};
    if (!isSaved)
        PrMarkDirty(group, SAVE_SOON);
}

void OnSaveTimer(uintptr_t group, float)
{
    SaveGroup(static_cast<PrGroup>(group));
}

void RemoveTimer(PrGroup group)
{
    if (StateOf(group).pending != NOT_PENDING)
        EvtTimerRemove(OnSaveTimer, static_cast<uintptr_t>(group));
}

void MarkSaved(PrGroup group)
{
    RemoveTimer(group);
    StateOf(group) = {};
}

// The group is saved after the delay that was pending or the rest of this change's own, whichever is shorter.
void PrMarkDirty(PrGroup group, PrSaveDelay delay)
{
    // A playback leaves this computer's preferences alone. What it tells the servers reaches nobody, but has its place among
    // the requests, whose numbers the recorded answers name.
    if (group == PrGroup::LOCAL && EvtIsPlayback())
        return;
    GroupState& state = StateOf(group);
    const TimeMs now = TimeGetMs();
    if (!state.dirty)
        state.firstChange = now;
    const uint32_t elapsed = now - state.firstChange;
    const uint32_t remaining = elapsed < delay ? delay - elapsed : 0;
    RemoveTimer(group);
    state.pending = std::min(state.pending, remaining);
    state.dirty = true;
    EvtTimerAdd(OnSaveTimer, static_cast<uintptr_t>(group), static_cast<float>(state.pending) * 0.001f);
}

void ChangeDone(PrGroup group, PrSave save, PrSaveDelay delay = SAVE_SOON)
{
    if (save == PrSave::YES)
        PrMarkDirty(group, delay);
}

// ------------------------------------------------------------------------------------------------ defaults

void ResetPlacements()
{
    for (PrWindow row{}; row < PR_WINDOW_COUNT; ++row)
        PrStorePlacement(row, PrGetDefaultPlacement(row), PrSave::NO);
}

void ResetFlags(PrGroup group)
{
    for (PrFlag row{}; (row = PrNextFlagOfGroup(group, row)) < PR_FLAG_COUNT; ++row)
        if (const PrFlagDefault value = PrConstGetFlag(row)->byDefault;
            value != PrFlagDefault::NONE || group != PrGroup::LOCAL)     // what another player has chosen
            PrStoreFlag(row, value == PrFlagDefault::ON, PrSave::NO);
}

// What the servers keep for an account.
void ResetServerGroups()
{
    ResetFlags(PrGroup::ACCOUNT);
    PrStoreString(PR_STRING_SLOT_ORDER, u"", PrSave::NO);
    for (PrNumber row{}; row < PR_NUMBER_COUNT; ++row)
        if (PrConstGetNumber(row)->valueList)
            PrStoreNumber(row, PrConstGetNumber(row)->byDefault, PrSave::NO);
    PrStoreKeyMap(PrGetDefaultKeyMap(), PrSave::NO);
    ResetFlags(PrGroup::CHARACTER);
}

void ResetChoice(PrEnum row, int32_t value)
{
    PrStoreChoice(row, PrFindChoice(*PrConstGetEnum(row), value), PrSave::NO);
}

void ResetOthers()
{
    for (PrNumber row{}; row < PR_NUMBER_COUNT; ++row)
        if (!PrConstGetNumber(row)->valueList)
            PrStoreNumber(row, PrConstGetNumber(row)->byDefault, PrSave::NO);
    PrStoreNumber(PR_NUMBER_LANGUAGE, OsGetUserLanguage(), PrSave::NO);
    PrStoreNumber(PR_NUMBER_LANGUAGE_AUDIO, OsGetUserLanguage(), PrSave::NO);
    ResetFlags(PrGroup::LOCAL);
    for (PrEnum row{}; row < PR_ENUM_COUNT; ++row)
        ResetChoice(row, PrConstGetEnum(row)->byDefault);

    const PrRecommendedGraphics graphics = PrGetRecommendedGraphics(false);
    PrStoreFlag(PR_FLAG_POST_PROCESS, graphics.postProcess, PrSave::NO);
    PrStoreNumber(PR_NUMBER_TEXTURE_LOD, graphics.textureLod, PrSave::NO);
    ResetChoice(PR_ENUM_REFLECTIONS, static_cast<int32_t>(graphics.reflections));
    ResetChoice(PR_ENUM_SHADOW_QUALITY, static_cast<int32_t>(graphics.shadowQuality));
    ResetChoice(PR_ENUM_TERRAIN_QUALITY, static_cast<int32_t>(graphics.terrainQuality));
}

// The flags of the two forms of a placement that mean the same.
constexpr struct
{
    uint32_t frame;
    uint32_t stored;
} ANCHORS[] = {
    {FR_ANCHOR_DEFAULT, PR_PLACEMENT_DEFAULT}, {FR_ANCHOR_LEFT, PR_PLACEMENT_LEFT},
    {FR_ANCHOR_BOTTOM, PR_PLACEMENT_BOTTOM},   {FR_ANCHOR_RIGHT, PR_PLACEMENT_RIGHT},
    {FR_ANCHOR_TOP, PR_PLACEMENT_TOP},
};

// One axis of PrChooseAnchors: the flag of the nearer edge, or 0 for a window that is rather centred.
uint32_t ChooseAnchor(float position, float size, float parentSize, uint32_t nearFlag, uint32_t farFlag)
{
    const float toNear = std::fabs(position);
    const float toFar = std::fabs(position + size - parentSize);
    const float toCentre = std::fabs(position + size / 2 - parentSize / 2);
    if (toCentre < std::min(toNear, toFar))
        return 0;
    return toFar >= toNear ? nearFlag : farFlag;
}
}

// ------------------------------------------------------------------------------------------------ storing

void PrStoreFlag(PrFlag row, uint32_t value, PrSave save)
{
    if ((s_pr.flags[row] != 0) == (value != 0))
        return;
    s_pr.flags[row] = value;
    ChangeDone(PrConstGetFlag(row)->group, save);
    GameShow(FlagChanged{row, value});
}

void PrStoreNumber(PrNumber row, uint32_t value, PrSave save)
{
    const PrNumberDef& number = *PrConstGetNumber(row);
    if (number.clamp)
        value = number.clamp(row, value);
    if (s_pr.numbers[row] == value)
        return;
    s_pr.numbers[row] = value;
    s_pr.storedCodes[row] = PrClientToStored(row, value);
    ChangeDone(number.group, save);
}

void PrStoreChoice(PrEnum row, uint32_t index, PrSave save)
{
    const PrEnumDef& choice = *PrConstGetEnum(row);
    if (index >= choice.choices.size())
        index = 0;
    if (s_pr.choices[row] == index)
        return;
    s_pr.choices[row] = index;
    ChangeDone(choice.group, save);
}

void PrStoreString(PrString row, const char16_t* text, PrSave save)
{
    const PrStringDef& string = *PrConstGetString(row);
    char16_t work[PR_STRING_LENGTH];
    if (string.filter)
        text = string.filter(text, PR_STRING_LENGTH, work);
    const char16_t* held = s_pr.strings[row];
    if ((string.caseSensitive ? StrCompareW(held, text) : StrCompareIW(held, text)) == 0)
        return;
    StrCopyW(s_pr.strings[row], text, PR_STRING_LENGTH);
    ChangeDone(string.group, save);
}

void PrStorePlacement(PrWindow row, const PrWindowPlacement& placement, PrSave save)
{
    if (PrWindowPlacementEqual(s_pr.placements[row], placement))
        return;
    s_pr.placements[row] = placement;
    ChangeDone(PrConstGetPlacement(row)->group, save, SAVE_LATER);
    GameShow(PlacementChanged{row, &s_pr.placements[row]});
}

void PrStoreKeyMap(const uint32_t* keys, PrSave save)
{
    if (std::equal(keys, keys + PR_KEY_COUNT, s_pr.keys))
        return;
    std::copy_n(keys, PR_KEY_COUNT, s_pr.keys);
    ChangeDone(PrGroup::ACCOUNT, save);
    if (g_prServices.setKeyMap)
        g_prServices.setKeyMap(PR_KEY_COUNT, s_pr.keys);
}

uint32_t PrGetStoredCode(PrNumber number)
{
    return s_pr.storedCodes[number];
}

uint32_t PrGetChoiceIndex(PrEnum row)
{
    return s_pr.choices[row];
}

PrWindowPlacement PrGetDefaultPlacement(PrWindow row)
{
    const bool visible = PrConstGetPlacement(row)->visibleByDefault;
    return {PR_PLACEMENT_DEFAULT | (visible ? PR_PLACEMENT_VISIBLE : 0u), 0, 0, 0, 0};
}

const uint32_t* PrGetDefaultKeyMap()
{
    static constexpr uint32_t NO_KEYS[PR_KEY_COUNT]{};
    return g_prServices.defaultKeyMap ? g_prServices.defaultKeyMap() : NO_KEYS;
}

// ------------------------------------------------------------------------------------------------ life

void PrInitialize()
{
    if (s_pr.loaded)
        return;
    s_pr.loaded = true;
    ResetPlacements();
    ResetServerGroups();
    ResetOthers();
    PrLoadLocalProfile();
}

void PrResetOnLogin()
{
    if (!ED_CHECK(s_pr.loaded))
        return;
    MarkSaved(PrGroup::ACCOUNT);
    MarkSaved(PrGroup::CHARACTER);
    ResetPlacements();
    ResetServerGroups();
}

void PrResetCharacter()
{
    if (!ED_CHECK(s_pr.loaded))
        return;
    MarkSaved(PrGroup::CHARACTER);
    ResetFlags(PrGroup::CHARACTER);
}

void PrLoadAccountRecord(uint32_t size, const void* data)
{
    if (!ED_CHECK(!data || size != 0))
        return;
    PrDataLoad(PrGroup::ACCOUNT, size, data);
    if (g_prServices.setKeyMap)
        g_prServices.setKeyMap(PR_KEY_COUNT, s_pr.keys);
}

void PrLoadCharacterRecord(uint32_t size, const void* data)
{
    if (ED_CHECK(!data || size != 0))
        PrDataLoad(PrGroup::CHARACTER, size, data);
}

void PrSaveAccountAgain()
{
    if (ED_CHECK(s_pr.loaded))
        PrMarkDirty(PrGroup::ACCOUNT, SAVE_SOON);
}

void PrSaveChanges()
{
    for (const PrGroup group : {PrGroup::ACCOUNT, PrGroup::CHARACTER, PrGroup::LOCAL})
    {
        RemoveTimer(group);
        SaveGroup(group);
    }
}

// ------------------------------------------------------------------------------------------------ getters

uint32_t PrGetFlag(PrFlag row)
{
    return IsRow(row, PR_FLAG_COUNT) ? s_pr.flags[row] : 0;
}

uint32_t PrGetNumber(PrNumber row)
{
    return IsRow(row, PR_NUMBER_COUNT) ? s_pr.numbers[row] : 0;
}

int32_t PrGetEnum(PrEnum row)
{
    return IsRow(row, PR_ENUM_COUNT) ? PrConstGetEnum(row)->choices[s_pr.choices[row]] : 0;
}

const char16_t* PrGetString(PrString row)
{
    return IsRow(row, PR_STRING_COUNT) ? s_pr.strings[row] : nullptr;
}

void PrGetWindowPlacement(PrWindow row, PrWindowPlacement* placement)
{
    if (ED_CHECK(placement) && IsRow(row, PR_WINDOW_COUNT))
        *placement = s_pr.placements[row];
}

bool PrIsWindowVisible(PrWindow row)
{
    return IsRow(row, PR_WINDOW_COUNT) && s_pr.placements[row].flags & PR_PLACEMENT_VISIBLE;
}

bool PrIsWindowPlacementDefault(PrWindow row)
{
    return IsRow(row, PR_WINDOW_COUNT) && PrWindowPlacementEqual(s_pr.placements[row], PrGetDefaultPlacement(row));
}

const uint32_t* PrGetKeyMap()
{
    return ED_CHECK(s_pr.loaded) ? s_pr.keys : nullptr;
}

// ------------------------------------------------------------------------------------------------ setters

void PrSetFlag(PrFlag row, uint32_t value)
{
    if (IsRow(row, PR_FLAG_COUNT))
        PrStoreFlag(row, value, PrSave::YES);
}

void PrSetNumber(PrNumber row, uint32_t value)
{
    if (!IsRow(row, PR_NUMBER_COUNT))
        return;
    const PrNumberDef& number = *PrConstGetNumber(row);
    if (number.reportsRange && ED_CHECK(number.clamp))
        if (const uint32_t clamped = number.clamp(row, value); clamped != value)
        {
            LogPrintW(LOG_FAILURE, u"Pref: Client value out of range (pref: %u, value: %u, clamped: %u)", row, value,
                      clamped);
            ED_FAIL("A preference's value is out of range");
        }
    PrStoreNumber(row, value, PrSave::YES);
    GameShow(NumberChanged{row, s_pr.numbers[row]});
}

void PrSetEnum(PrEnum row, int32_t value)
{
    if (IsRow(row, PR_ENUM_COUNT))
        PrStoreChoice(row, PrFindChoice(*PrConstGetEnum(row), value), PrSave::YES);
}

void PrSetString(PrString row, const char16_t* text)
{
    if (ED_CHECK(text) && IsRow(row, PR_STRING_COUNT))
        PrStoreString(row, text, PrSave::YES);
}

void PrSetWindowPlacement(PrWindow row, const PrWindowPlacement& placement)
{
    if (IsRow(row, PR_WINDOW_COUNT))
        PrStorePlacement(row, placement, PrSave::YES);
}

void PrSetWindowVisible(PrWindow row, bool visible)
{
    if (!ED_CHECK(row < PR_WINDOW_COUNT))
        return;
    PrWindowPlacement placement = s_pr.placements[row];
    placement.flags = visible ? placement.flags | PR_PLACEMENT_VISIBLE : placement.flags & ~PR_PLACEMENT_VISIBLE;
    PrStorePlacement(row, placement, PrSave::YES);
}

void PrResetWindowPlacement(PrWindow row)
{
    if (IsRow(row, PR_WINDOW_COUNT))
        PrStorePlacement(row, PrGetDefaultPlacement(row), PrSave::YES);
}

void PrSetKeyMap(uint32_t count, const uint32_t* keys)
{
    if (ED_CHECK(s_pr.loaded) && ED_CHECK(keys && count == PR_KEY_COUNT))
        PrStoreKeyMap(keys, PrSave::YES);
}

// ------------------------------------------------------------------------------------------------ placements

bool PrWindowPlacementEqual(const PrWindowPlacement& a, const PrWindowPlacement& b)
{
    const auto same = [](float edge, float other) { return MathRoundToInt(edge) == MathRoundToInt(other); };
    return a.flags == b.flags && same(a.left, b.left) && same(a.top, b.top) && same(a.right, b.right) &&
           same(a.bottom, b.bottom);
}

void PrWindowPlacementToFrame(const PrWindowPlacement& placement, FrPlacementRecord* frame)
{
    if (!ED_CHECK(frame))
        return;
    *frame = {0, placement.left, placement.bottom, placement.right, placement.top};
    for (const auto& anchor : ANCHORS)
        if (placement.flags & anchor.stored)
            frame->anchors |= anchor.frame;
}

void PrWindowPlacementFromFrame(PrWindow row, const FrPlacementRecord& frame, PrWindowPlacement* placement)
{
    if (!ED_CHECK(placement) || !IsRow(row, PR_WINDOW_COUNT))
        return;
    uint32_t flags = s_pr.placements[row].flags;
    for (const auto& anchor : ANCHORS)
        flags = frame.anchors & anchor.frame ? flags | anchor.stored : flags & ~anchor.stored;
    *placement = {flags, frame.left, frame.top, frame.right, frame.bottom};
}

uint32_t PrChooseAnchors(PrPoint position, PrPoint size, PrPoint parentSize)
{
    return ChooseAnchor(position.x, size.x, parentSize.x, FR_ANCHOR_LEFT, FR_ANCHOR_RIGHT) |
           ChooseAnchor(position.y, size.y, parentSize.y, FR_ANCHOR_BOTTOM, FR_ANCHOR_TOP);
}

// ------------------------------------------------------------------------------------------------ the rest

uint32_t PrGetChatFilterLevel()
{
    const int32_t region = g_prServices.accountRegion ? g_prServices.accountRegion() : -1;
    if (region == REGION_CHINA_1 || region == REGION_CHINA_2)
        return 3;
    if (PrGetFlag(PR_FLAG_CHAT_FILTER_FULL))
        return 2;
    return PrGetFlag(PR_FLAG_CHAT_FILTER_OFF) ? 0 : 1;
}

void PrSetChatFilterLevel(uint32_t level)
{
    PrSetFlag(PR_FLAG_CHAT_FILTER_FULL, level == 2);
    PrSetFlag(PR_FLAG_CHAT_FILTER_OFF, level == 0);
}

PrRecommendedGraphics PrGetRecommendedGraphics(bool useActiveDevice)
{
    enum Capability : uint32_t
    {
        TRANSFORM = 0x40,
        PIXEL_SHADERS = 0x1000,
        VERTEX_SHADERS = 0x100000,
    };
    enum Setting : uint32_t
    {
        CAPABILITIES = 18,
        PIXEL_LEVEL = 19,
        VERTEX_LEVEL = 20,
        VIDEO_MEMORY = 23,
    };

    uint32_t capabilities = 0;
    uint32_t videoMemory = 0;
    uint32_t pixelLevel = 1;
    uint32_t vertexLevel = 1;
    if (useActiveDevice && g_prServices.deviceSetting)
    {
        capabilities = g_prServices.deviceSetting(CAPABILITIES);
        videoMemory = g_prServices.deviceSetting(VIDEO_MEMORY);
        pixelLevel = g_prServices.deviceSetting(PIXEL_LEVEL);
        vertexLevel = g_prServices.deviceSetting(VERTEX_LEVEL);
    }
    else if (g_prServices.queryDevice)
        g_prServices.queryDevice(&capabilities, &videoMemory);

    const uint32_t megabytes = static_cast<uint32_t>((uint64_t{videoMemory} + 0x80000) >> 20);
    const bool transforms = capabilities & TRANSFORM;
    const bool pixelShaders = capabilities & PIXEL_SHADERS;
    const bool allShaders = pixelShaders && capabilities & VERTEX_SHADERS;

    PrRecommendedGraphics result{};
    if (transforms && megabytes >= 32)
        result.reflections = std::min(vertexLevel, 2u) + 1;
    result.terrainQuality = 1;
    if (megabytes >= 16 && transforms && (pixelLevel != 0 || vertexLevel != 0))
        result.terrainQuality = megabytes > 32 && pixelShaders ? 3 : 2;
    result.shadowQuality = megabytes > 32 && vertexLevel >= 1 ? 2 : 1;
    result.postProcess = allShaders && megabytes >= 64 && pixelLevel >= 1;
    result.extra = allShaders && pixelLevel >= 2;
    result.textureLod = megabytes <= 8 ? 2 : megabytes <= 16 ? 1 : 0;
    return result;
}

bool UiIsDistrictRegionValid(int32_t region)
{
    constexpr int32_t REGION_COUNT = 7;
    constexpr int32_t INTERNATIONAL = -2;
    return region == INTERNATIONAL || (region >= 0 && region < REGION_COUNT);
}

bool UiIsDistrictLanguageValid(uint32_t language, uint32_t region)
{
    constexpr uint32_t LAST_LANGUAGE = 10;
    return language <= LAST_LANGUAGE && g_prServices.districtLanguage &&
           g_prServices.districtLanguage(region, language) == language;
}

MainStartRecord* UiGetStartRecord()
{
    static MainStartRecord s_record;
    return &s_record;
}
