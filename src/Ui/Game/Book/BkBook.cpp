#include "Ui/Game/Book/BkBook.h"

#include "Client/Item/ItCli.h"
#include "Text/TextNames.h"

namespace
{
ItemId s_open{};
}

const ConstBookPage* BkBook::Entry(uint32_t page) const
{
    return page > 0 && page < Count() ? &ConstItemGetBookPage(row->pages[page - 1]) : nullptr;
}

ItemId BkBook::Loose(uint32_t page) const
{
    constexpr uint32_t NO_ITEM = ~0u;
    const ConstBookPage* entry = Entry(page);
    return entry && entry->itemKind != NO_ITEM ? ItCliFindOwnItemByKey(entry->itemKind, {}) : ItemId{};
}

void BkSetOpen(ItemId item)
{
    s_open = item;
}

bool BkIsBook(ItemId item)
{
    const uint32_t book = ItCliItemGetBookId(item);
    return ItCliItemExists(item) && book < BOOK_NONE && ConstItemGetBook(book).kind < uint32_t(BkKind::COUNT);
}

BkBook BkGet()
{
    return BkIsBook(s_open)
               ? BkBook{s_open, &ConstItemGetBook(ItCliItemGetBookId(s_open)), ItCliItemGetBookPages(s_open)}
               : BkBook{};
}

uint32_t BkFindPageOfItem(ItemId item)
{
    const BkBook book = BkGet();
    const std::optional<uint32_t> key = ItCliItemGetKey(item);
    for (uint32_t page = 1; key && page < book.Count(); ++page)
        if (book.Entry(page)->itemKind == *key)
            return page;
    return 0;
}

BkTexts BkGetTexts(uint32_t page)
{
    const std::optional<ItCliPage> texts = page > 0 ? ItCliItemGetBookText(s_open, page - 1) : std::nullopt;
    return texts ? BkTexts{texts->text, texts->missing, texts->body, texts->clue} : BkTexts{};
}

CodedText BkGetTitle(uint32_t page)
{
    if (page == 0)
        return TEXT_CONTENTS;
    const BkTexts texts = BkGetTexts(page);
    const CodedText title = !BkGet().Has(page) && texts.missing ? texts.missing : texts.title;
    return title ? title : CodedText(TEXT_EMPTY);
}

CodedText BkGetName()
{
    const CodedText name = ItCliItemGetName(s_open, 0);
    return name ? name : CodedText(TEXT_EMPTY);
}
