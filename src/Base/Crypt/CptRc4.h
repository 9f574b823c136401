// The RC4 stream cipher itself, for those who keep its state in an object of their own.
#pragma once

#include <array>
#include <cstdint>
#include <span>

class CptRc4
{
public:
    // The key must not be empty.
    explicit CptRc4(std::span<const uint8_t> key);

    // The output has the input's size and may be the input itself.
    void Crypt(std::span<const uint8_t> input, uint8_t* output);

private:
    // Whole words are quicker to read and write than bytes.
    std::array<uint32_t, 256> m_permutation;
    uint32_t m_i = 0, m_j = 0;
};

// Makes a key of 20 bytes from five words by the first steps of SHA-1.
std::array<uint8_t, 20> CptRc4Mix(const std::array<uint8_t, 20>& block);
