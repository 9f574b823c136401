// Characters: what they do, their shadows and bars.
#include "AgentScene.h"

#include "AgentView/AvShadow.h"

namespace
{
// Creatures and people: one who stands, one who walks, one who strikes another, one who lies and one who rises.
class Deeds : public Agents
{
public:
    Deeds() : Agents({-20, -560, 170}, {-20, 0, 10})
    {
        constexpr Kind KINDS[] = {WOLF, FIRST_PLAYER};
        for (uint32_t row = 0; row < 2; ++row)
        {
            const float y = row ? 70.0f : -70.0f;
            const auto kind = [&](uint32_t i) { return row ? KINDS[row] + i : uint32_t{KINDS[row]}; };
            Add(kind(1), {-215, y});
            Add(kind(2), {-150, y + 3 * WALK}, {0, -1}, WALK);
            m_strikers[row] = Add(kind(3), {-85, y}, {1, 0});
            m_struck[row] = Add(kind(4), {-25, y}, {-1, 0});
            m_dead[row] = Add(kind(5), {70, y}, {0.5f, -0.8f});
            m_risen[row] = Add(kind(6), {165, y}, {0.5f, -0.8f});
            AvCharEquip(m_strikers[row], 0, BLADE);
            AvCharEquip(m_strikers[row], 1, SHIELD);
        }
        AvCharEquip(m_dead[1], 0, BLADE);     // what they hold lies on the ground with them
        AvCharEquip(m_risen[1], 0, STAFF);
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
                AvCharBlowLands(m_strikers[row]);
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

// In the lake, each deeper than the one before; the first is still dry.
class Waders : public Agents
{
public:
    Waders() : Agents({}, {})
    {
        constexpr float DEPTHS[] = {-4, 6, 18, 30, 42, 60};
        Vec2 shore;
        for (uint32_t i = 0; i < std::size(DEPTHS); ++i)
        {
            Vec2 place = {LAND.x, LAND.y + 45 * static_cast<float>(i)};
            while (MapQueryTerrainAltitude(place) < MapGetWaterLevel() + DEPTHS[i] && place.x < LAND.x + FARTHEST)
                place.x += 2;
            if (i == 0)
                shore = place;
            Add(i % 2 ? WOLF : FIRST_PLAYER + 1 + i, place - MIDDLE);
        }
        Look({shore.x - 120, shore.y - 160, MapGetWaterLevel() - 110},
             {shore.x + 60, shore.y + 110, MapGetWaterLevel() - 10});
    }

private:
    static constexpr Vec2 LAND = {0, -1000};
    static constexpr float FARTHEST = 3000;
};

// Further states. In front: ready with a bow, a staff and a maul, a weapon put away, thrown down. Behind: casting, marked,
// aglow, turned into a bear, and back from it.
class States : public Agents
{
public:
    States() : Agents({0, -430, 150}, {0, 20, 25})
    {
        for (uint32_t i = 0; i < 10; ++i)
            m_people[i] = Add(FIRST_PLAYER + 1 + i, {-110 + 55 * static_cast<float>(i % 5), i < 5 ? -40.0f : 60.0f});
        for (const auto& [who, item] :
             {std::pair(0, BOW), std::pair(1, STAFF), std::pair(2, MAUL), std::pair(3, BLADE)})
            AvCharEquip(m_people[who], 0, item);
        AvCharSetStateFlagsLater(m_people[3], CHAR_SHEATHED);
        AvCharSetStateFlagsLater(m_people[6], CHAR_MARKED);
        AvCharSetEventGlow(m_people[7], 5);
        AvCharTransform(m_people[8], DefinitionId{BEAR});
        AvCharTransform(m_people[9], DefinitionId{WOLF});
    }

private:
    void Play() override
    {
        if (IsNow(1))
        {
            AvCharKnockDown(m_people[4], 4);
            AvCharKnockDown(m_people[8], 4);
        }
        if (IsNow(1.5f))
            AvCharRevertForm(m_people[9]);
        if (IsNow(2))
            for (int i = 0; i < 3; ++i)
                AvCharHealthChange(m_people[i], m_people[i], 0, 0, 2);
        if (IsNow(2.4f))
            AvCharActivateSkill(m_people[5], m_people[6], SkillId{1});
    }

    AgentId m_people[10];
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

// More than there are silhouettes for. They stand in a curve around the one that the player looks from.
template <uint32_t QUALITY>
class Shadows : public Agents
{
public:
    Shadows() : Agents({0, -460, 190}, {0, 40, 0})
    {
        constexpr int OTHERS = 11;
        AvPrefsSetShadowQuality(AV_PREF_SHADOWS, QUALITY);
        AvSetViewAgent(Add(FIRST_PLAYER + 4, {0, -40}));
        for (int i = 0; i < OTHERS; ++i)
        {
            const float angle = 0.4f + 2.34f * static_cast<float>(i) / (OTHERS - 1);
            Add(i % 3 ? FIRST_PLAYER + 1 + static_cast<uint32_t>(i) % 10 : uint32_t{WOLF},
                Vec2{-std::cos(angle), std::sin(angle) * 0.8f} * (i % 2 ? 190.0f : 130.0f));
        }
    }
    ~Shadows() override { AvPrefsSetShadowQuality(AV_PREF_SHADOWS, SHADOW_QUALITIES - 1); }
};

// How well they are: wounded, pointed at, a target, and one without a bar.
class Bars : public Agents
{
public:
    Bars() : Agents({0, -300, 90}, {0, 0, 50})
    {
        constexpr float HEALTH[] = {1, 0.7f, 0.35f, 0.05f, 0.5f};
        for (uint32_t i = 0; i < std::size(HEALTH); ++i)
        {
            const AgentId agent = Add(FIRST_PLAYER + 1 + i, {-90 + 45 * static_cast<float>(i), 0});
            AvCharSetMeterMax(agent, 1, 100);
            AvCharSetMeterAtOnce(agent, 1, HEALTH[i]);
        }
        AvSelectSetHover(AgentId{3});
        AvSelectSetTarget(AgentId{4});
    }
};

const SceneEntry s_shadows("shadows", MakeSceneOfArchive<Shadows<3>>, AGENTS_SIZE);
const SceneEntry s_shadow("shadow-one", MakeSceneOfArchive<Shadows<2>>, AGENTS_SIZE);
const SceneEntry s_blobs("shadow-blobs", MakeSceneOfArchive<Shadows<1>>, AGENTS_SIZE);
const SceneEntry s_bars("bars", MakeSceneOfArchive<Bars>, AGENTS_SIZE);
const SceneEntry s_states("states", MakeSceneOfArchive<States>, AGENTS_SIZE);
const SceneEntry s_walkers("walkers", MakeSceneOfArchive<Walkers>, AGENTS_SIZE);
const SceneEntry s_waders("waders", MakeSceneOfArchive<Waders>, AGENTS_SIZE);
const SceneEntry s_footprints("footprints", MakeSceneOfArchive<Footprints>, AGENTS_SIZE);
const SceneEntry s_deeds("deeds", MakeSceneOfArchive<Deeds>, AGENTS_SIZE);
}
