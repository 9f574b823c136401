#include "Ui/Frame/FrInt.h"

#include "Core/TestDevice.h"

namespace
{
void Define(uint32_t table, uint32_t step, uint32_t font, uint32_t height)
{
    FrFontDefine(table, step, font, {.effects = 0, .width = height, .height = height, .ranges = {}});
}

// Leaves no fonts and styles behind.
class Fonts
{
public:
    Fonts() { FrFontRelease(); }
    ~Fonts() { FrFontRelease(); }
};
}

TEST(FrFont, TheNearestDefinedFontIsUsed)
{
    const Fonts fonts;
    EXPECT_EQ(FrFontGet(5).height, 14u) << "the built-in one";
    Define(0, 0, 0, 14);
    Define(0, 0, 1, 18);
    Define(0, 0, 3, 40);
    Define(0, 1, 0, 16);
    Define(2, 0, 0, 20);
    FrSetFontTable(0, 0);

    const FrFont& second = FrFontGet(1);
    EXPECT_EQ(&FrFontGet(2), &second);
    EXPECT_EQ(FrFontGet(3).height, 40u);
    EXPECT_EQ(FrFontGet(9).height, 40u);
    EXPECT_EQ(second.height, 18u) << "it stays where it is while others come";

    FrSetTextSize(4);
    EXPECT_EQ(FrFontGet(0).height, 16u) << "the largest step";
    FrSetTextSize(0);
    for (const auto& [table, height] : {std::pair{2u, 20u}, {1u, 14u}, {7u, 14u}})
    {
        FrSetFontTable(table, 0);
        EXPECT_EQ(FrFontGet(0).height, height) << table;
    }
}

TEST(FrFont, TextSizesScaleTheInterface)
{
    const Fonts fonts;
    EXPECT_EQ(FrGetTextScale(), 1);
    Define(0, 0, 0, 14);
    Define(0, 1, 0, 16);
    for (const auto& [step, scale] : {std::pair{0, 1.0f}, {1, 16 / 14.0f}, {-2, 0.8f}})
    {
        FrSetTextSize(step);
        EXPECT_FLOAT_EQ(FrGetTextScale(), scale) << step;
    }
}

TEST(FrFont, StylesHaveNames)
{
    const Fonts fonts;
    EXPECT_EQ(FrTextStyleGet(3).color, 0xFFFFFFFF);
    FrTextStyleDefine(1, {.font = 4, .color = 0xFF102030, .name = u"Header"});
    FrTextStyleDefine(3, {.font = 5, .color = 0xFF405060, .name = u"Note"});
    EXPECT_EQ(FrTextStyleFind(u"Note"), 3u);
    EXPECT_EQ(FrTextStyleFind(u"note"), FR_TEXT_STYLE_OWN);
    EXPECT_EQ(FrTextStyleGet(2).font, 4u) << "the one below";
    EXPECT_EQ(FrTextStyleGet(90).font, 5u);
}

// All fonts of the game's tables: each language has its sizes.
TEST(FrFont, TablesAreWhole)
{
    const Fonts fonts;
    FrFontDefineTables();
    EXPECT_NE(FrTextStyleFind(u"Body"), FR_TEXT_STYLE_OWN);
    float scale = 1;
    for (int32_t step = 1; step < 3; ++step)
    {
        FrSetTextSize(step);
        EXPECT_GT(FrGetTextScale(), scale);
        scale = FrGetTextScale();
    }
}
