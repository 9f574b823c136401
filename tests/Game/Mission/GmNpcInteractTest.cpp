#include "Ui/Game/Mission/GmNpcInteract.h"

#include "../../../tools/Support/Marked.h"
#include "Client/Character/ChCli.h"
#include "Events/ChatEvents.h"
#include "Events/ControlEvents.h"
#include "GameControls/GameFixture.h"
#include "Messages/AnswerKind.h"
#include "Messages/FixedAnswer.h"
#include "Text/TextNames.h"
#include "Ui/BareControls/CtlView.h"

namespace
{
constexpr uint32_t USUAL = 1;

class GmNpcInteractTest : public GameWindowTest
{
protected:
    enum : uint32_t     // numbers of children
    {
        BUTTON = 1,
        VIEW
    };
    GmNpcInteractTest()
    {
        constexpr AgentId OWN{7};
        constexpr PlayerId PLAYER{1};
        AgSetMapBounds({0, 0, 1000, 1000});
        m_server.Enter(InstanceKind::TOWN);
        Join(PLAYER, OWN, u"Ana");
        m_server.Say(In::AgentReport{.agent = OWN, .flags = 1});
        m_server.ForgetSent();
    }
    ~GmNpcInteractTest() override { AgRemoveAllAgents(true); }

    void Talk(const char16_t* words)
    {
        Open(GmNpcInteractProc, 0,
             Conversation{true, {}, CodedText(TEXT_STRING, Str1(CodedText(Marked(words).c_str())))}, {300, 300});
    }
    void Offer(uint32_t kind, const char16_t* words, uint32_t answer, SkillId skill = {})
    {
        GamePost(DialogAnswerOffered{.kind = kind,
                                     .text = CodedText(TEXT_STRING, Str1(CodedText(Marked(words).c_str()))),
                                     .answer = answer,
                                     .skill = skill});
        Settle();
    }
    FrameId Answer(uint32_t index) const     // those in the text are the first
    {
        return FrGetChildren(CtlViewGetContent(At(VIEW)))[index + 1];
    }
};
}

TEST_F(GmNpcInteractTest, TheServerHearsTheFirstAnswer)
{
    Talk(u"Shall I <a=5>go on</a> with it?");
    Offer(USUAL, u"Yes", 11);
    Offer(ANSWER_BELOW, u"No", 12);
    EXPECT_EQ(Read(m_opened), "Shall I <a=5>go on</a> with it? | go on | Yes");
    Click(Answer(1));
    Click(Answer(0));
    Click(At(BUTTON));
    EXPECT_EQ(m_server.CountSent<Out::DialogAnswer>(), 1u);
    EXPECT_EQ(m_server.Sent<Out::DialogAnswer>().answer, 11u);
}

TEST_F(GmNpcInteractTest, OnlySoManyAnswersAreOffered)
{
    constexpr uint32_t MANY = 500;
    std::u16string links;
    for (uint32_t i = 0; i < MANY; ++i)
        links += u"<a=5>on</a> ";
    Talk(links.c_str());
    for (const uint32_t kind : {USUAL, uint32_t{ANSWER_BELOW}})
        for (uint32_t i = 0; i < MANY; ++i)
            GamePost(DialogAnswerOffered{.kind = kind, .text = CodedText(TEXT_CANCEL), .answer = i});
    Settle();
    EXPECT_LT(FrGetChildren(CtlViewGetContent(At(VIEW))).Count() + FrGetChildren(m_opened).Count(), 2 * MANY);
}

TEST_F(GmNpcInteractTest, AGoodbyeOnlyClosesTheWindow)
{
    Talk(u"Farewell.");
    Offer(USUAL, u"Goodbye", SAYS_GOODBYE);
    Click(Answer(0));
    EXPECT_EQ(m_server.CountSent<Out::DialogAnswer>(), 0u);
    EXPECT_FALSE(FrIsValid(m_opened));
}

// Nobody else's decision about a page is an answer, and a page that doesn't exist needs none.
TEST_F(GmNpcInteractTest, PagesThatDontExistAreNotWaitedFor)
{
    Talk(u"Read it yourself.");
    Offer(ANSWER_WEB_PAGE, u"The page", 21, SkillId{60'000});
    GamePost(UrlCancelled{});
    EXPECT_EQ(m_server.CountSent<Out::DialogAnswer>(), 0u);
    Click(Answer(0));
    EXPECT_EQ(m_server.Sent<Out::DialogAnswer>().answer, 21u);
}

TEST_F(GmNpcInteractTest, AnswersOfKindsThatNobodyKnows)
{
    Talk(u"Well?");
    for (const uint32_t kind : {0u, 27u, 29u, 1000u, ~0u})
        Offer(kind, u"That", kind, SkillId{kind});
    EXPECT_EQ(Read(m_opened), "Well? | That | That | That | That | That");
    Click(Answer(4));
    EXPECT_EQ(m_server.Sent<Out::DialogAnswer>().answer, ~0u);
}
