#include "Board.h"

#include "Graphics/Core/GrFont.h"
#include "Ui/BareControls/CtlText.h"

namespace
{
struct Alignment
{
    const char16_t* caption;
    uint32_t style;
};
constexpr Alignment ALIGNMENTS[] = {
    {u"From the upper left corner", 0},
    {u"In the middle", CTL_TEXT_CENTRE | CTL_TEXT_MIDDLE},
    {u"To the lower right corner", CTL_TEXT_RIGHT | CTL_TEXT_BOTTOM},
};
constexpr uint32_t LAST_STYLE = 14;     // of texts

void Build(Board& board)
{
    for (const Alignment& alignment : ALIGNMENTS)
    {
        board.Row(alignment.caption);
        board.Add(CtlTextProc, {200, 56}, alignment.style, TEXT_ACCOUNT_IS_CREATED);
        board.Add(CtlTextProc, {200, 56}, alignment.style, TEXT_SAMPLE);
        board.Add(CtlTextProc, {200, 56}, alignment.style | CTL_TEXT_SINGLE_LINE, TEXT_SAMPLE);
    }

    board.Row(u"Shadow, glow, underlined, and tinted");
    for (const uint32_t effects : {uint32_t{FNT_EFFECT_SHADOW}, uint32_t{FNT_EFFECT_GLOW}, GR_FONT_UNDERLINE})
        FrSendMessage(board.Add(CtlTextProc, {}, 0, TEXT_PAGE_NEWS), CtlTextEffectsMsg{effects});
    const FrameId tinted = board.Add(CtlTextProc, {}, CTL_TEXT_TINTED, TEXT_PAGE_NEWS);

    board.Row(u"The styles by their numbers");
    for (uint32_t style = 0; style <= LAST_STYLE; ++style)
        FrSetFont(board.Add(CtlTextProc, {}, 0, CodedText(TEXT_DISTRICT_NUMBER, Num1(style))), style);

    board.Play([=](User&) { FrSendMessage(tinted, CtlTextTintMsg{0xFFD9772B}); });
}
const BoardEntry s_texts("texts", Build);
}
