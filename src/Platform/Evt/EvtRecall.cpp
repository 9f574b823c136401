// An answer stands in the recording behind the event that asked for it, as an application event that no handler sees.
#include "Platform/Evt/EvtRecall.h"

#include "Platform/Evt/EvtInt.h"

namespace
{
constexpr uint32_t ANSWER = FourCc("answ");
}

bool EvtIsAnswer(EvtType type, const void* payload)
{
    const auto* event = static_cast<const EvtApp*>(payload);
    return type == EvtType::APPLICATION && event->key == 0 && event->code == ANSWER;
}

void EvtRecallBytes(void* answer, uint32_t size)
{
    EvtContext* context = PropGetContext() ? EvtGetContext() : nullptr;     // tests and tools have none
    if (!context)
        return;
    const uint32_t whole = sizeof(EvtApp) + size;
    const EvtQueued* next = context->replay ? context->replay->LookAhead(context->recalled) : nullptr;
    if (next && next->size == whole && EvtIsAnswer(next->Type(), next->Payload()))
    {
        MemCopy(answer, static_cast<const EvtApp*>(next->Payload()) + 1, size);
        ++context->recalled;
    }
    if (!context->recording)
        return;
    const EvtApp header{0, ANSWER, size};
    Array<uint8_t> record;
    record.Append(std::span(reinterpret_cast<const uint8_t*>(&header), sizeof header));
    record.Append(std::span(static_cast<const uint8_t*>(answer), size));
    EvtRecordNow(*context, EvtType::APPLICATION, record.Data(), whole, !context->isPlayback);
}
