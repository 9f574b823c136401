// The whole client as the player has it: a window, mouse and keys, and servers on this machine.
#include "Platform/Main/MainCli.h"
#include "Platform/Os/OsInput.h"
#include "Support/OnDisplay.h"
#include "Support/Player.h"

namespace
{
class Tour : public Player
{
protected:
    // What a run finds there is part of what it does, and it changes it.
    class Copy
    {
    public:
        Copy(const TestRoot& machine, const char* name) : m_folder((machine / "").parent_path().string() + name)
        {
            std::filesystem::copy(machine / "", m_folder, std::filesystem::copy_options::recursive);
        }
        ~Copy()
        {
            SwitchOff(m_folder);
            std::filesystem::remove_all(m_folder);
        }
        Copy(const Copy&) = delete;
        Copy& operator=(const Copy&) = delete;

        const std::filesystem::path& Folder() const { return m_folder; }

    private:
        std::filesystem::path m_folder;
    };

    // Needs no sound, and the client of this system no display.
    ChildProcess PlayBack(const Copy& machine, const std::string& record)
    {
        std::ofstream(machine.Folder() / "record", std::ios::binary) << record;
        Install(machine.Folder(), "KY_PLAYS_BACK");
        return StartOn(machine.Folder(), {"-playback=C:\\record", "-nosound"},
                       IsWindows("KY_PLAYS_BACK") ? "" : "DISPLAY= WAYLAND_DISPLAY= KY_SCREEN=1024x768");
    }
};

bool LogOut()
{
    return Do("key F12 sleep 0.5 key Return sleep 1");     // and the question's "Yes"
}
}

TEST_F_ON_DISPLAY(Tour, LogsInPlaysQuitsAndPlaysBack)
{
    const Realm realm(m_root / "", "");
    ASSERT_TRUE(realm.WaitUntilReady()) << realm.Log();
    const Copy before(m_root, "-before"), other(m_root, "-other");
    constexpr uint32_t FPS = 4;     // all of them are drawn again
    ChildProcess client = LogIn(realm, "throw-away", FPS);
    ASSERT_TRUE(realm.WaitFor("tester@example.test is logged in")) << realm.Log();
    ASSERT_TRUE(Sees("Your characters"));
    See("tour-choosing");
    ASSERT_TRUE(Press("Return"));
    EXPECT_TRUE(realm.WaitFor("got frame_rate")) << realm.Log();

    // In a window of another shape the mouse meets other people. It is a small one, since all of it is drawn again.
    ASSERT_TRUE(Do("key alt+Return sleep 2 search --name '^Kyrovan$' windowsize 400 500"));
    EXPECT_TRUE(realm.Say("travel 2"));
    EXPECT_TRUE(WaitUntil([&] { return Count(realm.Log(), "got languages") == 2; })) << realm.Log();
    const int stored = Count(realm.Log(), "got store_settings_piece");
    for (int y = 150; y < 450; y += 50)
    {
        PointAt(200, y);
        ASSERT_TRUE(Do("sleep 0.5"));
    }

    // The servers keep the settings, and count the client's requests for that when they answer the next one.
    EXPECT_TRUE(WaitUntil([&] { return Count(realm.Log(), "got store_settings_piece") > stored; })) << realm.Log();
    EXPECT_TRUE(realm.Say("travel 1"));
    EXPECT_TRUE(WaitUntil([&] { return Count(realm.Log(), "got languages") == 3; })) << realm.Log();
    ASSERT_TRUE(Press("alt+Return"));

    // Out, as soon as the game listens. He has left two maps before.
    ASSERT_TRUE(WaitUntil([&] { return LogOut() && Count(realm.Log(), "the player left") == 3; })) << realm.Log();
    ASSERT_TRUE(Sees("Account name"));
    ASSERT_TRUE(QuitByKey());
    EXPECT_EQ(client.Wait(), 0) << Errors();

    std::string recorded = m_root.Read("record");
    EXPECT_GT(recorded.size(), sizeof(MainStartRecord));
    EXPECT_NE(recorded.find(std::string("t\0e\0s\0t\0e\0r\0@", 13)), recorded.npos);
    EXPECT_EQ(recorded.find(std::string("t\0h\0r\0o\0w\0-", 11)), recorded.npos);

    EXPECT_EQ(PlayBack(before, recorded).Wait(std::chrono::minutes(10)), 0);
    EXPECT_EQ(Errors(), "");

    // With another key in the place of Enter, the player never gets into the game.
    const size_t press = recorded.find(std::string({'\x94', KEY_ENTER, 0, 0, 0}));
    ASSERT_NE(press, recorded.npos);
    recorded[press + 1] = KEY_A;
    const ChildProcess changed = PlayBack(other, recorded);
    EXPECT_TRUE(IsWindows("KY_PLAYS_BACK")     // where a box on the display says it
                    ? Sees("From here on")
                    : WaitUntil([&] { return Count(Errors(), "differs from what was recorded"); }))
        << Errors();
}

TEST_F_ON_DISPLAY(Tour, ReturnsToTheGameWhenTheConnectionIsLost)
{
    const Realm realm(m_root / "", "[[fault]]\nat = \"game.frame_rate\"\ndoes = \"cut\"\ntimes = 1\nseconds = 0.3\n"
                                   "[[fault]]\nat = \"game.use_skill\"\ndoes = \"cut\"\ntimes = 1\n");
    ASSERT_TRUE(realm.WaitUntilReady()) << realm.Log();
    ChildProcess client = LogIn(realm);
    ASSERT_TRUE(Sees("Your characters"));
    ASSERT_TRUE(Press("Return"));
    EXPECT_TRUE(Sees("connection to the server was lost"));
    EXPECT_TRUE(WaitUntil([&] { return Do("key Return sleep 2") && Count(realm.Log(), "got languages"); }))
        << realm.Log();

    // Where one is entered to play, the place is kept.
    EXPECT_TRUE(realm.Say("travel 2"));
    EXPECT_TRUE(WaitUntil([&] { return Count(realm.Log(), "got languages") == 2; })) << realm.Log();
    EXPECT_TRUE(realm.Say("travel 1"));
    EXPECT_TRUE(WaitUntil([&] { return Do("key 1 sleep 1") && Count(realm.Log(), "fault at use_skill"); }))
        << realm.Log();
    EXPECT_TRUE(Sees("Do you want to return?"));
    ASSERT_TRUE(Press("Return"));
    EXPECT_TRUE(WaitUntil([&] { return Count(realm.Log(), "got languages") == 4; })) << realm.Log();
    ASSERT_TRUE(QuitByKey());
    EXPECT_EQ(client.Wait(), 0) << Errors();
}

TEST_F_ON_DISPLAY(Tour, SaysWhyALogInIsRefused)
{
    const Realm realm(m_root / "", "");
    ASSERT_TRUE(realm.WaitUntilReady()) << realm.Log();
    ChildProcess client = LogIn(realm, "wrong");
    EXPECT_TRUE(Sees("password is wrong"));
    ASSERT_TRUE(Press("Return"));
    Type("throw-away");
    ASSERT_TRUE(Press("Return"));
    EXPECT_TRUE(Sees("Your characters"));
    EXPECT_EQ(Count(realm.Log(), "got log_in"), 2) << realm.Log();
    ASSERT_TRUE(QuitByKey());
    EXPECT_EQ(client.Wait(), 0) << Errors();
}

TEST_F_ON_DISPLAY(Tour, CanGiveUpASilentServer)
{
    const Realm realm(m_root / "", "[[fault]]\nat = \"authentication.log_in\"\ndoes = \"silence\"\n");
    ASSERT_TRUE(realm.WaitUntilReady()) << realm.Log();
    ChildProcess client = LogIn(realm);
    EXPECT_TRUE(Sees("Please wait"));
    ASSERT_TRUE(Press("Escape"));
    EXPECT_TRUE(Sees("Account name"));
    ASSERT_TRUE(QuitByKey());
    EXPECT_EQ(client.Wait(), 0) << Errors();
}

TEST_F(Tour, EndsWhenItsDisplayCantBeOpened)
{
    EXPECT_EQ(Start({"-startmap=1"}, "DISPLAY=/nowhere:0 WAYLAND_DISPLAY=nowhere").Wait(), 1);
    EXPECT_TRUE(Count(Errors(), "DISPLAY or WAYLAND_DISPLAY names can't be opened")) << Errors();
    EXPECT_EQ(Count(Errors(), "Unable to initialize 3D output"), 1) << Errors();
}
