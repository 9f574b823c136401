// A device that plays nothing and notes what it is told. It takes the place of the one in use.
#pragma once

#include "Sound/SndInt.h"

#include <vector>

class DeviceRecorder final : public SndDevice
{
public:
    DeviceRecorder() { SndSetDevice(this); }
    ~DeviceRecorder() { SndSetDevice(nullptr); }

    void UpdateListener(const Vec3& newPosition, const Vec3& newForward) override
    {
        position = newPosition;
        forward = newForward;
    }
    void SetListenerReverb(const SndListenerReverb& reverb) override { reverbs.push_back(reverb); }
    bool HasFailed() override { return hasFailed; }

    Vec3 position;
    Vec3 forward;
    std::vector<SndListenerReverb> reverbs;
    bool hasFailed = false;
};
