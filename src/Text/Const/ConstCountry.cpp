#include "Text/Const/ConstCountry.h"

#include "Text/TextApi.h"

namespace
{
struct ConstCountry
{
    const char16_t* code;
    TextId name;
};
#include "Tables/Country.inc"
#include "Tables/State.inc"
static_assert(std::size(COUNTRY) == COUNTRY_COUNT && std::size(STATE) == STATE_COUNT);
}

const char16_t* ConstCountryGetCode(uint32_t row)
{
    return row < COUNTRY_COUNT ? COUNTRY[row].code : nullptr;
}

const char16_t* ConstCountryGetName(uint32_t row)
{
    return row < COUNTRY_COUNT ? TextEncodeString(COUNTRY[row].name) : nullptr;
}

const char16_t* ConstStateGetCode(uint32_t row)
{
    return row < STATE_COUNT ? STATE[row].code : nullptr;
}

const char16_t* ConstStateGetName(uint32_t row)
{
    return row < STATE_COUNT ? TextEncodeString(STATE[row].name) : nullptr;
}
