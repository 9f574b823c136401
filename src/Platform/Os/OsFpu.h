// The precision that floating-point results are rounded to.
//
// This processor's arithmetic has it in its instructions, so the setting is kept for those who ask and changes
// nothing.
#pragma once

#include "Base/rtl/Types.h"

constexpr uint32_t OS_FPU_SINGLE = 0x000;
constexpr uint32_t OS_FPU_DOUBLE = 0x200;

uint32_t OsFpuGetPrecision();
uint32_t OsFpuSetPrecision(uint32_t bits);     // answers the previous ones
