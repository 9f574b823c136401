// How sampled sound is stored.
#pragma once

#include "Win/Types.h"

constexpr WORD WAVE_FORMAT_PCM = 1;

struct WAVEFORMATEX
{
    WORD wFormatTag;
    WORD nChannels;
    DWORD nSamplesPerSec;
    DWORD nAvgBytesPerSec;
    WORD nBlockAlign;     // bytes of a frame: one sample of each channel
    WORD wBitsPerSample;
    WORD cbSize;     // of what follows; nothing does
};
