// Not built yet.
#include "Ui/Controls/UiSkin.h"

FrFlow UiSkinned::GetMargins(FrMarginsMsg&)
{
    return FrFlow::GO_ON;
}

FrFlow UiSkinned::Paint(FrPaintMsg&)
{
    return FrFlow::GO_ON;
}

FrFlow UiSkinned::DrawText(CtlDrawTextMsg&)
{
    return FrFlow::GO_ON;
}

FrFlow UiSkinned::Answer(FrAnyMsg&)
{
    return FrFlow::GO_ON;
}
