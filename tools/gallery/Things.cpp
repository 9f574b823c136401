// What flies, falls and lies on the ground: projectiles, items, chests, and the marks of those who are chosen.
#include "AgentScene.h"

namespace
{
// An arrow, and what staffs throw, clear the ground between two people.
class Shots : public Agents
{
public:
    Shots() : Agents({2228, -165, 120}, {2476, 444, 0})
    {
        m_archer = Add(FIRST_PLAYER + 7, FROM, {-0.92f, 0.38f});
        m_magus = Add(FIRST_PLAYER + 6, {FROM.x - 40, FROM.y - 60}, {-0.92f, 0.38f});
        m_target = Add(GUARD, TO, {0.92f, -0.38f});
        AvCharEquip(m_archer, 0, BOW);
        AvCharEquip(m_magus, 0, STAFF);
    }

private:
    void Play() override
    {
        constexpr float SECONDS = 0.8f;
        constexpr EffectId ARROW{1}, BOLT{2};
        if (!IsNow(1))
            return;
        AvCharLaunchProjectile(m_archer, At(TO), SECONDS, ARROW, 1);
        AvCharLaunchProjectile(m_magus, At(TO), SECONDS, BOLT, 2);
        AvCharAwaitProjectile(m_archer, 1, 0);
        AvCharHealthChange(m_target, m_archer, -0.2f, 0, 0);
    }

    static constexpr Vec2 FROM = {2680, 360}, TO = {2273, 528};     // on both sides of a dune
    AgentId m_archer, m_magus, m_target;
};

// One falls from a chest that opens, one lies there, one is taken.
class Things : public Agents
{
public:
    Things() : Agents({0, -230, 95}, {0, 0, 22})
    {
        g_avServices.getGadgetKind = [](uint32_t) { return AvGadgetKind{.modelFile = FileId{420480}, .flags = 2}; };
        m_taker = Add(FIRST_PLAYER + 1, {50, 24}, {-0.4f, -1});
        m_chest = Spawn({-62, 0}, {0, -1});
        AvGadgetCreate(m_chest, 1);
        m_falls = Spawn({-30, -30});
        AvItemDropFrom(m_falls, m_chest);
        AvItemCreate(m_falls, MAUL);
        AvItemCreate(Spawn({10, -20}), SHIELD);
        m_taken = Spawn({46, -2});
        AvItemCreate(m_taken, BLADE);
    }

private:
    void Play() override
    {
        if (IsNow(1))
            AvGadgetOpen(m_chest, 2);
        if (IsNow(2))
        {
            AvItemPickup(m_taken, m_taker);
            AvCharUseGadget(m_taker, 0);
        }
    }

    AgentId m_taker, m_chest, m_falls, m_taken;
};

// The target, whoever is below the mouse, and the marks on the ground.
class Rings : public Agents
{
public:
    Rings() : Agents({0, -380, 190}, {0, 0, 36})
    {
        ModelPreload(FileId{424930});                  // auras aren't waited for
        m_talks = Add(FIRST_PLAYER + 1, {-90, 0});     // odd ones are friends
        m_enemy = Add(WOLF, {-90, 60});
        m_friend = Add(FIRST_PLAYER + 3, {0, 0});
        m_other = Add(BEAR, {90, 40});
    }

private:
    void Play() override
    {
        if (IsNow(0.3f))
        {
            AvSelectSet(m_friend, m_other);
            AvSelectSetHover(m_enemy);
            AvCharShowBang(m_talks, 1);
            AvCharSetAura(m_friend, 1, true);
            for (uint32_t flag = 0; flag < AV_FLAGS; ++flag)
                AvFlagPlace(flag, At({-105 + 70.0f * static_cast<float>(flag), 120}));
        }
        if (IsNow(0.3f) || IsNow(1.6f))     // the first one fades in
            AvSelectShowGroundMarker(At({40, -60}));
    }

    AgentId m_talks, m_enemy, m_friend, m_other;
};

// Healed, hurt, of a new level, struck by sparks, and done with a spell.
class Effects : public Agents
{
public:
    Effects() : Agents({0, -520, 190}, {0, 0, 44})
    {
        for (uint32_t i = 0; i < std::size(m_people); ++i)
            m_people[i] =
                Add(FIRST_PLAYER + 1 + i, {-160 + 80.0f * static_cast<float>(i % ROW), i < ROW ? -60.0f : 90.0f});
    }

private:
    void Play() override
    {
        if (!IsNow(0.4f) && !IsNow(1.6f))     // the first ones are only loaded
            return;
        constexpr uint32_t HEALTH = 1;
        constexpr EffectId SPARKS{4};
        AvCharMeterChange(m_people[0], m_people[0], HEALTH, 0.2f, 0, 0);
        AvCharMeterChange(m_people[1], m_people[0], HEALTH, -0.1f, 0, 0);
        AvCharSetLevel(m_people[2], 6);
        AvCharEffect(m_people[3], m_people[3], SPARKS);
        AvCharCastEnd(m_people[4]);
        constexpr uint32_t WAVE = 0x77617665;
        AvCharProfessionGesture(m_people[ROW], 0, 1);
        AvCharProfessionGesture(m_people[ROW + 1], 0, 2);
        AvCharGestureSequence(m_people[ROW + 2], WAVE, 6);
        AvCharGestureSequence(m_people[ROW + 3], WAVE, 15);
        AvCharGestureLevel(m_people[ROW + 4], WAVE, 7);
    }

    static constexpr uint32_t ROW = 5;
    AgentId m_people[2 * ROW];
};

const SceneEntry s_effects("effects", MakeSceneOfArchive<Effects>, {1000, 640});
const SceneEntry s_shots("arrow", MakeSceneOfArchive<Shots>, {1000, 640});
const SceneEntry s_things("things", MakeSceneOfArchive<Things>, {1000, 640});
const SceneEntry s_rings("rings", MakeSceneOfArchive<Rings>, {1000, 640});
}
