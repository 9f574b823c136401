#include "Board.h"

#include "Ui/ArtNames.h"
#include "Ui/GameControls/UiCtlBtn.h"
#include "Ui/GameControls/UiCtlDlg.h"
#include "Ui/GameControls/UiCtlText.h"

namespace
{
constinit const FrClass EMPTY{};

// A frame that wears the skin, with a text in it.
FrameId AddDressed(Board& board, const FrClass& skin, uint32_t flags, FrArea size, CodedText text)
{
    const FrameId frame = board.Add(EMPTY, size);
    FrHandlerPush(frame, &skin, flags);
    FrCreate(frame, {.proc = &CtlTextProc, .style = FR_STYLE_FILL, .parameter = text});
    return frame;
}

// --- Windows ---

void BuildWindows(Board& board)
{
    constexpr FrArea SIZE = {220, 130};
    const auto add = [&](uint32_t flags, CodedText text)
    {
        const FrameId frame = AddDressed(board, UiCtlDlgProc, flags, SIZE, text);
        FrSetLabel(frame, TEXT_PAGE_NEWS);
        return frame;
    };
    board.Row(u"Without a caption: plain, thin, with a close box, and pale");
    add(0, TEXT_SAMPLE);
    add(UI_CTL_DLG_THIN, TEXT_SAMPLE);
    add(UI_CTL_DLG_CLOSE, TEXT_SAMPLE);
    add(UI_CTL_DLG_PALE, TEXT_SAMPLE);

    board.Row(u"With one: plain, with a close box and a key, and in a colour");
    add(UI_CTL_DLG_CAPTION, TEXT_SAMPLE);
    const FrameId closed = add(UI_CTL_DLG_CAPTION | UI_CTL_DLG_CLOSE, TEXT_SAMPLE);
    FrSetShortcutText(closed, CodedText(TEXT_DISTRICT_NUMBER, Num1(7)));
    FrSendMessage(add(UI_CTL_DLG_CAPTION, TEXT_SAMPLE), UiCtlBackColorMsg{0xE0602820});

    board.Row(u"That can be made wider, higher, and both");
    for (const uint32_t flags : {uint32_t{UI_CTL_DLG_WIDTH}, uint32_t{UI_CTL_DLG_HEIGHT},
                                 uint32_t{UI_CTL_DLG_WIDTH | UI_CTL_DLG_HEIGHT | UI_CTL_DLG_CLOSE}})
        add(flags, TEXT_SAMPLE);

    board.Row(u"The title of a bag");
    FrSetLabel(AddDressed(board, UiCtlBagTitleProc, 0, {220, 60}, TEXT_SAMPLE), TEXT_PAGE_STORE);

    board.Play(
        [=](User& user)
        {
            const FrArea size = FrGetSize(closed);
            user.Move(closed, {size.width - 16, size.height - 10});
        });
}
const BoardEntry s_windows("windows", BuildWindows);

// --- Tips, hints and panels ---

void BuildPanels(Board& board)
{
    constexpr FrArea SIZE = {200, 70};
    board.Row(u"Tips: plain, with a close box, and in a colour");
    AddDressed(board, UiCtlTipProc, 0, SIZE, TEXT_SAMPLE);
    AddDressed(board, UiCtlTipProc, 1, SIZE, TEXT_SAMPLE);
    FrSendMessage(AddDressed(board, UiCtlTipProc, 0, SIZE, TEXT_SAMPLE), UiCtlBackColorMsg{0xE0203860});

    board.Row(u"Hints of three kinds, and with close boxes");
    for (const uint32_t close : {uint32_t{0}, uint32_t{UI_CTL_HINT_CLOSE}})
        for (const uint32_t kind : {uint32_t{0}, uint32_t{UI_CTL_HINT_SECOND}, uint32_t{UI_CTL_HINT_THIRD}})
            AddDressed(board, UiCtlHintProc, kind | close, SIZE, TEXT_SAMPLE);

    board.Row(u"Panels: dark, raised, plain, of popups, lit, with a border only, and half clear");
    for (const uint32_t flags : {uint32_t{0}, uint32_t{UI_CTL_FRAME_ART_RAISED}, uint32_t{UI_CTL_FRAME_ART_PLAIN},
                                 uint32_t{UI_CTL_FRAME_ART_POPUP}, uint32_t{UI_CTL_FRAME_ART_LIGHT},
                                 uint32_t{UI_CTL_FRAME_ART_BORDER}, UI_CTL_FRAME_ART_PLAIN | UI_CTL_FRAME_ART_PALE})
        AddDressed(board, UiCtlFrameArtProc, flags, SIZE, TEXT_SAMPLE);

    board.Row(u"A caption, a label, bullets, and small buttons");
    board.Add(UiCtlTextProc, {}, 0, TEXT_PAGE_NEWS);
    board.Add(UiCtlLabelSkinProc, {}, 0, TEXT_PAGE_NEWS);
    board.Add(UiCtlBulletProc);
    FrSendMessage(board.Add(UiCtlBulletProc), UiCtlBulletMsg{false});
    board.Add(UiCtlBtnExpandProc, {16, 16});
    CtlBtnSetChecked(board.Add(UiCtlBtnExpandProc, {16, 16}), true);
    board.Add(UiCtlArrowPrevProc, {24, 24});
    const FrameId next = board.Add(UiCtlArrowNextProc, {24, 24});
    board.Add(UiCtlTipButtonProc, {}, CTL_BTN_ART, TEXT_OK);
    board.Play([=](User& user) { user.Move(next); });
}
const BoardEntry s_panels("panels", BuildPanels);

// --- Message boxes ---

FrameId OpenBox(FrameId board, uint32_t style, CodedText text)
{
    constexpr uint32_t BOX = 1000;
    FrDestroy(FrGetChild(board, BOX));
    const FrameId box = FrCreate(board, {.id = BOX, .proc = &UiCtlDlgMsgProc, .style = style, .parameter = text});
    FrHandlerPush(box, &UiCtlDlgProc);
    DlgMsgSetLabel(box, DlgMsgButton::OK, TEXT_OK);
    DlgMsgSetLabel(box, DlgMsgButton::YES, TEXT_YES);
    DlgMsgSetLabel(box, DlgMsgButton::NO, TEXT_NO);
    DlgMsgSetLabel(box, DlgMsgButton::CANCEL, TEXT_CANCEL);
    FrSendMessage(box, DlgMsgCheckLabelMsg{TEXT_REMEMBER_ME});
    return box;
}

void BuildMessages(Board& board)
{
    board.Row(u"Message boxes stand in the middle, and dim what is below them");
    const FrameId frame = board.Frame();
    board.Play(
        [=](User& user)
        {
            const Owned<HFrameImageList> signs(FrImageListCreateNamed(
                {IMG_ARGB_8888}, ART_MESSAGE_SIGNS.cell, ART_MESSAGE_SIGNS.size, ART_MESSAGE_SIGNS.name, 3));
            DlgMsgSetIcons(signs.get());
            OpenBox(frame, DLG_MSG_YES | DLG_MSG_NO | DLG_MSG_CANCEL | DLG_MSG_SIGN_0, TEXT_ACCOUNT_IS_CREATED);
            DlgMsgSetIcons(nullptr);
            user.Wait(1);
        });
    board.Play("choice",
               [=](User& user)
               {
                   OpenBox(frame, DLG_MSG_OK | DLG_MSG_CANCEL | DLG_MSG_CHECK_BOX, TEXT_WHAT_ADDRESS_IS_FOR);
                   user.Wait(1);
               });
    board.Play("wide",
               [=](User& user)
               {
                   OpenBox(frame, DLG_MSG_OK | DLG_MSG_WIDE, TEXT_SAMPLE);
                   user.Wait(1);
               });
}
const BoardEntry s_messages("messages", BuildMessages);
}
