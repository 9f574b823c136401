#include "Ui/Game/Item/GmCtlColorPick.h"

#include "GameControls/WindowFixture.h"
#include "Ui/BareControls/CtlBtn.h"

using GmColorPickTest = WindowTest;

TEST_F(GmColorPickTest, OneColorIsChosen)
{
    constexpr uint32_t COLORS[] = {2, 3, 4, 5, 6};
    const auto checked = [&]
    {
        std::string all;
        for (uint32_t i = 0; i < std::size(COLORS); ++i)
            if (CtlBtnIsChecked(At(i)))
                all += std::to_string(i);
        return all;
    };
    Open(GmCtlColorPickProc, 0, GmColorPickParam{.colors = COLORS, .rows = 2, .chosen = 1}, {96, 64});
    EXPECT_EQ(checked(), "1");
    EXPECT_EQ(TakeHeard(), "");

    Click(At(4));
    EXPECT_EQ(checked(), "4");
    EXPECT_EQ(TakeHeard(), "0GmColorPicked");
    FrSendMessage(m_opened, GmColorPickChooseMsg{0});
    EXPECT_EQ(checked(), "0");
    EXPECT_EQ(FrSendMessage(m_opened, GmColorPickGetMsg{}).chosen, 0u);

    constexpr uint32_t OTHERS[] = {7, 8, 9, 10, 11};
    FrSendMessage(m_opened, GmColorPickColorsMsg{OTHERS, UINT32_MAX});
    EXPECT_EQ(checked(), "");
}
