// The view in play over flat land, with the test in place of the game server.
#pragma once

#include "AgentView/AvApi.h"
#include "Client/Chat/CtChat.h"
#include "Engine/Agent/Agent.h"
#include "Engine/Map/Map.h"
#include "Engine/Map/MapRecord.h"
#include "GameControls/GameFixture.h"
#include "Platform/Pref/PrApi.h"
#include "Ui/Game/Shared/Window/GmContext.h"
#include "Ui/Game/View/GmView.h"

class ViewTest : public GameWindowTest
{
protected:
    ViewTest()
    {
        constexpr float LAND = 4 * MAP_BLOCK;
        PrResetOnLogin();     // else windows that another test has left open lie over the land
        GmContextCreate();
        CtChatInit();
        MsProgress progress;
        MapSetCurrent(MapDataCreate({LAND, LAND}, progress));
        AgSetMapBounds(MapGetRect());
        AvStartup();
    }
    ~ViewTest() override
    {
        FrDestroyChildren(FR_ROOT);
        AvShutdown();
        MapSetCurrent(nullptr);
        CtChatExit();
        GmContextDestroy();
    }

    FrameId OpenView(const GmViewParam& parameter = {})
    {
        return FrCreate(m_window, {.proc = &GmViewProc, .style = FR_STYLE_FILL, .parameter = parameter});
    }
    void ShowFrame(float seconds)
    {
        m_user.Wait(seconds);
        FrBroadcast(FrUpdateMsg{seconds, seconds, nullptr});
        Show();
        FrBroadcast(FrRenderMsg{seconds});
        TextReleaseScratch();
    }
};
