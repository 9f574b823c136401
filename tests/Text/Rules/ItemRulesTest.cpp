#include "../Const/CodedText.h"
#include "Text/Const/ConstItem.h"
#include "Text/Const/ConstItemPvp.h"
#include "Text/Const/ConstStore.h"
#include "Text/LangApi.h"
#include "Text/Rules/ItemName.h"
#include "Text/TextFixture.h"
#include "Text/TextNames.h"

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

CodedText Join(std::initializer_list<CodedText> texts)
{
    CodedText all;
    for (const CodedText text : texts)
        all = all ? TextConcat(all, text) : text;
    return all;
}
}

class ItemName : public TextTest
{
protected:
    static constexpr TextId SWORD{5000};

    ItemNames Build(std::initializer_list<uint32_t> modifiers, ItemNameRequest request = {})
    {
        m_modifiers = modifiers;
        if (!request.baseName)
            request.baseName = SWORD;
        request.modifiers = m_modifiers;
        return ItemNameBuild(request);
    }

private:
    std::vector<uint32_t> m_modifiers;
};

TEST_F(ItemName, JoinNameQuantityAndImprovements)
{
    const TextId prefix = ConstItemGetImprovementText(20);
    const TextId suffix = ConstItemGetImprovementText(40);

    ItemNames names = Build({});
    EXPECT_EQ(Told(names.name), Told(SWORD));
    EXPECT_EQ(names.description, nullptr);

    names = Build({PREFIX | GROUP_END}, {.quantity = 5});
    EXPECT_EQ(Told(names.name), Told({TEXT_ITEMS_PREFIX, Num1(5), Str1(SWORD), Str2(prefix)}));
    EXPECT_EQ(Told(names.singleName), Told({TEXT_ITEM_PREFIX, Str1(SWORD), Str2(prefix)}));

    names =
        Build({PREFIX | GROUP_END, SUFFIX | GROUP_END, SUFFIX + 2}, {.options = ITEM_NAME_COLORED, .flags = ITEM_RARE});
    EXPECT_EQ(Told(names.name),
              Told({TEXT_COLOR_RARE, Str1({TEXT_ITEM_PREFIX_SUFFIX, Str1(SWORD), Str2(prefix), Str3(suffix)})}));
    names = Build({PREFIX, SUFFIX}, {.options = ITEM_NAME_BARE});
    EXPECT_EQ(Told(names.name), Told(SWORD));
    names = Build({}, {.type = ITEM_TYPE_GOLD, .value = 70});
    EXPECT_EQ(Told(names.name), Told({TEXT_ITEMS, Num1(70), Str1(SWORD)}));
}

TEST_F(ItemName, TellWhatModifiersDo)
{
    const TextId inscription = ConstItemGetInscriptionText(1);
    const struct
    {
        std::initializer_list<uint32_t> modifiers;
        ItemNameRequest request;
        std::initializer_list<CodedText> lines;
    } cases[] = {
        {{Word(4), Word(563, 2)},
         {},
         {{TEXT_STAT_MORE, Str1(TEXT_STAT_REGENERATION), Num1(2)}, {TEXT_CONDITION, Str1(TEXT_WHILE_CURSED)}}},
        {{Word(563, 0x3FF)}, {}, {{TEXT_STAT_LESS, Str1(TEXT_STAT_REGENERATION), Num1(1)}}},
        {{Word(3), Word(4), Word(541, 15)},
         {},
         {{TEXT_STAT_MORE_PERCENT, Str1(TEXT_STAT_DAMAGE), Num1(15)},
          {TEXT_CONDITION, Str1(Join({TEXT_WHILE_BLESSED, TEXT_LIST_COMMA, TEXT_WHILE_CURSED}))}}},
        {{Word(4) | GROUP_END, Word(541, 15)},
         {},
         {{TEXT_STAT_MORE_PERCENT, Str1(TEXT_STAT_DAMAGE), Num1(15)}}},     // of another group
        {{Word(541, 15) | 1 << 18, 0xC0000000}, {}, {}},
        {{INSCRIPTION, INSCRIPTION + 2}, {}, {{TEXT_INSCRIPTION, Str1(inscription)}}},
        {{Word(573, 40, 20)},
         {},
         {{TEXT_STAT_RANGE, Str1(TEXT_STAT_ARMOR), Num1(20), Num2(40)},
          {TEXT_CONDITION, Str1(TEXT_AGAINST_PHYSICAL_DAMAGE)}}},
        {{Word(582, 22, 15)}, {}, {{TEXT_STAT_RANGE, Str1(TEXT_STAT_DAMAGE), Num1(15), Num2(22)}}},
        {{Word(573, 40, 20)},
         {.level = 10},
         {{TEXT_STAT_IS_NUMBER, Str1(TEXT_STAT_ARMOR), Num1(30)},
          {TEXT_CONDITION, Str1(TEXT_AGAINST_PHYSICAL_DAMAGE)}}},
        {{Word(573, 10, 20)},
         {.level = 20},
         {{TEXT_STAT_IS_NUMBER, Str1(TEXT_STAT_ARMOR), Num1(10)},
          {TEXT_CONDITION, Str1(TEXT_AGAINST_PHYSICAL_DAMAGE)}}},
        {{Word(620, 0, 5)}, {.type = ITEM_TYPE_COAT}, {{TEXT_STAT_MORE, Str1(TEXT_STAT_HEALTH), Num1(15)}}},
        {{Word(590) | 0x21}, {.type = ITEM_TYPE_DYE}, {TEXT_PLAIN_DYE, TEXT_LIST_COMMA, TEXT_BLUE_DYE}},
        {{Word(603, 24)}, {.type = ITEM_TYPE_UPGRADE}, {{TEXT_ONLY_FOR, Str1(TEXT_SHIELD)}}},
        {{Word(606, 2)}, {.type = ITEM_TYPE_KIT, .options = ITEM_NAME_USE_HINT}, {TEXT_HINT_USE_ON}},
        {{Word(606, 7)}, {.type = ITEM_TYPE_KIT, .options = ITEM_NAME_USE_HINT}, {TEXT_HINT_OPEN}},
        {{Word(606, 3)}, {.type = ITEM_TYPE_KIT, .options = ITEM_NAME_KIND}, {TEXT_KIND_KIT_FOR_MATERIALS}},
        {{Word(648, 0, 4)},
         {.type = ITEM_TYPE_MATERIAL, .options = ITEM_NAME_KIND, .flags = ITEM_RARE},
         {TEXT_KIND_PAGE}},
        {{Word(615, 5)},
         {.type = ITEM_TYPE_BAG, .options = ITEM_NAME_KIND},
         {TEXT_KIND_BAG, TEXT_LINE_BREAK, {TEXT_STAT_IS_NUMBER, Str1(TEXT_STAT_PLACES), Num1(5)}}},
        {{}, {.type = ITEM_TYPE_TROPHY, .options = ITEM_NAME_USE_HINT, .flags = ITEM_USABLE}, {TEXT_HINT_USE_THERE}},
        {{},
         {.options = ITEM_NAME_VALUE, .flags = ITEM_HAS_VALUE, .value = 1500},
         {{TEXT_STAT_OF_ITEM, Str1(TEXT_STAT_VALUE), Str2({TEXT_PRICE_LONG, Num1(1), Num2(500)})}}},
        {{Word(541, 15)}, {.type = ITEM_TYPE_WRECK, .options = ITEM_NAME_KIND}, {TEXT_KIND_SALVAGE}},
        // Words that make no sense say nothing.
        {{Word(1, 51), Word(14, 1023), Word(8, 12), Word(589, 1023), Word(603, 999), Word(999), Word(578),
          Word(569, 1, 255)},
         {},
         {}},
    };
    for (const auto& c : cases)
        EXPECT_EQ(Told(Build(c.modifiers, c.request).description), Told(Join(c.lines)));
}

TEST_F(ItemName, ListTheStepsOfGrowingArmor)
{
    const std::string lines = Told(Build({Word(622, 7)}).description);
    for (const uint32_t step : {1, 3, 5})
        EXPECT_NE(lines.find(Told({TEXT_WHILE_COMMANDING, Num1(step)})), std::string::npos) << lines;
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
        const ItemNames names = ItemNameBuild({.baseName = item.name,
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
    const ItemNames names = Build({PREFIX}, {.baseName = CodedText(deepest.c_str()), .options = ITEM_NAME_COLORED});
    EXPECT_NE(std::u16string(names.name).find(deepest), std::u16string::npos);
}

TEST_F(ItemName, SplitPricesIntoThousands)
{
    EXPECT_EQ(Told(ItemNameFormatPrice(999, true)), Told({TEXT_PRICE_GOLD, Num1(999)}));
    EXPECT_EQ(Told(ItemNameFormatPrice(2000, true)), Told({TEXT_PRICE_PLATINUM, Num1(2)}));
    EXPECT_EQ(Told(ItemNameFormatPrice(1500, true)), Told({TEXT_PRICE_LONG, Num1(1), Num2(500)}));
    EXPECT_EQ(Told(ItemNameFormatPrice(1500, false)), Told({TEXT_PRICE_SHORT, Num1(1), Num2(500)}));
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
