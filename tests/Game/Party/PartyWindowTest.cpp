// The windows of parties, with the test in place of the game server.
#include "Client/Party/PyCli.h"
#include "Events/WindowEvents.h"
#include "GameControls/GameFixture.h"
#include "Text/Const/ConstHero.h"
#include "Ui/BareControls/CtlPage.h"
#include "Ui/Game/Party/PtBattle.h"
#include "Ui/Game/Party/PtFrame.h"
#include "Ui/Game/Party/PtMember.h"
#include "Ui/Game/Party/PtSearch.h"
#include "Ui/Game/Shared/Window/GmContext.h"
#include "Ui/GameControls/UiControls.h"

namespace
{
constexpr PlayerId OWN{1}, MIRA{2}, ODO{3};
constexpr PartyId PARTY{5}, OTHERS{6};
constexpr AgentId HENCHMAN{31}, PET{41};

// Stands above the rows of members.
class Member : public CtlInstance
{
public:
    void Deselect() { s_deselected.push_back(FrGetChildId(Frame())); }

    static inline std::vector<uint32_t> s_deselected;
};
constexpr FrRow<Member> MEMBER_ROWS[] = {FrOn<PtMemberDeselectMsg, &Member::Deselect>};
constinit const FrClass MEMBER_PROC = {.rows = MEMBER_ROWS};
}

class PartyWindowTest : public GameWindowTest
{
protected:
    PartyWindowTest()
    {
        GmContextCreate();
        for (const auto& [player, name] : {std::pair{OWN, u"Ana"}, {MIRA, u"Tall Mira"}, {ODO, u"Odo"}})
            m_server.Say(In::PlayerDefine{.player = player, .name = name});
    }
    ~PartyWindowTest() override
    {
        FrDestroyChildren(FR_ROOT);
        GmContextDestroy();
    }

    void Describe(PartyId party, std::initializer_list<PlayerId> players)
    {
        m_server.Say(In::PartyBegin{.party = party});
        for (const PlayerId player : players)
            m_server.Say(In::PartyPlayerAdd{.party = party, .player = player, .bits = 1});
        m_server.Say(In::PartyEnd{.party = party});
    }
    void OpenWith(InstanceKind kind, std::initializer_list<PlayerId> players, bool isLeader = true)
    {
        m_server.Enter(kind, MapId(2), OWN);
        Describe(PARTY, players);
        m_server.Say(In::PartyOwn{.party = PARTY, .isLeader = isLeader});
        Open(PtFrameProc, 0, {}, {200, 400});
    }
    void Turn()
    {
        m_user.Wait(0.1f);
        Settle();
    }
    FrameId Row(const char16_t* list, uint32_t row) const
    {
        const auto rows = FrGetChildren(At(list));
        return row < rows.Count() ? rows[row] : FrameId{};
    }
};

TEST_F(PartyWindowTest, InvitationsAreAnsweredOnce)
{
    OpenWith(InstanceKind::TOWN, {OWN});
    Describe(OTHERS, {MIRA});
    m_server.Say(In::PartyInvitationReceived{.party = OTHERS});
    Turn();
    EXPECT_EQ(Read(At(u"Invitations")), "Tall Mira invites you.");
    const FrameId accept = FrGetChild(Row(u"Invitations", 0), 1);
    Click(accept);
    Click(accept);
    EXPECT_EQ(m_server.CountSent<Out::PartyInvitationAccept>(), 1u);
    EXPECT_EQ(m_server.Sent<Out::PartyInvitationAccept>().party, OTHERS);

    m_server.Say(In::PartyInvitationReceivedEnd{.party = OTHERS});
    Turn();
    EXPECT_EQ(Read(At(u"Invitations")), "");
}

TEST_F(PartyWindowTest, WhatNobodyAnswersCanBeAskedAgain)
{
    constexpr float PATIENCE = 12;
    OpenWith(InstanceKind::TOWN, {OWN, MIRA});
    Describe(OTHERS, {ODO});
    m_server.Say(In::PartyInvitationReceived{.party = OTHERS});
    Turn();
    constexpr uint32_t TAKE_OUT = 1, NO = 2;
    for (const FrameId button :
         {At(u"Town", u"Leave"), FrGetChild(Row(u"Members", 1), TAKE_OUT), FrGetChild(Row(u"Invitations", 0), NO)})
    {
        Click(button);
        EXPECT_FALSE(FrIsEnabled(button));
        m_user.Wait(PATIENCE);
        EXPECT_TRUE(FrIsEnabled(button));
    }
}

TEST_F(PartyWindowTest, ManyInvitationsLeaveTheScreenFree)
{
    OpenWith(InstanceKind::TOWN, {OWN});
    constexpr uint16_t FIRST = 100, COUNT = 30;
    for (uint16_t party = FIRST; party < FIRST + COUNT; ++party)
    {
        Describe(PartyId{party}, {party + 1 < FIRST + COUNT ? MIRA : ODO});
        m_server.Say(In::PartyInvitationReceived{.party = PartyId{party}});
    }
    Turn();
    const uint32_t shown = FrGetChildren(At(u"Invitations")).Count();
    EXPECT_GT(shown, 0u);
    EXPECT_LT(shown, 6u);
    EXPECT_TRUE(Read(At(u"Invitations")).ends_with("Odo invites you.")) << "the newest one is hidden";
    for (uint16_t party = FIRST + 1; party < FIRST + COUNT; ++party)
        m_server.Say(In::PartyInvitationReceivedEnd{.party = PartyId{party}});
    Turn();
    EXPECT_EQ(FrGetChildren(At(u"Invitations")).Count(), 1u) << "the first one has its turn again";
}

TEST_F(PartyWindowTest, InvitationsAreShownOutsideOfTowns)
{
    OpenWith(InstanceKind::FIELD, {OWN});
    Describe(OTHERS, {MIRA});
    m_server.Say(In::PartyInvitationReceived{.party = OTHERS});
    Turn();
    Click(FrGetChild(Row(u"Invitations", 0), 1));
    EXPECT_EQ(m_server.CountSent<Out::PartyInvitationAccept>(), 1u);
}

// A server may let thousands be members, and choose one after the other.
TEST_F(PartyWindowTest, OnlyTheFormerMemberHearsThatAnotherIsChosen)
{
    OpenWith(InstanceKind::TOWN, {OWN, MIRA, ODO});
    Turn();
    for (uint32_t row = 0; row < 3; ++row)
        FrHandlerPush(Row(u"Members", row), &MEMBER_PROC);
    const auto choose = [&](uint32_t row)
    {
        Member::s_deselected.clear();
        FrNotifyParent(Row(u"Members", row), PtMemberChosen{});
        return Member::s_deselected;
    };
    choose(0);
    EXPECT_EQ(choose(2), std::vector{FrGetChildId(Row(u"Members", 0))});
    EXPECT_EQ(choose(2), std::vector<uint32_t>());
    EXPECT_EQ(choose(1), std::vector{FrGetChildId(Row(u"Members", 2))});
}

TEST_F(PartyWindowTest, MembersStandInTheOrderOfTheRoster)
{
    OpenWith(InstanceKind::TOWN, {OWN, MIRA});
    m_server.Say(In::HenchmanJoin{.party = PARTY, .agent = HENCHMAN, .name = u"Bram"});
    m_server.Say(In::PartyPlayerAdd{.party = PARTY, .player = ODO, .bits = 1});
    Turn();
    const std::string all = Read(At(u"Members"));
    EXPECT_LT(all.find("Ana"), all.find("Tall Mira")) << all;
    EXPECT_LT(all.find("Tall Mira"), all.find("Odo")) << all;
    EXPECT_LT(all.find("Odo"), all.find("Bram")) << all;

    constexpr uint32_t TAKE_OUT = 1;
    EXPECT_FALSE(FrIsShown(FrGetChild(Row(u"Members", 0), TAKE_OUT))) << "nobody takes himself out";
    m_server.Say(In::PartyPlayerRemove{.party = PARTY, .player = MIRA});
    Turn();
    Click(FrGetChild(Row(u"Members", 1), TAKE_OUT));
    EXPECT_EQ(m_server.Sent<Out::PartyRemovePlayer>().player, ODO);

    m_server.Say(In::PartyLeader{.isLeader = false});
    Turn();
    EXPECT_FALSE(FrIsShown(FrGetChild(Row(u"Members", 1), TAKE_OUT)));
    EXPECT_FALSE(FrIsEnabled(At(u"Town", u"Enter")));
}

TEST_F(PartyWindowTest, WhoWatchesChoosesAmongPartiesThatAreStillThere)
{
    constexpr uint32_t PARTIES = 3;
    m_server.Say(In::InstanceInfo{
        .instance = {.player = OWN, .map = MapId{12}, .kind = uint32_t(InstanceKind::FIELD), .observing = true}});
    for (const PartyId party : {PARTY, OTHERS})
        m_server.Say(In::MatchPartyAdd{.party = party, .partyKey = IdNumber(party), .name = u"Dawn"});
    Describe(PARTY, {MIRA});
    Describe(OTHERS, {ODO});
    Open(PtFrameProc, 0, {}, {200, 400});
    Turn();
    EXPECT_EQ(CtlDropListGetCount(At(PARTIES)), 2u);
    m_server.Say(In::PartyPlayerRemove{.party = PARTY, .player = MIRA});
    Turn();
    EXPECT_EQ(CtlDropListGetCount(At(PARTIES)), 1u);
    EXPECT_NE(Read(At(u"Members")).find("Odo"), std::string::npos) << Read(At(u"Members"));
}

// With maps to choose from the player is asked first; without any the party enters at once.
TEST_F(PartyWindowTest, EntersWhereThereIsNothingToChoose)
{
    OpenWith(InstanceKind::TOWN, {OWN});
    Click(At(u"Town", u"Enter"));
    EXPECT_EQ(m_server.CountSent<Out::PartyAskMaps>(), 1u);
    m_server.Say(In::PartyMaps{});
    EXPECT_EQ(m_server.CountSent<Out::PartyEnter>(), 1u);
    m_server.Say(In::PartyMaps{});
    EXPECT_EQ(m_server.CountSent<Out::PartyEnter>(), 1u) << "nobody asked again";

    m_server.Say(In::PartyMode{.mode = 1, .canCancel = 1, .text = u""});
    Turn();
    Click(At(u"Town", u"Enter"));
    EXPECT_EQ(m_server.CountSent<Out::PartyCancelStart>(), 1u) << "the button cancels now";
}

// Whoever leads could start anew at once, each time.
TEST_F(PartyWindowTest, MembersMayCancelTheStartOrLeave)
{
    OpenWith(InstanceKind::TOWN, {MIRA, OWN}, false);
    EXPECT_FALSE(FrIsEnabled(At(u"Town", u"Enter")));
    m_server.Say(In::PartyMode{.mode = 1, .text = u""});
    Turn();
    EXPECT_FALSE(FrIsEnabled(At(u"Town", u"Enter"))) << "the server doesn't allow it";
    Click(At(u"Town", u"Leave"));
    EXPECT_EQ(m_server.CountSent<Out::PartyLeave>(), 1u);
    m_server.Say(In::PartyStatusLine{.seconds = 5, .canCancel = 1, .text = u""});
    Turn();
    Click(At(u"Town", u"Enter"));
    EXPECT_EQ(m_server.CountSent<Out::PartyCancelStart>(), 1u);
}

TEST_F(PartyWindowTest, APetIsNoPartyToLeave)
{
    OpenWith(InstanceKind::TOWN, {OWN});
    PyCliMinionAdd(PARTY, PET);
    Turn();
    EXPECT_FALSE(FrIsEnabled(At(u"Town", u"Leave")));
    m_server.Say(In::PartyPlayerAdd{.party = PARTY, .player = MIRA, .bits = 1});
    Turn();
    EXPECT_TRUE(FrIsEnabled(At(u"Town", u"Leave")));
}

TEST_F(PartyWindowTest, InvitesWhoIsWrittenDown)
{
    OpenWith(InstanceKind::TOWN, {OWN});
    EXPECT_FALSE(FrIsEnabled(At(u"Town", u"BtnInvite"))) << "nobody is chosen";
    Type(At(u"Town", u"EditInvite"), u"tall mira");
    Turn();
    Click(At(u"Town", u"BtnInvite"));
    EXPECT_EQ(m_server.CountSent<Out::PartyInviteByName>(), 1u);
    EXPECT_EQ(CtlEditGetText(At(u"Town", u"EditInvite")), u"");
}

TEST_F(PartyWindowTest, KnowsTheNumbersOfPets)
{
    OpenWith(InstanceKind::FIELD, {OWN});
    PyCliMinionAdd(PARTY, HENCHMAN);
    PyCliMinionAdd(PARTY, PET);
    EXPECT_EQ(GamePost(PetNumberAsked{.pet = PET}).number, 2u);
    EXPECT_EQ(GamePost(PetNumberAsked{.pet = AgentId{99}}).number, 0u);
}

// One button asks, accepts and takes back: what it does depends on who has asked whom.
TEST_F(PartyWindowTest, OnlyHeroesWhoCanComeAreOffered)
{
    constexpr HeroId HERO{4};
    constexpr int32_t HEROES = 1;
    m_server.Enter(InstanceKind::TOWN, MapId(2), OWN);
    m_server.Say(In::HeroDataAdd{.data = {.hero = HERO, .level = 10}});
    m_server.Say(In::MercenaryDataAdd{.data = {.hero = ConstHeroGetMercenary(0)}});     // nobody is one yet
    Open(PtSearchProc, 0, {}, {356, 350});
    Turn();
    EXPECT_TRUE(FrIsShown(At(u"Nobody"))) << "no player looks for a party";
    CtlPageShow(At(u"Pages"), HEROES);
    const FrameId list = CtlPageGet(At(u"Pages"), HEROES);
    EXPECT_EQ(FrSendMessage(list, CtlListGetCountMsg{}).count, 1u);
    CtlListSelect(list, 0);
    m_server.Say(In::HeroDisable{.hero = HERO});
    Turn();
    EXPECT_FALSE(FrIsShown(At(u"Nobody")));
    EXPECT_FALSE(FrIsEnabled(At(u"Join")));
    m_server.Say(In::HeroEnable{.hero = HERO});
    Turn();
    Click(At(u"Join"));
    EXPECT_EQ(m_server.Sent<Out::HeroAdd>().hero, HERO);
}

TEST_F(PartyWindowTest, SearchingPartiesAskEachOther)
{
    constexpr uint32_t OWN_ENTRY = 5, FIRST = 6;
    m_server.Enter(InstanceKind::TOWN, MapId(2), OWN);
    Describe(PARTY, {OWN});
    m_server.Say(In::PartyOwn{.party = PARTY, .isLeader = true});
    for (const uint32_t entry : {OWN_ENTRY, FIRST})
        m_server.Say(In::SearchEntry{.entry = entry, .text = u"To the bridge", .name = u"Odo"});
    m_server.Say(In::SearchOwnEntry{.entry = OWN_ENTRY});
    Open(PtSearchProc, 0, {}, {356, 350});
    EXPECT_EQ(CtlEditGetText(At(u"EditText")), u"To the bridge") << "also if somebody else has written it";
    const FrameId list = CtlPageGet(At(u"Pages"), 0);
    const auto choose = [&](uint32_t entry)
    {
        CtlListSelect(list, FrSendMessage(list, CtlListFindMsg{{.fields = CTL_LIST_VALUE, .value = entry}}).row);
        m_server.Say(In::SearchEntryMembers{.entry = OWN_ENTRY});
        Turn();
    };
    choose(OWN_ENTRY);
    EXPECT_FALSE(FrIsEnabled(At(u"Join")));
    choose(FIRST);
    Click(At(u"Join"));
    EXPECT_EQ(m_server.CountSent<Out::SearchAsk>(), 1u);
    m_server.Say(In::SearchAsked{.first = OWN_ENTRY, .second = FIRST});
    Turn();
    Click(At(u"Join"));
    EXPECT_EQ(m_server.CountSent<Out::SearchTakeBack>(), 1u);
    m_server.Say(In::SearchAskedBack{.first = OWN_ENTRY, .second = FIRST});
    m_server.Say(In::SearchAsked{.first = FIRST, .second = OWN_ENTRY});
    Turn();
    Click(At(u"Join"));
    EXPECT_EQ(m_server.CountSent<Out::SearchAsk>(), 2u) << "accepts";

    Click(At(u"Announce"));
    EXPECT_EQ(m_server.CountSent<Out::SearchWithdraw>(), 1u);
    m_server.Say(In::SearchEntryRemove{.entry = OWN_ENTRY});
    Turn();
    CtlEditSetText(At(u"EditText"), u"");
    Type(At(u"EditText"), u"Anywhere");
    Click(At(u"Announce"));
    EXPECT_EQ(std::u16string(m_server.Sent<Out::SearchPublish>().text), u"Anywhere");
}

TEST_F(PartyWindowTest, ABattleIsChosenOnce)
{
    OpenWith(InstanceKind::TOWN, {OWN});
    FrDestroy(m_opened);
    for (const uint32_t index : {1, 2})
        m_server.Say(In::BattleAdd{.entry = {.index = index, .name = u"The Yard"}});
    m_server.Say(In::BattlesOpened{});
    Open(PtBattleProc, 0, {}, {356, 330});
    EXPECT_FALSE(FrIsEnabled(At(u"Choose")));
    CtlListSelect(At(u"Battles"), 1);
    m_server.Say(In::BattlesChange{});
    Turn();
    Type(At(u"EditText"), u"Good luck");
    m_user.Key(KEY_ENTER);
    m_user.Key(KEY_ENTER);
    EXPECT_EQ(m_server.CountSent<Out::BattleChoose>(), 1u);
    EXPECT_EQ(m_server.Sent<Out::BattleChoose>().index, 2u);
    m_server.Say(In::PartyEnterRefused{.code = 42});
    Turn();
    EXPECT_TRUE(FrIsEnabled(At(u"Choose"))) << "one may try again";
}

// The party is held while the battles are open.
TEST_F(PartyWindowTest, WhoeverClosesTheBattlesGoesBack)
{
    OpenWith(InstanceKind::TOWN, {OWN});
    FrDestroy(m_opened);
    m_server.Say(In::BattlesOpened{});
    Open(PtBattleProc, 0, {}, {356, 330});
    FrClose(m_opened);
    EXPECT_EQ(m_server.CountSent<Out::BattlesClose>(), 1u);
}
