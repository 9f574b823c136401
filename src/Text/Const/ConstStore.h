// What the game's store offers, and where.
#pragma once

#include "Text/TextApi.h"

struct ConstStoreEntry
{
    uint32_t entry;
    uint8_t category;
    uint8_t quantity;
    uint16_t spare;
    uint32_t region;     // 0 everywhere, else that of ConstStoreGetRegion
    TextId name;
    TextId description;
    uint32_t kind;
    TextId detail;
    FileId image;
    FileId image2;
    FileId frame;
    FileId image3;
};
constexpr uint32_t STORE_ENTRIES = 100;
const ConstStoreEntry& ConstStoreGet(uint32_t entry);

// The entries of a category, in the order of the store's list.
uint32_t ConstStoreGetGroupCount();
std::span<const uint32_t> ConstStoreGetGroup(uint32_t group);

// The store's region for an account's territory and the language of its texts.
uint32_t ConstStoreGetRegion(uint32_t territory, uint32_t language);
