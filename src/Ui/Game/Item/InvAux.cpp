#include "Ui/Game/Item/InvAux.h"

#include "Client/Item/ItCli.h"
#include "Text/TextNames.h"
#include "Ui/Game/Item/InvPane.h"
#include "Ui/Game/Shared/Item/InvSlot.h"
#include "Ui/GameControls/UiControls.h"

namespace
{
constexpr uint32_t ACCEPT_ALL = 0, FIRST_SLOT = 1, COLUMNS = 4;
constexpr FrArea SLOT = {39, 48}, STEP = {41, 50};
constexpr float BUTTON = 32;     // with the room above it

class InvAux : public InvPane
{
public:
    void Create()
    {
        SetBag(INV_BAG_AUXILIARY);
        m_slots = ItCliOwnBagGetSlotCount(Bag());
        for (uint32_t slot = 0; slot < m_slots; ++slot)
        {
            const FrameId frame = FrCreate(Frame(), {.id = FIRST_SLOT + slot, .proc = &InvSlotProc});
            FrSendMessage(frame, InvSlotFlagsMsg{INV_SLOT_COUNTED});
        }
        FrCreate(Frame(), {.id = ACCEPT_ALL,
                           .proc = &UiCtlBtnProc,
                           .style = CTL_BTN_ART,
                           .parameter = TEXT_TAKE_ALL,
                           .name = u"AcceptAll"});
        FrFormApply(Frame(), u"Inventory-Aux");
        ShowAll();
    }
    void Place(const FrLayoutMsg& in)
    {
        for (uint32_t slot = 0; slot < m_slots; ++slot)
        {
            const float x = STEP.width * static_cast<float>(slot % COLUMNS);
            const float top = in.height - STEP.height * static_cast<float>(slot / COLUMNS);
            FrSetPlacement(Child(FIRST_SLOT + slot), {x, top - SLOT.height, x + SLOT.width, top});
        }
    }
    void Measure(FrMeasureMsg& in)
    {
        const uint32_t rows = (m_slots + COLUMNS - 1) / COLUMNS;
        in.needed = {STEP.width * COLUMNS - 2, STEP.height * static_cast<float>(rows) + BUTTON};
    }
    void Accept()
    {
        if (ItCliOwnBagGetItemCount(Bag()) > 0)
            ItCliAuxAcceptAll(Bag());
    }

protected:
    void Show(uint32_t slot, ItemId item) override
    {
        FrSendMessage(Child(FIRST_SLOT + slot), InvSlotItemMsg{item});
        if (ItCliOwnBagGetItemCount(Bag()) == 0)
            FrDestroy(Frame());
    }

private:
    uint32_t m_slots = 0;
};
constexpr FrRow<InvAux> ROWS[] = {
    FrOn<FrCreateMsg, &InvAux::Create>,
    FrOn<FrLayoutMsg, &InvAux::Place>,
    FrOn<FrMeasureMsg, &InvAux::Measure>,
    FrFrom<ACCEPT_ALL, CtlClicked, &InvAux::Accept>,
};
}

constinit const FrClass InvAuxProc = {.rows = ROWS};
