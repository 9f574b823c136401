#include "Platform/Pref/PrConst.h"

#include "Base/Error/Check.h"

const PrFlagDef* PrConstGetFlag(uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

const PrEnumDef* PrConstGetEnum(uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

const PrStringDef* PrConstGetString(uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

const PrNumberDef* PrConstGetNumber(uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

const PrPlacementDef* PrConstGetPlacement(uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

uint32_t PrConstFindFlagById(uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

uint32_t PrConstFindNumberById(uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

uint32_t PrConstFindPlacementById(uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

uint32_t PrNextFlagOfGroup(PrGroup, uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

uint32_t PrNextEnumOfGroup(PrGroup, uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

uint32_t PrNextStringOfGroup(PrGroup, uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

uint32_t PrNextNumberOfGroup(PrGroup, uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

uint32_t PrNextPlacementOfGroup(PrGroup, uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

uint32_t PrClampNumber(uint32_t, uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

uint32_t PrClampLanguage(uint32_t, uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

uint32_t PrClampAudioLanguage(uint32_t, uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

std::span<const PrValuePair> UiPrefValueList(uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

uint32_t PrClientToStored(const PrNumberDef&, uint32_t, uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

uint32_t PrStoredToClient(const PrNumberDef&, uint32_t, uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

uint32_t PrFindChoice(const PrEnumDef&, int32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
