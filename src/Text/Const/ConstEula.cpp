#include "Text/Const/ConstEula.h"

#include "Base/rtl/Time.h"
#include "Text/Const/ConstTable.h"

namespace
{
#include "Tables/Eula.inc"
#include "Tables/WeeklyA.inc"
#include "Tables/WeeklyB.inc"
static_assert(std::size(EULA) == EULA_REGIONS);

constexpr uint32_t MINUTES_PER_WEEK = 7 * 24 * 60;
constexpr uint32_t FIRST_CHANGE = 222660;     // in minutes of the client's time; a Monday at 15:00 UTC

template <size_t EVENTS>
uint32_t ThisWeek(const uint32_t (&events)[EVENTS])
{
    return events[(TimeGetMinutes() - FIRST_CHANGE) / MINUTES_PER_WEEK % EVENTS];
}
}

const ConstEula& ConstEulaGet(uint32_t region)
{
    return ConstRow(EULA, region);
}

uint32_t ConstEulaGetWeeklyA()
{
    return ThisWeek(WEEKLY_A);
}

uint32_t ConstEulaGetWeeklyB()
{
    return ThisWeek(WEEKLY_B);
}
