#include "Ui/Screens/Account/ActEdit.h"

#include "Messages/AccountFeature.h"
#include "Messages/AccountKind.h"
#include "Net/Client/GcApi.h"
#include "Text/TextNames.h"
#include "Ui/GameControls/UiControls.h"
#include "Ui/GameControls/UiUrl.h"
#include "Ui/Screens/Account/ActPages.h"
#include "Ui/Shell/UiPages.h"
#include "Ui/Shell/UiSkins.h"

namespace
{
constexpr uint32_t ACCOUNT_LINK = 17, PARTNER_LINK = 34;

// What can be changed depends on who keeps the account.
enum State : uint32_t
{
    RESET_PASSWORD,
    USUAL,
    BY_COIN,     // without the account's name
    BY_COIN_OTHER,
    BY_PARTNER
};
constexpr uint32_t ALL = UiStates(RESET_PASSWORD, USUAL, BY_COIN, BY_COIN_OTHER, BY_PARTNER),
                   CHOICES = UiStates(USUAL, BY_COIN, BY_COIN_OTHER, BY_PARTNER);

State ChooseState(uint32_t style)
{
    if (style & ACT_EDIT_PASSWORD)
        return RESET_PASSWORD;
    switch (GcGetAccountKind())
    {
    case ACCOUNT_COIN_2:
    case ACCOUNT_COIN_3:
        return BY_COIN_OTHER;
    case ACCOUNT_PARTNER:
        return BY_PARTNER;
    case ACCOUNT_COIN:
        return BY_COIN;
    default:
        return USUAL;
    }
}

// --- A page that only says that the web site does it ---

class EditWeb : public CtlInstance
{
public:
    void Create()
    {
        constexpr FrChild CHILDREN[] = {
            {0, u"Title", &CtlTextProc, CTL_TEXT_CENTRE | CTL_TEXT_MIDDLE, TEXT_DONE_ON_WEB}};
        FrHandlerPush(Frame(), &ActPageBandProc, uint32_t{ACT_BAND_OTHER} | uint32_t{ACT_BAND_THIRD});
        FrCreateChildren(Frame(), CHILDREN, u"ActEditWeb");
        CtlTextSetLook(Child(0), {TXT_HEADER_2});
    }
};
constexpr FrRow<EditWeb> WEB_ROWS[] = {FrOn<FrCreateMsg, &EditWeb::Create>};
constinit const FrClass ActEditWebProc = {.rows = WEB_ROWS, .base = &UiArtPanelProc};

// --- All pages ---

enum : uint32_t
{
    BOTTOM_BAR = 3,
    CANCEL = 7,
    NEXT = 10,
    RESET = 12,
    TITLE,
    PASSWORD_PAGE = 16,
    EXPLAIN,
    NAME,
    PASSWORD = 20,
    ADDRESS,
    BORDER,
    PARTNER
};

constexpr uint32_t RADIO = CTL_BTN_RADIO;
constexpr UiPage PAGES[] = {
    {TITLE, u"TopBarText", &UiCtlTextProc, ALL, uint32_t{CTL_TEXT_CENTRE} | uint32_t{CTL_TEXT_MIDDLE}},
    {BOTTOM_BAR, u"BottomBar", &UiBottomBarProc, ALL},
    {BORDER, u"Border", &UiArtPanelProc, CHOICES},
    {EXPLAIN, u"TypeExplainText", &CtlTextProc, CHOICES, 0, TEXT_WHAT_TO_CHANGE},
    {PASSWORD, u"TypePasswordBtn", &UiCtlBtnProc, CHOICES, CTL_BTN_RADIO | CTL_BTN_FIRST, TEXT_PASSWORD},
    {ADDRESS, u"TypeAddressBtn", &UiCtlBtnProc, CHOICES, RADIO, TEXT_ADDRESS},
    {NAME, u"TypeAccountNameBtn", &UiCtlBtnProc, UiStates(USUAL), RADIO, TEXT_ACCOUNT_NAME},
    {PARTNER, u"FarrowgateExplain", &CtlTextMlProc, UiStates(BY_PARTNER), 0, TEXT_ACCOUNT_OF_PARTNER},
    {PASSWORD_PAGE, u"PasswordReset", &ActEditWebProc, UiStates(RESET_PASSWORD)},
    {CANCEL, u"BtnCancel", &UiCtlBtnProc, ALL, CTL_BTN_ART | CTL_BTN_CANCEL, TEXT_CANCEL},
    {NEXT, u"BtnNext", &UiCtlBtnProc, CHOICES, CTL_BTN_ART | CTL_BTN_DEFAULT | FR_STYLE_DISABLED, TEXT_NEXT},
    {RESET, u"BtnReset", &UiCtlBtnProc, UiStates(RESET_PASSWORD), CTL_BTN_ART | CTL_BTN_DEFAULT, TEXT_SEND},
};

class ActEdit : public CtlInstance
{
public:
    void Create()
    {
        constexpr TextId TITLES[] = {TEXT_RESET_PASSWORD, TEXT_MANAGE_ACCOUNT, TEXT_MANAGE_ACCOUNT_3,
                                     TEXT_MANAGE_ACCOUNT_2, TEXT_MANAGE_ACCOUNT_5};
        constexpr const char16_t* FORMS[] = {u"ActEdit-Base", u"ActEdit-TypeDefault", u"ActEdit-TypePwCoin",
                                             u"ActEdit-TypePwCoin", u"ActEdit-TypeFarrowgate"};
        const State state = ChooseState(FrTestStyle(Frame(), ACT_EDIT_PASSWORD));
        UiPagesShow(Frame(), PAGES, state, FORMS[state]);
        CtlTextSetText(Child(TITLE), TITLES[state]);
        if (const FrameId border = Child(BORDER); border != FrameId{})
        {
            FrHandlerPush(border, &ActPageBandProc, ACT_BAND_THIRD);
            FrSetDrawOrder(border, -1);
            FrIgnoreMouse(border);
            CtlTextSetLook(Child(EXPLAIN), {TXT_HEADER_2});
        }
    }
    void Choose() { FrEnable(Child(NEXT), true); }
    void OpenWeb() { UiOpenUrlById(ACCOUNT_LINK); }
    void OpenPartner() { UiOpenUrlById(PARTNER_LINK); }
    void Close()
    {
        constexpr float SECONDS = 0.25f;
        FrEnable(Frame(), false);
        FrFade(Frame(), FR_FADE_DESTROY, 1, 0, SECONDS);
        FrNotifyParent(Frame(), ActEditClosed{});
    }
};
constexpr FrRow<ActEdit> ROWS[] = {
    FrOn<FrCreateMsg, &ActEdit::Create>,
    FrFrom<NAME, CtlClicked, &ActEdit::Choose>,
    FrFrom<PASSWORD, CtlClicked, &ActEdit::Choose>,
    FrFrom<ADDRESS, CtlClicked, &ActEdit::Choose>,
    FrFrom<NEXT, CtlClicked, &ActEdit::OpenWeb>,
    FrFrom<RESET, CtlClicked, &ActEdit::OpenWeb>,
    FrFrom<PARTNER, CtlLinkClicked, &ActEdit::OpenPartner>,
    FrFrom<CANCEL, CtlClicked, &ActEdit::Close>,
};
}

constinit const FrClass ActEditProc = {.rows = ROWS, .base = &CtlDefProc, .style = FR_STYLE_FILL};

TextId ActAccountKindNotice()
{
    const uint32_t kind = GcGetAccountKind();
    if (kind == ACCOUNT_TRIAL || kind == ACCOUNT_TRIAL_2)
        return TEXT_TRIAL_IS_FULL;
    if (GcGetAccountFeatureCount(FEATURE_OTHER_KIND))
        return TEXT_KIND_NOT_ALLOWED;
    return GcGetAccountFeatureCount(FEATURE_OTHER_KIND_2) ? TEXT_KIND_NOT_ALLOWED_2 : TEXT_ACCOUNT_IS_FULL;
}
