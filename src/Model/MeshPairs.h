// A number for each pair of vertices, such as what lies at the edge between them.
#pragma once

#include "Base/rtl/Array.h"

#include <bit>
#include <random>

class MeshPairs
{
public:
    static constexpr uint32_t NONE = ~0u;

    // Holds up to `most` pairs.
    explicit MeshPairs(size_t most) : m_shift(32 - std::bit_width(2 * most + 1))
    {
        m_slots.Resize(size_t(1) << (32 - m_shift), {0, NONE});
    }

    // NONE for a pair that has none.
    uint32_t Find(uint16_t a, uint16_t b) const { return m_slots.Data()[SlotOf(Key(a, b))].value; }

    // The pair's number; a new pair gets the one given.
    uint32_t FindOrAdd(uint16_t a, uint16_t b, uint32_t value)
    {
        Slot& slot = m_slots.Data()[SlotOf(Key(a, b))];
        if (slot.value == NONE)
            slot = {Key(a, b), value};
        return slot.value;
    }

private:
    struct Slot
    {
        uint32_t key;
        uint32_t value;
    };

    static uint32_t Key(uint16_t a, uint16_t b) { return static_cast<uint32_t>(a) << 16 | b; }

    // Another one in each run: a file can't be made so that all its pairs want the same slot.
    static uint32_t Salt()
    {
        static const uint32_t salt = std::random_device()() | 1;
        return salt;
    }

    // Where the pair stands, or would. More than half of the slots are free, so a free one ends each search.
    size_t SlotOf(uint32_t key) const
    {
        constexpr uint32_t SPREAD = 0x9E3779B1;
        const uint32_t mixed = key * m_salt;
        size_t slot = (mixed ^ mixed >> 15) * SPREAD >> m_shift;
        while (m_slots.Data()[slot].value != NONE && m_slots.Data()[slot].key != key)
            slot = (slot + 1) & (m_slots.Count() - 1);
        return slot;
    }

    uint32_t m_shift;
    uint32_t m_salt = Salt();
    Array<Slot> m_slots;
};
