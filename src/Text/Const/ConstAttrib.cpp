#include "Text/Const/ConstAttrib.h"

#include "Text/Const/ConstTable.h"

namespace
{
struct ConstAttrib
{
    uint32_t profession;
    TextId name;
    TextId description;
    bool isPrimary;
};
#include "Tables/Attrib.inc"
#include "Tables/AttribOrder.inc"
static_assert(std::size(ATTRIB) == ATTRIB_COUNT && std::size(ATTRIB_ORDER) == ATTRIB_COUNT);

constexpr auto PROFESSION_OF = [](uint32_t attribute) { return ATTRIB[attribute].profession; };
static_assert(std::ranges::is_sorted(ATTRIB_ORDER, {}, PROFESSION_OF));
}

uint32_t ConstAttribGetProfession(uint32_t attribute)
{
    return ConstRow(ATTRIB, attribute).profession;
}

TextId ConstAttribGetName(uint32_t attribute)
{
    return ConstRow(ATTRIB, attribute).name;
}

TextId ConstAttribGetDescription(uint32_t attribute)
{
    return ConstRow(ATTRIB, attribute).description;
}

bool ConstAttribIsPrimary(uint32_t attribute)
{
    return ConstRow(ATTRIB, attribute).isPrimary;
}

uint32_t ConstAttribNextOfProfession(uint32_t profession, uint32_t& cursor)
{
    const uint32_t* attribute = ConstNextOfGroup(ATTRIB_ORDER, profession, cursor, PROFESSION_OF);
    return attribute ? *attribute : ATTRIB_NONE;
}
