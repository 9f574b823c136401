#include "Ui/Game/Look/GmDye.h"

#include "../../../tools/Support/Pockets.h"
#include "Client/Character/ChCli.h"
#include "GameControls/WindowFixture.h"
#include "Ui/BareControls/CtlView.h"
#include "Ui/Game/Look/GmDyeMix.h"
#include "Ui/Game/Look/GmHairStyle.h"
#include "Ui/Game/Look/GmMercenaryRoster.h"
#include "Ui/Game/Look/GmPortraits.h"
#include "Ui/Shell/UiWait.h"

#include <random>

TEST(GmDyeMix, KnowsMixturesInAnyOrder)
{
    std::mt19937 random{2};
    for (int round = 0; round < 1000; ++round)
    {
        std::array<uint32_t, GM_DYES + 2> dyes;
        for (uint32_t& dye : dyes)
            dye = 2 + random() % (DYE_COUNT - 2);
        uint32_t mix = 0;
        for (const uint32_t dye : dyes)
            mix = GmDyeMixAdd(mix, dye);
        std::shuffle(dyes.end() - GM_DYES, dyes.end(), random);
        uint32_t other = 0;
        for (const uint32_t dye : dyes)
            other = GmDyeMixAdd(other, dye);
        ASSERT_TRUE(GmDyeMixIsSame(mix, other)) << mix << " " << other;
        ASSERT_EQ(GmDyeMixColor(mix), GmDyeMixColor(other));
        ASSERT_FALSE(GmDyeMixIsSame(mix, mix ^ 0x1000));
    }
}

class GmLookTest : public WindowTest
{
protected:
    static constexpr PlayerId PLAYER{1};
    static constexpr uint32_t KNIGHT = 1;

    GmLookTest()
    {
        m_server.Enter(InstanceKind::TOWN);
        m_server.Say(In::PlayerJoin{.player = PLAYER,
                                    .agent = Pockets::OWNER,
                                    .appearance = CharCliAppearancePack(APPEARANCE_PROFESSION, KNIGHT),
                                    .name = u"Ana"});
    }
    // Portraits come one after the other.
    void ChoosePortrait(const char16_t* picker, uint32_t index)
    {
        User::Wait(2);
        Click(FrGetChild(CtlViewGetContent(FrGetChild(At(picker), 0)), index));
    }

    GameServer m_server;
    Pockets m_pockets{m_server};
};

TEST_F(GmLookTest, WhatCantBeDyedIsToldWhy)
{
    const struct
    {
        GmDyeJob job;
        TextId refusal;
    } cases[] = {
        {{}, TEXT_CHOOSE_ITEM_TO_DYE},
        {{.hasTarget = true}, TEXT_CHOOSE_DYE},
        {{.hasTarget = true, .hasPlain = true, .mix = 4}, TEXT_NONE},
        {{.hasTarget = true, .hasPlain = true, .mix = 0x44}, TEXT_MIX_WITH_OTHER_COLOR},
        {{.hasTarget = true, .hasPlain = true, .mix = 0x45}, TEXT_NONE},
        {{.hasTarget = true, .hasPlain = true, .hasMixtures = true, .mix = 0x645}, TEXT_COLORS_NOT_MIXED},
        {{.hasTarget = true, .hasPlain = true, .mix = 0x54, .targetMix = 0x45}, TEXT_ITEM_HAS_COLOR},
    };
    for (const auto& [job, refusal] : cases)
    {
        const CodedText told = GmDyeMixRefuse(job);
        const std::u16string text = told ? static_cast<const char16_t*>(told) : u"";
        EXPECT_EQ(text, refusal == TEXT_NONE ? u"" : static_cast<const char16_t*>(CodedText(refusal)));
    }
}

TEST_F(GmLookTest, AnItemIsDyed)
{
    constexpr uint32_t RED = 4;
    const ItemId dye =
        m_pockets.Add({.type = ITEM_TYPE_DYE, .quantity = 2, .modifier = ItemModifier::Word(MODIFIER_DYE, RED)});
    const ItemId blade = m_pockets.Add({.type = ITEM_TYPE_BLADE});
    Open(GmDyeProc, 0, GmDyeParam{dye});
    EXPECT_FALSE(FrIsEnabled(At(u"Apply"))) << "nothing is to be dyed";
    Open(GmDyeProc, 0, GmDyeParam{dye, blade});
    for (const ItemId moved : {dye, blade})
        m_pockets.Put(moved, Pockets::POUCH, IdNumber(moved) % Pockets::POUCH_SLOTS);
    m_user.Wait(0.1f);
    Click(At(u"Apply"));
    const auto sent = m_server.Sent<Out::ItemDye>();
    EXPECT_EQ(sent.item, blade);
    ASSERT_EQ(std::span(sent.dyes).size(), 1u);
    EXPECT_EQ(ItemId{std::span(sent.dyes)[0]}, dye);
    EXPECT_FALSE(FrIsValid(m_opened));
}

TEST_F(GmLookTest, AStyleIsTriedOnAndPaid)
{
    constexpr uint32_t SMALL_CHANGE = 101, CHOSEN = 2, QUESTION = 9, REFUSAL = 19;
    Open(GmHairStyleProc);
    EXPECT_FALSE(FrIsEnabled(At(u"Apply"))) << "nothing has changed";
    ChoosePortrait(u"HairStylePicker", CHOSEN);
    ASSERT_TRUE(FrIsEnabled(At(u"Apply")));
    Click(At(u"Apply"));
    ASSERT_TRUE(FrIsValid(At(REFUSAL)));
    FrNotifyParent(At(REFUSAL), UiAnswered{true});
    Settle();
    EXPECT_EQ(m_server.CountSent<Out::AppearanceChange>(), 0u) << "there is no change left";
    EXPECT_TRUE(FrIsValid(m_opened));
    FrDestroy(m_opened);

    m_server.Say(In::AccountFeature{.feature = SMALL_CHANGE, .count = 1});
    Open(GmHairStyleProc);
    ChoosePortrait(u"HairStylePicker", CHOSEN);
    Click(At(u"Apply"));
    FrNotifyParent(At(QUESTION), UiAnswered{true});
    Settle();
    EXPECT_EQ(CharCliAppearanceGetField(APPEARANCE_HAIR_STYLE, m_server.Sent<Out::AppearanceChange>().appearance),
              CHOSEN);
    EXPECT_FALSE(FrIsValid(m_opened));
}

// Portraits are made once they come into view.
TEST_F(GmLookTest, TheStyleIsSeenAmongTheChoices)
{
    constexpr uint32_t SMALL_CHANGE = 101, QUESTION = 9, STYLES = 64;
    m_server.Say(In::AccountFeature{.feature = SMALL_CHANGE, .count = 1});
    const std::vector<const char16_t*> cases[] = {{u"Random"},
                                                  {u"Random", u"CheckboxGender", u"Random", u"CheckboxGender"}};
    for (const auto& buttons : cases)
    {
        Open(GmHairStyleProc);
        User::Wait(2);
        for (const char16_t* button : buttons)
        {
            Click(At(button));
            User::Wait(2);
        }
        const FrameId styles = CtlViewGetContent(FrGetChild(At(u"HairStylePicker"), 0));
        std::array<bool, STYLES> areSeen;
        for (uint32_t style = 0; style < STYLES; ++style)
            areSeen[style] = FrIsValid(FrGetChild(styles, style));
        Click(At(u"Apply"));
        FrNotifyParent(At(QUESTION), UiAnswered{true});
        const uint32_t look = m_server.Sent<Out::AppearanceChange>().appearance;
        const uint32_t chosen = CharCliAppearanceGetField(APPEARANCE_HAIR_STYLE, look);
        EXPECT_GT(chosen, 3u) << "the first row is seen anyway";
        EXPECT_TRUE(areSeen[chosen]) << chosen << " after " << buttons.size();
        m_server.ForgetSent();
    }
}

// Nobody is sent away by mistake.
TEST_F(GmLookTest, AMercenaryIsNamedBeforeLeaving)
{
    constexpr uint32_t SLOTS = 119, FIRST_HERO = 28, QUESTION = 8;
    m_server.Say(In::AccountFeature{.feature = SLOTS, .count = 4});
    m_server.Say(
        In::MercenaryDataAdd{.data = {.hero = HeroId{FIRST_HERO + 1}}, .appearance = 0x100, .name = u"Mira Lind"});
    Open(GmMercenaryRosterProc);
    EXPECT_FALSE(FrIsEnabled(At(u"Apply"))) << "that place is free";
    ChoosePortrait(u"RosterPicker", 1);
    Click(At(u"Apply"));
    Type(At(QUESTION, u"Name"), u"Mira Lin");
    EXPECT_FALSE(FrIsEnabled(At(QUESTION, u"Ok")));
    Type(At(QUESTION, u"Name"), u"d");
    Click(At(QUESTION, u"Ok"));
    const auto sent = m_server.Sent<Out::MercenarySet>();
    EXPECT_EQ(sent.hero, HeroId{FIRST_HERO + 1});
    EXPECT_EQ(sent.voicePlusOne, 0u);
}
