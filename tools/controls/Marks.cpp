#include "Board.h"

#include "Ui/GameControls/UiCtlAnimSelection.h"
#include "Ui/GameControls/UiCtlGroupHeader.h"
#include "Ui/GameControls/UiCtlStat.h"
#include "Ui/GameControls/UiCtlTextShy.h"

namespace
{
void BuildMarks(Board& board)
{
    board.Row(u"Borders that run: quick, calm, and around a long thing");
    board.Add(UiCtlAnimSelectionProc, {56, 56});
    board.Add(UiCtlAnimSelectionProc, {56, 56}, UI_CTL_ANIM_SELECTION_CALM);
    board.Add(UiCtlAnimSelectionProc, {180, 40});

    board.Row(u"Names with values");
    const auto addStat = [&](TextId name, int32_t number)
    {
        const FrameId stat = board.Add(UiCtlStatProc, {180, 0});
        FrSendMessage(stat, UiCtlStatNameMsg{name});
        FrSendMessage(stat, UiCtlStatNumberMsg{number});
        return stat;
    };
    addStat(TEXT_ONLINE, 7);
    addStat(TEXT_OFFLINE, -1200);
    FrSendMessage(addStat(TEXT_NAME, 0), UiCtlStatValueMsg{TEXT_ACCEPT});
    board.Add(UiCtlListLabelProc, {}, 0, TEXT_NAME);
    board.Add(UiCtlListLabelProc, {}, CTL_TEXT_MIDDLE, TEXT_NAME);

    board.Row(u"Headers of groups: closed, open, without a way to open them, and under the mouse");
    constexpr FrArea HEADER = {160, 20};
    board.Add(UiCtlGroupHeaderProc, HEADER, 0, TEXT_ONLINE);
    const FrameId open = board.Add(UiCtlGroupHeaderProc, HEADER, 0, TEXT_ONLINE);
    board.Add(UiCtlGroupHeaderProc, HEADER, UI_CTL_GROUP_HEADER_FIXED, TEXT_ONLINE);
    const FrameId hovered = board.Add(UiCtlGroupHeaderProc, HEADER, 0, TEXT_ONLINE);

    board.Row(u"Lines: two kinds, an ornament, and all of them upright");
    constexpr uint32_t LINES[] = {0, UI_CTL_SEPARATOR_OTHER, UI_CTL_SEPARATOR_ORNAMENT};
    for (const uint32_t line : LINES)
        board.Add(UiCtlSeparatorProc, {160, 0}, line);
    for (const uint32_t line : LINES)
        board.Add(UiCtlSeparatorProc, {0, 60}, line | UI_CTL_SEPARATOR_UPRIGHT);

    board.Row(u"Text boxes with a label");
    board.Add(UiCtlLabeledEditProc, {240, 0}, 0, UiCtlLabeledEditParam{0, TEXT_NAME});

    board.Row(u"A text that turns faint while the mouse is over what lies under it");
    for (const bool isUsed : {false, true})
    {
        const FrameId watched = board.Add(CtlTextProc, {}, 0, TEXT_ACCEPT);
        FrSetMouseMask(watched, FR_MOUSE_HOVER);
        FrSendMessage(board.Add(UiCtlTextShyProc, {}, 0, TEXT_WHAT_ADDRESS_IS_FOR),
                      UiCtlTextShyWatchMsg{FrGetChildId(watched)});
        if (isUsed)
            board.Play("shy",
                       [=](User& user)
                       {
                           user.Move(watched);
                           user.Wait(1);
                       });
    }
    board.Play(
        [=](User& user)
        {
            user.Click(FrGetChild(open, 0));
            user.Move(FrGetChild(hovered, 1));
            user.Wait(0.3f);
        });
}
const BoardEntry s_marks("marks", BuildMarks);
}
