#include "Ui/GameControls/UiCtlDropMenu.h"

#include "GameControls/SkinsFixture.h"

namespace
{
class UiCtlDropMenuTest : public SkinsTest
{
protected:
    UiCtlDropMenuTest()
    {
        m_menu = Add(UiCtlDropMenuProc, {100, 500, 124, 524}, 0, UiCtlDropMenuButton{&UiCtlMenuToggleProc});
        ControlsWindow::s_onNote = [this](const FrNotifyMsg& in)
        {
            if (in.As<UiCtlDropMenuOpened>())
                for (const uint32_t value : {7, 8, 9})
                    FrSendMessage(m_menu, UiCtlDropMenuAddMsg{{.value = value, .label = Coded(0)}, value == 8});
            else if (const auto* chosen = in.As<UiCtlDropMenuChosen>())
                m_chosen = chosen->value;
        };
    }

    FrameId GetList() const { return FrGetChild(m_menu, 1); }
    void ClickEntry(int index)
    {
        FrameId entry = FrGetRelative(GetList(), FrRelative::FIRST);
        while (index--)
            entry = FrGetRelative(GetList(), FrRelative::NEXT, entry);
        const Vec2 place = FrMapPoint(entry, {5, 5});
        Click(place.x, place.y);
    }
    void ClickButton()
    {
        Click(110, 510);
        Show();
    }
    static void NextFrame() { FrBroadcast(FrUpdateMsg{}); }

    FrameId m_menu{};
    uint32_t m_chosen = 0;
};
}

TEST_F(UiCtlDropMenuTest, AnEntryIsChosenUnlessItIsDisabled)
{
    ClickButton();
    ASSERT_TRUE(FrIsValid(GetList()));
    const FrMetrics list = FrGetMetrics(GetList());
    EXPECT_EQ(list.position.y + list.size.height, 0) << "it hangs below the button";
    ClickEntry(1);
    EXPECT_TRUE(FrIsValid(GetList()));
    ClickEntry(2);
    EXPECT_EQ(m_chosen, 9u);
    EXPECT_FALSE(FrIsValid(GetList()));
}

// The press that closes the list reaches the button, too.
TEST_F(UiCtlDropMenuTest, TheButtonOpensAndCloses)
{
    for (int i = 0; i < 2; ++i)
    {
        ClickButton();
        EXPECT_TRUE(FrIsValid(GetList()));
        NextFrame();
        ClickButton();
        EXPECT_FALSE(FrIsValid(GetList()));
        NextFrame();
    }
    ClickButton();
    FrEnable(m_menu, 0);
    EXPECT_FALSE(FrIsValid(GetList()));
}
