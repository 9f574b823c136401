// The slots of a bag, and the shelf of materials.
#pragma once

#include "Base/rtl/BitSet.h"
#include "Client/Item/ItCli.h"
#include "Events/ItemEvents.h"
#include "Ui/Frame/Frame.h"
#include "Ui/Game/Shared/Item/GmItemHelpers.h"
#include "Ui/Game/Shared/Window/GmLate.h"

// The parameter is the bag's position.
extern const FrClass InvBagProc;
extern const FrClass InvElementBagProc;     // materials: a line for each kind

constexpr uint32_t INV_PANE_PLAIN = 0x400;     // a style: without a title

FR_MESSAGE(64, InvPanePutMsg, ItemId item; bool splits;);     // the item, where there is room

// To the parent.
FR_MESSAGE(6, InvPaneDragDone);     // one that began here
FR_MESSAGE(7, InvPaneResized);

// What windows that show a container derive from. They keep no items: whatever happens to one, its slot is shown anew.
class InvPane : public GmLate
{
public:
    static const FrRows SHARED;

    template <typename Event>
    void HearBag(const Event& in)
    {
        if (IsMine(in.agent, in.position))
            ShowLater(0, ItCliOwnBagGetSlotCount(m_bag));
    }
    template <typename Event>
    void HearMoved(const Event& in)
    {
        if (IsMine(in.agent, in.position))
            ShowLater(in.slot);
    }
    template <typename Event>
    void HearItem(const Event& in)
    {
        if (ItCliItemGetBagIndex(in.item) == m_bag && ItCliItemGetOwner(in.item) == ItCliGetOwnInventoryAgent())
            ShowLater(ItCliItemGetSlotIndex(in.item));
    }
    void Refresh() override;

protected:
    void SetBag(uint32_t bag) { m_bag = bag; }
    uint32_t Bag() const { return m_bag; }
    bool IsMine(AgentId agent, uint32_t bag) const;     // of several players and heroes who have bags

    void ShowAll();
    virtual void Show(uint32_t slot, ItemId item) = 0;     // none for an empty slot

private:
    void ShowLater(uint32_t slot, uint32_t count = 1);

    uint32_t m_bag = 0;
    BitSet m_changed;     // slots; the others keep their tips and pictures
};
