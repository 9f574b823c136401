// The codes of material data, for the core, which reads it, and for the programs that write it.
#pragma once

#include "Graphics/Core/GrMat.h"

constexpr uint32_t GR_MAT_SIGNATURE = 0x54414D41;     // "AMAT"
constexpr uint32_t GR_MAT_VERSION = 4;
constexpr uint32_t GR_MAT_HEADER_TAG = 0x544D5247;     // "GRMT"
constexpr uint32_t GR_MAT_LAYERS_TAG = 0x4E535247;     // "GRSN"

// Code i stands for the i-th sort order, and for the i-th operation of a layer.
constexpr uint8_t GR_MAT_SORT_ORDERS[] = {1, 2, 3, 4, 7, 5, 6, 10, 11, 15, 16, 9};
constexpr uint8_t GR_MAT_OPERATIONS[GR_LAYER_OPS] = {0, 1, 2, 3, 4, 5, 7, 8, 9, 10, 11, 12, 13, 14, 15, 6};
