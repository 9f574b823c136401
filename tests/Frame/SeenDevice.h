// The real layer, and what frames look like on it.
#pragma once

#include "Graphics/Core/GrDev.h"
#include "Ui/Frame/FrInt.h"

#include <cstdlib>
#include <vector>

class SeenDevice
{
public:
    explicit SeenDevice(ImgSize size) : m_size(size)
    {
        setenv("LP_NUM_THREADS", "0", 0);     // tests already run side by side
        m_device.reset(GrDeviceCreate(GrApi::DIRECT3D_9, 0));
        GrDeviceSelectSettingBank(m_device.get(), GrBank::WINDOWED);
        GrDeviceSetSetting(m_device.get(), GrBank::WINDOWED, GR_SET_WIDTH, size.width);
        GrDeviceSetSetting(m_device.get(), GrBank::WINDOWED, GR_SET_HEIGHT, size.height);
        GrDeviceSetSetting(m_device.get(), GrBank::WINDOWED, GR_SET_LOCKABLE, 1);
        ED_CHECK(GrDeviceApplySettings(m_device.get()));
    }

    // Rows from the top down.
    std::vector<uint32_t> Draw()
    {
        constexpr float LONG = 10;     // all fades are over
        FrLayoutPending();
        FrContentUpdate(LONG);
        GrDeviceClear(m_device.get(), DDI_CLEAR_TARGET, 0xFF000000);
        FrCacheRender(LONG);
        std::vector<uint32_t> pixels(size_t{m_size.width} * m_size.height);
        GrDeviceCaptureBackBuffer(m_device.get(), IMG_ARGB_8888, {m_size.width, m_size.height}, pixels.data());
        GrDeviceEndFrame(m_device.get());
        return pixels;
    }

private:
    ImgSize m_size;
    Owned<HGrDevice> m_device;
};
