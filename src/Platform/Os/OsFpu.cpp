#include "Platform/Os/OsFpu.h"

#include <utility>

namespace
{
constexpr uint32_t PRECISION_BITS = 0x300;
thread_local uint32_t t_precision = OS_FPU_DOUBLE;
}     // namespace

uint32_t OsFpuGetPrecision()
{
    return t_precision;
}

uint32_t OsFpuSetPrecision(uint32_t bits)
{
    return std::exchange(t_precision, bits & PRECISION_BITS);
}
