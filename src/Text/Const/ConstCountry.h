// The countries, and the states of the United States, as address forms list them.
//
// Several rows have the same code, so a choice is known by its row. Beyond the last row there is null.
#pragma once

#include "Text/TextApi.h"

constexpr uint32_t COUNTRY_COUNT = 196;
constexpr uint32_t STATE_COUNT = 61;

const char16_t* ConstCountryGetCode(uint32_t row);
CodedText ConstCountryGetName(uint32_t row);

const char16_t* ConstStateGetCode(uint32_t row);
CodedText ConstStateGetName(uint32_t row);
