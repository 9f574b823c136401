#include "Base/rtl/Crc.h"

#include "Support/Figure.h"

#include <zlib.h>

BENCH(Crc)
{
    std::vector<uint8_t> bytes(1 << 20);
    for (size_t i = 0; i < bytes.size(); ++i)
        bytes[i] = static_cast<uint8_t>(i * i >> 3);
    CompareSpeed(
        "CRC-32 of 1 MiB against zlib", 1.0, [&] { Keep(CrcCompute(0, bytes.data(), bytes.size())); },
        [&] { Keep(crc32(0, bytes.data(), static_cast<uInt>(bytes.size()))); });
}
