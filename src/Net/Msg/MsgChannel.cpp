#include "Net/Msg/MsgChannel.h"

#include "Base/Error/Check.h"

#include <algorithm>
#include <mutex>

namespace
{
// What a client may send in one field is less than what servers may.
constexpr uint32_t FIELD_LIMIT_SENT = 512;
constexpr uint32_t FIELD_LIMIT = 4096;
constexpr uint32_t PROTOCOL_LARGE_FIELDS = 0x80;

struct ChannelList
{
    std::mutex lock;
    List<MsgChannel, &MsgChannel::link> channels;

    ~ChannelList()
    {
        for (MsgChannel& channel : channels)
            if (!--channel.references)
                delete &channel;
    }

    MsgChannel* Find(uint32_t protocol, MsgSide side)
    {
        for (MsgChannel& channel : channels)
            if (channel.Is(protocol, side))
                return &channel;
        return nullptr;
    }
};

// Groups register before the program starts, in whatever order their units are initialised.
ChannelList& Channels()
{
    static ChannelList s_list;
    return s_list;
}

void Release(MsgChannel* channel)
{
    if (ED_CHECK(channel->references) && !--channel->references)
        delete channel;
}

// Bytes that a field of fixed size has on the wire and in a record alike.
uint16_t PlainSize(uint32_t code)
{
    switch (MsgFieldType(code))
    {
    case MsgField::WORDS_2:
        return 8;
    case MsgField::WORDS_3:
        return 12;
    case MsgField::BLOCK:
    case MsgField::BLOCK_H:
        return static_cast<uint16_t>(MsgFieldMax(code));
    default:
        return 4;
    }
}

void AddStep(Array<MsgStep>& steps, uint32_t code)
{
    const auto max = static_cast<uint16_t>(MsgFieldMax(code));
    const auto shift = static_cast<uint8_t>(MsgFieldTag(code));
    switch (MsgFieldType(code))
    {
    case MsgField::TEXT:
        steps.Add(MsgStep{MsgStepKind::TEXT, shift, max});
        return;
    case MsgField::COUNT:
        steps.Add(MsgStep{MsgStepKind::ARRAY, shift, max});
        return;
    case MsgField::ARRAY:
    case MsgField::ARRAY_A:
        return;     // done with its count
    case MsgField::GROUP:
        steps.Add(MsgStep{MsgStepKind::GROUP, 0, max});
        return;
    default:
        break;
    }
    if (steps.IsEmpty() || steps.Last().kind != MsgStepKind::PLAIN || steps.Last().small)
        steps.Add(MsgStep{MsgStepKind::PLAIN});
    const bool isInteger = MsgFieldType(code) == MsgField::INTEGER || MsgFieldType(code) == MsgField::INTEGER_K;
    if (isInteger && max < sizeof(uint32_t))
    {
        steps.Last().small = max;
        steps.Last().smallSlot = sizeof(uint32_t);
        steps.Last().smallMask = (1u << 8 * max) - 1;
    }
    else
        steps.Last().size = static_cast<uint16_t>(steps.Last().size + PlainSize(code));
}

Array<MsgStep> StepsOf(MsgFormat format)
{
    Array<MsgStep> steps;
    for (const uint32_t code : format.subspan(1))
        AddStep(steps, code);
    steps.Add(MsgStep{MsgStepKind::END});
    steps.Realloc(steps.Count());
    return steps;
}
}

uint32_t MsgChannel::FieldLimit(uint32_t own) const
{
    return m_protocol & PROTOCOL_LARGE_FIELDS ? FIELD_LIMIT : own;
}

uint32_t MsgChannel::Add(Table& table, MsgFormat format, MsgHandler handler, uint32_t limit)
{
    const MsgLayout layout = MsgGetLayout(format, limit);
    if (layout.fault)
    {
        ED_FAIL(layout.fault);
        return 0;
    }
    const uint32_t id = format[0];
    if (!ED_CHECK(id <= UINT16_MAX))
        return 0;
    if (id >= table.Count())
        table.Resize(id + size_t(1));
    MsgEntry& entry = table[id];
    if (!ED_CHECK(entry.format.empty()))
        return 0;
    entry.format = format;
    entry.handler = handler;
    entry.recordSize = layout.size;
    entry.steps = StepsOf(format);
    return layout.bound;
}

void MsgChannel::AddOutgoing(const MsgOut& message)
{
    Add(m_outgoing, message.format, nullptr, FieldLimit(m_side == MsgSide::OWN ? FIELD_LIMIT_SENT : FIELD_LIMIT));
}

void MsgChannel::AddIncoming(const MsgIn& message)
{
    if (!ED_CHECK(message.handler))
        return;
    const uint32_t limit = FieldLimit(m_side == MsgSide::OWN ? FIELD_LIMIT : FIELD_LIMIT_SENT);
    m_incomingBound = std::max(m_incomingBound, Add(m_incoming, message.format, message.handler, limit));
}

void MsgChannelRegister(uint32_t protocol, MsgSide side, std::span<const MsgOut> outgoing,
                        std::span<const MsgIn> incoming)
{
    ChannelList& list = Channels();
    const std::lock_guard guard(list.lock);
    MsgChannel* channel = list.Find(protocol, side);
    if (!channel)
    {
        channel = new MsgChannel(protocol, side);
        list.channels.Append(*channel);
    }
    // Connections look things up in the tables without a lock.
    if (!ED_CHECK(channel->references == 1))
        return;
    for (const MsgOut& message : outgoing)
        channel->AddOutgoing(message);
    for (const MsgIn& message : incoming)
        channel->AddIncoming(message);
}

void MsgChannelUnregister(uint32_t protocol, MsgSide side)
{
    ChannelList& list = Channels();
    const std::lock_guard guard(list.lock);
    if (MsgChannel* channel = list.Find(protocol, side))
    {
        channel->link.Unlink();
        Release(channel);
    }
}

MsgChannel* MsgChannelAcquire(uint32_t protocol, MsgSide side)
{
    ChannelList& list = Channels();
    const std::lock_guard guard(list.lock);
    MsgChannel* channel = list.Find(protocol, side);
    if (channel)
        ++channel->references;
    return channel;
}

void MsgChannelRelease(MsgChannel* channel)
{
    if (!ED_CHECK(channel))
        return;
    const std::lock_guard guard(Channels().lock);
    Release(channel);
}

const MsgEntry* MsgChannelGetFormat(const MsgChannel* channel, uint32_t id)
{
    const MsgEntry* entry = channel->Outgoing(id);
    return ED_CHECK(entry) ? entry : nullptr;
}

const MsgEntry* MsgChannelGetIncoming(const MsgChannel* channel, uint32_t id)
{
    return channel->Incoming(id);
}
