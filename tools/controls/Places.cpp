// Pictures of maps, the choice of a district, and capes of guilds.

#include "Board.h"
#include "Stage.h"

#include "Net/Client/GcAccount.h"
#include "Text/LangApi.h"
#include "Ui/GameControls/UiControls.h"
#include "Ui/GameControls/UiCtlDistrict.h"
#include "Ui/GameControls/UiMissionImage.h"
#include "Ui/GameControls/UiServices.h"
#include "Ui/GameControls/UiTabard.h"

namespace
{
void BuildMissionImages(Board& board)
{
    BoardServer(board);
    board.Row(u"Of a map, of an unknown one, and while none is there; without border and caption");
    for (const MapId map : {MapId{12}, MapId{}, UI_MISSION_IMAGE_NONE})
        board.Add(UiMissionImageProc, {160, 160}, 0, IdNumber(map));
    board.Add(UiMissionImageProc, {160, 160}, UI_MISSION_IMAGE_NO_BORDER | UI_MISSION_IMAGE_NO_CAPTION);
}
const BoardEntry s_missionImages("mission-images", BuildMissionImages);

void BuildTabards(Board& board)
{
    constexpr EmblemDesign OWLS = {2, 5, 4, 1, 3, 6, 1}, FOXES = {4, 2, 8, 0, 0, 12, 0};
    BoardServer(board);
    board.Row(u"Of two guilds; finer; shaded; of a team");
    board.Add(UiTabardProc, {64, 128}, 0, UiTabardDesign{0, &OWLS});
    board.Add(UiTabardProc, {64, 128}, 0, UiTabardDesign{0, &FOXES});
    board.Add(UiTabardProc, {128, 256}, UI_TABARD_FINE, UiTabardDesign{0, &OWLS});
    board.Add(UiTabardProc, {128, 256}, UI_TABARD_FINE | UI_TABARD_SHADED, UiTabardDesign{0, &OWLS});
    board.Add(UiTabardProc, {100, 100}, 0, UiTabardDesign{2, nullptr});
}
const BoardEntry s_tabards("tabards", BuildTabards);

void BuildDistricts(Board& board)
{
    constexpr uint32_t EUROPE = 2;
    constexpr UiDistrict HERE = {MapId{12}, int32_t{EUROPE}, LANGUAGE_GERMAN, 2};
    BoardServer(board);
    GcGetAccount().region = EUROPE;
    g_uiServices.areDistrictCountsKnown = [](MapId, int32_t) { return true; };
    g_uiServices.getDistrictCount = [](MapId, int32_t, uint32_t) { return 3u; };
    board.Row(u"The likeliest districts, and the dialog for all of them");
    const FrameId selector = board.Add(UiCtlDistrictProc, {260, 24});
    FrSendMessage(selector, UiCtlDistrictMsg{HERE});
    const FrameId dialog = board.Add(UiCtlDistrictDialogProc);
    FrSendMessage(dialog, UiCtlDistrictDialogMsg{HERE});
    board.Play([=](User& user) { user.Click(FrGetChild(selector, 0)); });
}
const BoardEntry s_districts("districts", BuildDistricts);
}
