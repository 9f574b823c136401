#include "Ui/Screens/Character/UiChOrder.h"

#include "Base/rtl/Str.h"
#include "GameControls/PlayFixture.h"
#include "Ui/Screens/Character/UiChSummary.h"

#include <algorithm>
#include <map>
#include <random>

namespace
{
using UiChOrderTest = PlayTest;
using Places = std::map<std::u16string, uint32_t>;

Places ListByHand(uint32_t slots)
{
    Places places;
    const std::vector<GcCharacterSummary> list = UiChOrderList(UiChSort::BY_HAND, slots);
    for (uint32_t i = 0; i < list.size(); ++i)
        if (list[i].name[0])
            places[list[i].name] = i;
    return places;
}

void Forget(const char16_t* name)
{
    Array<GcCharacterSummary>& all = GcGetAccount().characters;
    for (uint32_t i = 0; i < all.Count(); ++i)
        if (!StrCompareW(all[i].name, name))
            return all.Remove(i);
}
}

// Whoever comes, goes or gets another name leaves all others where they are.
TEST_F(UiChOrderTest, MovesNobodyWhoWasNotTold)
{
    constexpr uint32_t SLOTS = 12;
    GcGetAccount().characters.Clear();
    PrSetString(PR_STRING_SLOT_ORDER, u"");
    std::mt19937 random(5);
    Places expected;
    for (int step = 0; step < 2000; ++step)
    {
        const std::u16string name = {u'A', static_cast<char16_t>(u'a' + random() % 26),
                                     static_cast<char16_t>(u'a' + random() % 26)};
        const uint32_t deed = random() % 3;
        if (deed == 0 && expected.size() < SLOTS && !expected.contains(name))
        {
            uint32_t slot = random() % SLOTS;
            while (std::ranges::any_of(expected, [&](const auto& one) { return one.second == slot; }))
                slot = (slot + 1) % SLOTS;
            GcAccountAddCharacter(name.c_str());
            UiChOrderInsert(name.c_str(), slot);
            expected[name] = slot;
        }
        if (expected.empty() || deed == 0)
            continue;
        auto one = expected.begin();
        std::advance(one, random() % expected.size());
        const std::u16string before = one->first;
        const uint32_t slot = one->second;
        if (deed == 1)
        {
            Forget(before.c_str());
            UiChOrderRemove(before.c_str());
            expected.erase(one);
        }
        else if (!expected.contains(name))
        {
            StrCopyW(GcAccountFindCharacter(before.c_str())->name, name.c_str(), GC_CHARACTER_NAME_SIZE);
            UiChOrderRename(before.c_str(), name.c_str());
            expected.erase(one);
            expected[name] = slot;
        }
        ASSERT_EQ(ListByHand(SLOTS), expected) << step;
    }
    GcGetAccount().characters.Clear();
}

TEST_F(UiChOrderTest, MendsWhatDoesNotFit)
{
    struct
    {
        std::vector<uint8_t> bytes;
        std::vector<uint32_t> places;
    } const cases[] = {{{}, {0, 1, 2}},
                       {{3, 1, 2}, {2, 0, 1}},
                       {{2, 2, 1}, {1, 2, 0}},
                       {{200, 1}, {1, 0, 2}},
                       {{1, 2, 3, 4, 5}, {0, 1, 2}}};
    for (const auto& c : cases)
    {
        std::vector<uint8_t> bytes = c.bytes;
        EXPECT_EQ(UiChOrderPlace(bytes, 3, 4), c.places);
        EXPECT_EQ(UiChOrderUnpack(UiChOrderPack(bytes).c_str()), bytes);
        EXPECT_EQ(UiChOrderPlace(bytes, 3, 4), c.places);     // and stay so
    }
}

TEST_F(UiChOrderTest, PutsThoseForMatchesFirstAndUnreadableOnesLast)
{
    GcGetAccount().characters.Clear();
    const auto add = [](const char16_t* name, bool isPvp)
    {
        CharSummary summary = UiChSummaryReset(MapId{1});
        summary.isPvp = isPvp;
        Array<uint8_t> record;
        CharSummaryWrite(summary, record);
        GcCharacterSummary& character = *GcAccountAddCharacter(name);
        character.size = record.Count();
        std::copy_n(record.Data(), record.Count(), character.data);
    };
    GcAccountAddCharacter(u"Aldo")->size = ~0u;
    add(u"Bert", false);
    GcAccountAddCharacter(u"Carl")->size = ~0u;
    add(u"Dora", true);
    add(u"Emma", false);
    add(u"Fred", true);
    std::u16string order;
    for (const GcCharacterSummary& one : UiChOrderList(UiChSort::PVP_FIRST, 6))
        order += one.name[0];
    EXPECT_EQ(order, u"DFBEAC");
    GcGetAccount().characters.Clear();
}
