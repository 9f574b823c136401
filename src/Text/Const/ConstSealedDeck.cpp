#include "Text/Const/ConstSealedDeck.h"

#include "Base/rtl/Random.h"
#include "Text/Const/ConstSkill.h"
#include "Text/Const/ConstTable.h"

namespace
{
constexpr uint32_t PROFESSIONS = 10;

// The numbers of professions are those of the rows.
struct SealedDeckPools
{
    std::span<const SkillId> pool;
    std::span<const SkillId> forced1;
    std::span<const SkillId> forced2;
    std::span<const SkillId> fixed;
    std::span<const SkillId> elites;
    uint32_t eliteCount;     // of full-size decks
    uint32_t regularCount;
};
#include "Tables/SealedDeck.inc"
static_assert(std::size(SEALED_DECK) == PROFESSIONS + 1);

constexpr SkillId COMMON_SKILLS[] = {SkillId{0}, SkillId{2}};

// In which order the professions take their seeds from the generator.
constexpr uint32_t SEED_ORDER[PROFESSIONS] = {7, 5, 4, 6, 3, 1, 2, 10, 8, 9};

struct Seeds
{
    uint32_t main[PROFESSIONS + 1];
    uint32_t elite[PROFESSIONS + 1];
};

Seeds DrawSeeds(uint32_t seed)
{
    RandomMinStd random;
    RandomMinStdSeed(random, seed);
    Seeds seeds{};
    for (const uint32_t profession : SEED_ORDER)
        seeds.main[profession] = RandomMinStdNext(random);
    for (const uint32_t profession : SEED_ORDER)
        seeds.elite[profession] = RandomMinStdNext(random);
    return seeds;
}

// Draws the skills one after the other and offers each, until one is taken as the last.
template <typename Take>
void Pick(std::span<const SkillId> pool, std::span<const SkillId> forced1, std::span<const SkillId> forced2,
          uint32_t seed, int32_t count, Take take)
{
    RandomMinStd random;
    RandomMinStdSeed(random, seed);
    Array<SkillId> candidates(ArrayStep(64));
    for (const std::span<const SkillId> forced : {forced1, forced2})
    {
        if (forced.empty())
            continue;
        const size_t chosen = RandomMinStdNext(random) % forced.size();
        for (size_t i = 0; i < forced.size(); ++i)
            if (i != chosen)
                candidates.Add(forced[i]);
        if (take(forced[chosen]))
            return;
        --count;
    }
    candidates.Append(pool);
    for (; count > 0 && !candidates.IsEmpty(); --count)
    {
        const size_t chosen = RandomMinStdNext(random) % candidates.Count();
        const SkillId skill = candidates[chosen];
        candidates.Remove(chosen);
        if (take(skill))
            return;
    }
}

void AddProfession(Array<SkillId>& deck, const Seeds& seeds, uint32_t size, ProfessionId profession, bool noElites)
{
    const SealedDeckPools& pools = SEALED_DECK[IdNumber(profession)];
    const uint32_t fixed = ConstSealedDeckAddFixed(deck, pools.fixed);
    const auto regular = static_cast<int32_t>(ConstSealedDeckGetRegularCount(size, profession) - fixed);
    ConstSealedDeckPick(deck, pools.pool, pools.forced1, pools.forced2, seeds.main[IdNumber(profession)], regular);
    if (!noElites)
        ConstSealedDeckPick(deck, pools.elites, {}, {}, seeds.elite[IdNumber(profession)],
                            static_cast<int32_t>(ConstSealedDeckGetEliteCount(size, profession)));
}
}

uint32_t ConstSealedDeckGetEliteCount(uint32_t size, ProfessionId profession)
{
    if (!ED_CHECK(profession != SEALED_DECK_COMMON) || !ConstHasRow(IdNumber(profession), std::size(SEALED_DECK)))
        return 0;
    return size == SEALED_DECK_FULL_SIZE ? SEALED_DECK[IdNumber(profession)].eliteCount : size / 4;
}

uint32_t ConstSealedDeckGetRegularCount(uint32_t size, ProfessionId profession)
{
    if (!ED_CHECK(profession != SEALED_DECK_COMMON) || !ConstHasRow(IdNumber(profession), std::size(SEALED_DECK)))
        return 0;
    return size == SEALED_DECK_FULL_SIZE ? SEALED_DECK[IdNumber(profession)].regularCount : size - size / 4;
}

void ConstSealedDeckBuild(Array<SkillId>& deck, uint32_t seed, uint32_t size, ProfessionId profession, bool noElites)
{
    if (!seed || !ConstHasRow(IdNumber(profession), IdNumber(SEALED_DECK_ALL) + 1))
        return;
    const Seeds seeds = DrawSeeds(seed);
    if (profession == SEALED_DECK_ALL)
        for (const uint32_t each : SEED_ORDER)
            AddProfession(deck, seeds, size, ProfessionId{each}, noElites);
    else if (profession != SEALED_DECK_COMMON)
        AddProfession(deck, seeds, size, profession, noElites);
    if (profession == SEALED_DECK_ALL || profession == SEALED_DECK_COMMON)
        deck.Append(COMMON_SKILLS);
}

bool ConstSealedDeckHasSkill(SkillId skill, uint32_t seed, ProfessionId profession, bool isElite)
{
    if (!seed)
        return true;
    if (profession == SEALED_DECK_COMMON)
        return ConstSealedDeckListContains(COMMON_SKILLS, skill);
    if (!ConstHasRow(IdNumber(profession), std::size(SEALED_DECK)))
        return false;

    const SealedDeckPools& pools = SEALED_DECK[IdNumber(profession)];
    const Seeds seeds = DrawSeeds(seed);
    if (isElite)
        return ConstSealedDeckPickContains(skill, pools.elites, {}, {}, seeds.elite[IdNumber(profession)],
                                           static_cast<int32_t>(pools.eliteCount));
    const auto regular = static_cast<int32_t>(pools.regularCount - ConstSealedDeckCountFixed(pools.fixed));
    return ConstSealedDeckPickContains(skill, pools.pool, pools.forced1, pools.forced2,
                                       seeds.main[IdNumber(profession)], regular) ||
           (skill != SKILL_NONE && ConstSealedDeckListContains(pools.fixed, skill));
}

bool ConstSealedDeckIsSealedMap(MapId map)
{
    return map == MapId{796} || (map >= MapId{823} && map <= MapId{836});
}

bool ConstSealedDeckIsOpenMap(MapId map)
{
    return map >= MapId{721} && map <= MapId{725};
}

void ConstSealedDeckPick(Array<SkillId>& deck, std::span<const SkillId> pool, std::span<const SkillId> forced1,
                         std::span<const SkillId> forced2, uint32_t seed, int32_t count)
{
    Pick(pool, forced1, forced2, seed, count,
         [&](SkillId skill)
         {
             deck.Add(skill);
             return false;
         });
}

bool ConstSealedDeckPickContains(SkillId skill, std::span<const SkillId> pool, std::span<const SkillId> forced1,
                                 std::span<const SkillId> forced2, uint32_t seed, int32_t count)
{
    bool found = false;
    Pick(pool, forced1, forced2, seed, count, [&](SkillId drawn) { return found = drawn == skill; });
    return found;
}

uint32_t ConstSealedDeckAddFixed(Array<SkillId>& deck, std::span<const SkillId> fixed)
{
    for (const SkillId skill : fixed)
        if (skill != SKILL_NONE)
            deck.Add(skill);
    return ConstSealedDeckCountFixed(fixed);
}

uint32_t ConstSealedDeckCountFixed(std::span<const SkillId> fixed)
{
    return static_cast<uint32_t>(std::ranges::count_if(fixed, [](SkillId skill) { return skill != SKILL_NONE; }));
}

bool ConstSealedDeckListContains(std::span<const SkillId> skills, SkillId skill)
{
    return std::ranges::find(skills, skill) != skills.end();
}
