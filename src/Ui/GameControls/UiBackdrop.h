// Children that are only drawn, and take no mouse.
//
//     constinit const FrClass BandProc = {.rows = UI_BACKDROP<&DrawBand>};
#pragma once

#include "Ui/BareControls/CtlDef.h"

template <void (*DRAW)(FrameId frame, const FrBuildMsg& in, uint32_t layer), uint32_t LAYER>
class UiBackdrop : public CtlInstance
{
public:
    void Create() { FrIgnoreMouse(Frame()); }
    void Build(const FrBuildMsg& in)
    {
        if (in.Has(LAYER))
            DRAW(Frame(), in, LAYER);
    }
};
template <void (*DRAW)(FrameId frame, const FrBuildMsg& in, uint32_t layer), uint32_t LAYER = 0>
constexpr FrRow<UiBackdrop<DRAW, LAYER>> UI_BACKDROP[] = {
    FrOn<FrCreateMsg, &UiBackdrop<DRAW, LAYER>::Create>,
    FrOn<FrBuildMsg, &UiBackdrop<DRAW, LAYER>::Build>,
};
