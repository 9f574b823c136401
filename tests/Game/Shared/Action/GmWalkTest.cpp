#include "Ui/Game/Shared/Action/GmWalker.h"

#include "Ui/Frame/FrMouse.h"

#include <gtest/gtest.h>

#include <random>
#include <set>

namespace
{
constexpr float SPEED = 288;     // units a second
constexpr Vec2 NOWHERE_NEAR = {9, 9};

// A character that does at once what it is asked for.
class Body : public GmWalkBody
{
public:
    TimeMs now = 1000;
    PathPos place;
    Vec2 facing = {1, 0}, camera = {1, 0};
    std::string asked;
    int sent = 0;
    bool isWalking = false, isAutoWalking = false, isLocked = false;

    void Step(TimeMs time)
    {
        now += time;
        const Vec2 way = {m_goal.x - place.x, m_goal.y - place.y};
        const float left = std::sqrt(Vec2LengthSquared(way)), step = SPEED * static_cast<float>(time) / 1000;
        if (!m_isGoing)
            return;
        const float part = left > step ? step / left : 1;
        place = {place.x + way.x * part, place.y + way.y * part};
        m_isGoing = part < 1;
    }

    TimeMs Now() const override { return now; }
    bool IsThere() const override { return true; }
    PathPos Place() const override { return place; }
    Vec2 Facing() const override { return facing; }
    bool IsMoving() const override { return m_isGoing; }
    bool IsLocked() const override { return isLocked; }
    Vec2 CameraHeading() const override { return camera; }
    bool IsFreeLook() const override { return false; }
    std::optional<PathPos> GroundAt(const Vec2& screen) const override
    {
        return screen == NOWHERE_NEAR ? std::nullopt : std::optional(PathPos{screen.x * 1000, screen.y * 1000});
    }

    void Face(const Vec2& direction) override { facing = direction; }
    void Turn(float rate) override { asked += rate == 0 ? "turned " : "turn "; }
    void Walk(const Vec2& direction, float, float length, float, bool sends) override
    {
        m_goal = {place.x + direction.x * length, place.y + direction.y * length};
        m_isGoing = true;
        sent += sends;
        if (sends)
            asked += "walk ";
    }
    void WalkTo(const PathPos& goal) override
    {
        m_goal = goal;
        m_isGoing = true;
        asked += "goto ";
    }
    void Stop() override
    {
        m_isGoing = false;
        asked += "stop ";
    }
    void SteersByKeys() override {}
    void SetWalking(bool on) override { isWalking = on; }
    void SetAutoWalking(bool on) override { isAutoWalking = on; }

private:
    PathPos m_goal;
    bool m_isGoing = false;
};

class GmWalk : public testing::Test
{
protected:
    void Run(TimeMs time, TimeMs step = 20)
    {
        for (TimeMs end = body.now + time; body.now < end;)
        {
            body.Step(step);
            walker.Update(static_cast<float>(step) / 1000);
        }
    }
    void Down(uint32_t action) { walker.KeyDown(action); }
    void Up(uint32_t action) { walker.KeyUp(action); }
    std::string Asked() { return std::exchange(body.asked, ""); }

    Body body;
    GmWalker walker{body};
};
}

TEST_F(GmWalk, WalksWhileKeysAreHeld)
{
    body.camera = {0, 1};
    Down(ACTION_WALK);
    Run(1000);
    EXPECT_TRUE(body.isWalking);
    Up(ACTION_WALK);
    Run(1000);
    EXPECT_FALSE(body.isWalking);
    EXPECT_NEAR(body.place.x, 0, 1);
    EXPECT_NEAR(body.place.y, SPEED, 10);
    EXPECT_EQ(Asked(), "walk stop ");

    // The key that is still held takes over; both to the side and forward leans forward.
    Down(ACTION_STEP_LEFT);
    Down(ACTION_STEP_RIGHT);
    Up(ACTION_STEP_RIGHT);
    body.place = {};
    Run(1000);
    EXPECT_LT(body.place.x, -SPEED / 2);
    Down(ACTION_WALK);
    body.place = {};
    Run(1000);
    EXPECT_NEAR(body.place.y / -body.place.x, 2, 0.1);
}

TEST_F(GmWalk, TurnsSlowlyAtFirstWhileWalking)
{
    const auto turn = [&]
    {
        const float before = std::atan2(body.facing.y, body.facing.x);
        Run(400);
        return std::remainder(std::atan2(body.facing.y, body.facing.x) - before, 6.2831853f) / 0.4f / 2.0943952f;
    };
    Down(ACTION_TURN_LEFT);
    EXPECT_NEAR(turn(), 1, 0.06);
    Down(ACTION_WALK);     // goes on at full rate
    EXPECT_NEAR(turn(), 1, 0.06);
    Up(ACTION_TURN_LEFT);
    Run(100);
    Down(ACTION_TURN_LEFT);
    EXPECT_NEAR(turn(), 0.425, 0.06);
}

TEST_F(GmWalk, TwoTapsRunOnOrTurnRound)
{
    walker.SetDoubleTap(true);
    for (int i = 0; i < 2; ++i)
    {
        Down(ACTION_WALK);
        Run(40);
        Up(ACTION_WALK);
        Run(40);
    }
    Run(2000);
    EXPECT_GT(body.place.x, 1.8f * SPEED);
    Down(ACTION_WALK);
    Up(ACTION_WALK);
    Run(100);
    Asked();
    Run(1000);
    EXPECT_EQ(Asked(), "");

    for (int i = 0; i < 2; ++i)
    {
        Down(ACTION_WALK_BACK);
        Up(ACTION_WALK_BACK);
    }
    Run(20);
    EXPECT_EQ(body.facing, Vec2(-1, 0));
    EXPECT_TRUE(body.isWalking);     // the camera follows for half a second
    Run(400);
    EXPECT_TRUE(body.isWalking);
    Run(200);
    EXPECT_FALSE(body.isWalking);
}

TEST_F(GmWalk, GoesWhereTheMouseIs)
{
    walker.Click({1, 1});
    walker.SetMouseButtons(FR_MOUSE_LEFT, true);
    Run(100);
    walker.ReleasePrimary();
    Run(6000);
    EXPECT_EQ(Asked(), "goto ");
    EXPECT_NEAR(body.place.x, 1000, 1);

    // Held, it leads on.
    walker.Click({1, 0});
    Run(3000);
    EXPECT_TRUE(body.isAutoWalking);
    walker.MoveMouse({0, 0});
    Run(500);
    Asked();
    walker.ReleasePrimary();
    EXPECT_FALSE(body.isAutoWalking);
    EXPECT_EQ(Asked(), "stop ");

    // Both buttons run, without any ground under the mouse.
    walker.BeginMouseWalk();
    walker.SetMouseButtons(FR_MOUSE_LEFT | FR_MOUSE_RIGHT, true);
    body.place = {};
    Run(1000);
    EXPECT_NEAR(body.place.x, SPEED, 10);
    walker.ReleasePrimary();
    walker.SetMouseButtons(0, false);
    Run(100);
    EXPECT_EQ(Asked(), "walk stop ");
}

// A skill, or a chest that the character goes to by itself.
TEST_F(GmWalk, LettingGoBreaksOffNothingThatWasBegunMeanwhile)
{
    walker.Click({1, 0});
    Run(1500);
    walker.Suspend();
    Run(100);
    Asked();
    walker.ReleasePrimary();
    EXPECT_FALSE(body.isAutoWalking);
    walker.SetMouseButtons(FR_MOUSE_RIGHT, true);
    Run(100);
    EXPECT_EQ(Asked(), "");
}

TEST_F(GmWalk, TurnsOnlyAsLongAsAKeyLeadsIt)
{
    Down(ACTION_TURN_LEFT);
    Run(100);
    Up(ACTION_TURN_LEFT);
    Run(100);
    EXPECT_EQ(Asked(), "turn turned ") << "and stops nothing else";

    Down(ACTION_TURN_LEFT);
    Run(100);
    walker.Suspend();
    Up(ACTION_TURN_LEFT);
    Run(100);
    EXPECT_EQ(Asked(), "turn turned ") << "with a skill";

    Down(ACTION_TURN_LEFT);
    Run(100);
    walker.Click({1, 0});
    Up(ACTION_TURN_LEFT);
    Run(100);
    walker.ReleasePrimary();
    Run(100);
    EXPECT_EQ(Asked(), "turn goto turned ") << "with a click";
}

// On a slow machine a tap lies within one frame, and a key may go down at the end of a long one.
TEST_F(GmWalk, FramesAreLongerThanTaps)
{
    const struct
    {
        uint32_t action;
        const char* asked;
    } cases[] = {{ACTION_STEP_LEFT, "walk stop "}, {ACTION_TURN_LEFT, "turn turned "}, {ACTION_WALK, "walk stop "}};
    for (const auto& c : cases)
    {
        Down(c.action);
        Up(c.action);
        Run(240, 80);
        EXPECT_EQ(Asked(), c.asked);
    }

    for (const auto& [action, asked] : {std::pair(ACTION_WALK, "walk goto "), {ACTION_TURN_LEFT, "turn goto turned "}})
    {
        Down(action);
        Run(160, 80);
        Up(action);
        walker.Click({1, 0});
        walker.ReleasePrimary();
        Run(240, 80);
        EXPECT_EQ(Asked(), asked) << "with a click as short";
        body.Stop();
        Asked();
    }

    body.facing = {1, 0};
    Down(ACTION_TURN_LEFT);
    Run(1000, 1000);
    EXPECT_GT(body.facing.x, 0.95f);
}

TEST_F(GmWalk, GoesToTheSamePlaceAgainAfterAStop)
{
    const PathPos chest = {500, 0};
    walker.SetTarget(chest);
    Run(100);
    body.Stop();
    walker.Suspend();
    Asked();
    walker.SetTarget(chest);
    EXPECT_EQ(Asked(), "goto ");
}

TEST_F(GmWalk, HeldKeysGoOnWhenTheMouseLetsGo)
{
    Down(ACTION_WALK);
    Run(500);
    walker.Click({0, 1});
    Run(1500);
    walker.ReleasePrimary();
    const PathPos place = body.place;
    Run(1000);
    EXPECT_NEAR(body.place.x - place.x, SPEED, 10);

    // The same after an action that led the character elsewhere, with the next thing that the player does.
    walker.Suspend();
    walker.SetTarget(body.place);
    Run(500);
    EXPECT_FALSE(body.IsMoving());
    walker.MoveMouse({0.5f, 0.5f});
    walker.SetMouseButtons(FR_MOUSE_RIGHT, true);
    Run(100);
    EXPECT_TRUE(body.IsMoving());
}

TEST_F(GmWalk, WhoeverWasThrownDownGoesOnWithTheKeyStillHeld)
{
    Down(ACTION_WALK);
    Run(200);
    body.isLocked = true;
    body.Stop();
    Asked();
    Run(2000);
    EXPECT_EQ(Asked(), "") << "on the ground";
    body.isLocked = false;
    Run(100);
    EXPECT_EQ(Asked(), "walk ");
}

TEST_F(GmWalk, WhoeverWasThrownDownGoesToTheSamePlaceAfterAnotherClick)
{
    walker.Click({1, 0});
    Run(200);
    body.isLocked = true;
    body.Stop();
    walker.Click({1, 0});     // which the server drops
    body.Stop();
    body.isLocked = false;
    Asked();
    walker.Click({1, 0});
    walker.Click({1, 0});
    EXPECT_EQ(Asked(), "goto ");
}

// What keys are held decides where one gets, not how often the frames come. And few messages tell it.
TEST_F(GmWalk, TakesTheSameWayAtAnyFrameRate)
{
    constexpr uint32_t ACTIONS[] = {ACTION_WALK, ACTION_WALK_BACK, ACTION_STEP_LEFT, ACTION_STEP_RIGHT};
    PathPos ends[3];
    for (const int run : {0, 1, 2})
    {
        constexpr TimeMs STEPS[] = {3, 10, 30};
        body = Body();
        walker = GmWalker(body);
        std::set<uint32_t> held;
        std::mt19937 random(7);
        for (int i = 0; i < 60; ++i)
        {
            const uint32_t action = ACTIONS[random() % std::size(ACTIONS)];
            held.insert(action).second ? Down(action) : (held.erase(action), Up(action));
            Run(300, STEPS[run]);
        }
        ends[run] = body.place;
        EXPECT_LE(body.sent, 61) << run;
    }
    for (const int run : {1, 2})
        EXPECT_LT(std::hypot(ends[run].x - ends[0].x, ends[run].y - ends[0].y), 60 * SPEED * 0.03f) << run;

    body = Body();
    walker = GmWalker(body);
    Down(ACTION_WALK);
    Down(ACTION_TURN_LEFT);
    Run(10000, 7);
    EXPECT_LE(body.sent, 40);
}
