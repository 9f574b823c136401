#include "Base/rtl/Crc.h"

#include "Base/Error/Check.h"

#include <array>
#include <cstring>

#ifdef __x86_64__
#include <immintrin.h>
#endif

namespace
{
constexpr uint32_t POLYNOMIAL = 0xEDB88320;     // bit 31 is the constant term
constexpr size_t STEP = 8;

// The remainder of x times a polynomial of up to 31 bits.
constexpr uint32_t TimesX(uint32_t polynomial)
{
    return polynomial >> 1 ^ (polynomial & 1 ? POLYNOMIAL : 0);
}

// TABLE[n][b]: the effect of byte b when n more bytes follow it.
constexpr auto TABLE = []
{
    std::array<std::array<uint32_t, 256>, STEP> table = {};
    for (uint32_t byte = 0; byte < 256; ++byte)
    {
        uint32_t crc = byte;
        for (int bit = 0; bit < 8; ++bit)
            crc = TimesX(crc);
        table[0][byte] = crc;
    }
    for (size_t n = 1; n < STEP; ++n)
        for (size_t byte = 0; byte < 256; ++byte)
            table[n][byte] = table[n - 1][byte] >> 8 ^ table[0][table[n - 1][byte] & 0xFF];
    return table;
}();

// Four bytes of which the last one has `behind` more behind it.
uint32_t Word(uint32_t word, size_t behind)
{
    return TABLE[behind + 3][word & 0xFF] ^ TABLE[behind + 2][word >> 8 & 0xFF] ^ TABLE[behind + 1][word >> 16 & 0xFF] ^
           TABLE[behind][word >> 24];
}

// Here and below the running value is the inverted CRC.
uint32_t Update(uint32_t value, const uint8_t* at, size_t length)
{
    for (; length >= STEP; at += STEP, length -= STEP)
    {
        uint32_t words[2];
        std::memcpy(words, at, sizeof words);
        value = Word(words[0] ^ value, 4) ^ Word(words[1], 0);
    }
    for (; length; --length)
        value = value >> 8 ^ TABLE[0][(value ^ *at++) & 0xFF];
    return value;
}

#ifdef __x86_64__
constexpr size_t LANE = 16;
constexpr size_t LANES = 4;
constexpr size_t LEAST_FOLDED = 2 * LANE * LANES;

// x to the power, as the factor that carries 64 bits that far ahead; one bit up, where the product wants it.
constexpr long long Ahead(size_t bits)
{
    uint32_t power = 0x80000000;
    while (bits--)
        power = TimesX(power);
    return static_cast<long long>(power) << 1;
}

// Replaces 16 bytes by others that have the same effect when they stand as much later as the factors say.
__attribute__((target("pclmul,sse2"))) inline __m128i Fold(__m128i lane, __m128i factors, __m128i later)
{
    return _mm_xor_si128(
        later, _mm_xor_si128(_mm_clmulepi64_si128(lane, factors, 0x00), _mm_clmulepi64_si128(lane, factors, 0x11)));
}

inline __m128i Load(const uint8_t* at)
{
    return _mm_loadu_si128(reinterpret_cast<const __m128i*>(at));
}

// Folds whole lanes with carry-less products until one is left; the rest goes through the tables.
__attribute__((target("pclmul,sse2"))) uint32_t UpdateFolded(uint32_t value, const uint8_t* at, size_t length)
{
    const __m128i byLanes = _mm_set_epi64x(Ahead(8 * LANE * LANES - 32), Ahead(8 * LANE * LANES + 32));
    const __m128i byLane = _mm_set_epi64x(Ahead(8 * LANE - 32), Ahead(8 * LANE + 32));

    __m128i lanes[LANES];
    for (size_t i = 0; i < LANES; ++i)
        lanes[i] = Load(at + i * LANE);
    lanes[0] = _mm_xor_si128(lanes[0], _mm_cvtsi32_si128(static_cast<int>(value)));
    at += LANE * LANES;
    length -= LANE * LANES;
    for (; length >= LANE * LANES; at += LANE * LANES, length -= LANE * LANES)
        for (size_t i = 0; i < LANES; ++i)
            lanes[i] = Fold(lanes[i], byLanes, Load(at + i * LANE));

    __m128i lane = lanes[0];
    for (size_t i = 1; i < LANES; ++i)
        lane = Fold(lane, byLane, lanes[i]);
    for (; length >= LANE; at += LANE, length -= LANE)
        lane = Fold(lane, byLane, Load(at));

    uint8_t left[LANE];
    _mm_storeu_si128(reinterpret_cast<__m128i*>(left), lane);
    return Update(Update(0, left, LANE), at, length);
}

const bool s_canFold = __builtin_cpu_supports("pclmul");
#endif
}

uint32_t CrcCompute(uint32_t crc, const void* data, size_t length)
{
    if (!ED_CHECK(data || !length))
        return crc;
    const auto* bytes = static_cast<const uint8_t*>(data);
#ifdef __x86_64__
    if (length >= LEAST_FOLDED && s_canFold)
        return ~UpdateFolded(~crc, bytes, length);
#endif
    return ~Update(~crc, bytes, length);
}
