#include "Ui/Game/Item/MarpConfirmRemoval.h"

#include "Client/Item/ItCli.h"
#include "Events/ItemEvents.h"
#include "Text/TextNames.h"
#include "Ui/GameControls/UiControls.h"

#include <optional>

namespace
{
enum : uint32_t
{
    YES,
    NO,
    QUESTION
};

CodedText AskAbout(MarpDeed deed, CodedText item)
{
    switch (deed)
    {
    case MarpDeed::DESTROY:
        return {TEXT_LOSS_DESTROY, Str1(item)};
    case MarpDeed::DROP:
        return {TEXT_LOSS_DROP, Str1(item)};
    case MarpDeed::EQUIP:
        return {TEXT_LOSS_PUT_ON, Str1(item)};
    case MarpDeed::MOVE:
        return {TEXT_LOSS_STORE, Str1(item)};
    case MarpDeed::SPLIT:
        return {TEXT_LOSS_DIVIDE, Str1(item)};
    case MarpDeed::GIVE:
        return {TEXT_LOSS_USE_UP, Str1(item)};
    }
    return {};
}

class MarpConfirmRemoval : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        constexpr uint32_t NAME = ITEM_NAME_COLORED | ITEM_NAME_WITH_QUANTITY;
        const auto& [item, deed] = in.Get<MarpConfirmRemovalParam>();
        m_item = item;
        FrCreate(Frame(), {.id = QUESTION,
                           .proc = &CtlTextMlProc,
                           .style = FR_STYLE_ARRANGED,
                           .parameter = AskAbout(deed, ItCliItemGetName(item, NAME))});
        AddButton(YES, CTL_BTN_ART | CTL_BTN_DEFAULT, TEXT_ACCEPT);
        AddButton(NO, CTL_BTN_ART | CTL_BTN_CANCEL, TEXT_CANCEL);
    }
    void Dress() { FrHandlerPush(Frame(), &UiCtlDlgProc, UI_CTL_DLG_CLOSE); }
    void Arrange(FrRoom& in)
    {
        constexpr uint32_t BUTTON = MARGINS_BOTTOM | MARGINS_RIGHT | MARGINS_CUT_WIDTH;
        constexpr float WIDTH = 280, GAP = 12;
        Margins room(in);
        room.Place(Child(QUESTION), MARGINS_TOP | MARGINS_LEFT | MARGINS_CUT_HEIGHT,
                   {.flags = MARGINS_WIDTH, .width = WIDTH});
        room.Inset(MARGINS_TOP, GAP);
        room.Place(Child(NO), BUTTON);
        room.Place(Child(YES), BUTTON);
    }

    void Confirm() { End(MarpConfirmed{m_item}); }
    void Decline() { End(MarpDeclined{m_item}); }
    void HearLeft(const ItemLeft& in) { EndIfAbout(in.item); }
    void HearUnequipped(const ItemUnequipped& in) { EndIfAbout(in.item); }

    void GetItem(MarpGetItemMsg& in) const { in.item = m_item; }
    void GetAgent(MarpGetAgentMsg& in) const
    {
        if (ED_CHECK(m_agent))
            in.agent = *m_agent;
    }
    void GetPlace(MarpGetPlaceMsg& in) const
    {
        if (ED_CHECK(m_place))
            in = {m_place->bag, m_place->slot};
    }
    void KeepAgent(const MarpKeepAgentMsg& in) { m_agent = in.agent; }
    void KeepPlace(const MarpKeepPlaceMsg& in) { m_place = in; }

private:
    void AddButton(uint32_t id, uint32_t style, TextId label) const
    {
        const FrameId button = FrCreate(
            Frame(), {.id = id, .proc = &UiCtlBtnProc, .style = style | FR_STYLE_ARRANGED, .parameter = label});
        FrHandlerSetFlags(button, &UiCtlBtnProc, UI_CTL_BTN_100);
    }
    template <typename Note>
    void End(const Note& note)
    {
        FrNotifyParent(Frame(), note);
        FrDestroy(Frame());
    }
    void EndIfAbout(ItemId item)
    {
        if (item == m_item)
            Decline();
    }

    ItemId m_item{};
    std::optional<AgentId> m_agent;     // both are the owner's
    std::optional<MarpKeepPlaceMsg> m_place;
};

constexpr FrRow<MarpConfirmRemoval> ROWS[] = {
    FrOn<FrCreateMsg, &MarpConfirmRemoval::Create>,
    FrOn<FrReadyMsg, &MarpConfirmRemoval::Dress>,
    FrOn<FrLayoutMsg, &MarpConfirmRemoval::Arrange>,
    FrOn<FrMeasureMsg, &MarpConfirmRemoval::Arrange>,
    FrFrom<YES, CtlClicked, &MarpConfirmRemoval::Confirm>,
    FrFrom<NO, CtlClicked, &MarpConfirmRemoval::Decline>,
    FrOn<FrCloseMsg, &MarpConfirmRemoval::Decline>,
    FrHear<ItemLeft, &MarpConfirmRemoval::HearLeft>,
    FrHear<ItemUnequipped, &MarpConfirmRemoval::HearUnequipped>,
    // what its owner keeps here
    FrOn<MarpGetItemMsg, &MarpConfirmRemoval::GetItem>,
    FrOn<MarpGetAgentMsg, &MarpConfirmRemoval::GetAgent>,
    FrOn<MarpGetPlaceMsg, &MarpConfirmRemoval::GetPlace>,
    FrOn<MarpKeepAgentMsg, &MarpConfirmRemoval::KeepAgent>,
    FrOn<MarpKeepPlaceMsg, &MarpConfirmRemoval::KeepPlace>,
};
}

constinit const FrClass MarpConfirmRemovalProc = {
    .rows = ROWS, .base = &CtlDefProc, .style = FR_STYLE_MODAL | FR_STYLE_WINDOW};
