#include "../Const/CodedText.h"
#include "Text/Const/ConstItem.h"
#include "Text/Const/ConstItemPvp.h"
#include "Text/Const/ConstStore.h"
#include "Text/LangApi.h"
#include "Text/Rules/ItemName.h"
#include "Text/TextFixture.h"

namespace
{
constexpr uint32_t GROUP_END = 1 << 19;
constexpr uint32_t Word(uint32_t id, uint32_t a = 0, uint32_t b = 0)
{
    return id << 20 | a << 8 | b;
}
constexpr uint32_t PREFIX = Word(7) | 20 << 1;
constexpr uint32_t SUFFIX = Word(7) | 40 << 1 | 1;
constexpr uint32_t INSCRIPTION = Word(7) | 1 << 17 | 1 << 1;

// A text with its whole line: coded strings may follow one another.
std::string All(const char16_t* coded)
{
    std::string text;
    while (coded && *coded)
    {
        text += (text.empty() ? "" : " | ") + CodedTextToString(coded);
        if (*coded)
            ++coded;     // the word that joins
    }
    return text;
}
}

class ItemName : public TextTest
{
protected:
    ItemNames Build(std::initializer_list<uint32_t> modifiers, ItemNameRequest request = {})
    {
        m_modifiers = modifiers;
        if (!request.baseName)
            request.baseName = TextEncodeString(5000);
        request.modifiers = m_modifiers;
        return ItemNameBuild(request);
    }

private:
    std::vector<uint32_t> m_modifiers;
};

TEST_F(ItemName, JoinNameQuantityAndImprovements)
{
    const std::string prefix = std::to_string(ConstItemGetNameText1(20));
    const std::string suffix = std::to_string(ConstItemGetNameText1(40));

    ItemNames names = Build({});
    EXPECT_EQ(All(names.name), "5000");
    EXPECT_EQ(names.description, nullptr);

    names = Build({PREFIX | GROUP_END}, {.quantity = 5});
    EXPECT_EQ(All(names.name), "2358 (1: 5, 10: 5000, 11: " + prefix + ")");
    EXPECT_EQ(All(names.singleName), "2352 (10: 5000, 11: " + prefix + ")");

    names =
        Build({PREFIX | GROUP_END, SUFFIX | GROUP_END, SUFFIX + 2}, {.options = ITEM_NAME_COLORED, .flags = ITEM_RARE});
    EXPECT_EQ(All(names.name), "2368 (10: 2353 (10: 5000, 11: " + prefix + ", 12: " + suffix + "))");
    names = Build({PREFIX, SUFFIX}, {.options = ITEM_NAME_BARE});
    EXPECT_EQ(All(names.name), "5000");
    names = Build({}, {.type = ITEM_TYPE_GOLD, .value = 70});
    EXPECT_EQ(All(names.name), "2357 (1: 70, 10: 5000)");
}

TEST_F(ItemName, TellWhatModifiersDo)
{
    const std::string inscription = std::to_string(ConstItemGetNameText2(1));
    const struct
    {
        std::initializer_list<uint32_t> modifiers;
        ItemNameRequest request;
        std::string description;
    } cases[] = {
        {{Word(4), Word(563, 2)}, {}, "2436 (10: 2069, 1: 2) | 2472 (10: 2480)"},
        {{Word(563, 0x3FF)}, {}, "2430 (10: 2069, 1: 1)"},
        {{Word(3), Word(4), Word(541, 15)}, {}, "2437 (10: 2374, 1: 15) | 2472 (10: 2477 | 2475 | 2480)"},
        {{Word(4) | GROUP_END, Word(541, 15)}, {}, "2437 (10: 2374, 1: 15)"},     // of another group
        {{Word(541, 15) | 1 << 18, 0xC0000000}, {}, ""},
        {{INSCRIPTION, INSCRIPTION + 2}, {}, "56261 (10: " + inscription + ")"},
        {{Word(573, 40, 20)}, {}, "2440 (10: 2372, 1: 20, 2: 40) | 2472 (10: 51163)"},
        {{Word(582, 22, 15)}, {}, "2440 (10: 2374, 1: 15, 2: 22)"},
        {{Word(573, 40, 20)}, {.level = 10}, "2438 (10: 2372, 1: 30) | 2472 (10: 51163)"},
        {{Word(573, 10, 20)}, {.level = 20}, "2438 (10: 2372, 1: 10) | 2472 (10: 51163)"},
        {{Word(620, 0, 5)}, {.type = ITEM_TYPE_COAT}, "2436 (10: 2383, 1: 15)"},
        {{Word(590) | 0x21}, {.type = ITEM_TYPE_DYE}, "2157 | 2475 | 2158"},
        {{Word(603, 24)}, {.type = ITEM_TYPE_UPGRADE}, "37404 (10: 37316)"},
        {{},
         {.options = ITEM_NAME_VALUE, .flags = ITEM_HAS_VALUE, .value = 1500},
         "2442 (10: 2393, 11: 2500 (1: 1, 2: 500))"},
        {{Word(541, 15)}, {.type = ITEM_TYPE_WRECK, .options = ITEM_NAME_KIND}, "2461"},
        // Words that make no sense say nothing.
        {{Word(1, 51), Word(14, 1023), Word(8, 12), Word(589, 1023), Word(603, 999), Word(999), Word(578),
          Word(569, 1, 255)},
         {},
         ""},
    };
    for (const auto& c : cases)
        EXPECT_EQ(All(Build(c.modifiers, c.request).description), c.description);
}

TEST_F(ItemName, ListTheStepsOfGrowingArmor)
{
    const std::string lines = All(Build({Word(622, 7)}).description);
    for (const char* step : {"27726 (1: 1)", "27726 (1: 3)", "27726 (1: 5)"})
        EXPECT_NE(lines.find(step), std::string::npos) << lines;
}

// Every item that the tables offer has a name and tells something, and all of it can be decoded.
TEST_F(ItemName, OfMatchesAreWhole)
{
    uint32_t items = 0;
    for (uint32_t row = 0; row < PVP_ITEMS; ++row)
    {
        const ConstPvpItem& item = ConstItemPvpGetItem(row);
        if (!item.valid)
            continue;
        ++items;
        const ItemNames names = ItemNameBuild({.baseName = TextEncodeString(item.name),
                                               .type = item.type,
                                               .options = ~0u,
                                               .flags = item.flags,
                                               .modifiers = item.modifiers});
        EXPECT_TRUE(TextIsCoded(names.name)) << row;
        EXPECT_TRUE(TextIsCoded(names.description)) << row;
        TextReleaseScratch();
    }
    EXPECT_GT(items, 200u);
}

// A server may nest a name as deeply as it is allowed to, and there must still be room for what goes around it.
TEST_F(ItemName, TakeEveryNameThatIsACodedString)
{
    std::u16string deepest = u"\x105";
    for (std::u16string deeper = deepest; TextIsCoded(deeper.c_str()); deeper = u"\x105\x10A" + deepest + u"\x1")
        deepest = deeper;
    const ItemNames names = Build({PREFIX}, {.baseName = deepest.c_str(), .options = ITEM_NAME_COLORED});
    EXPECT_NE(std::u16string(names.name).find(deepest), std::u16string::npos);
}

TEST_F(ItemName, SplitPricesIntoThousands)
{
    EXPECT_EQ(Told(ItemNameFormatPrice(999, true)), "2498 (1: 999)");
    EXPECT_EQ(Told(ItemNameFormatPrice(2000, true)), "2499 (1: 2)");
    EXPECT_EQ(Told(ItemNameFormatPrice(1500, true)), "2500 (1: 1, 2: 500)");
    EXPECT_EQ(Told(ItemNameFormatPrice(1500, false)), "2501 (1: 1, 2: 500)");
}

TEST(ItemType, BelongsToGroups)
{
    const struct
    {
        uint32_t wanted, type;
        bool matches;
    } cases[] = {{38, 2, true}, {40, 2, true}, {0, 4, true},   {0, 2, false},
                 {2, 5, false}, {5, 5, true},  {38, 99, false}};
    for (const auto& c : cases)
        EXPECT_EQ(ItemTypeMatches(c.wanted, c.type), c.matches) << c.wanted << " " << c.type;
    EXPECT_EQ(ItemTypeGetSlotMask(4), 32u);
    EXPECT_EQ(ItemTypeGetSlotMask(8), 0u);
    EXPECT_EQ(ItemTypeGetSlot(1000), ITEM_SLOT_NONE);
}

TEST(ItemType, DecidesWhichImprovementsFit)
{
    const struct
    {
        uint32_t upgrade, type, flags;
        bool strict, fits;
    } cases[] = {
        {ITEM_UPGRADE_PREFIX, 2, 0, true, true},
        {ITEM_UPGRADE_PREFIX, 2, 0x42, true, false},
        {ITEM_UPGRADE_PREFIX, 2, 0x42, false, true},
        {ITEM_UPGRADE_PREFIX, 2, 0x4000, false, false},
        {ITEM_UPGRADE_SUFFIX, 24, 0, true, false},
        {ITEM_UPGRADE_SUFFIX, 24, 0x400, true, true},
        {ITEM_UPGRADE_INSCRIPTION, 24, 0, false, false},
        {ITEM_UPGRADE_INSCRIPTION, 24, ITEM_TAKES_INSCRIPTION, false, true},
        {ITEM_UPGRADE_PREFIX | ITEM_UPGRADE_SUFFIX, 2, 0, false, false},
        {ITEM_UPGRADE_PREFIX, 11, 0, false, false},
    };
    for (const auto& c : cases)
        EXPECT_EQ(ItemTypeFitsUpgrade(c.upgrade, c.type, c.flags, c.strict), c.fits) << c.upgrade << " " << c.type;
}

TEST(ConstStore, ListsItsEntriesByCategoryAndRegion)
{
    ASSERT_EQ(ConstStoreGetGroupCount(), 2u);
    EXPECT_EQ(ConstStoreGetGroup(0).size(), 36u);
    EXPECT_EQ(ConstStoreGetGroup(0)[0], 33u);
    EXPECT_EQ(ConstStoreGetGroup(0)[24], 0u);
    EXPECT_EQ(ConstStoreGetRegion(2, LANGUAGE_ITALIAN), 4u);
    EXPECT_EQ(ConstStoreGetRegion(2, LANGUAGE_ENGLISH), 2u);
    EXPECT_EQ(ConstStoreGetRegion(1, LANGUAGE_ITALIAN), 1u);
}
