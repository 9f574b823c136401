#include "BareControls/ControlsFixture.h"
#include "Ui/BareControls/CtlImeCand.h"
#include "Ui/BareControls/CtlImeReading.h"
#include "Ui/BareControls/CtlText.h"

namespace
{
using CtlImeTest = ControlsTest;

constexpr Rect PLACE = {0, 0, 300, 200};
constexpr uint32_t NEXT = 0, PREVIOUS = 1, FIRST_ROW = 2, ROWS = 10, BAR = 13, PAGE = 14;

// Which of the rows are there: + enabled, - disabled.
std::string ShownRows(FrameId window)
{
    std::string rows;
    for (uint32_t row = 0; row < ROWS; ++row)
        if (const FrameId frame = FrGetChild(window, FIRST_ROW + row); FrIsShown(frame))
            rows += FrIsEnabled(frame) ? '+' : '-';
    return rows;
}
}

TEST_F(CtlImeTest, CandidatesArePaged)
{
    constexpr char16_t STRINGS[] = u"a\0b\0c\0d\0e\0f\0g\0h\0i\0j\0k\0l";
    const struct
    {
        FrCandidates told;
        const char* rows;
        bool hasButtons, hasBar;
        const char16_t* page;
    } CASES[] = {
        {{false, 24, 1, -1, 9, 9, 9, STRINGS}, "+++++++++", false, false, u"2/3"},
        {{false, 24, 1, 20, 18, 9, 6, STRINGS}, "++++++---", true, false, u"21/24"},
        {{true, 24, 1, 20, 18, 9, 6, STRINGS}, "++++++---", false, true, u""},
        // What an input method may get wrong.
        {{false, 24, 1, -1, 0, 0, 9, STRINGS}, "+", false, false, u"1/24"},
        {{false, 0xFFFFFFFF, 1, -1, 0xFFFFFFFF, 12, 12, STRINGS}, "++++++++++", false, false, u"429496730/429496730"},
    };
    const FrameId window = Add(CtlImeCandProc, PLACE);
    for (const auto& [told, rows, hasButtons, hasBar, page] : CASES)
    {
        FrSendMessage(window, CtlImeCandMsg{told});
        Show();
        EXPECT_EQ(ShownRows(window), rows);
        EXPECT_EQ(FrIsShown(FrGetChild(window, NEXT)), hasButtons);
        EXPECT_EQ(FrIsShown(FrGetChild(window, BAR)), hasBar);
        const FrameId text = FrGetChild(window, PAGE);
        EXPECT_EQ(FrIsShown(text) ? std::u16string(CtlTextGetText(text)) : u"", page);
    }
}

TEST_F(CtlImeTest, AClickChoosesACandidate)
{
    const FrameId window = Add(CtlImeCandProc, PLACE);
    FrSendMessage(window, CtlImeCandMsg{{false, 24, 1, 20, 18, 9, 6, u"a\0b\0c\0d\0e\0f"}});
    EXPECT_FALSE(FrIsEnabled(FrGetChild(window, NEXT)));
    EXPECT_TRUE(FrIsEnabled(FrGetChild(window, PREVIOUS)));
    m_device.layer.Take();
    FrNotifyParent(FrGetChild(window, FIRST_ROW + 2), CtlItemClicked{});
    const auto packets = m_device.layer.Take(DdiOp::INPUT_METHOD);
    ASSERT_EQ(packets.size(), 2u);
    EXPECT_EQ(packets[0].As<DdiInputMethod>()->operation, DdiImeOperation::SELECT_CANDIDATE);
    EXPECT_EQ(packets[0].As<DdiInputMethod>()->candidate, 20u);
    EXPECT_EQ(packets[1].As<DdiInputMethod>()->operation, DdiImeOperation::CLOSE_CANDIDATES);
}

TEST_F(CtlImeTest, ReadingStringsStandBelowOrBesideOneAnother)
{
    const FrameId window = Add(CtlImeReadingProc, PLACE);
    const float line = FrGetFontHeight(window);
    const Rect margins = FrGetMargins(window);
    const auto measure = [&](bool isHorizontal, uint32_t count)
    {
        std::u16string strings;
        for (uint32_t i = 0; i < count; ++i)
            strings += u"abcde", strings += u'\0';
        FrSendMessage(window, CtlImeReadingMsg{{isHorizontal, count, 0, strings.c_str()}});
        Show();
        const FrArea size = FrMeasure(window);
        return FrArea{size.width - margins.x0 - margins.x1, size.height - margins.y0 - margins.y1};
    };
    const FrArea one = measure(false, 1);
    EXPECT_EQ(one.height, 4 * line + 6) << "there is room for four";
    EXPECT_EQ(measure(false, 5), (FrArea{one.width, 5 * line + 8}));
    EXPECT_EQ(measure(true, 2), (FrArea{2 * one.width + 3, line}));
    EXPECT_EQ(measure(false, 25), measure(false, 20)) << "no more are shown";
    EXPECT_EQ(measure(true, 0), (FrArea{0, line}));
}
