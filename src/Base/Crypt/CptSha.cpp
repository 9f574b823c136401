#include "Base/Crypt/CptSha.h"

#include <algorithm>
#include <bit>
#include <cstring>

#ifdef __x86_64__
#include <cpuid.h>
#include <immintrin.h>
#endif

namespace
{
uint32_t LoadBig(const uint8_t* at)
{
    uint32_t word;
    std::memcpy(&word, at, 4);
    return __builtin_bswap32(word);
}

// One step. The caller hands over the variables in turned order instead of moving them.
template <uint32_t STEP>
inline void Step(uint32_t a, uint32_t& b, uint32_t c, uint32_t d, uint32_t& e, uint32_t (&words)[16])
{
    uint32_t& word = words[STEP % 16];
    if constexpr (STEP >= 16)
        word = std::rotl(words[(STEP + 13) % 16] ^ words[(STEP + 8) % 16] ^ words[(STEP + 2) % 16] ^ word, 1);
    uint32_t mixed;
    if constexpr (STEP < 20)
        mixed = (d ^ (b & (c ^ d))) + CPT_SHA_FIRST_CONSTANT;
    else if constexpr (STEP < 40)
        mixed = (b ^ c ^ d) + 0x6ED9EBA1;
    else if constexpr (STEP < 60)
        mixed = ((b & c) | (d & (b | c))) + 0x8F1BBCDC;
    else
        mixed = (b ^ c ^ d) + 0xCA62C1D6;
    e += std::rotl(a, 5) + mixed + word;
    b = std::rotl(b, 30);
}

template <uint32_t STEP>
inline void FiveSteps(uint32_t& a, uint32_t& b, uint32_t& c, uint32_t& d, uint32_t& e, uint32_t (&words)[16])
{
    Step<STEP>(a, b, c, d, e, words);
    Step<STEP + 1>(e, a, b, c, d, words);
    Step<STEP + 2>(d, e, a, b, c, words);
    Step<STEP + 3>(c, d, e, a, b, words);
    Step<STEP + 4>(b, c, d, e, a, words);
}

template <uint32_t... GROUPS>
inline void AllSteps(uint32_t& a, uint32_t& b, uint32_t& c, uint32_t& d, uint32_t& e, uint32_t (&words)[16],
                     std::integer_sequence<uint32_t, GROUPS...>)
{
    (FiveSteps<GROUPS * 5>(a, b, c, d, e, words), ...);
}

#ifdef __x86_64__
// Processors with instructions for SHA-1 take four steps at a time.
#define SHA_TARGET __attribute__((target("sha,sse4.1")))

struct ShaRegisters
{
    __m128i abcd, before;     // before: as abcd was four steps ago, which is where e comes from
    __m128i words[4];
};

template <uint32_t GROUP>
SHA_TARGET inline void FourSteps(ShaRegisters& r, const __m128i& e)
{
    __m128i& words = r.words[GROUP % 4];
    if constexpr (GROUP >= 4)
        words = _mm_sha1msg2_epu32(
            _mm_xor_si128(_mm_sha1msg1_epu32(words, r.words[(GROUP + 1) % 4]), r.words[(GROUP + 2) % 4]),
            r.words[(GROUP + 3) % 4]);
    const __m128i sum = GROUP == 0 ? _mm_add_epi32(e, words) : _mm_sha1nexte_epu32(r.before, words);
    r.before = r.abcd;
    r.abcd = _mm_sha1rnds4_epu32(r.abcd, sum, GROUP / 5);
}

template <uint32_t... GROUPS>
SHA_TARGET inline void AllGroups(ShaRegisters& r, const __m128i& e, std::integer_sequence<uint32_t, GROUPS...>)
{
    (FourSteps<GROUPS>(r, e), ...);
}

SHA_TARGET void TransformFast(std::array<uint32_t, 5>& state, const uint8_t* block)
{
    const __m128i reversed = _mm_set_epi64x(0x0001020304050607, 0x08090A0B0C0D0E0F);
    ShaRegisters r;
    for (size_t i = 0; i < 4; ++i)
        r.words[i] = _mm_shuffle_epi8(_mm_loadu_si128(reinterpret_cast<const __m128i*>(block) + i), reversed);
    const __m128i abcd = _mm_set_epi32(static_cast<int>(state[0]), static_cast<int>(state[1]),
                                       static_cast<int>(state[2]), static_cast<int>(state[3]));
    const __m128i e = _mm_set_epi32(static_cast<int>(state[4]), 0, 0, 0);
    r.abcd = abcd;
    AllGroups(r, e, std::make_integer_sequence<uint32_t, 20>());

    const __m128i sum = _mm_shuffle_epi32(_mm_add_epi32(r.abcd, abcd), 0x1B);
    std::memcpy(state.data(), &sum, sizeof(sum));
    state[4] = static_cast<uint32_t>(_mm_extract_epi32(_mm_sha1nexte_epu32(r.before, e), 3));
}
#endif
}

void CptShaTransform(std::array<uint32_t, 5>& state, const uint8_t* block)
{
    uint32_t words[16];
    for (size_t i = 0; i < 16; ++i)
        words[i] = LoadBig(block + 4 * i);
    auto [a, b, c, d, e] = state;
    AllSteps(a, b, c, d, e, words, std::make_integer_sequence<uint32_t, 16>());
    state = {state[0] + a, state[1] + b, state[2] + c, state[3] + d, state[4] + e};
}

bool CptHasShaInstructions()
{
#ifdef __x86_64__
    uint32_t a, b, c, d;
    if (!__get_cpuid(1, &a, &b, &c, &d) || !(c & bit_SSE4_1))
        return false;
    return __get_cpuid_count(7, 0, &a, &b, &c, &d) && (b & bit_SHA);
#else
    return false;
#endif
}

CptShaBlocks<5> CptShaBegin()
{
#ifdef __x86_64__
    static const bool isFast = CptHasShaInstructions();
    if (isFast)
        return {CPT_SHA_START, TransformFast};
#endif
    return {CPT_SHA_START, CptShaTransform};
}

template <size_t WORDS>
void CptShaBlocks<WORDS>::Update(std::span<const uint8_t> data)
{
    const size_t filled = m_length % BLOCK_SIZE;
    m_length += data.size();
    if (filled > 0)
    {
        const size_t size = std::min(data.size(), BLOCK_SIZE - filled);
        std::copy_n(data.begin(), size, m_block.begin() + static_cast<ptrdiff_t>(filled));
        data = data.subspan(size);
        if (filled + size < BLOCK_SIZE)
            return;
        m_transform(m_state, m_block.data());
    }
    for (; data.size() >= BLOCK_SIZE; data = data.subspan(BLOCK_SIZE))
        m_transform(m_state, data.data());
    std::copy(data.begin(), data.end(), m_block.begin());
}

template <size_t WORDS>
const typename CptShaBlocks<WORDS>::State& CptShaBlocks<WORDS>::Finish()
{
    // A one bit, then zeros up to the length, which ends the last block.
    const uint64_t bits = __builtin_bswap64(m_length * 8);
    constexpr std::array<uint8_t, BLOCK_SIZE> PADDING = {0x80};
    const size_t filled = (m_length + 8) % BLOCK_SIZE;
    Update(std::span(PADDING).first(BLOCK_SIZE - filled));
    std::array<uint8_t, 8> length;
    std::memcpy(length.data(), &bits, 8);
    Update(length);
    return m_state;
}

template class CptShaBlocks<5>;
template class CptShaBlocks<8>;
