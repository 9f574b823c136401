// A device that takes all that is drawn and draws none of it. It is the default device while the object lives.
#pragma once

#include "Graphics/Core/DdiRecorder.h"
#include "Graphics/Core/GrDev.h"

class BenchDevice
{
public:
    BenchDevice()
    {
        layer.keepsPackets = false;
        GrDeviceSelectSettingBank(device.get(), GrBank::WINDOWED);
        GrDeviceApplySettings(device.get());
    }

    DdiRecorder layer;
    const Owned<HGrDevice> device{GrDeviceCreate(GrApi::DIRECT3D_9, 0)};
};
