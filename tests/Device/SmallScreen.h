// The graphics core on the real layer, with a small window.
#pragma once

#include "Device/RecordingDevice.h"
#include "Graphics/Core/GrDev.h"
#include "Win/Direct3DFaults.h"

#include <gtest/gtest.h>

#include <cstdlib>

inline constexpr uint32_t WIDTH = 128, HEIGHT = 96;

class SmallScreen : public testing::Test
{
protected:
    void SetUp() override
    {
        setenv("LP_NUM_THREADS", "0", 0);     // tests already run side by side
        RecordingRoot::Enter();
        device = GrDeviceCreate(GrApi::DIRECT3D_9, 0);
        ASSERT_TRUE(device);
        GrDeviceSetSetting(device, GrBank::WINDOWED, GR_SET_WIDTH, WIDTH);
        GrDeviceSetSetting(device, GrBank::WINDOWED, GR_SET_HEIGHT, HEIGHT);
        GrDeviceSelectSettingBank(device, GrBank::WINDOWED);
        ASSERT_TRUE(GrDeviceApplySettings(device));
    }
    void TearDown() override
    {
        HandleClose(device);
        GfxFailNothing();
        RecordingRoot::Leave();
    }

    HGrDevice device = nullptr;
};
