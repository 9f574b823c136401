#include "Ui/Game/Match/ObserveAuto.h"

#include "Client/Character/ChCli.h"
#include "Events/PrefEvents.h"
#include "Platform/Pref/PrApi.h"
#include "Text/TextNames.h"
#include "Ui/Game/Shared/Camera/GmCam.h"
#include "Ui/GameControls/UiControls.h"

namespace
{
class ObserveAuto : public CtlInstance
{
public:
    void Create()
    {
        FrCreate(Frame(), {.id = BOX,
                           .proc = &UiCtlBtnProc,
                           .style = CTL_BTN_CHECK | FR_STYLE_FILL | FR_STYLE_MEASURES,
                           .parameter = TEXT_CAMERA_FINDS_ACTION});
        Show();
    }
    void Set(const CtlChecked& in)
    {
        PrSetFlag(PR_FLAG_DIRECTOR_CAMERA, in.isChecked);
        GmCamSetRequest(GmCamRequest::DIRECTOR, in.isChecked);
        CharCliSetCameraFlag(in.isChecked);
    }
    void Change(const FlagChanged& in)
    {
        if (in.row == PR_FLAG_DIRECTOR_CAMERA)
            Show();
    }

private:
    static constexpr uint32_t BOX = 0;
    void Show() { CtlBtnSetChecked(Child(BOX), PrGetFlag(PR_FLAG_DIRECTOR_CAMERA)); }
};
constexpr FrRow<ObserveAuto> ROWS[] = {
    FrOn<FrCreateMsg, &ObserveAuto::Create>,
    FrFrom<0, CtlChecked, &ObserveAuto::Set>,
    FrHear<FlagChanged, &ObserveAuto::Change>,
};
}

constinit const FrClass ObserveAutoProc = {.rows = ROWS};
