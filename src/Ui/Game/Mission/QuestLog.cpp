#include "Ui/Game/Mission/QuestLog.h"

#include "Client/Character/ChCli.h"
#include "Events/CharEvents.h"
#include "Messages/ObjectiveFlags.h"
#include "Text/Const/ConstTxtStyle.h"
#include "Text/TextNames.h"
#include "Ui/Game/Shared/Window/GmPlain.h"
#include "Ui/Game/Shared/Window/GmRows.h"
#include "Ui/GameControls/UiControls.h"
#include "Ui/Shell/UiWait.h"

#include <algorithm>

namespace
{
enum : uint32_t
{
    QUESTS,
    TEXTS,
    FOLLOW,
    GIVE_UP,
    ASK
};

constexpr FrChild CHILDREN[] = {
    {QUESTS, u"Quests", &UiCtlListProc},
    {TEXTS, u"Texts", &UiCtlViewProc, CTL_VIEW_BAR_RIGHT},
    {FOLLOW, u"Follow", &UiCtlBtnProc, CTL_BTN_ART, TEXT_FOLLOW_QUEST},
    {GIVE_UP, u"GiveUp", &UiCtlBtnProc, CTL_BTN_ART, TEXT_GIVE_UP},
};

constexpr uint32_t FOLLOWED = 0xFFE4C27A;

bool HasText(CodedText text)
{
    return text && *text;
}

// What somebody wants of the player here and now.
CodedText DescribeObjectives()
{
    CodedText all;
    for (const CharCliObjective& objective : CharCliMissionObjectiveEnum())
        if (!(objective.flags & OBJECTIVE_COMPLETED) && !objective.text.empty())
            all = TextJoin(all, TEXT_LINE_BREAK, CodedText(objective.text.c_str()));
    return all;
}

// Without a quest, the last thing that was said leads to the next one, perhaps on another map. Its notice has gone by then.
CodedText DescribeWayOn()
{
    const std::span<const CharCliObjectiveText> said = CharCliObjectiveTextEnum();
    return said.empty() || said.back().text.empty() ? CodedText(TEXT_NO_QUESTS) : CodedText(said.back().text.c_str());
}

class QuestLog : public GmPlain
{
public:
    void Create()
    {
        FrCreateChildren(Frame(), CHILDREN, u"QuestLog");
        CtlViewSetContent(Child(TEXTS), {&CtlTextMlProc});
        for (const uint32_t child : {QUESTS, TEXTS})
            FrHandlerPush(Child(child), &UiCtlFrameArtProc, UI_CTL_FRAME_ART_BORDER);
        FrHandlerPush(Child(QUESTS), &UiMarginsProc<8, 8, 8, 8>);
        FrHandlerPush(Child(TEXTS), &UiMarginsProc<4, 4, 4, 4>);     // the bar that scrolls lies at the border
        FrHandlerPush(CtlViewGetContent(Child(TEXTS)), &UiMarginsProc<8, 6, 8, 6>);
        if (const QuestId active = CharCliQuestGetActive().quest; active != QuestId{})
            m_chosen = active;
    }
    void Refresh() override;

    // --- The player ---
    void Choose()
    {
        if (const std::optional<uint32_t> chosen = GmRowsGetChosen(Child(QUESTS)))
            m_chosen = QuestId{*chosen};
        Later();
    }
    void Follow()
    {
        if (CharCliQuestGetActive().quest == m_chosen)
            CharCliQuestClearActive();
        else
            CharCliQuestSetActive(m_chosen);
        Later();
    }
    void AskToGiveUp()
    {
        m_givenUp = m_chosen;
        const CodedText name = CharCliQuestGetText(m_chosen).name;
        UiAsk(Frame(), ASK, {TEXT_GIVE_UP_QUESTION, Str1(HasText(name) ? name : CodedText(TEXT_EMPTY))});
    }
    void GiveUp(const UiAnswered& in)
    {
        if (in.yes)
            CharCliQuestConfirm(m_givenUp);
    }

private:
    void ShowTexts();

    QuestId m_chosen{};
    QuestId m_givenUp{};     // when the player agrees; another one may be chosen by then
    QuestId m_asked{};       // about whose details
    QuestId m_read{};        // whose texts are there
};

void QuestLog::Refresh()
{
    const std::vector<QuestId> quests = CharCliQuestLogEnum();
    const QuestId active = CharCliQuestGetActive().quest;
    if (!std::ranges::count(quests, m_chosen))
        m_chosen = quests.empty() ? QuestId{} : quests.front();
    {
        GmRows rows(Child(QUESTS));
        for (const QuestId quest : quests)
            rows.Add(IdNumber(quest), {CharCliQuestGetText(quest).name}, quest == active ? FOLLOWED : 0);
    }
    CtlListSelect(
        Child(QUESTS),
        FrSendMessage(Child(QUESTS), CtlListFindMsg{{.fields = CTL_LIST_VALUE, .value = IdNumber(m_chosen)}}).row);
    const bool isChosen = m_chosen != QuestId{};
    FrEnable(Child(FOLLOW), isChosen);
    FrEnable(Child(GIVE_UP), isChosen);
    CtlBtnSetText(Child(FOLLOW),
                  isChosen && m_chosen == active ? CodedText(TEXT_FOLLOW_NO_QUEST) : CodedText(TEXT_FOLLOW_QUEST));
    ShowTexts();
}

// Details come when they are asked for, once.
void QuestLog::ShowTexts()
{
    CodedText all = m_chosen == QuestId{} ? DescribeWayOn() : CodedText(CharCliQuestGetText(m_chosen).text);
    const auto add = [&](CodedText text)
    {
        if (HasText(text))
            all = TextJoin(TextJoin(all, TEXT_LINE_BREAK, CodedText(TEXT_EMPTY)), TEXT_LINE_BREAK, text);
    };
    if (const std::optional<CharCliQuestDetails> details = CharCliQuestGetDetails(m_chosen))
    {
        m_asked = {};     // whoever gives the quest up and takes it again asks anew
        for (const CodedText text : {details->text1, details->text2, details->text3})
            add(text);
    }
    else if (std::exchange(m_asked, m_chosen) != m_chosen)
        CharCliQuestRequestInfo(m_chosen);
    if (const CodedText objectives = DescribeObjectives())
        add(TextJoin(TEXT_HERE_AND_NOW, TEXT_LINE_BREAK, objectives));
    CtlTextMlSetText(CtlViewGetContent(Child(TEXTS)), all ? all : CodedText(TEXT_EMPTY));
    if (std::exchange(m_read, m_chosen) != m_chosen)
        FrSendMessage(Child(TEXTS), CtlViewScrollYMsg{0});
}

constexpr FrRow<QuestLog> ROWS[] = {
    FrOn<FrCreateMsg, &QuestLog::Create>,
    // the player
    FrFrom<QUESTS, CtlListSelected, &QuestLog::Choose>,
    FrFrom<FOLLOW, CtlClicked, &QuestLog::Follow>,
    FrFrom<GIVE_UP, CtlClicked, &QuestLog::AskToGiveUp>,
    FrFrom<ASK, UiAnswered, &QuestLog::GiveUp>,
    // what changes
    FrHear<QuestAdded, &QuestLog::Later>,
    FrHear<QuestDetailed, &QuestLog::Later>,
    FrHear<QuestRemoved, &QuestLog::Later>,
    FrHear<QuestActivated, &QuestLog::Later>,
    FrHear<ActiveQuestCleared, &QuestLog::Later>,
    FrHear<ActiveQuestMoved, &QuestLog::Later>,
    FrHear<ObjectiveTextAdded, &QuestLog::Later>,
    FrHear<ObjectiveTextsCleared, &QuestLog::Later>,
    FrHear<ObjectiveAdded, &QuestLog::Later>,
    FrHear<ObjectiveCompleted, &QuestLog::Later>,
    FrHear<ObjectiveReplaced, &QuestLog::Later>,
};
}

constinit const FrClass QuestLogProc = {.rows = ROWS, .base = &CtlDefProc};
