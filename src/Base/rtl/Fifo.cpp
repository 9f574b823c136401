#include "Base/rtl/Fifo.h"

namespace
{
constexpr uint32_t DEFAULT_STEP = 64;
}

uint32_t FifoCalcCapacity(uint32_t wanted, uint32_t current, uint32_t& step)
{
    if (current == 0 || wanted >= std::max(2 * current, step))
        return wanted;
    if (wanted < DEFAULT_STEP && !step)
        return std::max(2 * current, wanted);
    if (!step)
        step = DEFAULT_STEP;
    const uint32_t grown = current + step;
    return grown >= wanted ? grown : (wanted + step - 1) / step * step;
}
