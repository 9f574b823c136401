#include "Ui/GameControls/UiReauth.h"

#include "Text/TextNames.h"
#include "Ui/GameControls/UiControls.h"
#include "Ui/GameControls/UiServices.h"

namespace
{
enum : uint32_t
{
    LOG_IN,
    REASON,
    DIALOG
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
    void LogIn()
    {
        if (!g_uiServices.loginDialog)
            return;
        FrEnable(Child(LOG_IN), false);
        m_dialog.Open(Frame(), DIALOG);
    }
    // After a log-in the owner takes this panel away.
    void End(const UiLoginDialogEnded& in)
    {
        m_dialog.Close();
        FrEnable(Child(LOG_IN), !in.isLoggedIn);
        FrNotifyParent(Frame(), in);
    }
    void IsAsking(UiReauthIsAskingMsg& in) { in.isAsking = FrIsValid(Child(DIALOG)); }

private:
    UiLoginDialog m_dialog;
};
constexpr FrRow<Reauth> ROWS[] = {
    FrOn<FrCreateMsg, &Reauth::Create>,
    FrOn<FrLayoutMsg, &Reauth::Arrange>,
    FrFrom<LOG_IN, CtlClicked, &Reauth::LogIn>,
    FrFrom<DIALOG, UiLoginDialogEnded, &Reauth::End>,
    // from its owner
    FrOn<UiReauthIsAskingMsg, &Reauth::IsAsking>,
};
}

constinit const FrClass UiReauthProc = {.rows = ROWS};

// A server may end the dialog, as with the next map. Had the chat the focus before, it would then get the rest of the password.
void UiLoginDialog::Open(FrameId parent, uint32_t child)
{
    m_writtenIn = FrGetKeyFocus();
    FrSetKeyFocus({});
    m_dialog =
        FrCreate(parent, {.id = child, .proc = g_uiServices.loginDialog, .style = FR_STYLE_MODAL | FR_STYLE_WINDOW});
    FrHandlerPush(m_dialog, &UiCtlDlgProc);
}

void UiLoginDialog::Close()
{
    FrDestroy(m_dialog);
    if (FrGetKeyFocus() == FrameId{})
        FrSetKeyFocus(m_writtenIn);
}
