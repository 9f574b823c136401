// Not built yet.
#include "Ui/Controls/UiCtlAnimSelection.h"

constinit const FrClass UiCtlAnimSelectionProc{};
constinit const FrClass UiCtlLabeledEditProc{};

FrArea UiCtlLabeledEditGetLabelSize(FrameId)
{
    return {};
}
