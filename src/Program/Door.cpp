#include "Program/Door.h"

#include "AgentView/AvApi.h"
#include "Client/Mission/MsCli.h"
#include "Engine/Agent/Agent.h"
#include "Engine/Map/Map.h"
#include "Events/CharEvents.h"
#include "Events/MissionEvents.h"
#include "Platform/Main/Param.h"
#include "Ui/Game/Camera/GmCam.h"
#include "Ui/Game/View/GmView.h"

namespace
{
enum : uint32_t
{
    OUTSIDE,
    VIEW
};

class Door : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        m_outside = in.Get<DoorParam>().outside;
        if (const FileId file{ParamGetInt(ParamSlot::STARTMAP)}; file != FILE_ID_NONE && Open(file))
            return Fly();
        Show(OUTSIDE, m_outside);
    }
    void End() { Close(); }

    void Load(MapWanted& in)
    {
        const MsCliMapJoin& join = *in.join;
        const FileId file = join.mapFile != FILE_ID_NONE ? join.mapFile : ConstMissionGet(join.map).file;
        in.isLoaded = Open(file);
        if (!in.isLoaded)
            return Leave();
        MapSetId(join.map);
        GmCamLoadView({join.place.x, join.place.y}, join.angle);
    }
    void Enter() { Show(VIEW, &GmViewProc); }

    // Whoever travels leaves one game for the next, and sees nothing between the two.
    void SetOut() { m_travels = true; }
    void Arrive(GameConnectResult& in)
    {
        m_travels = false;
        if (in.result && Child(OUTSIDE) == FrameId{})
            Leave();
    }
    void EndGame()
    {
        if (m_travels)
            Close();
        else
            Leave();
    }
    void Leave()
    {
        Close();
        Show(OUTSIDE, m_outside);
    }

private:
    // One of both.
    void Show(uint32_t child, const FrClass* proc)
    {
        FrDestroyChildren(Frame());
        FrCreate(Frame(), {.id = child, .proc = proc, .style = FR_STYLE_FILL});
    }

    bool Open(FileId file)
    {
        Close();
        if (!MapLoad(file))
            return false;
        AgSetMapBounds(MapGetRect());
        AvStartup();
        return true;
    }
    void Close()
    {
        FrDestroy(Child(VIEW));
        if (!MapIsLoaded())
            return;
        AvShutdown();
        MapUnload();
    }

    // Looks at a map without a server.
    void Fly()
    {
        const Rect map = MapGetRect();
        GmCamLoadView({(map.x0 + map.x1) / 2, (map.y0 + map.y1) / 2}, 0);
        Enter();
        GmCamSetRequest(GmCamRequest::FREE_FLIGHT, true);
        GamePost(ServerOptionsChanged{});     // keys are bound anew
    }

    const FrClass* m_outside = nullptr;
    bool m_travels = false;
};

constexpr FrRow<Door> ROWS[] = {
    FrOn<FrCreateMsg, &Door::Create>,
    FrOn<FrDestroyMsg, &Door::End>,
    FrHear<MapWanted, &Door::Load>,
    FrHear<WorldReported, &Door::Enter>,
    FrHear<GameConnecting, &Door::SetOut>,
    FrHear<GameConnectResult, &Door::Arrive>,
    FrHear<GameConnectionClosed, &Door::EndGame>,
};
}

constinit const FrClass DoorProc = {.rows = ROWS};
