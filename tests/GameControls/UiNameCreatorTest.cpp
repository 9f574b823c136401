#include "Ui/GameControls/UiNameCreator.h"

#include "GameControls/SkinsFixture.h"
#include "Ui/BareControls/CtlEdit.h"
#include "Ui/GameControls/UiCtlList.h"

namespace
{
// Children, as the control numbers them.
enum : uint32_t
{
    ALPHABET,
    NAME,
    FIRST_RULE = 5
};

class UiNameCreatorTest : public SkinsTest
{
protected:
    FrameId AddCreator(UiNameKind kind) { return Add(UiNameCreatorProc, {0, 0, 500, 900}, 0, kind); }
    static bool IsValid(FrameId creator) { return FrSendMessage(creator, UiNameCreatorIsValidMsg{}).isValid; }
    // The lines of the rules that are shown, from above.
    static std::string GetLines(FrameId creator)
    {
        std::string lines;
        for (const FrameId child : FrGetChildren(creator))
            if (FrGetChildId(child) >= FIRST_RULE && FrIsShown(child))
                lines += static_cast<char>('0' + FrGetChildId(child) - FIRST_RULE);
        return lines;
    }
    void Type(FrameId creator, std::u16string_view name)
    {
        CtlEditSetText(FrGetChild(creator, NAME), u"");
        for (const char16_t character : name)
            FrSendMessage(FrGetChild(creator, NAME), FrCharMsg{character, false, 0});
    }
};
}

TEST_F(UiNameCreatorTest, EachKindHasRulesOfItsOwn)
{
    struct Case
    {
        UiNameKind kind;
        const char* lines;
        std::u16string_view good, bad;
    };
    constexpr Case CASES[] = {
        {UiNameKind::CHARACTER, "0142", u"Mira Vale", u"Mira"},
        {UiNameKind::GUILD, "0142", u"Old Owls", u"Owls And Many Other Birds Of The Valley"},
        {UiNameKind::GUILD_TAG, "0152", u"Owl", u"Owls x"},
    };
    for (const Case& test : CASES)
    {
        const FrameId creator = AddCreator(test.kind);
        EXPECT_EQ(GetLines(creator), test.lines);
        EXPECT_FALSE(FrIsShown(FrGetChild(creator, ALPHABET))) << "there is only one";
        EXPECT_FALSE(IsValid(creator));
        Type(creator, test.good);
        EXPECT_TRUE(IsValid(creator));
        EXPECT_EQ(FrSendMessage(creator, UiNameCreatorGetNameMsg{}).name, test.good);
        EXPECT_NE(TakeHeard().find("CtlChanged"), std::string::npos);
        Type(creator, test.bad);
        EXPECT_FALSE(IsValid(creator));
        FrDestroy(creator);
    }
}

TEST_F(UiNameCreatorTest, AnotherAlphabetBringsItsRules)
{
    const FrameId creator = AddCreator(UiNameKind::CHARACTER), alphabets = FrGetChild(creator, ALPHABET);
    constexpr uint32_t JAPANESE = 3;
    CtlDropListAddItem(alphabets, Coded(0), JAPANESE);
    Type(creator, u"Mira");
    for (const int32_t chosen : {1, 0})
    {
        CtlDropListChoose(alphabets, chosen);
        FrNotifyParent(alphabets, CtlChanged{chosen});
        EXPECT_EQ(GetLines(creator), chosen ? "01352" : "0142");
        EXPECT_FALSE(IsValid(creator)) << "it has no character of the alphabet, or is one word";
    }
}
