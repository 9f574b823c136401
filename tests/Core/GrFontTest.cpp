#include "TestModel.h"

#include "Graphics/Core/GrFont.h"
#include "Graphics/Image/Font/FntBuiltin.h"
#include "Support/TestRoot.h"

namespace
{
float WidthOf(const Owned<HGrFont>& font, std::u16string_view text, uint32_t effects = 0)
{
    return GrFontMeasure(font.get(), text, GR_FONT_ANY_WIDTH, 21, effects).width;
}

std::string BuiltinGlyphs(size_t length)
{
    const FntBytes glyphs = FntBuiltinGetDesc().glyphs.first(length);
    return {glyphs.begin(), glyphs.end()};
}
}

TEST(GrFont, MeasuresWhatFits)
{
    const TestDevice device;
    const Owned<HGrFont> font(GrFontCreateDefault());
    EXPECT_EQ(GrFontGetSize(font.get()), (ImgSize{18, 21}));
    const float space = WidthOf(font, u" ");
    EXPECT_EQ(space, 6);
    EXPECT_EQ(WidthOf(font, u"\u4E00"), space) << "no glyph: a blank";
    EXPECT_GT(WidthOf(font, u"WWW"), 2 * WidthOf(font, u"ii"));

    // Cut at any width, the part that fits is as wide as it is alone.
    constexpr std::u16string_view TEXT = u"Health 480 / 480";
    const float whole = WidthOf(font, TEXT);
    for (float width = 0; width < whole; width += 5)
    {
        const GrFontExtent part = GrFontMeasure(font.get(), TEXT, width, 21);
        EXPECT_LE(part.width, width);
        EXPECT_EQ(part.width, WidthOf(font, TEXT.substr(0, part.count)));
        EXPECT_GT(WidthOf(font, TEXT.substr(0, part.count + 1)), width);
    }
    EXPECT_FLOAT_EQ(GrFontMeasure(font.get(), TEXT, GR_FONT_ANY_WIDTH, 42).width, 2 * whole);

    EXPECT_EQ(GrFontMeasure(font.get(), u"A_B", GR_FONT_ANY_WIDTH, 21, GR_FONT_MARKS).count, 3u);
    EXPECT_EQ(WidthOf(font, u"A_B", GR_FONT_MARKS), WidthOf(font, u"AB"));
    EXPECT_EQ(WidthOf(font, u"A__B", GR_FONT_MARKS), WidthOf(font, u"A_B"));
}

TEST(GrFont, ReadsItsGlyphsWhenTheyAreNeeded)
{
    const TestDevice device;
    const TestRoot root;
    const FntBuiltinDesc builtin = FntBuiltinGetDesc();
    root.Write("whole.fnt", BuiltinGlyphs(builtin.glyphs.size()));
    root.Write("cut.fnt", BuiltinGlyphs(200));
    root.Write("empty.fnt");
    const Owned<HGrFont> reference(GrFontCreateDefault());

    const Owned<HGrFont> font(GrFontCreate(false, builtin.cell));
    GrFontAddRange(font.get(), 0x1021, 0x1080, u"C:\\whole.fnt");
    GrFontAddRange(font.get(), 0x2021, 0x2080, u"C:\\cut.fnt");
    GrFontAddRange(font.get(), 0x3021, 0x3080, u"C:\\empty.fnt");
    GrFontAddRange(font.get(), 0x4021, 0x4080, u"C:\\missing.fnt");
    GrFontAddRange(font.get(), 0x5021, 0x5023, u"C:\\whole.fnt");     // holds more than it should
    const float width = WidthOf(reference, u"!"), blank = 6;
    const struct
    {
        char16_t character;
        float width;
    } cases[] = {{0x1021, width}, {0x2021, width}, {0x207E, blank}, {0x3021, blank},
                 {0x4021, blank}, {0x5021, width}, {0x5023, blank}, {0x1080, blank}};
    for (const auto& c : cases)
        EXPECT_EQ(WidthOf(font, {&c.character, 1}), c.width) << std::hex << static_cast<int>(c.character);
}
