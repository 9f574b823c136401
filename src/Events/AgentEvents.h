// What is seen of those who stand on the map: who comes and goes, their tags, numbers that float up, skills.
//
// Texts are coded. They live as long as the event, here and in all other headers of events.
#pragma once

#include "Base/rtl/Ids.h"
#include "Base/rtl/PathPos.h"
#include "Events/GamePost.h"

GAME_EVENT(0x007, AgentShown, AgentId agent;);     // or its model was made anew
GAME_EVENT(0x008, AgentGone, AgentId agent;);
GAME_EVENT(0x009, AgentStateChanged, AgentId agent; uint32_t flags, changed;);
GAME_EVENT(0x1BF, AgentSideChanged, AgentId agent;);     // somebody is an enemy now, or isn't any more
GAME_EVENT(0x00A, AgentMarked, AgentId agent; uint32_t value;);
GAME_EVENT(0x014, AgentLevelChanged, AgentId agent; uint32_t level;);
GAME_EVENT(0x01D, AgentProfessions, AgentId agent; ProfessionId primary, secondary;);
GAME_EVENT(0x016, CharacterEnded, AgentId agent;);
GAME_EVENT(0x015, AnimationNoted, AgentId agent; const char16_t* name; const char16_t* sequence;
           const char16_t* animation;);     // for whoever looks into animations

// The server has said nothing for so long that the world stands still, or answers nothing; or it does again.
GAME_EVENT(0x1BE, ServerSilence, bool isSilent;);

// --- Texts and numbers that rise from somebody ---

GAME_EVENT(0x00D, FloatText, AgentId agent; uint32_t kind; const char16_t* text; uint32_t color, font;
           uint32_t quick;);     // 0: in the slow row
GAME_EVENT(0x00F, FloatNumber, AgentId agent; uint32_t kind; const char16_t* label; uint32_t color, labelFont, spare;
           SkillId skill; uint32_t labelMode; AgentId source; int32_t amount;);
GAME_EVENT(0x011, FloatMessage, AgentId agent; uint32_t kind; const char16_t* text; uint32_t color, font, spare[3];
           AgentId source;);
GAME_EVENT(0x00E, FloatTextEnded, AgentId agent;);
GAME_EVENT(0x010, FloatNumberEnded, AgentId agent;);
GAME_EVENT(0x012, FloatMessageEnded, AgentId agent;);

// --- Tags with names ---

struct TagNews
{
    AgentId agent;
    bool hasBack;
    bool isClickable;
    const char16_t* name;
    uint32_t order;
    uint32_t color, font, textFlags;
    const char16_t* detail;     // the line below the name, or null
    uint32_t detailColor, detailFont;
};
GAME_EVENT_LIKE(0x019, TagShown, TagNews);
GAME_EVENT_LIKE(0x01B, TagChanged, TagNews);
GAME_EVENT(0x01A, TagHidden, AgentId agent;);

// --- The own character, and whom it looks at ---

GAME_EVENT(0x00B, HealthLost, uint32_t amount; SkillId skill;);
GAME_EVENT(0x01F, DamageFlash, uint32_t color, count;);
GAME_EVENT(0x08A, OwnDied);
GAME_EVENT(0x08B, OwnRose);
GAME_EVENT(0x0F3, ItemTaken, ItemId item; AgentId agent;);

// The active one is the target, and without one the secondary selection.
GAME_EVENT(0x020, TargetChanged, AgentId active; bool activeChanged; AgentId secondary; bool secondaryChanged;
           AgentId target; bool targetChanged;);
GAME_EVENT(0x022, ViewAgentChanged, AgentId agent;);
GAME_EVENT(0x06F, ViewMarkerChanged, uint32_t marker; PathPos place;);

// --- Skills in use; times are seconds ---

GAME_EVENT(0x027, SkillStarted, AgentId agent; SkillId skill; float activation, duration;);
GAME_EVENT(0x024, SkillFinished, AgentId agent; SkillId skill;);
GAME_EVENT(0x026, SkillStopped, AgentId agent; SkillId skill;);
GAME_EVENT(0x023, SkillNoted, AgentId agent; SkillId skill;);
GAME_EVENT(0x072, ShakeFrom, float amplitude, seconds; AgentId agent;);
