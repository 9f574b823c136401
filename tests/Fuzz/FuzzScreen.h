// A screen that only notes what is drawn.
#pragma once

#include "Graphics/Core/DdiRecorder.h"
#include "Graphics/Core/GrDev.h"
#include "Graphics/Core/GrTrans.h"

struct FuzzScreen
{
    FuzzScreen()
    {
        device = GrDeviceCreate(GrApi::DIRECT3D_9, 0);
        GrDeviceSelectSettingBank(device, GrBank::WINDOWED);
        GrDeviceApplySettings(device);
        for (const GrTransStack stack : {GR_TRANS_PROJECTION, GR_TRANS_VIEW, GR_TRANS_MODEL})
            GrTransLoadIdentity(stack);
        GrTransPerspective(GR_TRANS_PROJECTION, 1.5f, 1000);
    }

    DdiRecorder recorder;
    HGrDevice device;
};
