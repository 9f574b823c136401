#include "Ui/Screens/Account/ActFrLogin.h"

#include "Events/ShellEvents.h"
#include "Net/Client/GcApi.h"
#include "Net/Client/GcAuthCmd.h"
#include "Platform/Os/OsUrl.h"
#include "Platform/Pref/PrApi.h"
#include "Text/Const/ConstEula.h"
#include "Text/LangApi.h"
#include "Text/TextNames.h"
#include "Ui/ArtNames.h"
#include "Ui/GameControls/UiControls.h"
#include "Ui/GameControls/UiCtlHideUi.h"
#include "Ui/Screens/Account/ActChooseAcct.h"
#include "Ui/Screens/Account/ActDlgLogin.h"
#include "Ui/Screens/Account/ActEmail.h"
#include "Ui/Screens/Account/ActEula.h"
#include "Ui/Screens/Account/ActMatrixCard.h"
#include "Ui/Screens/Account/ActMotd.h"
#include "Ui/Shell/UiSkins.h"
#include "Ui/Shell/UiWait.h"

namespace
{
constexpr uint32_t NO_REGION = ~0u, RATED_REGION = 1;

enum : uint32_t
{
    BOTTOM_BAR,
    HIDE_UI,
    AGE_MARK,
    AGE_REASON,
    NEWS,
    OPTIONS,
    NOTICE,
    WAIT,
    NAME_CHANGED,
    AGE_TEXT,

    // The dialogs.
    AGREEMENT,
    LOGIN,
    CARD,
    CHANGE_EMAIL,
    CONFIRM_EMAIL,
    CHOOSE_ACCOUNT,
    CONFIRM_LOGIN
};

struct Dialog
{
    uint32_t child;
    const FrClass* proc;
    const char16_t* name;
    TextId label;
};
constexpr Dialog DIALOGS[] = {
    {AGREEMENT, &ActDlgEulaProc, u"Eula", TEXT_USER_AGREEMENT_2},
    {LOGIN, &ActDlgLoginProc, u"Login", TEXT_LOG_IN},
    {CARD, &ActMatrixCardProc, u"MatrixCard", TEXT_SECURITY_CARD},
    {CHANGE_EMAIL, &ActCtlChangeEmailProc, u"Rename", TEXT_EMAIL_CHANGE},
    {CONFIRM_EMAIL, &ActDlgValidationErrorProc, u"ValidationError", TEXT_CONFIRM_EMAIL},
    {CHOOSE_ACCOUNT, &ActDlgChooseAcctProc, u"ChooseAccount", TEXT_EMPTY},
    {CONFIRM_LOGIN, &ActDlgSecondaryAuthProc, u"SecondaryAuth", TEXT_EMPTY},
};

// Who may play, and why others may not: one region wants that to be seen.
template <const UiArt& ART, uint32_t WIDTH>
class AgeSign : public CtlInstance
{
public:
    void Build(const FrBuildMsg& in)
    {
        if (in.Has(0))
            FrContentAddTexture(Frame(), ART, in.rect, {0, 0, WIDTH, ART.size.height}, 0);
    }
};
template <const UiArt& ART, uint32_t WIDTH>
constexpr FrRow<AgeSign<ART, WIDTH>> AGE_ROWS[] = {FrOn<FrBuildMsg, &AgeSign<ART, WIDTH>::Build>};
constexpr UiArt AGE_MARK_ART = ART_AGE_MARK, AGE_REASONS_ART = ART_AGE_REASONS;
constinit const FrClass AgeMarkProc = {.rows = AGE_ROWS<AGE_MARK_ART, 256>};
constinit const FrClass AgeReasonProc = {.rows = AGE_ROWS<AGE_REASONS_ART, 167>};

// Its steps are always the same: log-in, address, agreement, card. Whoever declines one begins anew.
class FrLogin : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in);
    void Build(const FrBuildMsg& in);
    void ShowLogin();
    void ChangeShown(const FrShowMsg& in)
    {
        if (in.isShown)
            ShowLogin();
    }
    void ChangeFonts() { FrInvalidate(Frame()); }
    void Hear(const FrAppMsg& in);

    void LogInAtOnce(const ActLogInMsg& in) { FrSendMessage(Child(LOGIN), ActDlgLoginSubmitMsg{in.password}); }
    void AskForAccount() { FrNotifyParent(Frame(), UiAccountCreateWanted{Region()}); }
    void HideUi(const CtlChecked& in) { PrSetFlag(PR_FLAG_AUTO_HIDE_UI, in.isChecked); }
    void OpenOptions() { GamePost(OptionsWanted{}); }

    // --- The steps ---

    void Begin(const ActDlgLoggedIn& in);
    void ChangeEmail()
    {
        End(CONFIRM_EMAIL);
        HideBehind(CHANGE_EMAIL);
    }
    void SkipEmail()
    {
        End(CONFIRM_EMAIL);
        AskAgreement();
    }
    void TellEmailSent()
    {
        End(CONFIRM_EMAIL);
        ShowLogin();
        UiTell(Frame(), NOTICE, {TEXT_MESSAGE_WAS_SENT_AGAIN, Lit1(m_reply.account)});
    }
    void TellNewName(const ActEmailChanged& in);
    void AskAgreement();
    void Agree(const ActEulaAccepted& in)
    {
        GcSendLoginSetting(in.version);
        End(AGREEMENT);
        AskCard();
    }
    void AskCard();
    void SendCard(const ActMatrixEntered& in)
    {
        UiWaitFor(Frame(), WAIT, GcEvent::LOGIN_TEXT, GcKind::LOGIN_TEXT);
        GcRequestLoginText(in.text);
    }
    void Finish();

    template <uint32_t DIALOG>
    void GiveUp()
    {
        End(DIALOG);
        GcClearAccount();
        ShowLogin();
    }
    void ChooseAccount(const ActAccountChosen& in)
    {
        GcSetPortalAccount(in.name);
        End(CHOOSE_ACCOUNT);
        ShowLogin();
    }
    void AskConfirmation() { Open(CONFIRM_LOGIN); }
    template <uint32_t DIALOG>
    void CancelLogin()
    {
        End(DIALOG);
        GcCancelRequests(GcKind::LOGIN);
        ShowLogin();
    }

private:
    uint32_t Region() const { return m_region == NO_REGION ? m_ownRegion : m_region; }
    void Open(uint32_t dialog, const FrParam& parameter = {});
    void End(uint32_t child) { FrDestroy(Child(child)); }
    void HideBehind(uint32_t dialog, const FrParam& parameter = {})
    {
        FrShow(Child(LOGIN), false);
        FrShow(Child(NEWS), false);
        Open(dialog, parameter);
    }
    void UpdateRating();
    void Arrange() { FrFormApply(Frame(), u"ActFrLogin"); }

    uint32_t m_region = NO_REGION, m_ownRegion = 0;
    GcLoginReply m_reply{};
};

void FrLogin::Create(const FrCreateMsg& in)
{
    constexpr FrChild BUTTONS[] = {
        {BOTTOM_BAR, u"BottomBar", &UiBottomBarProc},
        {HIDE_UI, u"HideUi", &UiCtlHideUiProc},
        {OPTIONS, u"OptionsBtn", &UiCtlBtnProc, CTL_BTN_ART, TEXT_OPTIONS},
    };
    FrCreateChildren(Frame(), BUTTONS);
    CtlBtnSetChecked(Child(HIDE_UI), PrGetFlag(PR_FLAG_AUTO_HIDE_UI));

    const int32_t ownRegion = OsGetUserCountryRegion();
    m_ownRegion = ownRegion < 0 ? 0 : static_cast<uint32_t>(ownRegion);
    GcAuthGetRegion(&m_region);
    UpdateRating();
    Open(LOGIN, in.Get<ActLoginDefaults>());
    FrCreate(Frame(), {.id = NEWS, .proc = &ActMotdProc, .name = u"Motd"});
    Arrange();
    ShowLogin();
}

void FrLogin::Open(uint32_t dialog, const FrParam& parameter)
{
    const Dialog& row = DIALOGS[dialog - AGREEMENT];
    if (Child(dialog) != FrameId{})
        return;     // a server asks twice
    const FrameId frame = FrCreate(Frame(), {.id = dialog, .proc = row.proc, .parameter = parameter, .name = row.name});
    FrHandlerPush(frame, &UiCtlDlgProc);
    FrSetLabel(frame, row.label);
    Arrange();
}

void FrLogin::ShowLogin()
{
    FrShow(Child(LOGIN), true);
    FrEnable(Child(LOGIN), true);
    FrSetKeyFocus(Child(LOGIN));
    FrShow(Child(NEWS), true);
}

void FrLogin::Build(const FrBuildMsg& in)
{
    constexpr uint32_t LAYER = 5;
    struct Logo
    {
        const UiArt& art;
        float below;     // how far it reaches over the upper edge
    };
    constexpr Logo USUAL = {ART_LOGO, -18}, TRADITIONAL = {ART_LOGO_TALL, 0}, SIMPLIFIED = {ART_LOGO_TALL, 26};
    if (!in.Has(LAYER))
        return;
    const auto isRead = [](uint32_t language)
    { return TextGetLanguage() == language || OsGetUserLanguage() == language; };
    const Logo& logo = isRead(LANGUAGE_CHINESE_TRADITIONAL)  ? TRADITIONAL
                       : isRead(LANGUAGE_CHINESE_SIMPLIFIED) ? SIMPLIFIED
                                                             : USUAL;
    const auto width = static_cast<float>(logo.art.size.width), height = static_cast<float>(logo.art.size.height);
    const float x = (in.rect.x1 - width) / 2, top = in.rect.y1 + logo.below;
    UiArtAdd(Frame(), logo.art, {x, top - height, x + width, top}, LAYER);
}

void FrLogin::UpdateRating()
{
    const bool isShown = Region() == RATED_REGION;
    if (isShown == (Child(AGE_MARK) != FrameId{}))
        return;
    for (const uint32_t child : {AGE_MARK, AGE_REASON, AGE_TEXT})
        End(child);
    if (!isShown)
        return;
    constexpr FrChild RATING[] = {
        {AGE_MARK, u"RatingKorea", &AgeMarkProc},
        {AGE_REASON, u"RatingKoreaReason", &AgeReasonProc},
        {AGE_TEXT, u"RatingKoreaTxt", &CtlTextProc, CTL_TEXT_CENTRE, TEXT_AGE_RATING},
    };
    FrCreateChildren(Frame(), RATING);
    CtlTextSetLook(Child(AGE_TEXT), {TXT_HEADER_2});
    Arrange();
}

void FrLogin::Hear(const FrAppMsg& in)
{
    if (const auto* hello = GcEventAs<GcHello>(in.event))
    {
        m_region = hello->region;
        UpdateRating();
    }
    else if (in.event->code == ACT_ACCOUNTS_EVENT && FrIsVisible(Frame()))     // else the account pages have asked
        Open(CHOOSE_ACCOUNT);
}

void FrLogin::Begin(const ActDlgLoggedIn& in)
{
    m_reply = *in.reply;
    End(CONFIRM_LOGIN);
    if (in.address != ADDRESS_UNCONFIRMED && in.address != ADDRESS_UNCONFIRMED_AGAIN)
        return AskAgreement();
    HideBehind(CONFIRM_EMAIL, ActValidationParam{m_reply.account});
}

// The player logs in anew with that name.
void FrLogin::TellNewName(const ActEmailChanged& in)
{
    UiTell(Frame(), NAME_CHANGED, {TEXT_ACCOUNT_NAME_HAS_CHANGED, Lit1(in.reply->oldName), Lit2(in.reply->newName)});
    GcClearAccount();
    FrSendMessage(Child(LOGIN), ActDlgLoginClearMsg{});
    End(CHANGE_EMAIL);
    ShowLogin();
}

void FrLogin::AskAgreement()
{
    const uint32_t region = GcGetAccountRegion();
    if (region < EULA_REGIONS)
        if (const uint32_t version = ConstEulaGet(region).version; version && version != m_reply.agreementVersion)
            return HideBehind(AGREEMENT, region);
    AskCard();
}

void FrLogin::AskCard()
{
    if (!m_reply.asksMatrix)
        return Finish();
    HideBehind(CARD, ActMatrixCardParam{m_reply.matrixCells});
}

void FrLogin::Finish()
{
    End(CARD);
    FrEnable(Frame(), false);
    FrNotifyParent(Frame(), UiLoggedIn{&m_reply});
}

constexpr FrRow<FrLogin> ROWS[] = {
    FrOn<FrCreateMsg, &FrLogin::Create>,
    FrOn<FrBuildMsg, &FrLogin::Build>,
    FrOn<FrShowMsg, &FrLogin::ChangeShown>,
    FrHear<FrFontTableMsg, &FrLogin::ChangeFonts>,
    FrHear<FrAppMsg, &FrLogin::Hear>,
    FrOn<ActLogInMsg, &FrLogin::LogInAtOnce>,
    FrFrom<HIDE_UI, CtlChecked, &FrLogin::HideUi>,
    FrFrom<OPTIONS, CtlClicked, &FrLogin::OpenOptions>,
    // the log-in, and the address
    FrFrom<LOGIN, ActDlgLoggedIn, &FrLogin::Begin>,
    FrFrom<LOGIN, ActDlgCreateWanted, &FrLogin::AskForAccount>,
    FrFrom<LOGIN, ActDlgPortalNotice, &FrLogin::AskConfirmation>,
    FrFrom<CONFIRM_EMAIL, ActEmailChangeWanted, &FrLogin::ChangeEmail>,
    FrFrom<CONFIRM_EMAIL, ActEmailCancelled, &FrLogin::GiveUp<CONFIRM_EMAIL>>,
    FrFrom<CONFIRM_EMAIL, ActEmailSkipped, &FrLogin::SkipEmail>,
    FrFrom<CONFIRM_EMAIL, ActEmailSent, &FrLogin::TellEmailSent>,
    FrFrom<NOTICE, UiAnswered, &FrLogin::AskAgreement>,
    FrFrom<CHANGE_EMAIL, ActEmailChanged, &FrLogin::TellNewName>,
    FrFrom<CHANGE_EMAIL, ActEmailChangeCancelled, &FrLogin::GiveUp<CHANGE_EMAIL>>,
    // agreement and card
    FrFrom<AGREEMENT, ActEulaAccepted, &FrLogin::Agree>,
    FrFrom<AGREEMENT, ActEulaDeclined, &FrLogin::GiveUp<AGREEMENT>>,
    FrFrom<CARD, ActMatrixEntered, &FrLogin::SendCard>,
    FrFrom<CARD, ActMatrixCancelled, &FrLogin::GiveUp<CARD>>,
    FrFrom<WAIT, UiWaitDone, &FrLogin::Finish>,
    FrFrom<WAIT, UiWaitFailed, &FrLogin::GiveUp<CARD>>,
    // the portal
    FrFrom<CHOOSE_ACCOUNT, ActAccountChosen, &FrLogin::ChooseAccount>,
    FrFrom<CHOOSE_ACCOUNT, ActAccountNotChosen, &FrLogin::CancelLogin<CHOOSE_ACCOUNT>>,
    FrFrom<CONFIRM_LOGIN, ActSecondaryAuthEnded, &FrLogin::CancelLogin<CONFIRM_LOGIN>>,
};
}

constinit const FrClass ActFrLoginProc = {.rows = ROWS, .base = &CtlDefProc};
