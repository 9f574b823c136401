#include "Board.h"

#include "Ui/BareControls/CtlBtn.h"
#include "Ui/BareControls/CtlTextBtn.h"
#include "Ui/GameControls/UiCtlBtn.h"

namespace
{
template <const FrClass& PROC>
void BuildButtons(Board& board)
{
    board.Row(u"Plain, and with a background");
    board.Add(PROC, {}, 0, TEXT_SHOW);
    board.Add(PROC, {}, CTL_BTN_ART, TEXT_SHOW);
    board.Add(PROC, {}, CTL_BTN_ART, TEXT_CREATE_NEW_ACCOUNT);
    board.Add(PROC, {160, 40}, CTL_BTN_ART, TEXT_ACCEPT);

    board.Row(u"Main, disabled, and focused");
    board.Add(PROC, {}, CTL_BTN_ART | CTL_BTN_DEFAULT, TEXT_LOG_IN);
    board.Add(PROC, {}, CTL_BTN_ART | CTL_BTN_DEFAULT | FR_STYLE_DISABLED, TEXT_LOG_IN);
    board.Add(PROC, {}, CTL_BTN_ART | FR_STYLE_DISABLED, TEXT_SEND);
    const FrameId focused = board.Add(PROC, {}, CTL_BTN_ART | FR_STYLE_TAB_STOP, TEXT_SEND);

    board.Row(u"Wide, wider, and both");
    for (const uint32_t style : {uint32_t{CTL_BTN_WIDE}, uint32_t{CTL_BTN_WIDER}, CTL_BTN_WIDE | CTL_BTN_WIDER})
        board.Add(PROC, {}, CTL_BTN_ART | style, TEXT_OK);

    board.Row(u"Check buttons: off, on, and disabled");
    const FrameId checked[] = {board.Add(PROC, {}, CTL_BTN_CHECK, TEXT_REMEMBER_ME),
                               board.Add(PROC, {}, CTL_BTN_CHECK, TEXT_I_AGREE),
                               board.Add(PROC, {}, CTL_BTN_CHECK | FR_STYLE_DISABLED, TEXT_REMEMBER_ME),
                               board.Add(PROC, {}, CTL_BTN_CHECK | FR_STYLE_DISABLED, TEXT_I_AGREE)};
    CtlBtnSetChecked(checked[1], true);
    CtlBtnSetChecked(checked[3], true);

    board.Row(u"A check button that breaks its label, and some with a background");
    board.Add(PROC, {200, 0}, CTL_BTN_CHECK, TEXT_WHAT_ADDRESS_IS_FOR);
    board.Add(PROC, {}, CTL_BTN_CHECK | CTL_BTN_ART, TEXT_AWAY);
    CtlBtnSetChecked(board.Add(PROC, {}, CTL_BTN_CHECK | CTL_BTN_ART, TEXT_BUSY), true);

    board.Row(u"Two groups of radio buttons");
    board.Add(PROC, {}, CTL_BTN_RADIO | CTL_BTN_FIRST, TEXT_ENGLISH);
    const FrameId chosen = board.Add(PROC, {}, CTL_BTN_RADIO, TEXT_FRENCH);
    board.Add(PROC, {}, CTL_BTN_RADIO, TEXT_GERMAN);
    board.Add(PROC, {}, CTL_BTN_RADIO | CTL_BTN_FIRST, TEXT_ONLINE);
    const FrameId alone = board.Add(PROC, {}, CTL_BTN_RADIO, TEXT_OFFLINE);

    board.Row(u"A hot key, a flash in its dim half, and under the mouse");
    CtlBtnSetPlainText(board.Add(PROC, {}, CTL_BTN_ART), u"_Save");
    FrSendMessage(board.Add(PROC, {}, CTL_BTN_ART, TEXT_MORE), CtlBtnFlashMsg{100});
    const FrameId used = board.Add(PROC, {}, CTL_BTN_ART, TEXT_CHANGE);

    board.Play(
        [=](User& user)
        {
            user.Click(chosen);
            user.Click(alone);
            FrSetKeyFocus(focused);
            user.Move(used);
        });
    board.Play("pressed",
               [=](User& user)
               {
                   user.Press();
                   FrSetKeyFocus(checked[0]);
               });
}
const BoardEntry s_plain("buttons-plain", BuildButtons<CtlBtnProc>);
const BoardEntry s_skinned("buttons", BuildButtons<UiCtlBtnProc>);

void BuildTextButtons(Board& board)
{
    board.Row(u"With the size of the text, in a larger frame, and in a narrow one");
    board.Add(CtlTextBtnProc, {}, 0, TEXT_FORGOT_PASSWORD);
    board.Add(CtlTextBtnProc, {200, 40}, 0, TEXT_USER_AGREEMENT);
    board.Add(CtlTextBtnProc, {80, 0}, 0, TEXT_CREATE_NEW_ACCOUNT);

    board.Row(u"In a colour of its own, tinted, without effects, and under the mouse");
    const FrameId colored = board.Add(CtlTextBtnProc, {}, 0, TEXT_PAGE_SUPPORT);
    FrSendMessage(colored, CtlTextBtnColorMsg{0xFF6FA84A});
    const FrameId tinted = board.Add(CtlTextBtnProc, {}, CTL_TEXT_BTN_TINTED, TEXT_PAGE_EVENTS);
    const FrameId simple = board.Add(CtlTextBtnProc, {}, 0, TEXT_PAGE_NEWS);
    FrSendMessage(simple, CtlTextBtnEffectsMsg{0});
    const FrameId hovered = board.Add(CtlTextBtnProc, {}, 0, TEXT_PAGE_STORE);

    board.Play(
        [=](User& user)
        {
            FrSendMessage(tinted, CtlTextBtnTintMsg{0xFFD9772B});
            user.Move(hovered);
        });
}
const BoardEntry s_texts("text-buttons", BuildTextButtons);
}
