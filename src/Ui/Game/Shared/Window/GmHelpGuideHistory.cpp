#include "Ui/Game/Shared/Window/GmHelpGuideHistory.h"

#include "Base/Error/Check.h"
#include "Events/WindowEvents.h"
#include "Text/Const/ConstMission.h"
#include "Text/Const/ConstSkill.h"

#include <algorithm>
#include <optional>

namespace
{
std::optional<GmHelpGuideHistory> s_history;

// False when it was the latest already.
template <typename Value>
bool Note(std::vector<Value>& values, size_t most, const Value& value)
{
    if (!values.empty() && values.front() == value)
        return false;
    std::erase(values, value);
    values.insert(values.begin(), value);
    values.resize(std::min(values.size(), most));
    return true;
}
}

const GmHelpGuideHistory& GmHelpGuideHistoryGet()
{
    static const GmHelpGuideHistory NONE;
    return s_history ? *s_history : NONE;
}

void GmHelpGuideNoteMission(MapId map, uint32_t instanceKind)
{
    constexpr size_t MOST = 5;
    if (s_history && ED_CHECK(map < MISSION_NONE) && Note(s_history->missions, MOST, {map, instanceKind}))
        GamePost(RecentMissions{});
}

void GmHelpGuideNoteSkill(SkillId skill)
{
    constexpr size_t MOST = 18;
    if (s_history && ED_CHECK(skill < SKILL_NONE) && Note(s_history->skills, MOST, skill))
        GamePost(RecentSkills{});
}

void GmHelpGuideHistoryCreate()
{
    if (ED_CHECK(!s_history))
        s_history.emplace();
}

void GmHelpGuideHistoryClear()
{
    if (s_history)
        *s_history = {};
}

void GmHelpGuideHistoryDestroy()
{
    s_history.reset();
}
