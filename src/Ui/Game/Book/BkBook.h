// The book that is open: what belongs to it is asked anew each time, since pages come and go.
#pragma once

#include "Text/Const/ConstItem.h"
#include "Text/TextApi.h"

// Pages count from 1; page 0 is the cover with the contents.
struct BkBook
{
    ItemId item{};     // none: no book is open, and it has no pages
    const ConstBook* row = nullptr;
    uint32_t bound = 0;     // a bit for each page that is in

    uint32_t Count() const { return row ? static_cast<uint32_t>(row->pages.size()) + 1 : 0; }     // with the cover
    bool Has(uint32_t page) const { return page == 0 || bound >> (page - 1) & 1; }
    const ConstBookPage* Entry(uint32_t page) const;     // null for the cover
    ItemId Loose(uint32_t page) const;                   // the first one that the player carries
};

enum BkBookFlags : uint32_t
{
    BK_BOOK_HAS_ACTION = 0x2
};
enum BkPageFlags : uint32_t
{
    BK_PAGE_COMPOSITE = 0x1,
    BK_PAGE_ICON = 0x2,
    BK_PAGE_REMOVABLE = 0x4
};

enum class BkKind : uint32_t
{
    TURNING,
    CIPHER,
    GRID,
    SHEET,
    COUNT
};

void BkSetOpen(ItemId item);
BkBook BkGet();
bool BkIsBook(ItemId item);

uint32_t BkFindPageOfItem(ItemId item);     // 0: it is no page of the open book

// What the server wrote there; null where it didn't.
struct BkTexts
{
    CodedText title, missing, body, clue;
};
BkTexts BkGetTexts(uint32_t page);
CodedText BkGetTitle(uint32_t page);     // also of missing pages and the cover
CodedText BkGetName();
