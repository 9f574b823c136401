#include "Client/Character/ChCliInt.h"

namespace
{
struct Receiver
{
    static void On(const In::PetAdd& in)
    {
        if (CharCliPetFind(in.pet))
            return LogPrint(LOG_FAILURE, "PetAdd (agent %d, aiMode %d): Pet already added", IdNumber(in.pet), in.mode);
        PetData* pet = CharPutRecord(s_client->pets, in.pet);
        if (!pet)
            return ClientRefuse(in);
        *pet = {in.pet, in.owner, ClientKeepText(in.name), in.a, in.b, in.mode};
        GamePost(PetAdded{in.pet, in.mode});
    }
    static void On(const In::PetRemove& in)
    {
        if (!CharCliPetFind(in.pet))
            return LogPrint(LOG_FAILURE, "PetRemove (agent %d): Pet not added", IdNumber(in.pet));
        PetRemoveIfAny(in.pet);
    }
    static void On(const In::PetRename& in)
    {
        PetData* pet = s_client->pets.Find(in.pet);
        if (!pet)
            return LogPrint(LOG_FAILURE, "PetRename (agent %d): Pet data not reported", IdNumber(in.pet));
        pet->name = ClientKeepText(in.name);
        GamePost(PetRenamed{in.pet});
    }
};
const GameReceiver<Receiver> s_receiver;
}

const PetData* CharCliPetFind(AgentId agent)
{
    return s_client->pets.Find(agent);
}

std::span<const PetData> CharCliPetEnum()
{
    return s_client->pets;
}

void PetRemoveIfAny(AgentId agent)
{
    if (s_client->pets.Remove(agent))
        GamePost(PetRemoved{agent});
}

void PetSetMode(AgentId agent, uint32_t mode)
{
    PetData* pet = s_client->pets.Find(agent);
    if (!pet)
        return;
    pet->mode = mode;
    GamePost(PetModeChanged{agent, mode});
}

void PetSetTarget(AgentId agent, AgentId target)
{
    PetData* pet = s_client->pets.Find(agent);
    if (!pet)
        return;
    pet->target = target;
    GamePost(PetTargetChanged{agent, target});
}
