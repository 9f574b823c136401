#include "Ui/Shell/DnStat.h"

#include "Net/Client/GcAccount.h"
#include "Shell/ShellFixture.h"

// The last game's figures stay until the next one.
TEST_F(ShellTest, WithoutAGameThereIsNoLightForItsConnection)
{
    constexpr uint32_t LIGHT = 0;
    GcGetAccount().latencies = {100, 100};
    Open(DnStatProc);
    FrTimerAdvance(1);
    Show();
    EXPECT_EQ(FrFind(m_opened)->layers[LIGHT].Count(), 0u);
    GcGetAccount().latencies = {};
}
