// The first steps in the world, as the player takes them. Each leaves a picture in the folder that KY_PICTURES names.

#include "Support/OnDisplay.h"
#include "Support/Player.h"

namespace
{
class Valley : public Player
{
protected:
    // Grass is more green than anything else.
    static int GrassOf(const Picture& picture)
    {
        return picture.Count([](const Color& c) { return c.g > c.r + 8 && c.g > c.b + 30; });
    }

    // The one whom the camera follows wears steel, and a red cape over it; all around is earth and grass.
    static bool ShowsSomebody(const Picture& picture)
    {
        const Color middle = picture.At(WIDTH / 2, HEIGHT * 4 / 7);
        return (middle.b > 100 && middle.b > middle.g - 20) || middle.r > middle.g + 45;
    }

    // On a busy machine the next frame takes its time.
    bool Changes(const Picture& before) const
    {
        return WaitUntil([&] { return PartThatDiffers(before, Photograph()) > 0.25; });
    }
};
}

TEST_F_ON_DISPLAY(Valley, IsFlownOver)
{
    ChildProcess client = Start({"-startmap=410000", "-fps=10"});
    ASSERT_TRUE(WaitUntil([] { return Do("search --onlyvisible --name '^Kyrovan$' >/dev/null 2>&1"); }));
    ASSERT_TRUE(WaitUntil([&] { return GrassOf(Photograph()) > 50000; })) << Errors();
    const Picture start = See("1-valley");
    // Clouds and wind alone come to 0.3 in time. Where frames are slow the camera needs longer to get anywhere.
    ASSERT_TRUE(Do("keydown w"));
    EXPECT_TRUE(WaitUntil([&] { return PartThatDiffers(start, Photograph()) > 0.5; })) << "the camera stays";
    ASSERT_TRUE(Do("keyup w"));
    See("1-valley-farther");
    ASSERT_TRUE(QuitByKey());
    EXPECT_EQ(client.Wait(), 0) << Errors();
}

TEST_F_ON_DISPLAY(Valley, IsWalked)
{
    const Realm realm(m_root / "", "");
    ASSERT_TRUE(realm.WaitUntilReady()) << realm.Log();
    ChildProcess client = LogIn(realm);
    ASSERT_TRUE(Sees("Your characters"));
    ASSERT_TRUE(Press("Return"));
    ASSERT_TRUE(realm.WaitFor("got languages")) << realm.Log();
    // The loading screen has a dark band where the ground will be.
    ASSERT_TRUE(WaitUntil(
        [&]
        {
            const Picture picture = Photograph();
            return picture.At(950, 750).g > 80 && ShowsSomebody(picture);
        }))
        << Errors();
    See("2-from-behind");

    // What the mouse chooses is used, if it can be.
    PointAt(720, 432);
    ASSERT_TRUE(Do("click 1"));
    EXPECT_TRUE(realm.WaitFor("got use")) << "the chest\n" << realm.Log();
    See("5-chosen");
    EXPECT_EQ(Count(realm.Log(), "got walk"), 0) << "one press, one deed";

    ASSERT_TRUE(Do("key Return sleep 1 type --delay 100 'Good day'"));
    ASSERT_TRUE(Press("Return"));
    EXPECT_TRUE(realm.WaitFor("says \"Good day\"")) << realm.Log();
    See("6-said");
    ASSERT_TRUE(Press("1"));
    EXPECT_TRUE(realm.WaitFor("got use_skill")) << realm.Log();
    See("7-skill");
    EXPECT_EQ(Count(realm.Log(), "got use_skill"), 1);

    // The right button turns the camera about the character, and the wheel brings it nearer.
    const Picture behind = Photograph();
    PointAt(WIDTH / 2, HEIGHT / 2);
    Drag(3, 180, 0);
    EXPECT_TRUE(Changes(behind));
    const Picture turned = See("3-turned");
    ASSERT_TRUE(Do("click 4 sleep 0.3 click 4"));
    EXPECT_TRUE(Changes(turned));
    See("3-nearer");
    EXPECT_EQ(Count(realm.Log(), "got walk"), 0) << "nobody asked to walk";

    ASSERT_TRUE(Do("keydown w"));
    EXPECT_TRUE(realm.WaitFor("got walk_from")) << realm.Log();
    ASSERT_TRUE(Do("keyup w"));
    EXPECT_TRUE(realm.WaitFor("got end_walk")) << realm.Log();
    See("4-walked-by-keys");
    EXPECT_TRUE(WaitUntil(
        [&, clicks = 0]() mutable
        {
            PointAt(clicks++ % 2 ? WIDTH * 3 / 4 : WIDTH / 3, HEIGHT * 3 / 4);     // somebody may stand at one of them
            return Do("click 1 sleep 3") && Count(realm.Log(), "got walk_toward");
        }))
        << realm.Log();
    See("4-walked-by-a-click");

    ASSERT_TRUE(QuitByKey());
    EXPECT_EQ(client.Wait(), 0) << Errors();
}
