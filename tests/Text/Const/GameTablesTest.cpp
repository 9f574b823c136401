// Maps, world maps, composite textures, account tables, and what every table does with a row that it hasn't.

#include "Base/rtl/Time.h"
#include "Support/CheckRecorder.h"
#include "Text/Const/ConstAccount.h"
#include "Text/Const/ConstAttrib.h"
#include "Text/Const/ConstChapter.h"
#include "Text/Const/ConstChar.h"
#include "Text/Const/ConstComposite.h"
#include "Text/Const/ConstCostume.h"
#include "Text/Const/ConstCredits.h"
#include "Text/Const/ConstEffect.h"
#include "Text/Const/ConstEula.h"
#include "Text/Const/ConstFeat.h"
#include "Text/Const/ConstFont.h"
#include "Text/Const/ConstGuild.h"
#include "Text/Const/ConstHero.h"
#include "Text/Const/ConstItem.h"
#include "Text/Const/ConstItemColor.h"
#include "Text/Const/ConstItemPvp.h"
#include "Text/Const/ConstManifest.h"
#include "Text/Const/ConstMission.h"
#include "Text/Const/ConstSealedDeck.h"
#include "Text/Const/ConstSkill.h"
#include "Text/Const/ConstStore.h"
#include "Text/Const/ConstText.h"
#include "Text/Const/ConstTime.h"
#include "Text/Const/ConstTitle.h"
#include "Text/Const/ConstTournament.h"
#include "Text/Const/ConstTxtEmb.h"
#include "Text/Const/ConstTxtStyle.h"
#include "Text/Const/ConstWorld.h"
#include "Text/TextNames.h"

#include <gtest/gtest.h>

#include <set>

// Servers choose most row numbers: one that lies outside is reported and reads nothing but the table.
TEST(ConstTables, ReportRowsThatTheyHaveNot)
{
    const struct
    {
        const char* table;
        uint32_t rows;
        void (*get)(uint32_t row);
    } cases[] = {
        {"ConstSkill", 3410, [](uint32_t i) { EXPECT_LT(ConstSkillGet(SkillId{i}).id, SKILL_NONE); }},
        {"ConstSkill costs", 19, [](uint32_t i) { EXPECT_TRUE(ConstSkillGetCost(i)); }},
        {"ConstMission", 877, [](uint32_t i) { EXPECT_LT(ConstMissionGet(MapId{i}).worldMap, MISSION_WORLD_COUNT); }},
        {"ConstMission campaigns", 6, [](uint32_t i) { EXPECT_LE(ConstMissionGetCampaign(i).maps[0], MISSION_NONE); }},
        {"ConstMission lists", 6, [](uint32_t i) { ConstMissionGetWorldMapList(i); }},
        {"ConstWorld", 8, [](uint32_t i) { EXPECT_EQ(ConstWorldGet(i).tileSize, 512u); }},
        {"ConstEffect", 2077, [](uint32_t i) { EXPECT_LT(ConstEffectGet(EffectId{i}).id, EFFECT_NONE); }},
        {"ConstAura", 44, [](uint32_t i) { EXPECT_LT(ConstAuraGet(i).id, AURA_COUNT); }},
        {"ConstNpcBang", 8, [](uint32_t i) { EXPECT_LT(ConstNpcBangGet(i).id, NPC_MARK_COUNT); }},
        {"ConstGlow", 11, [](uint32_t i) { EXPECT_LT(ConstGlowGet(i).id, GLOW_COUNT); }},
        {"ConstStreak", 12, [](uint32_t i) { EXPECT_GE(ConstStreakGet(i).duration, 0); }},
        {"ConstCostume", 24, [](uint32_t i) { ConstCostumeGetAura(i ? i : 1); }},
        {"ConstCostume heads", 60, [](uint32_t i) { ConstHeadCostumeGetFile(i ? i : 1, 0); }},
        {"ConstAttrib", 51,
         [](uint32_t i) { EXPECT_LE(ConstAttribGetProfession(AttributeId{i}), ATTRIB_PROFESSION_NONE); }},
        {"ConstTitle", 48, [](uint32_t i) { EXPECT_LT(ConstTitleGet(TitleId{i}).id, TITLE_NONE); }},
        {"ConstHero", 38, [](uint32_t i) { EXPECT_LT(ConstHeroGet(HeroId{i}).id, HERO_NONE); }},
        {"ConstChar professions", 11, [](uint32_t i) { ConstCharGetProfessionName(ProfessionId{i}); }},
        {"ConstHero mercenaries", 8, [](uint32_t i) { EXPECT_LE(ConstHeroGetMercenary(i), HERO_NONE); }},
        {"ConstChar factions", 4, [](uint32_t i) { ConstCharGetFactionText(i); }},
        {"ConstChar name parts", 14, [](uint32_t i) { ConstCharGetFoeName(i); }},
        {"ConstItemColor", 14, [](uint32_t i) { ConstItemGetDyeRecord(i, 0); }},
        {"ConstItemColor sets", 50, [](uint32_t i) { ConstItemGetDyeRecord(0, i); }},
        {"ConstItem names", 549, [](uint32_t i) { ConstItemGetImprovementText(i); }},
        {"ConstItem kinds", 41, [](uint32_t i) { EXPECT_LE(ConstItemGetKind(i).order, 37u); }},
        {"ConstItem crafted", 1513, [](uint32_t i) { EXPECT_LE(ConstItemGet(i).materials.size(), 4u); }},
        {"ConstItem books", 33, [](uint32_t i) { EXPECT_LE(ConstItemGetBook(i).pages.size(), 18u); }},
        {"ConstItem outfits", 11, [](uint32_t i) { ConstItemGetOutfitPiece(1, ProfessionId{i}, 0); }},
        {"ConstStore", 100, [](uint32_t i) { EXPECT_LT(ConstStoreGet(i).entry, STORE_ENTRIES); }},
        {"ConstStore groups", 2, [](uint32_t i) { EXPECT_FALSE(ConstStoreGetGroup(i).empty()); }},
        {"ConstItemPvp", 340, [](uint32_t i) { EXPECT_LE(ConstItemPvpGetItem(i).modifiers.size(), 6u); }},
        {"ConstItemPvp unlocks", 390, [](uint32_t i) { EXPECT_LE(ConstItemPvpGetUnlock(i).modifiers.size(), 5u); }},
        {"ConstColor capes", 256, [](uint32_t i) { ConstColorDecodeCape(i); }},
        {"ConstColorSkin", 161, [](uint32_t i) { ConstColorSkinGetEntryFlags(i); }},
        {"ConstColorHair", 243, [](uint32_t i) { ConstColorHairGetEntryFlags(i); }},
        {"ConstChapter", 6, [](uint32_t i) { ConstChapterGetName(i); }},
        {"ConstEula", 7, [](uint32_t i) { EXPECT_LT(ConstEulaGet(i).region, EULA_REGIONS); }},
        {"ConstAccount", 131, [](uint32_t i) { ConstAccountGetFeatureText(i); }},
        {"ConstAccount promotions", 10, [](uint32_t i) { ConstAccountGetPromoHeadline(i, 0); }},
        {"ConstGuild", 15, [](uint32_t i) { EXPECT_GE(ConstGuildGetService(i).gold, 1000u); }},
        {"ConstFeat", 13, [](uint32_t i) { EXPECT_LT(ConstFeatGet(i).id, FEAT_COUNT); }},
        {"ConstObserve", 10, [](uint32_t i) { ConstObserveGetText(i); }},
        {"ConstTournament", 32, [](uint32_t i) { ConstTournamentGetText(i); }},
        {"ConstManifest", 3, [](uint32_t i) { EXPECT_FALSE(ConstManifestGet(i).empty()); }},
        {"ConstComposite kinds", 20,
         [](uint32_t i) { EXPECT_LE(ConstCompositeGetSlotOfKind(i), COMPOSITE_SLOT_NONE); }},
        {"ConstComposite textures", 6, [](uint32_t i) { ConstCompositeGetTextureFormat(i); }},
        {"ConstComposite slots", 8, [](uint32_t i) { ConstCompositeGetRects({}, 0, 0, i); }},
        {"ConstFont", 120, [](uint32_t i) { EXPECT_GT(ConstFontGet(i).size2, 0u); }},
        {"ConstTxtStyle", 15, [](uint32_t i) { EXPECT_TRUE(ConstTxtStyleGet(i).name); }},
        {"ConstTxtEmb", EMBEDDED_TEXTS, [](uint32_t i) { EXPECT_TRUE(ConstTxtEmbGet(i)); }},
        {"ConstText", 18, [](uint32_t i) { EXPECT_EQ(ConstTextGetLanguageFiles(i).size(), 99u); }},
        {"ConstTime weekdays", 7, [](uint32_t i) { ConstTimeGetWeekdayText(i, true); }},
        {"ConstTime months", 13, [](uint32_t i) { ConstTimeGetMonthText(i ? i : 1, true); }},
    };
    CheckRecorder checks;
    for (const auto& c : cases)
    {
        c.get(0);
        c.get(c.rows - 1);
        EXPECT_EQ(checks.Take(), 0u) << c.table << ": " << checks.Last();
        c.get(c.rows);
        EXPECT_EQ(checks.Take(), 1u) << c.table;
        c.get(0xFFFFFFFF);
        EXPECT_EQ(checks.Take(), 1u) << c.table;
    }
}

TEST(ConstMission, EveryMapIsOnOneWorldMap)
{
    constexpr size_t COUNTS[] = {362, 15, 168, 185, 123, 24};
    std::set<MapId> maps;
    for (uint32_t world = 0; world < MISSION_WORLD_COUNT; ++world)
    {
        const auto list = ConstMissionGetWorldMapList(world);
        EXPECT_EQ(list.size(), COUNTS[world]);
        for (const MapId map : list)
        {
            EXPECT_EQ(ConstMissionGet(map).worldMap, world) << "map " << IdNumber(map);
            EXPECT_TRUE(maps.insert(map).second) << "map " << IdNumber(map);
        }
    }
    EXPECT_EQ(maps.size(), MISSION_COUNT);
}

TEST(ConstMission, AccountsPlayTheChaptersThatTheyHave)
{
    EXPECT_EQ(MissionChapterMasks(0, 0).masks[0], 0x21u);
    EXPECT_EQ(MissionChapterMasks(0x20000, 0x2).masks[3], 0x35u);
    EXPECT_EQ(MissionChapterMasks(~0ull, ~0ull).masks[1], 0x3Fu);
    EXPECT_LT(MissionGetRedirectKind(true, 2), REDIRECT_NONE);
    EXPECT_EQ(MissionGetRedirectKind(true, 22), REDIRECT_NONE);
}

TEST(ConstWorld, HasTilesOnlyInsideItsGrids)
{
    CheckRecorder checks;
    ConstWorldMapGetFineTile(0, {15, 31});
    ConstWorldMapGetCoarseTile(6, {1, 3});
    EXPECT_EQ(ConstWorldMapGetMiddleTile(7, {999, 999}), nullptr);
    EXPECT_EQ(checks.Take(), 0u);
    EXPECT_EQ(ConstWorldMapGetFineTile(0, {16, 0}), nullptr);
    EXPECT_EQ(ConstWorldMapGetMiddleTile(0, {0, 8}), nullptr);
    EXPECT_EQ(ConstWorldMapGetCoarseTile(8, {0, 0}), nullptr);
    EXPECT_EQ(checks.Take(), 3u);
}

TEST(ConstComposite, KnowsWhereEachPieceIsDrawn)
{
    const auto rects = [](uint32_t profession, uint32_t sex, uint32_t texture, uint32_t slot)
    {
        const auto found = ConstCompositeGetRects(ProfessionId{profession}, sex, texture, slot);
        return std::vector(found.begin(), found.end());
    };
    using Rects = std::vector<CompositeRect>;
    EXPECT_EQ(rects(1, 0, 0, 3), (Rects{{256, 128, 512, 256}, {384, 0, 512, 128}}));
    EXPECT_EQ(rects(10, 0, 1, 5), (Rects{{0, 128, 256, 256}, {0, 256, 256, 512}}));
    EXPECT_EQ(rects(4, 0, 1, 0), Rects{});
    EXPECT_EQ(rects(4, 0, 1, 2), rects(4, 1, 1, 2));
    for (uint32_t profession = 0; profession < PROFESSION_COUNT; ++profession)
    {
        EXPECT_EQ(rects(profession, 1, 0, 7), Rects{});
        EXPECT_EQ(rects(profession, 1, 2, 7), (Rects{{0, 0, 256, 128}}));
        EXPECT_EQ(rects(profession, 0, 5, 7), (Rects{{0, 0, 0, 0}}));
    }
}

TEST(ConstEula, EventsChangeEveryWeek)
{
    constexpr uint32_t FIRST = 222660, WEEK = 10080;
    const auto at = [](uint32_t minute)
    {
        const uint64_t time = TimeSecondsToFileTime(minute * 60);
        return std::pair(ConstEulaGetWeeklyA(time), ConstEulaGetWeeklyB(time));
    };
    EXPECT_EQ(at(FIRST), std::pair(12u, 28u));
    EXPECT_EQ(at(FIRST + 9 * WEEK - 1).first, 128u);
    EXPECT_EQ(at(FIRST + 9 * WEEK), std::pair(12u, 92u));
}

TEST(ConstAccount, PromotionsHaveTextsOfTheirOwn)
{
    EXPECT_EQ(ConstAccountGetFeatureText(44), ConstAccountGetFeatureText(2));
    EXPECT_EQ(ConstAccountGetFeatureText(7), TEXT_NONE);
    const struct
    {
        uint32_t kind;
        TextId frame, title, headline, offer;
        uint32_t extra;
    } cases[] = {
        {0, TEXT_PROMO, TEXT_SPECIAL_OFFER, TEXT_SKILL_PACKS, TEXT_PROMO_FREE, 0},
        {78, TEXT_PROMO_2, TEXT_SPECIAL_OFFER_2, TEXT_SKILL_PACKS, TEXT_PROMO_FREE, 0},
        {79, TEXT_PROMO_3, TEXT_SPECIAL_OFFER, TEXT_GIFTS, TEXT_PROMO_FREE_GIFT, 345011},
        {81, TEXT_PROMO_3, TEXT_SPECIAL_OFFER, TEXT_SKILL_PACKS, TEXT_PROMO_FREE_LATER, 359267},
        {97, TEXT_PROMO_3, TEXT_SPECIAL_OFFER, TEXT_SKILL_PACKS, TEXT_PROMO_FREE, 0},
        {98, TEXT_PROMO, TEXT_SPECIAL_OFFER, TEXT_SKILL_PACKS, TEXT_PROMO_FREE, 0},
    };
    for (const auto& c : cases)
    {
        EXPECT_EQ(ConstAccountGetPromoFrame(c.kind), c.frame) << "kind " << c.kind;
        EXPECT_EQ(ConstAccountGetPromoTitle(c.kind), c.title) << "kind " << c.kind;
        EXPECT_EQ(ConstAccountGetPromoHeadline(7, c.kind), c.headline) << "kind " << c.kind;
        EXPECT_EQ(ConstAccountGetPromoOffer(7, c.kind), c.offer) << "kind " << c.kind;
        EXPECT_EQ(ConstAccountGetPromoExtra(c.kind), c.extra) << "kind " << c.kind;
    }
}

TEST(ConstGuild, TheFirstPartStandsForUnknownOnes)
{
    EXPECT_EQ(ConstGuildGetCapeShapeCount(), 9u);
    EXPECT_EQ(ConstGuildGetCapeShape(8).file2, FileId{170923});
    EXPECT_EQ(ConstGuildGetCapeShape(9).file, FileId{90043});
    EXPECT_EQ(ConstGuildGetEmblem(174), ConstGuildGetEmblem(0));
    EXPECT_EQ(ConstGuildGetCapeTrim(0xFFFFFFFF), ConstGuildGetCapeTrim(0));
}

TEST(ConstObserve, MatchCodesWithoutATextHaveNone)
{
    const std::pair<uint32_t, TextId> cases[] = {{0, TEXT_NONE},
                                                 {1, TEXT_MATCH_ARENA},
                                                 {13, TEXT_MATCH_COSTUMES},
                                                 {14, TEXT_MATCH_CHALLENGE},
                                                 {15, TEXT_MATCH_DAILY},
                                                 {24, TEXT_MATCH_TOURNAMENT_OF_ALLIANCES},
                                                 {25, TEXT_NONE},
                                                 {100, TEXT_MATCH_ANY},
                                                 {102, TEXT_MATCH_OF_GUILD},
                                                 {103, TEXT_NONE},
                                                 {0xFFFFFFFF, TEXT_NONE}};
    for (const auto& [code, text] : cases)
        EXPECT_EQ(ConstObserveGetMatchText(code), text) << "code " << code;
}

TEST(ConstCredits, ComeChapterByChapter)
{
    for (uint32_t category = 0; category < 7; ++category)
    {
        uint32_t cursor = 0;
        size_t rows = 0;
        while (const ConstCredits* row = ConstCreditsNextOfCategory(category, cursor))
        {
            EXPECT_EQ(row->category, category);
            ++rows;
        }
        EXPECT_EQ(rows > 0, category >= 2 && category <= 4) << "category " << category;
    }
}
