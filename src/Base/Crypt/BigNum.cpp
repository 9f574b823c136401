#include "Base/Crypt/BigNum.h"

#include "Base/Crypt/CptApi.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace
{
using Word = BigNum::Word;
__extension__ using TwoWords = unsigned __int128;
constexpr uint32_t WORD_BITS = 64;

// product has room for the words of both factors, and is neither of them.
void Multiply(Word* product, std::span<const Word> a, std::span<const Word> b)
{
    std::fill_n(product, a.size() + b.size(), Word{0});
    for (size_t i = 0; i < a.size(); ++i)
    {
        Word carry = 0;
        for (size_t j = 0; j < b.size(); ++j)
        {
            const TwoWords sum = TwoWords{a[i]} * b[j] + product[i + j] + carry;
            product[i + j] = static_cast<Word>(sum);
            carry = static_cast<Word>(sum >> WORD_BITS);
        }
        product[i + b.size()] = carry;
    }
}

// Like Multiply with itself, but each product of two different words is made once and counts twice.
void Square(Word* product, std::span<const Word> value)
{
    std::fill_n(product, 2 * value.size(), Word{0});
    for (size_t i = 0; i < value.size(); ++i)
    {
        Word carry = 0;
        for (size_t j = i + 1; j < value.size(); ++j)
        {
            const TwoWords sum = TwoWords{value[i]} * value[j] + product[i + j] + carry;
            product[i + j] = static_cast<Word>(sum);
            carry = static_cast<Word>(sum >> WORD_BITS);
        }
        product[i + value.size()] = carry;
    }
    Word topBit = 0, carry = 0;
    for (size_t i = 0; i < value.size(); ++i)
    {
        const TwoWords square = TwoWords{value[i]} * value[i];
        for (size_t half = 0; half < 2; ++half)
        {
            Word& word = product[2 * i + half];
            const TwoWords sum = TwoWords{word << 1 | topBit} + static_cast<Word>(square >> (half * WORD_BITS)) + carry;
            topBit = word >> (WORD_BITS - 1);
            word = static_cast<Word>(sum);
            carry = static_cast<Word>(sum >> WORD_BITS);
        }
    }
}

bool IsAtLeast(const Word* a, const Word* b, size_t count)
{
    while (count-- > 0)
        if (a[count] != b[count])
            return a[count] > b[count];
    return true;
}

// Takes factor times the divisor from the window, which is one word longer.
void SubtractProduct(Word* window, std::span<const Word> divisor, Word factor)
{
    Word carry = 0;
    for (size_t i = 0; i < divisor.size(); ++i)
    {
        const TwoWords product = TwoWords{divisor[i]} * factor + carry;
        const Word low = static_cast<Word>(product);
        carry = static_cast<Word>(product >> WORD_BITS) + (window[i] < low);
        window[i] -= low;
    }
    window[divisor.size()] -= carry;
}

// Divides by a divisor whose highest bit is set. The dividend becomes the remainder; it needs a spare word, 0, on
// top, which count leaves out. The quotient, if wanted, takes count - divisor.size() + 1 words.
void DivideNormalized(Word* dividend, size_t count, std::span<const Word> divisor, Word* quotient)
{
    const size_t size = divisor.size();
    const Word top = divisor[size - 1];
    for (size_t place = count - size + 1; place-- > 0;)
    {
        // Dividing by one more than the divisor's top word never gives too much, and rarely too little.
        Word* const window = dividend + place;
        Word digit = window[size];
        if (top != ~Word{0})
            digit = static_cast<Word>((TwoWords{digit} << WORD_BITS | window[size - 1]) / (top + 1));
        SubtractProduct(window, divisor, digit);
        while (window[size] != 0 || IsAtLeast(window, divisor.data(), size))
        {
            SubtractProduct(window, divisor, 1);
            ++digit;
        }
        if (quotient)
            quotient[place] = digit;
    }
}

Array<Word> MakeWords(size_t count)
{
    Array<Word> words;
    words.Realloc(count);
    words.Resize(count, 0);
    return words;
}

uint32_t NormalizingShift(const BigNum& divisor)
{
    return static_cast<uint32_t>(std::countl_zero(divisor.Words().back()));
}
}

BigNum BigNum::FromWords(Array<Word> words)
{
    size_t count = words.Count();
    while (count > 0 && words.Data()[count - 1] == 0)
        --count;
    words.Truncate(count);
    BigNum value;
    value.m_words = std::move(words);
    return value;
}

BigNum::BigNum(uint32_t value)
{
    if (value)
        m_words.Add(value);
}

BigNum::BigNum(std::span<const uint8_t> bytes)
{
    Array<Word> words = MakeWords((bytes.size() + sizeof(Word) - 1) / sizeof(Word));
    if (!bytes.empty())
        std::memcpy(words.Data(), bytes.data(), bytes.size());
    *this = FromWords(std::move(words));
}

std::span<const uint8_t> BigNum::Bytes() const
{
    return {reinterpret_cast<const uint8_t*>(m_words.Data()), (BitCount() + 31) / 32 * 4};
}

uint32_t BigNum::BitCount() const
{
    if (IsZero())
        return 0;
    return static_cast<uint32_t>(m_words.Count() * WORD_BITS) - static_cast<uint32_t>(std::countl_zero(Words().back()));
}

BigNum BigNumSetBits(uint32_t first, uint32_t count)
{
    Array<Word> words = MakeWords((first + count + WORD_BITS - 1) / WORD_BITS);
    for (uint32_t bit = first; bit < first + count; ++bit)
        words.Data()[bit / WORD_BITS] |= Word{1} << bit % WORD_BITS;
    return BigNum::FromWords(std::move(words));
}

int BigNumCompare(const BigNum& a, const BigNum& b)
{
    const auto left = a.Words(), right = b.Words();
    if (left.size() != right.size())
        return left.size() < right.size() ? -1 : 1;
    if (!IsAtLeast(left.data(), right.data(), left.size()))
        return -1;
    return std::equal(left.begin(), left.end(), right.begin()) ? 0 : 1;
}

BigNum BigNumShiftLeft(const BigNum& value, uint32_t bits)
{
    const auto from = value.Words();
    const size_t skip = bits / WORD_BITS;
    const uint32_t shift = bits % WORD_BITS;
    Array<Word> words = MakeWords(from.size() + skip + 1);
    for (size_t i = 0; i < from.size(); ++i)
    {
        const TwoWords moved = TwoWords{from[i]} << shift;
        words.Data()[i + skip] |= static_cast<Word>(moved);
        words.Data()[i + skip + 1] = static_cast<Word>(moved >> WORD_BITS);
    }
    return BigNum::FromWords(std::move(words));
}

BigNum BigNumShiftRight(const BigNum& value, uint32_t bits)
{
    const auto from = value.Words();
    const size_t skip = bits / WORD_BITS;
    const uint32_t shift = bits % WORD_BITS;
    if (skip >= from.size())
        return {};
    Array<Word> words = MakeWords(from.size() - skip);
    for (size_t i = skip; i < from.size(); ++i)
    {
        const Word above = i + 1 < from.size() ? from[i + 1] : 0;
        words.Data()[i - skip] = static_cast<Word>((TwoWords{above} << WORD_BITS | from[i]) >> shift);
    }
    return BigNum::FromWords(std::move(words));
}

BigNum BigNumMul(const BigNum& a, const BigNum& b)
{
    Array<Word> product = MakeWords(a.Words().size() + b.Words().size());
    Multiply(product.Data(), a.Words(), b.Words());
    return BigNum::FromWords(std::move(product));
}

BigNum BigNumSquare(const BigNum& value)
{
    Array<Word> product = MakeWords(2 * value.Words().size());
    Square(product.Data(), value.Words());
    return BigNum::FromWords(std::move(product));
}

BigNumQuotient BigNumDivMod(const BigNum& dividend, const BigNum& divisor)
{
    if (!ED_CHECK(!divisor.IsZero()))
        return {};
    if (BigNumCompare(dividend, divisor) < 0)
        return {{}, dividend};

    const uint32_t shift = NormalizingShift(divisor);
    const BigNum normalized = BigNumShiftLeft(divisor, shift);
    const BigNum shifted = BigNumShiftLeft(dividend, shift);
    const size_t count = shifted.Words().size();
    Array<Word> remainder = MakeWords(count + 1);
    std::copy(shifted.Words().begin(), shifted.Words().end(), remainder.begin());
    Array<Word> quotient = MakeWords(count - normalized.Words().size() + 1);
    DivideNormalized(remainder.Data(), count, normalized.Words(), quotient.Data());
    return {BigNum::FromWords(std::move(quotient)), BigNumShiftRight(BigNum::FromWords(std::move(remainder)), shift)};
}

BigNum BigNumMod(const BigNum& value, const BigNum& modulus)
{
    return BigNumDivMod(value, modulus).remainder;
}

BigNum BigNumModExp(const BigNum& base, const BigNum& exponent, const BigNum& modulus)
{
    if (!ED_CHECK(!modulus.IsZero()))
        return {};

    // All steps stay below a multiple of the modulus that fills its words: no step has to shift. Four bits of the
    // exponent are worked at a time, with the base's first powers at hand.
    constexpr uint32_t WINDOW_BITS = 4;
    const BigNum multiple = BigNumShiftLeft(modulus, NormalizingShift(modulus));
    const std::span<const Word> divisor = multiple.Words();
    const size_t size = divisor.size();
    Array<Word> powers = MakeWords(size << WINDOW_BITS);
    Array<Word> product = MakeWords(2 * size + 1);
    const auto power = [&](size_t digit) { return std::span(powers.Data() + digit * size, size); };
    const auto reduceInto = [&](std::span<Word> result)
    {
        product.Data()[2 * size] = 0;
        DivideNormalized(product.Data(), 2 * size, divisor, nullptr);
        std::copy_n(product.Data(), size, result.data());
    };

    const BigNum reduced = BigNumMod(base, modulus);
    std::copy(reduced.Words().begin(), reduced.Words().end(), power(1).begin());
    for (size_t digit = 2; digit < size_t{1} << WINDOW_BITS; ++digit)
    {
        Multiply(product.Data(), power(digit - 1), power(1));
        reduceInto(power(digit));
    }

    Array<Word> result = MakeWords(size);
    result.Data()[0] = 1;
    const std::span<Word> running(result.Data(), size);
    for (uint32_t bit = (exponent.BitCount() + WINDOW_BITS - 1) / WINDOW_BITS * WINDOW_BITS; bit > 0;)
    {
        bit -= WINDOW_BITS;
        for (uint32_t i = 0; i < WINDOW_BITS; ++i)
        {
            Square(product.Data(), running);
            reduceInto(running);
        }
        const size_t digit = exponent.Words()[bit / WORD_BITS] >> bit % WORD_BITS & ((1 << WINDOW_BITS) - 1);
        if (digit)
        {
            Multiply(product.Data(), running, power(digit));
            reduceInto(running);
        }
    }
    return BigNumMod(BigNum::FromWords(std::move(result)), modulus);
}

BigNum BigNumRandom(uint32_t bits, std::span<uint8_t> seed)
{
    if (!ED_CHECK(!seed.empty()))
        return {};
    const auto hashSeed = [&](uint32_t counter)
    {
        std::array<uint8_t, 4> number;
        std::memcpy(number.data(), &counter, 4);
        const std::span<const uint8_t> buffers[] = {seed, number};
        return CptHashBuffers(CptAlgorithm::SHA1, buffers);
    };

    Array<uint8_t> bytes;
    uint32_t counter = 0;
    while (bytes.Count() * 8 < bits)
        bytes.Append(std::span<const uint8_t>(hashSeed(++counter)));
    bytes.Truncate((bits + 7) / 8);
    if (bits % 8)
        bytes.Last() &= static_cast<uint8_t>((1 << bits % 8) - 1);

    // No number was made with the counter at 0, so the next seed tells nothing about this one's.
    const CptDigest next = hashSeed(0);
    for (size_t i = 0; i < seed.size(); ++i)
        seed[i] = next[i % next.size()];
    return BigNum(std::span<const uint8_t>(bytes.Data(), bytes.Count()));
}
