// Set of small numbers as bits, without an upper end: bits that were never set are clear.
#pragma once

#include "Base/rtl/Array.h"

class BitSet
{
public:
    static constexpr ptrdiff_t NONE = -1;

    // Replaces the first words by the bytes, lowest bits first, and drops what lay behind them.
    void FromBytes(const void* bytes, size_t size);

    void Or(const BitSet& other);

    // The lowest set or clear bit from a word on, of whose own bits only those in the mask count. The search ends
    // with the last word: NONE when no bit matches there.
    ptrdiff_t FindSet(size_t firstWord = 0, uint32_t mask = ~0u) const;
    ptrdiff_t FindClear(size_t firstWord = 0, uint32_t mask = ~0u) const;

    // Stores a value of 1 to 32 bits, lowest first.
    void SetBits(size_t position, uint32_t bitCount, uint32_t value);

    bool Test(size_t position) const
    {
        const size_t word = position / 32;
        return word < m_words.Count() && m_words[word] >> position % 32 & 1;
    }

    // Never ends in a word of zeros.
    const Array<uint32_t>& Words() const { return m_words; }

private:
    void Trim();

    Array<uint32_t> m_words;
};
