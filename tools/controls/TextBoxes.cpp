#include "Board.h"

#include "Ui/GameControls/UiCtlEdit.h"

namespace
{
constexpr FrArea LINE = {240, 26}, BOX = {300, 110};

FrameId Add(Board& board, const FrClass& proc, FrArea size, uint32_t style, PlainText text = u"")
{
    const FrameId edit = board.Add(proc, size, style);
    CtlEditSetText(edit, text);
    return edit;
}

template <const FrClass& PROC>
void BuildLines(Board& board)
{
    board.Row(u"Empty with a hint, with a text, a password, disabled, read-only");
    FrSendMessage(Add(board, PROC, LINE, 0), CtlEditHintMsg{TEXT_PAGE_NEWS});
    const FrameId edit = Add(board, PROC, LINE, 0, u"An old mill by the river");
    Add(board, PROC, LINE, CTL_EDIT_PASSWORD, u"secret");
    Add(board, PROC, LINE, FR_STYLE_DISABLED, u"Nobody writes here");
    FrSendMessage(Add(board, PROC, LINE, 0, u"Only to be read"), CtlEditReadOnlyMsg{true});

    board.Row(u"Only digits, capitals at each word, single spaces: all were typed as \"old  mill 7\"");
    std::vector<FrameId> typed;
    for (const uint32_t style :
         {uint32_t{CTL_EDIT_DIGITS}, uint32_t{CTL_EDIT_CAPITALS}, CTL_EDIT_SINGLE_SPACES | CTL_EDIT_LETTERS})
        typed.push_back(Add(board, PROC, LINE, style));

    board.Row(u"Longer than its frame, a selection that stays, marks");
    const FrameId full = Add(board, PROC, LINE, 0),
                  kept = Add(board, PROC, LINE, CTL_EDIT_KEEPS_SELECTION, u"An old mill by the river"),
                  marked = Add(board, PROC, LINE, 0, u"Wrong words have marks");
    FrSendMessage(kept, CtlEditSelectMsg{3, 11});
    constexpr uint32_t MARKS[] = {1, 1, 1, 1, 1, 0, 3, 3, 3, 3, 3};
    FrSendMessage(marked, CtlEditMarksMsg{MARKS});

    board.Play(
        [=](User& user)
        {
            for (const FrameId each : typed)
            {
                user.Click(each);
                user.Type(u"old  mill 7");
            }
            user.Click(full);
            user.Type(u"whoever writes more than there is room for sees the end of it");
            user.Click(edit);
            user.Key(KEY_HOME);
            user.Key(KEY_RIGHT, {KEY_CTRL});
            user.Key(KEY_RIGHT, {KEY_CTRL, KEY_SHIFT});
        });
    board.Play("replaced", [=](User& user) { user.Type(u"new "); });
}
const BoardEntry s_plainLines("text-boxes-plain", BuildLines<CtlEditProc>),
    s_lines("text-boxes", BuildLines<UiCtlEditProc>);

constexpr char16_t STORY[] =
    u"The traveller came over the hills in the evening.\n\nNobody had told her that the mill was "
    u"empty, and that the river had taken the bridge. So she made a fire, and waited for the "
    u"morning.\nIt came with rain.\n";

template <const FrClass& PROC>
void BuildPages(Board& board)
{
    board.Row(u"Several lines: with a bar, without one, with room for all");
    const FrameId edit = Add(board, PROC, BOX, CTL_EDIT_LINES, STORY);
    Add(board, PROC, BOX, CTL_EDIT_LINES | CTL_EDIT_NO_BAR, STORY);
    const FrameId end = Add(board, PROC, {300, 200}, CTL_EDIT_LINES | CTL_EDIT_KEEPS_SELECTION, STORY);
    FrSendMessage(end, CtlEditSelectMsg{60, 20});

    board.Play(
        [=](User& user)
        {
            user.Click(edit);
            user.Key(KEY_HOME, {KEY_CTRL});
            user.Key(KEY_PAGE_DOWN);
            user.Key(KEY_DOWN, {KEY_SHIFT});
        });
    board.Play("end",
               [=](User& user)
               {
                   user.Key(KEY_END, {KEY_CTRL});
                   user.Type(u"The next line.");
               });
}
const BoardEntry s_plainPages("text-pages-plain", BuildPages<CtlEditProc>),
    s_pages("text-pages", BuildPages<UiCtlEditProc>);

// The board says what an input method would; in the window, the desktop's own can be tried.
template <const FrClass& PROC>
void BuildIme(Board& board)
{
    constexpr FrArea SPACED = {240, 26};
    constexpr uint32_t JAPANESE = 1041, STATE = 2;
    constexpr char16_t CANDIDATES[] = u"mill\0mile\0milk\0mild\0mint\0mind";
    constexpr char16_t READING[] = u"mi\0mil";
    board.Row(u"What is composed, how it is read, and what can be chosen");
    const FrameId edit = Add(board, PROC, SPACED, CTL_EDIT_IME, u"An old mill");

    const auto compose = [=]
    {
        constexpr FrClause CLAUSES[] = {{3, 6, 2}, {7, 11, 1}};
        FrSetKeyFocus(edit);
        EvtOsSetEditState({JAPANESE, STATE});     // which the sign tells
        FrSendMessage(edit, FrImeStateMsg{JAPANESE, STATE});
        FrSendMessage(edit, FrCompositionMsg{11, 7, true, false, u"An old mill", CLAUSES});
    };
    board.Play(
        [=](User& user)
        {
            compose();
            FrSendMessage(edit, FrReadingMsg{false, 2, 1, READING});
            FrSendMessage(edit, FrCandidatesOpenMsg{{true, 24, 1, 1, 0, 9, 6, CANDIDATES}});
            user.Wait(0.1f);
        });
    board.Play("lying",
               [=](User& user)
               {
                   FrSendMessage(edit, FrReadingMsg{true, 2, 1, READING});
                   FrSendMessage(edit, FrCandidatesOpenMsg{{false, 24, 1, 1, 0, 6, 6, CANDIDATES}});
                   user.Wait(0.1f);
               });
}
const BoardEntry s_plainIme("input-method-plain", BuildIme<CtlEditProc>),
    s_ime("input-method", BuildIme<UiCtlEditProc>);
}
