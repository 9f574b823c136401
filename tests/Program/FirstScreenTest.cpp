// The whole client as the player has it: a window, keys, and servers on this machine.
#include "Platform/Main/MainCli.h"
#include "Platform/Os/OsInput.h"
#include "Program/Player.h"
#include "Support/OnDisplay.h"

namespace
{
class FirstScreen : public Player
{
protected:
    // Reads the text on the screen until it has this in it. What is darker than the text is left out.
    bool Shows(const std::string& text) const
    {
        const std::string file = m_root / "text";
        const std::string read = "window=$(xdotool search --name '^Kyrovan$') && convert x:$window -crop 600x400+0+0 "
                                 "-colorspace Gray -resize 300% -level 55%,100% -negate png:- | "
                                 "OMP_THREAD_LIMIT=1 tesseract - " +
                                 file + " --psm 6 2>/dev/null";
        const bool shows =
            WaitUntil([&] { return std::system(read.c_str()) == 0 && Count(m_root.Read("text.txt"), text); });
        EXPECT_TRUE(shows) << text << "\nbut:\n" << m_root.Read("text.txt") << m_root.Read("realm.log");
        return shows;
    }
};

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

    // The sky above the plain, the golden block on the right, and on the left the characters. Plain and block have
    // their colours from the archive's textures.
    ASSERT_TRUE(Shows("Ritter, Stufe"));
    const Picture picture = Photograph();
    const Color sky = picture.At(900, 5), plain = picture.At(400, 590);
    EXPECT_GT(sky.b, sky.g);
    EXPECT_GT(plain.g, plain.b + 20);
    EXPECT_GT(picture.Count(IsGold), 5000);

    ASSERT_TRUE(Press("Return"));
    EXPECT_TRUE(realm.WaitFor("got frame_rate")) << realm.Log();
    ASSERT_TRUE(Press("Escape"));
    EXPECT_TRUE(realm.WaitFor("the player left")) << realm.Log();
    ASSERT_TRUE(Press("Escape"));
    EXPECT_EQ(client.Wait(), 0) << Errors();

    std::string recorded = m_root.Read("record");
    EXPECT_GT(recorded.size(), sizeof(MainStartRecord));
    EXPECT_NE(recorded.find(std::string("t\0e\0s\0t\0e\0r\0@", 13)), recorded.npos);
    EXPECT_EQ(recorded.find(std::string("t\0h\0r\0o\0w\0-", 11)), recorded.npos);

    // It plays back the same, whatever the player presses meanwhile.
    ChildProcess playback = Start({"-playback=C:\\record"});
    EXPECT_TRUE(
        WaitUntil([] { return std::system("xdotool search --onlyvisible --name '^Kyrovan$' >/dev/null 2>&1") == 0; }));
    EXPECT_TRUE(Press("Return"));
    EXPECT_EQ(playback.Wait(), 0);
    EXPECT_EQ(Errors(), "");

    // It needs neither display nor sound for that.
    EXPECT_EQ(Start({"-playback=C:\\record", "-nosound"}, "DISPLAY= WAYLAND_DISPLAY=").Wait(), 0);
    EXPECT_EQ(Errors(), "");

    // With another key in the place of Enter, the player never gets into the game.
    const size_t press = recorded.find(std::string({'\x94', KEY_ENTER, 0, 0, 0}));
    ASSERT_NE(press, recorded.npos);
    recorded[press + 1] = KEY_SPACE;
    m_root.Write("record", recorded);
    EXPECT_EQ(Start({"-playback=C:\\record"}).Wait(), 0);
    EXPECT_EQ(Count(Errors(), "differs from what was recorded"), 1) << Errors();
}

TEST_F(FirstScreen, DISABLED_Returns)
{
    const Realm realm(m_root / "", "[[fault]]\nat = \"authentication.address\"\ndoes = \"wrong-address\"\ntimes = 1\n"
                                   "[[fault]]\nat = \"game.frame_rate\"\ndoes = \"cut\"\ntimes = 1\nseconds = 0.3\n"
                                   "[[fault]]\nat = \"game.frame_rate\"\ndoes = \"refuse\"\ncode = 47\ntimes = 1\n");
    ASSERT_TRUE(realm.WaitUntilReady()) << realm.Log();
    ChildProcess client = LogIn(realm);
    ASSERT_TRUE(realm.WaitFor("tester@example.test is logged in")) << realm.Log();
    ASSERT_TRUE(Press("Return"));
    EXPECT_TRUE(WaitUntil([&] { return Count(realm.Log(), "got frame_rate") == 2; })) << realm.Log();

    // A player who is sent away by the server is told so, and returns only with a key.
    EXPECT_TRUE(Shows("noch einmal"));
    ASSERT_TRUE(Press("Return"));
    EXPECT_TRUE(WaitUntil([&] { return Count(realm.Log(), "got frame_rate") == 3; })) << realm.Log();
    ASSERT_TRUE(Press("Escape"));
    ASSERT_TRUE(Press("Escape"));
    EXPECT_EQ(client.Wait(), 0) << Errors();
}

TEST_F(FirstScreen, DISABLED_Refused)
{
    const Realm realm(m_root / "",
                      "[[fault]]\nat = \"authentication.log_in\"\ndoes = \"refuse\"\ncode = 47\ntimes = 1\n");
    ASSERT_TRUE(realm.WaitUntilReady()) << realm.Log();
    ChildProcess client = LogIn(realm, "wrong");
    EXPECT_TRUE(Shows("noch einmal"));
    ASSERT_TRUE(Press("Return"));
    EXPECT_TRUE(Shows("Kennwort ist falsch"));
    ASSERT_TRUE(Press("Escape"));
    ASSERT_TRUE(Press("Escape"));
    EXPECT_EQ(client.Wait(), 0) << Errors();
    EXPECT_EQ(Count(realm.Log(), "got log_in"), 2) << realm.Log();
}

TEST_F(FirstScreen, DISABLED_Unanswered)
{
    // Silent until the screen was read, however long that takes.
    auto realm =
        std::make_unique<Realm>(m_root / "", "[[fault]]\nat = \"authentication.log_in\"\ndoes = \"silence\"\n");
    ASSERT_TRUE(realm->WaitUntilReady()) << realm->Log();
    ChildProcess client = LogIn(*realm);
    EXPECT_TRUE(Shows("Server antwortet nicht"));
    EXPECT_TRUE(WaitUntil([&] { return Count(realm->Log(), "got log_in") >= 2; })) << realm->Log();

    realm.reset();
    realm = std::make_unique<Realm>(m_root / "", "[[fault]]\nat = \"authentication.transfer\"\ndoes = \"silence\"\n");
    EXPECT_TRUE(realm->WaitFor("tester@example.test is logged in")) << realm->Log();
    EXPECT_TRUE(Shows("Eure Charaktere"));

    // Quits while it waits for an answer.
    ASSERT_TRUE(Press("Return"));
    EXPECT_TRUE(realm->WaitFor("fault at transfer: silence")) << realm->Log();
    ASSERT_TRUE(Press("Escape"));
    ASSERT_TRUE(Press("Escape"));
    EXPECT_EQ(client.Wait(), 0) << Errors();
}

TEST_F(FirstScreen, DISABLED_Deserted)
{
    auto realm = std::make_unique<Realm>(m_root / "", "");
    ASSERT_TRUE(realm->WaitUntilReady()) << realm->Log();
    ChildProcess client = LogIn(*realm);
    ASSERT_TRUE(realm->WaitFor("tester@example.test is logged in")) << realm->Log();
    ASSERT_TRUE(Press("Return"));
    ASSERT_TRUE(realm->WaitFor("got frame_rate")) << realm->Log();
    realm.reset();
    EXPECT_TRUE(Shows("Server antwortet nicht"));     // it has tried again by now

    // Once there are servers again, the player is in the game again.
    realm = std::make_unique<Realm>(m_root / "", "");
    EXPECT_TRUE(realm->WaitFor("got frame_rate")) << realm->Log();
    realm.reset();
    ASSERT_TRUE(Press("Escape"));
    ASSERT_TRUE(Press("Escape"));
    EXPECT_EQ(client.Wait(), 0) << Errors();
}

TEST_F(FirstScreen, EndsWhenItsDisplayCantBeOpened)
{
    EXPECT_EQ(Start({}, "DISPLAY=/nowhere:0 WAYLAND_DISPLAY=nowhere").Wait(), 1);
    EXPECT_TRUE(Count(Errors(), "DISPLAY or WAYLAND_DISPLAY names can't be opened")) << Errors();
    EXPECT_EQ(Count(Errors(), "There is no graphics device"), 1) << Errors();
}

TEST(Program, LogsInPlaysQuitsAndPlaysBack)
{
    EXPECT_TRUE(PassesOnDisplay("FirstScreen.DISABLED_Plays"));
}

TEST(Program, ReturnsToTheGameWhenTheConnectionIsLost)
{
    EXPECT_TRUE(PassesOnDisplay("FirstScreen.DISABLED_Returns"));
}

TEST(Program, SaysWhyALogInIsRefused)
{
    EXPECT_TRUE(PassesOnDisplay("FirstScreen.DISABLED_Refused"));
}

TEST(Program, TriesAgainWhenTheServerIsSilent)
{
    EXPECT_TRUE(PassesOnDisplay("FirstScreen.DISABLED_Unanswered"));
}

TEST(Program, OutlivesTheServers)
{
    EXPECT_TRUE(PassesOnDisplay("FirstScreen.DISABLED_Deserted"));
}
