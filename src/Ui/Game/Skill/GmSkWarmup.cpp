#include "Ui/Game/Skill/GmSkWarmup.h"

#include "Client/Character/ChCli.h"
#include "Events/AgentEvents.h"
#include "Ui/Frame/Frame.h"
#include "Ui/Game/Shared/Skill/GmCtlSkProgress.h"

#include <algorithm>

namespace
{
constexpr float FADE_SECONDS = 1;

class SkWarmup : public CtlInstance
{
public:
    void Create() { FrIgnoreMouse(Frame()); }
    void Measure(FrMeasureMsg& in)
    {
        constexpr float FLAT = 0.08f, LOWEST = 20;
        in.needed = {in.width, std::max(std::min(in.width * FLAT, in.height), LOWEST)};
    }

    // Each use has a bar of its own, which may still fade when the next one begins.
    void Start(const SkillStarted& in)
    {
        constexpr float SHORTEST = 1.5f;
        constexpr uint32_t MOST = 16;     // the latest ones hide all before them
        if (!IsOwn(in.agent) || !(in.activation >= SHORTEST))
            return;
        const uint32_t id = m_next++;
        FrDestroy(Child(id - MOST));
        m_bar = FrCreate(Frame(),
                         {.id = id, .proc = &GmCtlSkProgressProc, .style = GM_SK_PROGRESS_NO_IMAGE | FR_STYLE_FILL});
        FrSendMessage(m_bar, GmSkProgressSkillMsg{in.skill});
        FrSendMessage(m_bar, GmSkProgressStartMsg{in.activation});
        FrSetDrawOrder(m_bar, static_cast<int32_t>(id));
        FrFade(m_bar, FR_FADE_JUMP, 0, 1, FADE_SECONDS);
    }
    void Finish(const SkillFinished& in) { End(in.agent, GmSkProgressDoneMsg{}, FADE_SECONDS); }
    void Break(const SkillStopped& in) { End(in.agent, GmSkProgressBrokenMsg{}, 2 * FADE_SECONDS); }
    void FadeFilled(const FrNotifyMsg& in)
    {
        if (in.As<GmSkProgressFilled>())
            FadeOut(in.frame, FADE_SECONDS);
    }

private:
    static bool IsOwn(AgentId agent) { return agent != AgentId{} && agent == CharCliPlayerGetAgent(); }
    static void FadeOut(FrameId bar, float seconds) { FrFade(bar, FR_FADE_JUMP | FR_FADE_DESTROY, 1, 0, seconds); }

    template <typename Message>
    void End(AgentId agent, Message message, float seconds)
    {
        if (!IsOwn(agent))
            return;
        const FrameId bar = std::exchange(m_bar, {});
        FrSendMessage(bar, message);
        FadeOut(bar, seconds);
    }

    FrameId m_bar{};         // of the skill that is being used
    uint32_t m_next = 0;     // a bar's id, and the order in which it is drawn
};

constexpr FrRow<SkWarmup> ROWS[] = {
    FrOn<FrCreateMsg, &SkWarmup::Create>,
    FrOn<FrMeasureMsg, &SkWarmup::Measure>,
    FrOn<FrNotifyMsg, &SkWarmup::FadeFilled>,
    // what the character does
    FrHear<SkillStarted, &SkWarmup::Start>,
    FrHear<SkillFinished, &SkWarmup::Finish>,
    FrHear<SkillStopped, &SkWarmup::Break>,
};
}

constinit const FrClass GmSkWarmupProc = {.rows = ROWS};
