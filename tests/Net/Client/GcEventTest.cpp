#include "Net/Client/GcReply.h"

#include <gtest/gtest.h>

#include <cstring>
#include <string>
#include <vector>

namespace
{
// As handlers get it.
class Event
{
public:
    Event(GcEvent code, const std::u16string& data) : m_words(3 + data.size())
    {
        const EvtApp head = {0, static_cast<uint32_t>(code), static_cast<uint32_t>(data.size() * sizeof(char16_t))};
        std::memcpy(m_words.data(), &head, sizeof head);
        std::memcpy(m_words.data() + 3, data.data(), head.size);
    }
    operator const void*() const { return m_words.data(); }

private:
    std::vector<uint32_t> m_words;
};
}

TEST(GcEvent, IsReadAsWhatItIs)
{
    const Event closed(GcEvent::GAME_CLOSED, {7, 0});
    ASSERT_TRUE(GcEventAs<GcGameClosed>(closed));
    EXPECT_EQ(GcEventAs<GcGameClosed>(closed)->status, 7u);
    EXPECT_FALSE(GcEventAs<GcLoggedIn>(closed)) << "another code";
    EXPECT_FALSE(GcEventAs<GcGameClosed>(Event(GcEvent::GAME_CLOSED, {7, 0, 0, 0}))) << "another size";
    EXPECT_TRUE(GcEventAs<GcLatencyNotice>(Event(GcEvent::LATENCY, {})));

    // One code, two replies.
    const Event value(GcEvent::STORE_VALUE, {1, 0}), texts(GcEvent::STORE_VALUE, {1, 0, 2, 0});
    EXPECT_TRUE(GcEventAs<GcStoreValueReply>(value) && !GcEventAs<GcStoreTextsReply>(value));
    EXPECT_TRUE(GcEventAs<GcStoreTextsReply>(texts) && !GcEventAs<GcStoreValueReply>(texts));
}

TEST(GcEvent, TextsAreAsLongAsTheyAre)
{
    const std::u16string values = {1, 0, 2, 0, 0, 0};
    const Event event(GcEvent::TEXTS_NOTICE, values + std::u16string(u"first\0second\0", 13));
    const auto* notice = GcEventAs<GcTextsNotice>(event);
    ASSERT_TRUE(notice);
    EXPECT_EQ(std::u16string(notice->text), u"first");
    EXPECT_EQ(std::u16string(GcGetSecondText(*notice)), u"second");
    EXPECT_FALSE(GcEventAs<GcTextsNotice>(Event(GcEvent::TEXTS_NOTICE, values + u"without an end")));
}
