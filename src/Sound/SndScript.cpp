// Not built yet.
#include "Sound/SndInt.h"

void SndSetGlobalVariable(uint32_t, int32_t)
{
}

int32_t SndGetGlobalVariable(uint32_t)
{
    return 0;
}

void SndScriptRegisterFunction(SndScriptFunction, uint32_t, uintptr_t)
{
}

void SndScriptUnregisterFunction(uint32_t)
{
}

void SndScriptCallFunction(uint32_t)
{
}

Owned<HSndScriptCode> SndScriptCodeCreate(const FileRef&, HRiff)
{
    return nullptr;
}

Owned<HSndScriptContext> SndScriptContextCreate(HSndScriptCode, const Vec3&, float, uint32_t)
{
    return nullptr;
}

uint32_t SndScriptRun(HSndScriptContext)
{
    return 0;
}

void SndScriptStop(HSndScriptContext, uint32_t)
{
}

void SndScriptReset(HSndScriptContext)
{
}

void SndScriptSetPosition(HSndScriptContext, const Vec3&)
{
}

void SndScriptSetVolume(HSndScriptContext, float)
{
}

bool SndScriptTakeReverbChange(HSndScriptContext)
{
    return false;
}

int32_t SndScriptGetReverbPreset(HSndScriptContext)
{
    return -1;
}

float SndScriptGetLevel(HSndScriptContext)
{
    return 0;
}

void SndScriptSetSignal(HSndScriptContext, uint32_t, int32_t)
{
}

int32_t SndScriptGetSignal(HSndScriptContext, uint32_t)
{
    return 0;
}

void SndScriptSeed(uint32_t)
{
}

uint32_t SndScriptRandomRange(uint32_t low, uint32_t)
{
    return low;
}

void SndScriptFreeTables()
{
}
