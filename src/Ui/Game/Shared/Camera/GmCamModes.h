// The ways of the camera. Each lives from the moment when it takes over until another one does, and leads the state in
// every frame.
#pragma once

#include "Base/rtl/Ids.h"
#include "Ui/Game/Shared/Camera/GmCamState.h"

#include <cstdint>
#include <variant>

struct GmCamera
{
    GmCamState state;
    AgentId agent{};         // that is followed, or else
    uint32_t marker = 0;     // a place on the map

    // Effects on the own character lead the camera, too.
    bool isHigh = false;       // from behind its shoulder, far above
    bool isRaised = false;     // over its head

    // Lasts over changes of the map.
    bool isFirstPerson = false;
    float wheelOut = 0;     // the wheel has to turn so far before it ends

    void SetFollowLimits();
};

// What a way does unless it says otherwise. An update answers whether there is a view.
struct GmCamMode
{
    void Drag(GmCamera& camera, uint32_t buttons, const Vec2& move) { camera.state.Drag(buttons, move); }
    void Wheel(GmCamera& camera, int32_t steps) { camera.state.Wheel(steps); }
    void Leave(GmCamera&) {}
};

// Behind somebody: who stands or walks by keys, steers, or walks towards the mouse.
struct GmCamFollowStyle
{
    float rate;
    bool turnsPlayer;     // when it turns, unless one looks about
    bool firstPerson;     // can begin
    bool zoomsBySelf;     // for whoever never did
};
class GmCamFollow : public GmCamMode
{
public:
    GmCamFollow(GmCamera& camera, const GmCamFollowStyle& style);
    bool Update(GmCamera& camera, float seconds);
    void Drag(GmCamera& camera, uint32_t buttons, const Vec2& move);
    void Wheel(GmCamera& camera, int32_t steps);
    void Leave(GmCamera& camera);

private:
    void LeaveFirstPerson(GmCamera& camera, float seconds);

    const GmCamFollowStyle* m_style;
    bool m_isAligned = true;     // the character looks where the camera does
};
extern const GmCamFollowStyle GM_CAM_FOLLOWS, GM_CAM_STEERS, GM_CAM_AUTO_WALKS;

// Sees the own character and its partner.
class GmCamPair : public GmCamMode
{
public:
    explicit GmCamPair(GmCamera& camera);
    bool Update(GmCamera& camera, float seconds);
    void Drag(GmCamera& camera, uint32_t buttons, const Vec2& move);
    void Wheel(GmCamera& camera, int32_t steps);

private:
    bool m_isAligned = false;
};

// As the cinematic leads it.
struct GmCamCinematic : GmCamMode
{
    bool Update(GmCamera& camera, float seconds);
    void Wheel(GmCamera&, int32_t) {}

    bool hasEnded = false;
};

// Round the dead.
class GmCamOrbit : public GmCamMode
{
public:
    explicit GmCamOrbit(GmCamera& camera);
    bool Update(GmCamera& camera, float seconds);
    void Drag(GmCamera& camera, uint32_t buttons, const Vec2& move);
    void Wheel(GmCamera& camera, int32_t steps);
    void Leave(GmCamera& camera);

private:
    float m_sign = 1;     // the shorter way to where they look
    bool m_isOrbiting = true;
    float m_height = 0;
};

// Flies by keys.
class GmCamFlight : public GmCamMode
{
public:
    explicit GmCamFlight(GmCamera& camera);
    bool Update(GmCamera& camera, float seconds);
    void Drag(GmCamera& camera, uint32_t buttons, const Vec2& move);
    void Wheel(GmCamera& camera, int32_t steps);
    void Leave(GmCamera& camera);

private:
    Vec3 m_place;
    float m_speed = 50, m_turnSpeed = 50;
    bool m_hasPrinted = false;
};

// Watches a match: somebody or a place.
class GmCamObserver : public GmCamMode
{
public:
    explicit GmCamObserver(GmCamera& camera);
    bool Update(GmCamera& camera, float seconds);
    void Leave(GmCamera& camera);

protected:
    struct Range
    {
        float leastDistance, mostDistance, nearPitch, farPitch, distance;
    };
    GmCamObserver(GmCamera& camera, const Range& range);

    AgentId m_agent{};
    GmCamPoint m_focus;
};

// The same, and looks for where most happens.
class GmCamDirector : public GmCamObserver
{
public:
    explicit GmCamDirector(GmCamera& camera);
    bool Update(GmCamera& camera, float seconds);

private:
    void Lead(GmCamera& camera, float seconds, const Vec3& crowd, const Vec3& opponents);

    float m_turnSpeed = 1, m_followSpeed = 1;
};

using GmCamAnyMode = std::variant<std::monostate, GmCamFollow, GmCamPair, GmCamCinematic, GmCamOrbit, GmCamFlight,
                                  GmCamObserver, GmCamDirector>;
