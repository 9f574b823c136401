#include "Ui/Screens/Account/ActCreate.h"

#include "Client/Mission/MsCli.h"
#include "Net/Client/GcApi.h"
#include "Text/TextNames.h"
#include "Ui/GameControls/UiControls.h"
#include "Ui/GameControls/UiInterfaceState.h"
#include "Ui/GameControls/UiUrl.h"
#include "Ui/Screens/Account/ActChooseAcct.h"
#include "Ui/Screens/Account/ActPages.h"
#include "Ui/Shell/UiPages.h"
#include "Ui/Shell/UiSkins.h"
#include "Ui/Shell/UiWait.h"

namespace
{
// --- The first page: a new account, or one that there is already ---

FR_MESSAGE(7, CreateLoginChanged, bool isNew; bool isComplete;);

enum : uint32_t
{
    HEADER,
    CREATE_NEW,
    ADD_TO_OWN,
    FIELDS
};
constexpr FrChild CHOICE_CHILDREN[] = {
    {HEADER, u"Header", &CtlTextProc, 0, TEXT_HAVE_AN_ACCOUNT},
    {CREATE_NEW, u"BtnCreate", &UiCtlBtnProc, CTL_BTN_RADIO | CTL_BTN_FIRST, TEXT_CREATE_NEW_ACCOUNT},
    {ADD_TO_OWN, u"BtnAdd", &UiCtlBtnProc, CTL_BTN_RADIO, TEXT_ADD_TO_ACCOUNT},
};

class CreateLogin : public CtlInstance
{
public:
    void Create()
    {
        FrHandlerPush(Frame(), &ActPageBandProc);
        FrCreateChildren(Frame(), CHOICE_CHILDREN);
        FrCreate(Frame(), {.id = FIELDS,
                           .proc = &ActCtlLoginLegacyProc,
                           .style = ACT_LOGIN_NO_REMEMBER | FR_STYLE_HIDDEN,
                           .parameter = ActLoginGetDefaults(),
                           .name = u"Auth"});
        CtlTextSetLook(Child(HEADER), {TXT_HEADER_2});
        CtlBtnSetChecked(Child(CREATE_NEW), true);
        FrFormApply(Frame(), u"ActCreate-CreateLogin");
    }
    void Choose()
    {
        FrShow(Child(FIELDS), !IsNew());
        FrSendMessage(Child(FIELDS), ActLoginFocusMsg{});
        Tell();
    }
    void Tell()
    {
        const bool isComplete = FrSendMessage(Child(FIELDS), ActLoginIsCompleteMsg{}).isComplete;
        FrNotifyParent(Frame(), CreateLoginChanged{IsNew(), isComplete});
    }
    void Get(const ActLoginGetMsg& in) { FrSendMessage(Child(FIELDS), in); }

private:
    bool IsNew() const { return CtlBtnIsChecked(Child(CREATE_NEW)); }
};
constexpr FrRow<CreateLogin> CHOICE_ROWS[] = {
    FrOn<FrCreateMsg, &CreateLogin::Create>,
    FrFrom<CREATE_NEW, CtlClicked, &CreateLogin::Choose>,
    FrFrom<ADD_TO_OWN, CtlClicked, &CreateLogin::Choose>,
    FrFrom<FIELDS, ActLoginChanged, &CreateLogin::Tell>,
    FrOn<ActLoginGetMsg, &CreateLogin::Get>,
};
constinit const FrClass ActCreateLoginPage = {.rows = CHOICE_ROWS, .base = &UiArtPanelProc};

// --- All pages ---

enum State : int32_t
{
    CHOICE,
    LOGIN,     // the choice, with an account that there is already
    ADDRESS,
    EMAIL,
    STATES
};
constexpr uint32_t ALL = UiStates(CHOICE, LOGIN, ADDRESS, EMAIL);

enum : uint32_t
{
    ADDRESS_PAGE,
    BOTTOM_BAR,
    EMAIL_PAGE = 5,
    CANCEL = 7,
    CREATE,
    LOGIN_PAGE,
    LOG_IN,
    NEXT,
    BACK = 13,
    TITLE,
    WAIT = 16,
    CHOOSE_ACCOUNT,
    DONE = 19
};

constexpr UiPage PAGES[] = {
    {TITLE, u"TopBarText", &UiCtlTextProc, ALL, uint32_t{CTL_TEXT_CENTRE} | uint32_t{CTL_TEXT_MIDDLE}},
    {BOTTOM_BAR, u"BottomBar", &UiBottomBarProc, ALL},
    {LOGIN_PAGE, u"Login", &ActCreateLoginPage, UiStates(CHOICE, LOGIN)},
    {ADDRESS_PAGE, u"Address", &ActCrAddressProc, UiStates(ADDRESS), FR_STYLE_TAB_STOP},
    {EMAIL_PAGE, u"Email", &ActCrEmailProc, UiStates(EMAIL), FR_STYLE_TAB_STOP},
    {CANCEL, u"BtnCancel", &UiCtlBtnProc, UiStates(CHOICE, LOGIN), CTL_BTN_ART | CTL_BTN_CANCEL, TEXT_CANCEL},
    {BACK, u"BtnPrev", &UiCtlBtnProc, UiStates(ADDRESS, EMAIL), CTL_BTN_ART | CTL_BTN_CANCEL, TEXT_BACK},
    {NEXT, u"BtnNext", &UiCtlBtnProc, UiStates(CHOICE, ADDRESS), CTL_BTN_ART | CTL_BTN_DEFAULT, TEXT_NEXT},
    {LOG_IN, u"BtnLogin", &UiCtlBtnProc, UiStates(LOGIN), CTL_BTN_ART | CTL_BTN_DEFAULT, TEXT_NEXT},
    {CREATE, u"BtnCreate", &UiCtlBtnProc, UiStates(EMAIL), CTL_BTN_ART | CTL_BTN_DEFAULT, TEXT_CREATE},
};

class ActCreate : public CtlInstance
{
public:
    void Create()
    {
        m_wasLoggedIn = GcIsLoggedIn();
        m_pages.InitAt(STATES, CHOICE);
        m_pages.SetNextOf(CHOICE, ADDRESS);
        m_pages.SetNextOf(ADDRESS, EMAIL);
        m_pages.SetBackOf(ADDRESS, CHOICE);
        m_pages.SetBackOf(EMAIL, ADDRESS);
        Show();
    }

    // Each page tells when it can be left.
    void ChangeChoice(const CreateLoginChanged& in)
    {
        m_hasLogin = in.isComplete;
        m_pages.SetCurrent(in.isNew ? CHOICE : LOGIN);
        Show();
    }
    void CheckAddress(const ActPageChecked& in)
    {
        m_hasAddress = in.isValid;
        UpdateButtons();
    }
    void CheckEmail(const ActPageChecked& in)
    {
        m_hasEmail = in.isValid;
        UpdateButtons();
    }
    void GoOn()
    {
        m_pages.GoNext();
        Show();
    }
    void GoBack()
    {
        m_pages.GoBack();
        Show();
    }

    void LogIn();
    void AddOnWeb()
    {
        MsCliChapterMasksReset();
        UiOpenUrlById(UI_URL_STORE);
        Close();
    }
    void Hear(const FrAppMsg& in);
    void ChooseAccount(const ActAccountChosen& in)
    {
        UiWaitFor(Frame(), WAIT, GcEvent::LOGIN, GcKind::LOGIN);
        GcSetPortalAccount(in.name);
        FrDestroy(Child(CHOOSE_ACCOUNT));
    }
    void CancelLogin()
    {
        GcCancelRequests(GcKind::LOGIN);
        FrDestroy(Child(CHOOSE_ACCOUNT));
    }
    void CreateAccount();
    void Finish();
    void Close();

private:
    void Show();
    void UpdateButtons()
    {
        FrEnable(Child(NEXT), m_pages.GetCurrent() == CHOICE || m_hasAddress);
        FrEnable(Child(LOG_IN), m_hasLogin);
        FrEnable(Child(CREATE), m_hasEmail);
    }

    UiInterfaceState m_pages;
    bool m_hasLogin = false, m_hasAddress = false, m_hasEmail = false;
    bool m_wasLoggedIn = false;
};

void ActCreate::Show()
{
    constexpr TextId TITLES[] = {TEXT_YOUR_ACCOUNT, TEXT_YOUR_ACCOUNT, TEXT_YOUR_ADDRESS, TEXT_YOUR_EMAIL_AND_PASSWORD};
    const auto state = static_cast<uint32_t>(m_pages.GetCurrent());
    UiPagesShow(Frame(), PAGES, state, u"ActCreate-Base");
    CtlTextSetText(Child(TITLE), TITLES[state]);
    UpdateButtons();
}

void ActCreate::LogIn()
{
    ActLoginCredentials credentials;
    FrSendMessage(Child(LOGIN_PAGE), ActLoginGetMsg{&credentials});
    UiWaitFor(Frame(), WAIT, GcEvent::LOGIN, GcKind::LOGIN);
    GcRequestLogin(credentials.account, credentials.password, nullptr, credentials.character, credentials.usesPortal);
}

// The portal's account may stand for several of the game: the log-in waits for the player.
void ActCreate::Hear(const FrAppMsg& in)
{
    if (in.event->code != ACT_ACCOUNTS_EVENT || m_pages.GetCurrent() != LOGIN || Child(WAIT) == FrameId{})
        return;
    FrDestroy(Child(WAIT));
    const FrameId dialog = FrCreate(
        Frame(), {.id = CHOOSE_ACCOUNT, .proc = &ActDlgChooseAcctProc, .style = FR_STYLE_MODAL | FR_STYLE_WINDOW});
    FrHandlerPush(dialog, &UiCtlDlgProc);
}

void ActCreate::CreateAccount()
{
    ActLoginCredentials credentials;
    FrSendMessage(Child(EMAIL_PAGE), ActCrEmailGetMsg{&credentials});
    UiWaitFor(Frame(), WAIT, GcEvent::CREATE_ACCOUNT, GcKind::CREATE_ACCOUNT, TEXT_WAIT_CANCEL_MAY_FAIL);
    GcRequestCreateAccount(credentials.account, credentials.password, u"");
}

// The wait was for one of two things: the state tells which.
void ActCreate::Finish()
{
    if (m_pages.GetCurrent() == LOGIN)
        return AddOnWeb();
    GcRequestSetPersonalData(FrSendMessage(Child(ADDRESS_PAGE), ActCrAddressGetMsg{}).address);
    UiTell(Frame(), DONE, TEXT_ACCOUNT_IS_CREATED);
}

// Who came from the log-in logs in anew; who came from the characters still has them.
void ActCreate::Close()
{
    constexpr float SECONDS = 0.25f;
    if (!m_wasLoggedIn)
        GcClearAccount();
    FrEnable(Frame(), false);
    FrFade(Frame(), FR_FADE_DESTROY, 1, 0, SECONDS);
    FrNotifyParent(Frame(), ActCreateClosed{});
}

constexpr FrRow<ActCreate> ROWS[] = {
    FrOn<FrCreateMsg, &ActCreate::Create>,
    FrFrom<LOGIN_PAGE, CreateLoginChanged, &ActCreate::ChangeChoice>,
    FrFrom<ADDRESS_PAGE, ActPageChecked, &ActCreate::CheckAddress>,
    FrFrom<EMAIL_PAGE, ActPageChecked, &ActCreate::CheckEmail>,
    FrFrom<NEXT, CtlClicked, &ActCreate::GoOn>,
    FrFrom<BACK, CtlClicked, &ActCreate::GoBack>,
    FrFrom<LOG_IN, CtlClicked, &ActCreate::LogIn>,
    FrFrom<CREATE, CtlClicked, &ActCreate::CreateAccount>,
    FrFrom<CANCEL, CtlClicked, &ActCreate::Close>,
    FrFrom<WAIT, UiWaitDone, &ActCreate::Finish>,
    FrHear<FrAppMsg, &ActCreate::Hear>,
    FrFrom<CHOOSE_ACCOUNT, ActAccountChosen, &ActCreate::ChooseAccount>,
    FrFrom<CHOOSE_ACCOUNT, ActAccountNotChosen, &ActCreate::CancelLogin>,
    FrFrom<DONE, UiAnswered, &ActCreate::Close>,
};
}

constinit const FrClass ActCreateProc = {.rows = ROWS, .base = &CtlDefProc, .style = FR_STYLE_FILL};
