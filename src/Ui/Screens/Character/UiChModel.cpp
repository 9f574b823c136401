// Not built yet.
#include "Ui/Screens/Character/UiChModel.h"

struct UiChModel
{
    uint32_t appearance = 0;
};

UiChFigure UiChModelCreate()
{
    return std::make_shared<UiChModel>();
}
void UiChModelSetAppearance(const UiChFigure& figure, uint32_t appearance)
{
    figure->appearance = appearance;
}
uint32_t UiChModelGetAppearance(const UiChFigure& figure)
{
    return figure->appearance;
}
void UiChModelSetItem(const UiChFigure&, const CharSummaryItem&)
{
}
void UiChModelRemoveAllItems(const UiChFigure&)
{
}
void UiChModelSetStartingOutfit(const UiChFigure&, uint32_t, uint32_t)
{
}
void UiChModelSetSlotItem(const UiChFigure&, ItemId, uint32_t)
{
}
void UiChModelAttachProp(const UiChFigure&, FileId)
{
}
void UiChModelApplyEffect(const UiChFigure&, bool)
{
}
void UiChModelMakeCurrent(const UiChFigure&)
{
}
void UiChModelResetPlacement(const UiChFigure&)
{
}
void UiChModelSetPosition(const UiChFigure&, const Vec3&, const Vec3&)
{
}
void UiChModelSetRow(const UiChFigure&, uint32_t, std::span<const ModelSequenceId>)
{
}
void UiChModelPlayRow(const UiChFigure&, uint32_t, uint32_t)
{
}
void UiChModelRequestRandomStart(const UiChFigure&)
{
}
void UiChModelFade(const UiChFigure&, float)
{
}
void UiChModelAnimate(const UiChFigure&, float, std::vector<HGrModel>*)
{
}
void UiChModelAppendModels(const UiChFigure&, std::vector<HGrModel>&)
{
}
std::vector<UiChPlace> UiChModelQueryLink(const UiChFigure&, ModelLocationId)
{
    return {};
}
UiChHeights UiChModelGetHeights(const UiChFigure&)
{
    return {};
}
float UiChModelGetScale(const UiChFigure&)
{
    return 1;
}
void UiChModelFreeModels(const UiChFigure&)
{
}
