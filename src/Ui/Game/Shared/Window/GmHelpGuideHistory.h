// Which maps and skills the player has met lately; the help guide links to them.
#pragma once

#include "Base/rtl/Ids.h"

#include <vector>

struct GmMapVisit
{
    MapId map{};
    uint32_t instanceKind = 0;
    bool operator==(const GmMapVisit&) const = default;
};

// The latest first.
struct GmHelpGuideHistory
{
    std::vector<GmMapVisit> missions;
    std::vector<SkillId> skills;
};
const GmHelpGuideHistory& GmHelpGuideHistoryGet();

// They post RecentMissions and RecentSkills. While there is no history, nothing happens.
void GmHelpGuideNoteMission(MapId map, uint32_t instanceKind);
void GmHelpGuideNoteSkill(SkillId skill);

// Called by the context (GmContext.h), with which it lasts.
void GmHelpGuideHistoryCreate();
void GmHelpGuideHistoryClear();
void GmHelpGuideHistoryDestroy();
