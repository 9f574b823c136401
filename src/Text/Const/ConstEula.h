// The user agreements of the account regions, and the events that change every week.
#pragma once

#include "Base/rtl/Types.h"

constexpr uint32_t EULA_REGIONS = 7;
constexpr uint32_t EULA_LANGUAGES = 11;

struct ConstEula
{
    uint32_t region;
    uint32_t version;                              // 0 for no agreement
    const char16_t* documents[EULA_LANGUAGES];     // archive names, by text language
};

const ConstEula& ConstEulaGet(uint32_t region);

// The events of the week in which a file time lies; they change on Mondays at 15:00 UTC.
uint32_t ConstEulaGetWeeklyA(uint64_t time);
uint32_t ConstEulaGetWeeklyB(uint64_t time);
