// What a character looked like and where it stood when its player left it: read from the account, and kept up to date for
// the server while one plays.
#pragma once

#include "Net/Client/GcAccount.h"
#include "Text/Const/ConstMission.h"
#include "Text/Rules/CharSummary.h"

#include <optional>

constexpr uint32_t MISSION_WORD_NEW = 0x6E657762;     // "newb": of characters that have never been anywhere

CharSummary UiChSummaryReset(MapId map = {});

// Nothing for a damaged record. One of an older version may lack things that the character has by now.
struct UiChLoaded : CharSummary
{
    bool isOlder = false;
};
std::optional<UiChLoaded> UiChSummaryLoad(std::span<const uint8_t> record);
std::span<const uint8_t> UiChSummaryRecord(const GcCharacterSummary& character);     // as the account's list has it
CharSummary UiChSummaryOfPlayer();     // the same of who plays, also after the connection to the game was lost

bool UiChSummaryHasGuildKey(const CharSummary& summary);
ProfessionId UiChSummaryGetProfession(const CharSummary& summary);

// Takes over what has changed; false when nothing has. Where the character stands counts only with `isPlaceKept`, and maps
// that nobody returns to aren't taken.
bool UiChSummaryUpdate(CharSummary& summary, const CharSummary& now, bool isPlaceKept);
