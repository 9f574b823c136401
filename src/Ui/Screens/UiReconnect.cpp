#include "Ui/Screens/UiReconnect.h"

#include "Text/TextNames.h"
#include "Ui/ArtNames.h"
#include "Ui/GameControls/UiControls.h"
#include "Ui/GameControls/UiCountdown.h"

namespace
{
enum : uint32_t
{
    YES,
    ICON,
    TIMER,
    NO,
    MESSAGE
};

constexpr int32_t SECONDS = 3;

constexpr FrChild CHILDREN[] = {
    {YES, u"BtnYes", &UiCtlBtnProc, CTL_BTN_ART | CTL_BTN_DEFAULT, TEXT_YES},
    {NO, u"BtnNo", &UiCtlBtnProc, CTL_BTN_ART | CTL_BTN_CANCEL, TEXT_NO},
};

class UiReconnect : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        const auto& [isDelayed, text] = in.Get<UiReconnectParam>();
        FrHandlerPush(Frame(), &UiCtlDlgProc);
        FrCreateChildren(Frame(), CHILDREN);
        FrCreate(Frame(), {.id = MESSAGE, .proc = &CtlTextMlProc, .parameter = text, .name = u"TxtMessage"});
        if (isDelayed)
        {
            UiCountdownSet(m_left, -SECONDS);
            FrEnable(Child(YES), false);
            FrCreate(
                Frame(),
                {.id = TIMER, .proc = &CtlTextProc, .style = CTL_TEXT_MIDDLE | CTL_TEXT_RIGHT, .name = u"TxtTimer"});
            ShowTime();
            FrMsgSubscribe<FrTickMsg>(*this);
        }
        FrFormApply(Frame(), u"DlgReconnect");
    }
    void Draw(const FrBuildMsg& in)
    {
        constexpr float SIDE = 64, EDGE = 12;
        constexpr uint32_t LAYER = 4, QUESTION = 1;
        const float top = in.rect.y1 - EDGE;
        UiArtAdd(Frame(), ART_MESSAGE_SIGNS, {EDGE, top - SIDE, EDGE + SIDE, top}, LAYER, QUESTION);
    }

    void Tick(const FrTickMsg& in)
    {
        bool hasChanged;
        if (UiCountdownAdvance(m_left, in.realSeconds, hasChanged) >= 0)
        {
            FrDestroy(Child(TIMER));
            FrEnable(Child(YES), true);
            FrMsgUnsubscribe<FrTickMsg>(*this);
        }
        else if (hasChanged)
            ShowTime();
    }
    void ShowTime() { CtlTextSetText(Child(TIMER), UiCountdownText(m_left)); }

    void Want() { FrNotifyParent(Frame(), UiReconnectWanted{}); }
    void Decline() { FrNotifyParent(Frame(), UiReconnectDeclined{}); }

private:
    UiCountdown m_left;
};

constexpr FrRow<UiReconnect> ROWS[] = {
    FrOn<FrCreateMsg, &UiReconnect::Create>,     FrOn<FrBuildMsg, &UiReconnect::Draw>,
    FrFrom<YES, CtlClicked, &UiReconnect::Want>, FrFrom<NO, CtlClicked, &UiReconnect::Decline>,
    FrHearWhile<FrTickMsg, &UiReconnect::Tick>,
};
}

constinit const FrClass UiReconnectProc = {.rows = ROWS, .base = &CtlDefProc, .style = FR_STYLE_MODAL};
