// What skills look like: each family of effects on people and on the ground, and those who use skills and weapons.
#include "AgentScene.h"

#include "Text/Const/ConstEffect.h"
#include "Text/Const/ConstSkill.h"

namespace
{
constexpr ImgSize SPELLS_SIZE = {1500, 800};

// As data/tables/Effect.txt numbers them: families, with one for each element.
enum Family : uint32_t
{
    CAST = 1000,
    CHANT = 1020,
    POSTURE = 1040,
    CRY = 1060,
    SONG = 1080,
    HIT = 1100,
    BURST = 1120,
    STORM = 1140,
    HEX = 1160,
    WOUND = 1180,
    BREAK = 1200,
    DRAIN = 1220,
    HEAL = 1240,
    BLESS = 1260,
    GUARD = 1280,
    HASTE = 1300,
    MIGHT = 1320,
    ENERGY = 1340,
    TRAP = 1360,
    CIRCLE = 1380,
    SUMMON = 1400,
    RISE = 1420,
    FLIGHT = 1440
};
constexpr float AGAIN = 3, FIRST = 0.5f;     // seconds

// So that it is there when it is wanted, as skills have it.
void Preload(uint32_t effect)
{
    ModelPreload(ConstEffectGet(EffectId{effect}).file);
}

// One element on sixteen people, in the order of the families.
template <uint32_t ELEMENT>
class Marks : public Agents
{
public:
    Marks() : Agents({0, -430, 210}, {0, -20, 20})
    {
        LookAsInPlay();
        for (uint32_t i = 0; i < std::size(FAMILIES); ++i)
        {
            Preload(FAMILIES[i] + ELEMENT);
            m_people[i] =
                Add(FIRST_PLAYER + 1 + i % 10, {-315 + 90 * static_cast<float>(i % 8), i < 8 ? -90.0f : 70.0f});
        }
    }

private:
    static constexpr Family FAMILIES[] = {CAST,  CHANT, POSTURE, SONG,  HIT,   HEX,   WOUND,  BREAK,
                                          DRAIN, HEAL,  BLESS,   GUARD, HASTE, MIGHT, ENERGY, RISE};
    void Play() override
    {
        for (float start = FIRST; start < 60; start += AGAIN)
            if (IsNow(start))
                for (uint32_t i = 0; i < std::size(FAMILIES); ++i)
                    AvCharEffect(m_people[i], m_people[i], EffectId{FAMILIES[i] + ELEMENT});
    }

    AgentId m_people[std::size(FAMILIES)];
};

// And those that need room.
template <uint32_t ELEMENT>
class Places : public Agents
{
public:
    Places() : Agents({0, -520, 300}, {0, -20, 0})
    {
        LookAsInPlay();
        for (uint32_t i = 0; i < std::size(FAMILIES); ++i)
        {
            Preload(FAMILIES[i] + ELEMENT);
            m_people[i] = Add(FIRST_PLAYER + 1 + i, PlaceOf(i));
        }
    }

private:
    static constexpr Family FAMILIES[] = {CRY, BURST, TRAP, CIRCLE, STORM, SUMMON};
    static Vec2 PlaceOf(uint32_t i) { return {-260 + 260 * static_cast<float>(i % 3), i < 3 ? -150.0f : 130.0f}; }
    void Play() override
    {
        for (float start = FIRST; start < 60; start += AGAIN)
            if (IsNow(start))
                for (uint32_t i = 0; i < std::size(FAMILIES); ++i)
                    AvCharGroundEffect(At(PlaceOf(i)), m_people[i], EffectId{FAMILIES[i] + ELEMENT}, 0, 0);
    }

    AgentId m_people[std::size(FAMILIES)];
};

// Each weapon strikes or shoots in its own way. The blows land after a second and a half, and again.
class Blows : public Agents
{
public:
    Blows() : Agents({0, -400, 160}, {0, 0, 25})
    {
        LookAsInPlay();
        for (uint32_t i = 0; i < std::size(WEAPONS); ++i)
        {
            const auto& [main, off, effect] = WEAPONS[i];
            const Vec2 place = {-350 + 130 * static_cast<float>(i % 6), i < 6 ? -80.0f : 90.0f};
            m_people[i] = Add(FIRST_PLAYER + 1 + i % 10, place, {1, 0});
            m_struck[i] =
                Add(FIRST_PLAYER + 1 + (i + 4) % 10, place + Vec2{effect == EffectId{} ? 42.0f : 74.0f, 0}, {-1, 0});
            if (main != NO_ITEM)
                AvCharEquip(m_people[i], 0, main);
            if (off != NO_ITEM)
                AvCharEquip(m_people[i], 1, off);
            AvCharSetAttackTiming(m_people[i], INTERVAL, 1);
        }
    }

private:
    static constexpr float INTERVAL = 1.6f, START = 0.8f, FLIGHT = 0.2f;
    static constexpr struct
    {
        ItemId main, off;
        EffectId shot;
    } WEAPONS[] = {{NO_ITEM, NO_ITEM, {}},
                   {BLADE, NO_ITEM, {}},
                   {BLADE, SHIELD, {}},
                   {CLUB, NO_ITEM, {}},
                   {MAUL, NO_ITEM, {}},
                   {KNIVES, NO_ITEM, {}},
                   {GLAIVE, NO_ITEM, {}},
                   {BOW, NO_ITEM, EffectId{1}},
                   {ROD, NO_ITEM, EffectId{2}},
                   {STAFF, NO_ITEM, EffectId{2}},
                   {JAVELIN, NO_ITEM, EffectId{143}}};

    void Play() override
    {
        for (float start = START; start < 60; start += INTERVAL)
            if (IsNow(start))
                for (uint32_t i = 0; i < std::size(WEAPONS); ++i)
                {
                    AvCharMeleeAttack(m_people[i], m_struck[i], false);
                    if (WEAPONS[i].shot == EffectId{})
                        AvCharBlowLands(m_people[i]);
                    else
                    {
                        AvCharLaunchProjectile(m_people[i], AgGetAgentPosition(m_struck[i]), FLIGHT, WEAPONS[i].shot,
                                               m_shot);
                        AvCharAwaitProjectile(m_people[i], m_shot++, 0);
                    }
                    AvCharHealthChange(m_struck[i], m_people[i], -0.01f, 0, 0);
                }
    }

    AgentId m_people[std::size(WEAPONS)], m_struck[std::size(WEAPONS)];
    uint32_t m_shot = 1;
};

// As servers tell it: a skill begins, then ends with what it does to those whom it reaches.
class Skills : public Agents
{
public:
    Skills() : Agents({0, -430, 200}, {0, 0, 20})
    {
        LookAsInPlay();
        for (uint32_t i = 0; i < std::size(SKILLS); ++i)
        {
            const Vec2 place = {-330 + 190 * static_cast<float>(i % 4), i < 4 ? -90.0f : 110.0f};
            m_people[i] = Add(FIRST_PLAYER + SKILLS[i].profession, place, {1, 0});
            m_reached[i] = Add(FIRST_PLAYER + 1 + i, place + Vec2{105, 0}, {-1, 0});
            if (SKILLS[i].weapon != NO_ITEM)
                AvCharEquip(m_people[i], 0, SKILLS[i].weapon);
        }
    }

private:
    static constexpr float AT = 0.6f, SECONDS = 1.2f;
    static constexpr struct
    {
        uint32_t skill, profession;
        ItemId weapon;
    } SKILLS[] = {{902, 6, STAFF}, {901, 6, ROD},  {452, 3, NO_ITEM}, {751, 5, STAFF},
                  {301, 2, BOW},   {153, 1, MAUL}, {603, 4, NO_ITEM}, {1200, 8, GLAIVE}};

    void Play() override
    {
        for (float start = AT; start < 60; start += 4)
        {
            for (uint32_t i = 0; i < std::size(SKILLS); ++i)
            {
                const SkillId skill{SKILLS[i].skill};
                const ConstSkill& is = ConstSkillGet(skill);
                if (IsNow(start))
                {
                    if (is.type == ATTACK)
                        AvCharAttackSkill(m_people[i], m_reached[i], skill);
                    else
                    {
                        AvCharSetActivationTime(m_people[i], SECONDS);
                        AvCharActivateSkill(m_people[i], m_reached[i], skill);
                    }
                }
                if (IsNow(start + SECONDS - 0.1f))
                    End(m_people[i], m_reached[i], is);
            }
        }
    }
    void End(AgentId user, AgentId reached, const ConstSkill& skill)
    {
        const auto& [own, mark, ground, flight, spare, spare2] = skill.effects;
        if (flight != EFFECT_NONE)
        {
            AvCharLaunchProjectile(user, AgGetAgentPosition(reached), 0.3f, flight, m_shot);
            AvCharAwaitProjectile(user, m_shot++, 0);
        }
        else
            skill.type == ATTACK ? AvCharSkillBlowLands(user) : AvCharSkillLands(user);
        if (mark != EFFECT_NONE)
            AvCharEffect(reached, user, mark);
        if (ground != EFFECT_NONE)
            AvCharGroundEffect(AgGetAgentPosition(reached), user, ground, 0, 0);
        AvCharHealthChange(reached, user, -0.01f, 0, 0);
    }

    static constexpr uint32_t ATTACK = 14;
    AgentId m_people[std::size(SKILLS)], m_reached[std::size(SKILLS)];
    uint32_t m_shot = 1;
};

// A festival at night.
class Festival : public Agents
{
public:
    Festival() : Agents({0, 420, 60}, {0, 0, 170})
    {
        LookAsInPlay();
        for (uint32_t i = 0; i < 7; ++i)
            Add(FIRST_PLAYER + 1 + i, {-240 + 80 * static_cast<float>(i), -60 + 40 * static_cast<float>(i % 3)},
                {0.2f, -1});
    }

private:
    void Play() override
    {
        if (IsNow(0.01f))
            Receive(In::EnvironmentMode{});
    }
};

const SceneEntry s_festival("festival", MakeSceneOfArchive<Festival>, AGENTS_SIZE);
const SceneEntry s_blows("blows", MakeSceneOfArchive<Blows>, SPELLS_SIZE);
const SceneEntry s_skills("skills", MakeSceneOfArchive<Skills>, SPELLS_SIZE);

// By the names of the elements in data/models/Spells.txt.
#define ELEMENT(number, name)                                                                                          \
    const SceneEntry s_marks##number("spells-" name, MakeSceneOfArchive<Marks<number>>, SPELLS_SIZE);                  \
    const SceneEntry s_places##number("places-" name, MakeSceneOfArchive<Places<number>>, SPELLS_SIZE);
ELEMENT(0, "fire")
ELEMENT(1, "frost")
ELEMENT(2, "stone")
ELEMENT(3, "storm")
ELEMENT(4, "leaf")
ELEMENT(5, "brew")
ELEMENT(6, "music")
ELEMENT(7, "dream")
ELEMENT(8, "steel")
ELEMENT(9, "shadow")
ELEMENT(10, "spirit")
ELEMENT(11, "order")
ELEMENT(12, "prayer")
}
