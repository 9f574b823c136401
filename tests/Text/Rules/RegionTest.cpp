#include "Platform/Pref/PrApi.h"
#include "Text/Rules/GmRegion.h"

#include <gtest/gtest.h>

TEST(GmRegion, MatchesAccountsAndDistricts)
{
    const struct
    {
        int32_t account;
        int32_t district;
        bool matches;
    } cases[] = {{3, 0, true},   {5, 0, false}, {5, 5, true},   {5, 6, false},  {2, -2, true},
                 {6, -2, false}, {7, 7, false}, {-1, 0, false}, {0, -1, false}, {-1, -2, false}};
    for (const auto& c : cases)
        EXPECT_EQ(GmRegionMatches(c.account, c.district), c.matches) << c.account << " in " << c.district;
}

TEST(GmRegion, OffersTheLanguagesOfItsDistricts)
{
    ASSERT_TRUE(g_prServices.districtLanguage);
    const struct
    {
        int32_t region;
        uint32_t language;
        uint32_t offered;
    } cases[] = {{2, 9, 9}, {2, 1, 0}, {0, 2, 0}, {-2, 3, 0}};
    for (const auto& c : cases)
        EXPECT_EQ(g_prServices.districtLanguage(static_cast<uint32_t>(c.region), c.language), c.offered) << c.region;
}

TEST(GmRegion, KnowsWhereRegionsMix)
{
    EXPECT_TRUE(MsnIsMixedRegion(0, 0, 4, 0));
    EXPECT_TRUE(MsnIsMixedRegion(-2, 0, 13, 0));
    EXPECT_TRUE(MsnIsMixedRegion(0, 1, 2, 0x40000));
    EXPECT_TRUE(MsnIsMixedRegion(0, 1, 6, 0));
    EXPECT_FALSE(MsnIsMixedRegion(0, 0, 6, 0x40000)) << "only where people play, not where they meet";
    EXPECT_FALSE(MsnIsMixedRegion(0, 1, 2, 0));
}
