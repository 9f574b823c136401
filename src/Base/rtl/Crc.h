// CRC-32 as archives and file headers carry it.
#pragma once

#include "Base/rtl/Types.h"

// The CRC of the bytes behind those that gave `crc`; 0 starts a new one.
uint32_t CrcCompute(uint32_t crc, const void* data, size_t length);
