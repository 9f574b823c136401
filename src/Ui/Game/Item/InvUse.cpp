#include "Ui/Game/Item/InvUse.h"

#include "Client/Character/ChCli.h"
#include "Client/Item/ItCli.h"
#include "Events/WindowEvents.h"
#include "Graphics/Core/GrTex.h"
#include "Messages/KitKind.h"
#include "Text/Const/ConstItemColor.h"
#include "Ui/ArtNames.h"
#include "Ui/Game/Shared/Item/InvSlot.h"
#include "Ui/Shell/UiApi.h"

namespace
{
constexpr FileId KIT_TAKEN{91621}, DYE_TAKEN{91633};

void Carry(FrameId slot, GmDragUseKind kind, const UiArt* cursor = nullptr)
{
    const Owned<HGrTexture> texture(cursor ? GrTextureLoad(cursor->name, GR_TEX_ONE_LEVEL) : nullptr);
    FrSendMessage(slot, InvSlotUseMsg{kind, texture.get()});
}

void CarryDye(FrameId slot, ItemId item)
{
    const uint32_t dye = ItCliItemGetDye(item), flags = ItCliItemGetData(item).flags;
    const Owned<HGrTexture> texture(GrTextureLoad(ART_CURSOR_DYE.name, GR_TEX_ONE_LEVEL | GR_TEX_MODIFIABLE));
    if (texture && !ConstItemColorIsNeutral(dye, flags | ITEM_DYED))
    {
        const auto [brightness, contrast, hue, saturation, value] = ConstItemColorDecode(dye, 0);
        GrTextureAdjustColors(texture.get(), {brightness, contrast, hue, saturation, value});
    }
    FrSendMessage(slot, InvSlotUseMsg{GmDragUseKind::DYE, texture.get()});
    UiPlaySound(DYE_TAKEN);
}

void UseKit(FrameId slot, ItemId item)
{
    switch (ItCliItemGetKitKind(item))
    {
    case KIT_OPENS:
        return ItCliItemUse(item);
    case KIT_SALVAGES:
    case KIT_SALVAGES_MATERIALS:
    case KIT_SALVAGES_PARTS:
        Carry(slot, GmDragUseKind::SALVAGE);
        break;
    case KIT_IDENTIFIES:
        Carry(slot, GmDragUseKind::KIT, &ART_CURSOR_KIT);
        break;
    default:
        Carry(slot, GmDragUseKind::KIT, &ART_CURSOR_SALVAGE);
    }
    UiPlaySound(KIT_TAKEN);
}

void UseByType(FrameId slot, ItemId item)
{
    switch (ItCliItemGetData(item).type)
    {
    case ITEM_TYPE_UPGRADE:
        return Carry(slot, GmDragUseKind::UPGRADE, &ART_CURSOR_SALVAGE);
    case ITEM_TYPE_DYE:
        return CarryDye(slot, item);
    case ITEM_TYPE_TROPHY:
        return Carry(slot, GmDragUseKind::OTHER, &ART_CURSOR_DYE);
    case ITEM_TYPE_KIT:
        return UseKit(slot, item);
    case ITEM_TYPE_USABLE:
    case ITEM_TYPE_SCROLL:
    case ITEM_TYPE_TICKET:
    case ITEM_TYPE_FIGURINE:
    case ITEM_TYPE_BOOK:
        return ItCliItemUse(item);
    default:
        break;
    }
}
}

void InvUse(FrameId slot, ItemId item)
{
    const ItCliItemData& data = ItCliItemGetData(item);
    if (data.flags & ITEM_USABLE)
        return UseByType(slot, item);
    if (ItCliItemIsEquippable(item))
        GamePost(EquipWanted{item, GamePost(EquipmentAgentAsked{CharCliPlayerGetAgent()}).agent});
    else if (data.type == ITEM_TYPE_BAG)
        ItCliRequestBagEquip(item, BAG_ANY);
}
