// Not built yet.
#include "Sound/SndInt.h"

namespace
{
constinit class FModDevice final : public SndDevice
{
} s_device;
}

constinit SndDevice& g_sndFModDevice = s_device;
