#include "Ui/Game/Target/GmSkMonitor.h"

#include "AgentView/AvApi.h"
#include "Base/rtl/Time.h"
#include "Client/Character/ChCli.h"
#include "Events/AgentEvents.h"
#include "Text/Const/ConstSkill.h"
#include "Ui/Frame/Frame.h"
#include "Ui/Game/Shared/Skill/GmCtlSkProgress.h"
#include "Ui/Game/Shared/Window/GmHelpGuideHistory.h"
#include "Ui/Game/Shared/Window/GmHud.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr float SECOND = 1000;
constexpr float STAYS = 5;     // seconds after it has ended

// One use of a skill. Only those of the target are shown; of all others this is kept.
struct Use
{
    enum class State : uint8_t
    {
        RUNNING,
        FINISHED,
        STOPPED,
        AT_ONCE
    };

    AgentId agent{};
    SkillId skill{};
    TimeMs start = 0;
    float seconds = 0;     // that it takes; 0: none
    State state = State::AT_ONCE;

    float Elapsed() const { return static_cast<float>(TimeDiff(TimeGetMs(), start)) / SECOND; }
    bool IsOver() const { return Elapsed() >= seconds + STAYS; }
};

// --- The uses of one agent ---

FR_MESSAGE(64, SkMonitorShowMsg, Use use;);
FR_MESSAGE(65, SkMonitorEndMsg, bool isFinished;);

constexpr uint32_t AT_ONCE_ITEM = 1;     // their user value: they stand a little aside

class MonitorAgent : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        m_agent = AgentId{in.Number()};
        FrIgnoreMouse(Frame());
    }
    void Layout(const FrLayoutMsg& in)
    {
        const float aside = std::min(in.width, in.height) / 2;
        for (const FrameId item : FrGetChildren(Frame()))
        {
            const float by = FrGetUserValue(item) == AT_ONCE_ITEM ? aside : 0;
            FrSetPlacement(item, {by, -by, in.width + by, in.height - by});
        }
    }
    void Show(const SkMonitorShowMsg& in);
    void End(const SkMonitorEndMsg& in)
    {
        const FrameId item = std::exchange(m_running, {});
        if (in.isFinished)
            FrSendMessage(item, GmSkProgressDoneMsg{});
        else
            FrSendMessage(item, GmSkProgressBrokenMsg{});
    }
    void FadeOut(const FrTimerMsg& in) { FrFade(Child(in.timer), FR_FADE_DESTROY, 1, 0, 1); }

    void Press(const FrNotifyMsg& in)
    {
        const auto* press = in.As<GmSkProgressPressed>();
        if (press && press->button == OsMouseButton::LEFT && GmIsActionKeyHeld())
            CharCliSkillMonitorAnnounce(m_agent, IdNumber(FrSendMessage(in.frame, GmSkProgressGetMsg{}).skill));
    }

private:
    AgentId m_agent{};
    FrameId m_running{};
    uint32_t m_next = 0;     // an item's id and timer, and the order in which it is drawn
};

void MonitorAgent::Show(const SkMonitorShowMsg& in)
{
    constexpr float FADE_SECONDS = 0.1f;
    constexpr uint32_t MOST = 16;     // the latest ones hide all before them
    const Use& use = in.use;
    const uint32_t id = m_next++;
    FrTimerKill(Frame(), id - MOST);
    FrDestroy(Child(id - MOST));
    const FrameId item = FrCreate(Frame(), {.id = id, .proc = &GmCtlSkProgressProc, .style = FR_STYLE_LAYS_OUT});
    FrSetUserValue(item, use.state == Use::State::AT_ONCE ? AT_ONCE_ITEM : 0);
    FrSendMessage(item, GmSkProgressSkillMsg{use.skill});
    if (use.seconds > 0)
        FrSendMessage(item, GmSkProgressStartMsg{use.seconds, use.Elapsed()});
    else
        FrSendMessage(item, GmSkProgressAtOnceMsg{});
    if (use.state != Use::State::AT_ONCE)
        m_running = item;
    if (use.state == Use::State::FINISHED || use.state == Use::State::STOPPED)
        End({use.state == Use::State::FINISHED});
    FrFade(item, FR_FADE_JUMP, 0, 1, FADE_SECONDS);
    FrTimerSet(Frame(), id, std::max(use.seconds + STAYS - use.Elapsed(), 0.0f));
    FrSetDrawOrder(item, static_cast<int32_t>(id));
}

constexpr FrRow<MonitorAgent> AGENT_ROWS[] = {
    FrOn<FrCreateMsg, &MonitorAgent::Create>,    FrOn<FrLayoutMsg, &MonitorAgent::Layout>,
    FrOn<FrTimerMsg, &MonitorAgent::FadeOut>,    FrOn<FrNotifyMsg, &MonitorAgent::Press>,
    FrOn<SkMonitorShowMsg, &MonitorAgent::Show>, FrOn<SkMonitorEndMsg, &MonitorAgent::End>,
};
constinit const FrClass AGENT = {.rows = AGENT_ROWS};

// --- The monitor ---

class SkMonitor : public CtlInstance
{
public:
    void Create()
    {
        FrIgnoreMouse(Frame());
        Turn(AvSelectGetTarget());
    }

    // --- What everybody does ---
    void Start(const SkillStarted& in)
    {
        const float seconds = std::isfinite(in.activation) ? std::max(in.activation, 0.0f) : 0;
        Add({in.agent, in.skill, TimeGetMs(), seconds, Use::State::RUNNING});
    }
    void UseAtOnce(const SkillUsed& in) { Add({in.agent, in.skill, TimeGetMs(), 0, Use::State::AT_ONCE}); }
    void Finish(const SkillFinished& in) { End(in.agent, Use::State::FINISHED); }
    void Stop(const SkillStopped& in) { End(in.agent, Use::State::STOPPED); }
    void Forget(const AgentGone& in)
    {
        std::erase_if(m_uses, [&](const Use& use) { return use.agent == in.agent; });
        if (in.agent == m_agent)
            FrDestroy(m_shown);
    }

    // --- Who is shown ---
    void ChangeTarget(const TargetChanged& in) { Turn(in.target); }

private:
    void Turn(AgentId agent);
    void Add(const Use& use);
    void End(AgentId agent, Use::State state);

    AgentId m_agent{};
    FrameId m_shown{};           // with the agent's uses
    std::vector<Use> m_uses;     // of all agents, the latest one last
};

void SkMonitor::Turn(AgentId agent)
{
    constexpr float FADE_SECONDS = 0.1f;
    if (agent == m_agent && FrIsValid(m_shown))
        return;
    FrFade(m_shown, FR_FADE_DESTROY, 1, 0, FADE_SECONDS);
    m_shown = {};
    m_agent = agent;
    if (agent == AgentId{})
        return;
    m_shown = FrCreate(Frame(), {.proc = &AGENT, .style = FR_STYLE_FILL, .parameter = agent});
    FrFade(m_shown, FR_FADE_JUMP, 0, 1, FADE_SECONDS);
    for (const Use& use : std::vector(m_uses))
        if (use.agent == agent && !use.IsOver())
            FrSendMessage(m_shown, SkMonitorShowMsg{use});
}

void SkMonitor::Add(const Use& use)
{
    if (use.agent == AgentId{} || use.skill == SkillId{} || IdNumber(use.skill) >= SKILL_COUNT)
        return;
    constexpr size_t MOST = 1000;     // more than any fight has at a time
    m_uses.erase(m_uses.begin(), std::ranges::find_if_not(m_uses, &Use::IsOver));     // the oldest ones
    if (m_uses.size() == MOST)
        m_uses.erase(m_uses.begin());
    m_uses.push_back(use);
    if (use.agent == AvSelectGetActive())
        GmHelpGuideNoteSkill(use.skill);
    if (use.agent == m_agent)
        FrSendMessage(m_shown, SkMonitorShowMsg{use});
}

void SkMonitor::End(AgentId agent, Use::State state)
{
    const auto running =
        std::ranges::find_if(m_uses.rbegin(), m_uses.rend(),
                             [&](const Use& use) { return use.agent == agent && use.state == Use::State::RUNNING; });
    if (running == m_uses.rend())
        return;
    running->state = state;
    if (agent == m_agent)
        FrSendMessage(m_shown, SkMonitorEndMsg{state == Use::State::FINISHED});
}

constexpr FrRow<SkMonitor> ROWS[] = {
    FrOn<FrCreateMsg, &SkMonitor::Create>,     FrHear<TargetChanged, &SkMonitor::ChangeTarget>,
    FrHear<SkillStarted, &SkMonitor::Start>,   FrHear<SkillUsed, &SkMonitor::UseAtOnce>,
    FrHear<SkillFinished, &SkMonitor::Finish>, FrHear<SkillStopped, &SkMonitor::Stop>,
    FrHear<AgentGone, &SkMonitor::Forget>,
};
}

constinit const FrClass GmSkMonitorProc = {.rows = ROWS};
