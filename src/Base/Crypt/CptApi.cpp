#include "Base/Crypt/CptApi.h"

#include "Base/Crypt/CptRc4.h"
#include "Base/Crypt/CptSha.h"

#include <bit>

namespace
{
constexpr uint32_t KEY_ACCESS = HandleKey("cryp");

CptDigest256 Hash256(std::span<const uint8_t> first, std::span<const std::span<const uint8_t>> others)
{
    CptShaBlocks<8> blocks = CptSha256Begin();
    blocks.Update(first);
    for (const std::span<const uint8_t>& buffer : others)
        blocks.Update(buffer);
    std::array<uint32_t, 8> words = blocks.Finish();
    for (uint32_t& word : words)
        word = __builtin_bswap32(word);
    return std::bit_cast<CptDigest256>(words);
}
}

class CptRc4Key : public HandleObject
{
public:
    explicit CptRc4Key(std::span<const uint8_t> bytes) : cipher(bytes) {}

    CptRc4 cipher;
};

CptDigest CptHash(CptAlgorithm algorithm, std::span<const uint8_t> data)
{
    return CptHashBuffers(algorithm, std::span(&data, 1));
}

CptDigest CptHashBuffers(CptAlgorithm algorithm, std::span<const std::span<const uint8_t>> buffers)
{
    if (!ED_CHECK(algorithm == CptAlgorithm::SHA1))
        return {};
    CptShaBlocks<5> blocks = CptShaBegin();
    for (const std::span<const uint8_t>& buffer : buffers)
        blocks.Update(buffer);
    return std::bit_cast<CptDigest>(blocks.Finish());
}

CptDigest256 CptHash256(std::span<const std::span<const uint8_t>> buffers)
{
    return Hash256({}, buffers);
}

CptDigest256 CptHmac256(std::span<const uint8_t> key, std::span<const std::span<const uint8_t>> buffers)
{
    std::array<uint8_t, 64> block{};
    CptDigest256 digest;
    if (key.size() > block.size())
        key = digest = Hash256(key, {});
    std::copy(key.begin(), key.end(), block.begin());
    const auto turn = [&block](uint8_t bits)
    {
        for (uint8_t& byte : block)
            byte ^= bits;
    };
    constexpr uint8_t INNER = 0x36, OUTER = 0x5C;
    turn(INNER);
    digest = Hash256(block, buffers);
    turn(INNER ^ OUTER);
    const std::span<const uint8_t> inner = digest;
    digest = Hash256(block, std::span(&inner, 1));
    MemWipe(block.data(), block.size());
    return digest;
}

CptDigest CptStandardDigest(const CptDigest& digest)
{
    CptDigest turned;
    for (size_t i = 0; i < digest.size(); ++i)
        turned[i] = digest[i ^ 3];
    return turned;
}

HCryptKey CptCreateKey(CptKeyType type, std::span<const uint8_t> bytes)
{
    if (!ED_CHECK(type == CptKeyType::RC4) || !ED_CHECK(!bytes.empty()))
        return nullptr;
    return HandleCreate(new CptRc4Key(bytes), "HCryptKey", KEY_ACCESS);
}

void CptCrypt(HCryptKey key, Array<uint8_t>& output, std::span<const uint8_t> input)
{
    CptRc4Key* const object = HandleGetObject(key, KEY_ACCESS);
    if (!ED_CHECK(object))
        return;
    output.Resize(input.size());
    object->cipher.Crypt(input, output.Data());
}

std::array<uint8_t, 20> CptDeriveKey(CptKeyType type, std::span<const uint8_t> material)
{
    if (!ED_CHECK(type == CptKeyType::RC4) || !ED_CHECK(!material.empty()))
        return {};
    // Short material is repeated; what is too long goes in once more from the start.
    std::array<uint8_t, 20> block;
    for (size_t i = 0; i < block.size(); ++i)
        block[i] = material[i % material.size()];
    for (size_t i = block.size(); i < material.size(); ++i)
        block[i % block.size()] ^= material[i];
    return CptRc4Mix(block);
}
