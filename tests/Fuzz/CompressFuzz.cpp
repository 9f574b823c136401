#include "Fuzz/Fuzz.h"

#include "Base/compress/CmpApi.h"

#include <algorithm>
#include <vector>

namespace
{
void FuzzDecompress(std::span<const uint8_t> block, size_t length)
{
    static const std::vector<uint8_t> reference(1000, 'r');
    std::vector<uint8_t> output(length);
    CmpDecompress(output, block);
    CmpDecompress(output, block, reference);
}

void FuzzRoundTrip(std::span<const uint8_t> data, std::span<const uint8_t> reference)
{
    std::vector<uint8_t> block(data.size()), back(data.size());
    block.resize(CmpCompress(block, data, reference));
    if (!CmpDecompress(back, block, reference) || !std::equal(back.begin(), back.end(), data.begin()))
        std::abort();
}
}

// The first two bytes are the uncompressed length of the block that follows; from 32768 on, what follows is data to
// compress, the second half against the first.
void FuzzOne(std::span<const uint8_t> input)
{
    if (input.size() < 2)
        return;
    const size_t length = input[0] | static_cast<size_t>(input[1]) << 8;
    const std::span<const uint8_t> data = input.subspan(2);
    if (length < 32768)
        FuzzDecompress(data, length);
    else
        FuzzRoundTrip(data.subspan(data.size() / 2), data.first(data.size() / 2));
}
