#include "Ui/Shell/UiDistrict.h"

#include "Base/rtl/Time.h"
#include "Events/ShellEvents.h"
#include "Net/Client/GcApi.h"
#include "Net/Client/GcAuthCmd.h"
#include "Shell/ShellFixture.h"
#include "Ui/GameControls/UiServices.h"

namespace
{
constexpr MapId TOWN{2};
constexpr int32_t EUROPE = 2;

class UiDistrictTest : public ShellTest
{
protected:
    UiDistrictTest()
    {
        GcConnUseAuthServer(u"127.0.0.1:9");
        TimeUseContextClocks(true);
        UiDistrictCountsCreate();
    }
    ~UiDistrictTest() override
    {
        UiDistrictCountsDestroy();
        TimeUseContextClocks(false);
        GcRequestDestroyAll();
        GcAuthClose();
    }

    void Answers(uint32_t result)
    {
        struct
        {
            EvtApp head{0, static_cast<uint32_t>(GcEvent::DISTRICT_COUNTS), sizeof(GcDistrictCountsReply)};
            GcDistrictCountsReply reply;
        } event{.reply = {.result = result, .map = TOWN, .region = EUROPE, .counts = {3, 0, 5}}};
        Happens(EvtType::APPLICATION, event);
    }
    static UiDistrictCountsState State() { return UiDistrictCountsGetState(TOWN, EUROPE); }
};
}

TEST_F(UiDistrictTest, CountsGrowOldAndAreForgotten)
{
    EXPECT_EQ(State(), UiDistrictCountsState::NONE);
    UiDistrictCountsQuery(TOWN, EUROPE);
    Answers(3);     // a failure tells nothing, but nobody waits any more
    EXPECT_EQ(UiDistrictCountsGet(TOWN, EUROPE, 2), 0u);
    EXPECT_TRUE(g_uiServices.areDistrictCountsKnown(TOWN, EUROPE));
    Answers(GC_SUCCESS);
    EXPECT_EQ(UiDistrictCountsGet(TOWN, EUROPE, 2), 5u);

    TimeAdvance(30'999);
    EXPECT_EQ(State(), UiDistrictCountsState::FRESH);
    TimeAdvance(1);
    EXPECT_EQ(State(), UiDistrictCountsState::STALE);
    TimeAdvance(269'999);
    UiDistrictCountsPrune();
    EXPECT_EQ(State(), UiDistrictCountsState::STALE);
    TimeAdvance(1);
    UiDistrictCountsPrune();
    EXPECT_EQ(State(), UiDistrictCountsState::NONE);
}
