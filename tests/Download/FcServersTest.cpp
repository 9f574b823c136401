#include "Download/Client/FcServers.h"

#include <gtest/gtest.h>

#include <string>

namespace
{
constexpr TimeMs NOW = 1000;     // shortly after the clock has wrapped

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
        uint32_t triedMs = 100;
        uint32_t failures = 0;
        FcServerState silent = FcServerState::CONNECTED;
    };
    explicit Servers(const std::vector<Known>& all)
    {
        for (uint8_t i = 0; i < all.size(); ++i)
            Add(Address(i), all[i].group, NOW);
        for (auto known = all.begin(); const auto& server : *this)
        {
            server->state = known->latency ? FcServerState::ANNOUNCED : known->silent;
            server->latency = known->latency;
            server->failures = known->failures;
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
        {"a quick one is used at once", {{0, 150}, {1, 0}}, 0},
        {"a slow one waits for other groups", {{0, 250}, {1, 0}}, -1},
        {"but not for ever", {{0, 250}, {1, 0, 3001}}, 0},
        {"not even for one that holds the line", {{0, 250}, {1, 0, 10001}}, 0},
        {"nor is one late server of two enough", {{0, 250}, {1, 0, 3001}, {1, 0, 100}}, -1},
        {"a group needs one that has announced itself", {{0, 250}, {1, 300}, {1, 0}}, 0},
        {"the quickest of all groups", {{0, 250}, {1, 210}, {2, 220}}, 1},
        {"the lower group when they are alike", {{2, 100}, {1, 100}, {1, 120}}, 1},
        {"one that failed comes after sound ones", {{0, 100, 100, 1}, {1, 150}}, 1},
        {"and waits until they had their turn", {{0, 100, 12999, 1}, {0, 0, 100, 0, FcServerState::IDLE}}, -1},
        {"longer for one that is connected", {{0, 100, 20000, 1}, {0, 0, 20000}}, -1},
        {"which may not help", {{0, 100, 13000, 1}, {0, 0, 100, 0, FcServerState::CONNECTING}}, 0},
        {"and isn't waited for once it has failed more often", {{0, 250}, {1, 0, 100, 1}}, 0},
        {"nor is one for which they leave no room",
         {{0, 250}, {1, 5, 100, 1}, {1, 5, 100, 1}, {1, 0, 10001, 0, FcServerState::IDLE}},
         0},
        {"on a bad line all fail", {{0, 100, 100, 1}, {1, 0, 100, 1}}, 0},
    };
    for (const auto& c : cases)
        EXPECT_EQ(Servers(c.servers).BestIndex(), c.best) << c.what;
}

// Whatever these have done before, as when their line was lost while the first one had its own.
TEST(FcServers, AnyOtherOneHasItsTurnBeforeOneThatIsPutLast)
{
    const struct
    {
        const char* what;
        std::vector<Servers::Known> servers;
        int best;
    } cases[] = {
        {"there is none", {{0, 100}}, 0},
        {"it is as sound", {{0, 100}, {1, 150}}, 1},
        {"it failed more often", {{0, 100}, {1, 150, 100, 5}}, 1},
        {"the soundest of all", {{0, 100}, {1, 150, 100, 5}, {2, 200, 100, 1}}, 2},
    };
    for (const auto& c : cases)
    {
        const Servers servers(c.servers);
        EXPECT_EQ(servers.PutLast(**servers.begin()), c.best != 0) << c.what;
        EXPECT_EQ(servers.BestIndex(), c.best) << c.what;
    }
}

TEST(FcServers, TakeTurnsAndRest)
{
    FcServers servers;
    for (uint8_t i = 0; i < 3; ++i)
        servers.Add(Address(i), 0, NOW);

    // Answers which server is tried, and fails at once.
    const auto tried = [&](TimeMs now)
    {
        FcServer* server = servers.NextToTry(0, now);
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

// Or bad ones would keep it from being tried at all.
TEST(FcServers, ASounderOneWaitsForNoneOfItsGroup)
{
    const struct
    {
        const char* what;
        Servers::Known others;
        bool isTried;
    } cases[] = {
        {"the group rests", {0, 0, 100, 0, FcServerState::IDLE}, false},
        {"after one that has failed", {0, 0, 100, 1, FcServerState::IDLE}, true},
        {"the group is full", {0, 5, 10001, 0}, false},
        {"of those that have failed", {0, 5, 10001, 1}, true},
    };
    for (const auto& c : cases)
    {
        Servers servers({c.others, c.others, {0, 0, 10001, 0, FcServerState::IDLE}});
        EXPECT_EQ(servers.NextToTry(0, NOW) != nullptr, c.isTried) << c.what;
    }
}

// But they may be the sound ones, so they have their turn in this run.
TEST(FcServers, ArentAmongTheSoundestWhenTheyKeepTheClientWaiting)
{
    const Servers slower({{0, 100}, {0, 250}}), late({{0, 100}, {0, 3001}});
    EXPECT_TRUE(slower.Soundest().addresses.empty()) << "all are sound";
    EXPECT_EQ(late.Soundest().addresses, std::vector{Address(0).ip});
    EXPECT_EQ(late.begin()[1]->failures, 0u);
}

TEST(FcServers, AreKnownByTheirAddressWhateverThePort)
{
    FcServers servers;
    servers.Add(Address(1), 0, NOW);
    ExeAddress again = Address(1);
    ExeAddrSetPort(80, &again);
    servers.Add(again, 2, NOW);
    EXPECT_EQ(std::distance(servers.begin(), servers.end()), 1);
    EXPECT_FALSE(servers.NextToTry(0, NOW));
    EXPECT_TRUE(servers.NextToTry(2, NOW));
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
    look({1, 2, 3, 4});
    look({9}, 3);
    servers.begin()[0]->program = 5002;     // it has announced itself once
    servers.begin()[1]->state = FcServerState::CONNECTING;
    EXPECT_EQ(look({5, 4}), (std::vector{1, 2, 4, 9, 5})) << "who stays keeps its turn";
}

// Or each start would begin with a quick one that sends nothing of use.
TEST(FcServers, WaitForThoseThatHaveDoneWell)
{
    FcServers servers;
    const auto announce = [&](uint8_t last)
    {
        servers.Add(Address(last), last, NOW);
        const auto& server = *std::prev(servers.end());
        server->state = FcServerState::ANNOUNCED;
        server->latency = 1 + last;
        server->lastTried = NOW;
        return server.get();
    };
    servers.Prefer({{Address(1).ip, Address(2).ip}});
    const FcServer* const other = announce(0);
    EXPECT_FALSE(servers.Best(NOW)) << "they are still looked up";
    EXPECT_EQ(servers.Best(NOW + 20000), other) << "for too long";

    FcServer* const preferredOne = announce(1);
    EXPECT_EQ(servers.Best(NOW), preferredOne);
    preferredOne->failures = 1;
    EXPECT_FALSE(servers.Best(NOW)) << "there may be the second one";
    servers.StopAwaiting();
    EXPECT_EQ(servers.Best(NOW), other);
}

// Else two quick ones could take turns: each start would wait for the one that did well the last time.
TEST(FcServers, RememberAllThatHaveDoneWell)
{
    FcTrusted soundest;
    for (const uint8_t failing : {0, 1})
    {
        FcServers servers;
        servers.Prefer(soundest);
        for (uint8_t last = 0; last < 3; ++last)
            servers.Add(Address(last), last, NOW);
        EXPECT_EQ(servers.Soundest(), soundest);
        ++servers.begin()[failing]->failures;
        soundest = servers.Soundest();
    }
    EXPECT_EQ(soundest, (FcTrusted{{Address(2).ip}, 1 << 2}));
}

TEST(FcServers, TrustANameThatLeadsElsewhereNow)
{
    FcServers servers;
    servers.Prefer({{Address(1).ip}, 1 << 1});
    servers.Add(Address(5), 1, NOW);
    servers.Add(Address(6), 2, NOW);
    EXPECT_EQ(servers.begin()[0]->failures, 0u);
    EXPECT_EQ(servers.begin()[1]->failures, 1u);
}

TEST(FcServers, FewConnectAtATime)
{
    FcServers servers;
    for (uint8_t i = 0; i < 9; ++i)
        servers.Add(Address(i), i % FcServers::GROUPS, NOW);
    uint32_t connecting = 0;
    for (TimeMs now = NOW; now < NOW + 60000; now += 5000)
        for (uint32_t group = 0; group < FcServers::GROUPS; ++group)
            if (FcServer* server = servers.NextToTry(group, now))
            {
                server->state = FcServerState::CONNECTING;
                server->lastTried = now;
                ++connecting;
            }
    EXPECT_EQ(connecting, 5u);
}
