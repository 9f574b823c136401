#include "Ui/Screens/Account/ActDlgLogin.h"

#include "Base/rtl/Log.h"
#include "Base/rtl/Path.h"
#include "Base/rtl/Str.h"
#include "Client/Friend/Friend.h"
#include "Client/Mission/MsCli.h"
#include "Download/Dn/DnApi.h"
#include "Events/ShellEvents.h"
#include "Messages/ServerResult.h"
#include "Net/Client/GcAuthCmd.h"
#include "Platform/Evt/EvtRecall.h"
#include "Platform/Install/InInstall.h"
#include "Platform/Main/MainCli.h"
#include "Platform/Main/Param.h"
#include "Platform/Os/OsPath.h"
#include "Platform/Pref/PrApi.h"
#include "Sound/SndApi.h"
#include "Text/LangApi.h"
#include "Text/Rules/GmName.h"
#include "Text/Rules/GmRegion.h"
#include "Text/TextNames.h"
#include "Ui/BareControls/CtlColor.h"
#include "Ui/GameControls/UiControls.h"
#include "Ui/GameControls/UiCtlUrl.h"
#include "Ui/GameControls/UiUrl.h"
#include "Ui/Screens/Account/ActMatrixCard.h"
#include "Ui/Shell/UiError.h"
#include "Ui/Shell/UiSkins.h"
#include "Ui/Shell/UiWait.h"

#include <algorithm>

namespace
{
enum : uint32_t
{
    FIELDS = 1,
    LOG_IN = 2,
    CREATE = 3,
    TERRITORY = 4,
    TERRITORY_LABEL = 5,
    FORGOT = 6,
    SUPPORT = 8,
    TEST = 9,
    WAIT = 10,
    NOT_SENT = 11
};

constexpr FrChild CHILDREN[] = {
    {LOG_IN, u"BtnLogin", &UiCtlBtnProc,
     CTL_BTN_ART | CTL_BTN_WIDER | CTL_BTN_DEFAULT | FR_STYLE_DISABLED | FR_STYLE_TAB_STOP, TEXT_LOG_IN},
    {CREATE, u"BtnCreate", &CtlTextBtnProc, 0, TEXT_CREATE_AN_ACCOUNT},
    {FORGOT, u"BtnForgot", &CtlTextBtnProc, 0, TEXT_FORGOT_PASSWORD},
    {TEST, u"BtnNetDiag", &CtlTextBtnProc, 0, TEXT_TEST_CONNECTION},
    {TERRITORY, u"DrpTerritory", &UiCtlDropListProc},
    {TERRITORY_LABEL, u"TxtTerritory", &CtlTextProc, 0, TEXT_REGION},
};

// Where the client of a region lets the player choose the partner who keeps the account.
struct Territory
{
    uint32_t region;
    ActAccountEnding ending;
    TextId text;
};
constexpr Territory TERRITORIES[] = {
    {7, ActAccountEnding::BY_REGION, TEXT_REGION_WORLDWIDE},
    {REGION_CHINA_1, ActAccountEnding::PARTNER_1, TEXT_REGION_CHINA_1},
    {REGION_CHINA_2, ActAccountEnding::PARTNER_2, TEXT_REGION_CHINA_2},
};

class DlgLogin : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in);

    // A password doesn't stay where nobody looks.
    FrFlow ChangeFocus(const FrFocusMsg& in)
    {
        TurnTo(in.hasFocus);
        return FrFlow::STOP;
    }
    void ChangeShown(const FrShowMsg& in) { TurnTo(in.isShown); }

    void CheckFields(const ActLoginChanged& in) { FrEnable(Child(LOG_IN), in.isComplete); }
    void LogIn()
    {
        ActLoginCredentials credentials;
        FrSendMessage(Child(FIELDS), ActLoginGetMsg{&credentials});
        Submit(credentials, credentials.password);
    }
    void LogInAtOnce(const ActDlgLoginSubmitMsg& in)
    {
        ActLoginCredentials credentials;
        FrSendMessage(Child(FIELDS), ActLoginGetMsg{&credentials});
        Submit(credentials, in.password);
    }
    void Clear() { FrSendMessage(Child(FIELDS), ActLoginClearMsg{}); }

    void AskForAccount() { FrNotifyParent(Frame(), ActDlgCreateWanted{}); }
    void ForgetPassword()
    {
        constexpr uint32_t NEW_PASSWORD = 17;
        UiOpenUrlById(NEW_PASSWORD);
    }
    void TestConnection();
    void ChooseTerritory()
    {
        const auto ending = static_cast<ActAccountEnding>(CtlDropListGetChosenValue(Child(TERRITORY)));
        FrSendMessage(Child(FIELDS), ActLoginEndingMsg{ending});
    }
    void UpdateTerritory();

    void Hear(const FrAppMsg& in);
    void Finish(const UiWaitDone& in);
    void TryElsewhere(UiWaitRefused& in);
    void Fail(const UiWaitFailed& in)
    {
        if (in.result == RESULT_OTHER_REGION)
            GcClearAccount();
        StartAgain();
    }
    void StartAgain()
    {
        FrSendMessage(Child(FIELDS), ActLoginClearPasswordMsg{});
        FrSendMessage(Child(FIELDS), ActLoginFocusMsg{});
    }

private:
    void TurnTo(bool isHere);
    void Submit(const ActLoginCredentials& credentials, const char16_t* password);
    bool IsWaiting() const { return Child(WAIT) != FrameId{}; }

    AddressState m_address = ADDRESS_CONFIRMED;
};

void DlgLogin::Create(const FrCreateMsg& in)
{
    constexpr float LIST_HEIGHT = 150;
    FrSetDrawOrder(
        FrCreate(
            Frame(),
            {.id = FIELDS, .proc = &ActCtlLoginLegacyProc, .parameter = in.Get<ActLoginDefaults>(), .name = u"Login"}),
        -1);
    FrCreateChildren(Frame(), CHILDREN);
    FrCreate(Frame(), {.id = SUPPORT, .proc = &UiCtlUrlProc, .parameter = UI_CTL_URL_SUPPORT, .name = u"UrlSupport"});
    for (const uint32_t link : {CREATE, FORGOT, TEST, SUPPORT})
    {
        FrSendMessage(Child(link), CtlTextBtnColorMsg{CTL_COLOR_LABEL});
        FrSendMessage(Child(link), CtlTextBtnHoverColorMsg{CTL_COLOR_HOVER});
        FrHandlerPush(Child(link), &UiArtBulletProc);
    }
    for (const Territory& territory : TERRITORIES)
        CtlDropListAddItem(Child(TERRITORY), territory.text, static_cast<uint32_t>(territory.ending));
    FrSendMessage(Child(TERRITORY), CtlDropListHeightMsg{LIST_HEIGHT});
    for (const uint32_t child : {TERRITORY, TERRITORY_LABEL})
        FrSetDrawOrder(Child(child), 1);
    FrFormApply(Frame(), u"ActDlgLogin");
    UpdateTerritory();
    CheckFields({FrSendMessage(Child(FIELDS), ActLoginIsCompleteMsg{}).isComplete});
}

void DlgLogin::TurnTo(bool isHere)
{
    if (IsWaiting())
        return;
    if (isHere)
        FrSendMessage(Child(FIELDS), ActLoginFocusMsg{});
    else
        FrSendMessage(Child(FIELDS), ActLoginClearPasswordMsg{});
}

void DlgLogin::Submit(const ActLoginCredentials& credentials, const char16_t* password)
{
    char16_t checked[GC_ACCOUNT_NAME_SIZE];
    const uint32_t options = GM_EMAIL_NO_DOT | (credentials.usesPortal ? uint32_t{GM_EMAIL_BACKSLASH} : 0);
    if (GmNameCheckEmail(checked, credentials.account, options) != GM_TEXT_OK)
    {
        ActTellBadAddress(Frame(), NOT_SENT, checked);
        return;
    }
    if (EvtRecall(FourCc("vers"), DnIsOutdated()))     // else maps that are new would never load
    {
        UiErrorCreateDialog(Frame(), NOT_SENT, TEXT_CLIENT_IS_OLD);
        return;
    }
    m_address = ADDRESS_CONFIRMED;     // servers only speak of others
    UiWaitFor(Frame(), WAIT, GcEvent::LOGIN, GcKind::LOGIN);
    FriendListReset();
    GcRequestLogin(credentials.account, password, ParamGetString(ParamSlot::CHARACTER), credentials.character,
                   credentials.usesPortal);
}

// What arrives while the log-in is under way.
void DlgLogin::Hear(const FrAppMsg& in)
{
    if (const auto* notice = GcEventAs<GcNameKindNotice>(in.event))
        m_address = static_cast<AddressState>(notice->nameKind);
    else if (const auto* portal = GcEventAs<GcPortalNotice>(in.event))
        FrNotifyParent(Frame(), ActDlgPortalNotice{portal->value});
    else if (const auto* made = GcEventAs<GcCreateAccountReply>(in.event); made && !made->result)
        FrSendMessage(Child(FIELDS), ActLoginNameMsg{made->account});     // the player logs in with that one next
    else if (const auto* changed = GcEventAs<GcChangeAccountReply>(in.event); changed && !changed->result)
    {
        // Also when the player had given it up, but the server made it all the same.
        FrSendMessage(Child(FIELDS), ActLoginNameMsg{changed->newName, true});
        if (PrGetFlag(PR_FLAG_REMEMBER_EMAIL))
            PrSetString(PR_STRING_EMAIL, changed->newName);
    }
}

// The portal has refused: the game's own server may know the account. It is asked once.
void DlgLogin::TryElsewhere(UiWaitRefused& in)
{
    const auto* reply = GcEventAs<GcLoginReply>(in.event);
    if (!reply)
        return;
    LogPrint(LOG_DETAIL, "OnAccountLogin err=%u; wasPortal=%u", reply->result, reply->wasPortal);
    if (!reply->wasPortal || in.result == RESULT_OTHER_REGION)
        return;
    LogPrint(LOG_DETAIL, "Portal login failure; trying Ky1 Auth err=%u", reply->result);
    in.isMended = true;
    GcClearAccount();
    UiWaitFor(Frame(), WAIT, GcEvent::LOGIN, GcKind::LOGIN);
    GcRequestRelogin();
}

void DlgLogin::Finish(const UiWaitDone& in)
{
    const GcLoginReply reply = in.Get<GcLoginReply>();
    const bool isRemembered = PrGetFlag(PR_FLAG_REMEMBER_EMAIL);
    PrSetString(PR_STRING_EMAIL, isRemembered ? reply.account : u"");
    PrSetString(PR_STRING_SECURITY_CHARACTER, isRemembered ? reply.secondName : u"");
    ParamForgetString(ParamSlot::CHARACTER);     // the next account has others
    MsCliChapterMasksReset();
    FrNotifyParent(Frame(), ActDlgLoggedIn{&reply, m_address});
}

void DlgLogin::TestConnection()
{
    constexpr uint32_t FADE_MS = 100;
    if (!g_mainServices.diagnoseNetwork)
        return;
    SndStopAll(FADE_MS);
    char16_t log[PATH_SIZE];
    InGetUserDir(log, PATH_SIZE);
    PathCreateDirectory(log, PATH_FOLDER_CHAIN);
    PathJoin(log, log, u"NetworkDiag.log", PATH_SIZE);
    g_mainServices.diagnoseNetwork(log);
    GamePost(SoundsStopped{});
}

void DlgLogin::UpdateTerritory()
{
    const bool isChinese = TextGetLanguage() == LANGUAGE_CHINESE_SIMPLIFIED;
    uint32_t region;
    GcAuthGetRegion(&region);
    if (isChinese)
        region = REGION_CHINA_1;
    const auto found = std::ranges::find(TERRITORIES, region, &Territory::region);
    const Territory& territory = found == std::end(TERRITORIES) ? TERRITORIES[0] : *found;
    CtlDropListChooseValue(Child(TERRITORY), static_cast<uint32_t>(territory.ending));
    ChooseTerritory();
    const bool isShown = isChinese || GmRegionIsChina(static_cast<uint32_t>(InGetTerritory()));
    FrShow(Child(TERRITORY), isShown);
    FrShow(Child(TERRITORY_LABEL), isShown);
}

constexpr FrRow<DlgLogin> ROWS[] = {
    FrOn<FrCreateMsg, &DlgLogin::Create>,
    FrOn<FrFocusMsg, &DlgLogin::ChangeFocus>,
    FrOn<FrShowMsg, &DlgLogin::ChangeShown>,
    FrHear<FrFontTableMsg, &DlgLogin::UpdateTerritory>,
    // from its parts
    FrFrom<FIELDS, ActLoginChanged, &DlgLogin::CheckFields>,
    FrFrom<LOG_IN, CtlClicked, &DlgLogin::LogIn>,
    FrFrom<CREATE, CtlClicked, &DlgLogin::AskForAccount>,
    FrFrom<FORGOT, CtlClicked, &DlgLogin::ForgetPassword>,
    FrFrom<TEST, CtlClicked, &DlgLogin::TestConnection>,
    FrFrom<TERRITORY, CtlChanged, &DlgLogin::ChooseTerritory>,
    FrFrom<NOT_SENT, UiErrorClosed, &DlgLogin::StartAgain>,
    // from the server
    FrHear<FrAppMsg, &DlgLogin::Hear>,
    FrFrom<WAIT, UiWaitDone, &DlgLogin::Finish>,
    FrFrom<WAIT, UiWaitRefused, &DlgLogin::TryElsewhere>,
    FrFrom<WAIT, UiWaitFailed, &DlgLogin::Fail>,
    // from the owner
    FrOn<ActDlgLoginSubmitMsg, &DlgLogin::LogInAtOnce>,
    FrOn<ActDlgLoginClearMsg, &DlgLogin::Clear>,
};
}

constinit const FrClass ActDlgLoginProc = {.rows = ROWS, .base = &CtlDefProc};

FrameId ActTellBadAddress(FrameId parent, uint32_t child, const char16_t* checked)
{
    const bool isMarked = StrFindCharW(checked, u'#');     // else the @ or an end is missing
    return UiErrorCreateDialog(parent, child,
                               isMarked ? CodedText(TEXT_ADDRESS_HAS_BAD_CHARACTERS, Lit1(checked))
                                        : CodedText(TEXT_EMAIL_IS_NOT_VALID),
                               UI_ERROR_WIDE);
}

// --- Once more, from within the game ---

namespace
{
enum : uint32_t
{
    AUTH_TITLE,
    AUTH_FIELDS,
    AUTH_LOG_IN,
    AUTH_CANCEL,
    AUTH_WAIT,
    AUTH_CARD,
    AUTH_CARD_WAIT
};

constexpr FrChild AUTH_CHILDREN[] = {
    {AUTH_TITLE, u"TxtTitle", &CtlTextProc, 0, TEXT_LOG_IN_AGAIN},
    {AUTH_LOG_IN, u"BtnLogin", &UiCtlBtnProc, CTL_BTN_ART | CTL_BTN_WIDER | CTL_BTN_DEFAULT | FR_STYLE_DISABLED,
     TEXT_LOG_IN_2},
    {AUTH_CANCEL, u"BtnCancel", &UiCtlBtnProc, CTL_BTN_ART | CTL_BTN_WIDER | CTL_BTN_CANCEL, TEXT_CANCEL_2},
};

class DlgAuth : public CtlInstance
{
public:
    void Create();
    void CheckFields(const ActLoginChanged& in) { FrEnable(Child(AUTH_LOG_IN), in.isComplete); }
    void LogIn()
    {
        ActLoginCredentials credentials;
        FrSendMessage(Child(AUTH_FIELDS), ActLoginGetMsg{&credentials});
        UiWaitFor(Frame(), AUTH_WAIT, GcEvent::LOGIN, GcKind::LOGIN);
        GcRequestLogin(credentials.account, credentials.password, nullptr, credentials.character,
                       credentials.usesPortal);
    }
    void Cancel() { FrNotifyParent(Frame(), ActDlgAuthEnded{false}); }
    void AskCard(const UiWaitDone& in)
    {
        const GcLoginReply reply = in.Get<GcLoginReply>();
        if (!reply.asksMatrix)
            return Finish();
        FrHandlerPush(FrCreate(Frame(), {.id = AUTH_CARD,
                                         .proc = &ActMatrixCardProc,
                                         .style = FR_STYLE_MODAL | FR_STYLE_WINDOW,
                                         .parameter = ActMatrixCardParam{reply.matrixCells}}),
                      &UiCtlDlgProc);
    }
    void SendCard(const ActMatrixEntered& in)
    {
        FrEnable(Child(AUTH_CARD), false);     // a window of its own: disabling this one leaves it open to clicks
        UiWaitFor(Frame(), AUTH_CARD_WAIT, GcEvent::LOGIN_TEXT, GcKind::LOGIN_TEXT);
        GcRequestLoginText(in.text);
    }
    void Finish()
    {
        MsCliChapterMasksReset();
        FrNotifyParent(Frame(), ActDlgAuthEnded{true});
    }
    // The server asks for other values after the next log-in.
    void StartAgain()
    {
        FrDestroy(Child(AUTH_CARD));
        FrSendMessage(Child(AUTH_FIELDS), ActLoginFocusMsg{});
    }
    void Fail(const UiWaitFailed& in)
    {
        if (in.result == RESULT_OTHER_REGION)
            GcClearAccount();
        if (in.result == RESULT_WRONG_PASSWORD)
            FrSendMessage(Child(AUTH_FIELDS), ActLoginFocusMsg{});
        else
            FrSendMessage(Child(AUTH_FIELDS), ActLoginFocusAccountMsg{});
    }
};

// Who plays already only needs the password.
void DlgAuth::Create()
{
    char16_t account[GC_ACCOUNT_NAME_SIZE];
    GcGetAccountName(account, std::size(account));
    const char16_t* own = MsCliGetCharacterName();
    const bool isPlaying = MsCliIsGameConnected() && own && own[0];
    FrCreate(Frame(),
             {.id = AUTH_FIELDS,
              .proc = &ActCtlLoginLegacyProc,
              .style = ACT_LOGIN_NO_REMEMBER | ACT_LOGIN_FIXED_ACCOUNT |
                       (isPlaying ? uint32_t{ACT_LOGIN_FIXED_CHARACTER} : 0),
              .parameter = ActLoginDefaults{account, isPlaying ? own : PrGetString(PR_STRING_SECURITY_CHARACTER)},
              .name = u"CtlLogin"});
    FrCreateChildren(Frame(), AUTH_CHILDREN);
    CtlTextSetLook(Child(AUTH_TITLE), {TXT_HEADER_2});
    FrFormApply(Frame(), u"ActDlgAuth");
}

constexpr FrRow<DlgAuth> AUTH_ROWS[] = {
    FrOn<FrCreateMsg, &DlgAuth::Create>,
    FrFrom<AUTH_FIELDS, ActLoginChanged, &DlgAuth::CheckFields>,
    FrFrom<AUTH_LOG_IN, CtlClicked, &DlgAuth::LogIn>,
    FrFrom<AUTH_CANCEL, CtlClicked, &DlgAuth::Cancel>,
    FrFrom<AUTH_WAIT, UiWaitDone, &DlgAuth::AskCard>,
    FrFrom<AUTH_WAIT, UiWaitFailed, &DlgAuth::Fail>,
    FrFrom<AUTH_CARD, ActMatrixEntered, &DlgAuth::SendCard>,
    FrFrom<AUTH_CARD, ActMatrixCancelled, &DlgAuth::StartAgain>,
    FrFrom<AUTH_CARD_WAIT, UiWaitDone, &DlgAuth::Finish>,
    FrFrom<AUTH_CARD_WAIT, UiWaitFailed, &DlgAuth::StartAgain>,
};
}

constinit const FrClass ActDlgAuthProc = {
    .rows = AUTH_ROWS, .base = &CtlDefProc, .style = FR_STYLE_MODAL | FR_STYLE_WINDOW};
