// Not built yet.
#include "Sound/SndInt.h"

#include "Platform/Main/MainCli.h"

namespace
{
constinit class NullSndDevice final : public SndDevice
{
} s_nullDevice;
constexpr SndQualityLevel QUALITY = {10, 40, 100, 0, 8, 576, 0.97814763f, 44};
constexpr Vec3 NOWHERE;
}

SndDevice* SndGetDevice()
{
    return &s_nullDevice;
}

SndAttenuation SndVolumeToAttenuation(float)
{
    return {};
}

float SndAttenuationToVolume(SndAttenuation)
{
    return 1;
}

void SndSetDeviceSetting(MainSoundDevice)
{
}

void SndSetWindow(uint32_t)
{
}

uint32_t SndGetWindow()
{
    return 0;
}

void SndInit(uint32_t)
{
}

void SndReinit()
{
}

void SndShutdown()
{
}

void SndUpdate()
{
}

void SndStopAll(uint32_t)
{
}

bool SndIsOff()
{
    return true;
}

void SndSetCategoryVolume(SndVolume, float)
{
}

float SndGetCategoryVolume(SndVolume)
{
    return 1;
}

void SndFadeCategoryVolume(SndVolume, uint32_t, float)
{
}

void SndSetQuality(int32_t)
{
}

int32_t SndGetQuality()
{
    return 2;
}

void SndSetHardware3d(bool)
{
}

bool SndGetHardware3d()
{
    return false;
}

void SndSetReverbEnabled(bool)
{
}

bool SndGetReverbEnabled()
{
    return false;
}

void SndSetGlobalFocus(bool)
{
}

bool SndGetGlobalFocus()
{
    return false;
}

void SndSetForceStereo(bool)
{
}

void SndSetFocus(bool)
{
}

void SndResetOptions()
{
}

bool SndHasHardware3d()
{
    return false;
}

bool SndHasEax()
{
    return false;
}

uint32_t SndGetStat(SndStat)
{
    return 0;
}

void SndSetListener(const Vec3&, const Vec3&)
{
}

void SndSet3dParams(float, float, float, float)
{
}

void SndSetSightProc(SndSightProc)
{
}

TimeMs SndGetTime()
{
    return 0;
}

uint32_t SndGetDeltaMs()
{
    return 0;
}

const SndQualityLevel& SndGetQualityLevel()
{
    return QUALITY;
}

SndMixMode SndGetMixMode()
{
    return SndMixMode::SOFTWARE;
}

float SndGetLoadFactor()
{
    return 1;
}

float SndGetAudibleRangeSquared()
{
    return 0;
}

const Vec3& SndGetListenerPosition()
{
    return NOWHERE;
}

void SndMark3dDirty()
{
}

SndAttenuation SndGetCategoryAttenuation(uint32_t)
{
    return {};
}

bool SndIsSilencedByFocus()
{
    return false;
}

bool SndIsSightBlocked(const Vec3&, const Vec3&)
{
    return false;
}
