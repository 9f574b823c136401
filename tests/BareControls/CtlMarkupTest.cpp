#include "Ui/BareControls/CtlMarkup.h"

#include "BareControls/PlainRuler.h"
#include "Base/rtl/Log.h"
#include "Graphics/Core/GrFont.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

namespace
{
constexpr float HEIGHT = 10'000;
constexpr CtlMarkupBullet BULLET = {{16, 16}, {0, 0}, {16, 16}, {0, 3}};

class CtlMarkupTest : public testing::Test
{
protected:
    CtlMarkupTest() { LogAddSink(Keep); }
    ~CtlMarkupTest() override
    {
        LogRemoveSink(Keep);
        s_log.clear();
    }

    // Each piece of text with its column and its distance from the top, in the order of the text; then the pictures as
    // [x,distance widthxheight].
    std::string Lay(const char16_t* text, float columns = 20, float height = HEIGHT)
    {
        PlainRuler ruler;
        CtlMarkup({.text = text,
                   .rect = {0, 0, columns * PlainRuler::WIDTH, height},
                   .style = m_base,
                   .images = m_images,
                   .bullet = &BULLET,
                   .skipsLinks = m_skipsLinks},
                  ruler, m_layout);
        std::string drawn;
        const auto word = [](float number) { return std::to_string(static_cast<int>(number)); };
        for (const CtlMarkupRun& run : m_layout.runs)
        {
            drawn += (drawn.empty() ? "" : " | ") + word(run.rect.x0 / PlainRuler::WIDTH) + "," +
                     word(height - run.rect.y1) + " ";
            drawn.append(run.text.begin(), run.text.end());
        }
        for (const CtlMarkupImage& image : m_layout.images)
            drawn += " [" + word(image.rect.x0) + "," + word(height - image.rect.y1) + " " +
                     word(image.rect.x1 - image.rect.x0) + "x" + word(image.rect.y1 - image.rect.y0) + "]";
        return drawn;
    }
    const CtlMarkupStyle& StyleOf(std::u16string_view text) const
    {
        static constexpr CtlMarkupStyle NONE;
        for (const CtlMarkupRun& run : m_layout.runs)
            if (run.text == text)
                return run.style;
        ADD_FAILURE() << "there is no such text";
        return NONE;
    }
    static std::string TakeLog() { return std::exchange(s_log, {}); }

    CtlMarkupLayout m_layout;
    CtlMarkupStyle m_base{.linkColor = 0xFF64BEEB, .linkHoverColor = 0xFF78D2FF, .linkEffects = GR_FONT_UNDERLINE};
    uint32_t m_images = 0;
    bool m_skipsLinks = false;

private:
    static void Keep(uint32_t, const char16_t* text)
    {
        for (; *text; ++text)
            s_log += static_cast<char>(*text);
    }
    static inline std::string s_log;
};
}

TEST_F(CtlMarkupTest, TagsPlaceTheLines)
{
    const struct
    {
        const char16_t* text;
        const char* drawn;
    } CASES[] = {
        {u"old mill", "0,0 old mill"},
        {u"one <b>two</b> three", "0,0 one  | 4,0 two | 7,0  three"},
        {u"a line that is too long for it", "0,0 a line that is too | 0,16 long for it"},
        {u"one two three <b>four</b> <b>five</b> six",
         "0,0 one two three  | 14,0 four | 18,0   | 0,16 five | 4,16  six"},
        {u"a<br>b<BRX>c<p>d<br><br>e", "0,0 a | 0,14 b | 0,35 c | 0,63 d | 0,91 e"},
        {u"a\n\nb\n<b>c</b>\nd", "0,0 a | 0,32 b | 0,48 c | 0,64 d"},
        // A word with several styles stays one.
        {u"Do you drop my <c>Blade</c>? No", "0,0 Do you drop my  | 0,16 Blade | 5,16 ? No"},
        {u"Do you drop <c>old Bow</c> ? No", "0,0 Do you drop  | 12,0 old  | 0,16 Bow | 3,16  ? No"},
        {u"<c>ThisBladeHasLongName</c>?", "0,0 ThisBladeHasLongName | 0,16 ?"},
        {u"My <c>BladeWithALong</c>NameOfItsOwn", "0,0 My  | 3,0 BladeWithALong | 0,16 NameOfItsOwn"},
        {u"Name one of you two. <a=1>Why?</a>", "0,0 Name one of you two. | 0,16 Why?"},     // but for the space
        // A new height begins a new line, but not an empty one.
        {u"<font=1>Head</font>text", "0,0 Head | 0,28 text"},
        {u"a<font=1>b</font>", "0,0 a | 0,14 b"},
        // Indents begin with the next line.
        {u"a<indent>b<br>c</indent>d<br>e", "0,0 a | 1,0 b | 4,14 c | 5,14 d | 0,28 e"},
        {u"<li>a<li>b</li></li>c", "4,0 a | 8,14 b | 9,14 c [19,-3 16x16] [61,11 16x16]"},
        {u"<li></li><li>a", "4,14 a [19,-3 16x16] [19,11 16x16]"},
        {u"<indent><indent><indent><indent><indent><indent>deep", "17,0 de | 17,16 ep"},
        {u"a<quote=3><b><b>b", "0,0 a | 1,0 <b> | 4,0 b"},
        {u"<quote><b>", "0,0 <b>"},
    };
    for (const auto& [text, drawn] : CASES)
        EXPECT_EQ(Lay(text), drawn);
    EXPECT_EQ(TakeLog(), "");
}

TEST_F(CtlMarkupTest, TextFlowsAroundPictures)
{
    m_images = 1;
    const struct
    {
        const char16_t* text;
        const char* drawn;
    } CASES[] = {
        // Two lines beside it, and the rest below.
        {u"<img=0 size=(100,30)>one two three four five six seven",
         "10,0 one two | 10,16 three four | 0,32 five six seven [0,0 100x30]"},
        {u"<img=0 size=(100,30) halign=right>one two three four five six seven",
         "0,0 one two | 0,16 three four | 0,32 five six seven [100,0 100x30]"},
        // Also when the text passes it by breaks.
        {u"<img=0 size=(100,20)>a<br>b<br>c", "10,0 a | 10,14 b | 0,28 c [0,0 100x20]"},
        {u"<img=0 size=(100,20) halign=center>a", "0,20 a [50,0 100x20]"},
        {u"<img=0 size=(100,20) consumeV=1>a", "0,20 a [0,0 100x20]"},
        {u"<img=0 size=(100,20) textFlow=0>a<br>b<br>c", "10,0 a | 10,14 b | 10,28 c [0,0 100x20]"},
        {u"<img=0 size=(100,20) textFlow=0 consumeV=1>a", "10,20 a [0,0 100x20]"},
        {u"a<img=0 size=(100,20)>b", "0,0 a | 10,14 b [0,14 100x20]"},
        // Two at once, and an indent.
        {u"<img=0 size=(50,40)><img=0 size=(50,10) halign=right>a b c d e f<br>g<br>h<br>i",
         "5,0 a b c d e | 5,16 f | 5,30 g | 0,44 h | 0,58 i [0,0 50x40] [150,0 50x10]"},
        {u"<indent><img=0 size=(58,20)>a<br>b<br>c</indent><br>d", "10,0 a | 10,14 b | 4,28 c | 0,42 d [42,0 58x20]"},
        {u"<indent><img=0 size=(58,40)>a</indent><br>b", "10,0 a | 10,14 b [42,0 58x40]"},
        // No room for a letter beside it.
        {u"<img=0 size=(195,20)>text", "0,20 text [0,0 195x20]"},
        {u"<img=0 size=(195,20) textFlow=0>text", "0,20 text [0,0 195x20]"},
        {u"<img=0 size=(500,20)>text", "0,20 text [0,0 500x20]"},
    };
    for (const auto& [text, drawn] : CASES)
        EXPECT_EQ(Lay(text), drawn);
    EXPECT_EQ(TakeLog(), "");
}

TEST_F(CtlMarkupTest, WhatHasNoRoomIsLeftOut)
{
    constexpr float TWO_LINES = 30;
    EXPECT_EQ(Lay(u"one two three <b>four</b> five", 9, TWO_LINES), "0,0 one two | 0,16 three ");
    EXPECT_EQ(Lay(u"one<br>two<br>three<br>four", 9, TWO_LINES), "0,0 one | 0,14 two");
    EXPECT_EQ(Lay(u"text", 0), "");
    Lay(u"one<br>three", 9);
    EXPECT_EQ(m_layout.extents.x1 - m_layout.extents.x0, 5 * PlainRuler::WIDTH);
    EXPECT_EQ(m_layout.extents.y1 - m_layout.extents.y0, 2 * PlainRuler::HEIGHT);
}

TEST_F(CtlMarkupTest, LongTextsAreWhole)
{
    std::u16string text;
    for (uint32_t line = 0; line < 2500; ++line)
        text += u"line ";
    text += u"<b>end</b>";
    Lay(text.c_str(), 4, FR_TEXT_ANY_HEIGHT);
    ASSERT_EQ(m_layout.runs.Count(), 2501u);
    EXPECT_EQ(m_layout.runs.Last().text, u"end");
    for (size_t i = 1; i < m_layout.runs.Count(); ++i)
        ASSERT_EQ(m_layout.runs[i - 1].rect.y1 - m_layout.runs[i].rect.y1, PlainRuler::HEIGHT + 2) << i;
}

TEST_F(CtlMarkupTest, StylesHoldUntilTheyAreClosed)
{
    Lay(u"<c=#FF0000>red</c>a<c>white</c><C=@warning>warning</c><c=0x80102030>dim</c>");
    EXPECT_EQ(StyleOf(u"red").color, 0xFFFF0000);
    EXPECT_EQ(StyleOf(u"a").color, 0u);
    EXPECT_EQ(StyleOf(u"white").color, 0xFFFFFFFF);
    EXPECT_EQ(StyleOf(u"warning").color, 0xFFED0002);
    EXPECT_EQ(StyleOf(u"dim").color, 0x80102030);

    // In any order.
    Lay(u"<b>a<u>b</b>c<s>d</u>e</s>f</b>g");
    const uint32_t EFFECTS[] = {FNT_EFFECT_WIDE,
                                FNT_EFFECT_WIDE | GR_FONT_UNDERLINE,
                                GR_FONT_UNDERLINE,
                                GR_FONT_UNDERLINE | GR_FONT_STRIKE,
                                GR_FONT_STRIKE,
                                0,
                                0};
    for (size_t i = 0; i < std::size(EFFECTS); ++i)
        EXPECT_EQ(m_layout.runs[i].style.effects, EFFECTS[i]) << i;

    Lay(u"<a=7 color=@Quest>quest</a><a=8 hoverColor=#010203>other</a> text");
    EXPECT_TRUE(StyleOf(u"quest").isLink);
    EXPECT_EQ(StyleOf(u"quest").link, 7u);
    EXPECT_EQ(StyleOf(u"quest").linkColor, 0xFF00FF00);
    EXPECT_EQ(StyleOf(u"quest").linkHoverColor, 0xFF1EFF1E);
    EXPECT_EQ(StyleOf(u"other").linkColor, m_base.linkColor);
    EXPECT_EQ(StyleOf(u"other").linkHoverColor, 0xFF010203);
    EXPECT_FALSE(StyleOf(u" text").isLink);

    Lay(u"<font=$HEADER1>head</font>");
    EXPECT_EQ(StyleOf(u"head").textStyle, TXT_HEADER_1);

    m_skipsLinks = true;
    EXPECT_EQ(Lay(u"go <a=1>there</a>now"), "0,0 go  | 3,0 now");
    EXPECT_EQ(TakeLog(), "");
}

// Each one that is closed has all others applied anew: with thousands, a text would take seconds.
TEST_F(CtlMarkupTest, OnlySoManyTagsAreOpenAtATime)
{
    std::u16string text;
    for (int i = 0; i < 256; ++i)
        text += u"<b>";
    text += u"<u>x</u></b><u>y";
    Lay(text.c_str());
    EXPECT_FALSE(StyleOf(u"x").effects & GR_FONT_UNDERLINE);
    EXPECT_TRUE(StyleOf(u"y").effects & GR_FONT_UNDERLINE);
}

TEST_F(CtlMarkupTest, PicturesSayWhatTheyShow)
{
    m_images = 2;
    Lay(u"<a=5><img=1 size=(20, 10) artSize=(64,32) viewPos=(8,4) viewSize=(16,8)></a><img fileId=1337 size=(8,8)>");
    ASSERT_EQ(m_layout.images.Count(), 2u);
    const CtlMarkupImage &first = m_layout.images[0], &second = m_layout.images[1];
    EXPECT_EQ(first.source, CtlMarkupImage::LIST);
    EXPECT_EQ(first.index, 1u);
    EXPECT_EQ(first.art, (Vec2{64, 32}));
    EXPECT_EQ(first.view, (Vec2{8, 4}));
    EXPECT_EQ(first.viewSize, (Vec2{16, 8}));
    EXPECT_EQ(first.style.link, 5u);
    EXPECT_EQ(second.source, CtlMarkupImage::FILE);
    EXPECT_EQ(second.file, PlainRuler::FILE);
    EXPECT_EQ(second.viewSize, (Vec2{8, 8}));
    EXPECT_EQ(TakeLog(), "");
}

// Each is told with what follows it up to the next >, and costs only the tag or the parameter.
TEST_F(CtlMarkupTest, MistakesAreToldAndLeftOut)
{
    m_images = 1;
    const struct
    {
        const char16_t* text;
        const char* drawn;
        const char* log;
    } CASES[] = {
        {u"a<hr>b", "0,0 a | 1,0 b", "Markup() ERROR: Invalid tag name detected. Context: \"<hr>"},
        {u"a<hr", "0,0 a", "Invalid tag name detected. Context: \"<hr\"."},
        {u"<b x=1 =2>b", "0,0 b", "ERROR: Invalid parameter name detected. Context: \"x=1 =2>"},
        {u"<c=#FF0000 =1>b", "0,0 b",
         "WARNING: Redundant tag parameter found and ignored. Full Context: \"=#FF0000 =1>"},
        {u"<c=#FF00>b", "0,0 b", "A non-hex character was found"},
        {u"<c=1,000>b", "0,0 b", "An unexpected digit separator was found"},
        {u"<c=1,000>b", "0,0 b", "Invalid parameter name detected. Context: \",000>"},
        {u"<c=@Nothing>b", "0,0 b", "Invalid unsigned integer detected. Context: \"@Nothing>"},
        {u"<font=$Nothing>b", "0,0 b", "Invalid unsigned integer detected. Context: \"$Nothing>"},
        {u"<font=$>b", "0,0 b", "Invalid unsigned integer detected. Context: \"$>"},
        {u"<a color=red>b", "0,0 b", "Invalid color detected. Context: \"red>"},
        {u"<img=0 size=(8,8) halign=top>", " [0,0 8x8]", "Unknown alignment name detected. Context: \"top>"},
        {u"<img=0 size=8>", "", "Coordinates must begin with a left parenthesis."},
        {u"<img=0 size=8>", "", "Invalid coordinate format detected. Context: \"8>"},
        {u"<img=0 size=8>", "", "The placement size of an image tag must be specified."},
        {u"<img=0 size=(8)>", "", "2 dimensions were expected, but only 1 dimension(s) could be parsed out."},
        {u"<img=0 size=(8 8)>", "", "A dimension delimeter was expected, but could not be found."},
        {u"<img=0 size=(8,8,8)>", "", "the coordinate's end was not found after 2 dimensions were parsed out."},
        {u"<img=0 size=(20,2097152)>", "", "A dimension is larger than 4096. Context: \"(20,2097152)>"},
        {u"<img=0 size=(8,4294967304)>", "", "A dimension is larger than 4096."},
        {u"<img=0 size=(8,8>b", "0,0 b [0,0 8x8]", ""},
        {u"<img=1 size=(8,8)>", "", "is 1, but only 1 image filenames have been specified (max image index = 0)"},
        {u"<img fileId=5 size=(8,8)>", "", "using file ID 5 does not exist in this client's archive."},
        {u"<img fileId=0 size=(8,8)>", "", "using file ID 0 does not exist"},
        {u"<img size=(8,8)>", "", "Either the image index or file ID of an image tag must be specified."},
        {u"<img=0 size=(0,10)>", "", "All size parameters must have dimensions greater than zero."},
        {u"<img=0 fileId=1337 size=(8,8)>", " [0,0 8x8]", "WARNING: It does not make sense to specify both"},
        {u"<img=0 size=(8,8) viewSize=(4,4)>", " [0,0 8x8]",
         "to specify a view size without also specifying the artwork"},
        {u"</b>b", "0,0 b", ""},
        {u"<a=http://news.test/1>b", "0,0 b", ""},
    };
    for (const auto& [text, drawn, log] : CASES)
    {
        EXPECT_EQ(Lay(text), drawn);
        const std::string told = TakeLog();
        EXPECT_NE(told.find(log), std::string::npos) << log << told;
        EXPECT_EQ(told.empty(), !*log) << log << told;
    }
}
