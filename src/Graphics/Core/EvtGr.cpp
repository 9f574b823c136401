#include "Graphics/Core/EvtGr.h"

#include "Base/Error/Check.h"
#include "Graphics/Core/GrDev.h"
#include "Platform/Evt/EvtApi.h"

namespace
{
constinit HGrDevice s_device = nullptr;
}

void EvtGrValidateDevice(EvtContext*, HGrDevice device)
{
    if (!ED_CHECK(device) || !ED_CHECK(!s_device))
        return;
    s_device = HandleDuplicate(device);
    EvtSetEndCallback([](EvtContext*) { EvtGrReleaseDevice(); });
    if (!GrDeviceApplySettings(s_device))
        ED_FAIL("Failed to validate Gr device");
}

void EvtGrReleaseDevice()
{
    if (ED_CHECK(s_device))
        HandleClose(std::exchange(s_device, nullptr));
}
