// Characters: what they do, their shadows and bars.
#include "AgentScene.h"

namespace
{
// Creatures and people: one who stands, one who walks, one who strikes another, one who lies and one who rises.
class Deeds : public Agents
{
public:
    Deeds() : Agents({-20, -640, 210}, {-20, 0, 40})
    {
        constexpr Kind KINDS[] = {WOLF, FIRST_PLAYER};
        for (uint32_t row = 0; row < 2; ++row)
        {
            const float y = row ? 70.0f : -70.0f;
            const auto kind = [&](uint32_t i) { return row ? KINDS[row] + i : uint32_t{KINDS[row]}; };
            Add(kind(1), {-260, y});
            Add(kind(2), {-170, y + 3 * WALK}, {0, -1}, WALK);
            m_strikers[row] = Add(kind(3), {-90, y}, {1, 0});
            m_struck[row] = Add(kind(4), {-30, y}, {-1, 0});
            m_dead[row] = Add(kind(5), {110, y}, {0.5f, -0.8f});
            m_risen[row] = Add(kind(6), {230, y}, {0.5f, -0.8f});
            AvCharEquip(m_strikers[row], 0, BLADE);
            AvCharEquip(m_strikers[row], 1, SHIELD);
        }
    }

private:
    void Play() override
    {
        constexpr float BLOW = 2.45f, INTERVAL = 1;     // it lands in the middle
        for (uint32_t row = 0; row < 2; ++row)
        {
            if (IsNow(0.1f))
                for (const AgentId agent : {m_dead[row], m_risen[row]})
                    AvCharSetStateFlagsLater(agent, CHAR_DEAD);
            if (IsNow(2.4f))
                AvCharSetStateFlagsLater(m_risen[row], 0);
            if (IsNow(BLOW))
            {
                AvCharSetAttackTiming(m_strikers[row], INTERVAL, 1);
                AvCharMeleeAttack(m_strikers[row], m_struck[row], false);
                AvCharQueueSync0(m_strikers[row]);
                AvCharHealthChange(m_struck[row], m_strikers[row], -0.3f, 0, 0);
            }
        }
    }

    AgentId m_strikers[2], m_struck[2], m_dead[2], m_risen[2];
};

// Two who stand, two who walk and two who run.
class Walkers : public Agents
{
public:
    Walkers() : Agents({0, -420, 110}, {0, 0, 40})
    {
        Add(FIRST_PLAYER + 1, {-130, 0});
        Add(WOLF, {-80, 0});
        Add(FIRST_PLAYER + 2, {-20, 3 * WALK}, {0, -1}, WALK);
        Add(PERSON, {30, 3 * WALK}, {0, -1}, WALK);
        Add(FIRST_PLAYER + 5, {80, 3 * RUN}, {0, -1}, RUN);
        Add(BEAR, {130, 3 * RUN}, {0, -1}, RUN);
    }
};

// Somebody who has gone past, from near by.
class Footprints : public Agents
{
public:
    Footprints() : Agents({60, -130, 75}, {0, 0, 0})
    {
        Add(FIRST_PLAYER + 1, {0, 2 * WALK}, {0, -1}, WALK);
        Add(FIRST_PLAYER + 2, {40, -2 * WALK}, {0, 1}, WALK);
    }
};

const SceneEntry s_walkers("walkers", MakeScene<Walkers>, AGENTS_SIZE);
const SceneEntry s_footprints("footprints", MakeScene<Footprints>, AGENTS_SIZE);
const SceneEntry s_deeds("deeds", MakeScene<Deeds>, AGENTS_SIZE);
}
