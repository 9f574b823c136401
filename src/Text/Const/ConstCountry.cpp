#include "Text/Const/ConstCountry.h"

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

CodedText ConstCountryGetName(uint32_t row)
{
    return row < COUNTRY_COUNT ? CodedText(COUNTRY[row].name) : nullptr;
}

const char16_t* ConstStateGetCode(uint32_t row)
{
    return row < STATE_COUNT ? STATE[row].code : nullptr;
}

CodedText ConstStateGetName(uint32_t row)
{
    return row < STATE_COUNT ? CodedText(STATE[row].name) : nullptr;
}
