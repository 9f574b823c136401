#include "Ui/BareControls/CtlEditAutoComplete.h"
#include "BareControls/ControlsFixture.h"
#include "Text/TextNames.h"
#include "Ui/BareControls/CtlFrameList.h"
#include "Ui/BareControls/CtlTextSelectable.h"
#include "Ui/BareControls/CtlView.h"

namespace
{
class CtlEditAutoCompleteTest : public ControlsTest
{
protected:
    CtlEditAutoCompleteTest()
    {
        m_edit = Add(CtlEditAutoCompleteProc, {0, 500, 200, 520});
        SetWords({u"nest", u"Newt", u"Owl", u"NEWT", u""});
        FrSetKeyFocus(m_edit);
    }

    void SetWords(const std::vector<const char16_t*>& words)
    {
        std::vector<std::u16string> coded;
        for (const char16_t* word : words)
            coded.emplace_back(*word ? CodedText(TEXT_STRING, Lit1(word)) : CodedText(u""));
        std::vector<const char16_t*> all;
        for (const std::u16string& word : coded)
            all.push_back(word.c_str());
        FrSendMessage(m_edit, CtlEditWordsMsg{all});
    }
    void Type(std::u16string_view text)
    {
        for (const char16_t character : text)
            FrSendMessage(m_edit, FrCharMsg{character, false, 0});
        Show();
    }
    void PressKey(uint32_t key) { FrSendMessage(m_edit, FrKeyDownMsg{{key, false, 0}}); }

    FrameId Items() const { return CtlViewGetContent(FrGetChild(m_edit, 4)); }
    std::string GetOffered() const
    {
        std::string words;
        for (const FrameId item : FrGetChildren(Items()))
            if (FrIsShown(item))
            {
                const std::u16string_view word = CtlTextSelectableGetText(item);
                words += (words.empty() ? "" : " ") + std::string(word.begin(), word.end());
            }
        return words;
    }
    std::string GetText() const
    {
        const std::u16string_view text = CtlEditGetText(m_edit);
        return {text.begin(), text.end()};
    }

    FrameId m_edit{};
};
}

TEST_F(CtlEditAutoCompleteTest, WordsThatBeginAlikeAreOffered)
{
    Type(u"n");
    EXPECT_EQ(GetOffered(), "Newt nest") << "words that differ only in case are one";
    EXPECT_EQ(GetText(), "Newt");
    Type(u"es");
    EXPECT_EQ(GetText(), "nest") << "what was added is typed over";
    EXPECT_EQ(GetOffered(), "nest");
    SetWords({u"nest", u"nestling", u"Newt"});
    EXPECT_EQ(GetOffered(), "nest nestling");

    PressKey(KEY_BACKSPACE);
    EXPECT_EQ(GetText(), "nes") << "nothing is added when something was deleted";
    FrSetKeyFocus({});
    EXPECT_EQ(Items(), FrameId{});
}

TEST_F(CtlEditAutoCompleteTest, TheListIsSeenOnlyWithWords)
{
    Type(u"nx");
    EXPECT_FALSE(FrIsShown(FrGetChild(m_edit, 4)));
    PressKey(KEY_BACKSPACE);
    Show();
    const FrMetrics list = FrGetMetrics(FrGetChild(m_edit, 4));
    EXPECT_TRUE(FrIsShown(FrGetChild(m_edit, 4)));
    EXPECT_GT(list.size.height, 0);
    EXPECT_EQ(list.position.y + list.size.height, -FrGetMargins(m_edit).y0) << "it hangs below the text box";
}

TEST_F(CtlEditAutoCompleteTest, KeysWalkAroundTheWords)
{
    Type(u"n");
    PressKey(KEY_DOWN);
    PressKey(KEY_DOWN);
    EXPECT_EQ(GetText(), "nest");
    PressKey(KEY_DOWN);
    EXPECT_EQ(GetText(), "n") << "as it was typed";
    PressKey(KEY_UP);
    EXPECT_EQ(GetText(), "nest");
}

TEST_F(CtlEditAutoCompleteTest, AClickTakesAWord)
{
    Type(u"n");
    const FrameId nest = FrGetRelative(Items(), FrRelative::NEXT, FrGetRelative(Items(), FrRelative::FIRST));
    const Vec2 place = FrMapPoint(nest, {10, 2});
    Click(place.x, place.y);
    EXPECT_EQ(GetText(), "nest");
    EXPECT_EQ(Items(), FrameId{});
}

// Else a friend Lisa would end each word that begins with "li" at its first letter.
TEST_F(CtlEditAutoCompleteTest, WhatIsComposedIsCompletedOnlyWhenItIsDone)
{
    SetWords({u"Nest", u"李娜"});
    FrSendMessage(m_edit, FrImeStateMsg{1041, 2});
    for (const std::u16string_view letters : {u"n", u"ne"})
    {
        FrSendMessage(m_edit, FrCompositionMsg{static_cast<uint32_t>(letters.size()), 0, true, false, letters, {}});
        EXPECT_EQ(CtlEditGetText(m_edit), letters);
    }
    FrSendMessage(m_edit, FrCompositionMsg{1, 1, false, false, u"李", {}});
    EXPECT_EQ(CtlEditGetText(m_edit), u"李娜");
}
