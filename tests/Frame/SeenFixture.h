// Frames on the real layer, and what they look like there.
#pragma once

#include "Frame/FrameFixture.h"
#include "Graphics/Core/GrDev.h"

#include <cstdlib>
#include <vector>

class SeenFixture : public FrameFixture
{
protected:
    static constexpr ImgSize SCREEN = {1024, 768};     // a unit for each pixel

    void SetUp() override
    {
        setenv("LP_NUM_THREADS", "0", 0);     // tests already run side by side
        m_device.reset(GrDeviceCreate(GrApi::DIRECT3D_9, 0));
        ASSERT_TRUE(m_device);
        GrDeviceSelectSettingBank(m_device.get(), GrBank::WINDOWED);
        GrDeviceSetSetting(m_device.get(), GrBank::WINDOWED, GR_SET_WIDTH, SCREEN.width);
        GrDeviceSetSetting(m_device.get(), GrBank::WINDOWED, GR_SET_HEIGHT, SCREEN.height);
        GrDeviceSetSetting(m_device.get(), GrBank::WINDOWED, GR_SET_LOCKABLE, 1);
        ASSERT_TRUE(GrDeviceApplySettings(m_device.get()));
        FrameFixture::SetUp();
        FrSetScreenSize(SCREEN);
        FrRectResetAll();
    }
    void TearDown() override
    {
        FrameFixture::TearDown();
        m_device.reset();
    }

    // Rows from the top down.
    std::vector<uint32_t> Draw()
    {
        constexpr float LONG = 10;     // all fades are over
        FrLayoutPending();
        FrContentUpdate(LONG);
        GrDeviceClear(m_device.get(), DDI_CLEAR_TARGET, 0xFF000000);
        FrCacheRender(LONG);
        std::vector<uint32_t> pixels(size_t{SCREEN.width} * SCREEN.height);
        GrDeviceCaptureBackBuffer(m_device.get(), IMG_ARGB_8888, {SCREEN.width, SCREEN.height}, pixels.data());
        GrDeviceEndFrame(m_device.get());
        return pixels;
    }

private:
    Owned<HGrDevice> m_device;
};
