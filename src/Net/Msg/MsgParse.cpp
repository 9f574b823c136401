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
}

MsgParser::MsgParser(const MsgChannel& channel)
    : m_channel(channel), m_record(static_cast<uint8_t*>(MemAlloc(channel.IncomingBound() + sizeof(uint32_t))))
{
}

MsgParser::~MsgParser()
{
    MemFree(m_record);
}

// Copies bytes to where they belong; false when they run out before, and the next call goes on there.
inline bool MsgParser::Take(void* target, size_t size)
{
    const size_t missing = size - m_taken;
    const auto there = static_cast<size_t>(m_end - m_next);
    const size_t taken = std::min(missing, there);
    MemCopy(static_cast<uint8_t*>(target) + m_taken, m_next, taken);
    m_next += taken;
    m_taken = missing <= there ? 0 : m_taken + taken;
    return missing <= there;
}

// Of the earlier message whose record this was, nothing may show in the rest of a slot.
inline void MsgParser::EndSlot(size_t used, size_t capacity)
{
    MemZero(m_slot + used, capacity - used);
    m_slot += capacity;
}

inline void MsgParser::EndRecord()
{
    EndSlot(0, static_cast<size_t>(m_record + m_entry->recordSize - m_slot));
    m_step = nullptr;
}

MsgParser::Result MsgParser::Next()
{
    if (!m_step)
    {
        if (m_next == m_end || !Take(m_head, 2))
            return Result::BYTES_USED;
        m_id = Load16(m_head);
        m_entry = MsgChannelGetIncoming(&m_channel, m_id);
        if (!m_entry)
            return Result::BROKEN;
        MemCopy(m_record, &m_id, sizeof(m_id));
        m_slot = m_record + sizeof(m_id);
        m_step = m_entry->steps.Data();
    }

    for (;; ++m_step)
    {
        Result result = Result::MESSAGE;     // the field is whole
        switch (m_step->kind)
        {
        case MsgStepKind::COPY:
            if (!Take(m_slot, m_step->size))
                return Result::BYTES_USED;
            m_slot += m_step->size;
            break;
        case MsgStepKind::INTEGER:
            result = TakeInteger(m_step->size);
            break;
        case MsgStepKind::TEXT:
            result = TakeText(*m_step);
            break;
        case MsgStepKind::ARRAY:
            result = TakeArray(*m_step);
            break;
        case MsgStepKind::GROUP:
            result = TakeGroup(*m_step);
            if (!m_step)
                return result;
            break;
        case MsgStepKind::END:
            if (!m_repeats)
            {
                EndRecord();
                return Result::MESSAGE;
            }
            --m_repeats;
            m_step = m_group;
        }
        if (result != Result::MESSAGE)
            return result;
    }
}

inline MsgParser::Result MsgParser::TakeInteger(size_t size)
{
    if (!Take(m_slot, size))
        return Result::BYTES_USED;
    EndSlot(size, sizeof(uint32_t));
    return Result::MESSAGE;
}

MsgParser::Result MsgParser::TakeText(const MsgStep& step)
{
    if (!m_inData)
    {
        if (!Take(m_head, 2))
            return Result::BYTES_USED;
        const uint32_t length = Load16(m_head);
        if (length >= step.size)
            return Result::BROKEN;
        m_dataSize = length * sizeof(char16_t);
        m_inData = true;
    }
    if (!Take(m_slot, m_dataSize))
        return Result::BYTES_USED;
    EndSlot(m_dataSize, step.size * sizeof(char16_t));
    m_inData = false;
    return Result::MESSAGE;
}

MsgParser::Result MsgParser::TakeArray(const MsgStep& step)
{
    if (!m_inData)
    {
        if (!Take(m_head, 2))
            return Result::BYTES_USED;
        const uint32_t count = Load16(m_head);
        if (count > step.size)
            return Result::BROKEN;
        MemCopy(m_slot, &count, sizeof(count));
        m_slot += sizeof(count);
        m_dataSize = size_t(count) << step.shift;
        m_inData = true;
    }
    if (!Take(m_slot, m_dataSize))
        return Result::BYTES_USED;
    EndSlot(m_dataSize, size_t(step.size) << step.shift);
    m_inData = false;
    return Result::MESSAGE;
}

// An empty group ends the message.
MsgParser::Result MsgParser::TakeGroup(const MsgStep& step)
{
    if (!Take(m_head, 1))
        return Result::BYTES_USED;
    const uint32_t count = m_head[0];
    if (count > step.size)
        return Result::BROKEN;
    MemCopy(m_slot, &count, sizeof(count));
    m_slot += sizeof(count);
    if (!count)
        EndRecord();
    m_group = &step;
    m_repeats = count ? count - 1 : 0;
    return Result::MESSAGE;
}
