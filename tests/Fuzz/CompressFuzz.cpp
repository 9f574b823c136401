#include "Fuzz/Fuzz.h"

#include "Base/compress/CmpApi.h"

#include <vector>

// The first two bytes are the uncompressed length. The rest is taken for a block, and for data to compress.
void FuzzOne(std::span<const uint8_t> input)
{
    if (input.size() < 2)
        return;
    const size_t length = input[0] | static_cast<size_t>(input[1]) << 8;
    const std::span<const uint8_t> data = input.subspan(2);
    const std::vector<uint8_t> reference(1000, 'r');

    std::vector<uint8_t> output(length);
    CmpDecompress(output, data);
    CmpDecompress(output, data, reference);

    std::vector<uint8_t> block(data.size()), back(data.size());
    block.resize(CmpCompress(block, data, output));
    if (!CmpDecompress(back, block, output) || !std::equal(back.begin(), back.end(), data.begin()))
        std::abort();
}
