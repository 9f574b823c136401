#include "Ui/Shell/DlgTimeout.h"

#include "Text/TextNames.h"
#include "Ui/GameControls/UiCtlDlg.h"

#include <algorithm>
#include <cmath>
#include <string>

namespace
{
class Timeout : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in) { m_text = in.Text() ? in.Text() : u""; }

    // A timer is numbered by the seconds that were left when it was set.
    void Count(const FrTimerMsg& in)
    {
        const auto passed = static_cast<uint32_t>(std::lround(std::max(in.seconds, 0.0f)));
        const uint32_t left = in.timer - std::min(passed, in.timer);
        FrSendMessage(Frame(), DlgMsgTextMsg{{TEXT_SECONDS_LEFT, Str1(CodedText(m_text.c_str())), Num1(left)}});
        if (left)
            return FrTimerSet(Frame(), left, 1);
        FrNotifyParent(Frame(), DlgMsgAnswered{DlgMsgButton::NO});
        FrDestroy(Frame());
    }

private:
    std::u16string m_text;     // coded
};
constexpr FrRow<Timeout> ROWS[] = {
    FrOn<FrCreateMsg, &Timeout::Create>,
    FrOn<FrTimerMsg, &Timeout::Count>,
};
}

constinit const FrClass DlgTimeoutProc = {
    .rows = ROWS, .base = &UiCtlDlgMsgProc, .style = uint32_t{DLG_MSG_YES} | uint32_t{DLG_MSG_NO}};

FrameId DlgTimeoutAsk(FrameId asker, uint32_t child, CodedText question, uint32_t seconds)
{
    FrDestroy(FrGetChild(asker, child));
    const FrameId box = FrCreate(asker, {.id = child, .proc = &DlgTimeoutProc, .parameter = question});
    FrHandlerPush(box, &UiCtlDlgProc);
    DlgMsgSetLabel(box, DlgMsgButton::YES, TEXT_YES);
    DlgMsgSetLabel(box, DlgMsgButton::NO, TEXT_NO);
    FrTimerSet(box, seconds, 0);
    return box;
}
