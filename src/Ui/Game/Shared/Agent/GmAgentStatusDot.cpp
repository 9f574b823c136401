#include "Ui/Game/Shared/Agent/GmAgentStatusDot.h"

#include "AgentView/AvApi.h"
#include "Events/AgentEvents.h"
#include "Ui/ArtNames.h"
#include "Ui/Game/Shared/Window/GmCell.h"

namespace
{
// Each has a cell of its own, and lies further to the left.
constexpr uint32_t CONDITIONS[] = {CHAR_BLESSED, CHAR_AFFLICTED, CHAR_CURSED, CHAR_SHEATHED};
constexpr uint32_t MARKS = 3;
constexpr uint32_t LAYER = 5;
constexpr float SIGN = 16;     // at most

class StatusDot : public GmFollower
{
public:
    void Create(const FrCreateMsg& in)
    {
        FrIgnoreMouse(Frame());
        Follow({AgentId{in.Number()}});
    }
    void Refresh() override
    {
        const bool isCharacter = AvAgentIsValid(Agent()) && AvAgentGetKind(Agent()) == AV_KIND_CHARACTER;
        Show(isCharacter ? AvCharGetFlags(Agent()) : 0, isCharacter ? AvCharGetMark(Agent()) : 0);
    }
    void HearState(const AgentStateChanged& in) { Show(in.flags, m_mark); }
    void HearMark(const AgentMarked& in) { Show(m_flags, in.agent == Agent() ? in.value : 0); }

    void Measure(FrMeasureMsg& in)
    {
        const float side = std::min(in.height > 0 ? in.height : SIGN, SIGN);
        uint32_t count = HasMark();
        for (const uint32_t condition : CONDITIONS)
            count += (m_flags & condition) != 0;
        in.needed = {static_cast<float>(count) * side, side};
    }
    void Build(const FrBuildMsg& in)
    {
        if (!in.Has(LAYER))
            return;
        const float side = std::min(in.rect.y1 - in.rect.y0, SIGN), y = (in.rect.y0 + in.rect.y1 - side) / 2;
        float x = in.rect.x1;
        const auto add = [&](const UiArt& art, uint32_t cell)
        {
            x -= side;
            GmCellAdd(Frame(), art, cell, {x, y, x + side, y + side}, LAYER);
        };
        if (HasMark())
            add(ART_MARK_DOTS, m_mark - 1);
        for (uint32_t i = 0; i < std::size(CONDITIONS); ++i)
            if (m_flags & CONDITIONS[i])
                add(ART_CONDITIONS, i);
    }

private:
    bool HasMark() const { return m_mark > 0 && m_mark <= MARKS; }
    void Show(uint32_t flags, uint32_t mark)
    {
        if (flags == m_flags && mark == m_mark)
            return;
        m_flags = flags;
        m_mark = mark;
        FrUpdateRect(Frame());
        FrInvalidate(Frame());
    }

    uint32_t m_flags = 0, m_mark = 0;
};

constexpr FrRow<StatusDot> ROWS[] = {
    FrOn<FrCreateMsg, &StatusDot::Create>,     FrOn<FrMeasureMsg, &StatusDot::Measure>,
    FrOn<FrBuildMsg, &StatusDot::Build>,       GmAbout<AgentStateChanged, &StatusDot::HearState>,
    FrHear<AgentMarked, &StatusDot::HearMark>,
};
}

constinit const FrClass GmAgentStatusDotProc = {.rows = ROWS};
