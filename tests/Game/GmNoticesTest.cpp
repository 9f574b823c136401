#include "Events/AccountEvents.h"
#include "Events/CharEvents.h"
#include "Events/ChatEvents.h"
#include "Events/CinematicEvents.h"
#include "GameControls/GameFixture.h"
#include "Ui/Controls/UiFrameQueue.h"
#include "Ui/Game/Notice/GmAgentSpeech.h"
#include "Ui/Game/Notice/GmHint.h"
#include "Ui/Game/Notice/GmNotifyText.h"
#include "Ui/Game/Notice/GmUnlockBlurb.h"
#include "Ui/Game/Scene/GmCinematicEffects.h"
#include "Ui/Game/Scene/GmQuestComplete.h"

#include <cmath>

using GmNoticesTest = GameWindowTest;

// Whatever a server sends, no notice fails a check, and none stays for ever.
TEST_F(GmNoticesTest, NewsThatNoTableKnows)
{
    constexpr uint32_t MANY = 60'000;
    Open(UiFrameQueueProc, 0, 1, {400, 400});
    uint32_t id = 0;
    const auto add = [&](const FrClass& proc, const FrParam& parameter)
    { return UiFrameQueueAdd(m_opened, {.id = ++id, .proc = &proc, .parameter = parameter}); };
    add(GmUnlockBlurbProc, HeroUnlocked{HeroId{MANY}, MANY, FileId{MANY}, FileId{1}});
    add(GmUnlockBlurbProc, HeroUnlocked{HeroId{1}, 0, FileId{MANY}, {}});
    add(GmUnlockBlurbProc, SkillUnlocked{SkillId{MANY}});
    add(GmUnlockBlurbProc, MapReached{MapId{MANY}, 1});
    add(GmUnlockBlurbProc, PvpItemUnlocked{.pvpItem = MANY});
    add(GmHintProc, HintWanted{1, nullptr, MANY, 10, 6});
    add(GmNotifyTextProc, NoticeLine{nullptr});
    add(GmAgentSpeechProc, NpcSpeech{AgentId{9}, nullptr, CodedText(TextId{1}), 10, MANY});
    constexpr int MOST = 200;
    for (int second = 0; second < MOST && FrGetChildren(m_opened).Count() > 0; ++second)
    {
        m_user.Wait(1);
        Settle();
    }
    EXPECT_EQ(FrGetChildren(m_opened).Count(), 0u);
}

// Their texts may come in another frame when a recording is played back, which compares the events that were posted.
TEST_F(GmNoticesTest, NoticesThatWaitForTheirTextPostNothing)
{
    static std::string s_posted;
    s_posted.clear();
    const GamePostProc before =
        GameSetPostProc([](const FrType& type, void*) { s_posted += std::string(type.name) + " "; });
    Open(UiFrameQueueProc, 0, 1, {400, 400});
    UiFrameQueueAdd(m_opened,
                    {.id = 1, .proc = &GmHintProc, .parameter = HintWanted{1, CodedText(TextId{1}), 0, 10, 6}});
    UiFrameQueueAdd(m_opened, {.id = 2,
                               .proc = &GmAgentSpeechProc,
                               .parameter = NpcSpeech{AgentId{9}, CodedText(TextId{1}), CodedText(TextId{1}), 10, 0}});
    constexpr int MOST = 60;
    for (int second = 0; second < MOST && FrGetChildren(m_opened).Count() > 0; ++second)
    {
        m_user.Wait(1);
        Settle();
    }
    GameSetPostProc(before);
    EXPECT_EQ(FrGetChildren(m_opened).Count(), 0u);
    EXPECT_EQ(s_posted, "");
}

TEST_F(GmNoticesTest, CelebrationsEndByThemselves)
{
    Open(GmQuestCompleteProc, 0, {}, {600, 400});
    constexpr Reward REWARDS[] = {{0, {~0u, ~0u, ~0u}}, {77, {1, 2, 3}}, {1, {0, 0, 0}}};
    GamePost(QuestRewarded{{nullptr, {}}});
    GamePost(MissionRewarded{{CodedText(TextId{1}), REWARDS, ~0u, ~0u}});
    constexpr float LONGEST = 30;
    m_user.Wait(LONGEST);
    EXPECT_FALSE(FrIsValid(m_opened));
}

TEST_F(GmNoticesTest, ScenesWithImpossibleTimes)
{
    Open(GmCinematicEffectsProc, 0, {}, {800, 600});
    GamePost(CinematicStarted{true});
    GamePost(CinematicBarsShown{true});
    for (const float seconds : {-1.0f, 0.0f, NAN, INFINITY, 1e30f})
    {
        GamePost(ScreenFade{seconds, ~0u, ~0u});
        GamePost(CinematicLine{nullptr, 0});
        GamePost(CinematicTitle{nullptr, nullptr, ~0u});
        GamePost(CinematicFadeOut{seconds});
        m_user.Wait(0.3f);
    }
    GamePost(CinematicSkipVotes{~0u, 0});
    GamePost(CinematicEnded{});
    m_user.Wait(1);

    EXPECT_FLOAT_EQ(GmCinematicGetBarHeight({1000, 1000}), (1000 - 540.5405f) / 2);
    EXPECT_FLOAT_EQ(GmCinematicGetBarHeight({2000, 1000}), 62.5f) << "an eighth is black at least";
    EXPECT_FLOAT_EQ(GmCinematicGetBarHeight({100, 1000}), 250) << "and a half at most";
}
