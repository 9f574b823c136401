#include "Ui/Game/Item/Inv.h"

#include "Client/Character/ChCli.h"
#include "Client/Item/ItCli.h"
#include "Events/ItemEvents.h"
#include "Platform/Pref/PrApi.h"
#include "Text/ActionNames.h"
#include "Text/TextNames.h"
#include "Ui/Game/Item/InvBags.h"
#include "Ui/Game/Item/InvEquipment.h"
#include "Ui/Game/Item/InvPane.h"
#include "Ui/Game/Shared/Doll/GmPosseRoster.h"
#include "Ui/Game/Shared/Window/GmDrag.h"
#include "Ui/Game/Shared/Window/GmFollow.h"
#include "Ui/GameControls/UiControls.h"

namespace
{
// The panes of the bags come before them, by the numbers of the bags.
enum : uint32_t
{
    BAGS = 6,
    EQUIPMENT,
    DIVIDER,
    WHOSE
};
constexpr FrChild CHILDREN[] = {
    {BAGS, u"Inventory-Bags", &InvBagsProc, FR_STYLE_ARRANGED},
    {EQUIPMENT, u"Inventory-Equipment", &InvEquipmentProc, FR_STYLE_ARRANGED},
    {DIVIDER, nullptr, &UiCtlSeparatorProc, FR_STYLE_ARRANGED},
    {WHOSE, nullptr, &GmPosseRosterProc, FR_STYLE_ARRANGED},
};
constexpr uint32_t KEYS = 4;     // actions for the first bags

class Inv : public CtlInstance
{
public:
    void Create()
    {
        FrSetMouseMask(Frame(), FR_MOUSE_DROP);
        FrCreateChildren(Frame(), CHILDREN);
        if (!AreBagsElsewhere())
            TakeBack();
        else
            Open(INV_BAG_EQUIPMENT);
        const AgentId chosen = FrSendMessage(Child(WHOSE), GmRosterGetMsg{}).agent;
        ShowAgent(chosen != AgentId{} ? chosen : CharCliPlayerGetAgent());
        for (uint32_t key = ACTION_BACKPACK; key < ACTION_BACKPACK + KEYS; ++key)
            FrKeyBind(Frame(), key, FR_KEY_ANY);
    }
    void Arrange(FrRoom& in);

    // --- The open bag ---
    void MakeRoom()
    {
        if (m_open == BAG_NONE || m_open == INV_BAG_EQUIPMENT)
            return;
        Toggle(m_open);
        Open(INV_BAG_EQUIPMENT);
    }
    void TakeBack()
    {
        if (const uint32_t stored = PrGetNumber(PR_NUMBER_INVENTORY_BAG))
            Open(stored - 1);
    }
    void Show(const InvShowBagMsg& in)
    {
        if (!AreBagsElsewhere())
            Open(in.bag);
    }
    void ToggleBag(const InvToggleBagMsg& in)
    {
        if (!AreBagsElsewhere())
            Toggle(in.bag);
    }
    void Swap(const BagsSwapped& in)
    {
        if (IsOpen(in.agent, in.position) || IsOpen(in.agent, in.otherPosition))
            Toggle(m_open);
    }
    void Remove(const BagRemoved& in)
    {
        if (IsOpen(in.agent, in.position))
            Toggle(m_open);
    }

    // --- What the player does ---
    void KeyDown(const FrKeyDownMsg& in)
    {
        const uint32_t bag = in.key - ACTION_BACKPACK;
        if (bag < KEYS && ItCliOwnBagGetItem(bag) != ItemId{})
            OpenHere(bag);
    }
    void ClickBag(const InvBagClicked& in)
    {
        if (in.bag == INV_BAG_EQUIPMENT)
            Open(in.bag);
        else
            OpenHere(in.bag);
    }

    // The pane from which the player drags something must stay until he lets go.
    void RestOnBag(const InvBagDragRests& in)
    {
        if (in.bag == m_open || ItCliOwnBagGetItem(in.bag) == ItemId{} || AreBagsElsewhere())
            return;
        FrShow(Child(m_open), false);
        m_open = BAG_NONE;
        Open(in.bag);
    }
    void HearPane(const FrNotifyMsg& in)
    {
        if (in.child >= INV_CARRIED_BAGS)
            return;
        if (in.As<InvPaneResized>())
            FrUpdateRect(Frame());
        else if (in.As<InvPaneDragDone>())
            for (uint32_t bag = 0; bag < INV_CARRIED_BAGS; ++bag)
                if (bag != m_open)
                    FrDestroy(Child(bag));
    }
    void Judge(FrDragOverMsg& in)
    {
        const GmDragMoney* money = in.As<GmDragMoney>();
        in.answer = money && money->isStored ? GM_DRAG_TAKEN : GM_DRAG_REFUSED;
    }
    void Choose(const GmRosterChosen& in) { ShowAgent(in.agent); }
    void AskForSets() { FrNotifyParent(Frame(), InvSetsWanted{}); }
    void AskForPvpItems() { FrNotifyParent(Frame(), InvPvpItemsWanted{}); }

private:
    bool IsOpen(AgentId agent, uint32_t bag) const { return bag == m_open && agent == ItCliGetOwnInventoryAgent(); }
    bool AreBagsElsewhere() const { return FrNotifyParent(Frame(), InvAreBagsElsewhere{}).answer; }

    void OpenHere(uint32_t bag)
    {
        FrNotifyParent(Frame(), InvBagsWanted{});
        Open(bag);
    }
    void Open(uint32_t bag)
    {
        if (bag != m_open)
            Toggle(bag);
    }
    void Toggle(uint32_t bag);
    void ShowAgent(AgentId agent) const;
    void Stack(FrRoom& in, bool isBeside) const;

    static constexpr float BESIDE = 8;
    uint32_t m_open = BAG_NONE;
};

void Inv::Toggle(uint32_t bag)
{
    const uint32_t before = std::exchange(m_open, BAG_NONE);
    if (before != BAG_NONE)
        FrDestroy(Child(before));
    if (bag != before && bag < INV_CARRIED_BAGS && ItCliOwnBagGetItem(bag) != ItemId{})
        m_open = bag;
    FrSendMessage(Child(BAGS), InvBagsOpenMsg{m_open});
    FrUpdateRect(Frame());
    if (m_open == BAG_NONE)
        return;
    if (const FrameId hidden = Child(bag); FrIsValid(hidden))
        FrShow(hidden, true);
    else
        FrCreate(Frame(), {.id = bag, .proc = &InvBagProc, .style = FR_STYLE_ARRANGED, .parameter = bag});
    FrNotifyParent(Frame(), InvBagShown{bag});
    PrSetNumber(PR_NUMBER_INVENTORY_BAG, bag + 1);
}

void Inv::ShowAgent(AgentId agent) const
{
    FrSendMessage(Child(EQUIPMENT), GmAgentMsg{agent});
    const CodedText name = agent != AgentId{} ? CharCliAgentFindName(agent) : CodedText();
    FrSetLabel(Frame(),
               name ? CodedText(TEXT_NOTICE_LINE, Str1(TEXT_INVENTORY), Str2(name)) : CodedText(TEXT_INVENTORY));
}

// On low screens the open bag lies beside the rest: then the window is as wide as both.
void Inv::Arrange(FrRoom& in)
{
    const float width = FrMeasure(Child(EQUIPMENT)).width;     // the portraits take what there is
    const float bothWidths = m_open != BAG_NONE ? width + BESIDE + FrMeasure(Child(m_open)).width : 0;
    if (!in.isMeasured)
        return Stack(in, bothWidths > 0 && in.width > bothWidths - 1);
    FrRoom room = in;
    room.width = width;
    Stack(room, false);
    if (room.needed.height > in.height && bothWidths > 0)
    {
        room = in;
        room.width = bothWidths;
        Stack(room, true);
    }
    in.needed = room.needed;
}

void Inv::Stack(FrRoom& in, bool isBeside) const
{
    constexpr uint32_t ROW = MARGINS_TOP | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT;
    constexpr uint32_t MIDDLE = MARGINS_TOP | MARGINS_CENTRE | MARGINS_CUT_HEIGHT;
    Margins room(in);
    if (isBeside)
    {
        room.Place(Child(m_open), MARGINS_TOP | MARGINS_LEFT | MARGINS_CUT_WIDTH);
        room.Inset(MARGINS_LEFT, BESIDE);
    }
    room.Place(Child(WHOSE), MIDDLE);
    room.Inset(MARGINS_TOP, 2);
    room.Place(Child(DIVIDER), ROW);
    room.Place(Child(EQUIPMENT), MIDDLE);
    room.Inset(MARGINS_TOP, 5);
    room.Place(Child(BAGS), MIDDLE);
    if (m_open == BAG_NONE || isBeside)
        return;
    room.Inset(MARGINS_TOP, 8);
    room.Place(Child(m_open), MIDDLE);
}

constexpr FrRow<Inv> ROWS[] = {
    FrOn<FrCreateMsg, &Inv::Create>,
    FrOn<FrLayoutMsg, &Inv::Arrange>,
    FrOn<FrMeasureMsg, &Inv::Arrange>,
    // the open bag
    FrOn<InvMakeRoomMsg, &Inv::MakeRoom>,
    FrOn<InvTakeBackMsg, &Inv::TakeBack>,
    FrOn<InvShowBagMsg, &Inv::Show>,
    FrOn<InvToggleBagMsg, &Inv::ToggleBag>,
    FrHear<BagsSwapped, &Inv::Swap>,
    FrHear<BagRemoved, &Inv::Remove>,
    // what the player does
    FrOn<FrKeyDownMsg, &Inv::KeyDown>,
    FrOn<FrDragOverMsg, &Inv::Judge>,
    FrFrom<BAGS, InvBagClicked, &Inv::ClickBag>,
    FrFrom<BAGS, InvBagDragRests, &Inv::RestOnBag>,
    FrFrom<EQUIPMENT, InvEquipmentSetsWanted, &Inv::AskForSets>,
    FrFrom<EQUIPMENT, InvEquipmentPvpWanted, &Inv::AskForPvpItems>,
    FrFrom<WHOSE, GmRosterChosen, &Inv::Choose>,
    FrOn<FrNotifyMsg, &Inv::HearPane>,
};
}

constinit const FrClass InvProc = {.rows = ROWS};
