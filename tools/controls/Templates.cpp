#include "Events/WindowEvents.h"
#include "Stage.h"
#include "Text/Rules/AcctTemplate.h"
#include "Text/TextNames.h"
#include "Ui/Game/Item/PvpItem.h"
#include "Ui/Game/Template/TplWindow.h"
#include "Ui/GameControls/UiCtlDlg.h"

namespace
{
constexpr AgentId OWN{7};

void Build(Board& board)
{
    GameServer& server = BoardServer(board);
    server.Enter(InstanceKind::TOWN);
    server.Say(In::PlayerJoin{.player = PlayerId(1), .agent = OWN, .name = u"Ana"});
    server.Say(In::ProfessionSet{.agent = OWN, .primary = ProfessionId{1}});
    Array<char16_t> code;
    AcctTemplateSkillToCode({.primary = ProfessionId{1}, .skills = {SkillId{1}, SkillId{150}, SkillId{151}}}, code);
    board.Row(u"To load, to save, to manage");
    UiCtlDlgDress(board.Add(TplLoadProc, {380, 300}, 0, TemplateLoadWanted{false, OWN}), TEXT_SKILL_TEMPLATES);
    UiCtlDlgDress(board.Add(TplSaveProc, {380, 300}, 0, TemplateSaveWanted{false, OWN}), TEXT_SAVE_SKILLS);
    board.Row(u"");
    UiCtlDlgDress(board.Add(TplManageProc, {380, 300}), TEXT_MANAGE_TEMPLATES);
    UiCtlDlgDress(board.Add(TplCodeProc, {380, 240}, 0, TemplateCodeWanted{OWN, false, code.begin(), u"Blades"}),
                  TEXT_SKILL_TEMPLATES);
    board.Row(u"Equipment for matches");
    Array<char16_t> worn;
    AcctTemplateEquipToCode({.count = 3, .items = {{.item = 11}, {.slot = 1, .item = 16}, {.slot = 2, .item = 1}}},
                            worn);
    UiCtlDlgDress(board.Add(TplCodeEquipmentProc, {380, 240}, 0, TemplateCodeWanted{OWN, true, worn.begin(), u"Duel"}),
                  TEXT_EQUIPMENT_TEMPLATES);
    UiCtlDlgDress(board.Add(PvpItemProc, {440, 440}), TEXT_TOURNAMENT_EQUIPMENT);
    board.Play([](User& user) { user.Wait(0.5f); });
}
const BoardEntry s_templates("templates", Build);
}
