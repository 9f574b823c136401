// The slots of a bag, and the shelf of materials.
#pragma once

#include "Events/ItemEvents.h"
#include "Ui/Frame/Frame.h"
#include "Ui/Game/Shared/Item/GmItemHelpers.h"

// The parameter is the bag's position.
extern const FrClass InvBagProc;
extern const FrClass InvElementBagProc;     // materials: a line for each kind

constexpr uint32_t INV_PANE_PLAIN = 0x400;     // a style: without a title

FR_MESSAGE(64, InvPanePutMsg, ItemId item; bool splits;);     // the item, where there is room

// To the parent.
FR_MESSAGE(6, InvPaneDragDone);     // one that began here
FR_MESSAGE(7, InvPaneResized);

// What windows that show a container derive from. They keep no items: whatever happens to one, its slot is shown anew.
class InvPane : public CtlInstance
{
public:
    static const FrRows SHARED;

    void HearPlaced(const ItemPlaced& in) { ShowIfMine(in.agent, in.position, in.slot); }
    void HearLeft(const ItemLeft& in) { ShowIfMine(in.agent, in.position, in.slot); }
    void HearChanged(const ItemChanged& in) { ShowItem(in.item); }
    void HearSets(const ItemWeaponSetsChanged& in) { ShowItem(in.item); }
    void HearCompacted(const BagCompacted& in);

protected:
    void SetBag(uint32_t bag) { m_bag = bag; }
    uint32_t Bag() const { return m_bag; }
    bool IsMine(AgentId agent, uint32_t bag) const;     // of several players and heroes who have bags

    void ShowAll();
    void ShowItem(ItemId item);
    virtual void Show(uint32_t slot, ItemId item) = 0;     // none for an empty slot

private:
    void ShowIfMine(AgentId agent, uint32_t bag, uint32_t slot);

    uint32_t m_bag = 0;
};
