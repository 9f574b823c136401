#include "Base/rtl/Array.h"

size_t ArrayCalcCapacity(size_t wanted, size_t current, uint32_t& step)
{
    if (!step)
        step = ARRAY_DEFAULT_STEP;
    if (current == 0 || wanted >= std::max<size_t>(2 * current, step))
        return wanted;
    if (wanted < step)
        return std::max(2 * current, wanted);
    if (wanted >= current + step)
        return (wanted + step - 1) / step * step;
    if (wanted >= 16 * step)
        step *= 2;
    return current + step;
}

void* ArrayReallocBlock(void* block, size_t bytes)
{
    if (!bytes)
        return nullptr;
    if (block && MemRealloc(block, bytes, MEM_IN_PLACE))
        return block;
    return MemAlloc(bytes);
}
