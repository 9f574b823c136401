// Not built yet.
#include "Ui/Frame/FrInt.h"

void FrSetFont(FrameId, uint32_t)
{
}

float FrGetFontHeight(FrameId)
{
    return 0;
}

float FrFontGetHeight(uint32_t)
{
    return 0;
}

void FrSetFontTable(uint32_t, uint32_t)
{
}

void FrSetTextSize(int32_t)
{
}

int32_t FrGetTextSize()
{
    return 0;
}

bool FrIsTextSizeAuto()
{
    return false;
}

float FrGetTextScale()
{
    return 0;
}

void FrFontDefine(uint32_t, uint32_t, uint32_t, const FrFontDefinition&)
{
}

void FrTextStyleDefine(uint32_t, const FrTextStyle&)
{
}

uint32_t FrTextStyleFind(const char16_t*)
{
    return FR_TEXT_STYLE_OWN;
}

void FrFontDefineTables()
{
}

const FrFont& FrFontGet(uint32_t)
{
    static const FrFont NONE;
    return NONE;
}

const FrTextStyle& FrTextStyleGet(uint32_t)
{
    static const FrTextStyle NONE;
    return NONE;
}

void FrFontRelease()
{
}
