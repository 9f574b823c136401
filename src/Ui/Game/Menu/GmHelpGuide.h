// Links to web pages about what matters to the player right now: quests, guilds, maps and skills met lately.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass GmHelpGuideProc;

// What was met lately. It outlives the view, and posts RecentMissions and RecentSkills.
void GmHelpGuideHistoryCreate();
void GmHelpGuideHistoryClear();
void GmHelpGuideHistoryDestroy();
void GmHelpGuideNoteMission(MapId map, uint32_t instanceKind);
void GmHelpGuideNoteSkill(SkillId skill);
