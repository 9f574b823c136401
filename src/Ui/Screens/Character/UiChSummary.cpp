#include "Ui/Screens/Character/UiChSummary.h"

#include "Base/rtl/ByteReader.h"
#include "Net/Client/GcApi.h"
#include "Text/Rules/CharData.h"

#include <algorithm>

namespace
{
constexpr size_t NEW_RECORD = 8;     // of a character that has only been created

bool IsSameLook(const CharSummary& a, const CharSummary& b)
{
    return a.isPvp == b.isPvp && a.character == b.character && a.level == b.level && a.chapter == b.chapter &&
           a.secondProfession == b.secondProfession && a.showsAll == b.showsAll && a.itemCount == b.itemCount &&
           std::equal(a.items, a.items + std::min(a.itemCount, SUMMARY_ITEMS), b.items);
}
bool IsSamePlace(const CharSummary& a, const CharSummary& b)
{
    return a.map == b.map && a.missionWord == b.missionWord && std::ranges::equal(a.guildKey, b.guildKey);
}
bool IsPlaceKept(MapId map)
{
    return IdNumber(map) >= MISSION_COUNT || !(ConstMissionGet(map).flags & MISSION_IS_PASSED);
}
}

CharSummary UiChSummaryReset(MapId map)
{
    CharSummary summary = {};
    summary.map = static_cast<uint16_t>(map);
    summary.missionWord = MISSION_WORD_NEW;
    summary.chapter = 1;
    return summary;
}

std::optional<UiChLoaded> UiChSummaryLoad(std::span<const uint8_t> record)
{
    UiChLoaded loaded{UiChSummaryReset()};
    if (record.size() == NEW_RECORD)
    {
        loaded.character = ByteReader(record).U32();
        return loaded;
    }
    if (record.size() == 1 && record[0] == 0)
        return loaded;
    if (!CharSummaryRead(record, loaded, &loaded.isOlder))
        return {};
    return loaded;
}

std::span<const uint8_t> UiChSummaryRecord(const GcCharacterSummary& character)
{
    return std::span(character.data).first(std::min<size_t>(character.size, sizeof character.data));
}

// The mission client forgets the name with the connection.
CharSummary UiChSummaryOfPlayer()
{
    const std::optional<UiChLoaded> summary = UiChSummaryLoad(UiChSummaryRecord(GcGetCharacterByName(nullptr)));
    return summary ? CharSummary(*summary) : UiChSummaryReset();
}

bool UiChSummaryHasGuildKey(const CharSummary& summary)
{
    return std::ranges::any_of(summary.guildKey, [](uint32_t word) { return word != 0; });
}

ProfessionId UiChSummaryGetProfession(const CharSummary& summary)
{
    return ProfessionId{CharDataGetField(APPEARANCE_PROFESSION, summary.character)};
}

bool UiChSummaryUpdate(CharSummary& summary, const CharSummary& now, bool isPlaceKept)
{
    if (IsSameLook(summary, now) && (!isPlaceKept || IsSamePlace(summary, now)))
        return false;
    const CharSummary before = summary;
    summary = now;
    if (now.isPvp && now.chapter == 1)
        summary.chapter = 0;
    if (!isPlaceKept || !IsPlaceKept(MapId{now.map}))
    {
        summary.map = before.map;
        summary.missionWord = before.missionWord;
        std::ranges::copy(before.guildKey, summary.guildKey);
    }
    return true;
}
