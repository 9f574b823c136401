#include "Base/rtl/Handle.h"

#include "Support/CheckRecorder.h"

#include <gtest/gtest.h>

#include <set>
#include <string>
#include <thread>
#include <vector>

namespace
{
struct Thing : HandleObject
{
    explicit Thing(bool& ended) : ended(ended) {}
    ~Thing() override { ended = true; }
    bool& ended;
};
using HThing = HandleTo<Thing>*;

constexpr uint32_t KEY = HandleKey("thng");
static_assert(HandleKey("file") == 0x66696C65 && HandleKey("cmd") == 0x00636D64);
}

TEST(Handle, ItsObjectLivesUntilTheLastOneCloses)
{
    bool ended = false;
    auto* thing = new Thing(ended);
    HThing first = HandleCreate(thing, "HThing", KEY);
    HThing second = HandleDuplicate(first);
    EXPECT_NE(first, second);
    HandleClose(first);
    EXPECT_FALSE(ended);
    EXPECT_EQ(HandleGetObject(second, KEY), thing);
    HandleClose(second);
    EXPECT_TRUE(ended);
    HandleCloseSafe(HThing());
    EXPECT_EQ(HandleGetObject(HThing(), KEY), nullptr);
}

TEST(Handle, AsksForTheKeyItWasMadeWith)
{
    bool ended = false;
    HThing handle = HandleCreate(new Thing(ended), "HThing", KEY);
    CheckRecorder checks;
    EXPECT_EQ(HandleGetObject(handle, KEY + 1), nullptr);
    EXPECT_NE(checks.Last().find("accessKey (0x74686e68) != rec->accessKey (0x74686e67)"), std::string::npos);
    EXPECT_NE(HandleGetObject(handle), nullptr);
    EXPECT_EQ(checks.Take(), 1u);
    HandleClose(handle);
}

TEST(Handle, StaleOnesFailWhileNewOnesAreMade)
{
    bool ended = false;
    const auto make = [&] { return HandleCreate(new Thing(ended), "HThing", KEY); };

    // Whatever ran before, hundreds of records are ready once one of these comes back.
    std::set<HThing> closed;
    while (closed.size() < 300)
        closed.insert(make());
    for (HThing handle : closed)
        HandleClose(handle);
    HThing stale;
    do
        HandleClose(stale = make());
    while (!closed.contains(stale));

    std::vector<HThing> others;
    for (int i = 0; i < 200; ++i)
    {
        others.push_back(make());
        ASSERT_NE(others.back(), stale);
    }
    for (HThing handle : others)
        HandleClose(handle);

    CheckRecorder checks;
    EXPECT_EQ(HandleGetObject(stale, KEY), nullptr);
    HandleClose(stale);
    EXPECT_EQ(HandleDuplicate(stale), nullptr);
    EXPECT_EQ(checks.Take(), 3u);
}

TEST(Handle, ModulesHearOfCopiesAndEnds)
{
    static std::string s_heard;
    bool ended = false;
    HThing first = HandleCreate(
        new Thing(ended), "HThing", KEY, [](HandleRec*) { s_heard += "closed;"; },
        [](HandleRec* old, HandleRec* copy) { s_heard += old != copy ? "copied;" : ""; });
    HandleClose(HandleDuplicate(first));
    HandleClose(first);
    EXPECT_EQ(s_heard, "copied;closed;closed;");
}

TEST(Handle, SeveralThreadsMayMakeAndCloseThem)
{
    std::vector<std::thread> threads;
    for (int t = 0; t < 4; ++t)
        threads.emplace_back(
            []
            {
                bool ended = false;
                std::vector<HThing> handles;
                for (int round = 0; round < 20; ++round)
                {
                    auto* thing = new Thing(ended);
                    for (int i = 0; i < 100; ++i)
                        handles.push_back(HandleCreate(thing, "HThing", KEY));
                    for (HThing handle : handles)
                    {
                        EXPECT_EQ(HandleGetObject(handle, KEY), thing);
                        HandleClose(handle);
                    }
                    handles.clear();
                }
            });
    for (std::thread& thread : threads)
        thread.join();
}
