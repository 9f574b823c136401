#include "Ui/Game/Notice/GmNotifyText.h"

#include "Events/ChatEvents.h"
#include "Text/Const/ConstTxtStyle.h"
#include "Ui/BareControls/CtlColor.h"
#include "Ui/Game/Shared/Agent/GmApi.h"
#include "Ui/Game/Shared/Window/GmHud.h"
#include "Ui/Game/Shared/Window/GmNotice.h"
#include "Ui/GameControls/UiControls.h"

#include <algorithm>

namespace
{
class NotifyText : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        const CodedText text(in.Get<NoticeLine>().text);
        if (!text || !*text)
            return FrDestroy(Frame());
        FrHandlerPush(Frame(), &GmNoticeProc);     // first: a text that is known is there at once
        const FrameId line =
            FrCreate(Frame(), {.proc = &CtlTextProc,
                               .style = CTL_TEXT_CENTRE | CTL_TEXT_MIDDLE | FR_STYLE_FILL | FR_STYLE_ARRANGED,
                               .parameter = text});
        CtlTextSetLook(line, {TXT_HEADER_2, FNT_EFFECT_OUTLINE, CTL_COLOR_TEXT});
        FrIgnoreMouse(Frame());
    }
    void Measure(FrMeasureMsg& in) { GmMeasureFirstChild(Frame(), in); }
    void Stay()
    {
        constexpr float LEAST = 3;
        FrSendMessage(Frame(), GmNoticeStayMsg{std::max(GmTextGetReadSeconds(CtlTextGetText(Child(0))), LEAST)});
    }
};
constexpr FrRow<NotifyText> ROWS[] = {
    FrOn<FrCreateMsg, &NotifyText::Create>,
    FrOn<FrMeasureMsg, &NotifyText::Measure>,
    FrFrom<0, CtlTextReady, &NotifyText::Stay>,
};
}

constinit const FrClass GmNotifyTextProc = {.rows = ROWS};
