#include "Board.h"
#include "Install.h"

#include "Base/rtl/Str.h"
#include "Net/Client/GcApi.h"
#include "Ui/GameControls/UiControls.h"
#include "Ui/GameControls/UiReauth.h"
#include "Ui/Screens/Account/ActChooseAcct.h"
#include "Ui/Screens/Account/ActConciseOffer.h"
#include "Ui/Screens/Account/ActCreate.h"
#include "Ui/Screens/Account/ActDlgLogin.h"
#include "Ui/Screens/Account/ActEdit.h"
#include "Ui/Screens/Account/ActEmail.h"
#include "Ui/Screens/Account/ActEula.h"
#include "Ui/Screens/Account/ActMatrixCard.h"
#include "Ui/Screens/LdFrame.h"
#include "Ui/Shell/UiError.h"
#include "Ui/Shell/UiWait.h"

// The log-in, with what accounts may be asked behind it.
namespace
{
// A whole screen, as far as the board has room.
FrameId AddScreen(Board& board, const FrClass& proc, const FrParam& parameter = {})
{
    constexpr float EDGES = 32;
    const FrArea screen = FrGetScreenSize();
    return board.Add(proc, {screen.width - EDGES, screen.height - EDGES}, 0, parameter);
}

void BuildLogin(Board& board)
{
    KnowInstall();
    const FrameId login = AddScreen(board, ActFrLoginProc, ActLoginDefaults{u"mira@example.org", u"Mira Vale"});
    board.Play([](User& user) { user.Wait(1); });
    board.Play("refused",
               [=](User& user)
               {
                   UiErrorCreateRequestDialog(login, 7, GcLoginReply{.result = 45, .banMinutes = 90, .banReason = 5});
                   user.Wait(1);
               });
    board.Play("rated",
               [=](User& user)
               {
                   FrDestroy(FrGetChild(login, 7));
                   struct
                   {
                       EvtApp head{0, static_cast<uint32_t>(GcEvent::HELLO), sizeof(GcHello)};
                       GcHello hello{1};
                   } event;
                   FrBroadcast(FrAppMsg{&event.head});
                   user.Wait(1);
               });
    board.Play("waiting",
               [=](User& user)
               {
                   UiWaitFor(login, 7, GcEvent::LOGIN, GcKind::LOGIN);
                   user.Wait(4);
               });
}
const BoardEntry s_login("log-in", BuildLogin);

FrameId AddDialog(Board& board, const FrClass& proc, const FrParam& parameter = {})
{
    const FrameId dialog = board.Add(proc, {}, 0, parameter);
    FrHandlerPush(dialog, &UiCtlDlgProc);
    return dialog;
}

void BuildSteps(Board& board)
{
    KnowInstall();
    static const char16_t* const ACCOUNTS[] = {u"Mira", u"Tam", u"Mira2"};
    g_gcPortalServices.getGameAccounts = [] { return std::span<const char16_t* const>(ACCOUNTS); };
    board.Row(u"The card with codes, and the account's address");
    AddDialog(board, ActMatrixCardProc, ActMatrixCardParam{{0, 40, 80}});
    AddDialog(board, ActCtlChangeEmailProc);
    AddDialog(board, ActDlgValidationErrorProc, ActValidationParam{u"mira@example.org"});
    AddDialog(board, ActDlgSecondaryAuthProc);
    AddDialog(board, ActDlgChooseAcctProc);
    board.Play([](User& user) { user.Wait(1); });
}
const BoardEntry s_steps("log-in-steps", BuildSteps);

void BuildAgreement(Board& board)
{
    KnowInstall();
    board.Row(u"What everybody agrees to once, and the log-in from within the game");
    AddDialog(board, ActDlgEulaProc, 2);
    AddDialog(board, ActDlgAuthProc);
    board.Play([](User& user) { user.Wait(1); });
    board.Play("concise",
               [frame = board.Frame()](User& user)
               {
                   FrCreate(frame, {.id = 1000, .proc = &ActConciseOfferProc});
                   user.Wait(1);
               });
}
const BoardEntry s_agreement("agreement", BuildAgreement);

// What stands in place of the friends after the log-in was lost.
void BuildLoggedOut(Board& board)
{
    KnowInstall();
    board.Row(u"The way back to the log-in");
    board.Add(UiReauthProc, {300, 260});
    board.Play([](User& user) { user.Wait(1); });
}
const BoardEntry s_loggedOut("logged-out", BuildLoggedOut);

FrameId Named(FrameId frame, const char16_t* name)
{
    const FrFrame* child = FrFindChildByName(*FrFind(frame), StrHashIW(name));
    return child ? child->id : FrameId{};
}

void BuildCreate(Board& board)
{
    KnowInstall();
    const FrameId pages = AddScreen(board, ActCreateProc);
    const auto write = [=](User& user, const char16_t* page, const char16_t* field, const char16_t* text)
    {
        user.Click(Named(Named(pages, page), field));
        user.Type(text);
    };
    board.Play([](User& user) { user.Wait(1); });
    board.Play("address",
               [=](User& user)
               {
                   user.Click(Named(pages, u"BtnNext"));
                   user.Wait(1);
                   write(user, u"Address", u"NameFirstEdit", u"Mira");
                   user.Wait(1);
               });
    board.Play("countries",
               [=](User& user)
               {
                   write(user, u"Address", u"NameLastEdit", u"Vale");
                   write(user, u"Address", u"Address1Edit", u"Lake Road 4");
                   write(user, u"Address", u"CityEdit", u"Northend");
                   write(user, u"Address", u"PostalEdit", u"12345");
                   user.Click(Named(Named(pages, u"Address"), u"CountryDroplist"));
                   user.Wait(1);
               });
    board.Play("email",
               [=](User& user)
               {
                   const FrameId countries = Named(Named(pages, u"Address"), u"CountryDroplist");
                   FrSendMessage(countries, CtlDropListCloseMsg{});
                   CtlDropListChooseValue(countries, 1);
                   FrNotifyParent(countries, CtlChanged{1});
                   user.Wait(1);
                   user.Click(Named(pages, u"BtnNext"));
                   user.Wait(1);
                   write(user, u"Email", u"EmailEdit", u"mira@example.org");
                   write(user, u"Email", u"EmailVerifyEdit", u"mira@example.com");
                   write(user, u"Email", u"PasswordEdit", u"short");
                   user.Wait(1);
               });
}
const BoardEntry s_create("account-create", BuildCreate);

void BuildEdit(Board& board)
{
    KnowInstall();
    AddScreen(board, ActEditProc);
    board.Play([](User& user) { user.Wait(1); });
}
const BoardEntry s_edit("account-edit", BuildEdit);

void BuildLoading(Board& board)
{
    KnowInstall();
    AddScreen(board, LdFrameProc, LdParam{MapId{1}});
    board.Play([](User& user) { user.Wait(1); });
}
const BoardEntry s_loading("loading", BuildLoading);
}
