#include "Ui/Game/Look/GmOwnLook.h"

#include "Client/Character/ChCli.h"
#include "Client/Item/ItCli.h"
#include "Client/Mission/MsCli.h"

// Until the server has told of it, the usual one.
uint32_t GmOwnLookGet()
{
    const std::optional<CompositeItems> worn = CompositePlayerGetItems(nullptr);
    const uint32_t look = worn ? worn->appearance : CharCliPlayerGetRecord(MsCliGetPlayerNumber()).appearance;
    return CharCliAppearanceGetField(APPEARANCE_PROFESSION, look) ? look
                                                                  : CharCliAppearancePack(APPEARANCE_PROFESSION, 1);
}

void GmOwnLookWear(FrameId doll, uint32_t emptySlots, bool inField)
{
    if (!CharCliIsVisibilityFlagSet(CharCliVisibilityBit(CharCliPiece::COSTUME, !inField)))
        emptySlots |= 1 << ITEM_SLOT_COSTUME;
    if (!CharCliIsVisibilityFlagSet(CharCliVisibilityBit(CharCliPiece::HEAD_COSTUME, !inField)))
        emptySlots |= 1 << ITEM_SLOT_HEAD_COSTUME;
    for (uint32_t slot = 0; slot < COMPOSITE_EQUIPMENT_SLOTS; ++slot)
    {
        const ItemId item = ItCliAgentGetEquippedItem(ItCliGetOwnInventoryAgent(), slot).item;
        FrSendMessage(doll, GmDollItemMsg{emptySlots >> slot & 1 ? ItemId{} : item, slot});
    }
}

uint32_t GmLookWith(uint32_t look, uint32_t field, uint32_t value)
{
    return (look & ~CharCliAppearancePack(field, UINT32_MAX)) | CharCliAppearancePack(field, value);
}
