#include "Ui/Screens/Character/UiChOrder.h"

#include "Base/rtl/Str.h"
#include "Net/Client/GcApi.h"
#include "Platform/Pref/PrApi.h"
#include "Ui/Screens/Character/UiChSummary.h"

#include <algorithm>
#include <iterator>
#include <numeric>
#include <tuple>

namespace
{
bool IsBefore(const GcCharacterSummary& a, const GcCharacterSummary& b)
{
    return StrCompareW(a.name, b.name) < 0;
}

// Characters for matches, then the others, then those whose summary nobody can read.
uint32_t KindOf(const GcCharacterSummary& character)
{
    const std::optional<UiChLoaded> summary = UiChSummaryLoad(UiChSummaryRecord(character));
    if (!summary || summary->isOlder)
        return 2;
    return summary->isPvp ? 0 : 1;
}

// Where a name stands, or would stand, in the list by name.
size_t PlaceByName(const char16_t* name)
{
    return static_cast<size_t>(std::ranges::count_if(UiChOrderCollect(), [&](const GcCharacterSummary& character)
                                                     { return StrCompareW(character.name, name) < 0; }));
}

std::vector<uint8_t> ReadOrder()
{
    return UiChOrderUnpack(PrGetString(PR_STRING_SLOT_ORDER));
}
void WriteOrder(std::span<const uint8_t> bytes)
{
    PrSetString(PR_STRING_SLOT_ORDER, UiChOrderPack(bytes).c_str());
}
}

std::vector<GcCharacterSummary> UiChOrderCollect()
{
    std::vector<GcCharacterSummary> characters;
    GcCharacterSummary character;
    for (uint32_t i = 0; GcGetCharacter(i, &character) && characters.size() < UI_CH_MOST_SLOTS; ++i)
        if (!character.flag && character.name[0])
            characters.push_back(character);
    std::ranges::sort(characters, IsBefore);
    return characters;
}

std::vector<GcCharacterSummary> UiChOrderList(UiChSort sort, uint32_t slots)
{
    std::vector<GcCharacterSummary> characters = UiChOrderCollect();
    const auto count = static_cast<uint32_t>(characters.size());
    slots = std::clamp(slots, count, UI_CH_MOST_SLOTS);
    if (sort == UiChSort::BY_HAND)
    {
        std::vector<uint8_t> bytes = ReadOrder();
        const std::vector<uint32_t> places = UiChOrderPlace(bytes, count, slots);
        WriteOrder(bytes);
        std::vector<GcCharacterSummary> list(slots);
        for (uint32_t i = 0; i < count; ++i)
            list[places[i]] = characters[i];
        return list;
    }
    if (sort == UiChSort::PVP_FIRST)
        std::ranges::stable_sort(characters, {}, KindOf);
    characters.resize(slots);
    return characters;
}

void UiChOrderInsert(const char16_t* name, uint32_t slot)
{
    std::vector<uint8_t> bytes = ReadOrder();
    const size_t place = std::min(PlaceByName(name), bytes.size());
    bytes.insert(bytes.begin() + static_cast<ptrdiff_t>(place),
                 static_cast<uint8_t>(std::min(slot, UI_CH_MOST_SLOTS - 1) + 1));
    WriteOrder(bytes);
}

void UiChOrderRemove(const char16_t* name)
{
    std::vector<uint8_t> bytes = ReadOrder();
    if (const size_t place = PlaceByName(name); place < bytes.size())
        bytes.erase(bytes.begin() + static_cast<ptrdiff_t>(place));
    WriteOrder(bytes);
}

void UiChOrderRename(const char16_t* oldName, const char16_t* newName)
{
    // The account knows the character by one of the two names; the other characters count alike for both.
    std::vector<uint8_t> bytes = ReadOrder();
    const std::vector<GcCharacterSummary> characters = UiChOrderCollect();
    const auto placeOf = [&](const char16_t* name)
    {
        return std::ranges::count_if(characters,
                                     [&](const GcCharacterSummary& other) {
                                         return StrCompareW(other.name, oldName) && StrCompareW(other.name, newName) &&
                                                StrCompareW(other.name, name) < 0;
                                     });
    };
    const ptrdiff_t from = placeOf(oldName), to = placeOf(newName);
    if (std::max(from, to) >= std::ssize(bytes))
        return;
    const uint8_t byte = bytes[static_cast<size_t>(from)];
    bytes.erase(bytes.begin() + from);
    bytes.insert(bytes.begin() + to, byte);
    WriteOrder(bytes);
}

std::vector<uint32_t> UiChOrderPlace(std::vector<uint8_t>& bytes, uint32_t characters, uint32_t slots)
{
    constexpr uint32_t NOWHERE = ~0u;
    std::vector<uint32_t> places(characters, NOWHERE);
    std::vector<bool> isTaken(slots);
    for (uint32_t i = 0; i < characters && i < bytes.size(); ++i)
    {
        const uint32_t place = bytes[i] - 1u;
        if (place >= slots || isTaken[place])
            continue;
        isTaken[place] = true;
        places[i] = place;
    }
    for (uint32_t& place : places)
        if (place == NOWHERE)
        {
            const auto free = std::ranges::find(isTaken, false);
            *free = true;
            place = static_cast<uint32_t>(free - isTaken.begin());
        }
    bytes.clear();
    std::ranges::transform(places, std::back_inserter(bytes),
                           [](uint32_t place) { return static_cast<uint8_t>(place + 1); });
    return places;
}

// Two bytes in each character of the text; 0 ends it.
std::vector<uint8_t> UiChOrderUnpack(const char16_t* text)
{
    std::vector<uint8_t> bytes;
    for (; *text; ++text)
        for (const char16_t byte : {static_cast<char16_t>(*text & 0xFF), static_cast<char16_t>(*text >> 8)})
            if (byte)
                bytes.push_back(static_cast<uint8_t>(byte));
    return bytes;
}

std::u16string UiChOrderPack(std::span<const uint8_t> bytes)
{
    std::u16string text((bytes.size() + 1) / 2, u'\0');
    for (size_t i = 0; i < bytes.size(); ++i)
        text[i / 2] = static_cast<char16_t>(text[i / 2] | bytes[i] << (i % 2 ? 8 : 0));
    return text;
}
