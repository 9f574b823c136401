// Items of a list put in order beside their names alone.

#include "Engine/Controls/CtlFrameList.h"
#include "Engine/Controls/CtlTextSelectable.h"
#include "Support/Figure.h"
#include "Ui/Frame/FrInt.h"

#include <random>
#include <string>

namespace
{
constexpr uint32_t ITEMS = 2000;

// Mixes them.
bool ComesLater(FrameId a, FrameId b)
{
    return FrGetUserValue(a) > FrGetUserValue(b);
}

struct Name
{
    std::u16string text;
    uint32_t place;
};
}

BENCH(SortedItems)
{
    FrCreateRoot();
    const FrameId list = FrCreate(FR_ROOT, {.proc = &CtlFrameListProc});
    std::mt19937 random(1);
    std::vector<Name> names;
    for (uint32_t i = 0; i < ITEMS; ++i)
    {
        static constexpr std::u16string_view WORDS[] = {u"Traveller ", u"Guard ", u"Merchant of the valley ", u"Owl "};
        std::u16string text(WORDS[random() % std::size(WORDS)]);
        for (const char digit : std::to_string(random() % ITEMS))
            text += static_cast<char16_t>(digit);
        names.push_back({text, static_cast<uint32_t>(random())});
        const FrameId item = CtlFrameListAddItem(list, {.id = i, .proc = &CtlTextSelectableProc});
        FrSendMessage(item, CtlTextSelectablePlainMsg{text.c_str()});
        FrSetUserValue(item, names.back().place);
    }

    const auto ours = [&]
    {
        FrSendMessage(list, CtlFrameListOrderMsg{ComesLater});
        FrSendMessage(list, CtlFrameListOrderMsg{CtlTextSelectableCompareFrames});
    };
    const auto rival = [&]
    {
        std::ranges::stable_sort(names, {}, &Name::place);
        std::ranges::stable_sort(names, [](const Name& a, const Name& b)
                                 { return CtlTextSelectableNaturalCompare(a.text.c_str(), b.text.c_str()) < 0; });
    };
    ours();
    rival();
    FrameId item = FrGetRelative(list, FrRelative::FIRST);
    for (const Name& name : names)
    {
        Require(CtlTextSelectableGetText(item) == name.text, "both orders are the same");
        item = FrGetRelative(list, FrRelative::NEXT, item);
    }
    CompareSpeed("2,000 items sorted by name, against std::stable_sort of the names", 0.25, ours, rival);
    FrDestroyRoot();
}
