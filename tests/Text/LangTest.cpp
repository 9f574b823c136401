#include "Support/ChildProcess.h"
#include "Text/LangApi.h"
#include "Text/TextNames.h"

#include <gtest/gtest.h>

#include <cstdlib>

// The list is made once in a process, so each locale has one of its own.
TEST(Lang, OffersTheUsersOwnLanguageFirst)
{
    const struct
    {
        const char* locale;
        std::vector<uint32_t> order;
        uint32_t speechFor8;
    } cases[] = {
        {"fr_FR.UTF-8", {2, 0, 1, 3, 4, 5, 6, 7, 8, 9, 10, 17}, 2},
        {"ja_JP.UTF-8", {8, 0, 1, 2, 3, 4, 5, 6, 7, 9, 10, 17}, 0},
        {"sw_KE.UTF-8", {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 17}, 0},
    };
    for (const auto& c : cases)
    {
        ChildProcess child(
            [&c]
            {
                setenv("LC_ALL", c.locale, 1);
                std::vector<uint32_t> order;
                for (uint32_t i = 0; i < LangGetCount(); ++i)
                    order.push_back(LangGetOrdered(i));
                return order == c.order && LangValidateAudio(8) == c.speechFor8 ? 0 : 1;
            });
        EXPECT_EQ(child.Wait(), 0) << c.locale;
    }
}

TEST(Lang, NamesTheLanguagesThatThereAre)
{
    EXPECT_EQ(LangGetNameText(LANGUAGE_POLISH), TEXT_POLISH);
    EXPECT_EQ(LangGetAltNameText(LANGUAGE_EXTRA), TEXT_OTHER_ENGLISH_2);
    EXPECT_EQ(LangGetNameText(12), TEXT_NONE);
    EXPECT_FALSE(LangIsTextLanguage(LANGUAGE_CHINESE_SIMPLIFIED));
    EXPECT_TRUE(LangIsAudioLanguage(LANGUAGE_CHINESE_SIMPLIFIED));
}
