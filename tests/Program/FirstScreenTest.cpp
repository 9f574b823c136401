// The whole client as the player has it: a window, keys, and servers on this machine.

#include "Platform/Main/MainCli.h"
#include "Support/OnDisplay.h"
#include "Support/Picture.h"
#include "Support/Realm.h"
#include "Support/TestRoot.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>

namespace
{
using std::chrono::seconds;

bool Press(const char* key)
{
    return std::system((std::string("xdotool key ") + key).c_str()) == 0;
}

// A machine of its own with the client, its data and a realm.
class FirstScreen : public testing::Test
{
protected:
    FirstScreen()
    {
        const auto programs = std::filesystem::read_symlink("/proc/self/exe").parent_path();
        for (const char* file : {"Ky.exe", "Ky.dat"})
            std::filesystem::copy(programs / file, m_root / file);
        std::filesystem::create_directory(m_root / "home");
    }

    ChildProcess Start(std::vector<std::string> options)
    {
        options.insert(options.begin(), {"/usr/bin/env", "HOME=" + (m_root / "home").string(), m_root / "Ky.exe"});
        return ChildProcess(std::move(options));
    }

    ChildProcess LogIn(const Realm& realm, const std::string& password = "throw-away")
    {
        return Start({"-authsrv=" + realm.AuthAddress(), "-oldauth", "-email=tester@example.test",
                      "-password=" + password, "-character=Test Hero", "-record=C:\\record"});
    }

    Picture Photograph() const
    {
        const std::string file = m_root / "screen.ppm";
        EXPECT_EQ(std::system(("import -window $(xdotool search --name '^Kyrovan$') -depth 8 " + file).c_str()), 0);
        return Picture(file);
    }

    TestRoot m_root;
};

bool IsWhite(const Color& c)
{
    return std::min({c.r, c.g, c.b}) > 220;
}

bool IsGold(const Color& c)
{
    return c.r > c.g + 20 && c.g > c.b + 60;
}
}

TEST_F(FirstScreen, DISABLED_Plays)
{
    const Realm realm(m_root / "", "");
    ASSERT_TRUE(realm.WaitUntilReady()) << realm.Log();
    ChildProcess client = LogIn(realm);
    ASSERT_TRUE(realm.WaitFor("tester@example.test is logged in")) << realm.Log();

    // The sky above the plain, the golden block on the right, and on the left text that reaches further down once the
    // characters are there.
    const auto end = std::chrono::steady_clock::now() + seconds(30);
    for (int text = 0; text < 100;)
    {
        ASSERT_LT(std::chrono::steady_clock::now(), end) << text;
        const Picture picture = Photograph();
        text = 0;
        for (int y = 290; y < 330; ++y)
            for (int x = 0; x < 300; ++x)
                text += IsWhite(picture.At(x, y));
        const Color sky = picture.At(900, 5), plain = picture.At(400, 590);
        EXPECT_GT(sky.b, sky.g);
        EXPECT_GT(plain.g, plain.b + 20);
        EXPECT_GT(picture.Count(IsGold), 5000);
    }

    ASSERT_TRUE(Press("Return"));
    EXPECT_TRUE(realm.WaitFor("got frame_rate")) << realm.Log();
    ASSERT_TRUE(Press("Escape"));
    EXPECT_TRUE(realm.WaitFor("the player left")) << realm.Log();
    ASSERT_TRUE(Press("Escape"));
    EXPECT_EQ(client.Wait(), 0);

    const std::string recorded = m_root.Read("record");
    EXPECT_GT(recorded.size(), sizeof(MainStartRecord));
    EXPECT_NE(recorded.find(std::string("t\0e\0s\0t\0e\0r\0@", 13)), recorded.npos);
    EXPECT_EQ(recorded.find(std::string("t\0h\0r\0o\0w\0-", 11)), recorded.npos);
    EXPECT_EQ(Start({"-playback=C:\\record"}).Wait(), 0);
}

TEST_F(FirstScreen, DISABLED_Returns)
{
    const Realm realm(m_root / "", "[[fault]]\nat = \"game.frame_rate\"\ndoes = \"cut\"\ntimes = 1\nseconds = 0.3\n");
    ASSERT_TRUE(realm.WaitUntilReady()) << realm.Log();
    ChildProcess client = LogIn(realm);
    ASSERT_TRUE(realm.WaitFor("tester@example.test is logged in")) << realm.Log();
    ASSERT_TRUE(Press("Return"));
    const auto countEntries = [&]
    {
        const std::string log = realm.Log(), entry = "got frame_rate";
        int count = 0;
        for (size_t at = 0; (at = log.find(entry, at)) != log.npos; ++at)
            ++count;
        return count;
    };
    const auto end = std::chrono::steady_clock::now() + seconds(30);
    while (countEntries() < 2 && std::chrono::steady_clock::now() < end)
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
    EXPECT_EQ(countEntries(), 2) << realm.Log();
    ASSERT_TRUE(Press("Escape"));
    ASSERT_TRUE(Press("Escape"));
    EXPECT_EQ(client.Wait(), 0);
}

TEST(Program, LogsInPlaysQuitsAndPlaysBack)
{
    EXPECT_TRUE(PassesOnDisplay("FirstScreen.DISABLED_Plays"));
}

TEST(Program, ReturnsToTheGameWhenTheConnectionIsLost)
{
    EXPECT_TRUE(PassesOnDisplay("FirstScreen.DISABLED_Returns"));
}
