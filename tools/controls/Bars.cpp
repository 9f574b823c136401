#include "Board.h"

#include "Ui/GameControls/UiCtlProgress.h"

namespace
{
constexpr FrArea LYING = {180, 20}, UPRIGHT = {20, 120};

FrameId AddBar(Board& board, const FrClass& proc, FrArea size, uint32_t percent, uint32_t style = 0)
{
    const FrameId bar = board.Add(proc, size, style);
    FrSendMessage(bar, CtlProgressPercentMsg{percent});
    return bar;
}

void BuildBars(Board& board)
{
    board.Row(u"Plain: empty, with a label, with numbers, full, and upright");
    AddBar(board, CtlProgressProc, LYING, 0);
    FrSendMessage(AddBar(board, CtlProgressProc, LYING, 30), CtlProgressLabelMsg{TEXT_ACCEPT});
    AddBar(board, CtlProgressProc, LYING, 60, CTL_PROGRESS_PERCENT);
    AddBar(board, CtlProgressProc, LYING, 100, CTL_PROGRESS_VALUES);
    AddBar(board, CtlProgressProc, UPRIGHT, 30);

    board.Row(u"Loading: in each colour, with a label, lit, and upright");
    for (uint32_t color = 0; color < 4; ++color)
    {
        const FrameId bar = AddBar(board, UiCtlProgressLoadProc, LYING, color * 33);
        FrSendMessage(bar, UiCtlProgressLoadColorMsg{color});
        FrSendMessage(bar, CtlProgressLabelMsg{TEXT_ACCEPT});
    }
    const FrameId lit[] = {AddBar(board, UiCtlProgressLoadProc, {300, 24}, 70),
                           AddBar(board, UiCtlProgressLoadProc, {300, 24}, 70),
                           AddBar(board, UiCtlProgressLoadProc, UPRIGHT, 40)};
    for (const FrameId bar : lit)
        FrSendMessage(bar, UiCtlProgressLoadColorMsg{0});

    board.Row(u"Missions: white, in colours, rising, falling, and upright");
    AddBar(board, UiCtlProgressMissionProc, LYING, 40);
    const FrameId mission[] = {AddBar(board, UiCtlProgressMissionProc, LYING, 40),
                               AddBar(board, UiCtlProgressMissionProc, LYING, 80),
                               AddBar(board, UiCtlProgressMissionProc, UPRIGHT, 40)};
    for (const FrameId bar : mission)
    {
        FrSendMessage(bar, UiCtlProgressFrameColorMsg{0xFFB58F4E});
        FrSendMessage(bar, UiCtlProgressFillColorMsg{0xFF6FA84A});
    }
    FrSendMessage(mission[0], UiCtlProgressArrowsMsg{3});
    FrSendMessage(mission[1], UiCtlProgressArrowsMsg{-2});

    board.Row(u"Thin ones: empty, half, lit, and upright");
    for (const uint32_t percent : {0, 50})
        FrSendMessage(AddBar(board, UiCtlProgressSmoothProc, {60, 4}, percent), UiCtlProgressColorMsg{0xFFB4382E});
    const FrameId pulsing = AddBar(board, UiCtlProgressSmoothProc, {60, 4}, 50);
    FrSendMessage(pulsing, UiCtlProgressColorMsg{0xFFB4382E});
    FrSendMessage(AddBar(board, UiCtlProgressSmoothProc, {4, 40}, 50), UiCtlProgressColorMsg{0xFFB4382E});

    board.Play(
        [=](User& user)
        {
            user.Wait(1);
            FrSendMessage(lit[0], UiCtlProgressFlashMsg{});
            FrSendMessage(lit[1], UiCtlProgressFlashOtherMsg{});
            FrSendMessage(pulsing, UiCtlProgressPulseMsg{});
            user.Wait(0.2f);
        });
}
const BoardEntry s_bars("bars", BuildBars);

void BuildStatusBars(Board& board)
{
    const auto add = [&](uint32_t kind, uint32_t percent, uint32_t style = 0, FrArea size = LYING)
    {
        const FrameId bar = AddBar(board, UiCtlProgressStatusProc, size, percent, style);
        FrSendMessage(bar, UiCtlProgressKindMsg{kind});
        return bar;
    };
    board.Row(u"The kinds");
    for (uint32_t kind = 0; kind < 10; ++kind)
        add(kind, 10 + kind * 9);
    board.Row(u"The tints of one of them");
    for (uint32_t tint = 0; tint < 8; ++tint)
        FrSendMessage(add(5, 60), UiCtlProgressTintMsg{tint});

    board.Row(u"With numbers, a threshold, arrows at either side, marks, pale, and large");
    add(5, 70, CTL_PROGRESS_VALUES);
    FrSendMessage(add(5, 50), UiCtlProgressThresholdMsg{80});
    FrSendMessage(add(5, 70, CTL_PROGRESS_PERCENT), UiCtlProgressStatusArrowsMsg{3});
    FrSendMessage(add(3, 70), UiCtlProgressStatusArrowsMsg{-2});
    FrSendMessage(add(5, 70), UiCtlProgressMarkMsg{true});
    FrSendMessage(add(5, 70), UiCtlProgressMarkOtherMsg{true});
    const FrameId both = add(5, 70);
    FrSendMessage(both, UiCtlProgressMarkMsg{true});
    FrSendMessage(both, UiCtlProgressMarkOtherMsg{true});
    add(5, 70, UI_CTL_PROGRESS_PALE);
    add(4, 70, uint32_t{UI_CTL_PROGRESS_LARGE} | CTL_PROGRESS_VALUES, {300, 24});
    add(5, 70, uint32_t{UI_CTL_PROGRESS_WIDE_TEXT} | CTL_PROGRESS_VALUES, {20, 20});

    board.Row(u"Upright");
    for (const uint32_t percent : {0, 30, 100})
        FrSendMessage(add(5, percent, 0, UPRIGHT), UiCtlProgressThresholdMsg{90});
}
const BoardEntry s_status("bars-status", BuildStatusBars);
}
