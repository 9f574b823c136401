#include "Ui/Windows/Quest/QuestLog.h"

#include "GameControls/GameFixture.h"
#include "Text/TextNames.h"

namespace
{
class QuestLogTest : public GameWindowTest
{
protected:
    QuestLogTest() { m_server.Enter(InstanceKind::FIELD); }
    void Add(uint32_t quest, const char16_t* name)
    {
        m_server.Say(In::QuestAdd{.quest = QuestId{quest}, .name = {CodedText(TEXT_STRING, Lit1(name))}});
    }
    FrameId List() const { return At(u"Quests"); }
    uint32_t Chosen() const { return CtlListGetValue(List(), CtlListGetSelected(List())); }
};
}

TEST_F(QuestLogTest, TheChoiceStaysWithItsQuest)
{
    Add(1, u"The mill");
    Add(2, u"The bridge");
    Open(QuestLogProc, 0, {}, {440, 420});
    EXPECT_EQ(Chosen(), 1u);
    EXPECT_EQ(m_server.CountSent<Out::QuestAskDetails>(), 1u);

    CtlListSelect(List(), 1);
    Settle();
    m_server.Say(In::QuestRemove{.quest = QuestId{1}});
    Add(3, u"The well");
    Settle();
    EXPECT_EQ(Chosen(), 2u);

    // It leaves while the player is asked, and nothing else is given up in its place.
    Click(At(u"GiveUp"));
    m_server.Say(In::QuestRemove{.quest = QuestId{2}});
    Settle();
    EXPECT_EQ(Chosen(), 3u);
    m_user.Key(KEY_ENTER);
    Settle();
    EXPECT_EQ(m_server.CountSent<Out::QuestAbandon>(), 0u);

    m_server.Say(In::QuestRemove{.quest = QuestId{3}});
    Settle();
    EXPECT_FALSE(FrIsEnabled(At(u"Follow")) || FrIsEnabled(At(u"GiveUp")));
}
