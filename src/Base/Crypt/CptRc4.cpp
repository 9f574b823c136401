#include "Base/Crypt/CptRc4.h"

#include "Base/Crypt/CptSha.h"
#include "Base/Error/Check.h"

#include <bit>
#include <cstring>
#include <utility>

CptRc4::CptRc4(std::span<const uint8_t> key)
{
    for (uint32_t k = 0; k < m_permutation.size(); ++k)
        m_permutation[k] = k;
    if (!ED_CHECK(!key.empty()))
        return;
    uint32_t j = 0;
    for (uint32_t k = 0; k < m_permutation.size(); ++k)
    {
        j = (j + m_permutation[k] + key[k % key.size()]) % 256;
        std::swap(m_permutation[k], m_permutation[j]);
    }
}

void CptRc4::Crypt(std::span<const uint8_t> input, uint8_t* output)
{
    uint32_t* const permutation = m_permutation.data();
    uint32_t i = m_i, j = m_j;
    const auto nextByte = [&]() -> uint8_t
    {
        i = (i + 1) % 256;
        const uint32_t a = permutation[i];
        j = (j + a) % 256;
        const uint32_t b = permutation[j];
        permutation[i] = b;
        permutation[j] = a;
        return static_cast<uint8_t>(permutation[(a + b) % 256]);
    };

    // Eight at a time: single stores to the output would hold up the loads from the permutation.
    size_t done = 0;
    for (uint64_t word; done + sizeof(word) <= input.size(); done += sizeof(word))
    {
        uint64_t stream = 0;
#pragma GCC unroll 8
        for (uint32_t byte = 0; byte < sizeof(word); ++byte)
            stream |= uint64_t{nextByte()} << 8 * byte;
        std::memcpy(&word, input.data() + done, sizeof(word));
        word ^= stream;
        std::memcpy(output + done, &word, sizeof(word));
    }
    for (; done < input.size(); ++done)
        output[done] = input[done] ^ nextByte();
    m_i = i;
    m_j = j;
}

std::array<uint8_t, 20> CptRc4Mix(const std::array<uint8_t, 20>& block)
{
    std::array<uint32_t, 5> words;
    std::memcpy(words.data(), block.data(), block.size());

    auto [a, b, c, d, e] = CPT_SHA_START;
    for (const uint32_t word : words)
    {
        const uint32_t next = std::rotl(a, 5) + ((b & c) | (~b & d)) + e + word + CPT_SHA_FIRST_CONSTANT;
        e = std::exchange(d, std::exchange(c, std::rotl(std::exchange(b, std::exchange(a, next)), 30)));
    }

    const std::array<uint32_t, 5> mixed = {words[0] + a, words[1] + b, words[2] + c, words[3] + d, words[4] + e};
    std::array<uint8_t, 20> key;
    std::memcpy(key.data(), mixed.data(), key.size());
    return key;
}
