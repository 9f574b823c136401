// The mixing kit that the client plays on by default: what it calls of it, mixed by OpenAL.
//
// Any thread may call. Positions are left-handed. A channel is one sound that plays; it stays valid until its sound is
// released, and a call on one that isn't answers an error.
#pragma once

#include "Win/Types.h"

enum FMOD_RESULT : int
{
    FMOD_OK = 0,
    FMOD_ERR_INVALID_HANDLE = 1,
    FMOD_ERR_INVALID_PARAM = 2,
    FMOD_ERR_OUTPUT_INIT = 3,       // no output device
    FMOD_ERR_CHANNEL_ALLOC = 4,     // all of them play
    FMOD_ERR_FORMAT = 5,
    FMOD_ERR_OUTPUT_LOST = 6     // the output device was gone, and is back: only a new system plays on it
};

using FMOD_SYSTEM = struct FmodSystem;
using FMOD_SOUND = struct FmodSound;
using FMOD_CHANNEL = struct FmodChannel;
using FMOD_MODE = unsigned;
using FMOD_CAPS = unsigned;

struct FMOD_VECTOR
{
    float x, y, z;
};

enum : FMOD_MODE
{
    FMOD_LOOP_OFF = 0x1,
    FMOD_LOOP_NORMAL = 0x2,
    FMOD_2D = 0x8,
    FMOD_3D = 0x10,
    FMOD_SOFTWARE = 0x40,
    FMOD_OPENMEMORY = 0x800,
    FMOD_OPENRAW = 0x1000,
    FMOD_3D_WORLDRELATIVE = 0x80000
};

enum : FMOD_CAPS
{
    FMOD_CAPS_HARDWARE_EMULATED = 0x2,
    FMOD_CAPS_REVERB_EAX2 = 0x100,
    FMOD_CAPS_REVERB_EAX3 = 0x200,
    FMOD_CAPS_REVERB_EAX4 = 0x400
};

enum FMOD_SPEAKERMODE : int
{
    FMOD_SPEAKERMODE_DEFAULT = 0,
    FMOD_SPEAKERMODE_STEREO = 2,
    FMOD_SPEAKERMODE_SURROUND = 4,
    FMOD_SPEAKERMODE_5POINT1 = 5,
    FMOD_SPEAKERMODE_7POINT1 = 6
};

enum FMOD_OUTPUTTYPE : int
{
    FMOD_OUTPUTTYPE_WINMM = 7,
    FMOD_OUTPUTTYPE_ASIO = 10
};

constexpr int FMOD_SOUND_FORMAT_PCM16 = 2;
constexpr unsigned FMOD_TIMEUNIT_PCMBYTES = 4;
constexpr int FMOD_CHANNEL_FREE = -1;     // any channel that is free

struct FMOD_CREATESOUNDEXINFO
{
    int cbsize;     // 108
    unsigned length;
    int numchannels;
    int defaultfrequency;
    int format;
    int reserved[22];
};
static_assert(sizeof(FMOD_CREATESOUNDEXINFO) == 108);

FMOD_RESULT FMOD_System_Create(FMOD_SYSTEM** system);
FMOD_RESULT FMOD_System_Release(FMOD_SYSTEM* system);
FMOD_RESULT FMOD_System_GetNumDrivers(FMOD_SYSTEM* system, int* count);
FMOD_RESULT FMOD_System_GetDriverInfo(FMOD_SYSTEM* system, int driver, char* name, int nameSize, void* identifier);

// The out-parameters may be null.
FMOD_RESULT FMOD_System_GetDriverCaps(FMOD_SYSTEM* system, int driver, FMOD_CAPS* caps, int* minFrequency,
                                      int* maxFrequency, FMOD_SPEAKERMODE* mode);
FMOD_RESULT FMOD_System_SetSoftwareChannels(FMOD_SYSTEM* system, int channels);
FMOD_RESULT FMOD_System_SetSpeakerMode(FMOD_SYSTEM* system, FMOD_SPEAKERMODE mode);
FMOD_RESULT FMOD_System_SetDSPBufferSize(FMOD_SYSTEM* system, unsigned samples, int buffers);
FMOD_RESULT FMOD_System_SetOutput(FMOD_SYSTEM* system, FMOD_OUTPUTTYPE output);
FMOD_RESULT FMOD_System_Init(FMOD_SYSTEM* system, int channels, unsigned flags, void* extra);
FMOD_RESULT FMOD_System_GetHardwareChannels(FMOD_SYSTEM* system, int* plain, int* placed, int* total);
FMOD_RESULT FMOD_System_Update(FMOD_SYSTEM* system);
FMOD_RESULT FMOD_System_Set3DSettings(FMOD_SYSTEM* system, float dopplerScale, float distanceFactor, float rolloff);
FMOD_RESULT FMOD_System_Set3DListenerAttributes(FMOD_SYSTEM* system, int listener, const FMOD_VECTOR* position,
                                                const FMOD_VECTOR* velocity, const FMOD_VECTOR* forward,
                                                const FMOD_VECTOR* up);

// The data is copied.
FMOD_RESULT FMOD_System_CreateSound(FMOD_SYSTEM* system, const char* data, FMOD_MODE mode,
                                    const FMOD_CREATESOUNDEXINFO* info, FMOD_SOUND** sound);
FMOD_RESULT FMOD_System_PlaySound(FMOD_SYSTEM* system, int channelIndex, FMOD_SOUND* sound, BOOL paused,
                                  FMOD_CHANNEL** channel);

// A range in bytes, in two parts where it goes on at the sound's start.
FMOD_RESULT FMOD_Sound_Lock(FMOD_SOUND* sound, unsigned offset, unsigned length, void** first, void** second,
                            unsigned* firstLength, unsigned* secondLength);
FMOD_RESULT FMOD_Sound_Unlock(FMOD_SOUND* sound, void* first, void* second, unsigned firstLength,
                              unsigned secondLength);
FMOD_RESULT FMOD_Sound_Release(FMOD_SOUND* sound);

FMOD_RESULT FMOD_Channel_SetPaused(FMOD_CHANNEL* channel, BOOL paused);
FMOD_RESULT FMOD_Channel_Stop(FMOD_CHANNEL* channel);
FMOD_RESULT FMOD_Channel_SetVolume(FMOD_CHANNEL* channel, float volume);
FMOD_RESULT FMOD_Channel_SetFrequency(FMOD_CHANNEL* channel, float frequency);
FMOD_RESULT FMOD_Channel_SetPan(FMOD_CHANNEL* channel, float pan);           // -1 left to 1 right
FMOD_RESULT FMOD_Channel_SetLoopCount(FMOD_CHANNEL* channel, int count);     // -1 for ever, 0 to the end
FMOD_RESULT FMOD_Channel_Set3DMinMaxDistance(FMOD_CHANNEL* channel, float least, float most);
FMOD_RESULT FMOD_Channel_Set3DAttributes(FMOD_CHANNEL* channel, const FMOD_VECTOR* position,
                                         const FMOD_VECTOR* velocity);
FMOD_RESULT FMOD_Channel_IsPlaying(FMOD_CHANNEL* channel, uint8_t* playing);
FMOD_RESULT FMOD_Channel_GetPosition(FMOD_CHANNEL* channel, unsigned* position, unsigned unit);
