#include "Ui/Screens/Character/UiChTyped.h"

#include "Text/Rules/GmName.h"
#include "Ui/Frame/FrRect.h"

#include <string>

bool UiChIsTyped(std::u16string_view typed, const char16_t* name)
{
    std::u16string a(typed), b(name);
    GmNameNormalize(a.data());
    GmNameNormalize(b.data());
    return std::u16string_view(a.c_str()) == b.c_str();
}

Margins UiChPlaceButtons(FrRoom& in, FrameId first, FrameId second, float width)
{
    constexpr float GAP = 8;
    const float height = std::max(FrMeasure(first, {width, 0}).height, FrMeasure(second, {width, 0}).height);
    const MarginsConstraints size = {MARGINS_LEAST_WIDTH | MARGINS_HEIGHT, width, height};
    Margins row(in);
    row.Place(second, MARGINS_RIGHT | MARGINS_BOTTOM | MARGINS_CUT_WIDTH, size);
    row.Inset(MARGINS_RIGHT, GAP);
    row.Place(first, MARGINS_RIGHT | MARGINS_BOTTOM | MARGINS_CUT_WIDTH, size);
    Margins above(in);
    above.Inset(MARGINS_BOTTOM, height);
    return above;
}
