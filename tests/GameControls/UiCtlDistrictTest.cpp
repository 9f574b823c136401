#include "Ui/GameControls/UiCtlDistrict.h"

#include "Events/ShellEvents.h"
#include "GameControls/WindowFixture.h"
#include "Net/Client/GcAccount.h"
#include "Text/LangApi.h"
#include "Ui/GameControls/UiAccountFeatureHelpers.h"
#include "Ui/GameControls/UiServices.h"

namespace
{
constexpr uint32_t EUROPE = 2;
bool s_isKnown;
uint32_t s_count, s_asked;

class DistrictTest : public WindowTest
{
protected:
    DistrictTest()
    {
        s_isKnown = true;
        s_count = 3;
        s_asked = 0;
        g_uiServices.areDistrictCountsKnown = [](MapId, int32_t) { return s_isKnown; };
        g_uiServices.getDistrictCount = [](MapId, int32_t, uint32_t) { return s_count; };
        g_uiServices.askDistrictCounts = [](MapId, int32_t) { ++s_asked; };
        GcGetAccount().region = EUROPE;
    }
    ~DistrictTest() override
    {
        GcGetAccount().region = ~0u;
        g_uiServices = {};
    }
    FrameId OpenList()
    {
        Open(UiCtlDistrictProc, 0, {}, {260, 24});
        FrSendMessage(m_opened, UiCtlDistrictMsg{{MapId{12}, int32_t{EUROPE}, LANGUAGE_GERMAN, 2}});
        Settle();
        return At(0u);
    }
};
}

TEST_F(DistrictTest, TellsWhatThePlayerPicks)
{
    const FrameId list = OpenList();
    EXPECT_EQ(CtlDropListGetChosen(list), 2);     // behind "any" and the first one
    CtlDropListChoose(list, 3);
    TakeHeard();
    FrNotifyParent(list, CtlChanged{3});
    EXPECT_EQ(TakeHeard(), "0UiCtlDistrictChosen");
}

TEST_F(DistrictTest, ShowsThePlaceAgainWhenTheDialogChangesNothing)
{
    constexpr uint32_t DIALOG = 1, ACCEPT = 0;
    const FrameId list = OpenList();
    const int32_t current = CtlDropListGetChosen(list), more = int32_t(CtlDropListGetCount(list)) - 1;
    CtlDropListChoose(list, more);
    FrNotifyParent(list, CtlChanged{more});
    Settle();
    Click(At(DIALOG, ACCEPT));
    EXPECT_EQ(CtlDropListGetChosen(list), current);
}

// The client logs in again by itself, and the account may have another region by then.
TEST_F(DistrictTest, OffersNothingOnceTheAccountIsFromElsewhere)
{
    constexpr uint32_t DIALOG = 1, LANGUAGES = 3, GROUPS = 4;
    for (const bool isOpen : {false, true})
    {
        GcGetAccount().region = EUROPE;
        const FrameId list = OpenList();
        const int32_t more = int32_t(CtlDropListGetCount(list)) - 1;
        CtlDropListChoose(list, more);
        GcGetAccount().region = isOpen ? EUROPE : ~0u;
        FrNotifyParent(list, CtlChanged{more});
        GcGetAccount().region = ~0u;
        FrNotifyParent(At(DIALOG, GROUPS), CtlChanged{0});
        EXPECT_EQ(CtlDropListGetCount(At(DIALOG, GROUPS)), isOpen ? 4u : 0u);
        EXPECT_EQ(CtlDropListGetCount(At(DIALOG, LANGUAGES)), 0u);
    }
}

TEST_F(DistrictTest, KeysPassDistrictsThatNobodyMeans)
{
    const FrameId list = OpenList();
    Click(list);
    TakeHeard();
    m_user.Key(KEY_UP);
    m_user.Key(KEY_UP);
    EXPECT_EQ(CtlDropListGetChosen(list), 0);
    EXPECT_EQ(TakeHeard(), "");
    m_user.Key(KEY_ENTER);
    Settle();
    EXPECT_FALSE(CtlDropListIsOpen(list));
    EXPECT_EQ(TakeHeard(), "0UiCtlDistrictChosen");
}

TEST_F(DistrictTest, CountsFromTheServerHaveAnEnd)
{
    constexpr uint32_t MOST = 4095, OTHERS = 5;
    s_count = 100'000'000;
    EXPECT_LE(CtlDropListGetCount(OpenList()), MOST + OTHERS);
}

TEST_F(DistrictTest, OpensOnceTheCountsAreThere)
{
    s_isKnown = false;
    const FrameId list = OpenList();
    Click(list);
    EXPECT_EQ(s_asked, 1u);
    EXPECT_FALSE(CtlDropListIsOpen(list));
    EXPECT_FALSE(FrIsEnabled(list));
    s_isKnown = true;
    GamePost(DistrictCounts{MapId{12}, EUROPE});
    EXPECT_TRUE(FrIsEnabled(list));
    EXPECT_TRUE(CtlDropListIsOpen(list));
    EXPECT_GE(CtlDropListGetCount(list), 4u);
}

TEST(AccountFeatures, HaveOneKindForBothOfTheirNumbers)
{
    constexpr uint32_t KINDS[][2] = {{2, 3}, {44, 3}, {3, 4}, {45, 4}, {4, 2}, {5, 0}, {36, 1}, {0, 5}, {1, 5}};
    for (const auto& [feature, kind] : KINDS)
        EXPECT_EQ(UiAccountFeatureKind(feature), kind) << feature;
}
