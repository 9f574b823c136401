// Not built yet.
#include "Ui/Game/View/GmControl.h"

#include "Client/Cinematic/CiCli.h"
#include "Ui/Game/Camera/GmCam.h"
#include "Ui/Game/View/GmWorld.h"

namespace
{
class GmControl : public CtlInstance
{
public:
    void Create()
    {
        FrSetMouseMask(Frame(), FR_MOUSE_ALL);
        GmCamBindFreeKeys(Frame());
    }

    void KeyDown(const FrKeyDownMsg& in)
    {
        if (GmCamGetRequest(GmCamRequest::FREE_FLIGHT) && GmCamFreeKeyDown(in.key))
            return;
    }
    void KeyUp(const FrKeyUpMsg& in) { GmCamFreeKeyUp(in.key); }

    void Press(const FrPressMsg& in)
    {
        if (CiCliIsRunning() || in.button == OsMouseButton::LEFT)
            return;
        GmCamSetRequest(GmCamRequest::TURNING, true);
        FrMouseBeginRelative(in.button);
    }
    void Release(const FrReleaseMsg& in)
    {
        if (in.button != OsMouseButton::LEFT)
            GmCamSetRequest(GmCamRequest::TURNING, false);
    }
    void Look(const FrMouseLookMsg& in) { GmCamDrag(in.held, {in.x, in.y}); }
    void Wheel(const FrWheelMsg& in)
    {
        constexpr int32_t NOTCH = 120;
        if (!CiCliIsRunning())
            GmCamWheel(in.delta / NOTCH);
    }
};

constexpr FrRow<GmControl> ROWS[] = {
    FrOn<FrCreateMsg, &GmControl::Create>,   FrOn<FrKeyDownMsg, &GmControl::KeyDown>,
    FrOn<FrKeyUpMsg, &GmControl::KeyUp>,     FrOn<FrPressMsg, &GmControl::Press>,
    FrOn<FrReleaseMsg, &GmControl::Release>, FrOn<FrMouseLookMsg, &GmControl::Look>,
    FrOn<FrWheelMsg, &GmControl::Wheel>,
};
}

constinit const FrClass GmControlProc = {.rows = ROWS, .base = &GmWorldProc};
