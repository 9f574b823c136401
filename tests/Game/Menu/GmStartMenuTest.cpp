#include "Ui/Game/Menu/GmStartMenu.h"

#include "GameControls/GameFixture.h"
#include "Text/ActionNames.h"
#include "Ui/Game/Menu/GmStartMenuBar.h"

namespace
{
class GmStartMenuTest : public GameWindowTest
{
protected:
    // At the lower left corner of the screen; the menu is its child.
    GmStartMenuTest()
    {
        m_server.Say(In::InstanceInfo{
            .instance = {
                .player = PlayerId(1), .map = MapId(2), .kind = uint32_t(InstanceKind::TOWN), .observing = 1}});
        Open(GmStartMenuBarProc);
        const FrArea size = FrGetSize(m_opened);
        FrSetPlacement(m_opened, {0, 0, size.width, size.height});
        Settle();
    }
    FrameId Menu() const { return FrGetChild(m_opened, 0); }
};
}

TEST_F(GmStartMenuTest, APressThatGoesOnChoosesWithItsRelease)
{
    m_user.Move(m_opened);
    m_user.Press();
    Settle();
    ASSERT_TRUE(FrIsValid(Menu()));
    m_user.Move(At(0, GM_START_INVENTORY));
    m_user.Release();
    EXPECT_TRUE(FrIsValid(Menu())) << "who only watches has none";
    EXPECT_EQ(TakeHeard().find("GmStartMenuChosen"), std::string::npos);

    m_user.Click(m_opened);
    m_user.Press();
    Settle();
    m_user.Move(At(0, GM_START_HELP));
    m_user.LosePressed();
    EXPECT_TRUE(FrIsValid(Menu())) << "another program came, and nobody let go";
    EXPECT_EQ(TakeHeard().find("GmStartMenuChosen"), std::string::npos);

    m_user.Click(At(0, GM_START_HELP));
    EXPECT_NE(TakeHeard().find("GmStartMenuChosen"), std::string::npos);
    EXPECT_FALSE(FrIsValid(Menu()));

    m_user.Click(m_opened);
    Settle();
    m_user.Key(KEY_F1 + 9);
    EXPECT_NE(TakeHeard().find("GmStartMenuChosen"), std::string::npos) << "the menu names this key";
    EXPECT_FALSE(FrIsValid(Menu()));

    m_user.Click(m_opened);
    Settle();
    TakeHeard();
    FrKeyBind(m_opened, ACTION_INVENTORY, FR_KEY_ANY);
    m_user.Key(FrKeyMapFind(ACTION_INVENTORY));
    EXPECT_NE(TakeHeard().find("CtlClicked"), std::string::npos) << "what can't be chosen leaves its key to others";
    m_user.Click(m_opened);

    m_user.Click(m_opened);
    Settle();
    EXPECT_TRUE(FrIsValid(Menu())) << "it stays when the mouse hasn't moved";
    m_user.Click(m_opened);
    EXPECT_FALSE(FrIsValid(Menu()));

    m_user.Click(m_opened);
    Settle();
    m_user.Key(KEY_ESCAPE);
    EXPECT_FALSE(FrIsValid(Menu()));

    m_user.Click(m_opened);
    Settle();
    ASSERT_TRUE(FrIsValid(Menu()));
    m_user.Click(m_window);
    EXPECT_FALSE(FrIsValid(Menu())) << "the player has turned to something else";
}

TEST_F(GmStartMenuTest, SomeEntriesShareAKey)
{
    for (const auto& [action, first, second] :
         {std::tuple(ACTION_WATCH_MATCHES, GM_START_OBSERVE, GM_START_LEAVE_MATCH),
          std::tuple(ACTION_PARTY, GM_START_PARTY, GM_START_PARTY_SEARCH)})
    {
        uint32_t counter = 0;
        EXPECT_EQ(GmStartMenuFindByAction(action, counter), first);
        EXPECT_EQ(GmStartMenuFindByAction(action, counter), second);
        EXPECT_EQ(GmStartMenuFindByAction(action, counter), GM_START_ENTRIES);
    }
}

// Each icon keeps its distance from the nearest corner of the screen.
TEST_F(GmStartMenuTest, IconsComeBackWhereTheyWereLeft)
{
    constexpr uint32_t ID = 40;
    const FrArea room = FrGetSize(m_window);
    for (const Vec2 place : {Vec2{10, 20}, {room.width - 60, 20}, {room.width - 60, room.height - 70}})
    {
        const auto where = [](FrameId icon) { return FrMapPoint(icon, {}); };
        const Vec2 before = where(GmStartMenuPlaceShortcut(GM_START_QUESTS, m_window, ID, place));
        EXPECT_TRUE(GmStartMenuHasShortcut(GM_START_QUESTS));
        FrDestroy(FrGetChild(m_window, ID));
        EXPECT_EQ(where(GmStartMenuRestoreShortcut(GM_START_QUESTS, m_window, ID)), before);
    }
    GmStartMenuRemoveShortcut(GM_START_QUESTS, m_window, ID);
    EXPECT_FALSE(GmStartMenuHasShortcut(GM_START_QUESTS) || FrIsValid(FrGetChild(m_window, ID)));
}
