// Reverb that drivers of sound cards offer, as property sets of buffers: the same on every system.
#pragma once

#include "Win/ComObject.h"

constexpr GUID EAX20_LISTENER = {0xEA, 2, 1, {}};
constexpr GUID EAX20_BUFFER = {0xEA, 2, 2, {}};
constexpr GUID EAX30_LISTENER = {0xEA, 3, 1, {}};
constexpr GUID EAX30_BUFFER = {0xEA, 3, 2, {}};
constexpr GUID EAX40_CONTEXT = {0xEA, 4, 1, {}};
constexpr GUID EAX40_SOURCE = {0xEA, 4, 2, {}};
constexpr GUID EAX40_SLOTS[] = {{0xEA, 4, 3, {}}, {0xEA, 4, 4, {}}, {0xEA, 4, 5, {}}, {0xEA, 4, 6, {}}};
constexpr GUID EAX50_CONTEXT = {0xEA, 5, 1, {}};
constexpr GUID EAX50_SOURCE = {0xEA, 5, 2, {}};
constexpr GUID EAX50_SLOTS[] = {{0xEA, 5, 3, {}}, {0xEA, 5, 4, {}}, {0xEA, 5, 5, {}}, {0xEA, 5, 6, {}}};

constexpr ULONG EAX_ALL_PARAMETERS = 1;     // the property that takes the whole record
constexpr ULONG EAX_SLOT_PARAMETERS = 0x10001;
constexpr DWORD EAX_DECAY_HF_LIMIT = 0x20;     // flag of listeners: air takes the treble of long echoes

// The records of the listener and of a buffer, by version. Levels are hundredths of a decibel, times seconds.
struct EaxListener2
{
    LONG room;
    LONG roomHF;
    float roomRolloffFactor;
    float decayTime;
    float decayHFRatio;
    LONG reflections;
    float reflectionsDelay;
    LONG reverb;
    float reverbDelay;
    DWORD environment;
    float environmentSize;
    float environmentDiffusion;
    float airAbsorptionHF;
    DWORD flags;
};
static_assert(sizeof(EaxListener2) == 56);

struct EaxBuffer2
{
    LONG direct;
    LONG directHF;
    LONG room;
    LONG roomHF;
    float roomRolloffFactor;
    LONG obstruction;
    float obstructionLFRatio;
    LONG occlusion;
    float occlusionLFRatio;
    float occlusionRoomRatio;
    LONG outsideVolumeHF;
    float airAbsorptionFactor;
    DWORD flags;
};
static_assert(sizeof(EaxBuffer2) == 52);

struct EaxListener3
{
    DWORD environment;
    float environmentSize;
    float environmentDiffusion;
    LONG room;
    LONG roomHF;
    LONG roomLF;
    float decayTime;
    float decayHFRatio;
    float decayLFRatio;
    LONG reflections;
    float reflectionsDelay;
    float reflectionsPan[3];
    LONG reverb;
    float reverbDelay;
    float reverbPan[3];
    float echoTime;
    float echoDepth;
    float modulationTime;
    float modulationDepth;
    float airAbsorptionHF;
    float hfReference;     // Hz
    float lfReference;
    float roomRolloffFactor;
    DWORD flags;
};
static_assert(sizeof(EaxListener3) == 112);

struct EaxBuffer3
{
    LONG direct;
    LONG directHF;
    LONG room;
    LONG roomHF;
    LONG obstruction;
    float obstructionLFRatio;
    LONG occlusion;
    float occlusionLFRatio;
    float occlusionRoomRatio;
    float occlusionDirectRatio;
    LONG exclusion;
    float exclusionLFRatio;
    LONG outsideVolumeHF;
    float dopplerFactor;
    float rolloffFactor;
    float roomRolloffFactor;
    float airAbsorptionFactor;
    DWORD flags;
};
static_assert(sizeof(EaxBuffer3) == 72);
