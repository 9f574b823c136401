// In which order the account's characters lie on their cards.
//
// The player's own order is a preference: for each character, by name, a byte with its place. Whoever comes, goes or gets
// another name is told here, so that all others stay where they are.
#pragma once

#include "Net/Client/GcAccount.h"

#include <span>
#include <string>
#include <vector>

constexpr uint32_t UI_CH_MOST_SLOTS = 255;

enum class UiChSort : uint32_t     // as the preference CHAR_SORT_ORDER has it
{
    BY_HAND = 0,
    BY_NAME = 1,
    PVP_FIRST = 2
};

// Those that are listed, by name.
std::vector<GcCharacterSummary> UiChOrderCollect();

// So many places, or one for each character if that is more. Free ones have no name.
std::vector<GcCharacterSummary> UiChOrderList(UiChSort sort, uint32_t slots);

void UiChOrderInsert(const char16_t* name, uint32_t slot);
void UiChOrderRemove(const char16_t* name);
void UiChOrderRename(const char16_t* oldName, const char16_t* newName);

// --- The rules, without account and preferences ---

// For each character the place it was given, or the first one free. The bytes become what now holds.
std::vector<uint32_t> UiChOrderPlace(std::vector<uint8_t>& bytes, uint32_t characters, uint32_t slots);

std::vector<uint8_t> UiChOrderUnpack(const char16_t* text);
std::u16string UiChOrderPack(std::span<const uint8_t> bytes);
