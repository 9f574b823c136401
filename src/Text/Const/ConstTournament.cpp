#include "Text/Const/ConstTournament.h"

#include "Text/Const/ConstTable.h"

namespace
{
#include "Tables/ObserveMatch.inc"
#include "Tables/ObserveText.inc"
#include "Tables/ScoreColumn.inc"
#include "Tables/TournamentState.inc"
#include "Tables/TournamentText.inc"
}

TextId ConstObserveGetText(uint32_t index)
{
    return ConstRow(OBSERVE_TEXT, index);
}

TextId ConstObserveGetMatchText(uint32_t matchCode)
{
    return matchCode < std::size(OBSERVE_MATCH) ? OBSERVE_MATCH[matchCode] : TEXT_NONE;
}

TextId ConstScoreGetColumnText(uint32_t column)
{
    return column < std::size(SCORE_COLUMN) ? SCORE_COLUMN[column] : TEXT_NONE;
}

TextId ConstTournamentGetText(uint32_t index)
{
    return ConstRow(TOURNAMENT_TEXT, index);
}

CodedText ConstTournamentFormatState(const TournamentState& tournament)
{
    // The last text is that of every other state.
    const size_t state = std::min<size_t>(tournament.state, std::size(TOURNAMENT_STATE) - 1);
    return TextEncodeString(TOURNAMENT_STATE[state], {Num1(tournament.first), Num2(tournament.second)});
}
