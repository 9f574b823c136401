#include "Text/Const/ConstChar.h"

#include "Messages/AgentTag.h"
#include "Text/Const/ConstTable.h"

#include <span>

namespace
{
constexpr uint32_t MOST_STORED_VALUE = 31;     // larger ones are damaged and count as 0

struct ConstProfession
{
    TextId name;
    TextId abbreviation;
    TextId info;
    uint32_t chapter;
};

// The choices of a field by body set, sex and profession.
struct AppearanceCounts
{
    uint32_t counts[PROFESSION_COUNT];
};

// The stored values of the choices of body sets 1 and 2. Those of set 0 are their own numbers, as are those of
// professions that only one set has.
struct AppearanceValues
{
    std::span<const uint32_t> set1;
    std::span<const uint32_t> set2;
};
#include "Tables/AppearanceCounts.inc"
#include "Tables/AppearanceValues.inc"
#include "Tables/FactionText.inc"
#include "Tables/NamePartA.inc"
#include "Tables/NamePartB.inc"
#include "Tables/NamePartC.inc"
#include "Tables/NamePartD.inc"
#include "Tables/NamePartE.inc"
#include "Tables/Profession.inc"
#include "Tables/QuestText.inc"

// The fields with choices, in the order of the tables.
enum class Picked : uint32_t
{
    FACE,
    HAIR_COLOR,
    HAIR_STYLE,
    SKIN_COLOR,
    COUNT
};
constexpr Picked PICKED[APPEARANCE_FIELDS] = {Picked::FACE,  Picked::HAIR_COLOR, Picked::HAIR_STYLE,
                                              Picked::COUNT, Picked::COUNT,      Picked::COUNT,
                                              Picked::COUNT, Picked::SKIN_COLOR};
constexpr uint32_t MAPPED_PROFESSIONS = 6;     // that all body sets have
static_assert(std::size(APPEARANCE_COUNTS) == uint32_t(Picked::COUNT) * BODY_SETS * SEXES);
static_assert(std::size(APPEARANCE_VALUES) == uint32_t(Picked::COUNT) * SEXES * (MAPPED_PROFESSIONS + 1));
static_assert(std::size(PROFESSION) == PROFESSION_COUNT);

// Who is asked for: a profession that exists, and a sex.
bool IsBody(ProfessionId profession, uint32_t sex)
{
    return ED_CHECK(profession != PROFESSION_NONE) && ConstHasRow(IdNumber(profession), PROFESSION_COUNT) &&
           ConstHasRow(sex, SEXES);
}

uint32_t Count(Picked field, uint32_t set, ProfessionId profession, uint32_t sex)
{
    return APPEARANCE_COUNTS[(uint32_t(field) * BODY_SETS + set) * SEXES + sex].counts[IdNumber(profession)];
}

// The stored values of a set's choices, where they aren't the choices' own numbers.
std::span<const uint32_t> Values(Picked field, uint32_t set, ProfessionId profession, uint32_t sex)
{
    if (set == 0 || IdNumber(profession) > MAPPED_PROFESSIONS)
        return {};
    const uint32_t row = (uint32_t(field) * SEXES + sex) * (MAPPED_PROFESSIONS + 1) + IdNumber(profession);
    return set == 1 ? APPEARANCE_VALUES[row].set1 : APPEARANCE_VALUES[row].set2;
}

uint32_t Map(Picked field, uint32_t choice, uint32_t set, ProfessionId profession, uint32_t sex)
{
    if (!IsBody(profession, sex) || !ConstHasRow(set, BODY_SETS))
        return 0;
    const std::span<const uint32_t> values = Values(field, set, profession, sex);
    return choice < values.size() ? values[choice] : choice;
}

AppearanceChoice Split(Picked field, uint32_t stored, ProfessionId profession, uint32_t sex)
{
    if (!IsBody(profession, sex))
        return {};
    if (stored > MOST_STORED_VALUE)
        stored = 0;
    for (uint32_t set = 0; set < BODY_SETS; ++set)
    {
        const std::span<const uint32_t> values = Values(field, set, profession, sex);
        if (const auto value = std::ranges::find(values, stored); value != values.end())
            return {static_cast<uint32_t>(value - values.begin()), set};
        if (values.empty() && stored < Count(field, set, profession, sex))
            return {stored, set};
    }
    return {stored, std::nullopt};
}

// The stored values of all sets together have no gaps.
uint32_t Total(Picked field, ProfessionId profession, uint32_t sex)
{
    if (!IsBody(profession, sex))
        return 0;
    uint32_t total = 0;
    for (uint32_t set = 0; set < BODY_SETS; ++set)
    {
        const std::span<const uint32_t> values = Values(field, set, profession, sex);
        total = std::max(total, values.empty() ? Count(field, set, profession, sex) : std::ranges::max(values) + 1);
    }
    return total;
}
}

uint32_t ConstCharGetAppearanceRange(uint32_t field, uint32_t set, ProfessionId profession, uint32_t sex)
{
    if (!ConstHasRow(field, APPEARANCE_FIELDS) || !ConstHasRow(set, BODY_SETS) || !IsBody(profession, sex))
        return 0;
    return PICKED[field] == Picked::COUNT ? 0 : Count(PICKED[field], set, profession, sex);
}

uint32_t ConstCharMapField1Choice(uint32_t choice, uint32_t set, ProfessionId profession)
{
    return Map(Picked::HAIR_COLOR, choice, set, profession, 0);
}

uint32_t ConstCharMapField2Choice(uint32_t choice, uint32_t set, ProfessionId profession, uint32_t sex)
{
    return Map(Picked::HAIR_STYLE, choice, set, profession, sex);
}

uint32_t ConstCharMapField7Choice(uint32_t choice, uint32_t set, ProfessionId profession)
{
    return Map(Picked::SKIN_COLOR, choice, set, profession, 0);
}

AppearanceChoice ConstCharSplitField1Value(uint32_t stored, ProfessionId profession)
{
    return Split(Picked::HAIR_COLOR, stored, profession, 0);
}

AppearanceChoice ConstCharSplitField2Value(uint32_t stored, ProfessionId profession, uint32_t sex)
{
    return Split(Picked::HAIR_STYLE, stored, profession, sex);
}

AppearanceChoice ConstCharSplitField7Value(uint32_t stored, ProfessionId profession)
{
    return Split(Picked::SKIN_COLOR, stored, profession, 0);
}

uint32_t ConstCharGetField1Total(ProfessionId profession)
{
    return Total(Picked::HAIR_COLOR, profession, 0);
}

uint32_t ConstCharGetField2Total(ProfessionId profession, uint32_t sex)
{
    return Total(Picked::HAIR_STYLE, profession, sex);
}

uint32_t ConstCharGetField7Total(ProfessionId profession)
{
    return Total(Picked::SKIN_COLOR, profession, 0);
}

TextId ConstCharGetProfessionName(ProfessionId profession)
{
    return ConstRow(PROFESSION, IdNumber(profession)).name;
}

TextId ConstCharGetProfessionAbbrev(ProfessionId profession)
{
    return ConstRow(PROFESSION, IdNumber(profession)).abbreviation;
}

TextId ConstCharGetProfessionInfo(ProfessionId profession)
{
    return ConstRow(PROFESSION, IdNumber(profession)).info;
}

uint32_t ConstCharGetProfessionChapter(ProfessionId profession)
{
    return ConstRow(PROFESSION, IdNumber(profession)).chapter;
}

TextId ConstCharGetFactionText(uint32_t faction)
{
    return ConstRow(FACTION_TEXT, faction);
}

TextId ConstCharGetNamePartA(uint32_t index)
{
    return ConstRow(NAME_PART_A, index);
}

TextId ConstCharGetNamePartB(uint32_t index)
{
    return ConstRow(NAME_PART_B, index);
}

TextId ConstCharGetNamePartC(uint32_t index)
{
    return ConstRow(NAME_PART_C, index);
}

TextId ConstCharGetNamePartD(uint32_t index)
{
    return ConstRow(NAME_PART_D, index);
}

TextId ConstCharGetNamePartE(uint32_t index)
{
    return ConstRow(NAME_PART_E, index);
}

TextId ConstCharGetQuestText(uint32_t index)
{
    return ED_CHECK(index) ? ConstRow(QUEST_TEXT, index) : TEXT_NONE;
}

bool ConstCharIsNonCode(uint32_t code)
{
    return code == TAG_PEACEFUL || code == TAG_PEACEFUL_2;
}
