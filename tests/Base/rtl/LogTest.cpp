#include "Base/rtl/Log.h"

#include "Base/rtl/Prop.h"
#include "Base/rtl/Time.h"
#include "Support/CheckRecorder.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <string>
#include <thread>
#include <vector>

namespace
{
std::u16string s_seen;

void Sink(uint32_t level, const char16_t* text)
{
    s_seen += static_cast<char16_t>(u'0' + level);
    s_seen += text;
    s_seen += u';';
}

class LogTest : public testing::Test
{
protected:
    void SetUp() override
    {
        s_seen.clear();
        LogAddSink(Sink);
    }
    void TearDown() override { LogRemoveSink(Sink); }
};

std::u16string ReadAll(LogReader* reader)
{
    std::u16string lines;
    while (const char16_t* text = LogQueueNext(reader).text)
        lines.append(text).append(u";");
    return lines;
}
}

TEST_F(LogTest, BothWidthsReachTheSinks)
{
    LogPrint(LOG_INFO, "narrow %d %S", 7, u"text");
    LogPrintW(LOG_FAILURE, u"wide %s %S", u"text", "8");
    EXPECT_EQ(s_seen, u"1narrow 7 text;2wide text 8;");

    s_seen.clear();
    const std::string longText(5000, 'x');
    LogPrint(LOG_DETAIL, "%s", longText.c_str());
    EXPECT_EQ(s_seen.size(), 1023u + 2);

    CheckRecorder checks;
    LogPrint(4, "no such level");
    EXPECT_EQ(checks.Take(), 1u);
}

TEST_F(LogTest, AFifthSinkIsNotAdded)
{
    // One slot is taken by the fixture.
    int sinks = 0;
    for (int i = 0; i < 4; ++i)
        LogAddSink(Sink);
    LogPrint(LOG_DETAIL, "x");
    for (char16_t c : s_seen)
        sinks += c == u';';
    EXPECT_EQ(sinks, 4);
    for (int i = 0; i < 4; ++i)
        LogRemoveSink(Sink);
}

TEST_F(LogTest, RepeatsWaitTenSeconds)
{
    PropContext* context = PropContextCreate(PROP_INTERACTIVE);
    PropSetContext(context);
    TimeUseContextClocks(true);
    TimeSetVirtual(0xFFFFFF00, 1);     // the clock wraps meanwhile

    const auto log = [](uint32_t line) { LogPrintOnce(LOG_INFO, "file", line, "%s", "100%d"); };
    log(1);
    log(1);
    log(2);
    EXPECT_EQ(s_seen, u"1100%d;1100%d;");
    TimeAdvance(9999);
    log(1);
    EXPECT_EQ(s_seen, u"1100%d;1100%d;");
    TimeAdvance(1);
    log(1);
    EXPECT_EQ(s_seen, u"1100%d;1100%d;1100%d;");

    // What names another number each time doesn't fill the log either.
    s_seen.clear();
    for (uint32_t number = 1000; number < 3000; ++number)
        LogPrintOnce(LOG_INFO, "file", 3, "%u", number);
    EXPECT_EQ(std::ranges::count(s_seen, u';'), 16);

    TimeUseContextClocks(false);
    PropContextDestroy(context);
}

TEST(LogQueue, EachReaderReadsFromItsPlace)
{
    LogPrint(LOG_INFO, "before any reader");
    LogReader* keeper = LogQueueOpen(0);
    LogPrint(LOG_INFO, "a");
    LogReader* late = LogQueueOpen(0);
    LogPrint(LOG_FAILURE, "b");
    LogReader* all = LogQueueOpen(LOG_QUEUE_FROM_START);

    const LogLine first = LogQueueNext(all);
    EXPECT_EQ(first.text, std::u16string(u"a"));
    EXPECT_EQ(first.level, LOG_INFO);
    EXPECT_EQ(ReadAll(all), u"b;");
    EXPECT_EQ(ReadAll(late), u"b;");
    LogPrint(LOG_INFO, "c");
    EXPECT_EQ(ReadAll(all), u"c;");
    EXPECT_EQ(ReadAll(late), u"c;");
    EXPECT_EQ(LogQueueNext(late).level, LOG_LEVELS);

    std::u16string newest;
    EXPECT_TRUE(LogQueueVisit(
        7, 2, [](void* text, const LogLine& line) { static_cast<std::u16string*>(text)->append(line.text); }, &newest));
    EXPECT_EQ(newest, u"bc");

    LogQueueClose(late);
    LogQueueClose(all);
    EXPECT_EQ(ReadAll(keeper), u"a;b;c;");
    LogQueueClose(keeper);

    LogPrint(LOG_INFO, "after the last reader");
    LogReader* next = LogQueueOpen(LOG_QUEUE_FROM_START);
    EXPECT_EQ(ReadAll(next), u"");
    LogQueueClose(next);
}

TEST(LogQueue, KeepsOnlyTheNewestLines)
{
    LogReader* keeper = LogQueueOpen(0);     // as the client has one, which never reads
    LogReader* reader = LogQueueOpen(0);
    LogPrint(LOG_INFO, "in hand");
    const char16_t* inHand = LogQueueNext(reader).text;
    const std::string filler(1000, '-');
    constexpr int LINES = 2000;
    for (int i = 1; i <= LINES; ++i)
        LogPrint(LOG_INFO, "%d%s", i, filler.c_str());
    EXPECT_EQ(std::u16string(inHand), u"in hand");

    size_t kept = 0;
    std::u16string last;
    while (const char16_t* text = LogQueueNext(reader).text)
        ++kept, last = text;
    EXPECT_GT(kept, LOG_QUEUE_ROOM / 1100);
    EXPECT_LT(kept, LOG_QUEUE_ROOM / 1000);
    EXPECT_EQ(last.substr(0, 5), u"2000-");
    LogQueueClose(reader);
    LogQueueClose(keeper);
}

TEST(LogQueue, KeepsEveryLineOfSeveralThreads)
{
    LogReader* reader = LogQueueOpen(0);
    std::vector<std::thread> threads;
    for (int t = 0; t < 4; ++t)
        threads.emplace_back(
            [t]
            {
                for (int i = 0; i < 500; ++i)
                    LogPrint(LOG_DETAIL, "%d", t);
            });
    int counts[4] = {};
    for (int left = 2000; left;)
        if (const char16_t* text = LogQueueNext(reader).text)
            ++counts[text[0] - u'0'], --left;
    for (std::thread& thread : threads)
        thread.join();
    for (int count : counts)
        EXPECT_EQ(count, 500);
    LogQueueClose(reader);
}
