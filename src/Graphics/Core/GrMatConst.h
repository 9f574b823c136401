// Named shader constants: materials and shaders know them by name, the device and its layers by a small number.
//
// Here are only the names. Values for all draws are set with GrDeviceSetConstant, those of one model's part with
// GrModelSetPartConstant.
#pragma once

#include "Base/rtl/Ids.h"

// Numbers count from 0 in the order in which the constants were defined.
enum class GrMatConst : uint32_t
{
};

// The constant's id, the same for every call with that name. A register holds four floats; when calls differ in their
// number, the smallest stays.
GrMatConst GrMatConstDefine(const char* name, uint32_t registerCount);
GrMatConst GrMatConstDefineVector(const char* name);

// Empty for an id that was never given out.
const char* GrMatConstGetName(GrMatConst constant);
