#include "Ui/Game/Shared/Skill/GmCtlSkList.h"

#include "Client/Character/ChCliInt.h"
#include "Events/CharEvents.h"
#include "Events/ItemEvents.h"
#include "GameControls/GameFixture.h"
#include "Text/Const/ConstSkill.h"
#include "Ui/BareControls/CtlView.h"
#include "Ui/Game/Shared/Skill/GmCtlSkListInt.h"
#include "Ui/Game/Shared/Window/GmContext.h"
#include "Ui/Game/Shared/Window/GmDrag.h"
#include "Ui/Game/Skill/GmDeckBuilder.h"
#include "Ui/Game/Skill/GmSkCapture.h"
#include "Ui/Game/Skill/GmSkPlace.h"
#include "Ui/Game/Skill/GmSkTome.h"
#include "Ui/Game/Vendor/VnFrame.h"
#include "Ui/Game/Vendor/VnSkills.h"

#include <functional>
#include <numeric>

namespace
{
constexpr AgentId OWN{7};
constexpr uint32_t KEEN_GASH = 150, DRILLED_POSTURE = 151, STEADFAST_STRIKE = 152;     // three attributes
constexpr uint32_t KNIGHT = 1;

class GmSkListTest : public GameWindowTest
{
protected:
    GmSkListTest()
    {
        GmContextCreate();
        m_server.Enter(InstanceKind::TOWN);
        m_server.Say(In::PlayerJoin{.player = PlayerId(1), .agent = OWN, .name = u"Ana"});
        m_server.Say(In::ProfessionSet{.agent = OWN, .primary = ProfessionId{KNIGHT}});
        m_server.Say(In::AttributePoints{.agent = OWN});
        m_server.Say(In::ChapterMasks{.masks = {0x3F, 0x3F, 0x3F, 0x3F}});
        s_client->own = &m_own;
        PrSetNumber(PR_NUMBER_SKILL_LIST_SORT, 0);
        PrSetNumber(PR_NUMBER_SKILL_LIST_VIEW, 2);
    }
    ~GmSkListTest() override
    {
        FrDestroyChildren(FR_ROOT);
        GmContextDestroy();
        s_client->own = nullptr;
    }

    void Add(uint32_t skill) { FrSendMessage(m_opened, GmSkListAddMsg{{SkillId(skill)}}); }
    std::string Groups()
    {
        Settle();
        return Read(FrGetChild(m_opened, 0));
    }
    uint32_t Chosen()
    {
        Settle();
        return IdNumber(FrSendMessage(m_opened, GmSkListGetChosenMsg{}).skill);
    }

    CharAgentRecord m_own;     // is alive
};
}

TEST_F(GmSkListTest, SkillsStandInGroups)
{
    Open(GmCtlSkListProc, GM_SK_LIST_COMPACT, {}, {300, 400});
    Add(STEADFAST_STRIKE);
    EXPECT_EQ(Chosen(), STEADFAST_STRIKE) << "the only one";
    for (const uint32_t skill : {KEEN_GASH, KEEN_GASH, DRILLED_POSTURE})
        Add(skill);
    EXPECT_EQ(Groups(),
              "Blades (2) | Keen Gash | 5 | 4 | Keen Gash | 5 | 4 | Discipline (1) | Drilled Posture | 10 | 8 | "
              "Steadfastness (1) | Steadfast Strike | 10 | 8");
    EXPECT_EQ(Chosen(), KEEN_GASH) << "the first one";

    PrSetNumber(PR_NUMBER_SKILL_LIST_SORT, 4);
    EXPECT_LT(Groups().find("Drilled Posture"), Groups().find("Keen Gash"));
    EXPECT_EQ(Chosen(), KEEN_GASH) << "it stays in another order";
    FrSendMessage(m_opened, GmSkListChooseMsg{{SkillId(DRILLED_POSTURE)}});
    PrSetNumber(PR_NUMBER_SKILL_LIST_SORT, 6);
    PrSetNumber(PR_NUMBER_SKILL_LIST_VIEW, 1);
    EXPECT_EQ(Groups(), "Blade Attack (2) | Close Attack (1) | Posture (1)");
    EXPECT_EQ(Chosen(), DRILLED_POSTURE) << "also in another order";

    FrSendMessage(m_opened, GmSkListRemoveMsg{{SkillId(DRILLED_POSTURE)}});
    FrSendMessage(m_opened, GmSkListRemoveMsg{{SkillId(KEEN_GASH)}});
    EXPECT_EQ(Groups(), "Blade Attack (1) | Close Attack (1)");
    EXPECT_EQ(Chosen(), KEEN_GASH);
}

TEST_F(GmSkListTest, GroupsAreCalledAsTheyAreForWhoeverIsShown)
{
    constexpr AgentId HERO{8};
    m_server.Say(
        In::ProfessionSet{.agent = HERO, .primary = ProfessionId{KNIGHT + 1}, .secondary = ProfessionId{KNIGHT}});
    Open(GmCtlSkListProc, GM_SK_LIST_COMPACT, {}, {300, 400});
    PrSetNumber(PR_NUMBER_SKILL_LIST_SORT, 4);
    Add(KEEN_GASH);
    for (const auto& [agent, title] : {std::pair{OWN, "First profession (1)"}, {HERO, "Second profession (1)"}})
    {
        FrSendMessage(m_opened, GmAgentMsg{agent});
        EXPECT_TRUE(Groups().starts_with(title)) << Groups();
    }
}

TEST_F(GmSkListTest, SkillsAreThereWhenTheyComeIntoView)
{
    Open(GmCtlSkListProc, GM_SK_LIST_COMPACT, {}, {300, 400});
    PrSetNumber(PR_NUMBER_SKILL_LIST_SORT, 6);
    for (uint32_t skill = 1; skill <= 100; ++skill)
        Add(skill);
    Settle();
    const FrameId view = FrGetChild(m_opened, 0), list = CtlViewGetContent(view),
                  group = FrGetRelative(list, FrRelative::LAST), last = FrGetRelative(group, FrRelative::LAST);
    EXPECT_EQ(Read(last), "") << "far below";
    FrSendMessage(view, CtlViewShowMsg{{0, 0, 100, 20}});
    Settle();
    EXPECT_NE(Read(last), "");
}

// The deck builder begins with the attributes that the character has points in; the player's choice stays.
TEST_F(GmSkListTest, GroupsAreOpenedAndClosed)
{
    m_server.Say(
        In::AttributeRank{.agent = OWN, .attribute = AttributeId{20}, .rank = 3, .effectiveRank = 3});     // blades
    const auto open = [&]
    {
        Open(GmCtlSkListProc, GM_SK_LIST_COMPACT, {}, {300, 400});
        FrSendMessage(m_opened, GmSkListKindMsg{GmSkListKind::DECK_BUILDER});
        FrSendMessage(m_opened, GmAgentMsg{OWN});
        Add(KEEN_GASH);
        Add(DRILLED_POSTURE);
    };
    open();
    EXPECT_EQ(Groups(), "Blades (1) | Keen Gash | 5 | 4 | Discipline (1)");
    const FrameId list = CtlViewGetContent(FrGetChild(m_opened, 0));
    Click(FrGetChild(FrGetRelative(list, FrRelative::FIRST), 0));
    Click(FrGetChild(FrGetRelative(list, FrRelative::LAST), 0));
    EXPECT_EQ(Groups(), "Blades (1) | Discipline (1) | Drilled Posture | 10 | 8");
    FrDestroy(m_opened);
    open();
    EXPECT_EQ(Groups(), "Blades (1) | Discipline (1) | Drilled Posture | 10 | 8");
}

// Points that are spent or taken back count for more than what the player closed before. A hero may leave meanwhile.
TEST_F(GmSkListTest, AttributesOpenTheirGroups)
{
    constexpr AttributeId BLADES{20};
    const GmSkGroupPlace place = {OWN, GmSkListKind::DECK_BUILDER, 0, IdNumber(BLADES)};
    const auto setRank = [&](uint32_t rank)
    { m_server.Say(In::AttributeRank{.agent = OWN, .attribute = BLADES, .rank = rank, .effectiveRank = rank}); };
    setRank(3);
    EXPECT_TRUE(GmSkGroupIsOpen(place));
    GmSkGroupToggle(place);
    EXPECT_FALSE(GmSkGroupIsOpen(place));
    setRank(0);
    EXPECT_FALSE(GmSkGroupIsOpen(place));
    setRank(1);
    EXPECT_TRUE(GmSkGroupIsOpen(place));

    constexpr AgentId GONE{99};
    for (const GmSkListKind kind : {GmSkListKind::DECK_BUILDER, GmSkListKind::TOME})
    {
        const GmSkGroupPlace left = {GONE, kind, 0, IdNumber(BLADES)};
        GmSkGroupToggle(left);
        EXPECT_EQ(GmSkGroupIsOpen(left), kind != GmSkListKind::DECK_BUILDER) << "as it is at first";
    }
}

TEST_F(GmSkListTest, WhatIsLearntSaysSo)
{
    Open(GmCtlSkListProc, GM_SK_LIST_COMPACT, {}, {300, 400});
    Add(KEEN_GASH);
    EXPECT_EQ(Groups(), "Blades (1) | Keen Gash | 5 | 4");
    FrSendMessage(m_opened, GmSkListRemoveMsg{{SkillId(KEEN_GASH)}});
    FrSendMessage(m_opened, GmSkListAddMsg{{SkillId(KEEN_GASH), GM_SK_ENTRY_KNOWN}});
    EXPECT_EQ(Groups(), "Blades (1) | Keen Gash | Known");
    EXPECT_EQ(FrSendMessage(m_opened, GmSkListGetChosenMsg{}).flags, GM_SK_ENTRY_KNOWN);
}

TEST_F(GmSkListTest, TheDeckBuilderShowsWhatIsKnown)
{
    m_server.Say(In::SkillBarLoad{.agent = OWN, .isNew = true});
    m_server.Say(In::KnownSkillAdd{.skill = SkillId(KEEN_GASH), .count = 1});
    Open(GmDeckBuilderProc, 0, OWN, {348, 600});
    const auto says = [&](const char* words)
    {
        m_user.Wait(0.1f);
        Settle();
        return Read(m_opened).find(words) != std::string::npos;
    };
    EXPECT_TRUE(says("Blades (1)"));
    m_server.Say(In::KnownSkillAdd{.skill = SkillId(DRILLED_POSTURE), .count = 1});
    EXPECT_TRUE(says("Discipline (1)"));
    m_server.Say(In::KnownSkillRemove{.skill = SkillId(DRILLED_POSTURE)});
    m_server.Say(In::KnownSkillRemove{.skill = SkillId(KEEN_GASH)});
    EXPECT_TRUE(says("No skill fits."));

    GmDragSkill dragged = {SkillId(KEEN_GASH), OWN, 2};
    const FrDrag drag = {{&FR_TYPE<GmDragSkill>, &dragged}};
    EXPECT_EQ(FrSendMessage(m_opened, FrDragOverMsg{drag}).answer, GM_DRAG_TAKEN) << "off the bar";
}

// Each that is taken costs skills of the bar.
TEST_F(GmSkListTest, AProfessionIsTakenWhenTheListCloses)
{
    constexpr uint32_t PROFESSION = 1, OTHERS = 0x1C;     // 2 to 4
    m_server.Say(In::ProfessionSecondaryBits{.agent = OWN, .bits = OTHERS});
    Open(GmDeckBuilderProc, 0, OWN, {348, 600});
    Click(At(PROFESSION));
    for (int i = 0; i < 3; ++i)
        m_user.Key(KEY_DOWN);
    EXPECT_EQ(m_server.CountSent<Out::ProfessionSet>(), 0u);
    m_user.Key(KEY_ENTER);
    EXPECT_EQ(m_server.CountSent<Out::ProfessionSet>(), 1u);
    EXPECT_EQ(m_server.Sent<Out::ProfessionSet>().secondaryProfession, ProfessionId{4});
    Choose(At(PROFESSION), 2);
    EXPECT_EQ(m_server.CountSent<Out::ProfessionSet>(), 2u);
}

// --- Learning ---

TEST_F(GmSkListTest, ATomeTeachesWhatIsntKnown)
{
    for (const uint32_t skill : {KEEN_GASH, DRILLED_POSTURE})
        m_server.Say(In::SkillUnlocked{.skill = SkillId(skill)});
    Open(GmSkTomeProc, 0, SkillTomeShown{ItemId(3), ProfessionId{KNIGHT}, 0}, {340, 400});
    const FrameId learn = At(0), list = At(2);
    const auto choose = [&](uint32_t skill)
    {
        FrSendMessage(list, GmSkListChooseMsg{{SkillId(skill)}});
        Settle();
        return FrIsEnabled(learn);
    };
    EXPECT_TRUE(choose(KEEN_GASH));
    m_server.Say(In::KnownSkillAdd{.skill = SkillId(KEEN_GASH), .count = 1});
    m_user.Wait(0.1f);
    EXPECT_FALSE(choose(KEEN_GASH));
    EXPECT_TRUE(choose(DRILLED_POSTURE));
    m_server.Say(In::SkillUnlocked{.skill = SkillId(STEADFAST_STRIKE)});
    m_user.Wait(0.1f);
    Settle();
    EXPECT_EQ(FrSendMessage(list, GmSkListGetChosenMsg{}).skill, SkillId(DRILLED_POSTURE)) << "another one came";
    m_server.Say(In::ProfessionSet{.agent = OWN, .primary = ProfessionId{KNIGHT + 1}});
    EXPECT_FALSE(FrIsValid(m_opened)) << "it is for Knights";
}

// To tell which one is chosen, a list sorts all that it has.
TEST_F(GmSkListTest, ListsFollowOnceForAPictureHoweverManySkillsAreLearnt)
{
    constexpr uint32_t SKILLS[] = {KEEN_GASH};
    const VendorSkill lesson{SkillId(KEEN_GASH), false};
    const VendorShown lessons{.skills = {&lesson, 1}};
    m_server.Say(In::SkillUnlocked{.skill = SkillId(KEEN_GASH)});
    const std::function<void()> windows[] = {
        [&] {
            Open(GmSkTomeProc, 0, SkillTomeShown{ItemId(3), ProfessionId{KNIGHT}, 0}, {340, 400});
        },
        [&] {
            Open(GmSkCaptureProc, 0, SkillCaptureOffered{.listA = SKILLS}, {380, 440});
        },
        [&]
        {
            Open(VnSkillsProc, 0, {}, {340, 400});
            FrSendMessage(m_opened, VnShowMsg{&lessons});
        }};
    for (const auto& open : windows)
    {
        open();
        m_user.Wait(0.1f);
        Settle();
        const FrameId learn = At(0);
        EXPECT_TRUE(FrIsEnabled(learn));
        m_server.Say(In::KnownSkillAdd{.skill = SkillId(KEEN_GASH), .count = 1});
        EXPECT_TRUE(FrIsEnabled(learn));
        m_user.Wait(0.1f);
        EXPECT_FALSE(FrIsEnabled(learn));
        m_server.Say(In::KnownSkillRemove{.skill = SkillId(KEEN_GASH)});
    }
}

TEST_F(GmSkListTest, HoweverManyHadSkillsToCaptureTheChoiceIsSeen)
{
    constexpr uint32_t SKILLS[] = {KEEN_GASH};
    std::vector<uint32_t> fallen(500);
    std::iota(fallen.begin(), fallen.end(), 100);
    Open(GmSkCaptureProc, 0, SkillCaptureOffered{.listB = fallen, .listA = SKILLS}, {380, 440});
    const FrameId names = At(2), list = At(3);
    EXPECT_LT(FrGetChildren(names).Count(), 20);
    EXPECT_GT(FrGetSize(list).height, 100);
}

TEST_F(GmSkListTest, ANewSkillGetsASlotOrNone)
{
    constexpr uint32_t FIRST_SLOT = 9;
    const auto offer = [&]
    {
        GameServer::ForgetSent();
        Open(GmSkPlaceProc, 0, SkillTested{OWN, SkillId(KEEN_GASH), false});
    };
    offer();
    Click(At(u"BtnEquip"));
    EXPECT_TRUE(FrIsValid(m_opened)) << "no slot is chosen yet";
    Click(At(FIRST_SLOT + 3));
    Click(At(u"BtnEquip"));
    EXPECT_EQ(GameServer::Sent<Out::SkillPlaceAnswer>().answer, 3u);
    offer();
    Click(At(FIRST_SLOT));
    const FrameId chat = FrCreate(m_window, {.proc = &CtlEditProc});
    FrSetKeyFocus(chat);
    m_user.Key(KEY_ENTER);
    EXPECT_TRUE(FrIsValid(m_opened)) << "that was for the chat";
    Click(At(u"BtnCancel"));
    EXPECT_EQ(GameServer::Sent<Out::SkillPlaceAnswer>().answer, UINT32_MAX);
    EXPECT_EQ(GameServer::CountSent<Out::SkillPlaceAnswer>(), 1u);
}
