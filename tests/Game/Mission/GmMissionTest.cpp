#include "Client/Character/ChCli.h"
#include "Events/AgentEvents.h"
#include "Events/CharEvents.h"
#include "GameControls/GameFixture.h"
#include "Platform/Pref/PrApi.h"
#include "Text/TextNames.h"
#include "Ui/BareControls/CtlFrameList.h"
#include "Ui/BareControls/CtlView.h"
#include "Ui/Game/Character/GmLevelProgress.h"
#include "Ui/Game/Mission/GmMissionProgress.h"
#include "Ui/Game/Party/GmSelectMission.h"
#include "Ui/Game/Party/GmVote.h"
#include "Ui/Game/Skill/GmDmgMonitor.h"

using GmMissionTest = GameWindowTest;

TEST_F(GmMissionTest, SkillsThatHurtAreCounted)
{
    constexpr SkillId FIRE{180}, ICE{186}, WIND{192};
    Open(GmDmgMonitorProc, 0, {}, {300, 90});     // two lines
    const auto hit = [](SkillId skill) { GamePost(HealthLost{10, skill}); };
    for (const SkillId skill : {FIRE, FIRE, ICE, SkillId{}, SkillId{60'000}})
        hit(skill);
    Settle();
    const std::string both = Read(m_opened), fire = Read(At(0));
    EXPECT_NE(fire.find("2"), std::string::npos) << both;
    EXPECT_EQ(FrGetChildren(m_opened).Count(), 2u);
    m_user.Wait(2);
    hit(FIRE);
    hit(WIND);
    Settle();
    EXPECT_NE(Read(At(0)).find("3"), std::string::npos);
    EXPECT_EQ(both.find(Read(At(1))), std::string::npos) << "the line that rested longest has another skill";
    m_user.Wait(6);
    EXPECT_EQ(FrGetAlpha(At(0)), 0);
    EXPECT_FALSE(FrIsVisible(At(0))) << "it keeps no notice away";

    FrSetPlacement(m_opened, {0, 0, 300, 10});
    Settle();
    hit(ICE);
    EXPECT_EQ(FrGetChildren(m_opened).Count(), 0u) << "there is no room";
}

TEST_F(GmMissionTest, WhatWasReportedLastIsProposed)
{
    constexpr uint32_t LEAVING = 5, REPORT = 7;     // children
    Open(GmVoteProc, 0, VoteAsked{u"Some Body", true});
    Click(At(LEAVING));
    Click(At(REPORT));
    EXPECT_EQ(m_server.Sent<Out::VoteStart>().value, 3u);
    EXPECT_FALSE(FrIsValid(m_opened));

    Open(GmVoteProc, 0, VoteAsked{u"Some Body", false});
    Click(At(LEAVING));
    Click(At(REPORT));
    EXPECT_EQ(m_server.Sent<Out::VoteStart>().value, 2u) << "that one can't be chosen here";
}

TEST_F(GmMissionTest, OneOfTheMissionsIsChosenByChance)
{
    constexpr MapId MAPS[] = {MapId{0}, MapId{5}, MapId{60'000}};
    Open(GmSelectMissionProc, 0, GmSelectMissionParam{MAPS, {}}, {440, 480});
    Click(At(0));
    EXPECT_NE(TakeHeard().find("GmMissionSelected"), std::string::npos);
    EXPECT_FALSE(FrIsValid(m_opened));

    Open(GmSelectMissionProc, 0, GmSelectMissionParam{{}, {}}, {440, 480});
    EXPECT_FALSE(FrIsEnabled(At(0))) << "there is no mission";
}

TEST_F(GmMissionTest, LongDescriptionsOfMissionsHaveRoom)
{
    constexpr uint32_t MISSIONS = 2, TEXT = 3;     // children of the window and of an entry
    constexpr MapId ANY[] = {MapId{0}};
    Open(GmSelectMissionProc, 0, GmSelectMissionParam{ANY, {}}, {110, 480});
    const FrameId text = FrGetChild(CtlFrameListGetItem(CtlViewGetContent(At(MISSIONS)), 0), TEXT);
    const FrArea room = FrGetSize(text);
    const float needed = FrMeasure(text, {room.width, 0}).height;
    EXPECT_GT(needed, 2 * FrGetFontHeight(text)) << "one line fits always";
    EXPECT_GE(room.height, needed);
}

// Numbers of the server that can't be shown.
TEST_F(GmMissionTest, MetersOfAnyKind)
{
    m_server.Enter(InstanceKind::FIELD);
    Open(GmMissionProgressProc, 0, {}, {240, 160});
    constexpr float BIG = 1e30f;
    for (const float fraction : {0.5f, -1.0f, BIG, NAN, INFINITY})
        for (const uint32_t kind : {0u, 7u, 255u})
        {
            m_server.Say(In::ProgressCreate{.slot = 0, .kind = kind, .rate = fraction, .fraction = fraction});
            Settle();
            m_user.Wait(0.2f);
            m_server.Say(In::ProgressRemove{.slot = 0});
        }
}

// Texts stand on whole pixels, which are larger in small windows.
TEST_F(GmMissionTest, TheFrameOfAMeterLeavesItsNameWhole)
{
    constexpr uint32_t BAR = 0, LABEL = 1;
    constexpr float FRAME = 1;     // reaches out of the bar
    FrSetScreenSize({800, 600});
    m_server.Enter(InstanceKind::FIELD);
    const std::u16string name{CodedText(TEXT_CANCEL)};
    m_server.Say(In::ProgressCreate{.slot = 0, .caption1 = name.c_str(), .fraction = 0.5f});
    Open(GmMissionProgressProc, 0, {}, {240, 160});
    const FrameId label = At(0, LABEL);
    const FrMetrics bar = FrGetMetrics(At(0, BAR));
    const float text = FrGetMetrics(label).position.y + FrGetMargins(label).y0;
    EXPECT_GE(text - (bar.position.y + bar.size.height + FRAME), FrGetPixelSize());
}

// The window is made anew on each map, and the server has spoken before.
TEST_F(GmMissionTest, MetersThatAreThereAlreadyAreSeen)
{
    m_server.Enter(InstanceKind::FIELD);
    m_server.Say(In::ProgressCreate{.slot = 1, .fraction = 0.5f});
    Open(GmMissionProgressProc, 0, {}, {240, 160});
    EXPECT_EQ(FrGetChildren(m_opened).Count(), 1u);
    m_server.Say(In::ProgressRemove{.slot = 1});
}

TEST_F(GmMissionTest, OnlyOwnPointsEndTheirNotice)
{
    constexpr AgentId OWN{7}, HERO{8};
    m_server.Enter(InstanceKind::FIELD);
    m_server.Say(In::PlayerJoin{.player = PlayerId(1), .agent = OWN, .name = u"Ana"});
    PrSetFlag(PR_FLAG_LEVEL_UP_NOTICE, 1);
    Open(GmLevelProgressProc, 0, {}, {240, 8});
    GamePost(FreePointsChanged{HERO, 0});
    EXPECT_TRUE(PrGetFlag(PR_FLAG_LEVEL_UP_NOTICE));
    GamePost(FreePointsChanged{OWN, 0});
    EXPECT_FALSE(PrGetFlag(PR_FLAG_LEVEL_UP_NOTICE));
}
