// The rules of walking: what is held and clicked becomes movements, apart from whoever carries them out.
//
// While the mouse walks, keys don't count; those that are still held go on when it lets go.
#pragma once

#include "Base/rtl/PathPos.h"
#include "Base/rtl/RtlMath.h"
#include "Base/rtl/Types.h"
#include "Text/ActionNames.h"

#include <cmath>
#include <map>
#include <optional>
#include <set>

// What walking needs to know, and what it asks for.
class GmWalkBody
{
public:
    virtual ~GmWalkBody() = default;

    virtual TimeMs Now() const = 0;
    virtual bool IsThere() const = 0;
    virtual PathPos Place() const = 0;
    virtual Vec2 Facing() const = 0;            // with length 1
    virtual bool IsMoving() const = 0;          // for whatever reason
    virtual bool IsLocked() const = 0;          // lies on the ground, or is kept in place
    virtual Vec2 CameraHeading() const = 0;     // with length 1
    virtual bool IsFreeLook() const = 0;
    virtual std::optional<PathPos> GroundAt(const Vec2& screen) const = 0;

    virtual void Face(const Vec2& direction) = 0;
    virtual void Turn(float rate) = 0;     // -1 to 1
    virtual void Walk(const Vec2& direction, float forward, float length, float strafe, bool sends) = 0;
    virtual void WalkTo(const PathPos& place) = 0;
    virtual void Stop() = 0;

    // What the camera is told.
    virtual void SteersByKeys() = 0;
    virtual void SetWalking(bool on) = 0;
    virtual void SetAutoWalking(bool on) = 0;
};

class GmWalker
{
public:
    explicit GmWalker(GmWalkBody& body) : m_body(&body) {}

    void Reset();
    void SetDoubleTap(bool on);
    bool KeyDown(uint32_t action);
    bool KeyUp(uint32_t action);
    void Update(float seconds);

    void Suspend();
    void Resume();
    void StopAutorun() { m_keys.autorun = false; }

    void Click(const Vec2& screen);
    void BeginMouseWalk();
    void MoveMouse(const Vec2& screen);
    void SetMouseButtons(uint32_t held, bool isPress);
    void ReleasePrimary();
    void SetTarget(const PathPos& place);

private:
    struct Keys
    {
        bool forward = false, backward = false, stepLeft = false, stepRight = false, turnLeft = false,
             turnRight = false, autorun = false;
    };
    struct Axes
    {
        float forward = 0, strafe = 0, turn = 0;

        bool Walks() const { return forward != 0 || strafe != 0; }
        bool Moves() const { return Walks() || turn != 0; }
    };
    struct Tap
    {
        TimeMs time = 0;
        bool isArmed = false;
    };

    bool TapsTwice(Tap& tap);
    bool Release(uint32_t action);
    void ReleaseTapped();
    void TurnAround();
    void EndHoldWalk();
    bool WalksToMouse();
    void HoldWalk();
    void TurnBack();
    Axes ReadAxes() const;
    void WalkByKeys(float seconds);
    void SendWalk(const Axes& axes, const Vec2& direction);
    void Go(const Vec2& direction, float length, const Axes& axes, bool sends);
    void SetTurn(float rate);
    void StopMoving();
    void TellCamera();

    GmWalkBody* m_body;
    bool m_hasDoubleTap = false, m_isSuspended = false;
    Keys m_keys;
    std::set<uint32_t> m_held;            // actions whose keys are down; what is typed into the chat is none of them
    std::map<uint32_t, bool> m_fresh;     // pressed since the last frame; whether they are up again
    Tap m_forwardTap, m_backwardTap;

    // The mouse
    bool m_isMouseWalking = false;     // the primary button was pressed on the world
    uint32_t m_otherButtons = 0;       // that are held
    Vec2 m_pointer;
    std::optional<TimeMs> m_pressTime;
    bool m_isHoldWalking = false;     // towards the mouse

    bool m_turnsAround = false;
    std::optional<TimeMs> m_turnAroundTime;

    // What was asked for last
    PathPos m_target = NOWHERE;
    bool m_isTargetPlace = false;     // else it lies in the direction in which one walks
    TimeMs m_sendTime = 0;
    Axes m_before;
    float m_turnSeconds = 0;
    float m_sentTurn = 0;
    bool m_wasMoving = false;

    static constexpr PathPos NOWHERE = {INFINITY, INFINITY};
};
