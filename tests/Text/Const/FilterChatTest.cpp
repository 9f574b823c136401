#include "Text/Const/ConstFilterChat.h"

#include <gtest/gtest.h>

#include <string>

TEST(ConstFilterChat, HidesWordsByTheLevel)
{
    const struct
    {
        const char16_t* line;
        uint32_t level;
        const char16_t* shown;
    } cases[] = {
        {u"Oh SHIT!", 1, u"Oh ----!"},
        {u"Oh SHIT!", 0, u"Oh SHIT!"},
        {u"Oh SHIT!", 4, u"Oh SHIT!"},
        {u"mishit", 1, u"mishit"},     // only at a word's start
        {u"mishit", 2, u"mi----"},
        {u"s h.i t", 2, u"s h.i t"},     // unbroken
        {u"s h.i t", 3, u"- -.- -"},
        {u"an ass, a class, assets", 2, u"an ---, a class, assets"},
        {u"shithead shitted", 3, u"-------- ----ted"},     // the longest word
        {u"ＦＵＣＫ", 1, u"----"},
        {u"クソ", 2, u"--"},
        {u"ｸｿ", 2, u"--"},
        {u"idiot", 2, u"idiot"},
        {u"idiot", 3, u"-----"},
        {u"", 3, u""},
    };
    for (const auto& c : cases)
    {
        std::u16string line = c.line;
        ConstFilterChatApply(line.data(), c.level);
        EXPECT_EQ(line, c.shown) << c.level;
    }

    std::u16string longLine(1000, u'a');
    longLine += u" shit";
    ConstFilterChatApply(longLine.data(), 1);
    EXPECT_TRUE(longLine.ends_with(u" ----"));
}
