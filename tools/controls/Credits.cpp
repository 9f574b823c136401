#include "Board.h"

#include "Text/Const/ConstChapter.h"
#include "Ui/Game/Menu/Credits.h"
#include "Ui/GameControls/UiCtlDlg.h"

namespace
{
void Build(Board& board)
{
    constexpr uint32_t CHAPTER = 4;     // it has blocks of both kinds
    constexpr FrArea SIZE = {360, 400};
    board.Row(u"The window, and the scroll on its way");
    const FrameId window = board.Add(CreditsProc, SIZE, CREDITS_WINDOW), scroll = board.Add(CreditsProc, SIZE);
    UiCtlDlgDress(window, ConstChapterGetName(CHAPTER));
    for (const FrameId credits : {window, scroll})
        FrSendMessage(credits, CreditsChapterMsg{CHAPTER});
    board.Play([](User& user) { user.Wait(20); });
}
const BoardEntry s_credits("credits", Build);
}
