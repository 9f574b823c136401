// Not built yet.
#include "Client/Mission/MsCli.h"

#include "Client/ClientModule.h"
#include "Messages/MissionMsg.h"

namespace
{
// Where the player is, which other modules need to know. All else is still to come.
struct MissionState
{
    MapId map = MISSION_NONE;
    InstanceKind kind = InstanceKind::NONE;
    PlayerId player{};
};
const ClientModule<MissionState, PropSlot::MISSION> s_mission;

struct Receiver
{
    static void On(const In::InstanceInfo& in) { Enter(in, in.instance); }
    static void On(const In::MapJoin& in) { Enter(in, in.instance); }

    template <typename Message>
    static void Enter(const Message& in, const MsgInstance& instance)
    {
        if (IdNumber(instance.map) >= MISSION_COUNT || instance.kind > static_cast<uint32_t>(InstanceKind::NONE))
            return ClientRefuse(in);
        *s_mission = {instance.map, static_cast<InstanceKind>(instance.kind), instance.player};
    }
};
const GameReceiver<Receiver> s_receiver;
}

void MsCliReset()
{
    *s_mission = {};
}

void MsCliRegisterEvents()
{
}

void MsCliUnregisterEvents()
{
}

MapId MsCliGetMapId()
{
    return s_mission ? s_mission->map : MISSION_NONE;
}

MapId MsCliGetLastMapId()
{
    return MISSION_NONE;
}

InstanceKind MsCliGetInstanceKind()
{
    return s_mission ? s_mission->kind : InstanceKind::NONE;
}

PlayerId MsCliGetPlayerNumber()
{
    return s_mission ? s_mission->player : PlayerId{};
}

int32_t MsCliGetDistrictNumber()
{
    return {};
}

uint32_t MsCliGetDistrictRegion()
{
    return {};
}

uint32_t MsCliGetMapFlags()
{
    return {};
}

uint32_t MsCliGetMapKindField()
{
    return {};
}

uint32_t MsCliGetMapField1()
{
    return {};
}

bool MsCliIsMapType5()
{
    return {};
}

uint32_t MsCliGetRedirectKind(MapId, bool)
{
    return {};
}

bool MsCliGetChatRule()
{
    return {};
}

bool MsCliIsSpecialRegion()
{
    return {};
}

bool MsCliIsGameConnected()
{
    return {};
}

bool MsCliGetFlag2()
{
    return {};
}

bool MsCliGetFlag3()
{
    return {};
}

bool MsCliGetFlag4()
{
    return {};
}

bool MsCliGetStateFlag0()
{
    return {};
}

uint32_t MsCliGetServerValue()
{
    return {};
}

void MsCliSetTextLanguage(uint32_t)
{
}

void MsCliSetAudioLanguage(uint32_t)
{
}

const char16_t* MsCliGetCharacterName()
{
    return u"";
}

void MsCliSetCharacterName(const char16_t*)
{
}

const GcBlock& MsCliGetCharacterKey()
{
    static const GcBlock NONE{};
    return NONE;
}

void MsCliSetCharacterKey(const GcBlock&)
{
}

const char16_t* MsCliGetAccountName()
{
    return u"";
}

void MsCliSetAccountName(const char16_t*)
{
}

void MsCliSendCreateCharacter(const char16_t*, uint32_t)
{
}

void MsCliRequestReturn(bool)
{
}

void MsCliRequestTransfer(uint32_t, const GcBlock&)
{
}

void RedirectMission(uint32_t, MapId, uint32_t, uint32_t, uint32_t)
{
}

void MsCliRetryTransfer()
{
}

void MsCliCancelTransfer()
{
}

void MsCliCancelConnect()
{
}

bool MsCliIsTransferPending()
{
    return {};
}

bool MsCliResumeSaved()
{
    return {};
}

bool MsCliSavedRecordMatches(const GcBlock&)
{
    return {};
}

void MsCliDeleteTransferRecord()
{
}

ExeAddress MsCliGetServerAddress()
{
    return {};
}

ExeAddress MsCliGetSavedAddress()
{
    return {};
}
