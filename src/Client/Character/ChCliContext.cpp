#include "Client/Character/ChCliInt.h"

#include "Client/ClientServices.h"

void CharCliContext::Begin()
{
    ClientFillServices();
    AgRegisterAgentType(AgentType::CHARACTER, [](AgentId agent, uint32_t spawnValue)
                        { return CharAgentCreate(agent, DefinitionId{spawnValue}); });
}

// Agents that are still there go with the store, which tells nobody.
CharCliContext::~CharCliContext()
{
    while (CharAgentRecord* record = records.First())
        delete record;
}

void CharCliContextReset()
{
    static_cast<CharCliState&>(*s_client) = {};
    CharObserver& observer = s_client->observer;
    observer.TakeOff();
    observer.agent = {};
    observer.marker = 0;
}
