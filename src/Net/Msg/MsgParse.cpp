#include "Net/Msg/MsgParse.h"

#include "Base/rtl/Mem.h"

namespace
{
uint32_t Load16(const uint8_t* bytes)
{
    uint16_t value;
    std::memcpy(&value, bytes, sizeof(value));
    return value;
}

void Store32(uint8_t* to, uint32_t value)
{
    std::memcpy(to, &value, sizeof(value));
}

// Bytes are copied and cleared in pieces, which may go beyond their end: both buffers have room for that, and what was
// overwritten in a record is written afterwards. Most fields fit one piece, and that is much quicker than an exact copy.
constexpr size_t PIECE = MsgParser::SLACK;

void CopyPieces(uint8_t* to, const uint8_t* from, size_t size)
{
    if (size > 4 * PIECE)
    {
        std::memcpy(to, from, size);
        return;
    }
    std::memcpy(to, from, PIECE);
    for (size_t at = PIECE; at < size; at += PIECE)
        std::memcpy(to + at, from + at, PIECE);
}

void ClearPieces(uint8_t* to, size_t size)
{
    if (size > 8 * PIECE)
    {
        std::memset(to, 0, size);
        return;
    }
    for (size_t at = 0; at < size; at += PIECE)
        std::memset(to + at, 0, PIECE);
}
}

// Fields of fixed size. False when the bytes don't reach.
inline bool MsgParser::Cursor::TakePlain(const MsgStep& step)
{
    const size_t size = step.size;
    if (Lacks(size + step.small))
        return false;
    CopyPieces(slot, from, size);
    uint32_t value;
    std::memcpy(&value, from + size, sizeof(value));
    // Without small bytes this clears the next slot, which is then written: quicker than to ask.
    Store32(slot + size, value & step.smallMask);
    from += size + step.small;
    slot += size + step.smallSlot;
    return true;
}

// A text leaves room for its zero; an array shows its count.
inline MsgParser::Result MsgParser::Cursor::TakeList(const MsgStep& step)
{
    if (Lacks(2))
        return Result::BYTES_USED;
    const bool isText = step.kind == MsgStepKind::TEXT;
    const uint32_t count = Load16(from);
    if (count + isText > step.size)
        return Result::BROKEN;
    from += 2;
    const size_t size = size_t(count) << step.shift;
    if (Lacks(size))
        return Result::BYTES_USED;
    if (!isText)
    {
        Store32(slot, count);
        slot += sizeof(count);
    }
    // Nothing of an earlier message may show in the rest.
    const size_t capacity = size_t(step.size) << step.shift;
    CopyPieces(slot, from, size);
    ClearPieces(slot + size, capacity - size);
    from += size;
    slot += capacity;
    return Result::MESSAGE;
}

MsgParser::MsgParser(const MsgChannel& channel) : m_channel(channel), m_next(m_stream), m_end(m_stream)
{
    m_record.Resize(sizeof(m_id) + channel.IncomingBound() + SLACK);
}

uint8_t* MsgParser::Room()
{
    const auto rest = static_cast<size_t>(m_end - m_next);
    MemMove(m_stream, m_next, rest);
    m_next = m_stream;
    m_end = m_stream + rest;
    return m_stream + rest;
}

// A message that isn't whole is read again from its start when there is more.
[[gnu::always_inline]] inline MsgParser::Result MsgParser::Read(const uint8_t*& next)
{
    uint8_t* const record = m_record.Data();
    Cursor at = {next, m_end, record + sizeof(m_id)};
    if (at.Lacks(2))
        return Result::BYTES_USED;
    // The same message often comes again: then the processor need not wait for the look-up to know where the next begins.
    if (const uint32_t id = Load16(at.from); !m_entry || id != m_id)
    {
        m_id = id;
        m_entry = m_channel.Incoming(id);
        if (!m_entry)
            return Result::BROKEN;
    }
    at.from += 2;
    Store32(record, m_id);

    const MsgStep* group = nullptr;
    uint32_t repeats = 0;     // elements that are still to come, the one at hand included
    for (const MsgStep* step = m_entry->steps.Data();; ++step)
    {
        for (; step->kind == MsgStepKind::PLAIN; ++step)
            if (!at.TakePlain(*step))
                return Result::BYTES_USED;
        if (step->kind == MsgStepKind::TEXT || step->kind == MsgStepKind::ARRAY)
        {
            if (const Result result = at.TakeList(*step); result != Result::MESSAGE)
                return result;
            continue;
        }
        if (step->kind == MsgStepKind::GROUP)
        {
            if (at.Lacks(1))
                return Result::BYTES_USED;
            repeats = *at.from++;
            if (repeats > step->size)
                return Result::BROKEN;
            Store32(at.slot, repeats);
            at.slot += sizeof(repeats);
            group = step;
            if (repeats)
                continue;
        }
        else if (repeats > 1)
        {
            --repeats;
            step = group;
            continue;
        }
        if (group)
            ClearPieces(at.slot, static_cast<size_t>(record + m_entry->recordSize - at.slot));
        next = at.from;
        return Result::MESSAGE;
    }
}

MsgParser::Result MsgParser::Next()
{
    return Read(m_next);
}

MsgParser::Result MsgParser::Dispatch(void* parameter)
{
    const uint8_t* next = m_next;
    Result result;
    while ((result = Read(next)) == Result::MESSAGE)
        if (!m_entry->handler(Record(), parameter))
            break;
    m_next = next;
    return result;
}
