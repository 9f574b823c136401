// Not built yet.
#include "Sound/SndInt.h"

namespace
{
constinit class DsDevice final : public SndDevice
{
} s_device;
}

constinit SndDevice& g_sndDsDevice = s_device;
