#include "Net/Msg/MsgPack.h"

#include "Base/Error/Check.h"
#include "Base/rtl/Mem.h"
#include "Base/rtl/Str.h"

#include <algorithm>

void MsgFailDefinition(uint32_t id)
{
    char text[32];
    StrPrintfA(text, std::size(text), "MsgDefErr: %u", id);
    ED_FAIL(text);
}

// The slots of an argument record. Past their end it answers 0 and remembers that.
class MsgPacker::Args
{
public:
    explicit Args(std::span<const uintptr_t> slots) : m_slots(slots) {}

    uint32_t Word() { return static_cast<uint32_t>(Next()); }
    template <typename T>
    const T* Pointer()
    {
        return reinterpret_cast<const T*>(Next());
    }
    bool AtEnd() const { return m_next == m_slots.size(); }
    bool Overran() const { return m_next > m_slots.size(); }

private:
    uintptr_t Next() { return m_next++ < m_slots.size() ? m_slots[m_next - 1] : 0; }

    std::span<const uintptr_t> m_slots;
    size_t m_next = 0;
};

void MsgPacker::Bytes(const void* data, size_t size)
{
    MemCopy(m_end, data, size);
    m_end += size;
}

bool MsgPacker::Text(const char16_t* text, size_t max)
{
    const auto length = static_cast<size_t>(std::find(text, text + max, u'\0') - text);
    if (!ED_CHECK(length < max))
        return false;
    Integer(static_cast<uint32_t>(length), 2);
    Bytes(text, length * sizeof(char16_t));
    return true;
}

bool MsgPacker::PackRecord(const MsgEntry& entry, const void* record)
{
    Integer(entry.format[0], 2);
    const uint8_t* slot = static_cast<const uint8_t*>(record) + sizeof(uint32_t);
    const MsgStep* group = nullptr;
    uint32_t repeats = 0;
    for (const MsgStep* step = entry.steps.Data();; ++step)
    {
        uint32_t count = 0;
        if (step->kind == MsgStepKind::ARRAY || step->kind == MsgStepKind::GROUP)
        {
            MemCopy(&count, slot, sizeof(count));
            slot += sizeof(count);
            if (!ED_CHECK(count <= step->size))
                return false;
        }
        switch (step->kind)
        {
        case MsgStepKind::PLAIN:
            Bytes(slot, step->size);
            Bytes(slot + step->size, step->small);
            slot += step->size + step->smallSlot;
            break;
        case MsgStepKind::TEXT:
            if (!Text(reinterpret_cast<const char16_t*>(slot), step->size))
                return false;
            slot += step->size * sizeof(char16_t);
            break;
        case MsgStepKind::ARRAY:
            Integer(count, 2);
            Bytes(slot, size_t(count) << step->shift);
            slot += size_t(step->size) << step->shift;
            break;
        case MsgStepKind::GROUP:
            Integer(count, 1);
            if (!count)
                return true;
            group = step;
            repeats = count - 1;
            break;
        case MsgStepKind::END:
            if (!repeats)
                return true;
            --repeats;
            step = group;
        }
    }
}

bool MsgPacker::PackArg(uint32_t code, Args& args, size_t& arraySize)
{
    const uint32_t max = MsgFieldMax(code);
    switch (const MsgField type = MsgFieldType(code))
    {
    case MsgField::INTEGER:
    case MsgField::INTEGER_K:
        Integer(args.Word(), max);
        return true;
    case MsgField::COUNT:
    {
        const uint32_t count = args.Word();
        Integer(count, 2);
        arraySize = size_t(count) << MsgFieldTag(code);
        return ED_CHECK(count <= max);
    }
    case MsgField::BLOCK:
    case MsgField::BLOCK_H:
    case MsgField::ARRAY:
    case MsgField::ARRAY_A:
    {
        const bool isBlock = type == MsgField::BLOCK || type == MsgField::BLOCK_H;
        const size_t size = isBlock ? max : arraySize;
        const auto* bytes = args.Pointer<uint8_t>();
        if (args.Overran() || !ED_CHECK(bytes || !size))
            return false;
        Bytes(bytes, size);
        return true;
    }
    case MsgField::TEXT:
    {
        const auto* text = args.Pointer<char16_t>();
        return !args.Overran() && ED_CHECK(text) && Text(text, max);
    }
    default:
        for (uint32_t words = std::max<uint32_t>(1, static_cast<uint32_t>(type)); words; --words)
            Integer(args.Word(), sizeof(uint32_t));
        return true;
    }
}

bool MsgPacker::PackArgs(const MsgEntry& entry, std::span<const uintptr_t> slots)
{
    Integer(entry.format[0], 2);
    Args args(slots.subspan(1));
    uint32_t repeats = 0;
    size_t arraySize = 0, group = 0;
    for (size_t field = 1;; ++field)
    {
        if (field == entry.format.size())
        {
            if (!repeats)
                break;
            --repeats;
            field = group;
            continue;
        }
        const uint32_t code = entry.format[field];
        if (MsgFieldType(code) == MsgField::GROUP)
        {
            const uint32_t elements = args.Word();
            Integer(elements, 1);
            if (!ED_CHECK(elements <= MsgFieldMax(code)))
                return false;
            if (!elements)
                break;
            group = field;
            repeats = elements - 1;
        }
        else if (!PackArg(code, args, arraySize) && !args.Overran())
            return false;
        if (args.Overran())
            break;
    }
    if (args.AtEnd())
        return true;
    MsgFailDefinition(entry.format[0]);
    return false;
}
