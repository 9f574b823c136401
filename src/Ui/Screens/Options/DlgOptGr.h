// The page of the graphics options: the screen mode, how large texts are, and how well the world is drawn. DlgOptGrDetails.h is
// a part of it.
#pragma once

#include "Graphics/Core/GrDev.h"
#include "Ui/Frame/FrClass.h"

#include <span>
#include <vector>

extern const FrClass DlgOptGrProc;

// What there is to choose: the window first, then the sizes that a full screen can have, small ones first.
struct DlgScreenMode
{
    GrBank bank = GrBank::WINDOWED;
    uint32_t width = 0, height = 0;
    std::vector<uint32_t> refreshRates = {0};     // 0: the default one
};
std::vector<DlgScreenMode> DlgListScreenModes(std::span<const GrDisplayMode> modes);
