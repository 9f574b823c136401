// A client process whose player enters the map of a realm.
#pragma once

#include "Client/Mission/MsCli.h"
#include "Net/Client/ClientProcess.h"
#include "Net/Client/GcApi.h"

// From a test's own start. The procedure hears what came of the log-in.
inline void RealmPlayerEnter(void (*onLogin)(uint32_t result))
{
    static void (*s_onLogin)(uint32_t result);
    s_onLogin = onLogin;
    MsCliRegisterEvents();
    EvtRegisterHandler(
        EvtType::APPLICATION,
        [](const EvtInfo&, const void* payload)
        {
            if (const auto* login = GcEventAs<GcLoginReply>(payload))
            {
                s_onLogin(login->result);
                MsCliSetCharacterName(login->character);
                MsCliSetCharacterKey(login->characterBlock);
                RedirectMission(1, MapId{}, GC_REGION_CURRENT, 0, ~0u);
            }
        },
        0);
    GcRequestLogin(ParamGetString(ParamSlot::EMAIL), u"throw-away", ParamGetString(ParamSlot::CHARACTER), u"", false);
}
