#include "Stage.h"

#include "Client/Character/ChCli.h"
#include "Text/Const/ConstChar.h"
#include "Ui/Game/Look/GmOwnLook.h"

namespace
{
uint32_t Appearance(uint32_t profession, uint32_t sex)
{
    return CharCliAppearancePack(APPEARANCE_PROFESSION, profession) | CharCliAppearancePack(APPEARANCE_SEX, sex);
}

void BuildDolls(Board& board)
{
    BoardServer(board).Enter(InstanceKind::TOWN);
    board.Row(u"Everything that the camera can look at");
    for (uint32_t preset = 0; preset < uint32_t(GmDollPreset::NONE); ++preset)
    {
        const FrameId doll = board.Add(GmDollProc, {120, 160}, GM_DOLL_BACKDROP);
        FrSendMessage(doll, GmDollAppearanceMsg{Appearance(1 + preset % 10, preset % 2)});
        FrSendMessage(doll, GmDollColorMsg{preset % 3 == 0   ? GM_PREVIEW_COLOR
                                           : preset % 3 == 1 ? GM_PORTRAIT_COLOR
                                                             : GM_PORTRAIT_CHOSEN_COLOR,
                                           true});
        FrSendMessage(doll, GmDollFocusMsg{GmDollPreset(preset), true});
    }
    board.Row(u"Portraits; half faded; without a backdrop");
    for (uint32_t i = 0; i < 8; ++i)
    {
        const FrameId doll = board.Add(
            GmDollProc, {45, 68}, GM_DOLL_HALF_DETAIL | GM_DOLL_ONE_HEIGHT | (i < 7 ? uint32_t{GM_DOLL_BACKDROP} : 0));
        FrSendMessage(doll, GmDollAppearanceMsg{Appearance(1 + i, i % 2)});
        if (i < 7)
            FrSendMessage(doll, GmDollColorMsg{GM_PORTRAIT_COLOR, true});
        FrSendMessage(doll, GmDollFocusMsg{GmDollPreset::HEAD, true});
        if (i == 6)
            FrSetAlpha(doll, 0.5f);
    }
    board.Play([](User& user) { user.Wait(4); });
}
const BoardEntry s_dolls("dolls", BuildDolls);
}
