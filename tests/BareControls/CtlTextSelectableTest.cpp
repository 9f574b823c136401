#include "Ui/BareControls/CtlTextSelectable.h"
#include "BareControls/ControlsFixture.h"
#include "Ui/BareControls/CtlFrameList.h"

using CtlTextSelectableTest = ControlsTest;

namespace
{
constexpr Rect PLACE = {0, 0, 100, 20};
}

TEST_F(CtlTextSelectableTest, NumbersStandByTheirValue)
{
    struct Case
    {
        const char16_t* first;
        const char16_t* second;
        int32_t order;
    };
    constexpr Case CASES[] = {
        {u"a9", u"a10", -1},
        {u"x2y", u"x10y", -1},
        {u"a10b", u"a9c", -1},     // the texts behind the numbers go first
        {u"1 of 10", u"1 of 9", 1},
        {u"2 of 9", u"1 of 10", 1},
        {u"item007", u"item7", 0},
        {u"a010", u"a9", -1},     // 8 in octal
        {u"a0x1F", u"a30", 1},
        {u"9999999999", u"99999999999", 0},
        {u"Newt", u"nest", -1},
        {u"", u"", 0},
        {u"", u"0", -1},
        {u"\uFFFE", u"a", 1},
    };
    for (const Case& test : CASES)
    {
        EXPECT_EQ(CtlTextSelectableNaturalCompare(test.first, test.second), test.order)
            << std::string(test.first, test.first + 3);
        EXPECT_EQ(CtlTextSelectableNaturalCompare(test.second, test.first), -test.order);
    }
}

TEST_F(CtlTextSelectableTest, TheMouseSelectsAndClicks)
{
    struct Case
    {
        uint32_t style;
        const char* moved;
        const char* pressed;
        const char* released;
    };
    constexpr Case CASES[] = {
        {0, "", "0CtlItemWanted 0CtlItemClicked", ""},
        {CTL_TEXT_SELECTABLE_ON_RELEASE, "", "0CtlItemWanted", "0CtlItemClicked"},
        {CTL_TEXT_SELECTABLE_BY_HOVER, "0CtlItemWanted", "0CtlItemWanted 0CtlItemClicked", ""},
    };
    for (const Case& test : CASES)
    {
        const FrameId item = Add(CtlTextSelectableProc, PLACE, test.style);
        const std::string name = std::to_string(FrGetChildId(item));
        const auto heard = [&]
        {
            std::string text = TakeHeard();
            for (size_t at; name != "0" && (at = text.find(name + "Ctl")) != std::string::npos;)
                text[at] = '0';
            return text;
        };
        Move(50, 10);
        EXPECT_EQ(heard(), test.moved);
        Down();
        EXPECT_EQ(heard(), test.pressed);
        Up();
        EXPECT_EQ(heard(), test.released);

        // It must not tell more while it can't be selected.
        FrSendMessage(item, CtlTextSelectableSelectableMsg{false});
        Click(50, 10);
        EXPECT_EQ(heard(), "");
        EXPECT_TRUE(FrSendMessage(item, CtlSelectMsg{}).isRefused);
        FrDestroy(item);
        Move(500, 500);
    }
}

TEST_F(CtlTextSelectableTest, ASelectedItemTellsWhenItCantBeAnyLonger)
{
    const FrameId item = Add(CtlTextSelectableProc, PLACE, 0, Coded(0));
    FrSendMessage(item, CtlSelectMsg{});
    TakeHeard();
    FrEnable(item, 0);
    EXPECT_EQ(TakeHeard(), "0CtlItemBarred");
    EXPECT_TRUE(CtlTextSelectableIsSelected(item)) << "until it is told";
    FrEnable(item, 1);
    FrSendMessage(item, CtlTextSelectableSelectableMsg{false});
    EXPECT_EQ(TakeHeard(), "0CtlItemBarred");
    FrSendMessage(item, CtlDeselectMsg{});
    EXPECT_FALSE(CtlTextSelectableIsSelected(item));
}

TEST_F(CtlTextSelectableTest, ANumberStandsBeforeTheText)
{
    const FrameId item = Add(CtlTextSelectableProc, PLACE),
                  line = Add(CtlTextSelectableProc, PLACE, CTL_TEXT_SELECTABLE_SINGLE_LINE);
    const Rect margins = FrGetMargins(item);
    const float around = margins.y0 + margins.y1, height = FrGetFontHeight(item);
    EXPECT_EQ(FrMeasure(item).height, around);
    EXPECT_EQ(FrMeasure(line).height, height + around);
    FrSendMessage(item, CtlTextSelectablePlainMsg{u"Bridge"});
    const FrArea before = FrMeasure(item);
    CtlTextSelectableSetNumber(item, 12, 30);
    EXPECT_EQ(FrMeasure(item), (FrArea{before.width + 30, before.height}));
    FrSendMessage(item, CtlTextSelectablePlainMsg{nullptr});
    EXPECT_EQ(FrMeasure(item).height, height + around);
}

TEST_F(CtlTextSelectableTest, ATextIsAskedForOnlyOnce)
{
    const FrameId item = Add(CtlTextSelectableProc, PLACE, 0, Coded(0));
    EXPECT_EQ(TakeHeard(), "0CtlTextReady0:6");
    FrSendMessage(item, CtlTextSelectableMsg{Coded(0)});
    EXPECT_EQ(TakeHeard(), "");
    FrSendMessage(item, CtlTextSelectableMsg{Coded(1)});
    EXPECT_EQ(std::u16string(CtlTextSelectableGetText(item)), u"Valley");
    FrSendMessage(item, CtlTextSelectableMsg{});
    EXPECT_EQ(std::u16string(CtlTextSelectableGetText(item)), u"");
}
