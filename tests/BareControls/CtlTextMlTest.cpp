#include "Ui/BareControls/CtlTextMl.h"

#include "../../tools/Support/Marked.h"
#include "BareControls/ControlsFixture.h"
#include "Ui/BareControls/CtlTextBtn.h"
#include "Ui/BareControls/CtlView.h"

#include <vector>

namespace
{
class CtlTextMlTest : public ControlsTest
{
protected:
    CtlTextMlTest()
    {
        SetTexts(LANGUAGE_ITALIAN, {u"%str1%"});
        TextSetLanguage(LANGUAGE_ITALIAN);
    }

    FrameId AddText(const char16_t* text, uint32_t style = 0, const Rect& rect = {0, 0, 200, 200})
    {
        return Add(CtlTextMlProc, rect, style, Plain(text));
    }
    static CodedText Plain(const char16_t* text) { return Coded(0, {Str1(CodedText(Marked(text).c_str()))}); }

    static std::vector<FrameId> Children(FrameId frame)
    {
        std::vector<FrameId> children;
        for (const FrameId child : FrGetChildren(frame))
            children.push_back(child);
        return children;
    }
    static std::u16string Shown(FrameId text) { return CtlTextMlGetLastPart(text); }

    // The links that are clicked.
    static std::vector<uint32_t> HearClicks(auto&& click)
    {
        std::vector<uint32_t> clicked;
        ControlsWindow::s_onNote = [&](const FrNotifyMsg& in)
        {
            if (const auto* note = in.As<CtlLinkClicked>())
                clicked.push_back(note->link);
        };
        click();
        ControlsWindow::s_onNote = nullptr;
        return clicked;
    }
};
}

TEST_F(CtlTextMlTest, EachPieceOfALinkCanBeClicked)
{
    const FrameId text =
        AddText(u"<a=7>a link that is far too long for one line</a><br><a=8><img fileId=0></a>and more");
    const std::vector<FrameId> pieces = Children(text);
    ASSERT_EQ(pieces.size(), 2u);
    EXPECT_EQ(FrGetMetrics(pieces[0]).position.x, 0);
    EXPECT_GT(FrGetMetrics(pieces[0]).position.y, FrGetMetrics(pieces[1]).position.y);
    for (const FrameId piece : pieces)
    {
        const FrMetrics place = FrGetMetrics(piece);
        EXPECT_EQ(place.size.height, FrGetFontHeight(text));
        EXPECT_EQ(HearClicks([&] { Click(place.position.x + 5, place.position.y + 5); }), std::vector<uint32_t>{7});
    }
    EXPECT_EQ(FrSendMessage(text, CtlTextMlGetLinkTextMsg{7}).text, u"a link that is far too long for one line");
    EXPECT_EQ(HearClicks([&] { Click(100, 5); }), std::vector<uint32_t>{});
}

// Each is a frame, and a single text may have thousands.
TEST_F(CtlTextMlTest, TextsShareSoManyLinks)
{
    constexpr size_t MOST = 1 << 14;
    constexpr Rect PLACE = {0, 0, 200, FR_TEXT_ANY_HEIGHT};
    std::u16string links;
    for (size_t i = 0; i < MOST + 100; ++i)
        links += u"<a=1>x</a> ";
    const FrameId full = AddText(links.c_str(), 0, PLACE), other = AddText(u"<a=1>x</a>");
    EXPECT_EQ(Children(full).size() + Children(other).size(), MOST);
    FrDestroy(full);
    EXPECT_EQ(Children(AddText(u"<a=1>x</a>")).size(), 1u);
}

TEST_F(CtlTextMlTest, PicturesComeWithTheTextAndBelongToLinks)
{
    const char16_t* const NAMES[] = {u"none"};
    constexpr char16_t TEXT[] = u"<img=0 size=(50,50)><a=9><img=0 size=(40,40)></a>";
    const FrameId text = AddText(TEXT, 0, {0, 0, 300, 300});
    EXPECT_EQ(Children(text).size(), 0u) << "it brought no picture";
    FrSendMessage(text, CtlTextMlImagesMsg{Plain(TEXT), NAMES});
    Show();
    ASSERT_EQ(Children(text).size(), 2u);
    EXPECT_EQ(HearClicks([&] { Click(25, 275); }), std::vector<uint32_t>{});
    EXPECT_EQ(HearClicks([&] { Click(70, 275); }), std::vector<uint32_t>{9});
}

// Whatever it needs when it is asked must be enough when it gets it.
TEST_F(CtlTextMlTest, ATextFitsTheSizeThatItAsksFor)
{
    for (const char16_t* markup :
         {u"<indent><a=1>indented</a> text", u"<br><br><a=1>below</a>", u"one<p><font=1><a=1>Two</a></font>",
          u"many words that need several lines, and a <a=1>link</a> at their <a=1>end</a>"})
    {
        const FrameId text = AddText(markup);
        const FrArea size = FrMeasure(text, {150, 0});
        EXPECT_LE(size.width, 150);
        FrSetPlacement(text, {0, 0, size.width, size.height});
        Show();
        EXPECT_FALSE(Children(text).empty());
        for (const FrameId link : Children(text))
        {
            const FrMetrics place = FrGetMetrics(link);
            EXPECT_GE(place.position.y, -0.1f);
            EXPECT_LE(place.position.x + place.size.width, size.width + 0.1f);
        }
        EXPECT_EQ(FrMeasure(text, {size.width, 0}).height, size.height);
    }
}

// A short message can say so much: where views can't count any more, the text is cut off.
TEST_F(CtlTextMlTest, EndlessTextsScrollAsFarAsViewsCount)
{
    std::u16string text;
    for (int i = 0; i < 85000; ++i)
        text += u"<p>";
    text += u"end";
    const FrameId view = Add(CtlViewProc, {0, 0, 200, 200}, CTL_VIEW_BAR_RIGHT, CtlViewContent{&CtlTextMlProc});
    CtlTextMlSetText(CtlViewGetContent(view), Plain(text.c_str()));
    Show();
    EXPECT_EQ(FrSendMessage(view, CtlViewGetYMsg{}).maximum, 999999);
}

TEST_F(CtlTextMlTest, TheParentMayRewriteTheText)
{
    const FrameId text = AddText(u"old mill");
    FrSendMessage(text, CtlTextMlFilterMsg{true});
    std::u16string offered;
    ControlsWindow::s_onNote = [&](const FrNotifyMsg& in)
    {
        if (const auto* note = in.As<CtlTextMlFilter>())
        {
            offered = note->text->Data();
            note->text->Clear();
            for (const char16_t character : {u'n', u'e', u'w'})
                note->text->Add(character);
        }
    };
    FrSendMessage(text, CtlTextMlFilterAgainMsg{});
    EXPECT_EQ(offered, u"old mill");
    EXPECT_EQ(Shown(text), u"new");

    // It may even set another one.
    ControlsWindow::s_onNote = [&](const FrNotifyMsg& in)
    {
        if (in.As<CtlTextMlFilter>())
        {
            FrSendMessage(text, CtlTextMlFilterMsg{false});
            CtlTextMlSetText(text, Plain(u"other"));
        }
    };
    FrSendMessage(text, CtlTextMlFilterAgainMsg{});
    EXPECT_EQ(Shown(text), u"other");
}

TEST_F(CtlTextMlTest, LinksCanBeToldInsteadOfShown)
{
    std::u16string told;
    ControlsWindow::s_onNote = [&](const FrNotifyMsg& in)
    {
        if (const auto* note = in.As<CtlTextMlLinks>())
            for (const CtlTextMlLink& link : note->links)
                told += link.text + std::u16string(1, char16_t(u'0' + link.link));
    };
    const FrameId text = AddText(u"go <a=1>home</a> or <a=2>away</a>", CTL_TEXT_ML_TAKES_LINKS);
    EXPECT_EQ(told, u"home1away2");
    EXPECT_EQ(TakeHeard(), "0CtlTextReady0:33 0CtlTextMlLinks");
    EXPECT_EQ(Children(text).size(), 0u);
    const float width = FrMeasure(text).width;
    EXPECT_EQ(width, FrMeasure(AddText(u"go  or ")).width);
}

// Texts that were there before must fit as new ones do.
TEST_F(CtlTextMlTest, LinesBreakAnewWhenLettersGrow)
{
    FrFontRelease();
    for (const uint32_t step : {0, 1})
        FrFontDefine(0, step, 0, {.width = 14 + 8 * step, .height = 14 + 8 * step, .ranges = {}});
    FrSetTextSize(0);
    constexpr char16_t TEXT[] = u"The valley fair begins when the last cart has crossed the bridge";
    const FrameId text = AddText(TEXT);
    const FrArea room = {200, 0}, before = FrMeasure(text, room);
    FrSetTextSize(1);
    Show();
    EXPECT_GT(FrMeasure(text, room).height, before.height);
    EXPECT_EQ(FrMeasure(text, room), FrMeasure(AddText(TEXT), room));
    FrFontRelease();
}

TEST_F(CtlTextMlTest, NothingIsSeenBeforeTheTextIsThere)
{
    TextSetLanguage(LANGUAGE_GERMAN);
    const FrameId text = Add(CtlTextMlProc, {0, 0, 200, 200}, 0, Coded(0));
    EXPECT_EQ(FrMeasure(text), FrArea());
    EXPECT_EQ(Shown(text), u"");
    Arrive(u"<a=1>Tal</a>");
    Show();
    EXPECT_EQ(Shown(text), u"<a=1>Tal</a>");
    EXPECT_EQ(Children(text).size(), 1u);
    TextSetLanguage(LANGUAGE_ENGLISH);
    FrSetFontTable(0, FR_FONT_TABLE_KEEP);
    EXPECT_EQ(Shown(text), u"Bridge");

    ControlsWindow::s_onNote = [&](const FrNotifyMsg&) { FrDestroy(text); };
    CtlTextMlSetText(text, Coded(1));
    EXPECT_FALSE(FrIsValid(text));
}
