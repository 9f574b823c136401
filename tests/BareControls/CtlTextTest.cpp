#include "Ui/BareControls/CtlText.h"
#include "BareControls/ControlsFixture.h"
#include "Ui/BareControls/CtlBtn.h"
#include "Ui/BareControls/CtlTextBtn.h"

using CtlTextTest = ControlsTest;

namespace
{
constexpr Rect PLACE = {0, 0, 200, 100};

std::u16string Shown(FrameId text)
{
    return CtlTextGetText(text);
}
std::u16string Stored(FrameId text)
{
    return FrSendMessage(text, CtlTextGetStoredMsg{}).text;
}
void AskAnew()
{
    FrSetFontTable(0, FR_FONT_TABLE_KEEP | FR_FONT_TABLE_COOKIE);
}
}

TEST_F(CtlTextTest, ATextIsMeasuredAndToldWhenItIsThere)
{
    const FrameId text = Add(CtlTextProc, PLACE), line = Add(CtlTextProc, PLACE, CTL_TEXT_SINGLE_LINE);
    EXPECT_EQ(FrMeasure(text), FrArea());
    EXPECT_EQ(FrMeasure(line), (FrArea{0, FrGetFontHeight(line)}));

    CtlTextSetText(text, Coded(0));
    EXPECT_EQ(TakeHeard(), "0CtlTextReady0:6");
    EXPECT_EQ(Shown(text), u"Bridge");
    EXPECT_EQ(Stored(text), std::u16string(Coded(0)));
    EXPECT_GT(FrMeasure(text).width, 0);
    AskAnew();
    EXPECT_EQ(TakeHeard(), "0CtlTextReady1:6");

    CtlTextSetTextMarked(text, u"Plain");
    AskAnew();
    EXPECT_EQ(Shown(text), u"Plain");
    EXPECT_EQ(Stored(text), u"Plain");
    EXPECT_EQ(TakeHeard(), "");
}

// A text that comes when another one is wanted must not take its place.
TEST_F(CtlTextTest, OnlyTheAwaitedTextIsShown)
{
    TextSetLanguage(LANGUAGE_GERMAN);
    const FrameId plain = Add(CtlTextProc, PLACE, 0, Coded(0)), other = Add(CtlTextProc, PLACE, 0, Coded(0)),
                  twice = Add(CtlTextProc, PLACE, 0, Coded(0)), button = Add(CtlTextBtnProc, PLACE, 0, Coded(0));
    CtlTextSetTextMarked(plain, u"Plain");
    CtlTextBtnSetLiteralText(button, std::u16string_view(u"Plain, and more").substr(0, 5));
    AskAnew();
    TextSetLanguage(LANGUAGE_ENGLISH);
    CtlTextSetText(other, Coded(1));
    TakeHeard();

    Arrive(u"Tal");
    EXPECT_EQ(Shown(plain), u"Plain");
    EXPECT_EQ(std::u16string(CtlTextBtnGetText(button)), u"Plain");
    EXPECT_EQ(Shown(other), u"Valley");
    EXPECT_EQ(Shown(twice), u"Tal");
    EXPECT_EQ(TakeHeard(), "2CtlTextReady1:3") << "once, though it was asked for twice";
}
