#include "Ui/Screens/Character/UiChInfo.h"

#include "GameControls/WindowFixture.h"
#include "Ui/Frame/FrInt.h"

using UiChInfoTest = WindowTest;

TEST_F(UiChInfoTest, WideNamesStayWithinThePanel)
{
    constexpr uint32_t NAME = 3;
    constexpr float BORDER = 20;
    Open(UiChInfoProc, 0, UiChInfoParam{u"Wwwwww Mmmmm Wwwwww"}, {220, 160});
    Settle();
    const Rect &panel = FrFind(m_opened)->outer, &name = FrFind(At(NAME))->outer;
    EXPECT_GT(name.x1, name.x0);
    EXPECT_LE(name.x1, panel.x1 - BORDER);
}
