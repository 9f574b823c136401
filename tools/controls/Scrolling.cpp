#include "Board.h"

#include "Ui/BareControls/CtlText.h"
#include "Ui/GameControls/UiCtlList.h"

namespace
{
// --- Scroll bars ---

template <const FrClass& PROC>
void BuildScrollBars(Board& board)
{
    const auto add = [&](FrArea size, uint32_t style, uint32_t page, int32_t position)
    {
        const FrameId bar = board.Add(PROC, size, style);
        FrSendMessage(bar, CtlScrollRangeMsg{0, 99});
        FrSendMessage(bar, CtlScrollPageMsg{page});
        FrSendMessage(bar, CtlScrollPositionMsg{position});
        return bar;
    };
    board.Row(u"At the start, in the middle, at the end, with everything on one page, short, and with arrows only");
    constexpr float LONG = 200;
    for (const int32_t position : {0, 40, 100})
        add({0, LONG}, 0, 20, position);
    add({0, LONG}, 0, 100, 0);
    add({0, 60}, 0, 20, 20);
    add({}, CTL_SCROLL_ARROWS_ONLY, 1, 0);
    const FrameId pressed = add({0, LONG}, 0, 20, 40);

    board.Row(u"Lying, and mirrored");
    for (const int32_t position : {0, 40, 100})
        add({LONG, 0}, CTL_SCROLL_LYING, 20, position);
    const FrameId dragged = add({LONG, 0}, CTL_SCROLL_LYING | CTL_SCROLL_MIRRORED, 20, 0);

    board.Play(
        [=](User& user)
        {
            user.Move(pressed, {5, 5});
            user.Press();
        });
    board.Play("dragged",
               [=](User& user)
               {
                   user.Release();
                   user.Move(dragged, {LONG - 30, 5});
                   user.Press();
                   user.Move(dragged, {LONG - 80, 5});
               });
}
const BoardEntry s_plainBars("scroll-bars-plain", BuildScrollBars<CtlScrollProc>);
const BoardEntry s_bars("scroll-bars", BuildScrollBars<UiCtlScrollProc>);

// --- Views ---

template <const FrClass& PROC>
void BuildViews(Board& board)
{
    constexpr FrArea SIZE = {220, 90};
    const auto add = [&](uint32_t style, TextId text, uint32_t textStyle = 0) {
        return board.Add(PROC, SIZE, style, CtlViewContent{&CtlTextProc, textStyle, text});
    };

    board.Row(u"What fits: above, below, at the right, and with bars that stay");
    add(CTL_VIEW_BAR_RIGHT, TEXT_WHAT_ADDRESS_IS_FOR);
    add(CTL_VIEW_BAR_RIGHT | CTL_VIEW_LOW, TEXT_OK);
    add(CTL_VIEW_BAR_RIGHT | CTL_VIEW_RIGHT, TEXT_OK);
    add(CTL_VIEW_BAR_RIGHT | CTL_VIEW_BAR_BELOW | CTL_VIEW_KEEPS_BARS, TEXT_OK);

    board.Row(u"What doesn't: with the bar at each side, and scrolled to the end");
    const auto addLong = [&](uint32_t style)
    {
        const FrameId view = add(style, TEXT_NONE);
        std::u16string text;
        for (uint32_t line = 1; line <= 12; ++line)
            text += u"Line " + std::u16string(line, u'o') + u" of the text\n";
        CtlTextSetTextMarked(CtlViewGetContent(view), text.c_str());
        return view;
    };
    addLong(CTL_VIEW_BAR_RIGHT);
    addLong(CTL_VIEW_BAR_LEFT);
    const FrameId end = addLong(CTL_VIEW_BAR_RIGHT | CTL_VIEW_BAR_BELOW);
    const FrameId headed = addLong(CTL_VIEW_BAR_RIGHT | CTL_VIEW_BAR_ABOVE);
    CtlViewSetHeader(headed, {&CtlTextProc, CTL_TEXT_CENTRE, TEXT_ACCEPT});

    board.Play(
        [=](User& user)
        {
            FrSendMessage(end, CtlViewScrollXMsg{10000});
            FrSendMessage(end, CtlViewScrollYMsg{10000});
            user.Move(headed);
            user.Wheel(-1);
            user.Wait(0.5f);
        });
}
const BoardEntry s_plainViews("views-plain", BuildViews<CtlViewProc>);
const BoardEntry s_views("views", BuildViews<UiCtlViewProc>);

// --- Sliders ---

template <const FrClass& PROC>
void BuildSliders(Board& board)
{
    constexpr CtlSliderRange RANGE = {0, 10};
    const auto add = [&](FrArea size, uint32_t style, int32_t value)
    {
        const FrameId slider = board.Add(PROC, size, style, RANGE);
        CtlSliderSetValue(slider, value);
        return slider;
    };
    board.Row(u"Lying: at both ends, in the middle, disabled, and with the size that it finds and the focus");
    constexpr FrArea LYING = {150, 20}, UPRIGHT = {20, 100};
    for (const int32_t value : {0, 5, 10})
        add(LYING, 0, value);
    add(LYING, FR_STYLE_DISABLED, 5);
    const FrameId focused = add({}, FR_STYLE_TAB_STOP, 5);
    board.Row(u"Upright, and dragged");
    for (const int32_t value : {0, 5, 10})
        add(UPRIGHT, CTL_SLIDER_UPRIGHT, value);
    const FrameId dragged = add(LYING, 0, 0);
    board.Play(
        [=](User& user)
        {
            user.Move(dragged, {4, 10});
            user.Press();
            user.Move(dragged, {60, 10});
            FrSetKeyFocus(focused);
        });
}
const BoardEntry s_plainSliders("sliders-plain", BuildSliders<CtlSliderProc>);
const BoardEntry s_sliders("sliders", BuildSliders<UiCtlSliderSkinProc>);
}
