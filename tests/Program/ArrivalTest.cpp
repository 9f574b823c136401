// A folder that holds nothing but the program and its settings comes to the whole game.

#include "Support/OnDisplay.h"
#include "Support/Player.h"

class Arrival : public Player
{
protected:
    // All content, to a client that asks its player and looks the servers up.
    Realm Serve(const std::string& faults = "")
    {
        setenv("KY_HOSTS", (m_root / "hosts").c_str(), 1);
        unsetenv("KY_UNATTENDED");
        m_downloads = true;
        return Realm(m_root / "", faults, std::filesystem::read_symlink("/proc/self/exe").parent_path() / "../content");
    }

    // When nothing fades in any more.
    Picture SeeSettled(const std::string& name) const
    {
        Picture last = See(name);
        WaitUntil(
            [&]
            {
                std::this_thread::sleep_for(std::chrono::seconds(1));
                const Picture next = See(name);
                const bool isStill = PartThatDiffers(last, next) < 0.05;
                last = next;
                return isStill;
            });
        return last;
    }
};

TEST_F_ON_DISPLAY(Arrival, NeedsTheProgramAlone)
{
    const auto programs = std::filesystem::read_symlink("/proc/self/exe").parent_path();
    const Realm realm(m_root / "", "", programs / "../content");
    ASSERT_TRUE(realm.WaitUntilReady()) << realm.Log();
    setenv("KY_HOSTS", (m_root / "hosts").c_str(), 1);
    {
        ChildProcess client = LogIn(realm);
        ASSERT_TRUE(Sees("Your characters"));
        SeeSettled("arrival-expected");
        ASSERT_TRUE(QuitByKey());
        EXPECT_EQ(client.Wait(), 0) << Errors();
    }
    const Picture expected(m_root / "arrival-expected.ppm");

    std::filesystem::remove(m_root / "Ky.dat");
    m_downloads = true;
    const ChildProcess client = LogIn(realm);     // it may hand over to the program that it installs
    ASSERT_TRUE(WaitUntil([&] { return Count(realm.Log(), " sends ") || !Do("sleep 1 key Return"); })) << "the folder";
    ASSERT_TRUE(WaitUntil([&] { return Count(realm.Log(), "is logged in") == 2; })) << realm.Log() << Errors();
    ASSERT_TRUE(Sees("Your characters"));
    EXPECT_TRUE(WaitUntil([&] { return PartThatDiffers(expected, See("arrival")) < 0.12; }));
    ASSERT_TRUE(Press("Return"));
    EXPECT_TRUE(realm.WaitFor("got enter")) << "the map\n" << realm.Log();
}

// Servers may have sent it like that, under the version that others have.
TEST_F_ON_DISPLAY(Arrival, FetchesAnewWhatIsOfNoUse)
{
    const Realm realm = Serve();
    ASSERT_TRUE(realm.WaitUntilReady()) << realm.Log();
    Damage(m_root / "", "400000");
    {
        ChildProcess client = LogIn(realm);
        ASSERT_TRUE(Sees("it then fetches"));
        ASSERT_TRUE(Press("Return"));
        EXPECT_EQ(client.Wait(), 1) << Errors();
    }
    const ChildProcess client = LogIn(realm);
    EXPECT_TRUE(Sees("Your characters"));
}

// The window would stay black.
TEST_F_ON_DISPLAY(Arrival, RepairsWhatOnlyLooksWhole)
{
    using namespace std::string_literals;
    const Realm realm = Serve();
    ASSERT_TRUE(realm.WaitUntilReady()) << realm.Log();
    Damage(m_root / "", "96337", "\xFF\xFE[\0A\0]\0"s);     // forms, none of which is known
    const ChildProcess client = Start({"-repair"});
    EXPECT_TRUE(Sees("Customer support"));
}

// Whatever window is open then.
TEST_F_ON_DISPLAY(Arrival, EndsBeforeTheGameWhenItIsAskedTo)
{
    const Realm realm = Serve();
    ASSERT_TRUE(realm.WaitUntilReady()) << realm.Log();
    {
        ChildProcess client = Start({"-diag"});
        ASSERT_TRUE(Sees("Running DirectX diagnostic"));
        client.Signal(SIGTERM);
        EXPECT_EQ(client.Wait(), 0) << Errors();
    }

    // Killed, it leaves nothing that the next start could take for an installed game.
    std::filesystem::remove(m_root / "Ky.dat");
    for (const int signal : {SIGKILL, SIGTERM})
    {
        ChildProcess client = LogIn(realm);
        ASSERT_TRUE(Sees("Select installation folder"));
        client.Signal(signal);
        EXPECT_EQ(client.Wait(), signal == SIGTERM ? 0 : ChildProcess::SIGNALLED + signal) << Errors();
        EXPECT_FALSE(std::filesystem::exists(m_root / "Ky.dat"));
    }
    ChildProcess client = LogIn(realm);
    ASSERT_TRUE(Sees("Select installation folder") && Press("Tab") && Press("Return"));     // to the tree of folders
    ASSERT_TRUE(Sees("Folders"));
    client.Signal(SIGTERM);
    EXPECT_EQ(client.Wait(), 0) << Errors();
    EXPECT_FALSE(std::filesystem::exists(m_root / "tmp/Ky0.part"));
}

TEST_F_ON_DISPLAY(Arrival, TellsThatNoServerAnswersAndGoesOnOnceOneDoes)
{
    const auto begin = [&] { return std::unique_ptr<Realm>(new Realm(Serve())); };
    std::unique_ptr<Realm> realm = begin();
    ASSERT_TRUE(realm->WaitUntilReady()) << realm->Log();
    realm.reset();
    ChildProcess client = Start({});
    ASSERT_TRUE(Sees("Unable To Connect"));
    realm = begin();
    EXPECT_TRUE(Sees("Customer support"));
    ASSERT_TRUE(QuitByKey());
    EXPECT_EQ(client.Wait(), 0) << Errors();
}

TEST_F_ON_DISPLAY(Arrival, TellsThatTheLineBreaksInEveryFile)
{
    const Realm realm = Serve("[[fault]]\nat = \"files.data\"\ndoes = \"cut\"\nseconds = 1\nbytes = 1000\n");
    ASSERT_TRUE(realm.WaitUntilReady()) << realm.Log();
    std::filesystem::remove(m_root / "Ky.dat");
    const ChildProcess client = Start({});
    ASSERT_TRUE(Sees("Select installation folder") && Press("Return"));
    EXPECT_TRUE(Sees("Unable To Connect")) << realm.Log();
}
