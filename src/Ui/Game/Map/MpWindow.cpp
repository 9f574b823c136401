#include "Ui/Game/Map/MpWindow.h"

#include "Client/Mission/MsCli.h"
#include "Text/Const/ConstMission.h"
#include "Text/TextNames.h"
#include "Ui/Game/Map/MpView.h"

namespace
{
class Window : public CtlInstance
{
public:
    void Create()
    {
        constexpr uint32_t VIEW = 0;
        const MapId map = MsCliGetMapId();
        FrCreate(Frame(), {.id = VIEW, .proc = &MpViewProc, .style = MP_VIEW_WHOLE | FR_STYLE_FILL, .name = u"View"});
        FrSetLabel(Frame(), map != MISSION_NONE ? ConstMissionGet(map).name : TEXT_MISSION_MAP);
    }
};
constexpr FrRow<Window> ROWS[] = {
    FrOn<FrCreateMsg, &Window::Create>,
};
}

constinit const FrClass MpWindowProc = {.rows = ROWS};
