#include "Ui/Game/Scene/GmQuestComplete.h"

#include "Client/Chat/CommCli.h"
#include "Client/Mission/MsCli.h"
#include "Client/Party/PyCli.h"
#include "Events/CharEvents.h"
#include "Text/Const/ConstChar.h"
#include "Text/TextNames.h"
#include "Ui/Game/Scene/GmCinematicEffects.h"
#include "Ui/Game/Shared/Window/GmNotice.h"
#include "Ui/GameControls/Ctl3dModel.h"
#include "Ui/GameControls/UiControls.h"

#include <algorithm>
#include <string>

namespace
{
struct Emblem
{
    FileId model{};     // none: no emblem
    uint32_t sequence = 0;
};

// --- Which emblem ---

constexpr FileId COMPETITION{293044};
constexpr FileId MAP_DONE{293044};
constexpr uint32_t OUTCOMES = 4;     // from 1

Emblem FindMissionEmblem(uint32_t outcome)
{
    constexpr uint32_t SEQUENCES[OUTCOMES] = {0, 0x31E4DA33, 0x36375250, 0x3000A470};
    constexpr uint32_t COMPETED[OUTCOMES] = {0, 0xEED59343, 0x36375250, 0x3000A470};
    constexpr FileId WORLD_2{175190}, OTHER_WORLD{229493};
    if (outcome == 0 || outcome >= OUTCOMES)
        return {};
    if (PyCliIsCompeting())
        return {COMPETITION, COMPETED[outcome]};
    const uint32_t world = MsCliGetMapId() == MISSION_NONE ? 2 : ConstMissionGet(MsCliGetMapId()).worldMap;
    return {world == 4 || world == 5 ? OTHER_WORLD : WORLD_2, SEQUENCES[outcome]};
}

enum Goal : uint32_t     // of a mission: both fields of its news have a bit for each
{
    FIRST = 1,
    SECOND = 2
};

Emblem FindGoalEmblem(uint32_t before, uint32_t now)
{
    constexpr FileId GOAL{9179};
    constexpr uint32_t BOTH = 0x36375250, ONLY_FIRST = 0xEED59343, ONLY_SECOND = 0xEFFC3528;
    constexpr uint32_t FIRST_TOO = 0xCB8A2E7F, SECOND_TOO = 0xB23844D1;
    const uint32_t all = (before | now) & (FIRST | SECOND);
    if (!all)
        return {};
    if (PyCliIsCompeting())
        return {COMPETITION, all == (FIRST | SECOND) ? BOTH : all & FIRST ? ONLY_FIRST : ONLY_SECOND};
    if (now & FIRST)
        return {GOAL, before & SECOND ? FIRST_TOO : ONLY_FIRST};
    return now & SECOND ? Emblem{GOAL, before & FIRST ? SECOND_TOO : ONLY_SECOND} : Emblem{};
}

// --- What it brought ---

CodedText DescribeQuest(const Reward& reward)
{
    const auto [experience, gold, points] = reward.values;
    if (gold && points)
        return {TEXT_RECEIVE_ALL, Num1(experience), Num2(gold), Num3(points)};
    if (gold)
        return {TEXT_RECEIVE_GOLD_TOO, Num1(experience), Num2(gold)};
    if (points)
        return {TEXT_RECEIVE_SKILL_POINTS_TOO, Num1(experience), Num2(points)};
    return experience ? CodedText(TEXT_RECEIVE_EXPERIENCE, Num1(experience)) : CodedText(TEXT_UNNAMED);
}

CodedText HowItEnded(const Reward& reward)
{
    constexpr uint32_t ENDS = 4;     // from 1
    return reward.kind > 0 && reward.kind < ENDS ? ConstCharGetQuestText(reward.kind) : TextId(TEXT_UNNAMED);
}

CodedText DescribeAll(std::span<const Reward> rewards)
{
    CodedText text = TEXT_REWARDS;
    for (const Reward& reward : rewards)
    {
        const auto [experience, gold, points] = reward.values;
        text = TextJoin(text, TEXT_LINE_BREAK,
                        {TEXT_REWARDS_OF, Str1(HowItEnded(reward)), Num1(experience), Num2(gold), Num3(points)});
    }
    return text;
}

// --- The window ---

class QuestComplete : public CtlInstance
{
public:
    void Create()
    {
        FrIgnoreMouse(Frame());
        FrTimerSet(Frame(), CHECK, 1);
        FrTimerSet(Frame(), MAKE_ROOM, ROOM_SECONDS);
    }
    void Begin(const GmQuestCompleteMsg& in)
    {
        if (const auto* quest = in.event.As<QuestRewarded>())
            ShowQuest(*quest);
        else if (const auto* other = in.event.As<Rewarded108>())
            ShowOther(*other);
        else if (const auto* mission = in.event.As<SkillPointsRewarded>())
            ShowMission(*mission);
        else if (const auto* goal = in.event.As<MissionRewarded>())
            ShowGoal(*goal);
        else if (const auto* map = in.event.As<MapRewarded>())
            ShowMap(*map);
    }

    void ShowQuest(const QuestRewarded& in) { Show(in, {FileId{301094}, DONE}, false); }
    void ShowOther(const Rewarded108& in) { Show(in, {FileId{301107}, DONE}, true); }
    void ShowMission(const SkillPointsRewarded& in) { Show(in, FindMissionEmblem(in.outcome), true); }
    void ShowGoal(const MissionRewarded& in)
    {
        Show(in, FindGoalEmblem(in.outcome, in.flags), true);
        if (in.flags & FIRST)
            CommCliShowText(CHAT_GAME, TEXT_FIRST_GOAL_REACHED);
        if (in.flags & SECOND)
            CommCliShowText(CHAT_GAME, TEXT_SECOND_GOAL_REACHED);
    }
    void ShowMap(const MapRewarded& in) { Show(in, {MAP_DONE, 0xD08981E2}, true); }

    void Tick(const FrTimerMsg& in);
    void Arrange();

private:
    enum : uint32_t
    {
        TITLE,
        SUMMARY,
        EMBLEM
    };
    enum Timer : uint32_t
    {
        EMBLEM_ENDS,
        TITLE_ENDS,
        SUMMARY_ENDS,
        CHECK,
        EMBLEM_LOADS,
        MAKE_ROOM
    };
    static constexpr uint32_t DONE = 0x35E6AE29;
    static constexpr float ROOM_SECONDS = 0.2f;

    void Show(const RewardNews& news, const Emblem& emblem, bool isTold);
    void ShowEmblem(const Emblem& emblem);
    void StartEmblem();
    void ShowText(uint32_t id, Timer end, CodedText text);
    void TellRewards(std::span<const Reward> rewards) const;

    uint32_t m_sequence = 0;
};

void QuestComplete::Show(const RewardNews& news, const Emblem& emblem, bool isTold)
{
    ShowEmblem(emblem);
    ShowText(TITLE, TITLE_ENDS, CodedText(news.title));
    if (news.title)
        CommCliShowText(CHAT_GAME, CodedText(news.title));

    const bool isQuest = !news.rewards.empty() && news.rewards.front().kind == REWARD_QUEST;
    ShowText(SUMMARY, SUMMARY_ENDS,
             news.rewards.empty() ? CodedText()
             : isQuest            ? DescribeQuest(news.rewards.front())
                                  : DescribeAll(news.rewards));
    if (isTold && isQuest)
        CommCliShowText(CHAT_GAME, DescribeQuest(news.rewards.front()));
    else if (isTold)
        TellRewards(news.rewards);
}

void QuestComplete::TellRewards(std::span<const Reward> rewards) const
{
    const MapId map = MsCliGetMapId();
    const CodedText name = map == MISSION_NONE ? CodedText(TEXT_UNNAMED) : CodedText(ConstMissionGet(map).name);
    for (const Reward& reward : rewards)
    {
        const auto [experience, gold, points] = reward.values;
        CommCliShowText(CHAT_GAME, {TEXT_REWARDS_OF_PLAYER, Str1(HowItEnded(reward)), Str2(name), Num1(experience),
                                    Num2(gold), Num3(points)});
    }
}

void QuestComplete::ShowText(uint32_t id, Timer end, CodedText text)
{
    constexpr float SECONDS = 7;
    FrTimerKill(Frame(), end);
    FrDestroy(Child(id));
    if (!text)
        return;
    const FrameId frame =
        FrCreate(Frame(), {.id = id, .proc = &CtlTextMlProc, .style = FR_STYLE_LAYS_OUT, .parameter = text});
    FrHandlerPush(frame, &UiCtlTipProc);
    FrIgnoreMouse(frame);
    FrSetDrawOrder(frame, 1);
    GmNoticeSpare(frame);
    FrFade(frame, FR_FADE_JUMP, 0, 1, 1);
    FrTimerSet(Frame(), end, SECONDS);
}

// --- The emblem: unseen until its model is loaded ---

void QuestComplete::ShowEmblem(const Emblem& emblem)
{
    constexpr Vec3 EYE = {0, 620, -86};
    constexpr Ctl3dModelLight LIGHT = {{1, -1, 1}, 0xFFFFFFFF, 1, 0xFFFFFFFF, 0.5f};
    FrTimerKill(Frame(), EMBLEM_ENDS);
    FrTimerKill(Frame(), EMBLEM_LOADS);
    FrDestroy(Child(EMBLEM));
    if (emblem.model == FileId{})
        return;
    const FrameId frame = FrCreate(Frame(), {.id = EMBLEM, .proc = &Ctl3dModelProc, .style = FR_STYLE_FILL});
    FrIgnoreMouse(frame);
    FrShow(frame, false);
    FrSendMessage(frame, Ctl3dModelEyeMsg{EYE});
    FrSendMessage(frame, Ctl3dModelLightMsg{LIGHT});
    FrSendMessage(frame, Ctl3dModelMsg{emblem.model});
    m_sequence = emblem.sequence;
    StartEmblem();
}

void QuestComplete::StartEmblem()
{
    constexpr float AGAIN = 0.1f;
    const HModel model = FrSendMessage(Child(EMBLEM), Ctl3dModelGetMsg{}).model;
    if (!model || !ModelIsLoaded(model))
        return FrTimerSet(Frame(), EMBLEM_LOADS, AGAIN);
    const ModelSequenceRange found = ModelFindSequences(model, ModelSequenceId{m_sequence});
    FrSendMessage(Child(EMBLEM), Ctl3dModelSequenceMsg{m_sequence, MODEL_PLAY_ONCE});
    FrShow(Child(EMBLEM), true);
    FrTimerSet(Frame(), EMBLEM_ENDS, ModelQuerySequence(model, found.count ? found.first : 0).seconds);
}

void QuestComplete::Tick(const FrTimerMsg& in)
{
    switch (in.timer)
    {
    case EMBLEM_LOADS:
        return StartEmblem();
    case EMBLEM_ENDS:
        return FrDestroy(Child(EMBLEM));
    case TITLE_ENDS:
        return FrFade(Child(TITLE), FR_FADE_DESTROY, 1, 0, 1);
    case SUMMARY_ENDS:
        return FrFade(Child(SUMMARY), FR_FADE_DESTROY, 1, 0, 1);
    case MAKE_ROOM:     // windows open over the texts, such as that of the skills at a new level
        Arrange();
        return FrTimerSet(Frame(), MAKE_ROOM, ROOM_SECONDS);
    default:
        break;
    }
    if (FrGetChildren(Frame()).IsEmpty())
        return FrDestroy(Frame());
    // A model that can't be had is no reason to stay.
    if (!FrIsValid(Child(TITLE)) && !FrIsValid(Child(SUMMARY)) && !FrIsShown(Child(EMBLEM)))
        FrDestroy(Child(EMBLEM));
    FrTimerSet(Frame(), CHECK, 1);
}

void QuestComplete::Arrange()
{
    constexpr float BELOW_BAR = 70, ABOVE_BAR = 60, WIDEST = 0.6f;
    const FrArea all = FrGetSize(Frame());
    const float bar = GmCinematicGetBarHeight(all);
    const FrArea title = FrMeasure(Child(TITLE), {all.width * WIDEST, 0});
    const FrArea summary = FrMeasure(Child(SUMMARY), {all.width * WIDEST, 0});
    const auto place = [&](uint32_t id, FrArea size, float y)
    {
        const float x = (all.width - size.width) / 2;
        FrSetPlacement(Child(id), GmNoticeFindRoom({x, y, x + size.width, y + size.height}));
    };
    place(TITLE, title, all.height - bar - BELOW_BAR - title.height);
    place(SUMMARY, summary, bar + ABOVE_BAR);
}

constexpr FrRow<QuestComplete> ROWS[] = {
    FrOn<FrCreateMsg, &QuestComplete::Create>,
    FrOn<FrLayoutMsg, &QuestComplete::Arrange>,
    FrOn<FrTimerMsg, &QuestComplete::Tick>,
    FrOn<GmQuestCompleteMsg, &QuestComplete::Begin>,
    // what is done
    FrHear<QuestRewarded, &QuestComplete::ShowQuest>,
    FrHear<Rewarded108, &QuestComplete::ShowOther>,
    FrHear<SkillPointsRewarded, &QuestComplete::ShowMission>,
    FrHear<MissionRewarded, &QuestComplete::ShowGoal>,
    FrHear<MapRewarded, &QuestComplete::ShowMap>,
};
}

constinit const FrClass GmQuestCompleteProc = {.rows = ROWS, .style = FR_STYLE_FILL};
