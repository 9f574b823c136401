#include "Ui/Game/Skill/GmDmgMonitor.h"

#include "AgentView/AvApi.h"
#include "Client/Character/ChCli.h"
#include "Client/Mission/MsCli.h"
#include "Events/AgentEvents.h"
#include "Text/Const/ConstSkill.h"
#include "Text/Const/ConstTxtStyle.h"
#include "Text/TextNames.h"
#include "Ui/Game/Shared/Skill/GmCtlSkImage.h"
#include "Ui/Game/Shared/Skill/GmTipSkill.h"
#include "Ui/Game/Shared/Window/GmHelpGuideHistory.h"
#include "Ui/Game/Shared/Window/GmNotice.h"
#include "Ui/GameControls/UiControls.h"

#include <algorithm>
#include <vector>

namespace
{
constexpr float ICON_SIDE = 32;

float LineHeight(FrameId monitor)
{
    return FrGetFontHeight(monitor) / 2 + ICON_SIDE;
}

// --- A line: a skill, and how often it has hit ---

FR_MESSAGE(64, GmDmgLineMsg, SkillId skill; uint32_t count;);

class Line : public CtlInstance
{
public:
    void Create()
    {
        FrIgnoreMouse(Frame());
        FrSetMouseMask(FrCreate(Frame(), {.id = ICON, .proc = &GmCtlSkImageProc}), FR_MOUSE_HOVER, FR_MOUSE_LEFT);
        for (const uint32_t text : {NAME, COUNT})
            CtlTextSetLook(FrCreate(Frame(), {.id = text,
                                              .proc = &CtlTextProc,
                                              .style = CTL_TEXT_SINGLE_LINE | CTL_TEXT_MIDDLE | FR_STYLE_LAYS_OUT}),
                           {TXT_HEADER_1, FNT_EFFECT_SHADOW, COLOR});
    }
    void Show(const GmDmgLineMsg& in)
    {
        FrSendMessage(Child(ICON), GmSkImageSkillMsg{in.skill});
        FrTipSet(Child(ICON), &GmTipSkillProc, GmTipSkillParam{.skill = in.skill, .mode = GmTipSkillRank::ALL});
        CtlTextSetText(Child(NAME), ConstSkillGet(in.skill).name);
        CtlTextSetText(Child(COUNT), {TEXT_TIMES, Num1(in.count)});
        FrShow(Child(COUNT), in.count > 1);
        m_age = 0;
        FrMsgSubscribe<FrTickMsg>(*this);
    }
    // The icon jumps at each hit.
    void Tick(const FrTickMsg& in)
    {
        constexpr float JUMPS = 0.1f;
        m_age += in.seconds;
        if (m_age >= JUMPS)
            FrMsgUnsubscribe<FrTickMsg>(*this);
        const float part = std::min(m_age / JUMPS, 1.0f);
        m_side = part < 0.5f ? 8 + 80 * part : part < 1 ? 64 - 32 * part : ICON_SIDE;
        FrInvalidateRect(Frame());
    }
    void Arrange(const FrLayoutMsg& in);

private:
    enum : uint32_t
    {
        ICON,
        NAME,
        COUNT
    };
    static constexpr uint32_t COLOR = 0xFFFF8080;

    float m_age = 0, m_side = ICON_SIDE;
};

// Near the right edge of the screen it is mirrored.
void Line::Arrange(const FrLayoutMsg& in)
{
    constexpr float NEAR_EDGE = 0.75f, LEAST_COUNT = 25, LEAST_NAME = 100;
    const float gap = FrGetFontHeight(Frame()) / 2;
    const bool isMirrored = FrMapPoint(Frame(), {in.width, 0}).x > FrGetScreenSize().width * NEAR_EDGE;
    const auto place = [&](uint32_t id, float from, float width, float height)
    {
        const float x = isMirrored ? in.width - from - width : from, middle = (in.height + gap) / 2;
        FrSetPlacement(Child(id), {x, middle - height / 2, x + width, middle + height / 2});
    };
    place(ICON, (ICON_SIDE - m_side) / 2, m_side, m_side);
    const FrArea count = FrMeasure(Child(COUNT)), name = FrMeasure(Child(NAME));
    const float countWidth = std::max(count.width, LEAST_COUNT), after = ICON_SIDE + gap + countWidth + 2 * gap;
    place(COUNT, ICON_SIDE + gap, countWidth, count.height);
    FrShow(Child(NAME), in.width - after >= LEAST_NAME);
    place(NAME, after, std::min(name.width, std::max(in.width - after, 0.0f)), name.height);
    FrTipSetPlacement(Child(ICON), FR_TIP_TOP | (isMirrored ? FR_TIP_LEFT : FR_TIP_RIGHT),
                      FR_TIP_TOP | (isMirrored ? FR_TIP_RIGHT : FR_TIP_LEFT));
}

constexpr FrRow<Line> LINE_ROWS[] = {
    FrOn<FrCreateMsg, &Line::Create>,
    FrOn<GmDmgLineMsg, &Line::Show>,
    FrOn<FrLayoutMsg, &Line::Arrange>,
    FrHearWhile<FrTickMsg, &Line::Tick>,
};
constinit const FrClass LINE = {.rows = LINE_ROWS};

// --- The monitor ---

class DmgMonitor : public CtlInstance
{
public:
    void Create() { FrIgnoreMouse(Frame()); }
    void Hear(const HealthLost& in);
    void Age(const FrTimerMsg& in);
    void Arrange(const FrLayoutMsg& in)
    {
        const float height = LineHeight(Frame());
        const auto room = static_cast<size_t>(std::max(in.height / height, 0.0f));
        while (m_hits.size() > room)
        {
            m_hits.pop_back();
            FrDestroy(Child(static_cast<uint32_t>(m_hits.size())));
        }
        for (uint32_t line = 0; line < m_hits.size(); ++line)
        {
            const float top = in.height - height * static_cast<float>(line);
            FrSetPlacement(Child(line), {0, top - height, in.width, top});
        }
    }

private:
    static constexpr float STEP = 0.25f;

    struct Hits     // those of a line, which has the same place among the children
    {
        SkillId skill{};     // none: the line has faded
        uint32_t count = 0;
        float idle = 0;     // seconds since the last one
    };
    Hits* FindLine(SkillId skill);

    std::vector<Hits> m_hits;
    bool m_isAging = false;
};

// The line of the skill, a faded one, a new one, or the one that has rested longest. None in a window without room.
DmgMonitor::Hits* DmgMonitor::FindLine(SkillId skill)
{
    for (const SkillId wanted : {skill, SkillId{}})
        if (const auto found = std::ranges::find(m_hits, wanted, &Hits::skill); found != m_hits.end())
            return &*found;
    if (FrGetSize(Frame()).height >= static_cast<float>(m_hits.size() + 1) * LineHeight(Frame()))
    {
        GmNoticeSpare(FrCreate(Frame(), {.id = static_cast<uint32_t>(m_hits.size()), .proc = &LINE}));
        FrInvalidateRect(Frame());
        return &m_hits.emplace_back();
    }
    const auto oldest = std::ranges::max_element(m_hits, {}, &Hits::idle);
    return oldest != m_hits.end() ? &*oldest : nullptr;
}

void DmgMonitor::Hear(const HealthLost& in)
{
    if (in.skill == SkillId{} || in.skill >= SKILL_NONE)
        return;
    GmHelpGuideNoteSkill(in.skill);
    Hits* hits = FindLine(in.skill);
    if (!hits)
        return;
    *hits = {in.skill, hits->skill == in.skill ? hits->count + 1 : 1, 0};
    const FrameId line = Child(static_cast<uint32_t>(hits - m_hits.data()));
    FrShow(line, true);
    FrFade(line, FR_FADE_JUMP, 1, 1, STEP);
    FrSendMessage(line, GmDmgLineMsg{hits->skill, hits->count});
    if (!std::exchange(m_isAging, true))
        FrTimerSet(Frame(), 0, STEP);
}

// Nothing fades while the player is dead and wants to know why, or while the mouse is there.
void DmgMonitor::Age(const FrTimerMsg& in)
{
    constexpr float STAYS = 4.75f;
    const bool isDead = !MsCliIsObserving() && AvCharGetFlags(CharCliPlayerGetAgent()) & CHAR_DEAD;
    m_isAging = false;
    for (uint32_t line = 0; line < m_hits.size(); ++line)
    {
        Hits& hits = m_hits[line];
        if (hits.skill == SkillId{})
        {
            FrShow(Child(line), false);     // it has faded
            continue;
        }
        m_isAging = true;
        hits.idle += in.seconds;
        if (isDead || FrIsAncestor(Child(line), FrGetHoverFrame()) || hits.idle <= STAYS)
            continue;
        FrFade(Child(line), 0, 1, 0, STEP);
        hits = {};
    }
    if (m_isAging)
        FrTimerSet(Frame(), 0, STEP);
}

constexpr FrRow<DmgMonitor> ROWS[] = {
    FrOn<FrCreateMsg, &DmgMonitor::Create>,
    FrOn<FrLayoutMsg, &DmgMonitor::Arrange>,
    FrOn<FrTimerMsg, &DmgMonitor::Age>,
    FrHear<HealthLost, &DmgMonitor::Hear>,
};
}

constinit const FrClass GmDmgMonitorProc = {.rows = ROWS};
