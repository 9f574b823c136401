#include "Platform/Pref/PrApi.h"

#include "Base/Error/Check.h"

constinit PrServices g_prServices{};

void PrInitialize()
{
    ED_NOT_IMPLEMENTED();
}

void PrResetOnLogin()
{
    ED_NOT_IMPLEMENTED();
}

void PrLoadAccountRecord(uint32_t, const void*)
{
    ED_NOT_IMPLEMENTED();
}

void PrLoadCharacterRecord(uint32_t, const void*)
{
    ED_NOT_IMPLEMENTED();
}

void PrSaveChanges()
{
    ED_NOT_IMPLEMENTED();
}

uint32_t PrGetFlag(uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

uint32_t PrGetNumber(uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

int32_t PrGetEnum(uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

const char16_t* PrGetString(uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

void PrGetWindowPlacement(uint32_t, PrWindowPlacement*)
{
    ED_NOT_IMPLEMENTED();
}

bool PrIsWindowVisible(uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

bool PrIsWindowPlacementDefault(uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

const uint32_t* PrGetKeyMap()
{
    ED_NOT_IMPLEMENTED();
    return {};
}

void PrSetFlag(uint32_t, uint32_t)
{
    ED_NOT_IMPLEMENTED();
}

void PrSetNumber(uint32_t, uint32_t)
{
    ED_NOT_IMPLEMENTED();
}

void PrSetEnum(uint32_t, int32_t)
{
    ED_NOT_IMPLEMENTED();
}

void PrSetString(uint32_t, const char16_t*)
{
    ED_NOT_IMPLEMENTED();
}

void PrSetWindowPlacement(uint32_t, const PrWindowPlacement&)
{
    ED_NOT_IMPLEMENTED();
}

void PrSetWindowVisible(uint32_t, bool)
{
    ED_NOT_IMPLEMENTED();
}

void PrResetWindowPlacement(uint32_t)
{
    ED_NOT_IMPLEMENTED();
}

void PrSetKeyMap(uint32_t, const uint32_t*)
{
    ED_NOT_IMPLEMENTED();
}

bool PrWindowPlacementEqual(const PrWindowPlacement&, const PrWindowPlacement&)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

void PrWindowPlacementToFrame(const PrWindowPlacement&, FrPlacementRecord*)
{
    ED_NOT_IMPLEMENTED();
}

void PrWindowPlacementFromFrame(uint32_t, const FrPlacementRecord&, PrWindowPlacement*)
{
    ED_NOT_IMPLEMENTED();
}

uint32_t PrChooseAnchors(PrPoint, PrPoint, PrPoint)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

uint32_t PrGetChatFilterLevel()
{
    ED_NOT_IMPLEMENTED();
    return {};
}

void PrSetChatFilterLevel(uint32_t)
{
    ED_NOT_IMPLEMENTED();
}

PrRecommendedGraphics PrGetRecommendedGraphics(bool)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

bool UiIsDistrictRegionValid(int32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

bool UiIsDistrictLanguageValid(uint32_t, uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

MainStartRecord* UiGetStartRecord()
{
    ED_NOT_IMPLEMENTED();
    return {};
}
