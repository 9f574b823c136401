// The music knows when the player's party fights, and how hard.
#include "AgentView/AvCharInt.h"
#include "AgentView/AvSound.h"
#include "Base/rtl/MusicState.h"

#include <algorithm>

namespace
{
constexpr uint32_t PARTY = FILTER_FRIENDS | FILTER_NPCS | FILTER_PLAYERS | FILTER_NO_DEAD;
constexpr float THREAT_RANGE = 2400, FULL_THREAT_RANGE = 1200;
constexpr uint32_t GLOW_FACTOR = 4, FAR_DIVISOR = 3;

constexpr float BEGINS_AT = 0.5f, ENDS_AT = 0.1f, MAY_END_AT = 0.2f, WAS_HARD = 1.5f;     // of the threat
constexpr float PEACE_SECONDS = 30, QUIET_SECONDS = 5;                                    // since the last blow

constexpr int32_t MUSIC_USUAL = 0, MUSIC_FIGHT = 2;
constexpr uint32_t VARIABLE_FIGHTS = 0x8F249BB0, VARIABLE_HAD_BOSS = 0xCCBDD8BD, VARIABLE_WAS_HARD = 0x44F40CE5;
constexpr uint32_t FUNCTION_END_FIGHT = 0x4F262824;     // which the music calls where it could end

struct State
{
    bool fights = false, hasBoss = false;
    float sinceHit = 0, untilLook = 0;
    float threat = 0;     // of the enemies, against the own party
};
State s_state;

void LookAround()
{
    uint32_t party = 0, enemies = 0;
    s_state.hasBoss = false;
    const Vec3& eye = AvManagerGetCamera().eye;
    AvManagerForEach(
        [&](IAgentView& view)
        {
            if (view.kind != AV_KIND_CHARACTER)
                return;
            const auto& character = static_cast<const CharView&>(view);
            if (character.isPartyMember && view.MatchesFilter(PARTY))
                party += character.data.level;
            const float squared = Vec3LengthSquared(view.position - eye);
            if (squared >= THREAT_RANGE * THREAT_RANGE || !view.MatchesFilter(FILTER_LIVING_ENEMIES))
                return;
            uint32_t strength = character.data.level;
            if (character.hasEventGlow)
            {
                strength *= GLOW_FACTOR;
                s_state.hasBoss = true;
            }
            enemies += squared > FULL_THREAT_RANGE * FULL_THREAT_RANGE ? strength / FAR_DIVISOR : strength;
        });
    s_state.threat = AvMapIsTown() ? 0 : static_cast<float>(enemies) / static_cast<float>(std::max(party, 1u));
}

void EndFight(uintptr_t)
{
    if (!s_state.fights || SndMusicGetState() != MUSIC_FIGHT || s_state.threat > MAY_END_AT)
        return;
    s_state.fights = false;
    SndMusicSetState(MUSIC_USUAL, 0);
}
}

void AvMusicStart()
{
    s_state = {};
    SndScriptRegisterFunction(EndFight, FUNCTION_END_FIGHT, 0);
}

void AvMusicStop()
{
    SndScriptUnregisterFunction(FUNCTION_END_FIGHT);
}

void AvMusicUpdate(float seconds)
{
    constexpr float LOOKS_EVERY = 1;
    s_state.untilLook += seconds;
    if (s_state.untilLook >= LOOKS_EVERY)
    {
        s_state.untilLook = 0;
        LookAround();
    }
    s_state.sinceHit += seconds;

    const bool isPartyReady = AvManagerIsLocked();
    if (!s_state.fights)
        s_state.fights = isPartyReady && s_state.sinceHit < PEACE_SECONDS && s_state.threat >= BEGINS_AT;
    else if ((!isPartyReady && s_state.sinceHit >= PEACE_SECONDS) ||
             (s_state.threat <= ENDS_AT && s_state.sinceHit >= QUIET_SECONDS))
        s_state.fights = false;

    const int32_t music = SndMusicGetState();
    if (s_state.fights && music == MUSIC_USUAL)
    {
        SndSetGlobalVariable(VARIABLE_HAD_BOSS, 0);
        SndSetGlobalVariable(VARIABLE_WAS_HARD, 0);
        SndMusicSetState(MUSIC_FIGHT, 0);
    }
    else if (!s_state.fights && music == MUSIC_FIGHT)
    {
        SndSetGlobalVariable(VARIABLE_HAD_BOSS, s_state.hasBoss);
        SndSetGlobalVariable(VARIABLE_WAS_HARD, s_state.threat >= WAS_HARD);
        SndMusicSetState(MUSIC_USUAL, 0);
    }
    SndSetGlobalVariable(VARIABLE_FIGHTS, s_state.fights);
}

void AvMusicResetCombatTimer()
{
    s_state.sinceHit = 0;
}

void AvMusicSetMood(uint32_t mood)
{
    if (mood >= MUSIC_STATES)
        return;     // servers name it
    const MusicState state = MusicStateGet(mood);
    SndMusicSetState(static_cast<int32_t>(state.kind), static_cast<int32_t>(state.id));
}
