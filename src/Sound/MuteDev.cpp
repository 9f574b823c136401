// Not built yet.
#include "Sound/SndInt.h"

namespace
{
constinit class MuteDevice final : public SndDevice
{
} s_device;
}

constinit SndDevice& g_sndMuteDevice = s_device;
