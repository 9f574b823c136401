#include "Ui/GameControls/UiCtlStat.h"

#include "GameControls/SkinsFixture.h"
#include "Ui/BareControls/CtlBtn.h"
#include "Ui/GameControls/UiCtlGroupHeader.h"
#include "Ui/GameControls/UiCtlTextShy.h"

using UiCtlStatTest = SkinsTest;

TEST_F(UiCtlStatTest, NumbersShowTheirSign)
{
    constexpr int32_t LEAST = std::numeric_limits<int32_t>::min();
    SetTexts(LANGUAGE_FRENCH, {u"", u"", u"", u"", u"%num1%", u"-%num1%"});
    Context().language = LANGUAGE_FRENCH;
    const FrameId stat = Add(UiCtlStatProc, {0, 0, 200, 20});
    const auto textOf = [&](int32_t number)
    {
        FrSendMessage(stat, UiCtlStatNumberMsg{number});
        return std::u16string(CtlTextGetText(FrGetChild(stat, 1)));
    };
    EXPECT_EQ(textOf(12), u"12");
    EXPECT_EQ(textOf(0), u"0");
    EXPECT_EQ(textOf(-12), u"-12");
    EXPECT_EQ(textOf(LEAST), u"-2.147.483.648");
}

TEST_F(UiCtlStatTest, AGroupIsOpenedByItsName)
{
    const FrameId header = Add(UiCtlGroupHeaderProc, {0, 0, 200, 20}, 0, Coded(0));
    EXPECT_EQ(std::u16string_view(FrSendMessage(header, UiCtlGroupHeaderGetNameMsg{}).name), u"Bridge");
    const FrameId name = FrGetChild(header, 1);
    TakeHeard();
    for (const bool isOpen : {true, false})
    {
        FrNotifyParent(name, FrPressedNote{});
        EXPECT_EQ(FrSendMessage(header, UiCtlGroupHeaderIsOpenMsg{}).isOpen, isOpen);
        EXPECT_EQ(TakeHeard(), "0UiCtlGroupOpened");
    }
    FrSendMessage(header, UiCtlGroupHeaderOpenMsg{true});
    EXPECT_EQ(TakeHeard(), "") << "its owner knows";
}

TEST_F(UiCtlStatTest, AShyTextGivesWayToTheMouse)
{
    Move(500, 500);
    const FrameId watched = Add(CtlBtnProc, {0, 0, 100, 100}), shy = Add(UiCtlTextShyProc, {200, 0, 300, 100});
    FrSendMessage(shy, UiCtlTextShyWatchMsg{FrGetChildId(watched)});
    const auto getAlpha = [](FrameId text)
    {
        FrContentUpdate(1);
        return FrGetAlpha(text);
    };
    EXPECT_FLOAT_EQ(getAlpha(shy), 1);
    Move(50, 50);
    EXPECT_FLOAT_EQ(getAlpha(shy), 0.2f);
    Move(250, 50);
    EXPECT_FLOAT_EQ(getAlpha(shy), 1);
}
