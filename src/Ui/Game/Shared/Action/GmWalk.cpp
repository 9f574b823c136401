#include "Ui/Game/Shared/Action/GmWalk.h"

#include "AgentView/AvApi.h"
#include "Base/rtl/Math.h"
#include "Base/rtl/Time.h"
#include "Client/Character/ChCli.h"
#include "Engine/Map/Map.h"
#include "Engine/Map/MapRecord.h"
#include "Graphics/Core/GrTrans.h"
#include "Platform/Evt/EvtRecall.h"
#include "Ui/Frame/FrKey.h"
#include "Ui/Game/Shared/Action/GmWalker.h"
#include "Ui/Game/Shared/Camera/GmCam.h"

namespace
{
// The own character. Without a player it is nowhere, and nothing moves.
class OwnBody : public GmWalkBody
{
public:
    PlayerId player{};

    TimeMs Now() const override { return TimeGetMs(); }
    bool IsThere() const override { return player != PlayerId{} && AvAgentIsValid(Agent()); }
    PathPos Place() const override { return AgGetAgentPosition(Agent()); }
    Vec2 Facing() const override { return CharCliGetOwnFacing(); }
    bool IsMoving() const override { return AvAgentGetVelocity(Agent()) != Vec3() || CharCliOwnIsMovementLocked(); }
    bool IsLocked() const override { return CharCliOwnIsMovementLocked(); }
    Vec2 CameraHeading() const override
    {
        const Vec3 direction = GmCamGetViewDirection();
        Vec2 heading = {direction.x, direction.y};
        return Vec2NormalizeInPlace(heading) ? heading : CharCliGetOwnFacing();
    }
    bool IsFreeLook() const override { return GmCamIsFreeLook(); }
    std::optional<PathPos> GroundAt(const Vec2& screen) const override
    {
        GmCamAim();
        const Vec3 eye = GrTransUnproject(false, screen.x, screen.y);
        const auto hit = MapIntersectSegment(eye, Vec3NormalizeTo(GrTransUnproject(true, screen.x, screen.y) - eye));
        struct Ground
        {
            PathPos place;
            uint32_t isThere;
        };
        const Ground ground =
            EvtRecall(FourCc("walk"), hit ? Ground{{hit->point.x, hit->point.y, hit->plane}, true} : Ground{{}, false});
        return ground.isThere ? std::optional(ground.place) : std::nullopt;
    }

    void Face(const Vec2& direction) override { CharCliOwnSetFacing(direction); }
    void Turn(float rate) override { CharCliPlayerTurn(rate); }
    void Walk(const Vec2& direction, float forward, float length, float strafe, bool sends) override
    {
        CharCliPlayerWalk(direction, forward, length, strafe, sends);
    }
    void WalkTo(const PathPos& place) override { CharCliPlayerMoveToward(place); }
    void Stop() override { CharCliPlayerSyncPosition(); }

    void SteersByKeys() override { GmCamNoteSteer(); }
    void SetWalking(bool on) override { GmCamSetRequest(GmCamRequest::WALKING, on); }
    void SetAutoWalking(bool on) override { GmCamSetRequest(GmCamRequest::AUTO_WALK, on); }

private:
    AgentId Agent() const { return CharCliPlayerGetAgentId(player); }
};
OwnBody s_body;
GmWalker s_walker(s_body);

bool IsEnabled()
{
    return s_body.player != PlayerId{};
}
}

void GmWalkStart(PlayerId player)
{
    GmWalkShutdown();
    s_body.player = player;
}

void GmWalkShutdown()
{
    s_walker.Reset();
    s_body.player = {};
    s_walker = GmWalker(s_body);
}

void GmWalkReset()
{
    s_walker.Reset();
}
void GmWalkSetDoubleTap(bool on)
{
    s_walker.SetDoubleTap(on);
}
void GmWalkUpdate(float seconds)
{
    s_walker.Update(seconds);
}
void GmWalkSuspend()
{
    s_walker.Suspend();
}
void GmWalkResume()
{
    s_walker.Resume();
}
void GmWalkStopAutorun()
{
    s_walker.StopAutorun();
}

// --- Keys and mouse ---

void GmWalkBindKeys(FrameId frame)
{
    for (const uint32_t action : {ACTION_STEP_LEFT, ACTION_STEP_RIGHT, ACTION_TURN_LEFT, ACTION_TURN_RIGHT,
                                  ACTION_WALK_BACK, ACTION_TURN_AROUND, ACTION_WALK, ACTION_RUN_ON})
        FrKeyBind(frame, action, FR_KEY_ANY);
}

bool GmWalkOnKeyDown(uint32_t action)
{
    return s_walker.KeyDown(action);
}
bool GmWalkOnKeyUp(uint32_t action)
{
    return s_walker.KeyUp(action);
}

void GmWalkClickToMove(Vec2 screen)
{
    if (!IsEnabled())
        return;
    s_walker.Click(screen);
    if (const std::optional<PathPos> ground = s_body.GroundAt(screen))
        AvSelectShowGroundMarker(*ground);
}
void GmWalkMouseWalkBegin()
{
    if (IsEnabled())
        s_walker.BeginMouseWalk();
}
void GmWalkOnMouseMove(Vec2 screen)
{
    s_walker.MoveMouse(screen);
}
void GmWalkSetMouseButtons(uint32_t held, bool isPress)
{
    s_walker.SetMouseButtons(held, isPress);
}
void GmWalkOnPrimaryRelease()
{
    s_walker.ReleasePrimary();
}

// --- Straight to a place ---

void GmWalkMoveTo(const PathPos& point)
{
    if (!IsEnabled())
        return;
    s_walker.Suspend();
    s_walker.SetTarget(point);
}

void GmWalkMoveToScreenPoint(Vec2 screen)
{
    if (const std::optional<PathPos> ground = IsEnabled() ? s_body.GroundAt(screen) : std::nullopt)
        CharCliPlayerMoveTo(*ground);
}

void GmWalkMoveToLocation(uint32_t index)
{
    constexpr uint32_t WALKED_TO = 1;     // the list of places
    if (const MapPoint* point = IsEnabled() ? MapGetMissionPoint(WALKED_TO, index) : nullptr)
        CharCliPlayerMoveTo({point->place.x, point->place.y});
}

std::optional<PathPos> GmWalkFindGround(Vec2 screen)
{
    return s_body.GroundAt(screen);
}
