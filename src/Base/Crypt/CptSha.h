// SHA-1 and SHA-256 (FIPS 180), step by step. The interface for everyone else is CptHash and CptHash256.
#pragma once

#include "Base/Crypt/CptApi.h"

constexpr std::array<uint32_t, 5> CPT_SHA_START = {0x67452301, 0xEFCDAB89, 0x98BADCFE, 0x10325476, 0xC3D2E1F0};
constexpr uint32_t CPT_SHA_FIRST_CONSTANT = 0x5A827999;

// Takes a block of 64 bytes into the state, without the instructions that some processors have for it.
void CptShaTransform(std::array<uint32_t, 5>& state, const uint8_t* block);

constexpr std::array<uint32_t, 8> CPT_SHA256_START = {0x6A09E667, 0xBB67AE85, 0x3C6EF372, 0xA54FF53A,
                                                      0x510E527F, 0x9B05688C, 0x1F83D9AB, 0x5BE0CD19};
void CptSha256Transform(std::array<uint32_t, 8>& state, const uint8_t* block);

// What both have in common: bytes gather in blocks, and the last one is filled up to the length. The transform takes a
// block into the state.
template <size_t WORDS>
class CptShaBlocks
{
public:
    using State = std::array<uint32_t, WORDS>;
    using Transform = void (*)(State& state, const uint8_t* block);

    CptShaBlocks(const State& start, Transform transform) : m_state(start), m_transform(transform) {}

    void Update(std::span<const uint8_t> data);
    const State& Finish();

private:
    static constexpr size_t BLOCK_SIZE = 64;

    State m_state;
    Transform m_transform;
    uint64_t m_length = 0;
    std::array<uint8_t, BLOCK_SIZE> m_block;     // the bytes since the last whole block
};

// Ready for the first byte, with the quickest transform that this processor has.
CptShaBlocks<5> CptShaBegin();
CptShaBlocks<8> CptSha256Begin();

// Whether the processor has instructions for both.
bool CptHasShaInstructions();
