// Texts about tournaments, and about matches.
#pragma once

#include "Text/TextApi.h"

TextId ConstObserveGetText(uint32_t index);
TextId ConstObserveGetMatchText(uint32_t matchCode);     // TEXT_NONE for a code without one

TextId ConstScoreGetColumnText(uint32_t column);     // of a statistic; TEXT_NONE for one without a name

TextId ConstTournamentGetText(uint32_t index);

struct TournamentState
{
    uint32_t state;
    uint32_t first;     // what the two numbers count depends on the state
    uint32_t second;
};
CodedText ConstTournamentFormatState(const TournamentState& tournament);
