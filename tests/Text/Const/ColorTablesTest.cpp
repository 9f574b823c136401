// Colours of items, capes, teams, skin and hair.

#include "Text/Const/ConstItemColor.h"
#include "Text/TextNames.h"

#include <gtest/gtest.h>

#include <numbers>

namespace
{
void ExpectNear(const ColorAdjust& color, const ColorAdjust& expected, const std::string& what)
{
    constexpr float CLOSE = 1e-5f;
    EXPECT_NEAR(color.brightness, expected.brightness, CLOSE) << what;
    EXPECT_NEAR(color.contrast, expected.contrast, CLOSE) << what;
    EXPECT_NEAR(color.hue, expected.hue, CLOSE) << what;
    EXPECT_NEAR(color.saturation, expected.saturation, CLOSE) << what;
    EXPECT_NEAR(color.value, expected.value, CLOSE) << what;
}
}

TEST(ConstItemColor, UnpacksWordsAndRecords)
{
    constexpr float PI = std::numbers::pi_v<float>;
    ExpectNear(ConstItemColorUnpackWord(ITEM_COLOR_NEUTRAL), {0, 1, 0, 14 * 2.214f / 31, 1}, "neutral");
    ExpectNear(ConstItemColorUnpackWord(0xFFFF), {0, 1.25f, 2 * PI, 2.214f, 1.3f}, "the highest");
    ExpectNear(ConstItemColorUnpackWord(0), {-0.25f, 0.5f, 0, 0, 1}, "the lowest");
    ExpectNear(ConstColorDecodeRecord(COLOR_RECORD_NEUTRAL), {}, "neutral record");
    ExpectNear(ConstColorDecodeRecord({0, 255, 128, 0, 64}), {-128 / 255.0f, 3.984375f, PI, 0, 0.5f}, "record");

    const HsvTerms terms = ConstColorPercentToHsv(static_cast<uint8_t>(-25), static_cast<uint8_t>(-100), 50);
    EXPECT_NEAR(terms.hue, 1.5f * PI, 1e-5f);
    EXPECT_NEAR(terms.saturation, 0, 1e-6f);
    EXPECT_NEAR(terms.value, 1.5f, 1e-6f);
}

// Servers send these words, so each of them has a colour.
TEST(ConstItemColor, MixesDyes)
{
    constexpr uint32_t SET = 3;
    const auto dye = [](uint32_t number) { return ConstColorDecodeRecord(ConstItemGetDyeRecord(number, SET)); };
    ExpectNear(ConstItemColorDecode(5, SET), dye(5), "one dye");
    ExpectNear(ConstItemColorDecode(5, 60), ConstItemColorDecode(5, 1), "a set that there isn't");
    for (const uint32_t word : {14u, 15u, 0xE0u, 0xFEu, 0xF0E0u})
        ExpectNear(ConstItemColorDecode(word, SET), {}, "no dye in " + std::to_string(word));

    // Dye 1 changes nothing alone, but whatever is mixed comes out a little stronger. Another program has worked it out.
    const ColorAdjust twice = {0, 1.15625f, 0, 1.09375f, 1};
    ExpectNear(ConstItemColorDecode(0x11, SET), twice, "twice the same");
    ExpectNear(ConstItemColorDecode(0xE1, SET), twice, "only one of two is a dye");
    EXPECT_EQ(ConstItemColorDecode(0x23451, SET), ConstItemColorDecode(0x3451, SET)) << "a fifth dye is left out";
    EXPECT_EQ(ConstItemColorDecode(0x2345, SET), ConstItemColorDecode(0x5432, SET)) << "the order doesn't matter";

    EXPECT_TRUE(ConstItemColorIsNeutral(0, ITEM_DYED));
    EXPECT_TRUE(ConstItemColorIsNeutral(ITEM_COLOR_NEUTRAL, 0));
    EXPECT_FALSE(ConstItemColorIsNeutral(ITEM_COLOR_NEUTRAL, ITEM_DYED));
    EXPECT_EQ(ConstItemColorDecodeAny(5, ITEM_DYED, SET), ConstItemColorDecode(5, SET));
    EXPECT_EQ(ConstItemColorDecodeAny(5, 0, SET), ConstItemColorUnpackWord(5));
}

TEST(ConstColor, CapesHaveColorsInShades)
{
    for (uint32_t packed = 0; packed < 256; ++packed)
        ASSERT_EQ(ConstColorPackCape(ConstColorUnpackCape(packed)), packed);
    ExpectNear(ConstColorDecodeCape(0x4F), {0.1f, 1, 1.41f, 1, 0.2f}, "the lightest shade");
    ExpectNear(ConstColorDecodeCape(0x40), {-1.0f, 1, 1.41f, 1, 0.2f}, "the darkest shade");
}

TEST(ConstColor, TeamsWithoutColorsGetTheLastOnes)
{
    EXPECT_EQ(ConstColorGetTeamColor(2), 0xFFFF0000);
    for (const uint32_t team : {8u, 9u, 0xFFFFFFFFu})
    {
        EXPECT_EQ(ConstColorGetTeamColor(team), 0xFF606060);
        EXPECT_EQ(ConstColorGetTeamLightColor(team), 0xFFCCCCCC);
        EXPECT_EQ(ConstColorGetTeamName(team), TEXT_TEAM_GRAY);
    }
}

TEST(ConstColor, PalettesAreRunsOfOneTable)
{
    const struct
    {
        uint32_t set, profession, skinFirst, skins, hairFirst, hairs;
    } cases[] = {{0, 1, 0, 8, 0, 8},    {0, 2, 8, 7, 8, 7},     {0, 7, 44, 0, 49, 0},
                 {1, 8, 88, 7, 106, 7}, {3, 1, 159, 2, 241, 2}, {2, 0, 95, 0, 113, 0}};
    for (const auto& c : cases)
        for (uint32_t sex = 0; sex < 2; ++sex)
        {
            const ColorPalette skin = ConstColorSkinGetPalette(c.set, sex, ProfessionId{c.profession});
            const ColorPalette hair = ConstColorHairGetPalette(c.set, sex, ProfessionId{c.profession});
            EXPECT_EQ(skin.firstEntry, c.skinFirst) << "set " << c.set << ", profession " << c.profession;
            EXPECT_EQ(skin.colors.size(), c.skins);
            EXPECT_EQ(hair.firstEntry, c.hairFirst) << "set " << c.set << ", profession " << c.profession;
            EXPECT_EQ(hair.colors.size(), c.hairs);
            EXPECT_TRUE(!c.skins || ConstColorSkinGetEntryFlags(skin.firstEntry) & PALETTE_FLAG_OFFERED);
            EXPECT_TRUE(!c.hairs || ConstColorHairGetEntryFlags(hair.firstEntry) & PALETTE_FLAG_OFFERED);
        }
}
