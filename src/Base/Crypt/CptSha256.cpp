#include "Base/Crypt/CptSha.h"

#include <bit>
#include <cstring>
#include <utility>

#ifdef __x86_64__
#include <immintrin.h>
#endif

namespace
{
// The first 32 bits of the fractions of the cube roots of the first 64 primes.
alignas(16) constexpr uint32_t CONSTANTS[64] = {
    0x428A2F98, 0x71374491, 0xB5C0FBCF, 0xE9B5DBA5, 0x3956C25B, 0x59F111F1, 0x923F82A4, 0xAB1C5ED5,
    0xD807AA98, 0x12835B01, 0x243185BE, 0x550C7DC3, 0x72BE5D74, 0x80DEB1FE, 0x9BDC06A7, 0xC19BF174,
    0xE49B69C1, 0xEFBE4786, 0x0FC19DC6, 0x240CA1CC, 0x2DE92C6F, 0x4A7484AA, 0x5CB0A9DC, 0x76F988DA,
    0x983E5152, 0xA831C66D, 0xB00327C8, 0xBF597FC7, 0xC6E00BF3, 0xD5A79147, 0x06CA6351, 0x14292967,
    0x27B70A85, 0x2E1B2138, 0x4D2C6DFC, 0x53380D13, 0x650A7354, 0x766A0ABB, 0x81C2C92E, 0x92722C85,
    0xA2BFE8A1, 0xA81A664B, 0xC24B8B70, 0xC76C51A3, 0xD192E819, 0xD6990624, 0xF40E3585, 0x106AA070,
    0x19A4C116, 0x1E376C08, 0x2748774C, 0x34B0BCB5, 0x391C0CB3, 0x4ED8AA4A, 0x5B9CCA4F, 0x682E6FF3,
    0x748F82EE, 0x78A5636F, 0x84C87814, 0x8CC70208, 0x90BEFFFA, 0xA4506CEB, 0xBEF9A3F7, 0xC67178F2};

// One step. The eight variables move on by one place each time, so each step takes them in turned order instead.
template <uint32_t STEP>
inline void Step(uint32_t (&v)[8], uint32_t (&words)[16])
{
    uint32_t& word = words[STEP % 16];
    if constexpr (STEP >= 16)
    {
        const uint32_t early = words[(STEP + 1) % 16], late = words[(STEP + 14) % 16];
        word += (std::rotr(early, 7) ^ std::rotr(early, 18) ^ early >> 3) + words[(STEP + 9) % 16] +
                (std::rotr(late, 17) ^ std::rotr(late, 19) ^ late >> 10);
    }
    const auto at = [&v](uint32_t place) -> uint32_t& { return v[(place + 64 - STEP) % 8]; };
    const uint32_t a = at(0), b = at(1), c = at(2), e = at(4), f = at(5), g = at(6);
    const uint32_t sum =
        at(7) + (std::rotr(e, 6) ^ std::rotr(e, 11) ^ std::rotr(e, 25)) + (g ^ (e & (f ^ g))) + CONSTANTS[STEP] + word;
    at(3) += sum;
    at(7) = sum + (std::rotr(a, 2) ^ std::rotr(a, 13) ^ std::rotr(a, 22)) + ((a & b) | (c & (a | b)));
}

template <uint32_t... STEPS>
inline void AllSteps(uint32_t (&v)[8], uint32_t (&words)[16], std::integer_sequence<uint32_t, STEPS...>)
{
    (Step<STEPS>(v, words), ...);
}

#ifdef __x86_64__
// Processors with instructions for SHA-256 keep the state as ABEF and CDGH and take two steps at a time.
#define SHA_TARGET __attribute__((target("sha,sse4.1")))

template <uint32_t GROUP>
SHA_TARGET inline void FourSteps(__m128i& abef, __m128i& cdgh, __m128i (&words)[4])
{
    __m128i& four = words[GROUP % 4];
    if constexpr (GROUP >= 4)
    {
        const __m128i last = words[(GROUP + 3) % 4];
        const __m128i middle = _mm_alignr_epi8(last, words[(GROUP + 2) % 4], 4);
        four = _mm_add_epi32(_mm_sha256msg1_epu32(four, words[(GROUP + 1) % 4]), middle);
        four = _mm_sha256msg2_epu32(four, last);
    }
    const __m128i sum = _mm_add_epi32(four, _mm_load_si128(reinterpret_cast<const __m128i*>(CONSTANTS) + GROUP));
    cdgh = _mm_sha256rnds2_epu32(cdgh, abef, sum);
    abef = _mm_sha256rnds2_epu32(abef, cdgh, _mm_shuffle_epi32(sum, 0x0E));
}

template <uint32_t... GROUPS>
SHA_TARGET inline void AllGroups(__m128i& abef, __m128i& cdgh, __m128i (&words)[4],
                                 std::integer_sequence<uint32_t, GROUPS...>)
{
    (FourSteps<GROUPS>(abef, cdgh, words), ...);
}

SHA_TARGET void TransformFast(std::array<uint32_t, 8>& state, const uint8_t* block)
{
    const __m128i reversed = _mm_set_epi64x(0x0C0D0E0F08090A0B, 0x0405060700010203);
    __m128i words[4];
    for (size_t i = 0; i < 4; ++i)
        words[i] = _mm_shuffle_epi8(_mm_loadu_si128(reinterpret_cast<const __m128i*>(block) + i), reversed);

    __m128i* const halves = reinterpret_cast<__m128i*>(state.data());
    const __m128i badc = _mm_shuffle_epi32(_mm_loadu_si128(halves), 0xB1);
    const __m128i hgfe = _mm_shuffle_epi32(_mm_loadu_si128(halves + 1), 0x1B);
    const __m128i abefBefore = _mm_alignr_epi8(badc, hgfe, 8);
    const __m128i cdghBefore = _mm_blend_epi16(hgfe, badc, 0xF0);
    __m128i abef = abefBefore, cdgh = cdghBefore;
    AllGroups(abef, cdgh, words, std::make_integer_sequence<uint32_t, 16>());

    const __m128i feba = _mm_shuffle_epi32(_mm_add_epi32(abef, abefBefore), 0x1B);
    const __m128i dchg = _mm_shuffle_epi32(_mm_add_epi32(cdgh, cdghBefore), 0xB1);
    _mm_storeu_si128(halves, _mm_blend_epi16(feba, dchg, 0xF0));
    _mm_storeu_si128(halves + 1, _mm_alignr_epi8(dchg, feba, 8));
}
#endif
}

void CptSha256Transform(std::array<uint32_t, 8>& state, const uint8_t* block)
{
    uint32_t words[16], v[8];
    std::memcpy(words, block, sizeof words);
    for (uint32_t& word : words)
        word = __builtin_bswap32(word);
    std::memcpy(v, state.data(), sizeof v);
    AllSteps(v, words, std::make_integer_sequence<uint32_t, 64>());
    for (size_t i = 0; i < state.size(); ++i)
        state[i] += v[i];
}

CptShaBlocks<8> CptSha256Begin()
{
#ifdef __x86_64__
    static const bool isFast = CptHasShaInstructions();
    if (isFast)
        return {CPT_SHA256_START, TransformFast};
#endif
    return {CPT_SHA256_START, CptSha256Transform};
}
