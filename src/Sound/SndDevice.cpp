#include "Sound/SndDevice.h"

#include "Base/Error/EdError.h"
#include "Base/rtl/Str.h"
#include "Sound/SndInt.h"

#include <cmath>

namespace
{
constinit class NullSndDevice final : public SndDevice
{
} s_nullDevice;
constinit SndDevice* s_device = &s_nullDevice;
}

SndDevice* SndGetDevice()
{
    return s_device;
}

void SndSetDevice(SndDevice* device)
{
    s_device = device ? device : &s_nullDevice;
}

bool SndIsDevice(const SndDevice& device)
{
    return s_device == &device;
}

bool SndIsOff()
{
    return s_device == &s_nullDevice;
}

SndAttenuation SndVolumeToAttenuation(float volume)
{
    constexpr float LEAST = 0.01f;
    if (!ED_CHECK(volume >= 0 && volume <= 1) || volume < LEAST)
        return SND_SILENT;
    return {static_cast<int32_t>(2000 * std::log10(volume))};
}

float SndAttenuationToVolume(SndAttenuation attenuation)
{
    return std::pow(10.0f, static_cast<float>(attenuation.hundredths) * 0.0005f);
}

void SndReportDevice(const char* text, uint32_t eaxLevel, uint32_t devices)
{
    constexpr const char* EAX_NAMES[] = {"None", "EAX 1", "EAX 2", "EAX 3", "EAX 4", "EAX 5"};
    char report[1024];
    StrPrintfA(report, sizeof report,
               "%s3D channels  = %i\r\n2D channels  = %i\r\nEAX support  = %s\r\nDevice count = %i\r\n", text,
               s_device->GetHw3dChannels(), s_device->GetHw2dChannels(), EAX_NAMES[std::min(eaxLevel, 5u)], devices);
    EdReportAddSection("DirectSound Device Info", report);
}
