#include "Stage.h"

#include "Platform/Pref/PrApi.h"
#include "Text/Const/ConstSkill.h"
#include "Ui/Game/Shared/Skill/GmCtlSkList.h"
#include "Ui/Game/Skill/GmDeckBuilder.h"

namespace
{
constexpr AgentId OWN{7};

void Fill(FrameId list, uint32_t step)
{
    FrSendMessage(list, GmSkListCaptionMsg{TEXT_SKILLS_2});
    for (uint32_t skill = 150; skill < 600; skill += step)
        if (ConstSkillGet(SkillId(skill)).name != TEXT_NONE)
            FrSendMessage(list,
                          GmSkListAddMsg{{SkillId(skill),
                                          skill % 5 ? 0 : uint32_t{GM_SK_ENTRY_DIMMED | GM_SK_ENTRY_TAG_NOT_LEARNED}}});
}

void BuildSkillLists(Board& board)
{
    GameServer& server = BoardServer(board);
    server.Enter(InstanceKind::TOWN);
    server.Say(In::PlayerJoin{.player = PlayerId(1), .agent = OWN, .name = u"Ana"});
    server.Say(In::ChapterMasks{.masks = {0x3F, 0x3F, 0x3F, 0x3F}});

    PrSetNumber(PR_NUMBER_SKILL_LIST_VIEW, 2);
    PrSetNumber(PR_NUMBER_SKILL_LIST_SORT, 0);
    board.Row(u"With a card, too low for one, compact");
    const FrameId list = board.Add(GmCtlSkListProc, {330, 640});
    const FrameId low = board.Add(GmCtlSkListProc, {300, 200});
    const FrameId compact = board.Add(GmCtlSkListProc, {300, 400}, GM_SK_LIST_COMPACT);
    for (const FrameId each : {list, low, compact})
        Fill(each, each == list ? 7 : 11);

    const auto show = [=](uint32_t sort, uint32_t view)
    {
        return [=](User& user)
        {
            PrSetNumber(PR_NUMBER_SKILL_LIST_SORT, sort);
            PrSetNumber(PR_NUMBER_SKILL_LIST_VIEW, view);
            user.Wait(0.5f);
        };
    };
    constexpr struct
    {
        const char* name;
        uint32_t view;
    } ORDERS[] = {{"by-attribute", 2},  {"by-chapter", 1},  {"by-cost", 2}, {"by-rank", 0},
                  {"by-profession", 1}, {"by-recharge", 2}, {"by-type", 0}, {"by-activation", 2}};
    for (uint32_t sort = 0; sort < std::size(ORDERS); ++sort)
        board.Play(ORDERS[sort].name, show(sort, ORDERS[sort].view));
    board.Play("menu",
               [=](User& user)
               {
                   show(6, 2)(user);
                   user.Click(FrGetChild(list, 2));
                   user.Wait(0.2f);
               });
}
const BoardEntry s_lists("skill-lists", BuildSkillLists);
}
