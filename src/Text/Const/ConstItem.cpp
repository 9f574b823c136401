#include "Text/Const/ConstItem.h"

#include "Text/Const/ConstChar.h"
#include "Text/Const/ConstTable.h"
#include "Text/TextNames.h"

namespace
{
#include "Tables/Book.inc"
#include "Tables/BookPage.inc"
#include "Tables/CraftedItem.inc"
#include "Tables/DyeName.inc"
#include "Tables/ItemKind.inc"
#include "Tables/ItemText1.inc"
#include "Tables/ItemText2.inc"
#include "Tables/ItemType.inc"
#include "Tables/Outfit.inc"
static_assert(std::size(ITEM_TEXT1) == ITEM_TEXTS_1 && std::size(ITEM_TEXT2) == ITEM_TEXTS_2);
static_assert(std::size(BOOK) == BOOK_NONE && std::size(CRAFTED_ITEM) == CRAFTED_ITEM_NONE);
static_assert(std::size(ITEM_KIND) == ITEM_KINDS && std::size(ITEM_TYPE) == ITEM_TYPES);
static_assert(std::size(OUTFIT) == BODY_KINDS * PROFESSION_COUNT * OUTFIT_PIECES);
static_assert(std::ranges::all_of(CRAFTED_ITEM, [](const ConstCraftedItem& item)
                                  { return item.materials.size() == item.quantities.size(); }));

constexpr ConstItemType TYPE_UNKNOWN = {ITEM_SLOT_NONE, TEXT_NONE, 0, 0};
constexpr ConstOutfitPiece PIECE_NONE = {};
}

TextId ConstItemGetDyeName(uint32_t dye)
{
    return ConstRow(DYE_NAME, dye);
}

CodedText ConstItemGetDyeNames(uint32_t word)
{
    CodedText names;
    for (; word; word >>= 4)
    {
        const uint32_t dye = word & 15;
        if (dye && dye < std::size(DYE_NAME))
            names = TextJoin(names, TEXT_LIST_COMMA, DYE_NAME[dye]);
    }
    return names;
}

TextId ConstItemGetNameText1(uint32_t index)
{
    return ConstRow(ITEM_TEXT1, index);
}

TextId ConstItemGetNameText2(uint32_t index)
{
    return ConstRow(ITEM_TEXT2, index);
}

const ConstItemKind& ConstItemGetKind(uint32_t kind)
{
    return ConstRow(ITEM_KIND, kind);
}

const ConstCraftedItem& ConstItemGet(uint32_t item)
{
    return ConstRow(CRAFTED_ITEM, item);
}

const ConstBook& ConstItemGetBook(uint32_t book)
{
    return ConstRow(BOOK, book);
}

const ConstBookPage& ConstItemGetBookPage(uint32_t page)
{
    return ConstRow(BOOK_PAGE, page);
}

const ConstOutfitPiece& ConstItemGetOutfitPiece(uint32_t bodyKind, ProfessionId profession, uint32_t piece)
{
    if (!ConstHasRow(bodyKind - size_t(1), BODY_KINDS) || !ConstHasRow(IdNumber(profession), PROFESSION_COUNT) ||
        !ConstHasRow(piece, OUTFIT_PIECES))
        return PIECE_NONE;
    return OUTFIT[((bodyKind - 1) * PROFESSION_COUNT + IdNumber(profession)) * OUTFIT_PIECES + piece];
}

const ConstItemType& ConstItemGetType(uint32_t type)
{
    return type < ITEM_TYPES ? ITEM_TYPE[type] : TYPE_UNKNOWN;
}
