#include "Base/rtl/Log.h"
#include "Messages/ItemType.h"
#include "Model/CpsCrowd.h"
#include "Model/CpsInt.h"
#include "Model/MdlInt.h"
#include "Model/ModelLocation.h"
#include "Text/Const/ConstCostume.h"
#include "Text/Const/ConstItem.h"
#include "Text/Const/ConstItemColor.h"

#include <algorithm>

namespace
{
enum HeldAt : uint8_t
{
    LEFT_HAND,
    RIGHT_HAND,
    HEAD,
    SHIELD_ARM
};
constexpr ModelLocationId LINK_LOCATIONS[COMPOSITE_LINKS] = {MODEL_LEFT_HAND, MODEL_RIGHT_HAND, MODEL_HEAD,
                                                             MODEL_SHIELD_ARM};

// By the items' types; most aren't held anywhere, and a pair in both hands.
bool IsHeldAt(const ModelItem& item, uint32_t link)
{
    constexpr struct
    {
        uint8_t itemType;
        uint8_t link;
    } LINKS[] = {{ITEM_TYPE_CARRIED, RIGHT_HAND},      {ITEM_TYPE_CLUB, RIGHT_HAND},
                 {ITEM_TYPE_BUNDLE, RIGHT_HAND},       {ITEM_TYPE_ROD, RIGHT_HAND},
                 {ITEM_TYPE_QUARTERSTAFF, RIGHT_HAND}, {ITEM_TYPE_BLADE, RIGHT_HAND},
                 {ITEM_TYPE_LURE, RIGHT_HAND},         {ITEM_TYPE_JAVELIN, RIGHT_HAND},
                 {ITEM_TYPE_CARRIED_2, RIGHT_HAND},    {ITEM_TYPE_LONGBOW, LEFT_HAND},
                 {ITEM_TYPE_TOME, LEFT_HAND},          {ITEM_TYPE_MAUL, LEFT_HAND},
                 {ITEM_TYPE_GLAIVE, LEFT_HAND},        {ITEM_TYPE_CAP, HEAD},
                 {ITEM_TYPE_SHIELD, SHIELD_ARM},       {ITEM_TYPE_TWIN_KNIVES, LEFT_HAND},
                 {ITEM_TYPE_TWIN_KNIVES, RIGHT_HAND}};
    return std::ranges::any_of(LINKS, [&](const auto& row) { return row.itemType == item.type && row.link == link; });
}

// The equipment slots that a costume covers, in the order in which they are put on again.
struct CoveredSlot
{
    uint32_t slot;
    uint32_t piece;     // of the costume
};
constexpr CoveredSlot COVERED_BY_COSTUME[] = {
    {ITEM_SLOT_SHOES, 0}, {ITEM_SLOT_TROUSERS, 1}, {ITEM_SLOT_MITTS, 2}, {ITEM_SLOT_COAT, 3}};

ModelItem GetItem(ItemId item)
{
    return item != ItemId{} && g_modelServices.getItem ? g_modelServices.getItem(item) : ModelItem{};
}

void CompositeColorLinkedModel(HModel model, const ModelItem& item)
{
    constexpr uint32_t SLOT = 1;
    const ModelSlotTexture look = ModelGetTexture(model, SLOT);
    if (!look.texture)
    {
        LogPrint(LOG_FAILURE,
                 "Linked item specifies a custom color but uses a model file %xthat does not define an armor texture.",
                 item.id);
        return;
    }
    const ColorAdjust color = ConstItemColorDecodeAny(item.color, item.flags, item.dyeSet);
    if (!look.mask)
        return CompositeAdjustColors(look.texture.get(), color);
    const Owned<HGrTexture> colored(GrTextureDuplicate(look.texture.get()));
    CompositeAdjustColors(colored.get(), color);
    GrTextureBlt(colored.get(), {0, 0}, look.mask.get(), IMG_BLT_KEEP_COLOR);
    GrTextureBlt(look.texture.get(), {0, 0}, colored.get(), IMG_BLT_BLEND | IMG_BLT_KEEP_ALPHA);
}
}

struct CIComposite::Lists
{
    List<CIComposite, &CIComposite::m_all> all;
    List<CIComposite, &CIComposite::m_pending> pending, waiting;     // these for files
    std::vector<CIComposite*> next;                                  // only while a frame makes them
    Vec3 middle;
};

CIComposite::Lists& CIComposite::GetLists()
{
    static Lists& lists = *new Lists;     // outlives all handles
    return lists;
}

CIComposite::CIComposite()
{
    GetLists().all.Append(*this);
}

CIComposite::~CIComposite()
{
    m_links = {};
    m_model.reset();
    m_pending.Unlink();
    m_all.Unlink();
    if (GetLists().all.IsEmpty())
        CompositeCachesFlush();
}

void CIComposite::Queue()
{
    GetLists().pending.Append(*this);
}

void CompositeSetMiddle(const Vec3& place)
{
    CIComposite::GetLists().middle = place;
}

// A crowd comes in several frames, the nearest first: each takes long to paint, and to hand to the device. Who waits for files is
// looked at again after the others.
void CompositeProcessPending()
{
    constexpr size_t MOST_IN_TOWN = 128;
    auto& [all, pending, waiting, next, middle] = CIComposite::GetLists();
    next.clear();
    for (CIComposite& composite : pending)
        if (composite.HasRoom())
            next.push_back(&composite);
    const size_t most = next.size() > MOST_IN_TOWN ? 16 : 64;
    if (next.size() > most)
    {
        const auto distance = [&middle](const CIComposite* composite)
        {
            const Vec3& place = MdlGetInstance(composite->GetModel())->position;
            return composite->IsOneOfMany() ? Vec3LengthSquared(place - middle) : 0;
        };
        std::ranges::partial_sort(next, next.begin() + static_cast<ptrdiff_t>(most), {}, distance);
        next.resize(most);
    }
    for (CIComposite* composite = waiting.First(); composite && next.size() < most;
         composite = waiting.Next(*composite))
        next.push_back(composite);
    for (CIComposite* composite : next)
        if (composite->HasRoom())
            composite->Update() ? composite->m_pending.Unlink() : waiting.Append(*composite);
}

void CompositeRefreshItem(ItemId item)
{
    if (item != ItemId{})
        for (CIComposite& composite : CIComposite::GetLists().all)
            composite.ItemHasChanged(item);
}

// ---- Slots -----------------------------------------------------------------------------------------------------------

void CIComposite::SetSlotItem(uint32_t slot, ItemId item, uint32_t dye)
{
    if (!ED_CHECK(slot < COMPOSITE_EQUIPMENT_SLOTS))
        return;
    Slot& place = m_slots[slot];
    place.dye = dye;
    const bool isCovered = UpdateCostumeOverride(slot, item);
    if (item == ItemId{} && !place.costume)
    {
        if (place.item == ItemId{} && !isCovered)
            return;
        RemoveItem(slot);
        place = {};
        if (isCovered)
            ReapplyCostumeSlots(slot);
        return;
    }

    const ModelItem shown = FindShown(slot, item);
    const bool hasNewColor = (shown.flags ^ place.shown.flags) & ITEM_DYED || shown.color != place.shown.color;
    if (item == place.item && !isCovered)
    {
        if (hasNewColor)
        {
            place.shown = shown;
            RefreshItem(slot);
        }
        return;
    }
    if (place.item != ItemId{} || place.shown.id)
        RemoveItem(slot);
    place.item = item;
    place.shown = shown;
    AttachItem(slot);
    if (isCovered)
        ReapplyCostumeSlots(slot);
}

// Whether a costume covers the slot now, or did until now.
bool CIComposite::UpdateCostumeOverride(uint32_t slot, ItemId item)
{
    const ProfessionId profession = GetProfession();
    if (profession == PROFESSION_NONE || profession >= PROFESSION_UNKNOWN)
        return false;
    uint32_t costume = 0;
    if (slot == ITEM_SLOT_COSTUME || slot == ITEM_SLOT_HEAD_COSTUME)
        costume = GetItem(item).id;
    else if (slot == ITEM_SLOT_CAP)
    {
        if (const uint32_t found = ConstHeadCostumeFind(GetItem(m_slots[ITEM_SLOT_HEAD_COSTUME].item).id, 0))
            costume = ConstHeadCostumeGetFile(found, IdNumber(profession) - 1);
    }
    else if (const auto* covered = std::ranges::find(COVERED_BY_COSTUME, slot, &CoveredSlot::slot);
             covered != std::end(COVERED_BY_COSTUME))
    {
        if (const uint32_t found = ConstCostumeFind(GetItem(m_slots[ITEM_SLOT_COSTUME].item).id, 0))
            costume = ConstCostumeGetFile(found, covered->piece, IdNumber(profession) - 1);
    }
    return std::exchange(m_slots[slot].costume, costume) != costume || costume;
}

// The item as it is shown: below a costume its piece, in the costume's colour.
ModelItem CIComposite::Covered(uint32_t slot, ModelItem item) const
{
    if (!m_slots[slot].costume)
        return item;
    if (ConstItemColorIsNeutral(item.color, item.flags))
        item.color = 0;     // as dyes have it
    item.id = m_slots[slot].costume;
    item.flags |= ITEM_DYED | ITEM_COMPOSITE | ITEM_ARMOR;
    if (slot != ITEM_SLOT_COSTUME && slot != ITEM_SLOT_HEAD_COSTUME)
    {
        const ModelItem& costume = m_slots[slot == ITEM_SLOT_CAP ? ITEM_SLOT_HEAD_COSTUME : ITEM_SLOT_COSTUME].shown;
        item.color = costume.color;
        item.dyeSet = costume.dyeSet;
    }
    return item;
}

// The same, in the colour that somebody tries on it.
ModelItem CIComposite::FindShown(uint32_t slot, ItemId item) const
{
    const Slot& place = m_slots[slot];
    ModelItem shown = Covered(slot, GetItem(item));
    const bool takesDye = !place.costume || slot == ITEM_SLOT_COSTUME || slot == ITEM_SLOT_HEAD_COSTUME;
    if (place.dye && takesDye)
    {
        shown.color = static_cast<uint16_t>(place.dye);
        shown.flags |= ITEM_DYED;
    }
    return shown;
}

void CIComposite::ReapplyCostumeSlots(uint32_t slot)
{
    if (slot == ITEM_SLOT_HEAD_COSTUME)
        SetSlotItem(ITEM_SLOT_CAP, m_slots[ITEM_SLOT_CAP].item, 0);
    if (slot == ITEM_SLOT_COSTUME)
        for (const CoveredSlot& covered : COVERED_BY_COSTUME)
            SetSlotItem(covered.slot, m_slots[covered.slot].item, 0);
}

void CIComposite::ItemHasChanged(ItemId item)
{
    const auto recolor = [this](uint32_t slot)
    {
        if (!m_slots[slot].costume)
            return;
        m_slots[slot].shown = Covered(slot, m_slots[slot].shown);
        RefreshItem(slot);
    };
    for (uint32_t slot = 0; slot < COMPOSITE_EQUIPMENT_SLOTS; ++slot)
    {
        Slot& place = m_slots[slot];
        if (place.item != item)
            continue;
        place.shown = FindShown(slot, item);
        if (slot == ITEM_SLOT_HEAD_COSTUME)
            recolor(ITEM_SLOT_CAP);
        if (slot == ITEM_SLOT_COSTUME)
            for (const CoveredSlot& covered : COVERED_BY_COSTUME)
                recolor(covered.slot);
        RefreshItem(slot);
    }
}

// ---- Linked models ---------------------------------------------------------------------------------------------------

void CIComposite::AttachItem(uint32_t slot)
{
    for (uint32_t link = 0; link < m_links.size(); ++link)
        if (IsHeldAt(m_slots[slot].shown, link))
        {
            m_links[link].slot = slot;
            m_links[link].Change();
            Queue();
        }
}

// Slots change one after the other, so another one's item may have taken the hand already.
void CIComposite::RemoveItem(uint32_t slot)
{
    for (uint32_t link = 0; link < m_links.size(); ++link)
        if (m_links[link].slot == slot)
        {
            m_links[link].slot = FindFeedingSlot(link, slot);
            m_links[link].Change();
            Queue();
        }
}

// Whose item was held there before, if it still is; or none.
uint32_t CIComposite::FindFeedingSlot(uint32_t link, uint32_t besides) const
{
    for (uint32_t slot = 0; slot < m_slots.size(); ++slot)
        if (slot != besides && m_slots[slot].shown.id && !(m_slots[slot].shown.flags & ITEM_COMPOSITE) &&
            IsHeldAt(m_slots[slot].shown, link))
            return slot;
    return COMPOSITE_EQUIPMENT_SLOTS;
}

void CIComposite::RefreshItem(uint32_t slot)
{
    for (Link& link : m_links)
        if (link.slot == slot)
            link.Change();
    Queue();
}

HModel CIComposite::GetSlotModel(uint32_t slot) const
{
    const auto link = std::ranges::find(m_links, slot, &Link::slot);     // of both hands the left one
    if (m_slots[slot].item == ItemId{} || link == m_links.end() || !link->model)
        return nullptr;
    return HandleDuplicate(link->model.get());
}

uint32_t CIComposite::GetItemClassFlags(uint32_t slot) const
{
    const Owned<HModel> model(GetSlotModel(slot));
    return model ? ModelGetFileFlags(model.get()) : 0;
}

// What the hands hold stays there until all that comes in its place can be seen: nobody fights with empty ones. They are
// empty only while the file of an item is still to come.
bool CIComposite::Update()
{
    bool holds = false, isLoading = false;
    for (Link& link : m_links)
    {
        if (!link.isDirty)
            continue;
        if (!link.next)
            link.next.reset(MakeLinkedModel(link));
        holds |= link.model != nullptr;
        isLoading |=
            link.next && ModelIsLoaded(link.next.get()) && !ModelMaterialsReady(*MdlGetInstance(link.next.get()));
    }
    if (holds && isLoading)
        return false;

    bool isWhole = true;
    for (size_t i = 0; i < m_links.size(); ++i)
    {
        Link& link = m_links[i];
        if (!link.isDirty)
            continue;
        if (link.model)
            ModelUnlink(m_model.get(), LINK_LOCATIONS[i], link.model.get());
        link.model = std::move(link.next);
        if (link.model)
            ModelLink(m_model.get(), LINK_LOCATIONS[i], link.model.get());
        link.isDirty = IsOnItsWay(link);
        isWhole &= !link.isDirty;
    }
    return isWhole;
}

// While the item's file is still to come.
bool CIComposite::IsOnItsWay(const Link& link) const
{
    const uint32_t file = link.slot != COMPOSITE_EQUIPMENT_SLOTS ? m_slots[link.slot].shown.id : 0;
    return file && !FileArchiveFindStream(nullptr, FileId{file}, 0);
}

// Null for an empty place.
HModel CIComposite::MakeLinkedModel(const Link& link) const
{
    if (link.slot == COMPOSITE_EQUIPMENT_SLOTS || !m_slots[link.slot].shown.id || IsOnItsWay(link))
        return nullptr;
    const ModelItem& item = m_slots[link.slot].shown;
    Owned<HModel> model(ModelCreate(FileId{item.id}, {}, MODEL_NO_IMPOSTOR));
    if (!AcceptLinkedModel(model.get()))
        return nullptr;
    ModelSetScale(model.get(), GetLinkedScale());
    if (!ConstItemColorIsNeutral(item.color, item.flags))
        CompositeColorLinkedModel(model.get(), item);
    return model.release();
}

// Weapons fit the size of whoever holds them.
float CIComposite::GetLinkedScale() const
{
    constexpr float PERSON = 72, SMALL = 48, LARGE = 96;
    const float scale = ModelGetDefaultScale(m_model.get());
    if (scale != 1)
        return scale;
    const ModelCylinder body = ModelGetBoundingCylinder(m_model.get());
    const float height = (body.top - body.bottom) * ModelGetScale(m_model.get());
    return height < SMALL || height > LARGE ? std::clamp(height / PERSON, 0.8f, 1.2f) : 1;
}
