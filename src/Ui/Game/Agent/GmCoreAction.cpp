// Not built yet.
#include "Ui/Game/Agent/GmCoreAction.h"

#include "AgentView/AvApi.h"
#include "Client/Character/ChCli.h"
#include "Client/Item/ItCli.h"
#include "Client/Mission/MsCli.h"
#include "Events/WindowEvents.h"
#include "Ui/Game/Agent/GmWalk.h"
#include "Ui/Game/Common/GmHud.h"

constinit const FrClass GmCoreActionProc{};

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
    constexpr uint32_t IS_WEAPON = 0x02000000;
    const AgentId own = CharCliPlayerGetAgent();
    const ItemId weapon = ItCliAgentGetEquippedItem(own, 0).item;
    return ItCliItemExists(weapon) && ItCliItemGetData(weapon).flags & IS_WEAPON &&
           CharCliAgentGetBundle(own) == ItemId{};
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
        return MsCliGetInstanceKind() == InstanceKind::TOWN && AvCharDefFlag10(agent) ? Offer{TALK, Bit(TALK)}
                                                                                      : Offer{GO_TO};
    default:
        return {NONE};
    }
}
}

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
    constexpr uint32_t THE_DEAD = 0, TARGET = 10;
    CharCliCallTarget(AvCharIsKnown(agent) && IsDead(agent) ? THE_DEAD : TARGET, agent);
}

void GmCoreActionPerform(GmCoreAction action, AgentId agent, bool neverCalls)
{
    constexpr uint32_t GOING_THERE = 3;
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
            CharCliCallTarget(GOING_THERE, agent);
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
