#include "Ui/Screens/Create/CrContext.h"

#include "Client/ClientFiles.h"
#include "Client/Item/ItCli.h"
#include "Ui/Screens/Create/CrLooks.h"

namespace
{
class CrContextTest : public ClientFiles
{
protected:
    CrContextTest()
    {
        CrContextCreate({});
        CrContextSetPvpMode(false);
    }
    ~CrContextTest() override { CrContextDestroy(); }

    static void Pass(TimeMs ms)
    {
        TimeAdvance(ms);
        CrContextUpdate();
    }

    // What the server was told, and the colours of all clothes, which go with each profession.
    static void ExpectProfession(uint32_t chapter, uint32_t profession)
    {
        const auto sent = Sent<Out::Character99>();
        EXPECT_EQ(sent.a, chapter);
        EXPECT_EQ(sent.b, profession);
        constexpr uint32_t SLOTS = 7;
        for (uint32_t slot = 0; slot < SLOTS; ++slot)
            Sent<Out::EquipmentSetColor>();
        EXPECT_FALSE(IsAnythingSent());
    }
};
}

TEST_F(CrContextTest, OfSeveralProfessionsOnlyTheLastOneIsSentOnceTheServerHasAnswered)
{
    CrContextSetChapter(1);
    ExpectProfession(1, 1);
    CrContextRequestProfession(ProfessionId{2});
    Pass(1000);
    CrContextRequestProfession(ProfessionId{4});
    EXPECT_FALSE(IsAnythingSent());
    EXPECT_FALSE(CrContextIsReady());

    CrContextConfirmProfession(ProfessionId{1});
    Pass(49);
    EXPECT_FALSE(IsAnythingSent());
    Pass(1);
    ExpectProfession(1, 4);
    CrContextConfirmProfession(ProfessionId{4});
    EXPECT_TRUE(CrContextIsReady());
    EXPECT_EQ(CrContextGetProfession(), ProfessionId{4});

    CrContextConfirmProfession(ProfessionId{200});     // a server that errs
    EXPECT_EQ(CrContextGetProfession(), ProfessionId{4});
}

TEST_F(CrContextTest, AChapterWithoutTheProfessionBringsTheFirstOne)
{
    constexpr ProfessionId CAPTAIN{9};
    CrContextSetChapter(3);
    CrContextConfirmProfession(CAPTAIN);
    ForgetSent();
    CrContextSetChapter(1);
    ExpectProfession(1, 1);
    EXPECT_EQ(CrContextGetVariant(), 0u);
    EXPECT_FALSE(CrContextIsProfessionAvailable(CAPTAIN));
}

// Nothing comes back for an empty slot, so nobody may wait for it.
TEST_F(CrContextTest, AColorForNothingKeepsNobodyWaiting)
{
    const uint32_t dye = CrContextGetDyes()[CrContextGetSlotColor(1) == CrContextGetDyes()[0]];
    Pass(1000);
    CrContextSetSlotColor(1, dye);
    EXPECT_EQ(Sent<Out::EquipmentSetColor>().color, dye);
    EXPECT_TRUE(CrContextIsReady());
    CrContextSetNameValid(true);
    EXPECT_TRUE(CrContextCanCreate());

    CrContextSetPvpMode(true);
    Pass(1000);
    CrContextSetSlotColor(2, dye);
    EXPECT_FALSE(IsAnythingSent());
    EXPECT_TRUE(CrContextIsReady());
}

TEST_F(CrContextTest, OnceSubmittedNothingMoreIsSent)
{
    CrContextMarkSubmitted();
    CrContextRequestProfession(ProfessionId{2});
    CrContextSetSlotColor(0, CrContextGetDyes()[CrContextGetSlotColor(0) == CrContextGetDyes()[0]]);
    Pass(5000);
    EXPECT_FALSE(IsAnythingSent());
}

TEST(CrLooks, ChoicesAreFoundAgainInWhatIsStored)
{
    for (uint32_t variant = 0; variant < BODY_SETS; ++variant)
        for (uint32_t sex = 0; sex < SEXES; ++sex)
            for (uint32_t profession = 1; profession < PROFESSION_COUNT; ++profession)
                for (const uint32_t field : {APPEARANCE_HAIR_COLOR, APPEARANCE_SKIN_COLOR})
                {
                    const CrBody body = {variant, sex, ProfessionId{profession}};
                    const uint32_t count = CrAppearanceChoiceCount(field, body);
                    for (uint32_t choice = 0; choice < count; ++choice)
                        ASSERT_EQ(CrAppearanceValueToIndex(field, CrAppearanceIndexToValue(field, choice, body), body),
                                  choice)
                            << variant << ' ' << sex << ' ' << profession << ' ' << field;
                }
}
