// Not built yet.
#include "Client/Mission/MsCli.h"

void MsCliReset()
{
}

void MsCliRegisterEvents()
{
}

void MsCliUnregisterEvents()
{
}

MapId MsCliGetMapId()
{
    return MISSION_NONE;
}

MapId MsCliGetLastMapId()
{
    return MISSION_NONE;
}

InstanceKind MsCliGetInstanceKind()
{
    return InstanceKind::NONE;
}

PlayerId MsCliGetPlayerNumber()
{
    return {};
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
