#include "Base/rtl/BitSet.h"

#include <bit>

namespace
{
// With `flip` all ones, clear bits are found as set ones are.
ptrdiff_t Find(const Array<uint32_t>& words, size_t firstWord, uint32_t mask, uint32_t flip)
{
    for (size_t word = firstWord; word < words.Count(); ++word, mask = ~0u)
        if (const uint32_t found = (words[word] ^ flip) & mask)
            return static_cast<ptrdiff_t>(word * 32) + std::countr_zero(found);
    return BitSet::NONE;
}
}

void BitSet::FromBytes(const void* bytes, size_t size)
{
    const size_t words = (size + 3) / 4;
    m_words.Clear();
    m_words.Resize(words, 0);
    MemCopy(m_words.Data(), bytes, size);
    Trim();
}

void BitSet::Or(const BitSet& other)
{
    if (m_words.Count() < other.m_words.Count())
        m_words.Resize(other.m_words.Count(), 0);
    for (size_t word = 0; word < other.m_words.Count(); ++word)
        m_words[word] |= other.m_words[word];
}

ptrdiff_t BitSet::FindSet(size_t firstWord, uint32_t mask) const
{
    return Find(m_words, firstWord, mask, 0);
}

ptrdiff_t BitSet::FindClear(size_t firstWord, uint32_t mask) const
{
    return Find(m_words, firstWord, mask, ~0u);
}

void BitSet::SetBits(size_t position, uint32_t bitCount, uint32_t value)
{
    const uint64_t most = (uint64_t(1) << bitCount) - 1;
    if (!ED_CHECK(bitCount >= 1 && bitCount <= 32) || !ED_CHECK(value <= most))
        return;

    const size_t word = position / 32;
    const uint32_t shift = position % 32;
    if (m_words.Count() < word + 2)
        m_words.Resize(word + 2, 0);
    uint64_t pair = m_words[word] | uint64_t(m_words[word + 1]) << 32;
    pair = (pair & ~(most << shift)) | uint64_t(value) << shift;
    m_words[word] = static_cast<uint32_t>(pair);
    m_words[word + 1] = static_cast<uint32_t>(pair >> 32);
    Trim();
}

void BitSet::Trim()
{
    size_t count = m_words.Count();
    while (count && !m_words[count - 1])
        --count;
    m_words.Truncate(count);
}
