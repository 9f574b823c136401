// What items are, as the server describes them, and the files that they need.
#include "Client/Item/ItCliInt.h"

#include "AgentView/AvApi.h"
#include "Download/Dn/DnApi.h"
#include "Events/GameShow.h"
#include "Events/ItemEvents.h"
#include "Model/CpsApi.h"

namespace
{
constexpr uint32_t FILE_IS_WANTED = 0x80000000;     // a bit of the file's id

void RequestBookFiles(const ItCliItem& item)
{
    const uint32_t number = ItCliItemGetBookId(item.id);
    if (number >= BOOK_NONE)
        return;
    const ConstBook& book = ConstItemGetBook(number);
    std::vector<FileId> files;
    const auto add = [&](FileId file)
    {
        if (file != FILE_ID_NONE)
            files.push_back(file);
    };
    add(book.picture);
    for (const uint32_t page : book.pages)
        add(ConstItemGetBookPage(page).picture);
    ItCliFilesAdd(item.id, files);
}

// One that is known keeps its place; all else begins anew. Null when the server describes too many.
ItCliItem* Create(ItCliItems& items, const MsgItem& in, ItCliItem* item)
{
    if (in.item == ItemId{} || (!item && items.Count() >= ITEMS_MOST))
        return nullptr;
    if (in.file == FILE_ID_NONE)
        LogPrint(LOG_FAILURE, "FileId=0, type=%u", in.type);

    if (item)
    {
        ItCliAssignCancel(*item);
        item->hasDetails = false;
        item->baseName.clear();
        item->inscription.clear();
        item->modifiers.Set({});
        item->texts.reset();
        if (!ItCliItemIsPlaced(in.item))
            ItCliInvDropFromSets(*item);
    }
    else
        item = &items.Add(in.item);

    const uint32_t file = IdNumber(in.file) & ~FILE_IS_WANTED;
    item->data = {.file = file,
                  .type = static_cast<uint8_t>(in.type),
                  .dye = static_cast<uint8_t>(in.dye),
                  .color = static_cast<uint16_t>(in.color),
                  .amount = in.amount,
                  .flags = in.flags};
    item->quantity = 1;
    item->profession = ITEM_PROFESSION_NONE;
    const bool hasKind = in.kindPlusOne > 1 && in.kindPlusOne <= ITEM_KIND_NONE;     // kinds count from 1
    item->kind = hasKind ? in.kindPlusOne - 1 : ITEM_KIND_NONE;
    item->kindByte = hasKind ? in.kindByte : 0;

    if (IdNumber(in.file) & FILE_IS_WANTED && !(in.flags & ITEM_COMPOSITE))
        ItCliFilesAdd(item->id, std::array{FileId{file}});
    return item;
}

void SetDetails(ItCliItem& item, const MsgItemDetails& in)
{
    item.data.key = in.key;
    item.quantity = static_cast<uint8_t>(in.quantity);
    item.baseName = ClientKeepText(in.name);
    item.modifiers.Set(in.modifiers);
    item.texts.reset();
    item.hasDetails = true;
    if (item.data.type == ITEM_TYPE_BOOK)
        RequestBookFiles(item);
}

// Creates an item with or without details. One that was there tells that it has changed.
template <typename Message>
void Describe(const Message& in)
{
    ItCliItems& items = s_items->items;
    ItCliItem* known = items.Find(in.data.item);
    ItCliItem* item = Create(items, in.data, known);
    if (!item)
        return ClientRefuse(in);
    if constexpr (requires { in.details; })
        SetDetails(*item, in.details);
    if (known)
        ItCliItemNotifyChanged(*item);
}

// The id now names another item.
template <typename Message>
void DescribeAnew(const Message& in)
{
    AgentId ground{};
    if (ItCliItem* old = ItCliFind(in.data.item))
    {
        ground = old->ground;
        ItCliItemRelease(*old);
        ItCliMarketRemoveItem(in.data.item);
    }
    Describe(in);
    if (ItCliItem* item = ItCliFind(in.data.item))
        item->ground = ground;
}

// Changes an item that must be known.
template <typename Message, typename Change>
void ChangeItem(const Message& in, Change change)
{
    ItCliItem* item = ItCliFind(in.item);
    if (!item)
        return ClientRefuse(in);
    change(*item);
    item->texts.reset();
    ItCliItemNotifyChanged(*item);
}

struct Receiver
{
    static void On(const In::ItemCreate& in) { Describe(in); }
    static void On(const In::ItemCreateInFull& in) { Describe(in); }
    static void On(const In::ItemCreateAnew& in) { DescribeAnew(in); }
    static void On(const In::ItemCreateInFullAnew& in) { DescribeAnew(in); }
    static void On(const In::ItemDetails& in)
    {
        if (ItCliItem* item = ItCliFind(in.item))
            SetDetails(*item, in.details);
        else
            ClientRefuse(in);
    }

    static void On(const In::ItemQuantity& in)
    {
        ChangeItem(in, [&](ItCliItem& item) { item.quantity = static_cast<uint8_t>(in.quantity); });
    }
    static void On(const In::ItemInscription& in)
    {
        ChangeItem(in, [&](ItCliItem& item) { item.inscription = in.text; });
    }
    static void On(const In::ItemTradeValue& in)
    {
        ChangeItem(in, [&](ItCliItem& item) { item.tradeValue = in.value; });
    }
    static void On(const In::ItemTradeValueClear& in)
    {
        ChangeItem(in, [](ItCliItem& item) { item.tradeValue = 0; });
    }
    static void On(const In::ItemProfession& in)
    {
        ItCliItem* item = ItCliFind(in.item);
        if (!item || in.profession > ITEM_PROFESSION_NONE)
            return ClientRefuse(in);
        item->profession = in.profession;
    }
    static void On(const In::ItemFile& in)
    {
        if (ItCliItemExists(in.item) && in.file != FILE_ID_NONE)
            ItCliFilesAdd(in.item, std::array{in.file});
        else
            ClientRefuse(in);
    }

    static void On(const In::ItemReplace& in)
    {
        if (in.newItem != ItemId{} && in.newItem == in.oldItem)
        {
            GamePost(CreationItemKept{in.newItem});
            return;
        }
        if (ItCliItem* old = ItCliFind(in.oldItem))
        {
            ItCliItemRelease(*old);
            GamePost(CreationItemRemoved{in.oldItem});
        }
        else if (in.oldItem != ItemId{})
            ClientRefuse(in);
        if (in.newItem != ItemId{})
            GamePost(CreationItemAdded{in.newItem});
    }
    static void On(const In::Item349& in)
    {
        if (in.item != ItemId{} && in.item == in.otherItem)
            GamePost(CreationItemTouched{in.item});
    }
};
const GameReceiver<Receiver> s_receiver;

// A field of an item, or what stands for an item that has gone.
template <typename Field>
Field Get(ItemId id, Field ItCliItem::*field, Field otherwise = {})
{
    const ItCliItem* item = ItCliFind(id);
    return item ? item->*field : otherwise;
}

std::optional<uint32_t> GetKey(ItemId id, uint32_t sort)
{
    const ItCliItem* item = ItCliFind(id);
    if (!item || !item->hasDetails || (item->data.flags & ITEM_HAS_KEY_B) != sort)
        return {};
    return item->data.key;
}
}

void ItCliContext::Begin()
{
    AgRegisterAgentType(AgentType::ITEM, ItCliAgentCreate);
}

ItCliItem* ItCliFind(ItemId item)
{
    const ItCliContext* context = item == ItemId{} ? nullptr : s_items.operator->();
    return context ? context->items.Find(item) : nullptr;
}

void ItCliReset()
{
    ItCliContext& context = *s_items;
    for (ItCliItem& item : context.items)
        ItCliAssignCancel(item);
    if (context.files.isHearing)
        DnRemoveCallback(ItCliFilesArrived);
    ItCliMarketClear();
    static_cast<ItCliState&>(context) = {};
    context.items.Clear();
}

void ItCliItemNotifyChanged(const ItCliItem& item)
{
    if (item.ground != AgentId{})
        AvItemRebuildModel(item.ground);
    GamePost(ItemChanged{item.id});
    CompositeRefreshItem(item.id);
}

void ItCliItemRelease(ItCliItem& item)
{
    ItCliAssignCancel(item);
    ItCliInvForget(item);
    s_items->items.Remove(item);
}

// --- Files ---

void ItCliEnableFileNotify()
{
    s_items->files.tells = true;
}

void ItCliFilesAdd(ItemId item, std::span<const FileId> wanted)
{
    ItCliFiles& files = s_items->files;
    const size_t known = files.requested.Count();
    if (known + wanted.size() > ITEM_FILES_MOST)
        return LogPrintOnce(LOG_FAILURE, __FILE__, __LINE__, "Items of the server want too many files");
    for (const FileId file : wanted)
        files.requested.Put(file);
    if (files.requested.Count() == known)
        return;
    DnRequestFiles(wanted, DN_HIGH | DN_ALONE);
    if (!files.tells)
        return;
    // The downloader may call at once.
    files.waiting.Add(item);
    if (!std::exchange(files.isHearing, true))
        DnAddCallback(ItCliFilesArrived, DnWait::EVERYTHING);
}

void ItCliFilesRequestComposite(uint32_t compositeId)
{
    std::vector<FileId> files;
    CompositeEnumManifestFiles(std::array{compositeId}, files);
    if (!files.empty())
        DnRequestFiles(files, DN_HIGH);
}

void ItCliFilesArrived()
{
    s_items->files.isHearing = false;
    for (const ItemId item : std::exchange(s_items->files.waiting, {}))
        GameShow(ItemFilesArrived{item});
}

// --- Questions ---

bool ItCliItemExists(ItemId item)
{
    return ItCliFind(item);
}

const ItCliItemData& ItCliItemGetData(ItemId id)
{
    static constexpr ItCliItemData NONE;
    const ItCliItem* item = ItCliFind(id);
    return item ? item->data : NONE;
}

uint32_t ItCliItemGetQuantity(ItemId item)
{
    return Get(item, &ItCliItem::quantity);
}

uint32_t ItCliItemGetFlags(ItemId item)
{
    return ItCliItemGetData(item).flags;
}

uint32_t ItCliItemGetValue(ItemId item)
{
    return Get(item, &ItCliItem::kind, ITEM_KIND_NONE);
}

uint32_t ItCliItemGetKindByte(ItemId item)
{
    return Get(item, &ItCliItem::kindByte);
}

ProfessionId ItCliItemGetProfession(ItemId item)
{
    return Get(item, &ItCliItem::profession, ITEM_PROFESSION_NONE);
}

uint32_t ItCliItemGetTradeValue(ItemId item)
{
    return Get(item, &ItCliItem::tradeValue);
}

bool ItCliItemHasInscription(ItemId id)
{
    const ItCliItem* item = ItCliFind(id);
    return item && !item->inscription.empty();
}

bool ItCliItemIsSimple(ItemId id)
{
    const ItCliItem* item = ItCliFind(id);
    return item && item->quantity <= 1 && item->inscription.empty() && !(item->data.flags & ITEM_COMPLEX);
}

bool ItCliItemIsEquippable(ItemId id)
{
    const ItCliItem* item = ItCliFind(id);
    return item && item->hasDetails && item->data.type != ITEM_TYPE_SALVAGE &&
           ItemTypeGetSlot(item->data.type) != ITEM_SLOT_NONE && ItCliItemGetBagIndex(id) != POSITION_AUXILIARY;
}

uint32_t ItCliItemGetSlotMask(ItemId id)
{
    const ItCliItem* item = ItCliFind(id);
    return item && item->hasDetails ? ItemTypeGetSlotMask(item->data.type) : 0;
}

uint32_t ItCliItemTypeGetSlot(uint32_t type)
{
    return ItemTypeGetSlot(type);
}

std::optional<uint32_t> ItCliItemGetKey(ItemId item)
{
    return GetKey(item, 0);
}

std::optional<uint32_t> ItCliItemGetKeyB(ItemId item)
{
    return GetKey(item, ITEM_HAS_KEY_B);
}
