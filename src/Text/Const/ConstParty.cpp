#include "Text/Const/ConstParty.h"

#include "Text/TextApi.h"

namespace
{
#include "Tables/PartyResult.inc"
static_assert(std::size(PARTY_RESULT) == PARTY_RESULTS_END + PARTY_ENTER_RESULTS);
}

TextId ConstPartyGetResultText(uint32_t code)
{
    return code < std::size(PARTY_RESULT) ? PARTY_RESULT[code] : TEXT_NONE;
}

TextId ConstPartyGetEnterText(uint32_t result)
{
    return result < PARTY_ENTER_RESULTS ? PARTY_RESULT[PARTY_RESULTS_END + result] : TEXT_NONE;
}
