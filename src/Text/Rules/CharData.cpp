#include "Text/Rules/CharData.h"

#include "Text/Const/ConstTable.h"

#include <limits>

namespace
{
struct Field
{
    uint32_t shift;
    uint32_t width;

    constexpr uint32_t Mask() const { return (1u << width) - 1; }
};
constexpr Field FIELDS[APPEARANCE_FIELDS] = {{15, 5}, {10, 5}, {24, 6}, {20, 4}, {30, 2}, {1, 4}, {0, 1}, {5, 5}};

constexpr bool FieldsFillTheWord()
{
    uint64_t sum = 0;
    for (const Field& field : FIELDS)
        sum += uint64_t{field.Mask()} << field.shift;
    return sum == ~0u;
}
static_assert(FieldsFillTheWord());

constexpr uint32_t RANK_COSTS[CHAR_MAX_RANK + 1] = {0, 1, 2, 3, 4, 5, 6, 7, 9, 11, 13, 16, 20};
constexpr uint32_t THRESHOLDS[] = {50,  60,  70,  80,  90,  100, 125, 150, 175, 200, 250,
                                   300, 350, 400, 475, 550, 625, 700, 800, 900, 1000};

// From here on each level takes equally much.
constexpr uint32_t STEADY_LEVEL = 22;
constexpr uint32_t STEADY_XP = 15000;
constexpr uint32_t STEADY_OFFSET = 147400;
constexpr uint32_t STEADY_START = STEADY_XP * STEADY_LEVEL - STEADY_OFFSET;
}

uint32_t CharDataMakeField(uint32_t field, uint32_t value)
{
    if (!ConstHasRow(field, APPEARANCE_FIELDS))
        return 0;
    return (value & FIELDS[field].Mask()) << FIELDS[field].shift;
}

uint32_t CharDataGetField(uint32_t field, uint32_t word)
{
    if (!ConstHasRow(field, APPEARANCE_FIELDS))
        return 0;
    return word >> FIELDS[field].shift & FIELDS[field].Mask();
}

uint32_t CharDataGetRankCost(uint32_t rank)
{
    return ConstRow(RANK_COSTS, rank);
}

int32_t CharDataGetNextRankCost(uint32_t rank)
{
    if (!ConstHasRow(rank, CHAR_MAX_RANK + 1) || rank == CHAR_MAX_RANK)
        return -1;
    return static_cast<int32_t>(RANK_COSTS[rank + 1]);
}

uint32_t CharDataGetLevelXp(uint32_t level)
{
    const uint64_t wide = level;
    const uint64_t xp = level < STEADY_LEVEL ? (300 * wide + 1700) * wide : STEADY_XP * wide - STEADY_OFFSET;
    return static_cast<uint32_t>(std::min<uint64_t>(xp, std::numeric_limits<uint32_t>::max()));
}

uint32_t CharDataGetLevel(uint32_t experience)
{
    if (experience >= STEADY_START)
        return static_cast<uint32_t>((uint64_t{experience} + STEADY_OFFSET) / STEADY_XP);
    uint32_t level = 0;
    while (CharDataGetLevelXp(level + 1) <= experience)
        ++level;
    return level;
}

CharLevelBounds CharDataGetLevelBounds(uint32_t experience)
{
    const uint32_t level = CharDataGetLevel(experience);
    return {CharDataGetLevelXp(level), CharDataGetLevelXp(level + 1)};
}

uint32_t CharDataGetThreshold(uint32_t index)
{
    return THRESHOLDS[std::min<size_t>(index, std::size(THRESHOLDS) - 1)];
}
