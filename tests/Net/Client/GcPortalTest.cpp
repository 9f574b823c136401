#include "Net/Client/GcPortal.h"

#include "Net/Client/GcApi.h"
#include "Net/Client/GcReply.h"
#include "Net/Client/NetRun.h"
#include "Support/TestKey.h"

namespace
{
std::string s_posted;     // all that was posted to the game thread, as a recording would hold it

class Portal : public NetRun
{
protected:
    Portal()
    {
        // One file has the keys of servers and programs.
        m_root.Write("servers.ini", m_root.Read("servers.ini") + "\nProgramModulus=" + TEST_MODULUS +
                                        "\nProgramExponent=10001\nPrivate=" + TEST_PRIVATE_EXPONENT);
        SettingUseFile(u"C:\\servers.ini");
        unsetenv("KY_TEST_PORTAL");
        s_posted.clear();
        server.UseForClient();
    }
    ~Portal() override
    {
        Do(
            []
            {
                PortalStop();
                PortalUnload();
            });
    }

    void Store(const std::vector<uint8_t>& bytes)
    {
        Do(
            [&]
            {
                const Owned<HFile> file(FileOpenId(PORTAL_LIBRARY_FILE, FILE_ACCESS_WRITE));
                EXPECT_TRUE(FileWrite(file.get(), bytes.data(), bytes.size()));
            });
    }

    static std::string ReadLibrary()
    {
        std::ostringstream bytes;
        const std::filesystem::path program = std::filesystem::read_symlink("/proc/self/exe");
        bytes << std::ifstream(program.parent_path() / "PortalLibrary.so", std::ios::binary).rdbuf();
        return bytes.str();
    }

    bool Start(const char16_t* address = u"")
    {
        bool isStarted = false;
        Do(
            [&]
            {
                EvtRegisterHandler(
                    EvtType::APPLICATION,
                    [](const EvtInfo& info, const void* payload)
                    { s_posted.append(static_cast<const char*>(payload), info.size); },
                    2);
                isStarted = PortalStart(address);
            });
        return isStarted;
    }

    void Login(const char16_t* account, const char16_t* password)
    {
        Do(
            [&]
            {
                m_events.clear();
                GcRequestLogin(account, password, u"Test Hero", nullptr, true);
            });
    }

    // The result of the log-in, once it has one.
    uint32_t Result()
    {
        uint32_t result = GC_PENDING;
        Wait(
            [&]
            {
                for (const Event& event : m_events)
                    if (event.code == GcEvent::LOGIN)
                        result = reinterpret_cast<const GcLoginReply*>(event.data.data())->result;
                return result != GC_PENDING;
            });
        return result;
    }

    size_t CountCopies() const
    {
        size_t count = 0;
        for (const auto& entry : std::filesystem::directory_iterator(m_root / "tmp"))
            count += entry.path().filename().string().starts_with("KyA");
        return count;
    }

    static std::string WhatItSays()
    {
        const char* said = getenv("KY_TEST_PORTAL");
        return said ? said : "";
    }

    Server server{m_keys, MSG_PROTOCOL_AUTH};
};
}

TEST_F(Portal, LogsInWithTheTokenOfTheOnlyGameAccount)
{
    Store(TestSign(PORTAL_LIBRARY_FILE, PORTAL_LIBRARY_FILE, ReadLibrary()));
    m_root.Write("tmp/KyA1234.dll", "of a client that crashed");
    ASSERT_TRUE(Start());
    EXPECT_EQ(WhatItSays(), "initialized");
    EXPECT_EQ(CountCopies(), 1u);

    Login(u"one", u"right");
    server.Greet({.serverValue = 77, .region = 4});
    const auto* login = server.Next<Out::AuthLoginToken>();
    ASSERT_TRUE(login);
    EXPECT_EQ(std::string(login->user.begin(), login->user.end()), "user" + std::string(12, '\0'));
    EXPECT_EQ(std::string(login->token.begin(), login->token.end()), "the secret token");
    EXPECT_TRUE(HasEvent(GcEvent::PORTAL_NOTICE, Word(7)));
    server.Send(In::AuthDone{.request = server.Request(), .result = 3});
    EXPECT_EQ(Result(), 3u);
    EXPECT_EQ(s_posted.find("secret"), std::string::npos);

    Do(
        []
        {
            PortalStop();
            PortalUnload();
        });
    EXPECT_EQ(WhatItSays(), "destroyed");
    EXPECT_EQ(CountCopies(), 0u);
}

TEST_F(Portal, TellsWhyALogInFailed)
{
    Store(TestSign(PORTAL_LIBRARY_FILE, PORTAL_LIBRARY_FILE, ReadLibrary()));
    ASSERT_TRUE(Start(u"127.0.0.1"));
    EXPECT_EQ(WhatItSays(), "initialized for port 6600");
    const struct
    {
        const char16_t *account, *password;
        uint32_t result;
    } cases[] = {{u"one", u"wrong", 242},      {u"none", u"right", 244}, {u"nameless", u"right", 244},
                 {u"listless", u"right", 244}, {u"two", u"right", 245},  {u"strange", u"right", 243}};
    for (const auto& c : cases)
    {
        Login(c.account, c.password);
        EXPECT_EQ(Result(), c.result) << WinTextToHost(c.account);
    }
    Login(u"silent", u"right");
    Do([] { GcCancelRequests(GcKind::LOGIN); });
    EXPECT_EQ(Result(), GC_CANCELLED);
    EXPECT_EQ(WhatItSays(), "cancelled");
    Do(
        []
        {
            ASSERT_EQ(GcPortalGetGameAccountList().size(), 1u);
            EXPECT_EQ(std::u16string(GcPortalGetGameAccountList()[0]), u"First Account");
        });
}

TEST_F(Portal, LoadsOnlyWhatIsSigned)
{
    EXPECT_FALSE(Start()) << "there is none";
    const std::string library = ReadLibrary();
    std::vector<uint8_t> changed = TestSign(PORTAL_LIBRARY_FILE, PORTAL_LIBRARY_FILE, library);
    changed[changed.size() / 2] ^= 1;
    const std::vector<uint8_t> cases[] = {
        {library.begin(), library.end()}, changed, TestSign(FileId{4102}, PORTAL_LIBRARY_FILE, library)};
    for (const std::vector<uint8_t>& bytes : cases)
    {
        Store(bytes);
        EXPECT_FALSE(Start());
    }
    EXPECT_EQ(WhatItSays(), "") << "a library was loaded";
    Store(TestSign(PORTAL_LIBRARY_FILE, PORTAL_LIBRARY_FILE, "signed, but no library"));
    EXPECT_FALSE(Start());
    EXPECT_EQ(CountCopies(), 0u);
}
