#include "Ui/Game/Chat/GmFriendsList.h"

#include "../../../tools/Support/Account.h"
#include "Client/Friend/Friend.h"
#include "Events/ControlEvents.h"
#include "Events/WindowEvents.h"
#include "GameControls/GameFixture.h"
#include "Support/Allocations.h"
#include "Ui/Game/Chat/GmCharAction.h"
#include "Ui/GameControls/UiControls.h"

namespace
{
std::u16string s_whispered;     // to whom
bool s_wantsLogIn = false;

struct Listener : CtlInstance
{
    void Hear(const WhisperWanted& in) { s_whispered = in.name; }
    void HearLogIn() { s_wantsLogIn = true; }
};
constexpr FrRow<Listener> LISTENER_ROWS[] = {FrHear<WhisperWanted, &Listener::Hear>,
                                             FrHear<LogInWanted, &Listener::HearLogIn>};
constinit const FrClass LISTENER = {.rows = LISTENER_ROWS};
}

class GmFriendsListTest : public GameWindowTest
{
protected:
    GmFriendsListTest()
    {
        FriendStartup();
        Open(GmFriendsPanelProc, 0, {}, {300, 400});
    }
    ~GmFriendsListTest() override
    {
        FrDestroyChildren(FR_ROOT);
        FriendShutdown();
    }

    static constexpr uint32_t FRIEND = 1, IGNORED = 2;
    static constexpr uint32_t OFFLINE = 0, ONLINE = 1;
    static constexpr uint32_t PEOPLE = 2;     // in a group

    static void TellFriend(uint32_t kind, const char16_t* name)
    {
        GcFriendReply reply{.listKind = kind};
        StrCopyW(reply.name, name, std::size(reply.name));
        TellAccount(reply);
    }
    static void TellStatus(const char16_t* name, uint32_t status)
    {
        GcNamesNotice notice{.value = status};
        StrCopyW(notice.name, name, std::size(notice.name));
        TellAccount(notice);
    }
    void SetFriend(uint32_t kind, const char16_t* name)
    {
        TellFriend(kind, name);
        Turn();
    }
    void SetStatus(const char16_t* name, uint32_t status)
    {
        TellStatus(name, status);
        Turn();
    }
    void Turn()
    {
        m_user.Wait(0.1f);
        Settle();
    }

    FrameId Group(uint32_t group) const { return FrGetChild(CtlFrameListGetItem(CtlViewGetContent(At(0u)), group), 0); }
    std::string ReadGroup(uint32_t group) const { return Read(Group(group)); }
};

#ifdef __SANITIZE_ADDRESS__
// Each comparison of two names takes memory.
TEST_F(GmFriendsListTest, ManyNewPeopleAreSortedOnce)
{
    constexpr uint32_t PEOPLE_TOLD = 2000, MOST_FOR_EACH = 400;
    const uint32_t allocations = CountAllocations(
        [&]
        {
            for (uint32_t i = 0; i < PEOPLE_TOLD; ++i)
            {
                char16_t name[20];
                StrPrintfW(name, std::size(name), u"Somebody %04u", i * 777 % PEOPLE_TOLD);
                TellFriend(IGNORED, name);
            }
            Turn();
        });
    EXPECT_LT(allocations, PEOPLE_TOLD * MOST_FOR_EACH);
}
#endif

TEST_F(GmFriendsListTest, PeopleStandWhereTheyBelong)
{
    SetFriend(FRIEND, u"Odo");
    SetFriend(FRIEND, u"ana");
    SetStatus(u"Odo", ONLINE);
    SetStatus(u"ana", ONLINE);
    EXPECT_EQ(ReadGroup(0), "Friends online | ana | Odo") << "sorted without their case";
    SetStatus(u"Odo", OFFLINE);
    EXPECT_EQ(ReadGroup(0), "Friends online | ana");
    EXPECT_EQ(ReadGroup(1), "Friends offline | Odo");
    SetFriend(IGNORED, u"Odo");
    EXPECT_EQ(ReadGroup(1), "") << "nobody is left";
    EXPECT_EQ(ReadGroup(2), "Ignored | Odo");
    SetFriend(0, u"Odo");
    EXPECT_EQ(ReadGroup(2), "Ignored");
}

TEST_F(GmFriendsListTest, ATypedNameStaysWhileFriendsComeAndGo)
{
    constexpr uint32_t ADD = 1;
    SetFriend(FRIEND, u"Odo");
    const FrameId box = FrGetChild(Group(0), ADD);
    Type(box, u"tall mira");
    SetStatus(u"Odo", ONLINE);
    SetFriend(FRIEND, u"Ana");
    SetFriend(0, u"Odo");
    EXPECT_EQ(CtlEditGetText(box), u"Tall Mira");
    EXPECT_EQ(FrGetKeyFocus(), box);

    SetFriend(FRIEND, u"Tall Mira");     // who needs no server then
    m_user.Key(KEY_ENTER);
    m_user.Type(u"odo");
    EXPECT_EQ(CtlEditGetText(box), u"Odo") << "who is the next one";
    EXPECT_EQ(FrGetKeyFocus(), box);
    m_user.Key(KEY_TAB);
    EXPECT_NE(FrGetKeyFocus(), FrameId{}) << "what is typed next would be played";
}

// Whoever plays would else wait for minutes until the game server is heard again.
TEST_F(GmFriendsListTest, WhoeverComesOnlineBetweenPicturesIsListedTogether)
{
    const auto countListed = [&] { return FrGetChildren(FrGetChild(Group(0), PEOPLE)).Count(); };
    SetFriend(FRIEND, u"Odo");
    SetStatus(u"Odo", ONLINE);
    ASSERT_EQ(countListed(), 1);
    for (const char16_t* name : {u"Ana", u"Ida", u"Leo"})
    {
        TellFriend(FRIEND, name);
        TellStatus(name, ONLINE);
        EXPECT_EQ(countListed(), 1);
    }
    Turn();
    EXPECT_EQ(countListed(), 4);
}

// The list is drawn anew only with the next picture, and somebody else may have got the place meanwhile.
TEST_F(GmFriendsListTest, AClickIsForWhoIsShown)
{
    SetFriend(FRIEND, u"Odo");
    SetStatus(u"Odo", ONLINE);
    FrCreate(FR_ROOT, {.id = 1, .proc = &LISTENER});
    const FrameId people = FrGetChild(Group(0), PEOPLE);
    const FrameId odo = FrGetChildren(people)[0];
    const auto whisper = [&]
    {
        s_whispered.clear();
        FrNotifyParent(odo, GmCharActionChosen{GmCharActionKind::WHISPER});
        return s_whispered;
    };
    EXPECT_EQ(whisper(), u"Odo");
    TellFriend(0, u"Odo");
    TellFriend(FRIEND, u"Ana");
    EXPECT_EQ(whisper(), u"");
}

// Also when the client has done that by itself.
TEST_F(GameWindowTest, WhoeverLostTheLogInIsOfferedAnotherUntilItIsThere)
{
    constexpr uint32_t PANEL = 0, LOG_IN = 0;
    Open(GmFriendsProc, 0, {}, {300, 400});
    FrCreate(FR_ROOT, {.id = 1, .proc = &LISTENER});
    s_wantsLogIn = false;
    const FrameId panel = At(PANEL);
    Click(At(PANEL, LOG_IN));
    EXPECT_TRUE(s_wantsLogIn);

    const struct
    {
        EvtApp head;
        GcLoggedIn notice;
    } event = {{0, static_cast<uint32_t>(GcLoggedIn::EVENT), sizeof(GcLoggedIn)}, {true}};
    FrBroadcast(FrAppMsg{&event.head});
    EXPECT_FALSE(FrIsValid(panel)) << "it shows how things are by then";
    EXPECT_TRUE(FrIsValid(At(PANEL)));
}
