#include "Ui/Screens/Account/ActEmail.h"

#include "Net/Client/GcApi.h"
#include "Text/Rules/GmName.h"
#include "Text/TextNames.h"
#include "Ui/BareControls/CtlColor.h"
#include "Ui/GameControls/UiControls.h"
#include "Ui/Screens/Account/ActDlgLogin.h"
#include "Ui/Shell/UiError.h"
#include "Ui/Shell/UiWait.h"

namespace
{
// --- The notice ---

enum : uint32_t
{
    SENT_TO,
    CHANGE,
    SEND_AGAIN,
    GO_ON,
    CANCEL,
    WAIT
};

constexpr FrChild CHILDREN[] = {
    {CHANGE, nullptr, &CtlTextMlProc, FR_STYLE_ARRANGED, TEXT_LINK_CHANGE_ADDRESS},
    {SEND_AGAIN, nullptr, &CtlTextMlProc, FR_STYLE_ARRANGED, TEXT_LINK_SEND_AGAIN},
    {GO_ON, nullptr, &CtlTextMlProc, FR_STYLE_ARRANGED, TEXT_LINK_GO_ON},
    {CANCEL, nullptr, &UiCtlBtnProc, CTL_BTN_ART | CTL_BTN_WIDER | CTL_BTN_CANCEL | FR_STYLE_ARRANGED, TEXT_CANCEL},
};

class ValidationError : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        const char16_t* account = in.Get<ActValidationParam>().account;
        FrCreate(Frame(), {.id = SENT_TO,
                           .proc = &CtlTextProc,
                           .style = FR_STYLE_ARRANGED,
                           .parameter = CodedText{TEXT_MESSAGE_WAS_SENT, Lit1(account ? account : u"")}});
        FrCreateChildren(Frame(), CHILDREN);
        for (const uint32_t link : {CHANGE, SEND_AGAIN, GO_ON})
        {
            FrSendMessage(Child(link), CtlTextMlLinkColorMsg{CTL_COLOR_LABEL});
            FrSendMessage(Child(link), CtlTextMlLinkHoverColorMsg{CTL_COLOR_HOVER});
        }
    }
    void Arrange(FrRoom& in)
    {
        constexpr MarginsConstraints WIDTH = {MARGINS_LEAST_WIDTH, 320, 0};
        Margins room(in);
        const float gap = FrGetFontHeight(Frame());
        for (const uint32_t line : {SENT_TO, CHANGE, SEND_AGAIN, GO_ON})
        {
            room.Place(Child(line), MARGINS_TOP | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT, WIDTH);
            room.Inset(MARGINS_TOP, gap);
        }
        room.Place(Child(CANCEL), MARGINS_TOP | MARGINS_RIGHT | MARGINS_CUT_HEIGHT);
    }

    void Send()
    {
        UiWaitFor(Frame(), WAIT, GcEvent::SECONDARY_AUTH, GcKind::SECONDARY_AUTH);
        GcRequestSecondaryAuth();
    }
    void Retry(const UiWaitFailed& in)
    {
        if (in.wantsAgain)
            Send();
    }
    template <typename Note>
    void Tell()
    {
        FrNotifyParent(Frame(), Note{});
    }
};
constexpr FrRow<ValidationError> ROWS[] = {
    FrOn<FrCreateMsg, &ValidationError::Create>,
    FrOn<FrLayoutMsg, &ValidationError::Arrange>,
    FrOn<FrMeasureMsg, &ValidationError::Arrange>,
    FrFrom<CHANGE, CtlLinkClicked, &ValidationError::Tell<ActEmailChangeWanted>>,
    FrFrom<SEND_AGAIN, CtlLinkClicked, &ValidationError::Send>,
    FrFrom<GO_ON, CtlLinkClicked, &ValidationError::Tell<ActEmailSkipped>>,
    FrFrom<CANCEL, CtlClicked, &ValidationError::Tell<ActEmailCancelled>>,
    FrFrom<WAIT, UiWaitDone, &ValidationError::Tell<ActEmailSent>>,
    FrFrom<WAIT, UiWaitFailed, &ValidationError::Retry>,
};

// --- Another address ---

enum : uint32_t
{
    TITLE,
    EMAIL,
    REPEATED,
    PASSWORD,
    EMAIL_LABEL,
    REPEATED_LABEL,
    PASSWORD_LABEL,
    SUBMIT,
    BACK,
    EMAIL_WAIT,
    PROBLEM
};

constexpr FrChild EMAIL_CHILDREN[] = {
    {EMAIL_LABEL, u"TxtEmail1", &CtlTextProc, CTL_TEXT_MIDDLE, TEXT_NEW_EMAIL},
    {REPEATED_LABEL, u"TxtEmail2", &CtlTextProc, CTL_TEXT_MIDDLE, TEXT_REPEAT_NEW_EMAIL},
    {PASSWORD_LABEL, u"TxtPass", &CtlTextProc, CTL_TEXT_MIDDLE, TEXT_LOG_IN_PASSWORD},
    {EMAIL, u"EditEmail1", &UiCtlEditProc},
    {REPEATED, u"EditEmail2", &UiCtlEditProc},
    {PASSWORD, u"EditPass", &UiCtlEditProc, CTL_EDIT_PASSWORD},
    {SUBMIT, u"BtnSubmit", &UiCtlBtnProc, CTL_BTN_ART | CTL_BTN_WIDER | CTL_BTN_DEFAULT | FR_STYLE_DISABLED,
     TEXT_CHANGE},
    {BACK, u"BtnCancel", &UiCtlBtnProc, CTL_BTN_ART | CTL_BTN_WIDER | CTL_BTN_CANCEL, TEXT_CANCEL},
};

class ChangeEmail : public CtlInstance
{
public:
    void Create();
    void Check()
    {
        FrEnable(Child(SUBMIT), !Text(EMAIL).empty() && !Text(REPEATED).empty() && !Text(PASSWORD).empty());
    }
    template <uint32_t NEXT>
    void GoOn()
    {
        FrSetKeyFocus(Child(NEXT));
    }
    void Submit();
    void Finish(const UiWaitDone& in) { FrNotifyParent(Frame(), ActEmailChanged{&in.Get<GcChangeAccountReply>()}); }
    void Fail(const UiWaitFailed& in)
    {
        if (in.wantsAgain)
            return Submit();
        // Nobody knows whether the server has made the change: either name may be the one to log in with.
        if (in.result == GC_CONNECTION_LOST)
            return Cancel();
        StartAgain();
    }
    void StartAgain()
    {
        CtlEditSetText(Child(PASSWORD), u"");
        FrSetKeyFocus(Child(PASSWORD));
        Check();
    }
    void Cancel() { FrNotifyParent(Frame(), ActEmailChangeCancelled{}); }

private:
    std::u16string_view Text(uint32_t field) const { return CtlEditGetText(Child(field)); }
};

void ChangeEmail::Create()
{
    char16_t account[GC_ACCOUNT_NAME_SIZE];
    GcGetAccountName(account, std::size(account));
    FrCreate(Frame(), {.id = TITLE,
                       .proc = &CtlTextProc,
                       .parameter = CodedText{TEXT_CHANGE_ADDRESS_OF, Lit1(account)},
                       .name = u"TxtTitle"});
    FrCreateChildren(Frame(), EMAIL_CHILDREN, u"ActCtlChangeEmail");
    for (const uint32_t label : {EMAIL_LABEL, REPEATED_LABEL, PASSWORD_LABEL})
        FrSendMessage(Child(label), CtlTextColorMsg{CTL_COLOR_LABEL});
    for (const uint32_t field : {EMAIL, REPEATED})
        FrSendMessage(Child(field), CtlEditLimitMsg{GC_ACCOUNT_NAME_SIZE});
    FrSendMessage(Child(PASSWORD), CtlEditLimitMsg{GC_PASSWORD_SIZE});
    FrSetKeyFocus(Child(EMAIL));
}

void ChangeEmail::Submit()
{
    const std::u16string email(Text(EMAIL));
    char16_t checked[GC_ACCOUNT_NAME_SIZE], account[GC_ACCOUNT_NAME_SIZE];
    if (GmNameCheckEmail(checked, email.c_str(), 0) != GM_TEXT_OK)
    {
        ActTellBadAddress(Frame(), PROBLEM, checked);
        return;
    }
    GcGetAccountName(account, std::size(account));
    if (email == account || email != Text(REPEATED))
    {
        UiErrorCreateDialog(Frame(), PROBLEM,
                            email == account ? CodedText(TEXT_EMAIL_IS_YOURS) : CodedText(TEXT_NEW_EMAILS_DIFFER));
        return;
    }
    char16_t password[GC_PASSWORD_SIZE];
    ActCopyText(Child(PASSWORD), password);
    UiWaitFor(Frame(), EMAIL_WAIT, GcEvent::CHANGE_ACCOUNT_NAME, GcKind::CHANGE_ACCOUNT_NAME,
              TEXT_WAIT_CANCEL_MAY_FAIL);
    GcRequestChangeAccountName(email.c_str(), password);
    MemWipe(password, sizeof password);
}

constexpr FrRow<ChangeEmail> EMAIL_ROWS[] = {
    FrOn<FrCreateMsg, &ChangeEmail::Create>,
    FrFrom<EMAIL, CtlChanged, &ChangeEmail::Check>,
    FrFrom<REPEATED, CtlChanged, &ChangeEmail::Check>,
    FrFrom<PASSWORD, CtlChanged, &ChangeEmail::Check>,
    FrFrom<EMAIL, CtlEditTabbed, &ChangeEmail::GoOn<REPEATED>>,
    FrFrom<REPEATED, CtlEditTabbed, &ChangeEmail::GoOn<PASSWORD>>,
    FrFrom<PASSWORD, CtlEditTabbed, &ChangeEmail::GoOn<EMAIL>>,
    FrFrom<SUBMIT, CtlClicked, &ChangeEmail::Submit>,
    FrFrom<BACK, CtlClicked, &ChangeEmail::Cancel>,
    FrFrom<PROBLEM, UiErrorClosed, &ChangeEmail::StartAgain>,
    FrFrom<EMAIL_WAIT, UiWaitDone, &ChangeEmail::Finish>,
    FrFrom<EMAIL_WAIT, UiWaitFailed, &ChangeEmail::Fail>,
};
}

constinit const FrClass ActDlgValidationErrorProc = {.rows = ROWS, .base = &CtlDefProc};
constinit const FrClass ActCtlChangeEmailProc = {.rows = EMAIL_ROWS, .base = &CtlDefProc};
