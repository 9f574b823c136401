#include "Download/Client/FcServers.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>

namespace
{
constexpr TimeMs NOW = 1000;     // shortly after the clock has wrapped
constexpr uint32_t ANY_LEVEL = ~0u;

ExeAddress Address(uint8_t last)
{
    return {2, 0, 127u | static_cast<uint32_t>(last) << 24, {}};
}

class Servers : public FcServers
{
public:
    // Latency 0: it has not announced itself, and was tried so long ago.
    struct Known
    {
        uint32_t group;
        uint32_t latency;
        uint32_t triedMs = 400;
        uint32_t waited = 0;
        FcServerState silent = FcServerState::CONNECTED;
    };
    explicit Servers(const std::vector<Known>& all)
    {
        std::vector<FcKeptServer> kept;
        for (uint8_t i = 0; i < all.size(); ++i)
            kept.push_back({Address(i).ip, i, 0});
        Restore(kept);
        for (auto known = all.begin(); const auto& server : *this)
        {
            server->group = known->group;
            server->wait = FcWait(known->waited);
            server->state = known->latency ? FcServerState::ANNOUNCED : known->silent;
            server->latency = known->latency;
            server->lastTried = NOW - (known++)->triedMs;
        }
    }

    int BestIndex() const
    {
        int index = 0;
        const FcServer* best = Best(NOW);
        for (const auto& server : *this)
        {
            if (server.get() == best)
                return index;
            ++index;
        }
        return -1;
    }
};
}

TEST(FcServers, TheQuickestIsUsedOnceOthersHadTheirChance)
{
    const struct
    {
        const char* what;
        std::vector<Servers::Known> servers;
        int best;
    } cases[] = {
        {"nobody has announced itself", {{0, 0}}, -1},
        {"a quick one is used at once", {{0, 150}, {1, 0, 100}}, 0},
        {"a slow one waits for others that may be quicker", {{0, 250}, {1, 0, 100}}, -1},
        {"which these aren't any more", {{0, 250}, {1, 0, 250}}, 0},
        {"and there may always be another", {{0, 250, 3250}, {1, 0, 100}}, 0},
        {"the quickest of all groups", {{0, 250}, {1, 210}, {2, 220}}, 1},
        {"the lower group when they are alike", {{2, 100}, {1, 100}, {1, 120}}, 1},
        {"the player has waited because of the quickest", {{0, 100, 400, 5000}, {1, 150}}, 1},
        {"but hardly", {{0, 100, 400, 4999}, {1, 150}}, 0},
        {"or because of both", {{0, 100, 400, 14000}, {1, 150, 400, 5000}}, 0},
        {"a better one has its turn", {{0, 100, 3000, 5000}, {0, 0, 100, 0, FcServerState::IDLE}}, -1},
        {"which may not help", {{0, 100, 3100, 5000}, {0, 0, 100, 0, FcServerState::CONNECTING}}, 0},
    };
    for (const auto& c : cases)
        EXPECT_EQ(Servers(c.servers).BestIndex(), c.best) << c.what;
}

TEST(FcServers, TakeTurnsAndRest)
{
    FcServers servers;
    servers.SetAddresses(0, std::array{Address(0), Address(1), Address(2)}, NOW);

    // Answers which server is tried, and fails at once.
    const auto tried = [&](TimeMs now)
    {
        FcServer* server = servers.NextToTry(0, ANY_LEVEL, 0, now);
        if (!server)
            return -1;
        server->lastTried = now;
        return static_cast<int>(server->address.ip >> 24);
    };
    EXPECT_EQ(tried(NOW), 0);
    EXPECT_EQ(tried(NOW + 4999), -1) << "the group rests";
    EXPECT_EQ(tried(NOW + 5000), 1);
    EXPECT_EQ(tried(NOW + 10000), 2);
    EXPECT_EQ(tried(NOW + 15000), 0);
    EXPECT_EQ(tried(NOW + 20000), 1);

    // After half of what the clock counts, nobody is taken for one that was tried in the future.
    EXPECT_EQ(tried(NOW + 0x90000000), 2);
}

// Nobody answers at any of one name, which may have hundreds: the other one's turn comes soon.
TEST(FcServers, FewOfAName)
{
    FcServers servers;
    std::vector<ExeAddress> many;
    for (uint8_t i = 1; i < 80; ++i)
        many.push_back(Address(i));
    servers.SetAddresses(0, many, NOW);
    servers.SetAddresses(3, std::array{Address(0)}, NOW);
    uint32_t tries = 1;
    for (TimeMs now = NOW; FcServer* const tried = servers.NextToTry(0, ANY_LEVEL, 0, now); now += 5000, ++tries)
    {
        tried->lastTried = now;
        if (tried->name == 3)
            break;
    }
    EXPECT_LE(tries, 4u);
}

// Else many silent ones would hold up a sound one whose line has broken.
TEST(FcServers, OneThatHasAnnouncedItselfComesFirst)
{
    Servers servers({{0, 0, 10001, 0, FcServerState::IDLE}, {0, 0, 10001, 0, FcServerState::IDLE}});
    FcServer& second = *servers.begin()[1];
    second.program = 5002;
    EXPECT_EQ(servers.NextToTry(0, ANY_LEVEL, 0, NOW), &second);
}

// Or bad ones would keep it from being tried at all.
TEST(FcServers, ABetterOneWaitsForNoneOfItsGroup)
{
    for (const uint32_t waited : {0, 1000})
    {
        Servers servers({{0, 0, 100, waited, FcServerState::IDLE}, {0, 0, 10001, 0, FcServerState::IDLE}});
        EXPECT_EQ(servers.NextToTry(0, ANY_LEVEL, 0, NOW) != nullptr, waited != 0);
    }
}

TEST(FcServers, OnlyBetterOnesAreTriedBesideTheOneInUse)
{
    Servers servers({{0, 0, 10001, 5000, FcServerState::IDLE}});
    EXPECT_FALSE(servers.NextToTry(0, 1, 0, NOW));
    EXPECT_TRUE(servers.NextToTry(0, 2, 0, NOW));
}

// On a slow line each race costs the player a part of it.
TEST(FcServers, RestAfterARace)
{
    Servers servers({{0, 0, 10001, 0, FcServerState::IDLE}});
    servers.begin()[0]->race.since = NOW - 20000;
    EXPECT_FALSE(servers.NextToTry(0, ANY_LEVEL, 20001, NOW));
    EXPECT_TRUE(servers.NextToTry(0, ANY_LEVEL, 20000, NOW));

    FcServers found;
    found.SetAddresses(0, std::array{Address(0)}, NOW);
    EXPECT_TRUE(found.NextToTry(0, ANY_LEVEL, 60000, NOW)) << "it hasn't had one yet";
}

// Else each start would wait for them again. But whoever takes long to come isn't as bad as those that fail meanwhile.
TEST(FcServers, ThoseThatDontComeCostTheTimeThatTheyWereWaitedFor)
{
    Servers servers({{0, 100, 2100, 18000}, {0, 0, 9000}, {1, 0, 3000, 1000, FcServerState::IDLE}, {2, 0, 200, 15000}});
    const auto waited = [&]
    {
        std::vector<uint32_t> all;
        for (const auto& server : servers)
            all.push_back(server->wait.Ms());
        return all;
    };
    servers.BlameMissing(**servers.begin(), NOW);
    EXPECT_EQ(waited(), (std::vector<uint32_t>{18000, 2000, 3000, 15000}));
    servers.BlameMissing(**servers.begin(), NOW + 3600000);
    EXPECT_EQ(waited(), (std::vector<uint32_t>{18000, 5000, 6000, 15000})) << "the machine has slept";
}

TEST(FcServers, AreKnownByTheirAddressWhateverThePort)
{
    FcServers servers;
    ExeAddress address = Address(1);
    servers.SetAddresses(0, {&address, 1}, NOW);
    ExeAddrSetPort(80, &address);
    servers.SetAddresses(2, {&address, 1}, NOW);
    EXPECT_EQ(servers.Count(), 1u);
    EXPECT_FALSE(servers.NextToTry(0, ANY_LEVEL, 0, NOW));
    EXPECT_TRUE(servers.NextToTry(2, ANY_LEVEL, 0, NOW));
}

// A name may lead elsewhere each time it is looked up.
TEST(FcServers, AreForgottenWhenTheirNameLeadsElsewhere)
{
    FcServers servers;
    const auto look = [&](const std::vector<uint8_t>& found, uint32_t name = 0)
    {
        std::vector<ExeAddress> addresses;
        for (const uint8_t last : found)
            addresses.push_back(Address(last));
        servers.SetAddresses(name, addresses, NOW);
        std::vector<int> all;
        for (const auto& server : servers)
            all.push_back(static_cast<int>(server->address.ip >> 24));
        return all;
    };
    look({1, 2, 4});
    look({9}, 3);
    servers.begin()[0]->program = 5002;     // it has announced itself once
    servers.begin()[1]->state = FcServerState::CONNECTING;
    EXPECT_EQ(look({5, 4}), (std::vector{1, 2, 4, 9, 5})) << "who stays keeps its turn";
}

// Else a bad one would have a new address each time, in place of the old ones or beside them.
TEST(FcServers, BeginWithTheMostThatThePlayerHasWaitedBecauseOfTheirName)
{
    for (const bool staysOld : {false, true})
    {
        FcServers servers;
        servers.Restore(std::array{FcKeptServer{Address(1).ip, 0, 6000}, FcKeptServer{Address(2).ip, 1, 0}});
        servers.SetAddresses(0, std::array{Address(staysOld ? 1 : 2), Address(3)}, NOW);
        servers.SetAddresses(1, std::array{Address(4)}, NOW);
        const auto waited = [&](uint8_t last)
        {
            return (*std::ranges::find_if(servers, [&](const auto& s) { return s->address.ip == Address(last).ip; }))
                ->wait.Ms();
        };
        EXPECT_EQ(waited(3), 6000u) << staysOld;
        EXPECT_EQ(waited(4), 0u) << staysOld;
    }
}

TEST(FcServers, AreKeptByHowMuchWorseTheyAreThanTheBest)
{
    const struct
    {
        const char* what;
        uint32_t best, other, kept;
    } cases[] = {
        {"hardly more is none", 20, 240, 0},
        {"one that is far away", 20, 800, 750},
        {"all were slow", 40000, 43000, 3000},
        {"none is so good that it costs nothing", 4000, 5100, 5000},
        {"it may have its turn again some day", 0, 90000, 74750},
    };
    for (const auto& c : cases)
    {
        const auto kept = Servers({{0, 0, 0, c.best}, {0, 0, 0, c.other}}).Keep();
        EXPECT_EQ(kept.empty() ? 0 : kept.back().waited, c.kept) << c.what;
    }
}

TEST(FcServers, FewConnectAtATime)
{
    FcServers servers;
    for (uint8_t i = 0; i < 9; ++i)
        servers.SetAddresses(i, std::array{Address(i)}, NOW);
    uint32_t connecting = 0;
    for (TimeMs now = NOW; now < NOW + 60000; now += 5000)
        for (uint32_t group = 0; group < FcServers::GROUPS; ++group)
            if (FcServer* server = servers.NextToTry(group, ANY_LEVEL, 0, now))
            {
                server->state = FcServerState::CONNECTING;
                server->lastTried = now;
                ++connecting;
            }
    EXPECT_EQ(connecting, 5u);
}
