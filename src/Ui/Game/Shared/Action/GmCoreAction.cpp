#include "Ui/Game/Shared/Action/GmCoreAction.h"

#include "AgentView/AvApi.h"
#include "Client/Character/ChCli.h"
#include "Client/Item/ItCli.h"
#include "Client/Mission/MsCli.h"
#include "Events/WindowEvents.h"
#include "Text/TextNames.h"
#include "Ui/ArtNames.h"
#include "Ui/Game/Shared/Action/GmWalk.h"
#include "Ui/Game/Shared/Item/GmItemHelpers.h"
#include "Ui/Game/Shared/Window/GmFollow.h"
#include "Ui/Game/Shared/Window/GmHud.h"
#include "Ui/GameControls/UiCtlDropMenu.h"

namespace
{
using enum GmCoreAction;

bool IsDead(AgentId agent)
{
    return AvCharGetFlags(agent) & CHAR_DEAD;
}

// With a weapon, and nothing else in the hands.
bool CanAttack()
{
    const AgentId own = CharCliPlayerGetAgent();
    const ItemId weapon = GmItemHelpersGetWeapon(own);
    return weapon != ItemId{} && ItCliItemGetData(weapon).flags & ITEM_WEAPON && CharCliAgentGetBundle(own) == ItemId{};
}

struct Offer
{
    GmCoreAction usual;
    uint32_t others = 0;     // besides walking there
};
constexpr uint32_t Bit(GmCoreAction action)
{
    return 1u << uint32_t(action);
}

Offer OfferOf(AgentId agent)
{
    const AvKind kind = AvAgentGetKind(agent);
    if (kind == AV_KIND_GADGET)
        return {USE, Bit(USE)};
    if (kind == AV_KIND_ITEM)
        return {PICK_UP, Bit(PICK_UP)};
    if (kind != AV_KIND_CHARACTER)
        return {NONE};
    if (IsDead(agent))
        return {GO_TO};
    switch (AvCharGetAllegiance(agent))
    {
    case Allegiance::ANIMAL:
    case Allegiance::ENEMY:
        return CanAttack() ? Offer{ATTACK, Bit(ATTACK)} : Offer{GO_TO};
    case Allegiance::NPC:
        return {TALK, Bit(TALK)};
    case Allegiance::FRIEND:
    case Allegiance::ALLY:
    case Allegiance::ALLY_5:
        return MsCliGetInstanceKind() == InstanceKind::TOWN && AvCharIsHenchman(agent) ? Offer{TALK, Bit(TALK)}
                                                                                       : Offer{GO_TO};
    default:
        return {NONE};
    }
}

// --- The menu ---

constexpr uint32_t MENU = 0;
constexpr uint32_t TELL_PARTY = uint32_t(NONE);     // an entry besides the actions

TextId TextOf(GmCoreAction action, AgentId agent)
{
    switch (action)
    {
    case ATTACK:
        return TEXT_MENU_ATTACK;
    case GO_TO:
        return AvAgentGetKind(agent) == AV_KIND_CHARACTER && !IsDead(agent) ? TextId{TEXT_MENU_FOLLOW}
                                                                            : TextId{TEXT_MENU_GO_THERE};
    case TALK:
        return TEXT_MENU_TALK;
    case PICK_UP:
        return TEXT_MENU_PICK_UP;
    case TRADE:
        return TEXT_MENU_TRADE;
    case USE:
        return TEXT_MENU_USE;
    case NONE:
        break;
    }
    return TEXT_MENU_TELL_PARTY;
}

class Button : public CtlInstance
{
public:
    FrFlow Paint(FrPaintMsg& in)
    {
        if (in.part == UI_CTL_MENU_ICON_ON || in.part == UI_CTL_MENU_ICON_OFF)
            in.model = UiArtAdd(Frame(), ART_EXPANDERS, in.rect, in.layer, in.part == UI_CTL_MENU_ICON_ON ? 2 : 0);
        else if (in.part == UI_CTL_MENU_LIGHT)
            in.model = UiArtAdd(Frame(), ART_EXPANDERS, in.rect, in.layer, 1);
        return FrFlow::STOP;
    }
    FrFlow Measure(FrMeasureMsg& in)
    {
        in.needed = {16, 16};
        return FrFlow::STOP;
    }
};
constexpr FrRow<Button> BUTTON_ROWS[] = {FrOn<FrPaintMsg, &Button::Paint>, FrOn<FrMeasureMsg, &Button::Measure>};
constinit const FrClass BUTTON_PROC = {.rows = BUTTON_ROWS, .base = &UiCtlMenuToggleProc};

class Menu : public GmFollower
{
public:
    void Create()
    {
        FrCreate(Frame(), {.id = MENU,
                           .proc = &UiCtlDropMenuProc,
                           .style = FR_STYLE_FILL | FR_STYLE_MEASURES,
                           .parameter = UiCtlDropMenuButton{&BUTTON_PROC}});
    }
    void Refresh() override { FrSendMessage(Child(MENU), UiCtlDropMenuRefillMsg{}); }
    void Measure(FrMeasureMsg& in) { GmMeasureFirstChild(Frame(), in); }

    // What happens by itself comes first.
    void Fill()
    {
        constexpr GmCoreAction ORDER[] = {ATTACK, PICK_UP, USE, GO_TO, TALK, TRADE};
        if (!AvAgentIsValid(Agent()) || MsCliIsObserving())
            return Add({.label = TEXT_MENU_NOTHING}, true);
        const AgentId own = CharCliPlayerGetAgent();
        if (Agent() != own && !IsDead(own))
        {
            const GmCoreAction usual = GmCoreActionGetDefault(Agent());
            const uint32_t all = GmCoreActionGetMask(Agent());
            const auto offer = [&](GmCoreAction action)
            {
                if (action != NONE && all & Bit(action))
                    Add({.value = uint32_t(action), .label = TextOf(action, Agent())});
            };
            offer(usual);
            for (const GmCoreAction action : ORDER)
                if (action != usual)
                    offer(action);
        }
        Add({.value = TELL_PARTY, .label = TEXT_MENU_TELL_PARTY});
    }
    void Choose(const UiCtlDropMenuChosen& in)
    {
        if (!AvAgentIsValid(Agent()))
            return;     // it has gone while the menu was open
        if (in.value == TELL_PARTY)
            GmCoreActionCall(Agent());
        else
            GmCoreActionPerform(GmCoreAction(in.value), Agent());
    }

private:
    void Add(const UiCtlDropMenuEntry& entry, bool isDisabled = false)
    {
        FrSendMessage(Child(MENU), UiCtlDropMenuAddMsg{entry, isDisabled});
    }
};
constexpr FrRow<Menu> MENU_ROWS[] = {
    FrOn<FrCreateMsg, &Menu::Create>,
    FrOn<FrMeasureMsg, &Menu::Measure>,
    FrFrom<MENU, UiCtlDropMenuOpened, &Menu::Fill>,
    FrFrom<MENU, UiCtlDropMenuChosen, &Menu::Choose>,
};
}

constinit const FrClass GmCoreActionProc = {.rows = MENU_ROWS};

GmCoreAction GmCoreActionGetDefault(AgentId agent)
{
    return ED_CHECK(AvAgentIsValid(agent)) ? OfferOf(agent).usual : NONE;
}

uint32_t GmCoreActionGetMask(AgentId agent)
{
    const bool canTrade = AvCharGetPlayerNumber(agent) != PlayerId{} && AvCharGetAllegiance(agent) != Allegiance::ENEMY;
    return OfferOf(agent).others | Bit(GO_TO) | (canTrade ? Bit(TRADE) : 0);
}

void GmCoreActionCall(AgentId agent)
{
    CharCliCallTarget(AvCharIsKnown(agent) && IsDead(agent) ? CALL_IS_DEAD : CALL_TARGET, agent);
}

void GmCoreActionPerform(GmCoreAction action, AgentId agent, bool neverCalls)
{
    if (!ED_CHECK(action < NONE && AvAgentIsValid(agent)))
        return;
    const bool calls = !neverCalls && GmIsActionKeyHeld();
    switch (action)
    {
    case ATTACK:
        CharCliAttack(agent, calls);
        if (agent == AvSelectGetSecondary())
            AvSelectSetTarget(agent);
        break;
    case GO_TO:
        if (AvAgentGetKind(agent) == AV_KIND_CHARACTER && !IsDead(agent))
            CharCliInteractCharacter(agent);
        else
            GmWalkMoveTo(AgGetAgentPosition(agent));
        if (calls)
            CharCliCallTarget(CALL_GOES_THERE, agent);
        break;
    case TALK:
        CharCliInteractNpc(agent, calls);
        break;
    case PICK_UP:
        CharCliPickUpItem(agent, calls);
        break;
    case TRADE:
        GamePost(TradeWanted{agent});
        break;
    case USE:
        CharCliInteractGadget(agent, calls);
        break;
    case NONE:
        break;
    }
}
