#include "Platform/Exe/ExeAddr.h"

#include "Platform/Exe/ExeApi.h"
#include "Platform/Exe/ExeThread.h"
#include "Support/TestRoot.h"

#include <gtest/gtest.h>

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include <dlfcn.h>
#include <netdb.h>

TEST(ExeAddr, ReadsAddresses)
{
    const struct
    {
        const char16_t* text;
        const char16_t* address;     // null: refused
    } cases[] = {
        {u"1.2.3.4:80", u"1.2.3.4:80"},
        {u"1.2.3.4", u"1.2.3.4:6112"},
        {u" 10.1", u"10.1.0.0:6112"},
        {u"1.2.3.4:0", nullptr},
        {u"1.2.3.4:70000", nullptr},
        {u"1.2.3.256", nullptr},
        {u"1..2", nullptr},
        {u"example.org", nullptr},
        {u"", nullptr},
        {u"1.2.", nullptr},
        {u"255.255.255.255:65535", u"255.255.255.255:65535"},
    };
    for (const auto& c : cases)
    {
        ExeAddress address;
        ASSERT_EQ(ExeAddrParse(&address, c.text, 6112), c.address != nullptr) << std::u16string(c.text).size();
        if (!c.address)
            continue;
        char16_t text[32];
        ExeAddrToString(address, text, 32, ExeAddrStyle::IP_AND_PORT);
        EXPECT_EQ(std::u16string(text), c.address);
    }
}

namespace
{
struct Result
{
    std::u16string host;
    std::vector<std::u16string> addresses;
};
std::mutex s_lock;
std::condition_variable s_news;
std::vector<Result> s_results;

void Complete(uintptr_t, const char16_t* host, std::span<const ExeAddress> addresses)
{
    Result result = {host, {}};
    for (const ExeAddress& address : addresses)
    {
        char16_t text[32];
        ExeAddrToString(address, text, 32, ExeAddrStyle::IP_AND_PORT);
        result.addresses.push_back(text);
    }
    std::lock_guard guard(s_lock);
    s_results.push_back(result);
    s_news.notify_all();
}

bool WaitForResults(size_t count)
{
    std::unique_lock lock(s_lock);
    return s_news.wait_for(lock, std::chrono::seconds(20), [&] { return s_results.size() >= count; });
}
}     // namespace

// Asks the system's resolver, which the one below stands for.
class ExeAddrLookUp : public testing::Test
{
protected:
    ExeAddrLookUp()
    {
        unsetenv("KY_HOSTS");
        s_results.clear();
    }
    ~ExeAddrLookUp() override { setenv("KY_HOSTS", "/dev/null", 1); }
};

TEST_F(ExeAddrLookUp, FindsHostsWithTheirPorts)
{
    const uint32_t first = ExeAddrLookup(Complete, u"here.test:8080", 1, 0);
    ASSERT_TRUE(WaitForResults(1));
    EXPECT_EQ(first % 2, 1u);
    EXPECT_EQ(ExeAddrLookup(Complete, u"127.0.0.1:", 7, 0), first + 2);
    ASSERT_TRUE(WaitForResults(2));
    ExeAddrLookup(Complete, u"no such host.invalid", 7, 0);
    ASSERT_TRUE(WaitForResults(3));
    EXPECT_EQ(s_results[0].host, u"here.test:8080");
    EXPECT_EQ(s_results[0].addresses, std::vector<std::u16string>{u"127.0.0.1:8080"});
    EXPECT_EQ(s_results[1].addresses, std::vector<std::u16string>{u"127.0.0.1:7"});
    EXPECT_TRUE(s_results[2].addresses.empty());
    ExeShutdown();
}

// Stands before the system's own in all tests of the platform: one name is this machine's, another keeps it busy for
// longer than any test waits, and only addresses and this machine reach the system.
extern "C" int getaddrinfo(const char* name, const char* service, const addrinfo* hints, addrinfo** results)
{
    static const auto system = reinterpret_cast<decltype(&getaddrinfo)>(dlsym(RTLD_NEXT, "getaddrinfo"));
    if (std::string(name) == "slow.test")
        std::this_thread::sleep_for(std::chrono::seconds(120));
    if (std::string(name) == "here.test")
        name = "127.0.0.1";
    if (std::string(name).ends_with(".invalid"))
        return EAI_NONAME;
    return system(name, service, hints, results);
}

// So that no client in a test asks the outside.
TEST_F(ExeAddrLookUp, AsksNobodyElseWhereAFileNamesTheHosts)
{
    const TestRoot root;
    root.Write("hosts", "# those of the test\n127.0.0.5 There.test other.test\n");
    setenv("KY_HOSTS", (root / "hosts").c_str(), 1);
    ExeAddrLookup(Complete, u"there.test", 80, 0);
    ASSERT_TRUE(WaitForResults(1));
    ExeAddrLookup(Complete, u"here.test", 80, 0);     // the system's resolver would know it
    ASSERT_TRUE(WaitForResults(2));
    ExeAddrLookup(Complete, u"other.test.", 80, 0);     // fully qualified, as that of the log-in
    ASSERT_TRUE(WaitForResults(3));
    EXPECT_EQ(s_results[0].addresses, std::vector<std::u16string>{u"127.0.0.5:80"});
    EXPECT_TRUE(s_results[1].addresses.empty());
    EXPECT_EQ(s_results[2].addresses, std::vector<std::u16string>{u"127.0.0.5:80"});
    ExeShutdown();
}

TEST_F(ExeAddrLookUp, EndsAtOnceWhileAResolverIsSlow)
{
    const auto start = std::chrono::steady_clock::now();
    ExeAddrLookup(Complete, u"slow.test", 80, 0);
    ExeAddrLookup(Complete, u"localhost", 80, 0);
    ASSERT_TRUE(WaitForResults(1));     // the slow one doesn't keep others waiting
    ExeShutdown();
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(30));
    ASSERT_EQ(s_results.size(), 2u);
    EXPECT_TRUE(s_results[1].addresses.empty());
}

TEST_F(ExeAddrLookUp, CompletesEveryLookUpOnceAlsoWhenCancelledOrStopped)
{
    for (int turn = 0; turn < 20; ++turn)
    {
        s_results.clear();
        for (int i = 0; i < 5; ++i)
            ExeAddrLookup(Complete, u"localhost", 80, 0);
        if (turn % 2)
            ExeAddrCancelLookup(Complete, 0);
        ExeShutdown();
        EXPECT_EQ(s_results.size(), 5u);
        EXPECT_EQ(ExeGetStat(ExeStat::LOOKUPS_RUNNING), 0u);
    }
}
