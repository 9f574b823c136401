#include "Client/Chat/CtChat.h"
#include "Events/AccountEvents.h"
#include "Events/CharEvents.h"
#include "Events/ChatEvents.h"
#include "Events/CinematicEvents.h"
#include "GameControls/GameFixture.h"
#include "Sound/SoundSystem.h"
#include "Text/TextNames.h"
#include "Ui/Game/Chat/GmChatLog.h"
#include "Ui/Game/Notice/GmAgentSpeech.h"
#include "Ui/Game/Notice/GmHint.h"
#include "Ui/Game/Notice/GmNoticeBlurb.h"
#include "Ui/Game/Notice/GmNotifyText.h"
#include "Ui/Game/Notice/GmUnlockBlurb.h"
#include "Ui/Game/Scene/GmCinematicEffects.h"
#include "Ui/Game/Scene/GmQuestComplete.h"
#include "Ui/GameControls/UiFrameQueue.h"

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

// Else it would keep its turn unseen, and no other notice would ever have one.
TEST_F(GmNoticesTest, ATextThatIsKnownShowsAtOnce)
{
    Open(UiFrameQueueProc, 0, 1, {400, 400});
    for (const bool isKnown : {false, true})
    {
        const FrameId notice = UiFrameQueueAdd(
            m_opened, {.id = 1, .proc = &GmNotifyTextProc, .parameter = NoticeLine{CodedText(TEXT_CANCEL)}});
        Settle();
        m_user.Wait(2);
        EXPECT_GT(FrGetAlpha(notice), 0.9f) << isKnown;
        m_user.Wait(10);
        EXPECT_FALSE(FrIsValid(notice)) << isKnown;
    }
}

// Their texts may come in another frame when a recording is played, which compares all that is posted.
TEST_F(GmNoticesTest, TellTheChatWithoutAPost)
{
    CtChatInit();
    Open(UiFrameQueueProc, 0, 1, {400, 400});
    FrCreate(m_window, {.id = 100, .proc = &GmChatStoreProc});
    const GamePostProc post = GameSetPostProc(nullptr);
    const auto linesAfter = [&](const FrClass& proc, const FrParam& parameter)
    {
        UiFrameQueueAdd(m_opened, {.id = 1, .proc = &proc, .parameter = parameter});
        Settle();
        m_user.Wait(1);
        uint32_t cursor = 0, lines = 0;
        while (CtChatLogNext(cursor).text)
            ++lines;
        return lines;
    };
    const CodedText text(TEXT_CANCEL);
    EXPECT_EQ(linesAfter(GmAgentSpeechProc, NpcSpeech{.name = text, .text = text, .milliseconds = 10}), 1u);
    m_user.Wait(5);
    EXPECT_EQ(linesAfter(GmUnlockBlurbProc, SkillUnlocked{SkillId{1}}), 2u);
    GameSetPostProc(post);
    CtChatExit();
}

// Goals that are over before anybody could see them.
TEST_F(GmNoticesTest, GoalsThatWereClearedBehindAHintStayAway)
{
    Open(UiFrameQueueProc, 0, 1, {400, 400});
    const FrameId goals = UiFrameQueueAdd(m_opened, {.id = 1, .proc = &GmNoticeBlurbProc});
    const CodedText text(TEXT_CANCEL);
    const FrameId hint =
        UiFrameQueueAdd(m_opened, {.id = 2, .proc = &GmHintProc, .parameter = HintWanted{1, text, 0, 5000, 0}});
    Settle();
    m_user.Wait(2);
    EXPECT_GT(FrGetAlpha(hint), 0.9f);
    GamePost(ObjectiveTextAdded{text, 0});
    GamePost(ObjectiveTextsCleared{});
    Settle();
    m_user.Wait(10);
    EXPECT_FALSE(FrIsValid(hint));
    EXPECT_FALSE(FrIsVisible(goals) && FrGetAlpha(goals) > 0);
    GamePost(ObjectiveTextAdded{text, 0});
    Settle();
    m_user.Wait(2);
    EXPECT_GT(FrGetAlpha(goals), 0.9f) << "the next ones are shown";
}

// They stay for long, and what happens meanwhile would be told too late.
TEST_F(GmNoticesTest, GoalsKeepNoOtherNoticeWaiting)
{
    Open(UiFrameQueueProc, 0, 1, {400, 400});
    const FrameId goals = UiFrameQueueAdd(m_opened, {.id = 1, .proc = &GmNoticeBlurbProc});
    const CodedText text(TEXT_CANCEL);
    for (const uint32_t id : {2, 3})
    {
        GamePost(ObjectiveTextAdded{text, 0});
        Settle();
        const FrameId notice =
            UiFrameQueueAdd(m_opened, {.id = id, .proc = &GmNotifyTextProc, .parameter = NoticeLine{text}});
        Settle();
        m_user.Wait(2);
        EXPECT_GT(FrGetAlpha(notice), 0.9f) << id;
        EXPECT_GT(FrGetAlpha(goals), 0.9f) << id;
        m_user.Wait(5);     // its turn is over
    }
    m_user.Wait(30);
    EXPECT_FALSE(FrIsVisible(goals));
}

TEST_F(GmNoticesTest, LaterGoalsAreHeardToo)
{
    SoundSystem sounds(MainSoundDevice::MUTE);
    const auto count = [] { return SndGetStat(SndStat::SOUNDS) + SndGetStat(SndStat::SCRIPTS); };
    Open(UiFrameQueueProc, 0, 1, {400, 400});
    UiFrameQueueAdd(m_opened, {.id = 1, .proc = &GmNoticeBlurbProc});
    for (const bool isFirst : {true, false})
    {
        SndStopAll();
        ASSERT_TRUE(sounds.Until([&] { return count() == 0; }));
        GamePost(ObjectiveTextAdded{CodedText(TEXT_CANCEL), 0});
        const auto isHeard = [&]     // it may be over soon
        {
            constexpr float FRAME = 0.02f;
            m_user.Wait(FRAME);
            return count() > 0;
        };
        EXPECT_TRUE(sounds.Until(isHeard)) << isFirst;
        constexpr uint32_t SECONDS = 30;     // until it has gone
        m_user.Wait(SECONDS);
        sounds.Step(SECONDS * 1000);
    }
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
