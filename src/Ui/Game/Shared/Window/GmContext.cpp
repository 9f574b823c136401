#include "Ui/Game/Shared/Window/GmContext.h"

#include "Base/Error/Check.h"
#include "Events/WindowEvents.h"
#include "Text/Const/ConstMission.h"
#include "Text/Const/ConstSkill.h"
#include "Ui/Shell/UiContext.h"

#include <algorithm>
#include <optional>

namespace
{
std::optional<GmContext> s_context;

[[maybe_unused]] const bool s_isKnownBelow = []
{
    g_uiContextServices = {GmContextCreate, GmContextIdentityChanged, GmContextDestroy};
    return true;
}();

std::vector<void (*)()>& Forgetting()
{
    static std::vector<void (*)()> procs;
    return procs;
}

void ForgetAll()
{
    for (void (*const forget)() : Forgetting())
        forget();
}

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

GmContext& GmContextGet()
{
    if (!ED_CHECK(s_context))
        s_context.emplace();
    return *s_context;
}

void GmHelpGuideNoteMission(MapId map, uint32_t instanceKind)
{
    constexpr size_t MOST = 5;
    if (s_context && ED_CHECK(map < MISSION_NONE) && Note(s_context->missions, MOST, {map, instanceKind}))
        GamePost(RecentMissions{});
}

void GmHelpGuideNoteSkill(SkillId skill)
{
    constexpr size_t MOST = 18;
    if (s_context && ED_CHECK(skill < SKILL_NONE) && Note(s_context->skills, MOST, skill))
        GamePost(RecentSkills{});
}

GmForgets::GmForgets(void (*forget)())
{
    Forgetting().push_back(forget);
}

void GmContextCreate()
{
    if (ED_CHECK(!s_context))
        s_context.emplace();
}

void GmContextIdentityChanged()
{
    ForgetAll();
    GmContextGet() = {};
}

void GmContextDestroy()
{
    ForgetAll();
    s_context.reset();
}
