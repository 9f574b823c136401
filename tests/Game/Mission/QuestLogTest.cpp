#include "Ui/Game/Mission/QuestLog.h"

#include "GameControls/GameFixture.h"
#include "Text/TextNames.h"
#include "Ui/GameControls/UiControls.h"

namespace
{
class QuestLogTest : public GameWindowTest
{
protected:
    QuestLogTest() { m_server.Enter(InstanceKind::FIELD); }
    void Add(uint32_t quest) { m_server.Say(In::QuestAdd{.quest = QuestId{quest}}); }     // without a name
    void Turn()
    {
        m_user.Wait(0.1f);
        Settle();
    }
    FrameId List() const { return At(u"Quests"); }
    uint32_t Chosen() const { return CtlListGetValue(List(), CtlListGetSelected(List())); }
};
}

TEST_F(QuestLogTest, TheChoiceStaysWithItsQuest)
{
    Add(1);
    Add(2);
    Open(QuestLogProc, 0, {}, {440, 420});
    EXPECT_EQ(Chosen(), 2u) << "the one that is followed";
    EXPECT_EQ(m_server.Sent<Out::QuestAskDetails>().quest, QuestId{2});
    m_server.Say(In::QuestRemove{.quest = QuestId{1}});
    Add(3);
    Turn();
    EXPECT_EQ(Chosen(), 2u);

    // It leaves while the player is asked, and nothing else is given up in its place.
    Click(At(u"GiveUp"));
    m_server.Say(In::QuestRemove{.quest = QuestId{2}});
    Turn();
    EXPECT_EQ(Chosen(), 3u);
    m_user.Key(KEY_ENTER);
    Turn();
    EXPECT_EQ(m_server.CountSent<Out::QuestAbandon>(), 0u);

    m_server.Say(In::QuestRemove{.quest = QuestId{3}});
    Turn();
    EXPECT_FALSE(FrIsEnabled(At(u"Follow")) || FrIsEnabled(At(u"GiveUp")));
}

TEST_F(QuestLogTest, AQuestThatIsTakenAgainHasItsDetails)
{
    const std::u16string text(static_cast<const char16_t*>(CodedText(TEXT_CANCEL)));
    const auto describe = [&] { m_server.Say(In::QuestDetails{.quest = QuestId{1}, .text1 = text.c_str()}); };
    Add(1);
    Open(QuestLogProc, 0, {}, {440, 420});
    describe();
    Turn();
    m_server.Say(In::QuestRemove{.quest = QuestId{1}});
    Turn();
    Add(1);
    Turn();
    EXPECT_EQ(m_server.CountSent<Out::QuestAskDetails>(), 2u);
}

TEST_F(QuestLogTest, WhoeverHasNoQuestReadsWhereThereIsOne)
{
    const auto shown = [&]
    { return std::u16string(FrSendMessage(CtlViewGetContent(At(u"Texts")), CtlTextMlGetTextMsg{}).text); };
    const std::u16string way(static_cast<const char16_t*>(CodedText(TEXT_CANCEL)));
    Open(QuestLogProc, 0, {}, {440, 420});
    Turn();
    const std::u16string usual = shown();
    m_server.Say(In::ObjectiveTextAdd{.text = way.c_str()});
    Turn();
    EXPECT_EQ(shown(), u"Cancel");
    m_server.Say(In::ObjectiveTextsClear{});
    Turn();
    EXPECT_EQ(shown(), usual);
}
