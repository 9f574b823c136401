#include "Net/Client/GcApi.h"

#include "Base/rtl/Log.h"
#include "Base/rtl/Str.h"
#include "Net/Client/GcAuthCmd.h"
#include "Net/Client/GcGameCmd.h"
#include "Platform/Evt/EvtApi.h"
#include "Platform/Main/MainCli.h"
#include "Platform/Main/Param.h"
#include "Platform/Pref/PrApi.h"

#include <algorithm>

constinit GcPortalServices g_gcPortalServices = {};

namespace
{
// What the layers below this one ask of it.
[[maybe_unused]] const bool s_isKnownBelow = []
{
    g_mainServices.useAuthServer = GcConnUseAuthServer;
    g_mainServices.startConnections = GcStartup;
    g_mainServices.stopConnections = GcShutdown;
    g_prServices.accountRegion = [] { return static_cast<int32_t>(GcGetAccountRegion()); };
    g_prServices.storeAccountSettings = GcStoreAccountSettings;
    return true;
}();

// Log-in screens choose by these switches whether they use the portal.
void DecidePortal()
{
    if (ParamGetSwitch(ParamSlot::OLDAUTH))
    {
        LogPrint(LOG_INFO, "User override - portal ignored");
        ParamSetSwitch(ParamSlot::NEWAUTH, false);
        return;
    }
    if (ParamGetSwitch(ParamSlot::NEWAUTH))
        LogPrint(LOG_INFO, "User requested Portal");
    const bool isStarted = g_gcPortalServices.start && g_gcPortalServices.start(ParamGetString(ParamSlot::PORTAL));
    LogPrint(LOG_INFO, "Portal initialized = %u", uint32_t(isStarted));
    if (isStarted)
        return;
    ParamSetSwitch(ParamSlot::OLDAUTH, true);
    ParamSetSwitch(ParamSlot::NEWAUTH, false);
    LogPrint(LOG_FAILURE, "Portal forced off due to .dll init failure.");
}

void OnFrame(const EvtInfo&, const void*)
{
    GcFlushSends();
}

// Sends when there is a connection; answers why there is none.
template <uint32_t ID>
uint32_t SendNow(AuthOut<ID>&& message)
{
    const uint32_t status = GcGetAuthStatus();
    if (!status)
        GcAuthSend(std::move(message));
    return status;
}
}

// --- Start and end ---

void GcStartup(uint16_t port)
{
    DecidePortal();
    if (!ParamGetSwitch(ParamSlot::NOFQDN))
        ParamSetSwitch(ParamSlot::FQDN, true);
    GcAuthRegister();
    GcGameRegister();
    GcConnInit(port);
    GcSrvRegister();
    EvtRegisterHandler(EvtType::FRAME, OnFrame, 0);
    GcAuthEnsure();
}

void GcShutdown()
{
    if (GcRequestIsUnderWay(static_cast<uint32_t>(GcKind::LOGIN)))     // the player has waited for too long
        GcConnSaveLastAddress({});
    GcRequestSendStores();
    GcRequestDestroyAll();
    GcFlushSends(true);
    GcSrvCloseAll();
    GcConnShutdown();
    if (g_gcPortalServices.stop)
        g_gcPortalServices.stop();
    GcSrvDestroyAll();
    GcConnWaitIdle();
    GcAuthUnregister();
    GcGameUnregister();
    if (g_gcPortalServices.unload)
        g_gcPortalServices.unload();
}

// --- The account ---

void GcClearAccount()
{
    GcRequestSendStores();
    GcRequestCancel(GC_KIND_REQUEST);
    GcProcessRequests();
    GcAuthLogout();
    GcAccountReset();
    GcPost(GcLoggedIn{GcIsLoggedIn()});
    GcGetAccount().characters.Clear();
    GcAccountSetMasks({});
}

void GcGetAccountName(char16_t* buffer, size_t size)
{
    StrCopyW(buffer, GcGetAccount().name, size);
}

uint32_t GcGetAccountRegion()
{
    return GcGetAccount().region;
}

uint32_t GcGetAccountKind()
{
    return GcGetAccount().kind;
}

uint64_t GcGetAccountContentFlags(bool fixed)
{
    return fixed ? GcGetAccount().fixedMasks.content : GcGetAccount().masks.content;
}

uint64_t GcGetAccountAccessFlags(bool fixed)
{
    return fixed ? GcGetAccount().fixedMasks.access : GcGetAccount().masks.access;
}

uint32_t GcGetAccountFeatureCount(uint32_t feature)
{
    const auto& features = GcGetAccount().features;
    const auto found = std::lower_bound(features.begin(), features.end(), feature,
                                        [](const GcFeature& f, uint32_t wanted) { return f.id < wanted; });
    return found != features.end() && found->id == feature ? found->count : 0;
}

uint32_t GcGetAccountCounter()
{
    return GcGetAccount().counter;
}

void GcIncAccountCounter()
{
    ++GcGetAccount().counter;
}

bool GcGetListEntry(const GcBlock& id, GcListEntry* entry)
{
    for (const GcListEntry& known : GcGetAccount().entries)
        if (known.id == id)
        {
            *entry = known;
            return true;
        }
    return false;
}

// --- Characters ---

bool GcGetCharacter(uint32_t index, GcCharacterSummary* character)
{
    const auto& characters = GcGetAccount().characters;
    const bool exists = index < characters.Count();
    *character = exists ? characters[index] : GcCharacterSummary{};
    return exists;
}

GcCharacterSummary GcGetCharacterByName(const char16_t* name)
{
    const GcCharacterSummary* character = GcAccountFindCharacter(name ? name : GcGetAccount().characterName);
    return character ? *character : GcCharacterSummary{};
}

// --- The game ---

uint32_t GcGetDistrictRegion()
{
    return GcGetAccount().districtRegion;
}

void GcSetDistrictRegion(uint32_t region)
{
    if (region != GC_REGION_CURRENT)
        GcGetAccount().districtRegion = region;
}

void GcGetLatency(uint32_t* latest, uint32_t* average)
{
    const auto& samples = GcGetAccount().latencies;
    uint32_t sum = 0, count = 0;
    for (const uint32_t sample : samples)
    {
        sum += sample;
        count += sample != 0;
    }
    *latest = samples[0];
    *average = count ? sum / count : 0;
}

// --- Sent at once ---

uint32_t GcSendLoginSetting(uint32_t value)
{
    return SendNow(Out::AuthLoginSetting{.value = value & 0xFF});
}

uint32_t GcSetPlayerStatus(uint32_t status)
{
    return SendNow(Out::AuthPlayerStatus{.status = status});
}

uint32_t GcSendChatText(const char16_t* text)
{
    return SendNow(Out::AuthChatText{.text = text});
}

uint32_t GcGetAuthStatus()
{
    uint32_t key;
    return GcAuthGetStatus(&key);
}

// --- Ending requests ---

void GcCancelRequests(GcKind kind)
{
    if (kind == GcKind::LOGIN && g_gcPortalServices.cancelLogin)
        g_gcPortalServices.cancelLogin();
    GcRequestCancel(static_cast<uint32_t>(kind));
    GcProcessRequests();
}
