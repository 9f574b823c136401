#include "Ui/Frame/FrLine.h"

#include <gtest/gtest.h>

#include <random>
#include <string>
#include <vector>

namespace
{
// Each character is 10 wide, those of East Asia 20.
class PlainRuler : public FrRuler
{
public:
    GrFontExtent Measure(std::u16string_view text, float maxWidth) override
    {
        m_text = text;
        GrFontExtent fit;
        for (const char16_t character : text)
        {
            ++measured;
            const float width = fit.width + (FrTextIsCjk(character) ? 20.0f : 10.0f);
            if (width > maxWidth)
                break;
            fit = {fit.count + 1, width};
        }
        return fit;
    }
    float WidthOf(size_t count) const override
    {
        return PlainRuler().Measure(m_text.substr(0, count), GR_FONT_ANY_WIDTH).width;
    }

    size_t measured = 0;     // characters

private:
    std::u16string_view m_text;
};

constexpr float LINE = 14, ENDLESS = 5e6f;

std::vector<FrTextLine> Make(std::u16string_view text, FrLineBlock block)
{
    if (!block.lineHeight)
        block.lineHeight = LINE;
    PlainRuler ruler;
    Array<FrTextLine> lines;
    FrLinesMake(text, block, ruler, lines);
    return {lines.begin(), lines.end()};
}

// What each line shows, with a bar between them.
std::u16string Show(std::u16string_view text, float width, float height = ENDLESS, uint32_t flags = 0)
{
    std::u16string shown;
    for (const FrTextLine& line : Make(text, {.rect = {0, 0, width, height}, .flags = flags}))
        shown.append(line.text, line.count) += u'|';
    return shown;
}
}

TEST(FrLine, BreaksWhereEachScriptAllowsIt)
{
    static constexpr struct
    {
        std::u16string_view text;
        float width;
        std::u16string_view lines;
    } CASES[] = {
        {u"Hello world", 90, u"Hello|world|"},
        {u"Hello world", 110, u"Hello world|"},
        {u"Hello  world", 50, u"Hello|world|"},
        {u"one\ntwo", 500, u"one|two|"},
        {u"one\n\ntwo", 500, u"one||two|"},
        {u"(\n’\nend\n", 500, u"(|’|end|"},
        {u"one\n  two", 500, u"one|  two|"},
        {u"Hello  \nworld", 50, u"Hello|world|"},
        {u"incomprehensible", 60, u"incomp|rehens|ible|"},
        {u"W", 5, u"W|"},
        {u"WW\n", 5, u"W|W|"},
        {u"‘yes’ ‘maybe’", 80, u"‘yes’|‘maybe’|"},
        {u"Où est l’élève ?", 140, u"Où est|l’élève ?|"},
        {u"日本語の文", 60, u"日本語|の文|"},
        {u"日本語、文", 60, u"日本|語、文|"},
        {u"いらっしゃい", 40, u"い|らっ|しゃ|い|"},
        {u"彼は「はい」", 60, u"彼は|「は|い」|"},
        {u"한국어 문장", 80, u"한국어|문장|"},
        {u"レベル20です", 70, u"レベル|20です|"},
        {u"", 100, u""},
        {u"text", 0, u"|"},
        {u"text", -10, u"|"},
    };
    for (const auto& c : CASES)
        EXPECT_EQ(Show(c.text, c.width), c.lines);
}

// Beside a search through all places: each line ends at the last one where it may, and nothing is lost or doubled.
TEST(FrLine, EndsAtTheLastPlaceThatFits)
{
    constexpr std::u16string_view ALPHABET = u"aaaaab  ()?’\n日本っ「」";
    std::mt19937 random(1);
    PlainRuler ruler;
    const auto widthOf = [&](std::u16string_view text) { return ruler.Measure(text, GR_FONT_ANY_WIDTH).width; };
    for (int round = 0; round < 5000; ++round)
    {
        std::u16string text(random() % 24 + 1, u' ');
        for (char16_t& character : text)
            character = ALPHABET[random() % ALPHABET.size()];
        const float width = float(random() % 150 + 1), indent = random() % 2 ? float(random() % 100) : 0.0f;
        SCOPED_TRACE(testing::Message() << testing::PrintToString(text) << ' ' << width << ' ' << indent);

        const FrLineExtent line = FrTextBreakLine(text, width, indent, ruler);
        const std::u16string_view drawn = std::u16string_view(text).substr(0, line.drawn);
        ASSERT_LE(line.drawn, line.consumed);
        ASSERT_LE(line.consumed, text.size());
        ASSERT_EQ(line.width, widthOf(drawn));
        ASSERT_TRUE(line.width <= width - indent || line.drawn <= 1);
        ASSERT_TRUE(line.consumed || indent > 0);
        for (size_t i = line.drawn; i < line.consumed; ++i)
            ASSERT_LE(text[i], u' ') << "swallowed";
        ASSERT_EQ(drawn.find(u'\n'), drawn.npos);

        const size_t paragraph = std::min(text.find(u'\n'), text.size());
        for (size_t place = line.consumed + 1; place < paragraph; ++place)
            ASSERT_FALSE(FrTextCanBreakAt(text, place) && widthOf(text.substr(0, place)) <= width - indent) << place;
    }
}

TEST(FrLine, PlacesLines)
{
    // Two lines of 50 and 30 in a rectangle of 100 by 60, whose lower left corner is (10, 20).
    const Rect rect = {10, 20, 110, 80};
    static constexpr struct
    {
        uint32_t flags;
        float x0, y0, x1, y1;     // corners of both lines
    } CASES[] = {
        {0, 10, 66, 10, 50},
        {FR_TEXT_CENTRE, 35, 66, 45, 50},
        {FR_TEXT_RIGHT, 60, 66, 80, 50},
        {FR_TEXT_MIDDLE, 10, 51, 10, 35},
        {FR_TEXT_RIGHT | FR_TEXT_BOTTOM, 60, 36, 80, 20},
    };
    for (const auto& c : CASES)
    {
        const std::vector<FrTextLine> lines = Make(u"Hello\nyou", {.rect = rect, .flags = c.flags});
        ASSERT_EQ(lines.size(), 2u);
        EXPECT_EQ(lines[0].box, RectFromPosSize({c.x0, c.y0}, {50, LINE})) << c.flags;
        EXPECT_EQ(lines[1].box, RectFromPosSize({c.x1, c.y1}, {30, LINE})) << c.flags;
    }

    // On a screen of 0.8 pixels for each unit.
    const std::vector<FrTextLine> coarse = Make(u"Hello\nyou", {.rect = {1, 0, 101, 60}, .pixelSize = 1.25f});
    EXPECT_EQ(coarse[0].box.x0, 1.25f);
    EXPECT_EQ(coarse[0].box.y0, 46.25f);
    EXPECT_EQ(coarse[1].box.y0, 30);
}

TEST(FrLine, MakesAsManyLinesAsThereIsRoomFor)
{
    constexpr std::u16string_view TEXT = u"a b c d e";
    EXPECT_EQ(Show(TEXT, 10, 30), u"a|b|");
    EXPECT_EQ(Show(TEXT, 10, 1), u"a|");
    EXPECT_EQ(Show(TEXT, 30, 100, FR_TEXT_SINGLE_LINE), u"a b|");
    EXPECT_EQ(Show(TEXT, 0, 100, FR_TEXT_SINGLE_LINE), u"|");
    EXPECT_EQ(Make(std::u16string(5000, u'\n'), {.rect = {0, 0, 100, ENDLESS}}).size(), 1000u);
}

TEST(FrLine, MeasuresEachLineOnce)
{
    const std::u16string text(500, u'\n');
    PlainRuler ruler;
    Array<FrTextLine> lines;
    FrLinesMake(text, {.rect = {0, 0, GR_FONT_ANY_WIDTH, ENDLESS}, .lineHeight = LINE}, ruler, lines);
    EXPECT_EQ(lines.Count(), text.size());
    EXPECT_LE(ruler.measured, text.size());
}

// Pieces of a text in different colours follow each other by their pen.
TEST(FrLine, ContinuesWhereThePenIs)
{
    Vec2 pen = {30, 0};
    FrLineBlock block = {.rect = {0, 0, 100, 100}, .pen = &pen};
    std::vector<FrTextLine> lines = Make(u"Hello world", block);
    ASSERT_EQ(lines.size(), 2u);
    EXPECT_EQ(lines[0].box, (Rect{30, 86, 80, 100}));
    EXPECT_EQ(lines[1].box, (Rect{0, 70, 50, 84}));
    EXPECT_EQ(pen, (Vec2{50, -16}));

    lines = Make(u"endlessly", block);
    ASSERT_EQ(lines.size(), 2u);
    EXPECT_EQ(lines[0].consumed, 0u) << "the word has no room behind the others";
    EXPECT_EQ(lines[1].box, (Rect{0, 54, 90, 68}));
    EXPECT_EQ(pen, (Vec2{90, -32}));

    for (const uint32_t flags : {0u, +FR_TEXT_CENTRE, +FR_TEXT_RIGHT})
    {
        pen = {20, 0};
        block.flags = flags;
        EXPECT_EQ(Make(u"Hello", block)[0].box.x0, flags == 0 ? 20 : flags == FR_TEXT_CENTRE ? 35 : 50);
    }
}
