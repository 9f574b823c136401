#include "Events/AccountEvents.h"
#include "Events/CharEvents.h"
#include "Events/ChatEvents.h"
#include "Stage.h"
#include "Ui/Game/Notice/GmAgentSpeech.h"
#include "Ui/Game/Notice/GmAnnouncement.h"
#include "Ui/Game/Notice/GmHint.h"
#include "Ui/Game/Notice/GmNoticeBlurb.h"
#include "Ui/Game/Notice/GmNotifyText.h"
#include "Ui/Game/Notice/GmUnlockBlurb.h"
#include "Ui/GameControls/UiCtlDlg.h"

namespace
{
CodedText Say(const char16_t* text)
{
    return {TEXT_STRING, Lit1(text)};
}

void Build(Board& board)
{
    constexpr uint32_t PICTURE = 157942;     // signs
    BoardServer(board).Enter(InstanceKind::TOWN);
    std::vector<FrameId> notices;
    const auto add = [&](const FrClass& proc, const FrParam& parameter, FrArea size = {})
    { notices.push_back(board.Add(proc, size, 0, parameter)); };

    board.Row(u"A line, and hints with a picture and without");
    add(GmNotifyTextProc, NoticeLine{Say(u"The gates are open.")});
    add(GmHintProc, HintWanted{1, Say(u"Hold the right button to look around."), PICTURE, 0, 18}, {330, 0});
    add(GmHintProc, HintWanted{2, Say(u"Your hero goes on by himself: one click on an enemy is enough."), 0, 0, 18},
        {330, 0});

    board.Row(u"What somebody says, and what is new");
    add(GmAgentSpeechProc, NpcSpeech{{}, Say(u"Maren"), Say(u"Come in, come in! It will be cold tonight."), 0, 0});
    add(GmUnlockBlurbProc, SkillUnlocked{SkillId{180}});
    add(GmUnlockBlurbProc, MapReached{MapId{17}, 1});
    add(GmUnlockBlurbProc, HeroUnlocked{HeroId{1}, 0, FileId{420030}, {}});

    board.Row(u"Goals, and a longer text");
    add(GmNoticeBlurbProc, {});
    const FrameId window = board.Add(GmAnnouncementProc, {360, 160}, 0,
                                     Announcement{Say(u"The servers rest tonight from two to four.\n\nGood night!")});
    UiCtlDlgDress(window, TEXT_ANNOUNCEMENT);
    board.Play(
        [=](User& user)
        {
            GamePost(ObjectiveTextAdded{Say(u"The Silent Mill"), 1});
            GamePost(ObjectiveTextAdded{Say(u"Find out why it stands still"), 0});
            GamePost(ObjectiveTextAdded{Say(u"Come back before dusk"), 0});
            user.Wait(0.5f);
            for (const FrameId notice : notices)
                FrSendMessage(notice, CtlTurnMsg{});
            user.Wait(1.5f);
        });
}
const BoardEntry s_notices("notices", Build);
}
