#include "Ui/GameControls/UiReauth.h"

#include "Events/ControlEvents.h"
#include "Text/TextNames.h"
#include "Ui/GameControls/UiControls.h"

namespace
{
enum : uint32_t
{
    LOG_IN,
    REASON
};

class Reauth : public CtlInstance
{
public:
    void Create()
    {
        FrCreate(Frame(), {.id = LOG_IN,
                           .proc = &UiCtlBtnProc,
                           .style = CTL_BTN_ART | CTL_BTN_WIDE | CTL_BTN_WIDER,
                           .parameter = TEXT_LOG_IN_4});
        FrCreate(Frame(), {.id = REASON,
                           .proc = &CtlTextProc,
                           .style = CTL_TEXT_CENTRE | CTL_TEXT_MIDDLE,
                           .parameter = TEXT_ACCOUNT_CONNECTION_LOST});
    }
    void Arrange(const FrLayoutMsg& in)
    {
        const float width = in.width * 0.75f, height = in.height / 2;
        const float x = in.width * 0.125f, y = in.height * 0.45f;
        FrSetPlacement(Child(REASON), {x, y, x + width, y + height});
        const FrArea button = FrMeasure(Child(LOG_IN), in);
        const float left = (in.width - button.width) / 2, bottom = in.height / 4;
        FrSetPlacement(Child(LOG_IN), {left, bottom, left + button.width, bottom + button.height});
    }
    void LogIn() { GamePost(LogInWanted{}); }
};
constexpr FrRow<Reauth> ROWS[] = {
    FrOn<FrCreateMsg, &Reauth::Create>,
    FrOn<FrLayoutMsg, &Reauth::Arrange>,
    FrFrom<LOG_IN, CtlClicked, &Reauth::LogIn>,
};
}

constinit const FrClass UiReauthProc = {.rows = ROWS};
