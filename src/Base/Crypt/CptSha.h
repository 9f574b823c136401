// SHA-1 (FIPS 180-1), step by step. The interface for everyone else is CptHash.
#pragma once

#include "Base/Crypt/CptApi.h"

constexpr std::array<uint32_t, 5> CPT_SHA_START = {0x67452301, 0xEFCDAB89, 0x98BADCFE, 0x10325476, 0xC3D2E1F0};
constexpr uint32_t CPT_SHA_FIRST_CONSTANT = 0x5A827999;

// Takes a block of 64 bytes into the state, without the instructions that some processors have for it.
void CptShaTransform(std::array<uint32_t, 5>& state, const uint8_t* block);

class CptShaContext
{
public:
    void Update(std::span<const uint8_t> data);
    CptDigest Final();

private:
    static constexpr size_t BLOCK_SIZE = 64;

    std::array<uint32_t, 5> m_state = CPT_SHA_START;
    uint64_t m_length = 0;
    std::array<uint8_t, BLOCK_SIZE> m_block;     // the bytes since the last whole block
};
