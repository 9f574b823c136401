#include "Ui/Game/Item/InvAggregate.h"

#include "Client/Item/ItCli.h"
#include "Events/ItemEvents.h"
#include "Ui/Game/Item/InvPane.h"

namespace
{
constexpr uint32_t BAGS = INV_CARRIED_BAGS - 1;

class InvAggregate : public GmLate
{
public:
    void Refresh() override
    {
        FrDestroyChildren(Frame());
        for (uint32_t bag = 0; bag < BAGS; ++bag)
            if (ItCliOwnBagGetId(bag) != ContainerId{})
                FrCreate(Frame(), {.id = bag, .proc = &InvBagProc, .style = FR_STYLE_ARRANGED, .parameter = bag});
        FrUpdateRect(Frame());
    }
    void Arrange(FrRoom& in)
    {
        constexpr float GAP = 4;
        Margins room(in);
        for (uint32_t bag = 0, shown = 0; bag < BAGS; ++bag)
            if (const FrameId pane = Child(bag); FrIsValid(pane))
            {
                if (shown++ > 0)
                    room.Inset(MARGINS_TOP, GAP);
                room.Place(pane, MARGINS_TOP | MARGINS_CENTRE | MARGINS_CUT_HEIGHT);
            }
    }
    void Hear(const FrNotifyMsg& in)
    {
        if (in.As<InvPaneResized>())
            FrUpdateRect(Frame());
    }
};
constexpr FrRow<InvAggregate> ROWS[] = {
    FrOn<FrCreateMsg, &InvAggregate::Refresh>,  FrOn<FrLayoutMsg, &InvAggregate::Arrange>,
    FrOn<FrMeasureMsg, &InvAggregate::Arrange>, FrOn<FrNotifyMsg, &InvAggregate::Hear>,
    FrHear<BagAdded, &InvAggregate::Later>,     FrHear<BagsSwapped, &InvAggregate::Later>,
    FrHear<BagRemoved, &InvAggregate::Later>,   FrHear<StoragePanesChanged, &InvAggregate::Later>,
};
}

constinit const FrClass InvAggregateProc = {.rows = ROWS};
