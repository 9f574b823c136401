#include "Ui/Game/Notice/GmAnnouncement.h"

#include "Events/ChatEvents.h"
#include "Ui/GameControls/UiControls.h"

namespace
{
class AnnouncementWindow : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        const CodedText text(in.Get<Announcement>().text);
        FrCreate(Frame(), {.proc = &UiCtlViewProc,
                           .style = CTL_VIEW_BAR_RIGHT | FR_STYLE_FILL,
                           .parameter = CtlViewContent{&CtlTextMlProc, 0, text}});
    }
};
constexpr FrRow<AnnouncementWindow> ROWS[] = {FrOn<FrCreateMsg, &AnnouncementWindow::Create>};
}

constinit const FrClass GmAnnouncementProc = {.rows = ROWS, .base = &CtlDefProc};
