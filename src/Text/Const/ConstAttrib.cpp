#include "Text/Const/ConstAttrib.h"

#include "Text/Const/ConstTable.h"

namespace
{
struct ConstAttrib
{
    ProfessionId profession;
    TextId name;
    TextId description;
    bool isPrimary;
};
#include "Tables/Attrib.inc"
#include "Tables/AttribOrder.inc"
static_assert(std::size(ATTRIB) == ATTRIB_COUNT && std::size(ATTRIB_ORDER) == ATTRIB_COUNT);

constexpr auto PROFESSION_OF = [](AttributeId attribute) { return IdNumber(ATTRIB[IdNumber(attribute)].profession); };
static_assert(std::ranges::is_sorted(ATTRIB_ORDER, {}, PROFESSION_OF));
}

ProfessionId ConstAttribGetProfession(AttributeId attribute)
{
    return ConstRow(ATTRIB, IdNumber(attribute)).profession;
}

TextId ConstAttribGetName(AttributeId attribute)
{
    return ConstRow(ATTRIB, IdNumber(attribute)).name;
}

TextId ConstAttribGetDescription(AttributeId attribute)
{
    return ConstRow(ATTRIB, IdNumber(attribute)).description;
}

bool ConstAttribIsPrimary(AttributeId attribute)
{
    return ConstRow(ATTRIB, IdNumber(attribute)).isPrimary;
}

AttributeId ConstAttribNextOfProfession(ProfessionId profession, uint32_t& cursor)
{
    const AttributeId* attribute = ConstNextOfGroup(ATTRIB_ORDER, IdNumber(profession), cursor, PROFESSION_OF);
    return attribute ? *attribute : ATTRIB_NONE;
}
