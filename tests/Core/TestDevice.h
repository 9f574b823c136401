// A device on the recording layer, which is the default device while the object lives.
#pragma once

#include "Graphics/Core/DdiRecorder.h"
#include "Graphics/Core/GrDev.h"
#include "Support/CheckRecorder.h"

#include <gtest/gtest.h>

class TestDevice
{
public:
    TestDevice()
    {
        device = GrDeviceCreate(GrApi::DIRECT3D_9, 0);
        GrDeviceSelectSettingBank(device, GrBank::WINDOWED);
        GrDeviceSetSetting(device, GrBank::WINDOWED, GR_SET_WIDTH, 800);
        GrDeviceSetSetting(device, GrBank::WINDOWED, GR_SET_HEIGHT, 600);
        GrDeviceApplySettings(device);
        layer.Take();
    }
    ~TestDevice() { HandleClose(device); }

    DdiRecorder layer;
    HGrDevice device;
};
