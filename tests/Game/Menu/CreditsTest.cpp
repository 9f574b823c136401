#include "Ui/Game/Menu/Credits.h"

#include "GameControls/WindowFixture.h"
#include "Text/TextNames.h"

using CreditsTest = WindowTest;

namespace
{
constexpr uint32_t LIST = 0, CHAPTERS = 1;
}

TEST_F(CreditsTest, ThePlayerChoosesAChapter)
{
    const FrameId window = Open(CreditsProc, CREDITS_WINDOW, {}, {300, 300});
    FrSendMessage(window, CreditsChapterMsg{5});
    Settle();
    EXPECT_EQ(CtlDropListGetChosenValue(At(CHAPTERS)), 5u);
    EXPECT_EQ(Read(At(LIST)), "") << "it has none yet";

    Choose(At(CHAPTERS), 4);
    EXPECT_EQ(Read(At(LIST)),
              "The Last Orchard | Made by the team of Kyrovan | Apples | from the orchard | Music | from the bees");
}

// A single entry has no partner.
TEST_F(CreditsTest, PairsStandOnBothSidesOfTheMiddle)
{
    constexpr uint32_t SINGLE = 2, PAIR = 0x1000003;
    constexpr float WIDTH = 400;
    const ConstCredits row = {1, {TEXT_NONE, TEXT_NONE, TEXT_NONE, TEXT_EMPTY}};
    Open(CreditsCategoryProc, 0, CreditsBlock{&row}, {WIDTH, 100});
    const auto fill = [&](const char16_t* text)
    {
        FrSendMessage(m_opened, FrTextMsg{PAIR, text});
        Settle();
    };
    fill(u"Music;from the bees;Apples");
    EXPECT_EQ(Read(m_opened), "Music | from the bees | Apples");
    const FrMetrics left = FrGetMetrics(At(PAIR)), right = FrGetMetrics(At(PAIR + 1));
    EXPECT_EQ(left.position.x + left.size.width, WIDTH / 2);
    EXPECT_EQ(right.position.x, WIDTH / 2);
    EXPECT_EQ(left.position.y, right.position.y);

    fill(u"Apples");
    const FrMetrics single = FrGetMetrics(At(SINGLE));
    EXPECT_FLOAT_EQ(single.position.x + single.size.width / 2, WIDTH / 2);
    EXPECT_EQ(Read(m_opened), "Apples");
}

TEST_F(CreditsTest, LongEntriesTakeMoreLines)
{
    constexpr uint32_t PAIR = 0x1000003;
    constexpr float WIDTH = 160;
    const ConstCredits row = {1, {TEXT_NONE, TEXT_NONE, TEXT_NONE, TEXT_EMPTY}};
    Open(CreditsCategoryProc, 0, CreditsBlock{&row}, {WIDTH, 200});
    FrSendMessage(m_opened, FrTextMsg{PAIR, u"Apples;from the old orchard behind the mill;Music;from the bees"});
    Settle();
    const auto place = [&](uint32_t entry) { return FrGetMetrics(At(PAIR + entry)); };
    EXPECT_GT(place(1).size.height, 2 * FrGetFontHeight(At(PAIR)));
    EXPECT_LE(place(1).position.x + place(1).size.width, WIDTH);
    for (const uint32_t left : {0u, 2u})
        EXPECT_FLOAT_EQ(place(left).position.y + place(left).size.height,
                        place(left + 1).position.y + place(left + 1).size.height)
            << "pairs begin side by side";
}

TEST_F(CreditsTest, TheScrollEndsWhenAllHasPassed)
{
    const FrameId scroll = Open(CreditsProc, 0, {}, {400, 600});
    FrSendMessage(scroll, CreditsChapterMsg{4});
    Settle();
    const float seconds = (600 + FrGetSize(At(LIST)).height) / 16;
    EXPECT_GT(seconds, 600 / 16 + 5);
    FrBroadcast(FrTickMsg{0, seconds - 1});
    EXPECT_TRUE(FrIsValid(scroll));
    FrBroadcast(FrTickMsg{0, 2});
    EXPECT_FALSE(FrIsValid(scroll));
}
