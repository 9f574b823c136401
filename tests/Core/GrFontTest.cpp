#include "TestModel.h"

#include "Base/rtl/Prop.h"
#include "Base/rtl/Time.h"
#include "Graphics/Core/GrFont.h"
#include "Graphics/Core/GrModelInt.h"
#include "Graphics/Image/Font/FntBuiltin.h"
#include "Graphics/Image/Font/FntGeo.h"
#include "Graphics/Image/Font/FntHist.h"
#include "Support/TestRoot.h"

#include <filesystem>
#include <fstream>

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

// A font has one measure for the ink of all its characters. If those of one script had less of it, all texts would become
// brighter once it is read, and what is disabled would look as if it weren't.
TEST(GrFont, EveryScriptOfTheContentHasFullInk)
{
    constexpr size_t ENOUGH = 30'000;     // bytes of a file
    const std::filesystem::path programs = std::filesystem::read_symlink("/proc/self/exe").parent_path();
    size_t count = 0;
    for (const auto& file : std::filesystem::directory_iterator(programs / "../content/fonts"))
    {
        std::vector<char> glyphs(ENOUGH);
        std::ifstream in(file.path(), std::ios::binary);
        in.read(glyphs.data(), ENOUGH);
        FntHistogram histogram;
        FntHistBuild(histogram, {reinterpret_cast<const uint8_t*>(glyphs.data()), static_cast<size_t>(in.gcount())});
        EXPECT_EQ(FntHistFindPeak(histogram, FntHistPercentile(histogram, 1, 254, 50), 254), FntRleLevelTable[14])
            << file;
        ++count;
    }
    EXPECT_GT(count, 0u);
}

TEST(GrFont, GivesBackGlyphsAfterFiveMinutes)
{
    PropContext* context = PropContextCreate(PROP_INTERACTIVE);
    PropSetContext(context);
    TimeUseContextClocks(true);
    TimeSetVirtual(0xFFFFFF00, 1);     // the clock wraps meanwhile
    {
        const TestDevice device;
        const TestRoot root;
        const FntBuiltinDesc builtin = FntBuiltinGetDesc();
        root.Write("a.fnt", BuiltinGlyphs(builtin.glyphs.size()));
        const Owned<HGrFont> font(GrFontCreate(false, builtin.cell));
        GrFontAddRange(font.get(), u'!', u'~' + 1, u"C:\\a.fnt");
        const float width = WidthOf(font, u"W"), blank = WidthOf(font, u" ");
        ASSERT_GT(width, blank);

        // Without its file a range is blank once it has to be read again.
        root.Write("a.fnt");
        const auto widthAfter = [&](uint32_t ms)
        {
            TimeAdvance(ms);
            GrFontFrameUpdate();
            GrFontExpireRanges();
            return WidthOf(font, u"W");
        };
        widthAfter(0);
        EXPECT_EQ(widthAfter(300'000), width);
        EXPECT_EQ(widthAfter(300'000), width) << "it was used meanwhile";
        EXPECT_EQ(widthAfter(300'001), blank);
    }
    TimeUseContextClocks(false);
    PropSetContext(nullptr);
    PropContextDestroy(context);
}

namespace
{
constexpr Rect SCREEN = {0, 0, 800, 600};

// What a text shows: where its quads are, and the part of the page that they take.
struct ShownText
{
    Rect place = {1e9f, 1e9f, -1e9f, -1e9f};
    Rect page = {1e9f, 1e9f, -1e9f, -1e9f};
    size_t quads = 0;
};

ShownText Show(const Owned<HGrFont>& font, std::u16string_view text, const Rect& clip = SCREEN, uint32_t effects = 0)
{
    const Owned<HGrModel> handle(GrFontBuildModel(font.get(), text, 21, {100, 200}, clip, 0xFFFFFFFF, effects));
    ShownText shown;
    GrModel* model = GrIdFromHandle(GR_ID_MODEL, handle.get());
    if (!model)
        return shown;
    const auto grow = [](Rect& rect, float x, float y) {
        rect = {std::min(rect.x0, x), std::min(rect.y0, y), std::max(rect.x1, x), std::max(rect.y1, y)};
    };
    for (uint32_t part = 0; part < model->parts.size(); ++part)
    {
        const auto& geoset = static_cast<CIGrGeoset&>(*GrModelGetPartGeoset(*model, part));
        for (uint32_t i = 0; i < geoset.vertices.count; ++i)
        {
            FntVertex vertex;
            std::memcpy(&vertex, geoset.vertices.bytes.Data() + size_t(i) * sizeof vertex, sizeof vertex);
            grow(shown.place, vertex.x, vertex.y);
            grow(shown.page, vertex.u, vertex.v);
        }
        shown.quads += geoset.indices.Count() / 6;
    }
    return shown;
}
}

TEST(GrFont, ShowsTextWhereItShouldBe)
{
    const TestDevice device;
    const Owned<HGrFont> font(GrFontCreateDefault());
    const float width = WidthOf(font, u"Quest accepted");
    const ShownText line = Show(font, u"Quest accepted");
    EXPECT_EQ(line.quads, 1u);
    EXPECT_EQ(line.place.x0, 100);
    EXPECT_EQ(line.place.y0, 200);
    EXPECT_NEAR(line.place.x1, 100 + width, 1.01f);
    EXPECT_NEAR(line.place.y1, 221, 1.01f);
    EXPECT_GE(line.page.x0, 0);
    EXPECT_LE(line.page.x1, 1);

    const ShownText cut = Show(font, u"Quest accepted", {120, 0, 150, 210});
    EXPECT_GE(cut.place.x0, 120);
    EXPECT_LE(cut.place.x1, 151);
    EXPECT_LE(cut.place.y1, 211);

    // Lines longer than a texture, and nothing at all.
    const std::u16string longLine(200, u'W');
    EXPECT_GT(Show(font, longLine, {0, 0, 1e6f, 600}).quads, 5u);
    EXPECT_EQ(Show(font, u"").quads, 0u);
    EXPECT_EQ(Show(font, u"Quest", {0, 0, 50, 50}).quads, 0u);
    for (const uint32_t effects : {0x1u, 0x8u, 0x9u, 0x11u, 0x21u, 0x41u, 0x180u, 0x1FFu})
        EXPECT_EQ(Show(font, u"Effe_cts", SCREEN, effects).quads, 1u) << effects;
}
