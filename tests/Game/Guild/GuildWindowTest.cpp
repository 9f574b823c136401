// The windows of guilds, with the test in place of the game server.
#include "Client/Character/ChCliInt.h"
#include "Client/Guild/GuCli.h"
#include "Events/AgentEvents.h"
#include "Events/ChatEvents.h"
#include "GameControls/GameFixture.h"
#include "Messages/CharacterMsg.h"
#include "Text/Const/ConstGuild.h"
#include "Ui/BareControls/CtlPage.h"
#include "Ui/BareControls/CtlSlider.h"
#include "Ui/Game/Guild/GuRoster.h"
#include "Ui/Game/Vendor/GuCape.h"
#include "Ui/Game/Vendor/GuFound.h"

namespace
{
constexpr GuildId OWN{1};
constexpr GuCliGuid GUID{7}, OTHERS{8};
constexpr uint32_t MEMBERS = 0, INVITATIONS = 1, OFFICER = 4, LEADER = 5;

class GuildWindowTest : public GameWindowTest
{
protected:
    GuildWindowTest()
    {
        s_client->own = &m_own;
        m_server.Enter(InstanceKind::TOWN);
    }
    ~GuildWindowTest() override { s_client->own = nullptr; }

    void Join(uint32_t rank)
    {
        m_server.Say(In::GuildDescribeInFull{.guild = OWN, .guid = GUID, .name = u"The First Light", .tag = u"Dawn"});
        m_server.Say(In::OwnGuild{.guild = OWN, .guid = GUID, .rank = rank});
        for (const auto& [name, itsRank] : {std::pair{u"Ana", rank}, {u"Mira", 1u}, {u"Odo", 1u}, {u"Ines", 5u}})
            m_server.Say(In::GuildMemberAdd{.name = name, .isHere = 1, .rank = itsRank});
    }
    void OpenRoster() { Open(GuRosterProc, 0, {}, {460, 400}); }
    void Turn()
    {
        m_user.Wait(0.1f);
        Settle();
    }
    FrameId List(int32_t page) const { return CtlPageGet(At(u"Pages"), page); }
    static uint32_t SlotOf(const char16_t* name)
    {
        uint32_t cursor = 0;
        while (const GuCliMember* member = GuCliMemberNext(cursor))
            if (member->name == name)
                return member->slot;
        return 0;
    }
    void ClickRow(FrameId list, uint32_t value)
    {
        for (float y = 0; y < FrGetSize(list).height; ++y)
            if (const int32_t row = FrSendMessage(list, CtlListHitMsg{{20, y}}).row;
                row >= 0 && CtlListGetValue(list, row) == value)
            {
                const Vec2 place = FrMapPoint(list, {20, y});
                ControlsTest::Click(place.x, place.y);
                return Settle();
            }
        ADD_FAILURE() << "no row has the value " << value;
    }

    CharAgentRecord m_own;     // who lives
};
}

TEST_F(GuildWindowTest, EachRankHasRoomInItsLine)
{
    Join(LEADER);
    for (const auto& [name, rank] : {std::pair{u"Bo", 2u}, {u"Cleo", 3u}, {u"Dan", 4u}})
        m_server.Say(In::GuildMemberAdd{.name = name, .isHere = 1, .rank = rank});
    FrSetTextSize(-1);     // where letters are largest for their room
    FrSetScreenSize({800, 600});
    for (const uint32_t language : {LANGUAGE_ENGLISH, LANGUAGE_GERMAN})
    {
        Context().cache.groups[language] = {};
        LoadTexts(language);
        OpenRoster();
        std::map<int32_t, int> heights;
        const FrameId list = List(MEMBERS);
        for (float y = 0; y < FrGetSize(list).height; ++y)
            ++heights[FrSendMessage(list, CtlListHitMsg{{20, y}}).row];
        ASSERT_GT(heights[7], 0);
        for (int32_t row = 2; row <= 7; ++row)
            EXPECT_LT(heights[row], heights[1] * 3 / 2) << "row " << row << ", language " << language;
    }
    TextSetLanguage(LANGUAGE_ENGLISH);
}

TEST_F(GuildWindowTest, WhoIsHereStandsFirst)
{
    Join(1);
    m_server.Say(In::GuildMemberAdd{.name = u"Gone", .rank = OFFICER});
    m_server.Say(In::GuildMemberAdd{.name = u"Bo", .isHere = 1, .rank = 1});
    OpenRoster();
    std::vector<uint32_t> shown;
    for (int32_t row = 1; row < static_cast<int32_t>(FrSendMessage(List(MEMBERS), CtlListGetCountMsg{}).count); ++row)
        shown.push_back(CtlListGetValue(List(MEMBERS), row));
    EXPECT_EQ(shown, (std::vector{SlotOf(u"Ines"), SlotOf(u"Ana"), SlotOf(u"Bo"), SlotOf(u"Mira"), SlotOf(u"Odo"),
                                  SlotOf(u"Gone")}));
}

// Another one may be chosen, or gone, before the player answers.
TEST_F(GuildWindowTest, WhoeverWasMeantIsRemoved)
{
    Join(OFFICER);
    OpenRoster();
    EXPECT_FALSE(FrIsEnabled(At(u"Expel"))) << "nobody is chosen";
    ClickRow(List(MEMBERS), SlotOf(u"Ines"));
    EXPECT_FALSE(FrIsEnabled(At(u"Expel"))) << "she leads the guild";
    ClickRow(List(MEMBERS), SlotOf(u"Mira"));
    Click(At(u"Expel"));
    EXPECT_EQ(m_server.CountSent<Out::GuildExpel>(), 0u) << "the player is asked first";
    m_server.Say(In::GuildMemberRemove{.name = u"Odo"});
    Turn();
    m_user.Key(KEY_ENTER);
    Turn();
    ASSERT_EQ(m_server.CountSent<Out::GuildExpel>(), 1u);
    EXPECT_EQ(std::u16string(m_server.Sent<Out::GuildExpel>().name), u"Mira");
    EXPECT_FALSE(FrIsEnabled(At(u"Expel"))) << "until the answer";
    m_server.Say(In::GuildResult{.transaction = m_server.Sent<Out::GuildExpel>().transaction, .result = 3});
    Turn();
    EXPECT_TRUE(FrIsEnabled(At(u"Expel"))) << "one may ask again";
}

TEST_F(GuildWindowTest, OnlyWhatTheRankAllows)
{
    Join(1);
    OpenRoster();
    Type(At(u"EditInvite"), u"bram");
    for (const char16_t* name : {u"Invite", u"TakeBack", u"Promote", u"Demote", u"Lead", u"Expel"})
        EXPECT_FALSE(FrIsEnabled(At(name)));
    m_server.Say(In::OwnGuildRank{.rank = LEADER});
    Turn();
    Type(At(u"EditInvite"), u"bram");
    Click(At(u"Invite"));
    EXPECT_EQ(std::u16string(m_server.Sent<Out::GuildInvite>().name), u"Bram");
    ClickRow(List(MEMBERS), SlotOf(u"Mira"));
    EXPECT_FALSE(FrIsEnabled(At(u"Demote"))) << "there is no lower rank";
    Click(At(u"Promote"));
    EXPECT_EQ(std::u16string(m_server.Sent<Out::GuildPromote>().name), u"Mira");
    m_server.Say(In::GuildMemberRank{.rank = OFFICER});
    m_server.Say(In::GuildMemberCommit{.name = u"Mira"});
    Turn();
    EXPECT_FALSE(FrIsEnabled(At(u"Promote"))) << "only one leads";
    EXPECT_TRUE(FrIsEnabled(At(u"Demote")));
    Click(At(u"Leave"));
    m_user.Key(KEY_ENTER);
    Turn();
    EXPECT_EQ(m_server.CountSent<Out::GuildLeave>(), 0u) << "somebody else must lead first";
}

TEST_F(GuildWindowTest, TheLastMemberIsToldThatTheGuildEnds)
{
    constexpr uint32_t ASK = 4;
    Join(1);
    OpenRoster();
    const auto ask = [&]
    {
        Click(At(u"Leave"));
        Turn();
        const std::string question = Read(At(ASK));
        m_user.Key(KEY_ESCAPE);
        Turn();
        return question;
    };
    EXPECT_EQ(ask().find("ends"), std::string::npos);
    for (const char16_t* name : {u"Mira", u"Odo", u"Ines"})
        m_server.Say(In::GuildMemberRemove{.name = name});
    Turn();
    EXPECT_NE(ask().find("ends"), std::string::npos);
}

TEST_F(GuildWindowTest, WhatMembersWroteIsNoMarkup)
{
    Join(1);
    m_server.Say(In::GuildMessage{.text = u"I <3 you <img=1 size=(900,900)> [s] all", .author = u"Ines"});
    OpenRoster();
    EXPECT_TRUE(Read(At(u"About")).ends_with("I \uFDD03 you \uFDD0img=1 size=(900,900)> [s] all"))
        << Read(At(u"About"));
}

TEST_F(GuildWindowTest, AnAllyWhoIsNamedTwiceHasOneRow)
{
    constexpr GuildId ALLY{2};
    constexpr int32_t ALLIANCE = 2;
    Join(LEADER);
    m_server.Say(In::GuildDescribeInFull{.guild = ALLY, .guid = OTHERS, .name = u"The Long Table", .tag = u"Oak"});
    OpenRoster();
    for (const GuCliGuid& guid : {OTHERS, GuCliGuid{9}})
        m_server.Say(In::AllianceAdd{.guild = ALLY, .guid = guid, .rank = 2});
    Turn();
    EXPECT_EQ(FrSendMessage(List(ALLIANCE), CtlListGetCountMsg{}).count, 2u) << "with the heading";
}

TEST_F(GuildWindowTest, WithoutAGuildOnlyInvitationsShow)
{
    m_server.Say(In::GuildInvitation{.guid = OTHERS, .name = u"The Long Table", .inviter = u"Odo", .category = 2});
    OpenRoster();
    EXPECT_EQ(CtlPageGetShown(At(u"Pages")), int32_t(INVITATIONS));
    Click(At(u"Accept"));     // there is only one to choose
    Click(At(u"Accept"));
    EXPECT_EQ(m_server.CountSent<Out::GuildInvitationAccept>(), 1u);
    EXPECT_EQ(m_server.Sent<Out::GuildInvitationAccept>().guid, OTHERS);
}

TEST_F(GuildWindowTest, WhoeverComesAsTheChosenOneGoesIsNotChosen)
{
    Join(LEADER);
    OpenRoster();
    ClickRow(List(MEMBERS), SlotOf(u"Odo"));
    EXPECT_TRUE(FrIsEnabled(At(u"Expel")));
    m_server.Say(In::GuildMemberRemove{.name = u"Odo"});
    m_server.Say(In::GuildMemberAdd{.name = u"Una", .rank = 1});
    Turn();
    EXPECT_FALSE(FrIsEnabled(At(u"Expel")));
}

TEST_F(GuildWindowTest, AnInvitationThatStaysIsNotTakenForTheOneThatWent)
{
    const auto invite = [&](const GuCliGuid& guid, const char16_t* name)
    { m_server.Say(In::GuildInvitation{.guid = guid, .name = name, .inviter = u"Odo", .category = 2}); };
    invite(OTHERS, u"The Long Table");
    OpenRoster();
    invite(GUID, u"Oak");
    m_server.Say(In::GuildInvitationRemove{.guid = OTHERS, .category = 2});
    Turn();
    EXPECT_FALSE(FrIsEnabled(At(u"Accept")));
}

TEST_F(GuildWindowTest, AGuildNeedsANameAndATag)
{
    enum : uint32_t
    {
        FOUND,
        NAME,
        TAG,
        EDIT = 1
    };
    Open(GuFoundProc, 0, {}, {300, 500});
    Type(At(NAME, EDIT), u"The Long Table");
    EXPECT_FALSE(FrIsEnabled(At(FOUND)));
    Press(KEY_ENTER);
    Press(KEY_TAB);
    m_user.Type(u"Oak");
    Settle();
    EXPECT_EQ(m_server.CountSent<Out::GuildRegister>(), 0u);
    Press(KEY_ENTER);
    EXPECT_EQ(std::u16string(m_server.Sent<Out::GuildRegister>().tag), u"Oak");
    Press(KEY_ESCAPE);
    EXPECT_EQ(FrGetKeyFocus(), FrameId{});
    Join(LEADER);
    Turn();
    EXPECT_FALSE(FrIsVisible(At(FOUND))) << "one is in one guild only";
}

TEST_F(GuildWindowTest, ACapeBeginsWithWhatIsWorn)
{
    constexpr uint32_t TAKE = 0, FIRST_SLIDER = 10;
    m_server.Say(In::GuildDescribeInFull{.guild = OWN,
                                         .guid = GUID,
                                         .status = GUILD_HAS_EMBLEM,
                                         .emblem = {.background = 0x25, .shape = 2, .design = 9}});
    m_server.Say(In::OwnGuild{.guild = OWN, .guid = GUID, .rank = LEADER});
    Open(GuCapeProc, 0, {}, {500, 440});
    m_user.Move(At(FIRST_SLIDER), {2, 10});     // the shape
    m_user.Click();
    Settle();
    Click(At(TAKE));
    const auto cape = m_server.Sent<Out::GuildSetEmblem>().emblem;
    EXPECT_EQ(cape.background, 0x25u);
    EXPECT_EQ(cape.design, 9u);
    EXPECT_NE(cape.shape, 2u);
    m_server.Say(In::GuildEmblemChange{});
    Turn();
    const FrameId emblems = At(FIRST_SLIDER + 5);
    m_user.Move(emblems, {FrGetSize(emblems).width - 2, 10});
    m_user.Click();
    Settle();
    Click(At(TAKE));
    EXPECT_NE(ConstGuildGetEmblem(m_server.Sent<Out::GuildSetEmblem>().emblem.design), FILE_ID_NONE);

    // A server that is silent does all that it was asked for as soon as it hears of it.
    for (const bool isSilent : {true, false})
    {
        GamePost(ServerSilence{isSilent});
        m_user.Wait(12);
        Turn();
        EXPECT_EQ(FrIsEnabled(At(TAKE)), !isSilent);
    }
    m_server.Say(In::OwnGuildRank{.rank = OFFICER});
    Turn();
    EXPECT_FALSE(FrIsEnabled(At(TAKE)));
}
