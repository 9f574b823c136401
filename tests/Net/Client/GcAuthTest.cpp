#include "Base/compress/CmpApi.h"
#include "Base/rtl/Crc.h"
#include "Base/rtl/Time.h"
#include "Messages/ServerResult.h"
#include "Net/Client/NetRun.h"

#include <fstream>
#include <map>

using namespace std::string_literals;

namespace
{
std::map<uint32_t, uint32_t> s_results;     // of the requests by name

// Sends its name and waits.
class Ask : public GcRequest
{
public:
    explicit Ask(uint32_t name) : GcRequest(28), m_name(name) {}
    void Send() override { GcAuthSend(Out::AuthStoreValue{.request = id, .value = m_name}); }
    void Complete() override { s_results[m_name] = result; }

private:
    const uint32_t m_name;
};

class Auth : public NetRun
{
protected:
    Auth()
    {
        s_results.clear();
        server.UseForClient();
    }

    void Request(uint32_t name)
    {
        Do([&] { GcRequestAdd(std::make_unique<Ask>(name)); });
    }

    void Open() { server.Greet(HELLO); }

    // Half a minute, for the client.
    void PassTime()
    {
        Do([] { TimeAdvance(30'000); });
    }

    // The id of the request that the client sends now.
    uint32_t ReceiveRequest(uint32_t name)
    {
        std::string fields;
        EXPECT_EQ(server.ReceiveMessage(8, &fields), 0x1Du);
        uint32_t words[2] = {};
        std::memcpy(words, fields.data(), fields.size());
        EXPECT_EQ(words[1], name);
        return words[0];
    }

    bool Ended(uint32_t name, uint32_t result)
    {
        return Wait([&] { return s_results.contains(name); }) && s_results[name] == result;
    }

    static constexpr In::AuthHello HELLO = {.serverValue = 77, .region = 4};
    Server server{m_keys, MSG_PROTOCOL_AUTH};
};
}

TEST_F(Auth, WorksRequestsInOrder)
{
    Request(1);
    Request(2);
    Request(3);
    Open();
    EXPECT_TRUE(HasEvent(GcEvent::HELLO, Word(4)));
    const uint32_t first = ReceiveRequest(1);
    server.Send(In::AuthDone{.request = first + 1, .result = 5});     // nobody has asked that yet
    server.Send(In::AuthDone{.request = first, .result = 5});
    EXPECT_TRUE(Ended(1, 5));
    server.Send(In::AuthDone{.request = ReceiveRequest(2)});
    EXPECT_TRUE(Ended(2, GC_SUCCESS));
    ReceiveRequest(3);

    server.Send(In::AuthLogin{.region = 4});
    EXPECT_EQ(server.ReceiveMessage(2 + 92 + 16), 0x0Fu);
    EXPECT_EQ(server.ReceiveMessage(8), 0x13u);
    EXPECT_TRUE(Wait(GcAuthIsLoggedIn));

    // The player hears of it, and can go on.
    server.Close();
    EXPECT_TRUE(Ended(3, GC_CONNECTION_LOST));
    EXPECT_TRUE(HasEvent(GcEvent::LOGGED_IN, Word(0)));
    Request(4);
    Open();
    server.Send(In::AuthDone{.request = ReceiveRequest(4)});
    EXPECT_TRUE(Ended(4, GC_SUCCESS));
}

// Else whoever waits would take it for what the player wanted, or wait on.
TEST_F(Auth, NoServerCancelsForThePlayer)
{
    Request(1);
    Request(2);
    Open();
    server.Send(In::AuthDone{.request = ReceiveRequest(1), .result = GC_CANCELLED});
    EXPECT_TRUE(Ended(1, RESULT_IMPOSSIBLE));
    server.Send(In::AuthDone{.request = ReceiveRequest(2), .result = GC_PENDING});
    EXPECT_TRUE(Ended(2, RESULT_IMPOSSIBLE));
}

TEST_F(Auth, WhatNeedsTheLoginEndsWithIt)
{
    Request(1);
    Request(2);
    Open();
    ReceiveRequest(1);
    server.Send(In::AuthLogin{.region = 4});
    EXPECT_TRUE(Wait(GcAuthIsLoggedIn));
    server.Close();     // and takes further connections, but says nothing there
    EXPECT_TRUE(Ended(1, GC_CONNECTION_LOST));
    EXPECT_TRUE(Ended(2, GC_CONNECTION_LOST));
}

TEST_F(Auth, GetsOverServersThatFail)
{
    const struct
    {
        const char* what;
        std::function<void()> serve;
    } cases[] = {
        {"closes at once", [&] { server.Accept(), server.Close(); }},
        {"refuses", [&] { server.Accept(), server.SendRaw(std::string("\2\6\x0B\0\0\0", 6)); }},
        {"sends no key", [&] { server.Accept(), server.SendRaw("\1\2"); }},
        // Enough bytes that none of the keys which may come of it makes whole messages of them.
        {"has another key", [&] { server.Accept(), server.SendRaw("\1\x16" + std::string(100'000, 'x')); }},
        {"closes before its hello", [&] { server.Accept(), server.SendKey(), server.Close(); }},
        {"says no hello", [&] { server.Accept(), server.SendKey(), PassTime(); }},
        {"sends what doesn't exist", [&] { Open(), server.SendRaw(std::string(40, 'x')); }},
    };
    uint32_t name = 0;
    for (const auto& c : cases)
    {
        Request(++name);
        c.serve();
        EXPECT_TRUE(Wait([&] { return s_results.contains(name); })) << c.what;
        EXPECT_TRUE(s_results[name] == GC_UNREACHABLE || s_results[name] == GC_CONNECTION_LOST)
            << c.what << ": " << s_results[name];
    }
    Request(++name);
    Open();
    const uint32_t id = ReceiveRequest(name);
    PassTime();     // a server that has greeted may take its time
    server.Send(In::AuthDone{.request = id});
    EXPECT_TRUE(Ended(name, GC_SUCCESS));
}

// The game thread may be busy for long, and what it can't take yet waits in memory.
TEST_F(Auth, HangsUpOnAServerThatFloodsABusyGame)
{
    Request(1);
    Open();
    const std::string bytes(40 << 20, 'x');
    Do([&] { EXPECT_FALSE(server.SendRaw(bytes)); });
    EXPECT_TRUE(Ended(1, GC_UNREACHABLE));
}

TEST_F(Auth, TellsWhenNobodyListens)
{
    server.StopListening();
    Request(1);
    EXPECT_TRUE(Ended(1, GC_UNREACHABLE));

    const Server other(m_keys, MSG_PROTOCOL_AUTH);
    other.UseForClient();
    Request(2);
    Do(
        []
        {
            GcRequestCancel(28);
            GcProcessRequests();
        });
    EXPECT_TRUE(Ended(2, GC_CANCELLED));
}

TEST_F(Auth, NobodyWaitsForAConnectionThatIsGivenUpAsItBegins)
{
    Do(
        []
        {
            GcRequestAdd(std::make_unique<Ask>(1));
            GcAuthClose();
        });
    EXPECT_TRUE(Ended(1, GC_UNREACHABLE));
}

// The settings name no domain.
TEST_F(NetRun, RequestsEndWhenNoServerHasAnAddress)
{
    s_results.clear();
    Do(
        []
        {
            GcAuthEnsure();
            GcRequestAdd(std::make_unique<Ask>(1));
        });
    EXPECT_TRUE(Wait([] { return s_results.contains(1); }));
    EXPECT_EQ(s_results[1], GC_NO_ADDRESS);
}

// The one that was good last time is dead now, and the next one doesn't even refuse.
TEST_F(NetRun, ConnectsWhereOneOfSeveralAddressesAnswers)
{
    s_results.clear();
    const Server server{m_keys, MSG_PROTOCOL_AUTH};
    std::ofstream(m_root / "servers.ini", std::ios::app) << "\n[Servers]\nDomain=game\nTopLevel=test\n";
    SettingUseFile(u"C:\\servers.ini");
    std::string hosts;
    for (const char* host : {"91", "1", "92", "93", "94", "95", "96", "97"})
        hosts += "127.0.0."s + host + " Auth1.game.test\n";
    Peer silent(0, 93, server.Port());
    silent.StopAnswering();
    m_root.Write("hosts", hosts);
    setenv("KY_HOSTS", (m_root / "hosts").c_str(), 1);

    const auto begin = std::chrono::steady_clock::now();
    ExeAddress good, lastGood;
    ExeAddrParse(&good, u"127.0.0.1", server.Port());
    ExeAddrParse(&lastGood, u"127.0.0.92", server.Port());
    Do(
        [&]
        {
            GcConnInit(server.Port());
            GcConnSaveLastAddress(lastGood);
            GcAuthEnsure();
            GcRequestAdd(std::make_unique<Ask>(1));
        });
    const auto isConnected = [&] { return !ExeAddrCompare(GcConnLoadLastAddress(), good); };
    EXPECT_TRUE(Wait([&] { return isConnected() || s_results.contains(1); }));
    Do([&] { EXPECT_TRUE(isConnected()); });
    EXPECT_LT(std::chrono::steady_clock::now() - begin, std::chrono::seconds(12));
    setenv("KY_HOSTS", "/dev/null", 1);
}

// A web server, say: file servers on its port say nothing about it.
TEST_F(NetRun, LogsInOnTheUsualPortWhereSomebodyElseAnswersOnThatOfTheFileServers)
{
    s_results.clear();
    std::ofstream(m_root / "servers.ini", std::ios::app) << "\n[Servers]\nDomain=game\nTopLevel=test\n";
    SettingUseFile(u"C:\\servers.ini");
    m_root.Write("hosts", "127.0.0.89 Auth1.game.test\n");
    setenv("KY_HOSTS", (m_root / "hosts").c_str(), 1);
    Server server(m_keys, MSG_PROTOCOL_AUTH, 89, 6112);
    Peer other(0, 89);
    const auto request = [&](uint32_t name)
    {
        Do(
            [&]
            {
                GcAuthEnsure();
                GcRequestAdd(std::make_unique<Ask>(name));
            });
    };
    const auto lastPort = [] { return ExeAddrGetPort(GcConnLoadLastAddress()); };

    Do([&] { GcConnInit(other.Port()); });
    request(1);
    Peer::Close(other.Accept());
    EXPECT_TRUE(Wait([] { return s_results.contains(1); }));
    request(2);
    uint16_t port = 0;
    EXPECT_TRUE(Wait([&] { return (port = lastPort()) != 0; }));
    ASSERT_EQ(port, 6112);
    server.Greet({});
    server.Send(In::AuthLogin{});
    EXPECT_TRUE(Wait(GcAuthIsLoggedIn));
    server.Close();
    EXPECT_TRUE(Wait([] { return s_results.contains(2); }));

    // In the next run the file servers have the same port.
    Do([&] { GcConnInit(other.Port()); });
    request(3);
    server.Greet({});
    setenv("KY_HOSTS", "/dev/null", 1);
}

// Whoever lets nobody in may be sick, and others of its name may not.
TEST_F(Auth, RemembersWhoHasLetThePlayerIn)
{
    const auto lastPort = [&]
    {
        uint16_t port = 0;
        Do([&] { port = ExeAddrGetPort(GcConnLoadLastAddress()); });
        return port;
    };
    uint32_t name = 0;
    const auto connect = [&](const std::function<void()>& serve)
    {
        Request(++name);
        serve();
        server.Close();
        EXPECT_TRUE(Wait([&] { return s_results.contains(name); }));
    };
    const auto letIn = [&]
    {
        Open();
        EXPECT_EQ(lastPort(), server.Port());
        server.Send(In::AuthLogin{});
        EXPECT_TRUE(Wait(GcAuthIsLoggedIn));
    };
    connect(letIn);
    EXPECT_EQ(lastPort(), server.Port());
    connect([&] { server.Accept(); });
    EXPECT_EQ(lastPort(), 0);
    connect(letIn);
    connect([&] { Open(); });
    EXPECT_EQ(lastPort(), 0) << "it has said hello";

    connect(letIn);
    server.StopListening();
    Request(++name);
    EXPECT_TRUE(Ended(name, GC_UNREACHABLE));
    EXPECT_EQ(lastPort(), 0);
}

// Only who waits to be let in has something against the server.
class AuthQuit : public Auth, public testing::WithParamInterface<bool>
{
};

TEST_P(AuthQuit, RemembersTheServerUnlessThePlayerWaitsForIt)
{
    if (GetParam())
        Do([] { GcRequestLogin(u"tester@example.test", u"password", u"", nullptr, false); });
    else
        Request(1);
    Open();
    Shutdown();
    uint16_t port = 0;
    Do([&] { port = ExeAddrGetPort(GcConnLoadLastAddress()); });
    EXPECT_EQ(port, GetParam() ? 0 : server.Port());
}

INSTANTIATE_TEST_SUITE_P(Waits, AuthQuit, testing::Bool());

TEST_F(Auth, TakesADataFileOnlyWhenItIsWhole)
{
    const std::string content(3000, 'c');
    const auto download = [&](uint32_t size, uint32_t crc, const std::string& bytes)
    {
        std::string whole = Word(size) + Word(crc) + bytes;
        while (!whole.empty())
        {
            const std::string piece = whole.substr(0, 4096);
            In::AuthDataFile part{};
            part.data.Assign({reinterpret_cast<const uint8_t*>(piece.data()), piece.size()});
            server.Send(part);
            whole.erase(0, piece.size());
        }
        Do([&] { m_events.clear(); });
        server.Send(In::AuthDataFile{});
        EXPECT_TRUE(HasEvent(GcEvent::DATA_FILE, ""));
        std::string stored;
        if (const HFile file = FileOpenId(FileId{10}, FILE_ACCESS_READ))
        {
            const std::span<const uint8_t> bytes = FileRead(file);
            stored.assign(bytes.begin(), bytes.end());
            FileFreeData(file, bytes.data());
            HandleClose(file);
        }
        return stored;
    };
    Array<uint8_t> packed;
    packed.Resize(content.size());
    packed.Truncate(CmpCompress(packed, {reinterpret_cast<const uint8_t*>(content.data()), content.size()}));
    const std::string compressed(packed.begin(), packed.end());
    const uint32_t crc = CrcCompute(0, content.data(), content.size());
    const auto size = static_cast<uint32_t>(content.size());

    Request(1);
    Open();
    EXPECT_EQ(download(size, crc + 1, compressed), "");
    EXPECT_EQ(download(size, crc, compressed), content);
    EXPECT_EQ(download(size, crc, compressed.substr(0, compressed.size() / 2)), content);
    EXPECT_EQ(download(0x7FFFFFFF, crc, compressed), content);
    EXPECT_EQ(download(size, crc, compressed + std::string(100'000, 'x')), content) << "more than may ever come";
    EXPECT_EQ(download(0, 0, ""), "") << "there is none any more";
}

// The network layer is stopped at one of several points, and must come to its end.
class AuthEnd : public Auth, public testing::WithParamInterface<int>
{
};

TEST_P(AuthEnd, NeverHangs)
{
    Request(1);
    if (GetParam() >= 1)
        server.Accept();
    if (GetParam() == 2)
        server.Close();
    if (GetParam() >= 3)
        server.SendKey();
    if (GetParam() >= 4)
        server.Send(HELLO);
}

INSTANTIATE_TEST_SUITE_P(Points, AuthEnd, testing::Range(0, 5));
