// What an ear and a careful engineer would notice of a recording.
#pragma once

#include "Synth.h"

struct SoundMeasures
{
    double peak;         // decibels below full scale, as all others
    double loudness;     // of its loudest fifth of a second, as the ear weighs it
    double edge;         // the step at its start and end, or where a loop begins anew, beyond those that it has anyway
};
SoundMeasures MeasureSound(const Recording& recording);
double FindCenter(const Recording& recording);     // Hz: half of the sound lies below

// Makes it as loud as told, but leaves the peaks below a limit: what is beyond is rounded off.
void SetLoudness(Recording& recording, double loudness, double mostPeak);
