// What a party is told about its requests.
#pragma once

#include "Base/rtl/Ids.h"

constexpr uint32_t PARTY_RESULTS_END = 80;         // codes of answers lie below it
constexpr uint32_t PARTY_ENTER_RESULTS = 8;        // answers about entering, a list of their own
TextId ConstPartyGetResultText(uint32_t code);     // TEXT_NONE for a code without one
TextId ConstPartyGetEnterText(uint32_t result);
