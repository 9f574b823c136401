#include "../Support/Marked.h"
#include "../Support/Server.h"
#include "Board.h"
#include "Events/CharEvents.h"
#include "Events/ChatEvents.h"
#include "Events/CinematicEvents.h"
#include "Ui/Game/Mission/GmNpcInteract.h"
#include "Ui/Game/Scene/GmCinematicEffects.h"
#include "Ui/Game/Scene/GmQuestComplete.h"
#include "Ui/GameControls/UiCtlDlg.h"

namespace
{
// --- Talks ---

const char16_t* const SAYS =
    u"The mill stands still, and nobody knows why.\n\nWould you look after it? <a=1>Tell me more</a> "
    u"<a=128>Farewell</a>";

class Talk : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        m_server.Enter(InstanceKind::TOWN);
        const FrameId window = FrCreate(
            Frame(),
            {.proc = &GmNpcInteractProc, .style = FR_STYLE_FILL, .parameter = Conversation{true, {}, Say(SAYS)}});
        UiCtlDlgDress(window, nullptr, UI_CTL_DLG_CLOSE);
        const bool isLong = in.Number();
        for (uint32_t kind = 0; kind < (isLong ? 29u : 3u); ++kind)
            GamePost(DialogAnswerOffered{kind, Say(u"This is an answer"), 100 + kind, SkillId{180}});
        GamePost(DialogAnswerOffered{12, Say(u"Goodbye"), 128, {}});
    }

private:
    // Markup in a literal text would be shown as it is, so it comes as the text of a server.
    static CodedText Say(const char16_t* text) { return {TEXT_STRING, Str1(CodedText(Marked(text).c_str()))}; }

    GameServer m_server;
};
constexpr FrRow<Talk> TALK_ROWS[] = {FrOn<FrCreateMsg, &Talk::Create>};
constinit const FrClass TALK = {.rows = TALK_ROWS};

void BuildTalks(Board& board)
{
    board.Row(u"Somebody talks; answers of all kinds");
    board.Add(TALK, {300, 330}, 0, 0u);
    board.Add(TALK, {300, 1100}, 0, 1u);
    board.Play([](User& user) { user.Wait(0.5f); });
}
const BoardEntry s_talks("talks", BuildTalks);

// --- Scenes ---

void BuildScenes(Board& board)
{
    board.Row(u"A scene with a title, a caption and votes to skip it");
    board.Add(GmCinematicEffectsProc, {900, 600});
    board.Play(
        [](User& user)
        {
            GamePost(CinematicStarted{true});
            GamePost(CinematicSkipVotes{1, 3});
            GamePost(CinematicLine{CodedText(TEXT_STRING, Lit1(u"Nobody had seen the mill turn for a year.")), 9000});
            GamePost(CinematicTitle{CodedText(TEXT_STORY_BEGINS), CodedText(TEXT_PLEASE_WAIT_2), 9000});
            user.Wait(3.5f);
        });
    board.Play("black",
               [](User& user)
               {
                   GamePost(ScreenFade{1, 0xFF703020, 7});
                   user.Wait(0.5f);
               });
}
const BoardEntry s_scenes("scenes", BuildScenes);

// --- Celebrations ---

void BuildDone(Board& board)
{
    board.Row(u"A quest is done");
    board.Add(GmQuestCompleteProc, {900, 600});
    board.Play(
        [](User& user)
        {
            static const Reward REWARD = {REWARD_QUEST, {500, 120, 1}};
            GamePost(QuestRewarded{{CodedText(TEXT_STRING, Lit1(u"The Silent Mill")), {&REWARD, 1}}});
            user.Wait(2);
        });
    board.Play("goes", [](User& user) { user.Wait(2); });
}
const BoardEntry s_done("celebrations", BuildDone);
}
