// Items of a list put in order beside their names alone.

#include "Support/Figure.h"
#include "Ui/BareControls/CtlFrameList.h"
#include "Ui/BareControls/CtlTextSelectable.h"
#include "Ui/Frame/FrInt.h"

#include <random>
#include <string>

BENCH(SortedItems)
{
    constexpr uint32_t ITEMS = 2000;
    FrCreateRoot();
    const FrameId list = FrCreate(FR_ROOT, {.proc = &CtlFrameListProc});
    FrSendMessage(list, CtlFrameListOrderMsg{CtlTextSelectableCompareFrames});
    std::mt19937 random(1);
    std::vector<FrameId> items;
    std::vector<std::u16string> names;
    for (uint32_t i = 0; i < ITEMS; ++i)
    {
        static constexpr std::u16string_view WORDS[] = {u"Traveller ", u"Guard ", u"Merchant of the valley ", u"Owl "};
        std::u16string& name = names.emplace_back(WORDS[random() % std::size(WORDS)]);
        for (const char digit : std::to_string(random() % ITEMS))
            name += static_cast<char16_t>(digit);
        items.push_back(CtlFrameListAddItem(list, {.id = i, .proc = &CtlTextSelectableProc}));
        FrSendMessage(items.back(), CtlTextSelectablePlainMsg{name.c_str()});
    }

    // Both begin with the order in which the names came.
    const auto ours = [&]
    {
        for (const FrameId item : items)
            FrMoveInSiblings(item, FrPlace::BEFORE);
        FrSendMessage(list, CtlFrameListSortMsg{});
    };
    std::vector<const char16_t*> sorted;
    const auto rival = [&]
    {
        sorted.clear();
        for (const std::u16string& name : names)
            sorted.push_back(name.c_str());
        std::ranges::stable_sort(sorted, [](const char16_t* a, const char16_t* b)
                                 { return CtlTextSelectableNaturalCompare(a, b) < 0; });
    };
    ours();
    rival();
    FrameId item = FrGetRelative(list, FrRelative::FIRST);
    for (const std::u16string_view name : sorted)
    {
        Require(CtlTextSelectableGetText(item) == name, "both orders are the same");
        item = FrGetRelative(list, FrRelative::NEXT, item);
    }
    CompareSpeed("2,000 items sorted by name, against std::stable_sort of the names", 0.25, ours, rival);
    FrDestroyRoot();
}
