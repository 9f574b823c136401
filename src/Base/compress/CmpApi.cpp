#include "Base/compress/CmpApi.h"

#include "Base/Error/Check.h"

size_t CmpCompress(std::span<uint8_t>, std::span<const uint8_t>, std::span<const uint8_t>, uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return 0;
}

bool CmpDecompress(std::span<uint8_t>, std::span<const uint8_t>, std::span<const uint8_t>)
{
    ED_NOT_IMPLEMENTED();
    return false;
}
