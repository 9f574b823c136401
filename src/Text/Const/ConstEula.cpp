#include "Text/Const/ConstEula.h"

#include "Base/rtl/Time.h"
#include "Text/Const/ConstTable.h"

namespace
{
#include "Tables/Eula.inc"
#include "Tables/WeeklyA.inc"
#include "Tables/WeeklyB.inc"
static_assert(std::size(EULA) == EULA_REGIONS);

constexpr uint64_t MINUTE = 60 * TIME_FILE_TIME_PER_SECOND, WEEK = 7 * 24 * 60 * MINUTE;
constexpr uint64_t FIRST_CHANGE = TIME_EPOCH_FILE_TIME + 222660 * MINUTE;     // a Monday at 15:00 UTC

template <size_t EVENTS>
uint32_t EventOf(uint64_t time, const uint32_t (&events)[EVENTS])
{
    return events[(time - FIRST_CHANGE) / WEEK % EVENTS];
}
}

const ConstEula& ConstEulaGet(uint32_t region)
{
    return ConstRow(EULA, region);
}

uint32_t ConstEulaGetWeeklyA(uint64_t time)
{
    return EventOf(time, WEEKLY_A);
}

uint32_t ConstEulaGetWeeklyB(uint64_t time)
{
    return EventOf(time, WEEKLY_B);
}
