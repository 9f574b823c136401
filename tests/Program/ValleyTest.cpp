// The first steps in the world, as the player takes them. Each leaves a picture in the folder that KY_PICTURES names.

#include "Program/Player.h"
#include "Support/OnDisplay.h"

namespace
{
constexpr int WIDTH = 960, HEIGHT = 600;

class Valley : public Player
{
protected:
    // Once it stands still: two pictures in a row are nearly the same.
    Picture See(const std::string& name)
    {
        Picture last = Photograph(name);
        WaitUntil(
            [&]
            {
                const Picture next = Photograph(name);
                const bool isStill = PartThatDiffers(last, next) < 0.12;
                last = next;
                return isStill;
            });
        if (const char* folder = std::getenv("KY_PICTURES"))
            std::filesystem::copy_file(m_root / (name + ".ppm"), std::filesystem::path(folder) / (name + ".ppm"),
                                       std::filesystem::copy_options::overwrite_existing);
        return last;
    }

    static double PartThatDiffers(const Picture& a, const Picture& b)
    {
        constexpr int STEP = 8, CLEARLY = 24;
        int differ = 0, all = 0;
        for (int y = 60; y < HEIGHT; y += STEP)
            for (int x = 0; x < WIDTH; x += STEP, ++all)
            {
                const Color p = a.At(x, y), q = b.At(x, y);
                differ += std::abs(p.r - q.r) + std::abs(p.g - q.g) + std::abs(p.b - q.b) > CLEARLY;
            }
        return static_cast<double>(differ) / all;
    }

    // Grass is more green than anything else.
    static int GrassOf(const Picture& picture)
    {
        return picture.Count([](const Color& c) { return c.g > c.r + 8 && c.g > c.b + 30; });
    }

    // The one whom the camera follows wears steel; all around is earth and grass.
    static bool ShowsSomebody(const Picture& picture)
    {
        const Color middle = picture.At(WIDTH / 2, HEIGHT * 4 / 7);
        return middle.b > 100 && middle.b > middle.g - 20;
    }

    static void PointAt(int x, int y)
    {
        EXPECT_TRUE(Do("mousemove --window $(xdotool search --name '^Kyrovan$') " + std::to_string(x) + " " +
                       std::to_string(y)));
    }
    static void Hold(const std::string& key, double seconds)
    {
        EXPECT_TRUE(Do("keydown " + key + " sleep " + std::to_string(seconds) + " keyup " + key));
    }
};
}

TEST_F(Valley, DISABLED_IsFlownOver)
{
    ChildProcess client = Start({"-startmap=410000", "-fps=10"});
    ASSERT_TRUE(WaitUntil([] { return Do("search --onlyvisible --name '^Kyrovan$' >/dev/null 2>&1"); }));
    ASSERT_TRUE(WaitUntil([&] { return GrassOf(Photograph()) > 50000; })) << Errors();
    const Picture start = See("1-valley");
    Hold("w", 1.5);
    EXPECT_GT(PartThatDiffers(start, See("1-valley-farther")), 0.3);
    ASSERT_TRUE(Press("Escape"));
    EXPECT_EQ(client.Wait(), 0) << Errors();
}

TEST_F(Valley, DISABLED_IsWalked)
{
    const Realm realm(m_root / "", "");
    ASSERT_TRUE(realm.WaitUntilReady()) << realm.Log();
    ChildProcess client = LogIn(realm);
    ASSERT_TRUE(realm.WaitFor("tester@example.test is logged in")) << realm.Log();
    ASSERT_TRUE(Press("Return"));
    ASSERT_TRUE(realm.WaitFor("got languages")) << realm.Log();
    ASSERT_TRUE(WaitUntil([&] { return ShowsSomebody(Photograph()); })) << Errors();
    See("2-from-behind");

    // What the mouse chooses is used, if it can be.
    PointAt(660, 345);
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
    ASSERT_TRUE(Do("mousedown 3"));
    for (int i = 0; i < 6; ++i)
        EXPECT_TRUE(Do("mousemove_relative -- 30 0 sleep 0.3"));
    ASSERT_TRUE(Do("mouseup 3"));
    const Picture turned = See("3-turned");
    EXPECT_GT(PartThatDiffers(behind, turned), 0.25);
    ASSERT_TRUE(Do("click 4 sleep 0.3 click 4"));
    EXPECT_GT(PartThatDiffers(turned, See("3-nearer")), 0.25);
    EXPECT_EQ(Count(realm.Log(), "got walk"), 0) << "nobody asked to walk";

    Hold("w", 1);
    EXPECT_TRUE(realm.WaitFor("got walk_from")) << realm.Log();
    EXPECT_TRUE(realm.WaitFor("got end_walk")) << realm.Log();
    See("4-walked-by-keys");
    PointAt(WIDTH / 3, HEIGHT * 3 / 4);
    ASSERT_TRUE(Do("click 1"));
    EXPECT_TRUE(realm.WaitFor("got walk_toward")) << realm.Log();
    See("4-walked-by-a-click");

    ASSERT_TRUE(Press("Escape"));
    EXPECT_TRUE(realm.WaitFor("the player left")) << realm.Log();
    ASSERT_TRUE(Press("Escape"));
    EXPECT_EQ(client.Wait(), 0) << Errors();
}

TEST(Program, FliesOverTheValley)
{
    EXPECT_TRUE(PassesOnDisplay("Valley.DISABLED_IsFlownOver"));
}

TEST(Program, WalksInTheValley)
{
    EXPECT_TRUE(PassesOnDisplay("Valley.DISABLED_IsWalked"));
}
