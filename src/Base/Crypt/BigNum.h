// Unsigned integers of any size, for key exchange and public-key encryption.
//
// A BigNum is a plain value. Its byte form has the least significant byte first, as the messages carry it.
#pragma once

#include "Base/rtl/Array.h"

class BigNum
{
public:
    using Word = uint64_t;

    BigNum() = default;     // zero
    explicit BigNum(uint32_t value);
    explicit BigNum(std::span<const uint8_t> bytes);

    // As many bytes as the value's 32-bit words take: up to three of the last ones may be zero.
    std::span<const uint8_t> Bytes() const;

    bool IsZero() const { return m_words.IsEmpty(); }
    uint32_t BitCount() const;     // up to the highest bit that is set

    // The words that count, lowest first; the last of them is never 0.
    std::span<const Word> Words() const { return {m_words.Data(), m_words.Count()}; }

    // Takes over words, whatever zeros are at their end.
    static BigNum FromWords(Array<Word> words);

private:
    Array<Word> m_words;
};

// (2^count - 1) * 2^first: so many bits set from there on.
BigNum BigNumSetBits(uint32_t first, uint32_t count);

// Below 0 when a is smaller, above 0 when it is larger.
int BigNumCompare(const BigNum& a, const BigNum& b);

BigNum BigNumShiftLeft(const BigNum& value, uint32_t bits);
BigNum BigNumShiftRight(const BigNum& value, uint32_t bits);
BigNum BigNumMul(const BigNum& a, const BigNum& b);
BigNum BigNumSquare(const BigNum& value);

// The divisor must not be zero.
struct BigNumQuotient
{
    BigNum quotient, remainder;
};
BigNumQuotient BigNumDivMod(const BigNum& dividend, const BigNum& divisor);
BigNum BigNumMod(const BigNum& value, const BigNum& modulus);

// base to the exponent, modulo the modulus, which must not be zero.
BigNum BigNumModExp(const BigNum& base, const BigNum& exponent, const BigNum& modulus);

// A number of at most so many bits that only the seed's owner can foretell: the seed is stretched by hashing.
// The seed moves on, so that the next call answers another number.
BigNum BigNumRandom(uint32_t bits, std::span<uint8_t> seed);
