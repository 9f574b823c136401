// The short record of a character that servers keep, from which the character selection shows it.
//
// Records of older versions are still stored and are read too; what is written has the current layout.
#pragma once

#include "Base/rtl/Array.h"

constexpr uint32_t SUMMARY_ITEMS = 5;

struct CharSummaryItem
{
    uint16_t id;
    uint16_t color;
    uint8_t flags;
    bool operator==(const CharSummaryItem&) const = default;
};

struct CharSummary
{
    uint32_t character;     // the data word of CharData.h
    uint16_t map;           // where it stands: a MapId, or MISSION_NONE
    uint32_t missionWord;         // the map's own, kept for the server
    uint32_t guildKey[4];         // while it stands in a hall; else zeros
    uint8_t chapter;              // 4 bits
    uint8_t level;                // 5 bits
    uint8_t secondProfession;     // 4 bits
    bool isPvp;                   // made for matches only
    bool showsAll;                // costumes, too
    uint32_t itemCount;
    CharSummaryItem items[SUMMARY_ITEMS];     // those that the character shows
    bool operator==(const CharSummary&) const = default;
};

// Appends the record.
void CharSummaryWrite(const CharSummary& summary, Array<uint8_t>& record);

// False for a record that is damaged or of an unknown version; then the summary must not be used.
bool CharSummaryRead(std::span<const uint8_t> record, CharSummary& summary, bool* wasOlder = nullptr);
