// Hears what the program plays, and lets the platform's sound fail on request: for tests.
#pragma once

#include "Win/Types.h"

#include <vector>

// From now on devices are opened into memory, with this many frames a second. They play only as far as they are read.
void SoundCaptureStart(uint32_t rate);
void SoundCaptureEnd();

// The next frames that the device plays, left and right in turn; silence while none is open.
std::vector<float> SoundCaptureRead(uint32_t frames);

enum class SoundCall
{
    OPEN_DEVICE,
    CREATE_BUFFER,
    DUPLICATE_BUFFER,
    LOCK,
    PLAY,
    GET_STATUS,
    COMMIT,     // of deferred settings; the driver crashes in it
    SET_REVERB,
    INIT,     // of the mixing kit
    COUNT
};

// Lets the next calls of a kind fail with the result, or with any error where the call has no such results, after as
// many that still succeed as skip says. A failed call changes nothing.
void SoundFailNext(SoundCall call, HRESULT result, int count = 1, int skip = 0);
void SoundFailNothing();
