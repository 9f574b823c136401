// What the client knows of items beside what servers send: names, materials, books, and what new characters wear.
#pragma once

#include "Base/rtl/Ids.h"
#include "Messages/ItemSlot.h"
#include "Text/TextApi.h"

TextId ConstItemGetDyeName(uint32_t dye);

// The names of all dyes in a colour word (ConstItemColor.h), lowest first; null when it has none.
CodedText ConstItemGetDyeNames(uint32_t word);

// What items were improved with, and their inscriptions, by numbers that their modifiers carry.
constexpr uint32_t ITEM_TEXTS_1 = 549;
constexpr uint32_t ITEM_TEXTS_2 = 354;
TextId ConstItemGetNameText1(uint32_t index);
inline constexpr auto& ConstItemGetImprovementText = ConstItemGetNameText1;
TextId ConstItemGetNameText2(uint32_t index);
inline constexpr auto& ConstItemGetInscriptionText = ConstItemGetNameText2;

struct ConstItemKind
{
    TextId name;
    uint32_t flags;     // 1 a rare material, 2 not listed
    uint32_t order;     // in the storage's list
};
constexpr uint32_t ITEM_KINDS = 41;
const ConstItemKind& ConstItemGetKind(uint32_t kind);

struct ConstCraftedItem
{
    float value;
    uint32_t amount;     // of gold
    uint32_t flags;
    std::span<const uint32_t> materials;      // kinds
    std::span<const uint32_t> quantities;     // one for each material
};
constexpr uint32_t CRAFTED_ITEM_NONE = 1513;
const ConstCraftedItem& ConstItemGet(uint32_t item);     // from 1 on

struct ConstBookPage
{
    uint32_t itemKind;     // of the items that are this page; ~0 for none
    uint32_t index;
    uint32_t flags;
    FileId picture;
};
struct ConstBook
{
    uint32_t id;     // BOOK_NONE for a number without a book
    uint32_t kind;
    uint32_t flags;
    TextId description;
    FileId picture;
    std::span<const uint32_t> pages;     // for ConstItemGetBookPage, in their order
};
constexpr uint32_t BOOK_NONE = 33;
const ConstBook& ConstItemGetBook(uint32_t book);
const ConstBookPage& ConstItemGetBookPage(uint32_t page);

struct ConstOutfitPiece
{
    uint32_t model;     // 0 for none
    uint32_t color;
};
constexpr uint32_t BODY_KINDS = 5;     // counted from 1; the first three are the body sets of characters
constexpr uint32_t OUTFIT_PIECES = 6;
const ConstOutfitPiece& ConstItemGetOutfitPiece(uint32_t bodyKind, ProfessionId profession, uint32_t piece);

// Types of items.
constexpr uint32_t ITEM_TYPES = 46;

struct ConstItemType
{
    uint32_t slot;     // ItemSlot
    TextId name;
    uint32_t flags;
    uint32_t groups;     // ItemTypeGroups
};
const ConstItemType& ConstItemGetType(uint32_t type);     // one that belongs to nothing for an unknown type
